#include "interface/arp_bas_qinq_if.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq_ifnet.h"
#include "table/removal_causes.h"

namespace {

enum MATCH_KIND : uint8_t { DOT1Q, QINQ, UNTAGGED };

/// One class of termination records: where its fields lie (0: it has none) and how its texts name it.
struct TerminationClass {
    MATCH_KIND kind;
    uint8_t length;
    uint8_t outer, inner, mainIfIndex, groupId;
    bool oneOuter;  // a single outer VLAN, no range
    const char *name, *deleteName, *wrongDeleteName;
    const char *handler;
};

constexpr TerminationClass QINQ_MATCH = {
    QINQ, 29, 12, 16, 24, 28, false, "QinQ", "", "QinQ", "ARP_SH_CFG_Delete_QinqMatchCfg"};
constexpr TerminationClass DOT1Q_MATCH = {
    DOT1Q, 25, 12, 0, 20, 24, false, "Dot1q", "Dot1q ", "Dot1q", "ARP_SH_CFG_Delete_Dot1qMatchCfg"};
constexpr TerminationClass DOT1Q_POLICY = {
    DOT1Q, 40, 16, 0, 36, 22, false, "Dot1qPolicy", "Dot1qPolicy ", "Dot1qPolicy", "ARP_SH_CFG_Delete_Dot1qPolicyCfg"};
constexpr TerminationClass EVC_QINQ = {
    QINQ, 28, 12, 16, 24, 0, true, "EVC QinQ", "", "QinQ", "ARP_SH_CFG_Delete_EvcQinqMatchCfg"};
constexpr TerminationClass EVC_DOT1Q = {
    DOT1Q, 24, 12, 0, 20, 0, false, "Dot1q", "EVC Dot1q ", "EVC Dot1q", "ARP_SH_CFG_Delete_EvcDot1qMatchCfg"};
constexpr TerminationClass EVC_UNTAGGED = {
    UNTAGGED, 16, 0, 0, 12, 0, false, "EVC Untag match", "EVC Untag ", "", "ARP_SH_CFG_Delete_EvcUntagMatchCfg"};

struct Termination {
    uint32_t ifIndex, segment, mainIfIndex;
    uint8_t groupId;
    ARP_QINQ_MATCH match;
};

Termination Read(const TerminationClass &type, const uint8_t *record)
{
    HostReader fields(record, type.length);
    Termination read = {.ifIndex = fields.U32(4), .mainIfIndex = fields.U32(type.mainIfIndex)};
    if (type.kind == UNTAGGED) {
        return read;
    }
    read.segment = fields.U32(8);
    read.match.peFirst = fields.U16(type.outer);
    read.match.peLast = type.oneOuter ? read.match.peFirst : fields.U16(type.outer + 2u);
    if (type.inner != 0) {
        read.match.ceFirst = fields.U16(type.inner);
        read.match.ceLast = fields.U16(type.inner + 2u);
    }
    if (type.groupId != 0) {
        read.groupId = fields.U8(type.groupId);
    }
    return read;
}

bool IsRange(uint16_t first, uint16_t last, uint16_t maximum)
{
    return first >= 1 && first <= last && last <= maximum;
}

bool IsValid(MATCH_KIND kind, const ARP_QINQ_MATCH &match)
{
    switch (kind) {
    case DOT1Q:
        return IsRange(match.peFirst, match.peLast, 4094);
    case QINQ:
        return IsRange(match.peFirst, match.peLast, 4095) && IsRange(match.ceFirst, match.ceLast, 4095);
    case UNTAGGED:
        return true;
    }
    return false;
}

void Note(const TerminationClass &type, const char *name, const char *change, const Termination &record,
          ARP_COMP_CB *ctx)
{
    const ARP_QINQ_MATCH &match = record.match;
    if (type.kind == UNTAGGED) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP QINQ] %s%s(IfIndex = %u).\r\n", name, change, record.ifIndex);
    } else if (type.groupId != 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "[ARP QINQ] %s%s(IfIndex = %u, SegIndex = %u, GroupID = %u, SegInfo = {{%u, %u} {%u, "
                           "%u}}).\r\n",
                           name, change, record.ifIndex, record.segment, record.groupId, match.peFirst, match.peLast,
                           match.ceFirst, match.ceLast);
    } else {
        ARP_MNT_BB_AddText(
            ctx->CompCid, ctx, "[ARP QINQ] %s%s(IfIndex = %u, SegIndex = %u, SegInfo = {{%u, %u} {%u, %u}}).\r\n", name,
            change, record.ifIndex, record.segment, match.peFirst, match.peLast, match.ceFirst, match.ceLast);
    }
}

void NoteInvalid(const char *name, const char *change, const Termination &record, ARP_COMP_CB *ctx)
{
    const ARP_QINQ_MATCH &match = record.match;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "[ARP QINQ] %s match %s cfg invalid. <ifIndex = %u, PeBgn = %u, PeEnd = %u, CeBgn = %u, CeEnd = "
                       "%u>\r\n",
                       name, change, record.ifIndex, match.peFirst, match.peLast, match.ceFirst, match.ceLast);
}

uint32_t Create(const TerminationClass &type, const uint8_t *record, ARP_COMP_CB *ctx)
{
    const Termination added = Read(type, record);
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(added.ifIndex, ctx);
    if (ctx->RecoveryFlag != 0 && !ifnet) {
        return 0;
    }
    Note(type, type.name, " ADD", added, ctx);
    if (!IsValid(type.kind, added.match)) {
        NoteInvalid(type.name, "add", added, ctx);
        return 0;
    }
    const uint32_t mainIfIndex = added.mainIfIndex != 0 || !ifnet ? added.mainIfIndex : ifnet->MainIfIndex;
    return ARP_QINQ_AddQinqMatch(added.ifIndex, mainIfIndex, added.match, ctx);
}

