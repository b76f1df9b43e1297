/*
 * Plays the metric library that a component calls, and lets a test read what the component
 * reports. Each instance has one Library, whose address is the handle; PM_InitLib opens it and
 * stores the component's callbacks. Samples take a round trip: Collect() delivers a timer message,
 * the component passes it to PM_RecvTimerMsg, and the callbacks produce the samples that Collect()
 * returns. Counters are read directly: classes, then objects, then attributes are registered, and
 * Read() calls the class's callback for the values.
 */
#include "pm.h"

#include <algorithm>
#include <cstring>

#include "pm_board.h"

namespace {

constexpr uint32_t FAILED = 1;
constexpr uint32_t TIMER_MESSAGE = 3;       // receive id
constexpr uint32_t METRIC_MODULE = 0x087e;  // high half of its classes

struct Class {
    PM_METRY_CLASS record;
    // The empty name stands for the one object of a static class. The order of a vector matters,
    // since Read() matches values to attributes by position.
    std::map<std::string, std::vector<uint32_t>> objects;  // to their attributes, in order of registration
};

/// A component's library; its address is the handle, since one question is asked for every packet.
struct Library {
    explicit Library(board::Instance &instance) : metrics(instance.Part<board::Metrics>())
    {
        // A library still open at this point is reported as left over before it is closed.
        instance.AtDestruction([this](std::vector<std::string> &left) {
            if (isOpen) {
                left.push_back("the metric library");
            }
            Close();
        });
    }

    void Close()
    {
        // The object itself lives on with its parameter and last samples, so Open() can still
        // check isOpen through an old handle.
        isOpen = false;
        classes.clear();
    }

    board::Metrics &metrics;
    bool isOpen = false;
    PM_PARA parameter{};
    std::map<uint32_t, Class> classes;
    std::vector<std::pair<uint32_t, board::Record>> samples;  // of the last collection
};

/// What the callbacks of a collection get.
struct Collection {
    board::Record sample;
};

Library *Open(uintptr_t handle)
{
    auto *library = reinterpret_cast<Library *>(handle);
    return library == nullptr || !library->isOpen ? nullptr : library;
}

// Refused() is asked before the handle is looked at. The class must be registered already; the
// contains() check keeps the lookup below from creating it.
Class *FindClass(const char *call, uintptr_t handle, uint32_t classId)
{
    Library *library = Open(handle);
    if (board::Refused(call, classId) || library == nullptr || !library->classes.contains(classId)) {
        return nullptr;
    }
    return &library->classes[classId];
}

// The length is capped at the size of the array and no terminating zero is needed: a length of 300
// gives 252 characters.
std::string NameOf(const PM_METRY_NAME *object)
{
    return {object->name, std::min<size_t>(object->length, sizeof object->name)};
}

/// Objects and attributes come again at every start of work.
uint32_t AddAttribute(Class *found, const std::string &object, uint32_t attribute)
{
    // An attribute needs its object first; the [] below would otherwise create a missing one
    // silently.
    if (found == nullptr || !found->objects.contains(object)) {
        return FAILED;
    }
    std::vector<uint32_t> &attributes = found->objects[object];
    // A repeated attribute succeeds without a second entry, which would make Read() ask for one
    // value too many.
    if (std::ranges::count(attributes, attribute) == 0) {
        attributes.push_back(attribute);
    }
    return 0;
}

uint32_t AddObject(Class *found, const std::string &object)
{
    if (found == nullptr) {
        return FAILED;
    }
    // Creates a new object, and leaves the attributes of a known one as they are.
    found->objects[object];
    return 0;
}

}  // namespace

