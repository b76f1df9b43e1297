#include "management/arp_sch_cfg.h"

#include <algorithm>
#include <iterator>

#include "backup/arp_bas_rbp.h"
#include "diagnostics/arp_bas_innerdata.h"
#include "forwarding/arp_fei_cfg.h"
#include "interface/arp_bas_ifnet_cfg.h"
#include "interface/arp_bas_qinq_if.h"
#include "interface/arp_bas_vlan_cfg.h"
#include "interface/arp_bas_vlink.h"
#include "interface/arp_bas_vrrp.h"
#include "management/arp_bas_act.h"
#include "management/arp_bas_cfg.h"
#include "management/arp_bas_deploy_cfg.h"
#include "management/arp_bas_qry.h"
#include "management/arp_bas_svr_qry.h"
#include "management/arp_bas_svr_qry_mib.h"
#include "management/vr_settings.h"
#include "mlag/arp_bas_dfs_common.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/arp_cor_protocol_func.h"
#include "security/arp_bas_arp_link.h"
#include "security/arp_bas_detect.h"
#include "security/arp_bas_evncfg.h"
#include "security/arp_bas_fastreplycfg.h"
#include "security/arp_bas_inspectcfg.h"
#include "security/arp_bas_mffcfg.h"
#include "security/arp_bas_port_sec.h"
#include "security/arp_bas_sec_suppresser_cfg.h"
#include "security/arp_bas_smart_disc.h"
#include "security/arp_whitelist_base.h"
#include "statistics/arp_cor_ipconflict.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_table_cfg.h"

namespace {

/// A class of configuration. What creates a record also changes it, unless the row ends with another handler, or with
/// none.
struct ARP_SMP_CLASS {
    constexpr ARP_SMP_CLASS(uint32_t id, uint16_t length, QMB_SMP_HANDLER create, QMB_SMP_HANDLER remove = nullptr)
        : ARP_SMP_CLASS(id, length, create, remove, create)
    {
    }

    constexpr ARP_SMP_CLASS(uint32_t id, uint16_t length, QMB_SMP_HANDLER create, QMB_SMP_HANDLER remove,
                            QMB_SMP_HANDLER set)
        : classId(id), recordLength(length), create(create), set(set), remove(remove)
    {
    }

