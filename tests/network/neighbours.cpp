// The device on real cables, in a network of its own, with Linux machines as its neighbours.

#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/if_packet.h>
#include <net/ethernet.h>
#include <net/if.h>
#include <regex.h>
#include <sched.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <memory>
#include <random>
#include <sstream>

#include "frame/arp_core.h"
#include "frame/wire.h"
#include "host/cable.h"
#include "host/settings.h"
#include "management/query_classes.h"

namespace {

using namespace std::chrono_literals;
using board::Record;

constexpr const char *DEVICE = "02:00:00:00:00:01", *NEIGHBOUR = "02:00:00:00:00:02";

std::unique_ptr<host::Device> device;
std::unique_ptr<host::Cables> cables;

/// The MAC that the device has for an address, "asked" while nobody answered, or "none".
std::string Entry(const std::string &ip)
{
    for (const Record &entry : device->Management().Read(ARP_QUERY_TABLE)) {
        if (entry.U32(0) == host::ParseIp(ip)) {
            char text[18];
            std::snprintf(text, sizeof text, "%02x:%02x:%02x:%02x:%02x:%02x", entry[4], entry[5], entry[6], entry[7],
                          entry[8], entry[9]);
            return entry.U32(52) != 0 ? "asked" : text;
        }
    }
    return "none";
}

/// The entry once it is as expected, or when the time is over.
std::string EntryWithin(std::chrono::milliseconds time, const std::string &ip, const std::string &expected)
{
    cables->RunUntil([&] { return Entry(ip) == expected; }, time);
    return Entry(ip);
}

int OpenNamespace()
{
    return open("/proc/self/ns/net", O_RDONLY | O_CLOEXEC);
}

/// In its scope the process is in this network, or in a new one.
class Inside {
public:
    explicit Inside(int network = -1)
    {
        EXPECT_EQ(network < 0 ? unshare(CLONE_NEWNET) : setns(network, CLONE_NEWNET), 0);
    }

    ~Inside()
    {
        EXPECT_EQ(setns(home, CLONE_NEWNET), 0);
        close(home);
    }

private:
    const int home = OpenNamespace();
};

/// A command of the shell that runs beside the device, in any network.
class Command {
public:
    Command(int network, const std::string &line)
    {
        int ends[2];
        EXPECT_EQ(pipe2(ends, O_CLOEXEC), 0);
        child = fork();
        if (child == 0) {
            dup2(ends[1], STDOUT_FILENO);
            dup2(ends[1], STDERR_FILENO);
            if (network < 0 || setns(network, CLONE_NEWNET) == 0) {
                execl("/bin/bash", "bash", "-c", line.c_str(), nullptr);
            }
            _exit(127);
        }
        close(ends[1]);
        out = ends[0];
        board::Watch(out, [this] {
            char text[4096];
            const ssize_t length = read(out, text, sizeof text);
            output.append(text, std::max<ssize_t>(length, 0));
            if (length <= 0) {
                board::Watch(out, {});
                hasEnded = true;
            }
        });
    }

    ~Command()
    {
        if (child > 0) {
            kill(child, SIGKILL);
            Wait();
        }
        close(out);
    }

    /// Its exit status.
    int Wait()
    {
        if (!cables->RunUntil([&] { return hasEnded; }, 20s)) {
            ADD_FAILURE() << "no end: " << output;
            kill(child, SIGKILL);
        }
        if (child > 0) {
            waitpid(child, &status, 0);
            child = 0;
        }
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

    pid_t child;
    std::string output;
    bool hasEnded = false;  // and all has been read

private:
    int out, status = 0;
};

/// Reads what the device sends on an interface, and expects ARP without a fault.
class Capture {
public:
    explicit Capture(const std::string &interface, int network = -1)
        : tcpdump(network, "exec tcpdump -Z root --immediate-mode -lnnet -Q in -i " + interface + " not ip and not ip6")
    {
        EXPECT_TRUE(cables->RunUntil([&] { return tcpdump.output.find("listening") != std::string::npos; }, 10s))
            << tcpdump.output;
    }

