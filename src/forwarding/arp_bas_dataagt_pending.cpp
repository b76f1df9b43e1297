#include "forwarding/arp_bas_dataagt.h"

void ARP_SH_DISPATCH_DataAgtNotifyArpTbl(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_STAT_EntryPushStat(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_STAT_EntryPushStatDeInit(ARP_COMP_CB *) {}
