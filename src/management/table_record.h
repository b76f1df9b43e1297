#pragma once

// An entry of the ARP table as management sees it, and how its record is written.

#include <array>

#include "frame/types.h"

struct ARP_TBL_ENTRY;

/// An entry as management sees it.
struct ARP_QRY_TBL_REC {
    uint32_t ipAddr, vrId, vrfIndex;
    uint32_t arpType;
    ARP_MAC mac;
    uint32_t ifIndex;     // where the host is
    uint32_t ownIfIndex;  // whose entry it is
    uint16_t egressNickName;
    uint16_t peVid, ceVid;
    uint32_t minutesLeft, learnSeconds;
    uint32_t incomplete;
    uint16_t portCount;
    uint32_t flowId;
    uint8_t tunnelType;
    uint32_t tunnelEncapId, tunnelSrcIp, tunnelDstIp;
    uint8_t tunnelSrcIpv6[16], tunnelDstIpv6[16];
    uint32_t bdId;
    uint8_t bridgeType;
};

/// The record that an answer carries.
std::array<uint8_t, 120> ARP_SH_QRY_WriteRecord(const ARP_QRY_TBL_REC &shown);

/// A static entry, any other one, and each in the form that it needs. `now` in seconds.
ARP_QRY_TBL_REC ARP_SH_QRY_PackTblTypeS(const ARP_TBL_ENTRY &entry, ARP_COMP_CB *ctx);
ARP_QRY_TBL_REC ARP_SH_QRY_PackTblTypeBD(const ARP_TBL_ENTRY &entry, uint32_t now, ARP_COMP_CB *ctx);
ARP_QRY_TBL_REC ARP_SH_QRY_PackTbl(const ARP_TBL_ENTRY &entry, uint32_t now, ARP_COMP_CB *ctx);

/// Listed by interface, an entry of a bridge domain stands under its own interface.
void ARP_SH_QRY_ShowOwnInterface(const ARP_TBL_ENTRY &entry, ARP_QRY_TBL_REC *shown, ARP_COMP_CB *ctx);
