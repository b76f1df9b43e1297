#pragma once

#include "dux.h"
#include "frame/wire.h"

struct ARP_LINK_NODE;

/// What this component tells the interface manager: the links that it detects.
struct ARP_IFM_PRODUCER_BLOCK {
    DUX_RBT_TREE services, realData;
    uintptr_t serviceTimer, realTimer, smoothTimer;
    uint32_t serviceRetries, realRetries;
    uint32_t transaction, messageSequence, collectSequence;
    uint8_t state;
};

constexpr uint32_t ARP_IFM_EVT_MANAGER_GONE = 0;

/// Runs one event of the exchange with the interface manager.
uint32_t ARP_IFM_FsmChangeState(uint32_t event, ARP_COMP_CB *ctx);
uint32_t ARP_IFM_Register(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// The interface manager collects services and data, or answers a change of them.
uint32_t ARP_SH_DISPATCH_IfmMsg_ProcCollectSrv(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_SH_DISPATCH_IfmMsg_ProcCollectData(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_SH_DISPATCH_IfmMsg_ProcChgSrv(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_IFM_RealNotifyAck(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Link detection starts (operation 0) or ends (1) on an interface, or its state changed.
void ARP_IFM_LinkDetctSrv(ARP_LINK_NODE *link, uint32_t operation, ARP_COMP_CB *ctx);
void ARP_IFM_LinkDtcNotify(ARP_LINK_NODE *link, ARP_COMP_CB *ctx);
void ARP_IFM_ClearAllSmthTransId(ARP_COMP_CB *ctx);

/// Forgets all that waits for the interface manager, and its timers.
void ARP_IFM_ClearProduced(ARP_COMP_CB *ctx);
