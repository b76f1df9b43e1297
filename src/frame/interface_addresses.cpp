/*
 * Brings an interface's own and VRRP addresses in line with what the interface manager tells. Each
 * message is read into a list, compared with the addresses present, and split into added and
 * removed ones; the policies, entries, conflicts and suppression hosts that depend on them are
 * then changed. All checks that can reject a message come before the first change, so a rejected
 * one leaves the interface as it was. Removal of policies comes before adding, because an address
 * with a changed mask or group can be in both lists.
 */
#include "frame/interface_addresses.h"

#include <algorithm>
#include <bitset>
#include <span>
#include <utility>

#include "backup/arp_bas_svr_ha.h"
#include "backup/remote_requests.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_if_msg_proc.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/gateway_users.h"
#include "interface/interface_state.h"
#include "mlag/arp_dfs_active_base.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/host_aging.h"
#include "overlay/host_changes.h"
#include "protocol/arp_bas_miss.h"
#include "protocol/address_claims.h"
#include "protocol/own_packets.h"
#include "statistics/arp_bas_usertrace.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/removal_causes.h"
#include "table/validity.h"
#include "table/walk.h"

namespace {

using SameAddress = bool (*)(const ARP_IF_IPADDR &address1, const ARP_IF_IPADDR &address2);

/// The received, present, added and removed addresses of one message, in one block.
class AddressLists {
public:
    /// With room for as many as are told and present.
    AddressLists(size_t told, size_t present, ARP_COMP_CB *ctx) : memory_(ARP_MEM_MAIN, 2 * (told + present) + 1, ctx)
    {
        // With 2 told and 3 present, 11 elements are asked for: received takes 0 and 1, added 2
        // and 3, current 4 to 6, removed 7 to 9. The spare one keeps the request above zero when
        // nothing is told or present.
        ARP_IF_IPADDR *next = memory_.Get();
        for (const auto &[set, room] :
             {std::pair{&received, told}, {&added, told}, {&current, present}, {&removed, present}}) {
            *set = {next, 0};
            // Without memory the pointer stays null for all four sets, so the lists must be tested
            // before they are filled.
            next += next ? room : 0;
        }
    }

    explicit operator bool() const
    {
        return static_cast<bool>(memory_);
    }

