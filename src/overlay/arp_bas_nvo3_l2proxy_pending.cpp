#include "overlay/arp_bas_nvo3_l2proxy.h"

void ARP_NVO3_L2ProxyProcArpPkt(ARP_BD_NODE *, const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *) {}

void ARP_NVO3_BDMemDnDelL2LocalBSuppTbl(ARP_COMP_CB *) {}

void ARP_NVO3_L2Proxy_DelSuppTableUnderPV(ARP_PV *, ARP_COMP_CB *) {}

void ARP_NVO3_L2Proxy_RenewExpireTime(ARP_COMP_CB *) {}

void ARP_NVO3_TABLE_To_BSuppTbl(ARP_TBL_ENTRY *, ARP_IFNET *, ARP_COMP_CB *) {}

uint32_t ARP_NVO3_BroadCastArpPkt(ARP_BD_NODE *, const ARP_PKT_HDR *, uint32_t, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}
