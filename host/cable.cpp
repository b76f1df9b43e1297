/*
 * Joins the device to real Linux interfaces: ARP frames from a packet socket become packets of its
 * receive pipe, and packets that it sends become tagged Ethernet frames. A Line holds the socket
 * of one Linux interface; a Port is one interface of the device, found by its tags on the way in
 * and by its index on the way out. Link changes come over netlink and reach the device through the
 * Line. Callbacks given to the board drive both directions, so nothing moves unless the board
 * runs. Call Add for the interfaces first and Start afterwards, which waits for their state.
 */
#include "cable.h"

#include <arpa/inet.h>
#include <linux/filter.h>
#include <linux/if_packet.h>
#include <linux/netlink.h>
#include <linux/rtnetlink.h>
#include <net/ethernet.h>
#include <net/if.h>
#include <net/if_arp.h>
#include <sched.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <fstream>
#include <optional>
#include <system_error>

#include "frame/wire.h"
#include "management/arp_bas_cfg.h"
#include "management/setting_classes.h"
#include "table/arp_bas_policy.h"

namespace host {

namespace {

constexpr size_t BATCH = 256, FRAME = 512;  // frames sent at once, and their room
// Lengths in bytes: a VLAN tag, the least Ethernet frame without its checksum, and an ARP packet
// for IPv4.
constexpr size_t TAG = 4, SHORTEST = 60, ARP = 28;
constexpr size_t HEAD = 4, SOURCE_AT = 0, DESTINATION_AT = 6;  // of link information; in an Ethernet record's value
constexpr uint16_t VLAN_ID = 0xFFF;

// Received frames lie in a ring that the kernel fills.
constexpr uint32_t SLOT = 256, SLOTS = 16384, BLOCK = 1 << 16;

/// Lets only ARP through, whatever tags are before it. The kernel takes the outer one out of the frame.
constexpr sock_filter IS_ARP[] = {{BPF_LD | BPF_H | BPF_ABS, 0, 0, 12},
                                  {BPF_JMP | BPF_JEQ | BPF_K, 4, 0, ETH_P_ARP},
                                  {BPF_JMP | BPF_JEQ | BPF_K, 1, 0, ETH_P_8021Q},
                                  {BPF_JMP | BPF_JEQ | BPF_K, 0, 3, ETH_P_8021AD},
                                  {BPF_LD | BPF_H | BPF_ABS, 0, 0, 16},
                                  {BPF_JMP | BPF_JEQ | BPF_K, 0, 1, ETH_P_ARP},
                                  {BPF_RET | BPF_K, 0, 0, SLOT},
                                  {BPF_RET | BPF_K, 0, 0, 0}};

// Takes the reason from errno, so it must follow the failed call directly, or errno must be set
// first, as Add does.
[[noreturn]] void Fail(const std::string &what)
{
    throw std::system_error(errno, std::generic_category(), what);
}

/// Asks for the state of all links; the answers come like changes.
void AskForLinks(int socket)
{
    // Header and body are sent as one piece, and the length in the header covers both. The dump
    // flag asks for all links instead of one.
    struct {
        nlmsghdr head = {sizeof(nlmsghdr) + sizeof(ifinfomsg), RTM_GETLINK, NLM_F_REQUEST | NLM_F_DUMP, 0, 0};
        ifinfomsg link = {};
    } request;
    if (send(socket, &request, sizeof request, 0) < 0) {
        Fail("the state of the links");
    }
}

/// The VLAN that a text names, or 0.
uint16_t ReadVlan(const std::string &text)
{
    char *end = nullptr;
    // strtoul alone would take a leading blank or sign, hence the look at the first character.
    // Without a digit `end` stays null and the result is 0. "42" gives 42, while "42a" and "4095"
    // give 0.
    const unsigned long vlan = std::isdigit(text[0]) ? std::strtoul(text.c_str(), &end, 10) : 0;
    return end && *end == '\0' && vlan < VLAN_ID ? static_cast<uint16_t>(vlan) : 0;
}

/// The address of a host, with the length of its network.
bool IsAddress(const std::string &text)
{
    const size_t slash = text.find('/');
    in_addr address;
    char *end = nullptr;
    // A text without a slash gets 99, which the range check below refuses before it looks at
    // `end`, still null then. The order of those checks matters.
    const unsigned long length = slash == text.npos ? 99 : std::strtoul(text.c_str() + slash + 1, &end, 10);
    if (length < 1 || length > 32 || *end != '\0' || !std::isdigit(text[slash + 1]) ||
        inet_pton(AF_INET, text.substr(0, slash).c_str(), &address) != 1) {
        return false;
    }
    // The 64-bit constant keeps a shift by 32 defined. A length of 24 leaves 0xFF for the host's
    // part.
    const uint32_t ip = ntohl(address.s_addr), hosts = 0xFFFFFFFFull >> length;
    // Refuses networks that begin with 0, and multicast and everything above it. The host's part
    // may be neither all zeros nor all ones, except with lengths of 31 and 32, where no address is
    // set aside for network or broadcast.
    return ip >> 24 != 0 && ip >> 28 < 14 && (length >= 31 || ((ip & hosts) != 0 && (ip & hosts) != hosts));
}

}  // namespace

// Tries a new network namespace with the rights at hand, then one inside a new user namespace,
// which needs no privilege where the system allows it. Call it before any other thread starts,
// since a process with several threads can't enter a new user namespace, and before sockets are
// opened, since they stay in the network where they were made.
bool EnterOwnNetwork()
{
    // Read before the namespace changes: until the maps below are written, the process would see
    // only the overflow IDs.
    const uid_t user = getuid();
    const gid_t group = getgid();
    if (unshare(CLONE_NEWNET) == 0) {
        return true;
    }
    if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0) {
        return false;
    }
    prctl(PR_SET_DUMPABLE, 1);  // else a program that was given a right of its own can't write what follows
    // The kernel lets an unprivileged process write gid_map only after setgroups was denied. Each
    // stream is a temporary that closes at the end of its statement, so the writes happen in this
    // order.
    std::ofstream("/proc/self/setgroups") << "deny";  // who isn't root is it in there
    std::ofstream("/proc/self/uid_map") << "0 " << user << " 1";
    std::ofstream("/proc/self/gid_map") << "0 " << group << " 1";
    return true;
}

