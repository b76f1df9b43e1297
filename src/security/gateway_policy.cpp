#include "security/gateway_policy.h"

#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_common.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlink.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t DETECT = 2, LEAVE = 1, NOT_ALLOWED = 0;

/// What the interface's route policy says of the host's route.
uint32_t ARP_SEC_PROTOCOL_CheckRoutePolicy(const ARP_IFNET *ifnet, uint32_t ipAddr, uintptr_t instance,
                                           ARP_COMP_CB *ctx)
{
    const ARP_ROUTE_POLICY_BLOCK &library = *ctx->routePolicy;
    if (instance == 0 || ifnet->VlinkPolicyId == ARP_VLINK_NO_POLICY) {
        return NOT_ALLOWED;
    }
    alignas(uint64_t) uint8_t route[180] = {};
    if (library.InitRouteEntry) {
        const uint32_t code = library.InitRouteEntry(route);
        ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx, "[ARP]RTP_InitRouteEntry, RetCode = 0x%x", code);
        if (code != 0) {
            return NOT_ALLOWED;
        }
    }
    constexpr uint16_t HOST_ROUTE = 0x0B01;
    HostWriter(route, sizeof route)
        .U16(HOST_ROUTE)
        .At(4)
        .Zeros(12)
        .U32(ipAddr)
        .At(32)
        .U32(ipAddr)
        .At(48)
        .U32(32)  // prefix length
        .U32(ifnet->IfIndex)
        .Zeros(8)
        .At(84)
        .Zeros(8);
    uint32_t result = NOT_ALLOWED;
    if (library.CheckRouteByPolicy) {
        uint32_t unused[2] = {};
        const uint32_t code =
            library.CheckRouteByPolicy(instance, ifnet->VlinkPolicyId, 1, route, &result, &unused[0], &unused[1]);
        ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx, "[ARP]RTP_CheckRouteByPolicy, RetCode = 0x%x",
                            code);
    }
    return result;
}

}  // namespace

uint32_t ARP_SEC_PROTOCOL_AutoDetectChk(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(ifnet->VrIndex, ctx);
    switch (ifnet->VlinkFlag) {
    case ARP_VLINK_OFF:
        return vr && vr->VlinkFlag != 0 ? DETECT : LEAVE;
    case ARP_VLINK_WITH_POLICY:
        return ARP_SEC_PROTOCOL_CheckRoutePolicy(ifnet, ipAddr, vr ? vr->routePolicy : 0, ctx);
    default:
        return DETECT;
    }
}
