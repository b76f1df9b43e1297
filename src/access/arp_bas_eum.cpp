#include "access/arp_bas_eum.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_cache.h"
#include "frame/message.h"
#include "interface/arp_bas_qinq.h"

namespace {

constexpr uint8_t NOTIFY = 8;  // message type

}  // namespace

uint32_t ARP_EUM_SendAuthMsgToEum(ZEL_MSG *message, uint32_t length, ARP_MSG_CACHE *cache, uint32_t transaction,
                                  ARP_COMP_CB *ctx)
{
    if (!message || length == 0) {
        return ARP_RESULT_FAIL;
    }
    WireWriter(message, length).U16(static_cast<uint16_t>(length)).U8(0).U8(NOTIFY).U32(transaction);
    const uint32_t record =
        ARP_MNT_BB_AddBB_BMode(ARP_BB_EUM_ITEM_SEND, cache->DstPid, message, length, nullptr, 0, ctx);
    const uint32_t result = ARP_MSG_Send(message, cache->DstPid, ARP_SUBINTF_EUM, length);
    if (result != 0) {
        ARP_MNT_BB_DelBBoxNode(cache->DstPid, record, ctx);
        ARP_CACHE_SetMsgInfo(cache, ARP_CACHE_CNT_SEND_FAIL);
        return result;
    }
    ARP_PADS_CountMsg(ARP_MSG_TO_EUM, ctx);
    ARP_CACHE_SetMsgInfo(cache, ARP_CACHE_CNT_SENT);
    ARP_QINQ_Msg_Stat(ARP_EUM_SENT_MESSAGES, ctx);
    return 0;
}