/// One interface of the device.
struct Cables::Port {
    // Not owned; the Line belongs to `lines` in Cables.
    Line *line;
    uint32_t ifIndex;
    Tags tags;
    board::Record link;  // link information of a received frame, as it will be filled
    std::vector<std::string> addresses;
    // As given to Add. It stays empty for an untagged port that was made only because a tagged one
    // needs it.
    std::string name;
};

/// What neighbours put before the outer VLAN: 0x8100 as customers do, or 0x88a8 as providers do. Each is spoken to as
/// he speaks; whoever wasn't heard yet is told in both ways, once both were heard.
class TagTypes {
public:
    void Hear(const uint8_t *mac, bool isProvider)
    {
        // A neighbour that shares the place pushes out the one before, who then counts as not
        // heard yet.
        Speaker &speaker = speakers[Place(mac)];
        std::memcpy(speaker.mac.byte, mac, ETH_ALEN);
        speaker.isKnown = true;
        speaker.isProvider = isProvider;
        (isProvider ? hasProviders : hasCustomers) = true;
    }

    /// Calls `write` with each type that a frame to this neighbour, or to all, must bear.
    template <class Write>
    void ForEach(const ARP_MAC &destination, Write write) const
    {
        const Speaker &speaker = speakers[Place(destination.byte)];
        const bool isKnown = speaker.isKnown && speaker.mac == destination;
        // A known neighbour gets one type, his own. For others it depends on who was heard: nobody
        // or customers only gives 0x8100, providers only gives 0x88a8, both gives two frames. So
        // at least one is written in each case.
        if (isKnown ? !speaker.isProvider : hasCustomers || !hasProviders) {
            write(ETH_P_8021Q);
        }
        if (isKnown ? speaker.isProvider : hasProviders) {
            write(ETH_P_8021AD);
        }
    }

private:
    struct Speaker {
        ARP_MAC mac{};
        bool isKnown = false, isProvider = false;
    };

    static size_t Place(const uint8_t *mac)
    {
        // Mixes the last three bytes, the ones that differ most within one maker's devices: 0, 1,
        // 7 gives 38. Different MACs may meet in a place, which is why ForEach compares the whole
        // address.
        return ((mac[3] * 31 + mac[4]) * 31 + mac[5]) % 1024;
    }

    std::array<Speaker, 1024> speakers{};  // the last one heard of each place
    bool hasProviders = false, hasCustomers = false;
};

