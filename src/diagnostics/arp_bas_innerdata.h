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

/// A number or address that a display command takes, and its name in the answer to a wrong one.
struct ARP_MNT_NUMBER {
    uint32_t *value;
    const char *name;
    bool isAddress = false;
};

/// Reads all parameters of a command, or makes sure that it has none. False after it wrote which is wrong, or how the
/// command is used.
bool ARP_MNT_ReadNumbers(ARP_TextWriter &page, const ARP_INNER_DATA_QRY *query, const char *usage,
                         std::initializer_list<ARP_MNT_NUMBER> numbers);

/// A line of a display: what a value is called, and the value as a hexadecimal number unless it is a count.
struct ARP_MNT_LINE {
    const char *name;
    uint32_t value;
    bool isCount = false;
};

void ARP_MNT_AddLines(ARP_TextWriter &page, std::initializer_list<ARP_MNT_LINE> lines, const char *end = "\r\n");
void ARP_MNT_AddMac(ARP_TextWriter &page, const char *name, const ARP_MAC &mac);

/// The same for displays with a column of another width; their lines end in a blank.
void ARP_MNT_AddColumn(ARP_TextWriter &page, int width, std::initializer_list<ARP_MNT_LINE> lines);
void ARP_MNT_AddColumn(ARP_TextWriter &page, int width, const char *name, const ARP_MAC &mac);
