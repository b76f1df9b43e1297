#include "management/arp_sch_cfg.h"

#include <array>
#include <iterator>
#include <utility>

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
#include "management/arp_bas_svr_qry.h"
#include "management/arp_bas_svr_qry_dropstat.h"
#include "management/arp_bas_svr_qry_mib.h"
#include "management/command_classes.h"
#include "management/counter_queries.h"
#include "management/learning_query.h"
#include "management/query_classes.h"
#include "management/restore.h"
#include "management/setting_classes.h"
#include "management/table_query.h"
#include "management/vr_settings.h"
#include "mlag/push_command.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/domain_hosts_query.h"
#include "overlay/domain_members.h"
#include "protocol/duplicate_macs.h"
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

/// The stored configuration is replayed in this order.
constexpr ARP_SMP_CLASS g_astArpSmpCfgReg[] = {
    {ARP_SETTING_INTERFACE_GROUP, 36, ARP_SH_CFG_Create_DeployIfGrpPid, ARP_SH_CFG_Delete_DeployIfGrpPid},
    {ARP_SETTING_NODE_PARTNER, 36, ARP_SH_CFG_Create_DeployFeNodePid, ARP_SH_CFG_Delete_DeployFeNodePid},
    {ARP_SETTING_LR_PARTNER, 36, ARP_SH_CFG_Create_DeployLrPid, ARP_SH_CFG_Delete_DeployLrPid},
    {ARP_SETTING_VR_PARTNER, 36, ARP_SH_CFG_Create_DeployVrPid, ARP_SH_CFG_Delete_DeployVrPid},
    {ARP_SETTING_BOARD_PARTNER, 36, ARP_SH_CFG_Create_DeployLocPid, ARP_SH_CFG_Delete_DeployLocPid},
    {ARP_SETTING_PROCESS_PARTNER, 28, ARP_SH_CFG_Create_DeployPid, ARP_SH_CFG_Delete_DeployPid},
    {ARP_SETTING_PRODUCT_ITEM, 8, ARP_SH_CFG_Create_ArpMaxNumEntry},
    {ARP_SETTING_PRODUCT, 65, ARP_SH_CFG_Create_GlobalSpec},
    {ARP_SETTING_VR, 8, ARP_SH_CFG_Create_VS, ARP_SH_CFG_Delete_VS},
    {ARP_SETTING_VR_ARP, 70, ARP_SH_CFG_Create_GlobalCfg, ARP_COR_SMARTDISC_DeleteGlobal},
    {ARP_SETTING_VR_SECURITY, 40, ARP_SH_CFG_Create_ArpSysSecurity},
    {ARP_SETTING_INTERFACE, 32, ARP_SH_CFG_AddInterface, ARP_SH_CFG_Delete_Interface},
    {ARP_SETTING_SUB_INTERFACE, {8, 0}, ARP_SH_CFG_Create_SubInterface},
    {ARP_SETTING_IF_ETHERNET_TAG, {14, 0}, ARP_SH_CFG_Create_EthTag, ARP_SH_CFG_Delete_EthTag},
    {ARP_SETTING_IF_ARP, {88, 0}, ARP_SH_CFG_Create_ArpBaseCfg, ARP_COR_SMARTDISC_DeleteIntf},
    {ARP_SETTING_IF_SECURITY, {33, 0}, ARP_SH_CFG_Create_ArpIfSecurity, ARP_SH_CFG_Delete_ArpIfSecurity},
    {ARP_SETTING_RATE, 48, ARP_SH_CFG_Create_ArpSpeedLimit, ARP_SH_CFG_Delete_ArpSpeedLimit},
    {ARP_SETTING_VLAN_RATE, 15, ARP_SH_CFG_Create_VlanSuppress, ARP_SH_CFG_Delete_VlanSuppress},
    {ARP_SETTING_ADDRESS_RATE, 20, ARP_SH_CFG_Create_IpSuppress, ARP_SH_CFG_Delete_IpSuppress},
    {ARP_SETTING_MAC_RATE, 18, ARP_SH_CFG_Create_MacSuppress, ARP_SH_CFG_Delete_MacSuppress},
    {ARP_SETTING_VR_RATE, 16, ARP_SH_CFG_Create_GlobalSuppress, ARP_SH_CFG_Delete_GlobalSuppress},
    {ARP_SETTING_IF_LIMIT, {24, 0}, ARP_SH_CFG_Create_ArpTblLimit, ARP_SH_CFG_Delete_ArpTblLimit},
    {ARP_SETTING_VR_ENTRIES, 8, ARP_SH_CFG_Create_VrSpec, ARP_SH_CFG_Delete_VrSpec},
    {ARP_SETTING_VLANIF, {10, 0}, ARP_SH_CFG_Create_VlanIf, ARP_SH_CFG_Delete_VlanIf},
    {ARP_SETTING_SUPER_VLAN, 518, ARP_SH_CFG_Create_VlanAggregation, ARP_SH_CFG_Delete_VlanAggregation},
    {ARP_SETTING_SUB_VLAN_ADDRESSES, 20, ARP_SH_CFG_Create_SubVlanIpPool, ARP_SH_CFG_Delete_SubVlanIpPool},
    {ARP_SETTING_L2VPN_INTERWORKING, {6, 0}, ARP_SH_CFG_Create_L2vpnPrtcl, ARP_SH_CFG_Delete_L2vpnPrtcl},
    {ARP_SETTING_L2VPN_EDGES, {22, 0}, ARP_SH_CFG_Create_L2vpnIp, ARP_SH_CFG_Delete_L2vpnIp},
    {ARP_SETTING_VRRP_ADDRESS, {16, 0}, ARP_SH_CFG_Create_VrrpVip, ARP_SH_CFG_Delete_VrrpVip},
    {ARP_SETTING_SEMI_STATIC_HOST, 16, ARP_SH_CFG_Create_SemiStatic, ARP_SH_CFG_Delete_SemiStatic, nullptr},
    {ARP_SETTING_STATIC_HOST, {40, 4, 18}, ARP_SH_CFG_Create_StaticArp, ARP_SH_CFG_Delete_StaticArp},
    {ARP_SETTING_MFF_VLAN, 32, ARP_MFF_CFG_Create_MffVlan, ARP_MFF_CFG_Delete_MffVlan},
    {ARP_SETTING_MFF_PORT, {12, 0}, ARP_MFF_CFG_Create_MffPort, ARP_MFF_CFG_Delete_MffPort},
    {ARP_SETTING_MFF_SERVER, 12, ARP_MFF_CFG_Create_MffServer, ARP_MFF_CFG_Delete_MffServer},
    {ARP_SETTING_FAST_REPLY_VLAN, 24, ARP_FRPLY_CFG_Create_FastReplyVlan, ARP_FRPLY_CFG_Delete_FastReplyVlan},
    {ARP_SETTING_FAST_REPLY_PORT, {8, 1, 4}, ARP_FRPLY_CFG_Create_Port, ARP_FRPLY_CFG_Delete_Port},
    {ARP_SETTING_INSPECTION, 16, ARP_INSPECT_CFG_Create_InspectVlan, ARP_INSPECT_CFG_Delete_InspectVlan},
    {ARP_SETTING_TRUSTED_PORT_IN_VLAN,
     {10, 1, 4},
     ARP_INSPECT_CFG_Create_DhcpVlanTr,
     ARP_INSPECT_CFG_Delete_DhcpVlanTr},
    {ARP_SETTING_TRUSTED_PORT, {12, 0}, ARP_INSPECT_CFG_Create_DhcpTrIntf, ARP_INSPECT_CFG_Delete_DhcpTrIntf},
    {ARP_SETTING_IF_BROADCASTS, {12, 0}, ARP_SH_CFG_Create_ArpBcastEn, ARP_SH_CFG_Delete_ArpBcastEn},
    {ARP_SETTING_SUB_VLAN_TYPE, {20, 0}, ARP_SH_CFG_Create_QinqIf, ARP_SH_CFG_Delete_QinqIf},
    {ARP_SETTING_LOAD_GROUP, {5, 0}, ARP_SH_CFG_Create_LbrgEntry, ARP_SH_CFG_Delete_LbrgEntry},
    {ARP_SETTING_LOAD_GROUP_MEMBER, {6, 0}, ARP_SH_CFG_Create_LbrgMem, ARP_SH_CFG_Delete_LbrgMem},
    {ARP_SETTING_MUX_VLAN, 12, ARP_SH_CFG_Create_VlanMux, ARP_SH_CFG_Delete_VlanMux},
    {ARP_SETTING_BACKUP_PROFILE, 12, ARP_RBP_CFG_Create_Rbp, ARP_RBP_CFG_Delete_Rbp},
    {ARP_SETTING_BACKUP_ID, 24, ARP_RBP_CFG_Set_BackupId, ARP_RBP_CFG_Delete_BackupId},
    {ARP_SETTING_BACKUP_INTERFACE, {16, 2, 8}, ARP_RBP_CFG_IfBindRbp, ARP_RBP_CFG_IfUnBindRbp},
    {ARP_SETTING_IF_FIRST_QINQ, {16, 0}, ARP_SH_CFG_Create_MinQinqMatch, ARP_SH_CFG_Del_MinQinqMatch},
    {ARP_SETTING_IF_FIRST_DOT1Q, {16, 2, 8}, ARP_SH_CFG_Create_Dot1q, ARP_SH_CFG_Delete_Dot1q},
    {ARP_SETTING_DROP_ALARM, 8, ARP_FEI_Create_GlobalAlarm, ARP_FEI_Del_GlobalAlarm},
    {ARP_SETTING_IF_DROP_ALARM, 24, ARP_FEI_Create_AlarmByIf, ARP_FEI_Del_AlarmByIf},
    {ARP_SETTING_VLAN_DROP_ALARM, 22, ARP_FEI_Create_AlarmByVlan, ARP_FEI_Del_AlarmByVlan},
    {ARP_SETTING_IF_VLAN_DROP_ALARM, 26, ARP_FEI_Create_AlarmByIfVlan, ARP_FEI_Del_AlarmByIfVlan},
    {ARP_SETTING_VR_CONVERGENCE, 12, ARP_SH_CFG_Create_MstpConvergeMode, ARP_SH_CFG_Delete_MstpConvergeMode},
    {ARP_SETTING_DOMAIN_GATEWAY, {12, 0}, ARP_SH_CFG_Create_BdIf, ARP_SH_CFG_Delete_BdIf},
    {ARP_SETTING_MULTI_PORT_MAC, 16, ARP_SH_CFG_Create_MultiPort, ARP_SH_CFG_Delete_MultiPort},
    {ARP_SETTING_DOMAIN_DROP_ALARM, 24, ARP_FEI_Create_AlarmByBd, ARP_FEI_Del_AlarmByBd},
    {ARP_SETTING_VR_STATE, 48, ARP_SH_CFG_Create_VsStat},
    {ARP_SETTING_EVN_VLANS, 524, ARP_EVN_CFG_Create_VlanList, ARP_EVN_CFG_Delete_VlanList},
    {ARP_SETTING_EVN_HOSTS, 16, ARP_EVN_CFG_Create_CacheInfo, ARP_EVN_CFG_Delete_CacheInfo},
    {ARP_SETTING_BOARD_NAMES, 20, ARP_SH_CFG_Create_Dimension},
    {ARP_SETTING_IF_VLAN_RANGE, {16, 0}, ARP_SH_CFG_Create_Dot1qMatch, ARP_SH_CFG_Delete_Dot1qMatch},
    {ARP_SETTING_IF_VLINK, {20, 1, 4}, ARP_SH_CFG_Create_IfVlink, ARP_SH_CFG_Delete_IfVlink},
    {ARP_SETTING_VR_GLOBAL, 32, ARP_SH_CFG_Create_Global},
    {ARP_SETTING_VLAN, 18, ARP_SH_CFG_Create_VlanCfg, ARP_SH_CFG_Del_VlanCfg},
    {ARP_SETTING_DUAL_HOMING, {13, 1, 4}, ARP_SH_CFG_Create_L2vpnDualExpTime, ARP_SH_CFG_Delete_L2vpnDualExpTime},
    {ARP_SETTING_DOMAIN_DELETION, 8, nullptr, ARP_BD_CFG_Delete_Bd},
    {ARP_SETTING_DOMAIN, 31, ARP_BD_CFG_Create_BDConfig, ARP_BD_CFG_Delete_BDConfig},
    {ARP_SETTING_DOMAIN_HOSTS, 13, ARP_BD_CFG_Create_BDL2Proxy},
    {ARP_SETTING_DOMAIN_MEMBER, {13, 0}, ARP_BD_CFG_Create_BDMember, ARP_BD_CFG_Delete_BDMember},
    {ARP_SETTING_DOMAIN_VLAN, 14, ARP_SH_CFG_Create_BdbindVlan, ARP_SH_CFG_Delete_BdbindVlan},
    {ARP_SETTING_VR_DOMAINS, 20, ARP_BD_CFG_Create_GlbConfig, ARP_BD_CFG_Delete_GlbConfig},
    {ARP_SETTING_DOMAIN_VNI, 22, ARP_BD_CFG_Create_BDVni, ARP_BD_CFG_Delete_BDVni},
    {ARP_SETTING_TUNNEL_SOURCE, 75, ARP_BD_CFG_Create_NveEntry, ARP_BD_CFG_Delete_NveEntry},
    {ARP_SETTING_STATIC_DOMAIN_HOST, {50, 4, 18}, ARP_SH_CFG_Create_StaticArpEx, ARP_SH_CFG_Delete_StaticArpEx},
    {ARP_SETTING_IF_ANNOUNCEMENTS, {16, 1, 4}, ARP_CFG_Create_IfGraCfg},
    {ARP_SETTING_VR_VLINK, 8, ARP_SH_CFG_Create_SysVlink, ARP_SH_CFG_Delete_SysVlink},
    {ARP_SETTING_L2_PORT, 4, ARP_SH_CFG_Create_L2Port, ARP_SH_CFG_Delete_L2Port},
    {ARP_SETTING_IF_VLANS_CHANGED, {20, 0}, ARP_SH_CFG_Create_IfVlanUpdate},
    {ARP_SETTING_PARTNER_COMPONENT, 84, ARP_SH_CFG_Create_ComponentCid, ARP_SH_CFG_Delete_ComponentCid},
    {ARP_SETTING_IF_BUNDLE_DELETION, {8, 0}, ARP_SH_CFG_Set_LagMemAttri, ARP_SH_CFG_Clear_LagMemAttri},
    {ARP_SETTING_PORT_RATE, {66, 1, 4}, ARP_SH_CFG_Create_PortSuppress, ARP_SH_CFG_Delete_PortSuppress},
    {ARP_SETTING_PRODUCT_WORD, 8, ARP_SH_CFG_Create_ArpPdtSpec},
    {ARP_SETTING_VR_ANSWERS_ONLY, 5, ARP_SH_CFG_Create_ArpDifLearn, ARP_SH_CFG_Delete_ArpDifLearn},
    {ARP_SETTING_IF_DISTRIBUTED_GATEWAY, {10, 0}, ARP_SH_CFG_Create_Nvo3Cfg, ARP_SH_CFG_Delete_Nvo3Cfg},
    {ARP_SETTING_STATIC_IPV6_TUNNEL_HOST, {58, 7, 54}, ARP_SH_CFG_Create_StaticArpV6, ARP_SH_CFG_Delete_StaticArpV6},
    {ARP_SETTING_IF_VLAN_DELETION, {9, 0}, ARP_SH_CFG_Set_VlanIfMemDelMode, ARP_SH_CFG_Clear_VlanIfMemDelMode},
    {ARP_SETTING_NEXT_HOP, {24, 2, 8}, ARP_SH_CFG_Create_NextHopDetect, ARP_SH_CFG_Delete_NextHopDetect},
    {ARP_SETTING_RESOURCE, 8, ARP_SH_CFG_Create_ResDesc},
    {ARP_SETTING_VR_RESOURCE, 12, ARP_SH_CFG_Create_VsDynSpec, ARP_SH_CFG_Delete_VsDynSpec},
    {ARP_SETTING_LINK_DETECTION, 18, ARP_SH_CFG_Create_StatusDetect, ARP_SH_CFG_Delete_StatusDetect,
     ARP_SH_CFG_Set_StatusDetect},
    {ARP_SETTING_HEALTH, 4, ARP_SH_CFG_Create_PadsGlobalSwitch},
    {ARP_SETTING_HEALTH_PART, 8, ARP_SH_CFG_Create_PadsAppSwitch, ARP_SH_CFG_Delete_PadsAppSwitch},
    {ARP_SETTING_IF_HOST_ROUTES, {12, 0}, ARP_SH_CFG_Create_CollectHost, ARP_SH_CFG_Delete_CollectHost},
    {ARP_SETTING_IF_NAT_ANNOUNCEMENTS, {9, 0}, ARP_SH_CFG_Create_NatARPCfg, ARP_SH_CFG_Delete_NatARPCfg},
    {ARP_SETTING_SUB_QINQ, 29, ARP_SH_CFG_Create_QinqMatchCfg, ARP_SH_CFG_Delete_QinqMatchCfg, nullptr},
    {ARP_SETTING_SUB_DOT1Q, 25, ARP_SH_CFG_Create_Dot1qMatchCfg, ARP_SH_CFG_Delete_Dot1qMatchCfg, nullptr},
    {ARP_SETTING_SUB_DOT1Q_POLICY, 40, ARP_SH_CFG_Create_Dot1qPolicyCfg, ARP_SH_CFG_Delete_Dot1qPolicyCfg, nullptr},
    {ARP_SETTING_HARDWARE_COPIES, {9, 0}, ARP_SH_CFG_Create_HWMCEnable, ARP_SH_CFG_Delete_HWMCEnable},
    {ARP_SETTING_PORT_SECURITY, 13, ARP_Port_Sec_Cfg_Create, ARP_Port_Sec_Cfg_Delete},
    {ARP_SETTING_MEMBER_QINQ, 28, ARP_SH_CFG_Create_EvcQinqMatchCfg, ARP_SH_CFG_Delete_EvcQinqMatchCfg, nullptr},
    {ARP_SETTING_MEMBER_DOT1Q, 24, ARP_SH_CFG_Create_EvcDot1qMatchCfg, ARP_SH_CFG_Delete_EvcDot1qMatchCfg, nullptr},
    {ARP_SETTING_MEMBER_UNTAGGED, 16, ARP_SH_CFG_Create_EvcUntagMatchCfg, ARP_SH_CFG_Delete_EvcUntagMatchCfg, nullptr},
    {ARP_SETTING_PEER, 12, ARP_Whitelist_CMF_Set, ARP_Whitelist_CMF_Del},
    {ARP_SETTING_PARTNER_VERIFICATION, 11, ARP_SH_CFG_SET_ComVerifySwitch},
    {ARP_SETTING_VERIFICATION, 12, ARP_SH_CFG_SET_GlobalVerifySwitch},
    {ARP_SETTING_PATCH, 32, ARP_SH_CFG_ProcPatResCfg},
};

