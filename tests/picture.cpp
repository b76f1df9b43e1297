#include "picture.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <sstream>

#include "management/setting_classes.h"
#include "management/query_classes.h"

namespace lab {
namespace {

using Subjects = std::map<std::string, std::set<std::string>>;  // what displays can be asked about
using Words = std::vector<std::string>;

struct Display {
    const char *command;               // words in capitals stand for each of these subjects
    bool isList = false;               // its pages are records, each known by its first line
    std::vector<const char *> fields;  // that count; none: all but COUNTED
};

const Display DISPLAYS[] = {
    {"arplimit-alarm", true},
    {"backup-info", false, {"Register", "RbpNum"}},
    {"bras-bum", true},
    {"bras-group", true},
    {"bras-if", true},
    {"bras-user", true},
    {"bridge-domain BD VR", true},
    {"broadcast-userinfo VNI VR", true},
    {"dfs VR",
     false,
     {"DfsPid", "CompFsmState", "PeerCpuLevel", "CustomerStatus", "ProducerStatus", "DfsSubStatus", "PeerLinkSubStatus",
      "MlagSubStatus", "DfsGroupId", "DfsStatus", "DfsTunnelMtu", "PeerLinkIfIndex", "PeerLinkID", "PeerLinkState",
      "MlagNum"}},
    {"dfs-mlag VR 1", false, {"LocalLinkState", "PeerLinkState"}},
    {"dfs-peer VR"},
    {"dhcp-alarm VR if", true},
    {"dhcp-alarm VR if-vlan", true},
    {"dhcp-alarm VR vlan", true},
    {"eum-info", false, {"EumPushState", "EumAuthState", "BdRegState"}},
    {"fes-info", true, {"CommPid", "TblId", "InSmooth"}},
    {"gateway VLAN VR", true},
    {"global VR"},
    {"if-data IF"},
    {"if-policy IF", true},
    {"if-qinq-info IF"},
    {"ifm-info", false, {"RegisterIfm"}},
    {"kpi-info kpi-interface"},
    {"l2vpn", true},
    {"link-detect IF"},
    {"local",
     false,
     {"CompWorkMode", "RecoveryFlag", "CpuOverState", "DynEntryNum", "RdEntryNum", "DynArpNumMax", "StaArpNumMax",
      "ArpNodesCnt", "InValidStaArpNum", "DfsSyncDataTree", "QinqMainIfCnt", "SpreadNodes", "ArpSockCount",
      "VxlanNodes", "VxlanTnl6Nodes"}},
    {"local spec"},
    {"mac-alarm"},
    {"mac-ip-alarm"},
    {"mff-info VLAN VR", true},
    {"nat-pool VR", true},
    {"partner", true},
    {"port-sec IF"},
    {"pv PORT VLAN"},
    {"pw-info", true},
    {"rbp BACKUP", false, {"BackupId", "BackupState", "ChannelState", "Version"}},
    {"rd-userinfo VR BD", true},
    {"rm-ser", false, {"ServiceCnt", "SubRmTblCnt"}},
    {"rm-sub", true},
    {"smart-discover VR"},
    {"te VR", false, {"ARP Te Info (NextHop"}},
    {"test"},
    {"user-dhcp VR", true},
    {"user-dhcp-bd VR BD", true},
    {"user-relay", true},
    {"user-static-ip", true},
    {"vlan VLAN VR", true},
    {"vlink-policy VR", true},
    {"vni VNI VR"},
    {"vstm"},
    {"vxlan-info"},
    {"vxlan-tnl-info"},
    {"white-list"},
};

/// Names of fields that count what happened, or hold a time, a version or an id of chance.
const std::set<std::string> COUNTED = {"Current Conf DestSpeedLimt",
                                       "Current Valid DestSpeedLimt",
                                       "Version",
                                       "ACLHandle",
                                       "AddFailNum",
                                       "AskTimes",
                                       "BatchSeqNo",
                                       "Cursor",
                                       "DelayDetectTimes",
                                       "DetectTime",
                                       "EVPN Add-Updata",
                                       "EVPN Del-ErrSeq",
                                       "ExpireTime(s)",
                                       "GwayDetectTimer",
                                       "HaItemVer",
                                       "IfErr Insert",
                                       "ItemVer",
                                       "ItermVer",
                                       "LastHiUpdateTick",
                                       "LastUpdateTick",
                                       "LearnTime",
                                       "MlagBatchFlag",
                                       "PwSockHandle",
                                       "SendAckUnlockTime",
                                       "SubsNum",
                                       "TblVer",
                                       "TimerHandle",
                                       "TimerId",
                                       "UnSubsNum",
                                       "UpDateFlag",
                                       "UserVer",
                                       "VeriFlag",
                                       "WaitSendNum",
                                       "pktSrvHandle",
                                       "uiDetectTimerId",
                                       "uiExpireTime",
                                       "uiDetectTimerId",
                                       "SendGraStatus",
                                       "uiUserVer",
                                       "uiVerNo",
                                       "uiVniBatchSeqNo",
                                       "uiVniRealSeqNo",
                                       "uiVniUsrAddNum",
                                       "uiVniUsrDelNum",
                                       "uiVniUsrSeqErrNum",
                                       "verNo",
                                       "uiVniUsrUpdateNum"};

Subjects FindSubjects(Device &device)
{
    Subjects subjects;
    const auto collect = [&](const char *what, uint32_t classId, size_t at, bool isShort = false) {
        for (const board::Record &record : device.Management().database.Records(classId)) {
            subjects[what].insert(std::to_string(isShort ? record.U16(at) : record.U32(at)));
        }
    };
    collect("IF", ARP_SETTING_INTERFACE, 0);
    collect("VR", ARP_SETTING_VR, 0);
    collect("BD", ARP_SETTING_DOMAIN, 4);
    collect("BD", ARP_SETTING_DOMAIN_GATEWAY, 4);
    collect("BD", ARP_SETTING_DOMAIN_MEMBER, 8);
    collect("BD", ARP_SETTING_DOMAIN_VLAN, 4);
    collect("VNI", ARP_SETTING_DOMAIN_VNI, 8);
    collect("VLAN", ARP_SETTING_VLANIF, 8, true);
    collect("VLAN", ARP_SETTING_VLAN, 4, true);
    collect("BACKUP", ARP_SETTING_BACKUP_PROFILE, 4);
    for (const auto &[member, state] : device.interfaces.Members()) {
        subjects["VLAN"].insert(std::to_string(member.first));
        subjects["PORT"].insert(std::to_string(member.second));
    }
    subjects["VR"].insert("0");
    return subjects;
}

/// A command for each choice of subjects.
std::vector<Words> Commands(const char *text, Subjects &subjects)
{
    std::vector<Words> commands = {{}};
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        const std::set<std::string> choice =
            std::isupper(static_cast<uint8_t>(word[0])) ? subjects[word] : std::set{word};
        std::vector<Words> longer;
        for (const Words &command : commands) {
            for (const std::string &next : choice) {
                longer.push_back(command);
                longer.back().push_back(next);
            }
        }
        commands = std::move(longer);
    }
    return commands;
}

std::string Trim(const std::string &text)
{
    constexpr const char *BLANK = " \r\n\t";
    const size_t begin = text.find_first_not_of(BLANK);
    return begin == std::string::npos ? "" : text.substr(begin, text.find_last_not_of(BLANK) + 1 - begin);
}

bool Counts(const std::string &line, const std::vector<const char *> &fields)
{
    const std::string name = Trim(line.substr(0, line.find('=')));
    return fields.empty() ? !COUNTED.contains(name) : std::ranges::find(fields, name) != fields.end();
}

void Show(Device &device, const Words &command, const Display &display, Picture &picture)
{
    constexpr size_t TEXT_AT = 96;
    std::vector<board::Condition> conditions;
    std::string name;
    for (const std::string &word : command) {
        conditions.push_back({static_cast<uint8_t>(conditions.empty() ? 1 : 2), word.c_str()});
        name += (name.empty() ? "" : " ") + word;
    }
    const std::vector<board::Record> pages = device.Management().Read(ARP_QUERY_INNER_DATA, conditions);
    for (size_t i = 1; i < pages.size(); i++) {  // the first names the component
        std::istringstream page(reinterpret_cast<const char *>(pages[i].data()) + TEXT_AT);
        std::string known = name;
        for (std::string line; std::getline(page, line);) {
            line = Trim(line);
            if (const size_t equals = line.find('='); equals != std::string::npos) {
                line = Trim(line.substr(0, equals)) + " = " + Trim(line.substr(equals + 1));
            }
            if (line.empty() || line.starts_with("Info: ") || line.starts_with("---") ||
                !Counts(line, display.fields)) {
                continue;
            }
            picture.insert(known + ": " + line);
            if (display.isList && known == name) {
                known += ", " + line;
            }
        }
    }
}

/// The records that answer a query, by the numbers in them that aren't 0.
void Query(Device &device, const std::string &name, uint32_t classId, const std::vector<board::Condition> &conditions,
           const std::set<size_t> &times, Picture &picture)
{
    for (const board::Record &record : device.Management().Read(classId, conditions)) {
        std::string fact = name + ":";
        for (size_t at = 0; at < record.size(); at++) {
            if (record[at] != 0 && !times.contains(at / 4 * 4)) {
                fact += " [" + std::to_string(at) + "]" + std::to_string(record[at]);
            }
        }
        picture.insert(fact);
    }
}

void ShowTable(Device &device, Picture &picture)
{
    constexpr size_t OWNER_AT = 75;
    std::set<Words> entries;
    for (const uint32_t type : {0u, 1u}) {  // all but static ones, and these
        const std::vector<board::Condition> condition = {{7, type}};
        Query(device, "table", ARP_QUERY_TABLE, condition, {20, 116}, picture);
        for (const board::Record &record : device.Management().Read(ARP_QUERY_TABLE, condition)) {
            entries.insert({"arp-by-ip", ARP_IpText(record.U32(0)).text, std::to_string(record.U32(OWNER_AT))});
        }
    }
    for (const Words &command : entries) {
        Show(device, command, {""}, picture);
    }
}

void ShowHostsOfVlan(Device &device, const std::string &vlan, Picture &picture)
{
    constexpr uint16_t HOSTS = 1, EVN_HOSTS = 2;
    const auto vlanId = static_cast<uint16_t>(std::stoul(vlan));
    Query(device, "fast-reply " + vlan, ARP_QUERY_FAST_REPLY_VLANS, {{2, vlanId}, {9, HOSTS}}, {}, picture);
    Query(device, "evn " + vlan, ARP_QUERY_SNOOPED_HOSTS, {{3, vlanId}, {13, EVN_HOSTS}}, {}, picture);
}

}  // namespace

