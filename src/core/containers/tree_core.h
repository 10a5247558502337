#pragma once

// What all maps of trees share: height-balanced binary trees of nodes by 32-bit keys. Used by tree_map.h only.

#include "core/types.h"

namespace Kovra
{
struct TreeNode
{
    explicit TreeNode(u32 key) : mKey(key) {}

    TreeNode *mChildren[2] = {}; // with smaller keys, with greater keys
    const u32 mKey;
    i16 mBalance = 0;        // height of the greater side less that of the smaller
    bool mIsRemoved = false; // goes when the last walk has ended: for maps that put removals off
};

class TreeCore
{
public:
    /// Where a key stands or would stand.
    struct Place
    {
        TreeNode **mLink; // holds null when the key isn't there
        TreeNode **mTop;  // the lowest subtree that a new node can put out of balance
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

    /// At the place of its key, found since the last change.
    void Link(const Place &place, TreeNode *node);

    /// Null when there is none. The caller frees the node.
    TreeNode *Unlink(u32 key);

    /// Empties the tree. The result goes to TakeNode until that gives null.
    TreeNode *UnlinkAll();
    static TreeNode *TakeNode(TreeNode *&nodes);

    TreeNode *mRoot = nullptr;
    u32 mCount = 0;
    u32 mRevision = 0; // changes with every node that comes or goes
    const bool mIsBalanced;
};

/// A walk in ascending order of keys. It goes on correctly after nodes came or went, also the one it stands on.
class TreeWalk
{
public:
    explicit TreeWalk(const TreeCore &tree);

    /// Starts at the first key from `key` on.
    TreeWalk(const TreeCore &tree, u32 key);
    TreeWalk(const TreeWalk &other) { *this = other; }
    TreeWalk &operator=(const TreeWalk &other);

    void Next();

    /// Null at the end.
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
    u32 mKey = 0; // of the node, which may be gone
    u32 mRevision = 0;
    u32 mDepth = 0;
    bool mIsCut = false;        // the path had no room for its oldest nodes
    TreeNode *mPath[kPathSize]; // greater nodes, to return to from their smaller side
};
}
