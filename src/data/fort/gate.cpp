#include "data/fort/gate.h"

#include "core/text/name_hash.h"
#include "data/effects/effect_parts.h"
#include "data/fort/assault.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "data/level/breakables.h"
#include "data/level/clock.h"
#include "data/level/level_sounds.h"
#include "data/level/link_sets.h"
#include "data/level/pieces.h"
#include "data/level/ride.h"
#include "data/level/shapes.h"
#include "data/level/watch.h"
#include "data/sounds/game_sounds.h"
#include "data/textures/noise.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/classes/logic/splitter_block.h"
#include "entity/classes/triggers/volume_trigger.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "game/objects/lift.h"
#include "game/triggers/level_triggers.h"

#include <cmath>
#include <utility>

// In front of the gate's wings, as seen from the road, hangs a portcullis. It is a lift with two paths: it falls along
// one and is hauled up along the other. It waits above anybody who stands below. Once it is down, players who are left
// outside can raise it with a winch there; attackers do the same after standing in front of it for long enough. It
// doesn't block their paths: they walk up to it and push. Players inside can lower it again.

namespace Kovra
{
namespace
{
constexpr EntityId kAirlockId = 2600, kGateId = 2601, kUpId = 2602, kDownId = 2603, kFallId = 2604, kRiseId = 2605;
constexpr EntityId kWinchId = 2606, kDustId = 2607;
constexpr EntityId kFirstWingId = 2608;
constexpr EntityId kBrakeId = 2610, kRaisersId = 2611, kRaisersClockId = 2612;
// The objective's markers show the gate while it is open, and while attackers are about to raise it.
constexpr EntityId kOpenMarkerId = GetMarkerId(HoldGateObjective), kThreatMarkerId = GetMarkerId(HoldGateObjective, 1);
constexpr EntityId kWreckId = 2614, kDrumId = 2615;
constexpr EntityId kPursuersId = 2616, kCatchId = 2617, kCatchClockId = 2618;
constexpr EntityId kPushClockId = 2619, kPushId = 2626, kPushSoundId = 2627, kOpenedId = 2628, kAllInsideId = 2629;
constexpr EntityId kFirstInsideId = 2639;

constexpr char kGate[] = "Gate", kWing[] = "GateWing", kWreck[] = "GateWreck";
constexpr f32 kHalfWidth = 1.7f, kHeight = 2.6f, kRaised = 2.35f; // metres; when raised, it ends within the wall
constexpr Vector3 kSill = At(0, -15.3f, 0.02f);
constexpr Vector3 kDown = kSill + kWorldUp * kHeight, kUp = kDown + kWorldUp * kRaised; // of its upper edge

constexpr f32 kFall = 1.05f, kRise = 7;                                // seconds
constexpr f32 kImpact = 0.72f;                                         // fraction of the fall when it hits the ground
constexpr PlanBox kInside = {-3, 3, -14.4f, -10, -1, 4.4f};            // where players are clear of it
constexpr PlanBox kBeforeIt = {-2.4f, 2.4f, -19.5f, -15.5f, -0.5f, 2}; // where players can raise it
constexpr PlanBox kRaisers = {-2.4f, 2.4f, -18, -15.6f, 1, 1.7f};      // above bodies on the ground
// Where it can be lowered: behind it in the arch, and in the gun room above.
constexpr PlanBox kBehindIt[] = {{-1.7f, 1.7f, -14.6f, -12.5f, -0.5f, 2}, {-2.9f, -1, -15.4f, -13.6f, 4.9f, 7}};
constexpr f32 kRaisersTime = 20; // seconds
constexpr f32 kPushTime = 2.6f;  // between two pushes
// On the road, on the bridge, and where players start, but not where there are crates.
constexpr PlanBox kOutside[] = {
    {-30, 30, -80, -42.6f, -6, 3}, {-3, 3, -42.6f, -15.6f, 1, 1.7f}, {10.9f, 13.2f, -42.6f, -37.4f, 1, 1.7f}};
}

/// Falls to the ground and bounces once.
static f32 GetFallenPart(f32 time)
{
    constexpr f32 kJump = 0.03f;
    const f32 after = (time - kImpact) / (1 - kImpact);
    return after < 0 ? time * time / (kImpact * kImpact) : 1 - 4 * kJump * after * (1 - after);
}

/// Rises pull by pull.
static f32 GetRaisedPart(f32 time)
{
    constexpr f32 kPulls = 9;
    const f32 turn = 2 * kPi * kPulls;
    return time - 0.9f * std::sin(turn * time) / turn;
}

static void WriteWays(Stream &file, LinkSets &links)
{
    constexpr f32 kStart = 0.001f, kEnd = 0.999f; // fractions of the path
    EventLinkSet falls, strikes, isDown, rises, isUp;
    falls.AddLink(MessageId::Untrigger, kBrakeId);
    falls.AddLink(MessageId::Deactivate, kBrakeId);
    falls.AddLink(MessageId::Deactivate, kOpenMarkerId);
    falls.AddLink(MessageId::Deactivate, kCatchClockId);
    AddShutWay(falls, WayIn::Gate);
    strikes.AddLink(MessageId::Activate, kDustId);
    strikes.AddLink(MessageId::Deactivate, kDustId, 6);
    strikes.AddLink(MessageId::StartCameraShake, ToAllMachines, EntityValuePayload{HashName(kGateDustEffect), kGateId});
    strikes.AddLink(MessageId::Activate, kPushId);
    strikes.AddLink(MessageId::SetElapsedTime, kRaisersClockId, FloatPayload{0});
    isDown.AddLink(MessageId::Activate, kWinchId); // not while it moves, when using it would have no effect
    rises.AddLink(MessageId::Untrigger, kWinchId);
    rises.AddLink(MessageId::Deactivate, kWinchId);
    rises.AddLink(MessageId::Deactivate, kPushId);
    isUp.AddLink(MessageId::Activate, kBrakeId);
    isUp.AddLink(MessageId::Trigger, kOpenedId);
    const SplineEntity::Marker fall[] = {MakeMarker(links, kStart, std::move(falls)),
                                         MakeMarker(links, kImpact, std::move(strikes)),
                                         MakeMarker(links, kEnd, std::move(isDown))};
    const SplineEntity::Marker rise[] = {MakeMarker(links, kStart, std::move(rises)),
                                         MakeMarker(links, kEnd, std::move(isUp))};
    const Vector3 down[] = {kUp, kDown}, up[] = {kDown, kUp};
    WriteRide(file,
              {.mPath = kFallId,
               .mStart = kUpId,
               .mEnd = kDownId,
               .mPlaces = down,
               .mSeconds = kFall,
               .mCourse = GetFallenPart,
               .mMarkers = fall,
               .mBlocksWay = false});
    WriteRideBack(file,
                  {.mPath = kRiseId,
                   .mStart = kDownId,
                   .mEnd = kUpId,
                   .mPlaces = up,
                   .mSeconds = kRise,
                   .mCourse = GetRaisedPart,
                   .mMarkers = rise});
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

/// Adds a round disc that extends eastwards.
static void AddDisc(WorldMesh &mesh, const Vector3 &west, f32 radius, f32 width, Stuff stuff)
{
    constexpr u32 kParts = 5;
    const auto getRim = [&](f32 part)
    {
        const f32 angle = 2 * kPi * part / kParts;
        return west + Vector3{0, radius * std::sin(angle), radius * std::cos(angle)};
    };
    for (u32 i = 0; i < kParts; ++i)
    {
        const f32 part = static_cast<f32>(i);
        AddPrism(mesh, {west, getRim(part), getRim(part + 0.5f), getRim(part + 1)}, {width, 0, 0}, GetSurface(stuff));
    }
}

/// The winch in the gun room, on which the gate's chain is wound.
static void WriteDrum(Stream &file)
{
    constexpr char kDrum[] = "GateDrum";
    constexpr f32 kHalf = 0.32f, kAxle = 0.85f, kRadius = 0.13f, kCrank = kHalf + 0.09f; // metres
    constexpr f32 kLink = 0.1f, kChain = 0.035f;
    BreakableModel drum{.mName = kDrum, .mHealth = 1, .mIsLoose = false};
    const auto add = [&](const Vector3 &from, const Vector3 &to, f32 width, f32 height, Stuff stuff)
    { AddBeam(drum.mWhole, from, to, width, height, GetSurface(stuff)); };
    const auto addDisc = [&](f32 west, f32 radius, f32 width, Stuff stuff)
    { AddDisc(drum.mWhole, At(west, 0, kAxle), radius, width, stuff); };

    addDisc(-kHalf, kRadius, 2 * kHalf, Stuff::Timber);
    for (const f32 side : {-1.0f, 1.0f})
    {
        addDisc(side * (kHalf - 0.06f) - 0.015f, kRadius + 0.1f, 0.03f, Stuff::Iron);
        for (const f32 foot : {-0.24f, 0.24f})
        {
            add(At(side * kHalf, foot, 0), At(side * kHalf, 0, kAxle + 0.08f), 0.08f, 0.08f, Stuff::Timber);
        }
    }
    for (f32 turn = -0.2f; turn < 0.1f; turn += 0.06f)
    {
        addDisc(turn, kRadius + kChain, kChain, Stuff::Iron);
    }
    bool isFlat = true;
    for (f32 height = kAxle; height < 2.5f; height += 0.8f * kLink)
    {
        const f32 width = isFlat ? 0.06f : 0.02f, depth = isFlat ? 0.02f : 0.06f;
        add(At(0.11f, -kRadius, height), At(0.11f, -kRadius, height + kLink), width, depth, Stuff::Iron);
        isFlat = !isFlat;
    }
    const Vector3 grip = At(kCrank, 0.24f, kAxle + 0.2f);
    add(At(kHalf, 0, kAxle), At(kCrank + 0.02f, 0, kAxle), 0.06f, 0.06f, Stuff::Iron);
    add(At(kCrank, 0, kAxle), grip, 0.03f, 0.05f, Stuff::Iron);
    add(grip, grip + Vector3{0.17f, 0, 0}, 0.045f, 0.045f, Stuff::Timber);
    WriteBreakable(file, drum);
    WriteThing(file, kDrumId, kDrum, At(-1.7f, -15.72f, 5), kUnbreakable, true);
}

/// The bars after the explosion.
static void WriteWreck(Stream &file)
{
    constexpr u32 kPieces = 4;
    constexpr f32 kWidth = 2 * kHalfWidth / kPieces;
    const auto getBars = [](f32 west, f32 east) -> Piece {
        return {Shape::Portcullis, Stuff::Iron, {west, east, -0.04f, 0.04f, -kHeight, 0}};
    };
    BreakableModel wreck{.mName = kWreck, .mHealth = 1, .mIsLoose = false};
    AddPiece(wreck.mWhole, getBars(-kHalfWidth, kHalfWidth));
    for (u32 piece = 0; piece < kPieces; ++piece)
    {
        const f32 west = static_cast<f32>(piece) * kWidth - kHalfWidth;
        AddPiece(wreck.mPieces.emplace_back(), getBars(west, west + kWidth));
    }
    WriteBreakable(file, wreck);
    WriteThing(file, kWreckId, kWreck, kDown, kUnbreakable, false);
}

static void WriteBurst(Stream &file, LinkSets &links)
{
    EventLinkSet bursts;
    for (const EntityId part : {kGateId, kWinchId, kBrakeId, kRaisersId, kRaisersClockId, kPushClockId})
    {
        bursts.AddLink(MessageId::Destroy, part);
    }
    bursts.AddLink(MessageId::Activate, kWreckId);
    bursts.AddLink(MessageId::ReplaceFirstPart, kWreckId, WordPayload{kBroken}); // so that the same explosion throws it
    bursts.AddLink(MessageId::SkipObjective, HoldGateObjective);
    AddLastColumn(bursts);
    SplitterBlock burst(kGateBurstId);
    burst.mOutputs.GrowAndAppend({.mLinkSet = links.Add(0, std::move(bursts)).mLinkSet});
    burst.SetEntityEnabled(false);
    WriteEntityChunk(burst, 0, file);
}

/// The wings stand open until an explosion breaks them.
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

/// The first player inside waits in the airlock. Players can walk around its corner, so from then on everybody behind
/// the gate counts.
static void WriteAirlock(Stream &file, LinkSets &links)
{
    EventLinkSet firstInside, allInside;
    firstInside.AddLink(MessageId::Deactivate, kFirstInsideId);
    firstInside.AddLink(MessageId::Activate, kAllInsideId);
    allInside.AddLink(MessageId::Deactivate, kAllInsideId);
    allInside.AddLink(MessageId::CompleteObjective, GetInObjective);
    allInside.AddLink(MessageId::Deactivate, kAirlockId);
    allInside.AddLink(MessageId::Activate, kPursuersId);
    allInside.AddLink(MessageId::Activate, kCatchClockId);
    const EventLinkRef first = links.Add(EventTriggered, std::move(firstInside));
    const EventLinkRef last = links.Add(EventTriggered, std::move(allInside));
    Airlock airlock(kAirlockId);
    airlock.mVolume.AddShape(MakeVolume(kInside));
    airlock.mDirection = GetDirection(Heading::North);
    WriteEntityChunk(airlock, 0, file);
    VolumeTrigger one(kFirstInsideId), all(kAllInsideId);
    one.mVolume.AddShape(MakeVolume(kInside));
    for (const PlanBox &place : kInsideFort)
    {
        all.mVolume.AddShape(MakeVolume(place));
    }
    all.mModes = VolumeTrigger::kAllLivingPlayers;
    all.SetEntityEnabled(false);
    if (one.SetEventLinks({&first, 1}) && all.SetEventLinks({&last, 1}))
    {
        WriteEntityChunk(one, 0, file);
        WriteEntityChunk(all, 0, file);
    }
}

/// The gate falls behind players who have come in, but only after their pursuers are inside, too: enemies whom players
/// must find in the yard are never shut out.
static void WriteCatch(Stream &file, LinkSets &links)
{
    EventLinkSet come, gone, tries, falls;
    come.AddLink(MessageId::DisableOutput, kCatchId, WordPayload{0});
    gone.AddLink(MessageId::EnableOutput, kCatchId, WordPayload{0});
    tries.AddLink(MessageId::Trigger, kCatchId);
    falls.AddLink(MessageId::StartLift, kGateId);
    WriteWatch(file, links, kPursuersId, kOutside, std::move(come), std::move(gone));
    SplitterBlock hook(kCatchId);
    hook.mOutputs.GrowAndAppend({.mLinkSet = links.Add(0, std::move(falls)).mLinkSet});
    WriteEntityChunk(hook, 0, file);
    WriteClock(file, links, kCatchClockId, 0.5f, std::move(tries), ClockMode::Repeats);
}

static void WriteRaisers(Stream &file, LinkSets &links)
{
    EventLinkSet come, gone, pull;
    come.AddLink(MessageId::Activate, kRaisersClockId);
    come.AddLink(MessageId::Activate, kPushClockId);
    come.AddLink(MessageId::Activate, kThreatMarkerId);
    come.AddLink(MessageId::ReadyObjective, HoldGateObjective);
    gone.AddLink(MessageId::Deactivate, kRaisersClockId);
    gone.AddLink(MessageId::Deactivate, kPushClockId);
    gone.AddLink(MessageId::Deactivate, kPushSoundId);
    gone.AddLink(MessageId::Deactivate, kThreatMarkerId);
    pull.AddLink(MessageId::Trigger, kWinchId);
    WriteWatch(file, links, kRaisersId, {&kRaisers, 1}, std::move(come), std::move(gone));
    WriteClock(file, links, kRaisersClockId, kRaisersTime, std::move(pull), ClockMode::Repeats);

    // While the gate is down, attackers are heard pushing.
    EventLinkSet ticks, push;
    ticks.AddLink(MessageId::Trigger, kPushId);
    push.AddLink(MessageId::Trigger, kPushSoundId);
    WriteClock(file, links, kPushClockId, kPushTime, std::move(ticks), ClockMode::Repeats);
    SplitterBlock pushed(kPushId);
    pushed.mOutputs.GrowAndAppend({.mLinkSet = links.Add(0, std::move(push)).mLinkSet});
    pushed.SetEntityEnabled(false);
    WriteEntityChunk(pushed, 0, file);
    WriteSwitchedSound(file, kPushSoundId, kGatePushedPhonon);
}

/// The effects of an open gate once the attack has begun.
static void WriteOpened(Stream &file, LinkSets &links)
{
    EventLinkSet lets;
    lets.AddLink(MessageId::Activate, kOpenMarkerId);
    AddOpenWay(lets, WayIn::Gate);
    SplitterBlock opened(kOpenedId);
    opened.mOutputs.GrowAndAppend({.mLinkSet = links.Add(0, std::move(lets)).mLinkSet});
    opened.SetEntityEnabled(false);
    WriteEntityChunk(opened, 0, file);
}

void WriteGate(Stream &file, LinkSets &links)
{
    WriteWays(file, links);
    WriteBars(file);
    WriteWings(file);
    WriteDrum(file);
    WriteWreck(file);
    WriteBurst(file, links);
    WriteAirlock(file, links);
    WriteCatch(file, links);
    WriteCrank(file, links, {kWinchId, kGateId, "RaiseGate", {&kBeforeIt, 1}, false});
    WriteCrank(file, links, {kBrakeId, kGateId, "LowerGate", kBehindIt, false});
    WriteRaisers(file, links);
    WriteOpened(file, links);
    const Station gate = {.mMarker = At(0, -14.5f, 4.6f), .mIsShown = false};
    WriteObjective(file, {HoldGateObjective, "HoldGate", 0, {gate, gate}}, {});
}

void AddGateFall(EventLinkSet &links)
{
    links.AddLink(MessageId::Deactivate, kFirstInsideId);
    links.AddLink(MessageId::Activate, kAllInsideId);
}

void AddGateRaisers(EventLinkSet &links)
{
    links.AddLink(MessageId::Deactivate, kAirlockId);
    links.AddLink(MessageId::Deactivate, kFirstInsideId);
    links.AddLink(MessageId::Trigger, kAllInsideId);   // players no longer wait for those who stayed outside
    links.AddLink(MessageId::Deactivate, kPursuersId); // if it hasn't fallen yet, it does now
    links.AddLink(MessageId::EnableOutput, kCatchId, WordPayload{0});
    links.AddLink(MessageId::Trigger, kBrakeId); // also if a player has raised it
    links.AddLink(MessageId::Activate, kOpenedId);
    links.AddLink(MessageId::Activate, kRaisersId);
}
}
