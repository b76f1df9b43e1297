#include "tunnel_service.h"

#include <algorithm>

#include "frame/message.h"

namespace lab {

namespace {

constexpr uint8_t APPLY = 1, SUBSCRIBE = 3, BEGIN = 8, DATA = 9, END = 10, CHANGE = 11;
constexpr uint16_t DELETE_TUNNEL = 57, DELETE_VNI = 62, IPV4_ENDS = 59, IPV6_ENDS = 60;

/// The ends and the state. The words of IPv6 addresses are turned on their way.
Wire Ends(const Tunnel &tunnel)
{
    const size_t words = tunnel.from.isIpv6 ? 4 : 1;
    Wire ends;
    ends.U16(tunnel.from.isIpv6 ? IPV6_ENDS : IPV4_ENDS).U16(static_cast<uint16_t>(8 * words + 1));
    for (const TunnelEnd *end : {&tunnel.from, &tunnel.to}) {
        for (size_t i = 0; i < words; i++) {
            HostReader host(end->bytes.data(), end->bytes.size());
            WireReader wire(end->bytes.data(), end->bytes.size());
            ends.U32(tunnel.from.isIpv6 ? host.U32(4 * i) : wire.U32(0));
        }
    }
    return ends.U8(tunnel.up);
}

Wire Item(uint16_t type, const Wire &value)
{
    return Wire().U16(type).U16(static_cast<uint16_t>(value.size())).Raw(value);
}

bool SameEnds(const Tunnel &one, const Tunnel &other)
{
    return one.from.bytes == other.from.bytes && one.to.bytes == other.to.bytes && one.vrId == other.vrId;
}

}  // namespace

TunnelEnd::TunnelEnd(const std::string &ip)
{
    WireWriter(bytes.data(), bytes.size()).U32(Ip(ip));
}

TunnelService::TunnelService(Device &device, uint32_t pid) : endpoint(device.Peer(pid))
{
    endpoint.onMessage = [this](const board::Message &message) { Take(message); };
    Restart();
}

void TunnelService::Restart()
{
    subscribed = false;
    lastChange = 0;
    endpoint.Leave();
    board::Run();
    endpoint.Return();
    board::Run();
}

Wire TunnelService::Block(uint8_t type, uint32_t number, const board::Bytes &items)
{
    return Wire()
        .U16(static_cast<uint16_t>(20 + items.size()))
        .U8(0)
        .U8(type)
        .U32(0)
        .U32(0)
        .U32(number)
        .U32(0)
        .Raw(items);
}

void TunnelService::Send(const board::Bytes &blocks)
{
    endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_L2VPN), blocks);
    board::Run();
}

Wire TunnelService::TunnelItem(const Tunnel &tunnel, uint16_t type)
{
    const uint8_t kind = tunnel.from.isIpv6 ? 42 : 39;
    return Item(
        type,
        Wire().U32(0).U32(tunnel.vrId).U32(tunnel.vrfIndex).U32(tunnel.id).U8(kind).Raw({0, 0, 0}).Raw(Ends(tunnel)));
}

Wire TunnelService::VniItem(const Tunnel &tunnel, uint32_t vni, uint16_t type)
{
    const uint8_t kind = tunnel.from.isIpv6 ? 42 : 39;
    return Item(
        type,
        Wire().U32(0).U32(tunnel.vrId).U32(tunnel.vrfIndex).U32(0).U8(kind).Raw({0, 0, 0}).U32(vni).Raw(Ends(tunnel)));
}

void TunnelService::Add(const Tunnel &tunnel)
{
    std::erase_if(tunnels, [&](const Tunnel &other) { return SameEnds(other, tunnel); });
    tunnels.push_back(tunnel);
    Wire items = TunnelItem(tunnel);
    for (const uint32_t vni : tunnel.vnis) {
        items.Raw(VniItem(tunnel, vni));
    }
    Tell(items);
}

void TunnelService::Remove(const Tunnel &tunnel)
{
    std::erase_if(tunnels, [&](const Tunnel &other) { return SameEnds(other, tunnel); });
    Tell(TunnelItem(tunnel, DELETE_TUNNEL));
}

void TunnelService::RemoveVni(const Tunnel &tunnel, uint32_t vni)
{
    for (Tunnel &known : tunnels) {
        if (SameEnds(known, tunnel)) {
            known.vnis.erase(vni);
        }
    }
    Tell(VniItem(tunnel, vni, DELETE_VNI));
}

void TunnelService::Tell(const board::Bytes &items)
{
    if (subscribed) {
        Send(Block(CHANGE, ++lastChange, items));
    }
}

void TunnelService::TellAll()
{
    const uint32_t first = lastBatch;
    Wire blocks = Block(BEGIN, first);
    for (const Tunnel &tunnel : tunnels) {
        Wire items = TunnelItem(tunnel);
        for (const uint32_t vni : tunnel.vnis) {
            items.Raw(VniItem(tunnel, vni));
        }
        blocks.Raw(Block(DATA, lastBatch++, items));
    }
    endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_L2VPN), blocks.Raw(Block(END, lastBatch)));
    lastBatch += 100;
}

void TunnelService::Take(const board::Message &message)
{
    const uint8_t type = message.bytes.at(ARP_MSG_AT_TYPE);
    const bool isAnswer = message.bytes.at(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK;
    if (!answers || isAnswer) {
        return;
    }
    endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_L2VPN), Block(type));
    if (type == SUBSCRIBE) {
        subscribed = true;
        TellAll();
    }
}

}  // namespace lab
