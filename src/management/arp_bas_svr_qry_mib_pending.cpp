#include "management/arp_bas_svr_qry_mib.h"

uint32_t ARP_SH_QRY_GetMibTable(CMF_QUERY *, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SH_QRY_ProcGetMibTable(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}
