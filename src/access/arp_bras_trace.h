#pragma once

// Tracing of single access users: what happens to those that fit a condition goes to the trace collector.

#include "frame/list.h"
#include "frame/types.h"
#include "zel.h"

struct ARP_BRAS_USER;

/// What is traced of access users.
enum ARP_TRACE_EVENT : uint32_t {
    ARP_TRACE_REQUEST = 3,  // received from the user, as the next one
    ARP_TRACE_REPLY = 4,
    ARP_TRACE_DELETED = 6,
    ARP_TRACE_DETECT = 7,  // the manager starts or stops the probes
};

/// The user, and what happened. Packets have no interface here, other events no target.
struct ARP_TRACE_USER_INFO {
    uint32_t uiVrId;
    uint32_t uiIpAddr, uiDstIp;
    uint32_t uiIfIndex;
    uint16_t usCeVid, usPeVid;
    ARP_MAC MacAddr, aucDstMac;
    uint8_t ucCommand;  // of ARP_TRACE_DETECT: 0 start, 1 stop
};

/// Which users are traced. Fields that are zero fit all.
struct ARP_TRACE_CONDITION {
    uint32_t uiObjectId;  // its place, from 1
    uint32_t uiIPAdd;
    uint32_t uiIfIndex;
    uint16_t usPeVid, usCeVid;
    uint8_t ucAccessMode;  // only shown
    ARP_MAC MacAddr;
    bool active;  // false once it was deleted
};

struct ARP_BRAS_TRACE_BLOCK {
    uint32_t vrid;
    uint32_t TraceFlag;               // 0: nothing is traced
    uint8_t ucMacStrict, ucIpStrict;  // 1: a zero MAC or address fits none but itself
    ARP_TRACE_CONDITION *conditions[5];
    ARP_LIST sent, free;  // records that the library is still to encode, and those to be used again
    uintptr_t freeTimer;
};

void ARP_Trace_Init(ARP_COMP_CB *ctx);
void ARP_Trace_DeInit(ARP_COMP_CB *ctx);

/// Reports an event to the trace collector when a condition fits.
void ARP_Trace_Out(uint32_t event, const ARP_TRACE_USER_INFO &info, ARP_COMP_CB *ctx);

/// The same for an event that is no packet.
void ARP_Trace_OutUser(uint32_t event, const ARP_BRAS_USER &user, uint8_t command, ARP_COMP_CB *ctx);

/// Writes a trace record for the library that carries it; 3 when there is too little room.
uint32_t ARP_BRAS_BumTraceMsgEncode(void *record, uint8_t *buffer, uint32_t size, uint32_t *length, ARP_COMP_CB *extra);

/// Settings, for a platform that registers them under classes of its own. Records are in host order:
///     switch (8 bytes):      0 VR, 4 on
///     condition (25 bytes):  0 place from 1 to 5, 4 address, 8 interface, 12 outer VLAN, 14 inner VLAN,
///                            16 access mode, 17 MAC, 23 the MAC counts also when zero, 24 the address too
extern "C" {
[[gnu::visibility("default")]] uint32_t ARP_SH_CFG_Create_BrasTraceFlag(ARP_COMP_CB *ctx, const uint8_t *record,
                                                                        const ZEL_MSG *);
[[gnu::visibility("default")]] uint32_t ARP_SH_CFG_Delete_BrasTraceFlag(ARP_COMP_CB *ctx, const uint8_t *record,
                                                                        const ZEL_MSG *);
[[gnu::visibility("default")]] uint32_t ARP_SH_CFG_Create_BrasTrace(ARP_COMP_CB *ctx, const uint8_t *record,
                                                                    const ZEL_MSG *);
[[gnu::visibility("default")]] uint32_t ARP_SH_CFG_Delete_BrasTrace(ARP_COMP_CB *ctx, const uint8_t *record,
                                                                    const ZEL_MSG *);
}
