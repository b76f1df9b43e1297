#pragma once

// Pseudowires as L2VPN pushes them, and the paths that the platform sets up for them.

#include "access/arp_bas_dual.h"
#include "frame/tree.h"
#include "frame/wire.h"

struct ARP_PARTNER_ITEM;

struct ARP_DUAL_PW_KEY {
    uint32_t VrId, PWIndex;
};

/// A pseudowire can be sent over once the platform has set up a path for it.
enum ARP_DUAL_PATH_STATE : uint8_t { ARP_DUAL_PATH_INIT = 0, ARP_DUAL_PATH_DOWN = 1, ARP_DUAL_PATH_UP = 2 };

struct ARP_DUAL_PW {
    DUX_RBT_NODE node;
    ARP_LINK link;  // of its instance
    ARP_DUAL_PW_KEY key;
    ARP_DUAL_INST *inst;
    uint32_t VrfIndex;
    uint8_t PWType;
    uint8_t PWStatus;   // 1 up
    uint8_t PWRole;     // 0 active, 1 standby
    uint8_t PathState;  // ARP_DUAL_PATH_STATE; down also while it is being set up
    ARP_LIST tellers;   // ARP_TELLER
    uint32_t Version;   // of the push that told it last
    uint32_t PktSndCnt;
};

inline uint32_t ARP_DUAL_PW_Cmp(const ARP_DUAL_PW &pw, const ARP_DUAL_PW_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(pw.key.VrId, key.VrId),
                         ARP_RBT_CompareValue(pw.key.PWIndex, key.PWIndex));
}

using ARP_DUAL_PW_TREE = ARP_RBT<&ARP_DUAL_PW::node, ARP_DUAL_PW_Cmp>;

/// Pseudowires that L2VPN pushes. `record` is the value of one item; a push's end drops those that it didn't tell.
void ARP_DUAL_PW_ProcUpdate(WireReader record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);
void ARP_DUAL_PW_ProcDel(WireReader record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);
void ARP_DUAL_PW_AgingByVer(const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

/// A partner has gone for good, and with it the pseudowires that nobody else tells.
void ARP_DUAL_DeleteByTeller(uint32_t pid, ARP_COMP_CB *ctx);

/// The pseudowire of an instance that is up and active, or up and standby; or null.
ARP_DUAL_PW *ARP_DUAL_PW_GetActive(const ARP_DUAL_INST *inst);
ARP_DUAL_PW *ARP_DUAL_PW_GetStandby(const ARP_DUAL_INST *inst);

/// True when no pseudowire of the instance is up.
bool ARP_DUAL_PW_IsAllDown(const ARP_DUAL_INST *inst);

/// Asks for the path of a pseudowire, at most one in a VR until the platform has answered or 10 seconds passed.
void ARP_DUAL_PW_RequestPath(ARP_DUAL_PW *pw, ARP_COMP_CB *ctx);

/// The platform reports a path, up with state 1.
void ARP_DUAL_PW_PathStateChg(uint32_t vrId, uint32_t pwIndex, uint32_t state, ARP_COMP_CB *ctx);

// ---- no caller in the component

/// All pseudowires of a VR go.
void ARP_DUAL_ClearDualDataByVr(uint32_t vrId, ARP_COMP_CB *ctx);
