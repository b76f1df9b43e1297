#pragma once

// Configuration, queries and commands of the management, and the database that holds the configuration.
// What management creates, sets or deletes is in the database before the component is told.

#include "zel.h"

struct CMF_ATOM;    // one class's part of a message; a query's conditions are one too
struct CMF_ANSWER;  // what a query is answered with
struct CMF_QUERY {
    const ZEL_MSG *request;
    CMF_ANSWER *answer;
    CMF_ATOM *condition;
};
struct CMF_FIELD {
    uint8_t id;
    uint16_t length;  // of the value
};

// reading a configuration message, answering it
uint32_t CMF_GetMsgType(const ZEL_MSG *message);  // 0 configuration, 2 action, 3 query
uint32_t CMF_GetTransType(const ZEL_MSG *message, uint32_t *type);
uint32_t CMF_GetBlockNum(const ZEL_MSG *message);                   // number of atoms
uint32_t CMF_GetNextAtom(const ZEL_MSG *message, CMF_ATOM **atom);  // from the first again after the last
uint32_t CMF_GetAtomOpCode(const CMF_ATOM *atom, uint32_t *operation);
uint32_t CMF_GetAtomSeq(const CMF_ATOM *atom, uint32_t *sequence);
uint32_t CMF_GetClassId(const CMF_ATOM *atom, uint32_t *classId);
/// A batch set has the records 0 and 1, all else only 0.
uint32_t CMF_GetRecDataEx(const ZEL_MSG *message, uint32_t index, void *record, uint32_t length);
uint32_t CMF_IsFldModified(const ZEL_MSG *message, uint32_t field);  // non-zero: yes; fields count from 1
/// Responses have type 3, and flags in their bytes 2 and 3.
uint32_t CMF_CreateMsg(const ZEL_MSG *message, uint32_t type, ZEL_MSG **response);
uint32_t CMF_AddOpInfoArea(ZEL_MSG *response, uint32_t operation, uint32_t sequence, uint32_t result);
uint32_t CMF_SndMsg(uint32_t destination, ZEL_MSG *response);  // takes the response in every case

// queries: the values of their conditions are in host order, and texts end in a zero byte
uint32_t CMF_GetCondNum(const CMF_ATOM *condition, uint8_t *count);
/// Field and value are good until the handler returns, and null when there is no such condition.
uint32_t CMF_GetTblFldCond(const CMF_ATOM *condition, uint8_t index, const CMF_FIELD **field, uint8_t **value);
uint32_t CMF_GetQueryNum(const CMF_ATOM *condition, uint32_t *number);  // records asked for
uint32_t CMF_GetOptionSize(const ZEL_MSG *request);  // what came with the page before; 0 on a fresh query
const void *CMF_GetOptionData(const ZEL_MSG *request);
/// Copies the record, or refuses it when the answer is full.
uint32_t CMF_AddRec(CMF_ANSWER *answer, const void *record, uint32_t length, uint32_t classId);
uint32_t CMF_AddOptionData(CMF_ANSWER *answer, const void *data, uint32_t length);
void CMF_SetRetCode(CMF_ANSWER *answer, uint32_t zero, uint32_t code);  // 2: more follows

// the database
struct CMF_DB_CONDITION {
    uint8_t field;  // from 0, in the order of the record
    uint8_t spare[3];
    uint32_t compare;  // 0: equal
    uint8_t value[256];
};
struct CMF_DB_CONDITIONS {
    uint16_t count;
    uint16_t spare;
    CMF_DB_CONDITION condition[20];  // all must hold
};
struct CMF_DB_OPTION {
    uint8_t byte[259];  // 0xFF first: all fields
};
struct CMF_DB_RECORDS {
    uint16_t recordLength, count;  // count: for how many there is room, then how many came
    uint32_t size, sameSize;
    void *buffer;
};
constexpr uint32_t CMF_DB_END = 0x202A0056;
uint32_t CMF_DBGetRecNum(uint32_t database, uint16_t table, const CMF_DB_CONDITIONS *conditions, uint32_t *count);
uint32_t CMF_DBSelectAllRec(uint32_t database, uint16_t table, const CMF_DB_CONDITIONS *conditions,
                            const CMF_DB_OPTION *option, CMF_DB_RECORDS *records);
uint32_t CMF_DBBeginSelect(uint32_t database, uint16_t table, const CMF_DB_CONDITIONS *conditions,
                           const CMF_DB_OPTION *option, uint32_t *select);
uint32_t CMF_DBFetchSelectRec(uint32_t select, CMF_DB_RECORDS *records);  // CMF_DB_END after the last
void CMF_DBEndSelect(uint32_t select);
