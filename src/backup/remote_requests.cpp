#include "backup/remote_requests.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_rbp_msg.h"
#include "backup/arp_bas_rbpadp.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_common.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_state.h"
#include "management/arp_bas_cfg.h"

namespace {

using Requests = ARP_LIST_Each<&ARP_RBP_REQ_NODE::link>;

uint32_t ARP_RBPADP_REQ_KeyCmp(const ARP_RBP_REQ_NODE &node, const ARP_RBP_REQ_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(node.key.backupId, key.backupId),
                         ARP_RBT_CompareValue(node.key.peVid, key.peVid),
                         ARP_RBT_CompareValue(node.key.ceVid, key.ceVid));
}

using RequestTree = ARP_RBT<&ARP_RBP_REQ_NODE::node, ARP_RBPADP_REQ_KeyCmp>;

void Delete(ARP_RBP_REQ_NODE &request, ARP_COMP_CB *ctx)
{
    RequestTree::Remove(ctx->rbp->requests, request);
    ARP_LIST_Free<&ARP_RBP_REQ_NODE::link>(request.profile->requests, request);
}

/// A debug line on a request.
void Report(const char *version, const ARP_RBP_REQ_NODE &request, ARP_COMP_CB *ctx)
{
    const ARP_RBP_REQ_KEY &key = request.key;
    if (request.kind == ARP_RBP_REQ_IF) {
        ARP_Debug_RB_MsgText(ctx, "ARP send %s remote-backup request by if(BackupId: %u, MinPVid: %u, MinCVid: %u)",
                             version, key.backupId, key.peVid, key.ceVid);
    } else {
        ARP_Debug_RB_MsgText(ctx, "ARP send %s remote-backup request by profile(BackupId: %u)", version, key.backupId);
    }
}

/// Nobody acknowledges a V1 request: it is over once it left.
uint32_t ARP_RBPADP_OldVer_SndReqMsg(ARP_RBP_CB *profile, uint32_t pid, ARP_COMP_CB *ctx)
{
    constexpr uint32_t LENGTH = 60;
    for (ARP_RBP_REQ_NODE &request : Requests(profile->requests)) {
        ARP_RBP_DATA_MSG message(profile, ARP_RBP_DATA_V1, LENGTH, pid, ctx);
        if (!message) {
            return ARP_RESULT_FAIL;
        }
        const bool isForIf = request.kind == ARP_RBP_REQ_IF;
        ARP_RBP_SND_MSG_Stat(profile, isForIf ? ARP_RBP_SND_V1_REQ_BY_IF : ARP_RBP_SND_V1_REQ_BY_PROFILE, 1, ctx);
        Report("V1 version", request, ctx);
        const ARP_RBP_REQ_KEY &key = request.key;
        message.body.U8(request.kind).U16(static_cast<uint16_t>(key.backupId)).U16(key.peVid).U16(key.ceVid);
        message.body.U8(1).U8(request.kind).Zeros(10);
        if (message.Send() != 0) {
            return ARP_RESULT_FAIL;
        }
        Delete(request, ctx);
    }
    return ARP_RESULT_OK;
}

/// The first request from this one on that is due, or null. Those before it wait a second less.
ARP_RBP_REQ_NODE *FindDue(const ARP_RBP_CB *profile, ARP_RBP_REQ_NODE *request)
{
    while (request && request->countdown > 1) {
        request->countdown--;
        request = ARP_LIST_Next<&ARP_RBP_REQ_NODE::link>(profile->requests, request);
    }
    return request;
}

/// The longer the backup peer doesn't acknowledge a request, the longer it waits.
void WaitForAck(ARP_RBP_REQ_NODE &request)
{
    constexpr uint8_t WAITS[] = {6, 6, 6, 11, 16, 21, 26, 31};
    constexpr uint8_t LAST = std::size(WAITS) - 1;
    request.countdown = WAITS[request.sendCount];
    request.sendCount = std::min<uint8_t>(request.sendCount + 1, LAST);
}

/// V2 requests stay until the backup peer acknowledges them.
uint32_t ARP_RBPADP_NewVer_SndReqMsg(ARP_RBP_CB *profile, uint32_t pid, ARP_COMP_CB *ctx)
{
    constexpr uint16_t ITEMS_AT = 44, ITEM = 16;
    auto *request = FindDue(profile, ARP_LIST_First<&ARP_RBP_REQ_NODE::link>(profile->requests));
    while (request) {
        ARP_RBP_DATA_MSG message(profile, ARP_RBP_DATA_REQUESTS, ARP_RBP_LONGEST_MSG, pid, ctx);
        if (!message) {
            return ARP_RESULT_FAIL;
        }
        message.body.At(ITEMS_AT);
        while (request && message.body.Room() >= ITEM) {
            WaitForAck(*request);
            const bool isForIf = request->kind == ARP_RBP_REQ_IF;
            ARP_RBP_SND_MSG_Stat(profile, isForIf ? ARP_RBP_SND_V2_REQ_BY_IF : ARP_RBP_SND_V2_REQ_BY_PROFILE, 1, ctx);
            Report(isForIf ? "V2 Version" : "V2 version", *request, ctx);
            message.body.U16(1).U16(ITEM - 4).U32(request->key.backupId).U16(request->key.peVid);
            message.body.U16(request->key.ceVid).U8(request->kind).Zeros(3);
            request = FindDue(profile, ARP_LIST_Next<&ARP_RBP_REQ_NODE::link>(profile->requests, request));
        }
        message.At(ITEMS_AT - 2).U16(message.Length() - ITEMS_AT);
        message.Send();
    }
    return ARP_RESULT_OK;
}

