#pragma once

// Next hops of traffic engineering that must not be without an entry. The alarms that tell of it are in
// next_hop_alarms.

#include "context.h"
#include "dux.h"
#include "frame/list.h"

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
    DUX_RBT_NODE alarmNode;  // in ARP_LOG_BLOCK::failures while its alarm is raised, which so needs no memory
    bool isResolved;         // it has an entry again, but the platform refused to clear the alarm
    ARP_LIST tellers;        // ARP_TELLER

    bool IsAlarmed() const
    {
        return alarmNode.parent != nullptr;
    }
};

struct ARP_TE_BLOCK {
    uint32_t batchAdds, batchDeletes, realAdds, realDeletes;
    uint32_t raised, raiseFailed, cleared, clearFailed;  // alarms
};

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

/// An entry goes to the forwarding engines, or leaves them.
void ARP_BAS_TE_AddTable_ArpFailureCheck(const ARP_BUFF_TBL *change, ARP_COMP_CB *ctx);
void ARP_BAS_TE_DelTable_ArpFailureCheck(const ARP_BUFF_TBL *change, ARP_COMP_CB *ctx);
