// How many requests a second the whole program answers on a Linux interface, and how many the Linux kernel does in its
// place: the same pair of interfaces, the same hosts, the same sender. Whose turn it is has the interface to itself.

#include <arpa/inet.h>
#include <fcntl.h>
#include <linux/filter.h>
#include <linux/if_packet.h>
#include <net/ethernet.h>
#include <net/if.h>
#include <netinet/if_ether.h>
#include <sched.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>
#include <thread>

namespace {

using namespace std::chrono_literals;

constexpr uint32_t HOSTS = 500, BATCH = 100;  // fewer hosts than the kernel's table holds
constexpr uint32_t OWN = 0x0A000001;          // 10.0.0.1
constexpr auto WARM_UP = 1s, TIME = 3s;

void Check(bool good, const char *what)
{
    if (!good) {
        std::perror(what);
        std::exit(1);
    }
}

void Ip(const std::string &command)
{
    // The command inherits the namespace this process is in at that moment, so the place of a call
    // in main decides which end it works on.
    Check(std::system(("ip " + command).c_str()) == 0, command.c_str());
}

/// A new network namespace, which this process is in from now on.
int NewNamespace()
{
    Check(unshare(CLONE_NEWNET) == 0, "a network namespace");
    return open("/proc/self/ns/net", O_RDONLY | O_CLOEXEC);
}

/// The sender has the first CPU to itself. (The kernel answers on the CPU of who asks.)
void UseCpus(bool isSender)
{
    cpu_set_t cpus;
    CPU_ZERO(&cpus);
    for (uint32_t i = 0; i < std::thread::hardware_concurrency(); i++) {
        if ((i == 0) == isSender) {
            CPU_SET(i, &cpus);
        }
    }
    sched_setaffinity(0, sizeof cpus, &cpus);
}

/// Sends requests from many hosts in turn, and lets the kernel count the replies.
class Sender {
public:
    explicit Sender(const char *interface)
    {
        // Binds the replies socket to ARP on this interface. The socket was made with protocol 0
        // and hears nothing until then, so the filter has to be attached before the bind: no
        // unfiltered packet gets into the count.
        const sockaddr_ll place{
            .sll_family = AF_PACKET, .sll_protocol = htons(ETH_P_ARP), .sll_ifindex = int(if_nametoindex(interface))};
        // Protocol 0 keeps the sending socket from receiving anything.
        const sockaddr_ll nothing{.sll_family = AF_PACKET, .sll_ifindex = place.sll_ifindex};
        const int on = 1;
        setsockopt(out, SOL_PACKET, PACKET_QDISC_BYPASS, &on, sizeof on);
        setsockopt(replies, SOL_PACKET, PACKET_IGNORE_OUTGOING, &on, sizeof on);
        // Byte 20 is the ARP operation (14 bytes of Ethernet head and 6 more), byte 28 the
        // sender's address. A mismatch jumps to the last instruction, which returns 0 and drops
        // the packet: from index 1 over 3, from index 3 over 1. Loaded values are in host order,
        // so the constants need no htons.
        sock_filter isReply[] = {{BPF_LD | BPF_H | BPF_ABS, 0, 0, 20}, {BPF_JMP | BPF_JEQ | BPF_K, 0, 3, ARPOP_REPLY},
                                 {BPF_LD | BPF_W | BPF_ABS, 0, 0, 28}, {BPF_JMP | BPF_JEQ | BPF_K, 0, 1, OWN},
                                 {BPF_RET | BPF_K, 0, 0, 64},          {BPF_RET | BPF_K, 0, 0, 0}};
        const sock_fprog filter{std::size(isReply), isReply};
        setsockopt(replies, SOL_SOCKET, SO_ATTACH_FILTER, &filter, sizeof filter);
        Check(bind(out, reinterpret_cast<const sockaddr *>(&nothing), sizeof nothing) == 0 &&
                  bind(replies, reinterpret_cast<const sockaddr *>(&place), sizeof place) == 0,
              "packet sockets");
        for (uint32_t i = 0; i < HOSTS; i++) {
            const uint32_t ip = htonl(OWN + 1 + i), own = htonl(OWN);
            const uint8_t mac[ETH_ALEN] = {2, 0, 0, 1, uint8_t(i >> 8), uint8_t(i)};
            ether_arp arp{.ea_hdr = {htons(ARPHRD_ETHER), htons(ETH_P_IP), ETH_ALEN, 4, htons(ARPOP_REQUEST)}};
            std::memcpy(arp.arp_sha, mac, ETH_ALEN);
            std::memcpy(arp.arp_spa, &ip, 4);
            std::memcpy(arp.arp_tpa, &own, 4);
            ether_header head{.ether_type = htons(ETH_P_ARP)};
            std::memset(head.ether_dhost, 0xFF, ETH_ALEN);
            std::memcpy(head.ether_shost, mac, ETH_ALEN);
            std::memcpy(&frames[i][0], &head, sizeof head);
            std::memcpy(&frames[i][sizeof head], &arp, sizeof arp);
            // The message headers point to parts, and these into frames, all within this object,
            // so a Sender must stay where it was built.
            parts[i] = {frames[i].data(), frames[i].size()};
            headers[i].msg_hdr.msg_iov = &parts[i];
            headers[i].msg_hdr.msg_iovlen = 1;
        }
    }

