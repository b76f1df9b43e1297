#include "security/arp_bas_fastreplycfg.h"

uint32_t ARP_FRPLY_CFG_Create_FastReplyVlan(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FRPLY_CFG_Delete_FastReplyVlan(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FRPLY_CFG_Create_Port(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FRPLY_CFG_Delete_Port(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FRPLY_CFG_ProcGetFastReplyVlan(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}

uint32_t ARP_FRPLY_CFG_ResetUser(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}