    uint32_t classId;
    uint16_t recordLength;
    QMB_SMP_HANDLER create, set, remove;
};

/// The stored configuration is replayed in this order.
constexpr ARP_SMP_CLASS g_astArpSmpCfgReg[] = {
    {0x0d30a6b7, 36, ARP_SH_CFG_Create_DeployIfGrpPid, ARP_SH_CFG_Delete_DeployIfGrpPid},
    {0x0d30a6b8, 36, ARP_SH_CFG_Create_DeployFeNodePid, ARP_SH_CFG_Delete_DeployFeNodePid},
    {0x0d30a02e, 36, ARP_SH_CFG_Create_DeployLrPid, ARP_SH_CFG_Delete_DeployLrPid},
    {0x0d30a02f, 36, ARP_SH_CFG_Create_DeployVrPid, ARP_SH_CFG_Delete_DeployVrPid},
    {0x0d30a030, 36, ARP_SH_CFG_Create_DeployLocPid, ARP_SH_CFG_Delete_DeployLocPid},
    {0x0d30a2db, 28, ARP_SH_CFG_Create_DeployPid, ARP_SH_CFG_Delete_DeployPid},
    {0x0d37a503, 8, ARP_SH_CFG_Create_ArpMaxNumEntry},
    {0x0859a130, 65, ARP_SH_CFG_Create_GlobalSpec},
    {0x0859a202, 8, ARP_SH_CFG_Create_VS, ARP_SH_CFG_Delete_VS},
    {0x0859a7ee, 70, ARP_SH_CFG_Create_GlobalCfg, ARP_COR_SMARTDISC_DeleteGlobal},
    {0x0859a117, 40, ARP_SH_CFG_Create_ArpSysSecurity},
    {0x0859a206, 32, ARP_SH_CFG_Create_Interface, ARP_SH_CFG_Delete_Interface},
    {0x0859a207, 8, ARP_SH_CFG_Create_SubInterface},
    {0x0859a43e, 14, ARP_SH_CFG_Create_EthTag, ARP_SH_CFG_Delete_EthTag},
    {0x0859a201, 88, ARP_SH_CFG_Create_ArpBaseCfg, ARP_COR_SMARTDISC_DeleteIntf},
    {0x0859a7ec, 33, ARP_SH_CFG_Create_ArpIfSecurity, ARP_SH_CFG_Delete_ArpIfSecurity},
    {0x0859a203, 48, ARP_SH_CFG_Create_ArpSpeedLimit, ARP_SH_CFG_Delete_ArpSpeedLimit},
    {0x0859a119, 15, ARP_SH_CFG_Create_VlanSuppress, ARP_SH_CFG_Delete_VlanSuppress},
    {0x0859a11b, 20, ARP_SH_CFG_Create_IpSuppress, ARP_SH_CFG_Delete_IpSuppress},
    {0x0859a11a, 18, ARP_SH_CFG_Create_MacSuppress, ARP_SH_CFG_Delete_MacSuppress},
    {0x0859a6d4, 16, ARP_SH_CFG_Create_GlobalSuppress, ARP_SH_CFG_Delete_GlobalSuppress},
    {0x0859a204, 24, ARP_SH_CFG_Create_ArpTblLimit, ARP_SH_CFG_Delete_ArpTblLimit},
    {0x0859a131, 8, ARP_SH_CFG_Create_VrSpec, ARP_SH_CFG_Delete_VrSpec},
    {0x0859a7e1, 10, ARP_SH_CFG_Create_VlanIf, ARP_SH_CFG_Delete_VlanIf},
    {0x0859a7e0, 518, ARP_SH_CFG_Create_VlanAggregation, ARP_SH_CFG_Delete_VlanAggregation},
    {0x0859a7e2, 20, ARP_SH_CFG_Create_SubVlanIpPool, ARP_SH_CFG_Delete_SubVlanIpPool},
    {0x0859a7ea, 6, ARP_SH_CFG_Create_L2vpnPrtcl, ARP_SH_CFG_Delete_L2vpnPrtcl},
    {0x0859a7eb, 22, ARP_SH_CFG_Create_L2vpnIp, ARP_SH_CFG_Delete_L2vpnIp},
    {0x09bda4c6, 16, ARP_SH_CFG_Create_VrrpVip, ARP_SH_CFG_Delete_VrrpVip},
    {0x0859b52c, 16, ARP_SH_CFG_Create_SemiStatic, ARP_SH_CFG_Delete_SemiStatic, nullptr},
    {0x09e2b3c1, 14, ARP_SH_CFG_Create_BdbindVlan, ARP_SH_CFG_Delete_BdbindVlan},
    {0x0859a200, 40, ARP_SH_CFG_Create_StaticArp, ARP_SH_CFG_Delete_StaticArp},
    {0x0d57a6a8, 32, ARP_MFF_CFG_Create_MffVlan, ARP_MFF_CFG_Delete_MffVlan},
    {0x0d57b0be, 12, ARP_MFF_CFG_Create_MffPort, ARP_MFF_CFG_Delete_MffPort},
    {0x0d57a6aa, 12, ARP_MFF_CFG_Create_MffServer, ARP_MFF_CFG_Delete_MffServer},
    {0x0d57a6a5, 24, ARP_FRPLY_CFG_Create_FastReplyVlan, ARP_FRPLY_CFG_Delete_FastReplyVlan},
    {0x0d57a6a6, 8, ARP_FRPLY_CFG_Create_Port, ARP_FRPLY_CFG_Delete_Port},
    {0x0d57a6a7, 16, ARP_INSPECT_CFG_Create_InspectVlan, ARP_INSPECT_CFG_Delete_InspectVlan},
    {0x09b0a8b6, 10, ARP_INSPECT_CFG_Create_DhcpVlanTr, ARP_INSPECT_CFG_Delete_DhcpVlanTr},
    {0x09b0a8b2, 12, ARP_INSPECT_CFG_Create_DhcpTrIntf, ARP_INSPECT_CFG_Delete_DhcpTrIntf},
    {0x0859a11e, 12, ARP_SH_CFG_Create_ArpBcastEn, ARP_SH_CFG_Delete_ArpBcastEn},
    {0x0859a11f, 20, ARP_SH_CFG_Create_QinqIf, ARP_SH_CFG_Delete_QinqIf},
    {0x09bda5f9, 5, ARP_SH_CFG_Create_LbrgEntry, ARP_SH_CFG_Delete_LbrgEntry},
    {0x09bda5ff, 6, ARP_SH_CFG_Create_LbrgMem, ARP_SH_CFG_Delete_LbrgMem},
    {0x0d49a225, 12, ARP_SH_CFG_Create_VlanMux, ARP_SH_CFG_Delete_VlanMux},
    {0x09c6a1b3, 12, ARP_RBP_CFG_Create_Rbp, ARP_RBP_CFG_Delete_Rbp},
    {0x09c6a1b4, 24, ARP_RBP_CFG_Set_BackupId, ARP_RBP_CFG_Delete_BackupId},
    {0x09c6a1bd, 16, ARP_RBP_CFG_IfBindRbp, ARP_RBP_CFG_IfUnBindRbp},
    {0x0859a1bc, 16, ARP_SH_CFG_Create_MinQinqMatch, ARP_SH_CFG_Del_MinQinqMatch},
    {0x0859a44d, 16, ARP_SH_CFG_Create_Dot1q, ARP_SH_CFG_Delete_Dot1q},
    {0x09b0a0f2, 8, ARP_FEI_Create_GlobalAlarm, ARP_FEI_Del_GlobalAlarm},
    {0x09b0a0f1, 24, ARP_FEI_Create_AlarmByIf, ARP_FEI_Del_AlarmByIf},
    {0x09b0a0f0, 22, ARP_FEI_Create_AlarmByVlan, ARP_FEI_Del_AlarmByVlan},
    {0x09b0a0ef, 26, ARP_FEI_Create_AlarmByIfVlan, ARP_FEI_Del_AlarmByIfVlan},
    {0x0d54afff, 12, ARP_SH_CFG_Create_MstpConvergeMode, ARP_SH_CFG_Delete_MstpConvergeMode},
    {0x0859afaf, 12, ARP_SH_CFG_Create_BdIf, ARP_SH_CFG_Delete_BdIf},
    {0x0d4bafe0, 16, ARP_SH_CFG_Create_MultiPort, ARP_SH_CFG_Delete_MultiPort},
    {0x09b0b011, 24, ARP_FEI_Create_AlarmByBd, ARP_FEI_Del_AlarmByBd},
    {0x0814a659, 48, ARP_SH_CFG_Create_VsStat},
    {0x0ac3b02d, 524, ARP_EVN_CFG_Create_VlanList, ARP_EVN_CFG_Delete_VlanList},
    {0x0d57b0eb, 16, ARP_EVN_CFG_Create_CacheInfo, ARP_EVN_CFG_Delete_CacheInfo},
    {0x0859b0f0, 20, ARP_SH_CFG_Create_Dimension},
    {0x0859b102, 16, ARP_SH_CFG_Create_Dot1qMatch, ARP_SH_CFG_Delete_Dot1qMatch},
    {0x09b5b012, 20, ARP_SH_CFG_Create_IfVlink, ARP_SH_CFG_Delete_IfVlink},
    {0x0859b0e7, 32, ARP_SH_CFG_Create_Global},
    {0x0859b0e8, 18, ARP_SH_CFG_Create_VlanCfg, ARP_SH_CFG_Del_VlanCfg},
    {0x0859b327, 13, ARP_SH_CFG_Create_L2vpnDualExpTime, ARP_SH_CFG_Delete_L2vpnDualExpTime},
    {0x0859b20c, 8, nullptr, ARP_BD_CFG_Delete_Bd},
    {0x0d57b31e, 31, ARP_BD_CFG_Create_BDConfig, ARP_BD_CFG_Delete_BDConfig},
    {0x0d57b342, 13, ARP_BD_CFG_Create_BDL2Proxy},
    {0x09e2af0c, 13, ARP_BD_CFG_Create_BDMember, ARP_BD_CFG_Delete_BDMember},
    {0x0d57b20e, 20, ARP_BD_CFG_Create_GlbConfig, ARP_BD_CFG_Delete_GlbConfig},
    {0x0a20b20a, 22, ARP_BD_CFG_Create_BDVni, ARP_BD_CFG_Delete_BDVni},
    {0x0a20b335, 75, ARP_BD_CFG_Create_NveEntry, ARP_BD_CFG_Delete_NveEntry},
    {0x0859b31d, 50, ARP_SH_CFG_Create_StaticArpEx, ARP_SH_CFG_Delete_StaticArpEx},
    {0x0859b3b3, 16, ARP_CFG_Create_IfGraCfg},
    {0x09b5b013, 8, ARP_SH_CFG_Create_SysVlink, ARP_SH_CFG_Delete_SysVlink},
    {0x0859a11d, 4, ARP_SH_CFG_Create_L2Port, ARP_SH_CFG_Delete_L2Port},
    {0x0859a0fb, 20, ARP_SH_CFG_Create_IfVlanUpdate},
    {0x0d30a644, 84, ARP_SH_CFG_Create_ComponentCid, ARP_SH_CFG_Delete_ComponentCid},
    {0x0859b3cb, 8, ARP_SH_CFG_Set_LagMemAttri, ARP_SH_CFG_Clear_LagMemAttri},
    {0x0859b3ed, 66, ARP_SH_CFG_Create_PortSuppress, ARP_SH_CFG_Delete_PortSuppress},
    {0x0859b3f1, 8, ARP_SH_CFG_Create_ArpPdtSpec},
    {0x0859b2cd, 5, ARP_SH_CFG_Create_ArpDifLearn, ARP_SH_CFG_Delete_ArpDifLearn},
    {0x0a20b388, 10, ARP_SH_CFG_Create_Nvo3Cfg, ARP_SH_CFG_Delete_Nvo3Cfg},
    {0x0859b1ca, 58, ARP_SH_CFG_Create_StaticArpV6, ARP_SH_CFG_Delete_StaticArpV6},
    {0x0859b51d, 9, ARP_SH_CFG_Set_VlanIfMemDelMode, ARP_SH_CFG_Set_VlanIfMemDelMode},
    {0x1859a018, 24, ARP_SH_CFG_Create_NextHopDetect, ARP_SH_CFG_Delete_NextHopDetect},
    {0x1859a066, 8, ARP_SH_CFG_Create_ResDesc},
    {0x0814a67f, 12, ARP_SH_CFG_Create_VsDynSpec, ARP_SH_CFG_Delete_VsDynSpec},
    {0x1859a06b, 18, ARP_SH_CFG_Create_StatusDetect, ARP_SH_CFG_Delete_StatusDetect, ARP_SH_CFG_Set_StatusDetect},
    {0x0c25bfa0, 4, ARP_SH_CFG_Create_PadsGlobalSwitch},
    {0x1c25a0da, 8, ARP_SH_CFG_Create_PadsAppSwitch, ARP_SH_CFG_Delete_PadsAppSwitch},
    {0x0859b3e5, 12, ARP_SH_CFG_Create_CollectHost, ARP_SH_CFG_Delete_CollectHost},
    {0x1859a132, 9, ARP_SH_CFG_Create_NatARPCfg, ARP_SH_CFG_Delete_NatARPCfg},
    {0x0836a2aa, 29, ARP_SH_CFG_Create_QinqMatchCfg, ARP_SH_CFG_Delete_QinqMatchCfg, nullptr},
    {0x0836a2ab, 25, ARP_SH_CFG_Create_Dot1qMatchCfg, ARP_SH_CFG_Delete_Dot1qMatchCfg, nullptr},
    {0x0836a318, 40, ARP_SH_CFG_Create_Dot1qPolicyCfg, ARP_SH_CFG_Delete_Dot1qPolicyCfg, nullptr},
    {0x1859a235, 9, ARP_SH_CFG_Create_HWMCEnable, ARP_SH_CFG_Delete_HWMCEnable},
    {0x1d57ad35, 13, ARP_Port_Sec_Cfg_Create, ARP_Port_Sec_Cfg_Delete},
    {0x0836af0a, 28, ARP_SH_CFG_Create_EvcQinqMatchCfg, ARP_SH_CFG_Delete_EvcQinqMatchCfg, nullptr},
    {0x0836af08, 24, ARP_SH_CFG_Create_EvcDot1qMatchCfg, ARP_SH_CFG_Delete_EvcDot1qMatchCfg, nullptr},
    {0x0836af07, 16, ARP_SH_CFG_Create_EvcUntagMatchCfg, ARP_SH_CFG_Delete_EvcUntagMatchCfg, nullptr},
    {0x1859ab73, 12, ARP_Whitelist_CMF_Set, ARP_Whitelist_CMF_Del},
    {0x0d34a57c, 11, ARP_SH_CFG_SET_ComVerifySwitch},
    {0x0d34b181, 12, ARP_SH_CFG_SET_GlobalVerifySwitch},
    {0x1859b5b5, 32, ARP_SH_CFG_ProcPatResCfg},
};

template <class Handler>
struct ARP_SMP_REG {
    uint32_t classId;
    ARP_CFG_OPERATION operation;
    uint16_t recordLength;
    Handler handler;
};

constexpr ARP_SMP_REG<QMB_SMP_HANDLER> g_astArpSmpCfgRegMore[] = {
    {0x09bda4c6, ARP_CFG_BATCH_DELETE, 16, ARP_SH_CFG_Delete_VrrpVip},
    {0x0859a200, ARP_CFG_BATCH_DELETE, 40, ARP_SH_CFG_BatchDelete_StaticArp},
    {0x0859a200, ARP_CFG_BATCH_SET, 40, ARP_SH_CFG_BatchSet_StaticArp},
    {0x09b5b012, ARP_CFG_INFO, 20, ARP_SH_CFG_Info_IfVlink},
    {0x0859b31d, ARP_CFG_BATCH_DELETE, 50, ARP_SH_CFG_BatchDelete_StaticArpEx},
    {0x0859b1ca, ARP_CFG_BATCH_DELETE, 58, ARP_SH_CFG_BatchDelete_StaticArpV6},
};

constexpr ARP_SMP_REG<QMB_SMP_QUERY_HANDLER> g_astArpSmpQryReg[] = {
    {0x08592110, ARP_CFG_GET, 120, ARP_SH_QRY_ProcGetArpTable},
    {0x08592111, ARP_CFG_GET, 208, ARP_SH_QRY_ProcGetArpStatistics},
    {0x08592112, ARP_CFG_GET, 74, ARP_SH_QRY_ProcGetArpTblLimit},
    {0x08592118, ARP_CFG_GET, 258, ARP_SH_QRY_ProcGetArpStatInfo},
    {0x08592119, ARP_CFG_GET, 36, ARP_SH_QRY_ProcGetIfStat},
    {0x08592120, ARP_CFG_GET, 343, ARP_SH_QRY_ProcGetErrPkt},
    {0x08592115, ARP_CFG_GET, 153, ARP_SH_QRY_ProcGetArpTblCount},
    {0x08592122, ARP_CFG_GET, 47, ARP_SH_QRY_ProcGetArpTraceInfo},
    {0x08592136, ARP_CFG_GET, 84, ARP_SH_QRY_ProcGetMibTable},
    {0x08592136, ARP_CFG_GET_NEXT, 84, ARP_SH_CFG_ProcGetNext},
    {0x0859210e, ARP_CFG_GET, 22, ARP_SH_QRY_ProcGetMibTable},
    {0x0859210e, ARP_CFG_GET_NEXT, 22, ARP_SH_CFG_ProcGetNext},
    {0x08592121, ARP_CFG_GET, 20, ARP_SH_QRY_ProcGetLocalCeMac},
    {0x0d572110, ARP_CFG_GET, 64, ARP_MFF_CFG_ProcGetMffPort},
    {0x0d572111, ARP_CFG_GET, 104, ARP_MFF_CFG_ProcGetMffVlan},
    {0x0d572121, ARP_CFG_GET, 126, ARP_FRPLY_CFG_ProcGetFastReplyVlan},
    {0x08592125, ARP_CFG_GET, 95, ARP_SH_QRY_ProcGetArpSuppInfo},
    {0x08592124, ARP_CFG_GET, 2148, ARP_MNT_GetInnerData},
    {0x08592127, ARP_CFG_GET, 22, ARP_FEI_ProcGetDhcpAlarm},
    {0x0d572122, ARP_CFG_GET, 132, ARP_EVN_CFG_ProcGetCacheInfo},
    {0x08592132, ARP_CFG_GET, 126, ARP_SH_QRY_ProcGetQueryDualPkt},
    {0x08592129, ARP_CFG_GET, 86, ARP_SH_QRY_GetArpSwift},
    {0x08592130, ARP_CFG_GET, 6, ARP_SH_QRY_GetCount},
    {0x08592131, ARP_CFG_GET, 117, ARP_SH_QRY_GetSrvRecord},
    {0x08592135, ARP_CFG_GET, 143, ARP_SH_QRY_GetDropStat},
    {0x0d572123, ARP_CFG_GET, 179, ARP_BD_CFG_ProcGetBdUser},
    {0x08592137, ARP_CFG_GET, 179, ARP_IP_CONFLICT_GetTrackInfo},
    {0x08592138, ARP_CFG_GET, 96, ARP_PROTOCOL_FUNC_GetDupMacInfo},
    {0x08592139, ARP_CFG_GET, 145, ARP_STAT_GetHistoryInfo},
    {0x0d572125, ARP_CFG_GET, 76, ARP_SH_QRY_GetBDPktInfo},
    {0x0859213c, ARP_CFG_GET, 75, ARP_SH_QRY_ProcGetArpAnywayProxyInfo},
    {0x0d572126, ARP_CFG_GET, 4460, ARP_SH_QRY_ProcGetArpPadsDiag},
};

constexpr ARP_SMP_REG<QMB_SMP_HANDLER> g_astArpSmpActReg[] = {
    {0x08596201, ARP_CFG_ACTION, 120, ARP_SH_ACT_DbgAction},
    {0x08596200, ARP_CFG_ACTION, 124, ARP_SH_ACT_ResetArp},
    {0x08596207, ARP_CFG_ACTION, 106, ARP_SH_ACT_ResetArpinfoStat},
    {0x09576188, ARP_CFG_ACTION, 10, ARP_SH_ACT_DbgAll},
    {0x09576194, ARP_CFG_ACTION, 12, ARP_SH_ACT_ClosedDbgSwID},
    {0x0d166100, ARP_CFG_ACTION, 780, ARP_SH_ACT_PatchActionHandler},
    {0x08546166, ARP_CFG_ACTION, 268, ARP_SH_ACT_ResetArpByLocalCe},
    {0x0d576208, ARP_CFG_ACTION, 68, ARP_FRPLY_CFG_ResetUser},
    {0x0d576209, ARP_CFG_ACTION, 68, ARP_MFF_CFG_ResetUser},
    {0x08596208, ARP_CFG_ACTION, 4, ARP_SH_ACT_ResetSuppInfo},
    {0x08596210, ARP_CFG_ACTION, 18, ARP_FEI_ResetDhcpAlarmStat},
    {0x08596213, ARP_CFG_ACTION, 86, ARP_SH_ACT_SndDetectPkt},
    {0x0d576210, ARP_CFG_ACTION, 42, ARP_EVN_CFG_ResetEvnUser},
    {0x08596215, ARP_CFG_ACTION, 76, ARP_SH_ACT_ResetDualPkt},
    {0x08596214, ARP_CFG_ACTION, 4, ARP_SH_ACT_ResetArpSwift},
    {0x08596216, ARP_CFG_ACTION, 4, ARP_SH_ACT_ResetDropStat},
    {0x09556179, ARP_CFG_ACTION, 8, ARP_SH_ACT_SndGratisPktMangeIf},
    {0x08596218, ARP_CFG_ACTION, 4, ARP_SH_ACT_ResetArpHistory},
    {0x0d576211, ARP_CFG_ACTION, 8, ARP_SH_ACT_ResetBDPkgInfo},
    {0x0859621b, ARP_CFG_ACTION, 8, ARP_SH_ACT_SndNatGra},
    {0x0859621c, ARP_CFG_ACTION, 12, ARP_SH_ACT_DfsSync},
};

uint32_t RegisterClass(const ARP_SMP_CLASS &row, ARP_COMP_CB *ctx)
{
    const ARP_MSG_PROC<QMB_SMP_HANDLER> handlers[] = {
        {ARP_CFG_CREATE, row.create}, {ARP_CFG_SET, row.set}, {ARP_CFG_DELETE, row.remove}};
    uint32_t result = ARP_RESULT_OK;
    for (const auto &[operation, handler] : handlers) {
        if (handler) {
            result |= QMB_SMP_RegCfgCallBack(&ctx->smp, row.classId, static_cast<uint16_t>(operation), row.recordLength,
                                             handler, ctx);
        }
    }
    return result;
}

/// Registers a table through the call that is meant for it.
template <class Register, class Handler, size_t Rows>
uint32_t RegisterTable(Register call, const ARP_SMP_REG<Handler> (&table)[Rows], ARP_COMP_CB *ctx)
{
    uint32_t result = ARP_RESULT_OK;
    for (const auto &row : table) {
        result |= call(&ctx->smp, row.classId, row.operation, row.recordLength, row.handler, ctx);
    }
    return result;
}

}  // namespace

