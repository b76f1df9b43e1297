// Two devices that share M-LAGs, and the component between them that knows the links of both.

#pragma once

#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "lab.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_bas_dfs_buffer.h"
#include "mlag/arp_bas_dfs_common.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_vr.h"

namespace lab {

/// One of the two: hosts of VLAN 10 sit behind M-LAG port 101, behind the peer link 102, or behind port 103 alone.
struct MlagDevice : Device {
    static constexpr uint16_t VLAN = 10;
    static constexpr uint32_t MLAG = 1, MLAG_PORT = 101, PEER_LINK = 102, OWN_PORT = 103, GROUP = 7;

    MlagDevice(const std::string &ip, const std::string &mac, Plan plan = {})
        : Device(WithDfs(std::move(plan))), address{ip, mac}
    {
        vlanIf = AddInterface({.address = ip + "/16", .mac = mac, .phyType = ARP_IF_VLANIF, .ifIndex = 50});
        Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = vlanIf.ifIndex, .vlan = VLAN});
        using settings::ProductItem;
        for (const ProductItem::Item item : {ProductItem::PEER_RATE, ProductItem::HIGHEST_PEER_RATE}) {
            Management().Set(ARP_SETTING_PRODUCT_ITEM, ProductItem{.item = item, .value = 1000});
        }
        for (const uint32_t port : {MLAG_PORT, PEER_LINK, OWN_PORT}) {
            interfaces.JoinVlan(port, VLAN, ARP_PV_FORWARDING);
        }
        Pass(30s);
        Dfs().onMessage = [this](const board::Message &message) { Answer(message); };
    }

    board::Endpoint &Dfs()
    {
        return Peer(Pid(ARP_COMP_TYPE_DFS, process));
    }

    ARP_DFS_CB &Channel()
    {
        return *Run([](ARP_COMP_CB *ctx) { return ARP_DFS_GetDfsCbByVrId(0, ctx); });
    }

    // ---- what the component between the devices does

    /// A message with these records, {type, value} each.
    static board::Bytes Message(uint8_t type, const board::Bytes &records = {}, uint32_t sequence = 0)
    {
        const auto length = static_cast<uint16_t>(ARP_DFS_HEAD + records.size());
        return Wire().U16(length).U8(0).U8(type).U32(0).U32(0).U32(sequence).U32(0).Raw(records);
    }

    void Tell(const board::Bytes &message)
    {
        Dfs().Send(ARP_MSG_IID(ARP_SUBINTF_DFS), message);
    }

    Wire MlagRecord(uint16_t type = 2) const
    {
        Wire record;
        record.U16(type).U16(20).U32(0).U32(MLAG_PORT).U32(mlag).U32(0).U8(0).U8(localUp);
        record.U8(peerUp && (!other || other->mlag == mlag)).U8(0);
        return record;
    }

    Wire PeerLinkRecord() const
    {
        Wire record;
        record.U16(4).U16(56).U32(0).U32(PEER_LINK).U32(9).U16(0).U8(peerLinkUp).U8(0).Raw(board::Bytes(40));
        return record;
    }

    Wire GroupRecord() const
    {
        Wire record;
        record.U16(0).U16(28).U32(0).U32(GROUP).U32(0).U16(0).U16(isPair).U32(0).U32(0).U16(mtu).U16(0);
        return record;
    }

    /// Tells it that a link changed.
    void SetLinks(bool local, bool peer)
    {
        localUp = local;
        peerUp = peer;
        Tell(Message(ARP_DFS_MSG_REAL, MlagRecord()));
        board::Run();
    }

    /// Tells in one message that the link here failed, and that it is as before.
    void Flicker()
    {
        const bool wasUp = std::exchange(localUp, false);
        Wire records = MlagRecord();
        localUp = wasUp;
        Tell(Message(ARP_DFS_MSG_REAL, records.Raw(MlagRecord())));
        board::Run();
    }

    /// The M-LAG has another number here. It is one with the other device's while both have the same.
    void SetMlag(uint32_t number)
    {
        constexpr uint16_t GONE = 3;
        Wire records = MlagRecord(GONE);
        mlag = number;
        Tell(Message(ARP_DFS_MSG_REAL, records.Raw(MlagRecord())));
        other->Tell(Message(ARP_DFS_MSG_REAL, other->MlagRecord()));
        board::Run();
    }

    void SetPeerLink(bool up)
    {
        peerLinkUp = up;
        Tell(Message(ARP_DFS_MSG_REAL, PeerLinkRecord()));
        board::Run();
    }

    void SetPair(bool on)
    {
        isPair = on;
        Tell(Message(ARP_DFS_MSG_REAL, GroupRecord()));
        board::Run();
    }

    void Answer(const board::Message &message)
    {
        if (!answers) {
            return;
        }
        WireReader told(message.bytes.data(), message.bytes.size());
        const uint8_t type = told.U8(ARP_MSG_AT_TYPE);
        if (told.U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK) {
            isOpen |= type == ARP_DFS_MSG_REGISTER;
            return;
        }
        board::Bytes ack = message.bytes;
        ack[ARP_MSG_AT_FLAG] |= ARP_MSG_FLAG_ACK;
        Tell(ack);
        if (type == ARP_DFS_MSG_SEQ_ERR) {
            TellMlags();
        } else if (type == ARP_DFS_MSG_SUBSCRIBE) {
            switch (told.U16(ARP_DFS_HEAD)) {
            case 0:
                Tell(Message(ARP_DFS_MSG_REAL, GroupRecord()));
                break;
            case 1:
                TellMlags();
                break;
            case 2:
                Tell(Message(ARP_DFS_MSG_REAL, PeerLinkRecord()));
                break;
            }
        } else if (type == ARP_DFS_MSG_DATA && other) {
            relayed++;
            if (loses > 0) {
                loses--;
            } else {
                other->Tell(message.bytes);
            }
        }
    }

    void TellMlags()
    {
        sequence += 100;
        Tell(Message(ARP_DFS_MSG_BATCH_BEGIN, Wire().U16(2).U16(0), sequence));
        Tell(Message(ARP_DFS_MSG_BATCH, MlagRecord(), sequence + skips));
        Tell(Message(ARP_DFS_MSG_BATCH_END, Wire().U16(2).U16(0), sequence + 1));
        skips = 0;
    }

    /// The component speaks to this board now and knows what it told the other one.
    void TakeStateOf(const MlagDevice &board)
    {
        mlag = board.mlag;
        localUp = board.localUp;
        peerUp = board.peerUp;
        peerLinkUp = board.peerLinkUp;
        isPair = board.isPair;
        sequence = board.sequence;
    }

    /// Opens the channel: all that follows is the component's to ask for.
    void Open()
    {
        isOpen = false;
        Tell(Message(ARP_DFS_MSG_REGISTER));
        board::Run();
    }

    // ---- hosts

    void Hear(uint32_t port, const Packet &packet)
    {
        board::Packet &buffer = vlanIf.Queue(packet);
        buffer.Common().vlanOrBdId = VLAN;
        buffer.info[MBUF_INFO_LINK].U32(20, port);  // the port in its only record
        board::Run();
    }

    /// Where the table has a host: "101", "peer link", or "none".
    std::string Place(const Host &host)
    {
        const ARP_TBL_ENTRY *entry = Entry(host.ip);
        if (!entry || entry->ArpStatusFlag == ARP_TBL_STATUS_FAKE || entry->MacAddr != Mac(host.mac)) {
            return "none";
        }
        return entry->WorkIfIndex == PEER_LINK ? "peer link" : std::to_string(entry->WorkIfIndex);
    }

    const Host address;
    Port vlanIf{*this, 0};
    MlagDevice *other = nullptr;
    uint32_t process = 1;  // of the component between the devices
    bool isOpen = false;   // the board has answered
    bool answers = true, localUp = true, peerUp = true, peerLinkUp = true, isPair = true;
    uint32_t mlag = MLAG;
    uint16_t mtu = 1500;
    uint32_t skips = 0;  // numbers left out in the next batch
    int loses = 0;       // so many messages to the M-LAG peer get lost
    int relayed = 0;
    uint32_t sequence = 0;

