/*
 * Chooses the hosts that the host-route service hears of and hands events to the producer's state
 * machine. Messages, the end of flow control, retries and turns of the cache job all go to
 * ARP_P_Vstm_FsmHandle. Hosts come from two places, the entries of VBDIF interfaces and the local
 * hosts of bridge domains, and are mostly put on wait lists rather than sent at once. The progress
 * of the exchange is shared in ctx->vstmProducer, which must exist before ARP_P_Vstm_Init resets
 * it.
 */
#include "overlay/arp_vstm_producer.h"

#include <utility>

#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_partner.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "overlay/arp_vstm_producer_fsm.h"
#include "overlay/arp_vstm_producer_msg.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_vr.h"
#include "table/entry_data.h"
#include "table/validity.h"

namespace {

struct EventOfMessage {
    uint8_t type, event;
};

constexpr EventOfMessage arpProducerVstmEvtMap[] = {
    {ARP_VSTM_MSG_COLLECT_PRODUCER, ARP_VSTM_P_EVT_COLLECT},
    {ARP_VSTM_MSG_BATCH_ADD_PRODUCER_BEGIN, ARP_VSTM_P_EVT_ADD_BEGIN_ACK},
    {ARP_VSTM_MSG_BATCH_ADD_PRODUCER, ARP_VSTM_P_EVT_ADD_ACK},
    {ARP_VSTM_MSG_BATCH_ADD_PRODUCER_END, ARP_VSTM_P_EVT_ADD_END_ACK},
    {ARP_VSTM_MSG_ADD_PRODUCER, ARP_VSTM_P_EVT_ADD_ONE_ACK},
    {ARP_VSTM_MSG_SMOOTH_REQUEST, ARP_VSTM_P_EVT_SMOOTH},
    {ARP_VSTM_MSG_PRODUCER_BATCH_BEGIN, ARP_VSTM_P_EVT_BATCH_BEGIN_ACK},
    {ARP_VSTM_MSG_PRODUCER_BATCH_END, ARP_VSTM_P_EVT_BATCH_END_ACK},
    {ARP_VSTM_MSG_NOTIFY, ARP_VSTM_P_EVT_NOTIFY},
    {ARP_VSTM_MSG_DEL_PRODUCER, ARP_VSTM_P_EVT_DELETE_ONE_ACK},
    {ARP_VSTM_MSG_VERIFY_REQUEST, ARP_VSTM_P_EVT_VERIFY},
};

// A type without a row gives ARP_VSTM_P_NO_EVENT, on which the caller drops the block.
uint32_t ARP_P_Vstm_GetInnerEvt(uint32_t type)
{
    for (const EventOfMessage &row : arpProducerVstmEvtMap) {
        if (row.type == type) {
            return row.event;
        }
    }
    return ARP_VSTM_P_NO_EVENT;
}

// Queueing an interface and ARP_P_VSTM_KeepHost share this test, so a host is told anew only under
// the conditions for telling it at all.
bool IsTold(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY &entry, ARP_COMP_CB *ctx)
{
    return entry.DelFlag != 1 && !ARP_ENTRY_IsIncomplete(&entry) && entry.key.ArpType != ARP_TBL_TYPE_RD &&
           ARP_BUFFER_IsForUsers(ifnet, entry, ARP_CHANGE_ADD, ctx);
}

}  // namespace

uint32_t ARP_P_Vstm_Init(ARP_COMP_CB *ctx)
{
    // Stopped first, because the reset below overwrites the only handle to it kept here. That
    // reset also clears the counters and starts both sequence numbers at 1.
    if (const uint32_t timer = ctx->vstmProducer->retryTimer) {
        ZEL_ReltmrStop(timer);
    }
    *ctx->vstmProducer = {.realSeqNum = 1, .batchSeqNum = 1};
    return ARP_RESULT_OK;
}

void ARP_P_Vstm_ProcVstmMsg(WireReader block, uint32_t type, ARP_COMP_CB *ctx)
{
    const uint32_t event = ARP_P_Vstm_GetInnerEvt(type);
    // A block shorter than the message head is dropped without an answer.
    if (event == ARP_VSTM_P_NO_EVENT || block.Length() < ARP_VSTM_MSG_HEAD::SIZE) {
        return;
    }
    ARP_P_Vstm_FsmHandle(event, block, nullptr, ctx);
}

void ARP_P_Vstm_PostponeRequest(ARP_PARTNER_ITEM *service, WireReader block, ARP_COMP_CB *ctx)
{
    if (block.Length() >= ARP_VSTM_MSG_HEAD::SIZE) {
        // The wish is kept only if the acknowledgement left; a failure also clears one noted
        // earlier.
        service->wantsHosts = ARP_P_Vstm_SendAckMsg(block, ARP_VSTM_P_SND_COLLECT_ACK, ctx) == ARP_RESULT_OK;
    }
}

void ARP_P_Vstm_ProcFlowCtlMsg(uint32_t, ARP_COMP_CB *ctx)
{
    ARP_VSTM_PRODUCER_BLOCK &producer = *ctx->vstmProducer;
    // A release without a preceding hold is ignored, so a repeated one neither moves the end time
    // nor raises the event twice.
    if (producer.flowState == 1) {
        // Cleared before the event, so that the state machine already finds the way open.
        producer.flowState = 0;
        ZEL_SystimeGet(&producer.lastFlowEndTime);
        ARP_P_Vstm_FsmHandle(ARP_VSTM_P_EVT_FLOW_RELEASED, {}, nullptr, ctx);
    }
}

