/*
 * Finds out why the ARP entry of one address on one interface is learned or not.
 * ARP_PADS_InitPadsDiagInfo opens a run and sets the interface and address that later marks must
 * match. Marks arrive through ARP_PADS_AddDiagMark; the two dispatch functions feed it too, with
 * packets that the LDM and LLA partners captured. An accepted mark goes to one of several lists of
 * lines, and a failure can also set a bit in the verdict. ARP_PADS_SetDiagSimpleDesp condenses
 * this state into one sentence. The state is shared in ctx->padsDiag until
 * ARP_PADS_ClearPadsDiagInfo or the next run empties it.
 */
#include "diagnostics/arp_bas_pads_diag.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/list.h"
#include "frame/memory.h"
#include "frame/message.h"
#include "frame/text.h"
#include "interface/arp_bas_ifnet.h"
#include "table/arp_bas_table.h"

namespace {

// ---- what can be found

constexpr const char *g_apcArpPadsDiagFesRsn[] = {
    "ARP success to recevice arp miss from FES.",
    "ARP do not recevice arp miss from FES.",
};
// Index 0 is success and 1 failure, here and in the tables for sending and for LLA, because a
// captured packet gives its reason as errorCode != 0.
constexpr const char *g_apcArpPadsDiagLdmRsn[] = {
    "LDM success to send packet to ARP.",
    "LDM fail to send packet to ARP.",
};
constexpr const char *g_apcArpPadsDiagLdmSRsn[] = {
    "LDM success to send packet to pdt.",
    "LDM fail to send packet to pdt.",
};
constexpr const char *g_apcArpPadsDiagLlaRsn[] = {
    "LLA success to send ARP packet.",
    "LLA  fail to send ARP packet.",
};
constexpr const char *g_apcArpPadsDiagInnerRsn[] = {
    "ARP inner success to deal.",
    "ARP get mbuf error.",
    "ARP get packet info error.",
    "ARP check bypass info error.",
    "The ARP packet header, source MAC address, or source IP address is in error.",
    "The port and VLAN relationship is incorrect.",
    "The Ethernet MAC address and ARP protocol MAC address are different.",
    "The source IP address and interface IP address are on different network segments.",
    "ARP fail to update arp table info.",
    "ARP packets are discarded due to rate limiting.",
    "ARP Miss messages are discarded due to rate limiting.",
    "The ARP packet is discarded due to an interface information error.",
    "ARP packets are discarded due to ARP entries number limiting.",
    "Failed to obtain ARP policy information.",
    "The interface MAC address is all 0s.",
    "The pipe for sending ARP packets is down.",
    "ARP fail to send arp packet by mbuf error.",
    "The ARP packet is discarded because the destination IP address is not the interface's IP address.",
    "The ARP packet is discarded due to vlan information error.",
    "The ARP packet is discarded due to an interface status error.",
    "The ARP packet is discarded due to VC status error.",
    "The ARP table maybe exist.",
    "The ARP packet is successfully sent to the LLA module.",
};
// The 23 sentences make ARP_DIAG_SENT 22, the last index. If that reason moves without a new
// sentence, the build stops. The order is not checked: a sentence must stand at the index of its
// reason.
static_assert(std::size(g_apcArpPadsDiagInnerRsn) == ARP_DIAG_SENT + 1);

constexpr uint32_t OUTGOING = 2;  // direction of a captured packet; 1 towards us

/// Who failed, and the sentence for it, most telling first.
enum Verdict : uint32_t { INNER_FAILED = 0x2, LLA_FAILED = 0x4, LDM_SEND_FAILED = 0x8, LDM_FAILED = 0x10 };

// ARP_PADS_SetDiagSimpleDesp takes the first row whose flag is set, so the order of rows is their
// priority. A verdict of 0x12 holds INNER_FAILED and LDM_FAILED, and the internal error is told.
constexpr struct {
    uint32_t flag;
    const char *text;
} VERDICTS[] = {
    {INNER_FAILED,
     "ARP entry learning fails due to an ARP internal error. Check detailed information\r\n"
     "displayed in the ARP Inner field of the pads diagnose arp learning command output!"},
    {LLA_FAILED,
     "An ARP packet has been sent, but ARP entry learning fails due to an LLA error. Check detailed "
     "information\r\ndisplayed in the ARP-->LLA field of the pads diagnose arp learning command output!"},
    {LDM_SEND_FAILED,
     "An ARP packet has been sent, but ARP entry learning fails due to an LDM error. Check detailed information\r\n"
     "displayed in the ARP-->LDM field of the pads diagnose arp learning command output!"},
    {LDM_FAILED,
     "An ARP packet fails to be received, and ARP entry learning fails due to an LDM error. Check "
     "detailed\r\ninformation displayed in the LDM-->ARP field of the pads diagnose arp learning command "
     "output!"},
};

/// What there is to know of each list of findings.
struct Kind {
    // Two rows share ARP_DIAG_BY_LDM, so a source alone does not settle the list.
    uint32_t source;  // ARP_PADS_DIAG_SOURCE
    // Joined to the verdict of the run when a mark fails. With 0, as for FES, the failure shows in
    // its line but not in the verdict.
    uint32_t verdict;
    bool hasErrorCode;
    const char *const *texts;  // by reason
    uint32_t textCount;
};

// Takes the number of sentences from the array itself, so textCount, which bounds the reason in
// ARP_PADS_AddDiagMark, cannot drift from the table.
template <size_t Count>
constexpr Kind MakeKind(uint32_t source, uint32_t verdict, bool hasErrorCode, const char *const (&texts)[Count])
{
    return {source, verdict, hasErrorCode, texts, Count};
}

// The position of a row is the number of its list. The row for incoming LDM packets must stay
// before the one for outgoing packets, because the search by source in ListOf stops at the first
// match.
constexpr Kind KINDS[ARP_DIAG_LISTS] = {
    // by ARP_PADS_DIAG_LIST
    MakeKind(ARP_DIAG_BY_FES, 0, false, g_apcArpPadsDiagFesRsn),
    MakeKind(ARP_DIAG_BY_LDM, LDM_FAILED, true, g_apcArpPadsDiagLdmRsn),
    MakeKind(ARP_DIAG_BY_ARP, INNER_FAILED, false, g_apcArpPadsDiagInnerRsn),
    MakeKind(ARP_DIAG_BY_LLA, LLA_FAILED, true, g_apcArpPadsDiagLlaRsn),
    MakeKind(ARP_DIAG_BY_LDM, LDM_SEND_FAILED, true, g_apcArpPadsDiagLdmSRsn),
};

uint32_t ListOf(const ARP_PADS_DIAG_MARK &mark)
{
    if (mark.source == ARP_DIAG_BY_LDM && mark.direction == OUTGOING) {
        return ARP_DIAG_TO_LDM;
    }
    // An unknown source makes the search return the end of the table, and the difference is then
    // ARP_DIAG_LISTS. The caller must check for that before it uses the result as an index.
    const Kind *kind = std::ranges::find(KINDS, mark.source, &Kind::source);
    return static_cast<uint32_t>(kind - KINDS);
}

/// Nothing failed there.
bool IsGood(uint32_t reason)
{
    // Reasons outside these three add to the verdict, and their lines are kept when a list is
    // full.
    return reason == ARP_DIAG_OK || reason == ARP_DIAG_ENTRY_EXISTS || reason == ARP_DIAG_SENT;
}

// ---- findings

/// Makes room for a new line; failures are never pushed out.
bool MakeRoom(ARP_LIST &lines, const ARP_PADS_DIAG_MARK &mark, ARP_COMP_CB *ctx)
{
    if (lines.count < ARP_DIAG_LINES) {
        return true;
    }
    auto *oldest = ARP_LIST_Last<&ARP_PADS_DIAG_LINE::link>(lines);
    // New lines enter at the front, so the last is the oldest, and it is the one line looked at.
    // If it is a failure, the new mark gets no line, even where newer good lines could give way,
    // and the full list stays as it is until it is emptied.
    if (!IsGood(oldest->reason)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "Node of ARP PADS  can not be replaced, RstType=%x, ComType=%x, IfIndex=%x, IpAddr=%x",
                           oldest->reason, mark.source, mark.ifIndex, mark.ipAddr);
        return false;
    }
    ARP_LIST_Free<&ARP_PADS_DIAG_LINE::link>(lines, *oldest);
    return true;
}

