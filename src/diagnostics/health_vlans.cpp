#include "diagnostics/health_vlans.h"

#include "diagnostics/health_records.h"
#include "frame/text.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr size_t LIST_SIZE = 352;

/// What happened to VLANs: which map tells it, and whether set or clear bits do.
constexpr struct {
    uint32_t flag;  // in ifmVlanKinds
    uint32_t runState;
    uint32_t phase;
    uint8_t map;
    bool inverted;
} KINDS[] = {
    {0x2, ARP_RUN_SUB_IFM_VLAN_S, ARP_PADS_START, 0, false},
    {0x4, ARP_RUN_SUB_IFM_VLAN_E, ARP_PADS_END, 1, false},
    {0x8, ARP_RUN_UNSUB_IFM_VLAN_S, ARP_PADS_START, 0, true},
    {0x10, ARP_RUN_UNSUB_IFM_VLAN_E, ARP_PADS_END, 1, true},
};

bool IsSet(const ARP_VR_VLANS &vlans, uint32_t vlanId)
{
    return vlanId / 8 < sizeof vlans.bit && (vlans.bit[vlanId / 8] >> (vlanId % 8) & 1) != 0;
}

/// Lists VLANs as "10-12,20,". A run that goes on behind the highest VLAN is not listed.
void ARP_GetVlanStr(const ARP_VR_VLANS &vlans, bool inverted, char (&room)[LIST_SIZE])
{
    ARP_TextWriter list(room, sizeof room);
    uint32_t first = 0;  // of the present run; 0: none
    for (uint32_t vlanId = vlans.lowest; vlanId <= vlans.highest + 1u; vlanId++) {
        if (IsSet(vlans, vlanId) != inverted) {
            first = first != 0 ? first : vlanId;
            continue;
        }
        if (first == 0) {
            continue;
        }
        const ARP_Text<15> piece(first == vlanId - 1 ? "%u," : "%u-%u,", first, vlanId - 1);
        if (std::strlen(piece.text) > list.Room()) {
            return;
        }
        list.Add("%s", piece.text);
        first = 0;
    }
}

/// Draws the bounds of a map together; they meet at 0 when nothing is set below the highest VLAN.
void ARP_UpdateVlanBitMapMinMax(ARP_VR_VLANS &vlans)
{
    while (vlans.lowest < vlans.highest && !IsSet(vlans, vlans.lowest)) {
        vlans.lowest++;
    }
    if (vlans.lowest >= vlans.highest) {
        vlans.lowest = 0;
        return;
    }
    while (vlans.highest > vlans.lowest && !IsSet(vlans, vlans.highest)) {
        vlans.highest--;
    }
}

}  // namespace

void ARP_PADS_CheckVlanBitMap(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    for (const auto &kind : KINDS) {
        if (!(vr->ifmVlanKinds & kind.flag)) {
            continue;
        }
        vr->ifmVlanKinds &= ~kind.flag;
        char list[LIST_SIZE];
        ARP_GetVlanStr(vr->ifmVlans[kind.map], kind.inverted, list);
        ARP_UpdateVlanBitMapMinMax(vr->ifmVlans[0]);
        ARP_UpdateVlanBitMapMinMax(vr->ifmVlans[1]);
        ARP_PADS_RecordRunState(kind.runState, kind.phase, vr->ifmVlanTime[&kind - KINDS],
                                ARP_PADS_VALUES{vr->vrId}.Add(list), ctx);
    }
}
