#pragma once

// The hosts of bridge domains that ARP is answered or suppressed for, and the ways to find them. Entries that the
// gateway makes for them are in arp_bas_table_nvo3.

#include "dux.h"
#include "frame/list.h"
#include "frame/tree.h"
#include "frame/types.h"
#include "frame/wheels.h"

struct ARP_BD_NODE;
struct ARP_VR_NODE;

constexpr uint8_t ARP_HOST_LOCAL = 1, ARP_HOST_REMOTE = 2;  // ucHostType
constexpr uint8_t ARP_HOST_BY_VNI = 1, ARP_HOST_BY_BD = 2;  // ucEvpnMode: how the host-route service tells it
constexpr uint8_t ARP_HOST_LEARNT_FAR = 2, ARP_HOST_REDIRECTED_FAR = 3;  // ucRemotelrnFlag: by another device
constexpr uint8_t ARP_HOST_HAS_GATEWAY_MAC = 0x1;                        // flags: that of the bridge domain's interface
constexpr uint8_t ARP_VTEP_IPV4 = 4, ARP_VTEP_IPV6 = 16;                 // uiVtepIpLen

/// A domain host's `ArpType`, which counts otherwise than an entry's (ARP_TBL_TYPE): what the gateway makes of the
/// host, its own kind of entry or none.
enum ARP_HOST_USE : uint8_t { ARP_HOST_DYNAMIC = 0, ARP_HOST_CONTROL = 1, ARP_HOST_REDIRECT = 3 };

/// A host of a bridge domain that ARP is answered or suppressed for. Producers fill a zeroed image of one and hand it
/// in.
struct ARP_BSUPP_NODE {
    DUX_RBT_NODE node;      // all hosts, by VR, bridge domain and address
    DUX_RBT_NODE bdNode;    // its bridge domain's hosts, by address
    DUX_RBT_NODE rdNode;    // hosts that wait for a redirect entry
    DUX_RBT_NODE vtepNode;  // hosts behind a tunnel, by its far end
    DUX_RBT_NODE portNode;  // hosts behind a port
    uint32_t uiVrId;
    uint32_t uiBdId;
    uint32_t uiHostIp;
    ARP_MAC MacAddr;
    uint8_t DelUpdateFlag;
    uint8_t ucIsL2Local;
    uint8_t ucEvpnMode;  // ARP_HOST_BY_VNI, ARP_HOST_BY_BD
    uint8_t isStatic;
    uint8_t refresh;
    uint8_t uiVtepIpLen;  // ARP_VTEP_IPV4, ARP_VTEP_IPV6; 0: none
    uint32_t uiVtepIp;
    uint32_t uiOutIfIndex;
    uint16_t PeVid, CeVid;
    uint8_t ArpType;  // ARP_HOST_USE, not ARP_TBL_TYPE
    uint8_t spare;
    uint8_t deleteMark;  // its next handling on the wait list deletes it
    uint8_t ucHostType;  // ARP_HOST_LOCAL, ARP_HOST_REMOTE
    uint32_t uiUserVer;
    uint32_t uiExpireTime;
    ARP_TWL_TIMER ageTimer;
    bool isAsked;   // the gateway probes it now: its timer ticks every second
    bool isListed;  // the probe waits in the VR's constant-rate list
    ARP_LINK waitLink;
    ARP_LINK macLink;
    ARP_LINK pvLink;
    ARP_LIST *pvList;  // of the port/VLAN that holds it
    uint16_t detectCount;
    uint8_t ucRemotelrnFlag;  // ARP_HOST_LEARNT_FAR, ARP_HOST_REDIRECTED_FAR
    bool losesRedirect;       // its redirect entry goes with its next handling on the wait list
    uintptr_t detectTimer;
    uint8_t vtepIpv6[16];
    uint8_t withdrawMark;  // its next publication withdraws it
    uint8_t activeMode;
    uint8_t vstmMacRefreshHostFlag;
    uint8_t flags;     // ARP_HOST_HAS_GATEWAY_MAC
    uint32_t lastVni;  // of its bridge domain, when that went before it
    uint32_t toldBy;   // on the standby: the primary's last message that named it
};

/// False when there is no IPv6 tunnel end: the address is all zero.
inline bool ARP_VTEP_IsSet(const uint8_t *ipv6)
{
    constexpr uint8_t NONE[ARP_VTEP_IPV6] = {};
    return std::memcmp(ipv6, NONE, sizeof NONE) != 0;
}

struct ARP_BSUPP_KEY {
    uint32_t hostIp, bdId, vrId;
};

inline uint32_t ARP_NVO3_BSUPP_KeyCmp(const ARP_BSUPP_NODE &host, const ARP_BSUPP_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(host.uiVrId, key.vrId), ARP_RBT_CompareValue(host.uiBdId, key.bdId),
                         ARP_RBT_CompareValue(host.uiHostIp, key.hostIp));
}

