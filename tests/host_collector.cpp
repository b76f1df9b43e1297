#include "host_collector.h"

#include "frame/text.h"
#include "overlay/arp_bas_vstm_msg.h"

using namespace lab;

HostCollector::HostCollector(Device &device, uint32_t pid) : endpoint(device.Peer(pid))
{
    endpoint.onMessage = [this](const board::Message &message) {
        for (int i = arrivals(); i > 0; i--) {
            Take(message);
        }
    };
}

std::string HostCollector::Name(uint32_t ip, uint32_t vrfIndex)
{
    return ARP_IpText(ip).text + (vrfIndex ? " in " + std::to_string(vrfIndex) : "");
}

void HostCollector::Start()
{
    endpoint.Return();
    board::Run();
    Send(ARP_VSTM_MSG_COLLECT_PRODUCER);
    Device::Pass(1s);
}

void HostCollector::Repeat()
{
    if (!isAnswered) {
        Start();
        RequestSmoothing();
    }
}

void HostCollector::Crash()
{
    endpoint.Leave();
    hosts.clear();
    stale.clear();
    board::Run();
}

void HostCollector::RequestSmoothing()
{
    Send(ARP_VSTM_MSG_SMOOTH_REQUEST);
}

void HostCollector::RequestVerification()
{
    Send(ARP_VSTM_MSG_VERIFY_REQUEST);
}

void HostCollector::Send(uint8_t type, uint8_t flags, uint16_t result)
{
    Wire block;
    block.U16(ARP_VSTM_MSG_HEAD::SIZE).U8(flags).U8(type).U32(0).U16(7).U16(result).U32(0).U32(0);
    for (int i = arrivals(); i > 0; i--) {
        endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_VSTM), block);
    }
}

std::string HostCollector::Known() const
{
    std::string known;
    for (const auto &host : hosts) {
        known += (known.empty() ? "" : " ") + host.first.substr(host.first.rfind('.'));
    }
    return known;
}

void HostCollector::Take(const board::Message &message)
{
    WireReader block(message.bytes.data(), message.bytes.size());
    const ARP_VSTM_MSG_HEAD head = ARP_VSTM_ReadHead(block);
    const bool isOurs = head.type >= ARP_VSTM_MSG_BATCH_ADD_PRODUCER_BEGIN && head.type < ARP_VSTM_MSG_APPLY_SERVICE;
    if (message.SubInterface() != ARP_SUBINTF_VSTM || (head.flag & ARP_MSG_FLAG_ACK) || !isOurs) {
        return;
    }
    ASSERT_EQ(head.length, message.bytes.size());
    notes.push_back({head.type, head.sequence, (head.length - ARP_VSTM_MSG_HEAD::SIZE) / ARP_VSTM_HOST_ITEM});
    switch (head.type) {
    case ARP_VSTM_MSG_PRODUCER_REAL_UPDATE:
        if (IsNext(nextReal, head.sequence)) {
            TakeHosts(block);
        }
        return;
    case ARP_VSTM_MSG_PRODUCER_BATCH_UPDATE:
        if (IsNext(nextBatch, head.sequence)) {
            TakeHosts(block);
        }
        return;
    case ARP_VSTM_MSG_PRODUCER_BATCH_BEGIN:
        isAnswered = true;
        stale = hosts;
        nextBatch = 1;
        break;
    case ARP_VSTM_MSG_PRODUCER_BATCH_END:
        if (head.sequence != nextBatch - 1) {
            IsNext(nextBatch, head.sequence + 1);
            return;
        }
        for (const auto &host : std::exchange(stale, {})) {
            hosts.erase(host.first);
        }
        nextReal = 1;
        break;
    case ARP_VSTM_MSG_BATCH_ADD_PRODUCER_END:
        nextReal = nextBatch = 1;
        break;
    }
    if (answers) {
        Send(head.type, ARP_MSG_FLAG_ACK);
        if (head.type == ARP_VSTM_MSG_BATCH_ADD_PRODUCER_END) {
            RequestSmoothing();
        }
    }
}

bool HostCollector::IsNext(uint32_t &expected, uint32_t number)
{
    if (number == expected) {
        expected++;
        return true;
    }
    gaps++;
    if (answers) {
        Send(ARP_VSTM_MSG_NOTIFY);
        RequestSmoothing();
    }
    return false;
}

void HostCollector::TakeHosts(WireReader block)
{
    for (WireItems items(block.From(ARP_VSTM_MSG_HEAD::SIZE)); items.Next();) {
        const std::string ip = Name(items.value.U32(ARP_VSTM_HOST_AT_IP), items.value.U32(ARP_VSTM_HOST_AT_VRF));
        const uint8_t *value = items.value.Data();
        const bool isTold = items.type == ARP_VSTM_TLV_PRODUCER_HOST_UPDATE;
        ASSERT_EQ(items.value.Length(), ARP_VSTM_HOST_VALUE);
        ASSERT_TRUE(isTold || items.type == ARP_VSTM_TLV_PRODUCER_HOST_DELETE);
        stale.erase(ip);
        if (isTold) {
            hosts[ip].assign(value, value + ARP_VSTM_HOST_VALUE);
        } else {
            hosts.erase(ip);
        }
    }
}

std::ostream &operator<<(std::ostream &out, const HostCollector::Note &note)
{
    return out << "type " << int{note.type} << " number " << note.number << " with " << note.hosts << " hosts";
}
