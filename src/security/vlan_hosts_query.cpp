#include "security/vlan_hosts_query.h"

uint32_t ARP_VLAN_ResetHosts(const uint8_t *record, ARP_COMP_CB *ctx)
{
    HostReader fields(record, 68);
    const ARP_VLAN_KEY key = {fields.U16(4), fields.U32(0)};
    const uint32_t ipAddr = fields.U32(8), port = fields.U32(64);
    ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    if (!vlan) {
        return ARP_RESULT_OK;
    }
    if (port == 0 && ipAddr != 0) {
        ARP_SNP_DeleteHostByIp(vlan, ipAddr, ctx);
    } else {
        ARP_SNP_DeleteHostUnderPort(vlan, port, ctx);
    }
    return ARP_RESULT_OK;
}