inline uint32_t ARP_NVO3_BSUPP_BdKeyCmp(const ARP_BSUPP_NODE &host, const uint32_t &hostIp)
{
    return ARP_RBT_CompareValue(host.uiHostIp, hostIp);
}

/// A host by the far end of its tunnel, an address of 4 or 16 bytes.
struct ARP_BSUPP_VTEP_KEY {
    uint32_t vrId, length;
    const void *vtep;
    uint32_t bdId, hostIp;
};

uint32_t ARP_NVO3_BSUPP_VtepKeyCmp(const ARP_BSUPP_NODE &host, const ARP_BSUPP_VTEP_KEY &key);

/// A host by the port behind which it sits.
struct ARP_BSUPP_PORT_KEY {
    uint32_t ifIndex;
    ARP_BSUPP_KEY host;
};

inline uint32_t ARP_NVO3_BSUPP_PortKeyCmp(const ARP_BSUPP_NODE &host, const ARP_BSUPP_PORT_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(host.uiOutIfIndex, key.ifIndex), ARP_NVO3_BSUPP_KeyCmp(host, key.host));
}

/// Find and walk hosts: all, those of one bridge domain, those that wait for a redirect entry, those behind a tunnel,
/// those behind a port.
using ARP_BSUPP_TREE = ARP_RBT<&ARP_BSUPP_NODE::node, ARP_NVO3_BSUPP_KeyCmp>;
using ARP_BSUPP_BD_TREE = ARP_RBT<&ARP_BSUPP_NODE::bdNode, ARP_NVO3_BSUPP_BdKeyCmp>;
using ARP_BSUPP_RD_TREE = ARP_RBT<&ARP_BSUPP_NODE::rdNode, ARP_NVO3_BSUPP_KeyCmp>;
using ARP_BSUPP_VTEP_TREE = ARP_RBT<&ARP_BSUPP_NODE::vtepNode, ARP_NVO3_BSUPP_VtepKeyCmp>;
using ARP_BSUPP_PORT_TREE = ARP_RBT<&ARP_BSUPP_NODE::portNode, ARP_NVO3_BSUPP_PortKeyCmp>;

inline bool ARP_NVO3_BSUPP_IsL2Local(const ARP_BSUPP_NODE &host)
{
    return host.ucIsL2Local == 1;
}

struct ARP_BD_SUPP_BLOCK {
    DUX_RBT_TREE hosts;      // every domain host
    DUX_RBT_TREE waiting;    // those without room for their redirect entry
    DUX_RBT_TREE byVtep;     // those behind tunnels
    DUX_RBT_TREE byPort;     // those behind ports
    ARP_LIST waitList;       // those the suppression job has to handle
    ARP_BSUPP_NODE *cursor;  // with which a batch to the standby goes on
    uintptr_t batchTimer, redirectTimer;
    bool areOld;  // known from the time when this board was the primary one
};

/// The hosts of a bridge domain that share a MAC.
struct ARP_BSUPP_MAC_NODE {
    DUX_RBT_NODE node;
    ARP_LIST hosts;
    ARP_MAC mac;
};

struct ARP_VNI_KEY {
    uint32_t vrId, vni;
};

struct ARP_VNI_NODE {
    DUX_RBT_NODE node;  // the VR's VNIs
    ARP_VNI_KEY key;
    uint32_t bdId;
    uint32_t sourceVtep;  // 0: the VR's own
};

uint32_t ARP_BD_SUPP_Init(ARP_COMP_CB *ctx);
uint32_t ARP_BD_SUPP_DeInit(ARP_COMP_CB *ctx);
ARP_BSUPP_NODE *ARP_NVO3_BSUPP_GetNode(const ARP_BD_NODE *bd, uint32_t hostIp, ARP_COMP_CB *ctx);

/// Every host, by VR, bridge domain and address.
ARP_BSUPP_NODE *ARP_NVO3_GetFirstBdSupp(ARP_COMP_CB *ctx);
ARP_BSUPP_NODE *ARP_NVO3_GetNextBdSupp(ARP_COMP_CB *ctx, const ARP_BSUPP_NODE *host);

/// Every host that was learnt behind a port; the step may delete it.
template <class Step>
void ARP_NVO3_ForLocalHostsBehind(uint32_t ifIndex, const ARP_BD_SUPP_BLOCK &block, Step step)
{
    ARP_BSUPP_NODE *host = ARP_BSUPP_PORT_TREE::AtOrAfter(block.byPort, {.ifIndex = ifIndex});
    while (host && host->uiOutIfIndex == ifIndex) {
        const ARP_BSUPP_PORT_KEY key = {ifIndex, {host->uiHostIp, host->uiBdId, host->uiVrId}};
        if (ARP_NVO3_BSUPP_IsL2Local(*host)) {
            step(*host);
        }
        host = ARP_BSUPP_PORT_TREE::After(block.byPort, key);
    }
}

