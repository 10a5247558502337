#pragma once

// Shared by all tree maps: height-balanced binary trees of nodes with 32-bit keys. Used by tree_map.h only.

#include "core/types.h"

namespace Kovra
{
struct TreeNode
{
    explicit TreeNode(u32 key) : mKey(key) {}

    TreeNode *mChildren[2] = {}; // smaller keys, greater keys
    const u32 mKey;
    i16 mBalance = 0;        // height of the greater side minus that of the smaller
    bool mIsRemoved = false; // erased after the last walk: for maps that defer removals
};

class TreeCore
{
public:
    /// The position of a key, or the one where it would be inserted.
    struct Place
    {
        TreeNode **mLink; // holds null if there is no such key
        TreeNode **mTop;  // the lowest subtree that a new node can unbalance
    };

    explicit constexpr TreeCore(bool isBalanced) : mIsBalanced(isBalanced) {}

    TreeNode *Find(u32 key) const
    {
        TreeNode *node = mRoot;
        while (node && node->mKey != key)
        {
            node = node->mChildren[key > node->mKey];
        }
        return node;
    }

    Place FindPlace(u32 key);

    /// Inserts a node at its key's position, which must have been found since the last change.
    void Link(const Place &place, TreeNode *node);

    /// Returns null if there is no such node. The caller takes ownership of it.
    TreeNode *Unlink(u32 key);

    /// Empties the tree. Pass the result to TakeNode until that returns null.
    TreeNode *UnlinkAll();
    static TreeNode *TakeNode(TreeNode *&nodes);

    TreeNode *mRoot = nullptr;
    u32 mCount = 0;
    u32 mRevision = 0; // changes whenever a node is added or removed
    const bool mIsBalanced;
};

/// A walk in ascending order of keys. It stays valid if nodes are added or removed, including the current one.
class TreeWalk
{
public:
    explicit TreeWalk(const TreeCore &tree);

    /// Starts at the first key that isn't less than `key`.
    TreeWalk(const TreeCore &tree, u32 key);
    TreeWalk(const TreeWalk &other) { *this = other; }
    TreeWalk &operator=(const TreeWalk &other);

    void Next();

    /// Returns null at the end.
    TreeNode *GetNode() const { return mNode; }

private:
    static constexpr u32 kPathSize = 32;

    void Seek(u32 key);
    void SeekAfterKey();
    void Push(TreeNode *node);
    void Pop();
    void EnterSubtree(TreeNode *node);

    const TreeCore *mTree;
    TreeNode *mNode = nullptr;
    u32 mKey = 0; // of the current node, which may have been removed
    u32 mRevision = 0;
    u32 mDepth = 0;
    bool mIsCut = false;        // the path had no room for its oldest nodes
    TreeNode *mPath[kPathSize]; // greater nodes, to return to from their smaller side
};
}
