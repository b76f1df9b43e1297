#pragma once

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_VR_NODE;

constexpr uint8_t ARP_HOST_LOCAL = 1, ARP_HOST_REMOTE = 2;

/// A host of a bridge domain that ARP is answered or suppressed for. Producers fill a zeroed image of one and hand it in.
struct ARP_BSUPP_NODE {
    DUX_RBT_NODE node;    // all hosts, by VR, bridge domain and address
    DUX_RBT_NODE bdNode;  // its bridge domain's hosts, by address
    DUX_RBT_NODE rdNode;  // hosts that wait for a redirect entry
    uint32_t uiVrId;
    uint32_t uiBdId;
    uint32_t uiHostIp;
    ARP_MAC MacAddr;
    uint8_t DelUpdateFlag;
    uint8_t ucIsL2Local;
    uint8_t ucEvpnMode;
    uint8_t isStatic;
    uint8_t refresh;
    uint8_t uiVtepIpLen;    // 4, 16 or 0
    uint32_t uiVtepIp;
    uint32_t uiOutIfIndex;
    uint16_t PeVid, CeVid;
    uint8_t ArpType;        // 0 dynamic, 1 static, 3 redirect
    uint8_t spare;
    uint8_t deleteMark;     // its next handling on the wait list deletes it
    uint8_t ucHostType;     // ARP_HOST_LOCAL, ARP_HOST_REMOTE
    uint32_t uiUserVer;
    uint32_t uiExpireTime;
    uintptr_t ageTimer;
    ARP_LINK waitLink;
    ARP_LINK macLink;
    ARP_LINK pvLink;
    ARP_LIST *pvList;       // of the port/VLAN that holds it
    uint16_t detectCount;
    uint8_t ucRemotelrnFlag;
    uint8_t redirectUpdate; // 2 its redirect entry goes, 1 is built anew
    uintptr_t detectTimer;
    uint8_t vtepIpv6[16];
    uint8_t withdrawMark;   // its next publication withdraws it
    uint8_t activeMode;
    uint8_t vstmMacRefreshHostFlag;
    uint8_t flags;          // 0x1: carries the MAC of the bridge domain's interface
};

/// The hosts of a bridge domain that share a MAC.
struct ARP_BSUPP_MAC_NODE {
    DUX_RBT_NODE node;
    ARP_LIST hosts;
    ARP_MAC mac;
};

struct ARP_VNI_NODE {
    DUX_RBT_NODE node;
    uint32_t vrId;
    uint32_t vni;
    uint32_t bdId;
    uint32_t sourceVtep;  // 0: the VR's own
};

uint32_t ARP_BD_SUPP_Init(ARP_COMP_CB *ctx);
uint32_t ARP_BD_SUPP_DeInit(ARP_COMP_CB *ctx);
ARP_BSUPP_NODE *ARP_NVO3_BSUPP_GetNode(const ARP_BD_NODE *bd, uint32_t hostIp, ARP_COMP_CB *ctx);
void ARP_NVO3_BSUPP_DelNode(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// 1 when the next hop of a remote host's image can be reached: another device's tunnel end.
uint32_t ARP_NVO3_BSUPP_IsValidNexthopVtep(const ARP_VR_NODE *vr, const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image,
                                           ARP_COMP_CB *ctx);

/// The hosts of a bridge domain with this MAC, or null.
ARP_BSUPP_MAC_NODE *ARP_NVO3_RARP_FindHostNode(const ARP_BD_NODE *bd, const ARP_MAC &mac);

/// A remote host waits until its redirect entry finds room.
uint32_t ARP_NVO3_RD_UNTBL_AddNode(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);
uint32_t ARP_NVO3_VNI_IsExistVtepSrc(uint32_t vrId, uint32_t vni, ARP_COMP_CB *ctx);
