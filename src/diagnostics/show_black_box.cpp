/*
 * Turns records of the black box into text, one item per call. ARP_MNT_BB_GetBBox looks up the
 * event in a constant table: plain kinds fill the row's format from the first bytes of the record,
 * the others go to a decoder chosen by event. They all share the caller's counter through Display,
 * which numbers the items across the records of a journal. A decoder must ask Display::Reaches
 * once per item before it writes, because that call also does the counting.
 */
#include "diagnostics/show_black_box.h"

#include <algorithm>

#include "frame/arp_common.h"
#include "frame/wire.h"

namespace {

/// How the data of a record fills its text.
enum PrintKind : uint16_t {
    NOTHING = 0,
    ONE_U32 = 1,
    ONE_U16 = 2,
    TWO_U32 = 3,
    TWO_U16 = 4,
    TEXT = 5,
    // The row's format is then a mere heading; the decoder adds the values and does the counting.
    OWN = 0xFFFF,  // a display of its own
};

struct ARP_BB_INFO {
    uint16_t eventId;  // ARP_BB_EVENT
    uint16_t kind;     // PrintKind
    // For the plain kinds this is a real format string whose conversions must match `kind`, since
    // the values are passed without a look at the text. With OWN it is written as it stands.
    const char *format;
};

// Searched from the top by event, so the order of the rows is free as long as no event is listed
// twice. An event without a row is left out of the display and takes up no item number.
constexpr ARP_BB_INFO g_astArpBBInfo[] = {
    {ARP_BB_COMP_STATUS, ONE_U32, "Receive component status change to : %u (0:aval, 1:unaval) \r\n"},
    {ARP_BB_FLOW_RELEASE, NOTHING, "Receive component flow-ctrl release \r\n"},
    {ARP_BB_FES_SUBSCRIBE, TWO_U16, "Receive fes subscribe. TlvType = %u, TblId = %u(7:ARP, 61:MFF).\r\n"},
    {ARP_BB_FES_UNSUBSCRIBE, TWO_U16, "Receive fes unsubscribe. TlvType = %u, TblId = %u(7:ARP, 61:MFF).\r\n"},
    {ARP_BB_FES_SUBSCRIBE_ACK, TWO_U16,
     "ARP respond fes subscribe/unsubscribe. MsgType = %u, TblId = %u(7:ARP, 61:MFF).\r\n"},
    {ARP_BB_FES_SEQ_ERR, OWN, "Receive fes seq err.\r\n"},
    {ARP_BB_FES_SEQ_ERR_ACK, OWN, "ARP ack fes seq err.\r\n"},
    {ARP_BB_FES_SMOOTH_REQ, ONE_U16, "Receive fes smooth request.\r\n"},
    {ARP_BB_FES_VERIFY_REQ, ONE_U16, "Receive fes verify req tlvType %u.\r\n"},
    {ARP_BB_FES_SMOOTH_REQ_ACK, NOTHING, "ARP ack fes smooth request.\r\n"},
    {ARP_BB_FES_SMOOTH_START_ACK, TWO_U16,
     "Receive fes smooth start ack. TlvType = %u, TblId = %u(7:ARP, 61:MFF).\r\n"},
    {ARP_BB_FES_SMOOTH_END_ACK, TWO_U16, "Receive fes smooth end ack. TlvType = %u, TblId = %u(7:ARP, 61:MFF).\r\n"},
    {ARP_BB_FES_SMOOTH_SEND, OWN, "ARP send smooth msg.\r\n"},
    {ARP_BB_FES_ITEM_SEND, OWN, "ARP send item to fes. "},
    {ARP_BB_EUM_RECEIVE, OWN, "Receive eum msg. "},
    {ARP_BB_EUM_SEQ_ERR, NOTHING, "ARP send seq err msg.\r\n"},
    {ARP_BB_EUM_SMOOTH_SEND, ONE_U16, "ARP send smooth msg %u (4:smth beg, 5:smth end).\r\n"},
    {ARP_BB_EUM_ITEM_SEND, OWN, "ARP send item to eum. "},
    {ARP_BB_PKT_SRV_REQUEST, OWN, "Receive packet service request. \r\n"},
    {ARP_BB_ACK_SEND, NOTHING, "ARP send ack msg. \r\n"},
    {ARP_BB_PKT_SRV_REPLY, OWN, "ARP send reply msg. \r\n"},
    {ARP_BB_PIPE_OPEN_REQ, ONE_U32, "Receive pipe open request. pipeId = %u .\r\n"},
    {ARP_BB_PIPE_OPEN_ANSWER, TWO_U32,
     "ARP respond the pipe open request. pipeId = %u, result = %u.(0:refuse,1:accept)\r\n"},
    {ARP_BB_PIPE_OPEN_RSP, TWO_U32, "Receive pipe open respond. pipeId = %u, result = %u.\r\n"},
    {ARP_BB_PIPE_CLOSE_REQ, ONE_U32, "Receive pipe close request. pipeId = %u .\r\n"},
    {ARP_BB_PIPE_CLOSE_RSP, ONE_U32, "Receive pipe close respond. pipeId = %u .\r\n"},
    {ARP_BB_PIPE_ACCEPT_RSP, ONE_U32, "Receive pipe open request accept respond. pipeId = %u .\r\n"},
    {ARP_BB_PIPE_OPEN_LLA, ONE_U32, "ARP open pipe to LLA. pipeId = %u .\r\n"},
    {ARP_BB_PIPE_CLOSE_LLA, ONE_U32, "ARP close pipe to LLA. pipeId = %u .\r\n"},
    {ARP_BB_PIPE_CLOSE_LDM, ONE_U32, "ARP close pipe to LDM. pipeId = %u .\r\n"},
    {ARP_BB_IFM_MAC_CHANGE, OWN, "Receive ifm Mac Change. "},
    {ARP_BB_GRATIS_SEND, TWO_U32, "ARP send gratis arp packet.if=%u, ip=0x%x\r\n"},
    {ARP_BB_REGISTER_SEND, NOTHING, "ARP send register msg.\r\n"},
    {ARP_BB_REGISTER_ACK, NOTHING, "ARP receive register msg.\r\n"},
    {ARP_BB_MSG_NO_MEMORY, NOTHING, "ARP msg alloc fail.\r\n"},
    {ARP_BB_MSG_SEND_FAIL, NOTHING, "ARP msg send fail.\r\n"},
    {ARP_BB_TEXT, TEXT, "%s.\r\n"},
    {ARP_BB_IF_CREATE, ONE_U32, "ARP rcv interface create from smp. ifindex = %u .\r\n"},
    {ARP_BB_VSTM_MSG, NOTHING, "Receive Vstm Msg.\r\n "},
    {ARP_BB_VSTM_APPLY, NOTHING, "Send apply service to Vstm.\r\n"},
    {ARP_BB_VSTM_BATCH_ACK, NOTHING, "Send VSTM Batch Ack.\r\n"},
    {ARP_BB_VSTM_SEQ_ERR, NOTHING, "ARP send seq err msg.\r\n"},
    {ARP_BB_VSTM_APPLY_ACK_TYPE, NOTHING, "ARP receive apply ack,TLV type error.\r\n"},
    {ARP_BB_VSTM_APPLY_REFUSED, NOTHING, "ARP receive vstm apply not succeed.\r\n"},
    {ARP_BB_VSTM_APPLY_FAIL, NOTHING, "ARP apply service falied.\r\n"},
    {ARP_BB_VSTM_NO_PID, NOTHING, "ARP find vstm pid failed.\r\n"},
    {ARP_BB_VSTM_ADD_SUB, NOTHING, "ARP add sub node.\r\n"},
    {ARP_BB_VSTM_SUBSCRIBE, TWO_U32, "ARP send subscribe msg.vni(%d),vr(%d)\r\n"},
    {ARP_BB_VSTM_SUBSCRIBE_ACK, NOTHING, "ARP receive subscribe/unsubscribe ACK.\r\n"},
    {ARP_BB_VSTM_TLV_TYPE, NOTHING, "ARP receive TLV type is error.\r\n"},
    {ARP_BB_VSTM_TLV_REFUSED, NOTHING, "ARP receive TLV retcode is not succeed.\r\n"},
    {ARP_BB_VSTM_SUBSCRIBED, NOTHING, "ARP receive subscribe succeed.\r\n"},
    {ARP_BB_VSTM_BATCH_BEGIN, NOTHING, "ARP receive batch begin msg.\r\n"},
    {ARP_BB_VSTM_EXT_WRONG, ONE_U32, "ARP receive ext is wrong.usExtHeaderNum:%u\r\n"},
    {ARP_BB_VSTM_BATCH_NO_VNI, ONE_U32, "ARP receive batch begin msg vni/bd not find. vni:%u\r\n"},
    {ARP_BB_EUM_VERIFY_SEND, ONE_U16, "ARP send verify msg %u (7:verify beg, 8:verify end).\r\n"},
};

// As wide as what Display::Time writes, 2 + 5 + 1 + 12 + 1 = 21 columns, so that further lines
// start below the heading.
constexpr const char INDENT[] = "                     ";

const ARP_BB_INFO *FindInfo(uint16_t eventId)
{
    for (const ARP_BB_INFO &row : g_astArpBBInfo) {
        if (row.eventId == eventId) {
            return &row;
        }
    }
    return nullptr;
}

/// One display in progress.
struct Display {
    // Borrowed, like the record and the heading: a Display lives no longer than one call of
    // ARP_MNT_BB_GetBBox.
    ARP_TextWriter &page;
    const ARP_BBOX_NODE &record;
    const char *heading;
    // Counts from 0 over the whole journal, not within this record.
    uint32_t wanted;
    // Belongs to the caller and carries on from record to record. With 3 wanted, a message of
    // three items raises it from 0 to 3 without showing anything, and the plain record behind it
    // is the match.
    uint32_t *counter;

