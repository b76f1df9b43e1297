#pragma once

// Settings of the whole component: what the product can do, and what the operator chose for all VRs.

#include "frame/wire.h"

/// The product-specification words whose meaning is known; each is on unless 0.
enum ARP_SPEC_WORD : uint32_t {
    ARP_SPEC_UP_BY_INFO = 0,         // interfaces are up by another bit, see ARP_IFNET_IsUp
    ARP_SPEC_PROBE_MANAGEMENT = 1,   // hosts on management interfaces are probed and age even while probing is off
    ARP_SPEC_PROBE_DEFENCE = 2,      // own addresses are defended against hosts that ask whether they are free
    ARP_SPEC_MAC_FORWARD_REPLY = 4,  // VLAN interfaces reply along the MAC table
};

/// What the product and the operator settle for the whole component, with what holds until then. Read it as it stands:
/// the handlers keep it valid.
struct ARP_SPEC_BLOCK {
    uint8_t SendGratArp;
    uint8_t defaultProbe;  // these four start a new VR
    uint8_t defaultStrictLearn;
    uint8_t defaultMacCheck;
    uint32_t defaultExpireTime;   // seconds; of new interfaces too
    uint32_t agingRateLmt = 500;  // entries aged in one tick, and the room of a wheel slot
    uint32_t productType;         // asked through the predicates of arp_common
    uint32_t backupInterval;      // remote backup by itself, seconds
    uint32_t SrcSpdLmtForSpec, DstSpdLmtForSpec, missSpdLmtForSpec;
    uint32_t IfLearnMaxNum;
    uint8_t IfLimitSpec;
    uint32_t GlobalSpeedLimit;
    uint32_t UktEumSel;
    uint8_t syncInVniMode;
    uint32_t backupRatePaf, backupRateMaxPaf;
    uint32_t CarriedVlanMaxNum;  // VLANs that one packet is sent to at once; 0: packets never wait for one another
    uint32_t dupMacBackupLimit;
    uint8_t Centralize;
    uint8_t shortExpireMode;
    uint8_t conSendMax = 10;
    uint32_t blackHoleTime;  // after a warm restart, seconds
    uint8_t verifyFlag;
    uint32_t verifyInterval;
    uint32_t slot;  // where this board sits; parameters of alarms
    char slotName[21];
    uint32_t word[5] = {0, 0, 0, 0, 1};  // ARP_SPEC_WORD
    uint32_t resourceId;                 // of type 13
    uint8_t vstmVerifyState, vstmVerifyRunning;
};

/// What the product can do, item by item and in one record.
uint32_t ARP_SH_CFG_Create_ArpMaxNumEntry(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_GlobalSpec(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_Dimension(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_ArpPdtSpec(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_ResDesc(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// The switches of health records and of the learning diagnosis.
uint32_t ARP_SH_CFG_Create_PadsGlobalSwitch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_PadsAppSwitch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_PadsAppSwitch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// The verification of what the host-route service told: runs while both switches are on.
uint32_t ARP_SH_CFG_SET_ComVerifySwitch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_SET_GlobalVerifySwitch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