    ~Capture()
    {
        kill(tcpdump.child, SIGINT);
        tcpdump.Wait();
        regex_t good;
        EXPECT_EQ(regcomp(&good,
                          "^([0-9a-f:]{17}) > [0-9a-f:]{17}, (ethertype 802.1Q[^:]*: vlan [0-9]+, p 0, )?(ethertype "
                          "802.1Q [^ ]*, vlan [0-9]+, p 0, )?ethertype ARP [^:]*(, length [0-9]+:)? (Request who-has "
                          "[0-9.]+( \\([^ ]+\\))? tell [0-9.]+|Reply [0-9.]+ is-at \\1), length [0-9]+$",
                          REG_EXTENDED),
                  0);
        std::istringstream lines(tcpdump.output);
        uint32_t count = 0;
        for (std::string line; std::getline(lines, line);) {
            if (line.find(" > ") != std::string::npos) {
                EXPECT_EQ(regexec(&good, line.c_str(), 0, nullptr, 0), 0) << line;
                count++;
            }
        }
        EXPECT_GT(count, 0u) << tcpdump.output;
        regfree(&good);
    }

    /// How many lines hold this text.
    size_t Count(const std::string &text) const
    {
        size_t count = 0;
        for (size_t at = 0; (at = tcpdump.output.find(text, at)) != std::string::npos; at++) {
            count++;
        }
        return count;
    }

private:
    Command tcpdump;
};

int NewNetwork()
{
    const Inside inside;
    return OpenNamespace();
}

/// Runs a command that must succeed, and gives its output.
std::string Shell(const std::string &line, int network = -1)
{
    Command command(network, line);
    EXPECT_EQ(command.Wait(), 0) << line << "\n" << command.output;
    return command.output;
}

/// A Linux machine with a network of its own. Its interface is `lan`, the cable's other end has the cable's name.
class Machine {
public:
    Machine(const std::string &cable, const std::string &address) : network(NewNetwork())
    {
        const std::string path = "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(network);
        Shell("ip link add " + cable + " address " + DEVICE + " type veth peer name lan netns " + path +
              " && ip link set " + cable + " up");
        Run("ip link set lan address " + std::string(NEIGHBOUR) + " up && ip address add " + address + " dev lan");
        capture = std::make_unique<Capture>("lan", network);
    }

    ~Machine()
    {
        capture.reset();
        close(network);
    }

    std::string Run(const std::string &line)
    {
        return Shell(line, network);
    }

    const int network;
    std::unique_ptr<Capture> capture;
};

/// All tests share a device: a component takes some seconds until it knows its interfaces.
class Neighbours : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        if (unshare(CLONE_NEWNET) != 0) {
            return;
        }
        board::UseMachineClock();
        host::Plan plan;
        plan.partners = {ARP_COMP_TYPE_FES};
        device = std::make_unique<host::Device>(board::Program{Arp_Construct, Arp_MsgProcessor, Arp_Destroy}, plan);
        device->recordsSent = false;
        cables = std::make_unique<host::Cables>(*device);
        cables->Start();
    }

    static void TearDownTestSuite()
    {
        if (device) {
            EXPECT_EQ(device->Destroy(), 0u);
            EXPECT_EQ(device->Left(), std::vector<std::string>{});
            EXPECT_EQ(device->faults, std::vector<std::string>{});
            cables.reset();
            device.reset();
        }
    }

    void SetUp() override
    {
        if (!device) {
            GTEST_SKIP() << "no right to make network namespaces: run this as root";
        }
    }
};