    ARP_IP_SET received, current, added, removed;

private:
    ARP_Scratch<ARP_IF_IPADDR> memory_;
};

uint32_t MaskOf(uint8_t prefixLength)
{
    // A length of 24 gives 0xFFFFFF00. 0 and values above 32 give 0; for 0 the shift would be by
    // 32, which is undefined for a 32-bit number.
    return prefixLength >= 1 && prefixLength <= 32 ? 0xFFFFFFFF << (32 - prefixLength) : 0;
}

/// How the elements of an attribute tell an address, and how many an interface may have.
struct AddressFormat {
    // Bytes of one element. The callers divide by it to size the lists, and Read divides by it
    // again, so both get the same count.
    uint32_t length;
    uint32_t limit;
    ARP_IF_IPADDR (*read)(WireReader element);
};

constexpr AddressFormat OWN_ADDRESS = {12, ARP_IF_MAX_IP, [](WireReader element) {
                                           // Two properties in one number: 16 is both borrowed and
                                           // primary, so it sets both flags below.
                                           enum { PRIMARY = 1, BORROWED_PRIMARY = 16, BORROWED = 512 };
                                           const uint16_t kind = element.U16(6);
                                           return ARP_IF_IPADDR{
                                               .ipAddr = element.U32(0),
                                               .ipMask = MaskOf(element.U8(4)),
                                               .unnumbered = kind == BORROWED || kind == BORROWED_PRIMARY,
                                               .primary = kind == PRIMARY || kind == BORROWED_PRIMARY};
                                       }};

constexpr AddressFormat VRRP_ADDRESS = {
    8, ARP_IF_MAX_VRRP_IP, [](WireReader element) {
        // This form tells no mask, so each address counts as a single host, 0xFFFFFFFF.
        return ARP_IF_IPADDR{.ipAddr = element.U32(0), .ipMask = MaskOf(32), .vrrpId = element.U8(4)};
    }};

constexpr AddressFormat VRRP_ADDRESS_WITH_MASK = {
    8, ARP_IF_MAX_VRRP_IP, [](WireReader element) {
        // The prefix length takes byte 4, where the form without masks has the group; the group
        // moves to 5.
        return ARP_IF_IPADDR{.ipAddr = element.U32(0), .ipMask = MaskOf(element.U8(4)), .vrrpId = element.U8(5)};
    }};

// Appends without a check of the room: the list must have been made for this very length. Bytes
// behind the last whole element are ignored, so 30 bytes at 12 each give two addresses.
void Read(WireReader value, const AddressFormat &format, ARP_IP_SET *received)
{
    for (size_t i = 0; i < value.Length() / format.length; i++) {
        received->item[received->count++] = format.read(value.Part(i * format.length, format.length));
    }
}

std::span<const ARP_IF_IPADDR> All(const ARP_IP_SET &set)
{
    return {set.item, set.count};
}

/// Puts what `from` has and `others` lacks into `missing`, once each.
void Compare(const ARP_IP_SET &from, const ARP_IP_SET &others, SameAddress same, ARP_IP_SET *missing)
{
    // Told A, A and B with B present gives A once: the second A is already in `missing`. The
    // result never exceeds the count of `from`, which is the room that AddressLists provides.
    for (const ARP_IF_IPADDR &address : All(from)) {
        const auto isThis = [&](const ARP_IF_IPADDR &other) { return same(address, other); };
        if (std::ranges::none_of(All(others), isThis) && std::ranges::none_of(All(*missing), isThis)) {
            missing->item[missing->count++] = address;
        }
    }
}

bool SameAddressAndMask(const ARP_IF_IPADDR &address1, const ARP_IF_IPADDR &address2)
{
    // A new mask makes another address of it: going from /24 to /16 removes the old one and adds
    // the new.
    return address1.ipAddr == address2.ipAddr && address1.ipMask == address2.ipMask;
}

bool SameAddressAndGroup(const ARP_IF_IPADDR &address1, const ARP_IF_IPADDR &address2)
{
    // Leaves the mask out. A VRRP address told with another mask in the same group is therefore
    // added, by SameInAll, but not removed.
    return address1.ipAddr == address2.ipAddr && address1.vrrpId == address2.vrrpId;
}

bool SameInAll(const ARP_IF_IPADDR &address1, const ARP_IF_IPADDR &address2)
{
    return SameAddressAndMask(address1, address2) && address1.vrrpId == address2.vrrpId;
}

using AddressProc = uint32_t (*)(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx);

void ForEach(const ARP_IP_SET &set, AddressProc step, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    for (const ARP_IF_IPADDR &address : All(set)) {
        // The result is dropped on purpose: an address that fails doesn't keep the others from
        // their turn.
        step(ifnet, &address, ctx);
    }
}

/// Asks the backup peer, when the interface has one, for the entries behind the new addresses.
void AskBackupPeer(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->rbp) {
        ARP_RBPADP_AddReqNode(ifnet->rbp, ifnet, ctx);
    }
}

void ForgetLostConflicts(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_PROTOCOL_FUNC_RemoveConflictNodeByIpAddr(ifnet, ctx);
    ARP_PROTOCOL_FUNC_RmMacIpConflictNode4IfIpChg(ifnet, ctx);
}

// ---- own addresses