void Picture::Add(const std::string &name, const Picture &other)
{
    for (const std::string &fact : other) {
        insert(name + ": " + fact);
    }
}

Picture LookAt(Device &device)
{
    Picture picture;
    Subjects subjects = FindSubjects(device);
    for (const Display &display : DISPLAYS) {
        for (const Words &command : Commands(display.command, subjects)) {
            Show(device, command, display, picture);
        }
    }
    ShowTable(device, picture);
    for (const std::string &vlan : subjects["VLAN"]) {
        ShowHostsOfVlan(device, vlan, picture);
    }
    for (const std::string &vr : subjects["VR"]) {
        const auto vrId = static_cast<uint32_t>(std::stoul(vr));
        Query(device, "limit", ARP_QUERY_LIMITS, {{7, vrId}}, {}, picture);
        Query(device, "duplicate MAC", ARP_QUERY_DUPLICATE_MACS, {{1, vrId}}, {72}, picture);
    }
    for (const std::string &ifIndex : subjects["IF"]) {
        const auto index = static_cast<uint32_t>(std::stoul(ifIndex));
        Query(device, "saved packet", ARP_QUERY_DUAL_PACKETS, {{1, index}}, {}, picture);
    }
    return picture;
}

Picture LookAt(const Engine &engine)
{
    Picture picture;
    for (const auto &[tableId, table] : engine.tables) {
        for (const auto &[key, value] : table) {
            std::string fact = "table " + std::to_string(tableId) + ", kind " + std::to_string(key.first) + ":";
            for (const board::Bytes &bytes : {key.second, value}) {
                for (const uint8_t byte : bytes) {
                    fact += " " + std::to_string(byte);
                }
                fact += &bytes == &value ? "" : " is";
            }
            picture.insert(fact);
        }
    }
    return picture;
}

