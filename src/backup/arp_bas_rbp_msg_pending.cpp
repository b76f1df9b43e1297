#include "backup/arp_bas_rbp_msg.h"

void ARP_RBP_RegisterMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_RBP_RegServMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_RBP_StateNotifyMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_RBP_BackupDataMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_RBP_BackupNotifyMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_RBP_ProcErrorNotifyMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_RBP_RegisterTimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *) {}

void ARP_RBP_ProcRbsUnaviable(ARP_COMP_CB *) {}

void ARP_RBP_ProcFlowctrlNotifyMsg(ARP_COMP_CB *) {}

void ARP_RBP_RefreshBackupRate(ARP_COMP_CB *) {}

void ARP_RBP_AddReqNodeByEqualType(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_RBP_RCV_MSG_Stat(uint32_t, ARP_COMP_CB *) {}

void ARP_RBP_ReqBackupByAll(ARP_COMP_CB *) {}
