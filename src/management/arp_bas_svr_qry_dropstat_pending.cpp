#include "management/arp_bas_svr_qry_dropstat.h"

uint32_t ARP_SH_QRY_GetDropStat(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}
