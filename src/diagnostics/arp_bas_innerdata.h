#pragma once

// "display arp inner-data": reads the command, finds its display, and pages the answer. The displays are in show, and
// beside private records.

#include <initializer_list>

#include "cmf.h"
#include "context.h"
#include "frame/text.h"

/// A display command as it was given, and how far its answer has come.
struct ARP_INNER_DATA_QRY {
    uint32_t uiArgc;
    char *apcArgs[5];   // null behind the last one
    uint32_t uiRecNum;  // pages that the management still asks for
    uint32_t uiIndex;   // where this page goes on; 0 on the first one
    uint32_t uiStep;    // how far this page takes uiIndex; 1 unless the handler says otherwise
    uint32_t uiSpare;   // a second place to go on from
    uint32_t uiEnd;     // 1 unless the handler has more to show
};

/// Writes one page of a display command; anything but 0 ends the answer without it.
using ARP_INNER_DATA_PROC = uint32_t (*)(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// "display arp inner-data <keyword> <arguments>". A new command gets a row in the table of keywords there.
uint32_t ARP_MNT_GetInnerData(ARP_COMP_CB *ctx, CMF_QUERY *query);
