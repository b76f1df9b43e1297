/*
 * Fixed answers to the security protocol's questions: no argument is read and no state is kept, so
 * a call gives the same result for any packet, interface or entry. Strict learning is answered
 * with ARP_STRICT_LEARN, the tag check with 1, and the rest with 0 or nothing.
 */
#include "security/arp_bas_sec_protocol.h"

uint32_t ARP_SEC_PROTOCOL_PUB_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_PROTOCOL_PUB_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_PROTOCOL_CheckReplyStrictLearn(const ARP_PKT_HDR *, ARP_IFNET *, ARP_TBL_ENTRY *, const ARP_TBL_DATA *,
                                                ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_PROTOCOL_CheckStrictLearn(const ARP_PKT_HDR *, ARP_IFNET *, ARP_COMP_CB *)
{
    return ARP_STRICT_LEARN;
}

uint32_t ARP_SEC_PROTOCOL_SndRqstForStrictLearn(ARP_IFNET *, const ARP_PKT_HDR *, ARP_TBL_ENTRY *, const ARP_TBL_DATA *,
                                                ARP_COMP_CB *)
{
    return 0;
}

void ARP_SEC_PROTOCOL_PUB_CntArpStat(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_SEC_PROTOCOL_PUB_ResetArpStat(uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_SEC_PUB_CheckIfnetEthTag(const ARP_IFNET *, uint16_t, ARP_COMP_CB *)
{
    return 1;
}
