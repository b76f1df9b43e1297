#pragma once

// Hosts that another device announced too, but that are still here: the host-route service is told so.

#include "dux.h"
#include "frame/types.h"
#include "frame/wire.h"

/// The service's answer to the notice that hosts are still here. `block` is one block of a message, head included.
void ARP_VSTM_ProcHostNoChangeAck(WireReader block, ARP_COMP_CB *ctx);

struct ARP_VSTM_HOST_KEY {
    uint32_t vrId, vni, ipAddr, vrfIndex;

    auto operator<=>(const ARP_VSTM_HOST_KEY &) const = default;
};

/// A host that another device announced too, and that is still here.
struct ARP_VSTM_HOSTNOCHG_NODE {
    DUX_RBT_NODE node;
    ARP_VSTM_HOST_KEY key;
    uint32_t ifIndex;
    uint8_t sendflag;     // 1 to be told, 2 told and not answered
    uint32_t sceneCount;  // how often it was due while the device itself has the address
};

// ---- no caller in the component

/// Tells the service, until it answers, that a host did not move. Nothing asks for it yet: the host's entry is
/// announced anew instead (ARP_TABLE_NotifyVstmHostNoChange).
uint32_t ARP_VSTM_HostNoChangeNotifyVstm(const ARP_VSTM_HOST_KEY *key, uint32_t ifIndex, ARP_COMP_CB *ctx);

// ---- called

/// Forgets all such hosts.
void ARP_VSTM_DelAllHostNoChangeNode(ARP_COMP_CB *ctx);
