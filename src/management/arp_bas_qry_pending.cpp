#include "management/arp_bas_qry.h"

uint32_t ARP_SH_QRY_ProcGetArpTable(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}
