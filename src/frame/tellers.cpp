#include "frame/tellers.h"

#include "frame/arp_bas_partner.h"
#include "frame/memory.h"

namespace {

template <class Goes>
bool Remove(ARP_LIST &tellers, Goes goes)
{
    for (ARP_TELLER &teller : ARP_LIST_Each<&ARP_TELLER::link>(tellers)) {
        if (goes(teller)) {
            ARP_LIST_Free<&ARP_TELLER::link>(tellers, teller);
        }
    }
    return tellers.count == 0;
}

}  // namespace

bool ARP_TELLER_Add(ARP_LIST &tellers, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    for (ARP_TELLER &teller : ARP_LIST_Each<&ARP_TELLER::link>(tellers)) {
        if (teller.pid == partner->Pid) {
            teller.version = partner->ItemVer;
            return true;
        }
    }
    auto *teller = ARP_New<ARP_TELLER>(ARP_MEM_MAIN, ctx);
    if (!teller) {
        return false;
    }
    teller->pid = partner->Pid;
    teller->version = partner->ItemVer;
    ARP_LIST_Add(tellers, teller->link);
    return true;
}

bool ARP_TELLER_Forget(ARP_LIST &tellers, uint32_t pid)
{
    return Remove(tellers, [&](const ARP_TELLER &teller) { return teller.pid == pid; });
}

bool ARP_TELLER_Delete(ARP_LIST &tellers, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    return Remove(tellers, [&](const ARP_TELLER &teller) {
        const ARP_PARTNER_ITEM *other = ARP_Partner_GetItemByPid(teller.pid, ctx);
        return other == partner || !other || other->CompStatus == ARP_PARTNER_GONE;
    });
}

bool ARP_TELLER_Age(ARP_LIST &tellers, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    return Remove(tellers, [&](const ARP_TELLER &teller) {
        return teller.pid == partner->Pid ? teller.version != partner->ItemVer
                                          : !ARP_Partner_GetItemByPid(teller.pid, ctx);
    });
}