uint32_t ARP_SH_CFG_Init(ARP_COMP_CB *ctx)
{
    if (QMB_SMP_Init(&ctx->smp, ctx) != 0) {
        return ARP_RESULT_FAIL;
    }
    uint32_t result = ARP_RESULT_OK;
    for (const ARP_SMP_CLASS &row : g_astArpSmpCfgReg) {
        result |= RegisterClass(row, ctx);
    }
    result |= RegisterTable(QMB_SMP_RegCfgCallBack, g_astArpSmpCfgRegMore, ctx);
    result |= RegisterTable(QMB_SMP_RegQryCallBack, g_astArpSmpQryReg, ctx);
    result |= RegisterTable(QMB_SMP_RegActCallBack, g_astArpSmpActReg, ctx);
    return result;
}

uint32_t ARP_SH_CFG_DeInit(ARP_COMP_CB *ctx)
{
    QMB_SMP_DeInit(&ctx->smp);
    return ARP_RESULT_OK;
}

void ARP_SH_CFG_RestoreRec(uint32_t classId, const uint8_t *record, ARP_COMP_CB *ctx)
{
    const auto *row = std::ranges::find(g_astArpSmpCfgReg, classId, &ARP_SMP_CLASS::classId);
    if (row != std::end(g_astArpSmpCfgReg) && row->create) {
        row->create(ctx, record, nullptr);
    }
}
