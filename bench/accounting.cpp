// What counting, debugging and noting cost when nobody looks: nanoseconds for one of each.

#include <chrono>
#include <cstdio>

#include "board.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_core.h"
#include "haf_board.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_stat_history.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

template <class Step>
void Measure(const char *what, Step step)
{
    constexpr uint32_t TIMES = 1'000'000;
    for (uint32_t i = 0; i < TIMES / 10; i++) {
        step(i);  // warms up
    }
    const auto start = std::chrono::steady_clock::now();
    for (uint32_t i = 0; i < TIMES; i++) {
        step(i);
        asm volatile("" ::: "memory");  // no test is taken out of the loop
    }
    const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
    std::printf("%-58s %8.1f ns\n", what, taken.count() / TIMES);
}

}  // namespace

int main()
{
    board::Instance arp({Arp_Construct, Arp_MsgProcessor, Arp_Destroy});
    if (arp.Construct() != 0) {
        return 1;
    }
    arp.Part<board::Availability>().StartWork(board::PRIMARY);
    const board::Inside inside(arp);
    ARP_COMP_CB *ctx = arp.Context();

    ARP_VR_SearchOrCreateVrNode(0, ctx);
    ARP_IFNET *ifnet = nullptr;
    for (uint32_t ifIndex = 1; ifIndex <= 1000; ifIndex++) {
        ifnet = ARP_IFNET_SearchOrCreateIfnet(&ifIndex, ctx);
    }
    const ARP_VLAN_KEY vlanKey{10, 0};
    ARP_VLAN_NODE *vlan = ARP_VLAN_SearchOrCreateVlan(&vlanKey, ctx);
    if (!ifnet || !vlan) {
        return 1;
    }

    const ARP_LINK_INFO link{.uiIfIndex = ifnet->IfIndex, .uiVlanOrBdId = 10};
    ARP_PKT_HDR packet{.usOpCode = ARP_OP_REQUEST, .uiDstIp = 1};
    const auto receive = [&](uint32_t i) {
        packet.uiSrcIp = i;
        ARP_Debug_LinkPacket(&packet, &link, ctx);
        ARP_STAT_AddIfRcvArpPkt(&packet, ifnet, vlan, ctx);
    };
    Measure("a received packet, counted for all it belongs to", receive);
    Measure("a debug text nobody reads",
            [&](uint32_t i) { ARP_Debug_EventText(ifnet->IfIndex, 10, 0, ctx, "address 0x%x of %u", i, 10u); });
    Measure("a dropped packet, counted and kept", [&](uint32_t i) {
        packet.uiSrcIp = i;
        ARP_Debug_Out(ARP_DROP_INSPECTION, &packet, &link, ifnet->pktStat, ctx);
    });
    ARP_Debug_SetDbgByVlan(11, 0, ARP_DEBUG_PACKET, 0, ctx);
    ARP_Debug_SetDbgByIfIndex(1, ARP_DEBUG_PACKET, 0, 0, 0, ctx);
    Measure("a received packet while another interface is debugged", receive);

    ARP_TBL_ENTRY entry{};
    Measure("a change of an entry in the history", [&](uint32_t i) {
        entry.key.IpAddr = i;
        ARP_STAT_CreateTblHistory(&entry, ARP_HISTORY_MODIFY, ctx);
    });
    Measure("a text in the black box",
            [&](uint32_t i) { ARP_MNT_BB_AddText(ctx->CompCid, ctx, "address 0x%x of %u", i, 10u); });
    ctx->pads->globalSwitch = 1;
    Measure("a suppressed packet in the health records", [&](uint32_t i) {
        ARP_PADS_BuildExcpNode(ARP_EXCP_PACKET_SUPRESS, ARP_PADS_START, {7, i, 1}, ctx);
    });
}