Picture LookAt(const UserManager &users)
{
    Picture picture;
    picture.insert(users.hosts.begin(), users.hosts.end());
    return picture;
}

Picture LookAt(const HostCollector &collector)
{
    constexpr size_t MOVED_AT = 65;  // whether the domain knew the host when it was told: that is history
    Picture picture;
    for (const auto &[host, value] : collector.hosts) {
        std::string fact = host + ":";
        for (size_t at = 0; at < value.size(); at++) {
            fact += at == MOVED_AT ? "" : " " + std::to_string(value[at]);
        }
        picture.insert(fact);
    }
    return picture;
}

Picture Ask(Port port, const Host &host, const std::vector<std::string> &addresses,
            const std::function<void(const Packet &)> &speak)
{
    Picture picture;
    port.TakeSent();
    for (const std::string &address : addresses) {
        speak ? speak(Request(host, address)) : port.Receive(Request(host, address));
        for (const Packet &packet : port.TakeSent()) {
            std::ostringstream text;
            text << "who has " << address << "? " << packet;
            picture.insert(text.str());
        }
    }
    return picture;
}

std::string Compare(const Picture &first, const Picture &second, const std::vector<std::string> &leftOut)
{
    std::string text;
    const auto add = [&](const char *sign, const Picture &one, const Picture &other) {
        Picture only;
        std::ranges::set_difference(one, other, std::inserter(only, only.end()));
        for (const std::string &fact : only) {
            const bool isLeftOut = std::ranges::any_of(
                leftOut, [&](const std::string &part) { return fact.find(part) != std::string::npos; });
            text += isLeftOut ? "" : sign + fact + "\n";
        }
    };
    add("- ", first, second);
    add("+ ", second, first);
    return text;
}

}  // namespace lab
