#pragma once

// Raw sockets for pseudowires and the packet service, and the adapter that sets them up. All else leaves by pipes
// (mbuf.h). Links are numbered by the component.

#include "mbuf.h"

struct SOCK_INFO {
    uint32_t socket, vrId;  // the socket takes the pipe's place in MBUF_ calls
};
struct SOCK_MBUF_CTL {
    uint32_t one, zero, vrfIndex, pwType, pwIndex;
    uint8_t rest[52];
};
uint32_t SOCK_MBufAlloc_fl(const SOCK_INFO *info, uint32_t memHandle, uint32_t length, MBUF **buffer, ZEL_HERE);
uint32_t SOCK_SetMbufCtlInfo_fl(MBUF *buffer, const SOCK_MBUF_CTL *block, uint32_t length, ZEL_HERE);
void SOCK_AppRegisterWithTlv(uintptr_t word2, uintptr_t word3, const void *tlv, uint32_t length);

/// What the adapter tells, between messages.
struct QMB_SOCKADP;
struct QMB_SOCKADP_CALLBACKS {
    void (*start)(ARP_COMP_CB *ctx);  // links can be set up now; those asked for before are asked for again
    uint32_t (*getHandle)(ARP_COMP_CB *ctx);
    void (*up)(uint32_t handle, ARP_COMP_CB *ctx);
    void (*down)(uint32_t handle, ARP_COMP_CB *ctx);
    void (*error)(uint32_t handle, ARP_COMP_CB *ctx);
    void (*none6)();
    void (*none7)();
    void (*switchEnd)(ARP_COMP_CB *ctx);
    void (*none9)();
    /// path[3]: VR id, path[5]: pseudowire index, state 1: up
    void (*notifyPath)(uint32_t word, const uint32_t *path, uint32_t state, ARP_COMP_CB *ctx);
};
using QMB_SOCK_REG = void (*)(uintptr_t word1, uintptr_t word2, uintptr_t word3);
struct QMB_RAWLINK {
    uint32_t vrId, zero[17];
    const void *option;
    uint32_t optionLength;
};

QMB_SOCKADP *QMB_SockAdp_Get(ARP_COMP_CB *ctx);  // null when there is none
void QMB_SockAdp_RegInfo(QMB_SOCKADP *adapter, const QMB_SOCKADP_CALLBACKS *callbacks, uint32_t memHandle);
void QMB_SockAdp_RegSockRegFunc(QMB_SOCKADP *adapter, QMB_SOCK_REG proc);
void QMB_SockAdp_StartWork(QMB_SOCKADP *adapter, uint16_t wait);
void QMB_SockAdp_NewBackup(QMB_SOCKADP *adapter);
void QMB_SockAdp_BackupReady(QMB_SOCKADP *adapter);
/// Answered with `up` or `down`. The same link may be asked for twice.
void QMB_SockAdp_CreateRawLink(QMB_SOCKADP *adapter, uint32_t handle, const QMB_RAWLINK *link);
void QMB_SockAdp_Close(QMB_SOCKADP *adapter, uint32_t handle);
uint32_t QMB_SockAdp_GetSockInfo(QMB_SOCKADP *adapter, uint32_t handle, SOCK_INFO *info);
/// Word 7 of the option: 3 asks for the path of VR id, VRF index and pseudowire index in words 9 to 11, which is
/// answered with `notifyPath`; 1 withdraws it.
uint32_t QMB_SockAdp_SetOpt(QMB_SOCKADP *adapter, uint32_t handle, const void *option, uint32_t length);
void QMB_SockAdp_DeInit(QMB_SOCKADP *adapter);
