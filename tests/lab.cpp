#include "lab.h"

#include <cstdio>

#include "frame/arp_core.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"

namespace lab {

uint32_t Ip(const std::string &text)
{
    unsigned byte[4] = {};
    EXPECT_EQ(std::sscanf(text.c_str(), "%u.%u.%u.%u", &byte[0], &byte[1], &byte[2], &byte[3]), 4) << text;
    return byte[0] << 24 | byte[1] << 16 | byte[2] << 8 | byte[3];
}

ARP_MAC Mac(const std::string &text)
{
    ARP_MAC mac{};
    EXPECT_EQ(std::sscanf(text.c_str(), "%hhx:%hhx:%hhx:%hhx:%hhx:%hhx", &mac.byte[0], &mac.byte[1], &mac.byte[2],
                          &mac.byte[3], &mac.byte[4], &mac.byte[5]),
              6)
        << text;
    return mac;
}

std::string Text(const ARP_MAC &mac)
{
    char text[18];
    std::snprintf(text, sizeof text, "%02x:%02x:%02x:%02x:%02x:%02x", mac.byte[0], mac.byte[1], mac.byte[2],
                  mac.byte[3], mac.byte[4], mac.byte[5]);
    return text;
}

board::Bytes Packet::Bytes() const
{
    board::Bytes bytes(28);
    WireWriter(bytes.data(), bytes.size())
        .U16(1)
        .U16(0x0800)
        .U8(6)
        .U8(4)
        .U16(operation)
        .Mac(Mac(sender.mac))
        .U32(Ip(sender.ip))
        .Mac(Mac(target.mac))
        .U32(Ip(target.ip));
    return bytes;
}

Packet Request(const Host &from, const std::string &asks)
{
    return {.operation = 1, .sender = from, .target = {asks, NO_MAC}};
}

Packet Reply(const Host &from, const Host &to)
{
    return {.operation = 2, .sender = from, .target = to, .to = to.mac};
}

Packet Gratuitous(const Host &from)
{
    return {.operation = 1, .sender = from, .target = {from.ip, NO_MAC}};
}

std::ostream &operator<<(std::ostream &out, const Packet &packet)
{
    out << (packet.operation == 1 ? "request" : "reply") << " from " << packet.sender.ip << " at " << packet.sender.mac
        << " to " << packet.target.ip << " at " << packet.target.mac << " in " << packet.from << " > " << packet.to;
    if (packet.outerVlan || packet.innerVlan) {
        out << " VLAN " << packet.outerVlan << "." << packet.innerVlan;
    }
    return out;
}

board::Packet &Port::Queue(const Packet &packet)
{
    const board::Pipe *pipe = device->FindPipe(device->receivePipe);
    if (!pipe || pipe->state != board::Pipe::OPEN) {  // a switch-over closes it
        device->receivePipe = device->OpenPipe(Device::Pid(ARP_COMP_TYPE_LDM));
        board::Run();
    }
    board::Packet &buffer = device->Part<board::Packets>().Receive(device->receivePipe);
    buffer.data = packet.Bytes();
    buffer.Common().receiveIfIndex = ifIndex;
    buffer.Common().portIfIndex = ifIndex;
    const ARP_MAC from = Mac(packet.Source()), to = Mac(packet.to);
    buffer.AddLink(ETHERNET_LINK, 24,
                   board::Record().Raw(4, {from.byte, from.byte + 6}).Raw(10, {to.byte, to.byte + 6}).U32(16, ifIndex));
    if (packet.innerVlan) {
        buffer.AddLink(DOUBLE_TAG_LINK, 20,
                       board::Record().U16(4, packet.innerVlan).U16(6, packet.outerVlan).U32(8, ifIndex));
    } else if (packet.outerVlan) {
        buffer.AddLink(TAG_LINK, 16, board::Record().U16(4, packet.outerVlan).U32(8, ifIndex));
    }
    return buffer;
}

void Port::Receive(const Packet &packet)
{
    Queue(packet);
    board::Run();
}

std::vector<Packet> Port::TakeSent()
{
    std::vector<board::Packet> &all = device->sent;
    for (board::Packet &packet : device->Part<board::Packets>().TakeSent()) {
        all.push_back(std::move(packet));
    }
    std::vector<Packet> mine;
    std::vector<board::Packet> others;
    for (board::Packet &sent : all) {
        const board::Record ethernet = sent.Link(ETHERNET_LINK);
        if (sent.sendIfIndex != ifIndex && ethernet.U32(16) != ifIndex) {
            others.push_back(std::move(sent));
            continue;
        }
        WireReader arp(sent.data.data(), sent.data.size());
        const auto ip = [&](size_t at) {
            char text[16];
            return std::string(DUX_IpAddrToStr(arp.U32(at), text, sizeof text));
        };
        Packet packet{.operation = arp.U16(6),
                      .sender = {ip(14), Text(arp.Mac(8))},
                      .target = {ip(24), Text(arp.Mac(18))},
                      .from = Text(WireReader(ethernet.data(), ethernet.size()).Mac(4)),
                      .to = Text(WireReader(ethernet.data(), ethernet.size()).Mac(10))};
        const board::Record tag = sent.Link(TAG_LINK), tags = sent.Link(DOUBLE_TAG_LINK);
        packet.outerVlan = tags.empty() ? tag.U16(4) : tags.U16(6);
        packet.innerVlan = tags.U16(4);
        mine.push_back(packet);
    }
    all = std::move(others);
    return mine;
}

void Port::Up()
{
    device->interfaces.SetState(ifIndex, true);
    board::Run();
}

void Port::Down()
{
    device->interfaces.SetState(ifIndex, false);
    board::Run();
}

Device::Device(Plan plan) : host::Device({Arp_Construct, Arp_MsgProcessor, Arp_Destroy}, std::move(plan))
{
    if (this->plan.starts) {
        Start(this->plan.role);
    }
}

void Device::Start(board::Role role)
{
    ASSERT_EQ(Begin(role), 0u) << lastRefused;
    Pass(3s);  // the interface manager is registered with at the third tick at the latest
    OpenReceivePipe();
}

Port Device::AddInterface(const Interface &interface)
{
    return {*this, host::Device::AddInterface({.address = interface.address,
                                               .mac = Mac(interface.mac),
                                               .phyType = interface.phyType,
                                               .ifIndex = interface.ifIndex,
                                               .vrId = interface.vrId,
                                               .vrfIndex = interface.vrfIndex,
                                               .up = interface.up})};
}

const ARP_TBL_ENTRY *Device::Entry(const std::string &ip)
{
    return Run([&](ARP_COMP_CB *ctx) {
        const ARP_TBL_KEY key = {.IpAddr = Ip(ip)};
        return ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx);
    });
}

std::vector<std::string> Device::Show(ARP_INNER_DATA_PROC command, std::vector<std::string> arguments)
{
    std::vector<std::string> pages;
    ARP_INNER_DATA_QRY query = {.uiArgc = static_cast<uint32_t>(arguments.size())};
    for (size_t i = 0; i < arguments.size(); i++) {
        query.apcArgs[i] = arguments[i].data();
    }
    while (!query.uiEnd) {
        char text[2048];
        ARP_TextWriter page(text, sizeof text);
        query.uiEnd = query.uiStep = 1;
        EXPECT_EQ(Run([&](ARP_COMP_CB *ctx) { return command(page, &query, ctx); }), 0u);
        pages.push_back(text);
        query.uiIndex += query.uiStep;
    }
    return pages;
}

void Device::ExpectCleanEnd()
{
    EXPECT_EQ(Destroy(), 0u);
    EXPECT_EQ(Left(), std::vector<std::string>{});
    EXPECT_EQ(faults, std::vector<std::string>{});
}

}  // namespace lab
