#pragma once

// The operating-system layer: trees, texts, clocks and libraries.

#include "zel.h"

// Red-black trees. Who owns a tree descends it with a comparator of his own and links new nodes; all else is done here.
// Leaves point at the tree's sentinel, so a tree is never copied or moved. One that is all zero counts as empty here,
// and needs DUX_RBT_InitTree before the first node.
struct DUX_RBT_NODE {
    DUX_RBT_NODE *parent, *larger, *smaller;
    uint32_t colour;  // 0 red, 1 black
};
struct DUX_RBT_TREE {
    DUX_RBT_NODE *root;  // &sentinel when empty
    DUX_RBT_NODE sentinel;
    uint32_t count;
};
void DUX_RBT_InitTree(DUX_RBT_TREE *tree);
/// Balances the tree around a red node that was just linked, and counts it.
void DUX_RBT_InsertNodeFixup(DUX_RBT_TREE *tree, DUX_RBT_NODE *node);
/// Leaves the node all zero. Other nodes stay where they are in memory, so a successor that was fetched stays good.
void DUX_RBT_RemoveNode(DUX_RBT_TREE *tree, DUX_RBT_NODE *node);
DUX_RBT_NODE *DUX_RBT_FirstNode(const DUX_RBT_TREE *tree);  // the smallest, or null
DUX_RBT_NODE *DUX_RBT_NextNode(const DUX_RBT_TREE *tree, const DUX_RBT_NODE *node);
void DUX_RBT_ClearTree(DUX_RBT_TREE *tree);  // forgets the nodes, frees none

// AVL trees with a comparator each. The keys stay their owner's
using DUX_AVL_COMPARE = int32_t (*)(const void *key1, const void *key2);  // 1 first greater, -1 smaller, 0 equal
struct DUX_AVL_NODE {
    DUX_AVL_NODE *parent, *left, *right;
    int32_t height;
    const void *key;
    void *record;
};
struct DUX_AVL_TREE {
    DUX_AVL_COMPARE compare;
    DUX_AVL_NODE *root;
    uint32_t count;
};
void DUX_AVL_Init(DUX_AVL_TREE *tree, DUX_AVL_COMPARE compare);
uint32_t DUX_AVL_Insert(DUX_AVL_TREE *tree, DUX_AVL_NODE *node, const void *key, void *record);  // refuses a known key
void DUX_AVL_Remove(DUX_AVL_TREE *tree, DUX_AVL_NODE *node);
DUX_AVL_NODE *DUX_AVL_Find(const DUX_AVL_TREE *tree, const void *key);
DUX_AVL_NODE *DUX_AVL_FindOrNext(const DUX_AVL_TREE *tree, const void *key);  // the first at or above the key
DUX_AVL_NODE *DUX_AVL_First(const DUX_AVL_TREE *tree);
DUX_AVL_NODE *DUX_AVL_Next(const DUX_AVL_NODE *node);

// texts. What doesn't fit leaves an empty one
uint32_t DUX_StrLen(const char *text);
int32_t DUX_StrCmp(const char *text1, const char *text2);  // 0 equal; case counts
int32_t DUX_MemCmp(const void *memory1, const void *memory2, size_t count);
void DUX_StrToLower(char *text);
uint32_t DUX_StrToUint32(const char *text, uint32_t *value);    // takes decimal digits only
uint32_t DUX_StrToIpAddr(const char *text, uint32_t *address);  // takes four numbers with dots; gives host order
uint32_t DUX_strtoul(const char *text, char **end, uint32_t base);
char *DUX_IpAddrToStr(uint32_t address, char *text, size_t room);             // from host order; returns text
char *DUX_Inet_ntoa_b_ipv6(const uint8_t *address, char *text, size_t room);  // 16 bytes, network order
[[gnu::format(printf, 1, 2)]] void DUX_Printf(const char *format, ...);

// clocks. Seconds, milliseconds and ticks run together, never backwards, and none is 0. A tick is a millisecond
void DUX_SecondNow(uint32_t *second, uint32_t *millisecond);  // either may be null
uint32_t DUX_MillSecNow(uint32_t *high, uint32_t *low);
uint32_t DUX_TickGet(uint32_t *high, uint32_t *low);
uint32_t DUX_TickSec2Tick(uint32_t seconds);
void DUX_GetCpuTick(uint32_t *low, uint32_t *high);
void DUX_CpuTick2Us(uint32_t tickLow, uint32_t tickHigh, uint32_t *usHigh, uint32_t *usLow);
void DUX_SystimeGet(ZEL_SYSTIME *time);                                         // local time
uint32_t DUX_SystimeRelSecCal(const ZEL_SYSTIME *from, const ZEL_SYSTIME *to);  // seconds between them
void DUX_SetSeed(uint32_t seed);                                                // CRYPT_random needs none

// libraries and the rest
uintptr_t DUX_DlOpen(const char *path, uint32_t mode);  // 0 when missing
void *DUX_DlSym(uintptr_t library, const char *name);
void DUX_DlClose(uintptr_t library);
uint32_t DUX_PipePTInit(uint32_t memHandle, uint32_t a, uint32_t b, uint32_t c, uint32_t d);
uint32_t lwBigEndianCheck();  // 1 on a big-endian host
