#include "backup/arp_bas_rbpbuffer.h"

uint32_t ARP_RBPBUFFER_WriteTbl(ARP_IFNET *, const ARP_TBL_ENTRY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}
