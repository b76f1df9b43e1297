#include "user_manager.h"

#include "frame/message.h"
#include "frame/text.h"

namespace lab {

namespace {

enum Type : uint8_t {
    PRODUCER = 0,
    SERVE = 1,
    LEAVE = 2,
    PUSH_BEGIN = 3,
    PUSH_BATCH = 4,
    PUSH_END = 5,
    GAP = 6,
    CHANGE = 7,
    NOTIFY = 8,
    CONSUMER = 11,
};

enum Notice : uint16_t {
    ASSOCIATE = 1,
    DEASSOCIATE = 2,
    SMOOTH = 3,
    BEGIN = 4,
    END = 5,
    VERIFY = 6,
    VERIFY_BEGIN = 7,
    VERIFY_END = 8
};

Wire NoticeItem(uint16_t notice, uint32_t ip = 0)
{
    Wire item = Wire().U16(14).U16(28).U16(notice).U16(0).U32(ip);
    item.resize(32);
    return item;
}

}  // namespace

UserManager::UserManager(Device &device, uint32_t pid) : endpoint(device.Peer(pid))
{
    endpoint.onMessage = [this](const board::Message &message) {
        for (int i = arrivals(); i > 0; i--) {
            Take(message);
        }
    };
}

void UserManager::Send(uint8_t type, uint32_t number, const board::Bytes &items, uint8_t flags)
{
    Wire message;
    message.U16(static_cast<uint16_t>(12 + items.size())).U8(flags).U8(type).U32(0).U32(number).Raw(items);
    for (int i = arrivals(); i > 0; i--) {
        endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_EUM), message);
    }
}

void UserManager::Ask(uint8_t type, uint32_t number, const board::Bytes &items)
{
    std::erase_if(unanswered,
                  [&](const Question &question) { return question.type == type && question.items == items; });
    unanswered.push_back({type, number, items});
    Send(type, number, items);
}

void UserManager::Start()
{
    endpoint.Return();
    board::Run();
    Ask(PRODUCER);
    Ask(CONSUMER);
    for (const auto &[service, on] : services) {
        if (on) {
            Ask(SERVE, 0, Wire().U16(service.first).U16(8).U32(0).U32(service.second));
        }
    }
    Push();
    RequestSmoothing();
}

void UserManager::Crash()
{
    endpoint.Leave();
    hosts.clear();
    stale.clear();
    unanswered.clear();
    board::Run();
}

void UserManager::Serve(Service service, uint32_t ifIndex, bool on)
{
    services[{service, ifIndex}] = on;
    std::erase_if(unanswered,
                  [](const Question &question) { return question.type == SERVE || question.type == LEAVE; });
    Ask(on ? SERVE : LEAVE, 0, Wire().U16(service).U16(8).U32(0).U32(ifIndex));
    board::Run();
}

void UserManager::RequestSmoothing()
{
    Ask(NOTIFY, 0, NoticeItem(SMOOTH));
    board::Run();
}

void UserManager::RequestVerification()
{
    Ask(NOTIFY, 0, NoticeItem(VERIFY));
    board::Run();
}

void UserManager::Expel(const std::string &ip)
{
    hosts.erase(ip);
    Send(NOTIFY, 0, NoticeItem(DEASSOCIATE, Ip(ip)));
    board::Run();
}

void UserManager::Push()
{
    uint32_t number = 1;
    lastChange = 0;
    Ask(PUSH_BEGIN, number++);
    for (const Wire &user : users) {
        Send(PUSH_BATCH, number++, user);
    }
    std::erase_if(unanswered, [](const Question &question) { return question.type == PUSH_END; });
    Ask(PUSH_END, number);
    board::Run();
}

void UserManager::Tell(const Wire &item)
{
    Send(CHANGE, ++lastChange, item);
    board::Run();
}

void UserManager::Repeat()
{
    bool pushes = false;
    for (const Question &question : std::vector<Question>(unanswered)) {
        if (question.type == PUSH_BEGIN || question.type == PUSH_END) {
            pushes = true;
        } else {
            Send(question.type, question.number, question.items);
        }
    }
    if (pushes) {
        Push();
    }
    board::Run();
}

/// Answers each host, and keeps those that it lets in.
void UserManager::TakeReport(const board::Message &message)
{
    board::Bytes answer = message.bytes;
    answer[ARP_MSG_AT_FLAG] |= ARP_MSG_FLAG_ACK;
    WireReader report(message.bytes.data(), message.bytes.size());
    size_t at = 12;
    for (WireItems item(report.From(at)); item.Next(); at += 4 + item.value.Length()) {
        ASSERT_EQ(item.type, 14);
        const std::string ip = ARP_IpText(item.value.U32(4)).text;
        const bool enters = item.value.U16(0) == ASSOCIATE && admits(ip);
        stale.erase(ip);
        if (enters) {
            hosts.insert(ip);
            interfaceOf[ip] = item.value.U32(16);
        } else {
            hosts.erase(ip);
        }
        answer[at + 29] = enters;
    }
    ASSERT_EQ(at, message.bytes.size());
    if (answers) {
        for (int i = arrivals(); i > 0; i--) {
            endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_EUM), answer);
        }
    }
}

void UserManager::Take(const board::Message &message)
{
    WireReader read(message.bytes.data(), message.bytes.size());
    ASSERT_EQ(read.U16(0), message.bytes.size());
    const uint8_t type = read.U8(3);
    const auto isAnswered = [&](const Question &question) {
        return question.type == type && question.number == read.U32(8) &&
               std::equal(question.items.begin(), question.items.end(), message.bytes.begin() + 12,
                          message.bytes.end());
    };
    if (read.U8(2) & ARP_MSG_FLAG_ACK) {
        std::erase_if(unanswered, isAnswered);
        return;
    }
    if (type == GAP) {
        gaps++;
        if (answers) {
            Send(GAP, 0, {}, ARP_MSG_FLAG_ACK);
            Push();
        }
        return;
    }
    ASSERT_EQ(type, NOTIFY);
    const uint16_t notice = read.U16(16);
    if (notice == ASSOCIATE || notice == DEASSOCIATE) {
        TakeReport(message);
        return;
    }
    notices.push_back(notice);
    std::erase_if(unanswered, [](const Question &question) { return question.type == NOTIFY; });
    if (notice == BEGIN || notice == VERIFY_BEGIN) {
        stale = hosts;
    } else if (notice == END || notice == VERIFY_END) {
        for (const std::string &ip : std::exchange(stale, {})) {
            hosts.erase(ip);
        }
    }
    if (answers) {
        Send(NOTIFY, 0, NoticeItem(notice), ARP_MSG_FLAG_ACK);
    }
}

}  // namespace lab
