#pragma once

// All behaviour trees loaded with level data, by their ids. Agents may still follow a tree that has been removed: its
// nodes stay until no task uses them any more (FreeRemovedTrees).
//
// Trees are read on the loader thread, under a lock. Main thread for the rest.

#include "ai/behaviour/behaviour_node.h"

namespace Kovra
{
struct ChunkHeader;

struct BehaviourTree
{
    BehaviourTree() = default;
    ~BehaviourTree() { delete mRoot; }
    BehaviourTree(const BehaviourTree &) = delete;
    BehaviourTree &operator=(const BehaviourTree &) = delete;

    u32 mTreeId = 0;
    u32 mNodeCount = 0;             // as stored
    BehaviourNode *mRoot = nullptr; // owned; null for a tree without nodes
};

/// Registers the reader of trees in data files. Start-up.
void InitBehaviourTrees();

/// Returns null if there is none.
const BehaviourTree *FindBehaviourTree(u32 treeId);
/// Takes ownership. Returns false, without taking it, if its id is in use or if out of memory.
bool RegisterBehaviourTree(BehaviourTree *tree);
void UnregisterBehaviourTree(u32 treeId);
void ClearBehaviourTrees();
/// Returns true if there are removed trees whose nodes tasks may still use.
bool HasRemovedTrees();
/// Frees removed trees. Call it only when no task uses their nodes any more.
void FreeRemovedTrees();
/// Returns a free id, derived from the name.
u32 ChooseTreeId(const char *name);

/// Returns the first node with this id, parents before children, or null.
const BehaviourNode *FindTreeNode(const BehaviourTree &tree, u32 nodeId);

/// The tree has no nodes if the data is damaged.
void TransferFields(RecordFields &fields, const BehaviourTree &tree);

/// "AXBT". Keeps the trees before a damaged one.
bool ReadBehaviourTreesChunk(const ChunkHeader &header, Stream &stream);
void WriteBehaviourTreesChunk(Stream &stream, Span<const BehaviourTree *const> trees);
}
