#include "cable.h"

#include <arpa/inet.h>
#include <linux/if_packet.h>
#include <linux/netlink.h>
#include <linux/rtnetlink.h>
#include <net/ethernet.h>
#include <net/if.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <cstring>
#include <system_error>

namespace host {

namespace {

constexpr size_t BATCH = 256, FRAME = 128;         // frames at once, bytes read of each
constexpr size_t ARP_AT = sizeof(ether_header), SHORTEST = 60;
constexpr size_t SOURCE_AT = 8, DESTINATION_AT = 14;  // in the link information of a received frame

[[noreturn]] void Fail(const std::string &what)
{
    throw std::system_error(errno, std::generic_category(), what);
}

uint32_t IndexOf(const std::string &name)
{
    const uint32_t index = if_nametoindex(name.c_str());
    return index ? index : (Fail("no interface " + name), 0);
}

/// Asks for the state of all links; the answers come like changes.
void AskForLinks(int socket)
{
    struct {
        nlmsghdr head = {sizeof(nlmsghdr) + sizeof(ifinfomsg), RTM_GETLINK, NLM_F_REQUEST | NLM_F_DUMP, 0, 0};
        ifinfomsg link = {};
    } request;
    if (send(socket, &request, sizeof request, 0) < 0) {
        Fail("the state of the links");
    }
}

}  // namespace

/// A batch of frames with the headers that the kernel wants for them.
struct Cable::Frames {
    Frames()
    {
        for (size_t i = 0; i < BATCH; i++) {
            parts[i] = {bytes[i].data(), FRAME};
            headers[i].msg_hdr.msg_iov = &parts[i];
            headers[i].msg_hdr.msg_iovlen = 1;
        }
    }

