#pragma once

// The steps by which hosts are told to the host-route service: registration, all hosts when it asks, then changes.

#include "frame/wire.h"

struct ARP_MSG_CACHE;

/// The producer registers, and is asked for all its hosts then and again; between that it tells what changes.
enum ARP_VSTM_P_STATE : uint8_t {
    ARP_VSTM_P_INIT,
    ARP_VSTM_P_ADD_BEGIN,
    ARP_VSTM_P_ADD,
    ARP_VSTM_P_ADD_END,
    ARP_VSTM_P_ADD_ONE,  // this one and the other have a name only
    ARP_VSTM_P_READY,
    ARP_VSTM_P_SMOOTH_BEGIN,
    ARP_VSTM_P_SMOOTH,
    ARP_VSTM_P_SMOOTH_END,
    ARP_VSTM_P_DELETE_ONE,
    ARP_VSTM_P_VERIFY_BEGIN,
    ARP_VSTM_P_VERIFY,
    ARP_VSTM_P_VERIFY_END,
    ARP_VSTM_P_STAY,  // what an action answers that changes nothing
};

enum ARP_VSTM_P_EVENT : uint8_t {
    ARP_VSTM_P_EVT_COMP_UP,
    ARP_VSTM_P_EVT_COMP_DOWN,
    ARP_VSTM_P_EVT_COLLECT,
    ARP_VSTM_P_EVT_ADD_BEGIN_ACK,
    ARP_VSTM_P_EVT_ADD_ACK,
    ARP_VSTM_P_EVT_ADD_END_ACK,
    ARP_VSTM_P_EVT_SMOOTH,
    ARP_VSTM_P_EVT_BATCH_BEGIN_ACK,
    ARP_VSTM_P_EVT_BATCH_END_ACK,
    ARP_VSTM_P_EVT_ADD_ONE_ACK,
    ARP_VSTM_P_EVT_DELETE_ONE_ACK,
    ARP_VSTM_P_EVT_NOTIFY,
    ARP_VSTM_P_EVT_UPDATE_SOON,
    ARP_VSTM_P_EVT_UPDATE_NOW,
    ARP_VSTM_P_EVT_TIMEOUT,
    ARP_VSTM_P_EVT_JOB,
    ARP_VSTM_P_EVT_FLOW_RELEASED,
    ARP_VSTM_P_EVT_VERIFY,
    ARP_VSTM_P_NO_EVENT,
};

/// Runs one event of the producer; `block` is what a message event brought, `cache` the one a job works on.
void ARP_P_Vstm_FsmHandle(uint32_t event, WireReader block, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// There was no memory for a change: makes the service ask for all hosts, or adds them to the batch that it is being
/// told. False when that isn't possible now.
bool ARP_P_Vstm_BeginAnew(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Their names in displays and records.
const char *ARP_GetVstmProducerState(uint32_t state);
const char *ARP_GetVstmProducerInnerEvent(uint32_t event);
