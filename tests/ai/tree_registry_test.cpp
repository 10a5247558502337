#include "resources/chunks/chunk_file.h"
#include "tests/ai/mind_fixture.h"

namespace Kovra
{
using BehaviourTrees = MindTest;

TEST_F(BehaviourTrees, AreReadAsTheyWereWritten)
{
    BehaviourTree tree;
    tree.mTreeId = 7;
    tree.mNodeCount = 4;
    tree.mRoot = MakeBranch(704, {MakeBranch(701, {CreateBehaviourNode(812, 812)}), CreateBehaviourNode(703, 703)});
    u32 last = 0;
    NumberNodes(tree.mRoot, last);
    MemoryStream stream;
    WriteRecord(stream, tree);

    MemoryStream reader(stream.GetData());
    BehaviourTree copy;
    ReadRecord(reader, copy);
    ASSERT_FALSE(reader.HasFailed()) << reader.GetFailure();
    EXPECT_EQ(copy.mTreeId, 7u);
    const BehaviourNode *node = FindTreeNode(copy, 3);
    ASSERT_TRUE(node);
    EXPECT_EQ(node->mClassId, 812u);
    EXPECT_EQ(node->mParent->mClassId, 701u);
    MemoryStream again;
    WriteRecord(again, copy);
    ASSERT_EQ(again.GetData().mCount, stream.GetData().mCount);
    EXPECT_EQ(memcmp(again.GetData().mData, stream.GetData().mData, again.GetData().mCount), 0);

    for (u32 size = 0; size < stream.GetData().mCount; ++size)
    {
        MemoryStream cut(stream.GetData().mData, size);
        BehaviourTree damaged;
        ReadRecord(cut, damaged);
        EXPECT_TRUE(cut.HasFailed()) << size;
        EXPECT_FALSE(damaged.mRoot);
    }
}
}