void ARP_PADS_BuildInnerDiagNode(const ARP_PADS_DIAG_MARK &mark, const Kind &kind, ARP_LIST &lines, ARP_COMP_CB *ctx)
{
    const ARP_MEM_HARMLESS harmless(ctx);
    auto *line = ARP_New<ARP_PADS_DIAG_LINE>(ARP_MEM_PADS, ctx);
    // The allocation comes before making room, so that no old line is given up for a new one that
    // cannot be had.
    if (!line || !MakeRoom(lines, mark, ctx)) {
        ARP_Free(line);
        return;
    }
    line->reason = mark.reason;
    ZEL_GMT_SystimeGet(&line->time);
    ARP_TextWriter text(line->text, sizeof line->text);
    // The reason is used as an index unchecked, as ARP_PADS_AddDiagMark has bounded it. An LLA
    // failure with code 5 at 09:03:07 and 42 ms gives 37 blanks, the sentence, and
    // "(ErrCode=05,time=09:03:07:0042)".
    text.Add("%37s%s(", "", kind.texts[mark.reason]);
    if (kind.hasErrorCode) {
        text.Add("ErrCode=%02u,", mark.errorCode);
    }
    text.Add("time=%02u:%02u:%02u:%04u)\r\n", line->time.hour, line->time.minute, line->time.second,
             line->time.millisecond);
    ARP_LIST_AddFirst(lines, line->link);
}