namespace board {

Metrics::Metrics(Instance &instance) : instance(instance) {}

std::vector<std::pair<uint32_t, Record>> Metrics::Collect()
{
    Library &library = instance.Part<Library>();
    // PM_RecvTimerMsg appends, so the samples of an earlier collection have to go first. The list
    // stays empty if the component does not pass the message on.
    library.samples.clear();
    Record timer(Bytes(28));
    // The kind is at byte 12 of the message, and PM_IsPmLibTimerMsg looks for it at byte 4 of the
    // record. The record thus starts at byte 8, which leaves its 20 bytes out of 28.
    timer.U32(4, 1).U32(12, library.parameter.timerKind);
    instance.Deliver({.receiveId = TIMER_MESSAGE, .bytes = timer});
    Run();
    return library.samples;
}

// An unknown class or object gives NOT_HANDLED without calling the component. Otherwise the values
// come back along with the callback's result, even when that reports a failure.
Metrics::Reading Metrics::Read(uint32_t classId, const std::string &object, uint32_t vrId)
{
    const auto &classes = instance.Part<Library>().classes;
    const auto found = classes.find(classId);
    if (found == classes.end() || !found->second.objects.contains(object)) {
        return {NOT_HANDLED, {}};
    }
    // Copied, so a callback that changes the registration cannot alter the list before the values
    // are matched to it.
    const std::vector<uint32_t> attributes = found->second.objects.at(object);
    PM_METRY_NAME name{2, static_cast<uint16_t>(object.size()), {}};
    object.copy(name.name, sizeof name.name - 1);
    const PM_METRY_CLASS &record = found->second.record;
    const PM_METRY_DATA data = object.empty() ? record.staticData : record.dynamicData;
    std::vector<PM_METRY_VALUE> values(attributes.size());

    Inside inside(instance);
    Reading reading{data(vrId, classId, object.empty() ? nullptr : &name, attributes.empty() ? 0 : attributes[0],
                         values.data(), values.size(), instance.Context()),
                    {}};
    // The value at position i belongs to the attribute registered at position i: with 2001 and
    // then 2003 registered, values[1] goes to 2003. Slots that the callback leaves alone read as
    // 0.
    for (size_t i = 0; i < attributes.size(); ++i) {
        reading.values[attributes[i]] = values[i].value;
    }
    return reading;
}

std::vector<std::string> Metrics::Objects(uint32_t classId)
{
    std::vector<std::string> names;
    for (const auto &[name, attributes] : instance.Part<Library>().classes[classId].objects) {
        names.push_back(name);
    }
    return names;
}

}  // namespace board

uintptr_t PM_InitLib(const PM_PARA *parameter)
{
    if (board::Refused("PM_InitLib", parameter->memHandle)) {
        return 0;
    }
    // A repeated call finds the same library and replaces its parameter; registered classes stay
    // unless it was closed in between.
    Library &library = board::Here().Part<Library>();
    library.isOpen = true;
    library.parameter = *parameter;
    return reinterpret_cast<uintptr_t>(&library);
}

void PM_DestroyLib(uintptr_t handle)
{
    if (Library *library = Open(handle)) {
        library->Close();
    }
}

void PM_RestorePmlibData(uintptr_t library) {}

void PM_HAStateNotify(uint32_t role, uintptr_t handle)
{
    if (Library *library = Open(handle)) {
        library->metrics.role = role;
    }
}

// ---- collection

uint32_t PM_IsPmLibTimerMsg(const uint8_t *record, uintptr_t handle)
{
    const Library *library = Open(handle);
    return library != nullptr && std::memcmp(record + 4, &library->parameter.timerKind, sizeof(uint32_t)) == 0;
}

// collectFirst and collectNext each leave a sample in `collection` through
// PM_CreateSampleDataAndIdKeyTlv, and a nonzero result ends the loop. For two nodes, collectNext
// is called twice and two samples are kept.
void PM_RecvTimerMsg(const uint8_t *record, uintptr_t handle)
{
    Library *library = Open(handle);
    if (library == nullptr) {
        return;
    }
    const PM_PARA &call = library->parameter;
    Collection collection;
    PM_KEY key{}, next{};
    void *result = nullptr;
    call.startCollect(&collection, call.ctx);
    call.collect(&collection, call.ctx);
    uint32_t ended = call.collectFirst(&collection, &key, &result, call.ctx);
    while (ended == 0) {
        // The next sample is assigned afresh, so this one can be moved out.
        library->samples.emplace_back(key.feNodeId, std::move(collection.sample));
        ended = call.collectNext(&collection, &key, &next, &result, call.ctx);
        key = next;
    }
    call.stopCollect(&collection, call.ctx);
}

