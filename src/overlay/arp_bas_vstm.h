#pragma once

// Registration with the host-route service as a consumer, which hears of the hosts behind other devices.

#include "dux.h"
#include "frame/wire.h"

class ARP_TextWriter;
struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;
struct ARP_EVPN_VR;
struct ARP_INNER_DATA_QRY;
struct ARP_PARTNER_ITEM;
struct ARP_VNI_KEY;
struct ARP_VR_NODE;
struct HAF_PARTNER;

/// Where this consumer stands with the host-route service.
enum ARP_VSTM_REGIS_STATE : uint8_t {
    ARP_VSTM_INIT_STATE = 0,
    ARP_VSTM_APPLY_STATE = 1,  // asked to be registered
    ARP_VSTM_APPLY_SUCCEED_STATE = 2,
};

struct ARP_VSTM_BLOCK {
    uint8_t vstmRegisState;  // ARP_VSTM_REGIS_STATE
    uint32_t applyCount;     // requests to be registered
    uint32_t subscription;   // sequence number of the last subscription
    uintptr_t applyTimer, subTimer, hostNoChangeTimer;
    DUX_RBT_TREE subNodes;           // ARP_VSTM_SUB_NODE
    DUX_RBT_TREE hostNoChangeNodes;  // ARP_VSTM_HOSTNOCHG_NODE
};

uint32_t ARP_VSTM_Init(ARP_COMP_CB *ctx);
uint32_t ARP_VSTM_DeInit(ARP_COMP_CB *ctx);

/// The host-route service came or went.
uint32_t ARP_MSG_PUB_ProcVSTMStatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx);

/// The service's answers to this consumer. `block` is one block of a message, head included.
uint32_t ARP_VSTM_ProcApplyServiceAckMsg(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_VSTM_ProcSubVniAckMsg(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_VSTM_ProcHostNoChangeAck(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_VSTM_ProcVerifyRequestAckMsg(WireReader block, ARP_COMP_CB *ctx);

// ---- what is told of hosts

/// Applies the hosts of a data message. The first item stands behind the extended head.
uint32_t ARP_VSTM_ParseDataMsg(WireReader block, ARP_COMP_CB *ctx);

/// The same for a host that somebody gives by hand, and takes away again.
uint32_t ARP_VSTM_UpdateUserItemTest(const ARP_VNI_KEY *key, ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);
uint32_t ARP_VSTM_DelUserItemTest(const ARP_VNI_KEY *key, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);

/// Deletes the hosts of a bridge domain that the service has not told again since it began to tell this version.
uint32_t ARP_VSTM_AgingUsrByVersion(ARP_BD_NODE *bd, uint32_t version, ARP_COMP_CB *ctx);

/// The host-route service is gone for good, and with it all hosts that it told.
void ARP_EVPN_VSTM_ForgetHosts(ARP_COMP_CB *ctx);

/// Timer: builds the redirect entries that found no room so far.
void ARP_EVPN_VSTM_RdUntblTimeout(uintptr_t unused, uintptr_t alsoUnused, ARP_COMP_CB *ctx);

/// Counts a host event (ARP_VSTM_HOST_EVENT) of a bridge domain.
void ARP_VSTM_UPDATE_VNIUSRSTATISTIC(uint32_t kind, ARP_BD_NODE *bd);

// ---- who listens

/// A bridge domain got, or a VR lost, the last reason to listen to the host-route service.
void ARP_VSTM_SetEnableConfigCreateBD(uint32_t vrId, uint32_t bdId, uint32_t enable, ARP_COMP_CB *ctx);
void ARP_VSTM_SetEnableConfigCreateVbdif(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx);
void ARP_VSTM_SetEnableConfigDelete(uint32_t vrId, ARP_COMP_CB *ctx);

// ---- verification: the service tells all again, and what it leaves out goes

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

// ---- single VNIs. Nothing subscribes them yet: the VRs are subscribed as a whole

/// A subscription of one VNI that the service has not answered.
struct ARP_VSTM_SUB_NODE {
    DUX_RBT_NODE node;
    uint32_t uiVrId, uiVniId;
    uint8_t ucOperType;     // 1 subscribe, 2 unsubscribe
    uint8_t SendFlag;       // 1: sent, and not due again
    uint32_t subscription;  // sequence number of the message that carried it
};

/// Subscribe (operation 1) or unsubscribe (2) the hosts of a VNI, where the product does so by VNI; and of all.
uint32_t ARP_VSTM_SubscribeByVni(uint32_t operation, uint32_t vrId, uint32_t vni, ARP_COMP_CB *ctx);
uint32_t ARP_VSTM_SubscribeAllVni(ARP_COMP_CB *ctx);

/// Forgets that the service was asked for the hosts of a VNI, and of all.
void ARP_VSTM_DelSubNode(uint32_t vrId, uint32_t vni, ARP_COMP_CB *ctx);
void ARP_VSTM_DelAllSubNode(ARP_COMP_CB *ctx);

/// The service's answer for a VNI; `type` is that of the message, 14 or 15.
void ARP_VSTM_DelSubNode(uint16_t itemType, WireReader item, uint8_t type, ARP_COMP_CB *ctx);

/// Tell the service, until it answers, that updates of a VNI are missing: one by one, or in a batch.
uint32_t ARP_VSTM_NotifyVstmRealSeqNumError(const ARP_VNI_KEY *key, ARP_COMP_CB *ctx);
uint32_t ARP_VSTM_NotifyVstmBatchSeqNumError(const ARP_VNI_KEY *key, ARP_COMP_CB *ctx);

// ---- hosts that stay where they are

struct ARP_VSTM_HOST_KEY {
    uint32_t vrId, vni, ipAddr, vrfIndex;

    auto operator<=>(const ARP_VSTM_HOST_KEY &) const = default;
};

/// A host that another device announced too, and that is still here.
struct ARP_VSTM_HOSTNOCHG_NODE {
    DUX_RBT_NODE node;
    ARP_VSTM_HOST_KEY key;
    uint32_t ifIndex;
    uint8_t sendflag;     // 1 to be told, 2 told and not answered
    uint32_t sceneCount;  // how often it was due while the device itself has the address
};

/// Tells the service, until it answers, that a host did not move. Nothing asks for it yet: the host's entry is
/// announced anew instead (ARP_TABLE_NotifyVstmHostNoChange).
uint32_t ARP_VSTM_HostNoChangeNotifyVstm(const ARP_VSTM_HOST_KEY *key, uint32_t ifIndex, ARP_COMP_CB *ctx);
void ARP_VSTM_DelAllHostNoChangeNode(ARP_COMP_CB *ctx);

// ---- displays of the inner data

/// The state of the exchange, of each VR's as consumer, or of the producer's; hosts that wait for a redirect entry.
uint32_t ARP_MNT_GetVstmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetRdUserInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// Commands that set sequence numbers, put a hundred hosts into a bridge domain, and one with its redirect entry.
uint32_t ARP_MNT_SetVstmSeq(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_InsertRdData(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_OperateRdTable(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
