#pragma once

// What differs from product to product, and the platform's libraries and database.

#include "cmf.h"
#include "frame/list.h"
#include "frame/tree.h"
#include "frame/types.h"
#include "rtp.h"

/// What the product does differently, by the configured product type.
bool ARP_Common_IsAllQuor(uint32_t productType);
bool ARP_Common_IsSarnel(const ARP_COMP_CB *ctx);
bool ARP_Common_IsRouter(const ARP_COMP_CB *ctx);
bool ARP_Common_IsSupportVlanMapping(const ARP_COMP_CB *ctx);
bool ARP_Common_IsForEVPN(const ARP_COMP_CB *ctx);
bool ARP_Common_IsSupportSameIpTbl(const ARP_COMP_CB *ctx);
bool ARP_Common_IsWuk(const ARP_COMP_CB *ctx);
bool ARP_Common_IsZorvik(const ARP_COMP_CB *ctx);
bool ARP_Common_IsTalmor(const ARP_COMP_CB *ctx);
bool ARP_Common_IsDC(const ARP_COMP_CB *ctx);
bool ARP_Common_IsUkt(const ARP_COMP_CB *ctx);
bool ARP_Common_IsJov(const ARP_COMP_CB *ctx);
bool ARP_Common_IsHask(const ARP_COMP_CB *ctx);
bool ARP_Common_IsVimo(const ARP_COMP_CB *ctx);
bool ARP_Common_IsPelgra(const ARP_COMP_CB *ctx);
bool ARP_Common_IsTovrin(const ARP_COMP_CB *ctx);

/// How many dynamic entries an interface may have by default. The first argument is not read.
uint32_t ARP_COMMON_GetIfDefaultMaxNum(uint32_t, ARP_COMP_CB *ctx);

/// Opens a library of the platform by its name, only from where the installation puts them; 0 when it is missing.
uintptr_t ARP_COMMON_OpenLibrary(const char *name, uint32_t mode);

/// The platform's route-policy library; every entry is null when it isn't installed.
struct ARP_ROUTE_POLICY_BLOCK {
    uintptr_t library;
    decltype(&RTP_Initialize) Initialize;
    decltype(&RTP_Deinitialize) Deinitialize;
    decltype(&RTP_DestroyConfig) DestroyConfig;
    decltype(&RTP_CreateConfig) CreateConfig;
    decltype(&RTP_UpdateConfig) UpdateConfig;
    decltype(&RTP_InitRouteEntry) InitRouteEntry;
    decltype(&RTP_CheckRouteByPolicy) CheckRouteByPolicy;
};

uint32_t ARP_COMMON_DynSo_Init(ARP_COMP_CB *ctx);
uint32_t ARP_COMMON_DynSo_DeInit(ARP_COMP_CB *ctx);

/// A field of a database record and the value it must have.
struct ARP_DB_KEY {
    uint8_t field;  // from 1
    uint16_t length;
    uint8_t value[16];
};

struct ARP_DB_QUERY {
    uint32_t classId;
    uint16_t recordLength;
    uint16_t keyCount;
    const ARP_DB_KEY *keys;
};

/// The stored configuration records with these keys, one behind the other; null when there is none. The caller frees
/// them with ARP_MEM_Free.
uint8_t *ARP_COMMON_GetRecFromDB(const ARP_DB_QUERY *query, uint32_t *count, ARP_COMP_CB *ctx);

/// Eight groups of four digits.
void ARP_COMMON_Ipv6Addr2Str(char *text, uint32_t room, const uint8_t *address);

/// Addresses as people write them.
char *ARP_Inet_Ntop6(const uint8_t *address, char *text, uint32_t room);
void ARP_Inet_Ntop4(uint32_t address, char *text, uint32_t room);

/// 1 when more than `span` units of a wrapping counter passed from start to end.
uint32_t ARP_COMMON_TimeCmp(uint32_t start, uint32_t end, uint32_t span);

// ---- no caller in the component

uint32_t ARP_LIST_GetListCnt(const ARP_LIST *list);
