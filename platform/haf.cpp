/*
 * Hands a component its role messages and answers the calls it makes about them. The service
 * methods and the subscription code build a RoleMessage that travels attached to a delivered
 * message, and the getters take it out again through Read, each accepting one code. Service
 * methods go through Tell, which also runs the board, whereas subscriptions and peer changes only
 * queue. Both sides share the set of subscribed partners: HAF_Subscribe fills it, and the
 * peer-change handler consults it.
 */
#include "haf.h"

#include "haf_board.h"

namespace {

constexpr uint32_t FAILED = 1;
constexpr uint32_t ROLE_MESSAGE = 32;  // receive id
constexpr uint32_t AVAILABLE = 0, GONE = 1;

enum Code : uint8_t {
    START_WORK = 8,
    BECOME_PRIMARY = 9,
    STOP_PRIMARY = 10,
    NEW_STANDBY = 11,
    STANDBY_READY = 12,
    STANDBY_GONE = 13,
    PARTNER_STATUS = 16,
    STOP_WORK = 22
};

/// What a role message carries beside its code.
struct RoleMessage {
    Code code;
    uint16_t role = 0;
    uint32_t standby = 0;
    HAF_PARTNER partner{};
};

void Queue(board::Instance &instance, const RoleMessage &content)
{
    // The bytes spell the code as a big-endian number, so START_WORK is 0, 0, 0, 8. The getters
    // don't parse them but work from the attachment.
    instance.Deliver({.receiveId = ROLE_MESSAGE, .bytes = {0, 0, 0, content.code}, .attached = content});
}

void Tell(board::Instance &instance, const RoleMessage &content)
{
    Queue(instance, content);
    board::Run();
}

RoleMessage StatusOf(uint32_t pid, bool isThere, uint32_t reason = 0)
{
    return {.code = PARTNER_STATUS, .partner = {.pid = pid, .status = isThere ? AVAILABLE : GONE, .reason = reason}};
}

/// Null when the message is no role message with this code.
const RoleMessage *Read(const char *call, const ZEL_MSG *message, Code code)
{
    // The pointer form of any_cast gives null for an attachment of another type, so a foreign
    // message ends as a failed getter and not as an exception. Refused comes first in the
    // condition and so is asked even when the message doesn't fit.
    const auto *content = message == nullptr ? nullptr : std::any_cast<RoleMessage>(&board::Attachment(message));
    return board::Refused(call) || content == nullptr || content->code != code ? nullptr : content;
}

board::Availability &Here()
{
    return board::Here().Part<board::Availability>();
}

}  // namespace

namespace board {

Availability::Availability(Instance &instance) : instance(instance)
{
    // Peers outside the set are passed over in silence. The message is queued without running the
    // board.
    instance.AtPeerChange([this](const Endpoint &peer) {
        if (subscribed.contains(peer.Id())) {
            Queue(this->instance, StatusOf(peer.Id(), peer.IsThere()));
        }
    });
    instance.AtDestruction([this](std::vector<std::string> &) { subscribed.clear(); });
}

void Availability::StartWork(Role role)
{
    Tell(instance, {.code = START_WORK, .role = role});
}

void Availability::BecomePrimary()
{
    Tell(instance, {.code = BECOME_PRIMARY});
}

void Availability::StopPrimary()
{
    Tell(instance, {.code = STOP_PRIMARY});
}

void Availability::NewStandby(uint32_t cid)
{
    Tell(instance, {.code = NEW_STANDBY, .standby = cid});
}

void Availability::StandbyReady()
{
    Tell(instance, {.code = STANDBY_READY});
}

void Availability::StandbyGone()
{
    Tell(instance, {.code = STANDBY_GONE});
}

void Availability::StopWork()
{
    Tell(instance, {.code = STOP_WORK});
}

void Availability::TellPartner(uint32_t pid, bool isThere, uint32_t reason)
{
    // Goes out whether or not the component has subscribed to this partner, and leaves the set as
    // it is.
    Tell(instance, StatusOf(pid, isThere, reason));
}

}  // namespace board

uint32_t HAF_GetHaRole(const ZEL_MSG *message, uint16_t *role)
{
    // Any message but START_WORK fails here, and then `*role` keeps its old value. The other
    // getters treat their results alike.
    const RoleMessage *content = Read("HAF_GetHaRole", message, START_WORK);
    if (content == nullptr) {
        return FAILED;
    }
    *role = content->role;
    return 0;
}

uint32_t HAF_GetBackupCompCid(const ZEL_MSG *message, uint32_t *cid)
{
    const RoleMessage *content = Read("HAF_GetBackupCompCid", message, NEW_STANDBY);
    if (content == nullptr) {
        return FAILED;
    }
    *cid = content->standby;
    return 0;
}

uint32_t HAF_GetPartnerInfo(const ZEL_MSG *message, HAF_PARTNER *partner)
{
    const RoleMessage *content = Read("HAF_GetPartnerInfo", message, PARTNER_STATUS);
    if (content == nullptr) {
        return FAILED;
    }
    *partner = content->partner;
    return 0;
}

uint32_t HAF_Subscribe(uint32_t cid, const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids)
{
    if (board::Refused("HAF_Subscribe")) {
        return FAILED;
    }
    // One message is queued for each entry, in the order of `pids`: a partner that is there and
    // then an unknown one give AVAILABLE, then GONE. A repeated pid is held once in the set but
    // reported again.
    for (uint32_t i = 0; i < count; ++i) {
        const board::Endpoint *peer = board::Here().FindPeer(pids[i]);
        Here().subscribed.insert(pids[i]);
        Queue(board::Here(), StatusOf(pids[i], peer != nullptr && peer->IsThere()));
    }
    return 0;
}

uint32_t HAF_UnSubscribe(uint32_t cid, const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids)
{
    if (board::Refused("HAF_UnSubscribe")) {
        return FAILED;
    }
    for (uint32_t i = 0; i < count; ++i) {
        // Erasing a pid that isn't in the set does nothing, so the call still succeeds. Status
        // messages queued earlier are not withdrawn.
        Here().subscribed.erase(pids[i]);
    }
    return 0;
}

uint32_t HAF_SendBackupReady(uint32_t cid)
{
    if (board::Refused("HAF_SendBackupReady")) {
        return FAILED;
    }
    ++Here().readyNotices;
    return 0;
}
