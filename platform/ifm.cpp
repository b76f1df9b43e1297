/*
 * Builds and parses the big-endian messages exchanged with the interface manager. The message
 * carries its own state: the length in its first two bytes is also the place where the next part
 * goes, and the counts behind the head grow with the parts. So a head builder must run first, as
 * Begin resets the length, and bodies then append through Extend. Subscriptions take their room
 * from the caller's `length`, producer messages from DMS_MsgLenGet.
 */
#include "ifm.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "dms.h"

namespace {

constexpr uint32_t HEAD = 20, TLV_HEAD = 4;
constexpr uint32_t MOST = 0xFFFF;  // bytes that a message can tell
constexpr uint8_t ANSWER = 0x80;
constexpr uint32_t FULL = 1, FAILED = 1;

enum Type : uint8_t {
    SERVICE = 1,
    CHANGE_SERVICE = 3,
    DATA = 4,
    SUBSCRIBE = 6,
    UNSUBSCRIBE = 7,
    REAL_TIME_UPDATE = 10,
    REGISTER = 13
};

uint16_t Get16(const uint8_t *at)
{
    return at[0] << 8 | at[1];
}

uint8_t *Put16(uint8_t *at, uint32_t value)
{
    // Keeps the low 16 bits of the value and drops the rest. Put32 relies on this when it passes
    // the whole value for its lower half.
    at[0] = value >> 8;
    at[1] = value;
    return at + 2;
}

uint8_t *Put32(uint8_t *at, uint32_t value)
{
    return Put16(Put16(at, value >> 16), value);
}

uint8_t *PutTlv(uint8_t *at, uint16_t type, uint16_t length, const uint8_t *value)
{
    at = Put16(Put16(at, type), length);
    std::memcpy(at, value, length);
    return at + length;
}

uint8_t *PutTlv(uint8_t *at, const IFM_ITEM &item)
{
    return PutTlv(at, item.type, item.length, item.value);
}

/// Writes the head, and gives the place of what follows.
uint8_t *Begin(ZEL_MSG *message, Type type, uint32_t more, uint32_t id = 0, uint32_t number = 0, uint8_t flags = 0)
{
    // The length counts the head and `more`, the fixed bytes that the caller writes next. Bytes 12
    // to 19 are not written here.
    Put16(message, HEAD + more);
    message[2] = flags;
    message[3] = type;
    Put32(Put32(message + 4, id), number);
    return message + HEAD;
}

/// Lengthens a message, and gives the place of the new bytes, or null when it has no room for them.
uint8_t *Extend(ZEL_MSG *message, uint32_t room, uint32_t more)
{
    // With 24 bytes used, room for 100 and 12 more wanted, the length becomes 36 and the result
    // points at byte 24. If it doesn't fit, the message is unchanged. The limit of MOST keeps the
    // sum within the 16-bit length field.
    const uint32_t length = Get16(message);
    if (length + more > std::min(room, MOST)) {
        return nullptr;
    }
    Put16(message, length + more);
    return message + length;
}

void BeginSubscription(Type type, const IFM_ATTRIBUTE *attributes, uint32_t count, ZEL_MSG *message, uint32_t length)
{
    uint8_t *at = Begin(message, type, 4);
    Put16(at, count);
    Put16(at + 2, 0);
    // Room for all attributes is taken at once, 4 bytes each. They have to be in place before the
    // first key, because the parser reads them in that order.
    at = Extend(message, length, count * sizeof(IFM_ATTRIBUTE));
    ZEL_Assert(__FILE__, __LINE__, at != nullptr);
    for (uint32_t i = 0; at != nullptr && i < count; ++i) {
        at = Put16(Put16(at, attributes[i].id), 0);
    }
}

void AddKey(const IFM_KEY &key, ZEL_MSG *message, uint32_t length)
{
    // A key longer than its value array is turned down before anything is copied from it. The key
    // count at byte 22 rises only after the key has been written.
    const bool isKey = key.keyLength <= sizeof key.value;
    uint8_t *at = isKey ? Extend(message, length, TLV_HEAD + key.keyLength) : nullptr;
    ZEL_Assert(__FILE__, __LINE__, at != nullptr);
    if (at != nullptr) {
        PutTlv(at, key.keyType, key.keyLength, key.value);
        Put16(message + HEAD + 2, Get16(message + HEAD + 2) + 1);
    }
}

/// Adds {u32 interface index, item} and counts it.
uint32_t AddBlock(ZEL_MSG *message, uint32_t ifIndex, const IFM_ITEM &item)
{
    // An item of 4 bytes takes 12: the interface index, the item's type and length, and its value.
    // Length and block count change together or not at all, so a full message can still be sent
    // with the blocks it has.
    uint8_t *at = Extend(message, DMS_MsgLenGet(message), 4 + TLV_HEAD + item.length);
    if (at == nullptr) {
        return FULL;
    }
    PutTlv(Put32(at, ifIndex), item);
    Put16(message + HEAD, Get16(message + HEAD) + 1);
    return 0;
}

}  // namespace

// ---- subscriber

void IFM_BuildRegisterMsg(const uint32_t zeros[4], uint32_t six, ZEL_MSG *message, uint32_t length)
{
    Put32(Begin(message, REGISTER, 4), 0);
}

void IFM_BuildSubscribeMsgHead(const uint32_t zeros[4], const IFM_ATTRIBUTE *attributes, uint32_t count,
                               ZEL_MSG *message, uint32_t length)
{
    BeginSubscription(SUBSCRIBE, attributes, count, message, length);
}

