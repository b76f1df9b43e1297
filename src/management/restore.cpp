/*
 * Reads stored configuration back from the database and feeds it to the create handlers of its
 * classes, so that settings stored before their interface or group came take effect. The reading
 * goes through ForEachRecord, batch by batch. For one interface each class is queried by a
 * condition; for an interface group the interfaces are made and marked first, then each class is
 * read once, and last the marks give way to the group. Growth of ctx->memRefused is how callers
 * learn that something wasn't read, and the interface then stays marked or without a group.
 */
#include "management/restore.h"

#include <algorithm>

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_cfg.h"
#include "management/arp_sch_cfg.h"
#include "management/setting_classes.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_table_cfg.h"

namespace {

constexpr uint16_t BATCH = 512;  // records read at once

// Bits 28 to 30 move down to 13 to 15, the low 13 bits stay and the others drop out. So 0x1859a066
// gives 0x2000 | 0x0066 = 0x2066, and 0x0859a206 gives 0x0206.
constexpr uint16_t TableOf(uint32_t classId)
{
    return static_cast<uint16_t>((classId >> 15 & 0xE000) | (classId & 0x1FFF));
}

using Conditions = ARP_Scratch<CMF_DB_CONDITIONS>;  // too large for the stack

// The value goes in as four bytes in the machine's order, so the field must be a number of that
// width. The caller sees to it that there is room for one more.
void AddCondition(CMF_DB_CONDITIONS &conditions, uint8_t field, uint32_t value)
{
    CMF_DB_CONDITION &condition = conditions.condition[conditions.count++];
    condition.field = field;
    std::memcpy(condition.value, &value, sizeof value);
}

/// Reads the records that meet the conditions and calls `step` with each, until it gives false.
template <class Step>
void ForEachRecord(uint16_t table, uint16_t recordLength, const CMF_DB_CONDITIONS *conditions, ARP_MEM memory,
                   ARP_COMP_CB *ctx, Step step)
{
    constexpr CMF_DB_OPTION ALL_FIELDS = {{0xFF}};
    const uint32_t size = uint32_t{recordLength} * BATCH;
    uint32_t database = 0, select = 0;
    if (ZEL_GetEnvValue(ZEL_ENV_DATABASE, &database) != 0 || recordLength == 0) {
        return;
    }
    const ARP_Scratch<uint8_t> buffer(memory, size, ctx);
    if (!buffer) {
        return;
    }
    if (CMF_DBBeginSelect(database, table, conditions, &ALL_FIELDS, &select) != 0) {
        ctx->memRefused++;
        return;
    }
    uint32_t result = ARP_RESULT_OK;
    for (bool more = true; more;) {
        CMF_DB_RECORDS records = {recordLength, BATCH, size, size, buffer.Get()};
        result = CMF_DBFetchSelectRec(select, &records);
        if (result != ARP_RESULT_OK) {
            break;
        }
        // Only a full batch can have more behind it. With 600 records the second fetch brings 88
        // and ends the loop; with 1,024 a third fetch is needed to find the end.
        more = records.count == BATCH;
        for (uint32_t i = 0; i < records.count; i++) {
            if (!step(buffer.Get() + i * recordLength)) {
                more = false;
                break;
            }
        }
    }
    // Reached from every way out of the loop, also when the step stops early, so that the select
    // doesn't stay open.
    CMF_DBEndSelect(select);
    // CMF_DB_END is the ordinary end; other failures are counted, as this function returns
    // nothing.
    if (result != ARP_RESULT_OK && result != CMF_DB_END) {
        ctx->memRefused++;
    }
}

/// Hands every stored record of a class that has this number in a field to the class's create handler.
void ARP_SH_CFG_SeleteRec(const ARP_SMP_CLASS &row, uint8_t field, uint32_t value, ARP_COMP_CB *ctx)
{
    const Conditions conditions(ARP_MEM_MAIN, 1, ctx);
    if (!conditions) {
        return;
    }
    AddCondition(conditions[0], field, value);
    ForEachRecord(TableOf(row.classId), row.record.length, conditions.Get(), ARP_MEM_MAIN, ctx,
                  [&](const uint8_t *record) {
                      // The result is ignored: one record that its handler refuses doesn't keep
                      // the rest from being read. The record lies in the batch buffer, which the
                      // next fetch overwrites.
                      row.create(ctx, record, nullptr);
                      return true;
                  });
}

// ---- what is configured on an interface

void ARP_SH_CFG_RestoreIntfCfgByInterface(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    for (const ARP_SMP_CLASS &row : ARP_SH_CFG_Classes()) {
        if (row.record.isOfInterface) {
            ARP_SH_CFG_SeleteRec(row, row.record.ifField, ifIndex, ctx);
        }
    }
}

/// Static hosts outlive the port that they are behind.
constexpr ARP_SMP_CLASS HOSTS_BEHIND_PORT = {ARP_SETTING_STATIC_HOST, 40, ARP_SH_CFG_ReturnPort_StaticArp};
// Fields are counted from 0, not in bytes: address, VR, VRF, MAC, interface, port. The port at
// byte 22 is therefore field 5.
constexpr uint8_t HOST_PORT_FIELD = 5;

// ---- interface groups

constexpr uint16_t INTERFACE_LENGTH = 32;
constexpr uint8_t INTERFACE_GROUP_FIELD = 4;

/// False for an interface that is complete already.
bool ARP_SH_CFG_IsNeedToRestoreInterface(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet || ifnet->GroupId == 0) {
        return true;
    }
    // Having a group isn't enough for a sub-interface: without its main interface it is made
    // again.
    if (ifnet->IfPhyType == ARP_IF_SUB && ifnet->MainIfIndex == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "restore subif info, subif:%u", ifIndex);
        return true;
    }
    return false;
}

