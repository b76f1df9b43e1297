#pragma once

// Port security: how many hosts of bridge domains an interface may have.

#include "cmf.h"
#include "frame/tree.h"

struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;

/// How many hosts of bridge domains an interface may hold, and holds.
struct ARP_PORT_SEC_NODE {
    DUX_RBT_NODE node;
    uint32_t IfIndex;
    uint32_t LearnUserEn;  // 1: no new ones at all
    uint32_t UserMax;      // 0: any number
    uint32_t CurUserNum;
    uint32_t AddFailNum, UpdFailNum;  // refused: new ones, and those that came from other interfaces
};

inline uint32_t ARP_Port_Sec_Cfg_Data_KeyCmp(const ARP_PORT_SEC_NODE &port, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(port.IfIndex, ifIndex);
}

using ARP_PORT_SEC_TREE = ARP_RBT<&ARP_PORT_SEC_NODE::node, ARP_Port_Sec_Cfg_Data_KeyCmp>;

struct ARP_PORT_SEC_BLOCK {
    DUX_RBT_TREE ports;  // ARP_PORT_SEC_NODE, by interface
};

uint32_t ARP_Port_Sec_Init(ARP_COMP_CB *ctx);
uint32_t ARP_Port_Sec_DeInit(ARP_COMP_CB *ctx);

/// 1 when an interface may get one more host, and when a host may move from one interface to another. Tell
/// ARP_Port_Sec_UpdBdLearnUserNum once it did.
uint32_t ARP_Port_Sec_CheckAddBdUser(uint32_t ifIndex, ARP_COMP_CB *ctx);
uint32_t ARP_Port_Sec_CheckUpdBdUser(uint32_t oldIfIndex, uint32_t newIfIndex, ARP_COMP_CB *ctx);

/// An interface got a host (0), or lost one (1).
void ARP_Port_Sec_UpdBdLearnUserNum(uint32_t ifIndex, uint32_t remove, ARP_COMP_CB *ctx);

/// Forgets a local host that moved to an interface which takes no more. One of another device stays.
void ARP_Port_Sec_DelSupNode(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// Configuration of how many hosts a port may have.
uint32_t ARP_Port_Sec_Cfg_Create(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_Port_Sec_Cfg_Delete(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