void IFM_BuildUnsubscribeMsgHead(const uint32_t zeros[4], const IFM_ATTRIBUTE *attributes, uint32_t count,
                                 ZEL_MSG *message, uint32_t length)
{
    BeginSubscription(UNSUBSCRIBE, attributes, count, message, length);
}

void IFM_BuildSubscribeMsgBody(const IFM_KEY *key, ZEL_MSG *message, uint32_t length, uint32_t zero)
{
    AddKey(*key, message, length);
}

void IFM_BuildUnsubscribeMsgBody(const IFM_KEY *key, ZEL_MSG *message, uint32_t length, uint32_t zero)
{
    AddKey(*key, message, length);
}

uint32_t IFM_ParseUnsubscribeMsg(const ZEL_MSG *message, IFM_UNSUBSCRIBED *result)
{
    // The result points into these vectors, which is why it lasts until the next call; that call
    // resizes them even if it then fails on a cut message.
    static std::vector<IFM_ATTRIBUTE> attributes;
    static std::vector<IFM_ITEM> keys;
    // The outer length is checked first, so that the two length bytes are read only from a message
    // that can hold head and counts. The length told inside may be smaller than the outer one, but
    // not larger.
    const uint32_t length = DMS_MsgLenGet(message) < HEAD + 4 ? 0 : Get16(message);
    if (length < HEAD + 4 || length > DMS_MsgLenGet(message)) {
        return FAILED;
    }
    const uint8_t *at = message + HEAD + 4, *end = message + length;
    attributes.resize(Get16(message + HEAD));
    keys.resize(Get16(message + HEAD + 2));
    for (IFM_ATTRIBUTE &attribute : attributes) {
        if (end - at < 4) {
            return FAILED;
        }
        attribute = {Get16(at), 0};
        at += 4;
    }
    for (IFM_ITEM &key : keys) {
        // The order matters: first that type and length are there to be read, then that the value
        // fits the array, then that its bytes are within the message. One attribute and one key of
        // 4 bytes need 24 + 4 + 8 = 36 bytes.
        if (end - at < 4 || Get16(at + 2) > sizeof key.value || end - at - 4 < Get16(at + 2)) {
            return FAILED;
        }
        // Assigning the whole item clears the value, so the bytes behind a short key are zero and
        // not left from an earlier call.
        key = {Get16(at), Get16(at + 2), {}};
        std::memcpy(key.value, at + 4, key.length);
        at += 4 + key.length;
    }
    const auto count = [](const auto &list) { return static_cast<uint32_t>(list.size()); };
    *result = {count(attributes), attributes.data(), count(keys), keys.data()};
    return 0;
}

// ---- producer

void IFM_BuildAddServiceMsgHead(ZEL_MSG *message, uint32_t collectSequence, uint32_t messageSequence,
                                uint16_t attribute, uint8_t flag1, uint8_t flag2)
{
    // No count follows the flags: the keys simply run to the end of the message.
    uint8_t *at = Put16(Begin(message, SERVICE, 4, collectSequence, messageSequence, ANSWER), attribute);
    at[0] = flag1;
    at[1] = flag2;
}

void IFM_BuildAddDataMsgHead(ZEL_MSG *message, uint32_t collectSequence, uint32_t messageSequence)
{
    // As big-endian bytes 1 << 8 is 0, 0, 1, 0: a block count of 0, one item in each and a result
    // of 0. AddBlock later raises the first two bytes.
    Put32(Begin(message, DATA, 4, collectSequence, messageSequence, ANSWER), 1 << 8);  // no block yet, one item in each
}

void IFM_BuildChangeServiceMsgHead(ZEL_MSG *message, uint32_t transaction, uint32_t messageSequence, uint32_t operation)
{
    Put32(Begin(message, CHANGE_SERVICE, 4, transaction, messageSequence), 1 << 8);
    message[12] = operation;
}

void IFM_BuildRealUpdateMsgHead(ZEL_MSG *message, uint32_t transaction, uint32_t messageSequence)
{
    Begin(message, REAL_TIME_UPDATE, 0, transaction, messageSequence);
}

uint32_t IFM_BuildAddServiceMsgBody(ZEL_MSG *message, const IFM_ITEM *key)
{
    uint8_t *at = Extend(message, DMS_MsgLenGet(message), TLV_HEAD + key->length);
    if (at == nullptr) {
        return FULL;
    }
    PutTlv(at, *key);
    return 0;
}

uint32_t IFM_BuildAddDataMsgBody(ZEL_MSG *message, uint32_t ifIndex, const IFM_ITEM *item)
{
    return AddBlock(message, ifIndex, *item);
}

uint32_t IFM_BuildChangeServiceMsgBody(ZEL_MSG *message, uint32_t ifIndex, const IFM_ITEM *item)
{
    return AddBlock(message, ifIndex, *item);
}

uint32_t IFM_BuildRealUpdateMsgBody(ZEL_MSG *message, const IFM_ITEM *key, uint32_t ifIndex, const IFM_ITEM *item)
{
    // Key, index and item are reserved in one step, so a record is never cut in half. With 4-byte
    // values that is 8 + 4 + 8 = 20 bytes. Records aren't counted.
    uint8_t *at = Extend(message, DMS_MsgLenGet(message), TLV_HEAD + key->length + 4 + TLV_HEAD + item->length);
    if (at == nullptr) {
        return FULL;
    }
    PutTlv(Put32(PutTlv(at, *key), ifIndex), *item);
    return 0;
}

void IFM_BuildProgress(ZEL_MSG *message, uint8_t mark)
{
    // Touches nothing but this byte, so the mark can be set after the bodies, once it is known
    // whether more messages follow.
    message[13] = mark;
}
