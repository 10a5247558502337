#include "ai/behaviour/node_types.h"
#include "ai/behaviour/tree_registry.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
/// A composite over a decorator.
static void WriteTree(ChunkFileWriter &file)
{
    BehaviourTree tree;
    tree.mTreeId = 7;
    tree.mNodeCount = 2;
    tree.mRoot = CreateBehaviourNode(704, 704);
    tree.mRoot->mNodeId = 1;
    BehaviourNode *child = CreateBehaviourNode(812, 812);
    child->mNodeId = 2;
    tree.mRoot->AppendChild(child);
    const BehaviourTree *trees[] = {&tree};
    WriteBehaviourTreesChunk(file, trees);
}

ReaderFixture Fixture_BehaviourTrees()
{
    return {InitBehaviourTrees, WriteTree, ClearBehaviourTrees};
}
}