uint32_t Delete(const TerminationClass &type, const uint8_t *record, ARP_COMP_CB *ctx)
{
    const Termination removed = Read(type, record);
    ARP_QINQ_IFNET *ifnet = ARP_QINQ_IFNET_GetIfnetByIfKey(&removed.ifIndex, ctx);
    if (!ifnet) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP QINQ] %s, pstIfnet isn't exist, uiIfIndex = %u.\r\n", type.handler,
                           removed.ifIndex);
        return 0;
    }
    Note(type, type.deleteName, "DEL", removed, ctx);
    if (!IsValid(type.kind, removed.match)) {
        NoteInvalid(type.wrongDeleteName, "del", removed, ctx);
        return ARP_RESULT_FAIL;
    }
    return ARP_QINQ_DeleteQinqMatch(ifnet, removed.match, ctx);
}

// ---- other records of settings, read once

struct FirstDot1q : HostReader {
    explicit FirstDot1q(const uint8_t *record) : HostReader(record, 16) {}

    uint32_t firstVlan = U32(0), lastVlan = U32(4), ifIndex = U32(8);
};

struct VlanRange : HostReader {
    explicit VlanRange(const uint8_t *record) : HostReader(record, 16) {}

    uint32_t ifIndex = U32(0);
    uint16_t first = U16(4), last = U16(6);
};

}  // namespace

uint32_t ARP_SH_CFG_Create_QinqIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 20);
    if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(fields.U32(0), ctx)) {
        ifnet->SubIfVlanType = static_cast<uint8_t>(fields.U32(12));
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_QinqIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 20);
    if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(fields.U32(0), ctx)) {
        ifnet->SubIfVlanType = 0;
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_MinQinqMatch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 16);
    const uint16_t first = fields.U16(8), second = fields.U16(10);
    if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(fields.U32(0), ctx)) {
        ifnet->MinPeVid = first != 0 ? first : second;
        ifnet->MinCeVid = first != 0 ? second : uint16_t{0};
    }
    return 0;
}

uint32_t ARP_SH_CFG_Del_MinQinqMatch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 16);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(fields.U32(0), ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    ifnet->MinPeVid = ifnet->MinCeVid = 0;
    return 0;
}

uint32_t ARP_SH_CFG_Create_Dot1q(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const FirstDot1q told(record);
    if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx)) {
        ifnet->MinPeVid = static_cast<uint16_t>(told.firstVlan);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_Dot1q(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const FirstDot1q told(record);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    ARP_TABLE_DelTblByDot1q(ifnet, static_cast<uint16_t>(told.firstVlan), static_cast<uint16_t>(told.lastVlan), ctx);
    ifnet->MinPeVid = 0;
    return 0;
}

uint32_t ARP_SH_CFG_Create_Dot1qMatch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const VlanRange told(record);
    ARP_IFNET *ifnet = ARP_IFNET_SearchOrCreateIfnet(&told.ifIndex, ctx);
    if (!ifnet || ARP_RANGES_Find(ifnet->dot1qRanges, 0, told.first, told.last)) {
        return 0;
    }
    if (auto *range = ARP_New<ARP_RANGE>(ARP_MEM_MAIN, ctx)) {
        range->first = told.first;
        range->last = told.last;
        ARP_RANGES_Add(ifnet->dot1qRanges, *range);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_Dot1qMatch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const VlanRange told(record);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx);
    if (ARP_RANGE *range = ifnet ? ARP_RANGES_Find(ifnet->dot1qRanges, 0, told.first, told.last) : nullptr) {
        ARP_RANGES_Remove(ifnet->dot1qRanges, *range);
        ARP_Free(range);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_QinqMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Create(QINQ_MATCH, record, ctx);
}

uint32_t ARP_SH_CFG_Delete_QinqMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Delete(QINQ_MATCH, record, ctx);
}

uint32_t ARP_SH_CFG_Create_Dot1qMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Create(DOT1Q_MATCH, record, ctx);
}

uint32_t ARP_SH_CFG_Delete_Dot1qMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Delete(DOT1Q_MATCH, record, ctx);
}

uint32_t ARP_SH_CFG_Create_Dot1qPolicyCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Create(DOT1Q_POLICY, record, ctx);
}

uint32_t ARP_SH_CFG_Delete_Dot1qPolicyCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Delete(DOT1Q_POLICY, record, ctx);
}

uint32_t ARP_SH_CFG_Create_EvcQinqMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Create(EVC_QINQ, record, ctx);
}

uint32_t ARP_SH_CFG_Delete_EvcQinqMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Delete(EVC_QINQ, record, ctx);
}

uint32_t ARP_SH_CFG_Create_EvcDot1qMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Create(EVC_DOT1Q, record, ctx);
}

uint32_t ARP_SH_CFG_Delete_EvcDot1qMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Delete(EVC_DOT1Q, record, ctx);
}

uint32_t ARP_SH_CFG_Create_EvcUntagMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Create(EVC_UNTAGGED, record, ctx);
}

uint32_t ARP_SH_CFG_Delete_EvcUntagMatchCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Delete(EVC_UNTAGGED, record, ctx);
}
