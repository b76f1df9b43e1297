#pragma once

#include "zel.h"

struct CMF_ATOM;  // one class's part of a message; a query's condition handle is one too
struct CMF_ANSWER;
struct CMF_QUERY { const ZEL_MSG *request; CMF_ANSWER *answer; CMF_ATOM *condition; };  // the request is the "option handle"
struct CMF_FIELD { uint8_t id; uint16_t length; };

// reading a configuration message, answering it
uint32_t CMF_GetMsgType(const ZEL_MSG *message);  // the type: 0 configuration, 2 action, 3 query
uint32_t CMF_GetTransType(const ZEL_MSG *message, uint32_t *type);
uint32_t CMF_GetBlockNum(const ZEL_MSG *message);  // number of atoms
uint32_t CMF_GetNextAtom(const ZEL_MSG *message, CMF_ATOM **atom);  // from the first again after the last
uint32_t CMF_GetAtomOpCode(const CMF_ATOM *atom, uint32_t *operation);
uint32_t CMF_GetAtomSeq(const CMF_ATOM *atom, uint32_t *sequence);
uint32_t CMF_GetClassId(const CMF_ATOM *atom, uint32_t *classId);
uint32_t CMF_GetRecDataEx(const ZEL_MSG *message, uint32_t index, void *record, uint32_t length);  // record 0 or 1 of a batch set
uint32_t CMF_IsFldModified(const ZEL_MSG *message, uint32_t field);  // non-zero: marked; fields from 1
uint32_t CMF_CreateMsg(const ZEL_MSG *message, uint32_t type, ZEL_MSG **response);  // type 3; u16 flags at 2
uint32_t CMF_AddOpInfoArea(ZEL_MSG *response, uint32_t operation, uint32_t sequence, uint32_t result);
uint32_t CMF_SndMsg(uint32_t destination, ZEL_MSG *response);  // takes it in every case

// queries
uint32_t CMF_GetCondNum(const CMF_ATOM *condition, uint8_t *count);
uint32_t CMF_GetTblFldCond(const CMF_ATOM *condition, uint8_t index, const CMF_FIELD **field, uint8_t **value);
uint32_t CMF_GetQueryNum(const CMF_ATOM *condition, uint32_t *number);  // records asked for
uint32_t CMF_GetOptionSize(const ZEL_MSG *request);  // 0 on a fresh query
const void *CMF_GetOptionData(const ZEL_MSG *request);
uint32_t CMF_AddRec(CMF_ANSWER *answer, const void *record, uint32_t length, uint32_t classId);
uint32_t CMF_AddOptionData(CMF_ANSWER *answer, const void *data, uint32_t length);
void CMF_SetRetCode(CMF_ANSWER *answer, uint32_t zero, uint32_t code);  // 2: more follows

// the database
struct CMF_DB_CONDITION { uint8_t field; uint8_t spare[3]; uint32_t compare; uint8_t value[256]; };  // fields from 0; compare 0: equal
struct CMF_DB_CONDITIONS { uint16_t count; uint16_t spare; CMF_DB_CONDITION condition[20]; };  // 5,284 bytes, and-ed
struct CMF_DB_OPTION { uint8_t byte[259]; };  // first 0xFF, rest 0
struct CMF_DB_RECORDS { uint16_t recordLength, count; uint32_t size, sameSize; void *buffer; };  // count: room in, read out
constexpr uint32_t CMF_DB_END = 0x202A0056;
uint32_t CMF_DBGetRecNum(uint32_t database, uint16_t table, const CMF_DB_CONDITIONS *conditions, uint32_t *count);
uint32_t CMF_DBSelectAllRec(uint32_t database, uint16_t table, const CMF_DB_CONDITIONS *conditions,
                            const CMF_DB_OPTION *option, CMF_DB_RECORDS *records);
uint32_t CMF_DBBeginSelect(uint32_t database, uint16_t table, const CMF_DB_CONDITIONS *conditions,
                           const CMF_DB_OPTION *option, uint32_t *select);
uint32_t CMF_DBFetchSelectRec(uint32_t select, CMF_DB_RECORDS *records);  // CMF_DB_END after the last
void CMF_DBEndSelect(uint32_t select);
