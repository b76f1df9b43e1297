#include "context.h"

#include <new>

// frame
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_pipe.h"
#include "frame/arp_bas_socket.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/cpu.h"
#include "frame/jobs.h"

// interface
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq_ifnet.h"
#include "interface/link_reports.h"

// table
#include "table/arp_bas_semitbl.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

// protocol
#include "protocol/arp_bas_miss.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_bas_rm_tbl.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/duplicate_macs.h"

// forwarding
#include "forwarding/arp_bas_dataagt.h"
#include "forwarding/arp_bas_fes.h"

// management
#include "management/arp_bas_cfg.h"
#include "management/arp_bas_deploy_cfg.h"

// backup
#include "backup/arp_bas_bim.h"
#include "backup/arp_bas_rbp.h"
#include "backup/arp_cor_ha.h"

// security
#include "security/arp_bas_arp_link.h"
#include "security/arp_bas_detect.h"
#include "security/arp_bas_dgntl.h"
#include "security/arp_bas_evn.h"
#include "security/arp_bas_fastreply.h"
#include "security/arp_bas_mff.h"
#include "security/arp_bas_port_sec.h"
#include "security/arp_bas_sec_suppresser.h"
#include "security/arp_bas_sec_table.h"
#include "security/arp_bas_smart_disc.h"
#include "security/arp_bas_user.h"
#include "security/arp_whitelist_base.h"

// overlay
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_vstm.h"
#include "overlay/arp_bas_vxlan.h"
#include "overlay/arp_vstm_producer.h"

// mlag
#include "mlag/arp_bas_dfs_ha.h"

// access
#include "access/arp_bas_dual.h"
#include "access/arp_bas_eum.h"
#include "access/arp_bas_l2vpn.h"
#include "access/arp_bas_pkt_srv.h"
#include "access/arp_bras_partner.h"
#include "access/arp_bras_trace.h"
#include "access/interface_authorisation.h"

// statistics
#include "statistics/arp_bas_alarm.h"
#include "statistics/arp_bas_kpi.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_bas_te.h"
#include "statistics/arp_bas_usertrace.h"
#include "statistics/arp_cor_ipconflict.h"
#include "statistics/arp_cor_pm.h"
#include "statistics/arp_cor_telemetry.h"
#include "statistics/arp_stat_anyway_proxy.h"
#include "statistics/arp_stat_drop.h"
#include "statistics/arp_stat_trace_swift.h"
#include "statistics/entry_history.h"

// diagnostics
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "diagnostics/packet_timing.h"

namespace {

struct WholeContext {
    ARP_COMP_CB context;
#define ARP_PLACE_BLOCK(type, name) type name;
    ARP_CONTEXT_BLOCKS(ARP_PLACE_BLOCK)
#undef ARP_PLACE_BLOCK
};

}  // namespace

ARP_COMP_CB *ARP_CONTEXT_Create(uint32_t compCid)
{
    void *memory = ZEL_CompLocalCreate(compCid, sizeof(WholeContext));
    if (!memory) {
        return nullptr;
    }
    auto *whole = new (memory) WholeContext{};
#define ARP_WIRE_BLOCK(type, name) whole->context.name = &whole->name;
    ARP_CONTEXT_BLOCKS(ARP_WIRE_BLOCK)
#undef ARP_WIRE_BLOCK
    return &whole->context;
}