/// An address that became the device's own can't be a neighbour's any more.
void CheckEntry(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, const ARP_IP_SET &added, ARP_COMP_CB *ctx)
{
    // Compared by address alone, whatever the mask. Entries for addresses that aren't new stay
    // untouched.
    if (std::ranges::find(All(added), entry->key.IpAddr, &ARP_IF_IPADDR::ipAddr) == All(added).end()) {
        return;
    }
    switch (entry->key.ArpType) {
    case ARP_TBL_TYPE_DYNAMIC:
    case ARP_TBL_TYPE_BACKUP:
    case ARP_TBL_TYPE_CTL:
    case ARP_TBL_TYPE_RD:
        // Reason and history come before the deletion, since the history is taken from the entry.
        entry->reason = ARP_TBL_REASON_OTHER;
        ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
        ARP_TABLE_DelArpTableNoFresh(entry, ctx);
        return;
    case ARP_TBL_TYPE_STATIC:
        // A configured entry is not deleted, only made invalid, and only when it is fixed to this
        // interface. ARP_TABLE_Static_ValidTbl looks at the static entries again later in the same
        // run.
        if (entry->FixFlag & ARP_TBL_FIX_INTERFACE) {
            ARP_TABLE_InvalidTbl(ifnet, entry, ARP_TBL_REASON_OTHER, ctx);
        }
    }
}

void ARP_MSG_PUB_AddIp(ARP_IFNET *ifnet, const ARP_IP_SET &added, ARP_COMP_CB *ctx)
{
    ForEach(added, ARP_POLICY_AddPolicyByAddIpAddr, ifnet, ctx);
    // CheckEntry may delete the entry it is given, so the walk has to cope with losing the current
    // one.
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) { CheckEntry(ifnet, entry, added, ctx); });
}

/// Not for an address that found no memory: it would stay when that goes.
uint32_t MakeOwnEntry(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx)
{
    // Asks whether the policy of the address exists, so it must run after the policies were added.
    return ARP_POLICY_IsIfNormalIp(ifnet, address->ipAddr, ctx) ? ARP_TABLE_NeedIfTable(ifnet, address->ipAddr, ctx)
                                                                : ARP_RESULT_FAIL;
}

void ARP_MSG_PUB_DelIp(ARP_IFNET *ifnet, const ARP_IP_SET &removed, ARP_COMP_CB *ctx)
{
    ARP_TABLE_DelArpTableByDelIfIp(ifnet, All(removed), ctx);
    ARP_USER_TRACE_DelUsrTraceByIf(ifnet, 0, ctx);
    ARP_MISS_Amer_DelAmerNodeByIf(ifnet, ctx);
    ForgetLostConflicts(ifnet, ctx);
    if (ifnet->IfPhyType == ARP_IF_SILENT) {
        return;
    }
    for (const ARP_IF_IPADDR &address : All(removed)) {
        ARP_TABLE_DownLoadArpTable(ifnet, address.ipAddr, ctx);
    }
}

void ARP_MSG_PRI_ProcIp(ARP_IFNET *ifnet, const ARP_IP_SET &added, const ARP_IP_SET &removed, ARP_COMP_CB *ctx)
{
    // First of all, since an address with a new mask is in both lists: deleting its policy after
    // the adding could hit the new one.
    ForEach(removed, ARP_POLICY_DelPolicyByIPAddr, ifnet, ctx);
    if (ifnet->IfPhyType != ARP_IF_SILENT) {
        for (const ARP_IF_IPADDR &address : All(removed)) {
            ARP_IFNET_DelIfTable(ifnet, address.ipAddr, ctx);  // before a configured host there is announced
        }
    }
    if (added.count) {
        ARP_MSG_PUB_AddIp(ifnet, added, ctx);
    }
    if (removed.count) {
        ARP_MSG_PUB_DelIp(ifnet, removed, ctx);
    }
    ARP_TABLE_Static_ValidTbl(ifnet, ctx);  // also when nothing but the borrowing changed
    if (added.count) {
        if (ifnet->IfPhyType != ARP_IF_SILENT) {
            // Only now, after the old neighbour entries for these addresses were cleared by
            // ARP_MSG_PUB_AddIp.
            ForEach(added, MakeOwnEntry, ifnet, ctx);
        }
        AskBackupPeer(ifnet, ctx);
    } else if (!removed.count) {
        // Neither added nor removed: validating the static entries was all there was to do.
        return;
    }
    ARP_TABLE_AddRdTblByIfNet(ifnet, ctx);
    ARP_NVO3_DetectL2LocalBSuppTbl(ifnet, ctx);
    if (added.count) {
        ARP_DFS_ActiveSndIfReq(ifnet->IfIndex, ctx);
    }
    // The last address is gone, so a pending request for this interface has no purpose any more.
    if (ifnet->policies.count == 0) {
        ARP_DFS_ActiveDelSndIfReq(ifnet->IfIndex, ctx);
    }
}

