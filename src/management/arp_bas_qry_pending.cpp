#include "management/arp_bas_qry.h"

uint32_t ARP_SH_QRY_DecodeCondition(const CMF_ATOM *, uint32_t, const ARP_QRY_CONDITION *)
{
    return 0;
}
