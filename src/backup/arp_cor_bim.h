#pragma once

// Warm restart: known hosts come back from the platform's store, where arp_bas_bim writes them, except control and
// redirect entries and hosts behind IPv6 tunnels.

#include "dux.h"
#include "frame/types.h"

struct ARP_IFNET;

/// What the warm-restart store gives back after a restart: whether it can be read, each record, and the end.
void ARP_BIM_IsTableCompatible_Callback(const char *table, uint32_t compatible, ARP_COMP_CB *ctx);
void ARP_BIM_Get_Callback(const uint8_t *record, const char *table, ARP_COMP_CB *ctx);
void ARP_BIM_Resume_Finish(const char *table, ARP_COMP_CB *ctx);

/// What was stored of one entry.
struct ARP_BIM_VALUE {
    ARP_MAC MacAddr;
    uint8_t ArpType, BridgeType, TunnelType;
    uint16_t PeVid, CeVid;
    uint16_t EgressNickName;
    uint32_t WorkIfIndex, uiWorkMainIfIndex;
    uint32_t BridgeID;
    uint32_t FlowId;
    uint32_t TunnelVrfId, TunnelId, TunnelEncapId;
    uint32_t TunnelSrcIp, TunnellDstIp;
};

/// A record that the store gave back, for those who look into a restart.
struct ARP_BIM_CACHE_NODE {
    DUX_RBT_NODE node;  // by ifIndex, ipAddr
    uint32_t ifIndex;
    uint32_t ipAddr;
    ARP_BIM_VALUE value;
};

ARP_BIM_CACHE_NODE *ARP_BIM_CacheSubTree_Search(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx);
void ARP_BIM_CacheTree_Delete(ARP_COMP_CB *ctx);

/// True from a warm restart on until its black-hole period is over: entries then outlive interfaces that are down.
bool ARP_BIM_IsBlackHole(const ARP_COMP_CB *ctx);

/// True while the entries of an interface wait in that period for it to come up: no host could answer before.
bool ARP_BIM_IsAwaited(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// The board began its work or became primary: asks the warm-restart store for what it holds.
void ARP_BIM_ProcStartWork(ARP_COMP_CB *ctx);

/// Every second: a store that never ends doesn't keep the board from its work.
void ARP_BIM_WatchStore(ARP_COMP_CB *ctx);

/// Management resets entries, by a record of ARP_COMMAND_RESET: while the store still adds hosts, this is done once
/// more behind the last one.
void ARP_BIM_RepeatReset(const uint8_t *record, ARP_COMP_CB *ctx);
void ARP_BIM_ForgetResets(ARP_COMP_CB *ctx);

/// The board steps down: what the store still gives back is of no use here. The next time as primary it is asked anew.
void ARP_BIM_StepDown(ARP_COMP_CB *ctx);