// ---- VRRP addresses

/// The own address behind a virtual one shows itself again.
uint32_t ARP_MSG_PUB_DelVrrpIp(ARP_IFNET *ifnet, const ARP_IF_IPADDR *address, ARP_COMP_CB *ctx)
{
    ARP_POLICY_DelPolicyByIPAddrForVrrp(ifnet, address, ctx);
    // Hosts may still hold the virtual MAC for this address; a gratuitous packet with the
    // interface's own MAC corrects them. It is sent only if the address is also an own one and the
    // interface is up.
    if (ARP_POLICY_IsIfNormalIp(ifnet, address->ipAddr, ctx) && ARP_IFNET_IsUp(ifnet, ctx)) {
        ifnet->GraSendReason = ARP_GRA_OTHER;
        ARP_PROTOCOL_PUB_SendGratisPkt(ifnet, address->ipAddr, ifnet->MacAddr, ctx);
    }
    return ARP_RESULT_OK;
}

/// Hosts of the bridge domain that use the virtual address or its MAC give way to it.
void DeleteSuppressionHosts(const ARP_IFNET *ifnet, const ARP_IF_IPADDR &address, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = ARP_BD_GetBD(ifnet->VrIndex, ifnet->IfVlanID, ctx);
    // Only interfaces of a bridge domain have such hosts; for others the function ends here
    // without effect.
    if (ifnet->IfPhyType != ARP_IF_VBDIF || !bd) {
        return;
    }
    const bool isDebugged = ARP_Debug_IsDgbOpen(ifnet, nullptr, bd, ARP_DEBUG_PROCESS, ifnet->VrIndex, ctx);
    if (ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, address.ipAddr, ctx)) {
        ARP_NVO3_DeleBdSuppNode(bd, host, ctx);
        if (isDebugged) {
            const ARP_Text<80> text("Delete suppress node based on vrrp ip, IpAddr = %s",
                                    ARP_IpText(address.ipAddr).text);
            ARP_Debug_Process(ifnet, nullptr, bd, address.ipAddr, "VipDelSuppNode", text.text, ifnet->VrIndex, ctx);
        }
    }
    ARP_MAC mac;
    ARP_VRRP_GetVMacByVid(address.vrrpId, &mac);
    // Looked up after the deletion by address, so a host that went there isn't met a second time.
    const ARP_BSUPP_MAC_NODE *sameMac = ARP_NVO3_RARP_FindHostNode(bd, mac);
    if (!sameMac) {
        return;
    }
    for (ARP_BSUPP_NODE &host : ARP_LIST_Each<&ARP_BSUPP_NODE::macLink>(sameMac->hosts)) {
        // Kept for the debug text, as the host must not be read once it is deleted.
        const uint32_t hostIp = host.uiHostIp;
        ARP_NVO3_DeleBdSuppNode(bd, &host, ctx);
        if (isDebugged) {
            const ARP_Text<80> text("Delete suppress node based on vrrp mac MacAddr = " ARP_MAC_FORMAT,
                                    ARP_MAC_BYTES(mac));
            ARP_Debug_Process(ifnet, nullptr, bd, hostIp, "VmacDelSuppNode", text.text, ifnet->VrIndex, ctx);
        }
    }
}