void FreeLines(ARP_PADS_DIAG_BLOCK &diag)
{
    for (ARP_LIST &lines : diag.lines) {
        ARP_LIST_FreeAll<&ARP_PADS_DIAG_LINE::link>(lines);
    }
}

// Looks the address up in the VR and VRF of the diagnosed interface. An entry that is still
// incomplete does not count as learned, nor does anything once the interface is gone.
bool ARP_PADS_CheckCompleteARPExist(ARP_COMP_CB *ctx)
{
    const ARP_PADS_DIAG_BLOCK &diag = *ctx->padsDiag;
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(diag.ifIndex, ctx);
    if (!ifnet) {
        return false;
    }
    const ARP_TBL_KEY key = {.IpAddr = diag.ipAddr, .VrIndex = ifnet->VrIndex, .VrfIndex = ifnet->VrfIndex};
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutType(ifnet, &key, ctx);
    return entry && !ARP_ENTRY_IsIncomplete(entry);
}

// ---- captures

enum CaptureAction : uint32_t { CAPTURE_END = 1, CAPTURE_CLOSE = 4 };
constexpr uint32_t PROTOCOL_ARP = 11;
// The type goes out in byte 3 of a request, and a result must carry the same one to be processed.
constexpr uint8_t LDM_TYPE = 100, LLA_TYPE = 15;
constexpr size_t AT_RECORDS = 36;  // of a result: the packets

uint32_t SendRequest(uint32_t pid, uint8_t subInterface, uint8_t type, uint32_t ifIndex, uint32_t action,
                     ARP_COMP_CB *ctx)
{
    constexpr uint16_t LENGTH = 48;
    ARP_OutMessage message(ZEL_MsgFlowCtrlAlloc_F(ctx->CompPid, pid, LENGTH));
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    // The fields add up to 48 bytes, which must stay equal to LENGTH. The 16 and the 8 are the
    // sizes of the blocks behind them: 16 bytes from the protocol through two zero fields, then 8
    // from the action to the end. Protocol and interface stand at 20 and 24, where a result has
    // them too.
    message.Write()
        .U16(LENGTH)
        .U8(0)
        .U8(type)
        .Zeros(12)
        .U16(0)
        .U16(16)
        .U32(PROTOCOL_ARP)
        .U32(ifIndex)
        .U32(0)
        .U16(0)
        .U16(0)
        .U16(1)
        .U16(8)
        .U16(static_cast<uint16_t>(action))
        .U16(100)
        .U16(28)
        .U16(30000);
    const uint32_t result = message.Send(pid, subInterface);
    if (result != 0) {
        ARP_Debug_EventText(0, 0, 0, ctx, "ARP fail to notify LDM/LLA pads to start diag, cid=%u, actionFlag=%u", pid,
                            action);
    } else {
        ARP_Debug_EventText(0, 0, 0, ctx, "ARP success to notify LDM/LLA pads to start diag, cid=%u, actionFlag=%u",
                            pid, action);
    }
    return result;
}

void ARP_PADS_NotifyLlaDealCatchPkt(uint32_t ifIndex, uint32_t action, ARP_COMP_CB *ctx)
{
    const uint32_t pid = ARP_Partner_GetLLAPid(ctx);
    if (!pid) {
        return;
    }
    const uint32_t result = SendRequest(pid, ARP_SUBINTF_LLA, LLA_TYPE, ifIndex, action, ctx);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_PADS_NotifyLlaDealCatchPkt stop lla catch pkt hPid=%x, uiRet=%x ", pid,
                       result);
}

