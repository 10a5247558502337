// What level authors may put into a level, seen by somebody who joins late, in a level of a single room.

#include "audio/space/ambient_zones.h"
#include "data/level/blocks.h"
#include "data/level/breakables.h"
#include "data/level/pieces.h"
#include "data/level/scene_kit.h"
#include "data/sounds/game_sounds.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/classes/effects/music_trigger.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/volumes/conveyor.h"
#include "entity/classes/volumes/effect_volume.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_record.h"
#include "entity/messages/message_router.h"
#include "flow/restarts.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/players.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/physics_object.h"
#include "physics/physics_component.h"
#include "render/environment/environment_sets.h"
#include "scenes/cutscene_character.h"
#include "scenes/cutscene_chunks.h"
#include "scenes/cutscene_controller.h"
#include "scenes/track_items.h"
#include "tests/program/test_room.h"
#include "tests/together/party.h"

namespace Kovra
{
static constexpr EntityId kScene = 4000, kLamp = 4001, kTorch = 4002, kFire = 4003, kZone = 4004, kBelt = 4005,
                          kBox = 4006, kCrate = 4007, kLoad = 4008, kWind = 4009;
static constexpr Vector3 kBeltStart = At(-5, 5, 0), kZoneMiddle = At(5, -5, 0);
static constexpr f32 kLoadHeight = 1.5f; // metres over the crate that it hangs on

static void WriteScene(Stream &file)
{
    for (const EntityId id : {kTorch, kFire})
    {
        PfxEffect fire(id);
        fire.mPlace.mEffect = HashName(Names::kTorchEffect);
        fire.SetEntityEnabled(false);
        WriteEntityChunk(fire, 0, file);
    }
    DynamicLight lamp(kLamp);
    lamp.SetEntityEnabled(false);
    WriteEntityChunk(lamp, 0, file);
    CutsceneObject scene("Carried");
    scene.mDuration = 2;
    CutsceneCharacter &man = AddPerson(scene, "Man", "soldier");
    AddStand(man, 0, At(0, 2, 0), At(0, -1, 0));
    man.AddItem<CutsceneEntityItem>("RightHand").mEntity = kLamp;
    man.AddItem<CutsceneEntityItem>("LeftHand").mEntity = kTorch;
    WriteCutscene(file, scene);
    CutsceneController controller(kScene, "Carried");
    controller.mState = 0;
    WriteEntityChunk(controller, 0, file);
}

static void WriteThings(Stream &file)
{
    BreakableModel box{.mName = "Crate"};
    AddPiece(box.mWhole, {Shape::Crate, Stuff::Planks, {-0.3f, 0.3f, -0.3f, 0.3f, -0.3f, 0.3f}});
    WriteBreakable(file, box);
    ContainerEntity whole(kBox);
    whole.SetContent(HashName("Crate.Object"), {1, {kWhole}});
    whole.SetPlace(At(-3, 0, 2), {});
    WriteEntityChunk(whole, 0, file);
    for (const EntityId id : {kCrate, kLoad})
    {
        PhysicsObject crate(id);
        crate.SetBodyKind(BodyKind::Free);
        crate.SetModelPartWord(HashName("Crate"), 0);
        crate.SetPosition(At(id == kCrate ? 3 : 5, 0, 2));
        WriteEntityChunk(crate, 0, file);
    }
    ConveyorForceField belt(kBelt);
    belt.mVelocity = {1, 0, 0};
    belt.mBoxes.GrowAndAppend({GetWorldBounds({-6, 0, 4, 6, -0.5f, 1}), {}});
    WriteEntityChunk(belt, 0, file);
    EffectVolume zone(kZone);
    zone.mZone.mFullVolume.AddShape(new VolumeSphere(kZoneMiddle, 3));
    auto *fire = new EffectSwitchSet;
    fire->mEffect = kFire;
    zone.mZone.mSets.GrowAndAppend(fire);
    WriteEntityChunk(zone, 0, file);
    const AmbientZone air = {.mId = 1, .mSample = HashName(kPassWindSound)};
    WriteAmbientZoneChunk(file, {}, {&air, 1});
    BackgroundSoundController wind(kWind);
    wind.mZone = air.mId;
    WriteEntityChunk(wind, 0, file);
}

static void SendOrder(EntityId id, EntityMessage *message)
{
    SendEntityMessage(*FindEntity(id), message);
}

static bool IsSeenOn(EntityId id)
{
    const ClientObject *client = FindClientObject(id);
    return client && client->IsActive();
}

/// Returns how far lamp and torch are from the hands of who carries them in the scene, or -1 if one is out.
static f32 GetFarthestFromHands(GameDriver &)
{
    f32 farthest = 0;
    for (const auto &[id, hand] : {std::pair(kLamp, "RightHand"), std::pair(kTorch, "LeftHand")})
    {
        const CutsceneObject *scene = FindCutscene(HashName("Carried"));
        Vector3 place;
        ModelPlace bearer;
        if (!scene->IsPlaying() || !IsSeenOn(id) || !FindClientObject(id)->GetPosition(place) ||
            !scene->FindObject("Man")->AsCharacter()->GetModel()->FindModelLocator(HashName(hand), bearer, true))
        {
            return -1;
        }
        farthest = std::max(farthest, Length3(place - bearer.mPosition));
    }
    return farthest;
}

TEST(TogetherInARoom, LatecomersSeeWhatTheOthersSee)
{
    const TestFolder folder;
    GameDriver::LinkDataWithoutLevels();
    Party party(2, {.mDelay = 0.05f}, {.mDataFolder = folder.GetPath(), .mDrawsWorld = false, .mHasScenes = true});
    party[0].Do(
        [](GameDriver &game)
        {
            ASSERT_TRUE(game.ReachFrontEnd());
            WriteTestRoom("Envs/Room.pc",
                          [](ChunkFileWriter &file)
                          {
                              WriteScene(file);
                              WriteThings(file);
                          });
        });
    ASSERT_TRUE(party.Begin("Room", 1));
    party[0].Do(
        [](GameDriver &)
        {
            SendOrder(kBox, CreateEntityMessage(MessageId::Freeze));
            SendOrder(kCrate, CreateEntityMessage(MessageId::Freeze));
            SendOrder(kWind, CreateEntityMessage(MessageId::Deactivate));
            SendOrder(kLoad,
                      CreateEntityMessage(MessageId::AttachAtPoint,
                                          AttachAtPointPayload{kCrate, 0, kWorldUp * kLoadHeight, {}}));
        });
    ASSERT_TRUE(party.Join(1, "Room"));
    party.Wait(1);
    const auto hasWind = [](GameDriver &) { return (FindAmbientZone(1)->mFlags & kAmbientZoneEnabled) != 0; };
    for (u32 i = 0; i < 2; ++i)
    {
        EXPECT_TRUE(party[i].Ask([](GameDriver &) { return IsSeenOn(kBox) && IsSeenOn(kCrate); })) << i;
        const f32 height = party[i].Ask(
            [](GameDriver &)
            {
                Vector3 load, crate;
                return FindClientObject(kLoad)->GetPosition(load) && FindClientObject(kCrate)->GetPosition(crate)
                           ? crate.y - load.y
                           : -1;
            });
        EXPECT_NEAR(height, kLoadHeight, 0.1f) << i;
        EXPECT_FALSE(party[i].Ask(hasWind)) << i;
    }

    // The guest stands in the zone, then on the belt.
    const EntityId guest = party[1].Ask([](GameDriver &) { return FindLocalCharacter(); });
    const auto put = [&](const Vector3 &place)
    {
        party[0].Do([=](GameDriver &) { gLogicHooks.mPlaceObject(guest, place, {}); });
        party.Wait(1);
    };
    const auto isBurning = [](GameDriver &) { return IsSeenOn(kFire); };
    put(kZoneMiddle);
    EXPECT_TRUE(party[1].Ask(isBurning) && !party[0].Ask(isBurning));
    put(kBeltStart);
    EXPECT_FALSE(party[1].Ask(isBurning));
    party.Wait(1);
    for (u32 i = 0; i < 2; ++i)
    {
        const f32 place = party[i].Ask([=](GameDriver &) { return FindActorClient(guest)->GetPosition().x; });
        EXPECT_GT(place, kBeltStart.x + 1) << i;
    }

    for (u32 time = 0; time < 2; ++time)
    {
        party[0].Do([](GameDriver &) { SendOrder(kScene, CreateEntityMessage(MessageId::Activate)); });
        party.Wait(1);
        for (u32 i = 0; i < 2; ++i)
        {
            const f32 distance = party[i].Ask(GetFarthestFromHands);
            EXPECT_GE(distance, 0) << i << " sees them out, time " << time;
            EXPECT_LT(distance, 0.1f) << i;
        }
        party.Wait(2);
        EXPECT_FALSE(party[1].Ask([](GameDriver &) { return IsSeenOn(kLamp) || IsSeenOn(kTorch); }));
    }
    party[0].Do([](GameDriver &) { RequestLevelRestart(false); });
    EXPECT_TRUE(party.WaitUntil([&] { return party[0].Ask(hasWind) && party[1].Ask(hasWind); })) << "as at first";
    EXPECT_EQ(party[0].TakeOutput(), "") << "guests were refused something";
}
}
