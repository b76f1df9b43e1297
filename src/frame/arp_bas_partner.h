#pragma once

// The components that this one talks to, and how it stands with each.

#include "frame/ask_again.h"
#include "frame/list.h"
#include "frame/types.h"

/// What a partner is, also held in bits 16 to 27 of its pid.
enum ARP_COMP_TYPE : uint32_t {
    ARP_COMP_TYPE_LSC = 24,   // TE next hops
    ARP_COMP_TYPE_LLA = 36,   // link-layer adapter: takes what is sent
    ARP_COMP_TYPE_FES = 106,  // forwarding engine
    ARP_COMP_TYPE_RM = 113,   // route management
    ARP_COMP_TYPE_ARP = 119,  // this component
    ARP_COMP_TYPE_LDM = 120,  // delivers received frames
    ARP_COMP_TYPE_IFM = 122,  // interface manager
    ARP_COMP_TYPE_L2VPN = 126,
    ARP_COMP_TYPE_EUM = 166,      // user management
    ARP_COMP_TYPE_RBS = 175,      // remote backup
    ARP_COMP_TYPE_RGM = 176,      // redundancy groups
    ARP_COMP_TYPE_DATAAGT = 334,  // data agent
    ARP_COMP_TYPE_NVO3 = 417,     // overlay tunnels
    ARP_COMP_TYPE_VSM = 477,      // NAT address ranges
    ARP_COMP_TYPE_DFS = 478,      // M-LAG peer channel
    ARP_COMP_TYPE_VSTM = 990,     // host routes
    ARP_COMP_TYPE_UKTARP = 3077,
    ARP_COMP_TYPE_UKTUDMSRV = 3108,
};

constexpr uint32_t ARP_PARTNER_AVAILABLE = 0, ARP_PARTNER_GONE = 1;

/// Another component that this one talks to, as the deployment describes it and as it stands with us.
struct ARP_PARTNER_INFO {
    uint32_t ComType;
    uint32_t Pid;
    uint32_t LrId;
    uint32_t VrId;
    uint32_t NodeId;
    uint32_t CompStatus;     // ARP_PARTNER_GONE until the platform reports it
    uint32_t ServiceState;   // not 0: a forwarding engine that has not been granted yet
    uint8_t PushState;       // 1: pushes data to us
    uint8_t SeqErrAckState;  // 1: was told of a sequence error and has not answered
    uint32_t BatchSeqNo;     // what its next batch must carry
    uint32_t ItemVer;        // counts its push begins; pushed records carry it
    uintptr_t seqErrTimer;
    void *tunnelService;  // how its tunnel service stands with us; kept by that one's module
};

struct ARP_PARTNER_ITEM : ARP_PARTNER_INFO {
    ARP_LINK link;
    ARP_LIST cids;           // ARP_PARTNER_CID_NODE
    bool serves;             // its scope; all others of its type there wait
    uint32_t registration;   // number of its last one since it came, or 0
    bool wantsHosts;         // a host-route service that asked for our hosts before it served
    ARP_PUSH_AGAIN missing;  // what it pushed found no memory
    uintptr_t forgetTimer;   // of a withdrawn one: what it told waits for a successor
};

/// One component id that the deployment gave a partner.
struct ARP_PARTNER_CID_NODE {
    ARP_LINK link;
    uint32_t Cid;
    uint32_t Pid;
};

struct ARP_PARTNER_BLOCK {
    ARP_LIST items;      // ARP_PARTNER_ITEM, oldest first
    ARP_LIST withdrawn;  // ARP_PARTNER_ITEM whose data wait for a successor
    uint32_t registrations;
};

uint32_t ARP_Partner_Init(ARP_COMP_CB *ctx);
uint32_t ARP_Partner_DeInit(ARP_COMP_CB *ctx);

/// A new partner at the end of the list, or null.
ARP_PARTNER_ITEM *ARP_Partner_CreateNode(const ARP_PARTNER_INFO *info, ARP_COMP_CB *ctx);

/// The partner with the pid of `info`; the second one creates it when missing and tells so in `created`.
ARP_PARTNER_ITEM *ARP_Partner_FindNode(const ARP_PARTNER_INFO *info, ARP_COMP_CB *ctx);
ARP_PARTNER_ITEM *ARP_Partner_SearchAndCreateNode(const ARP_PARTNER_INFO *info, uint32_t *created, ARP_COMP_CB *ctx);

/// The partner isn't deployed any more. What it told stays for a minute, and longer if there is a successor by then.
void ARP_Partner_DeleteNode(ARP_PARTNER_ITEM *item, ARP_COMP_CB *ctx);

/// Ends what a partner pushes; what it pushed stays until it has begun anew.
void ARP_Partner_EndPush(ARP_PARTNER_ITEM *item, ARP_COMP_CB *ctx);

/// Back to where a new partner stands with its pushed data.
void ARP_Partner_ResetPush(ARP_PARTNER_ITEM *item, ARP_COMP_CB *ctx);

/// The oldest partner that fits, available or not; null when there is none.
ARP_PARTNER_ITEM *ARP_Partner_GetItemByPid(uint32_t pid, ARP_COMP_CB *ctx);
ARP_PARTNER_ITEM *ARP_Partner_GetItemByComTypeLrVr(uint32_t type, uint32_t lrId, uint32_t vrId, ARP_COMP_CB *ctx);

/// Where to send: the pid of the partner that serves, else of the oldest available one that fits; 0: none.
uint32_t ARP_Partner_GetPidByComTypeLrVr(uint32_t type, uint32_t lrId, uint32_t vrId, ARP_COMP_CB *ctx);
uint32_t ARP_Partner_GetLLAPid(ARP_COMP_CB *ctx);

/// The VR that a partner serves, or 0.
uint32_t ARP_Partner_GetVrByPid(uint32_t type, uint32_t pid, ARP_COMP_CB *ctx);

/// The component ids of a partner. A null partner has none and gets none.
ARP_PARTNER_CID_NODE *ARP_Partner_FindCidNode(ARP_PARTNER_ITEM *item, uint32_t cid);
ARP_PARTNER_CID_NODE *ARP_Partner_SearchAndCreateCidNode(ARP_PARTNER_ITEM *item, uint32_t cid, ARP_COMP_CB *ctx);
void ARP_Partner_DeleteCidNode(ARP_PARTNER_ITEM *item, uint32_t cid, ARP_COMP_CB *ctx);

/// True when this instance runs on the main board.
bool ARP_Partner_IsMainboard(ARP_COMP_CB *ctx);

/// An interface group was added (event 1) or removed (2): tells the forwarding engine when its port group came or went.
void ARP_Partner_ProcPortGrp(uint32_t event, uint32_t portGroupId, ARP_COMP_CB *ctx);