void ARP_MSG_PUB_AddVrrpIp(ARP_IFNET *ifnet, const ARP_IP_SET &added, ARP_COMP_CB *ctx)
{
    if (added.count == 0) {
        return;
    }
    // One bit for each group number. The number is read from a single byte, so 256 bits cover it.
    std::bitset<256> groups;
    for (const ARP_IF_IPADDR &address : All(added)) {
        ARP_TABLE_DelTableByVrrpIp(ifnet, address.ipAddr, ctx);
        groups.set(address.vrrpId);
    }
    // One pass for all groups together, instead of one for each address; several addresses may
    // share a group and thereby its MAC.
    ARP_TABLE_DelArpTableByVMac(ifnet, groups, ctx);
    // A second loop, so that the entries that clash with any new address or MAC are gone before
    // the first policy is added.
    for (const ARP_IF_IPADDR &address : All(added)) {
        DeleteSuppressionHosts(ifnet, address, ctx);
        // Without memory the interface manager is asked for the addresses again.
        static_cast<void>(ARP_POLICY_AddPolicyByAddVrrpIpAddr(ifnet, &address, ctx));
    }
}

/// Whether an interface has room for the new addresses, once the removed ones are gone from it.
bool HasRoom(const AddressLists &lists, uint32_t limit)
{
    // By address alone: one that changes its group is in both lists, so its old form doesn't count
    // as staying.
    const auto stays = [&](const ARP_IF_IPADDR &address) {
        return std::ranges::find(All(lists.removed), address.ipAddr, &ARP_IF_IPADDR::ipAddr) ==
               All(lists.removed).end();
    };
    const auto staying = static_cast<uint32_t>(lists.removed.count ? std::ranges::count_if(All(lists.current), stays)
                                                                   : lists.current.count);
    // With 3 present, 1 removed and 2 added, 4 must fit.
    return staying + lists.added.count <= limit;
}

/// An attribute with masks only adds.
uint32_t ARP_MSG_PRI_ProcVrrpIp(const ARP_IFM_UPDATE_ITEM *item, const AddressFormat &format, bool removes,
                                ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(item->ifIndex, ctx);
    const size_t told = item->value.Length() / format.length;
    // The count is checked before memory is asked for, so the length of a message can't demand
    // more than the limit allows.
    if (!ifnet || told > format.limit) {
        return ARP_RESULT_FAIL;
    }
    AddressLists lists(told, ARP_POLICY_GetAllVrrpIpCnt(ifnet), ctx);
    if (!lists) {
        return ARP_RESULT_FAIL;
    }
    Read(item->value, format, &lists.received);
    ARP_POLICY_GetAllVrrpIpByIfnet(ifnet, lists.current.item, &lists.current.count);
    ARP_MSG_PRI_GetVrrpIpAddSet(&lists.received, &lists.current, &lists.added, ctx);
    // Otherwise `removed` keeps the count of 0 it was made with, and the steps for it below do
    // nothing.
    if (removes) {
        ARP_MSG_PRI_GetVrrpIpDelSet(&lists.received, &lists.current, &lists.removed, ctx);
    }
    // The last test before anything is changed.
    if (!HasRoom(lists, format.limit)) {
        return ARP_RESULT_FAIL;
    }
    // Removal goes first, because HasRoom counted on the room it frees.
    ForEach(lists.removed, ARP_MSG_PUB_DelVrrpIp, ifnet, ctx);
    if (lists.removed.count) {
        ForgetLostConflicts(ifnet, ctx);
    }
    ARP_MSG_PUB_AddVrrpIp(ifnet, lists.added, ctx);
    if (lists.added.count || lists.removed.count) {
        ARP_MISS_Amer_DelAmerNodeByIf(ifnet, ctx);
    }
    if (lists.added.count) {
        AskBackupPeer(ifnet, ctx);
        ARP_VLINK_VIPDETCT_ProcPortDetctEn(ifnet, ctx);  // nobody could be asked before
    }
    return ARP_RESULT_OK;
}

}  // namespace

