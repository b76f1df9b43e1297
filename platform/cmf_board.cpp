#include "cmf_board.h"

#include <algorithm>
#include <cstring>

namespace board {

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