/// What found no memory was not taken, whatever the functions between answered: management can set it again.
template <QMB_SMP_HANDLER Proc>
uint32_t ApplyWhole(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message)
{
    const uint32_t refused = ctx->memRefused;
    const uint32_t result = Proc(ctx, record, message);
    return result == ARP_RESULT_OK && ctx->memRefused != refused ? ARP_RESULT_FAIL : result;
}

template <QMB_SMP_HANDLER Proc>
constexpr QMB_SMP_HANDLER WHOLE = ApplyWhole<Proc>;
template <>
constexpr QMB_SMP_HANDLER WHOLE<nullptr> = nullptr;

/// The same table, but what creates and sets is applied whole. Deleting succeeds in any case.
constexpr auto g_astArpSmpWhole = []<size_t... Row>(std::index_sequence<Row...>)
{
    return std::array{ARP_SMP_CLASS(g_astArpSmpCfgReg[Row].classId, g_astArpSmpCfgReg[Row].record,
                                    WHOLE<g_astArpSmpCfgReg[Row].create>, g_astArpSmpCfgReg[Row].remove,
                                    WHOLE<g_astArpSmpCfgReg[Row].set>)...};
}
(std::make_index_sequence<std::size(g_astArpSmpCfgReg)>());

template <class Handler>
struct ARP_SMP_REG {
    uint32_t classId;
    ARP_CFG_OPERATION operation;
    uint16_t recordLength;
    Handler handler;
};

