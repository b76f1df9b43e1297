#include "diagnostics/show_tunnels.h"

#include "diagnostics/arp_bas_innerdata.h"
#include "frame/arp_common.h"
#include "overlay/arp_bas_vxlan_fes.h"
#include "protocol/arp_bas_packet.h"

namespace {

constexpr size_t TUNNEL_ROOM = 1968;  // of a page; what is behind it is left for the VNIs of the last tunnel
constexpr char RULER[] =
    "--------------------------------------------------------------------------------------------\n";

using Line = ARP_Text<256>;

struct EndText {
    char text[48];

    EndText(const ARP_VXLAN_TNL &tunnel, const uint32_t (&end)[4])
    {
        if (tunnel.tunnelType == ARP_TUNNEL_VXLAN) {
            ARP_Inet_Ntop4(end[0], text, sizeof text);
        } else {
            ARP_Inet_Ntop6(reinterpret_cast<const uint8_t *>(end), text, sizeof text);
        }
    }
};

bool Add(ARP_TextWriter &page, const Line &line, size_t room)
{
    const size_t length = std::strlen(line.text);
    if (length > room) {
        return false;
    }
    page.Add("%s", line.text);
    return true;
}

bool AddTunnelLine(ARP_TextWriter &page, const Line &line)
{
    return page.Length() < TUNNEL_ROOM && Add(page, line, TUNNEL_ROOM - page.Length());
}

/// Shows a tunnel from the VNI on that is the next one; false when the page ended before it did.
bool AddTunnel(ARP_TextWriter &page, const ARP_VXLAN_TNL &tunnel, uint32_t *nextVni)
{
    if (*nextVni == 0 &&
        !AddTunnelLine(page, Line("%-3u %-5u %-10u %-4u %-19s %-19s %-4u %-6s %-7u %-5u \n", tunnel.key.vrId,
                                  tunnel.key.vrfIndex, tunnel.tunnelId, tunnel.tunnelType,
                                  EndText(tunnel, tunnel.key.source).text, EndText(tunnel, tunnel.key.destination).text,
                                  tunnel.status, tunnel.tunnelType == ARP_TUNNEL_VXLAN6 ? "On" : "NoOn",
                                  tunnel.vnis.count, tunnel.redirects.count))) {
        return false;
    }
    uint32_t index = 0;
    for (const ARP_VXLAN_TNL_VNI &record : ARP_RBT_Each<&ARP_VXLAN_TNL_VNI::node>(tunnel.vnis)) {
        if (index++ < *nextVni) {
            continue;
        }
        if (!Add(page, Line("%34svni = %u,  arpTblList = %u \n", "", record.vni, record.entries.count), page.Room())) {
            return false;
        }
        *nextVni = index;
    }
    *nextVni = 0;
    return true;
}

}  // namespace

uint32_t ARP_MNT_VxlanInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc != 0) {
        return ARP_RESULT_OK;
    }
    if (query->uiIndex == 0) {
        page.Add("%sVR  VRF   TNLID      TYPE SIP                 DIP                 Stat SipDip VniTree RDNum \n%s",
                 RULER, RULER);
    }
    query->uiStep = 0;
    uint32_t passed = 0;
    for (const ARP_VXLAN_TNL &tunnel : ARP_RBT_Each<&ARP_VXLAN_TNL::node>(ctx->vxlan->tunnels)) {
        if (passed++ < query->uiIndex) {
            continue;
        }
        if (!AddTunnel(page, tunnel, &query->uiSpare)) {
            query->uiEnd = 0;
            return ARP_RESULT_OK;
        }
        query->uiStep++;
    }
    page.Add("\r\n");
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_VxlanTnlInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc != 0) {
        return ARP_RESULT_OK;
    }
    if (query->uiIndex == 0) {
        page.Add("%sVR  VRF   SIP                    DIP                    INDEX VniVxlanList\n%s", RULER, RULER);
    }
    query->uiStep = 0;
    uint32_t passed = 0;
    ARP_VXLAN_KEY key = {};
    while (const ARP_VXLAN_TNL *tunnel = ARP_VXLAN_GetNextVxlanTnlTbl(&key, ctx)) {
        key = tunnel->key;
        if (passed++ < query->uiIndex) {
            continue;
        }
        const Line line("%-3u %-5u %-22s %-22s %-5u %-12u\n", key.vrId, key.vrfIndex, EndText(*tunnel, key.source).text,
                        EndText(*tunnel, key.destination).text, tunnel->index, 1U);
        if (!Add(page, line, page.Room())) {
            query->uiEnd = 0;
            return ARP_RESULT_OK;
        }
        query->uiStep++;
    }
    page.Add("\r\n");
    return ARP_RESULT_OK;
}
