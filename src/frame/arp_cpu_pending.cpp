#include "frame/arp_cpu.h"

void ARP_CheckCpu(uint32_t, ARP_COMP_CB *) {}

void ARP_PUB_CpuOverLoadSpeed_Init(ARP_COMP_CB *) {}
