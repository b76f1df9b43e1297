#pragma once

// The messages by which this device registers as producer of host routes and tells its hosts.

#include "overlay/arp_vstm_producer.h"

/// Sends a request of the service back to it as its acknowledgement; `counter` tells which one it is.
uint32_t ARP_P_Vstm_SendAckMsg(WireReader request, ARP_VSTM_P_COUNT counter, ARP_COMP_CB *ctx);

/// The steps of the registration as producer.
void ARP_P_Vstm_SendBatchAddProBeginMsg(ARP_COMP_CB *ctx);
void ARP_P_Vstm_SendBatchAddProMsg(ARP_COMP_CB *ctx);
void ARP_P_Vstm_SendBatchAddProEndMsg(ARP_COMP_CB *ctx);

/// Around the hosts of a batch: all of them (verify flag 0), or for a check of what the service has (1).
void ARP_P_Vstm_SendBatchUpdateBeginMsg(uint32_t verifyFlag, ARP_COMP_CB *ctx);
void ARP_P_Vstm_SendBatchUpdateEndMsg(uint32_t verifyFlag, ARP_COMP_CB *ctx);

enum ARP_VSTM_P_FLUSH : uint32_t { ARP_VSTM_P_ALL_SENT = 0, ARP_VSTM_P_HELD_BACK = 1, ARP_VSTM_P_OUT_OF_TIME = 2 };

/// Sends the changes that wait for the service, as part of a batch or as they happen (0). What isn't sent still waits.
ARP_VSTM_P_FLUSH ARP_P_Vstm_FlushSendTree(ARP_MSG_CACHE *cache, uint32_t batchFlag, ARP_COMP_CB *ctx);