// Takes the interface as a parameter because ARP_PADS_ClearPadsDiagInfo has already wiped the
// block when it calls. LDM gets a close and then an end, LLA just an end.
void EndCaptures(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    ARP_PADS_NotifyLdmDealCatchPkt(ifIndex, ARP_SUBINTF_LDM, CAPTURE_CLOSE, ctx);
    ARP_PADS_NotifyLdmDealCatchPkt(ifIndex, ARP_SUBINTF_LDM, CAPTURE_END, ctx);
    ARP_PADS_NotifyLlaDealCatchPkt(ifIndex, CAPTURE_END, ctx);
}

// Ends the captures but not the run: running, the lines and the verdict stay, so marks are still
// accepted and the outcome can still be read.
void ARP_PADS_CatchPktTimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_PADS_DIAG_BLOCK &diag = *ctx->padsDiag;
    // The timer fires once, so its handle is dropped here and a later removal does not meet a
    // stale one.
    diag.timer = 0;
    diag.capture = 0;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_PADS_CatchPktTimeOut uiLdmLlaCapFlag=%x", diag.capture);
    EndCaptures(diag.ifIndex, ctx);
}

/// A captured packet as a partner reports it. Gives the bytes that its record takes.
size_t ARP_PADS_GetLdmLlaDiagResultInfo(WireReader record, uint32_t direction, uint32_t source, ARP_COMP_CB *ctx)
{
    constexpr uint32_t PACKET = 28;  // bytes
    // In an ARP packet for IPv4 over Ethernet, the sender's IP address is at 14 and the target's
    // at 24. The packet starts at 24 in the record, which gives 38 and 48.
    constexpr size_t AT_SENDER = 38, AT_TARGET = 48;
    const uint32_t length = record.U32(20);
    // Too short to hold both addresses, so the record is skipped by its own size: a length of 20
    // gives a step of 124.
    if (length < PACKET) {
        return 104 + length;
    }
    // The diagnosed neighbour is the sender of a packet that comes in, but the target of one that
    // goes out. Packets from LLA are treated as going out, whatever their direction.
    const bool isIncoming = source == ARP_DIAG_BY_LDM && direction != OUTGOING;
    const uint32_t ipAddr = record.U32(isIncoming ? AT_SENDER : AT_TARGET);
    const ARP_PADS_DIAG_BLOCK &diag = *ctx->padsDiag;
    ARP_Debug_EventText(diag.ifIndex, 0, 0, ctx,
                        "ARP PADS recevice LDM/LLA detect result, uiArpSrcIp= 0x%x uiIpAddr =0x%x, uiComType is %u",
                        ipAddr, diag.ipAddr, source);
    const bool isArp = record.U16(0) == 2 && record.U32(12) == PROTOCOL_ARP && record.U16(52) == 3;
    if (isArp && diag.running && ipAddr == diag.ipAddr) {
        const uint32_t errorCode = record.U32(4);
        ARP_PADS_AddDiagMark({source, diag.ifIndex, ipAddr, 0, errorCode != 0, errorCode, direction}, ctx);
    }
    // From a length of 28 up the step is a fixed 132 bytes, as a record is taken to hold no more
    // than 28 bytes of its packet.
    return 104 + PACKET;
}

bool ARP_PADS_CheckTlvInfo(uint16_t type, uint32_t protocol, uint32_t direction, uint16_t count)
{
    constexpr uint16_t MOST = 100;
    return type == 0 && protocol == PROTOCOL_ARP && (direction == 1 || direction == OUTGOING) && count <= MOST;
}

