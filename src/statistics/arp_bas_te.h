#pragma once

// Next hops of traffic engineering that must not be without an entry, and the alarms of those that are.

#include "context.h"
#include "dux.h"
#include "frame/list.h"
#include "frame/tree.h"
#include "table/arp_bas_vr.h"

struct ARP_BUFF_TBL;
struct ARP_PARTNER_ITEM;

/// A next hop that must not be without an entry.
struct ARP_TE_NODE {
    DUX_RBT_NODE node;  // of its VR, by vrId, vrfIndex, ipAddr, ifIndex
    uint32_t vrId;
    uint32_t vrfIndex;
    uint32_t ipAddr;
    uint32_t instanceId;
    uint32_t ifIndex;
    bool isAlarmed;
    ARP_LIST tellers;  // ARP_TELLER
};

struct ARP_TE_BLOCK {
    uint32_t batchAdds, batchDeletes, realAdds, realDeletes;
    uint32_t raised, raiseFailed, cleared, clearFailed;  // alarms
};

/// Null when nobody tells this one. `key`: VR, VPN, address and interface.
ARP_TE_NODE *ARP_BAS_TE_Search(const ARP_TE_NODE &key, ARP_COMP_CB *ctx);

/// A partner wants a next hop monitored, or no longer. `record` carries its key and instance only.
void ARP_COR_TE_ProcMsgAdd(const ARP_TE_NODE *record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);
void ARP_COR_TE_ProcMsgDel(const ARP_TE_NODE *record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

/// The partner told all its next hops; it has gone. Those that nobody else tells are monitored no longer.
void ARP_COR_TE_CheckByVer(const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);
void ARP_COR_TE_DeleteByTeller(uint32_t pid, ARP_COMP_CB *ctx);
void ARP_COR_TE_DeleteAll(uint32_t vrId, ARP_COMP_CB *ctx);

/// The warm restart is over: raises the alarms that had to wait for it.
void ARP_COR_TE_CheckAll(ARP_COMP_CB *ctx);

/// Counts an alarm that was raised (1) or cleared (2), and whether the platform took it.
void ARP_COR_TE_Alarm_Counter(uint32_t action, uint32_t success, ARP_COMP_CB *ctx);

/// Counts a pushed item (27 add, 28 delete) of a batch (13) or real-time push (14).
void ARP_COR_TE_Counter(uint32_t itemType, uint32_t pushKind, ARP_COMP_CB *ctx);

/// An entry that forwarding needs came, changed or went.
void ARP_BAS_TE_ArpFailureCheck(const ARP_BUFF_TBL &change, ARP_COMP_CB *ctx);

/// Calls `step` with each next hop whose alarm is raised.
template <class Step>
void ARP_TE_ForEachAlarm(ARP_COMP_CB *ctx, Step step)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (ARP_TE_NODE &nextHop : ARP_RBT_Each<&ARP_TE_NODE::node>(vr.teNodes)) {
            if (nextHop.isAlarmed) {
                step(nextHop);
            }
        }
    }
}

/// Raises all of these alarms again, or clears those that the platform refused to clear; forgets them, but clears none.
void ARP_ALARM_ArpFailureTimeout(ARP_COMP_CB *ctx);
void ARP_ALARM_ForgetAllFailures(ARP_COMP_CB *ctx);
