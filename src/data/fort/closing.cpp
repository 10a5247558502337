#include "data/fort/closing.h"

#include "data/clips/clip_files.h"
#include "data/clips/soldier_clips.h"
#include "data/fort/fort_plan.h"
#include "data/fort/land.h"
#include "data/fort/relief.h"
#include "data/level/glows.h"
#include "data/level/scene_kit.h"
#include "data/vehicles/vehicles.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "scenes/character_events.h"
#include "scenes/cutscene_character.h"
#include "scenes/cutscene_chunks.h"
#include "scenes/cutscene_controller.h"
#include "scenes/screen_events.h"
#include "scenes/track_items.h"

#include <string>
#include <utility>

namespace Kovra
{
namespace
{
constexpr EntityId kControllerId = 2481, kGlowId = 2774;
constexpr char kScene[] = "Closing", kPlayer[] = "Player";

constexpr f32 kRoad = 5.4f, kEnd = 11; // seconds

constexpr Vector3 kPlayerPlace = At(13.9f, 14.35f, 17); // at the parapet, beside the lamp
constexpr Vector3 kSouth = {0, 0, -1};
}

/// The rifle sinks. The player has won, but takes a while to believe it.
static std::vector<KeyStance> GetPlayerKeys()
{
    BodyStance ready = GetReadyStance();
    ready.mLook = {-12, 4, 0};
    BodyStance sinks = ready;
    sinks.mRifle = {0.04f, 1.08f, 0.28f};
    sinks.mRifleTurn = {-48, -34, -8};
    sinks.mLeftGrip = {0, 0, 0.16f};
    sinks.mShoulders = -4;
    sinks.mLook = {-16, 10, 4};
    BodyStance turns = sinks; // towards the lamp
    turns.mLook = {4, 68, 4};
    turns.mChest.mYaw += 12;
    turns.mRibs.mYaw += 9;
    return {{0, ready}, {1.4f, ready}, {2.6f, sinks}, {3.4f, sinks}, {4.4f, turns}, {7, turns}};
}

/// Adds riders for the second shot, when the lorries have stopped. An invisible model in the place of each real lorry
/// provides the seats.
static void AddRiders(CutsceneObject &scene)
{
    constexpr u32 kSeats = 8, kSeatsInCab = 2;
    for (u32 number = 0; number < kColumnLorries; ++number)
    {
        const LorryStand stand = FindLorryStand(number);
        const std::string name = "Lorry" + std::to_string(number);
        auto &lorry = scene.AddObject<CutsceneCharacter>(name.c_str());
        lorry.mModels[0] = scene.mModels.Add("lorry");
        lorry.mDisplay = CutsceneCharacter::NeverDrawn;
        AddStand(lorry, 0, stand.mPlace, stand.mAhead)->mKeys[0].mRotation =
            QuaternionFromMatrix3(MatrixFromDirection(stand.mAhead)); // on the slope
        for (u32 seat = 0; seat < kSeats; ++seat)
        {
            const std::string place = "Seat" + std::to_string(seat), who = name + place;
            auto &rider = scene.AddObject<CutsceneCharacter>(who.c_str());
            rider.mModels[0] = scene.mModels.Add(seat < kSeatsInCab ? kCabFigure : "soldier");
            rider.mClip = scene.mClips.Add("soldier_sits");
            rider.mDisplay = CutsceneCharacter::BeginsHidden;
            AddStand(rider, 0, stand.mPlace, stand.mAhead);
            lorry.AddItem<FollowerItem>(place.c_str()).mFollowerName.AssignText(who.c_str());
            scene.AddEvent<ShowCharacterEvent>(kRoad, who.c_str());
        }
    }
}

void AddClosing(EventLinkSet &links)
{
    links.AddLink(MessageId::Activate, kControllerId);
}

/// The lamp as seen from the road. The glow is in front of the tower, whose parapet and roof would hide it.
static void WriteGlow(Stream &file)
{
    DynamicLight entity(kGlowId);
    const Vector3 beforeParapet = kFortLamp + At(0.3f, -6, 1);
    entity.SetDefinition(MakeBeaconLight({beforeParapet, 2.5f, 1, 7}));
    entity.SetEntityEnabled(false);
    WriteEntityChunk(entity, 0, file);
}

void WriteClosing(Stream &file, EventLinkSet &&result)
{
    const BodyPlan &plan = GetBodyPlan(Build::Soldier);
    WriteClip(file, plan, MakePerformance("closing_player", 7, GetPlayerKeys()));

    CutsceneObject scene(kScene);
    scene.mDuration = kEnd;
    CutsceneCharacter &player = AddPerson(scene, kPlayer, "soldier");
    player.AddItem<ModelItem>("RightHand").mModels[0] = scene.mModels.Add("rifle");
    AddStand(player, 0, kPlayerPlace, kSouth);
    PlayClip(scene, kPlayer, 0, "closing_player");

    scene.AddEvent<FireLinksEvent>(0).mLinks = std::move(result);
    AddRiders(scene);
    EventLinkSet &road = scene.AddEvent<FireLinksEvent>(kRoad).mLinks;
    AddNearLamps(road);
    road.AddLink(MessageId::Activate, kGlowId);

    // Over the player's shoulder down to the headlights, then from down there up to the lamp.
    AddShot(scene,
            {.mName = "Tower",
             .mStart = 0,
             .mEnd = kRoad,
             .mFrom = kPlayerPlace + At(-0.95f, 1.5f, 2.35f),
             .mTo = kPlayerPlace + At(-0.85f, 1.2f, 2.2f),
             .mLookFrom = FindRoad(-58) + At(5, 0, 2),
             .mLookTo = FindRoad(-58) + At(4, 0, 0),
             .mAngle = 34});
    AddShot(scene,
            {.mName = "Road",
             .mStart = kRoad,
             .mEnd = kEnd,
             .mFrom = FindRoad(-78) + At(-2.6f, 0, 3.2f),
             .mTo = FindRoad(-78.5f) + At(-2, 0, 4.2f),
             .mLookFrom = FindRoad(-62) + At(0, 0, 1.5f),
             .mLookTo = LerpVector3(FindRoad(-55), kFortLamp, 0.3f),
             .mAngle = 30});
    Say(scene, kPlayer, 2.5f, "Closing.Night");
    auto &fade = scene.AddEvent<FadeScreenEvent>(kEnd - 1);
    fade.mFadeFlags = 0; // the results page fades in from black
    WriteCutscene(file, scene);
    WriteGlow(file);
    CutsceneController controller(kControllerId, kScene);
    controller.mState = 0;
    WriteEntityChunk(controller, 0, file);
}
}
