#include "backup/arp_svr_ha_mff.h"

#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_cor_ha.h"
#include "frame/list.h"
#include "interface/arp_bas_vlan.h"
#include "security/arp_bas_mff.h"

namespace {

constexpr uint16_t RECORD = 24;
constexpr uint16_t RENEWED = 1;

/// False when no message is to be had.
bool ARP_HA_BackUpMffMacFillBuf(ARP_HA_Records &records, const ARP_VLAN_NODE *vlan, const ARP_MFF_GW &gateway)
{
    uint8_t *place = records.Add(RECORD);
    if (place) {
        WireWriter(place, RECORD)
            .U32(vlan->VrId)
            .U16(vlan->VlanID)
            .Zeros(2)
            .U32(gateway.GwayIp)
            .Mac(gateway.MacAddr)
            .U16(RENEWED)
            .U32(gateway.Ifindex);
    }
    return place != nullptr;
}

uint32_t ARP_HA_BackUpMffMac(ARP_VLAN_NODE *vlan, uintptr_t batch, uintptr_t, ARP_COMP_CB *)
{
    if (!vlan->mff) {
        return ARP_RESULT_OK;
    }
    for (const DUX_RBT_TREE *gateways : {&vlan->mff->staticGateways, &vlan->mff->dynamicGateways}) {
        for (const ARP_MFF_GW &gateway : ARP_MFF_GATEWAYS(*gateways)) {
            if (gateway.Ifindex != 0 &&
                !ARP_HA_BackUpMffMacFillBuf(*reinterpret_cast<ARP_HA_Records *>(batch), vlan, gateway)) {
                return ARP_RESULT_FAIL;
            }
        }
    }
    return ARP_RESULT_OK;
}

}  // namespace

void ARP_HA_RealBackupMffMac(const ARP_VLAN_NODE *vlan, const ARP_MFF_GW *gateway, ARP_COMP_CB *ctx)
{
    if (ARP_HA_CanBackup(ctx)) {
        ARP_HA_Records records(ARP_HA_Records::Kind::Single(ARP_HA_TYPE_GATEWAY_MAC, RECORD), ctx);
        ARP_HA_BackUpMffMacFillBuf(records, vlan, *gateway);
        records.SendChange();
    }
}

bool ARP_HA_BatchBackupMffMac(ARP_COMP_CB *ctx)
{
    ARP_HA_Records records({ARP_HA_TYPE_GATEWAY_MAC, RECORD, ARP_HA_SHORT_MESSAGE, false}, ctx);
    ARP_VLAN_KEY first = {};
    const uint32_t result =
        ARP_VLAN_IterVlanToProc(&first, ARP_HA_BackUpMffMac, reinterpret_cast<uintptr_t>(&records), 0, ctx);
    return records.Send() == 0 && result == 0;
}

void ARP_HA_ProcMffBackupMsg(WireReader body, ARP_COMP_CB *ctx)
{
    ARP_HA_ForRecords(body, RECORD, body.Length(), [ctx](WireReader record) {
        const ARP_VLAN_KEY key = {record.U16(4), record.U32(0)};
        const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
        if (!vlan || !vlan->mff) {
            return;
        }
        for (const DUX_RBT_TREE *gateways : {&vlan->mff->staticGateways, &vlan->mff->dynamicGateways}) {
            if (ARP_MFF_GW *gateway = ARP_MFF_SearchGateWay(record.U32(8), *gateways)) {
                ARP_MFF_Locate(*vlan->mff, *gateway, record.Mac(12), record.U32(20));
            }
        }
    });
}
