#include "overlay/arp_bas_table_vxlan.h"

uint32_t ARP_TBL_AttachOrDetachVxlanTnl(ARP_TBL_ENTRY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TBL_ProcVxlanTnlBindRelation(ARP_TBL_ENTRY *, uint32_t, ARP_COMP_CB *) {}

void ARP_TBL_UpdateVxlanTnlId(ARP_TBL_ENTRY *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_TBL_FillVxlanVniKeyBySuppData(const ARP_BD_NODE *, const ARP_BSUPP_NODE *, ARP_VXLAN_BASE_INFO *,
                                           ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}
