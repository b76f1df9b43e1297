#pragma once

#include "frame/wire.h"

struct ARP_VR_NODE;

/// Hosts that the host-route service tells, in a batch and one by one.
uint32_t ARP_EVPN_VSTM_ProcBatchBeginMsg(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_EVPN_VSTM_ProcBatchUpdateMsg(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_EVPN_VSTM_ProcBatchEndMsg(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_EVPN_VSTM_ProcRealUpdateMsg(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_EVPN_VSTM_ProcSeqErrAck(WireReader block, ARP_COMP_CB *ctx);
void ARP_EVPN_VSTM_DelAllTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// Counts one host event of a VR: 1 added, 2 updated, 3 deleted, 4 out of sequence, 5 no place among an interface's entries.
void ARP_EVPN_VSTM_UpdataUserStatic(uint32_t kind, uint32_t vrId, ARP_COMP_CB *ctx);
