// Minds of characters that have been changed into somebody else, or whose game has changed.

#include "ai/perception/character_brain.h"
#include "game/characters/character_change.h"
#include "tests/ai/character_mind_fixture.h"

namespace Kovra
{
namespace
{
constexpr NameHash kOther = HashName("Other"), kTree = HashName("OtherTree");

class ChangedCharacters : public CharacterMindTest
{
protected:
    static void AddBlueprints(std::initializer_list<BlueprintCategoryData> categories)
    {
        ChunkFileWriter file;
        WriteBlueprintsChunk(file, {categories.begin(), u32(categories.size())});
        MemoryStream stream(file.Finish());
        ASSERT_TRUE(ReadChunks(stream, "more.asr"));
    }
};
}

/// The character was somebody else a moment ago, and goes after the player who changed him.
TEST_F(ChangedCharacters, ComeBackAlarmed)
{
    using Data = BlueprintAttributeData;
    const Data other[] = {Data::Integer(ActorAttribute::kClassId, kActorClass),
                          Data::Hash(ActorAttribute::kTeam, HashName("Dead")),
                          Data::Hash(ActorAttribute::kBehaviourTree, kTree)};
    const BlueprintData people[] = {{kOther, 0, other}};
    AddBlueprints({{kActorCategory, people, {}}});
    Actor &player = AddCharacter(kFirstPlayer, {0, 0, 8});
    player.SetTeam(HashName("Living"));
    ASSERT_TRUE(ReplaceObjectByBlueprint(*mActor, kOther, 0));
    FlushDestroyQueue();
    const Actor *changed = nullptr;
    for (const Actor *actor : GetActors())
    {
        changed = actor->mBlueprintName == kOther ? actor : changed;
    }
    ASSERT_TRUE(changed && GetCharacterMind(*changed));
    EXPECT_EQ(GetCharacterMind(*changed)->GetAwareness(), Awareness::Searching);
    EXPECT_TRUE(GetCharacterBrain(*changed)->FindAnyRecord(player.GetId()));
}

/// The difficulty rises while the character exists.
TEST_F(ChangedCharacters, FollowTheDifficulty)
{
    constexpr NameHash kEasy = HashName("easy"), kHard = HashName("hard"), kAim = HashName("Aim");
    constexpr f32 kChance = 20; // per cent
    using Data = BlueprintAttributeData;
    const Data self[] = {Data::Integer(ActorAttribute::kClassId, kActorClass),
                         Data::Hash(ActorAttribute::kAiWeaponBlueprint, kAim)};
    const BlueprintData people[] = {{kOther, 0, self}};
    const Data aim[] = {Data::Float(AimAttribute::kHitChance, kChance)};
    const BlueprintData minds[] = {{kAim, 0, aim}};
    const Data easy[] = {Data::Float(AiRulesAttribute::kHitChance, 1)};
    const Data hard[] = {Data::Float(AiRulesAttribute::kHitChance, 2),
                         Data::Float(AiRulesAttribute::kNoticeTime, 0.5f)};
    const BlueprintData rules[] = {{kEasy, 0, easy}, {kHard, 0, hard}};
    AddBlueprints({{kActorCategory, people, {}}, {HashName("AI"), minds, {}}, {kAiRulesCategory, rules, {}}});
    gGameSettings.mOptions.mAiDifficulty = kEasy;
    mActor->mBlueprintName = kOther;
    mActor->mBlueprintCategory = kActorCategory;
    ApplyObjectBlueprint(*mActor);
    CharacterPerceptionBrain &brain = *mMind->GetBrain();
    brain.Update(0.1f);
    const f32 doubt = brain.GetSettings().mDoubtLimit;
    EXPECT_EQ(mMind->mAim.mHitChance, kChance);
    mMind->mAim.mFirstShots = 0; // he has got used to the distance

    gGameSettings.mOptions.mAiDifficulty = kHard;
    brain.Update(0.1f);
    EXPECT_EQ(mMind->mAim.mHitChance, 2 * kChance);
    EXPECT_EQ(mMind->mAim.mFirstShots, 0);
    EXPECT_EQ(brain.GetSettings().mDoubtLimit, doubt / 2);
}

/// A level keeps characters switched off until they are needed.
TEST_F(ChangedCharacters, ThinkOnceTheyAreSwitchedOn)
{
    mActor->SetEntityEnabled(false);
    EXPECT_FALSE(mMind->IsRunning());
    mActor->SetEntityEnabled(true);
    EXPECT_TRUE(mMind->IsRunning());
}

/// Level logic stores values on characters, and finds them again after a checkpoint.
TEST_F(ChangedCharacters, KeepWhatIsNotedAboutThem)
{
    constexpr NameHash kNumber = 0x693C99B5, kAmount = 0x6644D62F;
    constexpr NameHash kSpawnerReady = 0x8547598C, kSpawnerFull = 0x35BA62A7; // set by the spawner that he belongs to
    constexpr NameHash kFlags[] = {0xBD4D526F, kSpawnerReady, kSpawnerFull};
    for (const NameHash flag : kFlags)
    {
        EXPECT_TRUE(mActor->SetProperty(flag, MakeBoolValue(true)));
    }
    EXPECT_TRUE(mActor->SetProperty(kNumber, MakeValue(&TypedValue::AssignIntValue, 7)));
    EXPECT_TRUE(mActor->SetProperty(kAmount, MakeFloatValue(0.5f)));
    EXPECT_FALSE(mActor->SetProperty(kAmount, MakeBoolValue(true)));
    mActor->mFlags.mKeepsToAnchor = true; // as a tree has told him
    Actor again(kNoEntity);
    const std::vector<u8> record = Save(*mActor);
    MemoryStream stream(record.data(), u32(record.size()));
    again.Read(stream);
    TypedValue value;
    i32 number = 0;
    f32 amount = 0;
    for (const NameHash flag : kFlags)
    {
        bool isSet = false;
        EXPECT_TRUE(again.GetProperty(flag, value, nullptr) && value.GetBoolValue(isSet) && isSet);
    }
    EXPECT_TRUE(again.GetProperty(kNumber, value, nullptr) && value.GetIntValue(number));
    EXPECT_TRUE(again.GetProperty(kAmount, value, nullptr) && value.GetFloatValue(amount));
    EXPECT_EQ(number, 7);
    EXPECT_EQ(amount, 0.5f);
    EXPECT_TRUE(again.mFlags.mKeepsToAnchor);
}
}
