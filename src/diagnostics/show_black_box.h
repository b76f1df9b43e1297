#pragma once

// Displays the journals of the black box item by item.

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/text.h"

/// Writes one item of a journal, which a page shows alone: 0, or 0xFFFFFFFF when the wanted item is not in this record.
/// Most records are one item; copied messages have one for each of theirs. `counter` passes those that were not wanted.
uint32_t ARP_MNT_BB_GetBBox(ARP_TextWriter &page, uint32_t wanted, uint32_t *counter, const ARP_BBOX_NODE *record);
