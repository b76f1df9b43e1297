#include "dum.h"

#include "dum_board.h"

namespace {

constexpr uint32_t FAILED = 1;

board::DataCollection &Here()
{
    return board::Here().Part<board::DataCollection>();
}

uintptr_t Open(const char *call, board::DataCollection::Library library)
{
    static uintptr_t last = 0;
    if (board::Refused(call)) {
        return 0;
    }
    Here().libraries[++last] = std::move(library);
    return last;
}

void Close(uintptr_t library)
{
    Here().libraries.erase(library);
}

/// The first row for a type that has what is asked for, or null.
template <class Row, class Function>
const Row *Find(const std::vector<Row> &rows, uint32_t dataType, Function Row::*function)
{
    for (const Row &row : rows) {
        if (row.dataType == dataType && row.*function != nullptr) {
            return &row;
        }
    }
    return nullptr;
}

uint32_t Trigger(const char *call, uintptr_t collect, uint32_t dataType, uint32_t cid, void *record)
{
    const auto library = Here().libraries.find(collect);
    if (board::Refused(call, cid) || library == Here().libraries.end()) {
        return FAILED;
    }
    const DUM_DATA_ROW *row = Find(library->second.rows, dataType, &DUM_DATA_ROW::encode);
    if (row == nullptr) {
        return FAILED;
    }
    return Here().Send(cid == 0 ? row->componentType : cid, dataType,
                       [&](uint8_t *buffer, uint32_t size, uint32_t *length) {
                           return row->encode(record, buffer, size, length, board::Here().Context());
                       });
}

}  // namespace

namespace board {

DataCollection::DataCollection(Instance &instance)
    : memory(NewMemoryHandle(instance, "access-user records")), instance(instance)
{
    instance.AtDestruction([this](std::vector<std::string> &left) {
        left.insert(left.end(), libraries.size(), "a data-collection library");
        libraries.clear();
    });
}

uint32_t DataCollection::Receive(uint32_t sender, uint32_t dataType, const Bytes &item)
{
    Run();  // what came before
    uint32_t result = NOT_TAKEN;
    for (const auto &[handle, library] : libraries) {
        Inside inside(instance);
        if (const DUM_CTRL_ROW *row = Find(library.controlRows, dataType, &DUM_CTRL_ROW::decode)) {
            const DUM_CTRL_SENDER from{.cid = sender};
            row->decode(instance.Context(), dataType, item.data(), &from, &from);
            result = 0;
            break;
        }
        if (const DUM_DATA_ROW *row = Find(library.rows, dataType, &DUM_DATA_ROW::decode1)) {
            const DUM_DATA_SENDER from{.cid = sender};
            result = row->decode1(item.data(), item.size(), nullptr, instance.Context(), &from);
            break;
        }
    }
    Run();
    return result;
}

std::vector<DataCollection::Sent> DataCollection::TakeSent()
{
    return std::exchange(sent, {});
}

uint32_t DataCollection::Send(uint32_t destination, uint32_t dataType, const Encoder &encode)
{
    Bytes buffer(room);
    uint32_t length = 0;
    const uint32_t result = encode(buffer.data(), room, &length);
    if (result == 0 && length > 0 && instance.recordsSent) {
        buffer.resize(length);
        sent.push_back({destination, dataType, std::move(buffer)});
    }
    return result;
}

}  // namespace board

uintptr_t BdataLibInit(const BDATA_PARA *parameter)
{
    return Open("BdataLibInit", {});
}

uintptr_t DumJoinLibInit(const DUM_CTRL_ROW *rows, uint32_t count, uintptr_t bigData)
{
    return bigData == 0 ? 0 : Open("DumJoinLibInit", {.controlRows = {rows, rows + count}});
}

uintptr_t DumCollectLibInit(const uint32_t *dataTypes, uint32_t dataTypeCount, const uint32_t *componentTypes,
                            uint32_t componentTypeCount, const DUM_DATA_ROW *rows, uint32_t rowCount,
                            const DUM_CTRL_ROW *ctrlRows, uint32_t ctrlRowCount, ARP_COMP_CB *ctx)
{
    return Open("DumCollectLibInit",
                {.rows = {rows, rows + rowCount}, .controlRows = {ctrlRows, ctrlRows + ctrlRowCount}});
}

void *DumCollectDataAlloc(uintptr_t collect, uint32_t dataType, size_t size)
{
    return board::Refused("DumCollectDataAlloc", dataType) ? nullptr
                                                           : board::Allocate(Here().memory, size, __FILE__, __LINE__);
}

void DumCollectDataFree(uintptr_t collect, uint32_t dataType, void *record)
{
    ZEL_Free_F(record);
}

uint32_t DumCollectLibDataTrigger(uintptr_t collect, uint32_t dataType, void *record)
{
    return Trigger("DumCollectLibDataTrigger", collect, dataType, 0, record);
}

uint32_t DumCollectLibDataTriggerByPid(uintptr_t collect, uint32_t dataType, uint32_t cid, void *record, uint32_t two)
{
    return Trigger("DumCollectLibDataTriggerByPid", collect, dataType, cid, record);
}

uint32_t DumCollectLibTrySend(uintptr_t collect, uint32_t cid, uint32_t dataType, DUM_CTRL_ENCODE encode, uint32_t zero,
                              void *block)
{
    if (board::Refused("DumCollectLibTrySend", cid) || !Here().libraries.contains(collect)) {
        return FAILED;
    }
    ARP_COMP_CB *ctx = board::Here().Context();
    return Here().Send(cid, dataType, [&](uint8_t *buffer, uint32_t size, uint32_t *length) {
        return encode(ctx, block, buffer, size, length, ctx);
    });
}

void DumMsgSetAck(uintptr_t bigData, const uint8_t *tlv, uint32_t length)
{
    if (board::Here().recordsSent) {
        Here().acknowledged.emplace_back(tlv, tlv + length);
    }
}

void BdataLibDeInit(uintptr_t bigData)
{
    Close(bigData);
}

void DumJoinLibDeInit(uintptr_t join)
{
    Close(join);
}

void DumCollectLibDeInit(uintptr_t collect)
{
    Close(collect);
}
