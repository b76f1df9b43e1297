// What counting, debugging and noting cost when nobody looks: nanoseconds for one of each.

#include "bench.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/drop_codes.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

// Times the accounting around packets and entries on a component with 1000 interfaces and a VLAN.
// The steps share one state and their order counts: the receive step is timed before the debug
// conditions exist and again after they are set, and the steps behind that run with the conditions
// in place. MeasureStep hands each lambda its turn number, which goes into an address or a value
// so that one call differs from the next.
int main()
{
    Component arp;
    const board::Inside inside(arp);
    ARP_COMP_CB *ctx = arp.Context();

    ARP_VR_SearchOrCreateVrNode(0, ctx);
    ARP_IFNET *ifnet = nullptr;
    // After the loop ifnet is the last interface, 1000, and the packets below arrive on that one.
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
    MeasureStep("a received packet, counted for all it belongs to", receive);
    MeasureStep("a debug text nobody reads",
                [&](uint32_t i) { ARP_Debug_EventText(ifnet->IfIndex, 10, 0, ctx, "address 0x%x of %u", i, 10u); });
    MeasureStep("a dropped packet, counted and kept", [&](uint32_t i) {
        packet.uiSrcIp = i;
        ARP_Debug_Out(ARP_DROP_INSPECTION, &packet, &link, ifnet->pktStat, ctx);
    });
    // The packet has VLAN 10 and interface 1000, so conditions for VLAN 11 and interface 1 exist
    // but never fit it. The second figure of the receive step minus the first is what their
    // presence costs.
    ARP_Debug_SetDbgByVlan(11, 0, ARP_DEBUG_PACKET, 0, ctx);
    ARP_Debug_SetDbgByIfIndex(1, ARP_DEBUG_PACKET, 0, 0, 0, ctx);
    MeasureStep("a received packet while another interface is debugged", receive);

    ARP_TBL_ENTRY entry{};
    MeasureStep("a change of an entry in the history", [&](uint32_t i) {
        entry.key.IpAddr = i;
        ARP_STAT_CreateTblHistory(&entry, ARP_HISTORY_MODIFY, ctx);
    });
    MeasureStep("a text in the black box",
                [&](uint32_t i) { ARP_MNT_BB_AddText(ctx->CompCid, ctx, "address 0x%x of %u", i, 10u); });
    ctx->pads->globalSwitch = 1;
    MeasureStep("a suppressed packet in the health records", [&](uint32_t i) {
        ARP_PADS_BuildExcpNode(ARP_EXCP_PACKET_SUPRESS, ARP_PADS_START, {7, i, 1}, ctx);
    });
}
