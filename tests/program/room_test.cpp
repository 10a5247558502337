// Scenes and lights that no level of ours has, in a level of a single room.

#include "animation/facial_animation.h"
#include "core/time/frame_timer.h"
#include "data/level/breakables.h"
#include "data/level/scene_kit.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/classes/logic/counted_trigger.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_record.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/reference_points.h"
#include "scenes/character_events.h"
#include "scenes/cutscene_character.h"
#include "scenes/cutscene_chunks.h"
#include "scenes/cutscene_controller.h"
#include "scenes/screen_events.h"
#include "scenes/track_items.h"
#include "tests/program/player.h"
#include "tests/program/test_room.h"

namespace Kovra
{
static constexpr EntityId kLinks = 4000, kWords = 4001, kHand = 4002, kCounter = 4003, kMan = 4004, kLamp = 4005;
static constexpr NameHash kRightHand = HashName("RightHand");

/// Writes the scene, and the entity that plays it.
static void WriteScene(Stream &file, const CutsceneObject &scene, EntityId id)
{
    WriteCutscene(file, scene);
    CutsceneController controller(id, scene.mName.GetText());
    controller.mState = 0;
    WriteEntityChunk(controller, 0, file);
}

static void WriteLitMan(Stream &file)
{
    Actor man(kMan);
    man.mBlueprintName = HashName("Drudge");
    man.SetTransform(At(2, 3, 0.1f), {}, false);
    WriteEntityChunk(man, 0, file);
    LightDefinition light;
    light.mTarget = kMan;
    light.mTargetBone = kRightHand;
    DynamicLight lamp(kLamp);
    lamp.SetDefinition(light);
    WriteEntityChunk(lamp, 0, file);
}

static void WriteScenes(Stream &file)
{
    CutsceneObject links("Links");
    links.mDuration = 4;
    for (const f32 time : {1.0f, 3.0f})
    {
        links.AddEvent<FireLinksEvent>(time).mLinks.AddLink(MessageId::Trigger, kCounter, 0.5f);
    }
    WriteScene(file, links, kLinks);
    WriteEntityChunk(CountedTrigger(kCounter), 0, file);

    CutsceneObject words("Words");
    words.mDuration = 4;
    auto &subtitle = words.AddEvent<ShowSubtitleEvent>(0.5f);
    subtitle.mText = HashName("GetIn");
    subtitle.mSeconds = 1;
    words.AddEvent<RepeatSectionEvent>(2).mLength = 2;
    WriteScene(file, words, kWords);

    CutsceneObject hand("Hand");
    hand.mDuration = 2;
    AddShot(hand,
            {.mName = "Hand",
             .mEnd = 2,
             .mFrom = At(0, 1, 1.2f),
             .mTo = At(0, 1, 1.2f),
             .mLookFrom = At(0, 3, 1),
             .mLookTo = At(0, 3, 1),
             .mUnrest = 0});
    CutsceneCharacter &man = AddPerson(hand, "Man", "soldier");
    AddStand(man, 0, At(0, 3, 0), At(0, -1, 0));
    man.mControlled = kMan;
    hand.AddEvent<FireLinksEvent>(1.5f).mLinks.AddLink(MessageId::Destroy, kMan); // he would attack
    man.AddItem<ObjectItem>("LeftHand").mTemplate = HashName("Lantern.Object");
    WriteLanternParts(file, 0, {});
    hand.AddEvent<PlayFacialAnimationEvent>(0.5f, "Man").mClip = kSpeechFaceClip;
    WriteScene(file, hand, kHand);
}

/// Counts bright pixels where subtitles are.
static u32 CountLetters(GameDriver &game)
{
    const Picture picture = game.TakePicture("room_words");
    u32 count = 0;
    for (u32 y = picture.mHeight * 7 / 8; y < picture.mHeight; ++y)
    {
        for (u32 x = picture.mWidth / 4; x < picture.mWidth * 3 / 4; ++x)
        {
            count += picture.At(x, y) >> 24 > 0x80;
        }
    }
    return count;
}

static u32 CountDrawnModels(const CutsceneCharacter &bearer)
{
    u32 models = 0;
    const auto count = [](ModelInstance &model, void *counted)
    { *static_cast<u32 *>(counted) += model.mDrawFrame + 2 > gFrameTimer.mFrameCounter; };
    for (ModelAttachment *held = bearer.GetModel()->GetAttachments(); held; held = held->GetNext())
    {
        held->Visit(count, &models);
    }
    return models;
}

TEST(Room, HasScenesAndLightsAsItsAuthorWantsThem)
{
    const TestFolder folder;
    GameDriver::LinkDataWithoutLevels();
    Player game(
        {.mWidth = 320, .mHeight = 240, .mDataFolder = folder.GetPath(), .mDrawsWorld = false, .mHasScenes = true});
    ASSERT_TRUE(game.ReachFrontEnd());
    WriteTestRoom("Envs/Room.pc",
                  [](ChunkFileWriter &file)
                  {
                      WriteLitMan(file);
                      WriteScenes(file);
                  });
    ASSERT_TRUE(game.StartLevel("Room"));
    Vector3 place, hand;
    ASSERT_TRUE(FindClientObject(kLamp)->GetPosition(place));
    ASSERT_TRUE(GetEntityLocatorTransform(kMan, kRightHand, &hand, nullptr));
    EXPECT_LT(Length3(place - hand), 0.1f) << "the lamp hangs on his hand";

    const auto start = [](EntityId id)
    { SendEntityMessage(*FindEntity(id), CreateEntityMessage(MessageId::Activate)); };
    const auto playTo = [&](const CutsceneObject &scene, f32 time)
    { return game.WaitUntil([&] { return scene.GetTime() >= time; }, GameDriver::kFrameTime); };
    const auto playToEnd = [&](const CutsceneObject &scene)
    { return game.WaitUntil([&] { return !scene.IsPlaying(); }, GameDriver::kFrameTime); };

    const auto restart = [&](bool fromCheckpoint)
    {
        return RestartFromCheckpoint(fromCheckpoint) &&
               game.WaitUntil([] { return GetLevelState() != LevelState::Play; }) && game.ReachPlay();
    };

    const CutsceneObject &held = *FindCutscene(HashName("Hand"));
    start(kHand);
    ASSERT_TRUE(playTo(held, 1));
    const CutsceneCharacter &man = *held.FindObject("Man")->AsCharacter();
    EXPECT_EQ(CountDrawnModels(man), 1u) << "his lantern";
    ModelPlace right;
    ASSERT_TRUE(man.GetModel()->FindModelLocator(kRightHand, right, true));
    EXPECT_GT(Length3(right.mPosition - man.GetPosition()), 0.5f) << "he speaks without any other clip";
    ASSERT_TRUE(playToEnd(held));

    // Subtitles need no camera, and come with each repetition.
    const CutsceneObject &words = *FindCutscene(HashName("Words"));
    start(kWords);
    for (const f32 time : {0.0f, 2.0f})
    {
        ASSERT_TRUE(playTo(words, time + 0.3f));
        const u32 without = CountLetters(game);
        ASSERT_TRUE(playTo(words, time + 1));
        EXPECT_GT(CountLetters(game), without + 50) << time;
    }

    // After a restart the scene goes on, without repeating its links.
    const auto getCount = [] { return static_cast<const CountedTrigger *>(FindEntity(kCounter))->mCount; };
    const CutsceneObject &links = *FindCutscene(HashName("Links"));
    start(kLinks);
    ASSERT_TRUE(playTo(links, 2));
    EXPECT_EQ(getCount(), 1);
    ASSERT_TRUE(SaveCheckpoint() && restart(true));
    EXPECT_TRUE(playToEnd(links));
    EXPECT_EQ(getCount(), 2);

    // Skipping it brings delayed links at once.
    start(kLinks);
    ASSERT_TRUE(playTo(links, 2));
    FindCutscene(HashName("Links"))->Skip();
    EXPECT_EQ(getCount(), 4);

    // The first scene has removed the level's man, but he is back.
    EXPECT_FALSE(FindPlacedObject(kMan));
    ASSERT_TRUE(restart(false));
    start(kHand);
    ASSERT_TRUE(playTo(held, 1));
    EXPECT_TRUE(FindPlacedObject(kMan)->IsHidden()) << "somebody else plays him";
    EXPECT_EQ(game.TakeOutput(), "");
}
}