void ARP_P_Vstm_MakeUp(ARP_COMP_CB *ctx)
{
    // Read and cleared in one step before the event. If a timer is refused again while the event
    // runs, the new mark survives for the next turn.
    if (std::exchange(ctx->vstmProducer->timerRefused, uint8_t{0})) {
        ARP_P_Vstm_FsmHandle(ARP_VSTM_P_EVT_TIMEOUT, {}, nullptr, ctx);
    }
}

void ARP_ProcVstmJobMsg(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    ARP_P_Vstm_FsmHandle(ARP_VSTM_P_EVT_JOB, {}, cache, ctx);
}

void ARP_P_LinkTable2VstmCache(ARP_IFNET *ifnet, uint32_t withdraw, ARP_COMP_CB *ctx)
{
    if (ifnet->IfPhyType != ARP_IF_VBDIF) {
        return;
    }
    // The same test serves telling and withdrawing, so an entry that would not be told is not
    // withdrawn here either.
    for (ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet->entries)) {
        if (!IsTold(ifnet, entry, ctx)) {
            continue;
        }
        ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx,
                            "[ARP_VSTM_PRODUCER] VSTM upd arp IP=0x%x If=%u Mac=" ARP_MAC_FORMAT
                            " Vs=%u Vrf=%u WIf=%u BdId=%u Pevid=%u Cevid=%u",
                            entry.key.IpAddr, entry.IfIndex, ARP_MAC_BYTES(entry.MacAddr), entry.key.VrIndex,
                            entry.key.VrfIndex, entry.WorkIfIndex, entry.BridgeID, entry.PeVid, entry.CeVid);
        if (withdraw) {
            // Not by the wait list: the entry stays, and others may still have to hear of it there.
            ARP_ENTRY_Tell(&entry, ARP_CHANGE_DELETE, ARP_TO_VSTM, ifnet, ctx);
        } else {
            // Added to the flags, so receivers already noted for this entry are kept. It is set
            // before the entry is linked.
            entry.SendFlag |= ARP_TO_VSTM;
            ARP_TABLE_LinkTbl2WaitList(&entry, 0, ctx);
        }
    }
    // Stands outside the loop and so also runs for an interface without entries.
    if (ifnet->DistriEnable != 1) {
        ARP_POLICY_TellVrrp(ifnet, withdraw, ARP_TO_VSTM, ctx);
    }
}

uint32_t ARP_P_VSTM_FlushArpTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx)
{
    return ARP_TBL_CACHE_StoreNodeBuff(changes, count, cache, ctx);
}

// Looks for the host in the place it was not withdrawn from. A change with hostKind 0 leads to the
// bridge domain's own hosts, any other to the entries of the domain's gateway. Without the domain,
// the gateway or a matching host nothing is queued.
void ARP_P_VSTM_KeepHost(const ARP_BUFF_TBL &gone, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = ARP_BD_GetBD(gone.VrIndex, ARP_BRIDGE_Domain(gone.BridgeType, gone.BridgeID), ctx);
    if (!bd) {
        return;
    }
    if (gone.hostKind == 0) {
        ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, gone.IpAddr, ctx);
        // The same two conditions under which ARP_LinkL2BdSuppTbl2VstmCache queues the hosts of a
        // domain.
        const bool areHostsTold = (bd->BdAttr & ARP_BD_L2_PROXY) && bd->collectHostEnable == 1;
        // A host already marked for deletion is left out, or it would be told again just before it
        // goes.
        if (host && areHostsTold && ARP_NVO3_BSUPP_IsL2Local(*host) && !host->deleteMark) {
            ARP_TABLE_LinkSuppTbl2WaitList(host, 0, ctx);
        }
        return;
    }
    const ARP_IFNET *gateway = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!gateway || gateway->CollectHostFlag != 1) {
        return;
    }
    // The VR and VRF are those of the gateway interface, not of the change, since its entries are
    // searched.
    const ARP_TBL_KEY key = {gone.IpAddr, gateway->VrIndex, gateway->VrfIndex};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutType(gateway, &key, ctx);
    if (entry && IsTold(gateway, *entry, ctx)) {
        entry->SendFlag |= ARP_TO_VSTM;
        ARP_TABLE_LinkTbl2WaitList(entry, 0, ctx);
    }
}

void ARP_P_VSTM_NotifyVstmDelete(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    for (ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(bd->stBSuppTree)) {
        if (ARP_NVO3_BSUPP_IsL2Local(host)) {
            // The host stays in the tree and goes to the wait list as a withdrawal.
            // ARP_LinkL2BdSuppTbl2VstmCache takes the mark back.
            host.withdrawMark = 1;
            ARP_TABLE_LinkSuppTbl2WaitList(&host, 0, ctx);
        }
    }
}

void ARP_LinkL2BdSuppTbl2VstmCache(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    // Where hosts are not collected, marks from an earlier withdrawal stay as well.
    if (!(bd->BdAttr & ARP_BD_L2_PROXY) || bd->collectHostEnable != 1) {
        return;
    }
    for (ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(bd->stBSuppTree)) {
        // Cleared for hosts that are not local too, and before linking; otherwise a host withdrawn
        // earlier would be queued with its old mark.
        host.withdrawMark = 0;
        if (host.ucIsL2Local == 1) {
            ARP_TABLE_LinkSuppTbl2WaitList(&host, 0, ctx);
        }
    }
}

// Goes through the domains of every VR; whether one collects hosts is decided domain by domain in
// the call.
void ARP_LinkAllL2BdSuppTbl2VstmCache(ARP_COMP_CB *ctx)
{
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (ARP_BD_NODE &bd : ARP_RBT_Each<&ARP_BD_NODE::node>(vr.bds)) {
            ARP_LinkL2BdSuppTbl2VstmCache(&bd, ctx);
        }
    }
}
