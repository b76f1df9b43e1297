/*
 * Plays a peer that tells the device under test about hosts over one message endpoint. A subscribe
 * or verify request is answered and opens a batch; the device's acknowledgement of the begin
 * message releases the hosts, and that of the end message closes the batch. The batch state and
 * the last update number, shared by these steps, decide which acknowledgement still counts. Later
 * changes to the host map go out as single updates, and only while the device is subscribed.
 */
#include "host_distributor.h"

#include "overlay/arp_bas_vstm_msg.h"

using namespace lab;

HostDistributor::HostDistributor(Device &device, uint32_t pid) : endpoint(device.Peer(pid))
{
    endpoint.onMessage = [this](const board::Message &message) {
        // The count is read once per message: 2 hands the same message over twice, 0 loses it.
        for (int i = arrivals(); i > 0; i--) {
            Take(message);
        }
    };
}

Wire HostDistributor::OutPath(uint8_t kind)
{
    // The 9 counts the bytes behind type and length: 4 + 2 + 2 + 1.
    return Wire().U16(ARP_VSTM_TLV_OUT_PATH).U16(9).U32(0).U16(0).U16(0).U8(kind);
}

Wire HostDistributor::Item(uint16_t type, const std::string &ip, const Told &told)
{
    Wire next;
    // Length tells the families apart: 16 bytes in hexadecimal are 32 characters, while dotted
    // IPv4 has at most 15.
    const bool isIpv6 = told.vtep.size() == 32;
    for (size_t i = 0; isIpv6 && i < told.vtep.size(); i += 2) {
        next.U8(static_cast<uint8_t>(std::stoul(told.vtep.substr(i, 2), nullptr, 16)));
    }
    if (!isIpv6) {
        next.U32(Ip(told.vtep));
    }
    next.resize(16);
    const ARP_MAC mac = Mac(told.mac);
    Wire item;
    // Only the inner paths count towards the length; those in `behind` follow as an item of their
    // own, announced by the 0 or 1 after the MAC.
    item.U16(type).U16(static_cast<uint16_t>(ARP_VSTM_HOST_VALUE + told.inner.size()));
    item.U32(0).U32(told.vni).U32(Ip(ip)).U32(0).Raw({mac.byte, mac.byte + 6}).U16(!told.behind.empty());
    item.U32(0).U8(told.kind).U8(isIpv6 ? 16 : 4).U16(0).U32(told.bdId).U32(0).U8(told.learnt).U8(1).U16(0).U32(0);
    item.Raw(next).U16(0).U16(0).U32(0).Raw(told.inner);
    return item.Raw(told.behind);
}

void HostDistributor::Send(uint8_t type, uint32_t number, const board::Bytes &items)
{
    Wire block;
    // The 40 is this head of 20 bytes plus the extended head, 4 + 16.
    block.U16(static_cast<uint16_t>(40 + items.size())).U8(0).U8(type).U32(0).U32(0).U32(number).U16(0).U16(1);
    block.U16(ARP_VSTM_TLV_EXT_HEAD).U16(16).U32(0).U32(0).U32(0).U32(0).Raw(items);
    for (int i = arrivals(); i > 0; i--) {
        endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_VSTM), block);
    }
}

void HostDistributor::SendChange(uint16_t itemType, const std::string &ip, const Told &told)
{
    // The number rises only with a message that goes out, so the device sees no gap.
    if (isSubscribed) {
        Send(ARP_VSTM_MSG_REAL_UPDATE, ++real, Item(itemType, ip, told));
    }
    board::Run();
}

void HostDistributor::Tell(const std::string &ip, const Told &told)
{
    hosts[ip] = told;
    SendChange(ARP_VSTM_TLV_HOST_UPDATE, ip, told);
}

void HostDistributor::Withdraw(const std::string &ip)
{
    // Copied before the erasure because the delete item carries the whole host; an unknown address
    // throws here.
    const Told told = hosts.at(ip);
    hosts.erase(ip);
    SendChange(ARP_VSTM_TLV_HOST_DELETE, ip, told);
}

void HostDistributor::Crash()
{
    endpoint.Leave();
    board::Run();
}

