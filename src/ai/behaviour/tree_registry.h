#pragma once

// All behaviour trees that level data has brought, by their ids. Agents may follow a tree whose owner goes: its nodes
// stay until all have let go of them (FreeRemovedTrees).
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

/// Start-up: files may bring trees.
void InitBehaviourTrees();

/// Null when there is none.
const BehaviourTree *FindBehaviourTree(u32 treeId);
/// Takes it over. False, and it stays the caller's, when there is one with its id already, or no memory.
bool RegisterBehaviourTree(BehaviourTree *tree);
void UnregisterBehaviourTree(u32 treeId);
void ClearBehaviourTrees();
/// There are some whose nodes tasks may still hold.
bool HasRemovedTrees();
/// When no task holds a node any more.
void FreeRemovedTrees();
/// An id that is free, from a name.
u32 ChooseTreeId(const char *name);

/// The first node with this id, a parent before its children. Null when there is none.
const BehaviourNode *FindTreeNode(const BehaviourTree &tree, u32 nodeId);

/// The caller's. Null for no tree. What was damaged fails the stream, and is null too.
BehaviourNode *ReadEmbeddedBehaviourTree(Stream &stream);
void WriteEmbeddedBehaviourTree(Stream &stream, const BehaviourNode *root);
/// False when the data is damaged; the tree is then empty.
bool LoadBehaviourTree(BehaviourTree &tree, Stream &stream);
void SaveBehaviourTree(const BehaviourTree &tree, Stream &stream);

/// "AXBT". Trees before a damaged one stay.
bool ReadBehaviourTreesChunk(const ChunkHeader &header, Stream &stream);
void WriteBehaviourTreesChunk(Stream &stream, Span<const BehaviourTree *const> trees);
}