/// One Linux interface with its packet socket. It may be deleted, and be made again under its name.
class Cables::Line {
public:
    explicit Line(Cables &cables) : cables(cables) {}
    ~Line();

    /// False when the interface isn't there or refuses; `errno` tells why.
    bool Open(const std::string &name);
    void Close();

    void Receive();
    void Write(const ARP_MAC &destination, const ARP_MAC &source, Tags tags, const board::Bytes &arp);
    void Flush();
    /// Tells the device how the link is now.
    void Change(const ARP_MAC &newMac, bool isUp);

    int index = 0;  // 0: closed
    ARP_MAC mac{};
    std::optional<bool> up;  // unknown at first
    // Points into the ports of Cables, so entries there must stay in place while the Line has
    // them.
    std::map<Tags, const Port *> ports;

private:
    void Take(const uint8_t *frame, size_t length, Tags tags);
    void Write(const ARP_MAC &destination, const ARP_MAC &source, Tags tags, uint16_t outerType,
               const board::Bytes &arp);

    Cables &cables;
    TagTypes tagTypes;
    int packets = -1;
    uint8_t *ring = nullptr;
    uint32_t next = 0;  // slot

    // Open stores pointers to these buffers in `parts` and `headers`, so a Line must not be moved
    // or copied; Cables holds it by unique_ptr.
    std::array<std::array<uint8_t, FRAME>, BATCH> frames{};  // to be sent
    std::array<iovec, BATCH> parts{};
    std::array<mmsghdr, BATCH> headers{};
    size_t count = 0;
};

Cables::Line::~Line()
{
    Close();
}

