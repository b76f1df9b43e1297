#include "management/arp_bas_qry.h"

#include <algorithm>
#include <cstring>

uint32_t ARP_SH_QRY_DecodeCondition(const CMF_ATOM *condition, uint32_t count, const ARP_QRY_CONDITION *list)
{
    uint8_t told = 0;
    if (const uint32_t result = CMF_GetCondNum(condition, &told)) {
        return result;
    }
    for (uint8_t i = 0; i < told; i++) {
        const CMF_FIELD *field = nullptr;
        uint8_t *value = nullptr;
        if (CMF_GetTblFldCond(condition, i, &field, &value) != 0 || !field || !value) {
            continue;
        }
        const ARP_QRY_CONDITION *end = list + count;
        const ARP_QRY_CONDITION *wanted =
            std::find_if(list, end, [&](const auto &row) { return row.field == field->id; });
        if (wanted != end && field->length <= wanted->width) {
            std::memcpy(wanted->value, value, field->length);
        }
    }
    return ARP_RESULT_OK;
}

void ARP_QRY_GoOnAt(CMF_ANSWER *answer, const void *place, size_t length)
{
    constexpr uint32_t MORE_FOLLOWS = 2;
    if (CMF_AddOptionData(answer, place, static_cast<uint32_t>(length)) == 0) {
        CMF_SetRetCode(answer, 0, MORE_FOLLOWS);
    }
}

ARP_QRY_POSITION ARP_QRY_GetPosition(const CMF_QUERY *query)
{
    ARP_QRY_POSITION position{};
    if (CMF_GetOptionSize(query->request) == sizeof position) {
        std::memcpy(&position, CMF_GetOptionData(query->request), sizeof position);
    }
    return position;
}