private:
    static Plan WithDfs(Plan plan)
    {
        plan.partners.push_back(ARP_COMP_TYPE_DFS);
        return plan;
    }
};

/// How the M-LAG's port belongs to the bridge domain.
enum DomainKind {
    SUB_INTERFACE,
    SUB_INTERFACE_AND_VNI,  // and each device has a number of its own for the domain
    BOUND_VLAN
};

struct DomainDevice : MlagDevice {
    static constexpr uint32_t SUB = 201, VNI = 5010;
    static constexpr uint16_t TAG = 20;

    DomainDevice(DomainKind kind, const std::string &number, uint32_t bd, Plan plan = {})
        : MlagDevice("192.0.2." + number, "02:00:00:00:00:0" + number, std::move(plan)),
          kind(kind),
          bd(kind == SUB_INTERFACE_AND_VNI ? bd : 10),
          member(kind == BOUND_VLAN ? MLAG_PORT : SUB),
          ip("198.51.100." + number)
    {
        gateway = AddInterface({.address = ip + "/24", .mac = address.mac, .phyType = ARP_IF_VBDIF, .ifIndex = 60});
        Management().Create(ARP_SETTING_DOMAIN_GATEWAY,
                            settings::DomainGateway{.ifIndex = gateway.ifIndex, .domain = this->bd});
        Pass(1s);
        if (kind == BOUND_VLAN) {
            interfaces.JoinVlan(PEER_LINK, TAG, ARP_PV_FORWARDING);
        } else {
            host::Interface sub = {.address = "", .ifIndex = SUB};
            sub.mainIfIndex = MLAG_PORT;
            sub.outerVlan = TAG;
            host::Device::AddInterface(sub);
        }
        Management().Create(membershipClass, Membership());
        if (kind == SUB_INTERFACE_AND_VNI) {
            Management().Create(ARP_SETTING_DOMAIN_VNI, settings::DomainVni{.domain = this->bd, .vni = VNI});
            Management().Set(ARP_SETTING_PRODUCT_ITEM,
                             settings::ProductItem{.item = settings::ProductItem::SAYS_DOMAINS_BY_VNI});
        }
        Pass(1s);
        SetMember(true);
    }

