#include "access/arp_bras_partner.h"

#include <iterator>

#include "access/arp_bras_if.h"
#include "access/arp_bras_ifgroup.h"
#include "access/arp_bras_trace.h"
#include "access/arp_bras_user.h"
#include "access/arp_cor_bras.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/debug_access.h"
#include "dum.h"
#include "frame/memory.h"

namespace {

constexpr uint32_t MODULE = 2137;
constexpr uint16_t SMOOTH_CONTROL = 3, DETECT_FAIL = 25;
constexpr uint32_t SMOOTH_LENGTH = 12, DETECT_FAIL_LENGTH = 24;  // with their heads

enum SmoothOperation : uint8_t { REQUEST = 0, BEGIN = 1, END = 2 };

using Bums = ARP_LIST_Each<&ARP_BRAS_BUM_CB::link>;

// ---- the managers' records

/// Deletes the manager's records that are old: `isOld(record)`.
template <class Test>
void DeleteRecords(ARP_BRAS_BUM_CB &bum, Test isOld, ARP_COMP_CB *ctx)
{
    for (ARP_BRAS_USER_IF &userIf : ARP_LIST_Each<&ARP_BRAS_USER_IF::ownerLink>(bum.userIfs)) {
        if (isOld(userIf)) {
            ARP_BRAS_DelUserIf(&userIf, ctx);
        }
    }
    for (ARP_BRAS_IF_GROUP &group : ARP_LIST_Each<&ARP_BRAS_IF_GROUP::ownerLink>(bum.groups)) {
        if (isOld(group)) {
            ARP_BRAS_DelUserIfGroup(&group, ctx);
        }
    }
    for (ARP_BRAS_USER &user : ARP_LIST_Each<&ARP_BRAS_USER::ownerLink>(bum.users)) {
        if (isOld(user)) {
            ARP_BRAS_DelUser(&user, ctx);
        }
    }
}

void DeleteAllRecords(ARP_BRAS_BUM_CB &bum, ARP_COMP_CB *ctx)
{
    DeleteRecords(
        bum, [](const auto &) { return true; }, ctx);
}

void ARP_BRAS_DelBumCB(ARP_BRAS_BUM_CB &bum, ARP_COMP_CB *ctx)
{
    DeleteAllRecords(bum, ctx);
    ARP_LIST_Free<&ARP_BRAS_BUM_CB::link>(ctx->bras->bums, bum);
}

// ---- telling all anew

uint32_t ARP_BRAS_BumSmoothMsgEncode(const ARP_BRAS_BUM_CB &bum, uint8_t *buffer, uint32_t size, uint32_t *length,
                                     ARP_COMP_CB *ctx)
{
    *length = 0;
    if (size < SMOOTH_LENGTH) {
        return ARP_DUM_TOO_SHORT;
    }
    if (bum.uiState != ARP_BUM_REQUESTED) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_BRAS_BumSmoothMsgEncode State not ok.");
        return ARP_RESULT_OK;
    }
    WireWriter(buffer, size).U16(SMOOTH_CONTROL).U16(SMOOTH_LENGTH - 4).U32(0).U16(0).U8(REQUEST).U8(0);
    *length = SMOOTH_LENGTH;
    return ARP_RESULT_OK;
}

uint32_t ARP_BRAS_BumCtrlMsgEncode(ARP_COMP_CB *ctx, void *bum, uint8_t *buffer, uint32_t size, uint32_t *length,
                                   ARP_COMP_CB *extra)
{
    return ctx && bum && buffer && length && extra
               ? ARP_BRAS_BumSmoothMsgEncode(*static_cast<ARP_BRAS_BUM_CB *>(bum), buffer, size, length, ctx)
               : ARP_DUM_TOO_SHORT;
}

void ARP_BRAS_BumSmoothRequest(ARP_BRAS_BUM_CB &bum, ARP_COMP_CB *ctx)
{
    bum.uiState = ARP_BUM_REQUESTED;
    const uint32_t result =
        DumCollectLibTrySend(ctx->bras->collect, bum.uiPid, ARP_DUM_CONTROL, ARP_BRAS_BumCtrlMsgEncode, 0, &bum);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_BRAS_BumSmoothRequest Ret is %x.", result);
}

