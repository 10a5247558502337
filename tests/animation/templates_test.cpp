#include "animation/animation_template.h"
#include "animation/template_player.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/animation/test_clips.h"

#include <vector>

namespace Kovra
{
namespace
{
class TemplatesTest : public AnimationTest
{
protected:
    void TearDown() override
    {
        ClearAnimTemplates();
        AnimationTest::TearDown();
        ClearTagTable();
    }

    static void LoadTags(Span<const TagDefinition> tags)
    {
        RegisterTagTable();
        ChunkFileWriter file;
        WriteTagTable(file, tags);
        MemoryStream stream(file.Finish());
        ASSERT_TRUE(ReadChunks(stream, "tags"));
    }

    static TagQuery Ask(std::initializer_list<TagQuery::Pair> pairs)
    {
        TagQuery query;
        for (const TagQuery::Pair &pair : pairs)
        {
            query.Add(pair.mTag, pair.mMode);
        }
        return query;
    }
};

constexpr Tag kRifle = HashName("rifle"), kGun = HashName("gun"), kLies = HashName("lies"), kRests = HashName("rests");
constexpr TagDefinition kTags[] = {
    {"rifle", "gun", 1}, {"gun", "thing", 1}, {"thing", nullptr, 1}, {"lies", "rests", 2}, {"rests", nullptr, 2}};
}

TEST_F(TemplatesTest, QuestionsFindWhatFitsBest)
{
    LoadTags(kTags);
    EXPECT_TRUE(TagIsWithin(kGun, kRifle));
    EXPECT_FALSE(TagIsWithin(kRifle, kGun));

    TagIndex index;
    const Tag first[] = {kGun, kLies};
    const Tag second[] = {kRests, kRifle};
    const Tag third[] = {kGun};
    const Tag unknown[] = {HashName("never heard of")};
    index.AddToTagIndex(1, first);
    index.AddToTagIndex(2, second);
    index.AddToTagIndex(3, third);
    index.AddToTagIndex(4, unknown);

    const auto find = [&](const TagQuery &query)
    {
        DynamicArray<u32> ids;
        return index.FindTagged(query, ids) ? ids[0] : 0;
    };
    using Mode = TagMode;
    EXPECT_EQ(find(Ask({{kRifle, Mode::OrMoreGeneral}, {kLies, Mode::OrMoreGeneral}})), 2u)
        << "the later tag becomes more general first";
    EXPECT_EQ(find(Ask({{kLies, Mode::OrMoreGeneral}, {kRifle, Mode::OrMoreGeneral}})), 1u);
    EXPECT_EQ(find(Ask({{kGun, Mode::Exactly}})), 3u);
    EXPECT_EQ(find(Ask({{kGun, Mode::Exactly}, {kLies, Mode::OrLeftOut}})), 1u);
    EXPECT_EQ(find(Ask({{kGun, Mode::Exactly}, {kRests, Mode::OrLeftOut}})), 3u);
    EXPECT_EQ(find(Ask({{kRests, Mode::Exactly}})), 0u);
    EXPECT_EQ(find(Ask({{HashName("never heard of"), Mode::OrLeftOut}})), 0u);

    // Another file's tags replace these; what was found before is found again.
    LoadTags(kTags);
    EXPECT_EQ(find(Ask({{kGun, Mode::Exactly}, {kLies, Mode::OrLeftOut}})), 1u);
    index.RemoveFromTagIndex(1);
    EXPECT_EQ(find(Ask({{kGun, Mode::Exactly}, {kLies, Mode::OrLeftOut}})), 3u);
    // Another table can also change the meaning of tags.
    const TagQuery rifle = Ask({{kRifle, Mode::MoreGeneral}, {kRests, Mode::OrLeftOut}});
    EXPECT_EQ(find(rifle), 2u);
    const TagQuery leaning = Ask({{kLies, Mode::MoreGeneral}, {kRifle, Mode::Exactly}});
    EXPECT_EQ(find(leaning), 2u);
    constexpr TagDefinition kOthers[] = {
        {"rifle", nullptr, 1}, {"gun", nullptr, 1}, {"lies", nullptr, 2}, {"rests", nullptr, 2}};
    LoadTags(kOthers);
    EXPECT_EQ(find(leaning), 0u);

    // A choice that the data makes is valid until the level ends.
    const u32 given[] = {8};
    const TagQuery gun = Ask({{kGun, Mode::Exactly}});
    index.KeepAnswer(gun, given);
    EXPECT_EQ(find(gun), 8u);
    index.ForgetAnswers();
    EXPECT_EQ(find(gun), 3u);
    index.ClearTagIndex();
}

static AnimTemplateEntry MakeEntry(NameHash clip, AnimTemplateEntry::Transition transition, f32 time, u32 flags = 0)
{
    AnimTemplateEntry entry;
    entry.mFlags = AnimTemplateEntry::NamesClip | flags;
    entry.mClip = clip;
    entry.mTransition = transition;
    entry.mTransitionTime = time;
    return entry;
}

TEST_F(TemplatesTest, SequencesTakeTheirTime)
{
    using Transition = AnimTemplateEntry::Transition;
    const NameHash a = StoreClip(MakeTurningClip("two seconds", 1, 0, 90, 2));
    const NameHash b = StoreClip(MakeTurningClip("one second", 1, 0, 90, 1));
    AnimTemplate sequence;
    sequence.mEntries.GrowAndAppend(MakeEntry(a, Transition::Cut, 0));
    sequence.mEntries.GrowAndAppend(MakeEntry(HashName("lost"), Transition::Cut, 0));
    sequence.mEntries.GrowAndAppend(MakeEntry(b, Transition::Waits, 0.25f));
    sequence.mEntries.GrowAndAppend(MakeEntry(b, Transition::CrossFade, 0.5f));
    const TagList tags;
    EXPECT_NEAR(GetTemplateDuration(sequence, tags), 2 + (1.25f - 0.5f) + 1, 1e-5f);
    struct Moment
    {
        f32 mTime;
        u32 mEntry;
        f32 mTimeInEntry;
    };
    for (const Moment &moment :
         {Moment{0, 0, 0}, {1.5f, 0, 1.5f}, {2.1f, 2, 0}, {2.5f, 2, 0.25f}, {3, 3, 0.25f}, {99, 3, 1}})
    {
        f32 time;
        EXPECT_EQ(TemplateEntryAt(sequence, moment.mTime, tags, time), &sequence.mEntries[moment.mEntry]);
        EXPECT_NEAR(time, moment.mTimeInEntry, 1e-5f) << moment.mTime;
    }
    sequence.mEntries[2].mFlags |= AnimTemplateEntry::Loops;
    EXPECT_EQ(GetTemplateDuration(sequence, tags), 1e30f);
}

TEST_F(TemplatesTest, TheWayOfTheRootIsKnownBefore)
{
    using Transition = AnimTemplateEntry::Transition;
    AnimationClip *walk = MakeTurningClip("a walk", 1, 0, 0, 1);
    const RotationKey keys[] = {{{}, 0}, {TurnAbout({0, 1, 0}, 90), 1}};
    const Vector3 places[] = {{0, 0, 0}, {0, 0, 2}};
    ASSERT_TRUE(SetClipRootTrack(*walk, keys, places)); // two metres, then a quarter to the right
    const NameHash clip = StoreClip(walk);
    AnimTemplate sequence;
    sequence.mEntries.GrowAndAppend(MakeEntry(clip, Transition::Cut, 0));
    sequence.mEntries.GrowAndAppend(MakeEntry(clip, Transition::Waits, 0.5f, AnimTemplateEntry::Loops));
    sequence.mEntries[1].mRepeat = 2;
    const auto getPlace = [&](f32 time)
    {
        BoneTransform place;
        EXPECT_TRUE(TemplateRootTransformAt(sequence, time, {}, place));
        return place.mPosition;
    };
    struct Moment
    {
        f32 mTime;
        Vector3 mPlace;
    };
    for (const Moment &moment : {Moment{0, {0, 0, 0}},
                                 {0.5f, {0, 0, 1}},
                                 {1.25f, {0, 0, 2}},
                                 {2, {1, 0, 2}},
                                 {2.5f, {2, 0, 2}},
                                 {3, {2, 0, 1}},
                                 {1e30f, {2, 0, 0}}})
    {
        EXPECT_LT(Length3(getPlace(moment.mTime) - moment.mPlace), 1e-4f) << moment.mTime;
    }
    sequence.mEntries[1].mRepeat = 2e30f;
    EXPECT_LT(Length3(getPlace(1e29f) - Vector3{0, 0, 2}), 3) << "steps too small for the time end too";
    sequence.mEntries[1].mRepeat = 0;
    BoneTransform place;
    EXPECT_FALSE(TemplateRootTransformAt(sequence, 1e30f, {}, place)) << "it has no end";
}

TEST_F(TemplatesTest, PlayerShowsTheSequenceAndPicksVariations)
{
    using Transition = AnimTemplateEntry::Transition;
    const NameHash still = StoreClip(MakeTurningClip("still", 1, 0, 0));
    const NameHash nod = StoreClip(MakeTurningClip("nod", 1, 10, 10, 2, AnimationClip::Additive));
    const NameHash bow = StoreClip(MakeTurningClip("bow", 1, 40, 40));
    AnimTemplate *sequence = new AnimTemplate, *pool = new AnimTemplate;
    sequence->mId = 1;
    for (u32 i = 0; i < 3; ++i)
    {
        sequence->mEntries.GrowAndAppend(MakeEntry(bow, Transition::CrossFade, 0.2f));
        sequence->mEntries[i].mFadeOutTime = 0.2f;
    }
    sequence->mLayers.GrowAndAppend({.mTemplate = 2});
    pool->mId = 2;
    pool->mIsPool = true;
    pool->mDelayMin = pool->mDelayMax = 1;
    pool->mEntries.GrowAndAppend(MakeEntry(nod, Transition::CrossFade, 0.1f));
    ASSERT_TRUE(RegisterAnimTemplate(sequence) && RegisterAnimTemplate(pool));

    Skeleton skeleton;
    MakeChain(skeleton, 1);
    AnimationTree tree;
    tree.mSkeleton = &skeleton;
    AddAnimationPlayerAutoId(tree, AnimationNode::Active | AnimationNode::Loop, 0x30000, still, nullptr);
    TemplateLayerPlayer player(tree);
    const TagList tags;
    f32 clock = 5;
    const auto run = [&](f32 seconds)
    {
        for (f32 time = 0; time < seconds - 0.01f; time += 0.05f)
        {
            clock += 0.05f;
            player.Update(tags, clock, 0.05f);
            AdvanceAnimationTree(tree, 0.05f, true);
        }
        SampleTreeBones(tree);
        return GetPitch(tree.GetPose().mBones[0].mRotation);
    };
    EXPECT_NEAR(run(0.5f), 0, 0.1f);
    EXPECT_FALSE(player.IsPlaying());
    player.Schedule(1, clock + 0.2f);
    EXPECT_NEAR(run(0.1f), 0, 0.1f) << "not yet";
    EXPECT_NEAR(run(0.7f), 40, 0.1f);
    EXPECT_NEAR(run(0.9f), 50, 0.5f) << "with a nod on top";
    EXPECT_NEAR(run(0.7f), 50, 0.5f) << "which stays there when the next part begins";
    player.Schedule(kNoTemplate, clock);
    EXPECT_NEAR(run(1), 0, 0.1f);
    EXPECT_FALSE(player.IsPlaying());
    EXPECT_EQ(tree.mPlayers.GetCount(), 1u);
}
}
