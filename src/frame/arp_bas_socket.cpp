#include "frame/arp_bas_socket.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_pipe.h"
#include "frame/arp_sch_socket.h"
#include "frame/memory.h"
#include "frame/tree.h"
#include "sock.h"
#include "table/arp_bas_vr.h"

namespace {

uint32_t CompareHandle(const ARP_SOCK_INFO &info, const uint32_t &handle)
{
    return ARP_RBT_CompareValue(info.handle, handle);
}

struct Purpose {
    uint32_t vrId, kind;
};

uint32_t ComparePurpose(const ARP_SOCK_INFO &info, const Purpose &purpose)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(info.vrId, purpose.vrId), ARP_RBT_CompareValue(info.kind, purpose.kind));
}

using HandleTree = ARP_RBT<&ARP_SOCK_INFO::byHandle, CompareHandle>;
using PurposeTree = ARP_RBT<&ARP_SOCK_INFO::byVr, ComparePurpose>;

/// Handles are never given twice while one of them is in use: the adapter knows a socket by nothing else.
uint32_t NewHandle(ARP_COMP_CB *ctx)
{
    ARP_SOCK_BLOCK &block = *ctx->socket;
    do {
        block.lastHandle++;
    } while (block.lastHandle == 0 || ARP_SOCK_GetSockInfo(block.lastHandle, ctx));
    return block.lastHandle;
}

ARP_SOCK_INFO *ARP_SOCK_CreateSockInfo(uint32_t vrId, uint32_t kind, ARP_COMP_CB *ctx)
{
    auto *info = ARP_New<ARP_SOCK_INFO>(ARP_MEM_MAIN, ctx);
    if (info) {
        info->vrId = vrId;
        info->kind = kind;
        info->handle = NewHandle(ctx);
        HandleTree::Add(ctx->socket->sockets, *info, info->handle);
        PurposeTree::Add(ctx->socket->byVr, *info, {vrId, kind});
    }
    return info;
}

/// What the adapter must know of a link: its VR, and for the packet service two options.
QMB_RAWLINK Describe(uint32_t vrId, uint32_t kind)
{
    static constexpr uint32_t OPTIONS[] = {65535, 39183, 0, 65535, 39204, 0};
    QMB_RAWLINK link{.vrId = vrId};
    if (kind == ARP_SOCK_PACKET_SERVICE) {
        link.option = OPTIONS;
        link.optionLength = sizeof OPTIONS;
    }
    return link;
}

void ARP_SOCK_CreateSocket(ARP_SOCK_CB &socket, uint32_t kind, ARP_COMP_CB *ctx)
{
    if (socket.step != 0 || socket.handle == 0 || ctx->ssp.sockWait != 0) {
        return;
    }
    QMB_SOCKADP *adapter = QMB_SockAdp_Get(ctx);
    if (!adapter) {
        ZEL_Assert(__FILE__, __LINE__, false);
        if (kind == ARP_SOCK_PACKET_SERVICE) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                               "ARP get sock adpat information error during creating socket service.");
        }
        return;
    }
    const QMB_RAWLINK link = Describe(socket.vrId, kind);
    QMB_SockAdp_CreateRawLink(adapter, socket.handle, &link);
    socket.step = 1;
}

void CreateBoth(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_SOCK_CreateSocket(vr->pwSocket, ARP_SOCK_PSEUDOWIRE, ctx);
    ARP_SOCK_CreateSocket(vr->pktSrvSocket, ARP_SOCK_PACKET_SERVICE, ctx);
}

void ARP_SOCK_CloseSock(ARP_SOCK_CB &socket, ARP_COMP_CB *ctx)
{
    ARP_SOCK_INFO *info = ARP_SOCK_GetSockInfo(socket.handle, ctx);
    socket = {.vrId = socket.vrId};
    if (!info) {
        return;  // went with the adapter
    }
    if (QMB_SOCKADP *adapter = QMB_SockAdp_Get(ctx)) {
        QMB_SockAdp_Close(adapter, info->handle);
    }
    HandleTree::Remove(ctx->socket->sockets, *info);
    PurposeTree::Remove(ctx->socket->byVr, *info);
    ARP_Free(info);
}

}  // namespace