/// These products never spoke V1.
bool AlwaysAsksInV2(const ARP_COMP_CB *ctx)
{
    constexpr uint32_t ANOTHER = 12;
    return ARP_Common_IsAllQuor(ctx->spec->productType) || ctx->spec->productType == ANOTHER;
}

}  // namespace

uint32_t ARP_RBPADP_SndReqMsg(ARP_RBP_CB *profile, uint32_t pid, ARP_COMP_CB *ctx)
{
    if (std::exchange(profile->lacksRequest, false)) {
        ARP_RBPADP_AddReqNode(profile, nullptr, ctx);
    }
    if (profile->requests.count == 0 || profile->ChannelState != ARP_RBP_CHANNEL_UP) {
        return ARP_RESULT_OK;
    }
    switch (profile->Version) {
    case ARP_RBP_V2:
    case ARP_RBP_VERQ_COUNTED:
        return ARP_RBPADP_NewVer_SndReqMsg(profile, pid, ctx);
    case ARP_RBP_NO_VERSION:
        return AlwaysAsksInV2(ctx) ? ARP_RBPADP_NewVer_SndReqMsg(profile, pid, ctx)
                                   : ARP_RBPADP_OldVer_SndReqMsg(profile, pid, ctx);
    default:
        return ARP_RESULT_OK;
    }
}

void ARP_RBPADP_AddReqNode(ARP_RBP_CB *profile, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ARP_RBP_Receives(profile->BackupState) || profile->BackupId == 0) {
        return;
    }
    const uint8_t kind = ifnet ? ARP_RBP_REQ_IF : ARP_RBP_REQ_PROFILE;
    if (!ifnet) {
        ifnet = ARP_RBPADP_GetFirstBindIf(profile);
    }
    if (!ifnet || !ifnet->rbpCb) {
        return;
    }
    ARP_RBP_REQ_KEY key = {profile->BackupId, ifnet->MinPeVid, ifnet->MinCeVid};
    if (kind == ARP_RBP_REQ_PROFILE && profile->Version == ARP_RBP_V2) {
        key.peVid = key.ceVid = 0;
    }
    if (const ARP_RBP_REQ_NODE *pending = RequestTree::Find(ctx->rbp->requests, key)) {
        if (pending->kind == ARP_RBP_REQ_PROFILE || kind == ARP_RBP_REQ_IF) {
            return;
        }
        ARP_RBPADP_DelReqNodeByRbp(pending->profile, ctx);  // the request for all covers them
    }
    if (profile->Version != ARP_RBP_VERQ) {  // there, nobody is asked: what comes now is all that comes
        ifnet->rbpCb->receiveState = ARP_SMOOTH_IDLE;
    }
    const ARP_MEM_HARMLESS harmless(ctx);
    auto *request = ARP_New<ARP_RBP_REQ_NODE>(ARP_MEM_MAIN, ctx);
    if (!request) {
        profile->lacksRequest = true;
        return;
    }
    request->profile = profile;
    request->key = key;
    request->kind = kind;
    RequestTree::Add(ctx->rbp->requests, *request, key);
    ARP_LIST_Add(profile->requests, request->link);
}

void ARP_RBPADP_DelReqNodeByKey(const ARP_RBP_REQ_KEY &key, uint8_t kind, ARP_COMP_CB *ctx)
{
    ARP_RBP_REQ_NODE *request = RequestTree::Find(ctx->rbp->requests, key);
    if (request && request->kind == kind) {
        Delete(*request, ctx);
    }
}

void ARP_RBPADP_DelReqNodeByIf(const ARP_RBP_CB *profile, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_RBPADP_DelReqNodeByKey({profile->BackupId, ifnet->MinPeVid, ifnet->MinCeVid}, ARP_RBP_REQ_IF, ctx);
}

void ARP_RBPADP_DelReqNodeByKind(ARP_RBP_CB *profile, uint8_t kind, ARP_COMP_CB *ctx)
{
    for (ARP_RBP_REQ_NODE &request : Requests(profile->requests)) {
        if (request.kind == kind) {
            Delete(request, ctx);
        }
    }
}

void ARP_RBPADP_DelReqNodeByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx)
{
    for (ARP_RBP_REQ_NODE &request : Requests(profile->requests)) {
        Delete(request, ctx);
    }
}

void ARP_RBPADP_DelAllReqNode(ARP_COMP_CB *ctx)
{
    while (ARP_RBP_REQ_NODE *request = RequestTree::First(ctx->rbp->requests)) {
        Delete(*request, ctx);
    }
}