void ARP_PADS_ProcLdmLlaDiagMsg(WireReader result, uint32_t source, ARP_COMP_CB *ctx)
{
    // The last field read of a record is the two bytes at 52, so 54 bytes must be left.
    constexpr size_t READ_OF_RECORD = 54;
    if (!ARP_PADS_IsPadsDiagEnable(ctx)) {
        ARP_Debug_EventText(0, 0, 0, ctx, "ARP PADS recevice LDM/LLA detect result, but Pads switch closed");
        return;
    }
    const uint16_t type = result.U16(16), count = result.U16(32);
    const uint32_t protocol = result.U32(20), ifIndex = result.U32(24), direction = result.U32(28);
    ARP_Debug_EventText(ifIndex, 0, 0, ctx,
                        "Receive messsage from LDM/LLA, tlv type is %u, protocol is %u;detect flag is %d, pktNum is "
                        "%u, uiComType is %u",
                        type, protocol, static_cast<int32_t>(direction), count, source);
    if (!ARP_PADS_CheckTlvInfo(type, protocol, direction, count)) {
        ARP_Debug_EventText(
            ifIndex, 0, 0, ctx,
            "ARP PADS recevice LDM/LLA detect result, but Check tlv error, ifIndex = %u, uiComType is %u", ifIndex,
            source);
        return;
    }
    // The partners' results are matched to the run by interface here, and by address later for
    // each record.
    if (ifIndex != ctx->padsDiag->ifIndex) {
        ARP_Debug_EventText(ifIndex, 0, 0, ctx,
                            "ARP PADS recevice LDM/LLA detect result, but ifIndex error, ifIndex = %u, ComType is %u",
                            ifIndex, source);
        return;
    }
    if (!ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) {
        ARP_Debug_EventText(
            ifIndex, 0, 0, ctx,
            "ARP PADS recevice LDM/LLA detect result, but interface is not exist, ifIndex = %u, ComType is %u", ifIndex,
            source);
        return;
    }
    WireReader records = result.From(AT_RECORDS);
    // The count is the sender's word, so the bytes left bound the loop as well. With a count of 3
    // but 264 bytes of records, two steps of 132 use them up and the loop ends.
    for (uint16_t i = 0; i < count && records.Length() >= READ_OF_RECORD; i++) {
        records = records.From(ARP_PADS_GetLdmLlaDiagResultInfo(records, direction, source, ctx));
    }
}

bool IsForUs(const ZEL_MSG *message, const ARP_COMP_CB *ctx)
{
    const uint32_t receiver = DMS_MsgRecvCidGet(message);
    return receiver == ctx->CompCid || receiver == ctx->CompPid;
}

}  // namespace

void ARP_PADS_AddDiagMark(const ARP_PADS_DIAG_MARK &mark, ARP_COMP_CB *ctx)
{
    ARP_PADS_DIAG_BLOCK &diag = *ctx->padsDiag;
    if (!diag.running || mark.ifIndex != diag.ifIndex || mark.ipAddr != diag.ipAddr ||
        !ARP_PADS_IsPadsDiagEnable(ctx)) {
        return;
    }
    const uint32_t list = ListOf(mark);
    if (list >= ARP_DIAG_LISTS || mark.reason >= KINDS[list].textCount) {
        return;
    }
    // The verdict is set before the line is built, so a failure counts even when there is no
    // memory or room for its line.
    if (!IsGood(mark.reason)) {
        diag.verdict |= KINDS[list].verdict;
    }
    // Marks from captures carry 0 as their working interface and must not overwrite the one shown.
    if (list == ARP_DIAG_INNER) {
        diag.shownIfIndex = mark.workIfIndex;
    }
    ARP_PADS_BuildInnerDiagNode(mark, KINDS[list], diag.lines[list], ctx);
}

// Sends no request and sets no timer; capturing needs ARP_PADS_NotifyLdmDealCatchPkt and
// ARP_PADS_CatchPktTimeProc besides.
void ARP_PADS_InitPadsDiagInfo(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    ARP_PADS_DIAG_BLOCK &diag = *ctx->padsDiag;
    FreeLines(diag);
    diag.ifIndex = diag.shownIfIndex = ifIndex;
    diag.ipAddr = ipAddr;
    diag.running = diag.capture = 1;
    diag.verdict = 0;
}

uint32_t ARP_PADS_ClearPadsDiagInfo(ARP_COMP_CB *ctx)
{
    ARP_PADS_DIAG_BLOCK &diag = *ctx->padsDiag;
    // The timer and the lines must go before the block is reset, since the reset loses the handle
    // and the list heads that lead to them.
    ARP_TIMER_PUB_RemoveTimer(&diag.timer, ctx);
    FreeLines(diag);
    const bool wasRunning = diag.running;
    const uint32_t ifIndex = diag.ifIndex;
    diag = {};
    // Goes by running, not capture, so the partners are told to end even if the timeout has
    // already told them.
    if (wasRunning) {
        EndCaptures(ifIndex, ctx);
    }
    return ARP_RESULT_OK;
}