// Must differ from 0, which means that the interface is still to be restored, and from the number
// of any real group.
constexpr uint32_t BEING_READ = 0x80000000;  // in place of an interface's group

/// Makes an interface; what is configured on it is read later, for all of the group.
void MakeInterface(uint32_t ifIndex, const uint8_t *record, ARP_COMP_CB *ctx)
{
    ARP_SH_CFG_Create_Interface(ctx, record, nullptr);
    if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) {
        ifnet->GroupId = BEING_READ;
    } else {
        // ReadSettings passes over interfaces that it can't find, so the settings of this one are
        // handed on at once.
        ARP_SH_CFG_RestoreIntfCfgByInterface(ifIndex, ctx);
    }
}

/// Reads each class once, however many interfaces there are.
void ReadSettings(ARP_COMP_CB *ctx)
{
    for (const ARP_SMP_CLASS &row : ARP_SH_CFG_Classes()) {
        if (!row.record.isOfInterface) {
            continue;
        }
        ForEachRecord(TableOf(row.classId), row.record.length, nullptr, ARP_MEM_MAIN, ctx, [&](const uint8_t *record) {
            const uint32_t ifIndex = HostReader(record, row.record.length).U32(row.record.ifAt);
            const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
            // Takes the place of a condition in the select: the whole table is read, and records
            // of interfaces that aren't marked are dropped here.
            if (ifnet && ifnet->GroupId == BEING_READ) {
                row.create(ctx, record, nullptr);
            }
            return true;
        });
    }
}

// ---- port groups

constexpr uint16_t NODE_TABLE = 0x065c, NODE_LENGTH = 16;
constexpr uint8_t NODE_PORT_GROUP_FIELD = 0, NODE_ENVIRONMENT_FIELD = 3;

}  // namespace