void ARP_BRAS_BumSmoothBegin(ARP_BRAS_BUM_CB &bum, ARP_COMP_CB *ctx)
{
    if (bum.uiState != ARP_BUM_REQUESTED) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_BRAS_BumSmoothBegin State not ok Send Req");
        ARP_BRAS_BumSmoothRequest(bum, ctx);
        return;
    }
    bum.uiState = ARP_BUM_SMOOTHING;
    bum.uiVerNo++;
}

void ARP_BRAS_BumSmoothEnd(ARP_BRAS_BUM_CB &bum, ARP_COMP_CB *ctx)
{
    if (bum.uiState != ARP_BUM_SMOOTHING) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_BRAS_BumSmoothEnd State not ok Send Req");
        ARP_BRAS_BumSmoothRequest(bum, ctx);
        return;
    }
    bum.uiState = ARP_BUM_SYNCHRONISED;
    DeleteRecords(
        bum, [&](const auto &record) { return record.uiVerNo != bum.uiVerNo; }, ctx);
}

void ARP_BRAS_BumCtrlSmooth(uint8_t operation, const uint8_t *tlv, uint32_t sender, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_BRAS_BumCtrlSmooth Smooth oper is %x.", operation);
    ARP_BRAS_BUM_CB *bum = ARP_BRAS_GetBumCB(sender, ctx);
    if (!bum || (operation != BEGIN && operation != END)) {
        return;
    }
    operation == BEGIN ? ARP_BRAS_BumSmoothBegin(*bum, ctx) : ARP_BRAS_BumSmoothEnd(*bum, ctx);
    DumMsgSetAck(ctx->bras->bigData, tlv, SMOOTH_LENGTH);
}

void ARP_BRAS_BumCtrlMsgDecode(ARP_COMP_CB *ctx, uint32_t dataType, const uint8_t *tlv, const void *notNull,
                               const DUM_CTRL_SENDER *sender)
{
    if (!ctx || !tlv || !notNull || !sender || dataType != ARP_DUM_CONTROL) {
        return;
    }
    WireReader head(tlv, 4);
    if (head.U16(0) == SMOOTH_CONTROL && head.U16(2) >= SMOOTH_LENGTH - 4) {
        ARP_BRAS_BumCtrlSmooth(WireReader(tlv, SMOOTH_LENGTH).U8(10), tlv, sender->cid, ctx);
    }
}

// ---- items

struct Item {
    uint16_t type;
    uint16_t length;  // at least, with its head
    uint32_t (*take)(WireReader item, uint32_t sender, ARP_COMP_CB *ctx);
};

constexpr Item ITEMS[] = {
    {45, 60, ARP_BRAS_RcvAddUser},        {46, 24, ARP_BRAS_RcvDelUser},        {47, 12, ARP_BRAS_RcvDelUserByIf},
    {48, 28, ARP_BRAS_RcvUserDetect},     {49, 26, ARP_BRAS_RcvAddUserIf},      {50, 26, ARP_BRAS_RcvDelUserIf},
    {51, 19, ARP_BRAS_RcvAddUserIfGroup}, {52, 19, ARP_BRAS_RcvDelUserIfGroup},
};

uint32_t ARP_BRAS_BumMsgDecode(const uint8_t *tlv, uint32_t length, void *, ARP_COMP_CB *ctx,
                               const DUM_DATA_SENDER *sender)
{
    constexpr uint32_t NOTHING_TO_READ = 1;
    if (!tlv || length == 0 || !ctx || !sender) {
        return NOTHING_TO_READ;
    }
    WireReader item(tlv, length);
    const uint16_t type = item.U16(0);
    const bool isManager = ARP_BRAS_GetBumCB(sender->cid, ctx) != nullptr;  // nobody else changes users
    for (const Item &row : ITEMS) {
        if (isManager && row.type == type) {
            return length >= row.length ? row.take(item, sender->cid, ctx) : ARP_RESULT_FAIL;
        }
    }
    ARP_Debug_Bras_Out(ARP_BRAS_UNKNOWN_MSG, nullptr, nullptr, ctx);
    return ARP_RESULT_FAIL;
}

