/*
 * Keeps one record for each kind of run state or exception that has occurred, with a count and a
 * short list of details, newest first, and passes some of them on to the maintenance log. The two
 * recording functions find the row of the kind, pack time and values into an Event and call
 * Record. Build then picks or makes a detail by the rule of the row, and Write logs its finished
 * text. The lists hang on `ctx->pads`. For STRICT and KEYED kinds a start has to come before its
 * end, or the end leaves no detail.
 */
#include "diagnostics/health_records.h"

#include <cstring>

#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"

namespace {

// Counted per record, so all peers and details of one kind share the interval. Ends and FORCED
// kinds are written regardless of it.
constexpr uint32_t WRITE_SECONDS = 600;                // between two writes of one kind
constexpr uint32_t RUN_DETAILS = 4, EXCP_DETAILS = 1;  // that a record keeps when one more comes

/// Which of a record's details the next event goes to.
enum DetailRule : uint8_t {
    NEW,      // each has its own
    FORCED,   // the same, and it is always written
    REFRESH,  // the only one
    SINGLE,   // the one with its key, else the newest
    STRICT,   // a start opens one, an end closes all while the oldest is open
    KEYED,    // the same for one peer
};

struct ARP_PADS_FUNC {
    uint32_t id;  // ARP_PADS_RUN_STATE or ARP_PADS_EXCP_TYPE
    // Kinds with the same text may share an id: the three overtimes of smoothing with FES, EUM and
    // VSTM all log under 0x0859106a, and only `name` sets them apart.
    uint32_t logId;
    DetailRule rule;
    const char *text;            // the log gets what follows the first "."
    // Left null by the rows of run states, which ARP_PADS_GetExcpType does not search.
    const char *name = nullptr;  // in the display of exceptions
};

// The conversions of a text must follow the order in which Fill lines up the values: first those
// of the caller, then the start time, then the end time. That is why times stand last in each
// text. A time takes five conversions. Each text also needs a "." ahead of its values, because
// Write logs only what comes after the first one.
constexpr ARP_PADS_FUNC g_astArpPadsRunSateFunc[] = {
    {ARP_RUN_IFM_REGISTER_S, 0x08591059, FORCED,
     "Register IFM component start. (Pid=0x%x StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_IFM_REGISTER_E, 0x0859105a, FORCED,
     "Register IFM component end. (Pid=0x%x EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_SUB_IFM_S, 0x0859106b, FORCED,
     "ARP subscribing to IFM start. (KeyType=%u IfInfoType=%u VR=%u IfIndex=%u VLAN=%u StartTime=%02u-%02u "
     "%02u:%02u:%02u)"},
    {ARP_RUN_SUB_IFM_E, 0x0859106c, FORCED,
     "ARP subscribing to IFM end. (KeyType=%u IfInfoType=%u VR=%u IfIndex=%u VLAN=%u EndTime=%02u-%02u "
     "%02u:%02u:%02u)"},
    {ARP_RUN_EUM_SMOOTH_S, 0x0859106d, FORCED, "Smooth with EUM start. (Pid=0x%x StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_EUM_SMOOTH_E, 0x0859106e, FORCED, "Smooth with EUM end. (Pid=0x%x EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_VSTM_SMOOTH_S, 0x0859106f, FORCED,
     "Smooth with VSTM start. (Pid=0x%x StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_VSTM_SMOOTH_E, 0x08591070, FORCED, "Smooth with VSTM end. (Pid=0x%x EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_RCV_RBS_BTCH_S, 0x08591071, FORCED,
     "RBS request batch backup time. (Pid=0x%x StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_RCV_RBS_BTCH_E, 0x08591072, FORCED,
     "ARP response to RBS time. (Pid=0x%x EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_SND_RBS_BTCH_S, 0x08591073, FORCED,
     "ARP request RBS batch backup time. (Pid=0x%x StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_SND_RBS_BTCH_E, 0x08591074, FORCED,
     "RBS response to ARP time. (Pid=0x%x EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_SLAVE_RCV_BTCH_S, 0x08591075, FORCED,
     "Slave received batch backup start. (Cid=0x%x StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_SLAVE_RCV_BTCH_E, 0x08591076, FORCED,
     "Slave received batch backup end. (Cid=0x%x EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_MASTER_SND_BTCH_S, 0x08591077, FORCED,
     "Master sent batch backup start. (Cid=0x%x StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_MASTER_SND_BTCH_E, 0x08591078, FORCED,
     "Master sent batch backup end. (Cid=0x%x EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_SMOOTH_MODIFY_STAT, 0x08591079, FORCED,
     "Statistics of modified data after smooth. (Pid=0x%x Total=%u %s)"},
    {ARP_RUN_ENTITY_MODIFY_STAT, 0x0859107a, REFRESH, "Statistics of modified ARP entity. (Total=%u Add=%u Delete=%u)"},
    {ARP_RUN_EXCP_STAT, 0x0859105e, REFRESH,
     "\nStatistics of arp exception.\n        All zero mac        : %u\n        IP conflict         : %u\n        IP "
     "and MAC conflict : %u\n        Error packet        : %u\n"},
    {ARP_RUN_PKT_STAT, 0x0859105d, REFRESH,
     "\nStatistics of arp packet and arp MISS.\n        ARP received\n        ARP-Miss       : %u\n        Gratuitous "
     "ARP : %u\n        Request        : %u\n        Reply          : %u\n        ARP Sent\n        Request        : "
     "%u\n        Reply          : %u\n        ARP Discard\n        ARP-Miss       : %u\n        Packet         : "
     "%u\n"},
    {ARP_RUN_FES_SMOOTH_S, 0x0859105b, FORCED,
     "Smooth with FES start. (Pid=0x%x Tbl=%u StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_FES_SMOOTH_E, 0x0859105c, FORCED,
     "Smooth with FES end. (Pid=0x%x Tbl=%u EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_MSG_STAT, 0x0859105f, REFRESH,
     "\nStatistics of message.\n        Message received\n        EUM      : %u\n        VSTM     : %u\n        RM     "
     "  : %u\n        FES      : %u\n        LLA/LDM  : %u\n        Message sent\n        EUM      : %u\n        VSTM  "
     "   : %u\n        RM       : %u\n        FES      : %u\n        LLA/LDM  : %u\n"},
    {ARP_RUN_APPLY_RM_S, 0x08591107, FORCED,
     "Apply RM service start. (Pid=0x%x VrId=%u Vpn=%u StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_APPLY_RM_E, 0x08591108, FORCED,
     "Apply RM service end. (Pid=0x%x VrId=%u Vpn=%u EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_RELEASE_RM_S, 0x08591109, FORCED,
     "Release RM service start. (Pid=0x%x VrId=%u Vpn=%u StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_RELEASE_RM_E, 0x0859110a, FORCED,
     "Release RM service end. (Pid=0x%x VrId=%u Vpn=%u EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_EUM_CSM_REG_S, 0x0859110b, FORCED,
     "EUM register consumer start. (Pid=0x%x StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_EUM_PDC_REG_S, 0x0859110c, FORCED,
     "EUM register producer start. (Pid=0x%x StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_EUM_SRV_REG_S, 0x0859110d, FORCED,
     "EUM register service start. (Pid=0x%x Type=%u StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_REG_RBS_S, 0x0859110e, FORCED,
     "Register RBS component start. (Pid=0x%x StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_REG_RBS_E, 0x0859110f, FORCED, "Register RBS component end. (Pid=0x%x EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_RBS_SRV_REG_S, 0x08591110, FORCED,
     "Register RBS service start. (Pid=0x%x RbpIndex=%u StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_RBS_SRV_REG_E, 0x08591111, FORCED,
     "Register RBS service end. (Pid=0x%x RbpIndex=%u EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_VSTM_SRV_REG_S, 0x08591112, FORCED,
     "Register VSTM service start. (Pid=0x%x StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_VSTM_SRV_REG_E, 0x08591113, FORCED,
     "Register VSTM service end. (Pid=0x%x EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_VSTM_SUB_S, 0x08591114, NEW, "Subscribe to VSTM start. (Pid=0x%x StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_VSTM_SUB_E, 0x08591115, NEW, "Subscribe to VSTM end. (Pid=0x%x EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_VSTM_UNSUB_S, 0x08591116, NEW, "Unsubscribe to VSTM start. (Pid=0x%x StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_VSTM_UNSUB_E, 0x08591117, NEW, "Unsubscribe to VSTM end. (Pid=0x%x EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_ARPLLA_OPPI_S, 0x08591118, FORCED,
     "ARP open pipe with LLA start. (Pid=0x%x PipeId=%u StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_LDMARP_OPPI_E, 0x08591119, FORCED,
     "LDM open pipe with ARP end. (Cid=0x%x PipeId=%u EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_SUB_IFM_VLAN_S, 0x0859112d, FORCED,
     "ARP subscribing to IFM VLAN start. (VR=%u VLAN=%s StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_SUB_IFM_VLAN_E, 0x0859112c, FORCED,
     "ARP subscribing to IFM VLAN end. (VR=%u VLAN=%s EndTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_UNSUB_IFM_VLAN_S, 0x0859112f, FORCED,
     "ARP unsubscribing to IFM VLAN start. (VR=%u VLAN=%s StartTime=%02u-%02u %02u:%02u:%02u)"},
    {ARP_RUN_UNSUB_IFM_VLAN_E, 0x0859112e, FORCED,
     "ARP unsubscribing to IFM VLAN end. (VR=%u VLAN=%s EndTime=%02u-%02u %02u:%02u:%02u)"},
};

// Kinds that last, such as an exceeded threshold, have both a TriggerTime and a RecoverTime and
// use STRICT or KEYED, so that one detail can take up both events. The kinds with one time or none
// are NEW, or SINGLE for the wrong sequence number.
constexpr ARP_PADS_FUNC g_astArpPadsExcpFunc[] = {
    {ARP_EXCP_IP_CONFLICT, 0x08591058, NEW,
     "Received an ARP packet with a duplicate IP address from the interface.(VR=%u, IfIndex=%u, IpAddress=%s, "
     "MacAddress=%02x%02x-%02x%02x-%02x%02x, PE-VLAN=%u, CE-VLAN=%u)",
     "IP_CONFLICT"},
    {ARP_EXCP_IP_MAC_CONFLICT, 0x08591065, NEW,
     "Received an ARP packet with duplicate IP address and duplicate MAC address from the interface.(VR=%u, "
     "IfIndex=%u, IpAddress=%s, MacAddress=%02x%02x-%02x%02x-%02x%02x, PE-VLAN=%u, CE-VLAN=%u)",
     "IP_MAC_CONFLICT"},
    {ARP_EXCP_MAC_CONFLICT, 0x08591064, NEW,
     "Received an ARP packet with a duplicate MAC address from the interface.(VR=%u, IfIndex=%u, IpAddress=%s, "
     "MacAddress=%02x%02x-%02x%02x-%02x%02x, PE-VLAN=%u, CE-VLAN=%u)",
     "MAC_CONFLICT"},
    {ARP_EXCP_ALL_ZERO_MAC, 0x08591063, NEW,
     "Received an ARP packet with all zero source MAC address.(%sSrcIp=%s SrcMac=%02x%02x-%02x%02x-%02x%02x)",
     "ALL_ZERO_MAC"},
    {ARP_EXCP_ALL_ZERO_IP, 0x08591066, NEW,
     "Received an ARP packet with all zero source IP address.(%sSrcIp=%s SrcMac=%02x%02x-%02x%02x-%02x%02x)",
     "ALL_ZERO_IP"},
    {ARP_EXCP_ERROR_PACKET, 0x08591062, NEW,
     "Received an error ARP packet.(%sSrcIp=%s SrcMac=%02x%02x-%02x%02x-%02x%02x)", "ERROR_PACKET"},
    {ARP_EXCP_ARP_EXCEED, 0x08591057, STRICT,
     "The number of ARP entries exceeded the threshold. (entPhysicalIndex=%u, Slot name=%s, Threshold=%u, Number of "
     "dynamic ARP entries=%u, Number of static ARP entries=%uTriggerTime=%02u-%02u %02u:%02u:%02u "
     "RecoverTime=%02u-%02u %02u:%02u:%02u)",
     "ARP_EXCEED"},
    {ARP_EXCP_ROUTER_EXCEED, 0x08591060, STRICT,
     "Local router number exceed the max spec.(Threshold=%u TriggerTime=%02u-%02u %02u:%02u:%02u RecoverTime=%02u-%02u "
     "%02u:%02u:%02u)",
     "ROUTER_EXCEED"},
    {ARP_EXCP_HOST_EXCEED, 0x08591061, STRICT,
     "Host number exceed the max spec.(Threshold=%u TriggerTime=%02u-%02u %02u:%02u:%02u RecoverTime=%02u-%02u "
     "%02u:%02u:%02u)",
     "HOST_EXCEED"},
    {ARP_EXCP_MISS_SUPRESS, 0x08591067, NEW,
     "Drop ARP-miss because ARP-miss speed-limit.(IfIndex=%u SrcIP=%s DstIP =%s)", "MISS_SUPRESS"},
    {ARP_EXCP_PACKET_SUPRESS, 0x08591068, NEW,
     "Discard the packet because ARP speed-limit.(IfIndex=%u SrcIP=%s DstIP=%s)", "PACKET_SUPRESS"},
    {ARP_EXCP_MASTER_BACKUP_OT, 0x08591069, KEYED,
     "Master backup overtime.(Cid=0x%x TriggerTime=%02u-%02u %02u:%02u:%02u RecoverTime=%02u-%02u %02u:%02u:%02u)",
     "MASTER_BACKUP_OT"},
    {ARP_EXCP_FES_SMTH_OT, 0x0859106a, KEYED,
     "Smooth with other component overtime.(Pid=0x%x TriggerTime=%02u-%02u %02u:%02u:%02u RecoverTime=%02u-%02u "
     "%02u:%02u:%02u)",
     "FES_SMTH_OT"},
    {ARP_EXCP_EUM_SMTH_OT, 0x0859106a, KEYED,
     "Smooth with other component overtime.(Pid=0x%x TriggerTime=%02u-%02u %02u:%02u:%02u RecoverTime=%02u-%02u "
     "%02u:%02u:%02u)",
     "EUM_SMTH_OT"},
    {ARP_EXCP_VSTM_SMTH_OT, 0x0859106a, KEYED,
     "Smooth with other component overtime.(Pid=0x%x TriggerTime=%02u-%02u %02u:%02u:%02u RecoverTime=%02u-%02u "
     "%02u:%02u:%02u)",
     "VSTM_SMTH_OT"},
    {ARP_EXCP_TBL_TREE_OS, 0x085910fc, KEYED,
     "ARP master backup tree overstocked. (Pid=0x%xTriggerTime=%02u-%02u %02u:%02u:%02u RecoverTime=%02u-%02u "
     "%02u:%02u:%02u)",
     "TBL_TREE_OS"},
    {ARP_EXCP_FES_TREE_OS, 0x085910fd, KEYED,
     "FES cache tree overstocked. (Pid=0x%x TriggerTime=%02u-%02u %02u:%02u:%02u RecoverTime=%02u-%02u "
     "%02u:%02u:%02u)",
     "FES_TREE_OS"},
    {ARP_EXCP_EUM_TREE_OS, 0x085910fe, KEYED,
     "EUM cache tree overstocked. (Pid=0x%x TriggerTime=%02u-%02u %02u:%02u:%02u RecoverTime=%02u-%02u "
     "%02u:%02u:%02u)",
     "EUM_TREE_OS"},
    {ARP_EXCP_SLAVE_FC_OT, 0x085910ff, NEW,
     "The duration of flow controlled by ARP slave overtime. (Pid=0x%x Sec=%u RecoverTime=%02u-%02u %02u:%02u:%02u)",
     "SLAVE_FC_OT"},
    {ARP_EXCP_EUM_FC_OT, 0x08591100, NEW,
     "The duration of flow controlled by EUM overtime. (Pid=0x%x Sec=%u RecoverTime=%02u-%02u %02u:%02u:%02u)",
     "EUM_FC_OT"},
    {ARP_EXCP_FES_FC_OT, 0x08591101, NEW,
     "The duration of flow controlled by FES overtime. (Pid=0x%x Sec=%u RecoverTime=%02u-%02u %02u:%02u:%02u)",
     "FES_FC_OT"},
    {ARP_EXCP_RBS_FC_OT, 0x08591102, NEW,
     "The duration of flow controlled by RBS overtime. (Pid=0x%x Sec=%u RecoverTime=%02u-%02u %02u:%02u:%02u)",
     "RBS_FC_OT"},
    {ARP_EXCP_FAKEARP_EXP, 0x08591103, NEW,
     "The count of fake-arp expired reached max value. (IfIndex=%u IpAddr=%s Count=%u TriggerTime=%02u-%02u "
     "%02u:%02u:%02u)",
     "FAKEARP_EXP"},
    {ARP_EXCP_MSG_ERR_SEQ, 0x08591104, SINGLE,
     "The number of sequence was wrong. (Pid=0x%x RecoverTime=%02u-%02u %02u:%02u:%02u)", "MSG_ERR_SEQ"},
    {ARP_EXCP_ARPFES_VERIFY, 0x08591105, NEW,
     "The time of ARP-FES verified  reached max value. (Pid=0x%x Sec=%u TriggerTime=%02u-%02u %02u:%02u:%02u)",
     "ARPFES_VERIFY"},
    {ARP_EXCP_ARPEUM_VERIFY, 0x08591106, NEW,
     "The time of ARP-EUM verified  reached max value. (Pid=0x%x Sec=%u TriggerTime=%02u-%02u %02u:%02u:%02u)",
     "ARPEUM_VERIFY"},
};

// Taking the table by reference lets the compiler work out the number of rows, so one search
// serves both tables and rows can be added without changing a size. Null means an unknown id.
template <size_t Rows>
const ARP_PADS_FUNC *FindRow(const ARP_PADS_FUNC (&table)[Rows], uint32_t id)
{
    for (const ARP_PADS_FUNC &row : table) {
        if (row.id == id) {
            return &row;
        }
    }
    return nullptr;
}

/// Writes a text whose values were collected before.
void FillText(char *room, size_t size, const char *format, const ARP_PADS_VALUES &values)
{
    // Takes turns between plain text and one conversion, using up one value for each. With
    // "Total=%u Add=%u" and the values 5 and 2 it adds "Total=", "5", " Add=" and "2". Values
    // beyond the last conversion are ignored, and Fill relies on this.
    ARP_TextWriter text(room, size);
    for (size_t next = 0; *format; next++) {
        const size_t plain = std::strcspn(format, "%");
        text.Add("%.*s", static_cast<int>(plain), format);
        format += plain;
        if (!*format) {
            return;
        }
        // Holds one conversion, cut out so that it can be used as a format of its own. It is taken
        // to end at the first u, x or s: for "%02u" strcspn gives 3, so the length is 4. Formats
        // in the tables must keep to these three letters and to at most seven characters, which
        // leaves one byte for the closing zero.
        char conversion[8] = {};  // "%02u"
        const size_t length = std::strcspn(format, "uxs") + 1;
        std::memcpy(conversion, format, length);
        format += length;
        const ARP_PADS_VALUE value = values[next];
        if (conversion[length - 1] != 's') {
            text.Add(conversion, value.number);
        } else {
            // A value without a text is taken for an IP address in its number. So "%s" serves both
            // for ready texts, such as a VLAN list, and for addresses.
            text.Add("%s", value.text ? value.text : ARP_IpText(value.number).text);
        }
    }
}

/// One event that is being recorded. A time that it has not got has year 0.
struct Event {
    const ARP_PADS_FUNC &row;
    ZEL_SYSTIME start, end;
    // Only a reference to the list of the caller, as is `row` to its table. An Event must
    // therefore not outlive the call that it was made for.
    const ARP_PADS_VALUES &values;
    // Tells peers apart for KEYED and SINGLE; the other rules store it in the detail but do not
    // look at it.
    uint64_t key;
    uint32_t kept;  // details that stay beside a new one
};

using Details = ARP_LIST_Each<&ARP_PADS_DETAIL_NODE::link>;

// Kinds under these rules add a detail for each event and limit their number in NewDetail. The
// others are cut back by Trim when a start comes.
bool IsOneEach(DetailRule rule)
{
    return rule == NEW || rule == FORCED;
}

// An end time with year 0 stands for no end yet. Only STRICT and KEYED go by this; a detail of a
// NEW kind that was made from a start also has no end, but nothing waits for one.
bool IsOpen(const ARP_PADS_DETAIL_NODE &detail)
{
    return detail.endTime.year == 0;
}

// Builds the text afresh from the values of the current event and the times in the detail. A
// missing start is left out, so that a text with only an end time finds it right after the values.
// The end is added even when empty: an open ROUTER_EXCEED shows "RecoverTime=00-00 00:00:00", and
// a text with no room for it leaves it unused. Since the values at an end replace those of the
// start, the end event has to bring the full set again.
void Fill(ARP_PADS_DETAIL_NODE *detail, const Event &event)
{
    ARP_PADS_VALUES values = event.values;
    if (detail->startTime.year != 0) {
        values.Add(detail->startTime);
    }
    values.Add(detail->endTime);
    FillText(detail->text, sizeof detail->text, event.row.text, values);
}

ARP_PADS_DETAIL_NODE *NewDetail(ARP_PADS_RECORD *record, const Event &event, ARP_COMP_CB *ctx)
{
    const ARP_MEM_HARMLESS harmless(ctx);
    ARP_PADS_DETAIL_NODE *detail = nullptr;
    // Run states keep 4 details beside the new one. With 4 in the list, 4 > 4 is false and a fifth
    // is allocated; from then on 5 > 4 holds, and the oldest is taken out, cleared and put in
    // front again. It has to leave the list first, because clearing it also wipes its link.
    if (IsOneEach(event.row.rule) && record->details.count > event.kept) {
        detail = ARP_LIST_Last<&ARP_PADS_DETAIL_NODE::link>(record->details);  // its memory serves again
        ARP_LIST_Remove(record->details, detail->link);
        *detail = {};
    } else {
        detail = ARP_New<ARP_PADS_DETAIL_NODE>(ARP_MEM_PADS, ctx);
    }
    // Without memory the event gets no detail. Record then writes nothing, but the count that it
    // has already raised stands.
    if (detail) {
        detail->startTime = event.start;
        // The end is taken over only when there is no start, so a detail with a start begins open
        // even if its event carries both times.
        if (event.start.year == 0) {
            detail->endTime = event.end;
        }
        detail->createSecond = ARP_TIMER_PUB_GetCurSecond();
        detail->key = event.key;
        // Comes after the times are set, because Fill reads them from the detail and not from the
        // event.
        Fill(detail, event);
        ARP_LIST_AddFirst(record->details, detail->link);
    }
    return detail;
}

ARP_PADS_DETAIL_NODE *RefreshDetail(ARP_PADS_RECORD *record, const Event &event, ARP_COMP_CB *ctx)
{
    // A REFRESH kind gets a second detail from nowhere, so the last one is the only one. It is
    // overwritten in place, and the statistics before it are lost.
    ARP_PADS_DETAIL_NODE *detail = ARP_LIST_Last<&ARP_PADS_DETAIL_NODE::link>(record->details);
    if (!detail) {
        return NewDetail(record, event, ctx);
    }
    detail->createSecond = ARP_TIMER_PUB_GetCurSecond();
    detail->startTime = event.start;
    detail->endTime = event.end;
    Fill(detail, event);
    return detail;
}

ARP_PADS_DETAIL_NODE *SingleDetail(ARP_PADS_RECORD *record, const Event &event, ARP_COMP_CB *ctx)
{
    // Begins with the newest detail as the fallback, so that an event whose key is not found still
    // has a place to go. Only an empty list leads to a new detail.
    ARP_PADS_DETAIL_NODE *found = ARP_LIST_First<&ARP_PADS_DETAIL_NODE::link>(record->details);
    if (!found) {
        return NewDetail(record, event, ctx);
    }
    for (ARP_PADS_DETAIL_NODE &detail : Details(record->details)) {
        if (detail.key == event.key) {
            found = &detail;
        }
    }
    found->startTime = event.start;
    Fill(found, event);
    return found;
}

void Close(ARP_PADS_DETAIL_NODE *detail, const Event &event)
{
    // The end must be set before the text is built again. The start time stays as it was, so the
    // text then shows the whole span.
    detail->endTime = event.end;
    Fill(detail, event);
}

ARP_PADS_DETAIL_NODE *StrictDetail(ARP_PADS_RECORD *record, const Event &event, ARP_COMP_CB *ctx)
{
    ARP_PADS_DETAIL_NODE *oldest = ARP_LIST_Last<&ARP_PADS_DETAIL_NODE::link>(record->details);
    const bool open = oldest && IsOpen(*oldest);
    // A start while the oldest detail is still open changes nothing in it: the first trigger time
    // and the first values stay. Returning it still allows Record to log the same text again once
    // the interval has passed.
    if (event.end.year == 0) {
        return open ? oldest : NewDetail(record, event, ctx);
    }
    if (!open) {
        return nullptr;
    }
    // Details are added in front, so going by `previous` from the last one runs from old to new.
    // The walk stops at the head of the list, which belongs to no detail and must not go through
    // RecordOf.
    for (ARP_LINK *link = &oldest->link; link != &record->details.head; link = link->previous) {
        ARP_PADS_DETAIL_NODE *detail = RecordOf<&ARP_PADS_DETAIL_NODE::link>(link);
        if (!IsOpen(*detail)) {
            return nullptr;
        }
        Close(detail, event);
        oldest = detail;
    }
    return oldest;
}

ARP_PADS_DETAIL_NODE *KeyedDetail(ARP_PADS_RECORD *record, const Event &event, ARP_COMP_CB *ctx)
{
    // Several peers can be open at once. If key 7 and then key 9 start, there are two open
    // details, and an end for 7 closes only the first of them. A second start for 7 before its end
    // finds the open detail and returns it unchanged, so a peer has one open detail at most.
    for (ARP_PADS_DETAIL_NODE &detail : Details(record->details)) {
        if (IsOpen(detail) && detail.key == event.key) {
            if (event.end.year != 0) {
                Close(&detail, event);
            }
            return &detail;
        }
    }
    // An end that finds no open detail for its peer has nothing to close and yields null, so it is
    // not logged either.
    return event.end.year == 0 ? NewDetail(record, event, ctx) : nullptr;
}

/// The detail that tells the event, or null when there is nothing to tell.
ARP_PADS_DETAIL_NODE *Build(ARP_PADS_RECORD *record, const Event &event, ARP_COMP_CB *ctx)
{
    switch (event.row.rule) {
    case REFRESH:
        return RefreshDetail(record, event, ctx);
    case SINGLE:
        return SingleDetail(record, event, ctx);
    case STRICT:
        return StrictDetail(record, event, ctx);
    case KEYED:
        return KeyedDetail(record, event, ctx);
    // Takes NEW and FORCED, which differ only in how often Record writes them.
    default:
        return NewDetail(record, event, ctx);
    }
}

/// Frees all details but the newest ones; what still goes on for a peer stays.
void Trim(ARP_PADS_RECORD *record, uint32_t kept, DetailRule rule)
{
    // Runs from the newest to the oldest and frees entries on the way. With `kept` 1 and a KEYED
    // list of closed, open, closed, the first uses up the allowance, the second stays because its
    // end is still to come, and the third is freed. Open details can thus push the list beyond
    // `kept`.
    for (ARP_PADS_DETAIL_NODE &detail : Details(record->details)) {
        if (kept > 0) {
            kept--;
        } else if (rule != KEYED || !IsOpen(detail)) {
            ARP_LIST_Free<&ARP_PADS_DETAIL_NODE::link>(record->details, detail);
        }
    }
}

void Write(ARP_PADS_RECORD *record, const ARP_PADS_DETAIL_NODE *detail, const ARP_PADS_FUNC &row, ARP_COMP_CB *ctx)
{
    // Cuts off the fixed title, so "Smooth with EUM end. (Pid=0x2a ...)" is logged from the blank
    // after the dot on. The first dot is the right one only as long as no value with a dot, such
    // as an IP address, stands before it.
    const char *point = std::strchr(detail->text, '.');
    // Set before the outcome is known, so a failed log call starts the interval anew as well.
    record->lastWriteSecond = ARP_TIMER_PUB_GetCurSecond();
    if (!point) {
        return;
    }
    // The text goes in as a value and not as the format, so a percent sign within it would be
    // logged as it is.
    if (const uint32_t result = ZEL_MaintainLog(ctx->CompCid, row.logId, "%s", point + 1)) {
        ARP_Debug_ErrorText(0, 0, 0, ctx, "Fail to write maintain log. ret = 0x%x", result);
    }
}

uint32_t Record(ARP_LIST &records, uint32_t phase, const Event &event, ARP_COMP_CB *ctx)
{
    ARP_PADS_RECORD *record = ARP_PADS_FindRecord(records, event.row.id);
    if (record) {
        // Only a start raises the count, so that a start and its end count as one: start, end,
        // start gives 2. A new record begins with 1 for the event that creates it.
        record->count += phase == ARP_PADS_START;
        // Trimming comes before Build, so up to `kept` older details remain beside the one that
        // this start may add. The kinds left out here are limited in NewDetail instead.
        if (!IsOneEach(event.row.rule) && phase == ARP_PADS_START) {  // an end finds what its start left
            Trim(record, event.kept, event.row.rule);
        }
    } else {
        const ARP_MEM_HARMLESS harmless(ctx);
        record = ARP_New<ARP_PADS_RECORD>(ARP_MEM_PADS, ctx);
        // The only failure that is reported back; a missing detail still gives ARP_RESULT_OK.
        // Nothing has been linked into the list at this point.
        if (!record) {
            return ARP_RESULT_FAIL;
        }
        record->type = event.row.id;
        record->count = 1;
        ARP_LIST_AddFirst(records, record->link);
    }
    const ARP_PADS_DETAIL_NODE *detail = Build(record, event, ctx);
    const uint32_t silence = ARP_TIMER_PUB_GetCurSecond() - record->lastWriteSecond;
    // A last write of 0 marks a record that has not been written yet, so the first detail goes out
    // at once. For a KEYED kind, a start at second 1000 is written, one for another peer at 1300
    // is not, and the end at 1310 is. That sets the interval again, so a start at 1910 stays
    // silent and one at 1911 is written, as 601 > 600.
    if (detail && (phase == ARP_PADS_END || event.row.rule == FORCED || record->lastWriteSecond == 0 ||
                   silence > WRITE_SECONDS)) {
        Write(record, detail, event.row, ctx);
    }
    return ARP_RESULT_OK;
}

// An end gets no start time and a start gets no end time; the missing one is a zeroed ZEL_SYSTIME,
// which the rules recognise by its year 0. A phase that is neither of the two gets the same time
// for both.
Event MakeEvent(const ARP_PADS_FUNC &row, uint32_t phase, const ZEL_SYSTIME &time, const ARP_PADS_VALUES &values,
                uint64_t key, uint32_t kept)
{
    return {
        row, phase == ARP_PADS_END ? ZEL_SYSTIME{} : time, phase == ARP_PADS_START ? ZEL_SYSTIME{} : time, values, key,
        kept};
}

void FreeRecords(ARP_LIST &records)
{
    for (ARP_PADS_RECORD &record : ARP_LIST_Each<&ARP_PADS_RECORD::link>(records)) {
        // The details go first, because their list lives in the record that is freed next.
        ARP_LIST_FreeAll<&ARP_PADS_DETAIL_NODE::link>(record.details);
        ARP_LIST_Free<&ARP_PADS_RECORD::link>(records, record);
    }
}

}  // namespace

void ARP_PADS_RecordRunState(uint32_t runState, uint32_t phase, const ZEL_SYSTIME &time, const ARP_PADS_VALUES &values,
                             ARP_COMP_CB *ctx)
{
    // Asked before the table is searched or `ctx->pads` is read, so a call costs little while the
    // function is off.
    if (!ARP_PADS_IsFunctionEnable(ctx)) {
        return;
    }
    const ARP_PADS_FUNC *row = FindRow(g_astArpPadsRunSateFunc, runState);
    if (!row) {
        return;
    }
    // The key is always 0 here, so run states cannot be told apart by peer; the rules in their
    // table do without one. The time comes from the caller, unlike that of an exception.
    Record(ctx->pads->runStates, phase, MakeEvent(*row, phase, time, values, 0, RUN_DETAILS), ctx);
}

void ARP_PADS_RecordExcp(uint32_t type, uint32_t phase, const ARP_PADS_VALUES &values, uint64_t key, ARP_COMP_CB *ctx)
{
    if (!ARP_PADS_IsFunctionEnable(ctx)) {
        return;
    }
    const ARP_PADS_FUNC *row = FindRow(g_astArpPadsExcpFunc, type);
    if (!row) {
        return;
    }
    // Exceptions are stamped with the time of this call, so they should be reported when they
    // happen. At an end this becomes the recover time.
    ZEL_SYSTIME now;
    ZEL_GMT_SystimeGet(&now);
    Record(ctx->pads->exceptions, phase, MakeEvent(*row, phase, now, values, key, EXCP_DETAILS), ctx);
}

// Also used by Record to decide between a new record and an existing one, so a list holds one
// record per type. The record still belongs to the list, and null means that this kind has not
// occurred since the list was last emptied.
ARP_PADS_RECORD *ARP_PADS_FindRecord(const ARP_LIST &records, uint32_t type)
{
    for (ARP_PADS_RECORD &record : ARP_LIST_Each<&ARP_PADS_RECORD::link>(records)) {
        if (record.type == type) {
            return &record;
        }
    }
    return nullptr;
}

// Searches the exceptions only, so the caller must be ready for null when it passes an unknown
// type.
const char *ARP_PADS_GetExcpType(uint32_t type)
{
    const ARP_PADS_FUNC *row = FindRow(g_astArpPadsExcpFunc, type);
    return row ? row->name : nullptr;
}

// Does not ask whether the function is enabled, so records from before it was switched off can be
// freed too. `ctx->pads` must still exist.
void ARP_PADS_FreeRecords(ARP_COMP_CB *ctx)
{
    FreeRecords(ctx->pads->exceptions);
    FreeRecords(ctx->pads->runStates);
}
