#include "data/fort/hoist.h"

#include "core/text/name_hash.h"
#include "data/fort/fort_plan.h"
#include "data/level/breakables.h"
#include "data/level/link_sets.h"
#include "data/level/ride.h"
#include "data/level/shapes.h"
#include "data/sounds/game_sounds.h"
#include "entity/core/entity_record.h"
#include "game/objects/lift.h"

// A platform between two posts at the east wall. It can be used from below and from above, and moves to the other end
// each time.

namespace Kovra
{
namespace
{
constexpr EntityId kHoistId = 2080, kPathId = 2081, kBelowId = 2082, kAboveId = 2083;
constexpr EntityId kFootTriggerId = 2084, kHeadTriggerId = 2085, kShaftId = 2086;

constexpr char kPlatform[] = "HoistPlatform";
constexpr f32 kHalfThickness = 0.06f;         // metres
constexpr f32 kRide = 5;                      // seconds
constexpr u16 kStarted = 116, kStopped = 117; // the lift's events

// Larger than the platform, so that it can be called.
constexpr PlanBox kAtItsFoot = {12.9f, 15.6f, 9, 11.8f, -0.5f, 1.8f};
constexpr PlanBox kAtItsHead = {13.8f, 17.5f, 9.2f, 11.6f, 3.5f, 7};
constexpr PlanBox kShaft = {13.6f, 15.6f, 9.2f, 11.5f, -0.5f, 1};
}

static void WritePlatform(Stream &file)
{
    constexpr u32 kBoards = 6;
    constexpr f32 x = kFortHoistSize.x / 2, z = kFortHoistSize.z / 2, kBoard = 2 * x / kBoards;
    WorldMesh platform;
    for (u32 board = 0; board < kBoards; ++board)
    {
        const f32 middle = (static_cast<f32>(board) + 0.5f) * kBoard - x;
        const Vector3 up = kWorldUp * (kHalfThickness - 0.025f);
        AddBeam(platform,
                Vector3{middle, 0, -z} + up,
                Vector3{middle, 0, z} + up,
                kBoard - 0.01f,
                0.05f,
                GetSurface(Stuff::Planks));
    }
    for (const f32 side : {-z + 0.15f, z - 0.15f})
    {
        const Vector3 down = kWorldDown * (kHalfThickness - 0.035f);
        AddBeam(
            platform, Vector3{-x, 0, side} + down, Vector3{x, 0, side} + down, 0.14f, 0.07f, GetSurface(Stuff::Timber));
    }
    WriteSolid(file, kPlatform, platform);
}

void WriteHoistShaft(const NavGraph &graph, Stream &file)
{
    WriteWayBlocker(file, kShaftId, graph, {&kShaft, 1});
}

void WriteHoist(Stream &file, LinkSets &links)
{
    WritePlatform(file);
    const Vector3 below = kFortHoist + kWorldDown * kHalfThickness;
    const Vector3 places[] = {below, below + kWorldUp * kFortHoistRise};
    WriteRide(file, {.mPath = kPathId, .mStart = kBelowId, .mEnd = kAboveId, .mPlaces = places, .mSeconds = kRide});
    WriteCrank(file, links, {kFootTriggerId, kHoistId, "UseHoist", {&kAtItsFoot, 1}});
    WriteCrank(file, links, {kHeadTriggerId, kHoistId, "UseHoist", {&kAtItsHead, 1}});

    EventLinkSet started, stopped;
    started.AddLink(MessageId::Activate, kShaftId);
    stopped.AddLink(MessageId::Deactivate, kShaftId);
    // Players who have stayed there can use it again.
    stopped.AddLink(MessageId::Untrigger, kFootTriggerId);
    stopped.AddLink(MessageId::Untrigger, kHeadTriggerId);
    const EventLinkRef events[] = {links.Add(kStarted, std::move(started)), links.Add(kStopped, std::move(stopped))};
    Lift hoist(kHoistId);
    hoist.SetModelPartWord(HashName(kPlatform), 0);
    hoist.SetTransform(below, {}, false);
    hoist.SetPath(kPathId);
    hoist.SetLiftFlags(Lift::TurnsWhenBlocked | Lift::WaitsWhenBlocked | Lift::BlockedByThings |
                       Lift::BlockedByCharacters | Lift::RestoresRest);
    hoist.mStartSound = HashName(kHoistSound);
    hoist.mStopSound = HashName(kHoistStopSound);
    if (hoist.SetEventLinks(events))
    {
        WriteEntityChunk(hoist, 0, file);
    }
}
}