void ARP_PADS_NotifyLdmDealCatchPkt(uint32_t ifIndex, uint32_t subInterface, uint32_t action, ARP_COMP_CB *ctx)
{
    // A request goes to each LDM partner that is not gone. Results are ignored, so one failed send
    // does not keep the others from being told.
    for (const ARP_PARTNER_ITEM &partner : ARP_LIST_Each<&ARP_PARTNER_ITEM::link>(ctx->partner->items)) {
        if (partner.ComType == ARP_COMP_TYPE_LDM && partner.CompStatus != ARP_PARTNER_GONE) {
            SendRequest(partner.Pid, static_cast<uint8_t>(subInterface), LDM_TYPE, ifIndex, action, ctx);
        }
    }
}

void ARP_PADS_CatchPktTimeProc(ARP_COMP_CB *ctx)
{
    constexpr uint32_t CAPTURE_SECONDS = 10;
    uintptr_t *timer = &ctx->padsDiag->timer;
    // Removing a pending timer first gives a new capture its full 10 seconds, instead of being
    // ended by the deadline of an earlier one.
    ARP_TIMER_PUB_RemoveTimer(timer, ctx);
    ARP_TIMER_PUB_SetTimer(CAPTURE_SECONDS, ARP_PADS_CatchPktTimeOut, 0, 0, ARP_TIMER_ONCE, timer, ctx);
}

void ARP_PADS_SetDiagSimpleDesp(char *text, size_t size, ARP_COMP_CB *ctx)
{
    const ARP_PADS_DIAG_BLOCK &diag = *ctx->padsDiag;
    ARP_TextWriter sentence(text, size);
    // A recorded failure comes before everything else, even before an entry that has been learned
    // meanwhile.
    for (const auto &verdict : VERDICTS) {
        if (diag.verdict & verdict.flag) {
            sentence.Add("%s", verdict.text);
            return;
        }
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(diag.ifIndex, ctx);
    if (ARP_PADS_CheckCompleteARPExist(ctx)) {
        sentence.Add("The ARP entry is successfully learned!");
    } else if (ifnet && ifnet->ArpLearnCheck == 1) {
        // The next test relies on the verdict being clear: a failure in the inner list would have
        // set INNER_FAILED, so lines found there now are good ones.
        sentence.Add("ARP learning is off. Please check ARP learning switch of the interface!");
    } else if (diag.lines[ARP_DIAG_INNER].count != 0) {
        sentence.Add("An ARP request packet has been sent, but no ARP reply packet is received!");
    } else if (diag.lines[ARP_DIAG_FROM_LDM].count != 0) {  // announcements and unasked replies
        sentence.Add("ARP packets are received, but no ARP reply packet to a request of the device!");
    } else {
        sentence.Add("No ARP Miss messages or ARP packets are received!");
    }
}

void ARP_SH_DISPATCH_LDMProcMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    WireReader result = ARP_MSG_Read(message, AT_RECORDS);
    // Empty messages and those from a sender that is no partner are dropped without a trace,
    // before the checks that log.
    if (result.Length() == 0 || !ARP_MSG_IsFromPartner(message, ctx)) {
        return;
    }
    if (!IsForUs(message, ctx)) {
        ARP_Debug_EventText(0, 0, 0, ctx, "recieved ldm msg, not to mine, pid=%u", DMS_MsgRecvCidGet(message));
    } else if (result.U8(ARP_MSG_AT_TYPE) != LDM_TYPE) {
        ARP_Debug_EventText(0, 0, 0, ctx, "recieved ldm msg, type mismatch, pid=%u", ctx->CompPid);
    } else {
        ARP_PADS_ProcLdmLlaDiagMsg(result, ARP_DIAG_BY_LDM, ctx);
    }
}

void ARP_SH_DISPATCH_LLAProcMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    WireReader result = ARP_MSG_Read(message, AT_RECORDS);
    if (result.Length() == 0 || !ARP_MSG_IsFromPartner(message, ctx)) {
        return;
    }
    if (!IsForUs(message, ctx)) {
        ARP_Debug_EventText(0, 0, 0, ctx, "recieved lla msg, not to mine.");
        return;
    }
    const uint8_t type = result.U8(ARP_MSG_AT_TYPE);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_SH_DISPATCH_LLAProcMsg usMsgType=%x, uiPid=%x", type, ctx->CompPid);
    if (type != LLA_TYPE) {
        ARP_Debug_EventText(0, 0, 0, ctx, "recieved lla msg, type mismatch, pid=%u", ctx->CompPid);
    } else {
        // Both directions of LLA packets end up in the one LLA list, because ListOf separates
        // directions for LDM alone.
        ARP_PADS_ProcLdmLlaDiagMsg(result, ARP_DIAG_BY_LLA, ctx);
    }
}
