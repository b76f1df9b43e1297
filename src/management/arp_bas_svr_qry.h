#pragma once

// Queries of records that are kept to explain what happened.

#include "cmf.h"

/// Queries of kept records.
uint32_t ARP_SH_QRY_ProcGetErrPkt(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_QRY_ProcGetArpSuppInfo(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_QRY_ProcGetArpTraceInfo(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_QRY_ProcGetLocalCeMac(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_QRY_ProcGetQueryDualPkt(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_QRY_GetArpSwift(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_QRY_GetCount(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_QRY_GetSrvRecord(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_QRY_GetBDPktInfo(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_SH_QRY_ProcGetArpAnywayProxyInfo(ARP_COMP_CB *ctx, CMF_QUERY *query);
