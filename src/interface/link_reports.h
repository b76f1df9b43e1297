#pragma once

// What this component tells the interface manager: whether the links that it detects work.

#include "dux.h"
#include "frame/wire.h"

struct ARP_LINK_NODE;

/// How far the interface manager has come in taking over what this component tells it.
enum ARP_IFM_FSM_STATE : uint8_t {
    ARP_IFM_PRODUCER_IDLE = 0,
    ARP_IFM_PRODUCER_REGISTERED = 1,
    ARP_IFM_PRODUCER_SERVICE = 2,
    ARP_IFM_PRODUCER_DATA = 3,
    ARP_IFM_PRODUCER_REAL_TIME = 4,
};

/// What this component tells the interface manager: whether the links that it detects work.
struct ARP_IFM_PRODUCER_BLOCK {
    DUX_RBT_TREE services, realData;  // changes that aren't confirmed yet
    uintptr_t serviceTimer, realTimer, smoothTimer;
    uint32_t serviceRetries, realRetries, smoothRetries;
    uint32_t transaction, messageSequence, collectSequence;
    uint32_t collectMessages;  // that left in answer to the present collection
    uint8_t state;             // ARP_IFM_FSM_STATE
    uint8_t *registration;     // the manager's, while it could not be answered
    uint32_t registrationLength;
};

enum ARP_IFM_FSM_EVENT : uint32_t {
    ARP_IFM_EVT_MANAGER_GONE = 0,
    ARP_IFM_EVT_REGISTER = 1,
    ARP_IFM_EVT_COLLECT_SERVICE = 2,
    ARP_IFM_EVT_COLLECT_DATA = 3,
    ARP_IFM_EVT_DATA_SENT = 4,
};

/// Runs one event of the exchange with the interface manager.
void ARP_IFM_FsmChangeState(uint32_t event, ARP_COMP_CB *ctx);
uint32_t ARP_IFM_Register(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// The interface manager collects services and data, or confirms a change of them.
uint32_t ARP_SH_DISPATCH_IfmMsg_ProcCollectSrv(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_SH_DISPATCH_IfmMsg_ProcCollectData(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_SH_DISPATCH_IfmMsg_ProcChgSrv(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_IFM_RealNotifyAck(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Link detection is wanted on an interface (1) or withdrawn (0); a link's state changed.
void ARP_IFM_LinkDetctSrv(ARP_LINK_NODE *link, uint32_t wanted, ARP_COMP_CB *ctx);
void ARP_IFM_LinkDtcNotify(ARP_LINK_NODE *link, ARP_COMP_CB *ctx);

/// Forgets all that waits for the interface manager, and its timers.
void ARP_IFM_ClearProduced(ARP_COMP_CB *ctx);
