#include "diagnostics/show_text.h"

#include "diagnostics/arp_bas_innerdata.h"
#include "dux.h"

bool ARP_MNT_ReadNumbers(ARP_TextWriter &page, const ARP_INNER_DATA_QRY *query, const char *usage,
                         std::initializer_list<ARP_MNT_NUMBER> numbers)
{
    if (query->uiArgc != numbers.size()) {
        page.Add("Info: Pls input correct para. (For example: display arp inner-data %s)\r\n\r\n", usage);
        return false;
    }
    const char *const *argument = query->apcArgs;
    for (const ARP_MNT_NUMBER &number : numbers) {
        const auto read = number.isAddress ? DUX_StrToIpAddr : DUX_StrToUint32;
        if (read(*argument++, number.value) != 0) {
            page.Add("Info: Input %s error.\r\n\r\n", number.name);
            return false;
        }
    }
    return true;
}

void ARP_MNT_AddLines(ARP_TextWriter &page, std::initializer_list<ARP_MNT_LINE> lines, const char *end)
{
    for (const ARP_MNT_LINE &line : lines) {
        if (line.isCount) {
            page.Add("  %-16s = %u%s", line.name, line.value, end);
        } else {
            page.Add("  %-16s = 0x%x%s", line.name, line.value, end);
        }
    }
}

void ARP_MNT_AddMac(ARP_TextWriter &page, const char *name, const ARP_MAC &mac)
{
    page.Add("  %-16s = " ARP_MAC_FORMAT "\r\n", name, ARP_MAC_BYTES(mac));
}

void ARP_MNT_AddColumn(ARP_TextWriter &page, int width, std::initializer_list<ARP_MNT_LINE> lines)
{
    for (const ARP_MNT_LINE &line : lines) {
        page.Add(line.isCount ? "  %-*s = %u \r\n" : "  %-*s = 0x%x \r\n", width, line.name, line.value);
    }
}

void ARP_MNT_AddColumn(ARP_TextWriter &page, int width, const char *name, const ARP_MAC &mac)
{
    page.Add("  %-*s = " ARP_MAC_FORMAT " \r\n", width, name, ARP_MAC_BYTES(mac));
}