    /// Takes the port, or its VLAN, out of the bridge domain and back.
    void Leave()
    {
        Management().Delete(membershipClass, Membership());
    }

    void Join()
    {
        int attempts = 10;  // a board without memory refuses it, and the management sets it again
        while (Management().Create(membershipClass, Membership()) != 0) {
            ASSERT_GT(--attempts, 0);
        }
        SetMember(true);
    }

    /// The interface manager tells of the link to the M-LAG.
    void SetMember(bool up)
    {
        if (kind == BOUND_VLAN) {
            interfaces.JoinVlan(MLAG_PORT, TAG, up ? ARP_PV_FORWARDING : ARP_PV_DOWN);
        } else {
            interfaces.SetState(SUB, up);
            interfaces.Set({.ifIndex = SUB}, ARP_IFM_ATTR_PORT_LINK, Wire().U32(up));
        }
        board::Run();
    }

    void HearInDomain(const Host &host)
    {
        HearInDomain(Request(host, ip), member);
    }

    /// A packet from a member of the bridge domain, or over the peer link, which carries no tags of it.
    void HearInDomain(const Packet &packet, uint32_t port)
    {
        board::Packet &buffer = gateway.Queue(packet);
        buffer.Common().vlanOrBdId = bd;
        buffer.Common().linkKind = ARP_LINK_KIND_BD;
        buffer.info[MBUF_INFO_LINK].U32(20, port == PEER_LINK ? PEER_LINK : MLAG_PORT);
        if (port != PEER_LINK) {
            buffer.AddLink(TAG_LINK, 16, board::Record().U16(4, TAG).U32(8, port));
        }
        board::Run();
    }

    std::string Find(const Host &host)
    {
        const std::string place = Place(host);
        return place == std::to_string(member) ? "M-LAG" : place;
    }

    board::Record Membership() const
    {
        return kind == BOUND_VLAN ? board::Record(14).U32(4, bd).U16(8, TAG) : board::Record(13).U32(0, SUB).U32(8, bd);
    }

    const DomainKind kind;
    const uint32_t membershipClass = kind == BOUND_VLAN ? ARP_SETTING_DOMAIN_VLAN : ARP_SETTING_DOMAIN_MEMBER;
    const uint32_t bd, member;
    const std::string ip;
    Port gateway{*this, 0};
};

/// Both, as a pair.
struct Pair : testing::Test {
    MlagDevice left{"192.0.2.1", "02:00:00:00:00:01"};
    MlagDevice right{"192.0.2.2", "02:00:00:00:00:02", {.place = {.pid = 0x08590011, .cid = 0x08590012}}};
    const Host host{"192.0.2.7", "02:00:00:00:00:07"}, lone{"192.0.2.8", "02:00:00:00:00:08"};

    Pair()
    {
        left.other = &right;
        right.other = &left;
        left.Open();
        right.Open();
        Device::Pass(10s);
    }

    void ExpectCleanEnd()
    {
        left.ExpectCleanEnd();
        right.ExpectCleanEnd();
    }
};

}  // namespace lab
