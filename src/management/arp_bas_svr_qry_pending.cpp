#include "management/arp_bas_svr_qry.h"

uint32_t ARP_SH_QRY_ProcGetArpPadsDiag(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}
