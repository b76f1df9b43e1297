#pragma once

// Hash tables of equal-sized elements, which live in the table's own memory. A key is an element with its key fields
// set.

#include "zel.h"

struct HASH_TABLE;
HASH_TABLE *HASH_CreateNew(uint32_t memHandle, uint32_t elementSize, uint32_t buckets,
                           uint32_t (*bucket)(const void *element),
                           bool (*equal)(const void *element1, const void *element2));
void *HASH_NewData(HASH_TABLE *table);  // a zeroed element, not yet in the table
uint32_t HASH_AddNode(HASH_TABLE *table, void *element);
void HASH_FreeData(HASH_TABLE *table, void *element);               // one that was never added
void *HASH_FindElmtFromFirst(HASH_TABLE *table, const void *key);   // may be changed in place, its key not
uint32_t HASH_RemoveElmtByKey(HASH_TABLE *table, const void *key);  // frees it
void HASH_DeleteHash(HASH_TABLE *table);                            // with all elements
