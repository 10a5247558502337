// Scenes and lights as level authors may make them, in a level of a single room.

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
#include "scenes/cutscene_character.h"
#include "scenes/cutscene_chunks.h"
#include "scenes/cutscene_controller.h"
#include "scenes/screen_events.h"
#include "scenes/track_items.h"
#include "tests/program/player.h"
#include "tests/program/test_room.h"

namespace Kovra
{
static constexpr EntityId kController = 4000, kCounter = 4001, kMan = 4002, kLamp = 4003;

namespace
{
class Room : public testing::Test
{
protected:
    template <class Fill>
    void Play(Fill &&fill)
    {
        GameDriver::LinkDataWithoutLevels();
        mGame = std::make_unique<Player>(GameOptions{
            .mWidth = 320, .mHeight = 240, .mDataFolder = mFolder.GetPath(), .mDrawsWorld = false, .mHasScenes = true});
        ASSERT_TRUE(mGame->ReachFrontEnd());
        WriteTestRoom("Envs/Room.pc", fill);
        ASSERT_TRUE(mGame->StartLevel("Room"));
    }

    /// Plays the level's scene to this time, from its start or from where it is.
    CutsceneObject *PlayScene(f32 time)
    {
        CutsceneObject *scene = FindCutscene(HashName("Talk"));
        if (EntityMessage *start = scene->IsPlaying() ? nullptr : CreateEntityMessage(MessageId::Activate))
        {
            start->mAddress = kController;
            PostEntityMessage(start);
        }
        EXPECT_TRUE(mGame->WaitUntil([&] { return scene->GetTime() >= time; }, GameDriver::kFrameTime));
        return scene;
    }

    const TestFolder mFolder;
    std::unique_ptr<Player> mGame;
};
}

static void WriteScene(Stream &file, const CutsceneObject &scene)
{
    WriteCutscene(file, scene);
    CutsceneController controller(kController, scene.mName.GetText());
    controller.mState = 0;
    WriteEntityChunk(controller, 0, file);
}

TEST_F(Room, SceneGoesOnAfterACheckpointWithoutRepeatingItsLinks)
{
    Play(
        [](ChunkFileWriter &file)
        {
            CutsceneObject scene("Talk");
            scene.mDuration = 4;
            for (const f32 time : {1.0f, 3.0f})
            {
                scene.AddEvent<FireLinksEvent>(time).mLinks.AddLink(MessageId::Trigger, kCounter);
            }
            WriteScene(file, scene);
            WriteEntityChunk(CountedTrigger(kCounter), 0, file);
        });
    const auto getCount = [] { return static_cast<const CountedTrigger *>(FindEntity(kCounter))->mCount; };
    const CutsceneObject *scene = PlayScene(2);
    EXPECT_EQ(getCount(), 1);
    ASSERT_TRUE(SaveCheckpoint() && RestartFromCheckpoint(true) &&
                mGame->WaitUntil([] { return GetLevelState() != LevelState::Play; }) && mGame->ReachPlay());
    EXPECT_TRUE(mGame->WaitUntil([&] { return !scene->IsPlaying(); }, GameDriver::kFrameTime));
    EXPECT_EQ(getCount(), 2);
}

TEST_F(Room, SubtitlesAreShownWithoutACameraAndWithEachRepetition)
{
    Play(
        [](ChunkFileWriter &file)
        {
            CutsceneObject scene("Talk");
            scene.mDuration = 4;
            auto &words = scene.AddEvent<ShowSubtitleEvent>(0.5f);
            words.mText = HashName("GetIn");
            words.mSeconds = 1;
            scene.AddEvent<RepeatSectionEvent>(2).mLength = 2;
            WriteScene(file, scene);
        });
    const auto countLetters = [&]
    {
        const Picture picture = mGame->TakePicture("room_words");
        u32 count = 0;
        for (u32 y = picture.mHeight * 7 / 8; y < picture.mHeight; ++y)
        {
            for (u32 x = picture.mWidth / 4; x < picture.mWidth * 3 / 4; ++x)
            {
                count += picture.At(x, y) >> 24 > 0x80;
            }
        }
        return count;
    };
    for (const f32 time : {0.0f, 2.0f})
    {
        PlayScene(time + 0.3f);
        const u32 without = countLetters();
        PlayScene(time + 1);
        EXPECT_GT(countLetters(), without + 50) << time;
    }
}

TEST_F(Room, LampHangsOnABoneOfWhoCarriesIt)
{
    constexpr NameHash kHand = HashName("RightHand");
    Play(
        [](ChunkFileWriter &file)
        {
            Actor man(kMan);
            man.mBlueprintName = HashName("Drudge");
            man.SetTransform(At(2, 3, 0.1f), {}, false);
            WriteEntityChunk(man, 0, file);
            LightDefinition light;
            light.mTarget = kMan;
            light.mTargetBone = kHand;
            DynamicLight lamp(kLamp);
            lamp.SetDefinition(light);
            WriteEntityChunk(lamp, 0, file);
        });
    Vector3 place, hand;
    ASSERT_TRUE(FindClientObject(kLamp)->GetPosition(place));
    ASSERT_TRUE(GetEntityLocatorTransform(kMan, kHand, &hand, nullptr));
    EXPECT_LT(Length3(place - hand), 0.1f);
}

TEST_F(Room, LanternsAreSeenInTheHandThatHoldsThem)
{
    Play(
        [](ChunkFileWriter &file)
        {
            WriteLanternParts(file, 0, {});
            CutsceneObject scene("Talk");
            scene.mDuration = 4;
            AddShot(scene,
                    {.mName = "Hand",
                     .mEnd = 4,
                     .mFrom = At(0, 1, 1.2f),
                     .mTo = At(0, 1, 1.2f),
                     .mLookFrom = At(0, 3, 1),
                     .mLookTo = At(0, 3, 1),
                     .mUnrest = 0});
            CutsceneCharacter &man = AddPerson(scene, "Man", "soldier");
            AddStand(man, 0, At(0, 3, 0), At(0, -1, 0));
            man.AddItem<ObjectItem>("LeftHand").mTemplate = HashName("Lantern.Object");
            WriteScene(file, scene);
        });
    const CutsceneObject *scene = PlayScene(1);
    u32 models = 0;
    const auto count = [](ModelInstance &model, void *counted)
    { *static_cast<u32 *>(counted) += model.mDrawFrame + 2 > gFrameTimer.mFrameCounter; };
    for (ModelAttachment *held = scene->FindObject("Man")->AsCharacter()->GetModel()->GetAttachments(); held;
         held = held->GetNext())
    {
        held->Visit(count, &models);
    }
    EXPECT_EQ(models, 1u);
}
}
