/*
 * Gives the swift table's functions empty bodies: a search returns null, a deletion by VR returns
 * 0.
 */
#include "statistics/arp_stat_trace_swift.h"

void ARP_STAT_Swift_ArpTable(const ARP_TBL_ENTRY *, const ARP_TBL_DATA *, ARP_COMP_CB *) {}

ARP_STAT_SWIFT_NODE *ARP_STAT_Search_SwiftTable(const ARP_SWIFT_KEY &, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_STAT_DelSwiftByVr(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_STAT_Swift_DeInit(ARP_COMP_CB *) {}
