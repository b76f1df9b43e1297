#include "access/arp_bas_eum_notify_user_msg.h"

#include "access/arp_bas_eum.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_cache.h"
#include "interface/arp_bas_qinq.h"
#include "protocol/arp_bas_msg_snd.h"

namespace {

constexpr size_t SHORTEST_ITEM = 32;
constexpr uint16_t HOST = 14;
constexpr uint32_t MALFORMED = 255;

void Complain(ARP_COMP_CB *ctx, const char *text)
{
    ARP_Debug_Error(0, 0, 0, text, ctx);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s", text);
}

/// Parts of an item that are read, each of exactly this length.
constexpr struct {
    uint16_t type;
    size_t length;
    const char *complaint;
} PARTS[] = {
    {19, 28, "Drop EUM NVO3 information because msg length error."},
    {20, 4, "Drop EUM BD information because msg length error."},
};

/// Whose item it is: 1 for a host of a bridge domain that has no entry, 0 for others, MALFORMED when it can't be told.
uint32_t ARP_EUM_UserTypeOf(WireReader item, ARP_COMP_CB *ctx)
{
    constexpr uint32_t SUPPRESSION_HOST = 0x2;
    if (item.Length() < SHORTEST_ITEM) {
        ZEL_Assert("arp_bas_eum_notify_user_msg", __LINE__, false);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Drop qinq usr because msg length error.");
        return MALFORMED;
    }
    uint32_t type = 0;
    uint16_t left = item.U16(30);
    WireReader rest = item.From(SHORTEST_ITEM);
    for (WireItems part(rest); left > 0; left--) {
        if (!part.Next()) {
            ZEL_Assert("arp_bas_eum_notify_user_msg", __LINE__, false);
            ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                               "[ARP EUM] ARP QINQ USER MSG TLV Error, usExtTlvNum=%u, leftTlvLen=%zu\r\n", left,
                               rest.Length());
            return MALFORMED;
        }
        rest = rest.From(4 + part.value.Length());
        for (const auto &known : PARTS) {
            if (known.type == part.type && known.length != part.value.Length()) {
                Complain(ctx, known.complaint);
                return type;
            }
        }
        if (part.type == PARTS[0].type && (part.value.U32(16) & SUPPRESSION_HOST)) {
            type = 1;
        }
    }
    return type;
}

void ARP_EUM_ParseQinQUserDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    WireReader told = ARP_MSG_Read(message);
    ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(DMS_MsgSendCidGet(message), ctx);
    if (!cache) {
        ARP_Debug_Error(0, 0, 0, "Drop EUM user Msg because get msgCache failed", ctx);
        return;
    }
    const uint32_t transaction = told.U32(4);
    const bool isAnswer = told.U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK;
    WireReader rest = told.From(ARP_EUM_HEAD);
    if (rest.U16(0) != HOST) {
        return;
    }
    while (rest.Length() >= SHORTEST_ITEM) {
        const size_t length = size_t{4} + rest.U16(2);
        const WireReader item = rest.Part(0, length);
        const uint32_t type = rest ? ARP_EUM_UserTypeOf(item, ctx) : MALFORMED;
        if (type == MALFORMED) {
            return;
        }
        ARP_QinQ_ParseUserData(cache, item, type, transaction, isAnswer, ctx);
        rest = rest.From(length);
    }
}

}  // namespace

void ARP_EUM_QinQUserDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    ARP_QINQ_Msg_Stat(ARP_EUM_RECEIVED_MESSAGES, ctx);
    if (!(message[ARP_MSG_AT_FLAG] & ARP_MSG_FLAG_ACK)) {
        ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx);
    }
    ARP_EUM_ParseQinQUserDataMsg(message, ctx);
    ARP_EUM_EndReport(ctx);
}