void HostDistributor::Start()
{
    isSubscribed = false;
    batch = IDLE;
    real = update = 0;
    endpoint.Return();
    board::Run();
}

void HostDistributor::BeginBatch()
{
    batch = BEGINS;
    Send(ARP_VSTM_MSG_BATCH_BEGIN, update);
}

void HostDistributor::SendAll()
{
    Wire items;
    int inUpdate = 0;
    const auto send = [&] {
        if (inUpdate != 0) {
            // With two hosts an update, five hosts leave as 2, 2 and 1; the call after the loop
            // sends the odd one.
            Send(ARP_VSTM_MSG_BATCH_UPDATE, ++update, std::exchange(items, {}));
            inUpdate = 0;
        }
    };
    for (const auto &[ip, told] : hosts) {
        items.Raw(Item(ARP_VSTM_TLV_HOST_UPDATE, ip, told));
        if (++inUpdate == hostsAnUpdate) {
            send();
        }
    }
    send();
    batch = ENDS;
    Send(ARP_VSTM_MSG_BATCH_END, update);
}

void HostDistributor::Repeat()
{
    if (batch != IDLE) {
        Send(batch == BEGINS ? ARP_VSTM_MSG_BATCH_BEGIN : ARP_VSTM_MSG_BATCH_END, update);
    }
    board::Run();
}

void HostDistributor::Answer(const board::Message &request)
{
    board::Bytes answer = request.bytes;
    answer[ARP_MSG_AT_FLAG] |= ARP_MSG_FLAG_ACK;
    if (answer[ARP_MSG_AT_TYPE] == ARP_VSTM_MSG_APPLY_SERVICE) {
        // Byte 21 is the low byte of the first item's type, right behind the head of 20 bytes.
        answer[21] = ARP_VSTM_TLV_APPLY_SERVICE_ACK;
    }
    for (int i = arrivals(); i > 0; i--) {
        endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_VSTM), answer);
    }
}

void HostDistributor::Take(const board::Message &message)
{
    WireReader block(message.bytes.data(), message.bytes.size());
    const ARP_VSTM_MSG_HEAD head = ARP_VSTM_ReadHead(block);
    ASSERT_EQ(head.length, message.bytes.size());
    ASSERT_EQ(message.receiveId, ARP_MSG_IID(ARP_SUBINTF_VSTM));
    const bool isAnswer = (head.flag & ARP_MSG_FLAG_ACK) != 0;
    // Noted before the check for silence, so tests also see messages that get no reaction.
    types.push_back(head.type + (isAnswer ? 100 : 0));
    if (silent.contains(types.back())) {
        return;
    }
    if (isAnswer) {
        // A second acknowledgement of the same begin finds ENDS and sends nothing again.
        if (head.type == ARP_VSTM_MSG_BATCH_BEGIN && batch == BEGINS) {
            SendAll();
        } else if (head.type == ARP_VSTM_MSG_BATCH_END && batch == ENDS) {
            batch = IDLE;
        }
        return;
    }
    Answer(message);
    if (head.type == ARP_VSTM_MSG_SUBSCRIBE || head.type == ARP_VSTM_MSG_VERIFY_REQUEST) {
        isSubscribed = true;
        BeginBatch();
    } else if (head.type == ARP_VSTM_MSG_UNSUBSCRIBE) {
        isSubscribed = false;
        batch = IDLE;
    }
}

std::unique_ptr<HostDistributor> DistributeToo(HostCollector &collector, Device &device)
{
    // Fetched before the distributor is made, since its constructor installs a handler of its own.
    const auto collect = collector.endpoint.onMessage;
    auto distributor = std::make_unique<HostDistributor>(device);
    const auto distribute = distributor->endpoint.onMessage;
    collector.endpoint.onMessage = [=](const board::Message &message) {
        const uint8_t type = message.bytes.at(ARP_MSG_AT_TYPE);
        const bool isCollection = type >= ARP_VSTM_MSG_BATCH_ADD_PRODUCER_BEGIN && type < ARP_VSTM_MSG_APPLY_SERVICE;
        (isCollection ? collect : distribute)(message);
    };
    return distributor;
}
