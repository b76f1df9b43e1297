#pragma once

// How displays write numbers, addresses and columns.

#include <initializer_list>

#include "frame/types.h"

class ARP_TextWriter;
struct ARP_INNER_DATA_QRY;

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
