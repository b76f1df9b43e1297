#pragma once

#include "lab.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"

constexpr uint32_t IF = 7;

/// A device with one interface that can send.
struct Sender : lab::Device {
    explicit Sender(uint32_t productType = 0, uint8_t phyType = 1) : Device({.productType = productType})
    {
        AddInterface({.phyType = phyType, .ifIndex = IF});
        Part<board::Packets>().TakeSent();  // its announcement
    }

    uint32_t Send(const ARP_PKT_HDR &packet, ARP_LINK_INFO &link)
    {
        return Run([&](ARP_COMP_CB *ctx) { return ARP_SH_TRANS_PUB_SendArpPacket(&packet, &link, ctx); });
    }

    /// What leaves, which must be one packet.
    board::Packet Sent(const ARP_PKT_HDR &packet, ARP_LINK_INFO link)
    {
        EXPECT_EQ(Send(packet, link), 0u);
        const std::vector<board::Packet> sent = Part<board::Packets>().TakeSent();
        EXPECT_EQ(sent.size(), 1u);
        return sent.empty() ? board::Packet() : sent[0];
    }
};