TEST_F(Neighbours, ResolveTheDeviceAndAreResolved)
{
    Machine machine("plain", "192.0.2.2/24");
    machine.Run("ip address add 192.0.2.3/24 dev lan");
    const uint32_t ifIndex = cables->Add("plain", "192.0.2.1/24");

    EXPECT_NE(machine.Run("arping -f -w 5 -I lan 192.0.2.1").find("[02:00:00:00:00:01]"), std::string::npos);
    EXPECT_EQ(Entry("192.0.2.2"), NEIGHBOUR);
    machine.Run("echo > /dev/udp/192.0.2.1/9; sleep 0.2");
    EXPECT_NE(machine.Run("ip neighbour show 192.0.2.1").find(DEVICE), std::string::npos);

    device->Miss(ifIndex, "192.0.2.3");
    EXPECT_EQ(EntryWithin(200ms, "192.0.2.3", NEIGHBOUR), NEIGHBOUR);
    device->Miss(ifIndex, "192.0.2.9");
    EXPECT_EQ(EntryWithin(5s, "192.0.2.9", "asked"), "asked");

    cables->RunUntil([] { return false; }, 4s);             // until the device has announced itself
    machine.Run("! arping -D -c 1 -w 1 -I lan 192.0.2.1");  // in use
    machine.Run("arping -D -c 1 -w 1 -I lan 192.0.2.9");

    Shell("ip link set plain down");
    const clock_t before = clock();
    cables->RunUntil([] { return false; }, 500ms);
    EXPECT_LT(clock() - before, CLOCKS_PER_SEC / 4);  // a dead link costs nothing
    Shell("ip link set plain up");
    machine.Run("arping -f -w 5 -I lan 192.0.2.1");
}

TEST_F(Neighbours, FindAllAddressesAgainOnAnInterfaceMadeAnew)
{
    for (const bool isAnew : {false, true}) {
        Machine machine("remade", "10.8.0.2/24");
        for (const std::string own : {"10.8.0.1", "10.8.0.10"}) {
            if (!isAnew) {
                cables->Add("remade", own + "/24");
            }
            machine.Run("arping -f -w 5 -I lan " + own);
        }
        Shell("ip link delete remade");
    }
}

TEST_F(Neighbours, AreServedByWhateverBearsTheName)
{
    Machine first("named", "10.8.1.2/24"), second("other", "10.8.1.3/24");
    cables->Add("named", "10.8.1.1/24");
    first.Run("arping -f -w 5 -I lan 10.8.1.1");
    Shell(
        "ip link set named down && ip link set named name unnamed && ip link set unnamed up && "
        "ip link set other down && ip link set other name named && ip link set named up");
    second.Run("arping -f -w 5 -I lan 10.8.1.1");
    first.Run("! arping -c 1 -w 1 -I lan 10.8.1.1");
}

TEST_F(Neighbours, AreFollowedToANewMac)
{
    Machine machine("moving", "192.0.3.2/24");
    cables->Add("moving", "192.0.3.1/24");
    machine.Run("arping -f -w 5 -I lan 192.0.3.1");
    EXPECT_EQ(Entry("192.0.3.2"), NEIGHBOUR);
    const struct {
        const char *mac, *command;
    } moves[] = {{"02:00:00:00:00:03", "arping -U -c 1 -I lan 192.0.3.2"},
                 {"02:00:00:00:00:04", "arping -A -c 1 -I lan 192.0.3.2"},
                 {"02:00:00:00:00:05", "arping -f -w 5 -I lan 192.0.3.1"}};
    for (const auto &[mac, command] : moves) {
        cables->RunUntil([] { return false; }, 500ms);  // an entry that has only just changed is held for a moment
        machine.Run("ip link set lan address " + std::string(mac) + " && " + command);
        EXPECT_EQ(EntryWithin(3s, "192.0.3.2", mac), mac) << command;
    }
}

TEST_F(Neighbours, AreForgottenOnceTheyAreSilent)
{
    constexpr uint32_t EXPIRE = 4, PROBE_INTERVAL = 1, PROBES = 2;
    Machine machine("silent", "192.0.4.2/24");
    const uint32_t ifIndex = cables->Add("silent", "192.0.4.1/24");
    device->Management().Create(
        ARP_SETTING_IF_ARP,
        host::settings::IfArp{
            .ifIndex = ifIndex, .lifetime = EXPIRE, .probeInterval = PROBE_INTERVAL, .probes = PROBES});
    machine.Run("arping -f -w 5 -I lan 192.0.4.1");
    const std::string probe = "Request who-has 192.0.4.2";
    cables->RunUntil([] { return false; }, 6s);
    EXPECT_EQ(Entry("192.0.4.2"), NEIGHBOUR);
    const size_t answered = machine.capture->Count(probe);
    EXPECT_GT(answered, 0u);

    machine.Run("ip address flush dev lan");
    EXPECT_EQ(EntryWithin(15s, "192.0.4.2", "none"), "none");
    EXPECT_GT(machine.capture->Count(probe), answered);
}

