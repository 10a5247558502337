#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "data/trees/tree_text.h"

#include <gtest/gtest.h>

#include <cstring>

namespace Kovra
{
TEST(TreeText, BecomesATree)
{
    BehaviourTree tree;
    u32 fault;
    ASSERT_TRUE(ReadTreeText(
        "Test", "first { while { knows! 8  alert { strike } } pace 0.5 { follow target 1 2 } idle }", tree, fault));
    EXPECT_EQ(tree.mNodeCount, 8u);
    const BehaviourNode *knows = FindTreeNode(tree, 3);
    ASSERT_TRUE(knows);
    EXPECT_EQ(knows->mClassId, 911u);
    EXPECT_TRUE(static_cast<const ConditionNode *>(knows)->mIsMonitor);
    EXPECT_EQ(knows->mParent->mClassId, 703u);
    EXPECT_EQ(FindTreeNode(tree, 7)->mClassId, 1040u);

    MemoryStream stream;
    WriteRecord(stream, tree);
    stream.SetPosition(0);
    BehaviourTree copy;
    ReadRecord(stream, copy);
    EXPECT_FALSE(stream.HasFailed()) << stream.GetFailure();
    EXPECT_EQ(copy.mTreeId, tree.mTreeId);
}

TEST(TreeText, SaysWhereItIsWrong)
{
    const struct
    {
        const char *mText, *mRest;
    } cases[] = {{"first { idle bark }", "bark }"},
                 {"first { idle", ""},
                 {"idle idle", "idle"},
                 {"pace fast { idle }", "{ idle }"},
                 {"", ""}};
    for (const auto &wrong : cases)
    {
        BehaviourTree tree;
        u32 fault;
        EXPECT_FALSE(ReadTreeText("Test", wrong.mText, tree, fault)) << wrong.mText;
        EXPECT_STREQ(wrong.mText + fault, wrong.mRest);
    }
}
}
