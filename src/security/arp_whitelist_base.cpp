#include "security/arp_whitelist_base.h"

#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "frame/tree.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"

namespace {

uint32_t ARP_PeerAddr_KeyCmp(const ARP_PEER_ADDR &address, const uint32_t &ipAddr)
{
    return ARP_RBT_CompareValue(address.ipAddr, ipAddr);
}

uint32_t ARP_PeerIndex_KeyCmp(const ARP_PEER_INDEX &peer, const ARP_PEER_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(peer.key.vrId, key.vrId),
                         ARP_RBT_CompareValue(peer.key.peerIndex, key.peerIndex));
}

using ADDRESSES = ARP_RBT<&ARP_PEER_ADDR::node, ARP_PeerAddr_KeyCmp>;
using PEERS = ARP_RBT<&ARP_PEER_INDEX::node, ARP_PeerIndex_KeyCmp>;

void ARP_PeerAddr_Free(ARP_PEER_ADDR *address, ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<PEERS>(address->peers);
    ADDRESSES::Remove(ctx->whitelist->addresses, *address);
    ARP_Free(address);
}

bool ARP_IsAddrInWhitelist(uint32_t ipAddr, const ARP_COMP_CB *ctx)
{
    return ADDRESSES::Find(ctx->whitelist->addresses, ipAddr) != nullptr;
}

struct Told : HostReader {
    explicit Told(const uint8_t *record) : HostReader(record, 12) {}

    ARP_PEER_KEY peer = {U32(0), U32(4)};
    uint32_t ipAddr = U32(8);
};

}  // namespace

uint32_t ARP_Whitelist_Init(ARP_COMP_CB *)
{
    return ARP_RESULT_OK;
}

uint32_t ARP_Whitelist_DeInit(ARP_COMP_CB *ctx)
{
    while (ARP_PEER_ADDR *address = ADDRESSES::First(ctx->whitelist->addresses)) {
        ARP_PeerAddr_Free(address, ctx);
    }
    return ARP_RESULT_OK;
}

bool ARP_WhiteList_CanAdd(uint32_t ipAddr, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (!ARP_IsAddrInWhitelist(ipAddr, ctx)) {
        return false;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    ARP_Debug_EventText(ifIndex, 0, ARP_Debug_GetVrIndexByIf(ifnet), ctx, "ARP whitelist chk valid, addr = 0x%x",
                        ipAddr);
    return true;
}

uint32_t ARP_Whitelist_Tbl_DynNotExpire(ARP_TBL_ENTRY *entry, const ARP_IF_DETECT_INFO *detect, ARP_COMP_CB *ctx)
{
    if (!ARP_IsAddrInWhitelist(entry->key.IpAddr, ctx)) {
        return ARP_RESULT_FAIL;
    }
    ARP_ENTRY_LiveOn(entry, *detect, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_Whitelist_CMF_Set(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Told told(record);
    ARP_Debug_EventText(0, 0, told.peer.vrId, ctx, "ARP whitelist set, peerIndex = %u, vrId = %u", told.peer.peerIndex,
                        told.peer.vrId);
    ARP_Debug_EventText(0, 0, told.peer.vrId, ctx, "ARPwhitelist set, address = 0x%08x", told.ipAddr);
    ARP_PEER_ADDR *address = ARP_RBT_FindOrNew<ADDRESSES, &ARP_PEER_ADDR::ipAddr>(ctx->whitelist->addresses,
                                                                                  told.ipAddr, ARP_MEM_WHITELIST, ctx);
    if (!address) {
        return ARP_RESULT_FAIL;
    }
    const ARP_PEER_INDEX *peer =
        ARP_RBT_FindOrNew<PEERS, &ARP_PEER_INDEX::key>(address->peers, told.peer, ARP_MEM_WHITELIST, ctx);
    if (!peer && !PEERS::First(address->peers)) {
        ARP_PeerAddr_Free(address, ctx);
    }
    return peer ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_Whitelist_CMF_Del(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Told told(record);
    ARP_Debug_EventText(0, 0, told.peer.vrId, ctx, "ARP whitelist del, peerIndex = %u, vrId = %u", told.peer.peerIndex,
                        told.peer.vrId);
    ARP_Debug_EventText(0, 0, told.peer.vrId, ctx, "ARP whitelist del, address = 0x%08x", told.ipAddr);
    ARP_PEER_ADDR *address = ADDRESSES::Find(ctx->whitelist->addresses, told.ipAddr);
    ARP_PEER_INDEX *peer = address ? PEERS::Find(address->peers, told.peer) : nullptr;
    if (!peer) {
        return ARP_RESULT_OK;
    }
    PEERS::Remove(address->peers, *peer);
    ARP_Free(peer);
    if (!PEERS::First(address->peers)) {
        ARP_PeerAddr_Free(address, ctx);
    }
    return ARP_RESULT_OK;
}
