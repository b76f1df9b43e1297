#include "overlay/arp_bas_nvo3.h"

uint32_t ARP_NVO3_ReceiveArpPkt(const ARP_PKT_HDR *, ARP_LINK_INFO *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_NVO3_BSUPP_IsProcDetect(const ARP_TBL_ENTRY *, const ARP_BSUPP_NODE *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_NVO3_DeleBdSuppNode(ARP_BD_NODE *, ARP_BSUPP_NODE *, ARP_COMP_CB *) {}

void ARP_NVO3_DetectL2LocalBSuppTbl(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_NVO3_BatchUpdateAlarmTime(ARP_VR_NODE *, ARP_COMP_CB *) {}

void ARP_NVO3_ClearDfsHostConflictAlarm(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_NVO3_DelAllHostAlarmNode(ARP_VR_NODE *, ARP_COMP_CB *) {}

void ARP_NVO3_DelAllHostConflictNode(ARP_VR_NODE *, ARP_COMP_CB *) {}

void ARP_NVO3_DelChgAlarmNode(ARP_VR_NODE *, const ARP_HOST_ALARM_KEY *, ARP_COMP_CB *) {}

uint32_t ARP_NVO3_BSUPP_GetNum(const ARP_COMP_CB *)
{
    return 0;
}

void ARP_NVO3_SendAlarmTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *) {}
