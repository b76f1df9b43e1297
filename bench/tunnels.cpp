// What it takes to learn which VNIs tunnels carry, while hosts behind them have been restored already: nanoseconds for
// each VNI.

#include "bench.h"
#include "context.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_vxlan.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_vr.h"

int main()
{
    constexpr uint32_t VNIS = 1000;  // on each tunnel
    // Each size starts with a new component, so no tunnel or host is left from the one before.
    // They make 1, 10 and 100 tunnels.
    for (const uint32_t count : {1'000u, 10'000u, 100'000u}) {
        Component arp;
        const board::Inside inside(arp);
        ARP_COMP_CB *ctx = arp.Context();
        ARP_VR_SearchOrCreateVrNode(0, ctx);
        const uint32_t ifIndex = 1;
        ARP_IFNET *ifnet = ARP_IFNET_SearchOrCreateIfnet(&ifIndex, ctx);
        ctx->table->maxDynamic = ctx->table->maxComponent = 1'000'000;
        for (uint32_t i = 0; i < count; i++) {
            const ARP_TBL_KEY key = {i + 1, 0, 0, ARP_TBL_TYPE_DYNAMIC};
            // Remainder and quotient spread the hosts: number 12,345 lies behind VNI 345 of the
            // tunnel to destination 12.
            ARP_TBL_DATA data = {.TunnelType = ARP_TUNNEL_VXLAN, .TunnelEncapId = i % VNIS};
            data.TunnelSrcIp = 1;
            data.TunnellDstIp = i / VNIS;
            data.ArpStatusFlag = ARP_TBL_STATUS_RESOLVED;
            ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx);
        }
        const auto start = std::chrono::steady_clock::now();
        for (uint32_t i = 0; i < count; i++) {
            // Built from the same numbers as the host above, with source 1 and destination i /
            // VNIS, so each update names the tunnel and VNI of exactly one host. All hosts are in
            // the table before the clock starts.
            const ARP_VXLAN_BASE_INFO info = {
                .vni = i % VNIS, .key = ARP_VXLAN_KeyOf(0, 0, 1, i / VNIS), .tunnelType = ARP_TUNNEL_VXLAN};
            ARP_VXLAN_VNI_ProcUpdate(info, true, ctx);
        }
        const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
        // The second number shows how many hosts still wait for their tunnel after all updates.
        std::printf("%7u VNIs with a host each %8.0f ns; %u tunnels, %u wait\n", count, taken.count() / count,
                    ctx->vxlan->tunnels.count, ctx->vxlan->stranded.count);
    }
}
