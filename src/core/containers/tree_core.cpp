#include "core/containers/tree_core.h"

#include <cstring>

namespace Kovra
{
// A balanced tree of 2^32 nodes has at most 46 levels.
static constexpr u32 kMaximumDepth = 48;

// Turns a subtree that is two levels higher on one side. Returns whether it became lower by one.
static bool Rotate(TreeNode *&root, u32 highSide)
{
    const u32 lowSide = 1 - highSide;
    const i16 high = highSide ? 1 : -1;
    TreeNode *node = root;
    TreeNode *child = node->mChildren[highSide];

    if (child->mBalance != -high)
    {
        const bool isLower = child->mBalance != 0;
        node->mChildren[highSide] = child->mChildren[lowSide];
        child->mChildren[lowSide] = node;
        node->mBalance = isLower ? 0 : high;
        child->mBalance = isLower ? 0 : -high;
        root = child;
        return isLower;
    }

    TreeNode *inner = child->mChildren[lowSide];
    child->mChildren[lowSide] = inner->mChildren[highSide];
    inner->mChildren[highSide] = child;
    node->mChildren[highSide] = inner->mChildren[lowSide];
    inner->mChildren[lowSide] = node;
    node->mBalance = inner->mBalance == high ? -high : 0;
    child->mBalance = inner->mBalance == -high ? high : 0;
    inner->mBalance = 0;
    root = inner;
    return true;
}

TreeCore::Place TreeCore::FindPlace(u32 key)
{
    Place place = {&mRoot, &mRoot};
    while (TreeNode *node = *place.mLink)
    {
        if (node->mKey == key)
        {
            break;
        }
        if (node->mBalance != 0)
        {
            place.mTop = place.mLink;
        }
        place.mLink = &node->mChildren[key > node->mKey];
    }
    return place;
}

void TreeCore::Link(const Place &place, TreeNode *node)
{
    *place.mLink = node;
    ++mCount;
    ++mRevision;
    TreeNode *top = *place.mTop;
    if (!mIsBalanced || top == node)
    {
        return;
    }

    // Every node between the top and the new one was even, and grows by a level on the new one's side.
    const u32 key = node->mKey;
    const u32 side = key > top->mKey;
    for (TreeNode *even = top->mChildren[side]; even != node; even = even->mChildren[key > even->mKey])
    {
        even->mBalance = key > even->mKey ? 1 : -1;
    }
    top->mBalance += side ? 1 : -1;
    if (top->mBalance < -1 || top->mBalance > 1)
    {
        Rotate(*place.mTop, side);
    }
}

TreeNode *TreeCore::Unlink(u32 key)
{
    // The way down, for the way back up: a plain tree needs none, and may be deeper than this.
    TreeNode **links[kMaximumDepth];
    u8 sides[kMaximumDepth];
    u32 depth = 0;
    const auto descend = [&](TreeNode **link, u32 side)
    {
        if (mIsBalanced)
        {
            links[depth] = link;
            sides[depth++] = static_cast<u8>(side);
        }
        return &(*link)->mChildren[side];
    };

    TreeNode **link = &mRoot;
    while (*link && (*link)->mKey != key)
    {
        link = descend(link, key > (*link)->mKey);
    }
    TreeNode *node = *link;
    if (!node)
    {
        return nullptr;
    }

    if (node->mChildren[0] && node->mChildren[1])
    {
        // The next greater key takes the place.
        TreeNode **place = link;
        const u32 placeDepth = depth;
        link = descend(link, 1);
        while ((*link)->mChildren[0])
        {
            link = descend(link, 0);
        }
        TreeNode *successor = *link;
        *link = successor->mChildren[1];
        successor->mChildren[0] = node->mChildren[0];
        successor->mChildren[1] = node->mChildren[1];
        successor->mBalance = node->mBalance;
        *place = successor;
        if (depth > placeDepth + 1)
        {
            links[placeDepth + 1] = &successor->mChildren[1];
        }
    }
    else
    {
        *link = node->mChildren[node->mChildren[0] == nullptr];
    }

    // Each subtree on the way up has become lower on its side, until one keeps its height.
    while (depth > 0)
    {
        --depth;
        TreeNode *&root = *links[depth];
        const u32 side = sides[depth];
        root->mBalance -= side ? 1 : -1;
        if (root->mBalance == 1 || root->mBalance == -1)
        {
            break;
        }
        if (root->mBalance != 0 && !Rotate(root, 1 - side))
        {
            break;
        }
    }
    --mCount;
    ++mRevision;
    return node;
}

TreeNode *TreeCore::UnlinkAll()
{
    TreeNode *nodes = mRoot;
    mRoot = nullptr;
    mCount = 0;
    ++mRevision;
    return nodes;
}

// Needs no stack, however deep the tree is: it hangs smaller nodes above greater ones until the top has none smaller.
TreeNode *TreeCore::TakeNode(TreeNode *&nodes)
{
    TreeNode *node = nodes;
    if (!node)
    {
        return nullptr;
    }
    while (TreeNode *smaller = node->mChildren[0])
    {
        node->mChildren[0] = smaller->mChildren[1];
        smaller->mChildren[1] = node;
        node = smaller;
    }
    nodes = node->mChildren[1];
    return node;
}

TreeWalk::TreeWalk(const TreeCore &tree) : mTree(&tree)
{
    Seek(0);
}

TreeWalk::TreeWalk(const TreeCore &tree, u32 key) : mTree(&tree)
{
    Seek(key);
}

TreeWalk &TreeWalk::operator=(const TreeWalk &other)
{
    if (this != &other)
    {
        mTree = other.mTree;
        mNode = other.mNode;
        mKey = other.mKey;
        mRevision = other.mRevision;
        mDepth = other.mDepth;
        mIsCut = other.mIsCut;
        std::memcpy(mPath, other.mPath, mDepth * sizeof(mPath[0]));
    }
    return *this;
}

void TreeWalk::Next()
{
    if (mRevision != mTree->mRevision)
    {
        SeekAfterKey();
    }
    else if (TreeNode *greater = mNode->mChildren[1])
    {
        EnterSubtree(greater);
    }
    else
    {
        Pop();
    }
}

void TreeWalk::Seek(u32 key)
{
    mRevision = mTree->mRevision;
    mDepth = 0;
    mIsCut = false;
    for (TreeNode *node = mTree->mRoot; node;)
    {
        const bool isBefore = node->mKey < key;
        if (!isBefore)
        {
            Push(node);
        }
        node = node->mChildren[isBefore];
    }
    Pop();
}

void TreeWalk::SeekAfterKey()
{
    if (mKey == 0xFFFFFFFF)
    {
        mNode = nullptr;
        return;
    }
    Seek(mKey + 1);
}

void TreeWalk::Push(TreeNode *node)
{
    if (mDepth == kPathSize)
    {
        // Only a tree without balancing gets so deep. The walk finds the way back by its key.
        std::memmove(mPath, mPath + 1, (kPathSize - 1) * sizeof(mPath[0]));
        --mDepth;
        mIsCut = true;
    }
    mPath[mDepth++] = node;
}

void TreeWalk::Pop()
{
    if (mDepth > 0)
    {
        mNode = mPath[--mDepth];
        mKey = mNode->mKey;
    }
    else if (mIsCut)
    {
        SeekAfterKey();
    }
    else
    {
        mNode = nullptr;
    }
}

void TreeWalk::EnterSubtree(TreeNode *node)
{
    for (; node; node = node->mChildren[0])
    {
        Push(node);
    }
    Pop();
}
}