constexpr ARP_SMP_REG<QMB_SMP_HANDLER> g_astArpSmpCfgRegMore[] = {
    {ARP_SETTING_VRRP_ADDRESS, ARP_CFG_BATCH_DELETE, 16, ARP_SH_CFG_Delete_VrrpVip},
    {ARP_SETTING_STATIC_HOST, ARP_CFG_BATCH_DELETE, 40, ARP_SH_CFG_BatchDelete_StaticArp},
    {ARP_SETTING_STATIC_HOST, ARP_CFG_BATCH_SET, 40, ApplyWhole<ARP_SH_CFG_BatchSet_StaticArp>},
    {ARP_SETTING_IF_VLINK, ARP_CFG_INFO, 20, ARP_SH_CFG_Info_IfVlink},
    {ARP_SETTING_STATIC_DOMAIN_HOST, ARP_CFG_BATCH_DELETE, 50, ARP_SH_CFG_BatchDelete_StaticArpEx},
    {ARP_SETTING_STATIC_IPV6_TUNNEL_HOST, ARP_CFG_BATCH_DELETE, 58, ARP_SH_CFG_BatchDelete_StaticArpV6},
};

constexpr ARP_SMP_REG<QMB_SMP_QUERY_HANDLER> g_astArpSmpQryReg[] = {
    {ARP_QUERY_TABLE, ARP_CFG_GET, 120, ARP_SH_QRY_ProcGetArpTable},
    {ARP_QUERY_STATISTICS, ARP_CFG_GET, 208, ARP_SH_QRY_ProcGetArpStatistics},
    {ARP_QUERY_LIMITS, ARP_CFG_GET, 74, ARP_SH_QRY_ProcGetArpTblLimit},
    {ARP_QUERY_COUNTERS, ARP_CFG_GET, 258, ARP_SH_QRY_ProcGetArpStatInfo},
    {ARP_QUERY_IF_COUNTERS, ARP_CFG_GET, 36, ARP_SH_QRY_ProcGetIfStat},
    {ARP_QUERY_ERROR_PACKETS, ARP_CFG_GET, 343, ARP_SH_QRY_ProcGetErrPkt},
    {ARP_QUERY_ENTRY_COUNTS, ARP_CFG_GET, 153, ARP_SH_QRY_ProcGetArpTblCount},
    {ARP_QUERY_TRACES, ARP_CFG_GET, 47, ARP_SH_QRY_ProcGetArpTraceInfo},
    {ARP_QUERY_PHYSICAL_ROWS, ARP_CFG_GET, 84, ARP_SH_QRY_ProcGetMibTable},
    {ARP_QUERY_PHYSICAL_ROWS, ARP_CFG_GET_NEXT, 84, ARP_SH_CFG_ProcGetNext},
    {ARP_QUERY_MEDIA_ROWS, ARP_CFG_GET, 22, ARP_SH_QRY_ProcGetMibTable},
    {ARP_QUERY_MEDIA_ROWS, ARP_CFG_GET_NEXT, 22, ARP_SH_CFG_ProcGetNext},
    {ARP_QUERY_LOCAL_CE, ARP_CFG_GET, 20, ARP_SH_QRY_ProcGetLocalCeMac},
    {ARP_QUERY_FORCED_PORTS, ARP_CFG_GET, 64, ARP_MFF_CFG_ProcGetMffPort},
    {ARP_QUERY_FORCED_VLANS, ARP_CFG_GET, 104, ARP_MFF_CFG_ProcGetMffVlan},
    {ARP_QUERY_FAST_REPLY_VLANS, ARP_CFG_GET, 126, ARP_FRPLY_CFG_ProcGetFastReplyVlan},
    {ARP_QUERY_SUPPRESSED, ARP_CFG_GET, 95, ARP_SH_QRY_ProcGetArpSuppInfo},
    {ARP_QUERY_INNER_DATA, ARP_CFG_GET, 2148, ARP_MNT_GetInnerData},
    {ARP_QUERY_ENGINE_DROPS, ARP_CFG_GET, 22, ARP_FEI_ProcGetDhcpAlarm},
    {ARP_QUERY_SNOOPED_HOSTS, ARP_CFG_GET, 132, ARP_EVN_CFG_ProcGetCacheInfo},
    {ARP_QUERY_DUAL_PACKETS, ARP_CFG_GET, 126, ARP_SH_QRY_ProcGetQueryDualPkt},
    {ARP_QUERY_MOVES, ARP_CFG_GET, 86, ARP_SH_QRY_GetArpSwift},
    {ARP_QUERY_MOVE_COUNT, ARP_CFG_GET, 6, ARP_SH_QRY_GetCount},
    {ARP_QUERY_SERVICE_RECORDS, ARP_CFG_GET, 117, ARP_SH_QRY_GetSrvRecord},
    {ARP_QUERY_DROPS, ARP_CFG_GET, 143, ARP_SH_QRY_GetDropStat},
    {ARP_QUERY_DOMAIN_HOSTS, ARP_CFG_GET, 179, ARP_BD_CFG_ProcGetBdUser},
    {ARP_QUERY_IP_CONFLICTS, ARP_CFG_GET, 179, ARP_IP_CONFLICT_GetTrackInfo},
    {ARP_QUERY_DUPLICATE_MACS, ARP_CFG_GET, 96, ARP_PROTOCOL_FUNC_GetDupMacInfo},
    {ARP_QUERY_HISTORY, ARP_CFG_GET, 145, ARP_STAT_GetHistoryInfo},
    {ARP_QUERY_DOMAIN_PACKETS, ARP_CFG_GET, 76, ARP_SH_QRY_GetBDPktInfo},
    {ARP_QUERY_ANYWAY_PROXY, ARP_CFG_GET, 75, ARP_SH_QRY_ProcGetArpAnywayProxyInfo},
    {ARP_QUERY_LEARNING, ARP_CFG_GET, 4460, ARP_SH_QRY_ProcGetArpPadsDiag},
};

