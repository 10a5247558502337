#include "ai/behaviour/tree_registry.h"

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/threads/lock.h"
#include "resources/chunks/chunk_file.h"

namespace Kovra
{
static constexpr u32 kTreesType = ChunkCode("AXBT");
static constexpr u32 kTreeVersion = 3;
static constexpr u32 kLeastNodeSize = 16; // marker, class, task, count of children

static HashTable<BehaviourTree *> sTrees(256);
static DynamicArray<BehaviourTree *> sRemovedTrees;
static ReentrantLock sTreesLock;

void InitBehaviourTrees()
{
    SetChunkReader(kTreesType, ReadBehaviourTreesChunk);
}

const BehaviourTree *FindBehaviourTree(u32 treeId)
{
    ScopedLock lock(sTreesLock);
    BehaviourTree **tree = sTrees.FindHashEntry(treeId);
    return tree ? *tree : nullptr;
}

bool RegisterBehaviourTree(BehaviourTree *tree)
{
    ScopedLock lock(sTreesLock);
    return sTrees.InsertHashEntry(tree->mTreeId, tree) != nullptr;
}

void UnregisterBehaviourTree(u32 treeId)
{
    ScopedLock lock(sTreesLock);
    if (BehaviourTree **tree = sTrees.FindHashEntry(treeId))
    {
        sRemovedTrees.GrowAndAppend(*tree); // leaks if out of memory, as tasks may still use its nodes
        sTrees.RemoveHashEntry(treeId);
        if (GetAiControllers().IsEmpty())
        {
            FreeRemovedTrees();
        }
    }
}

bool HasRemovedTrees()
{
    return !sRemovedTrees.IsEmpty();
}

void FreeRemovedTrees()
{
    for (const BehaviourTree *tree : sRemovedTrees)
    {
        delete tree;
    }
    sRemovedTrees.ClearBuffer();
}

void ClearBehaviourTrees()
{
    ScopedLock lock(sTreesLock);
    sTrees.DeleteHashTableValues();
    FreeRemovedTrees();
}

u32 ChooseTreeId(const char *name)
{
    u32 id = name ? HashName(name) : 0;
    while (FindBehaviourTree(id))
    {
        ++id;
    }
    return id;
}

static const BehaviourNode *FindNode(const BehaviourNode *node, u32 nodeId)
{
    for (; node; node = node->mNextSibling)
    {
        if (node->mNodeId == nodeId)
        {
            return node;
        }
        if (const BehaviourNode *below = FindNode(node->mFirstChild, nodeId))
        {
            return below;
        }
    }
    return nullptr;
}

const BehaviourNode *FindTreeNode(const BehaviourTree &tree, u32 nodeId)
{
    return FindNode(tree.mRoot, nodeId);
}

// Reading and writing. A node's children precede its body.

static BehaviourNode *ReadNode(Stream &stream)
{
    const RecordScope scope(stream);
    const u32 marker = ReadStreamU32(stream);
    const u32 classId = ReadStreamU32(stream);
    const u32 taskType = ReadStreamU32(stream);
    if (stream.HasFailed() || marker != 0 || classId == 0 || taskType == 0)
    {
        return nullptr;
    }
    BehaviourNode *node = CreateBehaviourNode(classId, taskType);
    if (!node)
    {
        stream.Fail("a behaviour node of an unknown class");
        return nullptr;
    }
    for (u32 left = ReadStreamCount(stream, kLeastNodeSize); left > 0 && !stream.HasFailed(); --left)
    {
        if (BehaviourNode *child = ReadNode(stream))
        {
            node->AppendChild(child);
        }
        else
        {
            stream.Fail("a behaviour node without its child");
        }
    }
    if (!stream.HasFailed())
    {
        node->Load(stream);
    }
    return node;
}

BehaviourNode *ReadEmbeddedBehaviourTree(Stream &stream)
{
    BehaviourNode *root = ReadNode(stream);
    if (stream.HasFailed())
    {
        delete root;
        return nullptr;
    }
    return root;
}

static u32 CountChildren(const BehaviourNode &node)
{
    u32 count = 0;
    for (const BehaviourNode *child = node.mFirstChild; child; child = child->mNextSibling)
    {
        ++count;
    }
    return count;
}

void WriteEmbeddedBehaviourTree(Stream &stream, const BehaviourNode *root)
{
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, root ? root->mClassId : 0);
    WriteStreamU32(stream, root ? root->mTaskType : 0);
    if (!root)
    {
        return;
    }
    WriteStreamU32(stream, CountChildren(*root));
    for (const BehaviourNode *child = root->mFirstChild; child; child = child->mNextSibling)
    {
        WriteEmbeddedBehaviourTree(stream, child);
    }
    root->Save(stream);
}

bool LoadBehaviourTree(BehaviourTree &tree, Stream &stream)
{
    u32 version;
    if (!ReadNodeVersion(stream, kTreeVersion, version))
    {
        return false;
    }
    tree.mTreeId = ReadStreamU32(stream);
    tree.mNodeCount = ReadStreamU32(stream);
    SkipStreamBytes(stream, version == 0 ? 0 : version == 1 ? 4 : 12);
    delete tree.mRoot;
    tree.mRoot = ReadEmbeddedBehaviourTree(stream);
    return !stream.HasFailed();
}

void SaveBehaviourTree(const BehaviourTree &tree, Stream &stream)
{
    WriteStreamU32(stream, kTreeVersion);
    WriteStreamU32(stream, tree.mTreeId);
    WriteStreamU32(stream, tree.mNodeCount);
    for (u32 i = 0; i < 3; ++i)
    {
        WriteStreamU32(stream, 0);
    }
    WriteEmbeddedBehaviourTree(stream, tree.mRoot);
}

bool ReadBehaviourTreesChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion != 0)
    {
        return false;
    }
    // The flagged form begins with its own version.
    if ((header.mFourth & 1) && ReadStreamU32(stream) != 0)
    {
        return false;
    }
    for (u32 left = ReadStreamCount(stream, kLeastNodeSize); left > 0; --left)
    {
        BehaviourTree *tree = new (std::nothrow) BehaviourTree;
        if (!tree)
        {
            return false;
        }
        if (!LoadBehaviourTree(*tree, stream) || !RegisterBehaviourTree(tree))
        {
            delete tree;
            return false;
        }
    }
    return !stream.HasFailed();
}

void WriteBehaviourTreesChunk(Stream &stream, Span<const BehaviourTree *const> trees)
{
    BeginChunk(stream, kTreesType, 0, 0);
    WriteStreamU32(stream, trees.mCount);
    for (const BehaviourTree *tree : trees)
    {
        SaveBehaviourTree(*tree, stream);
    }
    EndChunk(stream);
}
}
