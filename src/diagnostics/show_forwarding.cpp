#include "diagnostics/show_forwarding.h"

#include <string_view>

#include "context.h"
#include "diagnostics/arp_bas_innerdata.h"
#include "diagnostics/show.h"
#include "diagnostics/show_text.h"
#include "dux.h"
#include "forwarding/arp_bas_dataagt.h"
#include "forwarding/arp_bas_fei.h"

uint32_t ARP_MNT_EntryPushStatInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr const char *NAMES[ARP_PUSH_COUNTS] = {"RCVMSG", "SNDACK",      "RCVALL",    "RCVADD",
                                                    "RCVDEL", "CHECKFAILED", "ADDFAILED", "DELFAILED"};
    if (!ARP_MNT_ReadNumbers(page, query, "entrypush-stat", {})) {
        return ARP_RESULT_OK;
    }
    const auto *stat = RecordAt<&ARP_ENTRY_PUSH_STAT::link>(ctx->dataAgent->stats, query->uiIndex);
    if (!stat) {
        page.Add("  \r\n");
        return ARP_RESULT_OK;
    }
    page.Add("  EntryPush PID: 0x%x\r\n", stat->senderCid);
    for (uint32_t i = 0; i < ARP_PUSH_COUNTS; i++) {
        page.Add("  %-18s = %u \r\n", NAMES[i], stat->count[i]);
    }
    query->uiEnd = 0;
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetDhcpAlarm(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const std::string_view word = query->uiArgc == 2 ? query->apcArgs[1] : "";
    const struct {
        std::string_view word;
        uint32_t kind;
    } kinds[] = {{"if", ARP_FEI_IF}, {"vlan", ARP_FEI_VLAN}, {"if-vlan", ARP_FEI_IF_VLAN}};
    uint32_t kind = 0;
    for (const auto &row : kinds) {
        kind = row.word == word ? row.kind : kind;
    }
    uint32_t vrId = 0;
    if (kind == 0) {
        page.Add(
            "Info: Pls input correct para. (For example: display arp inner-data dhcp-alarm <vsId>{if | vlan | "
            "if-vlan})\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (DUX_StrToUint32(query->apcArgs[0], &vrId) != 0) {
        page.Add("Info: Input vsId error.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const ARP_FEI_VR_NODE *vr = ARP_FEI_GetVrNode(vrId, ctx);
    if (!vr) {
        page.Add("Info: Input vsId is not exist.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const ARP_FEI_DROP_NODE *drop = TakeNext(ARP_LIST_Each<&ARP_FEI_DROP_NODE::link>(vr->drops), query,
                                             [&](const ARP_FEI_DROP_NODE *node) { return node->key.kind == kind; });
    if (!drop) {
        return ARP_RESULT_OK;
    }
    if (kind != ARP_FEI_VLAN) {
        page.Add(kind == ARP_FEI_IF ? "IfIndex = %u  " : "IfIndex = %u ", drop->key.ifIndex);
    }
    if (kind != ARP_FEI_IF) {
        page.Add(kind == ARP_FEI_VLAN ? "VlanId = %u  " : "VlanId = %u ", drop->key.vlanId);
    }
    page.Add("AlarmEn = %u  ArpChkFlag = %u\r\n", drop->AlarmEn, drop->ArpChkFlag)
        .Add("AlarmThr = %u  DropCount = %u  AlarmCount = %u\r\n\r\n", drop->AlarmThr, drop->DropCount,
             drop->AlarmCount);
    return ARP_RESULT_OK;
}
