#include "bookkeeping.h"
#include "context.h"
#include "frame/arp_bas_timer.h"
#include "frame/text.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "interface/interface_limits.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_vxlan.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_mff.h"
#include "security/arp_bas_snp.h"
#include "security/relay_users.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_stat_drop.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"
#include "table/index.h"

#include <map>
#include <set>
#include <stdexcept>

namespace {

struct Wrong : std::runtime_error {
    using runtime_error::runtime_error;
};

std::string Name(const ARP_TBL_ENTRY &entry)
{
    return std::string(ARP_IpText(entry.key.IpAddr).text) + " of type " + std::to_string(entry.key.ArpType);
}

void Expect(bool holds, const std::string &what)
{
    if (!holds) {
        throw Wrong(what);
    }
}

void ExpectSame(uint32_t counted, uint32_t kept, const std::string &what)
{
    Expect(counted == kept, what + ": " + std::to_string(kept) + " instead of " + std::to_string(counted));
}

using Counts = std::map<uint32_t, uint32_t>;  // by type

class Audit {
public:
    explicit Audit(ARP_COMP_CB *ctx) : ctx(ctx), table(*ctx->table) {}

    void Run()
    {
        for (const ARP_TBL_ENTRY &entry : ARP_RBT_Each<&ARP_TBL_ENTRY::node>(table.staticEntries)) {
            Expect(entry.key.ArpType == ARP_TBL_TYPE_STATIC && !entry.owner, Name(entry) + " among static entries");
            Stored(entry);
        }
        for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
            Interface(ifnet);
        }
        for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
            Limits(ifnet);
        }
        Lists();
        Tunnels();
        ExpectTypes(all, table.staticCount, table.dynamicCount, table.backupCount, table.controlCount,
                    table.redirectCount, "component");
        for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
            ExpectTypes(inVr[vr.vrId], vr.StaticArpNum, vr.DynArpNum, vr.BackupArpNum, vr.OpenFlowArpNum,
                        vr.RedirectArpNum, "VR " + std::to_string(vr.vrId));
            ExpectSame(incompleteInVr[vr.vrId], vr.FakeArpNum, "incomplete entries of a VR");
        }
        Timers();
        ExpectSame(static_cast<uint32_t>(known.size()), table.index.count, "entries that can be found by address");
    }

