#pragma once

// Which configuration, query and action class of management goes to which handler.

#include <span>

#include "frame/wire.h"
#include "qmb.h"

/// What a part of a configuration message wants to happen.
enum ARP_CFG_OPERATION : uint16_t {
    ARP_CFG_CREATE = 0,
    ARP_CFG_SET = 1,
    ARP_CFG_DELETE = 2,
    ARP_CFG_INFO = 5,
    ARP_CFG_BATCH_DELETE = 6,
    ARP_CFG_BATCH_SET = 7,
    ARP_CFG_GET = 8,
    ARP_CFG_GET_NEXT = 10,
    ARP_CFG_ACTION = 11,
};

/// The length of a class's records. That of an interface's settings also says which field names the interface, counted
/// from 0, and the byte where it stands: these records are read when the interface comes.
struct ARP_SMP_RECORD {
    constexpr ARP_SMP_RECORD(uint16_t length) : length(length) {}
    constexpr ARP_SMP_RECORD(uint16_t length, uint8_t ifField, uint8_t ifAt = 0)
        : length(length), isOfInterface(true), ifField(ifField), ifAt(ifAt)
    {
    }

    uint16_t length;
    bool isOfInterface = false;
    uint8_t ifField = 0, ifAt = 0;
};

/// A class of configuration. What creates a record also changes it, unless the row ends with another handler, or with
/// none.
struct ARP_SMP_CLASS {
    constexpr ARP_SMP_CLASS(uint32_t id, ARP_SMP_RECORD record, QMB_SMP_HANDLER create,
                            QMB_SMP_HANDLER remove = nullptr)
        : ARP_SMP_CLASS(id, record, create, remove, create)
    {
    }

    constexpr ARP_SMP_CLASS(uint32_t id, ARP_SMP_RECORD record, QMB_SMP_HANDLER create, QMB_SMP_HANDLER remove,
                            QMB_SMP_HANDLER set)
        : classId(id), record(record), create(create), set(set), remove(remove)
    {
    }

    uint32_t classId;
    ARP_SMP_RECORD record;
    QMB_SMP_HANDLER create, set, remove;
};

/// Registers the handlers of every configuration, query and action class.
uint32_t ARP_SH_CFG_Init(ARP_COMP_CB *ctx);
uint32_t ARP_SH_CFG_DeInit(ARP_COMP_CB *ctx);

/// The classes of the stored configuration, in the order in which it is replayed.
std::span<const ARP_SMP_CLASS> ARP_SH_CFG_Classes();