// `added` needs room for all received addresses and `removed` for all current ones; what they held
// before is discarded.
void ARP_MSG_PRI_GetIpSet(const ARP_IP_SET *received, const ARP_IP_SET *current, ARP_IP_SET *added, ARP_IP_SET *removed,
                          ARP_COMP_CB *)
{
    added->count = removed->count = 0;
    Compare(*received, *current, SameAddressAndMask, added);
    Compare(*current, *received, SameAddressAndMask, removed);
}

void ARP_MSG_PRI_GetVrrpIpAddSet(const ARP_IP_SET *received, const ARP_IP_SET *current, ARP_IP_SET *added,
                                 ARP_COMP_CB *)
{
    added->count = 0;
    Compare(*received, *current, SameInAll, added);
}

void ARP_MSG_PRI_GetVrrpIpDelSet(const ARP_IP_SET *received, const ARP_IP_SET *current, ARP_IP_SET *removed,
                                 ARP_COMP_CB *)
{
    removed->count = 0;
    Compare(*current, *received, SameAddressAndGroup, removed);
}

uint32_t ARP_MSG_PUB_ProcIp(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(item->ifIndex, ctx);
    // 36 bytes tell three addresses. An empty value is valid and tells none, so all that are
    // present are removed.
    const size_t told = item->value.Length() / OWN_ADDRESS.length;
    if (!ifnet || told > OWN_ADDRESS.limit) {
        return ARP_RESULT_FAIL;
    }
    AddressLists lists(told, ARP_POLICY_GetAllIfIpCnt(ifnet), ctx);
    if (!lists) {
        return ARP_RESULT_FAIL;
    }
    Read(item->value, OWN_ADDRESS, &lists.received);
    ARP_POLICY_GetAllIpByIfnet(ifnet, lists.current.item, &lists.current.count);
    ARP_MSG_PRI_GetIpSet(&lists.received, &lists.current, &lists.added, &lists.removed, ctx);
    // Set before ARP_MSG_PRI_ProcIp, whose check of the static entries has to see the new state
    // even if no address was added or removed.
    ifnet->IpUnnumber = std::ranges::any_of(All(lists.received), &ARP_IF_IPADDR::unnumbered);  // of known ones too
    if (lists.added.count) {
        ARP_PV_DelAllPVFromPortIfnet(ifnet, ctx);  // an interface with addresses is no port
    }
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_MSG_PUB_ProcIp uiIfIndex = %u.", ifnet->IfIndex);
    }
    ARP_MSG_PRI_ProcIp(ifnet, lists.added, lists.removed, ctx);
    if (ifnet->IfPhyType != ARP_IF_SILENT) {
        ForEach(lists.received, MakeOwnEntry, ifnet, ctx);  // one may have found no memory before
    }
    // Goes through all that were told, because the comparison ignores the primary flag: an address
    // that merely became primary is in neither list. The backup is told only where
    // ARP_POLICY_SetPrimary reports success.
    for (const ARP_IF_IPADDR &address : All(lists.received)) {
        if (ARP_POLICY_SetPrimary(ifnet, &address)) {
            ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_IP, ARP_HA_IF_ADD, &address, ctx);
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MSG_PUB_ProcVrrpIp(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    // This form tells the whole set, so an address that it leaves out is removed.
    return ARP_MSG_PRI_ProcVrrpIp(item, VRRP_ADDRESS, true, ctx);
}

uint32_t ARP_MSG_PUB_ProcVrrpIpMask(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx)
{
    return ARP_MSG_PRI_ProcVrrpIp(item, VRRP_ADDRESS_WITH_MASK, false, ctx);
}