// The socket is made with protocol 0 and hears nothing until bind, so the filter is in place
// before the first frame. The version is set before the ring, whose layout depends on it. When a
// step fails, the socket stays open until the next Close, and `index` stays 0, which tells
// FollowLink to try again.
bool Cables::Line::Open(const std::string &name)
{
    Close();
    const int on = 1, version = TPACKET_V2, found = static_cast<int>(if_nametoindex(name.c_str()));
    const sock_fprog filter{std::size(IS_ARP), const_cast<sock_filter *>(IS_ARP)};
    // 256 * 16384 / 65536 = 64 blocks, 4 MiB in all. The kernel demands that the number of slots
    // matches the blocks exactly.
    const tpacket_req size{BLOCK, SLOT * SLOTS / BLOCK, SLOT, SLOTS};
    sockaddr_ll place{.sll_family = AF_PACKET, .sll_protocol = htons(ETH_P_ALL), .sll_ifindex = found};
    socklen_t length = sizeof place;
    packets = socket(AF_PACKET, SOCK_RAW | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (found == 0 || packets < 0 || setsockopt(packets, SOL_PACKET, PACKET_VERSION, &version, sizeof version) < 0 ||
        setsockopt(packets, SOL_SOCKET, SO_ATTACH_FILTER, &filter, sizeof filter) < 0 ||
        setsockopt(packets, SOL_PACKET, PACKET_RX_RING, &size, sizeof size) < 0 ||
        bind(packets, reinterpret_cast<const sockaddr *>(&place), sizeof place) < 0 ||
        getsockname(packets, reinterpret_cast<sockaddr *>(&place), &length) < 0) {
        return false;
    }
    if (place.sll_hatype != ARPHRD_ETHER) {  // a tunnel, where nobody asks for MACs
        errno = EMEDIUMTYPE;
        return false;
    }
    void *memory = mmap(nullptr, size_t{SLOT} * SLOTS, PROT_READ | PROT_WRITE, MAP_SHARED, packets, 0);
    if (memory == MAP_FAILED) {
        return false;
    }
    ring = static_cast<uint8_t *>(memory);
    next = 0;
    index = found;
    // Without this the ring would also bring back the frames that we send ourselves.
    setsockopt(packets, SOL_PACKET, PACKET_IGNORE_OUTGOING, &on, sizeof on);
    // These links never change afterwards; Write only sets the length of each part.
    for (size_t i = 0; i < BATCH; i++) {
        parts[i].iov_base = frames[i].data();
        headers[i].msg_hdr.msg_iov = &parts[i];
        headers[i].msg_hdr.msg_iovlen = 1;
    }
    board::Watch(packets, [this] { Receive(); });
    return true;
}

// Watching ends before the ring and the socket go, so Receive isn't called without them. MAC,
// state and ports stay, so the device keeps its interfaces when the Linux one comes back. It may
// be called on a Line that is closed or only half open.
void Cables::Line::Close()
{
    if (ring) {
        board::Watch(packets, {});
        munmap(ring, size_t{SLOT} * SLOTS);
    }
    if (packets >= 0) {
        close(packets);
    }
    ring = nullptr;
    packets = -1;
    index = 0;
}

void Cables::Line::Receive()
{
    // Takes no more than 256 frames a call; the rest keep their slots, and a flood can't hold up
    // the board's other work for long.
    for (size_t i = 0; i < BATCH; i++) {
        auto *head = reinterpret_cast<tpacket2_hdr *>(ring + size_t{next} * SLOT);
        // The acquiring load pairs with the kernel's store: no byte of the frame may be read
        // before its status says that the slot is ours.
        const uint32_t status = __atomic_load_n(&head->tp_status, __ATOMIC_ACQUIRE);
        if (!(status & TP_STATUS_USER)) {
            int error;  // once read, a link that went down leaves the device in peace
            socklen_t size = sizeof error;
            if (i == 0) {
                getsockopt(packets, SOL_SOCKET, SO_ERROR, &error, &size);
            }
            return;
        }
        // Only the lower 12 bits are the VLAN; priority bits go. A tag with VLAN 0 carries a
        // priority alone and counts as no tag.
        const uint16_t vlan = status & TP_STATUS_VLAN_VALID ? head->tp_vlan_tci & VLAN_ID : 0;
        const uint8_t *frame = reinterpret_cast<uint8_t *>(head) + head->tp_mac;
        if (vlan) {
            // If the kernel doesn't tell the type, the neighbour is taken for a customer with
            // 0x8100.
            const bool isTypeKnown = status & TP_STATUS_VLAN_TPID_VALID;
            tagTypes.Hear(frame + ETH_ALEN, isTypeKnown && head->tp_vlan_tpid == ETH_P_8021AD);
        }
        Take(frame, head->tp_snaplen, {.outer = vlan});
        // Gives the slot back to the kernel, which may overwrite it at once. Take must have copied
        // what it needs by then.
        __atomic_store_n(&head->tp_status, TP_STATUS_KERNEL, __ATOMIC_RELEASE);
        next = (next + 1) % SLOTS;
    }
}

void Cables::Line::Take(const uint8_t *frame, size_t length, Tags tags)
{
    WireReader bytes(frame, length);
    size_t at = sizeof(ether_header);
    // The type lies at 12. If it isn't ARP, the filter has made sure that a tag stands there, so
    // its VLAN is at 14 and ARP starts at 18 instead of 14. The tag is the inner one if the kernel
    // has already taken out an outer one.
    if (bytes.U16(at - 2) != ETH_P_ARP) {
        (tags.outer ? tags.inner : tags.outer) = bytes.U16(at) & VLAN_ID;
        at += TAG;
    }
    const auto port = ports.find(tags);
    // Tags have to match a port exactly. Frames for others are dropped, and so is all that comes
    // before Start has opened the receive pipe.
    if (port == ports.end() || length <= at || cables.device.receivePipe == 0) {
        return;
    }
    board::Packet &packet = cables.packets.Receive(cables.device.receivePipe);
    packet.data.assign(frame + at, frame + length);
    packet.Common().receiveIfIndex = packet.Common().portIfIndex = port->second->ifIndex;
    board::Record &link = packet.info[MBUF_INFO_LINK];
    // The prepared information is copied whole and only the two MACs are filled in. They change
    // places: a frame has the destination first, the record has the source first.
    link = port->second->link;
    uint8_t *ethernet = &link[2 * HEAD];  // the value of the first record
    std::memcpy(ethernet + SOURCE_AT, frame + ETH_ALEN, ETH_ALEN);
    std::memcpy(ethernet + DESTINATION_AT, frame, ETH_ALEN);
    // The callback is given no length, so it is called only when a whole ARP packet is there.
    // False means received, true means sent.
    if (cables.onPacket && length >= at + ARP) {
        cables.onPacket(frame + at, false);
    }
}

void Cables::Line::Write(const ARP_MAC &destination, const ARP_MAC &source, Tags tags, const board::Bytes &arp)
{
    if (tags.outer == 0) {
        Write(destination, source, tags, 0, arp);
    } else {
        tagTypes.ForEach(destination, [&](uint16_t type) { Write(destination, source, tags, type, arp); });
    }
}

void Cables::Line::Write(const ARP_MAC &destination, const ARP_MAC &source, Tags tags, uint16_t outerType,
                         const board::Bytes &arp)
{
    // A full batch leaves at once. The flush posted for its first frame is still to come and takes
    // whatever gathers after it, so only an empty batch needs a new one.
    if (count == BATCH) {
        Flush();
    } else if (count == 0) {
        cables.device.Post([this] { Flush(); });  // as soon as the component has done what it does now
    }
    WireWriter frame(frames[count].data(), FRAME);
    frame.Mac(destination).Mac(source);
    if (tags.outer) {
        frame.U16(outerType).U16(tags.outer);
    }
    if (tags.inner) {
        frame.U16(ETH_P_8021Q).U16(tags.inner);
    }
    frame.U16(ETH_P_ARP).Bytes(arp.data(), arp.size());
    // An untagged frame has 14 + 28 = 42 bytes and gets 18 zeros; with two tags it has 50 and gets
    // 10.
    if (frame.Length() < SHORTEST) {
        frame.Zeros(SHORTEST - frame.Length());
    }
    parts[count].iov_len = frame.Length();
    // A frame that didn't fit its 512 bytes makes the writer false. It isn't counted, and the next
    // frame takes its place.
    count += frame ? 1 : 0;
}

void Cables::Line::Flush()
{
    // sendmmsg may take only some of the frames, so the rest are offered again. Stepping over a
    // refused one makes sure that the loop ends, even when the Line was closed in the meantime.
    for (size_t at = 0; at < count;) {
        const int sent = sendmmsg(packets, &headers[at], count - at, 0);
        at += sent > 0 ? sent : 1;  // one that the kernel refuses is lost, as on any wire
    }
    count = 0;
}

void Cables::Line::Change(const ARP_MAC &newMac, bool isUp)
{
    InterfaceManager &interfaces = cables.device.interfaces;
    for (const auto &[tags, port] : ports) {
        // Compared with the old values, which are replaced only after all ports were told. An
        // unknown state equals neither up nor down, so the first report always reaches the device.
        if (newMac != mac) {
            interfaces.SetMac(port->ifIndex, newMac);
        }
        if (isUp != up) {
            interfaces.SetState(port->ifIndex, isUp);
        }
    }
    mac = newMac;
    up = isUp;
}

Cables::Cables(Device &device) : device(device), packets(device.Part<board::Packets>())
{
    changes = socket(AF_NETLINK, SOCK_RAW | SOCK_NONBLOCK | SOCK_CLOEXEC, NETLINK_ROUTE);
    // Joins the group before anybody asks for the links, so a change that follows the answer isn't
    // missed.
    const sockaddr_nl place{.nl_family = AF_NETLINK, .nl_groups = RTMGRP_LINK};
    if (changes < 0 || bind(changes, reinterpret_cast<const sockaddr *>(&place), sizeof place) < 0) {
        Fail("the state of the links");
    }
    board::Watch(changes, [this] { Follow(); });
    packets.onSent = [this](const board::Packet &packet) { Write(packet); };
    // Linux and others ask whether an address is free before they take it.
    device.Management().Create(ARP_SETTING_PRODUCT_WORD, board::Record().U32(0, ARP_SPEC_PROBE_DEFENCE).U32(4, 1));
}

Cables::~Cables()
{
    // Flushes that were posted hold the address of their Line, so they must run while the lines
    // still exist.
    board::Run();  // what was sent leaves
    // The device outlives this object, and its callback must not be left with a dead `this`.
    packets.onSent = nullptr;
    board::Watch(changes, {});
    close(changes);
}

uint32_t Cables::Add(const std::string &name, const std::string &address)
{
    if (!IsAddress(address)) {
        throw std::runtime_error(address +
                                 " is no address of a host with the length of its network, like 192.0.2.1/24");
    }
    std::string lineName = name;
    Tags tags;
    // Cuts VLANs off the end until an interface of that name exists. If only eth0 does,
    // "eth0.10.20" yields 20 first and then 10, which ends as outer 10 and inner 20. If Linux has
    // an eth0.10 itself, that is the line and 20 its outer VLAN. A third VLAN is refused.
    while (if_nametoindex(lineName.c_str()) == 0) {
        const size_t dot = lineName.rfind('.');
        const uint16_t vlan = dot == lineName.npos ? 0 : ReadVlan(lineName.substr(dot + 1));
        if (vlan == 0 || tags.inner != 0) {
            errno = ENODEV;
            Fail(name);
        }
        tags = {vlan, tags.outer};
        lineName.resize(dot);
    }
    std::unique_ptr<Line> &line = lines[lineName];
    if (!line) {
        line = std::make_unique<Line>(*this);
        if (!line->Open(lineName)) {
            Fail(errno == EMEDIUMTYPE ? lineName + " is no Ethernet interface" : lineName);
        }
        // The untagged port comes first, since AddPort takes it as the main interface of each
        // tagged one.
        AddPort(*line, {});
        AskForLinks(changes);
    }
    // Tags that have a port already share it, so a second address for the same name joins the
    // first.
    const uint32_t ifIndex = line->ports.contains(tags) ? line->ports[tags]->ifIndex : AddPort(*line, tags);
    ports.at(ifIndex).name = name;
    std::vector<std::string> &addresses = ports.at(ifIndex).addresses;
    if (addresses.size() == ARP_IF_MAX_IP) {
        throw std::runtime_error(name + " can't serve more than " + std::to_string(ARP_IF_MAX_IP) + " addresses");
    }
    addresses.push_back(address);
    // Hands over the complete list each time, not just the new address.
    device.interfaces.SetAddresses(ifIndex, addresses);
    return ifIndex;
}

uint32_t Cables::AddPort(Line &line, Tags tags)
{
    // Relies on the untagged port being there; only that one itself has 0 as its main interface.
    const uint32_t mainIfIndex = tags.outer ? line.ports[{}]->ifIndex : 0;
    const uint32_t ifIndex = device.AddInterface({.address = "",
                                                  .mac = line.mac,
                                                  .up = line.up.value_or(false),
                                                  .mainIfIndex = mainIfIndex,
                                                  .outerVlan = tags.outer,
                                                  .innerVlan = tags.inner});
    // Serves only to build the link information once for the port. The MACs stay open, for Take to
    // fill in with each frame.
    board::Packet frame;
    frame.AddLink(ETHERNET_LINK, 24, board::Record().U32(16, mainIfIndex ? mainIfIndex : ifIndex));
    if (tags.inner) {
        frame.AddLink(DOUBLE_TAG_LINK, 20, board::Record().U16(4, tags.inner).U16(6, tags.outer).U32(8, ifIndex));
    } else if (tags.outer) {
        frame.AddLink(TAG_LINK, 16, board::Record().U16(4, tags.outer).U32(8, ifIndex));
    }
    // The Line keeps a pointer to the entry in `ports`, so both ways of finding a port lead to the
    // same one.
    line.ports[tags] = &(ports[ifIndex] = {&line, ifIndex, tags, frame.info[MBUF_INFO_LINK], {}, {}});
    return ifIndex;
}

const std::string &Cables::Name(uint32_t ifIndex) const
{
    return ports.at(ifIndex).name;
}

void Cables::Start()
{
    if (const uint32_t result = device.Begin()) {
        throw std::runtime_error("the component can't be constructed: " + std::to_string(result));
    }
    if (!RunUntil([&] { return device.interfaces.IsRegistered(); }, std::chrono::seconds(10))) {
        throw std::runtime_error("the component does not register for interfaces");
    }
    device.OpenReceivePipe();
    // Waits up to a second for the first state of every line. The result isn't used: a link that
    // doesn't answer in time is reported to the device later, through Change.
    RunUntil([&] { return std::ranges::all_of(lines, [](const auto &line) { return line.second->up.has_value(); }); },
             std::chrono::seconds(1));
}

bool Cables::RunUntil(const std::function<bool()> &condition, std::chrono::milliseconds time)
{
    using Clock = std::chrono::steady_clock;
    for (const auto end = Clock::now() + time; !condition();) {
        // Rounded up, so that 0.3 ms left becomes a wait of 1 ms and not an early end. The
        // condition is looked at before the time, so one that came true during the last wait still
        // counts.
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
        if (left <= 0) {
            return false;
        }
        board::WaitAndRun(static_cast<int32_t>(left));
    }
    return true;
}

void Cables::Write(const board::Packet &packet)
{
    const auto port = ports.find(packet.sendIfIndex);
    const board::Record &info = packet.info[MBUF_INFO_LINK];
    if (port == ports.end() || info.size() < HEAD) {
        return;
    }
    ARP_MAC source{}, destination{};
    // The port's own tags hold unless a record names others, as when one interface sends to many
    // VLANs.
    Tags tags = port->second.tags;
    for (HostItems records(HostReader(info.data(), info.size()).From(HEAD)); records.Next();) {
        HostReader &value = records.value;
        switch (records.type) {
        case ETHERNET_LINK:
            source = value.Mac(SOURCE_AT);
            destination = value.Mac(DESTINATION_AT);
            break;
        case TAG_LINK:
            // Replaces both tags, so an inner one of the port doesn't survive a record with a
            // single tag.
            tags = {.outer = value.U16(0)};
            break;
        case DOUBLE_TAG_LINK:
            tags = {.outer = value.U16(2), .inner = value.U16(0)};
            break;
        }
    }
    port->second.line->Write(destination, source, tags, packet.data);
    if (onPacket) {
        onPacket(packet.data.data(), true);
    }
}

void Cables::FollowLink(const nlmsghdr *message)
{
    auto *link = static_cast<ifinfomsg *>(NLMSG_DATA(message));
    if (link->ifi_family != AF_UNSPEC) {
        return;  // a bridge tells of its ports, which live on when they leave it
    }
    std::string name;
    std::optional<ARP_MAC> mac;
    // Counts the bytes that are left; RTA_NEXT lowers it with each attribute, and RTA_OK stops
    // before one that is cut off.
    uint32_t room = IFLA_PAYLOAD(message);
    for (rtattr *part = IFLA_RTA(link); RTA_OK(part, room); part = RTA_NEXT(part, room)) {
        if (part->rta_type == IFLA_IFNAME) {
            name = static_cast<const char *>(RTA_DATA(part));
        } else if (part->rta_type == IFLA_ADDRESS && RTA_PAYLOAD(part) == ETH_ALEN) {
            std::memcpy(mac.emplace().byte, RTA_DATA(part), ETH_ALEN);
        }
    }
    // The link must be switched on and have a carrier.
    constexpr uint32_t WORKS = IFF_UP | IFF_RUNNING;
    for (const auto &[ownName, line] : lines) {
        const bool isThere = message->nlmsg_type == RTM_NEWLINK && name == ownName;
        // A link has appeared under the name of a closed line. If Open succeeds, the index matches
        // below and the new state goes to the device in the same pass.
        if (line->index == 0 && isThere) {
            line->Open(name);
        }
        // Goes by index and not by name, so a link that was renamed is still found and counts as
        // gone.
        if (line->index != link->ifi_index) {
            continue;
        }
        // Has to be worked out before Change, which overwrites `up`. Netlink repeats links whose
        // state is the same, and those aren't announced.
        const bool works = isThere && (link->ifi_flags & WORKS) == WORKS, isNews = line->up != works || !isThere;
        line->Change(mac.value_or(line->mac), works);
        if (!isThere) {  // deleted, or it has another name now
            line->Close();
            AskForLinks(changes);  // another one may bear the name already
        }
        if (isNews && onLink) {
            onLink(ownName, works ? "up" : isThere ? "down" : "gone");
        }
    }
}

void Cables::Follow()
{
    // Headers are read in place, so the buffer needs their alignment.
    alignas(nlmsghdr) char buffer[32 << 10];
    ssize_t length;
    // The socket doesn't block: an empty queue gives -1 and ends the loop. One read may bring
    // several messages.
    while ((length = recv(changes, buffer, sizeof buffer, 0)) > 0) {
        auto left = static_cast<uint32_t>(length);
        for (auto *message = reinterpret_cast<nlmsghdr *>(buffer); NLMSG_OK(message, left);
             message = NLMSG_NEXT(message, left)) {
            if (message->nlmsg_type == RTM_NEWLINK || message->nlmsg_type == RTM_DELLINK) {
                FollowLink(message);
            }
        }
    }
    // The kernel ran out of room for this socket. What was dropped can't be known, so the state of
    // all links is asked for again.
    if (length < 0 && errno == ENOBUFS) {
        AskForLinks(changes);  // some changes were lost
    }
}

}  // namespace host