    /// True for the wanted item; any other is passed.
    bool Reaches() const
    {
        if (*counter == wanted) {
            return true;
        }
        // A match leaves the counter alone, so a further call would be true again; whoever shows
        // an item has to return right after it.
        ++*counter;
        return false;
    }

    void Time() const
    {
        const ZEL_SYSTIME &time = record.time;
        page.Add("  %02u-%02u %02u:%02u:%02u:%03u ", time.month, time.day, time.hour, time.minute, time.second,
                 time.millisecond);
    }

    void Heading() const
    {
        Time();
        // Written through %s, so that a percent sign in a heading stays text.
        page.Add("%s", heading);
    }

    HostReader Stored() const
    {
        return HostReader(record.data, record.length);
    }

    WireReader Copied() const
    {
        // The same bytes as in Stored, but for messages kept in the form they had on the wire. The
        // two readers are not interchangeable, and the packet service needs both for one record.
        return WireReader(record.data, record.length);
    }
};

uint32_t ARP_MNT_BB_GetBBox_FesSeqErr(const Display &display)
{
    if (!display.Reaches()) {
        return ARP_RESULT_FAIL;
    }
    HostReader data = display.Stored();
    display.Heading();
    // The sequence number lies between the two types in the record, at 4, though it is written
    // last.
    display.page.Add("%sTlvType=%u, MsgType=%u, SequenceNo=%u.\r\n", INDENT, data.U16(0), data.U16(8), data.U32(4));
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_BB_GetBBox_FesSndSmth(const Display &display)
{
    if (!display.Reaches()) {
        return ARP_RESULT_FAIL;
    }
    HostReader data = display.Stored();
    display.Heading();
    display.page.Add("%sMsgType = %u(18:smth beg, 19: smth end), TblId = %u. SeqNo = %u.\r\n", INDENT, data.U8(3),
                     data.U16(8), data.U32(12));
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_BB_GetBBox_PktSrv(const Display &display)
{
    if (!display.Reaches()) {
        return ARP_RESULT_FAIL;
    }
    WireReader item = display.Copied();
    // The length at 2 leaves out the 4 bytes of type and length, hence the addition: behind an
    // item with length 88 the request starts at 92. What lies there is read as stored, unlike the
    // item itself.
    HostReader request = display.Stored().From(item.U16(2) + 4u);  // who asked, behind the item
    ARP_TextWriter &page = display.page;
    display.Heading();
    page.Add("%sInstanceId=%u, SequenceNo=%u\r\n", INDENT, request.U32(8), request.U32(4));
    page.Add("%sSrvType=0x%x, AttFlag=0x%x, PktType=%u, Vs=%u,Vrf=%u, If=%u, BridgeID=%u \r\n", INDENT, item.U32(4),
             item.U32(8), item.U8(12), item.U32(16), item.U32(20), item.U32(24), item.U32(28));
    page.Add("%sSrcIp=0x%x, DstIp=0x%x, SrcMac=" ARP_MAC_FORMAT ", DstMac=" ARP_MAC_FORMAT " \r\n", INDENT,
             item.U32(32), item.U32(36), ARP_MAC_BYTES(item.Mac(40)), ARP_MAC_BYTES(item.Mac(46)));
    page.Add("%sCeVid=%u, PeVid=%u, PrunePort=%u, SendTimes=%u, ExpireTime=%u, Result=%u \r\n", INDENT, item.U16(52),
             item.U16(54), item.U32(56), item.U16(60), item.U16(62), item.U32(64));
    page.Add("%sExtendInfo=", INDENT);
    // Twenty bytes, 68 to 87, are shown raw in hexadecimal, without being taken for numbers.
    for (size_t at = 68; at < 88; at++) {
        page.Add("%02x ", item.U8(at));
    }
    page.Add("\r\n%sappendTlvLen=%u\r\n", INDENT, item.U16(90));
    return ARP_RESULT_OK;
}

// ---- messages exchanged with user management: items {u16 type, u16 length, value} behind a head of 12 bytes

constexpr size_t EUM_HEAD = 12;

// Offsets count from the type of the extension, so its value starts at 4. A type without a case
// adds nothing to the line that the caller has already written for it.
void ARP_MNT_BB_GetBBox_EumArp_ExtData(ARP_TextWriter &page, WireReader extension, uint16_t type)
{
    switch (type) {
    case 19: {
        page.Add("%sExtVxlanInfo: TnlType=%02u, Vni=%u, ", INDENT, extension.U8(24), extension.U32(12));
        if (extension.U8(24) == 42) {
            // The address lies in an extension of its own, behind those of types 19 and 20.
            uint8_t address[16] = {};
            // The offset reaches beyond this extension: type 19 ends with the MAC address at 26 +
            // 6 = 32, type 20 takes 4 + 4 = 8 more, and the head of the third another 4, which
            // makes 44. This holds only while the three follow each other in that order.
            extension.Copy(44, address, sizeof address);
            char text[40];
            ARP_COMMON_Ipv6Addr2Str(text, sizeof text, address);
            page.Add("VtepIp6=%s, ", text);
        } else {
            page.Add("VtepIp=0x%x, ", extension.U32(16));
        }
        page.Add("l2SubIfIdx=%u, mainIfIdx=%u, usrTblType=%u MacAddr=" ARP_MAC_FORMAT ".\r\n", extension.U32(4),
                 extension.U32(8), extension.U32(20), ARP_MAC_BYTES(extension.Mac(26)));
        break;
    }
    case 20:
        page.Add("%sExtBDInfo: BdId=%u. \r\n ", INDENT, extension.U32(4));
        break;
    case 34:
        page.Add("%sExtIpUnnumInfo: IpUnnumFlag=%u. \r\n ", INDENT, extension.U8(4));
        break;
    }
}

void ARP_MNT_BB_GetBBox_EumArp(ARP_TextWriter &page, WireReader item)
{
    // Types 3 to 5 are bare notices, so they return before the fields of a user and the extensions
    // are read. Other values, known or not, are shown with all fields.
    const uint16_t notifyType = item.U16(4);
    switch (notifyType) {
    case 3:
        page.Add("%sNotifyType=request smooth. \r\n", INDENT);
        return;
    case 4:
        page.Add("%sNotifyType=smooth begin. \r\n", INDENT);
        return;
    case 5:
        page.Add("%sNotifyType=smooth end. \r\n", INDENT);
        return;
    }
    const uint16_t extensions = item.U16(30);
    page.Add(
        "%sNotifyType=%u (1:Ass, 2:DeAss), IP=0x%x, Vs=%u, Vrf=%u, If=%u, Pevid=%u, Cevid=%u, opcode=%u, "
        "Result=%u (1:pass), ExtTlvNum=%u.\r\n",
        INDENT, notifyType, item.U32(8), item.U32(12), item.U32(16), item.U32(20), item.U16(24), item.U16(26),
        item.U16(6), item.U16(28), extensions);
    size_t at = 32;
    // Bounded twice: by the number the message claims, and by the bytes that are left for another
    // head, in case the number is too high.
    for (uint16_t i = 0; i < extensions && at + 4 <= item.Length(); i++) {
        WireReader extension = item.From(at);
        const uint16_t type = extension.U16(0);
        page.Add("%sExtTlvType=%u. \r\n", INDENT, type);
        ARP_MNT_BB_GetBBox_EumArp_ExtData(page, extension, type);
        // Length 28 at offset 32 leads to 64. The 4 bytes of the head are added even to a length
        // of 0, so the walk moves on each time.
        at += 4 + size_t{extension.U16(2)};
    }
}

void ARP_MNT_BB_GetBBox_EumUsrIP(ARP_TextWriter &page, WireReader item)
{
    // Gateways fill 36 to 99, at most (100 - 36) / 4 = 16 of them. An item with length 40 ends at
    // 44 and has two, at 36 and 40; one with length 32 or less has none.
    const size_t end = std::min(size_t{100}, size_t{4} + item.U16(2));  // the next user follows
    for (size_t at = 36; at < end; at += 4) {
        // An empty place is passed over and doesn't end the list.
        if (const uint32_t gateway = item.U32(at)) {
            page.Add("GwIP=0x%x, ", gateway);
        }
    }
}

void ARP_MNT_BB_GetBBox_EumUsr(ARP_TextWriter &page, WireReader item)
{
    const uint16_t operation = item.U16(0);
    // Whatever is not 4 is read in the layout of a deletion.
    const bool isAdd = operation == 4;
    // The MAC address, for example, lies at 8 for an added user and at 12 for a deleted one. The
    // field at 4 comes before the moved address and keeps its place in both.
    const size_t shift = isAdd ? 0 : 4;  // the address of a deleted user comes first
    page.Add("%sopcode=%u (4:add, 5:del), Type=%u (0:static, 1:dyn), Mac=" ARP_MAC_FORMAT ", Vs=%u, HostIf=%u\r\n%s",
             INDENT, operation, item.U16(14 + shift), ARP_MAC_BYTES(item.Mac(8 + shift)), item.U32(4),
             item.U32(16 + shift), isAdd ? "" : INDENT);
    page.Add("Pevid=%u, Cevid=%u, MapVid=%u, Vrf=%u, HostIp=0x%x", item.U16(20 + shift), item.U16(22 + shift),
             item.U16(24 + shift), item.U32(28 + shift), item.U32(isAdd ? 32 : 8));
    if (isAdd) {
        ARP_MNT_BB_GetBBox_EumUsrIP(page, item);
    }
    // The gateways go on in the line of the host address, so it can be closed only here.
    page.Add("\r\n");
}

void ARP_MNT_BB_GetBBox_EumSrvIf(ARP_TextWriter &page, WireReader item)
{
    page.Add("%sIf=%u \r\n", INDENT, item.U32(8));
}

/// Shows the wanted item of a message, the first one behind the heading. The walk ends when fewer than `shortest` bytes
/// are left.
template <class Title, class Show>
uint32_t ShowItems(const Display &display, size_t shortest, Title title, Show show)
{
    WireReader message = display.Copied();
    // The sum is compared, not the difference, because a message shorter than its head would make
    // an unsigned difference wrap to a huge value.
    for (size_t at = EUM_HEAD; at + shortest <= message.Length();) {
        WireReader item = message.From(at);
        if (display.Reaches()) {
            // Time, heading and title go with the first item alone; later items appear without
            // them on their pages. The title gets the item because one kind of message names its
            // type there.
            if (at == EUM_HEAD) {
                display.Heading();
                title(item);
            }
            show(display.page, item);
            return ARP_RESULT_OK;
        }
        // Passes the type and length along with the value: an item with length 20 at 12 is
        // followed by one at 36.
        at += 4 + size_t{item.U16(2)};
    }
    // The counter has now risen by the number of items walked, so the next record goes on from
    // there.
    return ARP_RESULT_FAIL;
}

/// Messages without items that are shown.
constexpr struct {
    uint8_t type;
    // Brings its own line end, because the headings of these events leave the line open.
    const char *text;
} EUM_TEXTS[] = {
    {0, "MsgType: producer register\r\n"}, {3, "MsgType: push begin\r\n"},         {5, "MsgType: push end\r\n"},
    {6, "MsgType: push data seq err\r\n"}, {11, "MsgType: customer register\r\n"},
};

uint32_t ARP_MNT_BB_GetBBox_EumParseMsg(const Display &display)
{
    // A record without data is no item: it fails before anything is counted.
    if (!display.record.data) {
        return ARP_RESULT_FAIL;
    }
    WireReader message = display.Copied();
    const uint8_t type = message.U8(3);
    ARP_TextWriter &page = display.page;
    switch (type) {
    case 1:
    case 2:
        return ShowItems(
            display, 1, [&](WireReader) { page.Add("[MsgType: ifservice %u(1:reg, 2:unreg)]\r\n", type); },
            ARP_MNT_BB_GetBBox_EumSrvIf);
    case 4:
    case 7:
        return ShowItems(
            display, 4, [&](WireReader) { page.Add("MsgType: pushdata %u(4:batch, 7:real)\r\n", type); },
            ARP_MNT_BB_GetBBox_EumUsr);
    case 8:
        // The fixed fields of such an item end at 32, where its extensions start, so a shorter
        // rest is not shown.
        return ShowItems(
            display, 32,
            [&](WireReader item) {
                page.Add("MsgType: notify qinq msg, TranNo=%u, TLVType=%u\r\n", message.U32(4), item.U16(0));
            },
            ARP_MNT_BB_GetBBox_EumArp);
    }
    // Must stay behind the switch: the types above count their items in ShowItems, and asking here
    // first would count once too often.
    if (!display.Reaches()) {
        return ARP_RESULT_FAIL;
    }
    display.Heading();
    for (const auto &row : EUM_TEXTS) {
        if (row.type == type) {
            page.Add("%s", row.text);
            return ARP_RESULT_OK;
        }
    }
    // An unlisted type is still an item; it shows the heading and an empty rest of the line.
    page.Add("\r\n");
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_BB_GetBBox_Complex(const Display &display)
{
    // Both directions of an exchange share a decoder where their layout is the same; the heading
    // tells them apart.
    switch (display.record.eventId) {
    case ARP_BB_FES_SEQ_ERR:
    case ARP_BB_FES_SEQ_ERR_ACK:
        return ARP_MNT_BB_GetBBox_FesSeqErr(display);
    case ARP_BB_FES_SMOOTH_SEND:
        return ARP_MNT_BB_GetBBox_FesSndSmth(display);
    case ARP_BB_EUM_RECEIVE:
    case ARP_BB_EUM_ITEM_SEND:
        return ARP_MNT_BB_GetBBox_EumParseMsg(display);
    case ARP_BB_PKT_SRV_REQUEST:
    case ARP_BB_PKT_SRV_REPLY:
        return ARP_MNT_BB_GetBBox_PktSrv(display);
    }
    // Without a case the counter stays as it was, so the event takes no item number.
    return ARP_RESULT_FAIL;
}

}  // namespace

uint32_t ARP_MNT_BB_GetBBox(ARP_TextWriter &page, uint32_t wanted, uint32_t *counter, const ARP_BBOX_NODE *record)
{
    // The record is read at once and must not be null. The counter has to be 0 before the first
    // record of a journal.
    const ARP_BB_INFO *info = FindInfo(record->eventId);
    if (!info) {
        return ARP_RESULT_FAIL;
    }
    const Display display{page, *record, info->format, wanted, counter};
    // Has to come before the general count below, since these decoders count for themselves,
    // perhaps several items for one record.
    if (info->kind == OWN) {
        return ARP_MNT_BB_GetBBox_Complex(display);
    }
    if (!display.Reaches()) {
        return ARP_RESULT_FAIL;
    }
    display.Time();
    HostReader data = display.Stored();
    switch (info->kind) {
    case NOTHING:
        page.Add("%s", info->format);
        break;
    case ONE_U32:
    case TWO_U32:
        // Both values are passed for either kind; a format with one conversion uses just the
        // first.
        page.Add(info->format, data.U32(0), data.U32(4));
        break;
    case ONE_U16:
    case TWO_U16:
        page.Add(info->format, data.U16(0), data.U16(2));
        break;
    case TEXT:
        // The text has to end with a zero byte, since its length is not passed on. A record
        // without data leaves just the full stop of the format.
        page.Add(info->format, record->data ? reinterpret_cast<const char *>(record->data) : "");
        break;
    }
    return ARP_RESULT_OK;
}