    /// True as soon as somebody answers.
    bool IsAnswered()
    {
        for (int i = 0; i < 100; i++) {
            sendmmsg(out, headers.data(), 1, 0);
            std::this_thread::sleep_for(100ms);
            if (Replies() > 0) {
                return true;
            }
        }
        return false;
    }

    double Measure(const char *who)
    {
        // The warm-up's replies are fetched and thrown away, so that the count starts with the
        // timed run. The time is taken again afterwards because the last batch may end later than
        // TIME.
        Send(WARM_UP);
        Replies();
        const auto start = std::chrono::steady_clock::now();
        const uint64_t sent = Send(TIME);
        const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        const double answered = Replies() / seconds;
        std::printf("%-12s %9.0f of %9.0f requests a second answered\n", who, answered, sent / seconds);
        return answered;
    }

private:
    uint64_t Send(std::chrono::steady_clock::duration time)
    {
        uint64_t sent = 0;
        for (const auto end = std::chrono::steady_clock::now() + time; std::chrono::steady_clock::now() < end;) {
            // HOSTS has to be a multiple of BATCH: the start goes 0, 100, up to 400 and back to 0,
            // so a batch never reaches past the array. A batch sent in part would upset these
            // steps, hence the check below.
            const int count = sendmmsg(out, &headers[sent % HOSTS], BATCH, 0);
            Check(count == BATCH, "sending");
            sent += count;
        }
        return sent;
    }

    /// How many came since the last call: read or not, all that pass the filter count.
    uint32_t Replies()
    {
        tpacket_stats counted{};
        socklen_t size = sizeof counted;
        // Reading these statistics sets them back to zero. They include packets that found the
        // socket's buffer full, so nobody has to read the socket.
        getsockopt(replies, SOL_PACKET, PACKET_STATISTICS, &counted, &size);
        return counted.tp_packets;
    }

    const int out = socket(AF_PACKET, SOCK_RAW | SOCK_CLOEXEC, 0),
              replies = socket(AF_PACKET, SOCK_RAW | SOCK_CLOEXEC, 0);
    std::array<std::array<uint8_t, 60>, HOSTS> frames{};
    std::array<iovec, HOSTS> parts{};
    std::array<mmsghdr, HOSTS> headers{};
};

}  // namespace

int main(int, char **arguments)
{
    const std::string self = arguments[0];
    // The program is expected beside this one: build/answers gives build/arp_host. Without a slash
    // rfind returns npos, adding 1 wraps it to 0, and the bare name is left.
    const std::string program = self.substr(0, self.rfind('/') + 1) + "arp_host";
    if (setsid() > 0) {
        std::ofstream("/proc/self/autogroup") << -20;  // what else the machine does should not count
    }
    const int device = NewNamespace();
    NewNamespace();
    // The descriptor closes on exec, so the ip command gets to the device's namespace by its path
    // under this process.
    const std::string fd = "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(device);
    Ip("link add hosts type veth peer name device netns " + fd);
    Ip("link set hosts arp off up");
    Sender sender("hosts");
    // The sender's sockets stay in the namespace they were made in. The process moves to the
    // device's side, and the child forked below inherits that.
    setns(device, CLONE_NEWNET);
    // With ARP off and no address set, the kernel leaves the requests to the program.
    Ip("link set device arp off up");

    const pid_t child = fork();
    if (child == 0) {
        UseCpus(false);
        dup2(open("/dev/null", O_WRONLY), STDOUT_FILENO);
        execl(program.c_str(), program.c_str(), "device", "10.0.0.1/8", nullptr);
        std::perror(program.c_str());
        _exit(1);
    }
    UseCpus(true);
    Check(sender.IsAnswered(), "no answer from the program");
    const double ours = sender.Measure("the program");
    kill(child, SIGTERM);
    // Waits until the program is gone, so that the kernel's turn has the interface to itself.
    waitpid(child, nullptr, 0);

    Ip("link set device arp on");
    Ip("address add 10.0.0.1/8 dev device");
    Check(sender.IsAnswered(), "no answer from the kernel");
    return ours < sender.Measure("the kernel");
}
