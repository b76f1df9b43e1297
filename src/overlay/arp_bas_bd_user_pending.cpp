/*
 * Answers the query for users with 0 and leaves it untouched.
 */
#include "overlay/arp_bas_bd.h"

uint32_t ARP_BD_CFG_ProcGetBdUser(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}
