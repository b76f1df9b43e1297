/*
 * Connects the component to the platform's socket adapter. Init hands the adapter a table of
 * callbacks and a registration function; from then on the adapter reports through them, and each
 * report is led to the socket of the VR that the handle belongs to. The remaining entry points
 * pass the board's role on, and do without the adapter when there is none.
 */
#include "frame/arp_sch_socket.h"

#include "access/arp_bas_dual_pw.h"
#include "context.h"
#include "frame/arp_bas_socket.h"
#include "sock.h"
#include "table/arp_bas_vr.h"

namespace {

// ---- what the adapter calls

void ARP_SCH_SOCK_Start(ARP_COMP_CB *ctx)
{
    // While sockWait is set nothing is opened here; the adapter's switchEnd callback leads to the
    // same ARP_SOCK_StartAll without this test.
    if (ctx->ssp.sockWait == 0) {
        ARP_SOCK_StartAll(ctx);
    }
}

uint32_t ARP_SCH_SOCK_GetHandle(ARP_COMP_CB *)
{
    return 0;
}

// Finds the VR by the handle and stores the state in one of its two sockets, chosen by kind. A
// handle or VR that is unknown is ignored. Going down changes only `state`; `step` keeps its
// value.
void ARP_SCH_SOCK_StateChange(uint32_t handle, uint8_t state, ARP_COMP_CB *ctx)
{
    constexpr uint8_t REPORTED_UP = 2;
    const ARP_SOCK_INFO *info = ARP_SOCK_GetSockInfo(handle, ctx);
    ARP_VR_NODE *vr = info ? ARP_VR_GetVrNode(info->vrId, ctx) : nullptr;
    if (!vr) {
        return;
    }
    ARP_SOCK_CB &socket = info->kind == ARP_SOCK_PSEUDOWIRE ? vr->pwSocket : vr->pktSrvSocket;
    socket.state = state;
    if (state == 1) {
        socket.step = REPORTED_UP;
    }
}

void ARP_SCH_SOCK_Up(uint32_t handle, ARP_COMP_CB *ctx)
{
    ARP_SCH_SOCK_StateChange(handle, 1, ctx);
}

void ARP_SCH_SOCK_Down(uint32_t handle, ARP_COMP_CB *ctx)
{
    ARP_SCH_SOCK_StateChange(handle, 0, ctx);
}

void ARP_SCH_SOCK_Error(uint32_t, ARP_COMP_CB *) {}

void ARP_SCH_SOCK_NotifyPath(uint32_t, const uint32_t *path, uint32_t state, ARP_COMP_CB *ctx)
{
    // The path must have at least six words, as words 3 and 5 are read without a check.
    ARP_DUAL_PW_PathStateChg(path[3], path[5], state, ctx);
}

constexpr QMB_SOCKADP_CALLBACKS CALLBACKS = {
    .start = ARP_SCH_SOCK_Start,
    .getHandle = ARP_SCH_SOCK_GetHandle,
    .up = ARP_SCH_SOCK_Up,
    .down = ARP_SCH_SOCK_Down,
    .error = ARP_SCH_SOCK_Error,
    .switchEnd = ARP_SOCK_StartAll,
    .notifyPath = ARP_SCH_SOCK_NotifyPath,
};

void ARP_SCH_SOCK_Reg(uintptr_t word1, uintptr_t word2, uintptr_t word3)
{
    static constexpr uint32_t REGISTRATION[] = {0x00140000, 0,          0,          300, 0,         3,
                                                0x00100001, 0x00018000, 0x00018000, 256, 0x00018000};
    if (word1 != 0 && word2 != 0) {
        SOCK_AppRegisterWithTlv(word2, word3, REGISTRATION, sizeof REGISTRATION);
    }
}

}  // namespace

uint32_t ARP_SCH_SOCK_Init(ARP_COMP_CB *ctx)
{
    QMB_SOCKADP *adapter = QMB_SockAdp_Get(ctx);
    if (!adapter) {
        return ARP_RESULT_FAIL;
    }
    QMB_SockAdp_RegInfo(adapter, &CALLBACKS, ctx->memHandle[ARP_MEM_MAIN]);
    QMB_SockAdp_RegSockRegFunc(adapter, ARP_SCH_SOCK_Reg);
    return ARP_RESULT_OK;
}

uint32_t ARP_SCH_SOCK_DeInit(ARP_COMP_CB *ctx)
{
    if (QMB_SOCKADP *adapter = QMB_SockAdp_Get(ctx)) {
        QMB_SockAdp_DeInit(adapter);
    }
    // The adapter is shut down first, so the socket records are still there while it does so.
    ARP_SOCK_FreeAllSockInfo(ctx);
    ctx->socket->lastHandle = 0;
    return ARP_RESULT_OK;
}

void ARP_SCH_SOCK_StartWork(ARP_COMP_CB *ctx)
{
    QMB_SOCKADP *adapter = QMB_SockAdp_Get(ctx);
    // Without an adapter the start is noted as due instead of being lost; a call that finds one
    // clears the note.
    ctx->socket->startIsDue = !adapter;
    if (adapter) {
        QMB_SockAdp_StartWork(adapter, ctx->ssp.sockWait);
    }
}

void ARP_SCH_SOCK_NewBackup(ARP_COMP_CB *ctx)
{
    if (QMB_SOCKADP *adapter = QMB_SockAdp_Get(ctx)) {
        QMB_SockAdp_NewBackup(adapter);
    }
}

void ARP_SCH_SOCK_BackupReady(ARP_COMP_CB *ctx)
{
    if (QMB_SOCKADP *adapter = QMB_SockAdp_Get(ctx)) {
        QMB_SockAdp_BackupReady(adapter);
    }
}
