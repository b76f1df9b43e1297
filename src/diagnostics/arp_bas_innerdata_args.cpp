/*
 * Counts the arguments of a display command and turns them into numbers in the order given; the
 * complaint goes onto the page, so a caller only has to stop at false.
 */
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
        if (DUX_StrToUint32(*argument++, number.value) != 0) {
            page.Add("Info: Input %s error.\r\n\r\n", number.name);
            return false;
        }
    }
    return true;
}
