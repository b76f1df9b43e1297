#pragma once

// Counters of packets: of the component, of interfaces, VLANs and forwarding nodes. Malformed and suppressed packets
// are kept for display.

#include "context.h"
#include "frame/list.h"
#include "protocol/arp_bas_packet.h"

struct ARP_IFNET;
struct ARP_MISS_MSG_INFO;
struct ARP_VLAN_NODE;

/// What packets are counted under.
enum ARP_PKT_STAT_IDX : uint32_t {
    ARP_PKT_STAT_RCVREQ = 0,
    ARP_PKT_STAT_RCVREPLY = 1,
    ARP_PKT_STAT_SNDREQ = 2,
    ARP_PKT_STAT_SNDREPLY = 3,
    ARP_PKT_STAT_RCVMISS = 4,
    ARP_PKT_STAT_SNDREQ_MISS = 5,
    ARP_PKT_STAT_SNDREQ_DETECT = 6,
    ARP_PKT_STAT_SNDREQ_SLA = 7,
    ARP_PKT_STAT_MALLOCALL = 8,  // an allocation failed, anywhere in the component
    ARP_PKT_STAT_MBUFERR = 9,
    ARP_PKT_STAT_IFNOTEXIST = 10,
    ARP_PKT_STAT_IFDOWN = 11,
    ARP_PKT_STAT_VLANNOTEXIST = 12,
    ARP_PKT_STAT_PVNOTEXIST = 13,
    ARP_PKT_STAT_PVDOWN = 14,
    ARP_PKT_STAT_MBUFNOTOKEN = 15,
    ARP_PKT_STAT_MBUFSNDFAIL = 16,
    ARP_PKT_STAT_CHKHEAD = 17,
    ARP_PKT_STAT_CHKSRCMAC = 18,
    ARP_PKT_STAT_CHKIP = 19,
    ARP_PKT_STAT_CHKGRATEN = 20,
    ARP_PKT_STAT_CHKIPPOOL = 21,
    ARP_PKT_STAT_CHKMACVAL = 22,
    ARP_PKT_STAT_CHKSUPP = 23,
    ARP_PKT_STAT_CHKNOPOLICY = 24,
    ARP_PKT_STAT_IPCONFLICT = 25,
    ARP_PKT_STAT_IPNETORBROADCAST = 26,
    ARP_PKT_STAT_IPNOTSAMENET = 27,
    ARP_PKT_STAT_DAICHKFAIL = 28,
    ARP_PKT_STAT_MACARP_CNT = 29,
    ARP_PKT_STAT_MACARP_SUCCCNT = 30,
    ARP_PKT_STAT_PIPEIDERR = 31,
    ARP_PKT_STAT_MACERR = 32,
    ARP_PKT_STAT_SNDGRATIS = 33,
    ARP_PKT_STAT_RCVGRATIS = 34,
    ARP_PKT_STAT_NOGROUPID = 35,
    ARP_PKT_STAT_CHKFLOWID = 36,
    ARP_PKT_STAT_DROPFORLIMIT = 37,
    ARP_PKT_STAT_DROPFORCFG = 38,
    ARP_PKT_STAT_DROPFOROTHER = 39,
    ARP_PKT_STAT_BRIDGEDOMAIN = 40,
    ARP_PKT_STAT_ARPPROBE = 41,
    ARP_PKT_STAT_DSTIPNOTLOCALIP = 42,
    ARP_PKT_STAT_DISCARDGRATISARP = 43,
    ARP_PKT_STAT_NOTUNNEL = 44,
    ARP_PKT_STAT_COUNT = 45,  // as an index: counted nowhere
};

/// A set of packet counters: one for the component, and one for each interface, VLAN and forwarding node in use.
struct ARP_PKT_STAT {
    uint32_t counter[ARP_PKT_STAT_COUNT];
};

/// What happened on pipes.
enum ARP_STAT_PIPE_IDX : uint32_t {
    ARP_PIPE_STAT_LDMAVAI = 0,
    ARP_PIPE_STAT_LDMUNAVAI = 1,
    ARP_PIPE_STAT_LDMOPENFROMSUCCESS = 2,
    ARP_PIPE_STAT_LDMOPENFROMFAIL = 3,
    ARP_PIPE_STAT_LDMCLOSEFROM = 4,
    ARP_PIPE_STAT_LLAAVAI = 5,
    ARP_PIPE_STAT_LLAUNAVAI = 6,
    ARP_PIPE_STAT_LLAOPENTOSUCCESS = 7,
    ARP_PIPE_STAT_LLAOPENTOFAIL = 8,
    ARP_PIPE_STAT_LLACLOSETO = 9,
    ARP_PIPE_STAT_LLAREFUSEARPOPEN = 10,
    ARP_PIPE_STAT_LLAACCEPTARPOPEN = 11,
    ARP_PIPE_STAT_TOKENSETFAIL = 12,
    ARP_PIPE_STAT_RCVCLOSEREQ = 13,
    ARP_PIPE_STAT_RCVCLOSERSP = 14,
    ARP_PIPE_STAT_RCVDECONGESTION = 15,
    ARP_PIPE_STAT_RCVOPENREQACCEPTRSP = 16,
    ARP_PIPE_STAT_COUNT = 17,
};