/// Tells the manager that a user is silent.
uint32_t ARP_BRAS_DetectFailEncode(const ARP_BRAS_USER &user, uint8_t *buffer, uint32_t size, uint32_t *length)
{
    *length = 0;
    if (size < DETECT_FAIL_LENGTH) {
        return ARP_DUM_TOO_SHORT;
    }
    if (user.usDetectFailNum >= user.usDetectTimes) {
        const ARP_BRAS_USER_KEY &key = user.key;
        WireWriter out(buffer, size);
        out.U16(DETECT_FAIL).U16(DETECT_FAIL_LENGTH - 4);
        out.U32(key.uiUserIpAddr).U32(key.uiVrIndex).U32(key.uiVrfIndex).U32(key.uiIfIndex);
        out.U16(key.usPeVlan).U16(key.usCeVlan);
        *length = DETECT_FAIL_LENGTH;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_BRAS_BumMsgEncode(void *user, uint8_t *buffer, uint32_t size, uint32_t *length, ARP_COMP_CB *extra)
{
    return user && buffer && length && extra
               ? ARP_BRAS_DetectFailEncode(*static_cast<ARP_BRAS_USER *>(user), buffer, size, length)
               : ARP_DUM_TOO_SHORT;
}

// ---- what the libraries are told

constexpr uint32_t MANAGER = 470, OTHER_MANAGER = 921, TRACE_COLLECTOR = 909;  // types of components

constexpr uint32_t g_astArpDumClltComReg[] = {MANAGER, OTHER_MANAGER, TRACE_COLLECTOR};

constexpr uint32_t ITEMS_ONLY = 6, MORE_ITEMS = 7;  // types that we read and never write
constexpr uint32_t DATA_CLASS = 30 << 16;
constexpr uint32_t g_astArpDumClltDataType[] = {DATA_CLASS | ARP_DUM_USER, DATA_CLASS | ITEMS_ONLY,
                                                DATA_CLASS | MORE_ITEMS, DATA_CLASS | ARP_DUM_CONTROL};

constexpr DUM_CTRL_ROW g_astArpDumJoinMsgReg[] = {{ARP_DUM_CONTROL, ARP_BRAS_BumCtrlMsgDecode}};
constexpr DUM_CTRL_ROW g_astArpDumClltMsgReg[] = {{ARP_DUM_CONTROL, ARP_BRAS_BumCtrlMsgDecode}};

constexpr DUM_DATA_ROW g_astArpDumClltDataComReg[] = {
    {ARP_DUM_USER, MANAGER, ARP_BRAS_BumMsgEncode, nullptr, ARP_BRAS_BumMsgDecode, ARP_BRAS_BumMsgDecode},
    {ARP_DUM_USER, OTHER_MANAGER, ARP_BRAS_BumMsgEncode, nullptr, ARP_BRAS_BumMsgDecode, ARP_BRAS_BumMsgDecode},
    {ITEMS_ONLY, MANAGER, nullptr, nullptr, ARP_BRAS_BumMsgDecode, nullptr},
    {ITEMS_ONLY, OTHER_MANAGER, nullptr, nullptr, ARP_BRAS_BumMsgDecode, nullptr},
    {MORE_ITEMS, MANAGER, nullptr, nullptr, ARP_BRAS_BumMsgDecode, nullptr},
    {MORE_ITEMS, OTHER_MANAGER, nullptr, nullptr, ARP_BRAS_BumMsgDecode, nullptr},
    {ARP_DUM_CONTROL, TRACE_COLLECTOR, ARP_BRAS_BumTraceMsgEncode, nullptr, nullptr, nullptr},
};

void ARP_BDataLoad() {}

template <class Close>
void Release(uintptr_t &library, Close close)
{
    if (library) {
        close(library);
        library = 0;
    }
}

}  // namespace

uint32_t ARP_BDATA_Init(ARP_COMP_CB *ctx)
{
    const BDATA_PARA parameter{.module = MODULE,
                               .pid = ctx->CompPid,
                               .cid = ctx->CompCid,
                               .argument = ctx->memHandle[ARP_MEM_DUM],
                               .timerQueue = ctx->frame.timerQueue,
                               .ctx = ctx,
                               .load = ARP_BDataLoad,
                               .name = "ARP"};
    ctx->bras->bigData = BdataLibInit(&parameter);
    return ctx->bras->bigData ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

void ARP_BDATA_DeInit(ARP_COMP_CB *ctx)
{
    Release(ctx->bras->bigData, BdataLibDeInit);
}

uint32_t ARP_BRAS_Init(ARP_COMP_CB *ctx)
{
    ARP_BRAS_BLOCK &block = *ctx->bras;
    block.join = DumJoinLibInit(g_astArpDumJoinMsgReg, std::size(g_astArpDumJoinMsgReg), block.bigData);
    if (!block.join) {
        return ARP_RESULT_FAIL;
    }
    block.collect = DumCollectLibInit(g_astArpDumClltDataType, std::size(g_astArpDumClltDataType),
                                      g_astArpDumClltComReg, std::size(g_astArpDumClltComReg),
                                      g_astArpDumClltDataComReg, std::size(g_astArpDumClltDataComReg),
                                      g_astArpDumClltMsgReg, std::size(g_astArpDumClltMsgReg), ctx);
    if (!block.collect) {
        return ARP_RESULT_FAIL;
    }
    ARP_Trace_Init(ctx);
    return ARP_RESULT_OK;
}

void ARP_BRAS_DeInit(ARP_COMP_CB *ctx)
{
    ARP_BRAS_BLOCK &block = *ctx->bras;
    for (ARP_BRAS_BUM_CB &bum : Bums(block.bums)) {
        ARP_BRAS_DelBumCB(bum, ctx);
    }
    ARP_Trace_DeInit(ctx);
    Release(block.join, DumJoinLibDeInit);
    Release(block.collect, DumCollectLibDeInit);
}

void ARP_BRAS_DeployBumCreate(uint32_t compType, uint32_t cid, ARP_COMP_CB *ctx)
{
    if (ARP_BRAS_GetBumCB(cid, ctx)) {
        return;
    }
    if (auto *bum = ARP_New<ARP_BRAS_BUM_CB>(ARP_MEM_MAIN, ctx)) {
        bum->uiCompType = compType;
        bum->uiPid = cid;
        ARP_LIST_Add(ctx->bras->bums, bum->link);
    }
}

void ARP_BRAS_DeployBumDelete(uint32_t, uint32_t cid, ARP_COMP_CB *ctx)
{
    if (ARP_BRAS_BUM_CB *bum = ARP_BRAS_GetBumCB(cid, ctx)) {
        DeleteAllRecords(*bum, ctx);
        bum->uiState = ARP_BUM_DOWN;
        bum->uiVerNo = 0;
    }
}

void ARP_BRAS_BumStatusUp(uint32_t compType, uint32_t cid, ARP_COMP_CB *ctx)
{
    ARP_BRAS_DeployBumCreate(compType, cid, ctx);  // which may have found no memory
    ARP_BRAS_BUM_CB *bum = ARP_BRAS_GetBumCB(cid, ctx);
    if (bum && bum->uiState == ARP_BUM_DOWN) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_BRAS_BumStatusUp Send Req");
        ARP_BRAS_BumSmoothRequest(*bum, ctx);
    }
}

void ARP_BRAS_BumStatusDown(uint32_t, uint32_t cid, ARP_COMP_CB *ctx)
{
    if (ARP_BRAS_BUM_CB *bum = ARP_BRAS_GetBumCB(cid, ctx)) {
        bum->uiState = ARP_BUM_DOWN;
    }
}

void ARP_BRAS_BumSmoothTimeOut(ARP_BRAS_BUM_CB *bum, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_BRAS_BumSmoothRequest(*bum, ctx);
}

ARP_BRAS_BUM_CB *ARP_BRAS_GetBumCB(uint32_t cid, ARP_COMP_CB *ctx)
{
    for (ARP_BRAS_BUM_CB &bum : Bums(ctx->bras->bums)) {
        if (bum.uiPid == cid) {
            return &bum;
        }
    }
    return nullptr;
}

ARP_BRAS_BUM_CB *ARP_BRAS_GetTellingBum(uint32_t cid, ARP_COMP_CB *ctx)
{
    ARP_BRAS_BUM_CB *bum = ARP_BRAS_GetBumCB(cid, ctx);
    return bum && (bum->uiState == ARP_BUM_SMOOTHING || bum->uiState == ARP_BUM_SYNCHRONISED) ? bum : nullptr;
}