void ARP_Sock_Init(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    const ARP_MEM_HARMLESS harmless(ctx);  // ARP_SOCK_MakeUp
    vr->pwSocket.vrId = vr->pktSrvSocket.vrId = vr->vrId;
    vr->pwSocket.handle = ARP_SOCK_GetHandle(vr->vrId, ARP_SOCK_PSEUDOWIRE, ctx);
    vr->pktSrvSocket.handle = ARP_SOCK_GetHandle(vr->vrId, ARP_SOCK_PACKET_SERVICE, ctx);
    CreateBoth(vr, ctx);
}

void ARP_SOCK_MakeUp(ARP_COMP_CB *ctx)
{
    if (ctx->socket->startIsDue) {
        ARP_SCH_SOCK_StartWork(ctx);
    }
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        if (vr.pwSocket.step == 0 || vr.pktSrvSocket.step == 0) {
            ARP_Sock_Init(&vr, ctx);
        }
    }
}

void ARP_Sock_DeInit(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_SOCK_CloseSock(vr->pwSocket, ctx);
    ARP_SOCK_CloseSock(vr->pktSrvSocket, ctx);
}

void ARP_SOCK_StartAll(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        vr.pwSocket.step = vr.pktSrvSocket.step = 0;
        CreateBoth(&vr, ctx);
    }
}

ARP_SOCK_INFO *ARP_SOCK_GetSockInfo(uint32_t handle, ARP_COMP_CB *ctx)
{
    return HandleTree::Find(ctx->socket->sockets, handle);
}

void ARP_SOCK_FreeAllSockInfo(ARP_COMP_CB *ctx)
{
    ctx->socket->byVr = {};
    ARP_RBT_FreeAll<HandleTree>(ctx->socket->sockets);
}

uint32_t ARP_SOCK_GetHandle(uint32_t vrId, uint32_t kind, ARP_COMP_CB *ctx)
{
    const ARP_SOCK_INFO *info = PurposeTree::Find(ctx->socket->byVr, {vrId, kind});
    info = info ? info : ARP_SOCK_CreateSockInfo(vrId, kind, ctx);
    return info ? info->handle : 0;
}

bool ARP_SOCK_IsSockUp(uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    return vr && vr->pwSocket.state == 1;
}

uint32_t ARP_SOCK_SendPktToSock(uint32_t handle, const uint8_t *data, uint32_t length, uintptr_t argument,
                                ARP_SOCK_OPTION_PROC option, ARP_COMP_CB *ctx)
{
    const uint32_t memory = ctx->memHandle[ARP_MEM_MAIN];
    SOCK_INFO info;
    MBUF *buffer = nullptr;
    QMB_SOCKADP *adapter = QMB_SockAdp_Get(ctx);
    if (!adapter || QMB_SockAdp_GetSockInfo(adapter, handle, &info) != 0 ||
        SOCK_MBufAlloc_fl(&info, memory, length, &buffer) != 0 || !buffer) {
        return ARP_RESULT_FAIL;
    }
    if (MBUF_CopyDataFromBufferToMBuf(buffer, 0, data, length) != 0 ||
        MBUF_TokenAlloc_fl(info.socket, buffer, memory) != 0) {
        MBUF_Destroy_fl(buffer);
        return ARP_RESULT_FAIL;
    }
    option(buffer, argument, ctx);
    return MBUF_Send_fl(info.socket, buffer, ctx->pipe->workArea) == 0 ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_SOCK_SetPathOpt(uint8_t *option, uint32_t operation, uint32_t vrId, uint32_t vrfIndex, uint32_t pseudowire,
                             uint8_t type)
{
    constexpr uint32_t LENGTH = 124;
    HostWriter out(option, LENGTH);
    out.U32(65535).U32(39195).U32(0);
    out.U32(65535).U32(39182).U32(100);
    out.U32(0x0060000C).U32(operation).U32(1).U32(vrId).U32(vrfIndex).U32(pseudowire);
    out.U8(type).Zeros(out.Room());
    return LENGTH;
}