/// What came through one forwarding node.
struct ARP_STAT_FENODE {
    ARP_LINK link;
    uint32_t feNodeId;
    uint32_t rcvTotal;
    ARP_PKT_STAT pkt;
};

/// A malformed packet as it came, in wire layout.
struct ARP_STAT_ERR_PKT {
    ARP_LINK link;
    uint32_t ifIndex;
    ZEL_SYSTIME time;
    uint8_t packet[ARP_WIRE_LENGTH];
};

/// A packet or miss that rate suppression dropped.
struct ARP_STAT_SUPP_REC {
    ARP_LINK link;
    uint32_t ifIndex;
    uint32_t srcIp;
    uint32_t dstIp;
    ZEL_SYSTIME time;
    uint32_t vrId;
};

struct ARP_STAT_BLOCK {
    ARP_PKT_STAT pkt;  // the component's own set
    uint32_t pipe[ARP_PIPE_STAT_COUNT];
    ARP_LIST feNodes;     // ARP_STAT_FENODE
    ARP_LIST errPkts;     // ARP_STAT_ERR_PKT, the last ten
    ARP_LIST pktSupps;    // ARP_STAT_SUPP_REC, oldest first
    ARP_LIST missSupps;   // the same of misses
    uint32_t suppSecond;  // when a suppression was last recorded

    /// Where the packet that is being handled came from; the dispatcher sets the id and clears both after the packet.
    struct {
        uint32_t feNodeId;
        ARP_STAT_FENODE *feNode;
    } current;
};

uint32_t ARP_STAT_Init(ARP_COMP_CB *ctx);
uint32_t ARP_STAT_DeInit(ARP_COMP_CB *ctx);

/// Counts one event in a counter set, or in the component's own with a null set; gives the set that counted.
inline void ARP_STAT_Pkt_Stat(ARP_PKT_STAT *set, uint32_t index, ARP_COMP_CB *ctx)
{
    ARP_PKT_STAT *used = set ? set : &ctx->stat->pkt;
    if (index < ARP_PKT_STAT_COUNT) {
        used->counter[index]++;
    }
}

/// Counts one event for the component and for an interface.
void ARP_STAT_CountIf(uint32_t index, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Counts what happened on a pipe.
inline void ARP_STAT_PipeStat_Stat(uint32_t index, ARP_COMP_CB *ctx)
{
    if (index < ARP_PIPE_STAT_COUNT) {
        ctx->stat->pipe[index]++;
    }
}

/// Clear the component's counters, those of an interface (index 0: of all in the VR), and those of a VLAN.
void ARP_STAT_Pkt_Reset(ARP_COMP_CB *ctx);
void ARP_STAT_Pkt_ResetByIf(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx);
void ARP_STAT_Pkt_ResetByVlan(uint16_t vlanId, uint32_t vrId, ARP_COMP_CB *ctx);

/// The VLAN under which a received packet counts, null for none: 0, or ARP_DROP_NO_VLAN when it should be there.
uint32_t ARP_STAT_Get_VlanInfo(const ARP_IFNET *ifnet, ARP_VLAN_NODE **vlan, const ARP_LINK_INFO *link,
                               ARP_COMP_CB *ctx);

/// Count a received and a sent packet under all that it belongs to.
void ARP_STAT_AddIfRcvArpPkt(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_STAT_SUCC_SendPkt(uint32_t vrId, ARP_IFNET *ifnet, ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet,
                           ARP_COMP_CB *ctx);

/// Keeps a copy of a malformed packet.
void ARP_STAT_ErrPkt_Stat(const ARP_PKT_HDR *packet, uint32_t ifIndex, ARP_COMP_CB *ctx);

/// Remember a suppressed packet or miss, at most one every two seconds; and forget those of one list.
void ARP_STAT_PKT_SUPP_Stat(const ARP_PKT_HDR *packet, uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_STAT_MISS_SUPP_Stat(const ARP_MISS_MSG_INFO *miss, uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_STAT_SUPP_Reset(ARP_LIST *history, ARP_COMP_CB *ctx);

/// The counters of a forwarding node, made at first use; null without memory.
ARP_STAT_FENODE *ARP_STAT_PUB_SearchOrCreateStatByFenode(uint32_t feNodeId, ARP_COMP_CB *ctx);
void ARP_STAT_PUB_DeleteStatByFenode(uint32_t feNodeId, ARP_COMP_CB *ctx);
