#include "management/learning_query.h"

#include <iterator>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "frame/message.h"
#include "frame/text.h"
#include "management/arp_bas_qry.h"
#include "management/query_classes.h"
#include "management/query_page.h"

namespace {

constexpr uint32_t NEXT_POSITION = 5;
constexpr uint32_t CAPTURE_START = 2;

constexpr const char *LABELS[ARP_DIAG_LISTS] = {
    // by ARP_PADS_DIAG_LIST
    "FES-->ARP:",
    "                        LDM-->ARP:",
    "                        ARP Inner:",
    "                        ARP-->LLA:",
    "                        ARP-->LDM:",
};

/// What is asked for, and what is answered.
class Diagnosis {
public:
    Diagnosis(CMF_QUERY *query, ARP_COMP_CB *ctx) : page_(query, ARP_QUERY_LEARNING, 1), query_(query), ctx_(ctx)
    {
        const ARP_QRY_CONDITION conditions[] = {{1, &ipAddr_, sizeof ipAddr_}, {3, &ifIndex_, sizeof ifIndex_}};
        ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    }

    uint32_t Answer();

private:
    void Refuse(const char *text);
    void Show();
    void Start();

    ARP_TextWriter Text()
    {
        return {reinterpret_cast<char *>(&record_.bytes[108]), 4096};
    }

    char *Summary()
    {
        return reinterpret_cast<char *>(&record_.bytes[4204]);
    }

    void AddState()
    {
        const ARP_PADS_DIAG_BLOCK &diag = *ctx_->padsDiag;
        record_.At(0).U32(diag.ipAddr).U32(diag.shownIfIndex).U32(diag.ifIndex);
    }

    /// The last record of an answer.
    void End()
    {
        CMF_AddRec(query_->answer, record_.bytes.data(), record_.bytes.size(), ARP_QUERY_LEARNING);
    }

    ARP_QRY_Page<uint32_t> page_;
    ARP_QRY_Record<4460> record_;
    CMF_QUERY *query_;
    ARP_COMP_CB *ctx_;
    uint32_t ipAddr_ = 0, ifIndex_ = 0;
};

uint32_t Diagnosis::Answer()
{
    constexpr uint32_t NO_ADDRESS = 0xFFFFFFFF;
    const ARP_PADS_DIAG_BLOCK &diag = *ctx_->padsDiag;
    if (!ARP_PADS_IsPadsDiagEnable(ctx_)) {
        ARP_PADS_ClearPadsDiagInfo(ctx_);
        Refuse("Warning: Please check ARP learning switch. No result!");
    } else if (ipAddr_ == NO_ADDRESS) {
        ARP_PADS_ClearPadsDiagInfo(ctx_);
        End();
    } else if (!diag.running) {
        Start();
    } else if (diag.ipAddr != ipAddr_ || diag.ifIndex != ifIndex_ || page_.from == 0) {
        ARP_MNT_BB_AddText(ctx_->CompCid, ctx_,
                           "the other operation is doing uiArpDiagFlag=%x, uiPosition=%x, uiRtn=%x", diag.running,
                           page_.from, 0);
        Refuse("Warning: the other operation is doing. Please check!");
    } else {
        Show();
    }
    return ARP_RESULT_OK;
}

void Diagnosis::Refuse(const char *text)
{
    Text().Add("%s", text);
    ARP_TextWriter(Summary(), 256).Add("%s", text);
    End();
}

void Diagnosis::Start()
{
    ARP_PADS_InitPadsDiagInfo(ifIndex_, ipAddr_, ctx_);
    ARP_PADS_NotifyLdmDealCatchPkt(ifIndex_, ARP_SUBINTF_LDM, CAPTURE_START, ctx_);
    ARP_PADS_CatchPktTimeProc(ctx_);
    AddState();
    Text().Add("Info: getting the result!");
    page_.Show(record_.bytes, NEXT_POSITION, NEXT_POSITION);
    ARP_MNT_BB_AddText(ctx_->CompCid, ctx_, "first getting the result uiArpDiagFlag=%x, uiPosition=%x ,uiRtn=%x",
                       ctx_->padsDiag->running, NEXT_POSITION, 0);
}

void Diagnosis::Show()
{
    AddState();
    ARP_PADS_SetDiagSimpleDesp(Summary(), 256, ctx_);
    ARP_TextWriter text = Text();
    for (uint32_t list = 0; list < ARP_DIAG_LISTS; list++) {
        const ARP_LIST &lines = ctx_->padsDiag->lines[list];
        text.Add("%s         \r\n", LABELS[list]);
        for (const ARP_PADS_DIAG_LINE &line : ARP_LIST_Each<&ARP_PADS_DIAG_LINE::link>(lines)) {
            text.Add("%s", line.text);
        }
        for (uint32_t missing = lines.count; missing < ARP_DIAG_LINES; missing++) {
            text.Add("                                     no data.\r\n");
        }
    }
    page_.Show(record_.bytes, NEXT_POSITION, NEXT_POSITION);
}

}  // namespace

uint32_t ARP_SH_QRY_ProcGetArpPadsDiag(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    uint32_t wanted = 0;
    if (CMF_GetQueryNum(query->condition, &wanted) != 0 || wanted == 0) {
        return ARP_RESULT_OK;
    }
    return Diagnosis(query, ctx).Answer();
}
