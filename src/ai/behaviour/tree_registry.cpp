#include "ai/behaviour/tree_registry.h"

#include "ai/behaviour/node_fields.h"
#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "core/containers/dynamic_array.h"
#include "core/containers/hash_table.h"
#include "core/text/name_hash.h"
#include "core/threads/lock.h"
#include "resources/chunks/chunk_file.h"

#include <utility>

namespace Kovra
{
static constexpr u32 kTreesType = ChunkCode("AXBT");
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

// Records

static u32 CountChildren(const BehaviourNode &node)
{
    u32 count = 0;
    for (const BehaviourNode *child = node.mFirstChild; child; child = child->mNextSibling)
    {
        ++count;
    }
    return count;
}

/// A node's children precede its body. Leaves the node null if there is none.
static void TransferNode(NodeFields &fields, BehaviourNode *const &node)
{
    const RecordScope scope(fields.GetStream());
    const u32 marker = fields.Value(0u);
    const u32 classId = fields.Value(node ? node->mClassId : 0);
    const u32 taskType = fields.Value(node ? node->mTaskType : 0);
    if (fields.HasFailed() || marker != 0 || classId == 0 || taskType == 0)
    {
        return;
    }
    if (fields.IsReading())
    {
        fields.Edit(node) = CreateBehaviourNode(classId, taskType);
    }
    if (!node)
    {
        return fields.Fail("a behaviour node of an unknown class");
    }
    BehaviourNode *child = node->mFirstChild;
    for (u32 left = fields.Count(CountChildren(*node), kLeastNodeSize); left > 0 && !fields.HasFailed(); --left)
    {
        TransferNode(fields, child);
        if (!child)
        {
            fields.Fail("a behaviour node without its child");
        }
        else if (fields.IsReading())
        {
            node->AppendChild(std::exchange(child, nullptr));
        }
        else
        {
            child = child->mNextSibling;
        }
    }
    if (!fields.HasFailed())
    {
        node->TransferBody(fields);
    }
}

void TransferFields(RecordFields &fields, const BehaviourTree &tree)
{
    const u32 version = fields.Version(3);
    fields(tree.mTreeId, tree.mNodeCount);
    fields.Unused(version == 0 ? 0 : version == 1 ? 4 : 12);
    if (fields.IsReading())
    {
        delete std::exchange(fields.Edit(tree).mRoot, nullptr);
    }
    NodeFields nodes(fields.GetStream(), fields.IsReading());
    TransferNode(nodes, tree.mRoot);
    if (fields.IsReading() && fields.HasFailed())
    {
        delete std::exchange(fields.Edit(tree).mRoot, nullptr);
    }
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
        ReadRecord(stream, *tree);
        if (stream.HasFailed() || !RegisterBehaviourTree(tree))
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
        WriteRecord(stream, *tree);
    }
    EndChunk(stream);
}
}
