// Puts the component on a Linux network interface, or shows it at work in a network of its own.

#include <arpa/inet.h>
#include <dlfcn.h>
#include <ifaddrs.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <stdexcept>
#include <system_error>

#include "cable.h"
#include "management/query_classes.h"
#include "ssp_board.h"
#include "statistics/alarms.h"

namespace {

using namespace std::chrono_literals;

constexpr const char *USAGE =
    "usage: ./run                               shows the component at work in a network of its own\n"
    "       ./run INTERFACE ADDRESS/LENGTH ...  serves addresses on interfaces until interrupted;\n"
    "                                           eth0.100 ends VLAN 100 of eth0, eth0.200.30 VLAN 30 in VLAN 200\n";
constexpr int WRONG_USE = 2;
constexpr const char *OWN = "192.0.2.1", *NEIGHBOUR = "192.0.2.2";

volatile sig_atomic_t stopped, wantsTable;

using Problem = std::runtime_error;  // a line for the person in front of the screen

board::Program Load()
{
    char path[4096];
    const ssize_t length = readlink("/proc/self/exe", path, sizeof path - 1);
    std::string library(path, length > 0 ? length : 0);
    library = library.substr(0, library.rfind('/') + 1) + "libarp.so";
    void *handle = dlopen(library.c_str(), RTLD_NOW);
    if (!handle) {
        throw Problem(dlerror());
    }
    board::Program program{};
    const auto find = [&](auto &entry, const char *name) {
        entry = reinterpret_cast<std::remove_reference_t<decltype(entry)>>(dlsym(handle, name));
        if (!entry) {
            throw Problem(library + " has no " + name);
        }
    };
    find(program.construct, "Arp_Construct");
    find(program.process, "Arp_MsgProcessor");
    find(program.destroy, "Arp_Destroy");
    return program;
}

std::string IpText(const uint8_t *bytes)
{
    char text[INET_ADDRSTRLEN];
    return inet_ntop(AF_INET, bytes, text, sizeof text);
}

std::string MacText(const uint8_t *bytes)
{
    char text[18];
    std::snprintf(text, sizeof text, "%02x:%02x:%02x:%02x:%02x:%02x", bytes[0], bytes[1], bytes[2], bytes[3], bytes[4],
                  bytes[5]);
    return text;
}

/// One ARP packet as a person reads it.
void Print(const uint8_t *arp, bool goesOut)
{
    const std::string sender = IpText(arp + 14), mac = MacText(arp + 8), target = IpText(arp + 24);
    const char *direction = goesOut ? "-->" : "<--";
    if (arp[7] == 2) {
        std::printf("  %s  %s is at %s\n", direction, sender.c_str(), mac.c_str());
    } else if (sender == target) {
        std::printf("  %s  %s announces itself at %s\n", direction, sender.c_str(), mac.c_str());
    } else {
        std::printf("  %s  %s asks who has %s\n", direction, sender.c_str(), target.c_str());
    }
    std::fflush(stdout);
}

/// The component's table, as management reads it.
void PrintTable(host::Device &device, const host::Cables &cables)
{
    constexpr uint32_t INTERFACE = 4;
    constexpr size_t OWN_IF = 75;
    std::printf("  %-16s %-18s %-10s %-11s %s\n", "address", "MAC", "type", "expires", "interface");
    for (const board::Record &entry : device.Management().Read(ARP_QUERY_TABLE)) {
        const in_addr address{htonl(entry.U32(0))};
        const bool isOwn = entry.U32(24) == INTERFACE, isIncomplete = entry.U32(52) != 0;
        const std::string minutes = entry.U32(20) ? std::to_string(entry.U32(20)) : "< 1";
        std::printf("  %-16s %-18s %-10s %-11s %s\n", IpText(reinterpret_cast<const uint8_t *>(&address)).c_str(),
                    isIncomplete ? "incomplete" : MacText(&entry[4]).c_str(), isOwn ? "interface" : "learnt",
                    isOwn ? "never" : ("in " + minutes + " min").c_str(), cables.Name(entry.U32(OWN_IF)).c_str());
    }
    std::fflush(stdout);
}

/// Makes sure that nobody else on this machine answers for the address: the machine itself, or this program twice.
void Claim(const std::string &interface, const std::string &address)
{
    const std::string ip = address.substr(0, address.find('/'));
    ifaddrs *all = nullptr;
    getifaddrs(&all);
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owner(all, freeifaddrs);
    for (const ifaddrs *own = all; own; own = own->ifa_next) {
        if (own->ifa_addr && own->ifa_addr->sa_family == AF_INET &&
            reinterpret_cast<const sockaddr_in *>(own->ifa_addr)->sin_addr.s_addr == htonl(host::ParseIp(ip))) {
            throw Problem(ip + " is this machine's own address on " + own->ifa_name + ", and it answers for it itself");
        }
    }
    // A name in this network, taken until the program ends.
    const std::string name = "arp " + interface + " " + ip;
    sockaddr_un place{.sun_family = AF_UNIX};
    name.copy(place.sun_path + 1, sizeof place.sun_path - 1);
    const int holder = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (bind(holder, reinterpret_cast<const sockaddr *>(&place), sizeof place) < 0) {
        throw Problem(ip + " is served on " + interface + " already");
    }
}

/// Tells when another host claims an address of the device, and when that is over.
void PrintConflict(const board::Report &report)
{
    if (report.id == ARP_ALARM_ADDRESS_CLAIMED) {
        const bool isOver = report.kind == board::Report::ALARM_CLEARED;
        std::string mac;  // "0200-0000-0007" as in the table
        for (const char digit : report.arguments[2]) {
            if (digit != '-') {
                mac += mac.size() % 3 == 2 ? std::string(":") + digit : std::string(1, digit);
            }
        }
        std::printf("%s is %s claimed by another host, %s.\n", report.arguments[1].c_str(),
                    isOver ? "no longer" : "also", mac.c_str());
        std::fflush(stdout);
    }
}

/// Serves addresses, each behind its interface, until interrupted.
int Serve(host::Device &device, const std::vector<std::string> &served)
{
    struct sigaction action {};
    action.sa_handler = [](int) { stopped = 1; };
    sigaction(SIGINT, &action, nullptr);
    sigaction(SIGTERM, &action, nullptr);
    action.sa_handler = [](int) { wantsTable = 1; };
    sigaction(SIGUSR1, &action, nullptr);
    device.Part<board::Journal>().onReport = PrintConflict;
    host::Cables cables(device);
    cables.onLink = [](const std::string &name, const char *state) {
        std::printf("%s is %s.\n", name.c_str(), state);
        std::fflush(stdout);
    };
    for (size_t i = 0; i < served.size(); i += 2) {
        cables.Add(served[i], served[i + 1]);
        Claim(served[i], served[i + 1]);
    }
    cables.Start();
    for (size_t i = 0; i < served.size(); i += 2) {
        std::printf("Serving %s on %s.\n", served[i + 1].c_str(), served[i].c_str());
    }
    std::printf("Interrupt to end; SIGUSR1 prints the table.\n");
    std::fflush(stdout);
    while (!stopped) {
        cables.RunUntil([] { return stopped || wantsTable; }, 24h);
        wantsTable = 0;
        PrintTable(device, cables);
    }
    device.Part<board::Journal>().onReport = nullptr;  // what ends with the program isn't news
    return 0;
}

// ---- the demonstration

/// Runs a program of the system and waits for its end.
bool Execute(const std::vector<std::string> &command)
{
    const pid_t child = fork();
    if (child == 0) {
        std::vector<char *> arguments;
        for (const std::string &argument : command) {
            arguments.push_back(const_cast<char *>(argument.c_str()));
        }
        arguments.push_back(nullptr);
        execvp(arguments[0], arguments.data());
        _exit(127);
    }
    int status = 0;
    return child > 0 && waitpid(child, &status, 0) == child && status == 0;
}

void Ip(const std::vector<std::string> &arguments)
{
    std::vector<std::string> command = {"ip"};
    command.insert(command.end(), arguments.begin(), arguments.end());
    if (!Execute(command)) {
        std::string text;
        for (const std::string &part : command) {
            text += part + " ";
        }
        throw Problem("this failed, and the demonstration needs it: " + text);
    }
}

/// A network namespace of our own, with a cable in it whose other end is a Linux neighbour.
void MakeNetwork()
{
    if (!host::EnterOwnNetwork()) {
        throw Problem(
            std::string("the demonstration needs a network namespace of its own, which this machine refuses (") +
            std::strerror(errno) + "). Run it as root, or serve an interface: ./run INTERFACE ADDRESS/LENGTH");
    }
    Ip({"link", "add", "cable", "type", "veth", "peer", "name", "neighbour"});
    Ip({"address", "add", std::string(NEIGHBOUR) + "/24", "dev", "neighbour"});
    Ip({"link", "set", "cable", "up"});
    Ip({"link", "set", "neighbour", "up"});
}

/// The neighbour has traffic for the device: any packet to it will do.
void TrafficFromNeighbour()
{
    const int sender = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    sockaddr_in to{.sin_family = AF_INET, .sin_port = htons(9)};
    inet_pton(AF_INET, OWN, &to.sin_addr);
    sendto(sender, "?", 1, 0, reinterpret_cast<const sockaddr *>(&to), sizeof to);
    close(sender);
}

int Demonstrate(host::Device &device)
{
    MakeNetwork();
    host::Cables cables(device);
    const uint32_t ifIndex = cables.Add("cable", std::string(OWN) + "/24");
    uint32_t answersIn = 0, answersOut = 0;
    cables.onPacket = [&](const uint8_t *arp, bool goesOut) {
        (goesOut ? answersOut : answersIn) += arp[7] == 2;
        Print(arp, goesOut);
    };
    const auto never = [] { return false; };
    std::printf("A device with the address %s and a Linux neighbour with %s share a cable.\n\n", OWN, NEIGHBOUR);
    std::printf("The device starts:\n");
    cables.Start();
    cables.RunUntil(never, 3s);

    std::printf("\nThe device has traffic for its neighbour:\n");
    device.Miss(ifIndex, NEIGHBOUR);
    const bool resolved = cables.RunUntil([&] { return answersIn > 0; }, 5s);

    std::printf("\nThe neighbour has forgotten the device, and has traffic for it:\n");
    Ip({"neighbour", "flush", "dev", "neighbour"});
    answersOut = 0;
    TrafficFromNeighbour();
    const bool answered = cables.RunUntil([&] { return answersOut > 0; }, 5s);
    cables.RunUntil(never, 100ms);

    std::printf("\nThe device's table:\n");
    PrintTable(device, cables);
    std::printf("\nThe neighbour's table:\n  ");
    std::fflush(stdout);
    Ip({"neighbour", "show", "dev", "neighbour"});
    if (!resolved || !answered) {
        throw Problem("they did not resolve each other");
    }
    return 0;
}

}  // namespace

int main(int count, char **arguments)
{
    signal(SIGUSR1, SIG_IGN);  // it is meant for those that serve
    const std::vector<std::string> served(arguments + 1, arguments + count);
    if (served.size() % 2 != 0) {
        std::fputs(USAGE, stderr);
        return WRONG_USE;
    }
    try {
        board::UseMachineClock();
        host::Plan plan;
        plan.partners = {ARP_COMP_TYPE_FES};
        host::Device device(Load(), plan);
        device.recordsSent = false;
        return served.empty() ? Demonstrate(device) : Serve(device, served);
    } catch (const std::system_error &error) {
        const char *remedy =
            error.code() == std::errc::operation_not_permitted ? ": run it as root, or see README.md" : "";
        std::fprintf(stderr, "%s%s\n", error.what(), remedy);
        return WRONG_USE;
    } catch (const std::runtime_error &error) {
        std::fprintf(stderr, "%s\n", error.what());
        return WRONG_USE;
    }
}