private:
    void Stored(const ARP_TBL_ENTRY &entry)
    {
        known.insert(&entry);
        Expect(ARP_INDEX_Find(entry.key, entry.owner, ctx) == &entry, Name(entry) + " isn't found by its address");
        Expect(entry.ifnet || entry.IfIndex == 0 || ARP_ENTRY_IsDoomed(&entry),
               Name(entry) + " names an interface that doesn't have it");
        all[entry.key.ArpType]++;
        inVr[entry.key.VrIndex][entry.key.ArpType]++;
        timed += entry.timer.Running();
        if (entry.pv) {
            onPV[entry.pv].insert(&entry);
        }
    }

    static void ExpectTypes(Counts &counts, uint32_t statics, uint32_t dynamics, uint32_t backups, uint32_t controls,
                            uint32_t redirects, const std::string &where)
    {
        ExpectSame(counts[ARP_TBL_TYPE_STATIC], statics, "static entries of " + where);
        ExpectSame(counts[ARP_TBL_TYPE_DYNAMIC], dynamics, "dynamic entries of " + where);
        ExpectSame(counts[ARP_TBL_TYPE_BACKUP], backups, "backup entries of " + where);
        ExpectSame(counts[ARP_TBL_TYPE_CTL], controls, "control entries of " + where);
        ExpectSame(counts[ARP_TBL_TYPE_RD], redirects, "redirect entries of " + where);
    }

    void Interface(const ARP_IFNET &ifnet)
    {
        const std::string where = "interface " + std::to_string(ifnet.IfIndex);
        for (const ARP_TBL_ENTRY &entry : ARP_RBT_Each<&ARP_TBL_ENTRY::node>(ifnet.entries.own)) {
            Expect(entry.owner == &ifnet && entry.ifnet == &ifnet, Name(entry) + " isn't linked where it is kept");
            Stored(entry);
            const bool isIncomplete = entry.ArpStatusFlag == ARP_TBL_STATUS_FAKE;
            Expect(isIncomplete == entry.fakeLink.Linked() && isIncomplete == entry.ifFakeLink.Linked(),
                   Name(entry) + " is incomplete without being listed so, or the reverse");
            incompleteInVr[entry.key.VrIndex] += isIncomplete;
            const bool ages = (entry.key.ArpType == ARP_TBL_TYPE_DYNAMIC || entry.key.ArpType == ARP_TBL_TYPE_BACKUP) &&
                              !entry.UnAgeing;
            Expect(!ages || entry.timer.Running(), Name(entry) + " would never age");
        }
        Counts linked;
        for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet.entries)) {
            Expect(known.contains(&entry) && entry.ifnet == &ifnet, Name(entry) + " linked to a wrong " + where);
            ExpectSame(ifnet.IfIndex, entry.IfIndex, "interface index of " + Name(entry));
            linked[entry.key.ArpType]++;
        }
        ExpectTypes(linked, ifnet.ArpStaNum, ifnet.ArpDynNum, ifnet.ArpBackupNum, ifnet.ArpControlNum,
                    ifnet.ArpRedirectNum, where);
    }

    void Limits(const ARP_IFNET &ifnet)
    {
        for (const ARP_PV &pv : ARP_RBT_Each<&ARP_PV::node>(ifnet.pvs)) {
            PortVlan(pv);
        }
        for (const ARP_IF_TBL_LIMIT &rule : ARP_LIST_Each<&ARP_IF_TBL_LIMIT::link>(ifnet.limits)) {
            uint32_t learnt = 0;
            for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet.entries)) {
                const uint8_t type = entry.key.ArpType;
                learnt += (type == ARP_TBL_TYPE_DYNAMIC || type == ARP_TBL_TYPE_BACKUP || type == ARP_TBL_TYPE_RD) &&
                          entry.ArpStatusFlag != ARP_TBL_STATUS_FAKE &&
                          (rule.vlanId == 0 || entry.PeVid == rule.vlanId);
            }
            if (const ARP_PV *pv = rule.vlanId ? ARP_PV_TREE::Find(ifnet.pvs, rule.vlanId) : nullptr) {
                for (const ARP_TBL_ENTRY *entry : onPV[pv]) {
                    learnt += entry->key.ArpType != ARP_TBL_TYPE_STATIC && entry->ArpStatusFlag != ARP_TBL_STATUS_FAKE;
                }
            }
            ExpectSame(learnt, rule.learntNum,
                       "hosts under the limit of interface " + std::to_string(ifnet.IfIndex) + ", VLAN " +
                           std::to_string(rule.vlanId));
        }
    }

    void PortVlan(const ARP_PV &pv)
    {
        const std::string where =
            "port " + std::to_string(pv.key.ifIndex) + " in VLAN " + std::to_string(pv.key.vlanId);
        bool staticsOver = false;
        for (const ARP_TBL_ENTRY &entry : ARP_LIST_Each<&ARP_TBL_ENTRY::pvLink>(pv.entries)) {
            Expect(known.contains(&entry) && entry.pv == &pv, Name(entry) + " hangs wrongly from " + where);
            Expect(entry.key.ArpType != ARP_TBL_TYPE_STATIC || !staticsOver, Name(entry) + " too late on " + where);
            staticsOver = entry.key.ArpType != ARP_TBL_TYPE_STATIC;
        }
        ExpectSame(static_cast<uint32_t>(onPV[&pv].size()), pv.entries.count, "entries of " + where);
    }

    void Lists()
    {
        uint32_t incomplete = 0;
        for (const ARP_TBL_ENTRY &entry : ARP_LIST_Each<&ARP_TBL_ENTRY::fakeLink>(table.fakeEntries)) {
            Expect(known.contains(&entry), Name(entry) + " listed as incomplete, but in no tree");
            incomplete++;
        }
        ExpectSame(incomplete, table.fakeEntries.count, "incomplete entries");
        Expect(ctx->log->macMismatches.count <= table.staticEntries.count + table.waitList.count,
               "alarms of static hosts that are gone");
        for (const ARP_TBL_ENTRY &entry : ARP_LIST_Each<&ARP_TBL_ENTRY::waitLink>(table.waitList)) {
            // An interface that went leaves entries whose end is still to be announced.
            const bool isLeft =
                entry.DelFlag == 1 && !entry.owner && !entry.ifnet && !entry.pv && !entry.timer.Running();
            Expect(known.contains(&entry) || isLeft, Name(entry) + " waits, but is in no tree");
        }
    }

    void Tunnels()
    {
        uint32_t onLists = 0, tied = 0;
        const auto audit = [&](const ARP_LIST &list, const auto &belongs) {
            for (const ARP_TBL_TNL_INFO &tie : ARP_LIST_Each<&ARP_TBL_TNL_INFO::link>(list)) {
                const ARP_TBL_ENTRY &entry = *tie.entry;
                Expect(known.contains(&entry) && entry.tunnel == &tie && tie.list == &list && belongs(entry),
                       Name(entry) + " is tied to a wrong tunnel");
                onLists++;
            }
        };
        for (const ARP_VXLAN_TNL &tunnel : ARP_RBT_Each<&ARP_VXLAN_TNL::node>(ctx->vxlan->tunnels)) {
            const auto leadsThrough = [&](const ARP_TBL_ENTRY &entry) {
                return entry.tunnel->TunnelType == tunnel.tunnelType &&
                       (tunnel.tunnelType == ARP_TUNNEL_VXLAN6
                            ? std::memcmp(entry.tunnel->TunnellDstIpv6, tunnel.key.destination, 16) == 0 &&
                                  entry.tunnel->TunnelId == tunnel.index
                            : entry.tunnel->TunnellDstIp == tunnel.key.destination[0]);
            };
            audit(tunnel.redirects, [&](const ARP_TBL_ENTRY &entry) {
                return entry.key.ArpType == ARP_TBL_TYPE_RD && leadsThrough(entry);
            });
            for (const ARP_VXLAN_TNL_VNI &vni : ARP_RBT_Each<&ARP_VXLAN_TNL_VNI::node>(tunnel.vnis)) {
                audit(vni.entries, [&](const ARP_TBL_ENTRY &entry) {
                    return entry.key.ArpType != ARP_TBL_TYPE_RD && entry.tunnel->TunnelEncapId == vni.vni &&
                           leadsThrough(entry);
                });
            }
        }
        for (const auto &place : ARP_RBT_Each<&ARP_VXLAN_STRANDED::node>(ctx->vxlan->stranded)) {
            ExpectSame(place.entries.count != 0, true, "places where entries wait for a tunnel");
            audit(place.entries, [](const ARP_TBL_ENTRY &) { return true; });
        }
        for (const ARP_TBL_ENTRY *entry : known) {
            tied += entry->tunnel && entry->tunnel->list;
        }
        ExpectSame(tied, onLists, "entries on tunnels");
    }

    void Timers()
    {
        uint32_t timers = 0;
        for (const ARP_TWL_QUEUE *wheel : {&ctx->timer->mainWheel, ctx->timer->shortExpireWheel}) {
            for (uint32_t slot = 0; wheel && slot < wheel->slotCount; slot++) {
                timers += wheel->slots[slot].count;
            }
        }
        for (const ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::node>(ctx->suppHosts->hosts)) {
            timed += host.ageTimer.Running();
        }
        for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
            for (const ARP_VLAN_NODE &vlan : ARP_RBT_Each<&ARP_VLAN_NODE::node>(vr.vlans)) {
                SnoopedHosts(vlan);
            }
        }
        for (const ARP_USER_RELAY_USR &user : ARP_RBT_Each<&ARP_USER_RELAY_USR::node>(ctx->user->relays)) {
            timed += user.ageTimer.Running() + user.sendTimer.Running();
        }
        timed += ctx->drop->cb && ctx->drop->cb->timer.Running();
        ExpectSame(timed, timers, "timers on the wheels");
    }

    void SnoopedHosts(const ARP_VLAN_NODE &vlan)
    {
        timed += vlan.mff && vlan.mff->GwayDetectTimer.Running();
        if (vlan.snooping) {
            for (const ARP_SNP_HOST &host : ARP_RBT_Each<&ARP_SNP_HOST::node>(vlan.snooping->hosts)) {
                timed += host.ageTimer.Running();
            }
        }
    }

    ARP_COMP_CB *ctx;
    const ARP_TABLE_BLOCK &table;
    std::set<const ARP_TBL_ENTRY *> known;
    std::map<const ARP_PV *, std::set<const ARP_TBL_ENTRY *>> onPV;
    Counts all, incompleteInVr;
    std::map<uint32_t, Counts> inVr;
    uint32_t timed = 0;
};

}  // namespace

std::string CheckBookkeeping(ARP_COMP_CB *ctx)
{
    try {
        Audit(ctx).Run();
    } catch (const Wrong &wrong) {
        return wrong.what();
    }
    return "";
}
