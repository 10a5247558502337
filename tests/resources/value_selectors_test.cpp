#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/tags/value_selector.h"

namespace Kovra
{
namespace
{
class ValueSelectors : public testing::Test
{
protected:
    void SetUp() override { RegisterValueSelectors(); }
    void TearDown() override { ClearValueSelectors(); }

    /// Returns the selector as the loader stores it.
    static const ValueSelector *Load(ValueSelector &selector, u32 id)
    {
        selector.mId = id;
        ChunkFileWriter file;
        WriteSelectorChunk(file, selector);
        MemoryStream stream(file.Finish());
        EXPECT_TRUE(ReadChunks(stream, "selectors"));
        return FindValueSelector(id);
    }
};
}

TEST_F(ValueSelectors, StoredOnesAnswer)
{
    SingleValueSelector single;
    single.mValue = 12;
    ASSERT_TRUE(Load(single, 1));
    EXPECT_EQ(FindValueSelector(1)->Select(), 12u);

    RandomValueSelector random;
    ASSERT_TRUE(Load(random, 2));
    EXPECT_EQ(FindValueSelector(2)->Select(), 0u);
    random.mValues.GrowAndAppend(5);
    random.mValues.GrowAndAppend(6);
    ASSERT_TRUE(Load(random, 3));
    bool isSeen[7] = {};
    for (u32 i = 0; i < 100; ++i)
    {
        isSeen[FindValueSelector(3)->Select()] = true;
    }
    EXPECT_TRUE(isSeen[5] && isSeen[6]);

    ArcValueSelector arcs; // behind, then one that crosses 0
    for (const f32 start : {3.0f, 6.0f})
    {
        SelectorArc arc{start, start == 6 ? 0.5f : 5, DynamicArray<u32>()};
        arc.mValues.GrowAndAppend(u32(start));
        arcs.mArcs.GrowAndAppend(std::move(arc));
    }
    ASSERT_TRUE(Load(arcs, 4));
    EXPECT_EQ(FindValueSelector(4)->Select(), 6u);

    ArcPairSelector pairs;
    pairs.mArcs.GrowAndAppend(SelectorArc());
    pairs.mArcs[0].mValues.GrowAndAppend(7);
    pairs.mArcs[0].mValues.GrowAndAppend(8);
    ASSERT_TRUE(Load(pairs, 5));
    const ValueSelector *copy = CloneSelectorUnderKey(*FindValueSelector(5), 6);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->Select(), 8u);

    // If an id repeats, the first selector stays.
    single.mValue = 13;
    Load(single, 1);
    EXPECT_EQ(FindValueSelector(1)->Select(), 12u);
}

TEST_F(ValueSelectors, AreMadeForTaggedThings)
{
    RegisterTagTable();
    constexpr TagDefinition kTags[] = {{"run"}, {"jump"}};
    ChunkFileWriter file;
    WriteTagTable(file, kTags);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "tags"));
    constexpr Tag kRun = HashName("run"), kJump = HashName("jump");
    TagIndex clips;
    clips.AddToTagIndex(31, {&kRun, 1});
    clips.AddToTagIndex(32, {&kJump, 1});
    clips.AddToTagIndex(33, {&kRun, 1});
    DynamicArray<const ValueSelector *> made;
    EXPECT_FALSE(BuildSelectors(clips, HashTags(&kRun, 0), made));
    ASSERT_TRUE(BuildSelectors(clips, HashTags(&kRun, 1), made));
    ASSERT_EQ(made.GetCount(), 2u);
    EXPECT_EQ(made[0]->Select(), 31u);
    EXPECT_EQ(FindValueSelector(33)->Select(), 33u);
    EXPECT_EQ(FindValueSelector(32), nullptr);
    clips.ClearTagIndex();
    ClearTagTable();
}

TEST(Arcs, MayCrossZero)
{
    f32 fraction;
    EXPECT_TRUE(IsAngleInArc(0.1f, 6, 0.5f));
    EXPECT_FALSE(IsAngleInArc(3, 6, 0.5f));
    EXPECT_TRUE(IsAngleInArc(-0.1f, 6, 6.2f, &fraction));
    EXPECT_NEAR(fraction, 0.916f, 0.01f);
}
}
