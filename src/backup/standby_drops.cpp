#include "backup/standby_drops.h"

#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "statistics/arp_stat_drop.h"

void ARP_HA_PKT_DROP_ProcBackupRstMsg(WireReader body, ARP_COMP_CB *ctx)
{
    constexpr size_t SHORTEST = 4 + ARP_STAT_DROP_VALUE_LENGTH, AT_VR = 4;
    if (body.Length() >= SHORTEST) {
        ARP_STAT_PKT_DROP_DeleteByVr(body.U32(AT_VR), ctx);
    }
}

uint32_t ARP_HA_PKT_ClearDropNode(ARP_COMP_CB *ctx)
{
    constexpr uint32_t LEAST_SECONDS = 200;
    if (ARP_STAT_DROP_Init(ctx) != ARP_RESULT_OK) {
        return ARP_RESULT_FAIL;
    }
    ARP_STAT_DROP_CB &drops = *ctx->drop->cb;
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    if (drops.cleanSecond == 0) {
        drops.cleanSecond = now;
    } else if (now - drops.cleanSecond > LEAST_SECONDS) {
        drops.cleanSecond = now;
        DUX_RBT_ClearTree(&drops.tree);
        ARP_LIST_FreeAll<&ARP_STAT_DROP_NODE::ageLink>(drops.nodes);
    }
    return ARP_RESULT_OK;
}
