#pragma once

// Which hosts of an interface use its virtual gateway: those that answer its virtual address and MAC.

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_PKT_HDR;
struct ARP_TBL_ENTRY;

/// Detection on an interface begins and ends.
uint32_t ARP_VLINK_VIPDETCT_Init(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_VLINK_VIPDETCT_Stop(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_VLINK_VIPDETCT_DelInit(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Probes the host of an entry, at once or within five seconds; and every host of an interface.
void ARP_VLINK_VIPDETCT_Add(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, uint32_t immediately, ARP_COMP_CB *ctx);
void ARP_VLINK_VIPDETCT_ProcPortDetctEn(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// An entry is deleted: its host is probed no more.
void ARP_VLINK_VIPDETCT_ProcTblDel(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Sees every packet of an interface with detection: an answer to the virtual MAC makes its sender a detected host.
void ARP_VLINK_VIPDETCT_RecvPkt(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);

/// A host counts as detected, and no longer does; who must know is told.
void ARP_VLINK_VIPDETCT_SetSuccAndWriteBuf(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_VLINK_VIPDETCT_DelSuccAndWriteBuf(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