/// Sends a request for the device's address, but something is wrong with it: one thing or all.
class Vandal {
public:
    Vandal(const Machine &machine, uint32_t deviceIp) : deviceIp(deviceIp)
    {
        const Inside inside(machine.network);
        packets = socket(AF_PACKET, SOCK_RAW | SOCK_CLOEXEC, 0);
        const sockaddr_ll place{.sll_family = AF_PACKET, .sll_ifindex = int(if_nametoindex("lan"))};
        EXPECT_EQ(bind(packets, reinterpret_cast<const sockaddr *>(&place), sizeof place), 0);
    }

    ~Vandal()
    {
        close(packets);
    }

    void Send()
    {
        constexpr size_t TYPE = 12, ARP = 14, SENDER_MAC = 22, SENDER_IP = 28;
        constexpr uint32_t SOMEBODY = 0x8000, STRANGE_IPS[] = {0, 0xFFFFFFFF, 0xE0000001, 0x7F000001};
        constexpr uint8_t STRANGE_MACS[][6] = {{}, {2, 0, 0, 0, 0, 1}, {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}, {1}};
        host::Wire wire;
        wire.U32(0xFFFFFFFF).U32(0xFFFF0200).U16(0).U16(Random(0x10000)).U16(ETH_P_ARP);
        wire.U16(1).U16(ETH_P_IP).U8(6).U8(4).U16(1).U32(0x02000000).U16(Random(0x10000));
        wire.U32(deviceIp + SOMEBODY + Random(SOMEBODY / 2)).U32(0).U16(0).U32(deviceIp);
        Record frame = wire;
        switch (Random(4)) {
        case 0:  // nothing but noise
            frame.resize(ARP + Random(200));
            std::generate(frame.begin() + ARP, frame.end(), random);
            break;
        case 1:  // cut
            frame.resize(ARP + Random(frame.size() - ARP));
            break;
        case 2:  // a few wrong bytes
            for (uint32_t i = 0; i <= Random(4); i++) {
                frame[TYPE + Random(frame.size() - TYPE)] = Random(256);
            }
            break;
        case 3:  // somebody that nobody is
            std::copy_n(STRANGE_MACS[Random(4)], 6, &frame[SENDER_MAC]);
            WireWriter(&frame[SENDER_IP], 4).U32(Random(2) ? deviceIp : STRANGE_IPS[Random(4)]);
            break;
        }
        sent += send(packets, frame.data(), frame.size(), 0) > 0;
    }

    uint32_t sent = 0;

private:
    uint32_t Random(size_t limit)
    {
        return random() % limit;
    }

    const uint32_t deviceIp;
    std::mt19937 random;
    int packets;
};

