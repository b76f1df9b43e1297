#include "cmf_board.h"

#include <algorithm>
#include <cstring>

namespace board {

namespace {

template <class T>
T Read(const Record &record, size_t offset)
{
    T value;
    std::memcpy(&value, record.Raw(offset, sizeof value).data(), sizeof value);
    return value;
}

template <class T>
Record &Write(Record &record, size_t offset, T value)
{
    const auto *bytes = reinterpret_cast<const uint8_t *>(&value);
    return record.Raw(offset, Bytes(bytes, bytes + sizeof value));
}

}  // namespace

Record &Record::U8(size_t offset, uint8_t value)
{
    return Write(*this, offset, value);
}

Record &Record::U16(size_t offset, uint16_t value)
{
    return Write(*this, offset, value);
}

Record &Record::U32(size_t offset, uint32_t value)
{
    return Write(*this, offset, value);
}

Record &Record::Raw(size_t offset, const Bytes &bytes)
{
    resize(std::max(size(), offset + bytes.size()));
    std::ranges::copy(bytes, begin() + offset);
    return *this;
}

uint8_t Record::U8(size_t offset) const
{
    return Read<uint8_t>(*this, offset);
}

uint16_t Record::U16(size_t offset) const
{
    return Read<uint16_t>(*this, offset);
}

uint32_t Record::U32(size_t offset) const
{
    return Read<uint32_t>(*this, offset);
}

Bytes Record::Raw(size_t offset, size_t length) const
{
    Bytes part(length);
    if (offset < size()) {
        std::copy_n(begin() + offset, std::min(length, size() - offset), part.begin());
    }
    return part;
}

std::string Record::Text(size_t offset) const
{
    const auto start = begin() + std::min(offset, size());
    return {start, std::find(start, end(), 0)};
}

Condition::Condition(uint8_t field, const char *text)
    : Condition(field, Bytes(text, text + std::strlen(text) + 1))  // its zero byte belongs to it
{
}

Condition::Condition(uint8_t field, Bytes bytes)
    : field{field, static_cast<uint16_t>(bytes.size())}, value(std::move(bytes))
{
}

Management::Management(Instance &instance) : instance(instance) {}

std::vector<CMF_ATOM> Management::Send(MessageType type, std::vector<CMF_ATOM> atoms)
{
    if (type == CONFIGURATION) {
        for (const CMF_ATOM &atom : atoms) {
            database.Apply(atom);
        }
    }
    const auto configuration = std::make_shared<Configuration>(Configuration{type, std::move(atoms)});
    instance.Peer(id).Send(CONFIGURATION_MESSAGE, Bytes(12), configuration);
    Run();
    return configuration->atoms;
}

uint32_t Management::Configure(Operation operation, uint32_t classId, Record record)
{
    const MessageType type = operation == ACTION ? ACTION_REQUEST : CONFIGURATION;
    return Send(type, {{.classId = classId, .operation = operation, .records = {std::move(record)}}})[0].answer.result;
}

uint32_t Management::Create(uint32_t classId, Record record)
{
    return Configure(CREATE, classId, std::move(record));
}

uint32_t Management::Set(uint32_t classId, Record record)
{
    return Configure(SET, classId, std::move(record));
}

uint32_t Management::Delete(uint32_t classId, Record record)
{
    return Configure(DELETE, classId, std::move(record));
}

uint32_t Management::Act(uint32_t classId, Record record)
{
    return Configure(ACTION, classId, std::move(record));
}

CMF_ANSWER Management::Ask(CMF_ATOM query, Operation operation)
{
    query.operation = operation;
    return Send(QUERY_REQUEST, {std::move(query)})[0].answer;
}

std::vector<Record> Management::Read(uint32_t classId, std::vector<Condition> conditions, Operation operation)
{
    std::vector<Record> all;
    CMF_ANSWER page;
    do {
        page = Ask({.classId = classId, .conditions = conditions, .option = page.option}, operation);
        std::ranges::move(page.records, std::back_inserter(all));
    } while (page.returnCode == MORE_FOLLOWS);
    return all;
}

std::vector<Management::Response> Management::TakeResponses()
{
    std::vector<Response> responses;
    for (const Message &message : instance.Peer(id).TakeSent()) {
        if (const auto *attached = std::any_cast<std::shared_ptr<Configuration>>(&message.attached)) {
            responses.push_back({Record(message.bytes).U16(2), (*attached)->atoms});
        }
    }
    return responses;
}

}  // namespace board
