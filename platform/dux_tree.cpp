#include <algorithm>

#include "dux.h"

namespace {

constexpr uint32_t RED = 0, BLACK = 1;

/// One of a node's two child links, so that what holds for a side is written once.
using Side = DUX_RBT_NODE *DUX_RBT_NODE::*;

Side SideOf(const DUX_RBT_NODE *node)
{
    return node->parent->larger == node ? &DUX_RBT_NODE::larger : &DUX_RBT_NODE::smaller;
}

Side Opposite(Side side)
{
    return side == &DUX_RBT_NODE::larger ? &DUX_RBT_NODE::smaller : &DUX_RBT_NODE::larger;
}

bool IsEmpty(const DUX_RBT_TREE *tree)
{
    return tree == nullptr || tree->root == nullptr || tree->root == &tree->sentinel;
}

const DUX_RBT_NODE *Smallest(const DUX_RBT_TREE *tree, const DUX_RBT_NODE *node)
{
    while (node->smaller != &tree->sentinel) {
        node = node->smaller;
    }
    return node;
}

/// Hangs a node, or a leaf, where another one hung.
void Replace(DUX_RBT_TREE *tree, const DUX_RBT_NODE *old, DUX_RBT_NODE *node)
{
    if (tree->root == old) {
        tree->root = node;
    } else {
        old->parent->*SideOf(old) = node;
    }
    node->parent = old->parent;
}

/// Turns the tree so that a node stands above its parent.
void Lift(DUX_RBT_TREE *tree, DUX_RBT_NODE *node)
{
    DUX_RBT_NODE *parent = node->parent;
    const Side side = SideOf(node);
    DUX_RBT_NODE *between = node->*Opposite(side);
    Replace(tree, parent, node);
    node->*Opposite(side) = parent;
    parent->parent = node;
    parent->*side = between;
    if (between != &tree->sentinel) {
        between->parent = parent;
    }
}

/// Ends the lack of one black node on all ways through `node`, which may be a leaf.
void RestoreBlack(DUX_RBT_TREE *tree, DUX_RBT_NODE *node)
{
    while (node != tree->root && node->colour == BLACK) {
        DUX_RBT_NODE *parent = node->parent;
        const Side near = SideOf(node), far = Opposite(near);
        DUX_RBT_NODE *sibling = parent->*far;
        if (sibling->colour == RED) {
            Lift(tree, sibling);
            sibling->colour = BLACK;
            parent->colour = RED;
            sibling = parent->*far;
        }
        if ((sibling->*near)->colour == BLACK && (sibling->*far)->colour == BLACK) {
            sibling->colour = RED;
            node = parent;
            continue;
        }
        if ((sibling->*far)->colour == BLACK) {
            sibling->colour = RED;
            sibling = sibling->*near;
            Lift(tree, sibling);
        }
        Lift(tree, sibling);
        sibling->colour = parent->colour;
        parent->colour = (sibling->*far)->colour = BLACK;
        return;
    }
    node->colour = BLACK;
}

}  // namespace

void DUX_RBT_InitTree(DUX_RBT_TREE *tree)
{
    *tree = {.root = &tree->sentinel, .sentinel = {.colour = BLACK}};
}

void DUX_RBT_ClearTree(DUX_RBT_TREE *tree)
{
    DUX_RBT_InitTree(tree);
}

void DUX_RBT_InsertNodeFixup(DUX_RBT_TREE *tree, DUX_RBT_NODE *node)
{
    ++tree->count;
    while (node->parent->colour == RED) {
        DUX_RBT_NODE *parent = node->parent, *grandparent = parent->parent;
        DUX_RBT_NODE *uncle = grandparent->*Opposite(SideOf(parent));
        if (uncle->colour == RED) {
            parent->colour = uncle->colour = BLACK;
            grandparent->colour = RED;
            node = grandparent;
            continue;
        }
        if (SideOf(node) != SideOf(parent)) {
            Lift(tree, node);
            parent = node;
        }
        Lift(tree, parent);
        parent->colour = BLACK;
        grandparent->colour = RED;
        break;
    }
    tree->root->colour = BLACK;
}

void DUX_RBT_RemoveNode(DUX_RBT_TREE *tree, DUX_RBT_NODE *node)
{
    if (IsEmpty(tree) || node == nullptr || node->parent == nullptr) {
        return;
    }
    DUX_RBT_NODE *const leaf = &tree->sentinel;
    DUX_RBT_NODE *below = node->smaller == leaf ? node->larger : node->smaller;
    uint32_t lost = node->colour;
    if (node->smaller == leaf || node->larger == leaf) {
        Replace(tree, node, below);
    } else {
        auto *next = const_cast<DUX_RBT_NODE *>(Smallest(tree, node->larger));
        below = next->larger;
        lost = next->colour;
        Replace(tree, next, below);
        Replace(tree, node, next);
        next->larger = node->larger;
        next->smaller = node->smaller;
        next->colour = node->colour;
        next->smaller->parent = next;
        if (next->larger != leaf) {
            next->larger->parent = next;
        }
        if (below->parent == node) {
            below->parent = next;  // the successor hung right under the node
        }
    }
    if (lost == BLACK) {
        RestoreBlack(tree, below);
    }
    leaf->parent = nullptr;
    *node = {};
    --tree->count;
}

DUX_RBT_NODE *DUX_RBT_FirstNode(const DUX_RBT_TREE *tree)
{
    return IsEmpty(tree) ? nullptr : const_cast<DUX_RBT_NODE *>(Smallest(tree, tree->root));
}