TEST_F(Neighbours, AreAnsweredWhileAnotherSendsRubbish)
{
    Machine machine("flooded", "10.5.0.2/16");
    machine.Run("ip address add 10.5.0.3/16 dev lan");
    const uint32_t ifIndex = cables->Add("flooded", "10.5.0.1/16");
    machine.Run("arping -f -w 5 -I lan 10.5.0.1");

    Vandal vandal(machine, host::ParseIp("10.5.0.1"));
    Command arping(machine.network, "arping -c 5 -w 10 -I lan 10.5.0.1");
    cables->RunUntil(
        [&] {
            for (uint32_t i = 0; i < 50; i++) {
                vandal.Send();
            }
            return arping.hasEnded;
        },
        20s);
    EXPECT_EQ(arping.Wait(), 0);
    EXPECT_NE(arping.output.find("Received 5 response"), std::string::npos) << arping.output;
    EXPECT_GT(vandal.sent, 10'000u);
    device->Miss(ifIndex, "10.5.0.3");
    EXPECT_EQ(EntryWithin(5s, "10.5.0.3", NEIGHBOUR), NEIGHBOUR);
}

host::Wire Tag(uint16_t vlan, uint16_t type = ETH_P_8021Q)
{
    return host::Wire().U16(type).U16(vlan);
}

/// A switch with one port in a VLAN, or in a VLAN in a VLAN, and a trunk that carries it with its tags.
class Switch {
public:
    Switch(const std::string &port, const std::string &trunk, const host::Wire &tags)
        : port(Open(port)), trunk(Open(trunk)), tags(tags)
    {
        board::Watch(this->port, [this] { ToTrunk(); });
        board::Watch(this->trunk, [this] { FromTrunk(); });
    }

    ~Switch()
    {
        for (const int socket : {port, trunk}) {
            board::Watch(socket, {});
            close(socket);
        }
    }

private:
    static constexpr size_t TYPE = 12;  // where the tags begin

    static int Open(const std::string &interface)
    {
        const int packets = socket(AF_PACKET, SOCK_RAW | SOCK_CLOEXEC, 0), on = 1;
        setsockopt(packets, SOL_PACKET, PACKET_AUXDATA, &on, sizeof on);
        setsockopt(packets, SOL_PACKET, PACKET_IGNORE_OUTGOING, &on, sizeof on);
        const sockaddr_ll place{.sll_family = AF_PACKET,
                                .sll_protocol = htons(ETH_P_ALL),
                                .sll_ifindex = int(if_nametoindex(interface.c_str()))};
        EXPECT_EQ(bind(packets, reinterpret_cast<const sockaddr *>(&place), sizeof place), 0) << interface;
        return packets;
    }

    /// Reads a frame. The kernel tells the outer tag apart; it is put back to its place.
    static Record Read(int packets)
    {
        Record frame(2000);
        iovec part{frame.data(), frame.size()};
        alignas(cmsghdr) char control[CMSG_SPACE(sizeof(tpacket_auxdata))];
        msghdr message{.msg_iov = &part, .msg_iovlen = 1, .msg_control = control, .msg_controllen = sizeof control};
        frame.resize(std::max<ssize_t>(recvmsg(packets, &message, 0), 0));
        tpacket_auxdata told{};
        if (const cmsghdr *head = CMSG_FIRSTHDR(&message)) {
            std::memcpy(&told, CMSG_DATA(head), sizeof told);
        }
        if (told.tp_status & TP_STATUS_VLAN_VALID) {
            const host::Wire tag = Tag(told.tp_vlan_tci, told.tp_vlan_tpid);
            frame.insert(frame.begin() + TYPE, tag.begin(), tag.end());
        }
        return frame;
    }

    void ToTrunk()
    {
        Record frame = Read(port);
        frame.insert(frame.begin() + TYPE, tags.begin(), tags.end());
        send(trunk, frame.data(), frame.size(), 0);
    }

    void FromTrunk()
    {
        Record frame = Read(trunk);
        const auto end = frame.begin() + TYPE + tags.size();
        const bool isUntagged = end[0] != ETH_P_8021Q >> 8;
        if (std::equal(tags.begin(), tags.end(), frame.begin() + TYPE) && isUntagged) {
            frame.erase(frame.begin() + TYPE, end);
            send(port, frame.data(), frame.size(), 0);
        }
    }

    const int port, trunk;
    const host::Wire tags;
};

TEST_F(Neighbours, ResolveAndAreResolvedBehindVlans)
{
    Shell("ip link add trunk type veth peer name tagged address " + std::string(DEVICE) +
          " && ip link set trunk up && ip link set tagged up");
    const Capture capture("trunk");
    const struct {
        const char *port, *served;
        host::Wire tags;
        std::string network;
    } cases[] = {{"single", "tagged.100", Tag(100), "10.6.1."},
                 {"double", "tagged.200.30", Tag(200).Raw(Tag(30)), "10.6.2."},
                 {"provider", "tagged.300.30", Tag(300, ETH_P_8021AD).Raw(Tag(30)), "10.6.3."}};
    for (const auto &[port, served, tags, network] : cases) {
        Machine machine(port, network + "2/24");
        machine.Run("ip address add " + network + "3/24 dev lan");
        const uint32_t ifIndex = cables->Add(served, network + "1/24");
        {
            const Switch other(port, "trunk", Tag(101));
            machine.Run("! arping -c 1 -w 1 -I lan " + network + "1");
        }
        const Switch between(port, "trunk", tags);
        machine.Run("arping -f -w 5 -I lan " + network + "1");
        EXPECT_EQ(Entry(network + "2"), NEIGHBOUR);
        device->Miss(ifIndex, network + "3");
        EXPECT_EQ(EntryWithin(5s, network + "3", NEIGHBOUR), NEIGHBOUR);
    }
}

TEST_F(Neighbours, ReachAnotherNetworkThroughAProxy)
{
    // Both take the other network for their own. The kernel forwards, to the neighbours that the device knows.
    std::ofstream forwarding("/proc/sys/net/ipv4/ip_forward");
    if (!(forwarding << 1 << std::flush)) {
        GTEST_SKIP() << "this machine lets no namespace forward";
    }
    std::vector<uint32_t> interfaces;
    Machine left("left", "10.7.1.2/16"), right("right", "10.7.2.2/16");
    for (const auto &[machine, cable, network] :
         {std::tuple(&left, "left", "10.7.1."), std::tuple(&right, "right", "10.7.2.")}) {
        const std::string own = std::string(network) + "1", host = std::string(network) + "2";
        interfaces.push_back(cables->Add(cable, own + "/24"));
        machine->Run("arping -f -w 5 -I lan " + own);
        Shell("ip route add " + host + "/32 dev " + cable + " && ip neighbour add " + host + " lladdr " + Entry(host) +
              " dev " + cable);
    }
    const std::string isReached = "timeout 1 bash -c 'echo > /dev/tcp/10.7.2.2/9' 2>&1 | grep refused";
    left.Run("! " + isReached);
    for (const uint32_t ifIndex : interfaces) {
        device->Management().Set(ARP_SETTING_IF_ARP, host::settings::IfArp{.ifIndex = ifIndex, .proxyForAny = true});
    }
    left.Run(isReached);
    EXPECT_NE(left.Run("ip neighbour show 10.7.2.2").find(DEVICE), std::string::npos);
}

TEST_F(Neighbours, MeetTheProgramItself)
{
    char path[4096] = {};
    EXPECT_GT(readlink("/proc/self/exe", path, sizeof path - 1), 0);
    const std::string program = std::string(path).substr(0, std::string(path).rfind('/')) + "/arp_host";
    EXPECT_EQ(Command(-1, program).Wait(), 0);
    Shell("ip link add eth1 type veth");
    for (const char *wrong :
         {"$PROGRAM nowhere 192.0.2.1/24", "$PROGRAM lo 192.0.2.1/24", "$PROGRAM eth1.4095 192.0.2.1/24",
          "$PROGRAM eth1 192.0.2.1", "$PROGRAM eth1 224.0.0.1/24", "$PROGRAM eth1 192.0.2.255/24",
          "$PROGRAM eth1 192.0.2.1/24 eth1 192.0.2.1/24",
          "ip address add 192.0.2.5/32 dev lo; $PROGRAM eth1 192.0.2.5/24",
          "$PROGRAM $(seq -f 'eth1 10.9.1.%g/16' 254) $(seq -f 'eth1 10.9.2.%g/16' 19)",  // one more than it can serve
          "setpriv --bounding-set=-all $PROGRAM eth1 192.0.2.1/24"}) {
        Command command(-1, "PROGRAM=" + program + "; " + wrong);
        EXPECT_EQ(command.Wait(), 2) << wrong;
        EXPECT_EQ(std::ranges::count(command.output, '\n'), 1) << command.output;
    }
}

}  // namespace