// Copies the sample, so the component may reuse its buffer afterwards. Types and key are not kept,
// as the node comes from collectFirst or collectNext.
void *PM_CreateSampleDataAndIdKeyTlv(void *collection, uint32_t zero, const void *sample, uint32_t sampleLength,
                                     const void *types, uint32_t typesLength, const void *key, uint32_t keyLength)
{
    if (board::Refused("PM_CreateSampleDataAndIdKeyTlv")) {
        return nullptr;
    }
    const auto *bytes = static_cast<const uint8_t *>(sample);
    static_cast<Collection *>(collection)->sample.assign(bytes, bytes + sampleLength);
    return collection;
}

// ---- the library's own configuration, which it takes without a word

uint32_t PM_IsPmClass(uint32_t classId)
{
    // Compares the high 16 bits: 0x087e0001 belongs to the library, while 551 has 0 there and does
    // not.
    return classId >> 16 == METRIC_MODULE;
}

uint32_t PM_ParsePmAtomBlock(const CMF_ATOM *atom, uintptr_t library)
{
    return board::Refused("PM_ParsePmAtomBlock", atom->classId) ? FAILED : 0;
}

uint32_t PM_ParsePmAtomBlockAction(const CMF_ATOM *atom, uintptr_t library, uint32_t one)
{
    return board::Refused("PM_ParsePmAtomBlockAction", atom->classId) ? FAILED : 0;
}

void PM_ParsePmAtomBlockQuery(const CMF_ATOM *atom, uintptr_t library, const ZEL_MSG *message, ZEL_MSG *response)
{
    CMF_AddOpInfoArea(response, atom->operation, atom->sequence, 0);
}

// ---- classes, objects and attributes

uint32_t PM_METRY_GetSupportFlag(uintptr_t handle)
{
    const Library *library = Open(handle);
    return library != nullptr && library->metrics.supportsCounters;
}

uint32_t PM_METRY_RegisterClassFunc(const PM_METRY_CLASS *record, uintptr_t handle)
{
    Library *library = Open(handle);
    if (board::Refused("PM_METRY_RegisterClassFunc", record->classId) || library == nullptr) {
        return FAILED;
    }
    // Registering a class again replaces its callbacks and keeps its objects.
    library->classes[record->classId].record = *record;
    return 0;
}

void PM_METRY_UnRegisterClassFunc(uint32_t classId, uintptr_t handle)
{
    if (Library *library = Open(handle)) {
        library->classes.erase(classId);
    }
}

uint32_t PM_METRY_AddObjectFunc(uint32_t zero, uint32_t classId, uint32_t objectId, uintptr_t library)
{
    // The object number is not used; the object goes under the empty name.
    return AddObject(FindClass("PM_METRY_AddObjectFunc", library, classId), {});
}

uint32_t PM_METRY_AddAttributeFunc(uint32_t zero, uint32_t classId, uint32_t objectId, uint32_t attributeId,
                                   uintptr_t library)
{
    return AddAttribute(FindClass("PM_METRY_AddAttributeFunc", library, classId), {}, attributeId);
}

uint32_t PM_METRY_AddObjectFuncEx(uint32_t zero, uint32_t classId, const PM_METRY_NAME *object, uintptr_t library)
{
    return AddObject(FindClass("PM_METRY_AddObjectFuncEx", library, classId), NameOf(object));
}

uint32_t PM_METRY_AddAttributeFuncEx(uint32_t zero, uint32_t classId, const PM_METRY_NAME *object,
                                     const PM_METRY_ATTRIBUTE *attribute, uintptr_t library)
{
    Class *found = FindClass("PM_METRY_AddAttributeFuncEx", library, classId);
    return AddAttribute(found, NameOf(object), attribute->id);
}

uint32_t PM_METRY_DeleteObjectFuncEx(uint32_t zero, uint32_t classId, const PM_METRY_NAME *object, uintptr_t library)
{
    Class *found = FindClass("PM_METRY_DeleteObjectFuncEx", library, classId);
    // The attributes go with the object, and deleting it a second time gives FAILED.
    return found == nullptr || found->objects.erase(NameOf(object)) == 0 ? FAILED : 0;
}
