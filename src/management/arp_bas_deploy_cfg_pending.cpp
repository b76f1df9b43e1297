#include "management/arp_bas_deploy_cfg.h"

void ARP_SH_CFG_DeleteIfGrp(int32_t, uint32_t, ARP_COMP_CB *) {}