/// How many domain hosts all bridge domains have.
uint32_t ARP_NVO3_BSUPP_GetNum(const ARP_COMP_CB *ctx);

/// True when hosts may be made and changed: on the primary board only while the host-route service is there.
bool ARP_NVO3_BSUPP_IsServiceKnown(ARP_COMP_CB *ctx);

/// Makes a host from an image and tells the standby, unless there is one already.
void ARP_NVO3_BSUPP_CreateNode(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);

/// The same without a word to anybody, whether the service is there or not.
ARP_BSUPP_NODE *ARP_NVO3_BSUPP_Add(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);

/// Deletes a host at once. The bridge domain is null when it went before its host.
void ARP_NVO3_BSUPP_DelNode(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// Take hosts of a bridge domain away in the course of the suppression job: all, those that others announced, those
/// learnt here.
void ARP_NVO3_BSUPP_Retire(ARP_BD_NODE *bd, ARP_COMP_CB *ctx);
void ARP_NVO3_BSUPP_DelAllbyBd(ARP_BD_NODE *bd, ARP_COMP_CB *ctx);
void ARP_NVO3_DeleteL2LocalBSuppTbl(ARP_BD_NODE *bd, ARP_COMP_CB *ctx);

/// Puts a host back that was about to go; it is counted again.
void ARP_NVO3_BSUPP_Return(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// The version that a host gets now.
uint32_t ARP_NVO3_BSUPP_GetVersion(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx);

/// Changes what kind a host is, and the counts of its bridge domain with it. One that is redirected no more loses its
/// entry.
void ARP_NVO3_BSUPP_SetKind(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, uint8_t arpType, ARP_COMP_CB *ctx);

/// Changes a host's MAC, and its group with it.
void ARP_NVO3_BSUPP_SetMac(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, const ARP_MAC &mac, ARP_COMP_CB *ctx);

/// Notes behind which interface a host sits, which counts it; and behind which tunnel end.
void ARP_NVO3_BSUPP_SetPort(ARP_BSUPP_NODE *host, uint32_t ifIndex, ARP_COMP_CB *ctx);
void ARP_NVO3_BSUPP_CopyVtep(ARP_BSUPP_NODE *host, const ARP_BSUPP_NODE &image, ARP_COMP_CB *ctx);

/// A host becomes as its image, but for its MAC, kind and port, which others count; `isTold` by another device, else
/// heard here: then what that device told before stays.
void ARP_NVO3_BSUPP_TakeImage(const ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, const ARP_BSUPP_NODE &image, bool isTold,
                              ARP_COMP_CB *ctx);

/// Takes a host off the port/VLAN behind which it was learnt.
void ARP_NVO3_L2Proxy_suppTblDeleteLinkToPV(ARP_BSUPP_NODE *host);
void ARP_NVO3_BSUPP_DeleteAgeTimer(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// True when the next hop of a remote host's image can be reached: another device's tunnel end.
bool ARP_NVO3_BSUPP_IsValidNexthopVtep(const ARP_VR_NODE *vr, const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image,
                                       ARP_COMP_CB *ctx);

/// 1 when a host sits behind this device, or behind the same one as the image.
uint32_t ARP_NVO3_BSUPP_isSameNexthopVtep(const ARP_VR_NODE *vr, const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host,
                                          const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);

/// The hosts of a bridge domain with this MAC, or null.
ARP_BSUPP_MAC_NODE *ARP_NVO3_RARP_FindHostNode(const ARP_BD_NODE *bd, const ARP_MAC &mac);

/// A remote host waits until its redirect entry finds room.
void ARP_NVO3_RD_UNTBL_AddNode(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);
ARP_BSUPP_NODE *ARP_NVO3_RD_SearchUntblNode_ByDetail(uint32_t hostIp, uint32_t bdId, uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_NVO3_RD_DelUntblNode(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// VNIs, each with its bridge domain and own tunnel end. A bridge domain that finds no memory for another one keeps its
/// own.
ARP_VNI_NODE *ARP_NVO3_VNI_GetNode(const ARP_VNI_KEY *key, ARP_COMP_CB *ctx);
uint32_t ARP_NVO3_VNI_Add(ARP_BD_NODE *bd, uint32_t vni, ARP_COMP_CB *ctx);
void ARP_NVO3_VNI_Delete(ARP_BD_NODE *bd, ARP_COMP_CB *ctx);
void ARP_NVO3_VNI_SourceUpdate(uint32_t vrId, uint32_t vni, uint32_t source, ARP_COMP_CB *ctx);
bool ARP_NVO3_VNI_IsExistVtepSrc(uint32_t vrId, uint32_t vni, ARP_COMP_CB *ctx);
