#pragma once

#include "cmf.h"
#include "frame/tree.h"
#include "statistics/arp_stat_drop.h"

/// Shows the packets that were dropped between two hosts, dropped last first, or only how many pairs there are.
uint32_t ARP_SH_QRY_GetDropStat(ARP_COMP_CB *ctx, CMF_QUERY *query);

/// The order of drop records, as a comparator tells it.
inline uint32_t ARP_SH_QRY_Drop_Stat_KeyCmp(const ARP_STAT_DROP_KEY &a, const ARP_STAT_DROP_KEY &b)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(a.srcIp, b.srcIp), ARP_RBT_CompareValue(a.dstIp, b.dstIp),
                         ARP_RBT_CompareValue(a.srcMac, b.srcMac), ARP_RBT_CompareValue(a.dstMac, b.dstMac),
                         ARP_RBT_CompareValue(a.vrId, b.vrId));
}

inline uint32_t ARP_SH_QRY_Drop_FindNode_KeyCmp(const ARP_STAT_DROP_NODE &record, const ARP_STAT_DROP_KEY &key)
{
    return ARP_SH_QRY_Drop_Stat_KeyCmp(record.key, key);
}