constexpr ARP_SMP_REG<QMB_SMP_HANDLER> g_astArpSmpActReg[] = {
    {ARP_COMMAND_DEBUG, ARP_CFG_ACTION, 120, ARP_SH_ACT_DbgAction},
    {ARP_COMMAND_RESET, ARP_CFG_ACTION, 124, ARP_SH_ACT_ResetArp},
    {ARP_COMMAND_RESET_STATISTICS, ARP_CFG_ACTION, 106, ARP_SH_ACT_ResetArpinfoStat},
    {ARP_COMMAND_DEBUG_OFF, ARP_CFG_ACTION, 10, ARP_SH_ACT_DbgAll},
    {ARP_COMMAND_DEBUG_SWITCH, ARP_CFG_ACTION, 12, ARP_SH_ACT_ClosedDbgSwID},
    {ARP_COMMAND_PATCH, ARP_CFG_ACTION, 780, ARP_SH_ACT_PatchActionHandler},
    {ARP_COMMAND_RESET_L2VPN, ARP_CFG_ACTION, 268, ARP_SH_ACT_ResetArpByLocalCe},
    {ARP_COMMAND_RESET_FAST_REPLY, ARP_CFG_ACTION, 68, ARP_FRPLY_CFG_ResetUser},
    {ARP_COMMAND_RESET_FORCED, ARP_CFG_ACTION, 68, ARP_MFF_CFG_ResetUser},
    {ARP_COMMAND_RESET_SUPPRESSED, ARP_CFG_ACTION, 4, ARP_SH_ACT_ResetSuppInfo},
    {ARP_COMMAND_RESET_ENGINE_DROPS, ARP_CFG_ACTION, 18, ARP_FEI_ResetDhcpAlarmStat},
    {ARP_COMMAND_ASK, ARP_CFG_ACTION, 86, ARP_SH_ACT_SndDetectPkt},
    {ARP_COMMAND_RESET_SNOOPED, ARP_CFG_ACTION, 42, ARP_EVN_CFG_ResetEvnUser},
    {ARP_COMMAND_RESET_DUAL_PACKETS, ARP_CFG_ACTION, 76, ARP_SH_ACT_ResetDualPkt},
    {ARP_COMMAND_RESET_MOVES, ARP_CFG_ACTION, 4, ARP_SH_ACT_ResetArpSwift},
    {ARP_COMMAND_RESET_DROPS, ARP_CFG_ACTION, 4, ARP_SH_ACT_ResetDropStat},
    {ARP_COMMAND_UPGRADE, ARP_CFG_ACTION, 8, ARP_SH_ACT_SndGratisPktMangeIf},
    {ARP_COMMAND_RESET_HISTORY, ARP_CFG_ACTION, 4, ARP_SH_ACT_ResetArpHistory},
    {ARP_COMMAND_RESET_DOMAIN_PACKETS, ARP_CFG_ACTION, 8, ARP_SH_ACT_ResetBDPkgInfo},
    {ARP_COMMAND_ANNOUNCE_NAT, ARP_CFG_ACTION, 8, ARP_SH_ACT_SndNatGra},
    {ARP_COMMAND_TELL_PEER, ARP_CFG_ACTION, 12, ARP_SH_ACT_DfsSync},
};

uint32_t RegisterClass(const ARP_SMP_CLASS &row, ARP_COMP_CB *ctx)
{
    const ARP_MSG_PROC<QMB_SMP_HANDLER> handlers[] = {
        {ARP_CFG_CREATE, row.create}, {ARP_CFG_SET, row.set}, {ARP_CFG_DELETE, row.remove}};
    uint32_t result = ARP_RESULT_OK;
    for (const auto &[operation, handler] : handlers) {
        if (handler) {
            result |= QMB_SMP_RegCfgCallBack(&ctx->smp, row.classId, static_cast<uint16_t>(operation),
                                             row.record.length, handler, ctx);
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
    for (const ARP_SMP_CLASS &row : g_astArpSmpWhole) {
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

std::span<const ARP_SMP_CLASS> ARP_SH_CFG_Classes()
{
    return g_astArpSmpWhole;
}
