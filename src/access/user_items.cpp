#include "access/user_items.h"

bool ARP_EUM_USER_ITEM::Read(WireReader value)
{
    constexpr size_t GATEWAYS = 32;
    *this = {.vrId = value.U32(0),
             .mac = value.Mac(4),
             .kind = value.U16(10),
             .ifIndex = value.U32(12),
             .peVid = value.U16(16),
             .ceVid = value.U16(18),
             .mappedVid = value.U16(20),
             .ipAddr = value.U32(28)};
    size_t offset = GATEWAYS;
    for (uint32_t &gateway : gateways) {
        gateway = value.U32(offset);
        offset += sizeof gateway;
    }
    return bool(value);
}

bool ARP_EUM_DEL_USER_ITEM::Read(WireReader value)
{
    constexpr size_t LENGTH = 32;
    *this = {.vrId = value.U32(0),
             .ipAddr = value.U32(4),
             .mac = value.Mac(8),
             .kind = value.U16(14),
             .ifIndex = value.U32(16),
             .peVid = value.U16(20),
             .ceVid = value.U16(22),
             .mappedVid = value.U16(24)};
    return value.Length() >= LENGTH;
}

bool ARP_EUM_ACC_USER_ITEM::Read(WireReader value)
{
    *this = {.vrId = value.U32(0),
             .vrfId = value.U32(4),
             .ipAddr = value.U32(8),
             .mac = value.Mac(12),
             .kind = value.U16(18),
             .ifIndex = value.U32(20),
             .vlanId = value.U16(24),
             .networkRole = value.U8(26),
             .flowId = value.U32(28)};
    return bool(value);
}

bool ARP_EUM_BD_USER_ITEM::Read(WireReader value)
{
    *this = {.vrId = value.U32(0),
             .mac = value.Mac(4),
             .word = value.U16(10),
             .bdId = value.U32(12),
             .ifIndex = value.U32(16),
             .ipAddr = value.U32(20)};
    return bool(value);
}

bool ARP_EUM_BD_TUNNEL::Read(WireReader value)
{
    constexpr uint16_t TUNNEL = 37;
    constexpr size_t EXTENSIONS = 28, TUNNEL_LENGTH = 12;
    uint16_t left = value.U16(24);
    for (WireItems items(value.From(EXTENSIONS)); left > 0 && items.Next(); left--) {
        if (items.type == TUNNEL && items.value.Length() >= TUNNEL_LENGTH) {
            *this = {items.value.U32(0), items.value.U32(4), items.value.U32(8)};
            return true;
        }
    }
    return false;
}
