#include "data/level/gate.h"

#include "core/text/name_hash.h"
#include "data/effects/effect_parts.h"
#include "data/level/breakables.h"
#include "data/level/fort_plan.h"
#include "data/level/link_sets.h"
#include "data/level/objectives.h"
#include "data/level/pieces.h"
#include "data/level/ride.h"
#include "data/level/shapes.h"
#include "data/sounds/game_sounds.h"
#include "data/textures/noise.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "game/objects/lift.h"
#include "game/triggers/interaction_trigger.h"
#include "game/triggers/level_triggers.h"
#include "resources/data_names.h"

#include <cmath>
#include <utility>

// Before its wings, as seen from the road, hangs a lift with two ways: it falls on the one and is hauled up on the
// other. It waits above whoever stands below. Once it is down, players who are left outside can raise it with a winch
// there; the attackers do the same.

namespace Kovra
{
namespace
{
constexpr EntityId kAirlockId = 2600, kGateId = 2601, kUpId = 2602, kDownId = 2603, kFallId = 2604, kRiseId = 2605;
constexpr EntityId kWinchId = 2606, kDustId = 2607;
constexpr EntityId kFirstWingId = 2608;

constexpr char kGate[] = "Gate", kWing[] = "GateWing";
constexpr f32 kHalfWidth = 1.7f, kHeight = 2.6f, kRaised = 2.35f; // metres; raised it ends within the wall
constexpr Vector3 kSill = At(0, -15.3f, 0.02f);
constexpr Vector3 kDown = kSill + kWorldUp * kHeight, kUp = kDown + kWorldUp * kRaised; // of its upper edge

constexpr f32 kFall = 1.05f, kRise = 7;                                // seconds
constexpr f32 kImpact = 0.72f;                                         // of the time that it falls
constexpr PlanBox kInside = {-3, 3, -14.4f, -10, -1, 4.4f};            // where nobody is under it
constexpr PlanBox kBeforeIt = {-2.4f, 2.4f, -19.5f, -15.5f, -0.5f, 2}; // where one can raise it
}

/// Down to the ground, and up once more for a moment.
static f32 GetFallenPart(f32 time)
{
    constexpr f32 kJump = 0.03f;
    const f32 after = (time - kImpact) / (1 - kImpact);
    return after < 0 ? time * time / (kImpact * kImpact) : 1 - 4 * kJump * after * (1 - after);
}

/// Pull by pull.
static f32 GetRaisedPart(f32 time)
{
    constexpr f32 kPulls = 9;
    const f32 turn = 2 * kPi * kPulls;
    return time - 0.9f * std::sin(turn * time) / turn;
}

static SplineEntity::Marker MakeMarker(LinkSets &links, f32 time, EventLinkSet &&set)
{
    return {.mPlace = __builtin_bit_cast(u32, time), .mLinkSet = links.Add(0, std::move(set)).mLinkSet};
}

static void WriteWays(Stream &file, LinkSets &links)
{
    EventLinkSet strikes, rises;
    strikes.AddLink(MessageId::Activate, kDustId);
    strikes.AddLink(MessageId::Deactivate, kDustId, 6);
    strikes.AddLink(MessageId::StartCameraShake, ToAllMachines, EntityValuePayload{HashName(kGateDustEffect), kGateId});
    strikes.AddLink(MessageId::Activate, kWinchId);
    rises.AddLink(MessageId::Deactivate, kWinchId);
    const SplineEntity::Marker strike = MakeMarker(links, kImpact, std::move(strikes));
    const SplineEntity::Marker rise = MakeMarker(links, 0.001f, std::move(rises));
    const Vector3 down[] = {kUp, kDown}, up[] = {kDown, kUp};
    WriteRide(file,
              {.mPath = kFallId,
               .mStart = kUpId,
               .mEnd = kDownId,
               .mPlaces = down,
               .mSeconds = kFall,
               .mCourse = GetFallenPart,
               .mMarkers = {&strike, 1}});
    WriteRideBack(file,
                  {.mPath = kRiseId,
                   .mStart = kDownId,
                   .mEnd = kUpId,
                   .mPlaces = up,
                   .mSeconds = kRise,
                   .mCourse = GetRaisedPart,
                   .mMarkers = {&rise, 1}});
}

static void WriteBars(Stream &file)
{
    WorldMesh bars;
    AddPiece(bars, {Shape::Portcullis, Stuff::Iron, {-kHalfWidth, kHalfWidth, -0.04f, 0.04f, -kHeight, 0}});
    WriteSolid(file, kGate, bars, true);
    Lift gate(kGateId);
    gate.SetModelPartWord(HashName(kGate), 0);
    gate.SetTransform(kUp, {}, false);
    gate.SetPath(kFallId);
    gate.SetLiftFlags(Lift::WaitsWhenBlocked | Lift::BlockedByCharacters | Lift::RestoresRest);
    gate.mStartSound = HashName(kGateChainSound);
    gate.mStopSound = HashName(kGateStopSound);
    WriteEntityChunk(gate, 0, file);

    PfxEffect dust(kDustId);
    dust.mPlace.mEffect = HashName(kGateDustEffect);
    dust.mPlace.mPosition = kSill;
    dust.mPlace.SetOrientation(MatrixFromDirection(kWorldUp));
    dust.SetEntityEnabled(false);
    WriteEntityChunk(dust, 0, file);
}

/// They stand open until a blast breaks them.
static void WriteWings(Stream &file)
{
    constexpr f32 kHeight = 3.25f, kLength = 1.65f, kHalfDepth = 0.06f;
    constexpr u32 kBoards = 5;
    BreakableModel wing{.mName = kWing, .mHealth = 80, .mIsLoose = false, .mBlocksWay = true};
    AddPiece(wing.mWhole,
             {Shape::Beam, Stuff::Planks, {-kHalfDepth, kHalfDepth, -kLength / 2, kLength / 2, 0, kHeight}});
    for (u32 board = 0; board < kBoards; ++board)
    {
        const f32 north = kLength * ((static_cast<f32>(board) + 0.5f) / kBoards - 0.5f);
        const f32 crack = kHeight * (0.35f + 0.3f * Scatter(static_cast<i32>(board), 0, 5));
        for (const auto &[from, to] : {std::pair{0.0f, crack}, {crack, kHeight}})
        {
            AddBeam(wing.mPieces.emplace_back(),
                    At(0, north, from),
                    At(0, north, to),
                    2 * kHalfDepth,
                    kLength / kBoards - 0.01f,
                    GetSurface(Stuff::Planks));
        }
    }
    WriteBreakable(file, wing);
    WriteThing(file, kFirstWingId, kWing, At(-1.89f, -12.73f, 0.05f), kBreaksByBlasts, true);
    WriteThing(file, kFirstWingId + 1, kWing, At(1.89f, -12.73f, 0.05f), kBreaksByBlasts, true);
}

/// Where all have to be.
static void WriteAirlock(Stream &file, LinkSets &links)
{
    EventLinkSet allInside;
    allInside.AddLink(MessageId::CompleteObjective, GetInObjective);
    allInside.AddLink(MessageId::Deactivate, kAirlockId);
    allInside.AddLink(MessageId::StartLift, kGateId);
    const EventLinkRef link = links.Add(EventTriggered, std::move(allInside));
    Airlock airlock(kAirlockId);
    airlock.mVolume.AddShape(MakeVolume(kInside));
    airlock.mDirection = GetDirection(Heading::North);
    if (airlock.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(airlock, 0, file);
    }
}

static void WriteWinch(Stream &file, LinkSets &links)
{
    EventLinkSet used;
    used.AddLink(MessageId::StartLift, kGateId);
    const EventLinkRef link = links.Add(EventTriggered, std::move(used));
    InteractionTrigger winch(kWinchId);
    winch.mVolume.AddShape(MakeVolume(kBeforeIt));
    winch.mSettings.mTextCategory = HashName(Names::kObjectiveTexts);
    winch.mSettings.mText = HashName("RaiseGate");
    winch.SetEntityEnabled(false);
    if (winch.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(winch, 0, file);
    }
}

void WriteGate(Stream &file, LinkSets &links)
{
    WriteWays(file, links);
    WriteBars(file);
    WriteWings(file);
    WriteAirlock(file, links);
    WriteWinch(file, links);
}

void AddGateRising(EventLinkSet &links)
{
    links.AddLink(MessageId::Deactivate, kAirlockId);
    links.AddLink(MessageId::StopLift, kGateId); // it may hang above somebody still
    links.AddLink(MessageId::Trigger, kWinchId);
}
}
