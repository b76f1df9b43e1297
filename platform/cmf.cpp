#include "cmf.h"

#include <algorithm>
#include <cstring>

#include "cmf_board.h"

namespace {

constexpr uint32_t HEAD_LENGTH = 12;  // bytes; flags at 2, all else is attached
constexpr uint32_t FAILED = 1;

using Attached = std::shared_ptr<board::Configuration>;

/// The part of a message whose handler runs.
CMF_ATOM *Current(const ZEL_MSG *message)
{
    board::Configuration *configuration = board::ConfigurationOf(message);
    if (configuration == nullptr || configuration->current >= configuration->atoms.size()) {
        return nullptr;
    }
    return &configuration->atoms[configuration->current];
}

}  // namespace

board::Configuration *board::ConfigurationOf(const ZEL_MSG *message)
{
    const Attached *attached = message == nullptr ? nullptr : std::any_cast<Attached>(&Attachment(message));
    return attached == nullptr ? nullptr : attached->get();
}

// ---- reading a configuration message, answering it

uint32_t CMF_GetMsgType(const ZEL_MSG *message)
{
    const board::Configuration *configuration = board::ConfigurationOf(message);
    return configuration == nullptr ? 0xFFFFFFFF : configuration->type;
}

uint32_t CMF_GetTransType(const ZEL_MSG *message, uint32_t *type)
{
    if (board::Refused("CMF_GetTransType") || board::ConfigurationOf(message) == nullptr) {
        return FAILED;
    }
    *type = 0;
    return 0;
}

uint32_t CMF_GetBlockNum(const ZEL_MSG *message)
{
    const board::Configuration *configuration = board::ConfigurationOf(message);
    return configuration == nullptr ? 0 : configuration->atoms.size();
}

uint32_t CMF_GetNextAtom(const ZEL_MSG *message, CMF_ATOM **atom)
{
    board::Configuration *configuration = board::ConfigurationOf(message);
    if (board::Refused("CMF_GetNextAtom") || configuration == nullptr || configuration->atoms.empty()) {
        return FAILED;
    }
    *atom = &configuration->atoms[configuration->next];
    configuration->next = (configuration->next + 1) % configuration->atoms.size();
    return 0;
}

uint32_t CMF_GetAtomOpCode(const CMF_ATOM *atom, uint32_t *operation)
{
    if (board::Refused("CMF_GetAtomOpCode") || atom == nullptr) {
        return FAILED;
    }
    *operation = atom->operation;
    return 0;
}

uint32_t CMF_GetAtomSeq(const CMF_ATOM *atom, uint32_t *sequence)
{
    if (board::Refused("CMF_GetAtomSeq") || atom == nullptr) {
        return FAILED;
    }
    *sequence = atom->sequence;
    return 0;
}

uint32_t CMF_GetClassId(const CMF_ATOM *atom, uint32_t *classId)
{
    if (board::Refused("CMF_GetClassId") || atom == nullptr) {
        return FAILED;
    }
    *classId = atom->classId;
    return 0;
}

uint32_t CMF_GetRecDataEx(const ZEL_MSG *message, uint32_t index, void *record, uint32_t length)
{
    const CMF_ATOM *atom = Current(message);
    if (board::Refused("CMF_GetRecDataEx") || atom == nullptr || index >= atom->records.size()) {
        return FAILED;
    }
    const board::Bytes bytes = atom->records[index].Raw(0, length);
    std::copy(bytes.begin(), bytes.end(), static_cast<uint8_t *>(record));
    return 0;
}

uint32_t CMF_IsFldModified(const ZEL_MSG *message, uint32_t field)
{
    const CMF_ATOM *atom = Current(message);
    return atom != nullptr && std::ranges::count(atom->marked, field) > 0;
}

uint32_t CMF_CreateMsg(const ZEL_MSG *message, uint32_t type, ZEL_MSG **response)
{
    *response = nullptr;
    if (board::Refused("CMF_CreateMsg") || board::ConfigurationOf(message) == nullptr) {
        return FAILED;
    }
    *response = ZEL_MsgAlloc_F(0, HEAD_LENGTH);
    if (*response == nullptr) {
        return FAILED;
    }
    std::memset(*response, 0, HEAD_LENGTH);
    board::Attachment(*response) = std::make_shared<board::Configuration>(board::Configuration{.type = type});
    return 0;
}

uint32_t CMF_AddOpInfoArea(ZEL_MSG *response, uint32_t operation, uint32_t sequence, uint32_t result)
{
    board::Configuration *configuration = board::ConfigurationOf(response);
    if (board::Refused("CMF_AddOpInfoArea") || configuration == nullptr) {
        return FAILED;
    }
    configuration->atoms.push_back({.operation = operation, .sequence = sequence, .answer = {.result = result}});
    return 0;
}

uint32_t CMF_SndMsg(uint32_t destination, ZEL_MSG *response)
{
    return ZEL_SEND_MSG(destination, ZEL_SEND_USUAL, board::CONFIGURATION_MESSAGE, response, HEAD_LENGTH);
}

// ---- queries

uint32_t CMF_GetCondNum(const CMF_ATOM *condition, uint8_t *count)
{
    if (board::Refused("CMF_GetCondNum") || condition == nullptr) {
        return FAILED;
    }
    *count = condition->conditions.size();
    return 0;
}

uint32_t CMF_GetTblFldCond(const CMF_ATOM *condition, uint8_t index, const CMF_FIELD **field, uint8_t **value)
{
    *field = nullptr;
    *value = nullptr;
    if (board::Refused("CMF_GetTblFldCond") || condition == nullptr || index >= condition->conditions.size()) {
        return FAILED;
    }
    const board::Condition &found = condition->conditions[index];
    *field = &found.field;
    *value = const_cast<uint8_t *>(found.value.data());
    return 0;
}

uint32_t CMF_GetQueryNum(const CMF_ATOM *condition, uint32_t *number)
{
    if (board::Refused("CMF_GetQueryNum") || condition == nullptr) {
        return FAILED;
    }
    *number = condition->number;
    return 0;
}

uint32_t CMF_GetOptionSize(const ZEL_MSG *request)
{
    const CMF_ATOM *atom = Current(request);
    return atom == nullptr ? 0 : atom->option.size();
}

const void *CMF_GetOptionData(const ZEL_MSG *request)
{
    const CMF_ATOM *atom = Current(request);
    return atom == nullptr || atom->option.empty() ? nullptr : atom->option.data();
}

uint32_t CMF_AddRec(CMF_ANSWER *answer, const void *record, uint32_t length, uint32_t classId)
{
    if (board::Refused("CMF_AddRec", classId) || answer == nullptr || length > answer->room) {
        return FAILED;
    }
    const auto *bytes = static_cast<const uint8_t *>(record);
    answer->records.emplace_back(bytes, bytes + length);
    answer->room -= length;
    return 0;
}

uint32_t CMF_AddOptionData(CMF_ANSWER *answer, const void *data, uint32_t length)
{
    if (board::Refused("CMF_AddOptionData") || answer == nullptr) {
        return FAILED;
    }
    const auto *bytes = static_cast<const uint8_t *>(data);
    answer->option.assign(bytes, bytes + length);
    return 0;
}

void CMF_SetRetCode(CMF_ANSWER *answer, uint32_t zero, uint32_t code)
{
    if (answer != nullptr) {
        answer->returnCode = code;
    }
}
