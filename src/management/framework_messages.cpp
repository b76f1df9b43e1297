#include "management/framework_messages.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "management/arp_sch_cfg.h"
#include "pm.h"
#include "statistics/arp_cor_pm.h"
#include "statistics/arp_cor_telemetry.h"

namespace {

constexpr uint32_t RESPONSE = 3;        // message type
constexpr uint16_t FINAL_RESPONSE = 4;  // flag
constexpr size_t RESPONSE_FLAGS_AT = 2;
constexpr uint32_t MESSAGE_TYPE_MAX = 20, OPERATION_MAX = 256;
constexpr uint32_t NOT_DONE = 1;

bool IsPmAction(uint32_t classId)
{
    return classId >= 0x087e6001 && classId <= 0x087e6004;
}

bool IsPmQuery(uint32_t classId)
{
    return classId == 0x087e2001 || classId == 0x087e2002;
}

/// Tells the library of one part of a configuration; false when the rest can't be read on.
bool TellPmLibrary(const CMF_ATOM *atom, uint32_t operation, ARP_COMP_CB *ctx)
{
    if (operation != ARP_CFG_CREATE && operation != ARP_CFG_SET && operation != ARP_CFG_DELETE) {
        return true;
    }
    uint32_t classId = 0;
    if (CMF_GetClassId(atom, &classId) != 0) {
        return false;
    }
    if (!PM_IsPmClass(classId)) {
        return true;
    }
    if (operation != ARP_CFG_DELETE) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "rec pm msg classId = %x", classId);
    }
    return PM_ParsePmAtomBlock(atom, ctx->pm->library) == 0;
}

/// Configuration. The middleware handles it too.
uint32_t ARP_SH_CFG_ProcCfgActionReq(const ZEL_MSG *message, uint8_t *, ARP_COMP_CB *ctx)
{
    uint32_t transaction = 0;
    if (CMF_GetTransType(message, &transaction) != 0) {
        return ARP_RESULT_FAIL;
    }
    for (uint32_t left = CMF_GetBlockNum(message); left > 0; left--) {
        CMF_ATOM *atom = nullptr;
        uint32_t operation = 0;
        if (CMF_GetNextAtom(message, &atom) != 0 || CMF_GetAtomOpCode(atom, &operation) != 0 ||
            operation > OPERATION_MAX || !TellPmLibrary(atom, operation, ctx)) {
            break;
        }
    }
    return ARP_RESULT_OK;
}

/// The next part of a message and its class; false when there is none that can be read.
bool NextAtom(const ZEL_MSG *message, CMF_ATOM **atom, uint32_t *classId)
{
    return CMF_GetNextAtom(message, atom) == 0 && *atom && CMF_GetClassId(*atom, classId) == 0;
}

/// The response to a request, or null.
ZEL_MSG *CreateResponse(const ZEL_MSG *message)
{
    ZEL_MSG *response = nullptr;
    return CMF_CreateMsg(message, RESPONSE, &response) == 0 ? response : nullptr;
}

void ARP_SH_CFG_AddOpInfoArea(ZEL_MSG *response, const CMF_ATOM *atom, uint32_t result)
{
    uint32_t operation = 0, sequence = 0;
    if (CMF_GetAtomOpCode(atom, &operation) == 0 && CMF_GetAtomSeq(atom, &sequence) == 0) {
        CMF_AddOpInfoArea(response, operation, sequence, result);
    }
}

void ARP_SH_CFG_SendConfigRsp(uint32_t destination, ZEL_MSG *response, ARP_COMP_CB *ctx)
{
    const uint16_t flags = HostReader(response).U16(RESPONSE_FLAGS_AT);
    HostWriter(response).At(RESPONSE_FLAGS_AT).U16(flags | FINAL_RESPONSE);
    const uint32_t result = CMF_SndMsg(destination, response);
    const ARP_Text<128> text("[ARPKPI] Send config rsp: DSTPID=0x%08x, RET=%u", destination, result);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s", text.text);
    ARP_Debug_Event(0, 0, 0, text.text, ctx);
}

/// Commands.
uint32_t ARP_SH_CFG_ProcCfgActReq(const ZEL_MSG *message, uint8_t *handled, ARP_COMP_CB *ctx)
{
    uint32_t left = CMF_GetBlockNum(message);
    if (left == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] Proc cfg action req: no block need process");
        return NOT_DONE;
    }
    for (; left > 0; left--) {
        CMF_ATOM *atom = nullptr;
        uint32_t classId = 0;
        if (!NextAtom(message, &atom, &classId)) {
            return NOT_DONE;
        }
        if (!IsPmAction(classId)) {
            continue;
        }
        ZEL_MSG *response = CreateResponse(message);
        if (!response) {
            return NOT_DONE;
        }
        *handled = 1;
        const uint32_t result = PM_ParsePmAtomBlockAction(atom, ctx->pm->library, 1);
        ARP_SH_CFG_AddOpInfoArea(response, atom, result);
        ARP_SH_CFG_SendConfigRsp(DMS_MsgSendCidGet(message), response, ctx);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] KPI Set opr: ClassID=%u, RET=%u", classId, result);
    }
    return ARP_RESULT_OK;
}

/// Queries.
uint32_t ARP_SH_CFG_ProcCfgQryReq(const ZEL_MSG *message, uint8_t *handled, ARP_COMP_CB *ctx)
{
    uint32_t left = CMF_GetBlockNum(message);
    if (left == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] Proc cfg query req: no block need process");
        return NOT_DONE;
    }
    for (; left > 0; left--) {
        CMF_ATOM *atom = nullptr;
        uint32_t classId = 0;
        if (!NextAtom(message, &atom, &classId)) {
            return NOT_DONE;
        }
        if (!IsPmQuery(classId)) {
            continue;
        }
        ZEL_MSG *response = CreateResponse(message);
        if (!response) {
            return NOT_DONE;
        }
        *handled = 1;
        PM_ParsePmAtomBlockQuery(atom, ctx->pm->library, message, response);
        ARP_SH_CFG_SendConfigRsp(DMS_MsgSendCidGet(message), response, ctx);
        return ARP_RESULT_OK;
    }
    return ARP_RESULT_OK;
}

using ARP_CFG_PROC = uint32_t (*)(const ZEL_MSG *message, uint8_t *handled, ARP_COMP_CB *ctx);

/// By message type.
constexpr ARP_MSG_PROC<ARP_CFG_PROC> g_astArpCfgMsg[] = {
    {0, ARP_SH_CFG_ProcCfgActionReq},
    {2, ARP_SH_CFG_ProcCfgActReq},
    {3, ARP_SH_CFG_ProcCfgQryReq},
};

}  // namespace

void ARP_SH_CFG_ProcCfgMsg(const ZEL_MSG *message, uint8_t *handled, ARP_COMP_CB *ctx)
{
    if (!message) {
        return;
    }
    if (ARP_TLMT_IsTelmAppMsg(message, ctx)) {
        ARP_TLMT_OnMsgToTelmLib(message, ctx);
        *handled = 1;
        return;
    }
    const uint32_t type = CMF_GetMsgType(message);
    if (type > MESSAGE_TYPE_MAX) {
        return;
    }
    const ARP_CFG_PROC proc = ARP_FindProc(g_astArpCfgMsg, type);
    if (proc) {
        proc(message, handled, ctx);
    }
}
