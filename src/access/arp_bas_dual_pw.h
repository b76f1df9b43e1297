#pragma once

#include "frame/wire.h"

/// Pseudowires that L2VPN pushes. `record` is the value of one item; a push's end drops those of older versions.
uint32_t ARP_DUAL_PW_ProcUpdate(WireReader record, uint32_t version, ARP_COMP_CB *ctx);
uint32_t ARP_DUAL_PW_ProcDel(WireReader record, ARP_COMP_CB *ctx);
uint32_t ARP_DUAL_PW_AgingByVer(uint32_t version, ARP_COMP_CB *ctx);
void ARP_DUAL_PW_PathStateChg(uint32_t vrId, uint32_t pwIndex, uint32_t state, ARP_COMP_CB *ctx);
void ARP_DUAL_ClearDualDataByVr(uint32_t vrId, ARP_COMP_CB *ctx);
