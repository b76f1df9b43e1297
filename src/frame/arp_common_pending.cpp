/*
 * Gives the functions for product limits, libraries, the database, address texts and time
 * comparison bodies that do no work. Each returns 0 or null without reading its arguments, so text
 * buffers and counts passed in stay unwritten.
 */
#include "frame/arp_common.h"

uint32_t ARP_COMMON_GetIfDefaultMaxNum(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_COMMON_DynSo_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_COMMON_DynSo_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint8_t *ARP_COMMON_GetRecFromDB(const ARP_DB_QUERY *, uint32_t *, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_COMMON_Ipv6Addr2Str(char *, uint32_t, const uint8_t *)
{
    return 0;
}

char *ARP_Inet_Ntop6(const uint8_t *, char *, uint32_t)
{
    return nullptr;
}

char *ARP_Inet_Ntop4(uint32_t, char *, uint32_t)
{
    return nullptr;
}

uint32_t ARP_LIST_GetListCnt(const ARP_LIST *)
{
    return 0;
}

uint32_t ARP_COMMON_TimeCmp(uint32_t, uint32_t, uint32_t)
{
    return 0;
}

uintptr_t ARP_COMMON_OpenLibrary(const char *, uint32_t)
{
    return 0;
}
