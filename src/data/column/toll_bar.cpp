#include "data/column/toll_bar.h"

#include "core/text/name_hash.h"
#include "data/column/valley.h"
#include "data/level/breakables.h"
#include "data/level/link_sets.h"
#include "data/level/ride.h"
#include "data/level/shapes.h"
#include "data/sounds/game_sounds.h"
#include "entity/core/entity_record.h"
#include "game/objects/lift.h"

#include <cmath>
#include <utility>

namespace Kovra
{
namespace
{
constexpr EntityId kBarId = 2560, kWayId = 2561, kDownId = 2562, kUpId = 2563, kCrankId = 2564, kBlockerId = 2565;
constexpr char kBar[] = "TollBar";
constexpr f32 kNorth = 397, kPivotAside = 4.2f, kHeight = 1.1f; // metres
constexpr PlanBox kBelowBar = {3.4f, 11.4f, 395, 399, -3, 3};
constexpr PlanBox kAtCrank = {8.4f, 13, 398.2f, 402.8f, -2, 2.5f};
}

Vector3 GetTollCrank()
{
    return FindPlaceByRoad(kNorth, kPivotAside) + kWorldUp * 1.3f;
}

/// The bar lies along z and turns around its origin.
static void WriteBar(Stream &file)
{
    constexpr f32 kLength = 8.3f, kTail = 0.85f;
    WorldMesh bar;
    AddBeam(bar, {0, 0, -kTail}, {0, 0, kLength}, 0.16f, 0.16f, GetSurface(Stuff::Timber));
    AddStone(bar, {0, 0, -kTail}, {0.3f, 0.25f, 0.35f}, {}, GetSurface(Stuff::Iron));
    for (f32 along = 1.5f; along < kLength; along += 2)
    {
        AddStone(bar, {0, 0, along}, {0.095f, 0.095f, 0.3f}, {}, GetSurface(Stuff::Plaster));
    }
    WriteSolid(file, kBar, bar);
}

void WriteTollBar(Stream &file, LinkSets &links, const NavGraph &ways, EventLinkSet &&begins, EventLinkSet &&isUp)
{
    WriteWayBlocker(file, kBlockerId, ways, {&kBelowBar, 1});
    isUp.AddLink(MessageId::Deactivate, kBlockerId);

    // The path is a small arc: the bar points along it, and so turns upwards.
    constexpr u32 kParts = 12;
    constexpr f32 kMostTurn = 1.3f, kRadius = 0.2f; // radians, metres
    const Vector3 pivot = FindPlaceByRoad(kNorth, kPivotAside) + kWorldUp * kHeight;
    const Vector3 across = FindPlaceByRoad(kNorth, -kPivotAside) - FindPlaceByRoad(kNorth, kPivotAside);
    const Vector3 way = Normalised({across.x, 0, across.z});
    Vector3 places[kParts + 1];
    for (u32 part = 0; part <= kParts; ++part)
    {
        const f32 angle = kMostTurn * static_cast<f32>(part) / kParts;
        places[part] = pivot + way * (kRadius * std::sin(angle)) + kWorldUp * (kRadius * (1 - std::cos(angle)));
    }
    const SplineEntity::Marker markers[] = {MakeMarker(links, 0.001f, std::move(begins)),
                                            MakeMarker(links, 0.99f, std::move(isUp))};
    WriteRide(file,
              {.mPath = kWayId,
               .mStart = kDownId,
               .mEnd = kUpId,
               .mPlaces = places,
               .mSeconds = kTollBarTime,
               .mMarkers = markers,
               .mTurns = true,
               .mBlocksWay = false});
    WriteBar(file);
    Lift bar(kBarId);
    bar.SetModelPartWord(HashName(kBar), 0);
    bar.SetTransform(places[0], MatrixFromDirection(way), false);
    bar.SetPath(kWayId);
    bar.mStartSound = HashName(kGateChainSound);
    bar.mStopSound = HashName(kGateStopSound);
    WriteEntityChunk(bar, 0, file);
    WriteCrank(file,
               links,
               {.mId = kCrankId, .mLift = kBarId, .mText = "TurnCrank", .mPlaces = {&kAtCrank, 1}, .mStays = false});
}

void AddTollCrank(EventLinkSet &links)
{
    links.AddLink(MessageId::Activate, kCrankId);
    links.AddLink(MessageId::Activate, kBlockerId);
}
}