    std::array<std::array<uint8_t, FRAME>, BATCH> bytes{};
    std::array<iovec, BATCH> parts{};
    std::array<mmsghdr, BATCH> headers{};
    size_t count = 0;
};

Cable::Cable(Device &device, const std::string &name, const std::string &address)
    : ifIndex(IndexOf(name)), device(device), received(std::make_unique<Frames>()), sent(std::make_unique<Frames>())
{
    packets = socket(AF_PACKET, SOCK_RAW | SOCK_NONBLOCK | SOCK_CLOEXEC, htons(ETH_P_ARP));
    links = socket(AF_NETLINK, SOCK_RAW | SOCK_NONBLOCK | SOCK_CLOEXEC, NETLINK_ROUTE);
    if (packets < 0 || links < 0) {
        Fail("a packet socket");
    }
    const int on = 1, room = 8 << 20;
    setsockopt(packets, SOL_PACKET, PACKET_IGNORE_OUTGOING, &on, sizeof on);
    setsockopt(packets, SOL_PACKET, PACKET_QDISC_BYPASS, &on, sizeof on);
    setsockopt(packets, SOL_SOCKET, SO_RCVBUFFORCE, &room, sizeof room);
    sockaddr_ll place{.sll_family = AF_PACKET, .sll_protocol = htons(ETH_P_ARP), .sll_ifindex = int(ifIndex)};
    const sockaddr_nl changes{.nl_family = AF_NETLINK, .nl_groups = RTMGRP_LINK};
    if (bind(packets, reinterpret_cast<const sockaddr *>(&place), sizeof place) < 0 ||
        bind(links, reinterpret_cast<const sockaddr *>(&changes), sizeof changes) < 0) {
        Fail(name);
    }
    socklen_t length = sizeof place;
    getsockname(packets, reinterpret_cast<sockaddr *>(&place), &length);
    ARP_MAC mac{};
    std::memcpy(mac.byte, place.sll_addr, sizeof mac.byte);

    board::Packet frame;
    frame.AddLink(ETHERNET_LINK, 24, board::Record().U32(16, ifIndex));
    ethernet = frame.info[MBUF_INFO_LINK];
    device.Part<board::Packets>().onSent = [this](const board::Packet &packet) { Write(packet); };
    device.AddInterface({.address = address, .mac = mac, .ifIndex = ifIndex, .up = false});
    board::Watch(packets, [this] { Receive(); });
    board::Watch(links, [this] { Follow(); });
    AskForLinks(links);
}

Cable::~Cable()
{
    device.Part<board::Packets>().onSent = nullptr;
    for (const int socket : {packets, links}) {
        board::Watch(socket, {});
        close(socket);
    }
}

void Cable::Receive()
{
    const int count = recvmmsg(packets, received->headers.data(), BATCH, 0, nullptr);
    auto &waiting = device.Part<board::Packets>();
    for (int i = 0; i < count; i++) {
        const uint8_t *bytes = received->bytes[i].data();
        const size_t length = received->headers[i].msg_len;
        if (length <= ARP_AT) {
            continue;
        }
        board::Packet &packet = waiting.Receive(device.receivePipe);
        packet.data.assign(bytes + ARP_AT, bytes + length);
        packet.Common().receiveIfIndex = packet.Common().portIfIndex = ifIndex;
        board::Record &link = packet.info[MBUF_INFO_LINK];
        link = ethernet;
        std::memcpy(&link[SOURCE_AT], bytes + ETH_ALEN, ETH_ALEN);
        std::memcpy(&link[DESTINATION_AT], bytes, ETH_ALEN);
        if (onPacket && length >= ARP_AT + 28) {
            onPacket(bytes + ARP_AT, false);
        }
    }
}

void Cable::Write(const board::Packet &packet)
{
    const board::Record &link = packet.info[MBUF_INFO_LINK];
    if (link.size() < DESTINATION_AT + ETH_ALEN || packet.data.size() > FRAME - ARP_AT) {
        return;
    }
    if (sent->count == BATCH) {
        Flush();
    }
    std::array<uint8_t, FRAME> &frame = sent->bytes[sent->count];
    std::memcpy(&frame[0], &link[DESTINATION_AT], ETH_ALEN);
    std::memcpy(&frame[ETH_ALEN], &link[SOURCE_AT], ETH_ALEN);
    frame[12] = ETHERTYPE_ARP >> 8;
    frame[13] = ETHERTYPE_ARP & 0xFF;
    std::memcpy(&frame[ARP_AT], packet.data.data(), packet.data.size());
    size_t length = ARP_AT + packet.data.size();
    if (length < SHORTEST) {
        std::memset(&frame[length], 0, SHORTEST - length);
        length = SHORTEST;
    }
    sent->parts[sent->count++].iov_len = length;
    if (onPacket) {
        onPacket(packet.data.data(), true);
    }
}

void Cable::Flush()
{
    for (size_t at = 0; at < sent->count;) {
        const int count = sendmmsg(packets, &sent->headers[at], sent->count - at, 0);
        at += count > 0 ? count : 1;  // one that the kernel refuses is lost, as on any wire
    }
    sent->count = 0;
}

void Cable::Follow()
{
    alignas(nlmsghdr) char buffer[32 << 10];
    ssize_t length;
    while ((length = recv(links, buffer, sizeof buffer, 0)) > 0) {
        auto left = static_cast<uint32_t>(length);
        for (auto *message = reinterpret_cast<nlmsghdr *>(buffer); NLMSG_OK(message, left);
             message = NLMSG_NEXT(message, left)) {
            auto *link = static_cast<ifinfomsg *>(NLMSG_DATA(message));
            if ((message->nlmsg_type != RTM_NEWLINK && message->nlmsg_type != RTM_DELLINK) ||
                link->ifi_index != int(ifIndex)) {
                continue;
            }
            uint32_t room = IFLA_PAYLOAD(message);
            for (rtattr *part = IFLA_RTA(link); RTA_OK(part, room); part = RTA_NEXT(part, room)) {
                if (part->rta_type == IFLA_ADDRESS && RTA_PAYLOAD(part) == ETH_ALEN) {
                    ARP_MAC mac{};
                    std::memcpy(mac.byte, RTA_DATA(part), sizeof mac.byte);
                    device.interfaces.SetMac(ifIndex, mac);
                }
            }
            constexpr uint32_t WORKS = IFF_UP | IFF_RUNNING;
            device.interfaces.SetState(ifIndex,
                                       message->nlmsg_type == RTM_NEWLINK && (link->ifi_flags & WORKS) == WORKS);
        }
    }
}

}  // namespace host