uint32_t ARP_SH_CFG_AddInterface(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message)
{
    HostReader told(record, INTERFACE_LENGTH);
    const uint32_t ifIndex = told.U32(0), vrId = told.U32(8), refused = ctx->memRefused;
    const ARP_IFNET *known = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    // Must be found out before the create handler runs on the interface. One that is still marked
    // from an earlier failure counts as new, so its settings are read again.
    const bool isNew = !known || known->IfPhyType == 0 || known->GroupId == BEING_READ;
    const uint32_t result = ARP_SH_CFG_Create_Interface(ctx, record, message);
    if (isNew && result == ARP_RESULT_OK && ctx->RecoveryFlag == 0) {
        ARP_SH_CFG_RestoreIntfCfgByInterface(ifIndex, ctx);
        ARP_SH_CFG_SeleteRec(HOSTS_BEHIND_PORT, HOST_PORT_FIELD, ifIndex, ctx);
        if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) {
            ARP_IFNET_SetVr(ifnet, vrId, ctx);  // a port's settings may still name the one that it left
        }
    }
    ARP_IFNET *ifnet = isNew ? ARP_IFNET_GetIfByIfIndex(ifIndex, ctx) : nullptr;
    // If memRefused was 7 on entry and is 8 now, some settings may be missing although the
    // interface itself was made. The mark makes the next call treat it as new; the caller still
    // gets only the result of the create handler.
    if (ifnet && (result != ARP_RESULT_OK || ctx->memRefused != refused)) {
        ifnet->GroupId = BEING_READ;  // until it is set again
    }
    return result;
}

void ARP_SH_CFG_RestoreByField(uint32_t classId, uint8_t field, uint32_t value, ARP_COMP_CB *ctx)
{
    const std::span<const ARP_SMP_CLASS> classes = ARP_SH_CFG_Classes();
    // The class must be one of ARP_SH_CFG_Classes(), as the row found is used without a test.
    ARP_SH_CFG_SeleteRec(*std::ranges::find(classes, classId, &ARP_SMP_CLASS::classId), field, value, ctx);
}

void ARP_SH_CFG_RestoreInterfaceByIfGroup(int32_t groupId, ARP_COMP_CB *ctx)
{
    const Conditions conditions(ARP_MEM_MAIN, 1, ctx);
    if (!conditions) {
        return;
    }
    const uint32_t refused = ctx->memRefused;
    AddCondition(conditions[0], INTERFACE_GROUP_FIELD, static_cast<uint32_t>(groupId));
    ForEachRecord(TableOf(ARP_SETTING_INTERFACE), INTERFACE_LENGTH, conditions.Get(), ARP_MEM_MAIN, ctx,
                  [&](const uint8_t *record) {
                      const uint32_t ifIndex = HostReader(record, INTERFACE_LENGTH).U32(0);
                      if (ARP_SH_CFG_IsNeedToRestoreInterface(ifIndex, ctx)) {
                          MakeInterface(ifIndex, record, ctx);
                      }
                      return true;
                  });
    ReadSettings(ctx);
    // With group 0 ARP_SH_CFG_IsNeedToRestoreInterface gives true the next time the group comes.
    const uint32_t group = ctx->memRefused == refused ? static_cast<uint32_t>(groupId) : 0;  // 0: they are read again
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        ifnet.GroupId = ifnet.GroupId == BEING_READ ? group : ifnet.GroupId;
    }
}

void ARP_SH_CFG_RestoreInterfaceByPorGroup(uint32_t portGroupId, ARP_COMP_CB *ctx)
{
    uint32_t environment = 0;
    const Conditions conditions(ARP_MEM_MAIN, 1, ctx);
    if (!conditions || ZEL_GetEnvValue(ZEL_ENV_PORT_GROUP, &environment) != 0) {
        return;
    }
    AddCondition(conditions[0], NODE_PORT_GROUP_FIELD, portGroupId);
    AddCondition(conditions[0], NODE_ENVIRONMENT_FIELD, environment);
    ForEachRecord(NODE_TABLE, NODE_LENGTH, conditions.Get(), ARP_MEM_DEPLOY, ctx, [&](const uint8_t *record) {
        // The first node that gets no counters ends the reading.
        return ARP_STAT_PUB_SearchOrCreateStatByFenode(HostReader(record, NODE_LENGTH).U32(4), ctx) != nullptr;
    });
}