DUX_RBT_NODE *DUX_RBT_NextNode(const DUX_RBT_TREE *tree, const DUX_RBT_NODE *node)
{
    if (IsEmpty(tree) || node == nullptr || node->parent == nullptr) {
        return nullptr;
    }
    if (node->larger != &tree->sentinel) {
        return const_cast<DUX_RBT_NODE *>(Smallest(tree, node->larger));
    }
    while (node != tree->root && node->parent->larger == node) {
        node = node->parent;
    }
    return node == tree->root ? nullptr : node->parent;
}

// ---- AVL trees

namespace {

int32_t Height(const DUX_AVL_NODE *node)
{
    return node == nullptr ? 0 : node->height;
}

void Measure(DUX_AVL_NODE *node)
{
    node->height = std::max(Height(node->left), Height(node->right)) + 1;
}

DUX_AVL_NODE *&LinkTo(DUX_AVL_TREE *tree, const DUX_AVL_NODE *node)
{
    return node->parent == nullptr ? tree->root : node->parent->left == node ? node->parent->left : node->parent->right;
}

/// Turns the tree so that a node stands above its parent.
void Lift(DUX_AVL_TREE *tree, DUX_AVL_NODE *node)
{
    DUX_AVL_NODE *parent = node->parent;
    const bool isLeft = parent->left == node;
    DUX_AVL_NODE *between = isLeft ? node->right : node->left;
    LinkTo(tree, parent) = node;
    node->parent = parent->parent;
    parent->parent = node;
    (isLeft ? node->right : node->left) = parent;
    (isLeft ? parent->left : parent->right) = between;
    if (between != nullptr) {
        between->parent = parent;
    }
    Measure(parent);
    Measure(node);
}

/// Balances a node and all above it.
void Balance(DUX_AVL_TREE *tree, DUX_AVL_NODE *node)
{
    for (; node != nullptr; node = node->parent) {
        Measure(node);
        const int32_t lean = Height(node->left) - Height(node->right);
        if (lean >= -1 && lean <= 1) {
            continue;
        }
        DUX_AVL_NODE *higher = lean > 0 ? node->left : node->right;
        DUX_AVL_NODE *inner = lean > 0 ? higher->right : higher->left;
        const DUX_AVL_NODE *outer = lean > 0 ? higher->left : higher->right;
        if (Height(inner) > Height(outer)) {
            Lift(tree, inner);
            higher = inner;
        }
        Lift(tree, higher);
        node = higher;
    }
}

}  // namespace

void DUX_AVL_Init(DUX_AVL_TREE *tree, DUX_AVL_COMPARE compare)
{
    *tree = {.compare = compare};
}

uint32_t DUX_AVL_Insert(DUX_AVL_TREE *tree, DUX_AVL_NODE *node, const void *key, void *record)
{
    DUX_AVL_NODE *parent = nullptr, **place = &tree->root;
    while (*place != nullptr) {
        parent = *place;
        const int32_t order = tree->compare(key, parent->key);
        if (order == 0) {
            return 1;
        }
        place = order < 0 ? &parent->left : &parent->right;
    }
    *node = {.parent = parent, .height = 1, .key = key, .record = record};
    *place = node;
    ++tree->count;
    Balance(tree, parent);
    return 0;
}

void DUX_AVL_Remove(DUX_AVL_TREE *tree, DUX_AVL_NODE *node)
{
    if (node->height == 0) {
        return;  // in no tree
    }
    DUX_AVL_NODE *below = node->left == nullptr ? node->right : node->left;
    DUX_AVL_NODE *changed = node->parent;
    if (node->left != nullptr && node->right != nullptr) {
        below = DUX_AVL_Next(node);
        changed = below->parent == node ? below : below->parent;
        LinkTo(tree, below) = below->right;
        if (below->right != nullptr) {
            below->right->parent = below->parent;
        }
        below->left = node->left;
        below->right = node->right;
        below->left->parent = below;
        if (below->right != nullptr) {
            below->right->parent = below;
        }
    }
    LinkTo(tree, node) = below;
    if (below != nullptr) {
        below->parent = node->parent;
    }
    *node = {};
    --tree->count;
    Balance(tree, changed);
}

DUX_AVL_NODE *DUX_AVL_FindOrNext(const DUX_AVL_TREE *tree, const void *key)
{
    DUX_AVL_NODE *node = tree->root, *above = nullptr;
    while (node != nullptr) {
        const int32_t order = tree->compare(key, node->key);
        if (order == 0) {
            return node;
        }
        above = order < 0 ? node : above;
        node = order < 0 ? node->left : node->right;
    }
    return above;
}

DUX_AVL_NODE *DUX_AVL_Find(const DUX_AVL_TREE *tree, const void *key)
{
    DUX_AVL_NODE *node = DUX_AVL_FindOrNext(tree, key);
    return node != nullptr && tree->compare(key, node->key) == 0 ? node : nullptr;
}

DUX_AVL_NODE *DUX_AVL_First(const DUX_AVL_TREE *tree)
{
    DUX_AVL_NODE *node = tree->root;
    while (node != nullptr && node->left != nullptr) {
        node = node->left;
    }
    return node;
}

DUX_AVL_NODE *DUX_AVL_Next(const DUX_AVL_NODE *node)
{
    if (node->right != nullptr) {
        const DUX_AVL_TREE above{.root = node->right};
        return DUX_AVL_First(&above);
    }
    while (node->parent != nullptr && node->parent->right == node) {
        node = node->parent;
    }
    return node->parent;
}
