// Details of people: hands and faces.

#include "animation/animation_template.h"
#include "animation/character/animation_controller.h"
#include "core/streams/memory_stream.h"
#include "data/people/body_plan.h"
#include "entity/messages/message_router.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/reference_points.h"
#include "game/objects/animation_entries.h"
#include "game/weapons/weapon.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

namespace Kovra
{
namespace
{
constexpr f32 kFrame = 1.0f / 30;

/// Returns the pitch of a face's bone relative to the head, in degrees.
f32 GetPitch(const ActorClient &person, u32 bone)
{
    ModelPlace head, place;
    EXPECT_TRUE(person.GetModel()->GetBoneModelSpaceTransform(kHead, head, false));
    EXPECT_TRUE(person.GetModel()->GetBoneModelSpaceTransform(i32(bone), place, false));
    const Vector3 ahead = ToLocal(head.mOrientation, place.mOrientation.GetForward());
    return std::atan2(-ahead.y, ahead.z) * 180 / kPi;
}
}

TEST(PeopleInTheFort, DISABLED_FadeIn)
{
    GameDriver game;
    ASSERT_TRUE(game.ReachFrontEnd() && game.Run(kStartFort));
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() == LevelState::FadeIn; }, kFrame));
    game.Wait(0.7f, 0.1f);
    game.TakePicture("fade_in");
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() == LevelState::Play; }, kFrame));
    game.TakePicture("fade_in_over");
}

TEST(PeopleInTheFort, HaveBothHandsOnTheRifleFromTheFirstFrame)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.ReachFrontEnd() && game.Run(kStartFort));
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() == LevelState::Play; }, kFrame));
    for (u32 frame = 0; frame < 45; ++frame)
    {
        const ActorClient &player = *FindLocalPlayerActor();
        Vector3 left, right;
        ASSERT_TRUE(GetEntityLocatorTransform(player.GetId(), HashName("LeftHand"), &left, nullptr));
        ASSERT_TRUE(GetEntityLocatorTransform(player.GetId(), HashName("RightHand"), &right, nullptr));
        EXPECT_LT(Length3(left - right), 0.3f) << "frame " << frame;
        game.Frame(kFrame);
    }
}

/// No coarser level of one model may take another one's name: people up close would be drawn with it.
TEST(PeopleInTheFort, HaveModelsOfTheirOwn)
{
    Player game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    for (const char *name : {"soldier", "soldier_1", "soldier_2", "soldier_3", "soldier_4", "soldier_5"})
    {
        const MeshRecord *mesh = FindMesh(HashName(name));
        EXPECT_TRUE(mesh && !mesh->mIndices.IsEmpty()) << name << " is only seen from afar";
    }
}

TEST(PeopleInTheFort, BlinkAndSpeak)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    const ActorClient &player = *FindLocalPlayerActor();
    f32 most = 0, least = 90;
    for (f32 time = 0; time < 22; time += kFrame)
    {
        game.Frame(kFrame);
        const f32 lid = GetPitch(player, kLid);
        most = std::max(most, lid);
        least = std::min(least, lid);
    }
    EXPECT_GT(most, -25) << "open";
    EXPECT_LT(least, -50) << "closed";

    const f32 closed = GetPitch(player, kJaw);
    EntityMessage *speech =
        CreateEntityMessage(MessageId::PlayDialogueEvent, DialogueEventPayload{HashName("People.Undead.moan")});
    SendEntityMessage(*FindActor(player.GetId()), speech, ToClientObjects);
    f32 open = 0;
    for (f32 time = 0; time < 0.7f; time += kFrame)
    {
        game.Frame(kFrame);
        open = std::max(open, closed - GetPitch(player, kJaw));
    }
    EXPECT_GT(open, 8);
    EXPECT_TRUE(game.WaitUntil([&] { return std::abs(GetPitch(player, kJaw) - closed) < 0.5f; }, kFrame));
}

TEST(PeopleInTheFort, LookWhereThePlayerDoes)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    const ActorClient &player = *FindLocalPlayerActor();
    const CharacterAnimationController &controller = *player.GetAnimationController();
    ASSERT_TRUE(game.WaitUntil([&] { return controller.IsShowingIdleVariation(); }, kFrame));
    const auto getAside = [&](u32 bone)
    {
        ModelPlace place;
        EXPECT_TRUE(player.GetModel()->GetBoneModelSpaceTransform(i32(bone), place, true));
        return std::acos(Dot3(place.mOrientation.GetForward(), player.GetAimDirection())) * 180 / kPi;
    };
    const Matrix3 body = player.GetOrientation();
    for (const f32 side : {0.9f, -0.6f})
    {
        player.GetCharacterCamera()->SetCameraLookDirection(Normalised(body.GetForward() + body.GetRight() * side));
        game.Wait(0.8f, kFrame);
        EXPECT_LT(getAside(kHead), 14) << side;
        EXPECT_LT(getAside(kEye), 3) << side;
        game.Wait(4, kFrame);
        EXPECT_LT(getAside(kHead), 14) << side << ": he goes on looking";
    }
    player.GetCharacterCamera()->SetCameraLookDirection(body.GetForward());
    EXPECT_TRUE(game.WaitUntil([&] { return controller.IsShowingIdleVariation(); }, kFrame));
}

TEST(PeopleInTheFort, HaveThingsInTheHandWhileASceneWantsIt)
{
    constexpr u32 kScene = HashName("test.places");
    const NameHash set = HashName("test.thing");
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    const BlueprintAttributeData model[] = {BlueprintAttributeData::Hash("Model", HashName("grenade"))};
    const BlueprintData things[] = {{set, 0, model}};
    const BlueprintCategoryData category = {kAnimationSetCategory, things, {}};
    ChunkFileWriter file;
    WriteBlueprintsChunk(file, {&category, 1});
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "thing"));
    auto *scene = new AnimTemplate;
    scene->mId = kScene;
    scene->mBlueprint = set;
    scene->mEntries.GrowAndAppend({.mFlags = AnimTemplateEntry::NamesClip, .mClip = HashName("soldier_place")});
    ASSERT_TRUE(RegisterAnimTemplate(scene));

    ActorClient &player = *FindLocalPlayerActor();
    player.GetAnimationController()->PlayTemplate(kScene, 0);
    f32 shown = 0;
    for (f32 time = 0; time < 2; time += kFrame)
    {
        game.Frame(kFrame);
        shown += player.GetAnimationEntries()->IsPlaying(set) ? kFrame : 0;
    }
    EXPECT_GT(shown, 0.3f);
    EXPECT_LT(shown, 0.8f);
    player.GetAnimationController()->PlayTemplate(kNoTemplate, 0);
    game.Wait(1.5f, kFrame);
    EXPECT_EQ(player.GetCurrentWeapon()->GetState(), ItemState::Ready);
}
}
