#pragma once

// Records of ours that the M-LAG peer returns: it has taken them, so they need not be sent again.

#include "mlag/peer_records.h"

/// What is done with each, by ARP_DFS_DATA_TYPE.
extern const ARP_DFS_RECORD_PROC ARP_DFS_RETURNED[6];
