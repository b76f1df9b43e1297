#include "frame/arp_common.h"

#include <initializer_list>

#include "context.h"
#include "management/arp_bas_cfg.h"

namespace {

/// A set of product types, one bit each.
constexpr uint32_t Products(std::initializer_list<uint32_t> types)
{
    uint32_t set = 0;
    for (const uint32_t type : types) {
        set |= 1U << type;
    }
    return set;
}

uint32_t IsOneOf(uint32_t products, uint32_t productType)
{
    return productType < 32 ? products >> productType & 1 : 0;
}

uint32_t IsOneOf(uint32_t products, const ARP_COMP_CB *ctx)
{
    return IsOneOf(products, ctx->spec->productType);
}

constexpr uint32_t QUOR = Products({2, 24, 25});
constexpr uint32_t EVPN = Products({1, 3, 4, 11, 13, 14, 15});

}  // namespace

uint32_t ARP_Common_IsAllQuor(uint32_t productType)
{
    return IsOneOf(QUOR, productType);
}

uint32_t ARP_Common_IsSarnel(const ARP_COMP_CB *ctx)
{
    return IsOneOf(QUOR, ctx);
}

uint32_t ARP_Common_IsRouter(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({1, 2, 3, 4, 11, 12, 13, 14, 15, 24, 25}), ctx);
}

uint32_t ARP_Common_IsSupportVlanMapping(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({1, 3, 11, 13, 14, 15}), ctx);
}

uint32_t ARP_Common_IsForEVPN(const ARP_COMP_CB *ctx)
{
    return IsOneOf(EVPN, ctx);
}

uint32_t ARP_Common_IsSupportSameIpTbl(const ARP_COMP_CB *ctx)
{
    return IsOneOf(EVPN, ctx);
}

uint32_t ARP_Common_IsWuk(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({1}), ctx);
}

uint32_t ARP_Common_IsZorvik(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({3}), ctx);
}

uint32_t ARP_Common_IsTalmor(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({4, 14}), ctx);
}

uint32_t ARP_Common_IsDC(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({5, 6, 20, 21, 22, 23}), ctx);
}

uint32_t ARP_Common_IsUkt(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({10}), ctx);
}

uint32_t ARP_Common_IsJov(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({11, 13, 15}), ctx);
}

uint32_t ARP_Common_IsHask(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({13, 15}), ctx);
}

uint32_t ARP_Common_IsVimo(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({15}), ctx);
}

uint32_t ARP_Common_IsPelgra(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({20}), ctx);
}

uint32_t ARP_Common_IsTovrin(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({21}), ctx);
}
