#pragma once

// Which VRs listen to the host-route service, and how they verify from time to time what it told them.

#include "frame/types.h"
#include "frame/wire.h"

struct ARP_EVPN_VR;
struct ARP_VR_NODE;

/// The service's answer to a verification. `block` is one block of a message, head included.
void ARP_VSTM_ProcVerifyRequestAckMsg(WireReader block, ARP_COMP_CB *ctx);

/// A bridge domain got, or a VR lost, the last reason to listen to the host-route service.
void ARP_VSTM_SetEnableConfigCreateBD(uint32_t vrId, uint32_t bdId, uint32_t enable, ARP_COMP_CB *ctx);
void ARP_VSTM_SetEnableConfigCreateVbdif(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx);
void ARP_VSTM_SetEnableConfigDelete(uint32_t vrId, ARP_COMP_CB *ctx);

/// Start and stop asking the service again and again for all that it told.
void ARP_VSTM_StartArpConsumerVerify(ARP_COMP_CB *ctx);
void ARP_VSTM_StopArpConsumerVerify(ARP_COMP_CB *ctx);

/// The interval changed: whoever waits for the next verification waits anew.
void ARP_VSTM_FlushArpConsumerVerifyTimer(ARP_COMP_CB *ctx);

/// The same for one VR, which must be in step with the service to start.
void ARP_VSTM_StartArpConsumerVerifyTimerByVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_VSTM_StopArpConsumerVerifyTimerByVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// Counts one step of the verification with the service (ARP_VSTM_VERIFY_STEP).
void ARP_VSTM_ConsumerVerifyStat(ARP_EVPN_VR *vr, uint32_t kind);

/// Logs a host that a verification found gone; one host a VR in ten minutes.
void ARP_VSTM_ConsumerVerifyAgeWriteLog(ARP_VR_NODE *vr, uint32_t value, uint32_t bdId, uint32_t hostIp,
                                        ARP_COMP_CB *ctx);
