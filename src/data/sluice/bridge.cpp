#include "data/sluice/bridge.h"

#include "core/text/name_hash.h"
#include "data/level/breakables.h"
#include "data/level/link_sets.h"
#include "data/level/pieces.h"
#include "data/level/ride.h"
#include "data/level/shapes.h"
#include "data/sluice/sluice_plan.h"
#include "data/sluice/sluice_sounds.h"
#include "entity/core/entity_record.h"
#include "game/objects/lift.h"

#include <cmath>

namespace Kovra
{
namespace
{
// Leaves, the western one first. Each id is followed by those of its paths up and down, and of their ends.
constexpr EntityId kLeafIds[] = {2400, 2406};
constexpr EntityId kBlockerId = 2412;
// Cranks, one on each bank.
constexpr EntityId kRaiseIds[] = {2413, 2414}, kLowerIds[] = {2415, 2416};

constexpr char kLeaf[] = "BridgeLeaf";
constexpr f32 kBank = 5, kHalfLength = 2.5f, kHalfWidth = 1.3f; // metres
constexpr f32 kRaised = 1.36f;                                  // radians
constexpr f32 kRide = 5;                                        // seconds
constexpr PlanBox kCrank = {-8.2f, -5.7f, -3.6f, -1.5f, -0.3f, 2};
constexpr PlanBox kOverCanal = {-5, 5, -1.4f, 1.4f, -0.6f, 1};
}

void AddBridgeDeck(WorldMesh &mesh)
{
    AddPiece(mesh, {Shape::Bridge, Stuff::Timber, {-kBank, kBank, -kHalfWidth, kHalfWidth, -0.95f, 0}, Heading::East});
}

/// The tip points forwards, and the deck is at the height of the origin.
static void WriteLeaf(Stream &file)
{
    constexpr u32 kPlanks = 16;
    constexpr f32 kPlank = 2 * kHalfLength / kPlanks;
    WorldMesh leaf;
    for (u32 plank = 0; plank < kPlanks; ++plank)
    {
        const f32 ahead = (static_cast<f32>(plank) + 0.5f) * kPlank - kHalfLength;
        AddBeam(leaf,
                {-kHalfWidth, 0.035f, ahead},
                {kHalfWidth, 0.035f, ahead},
                kPlank - 0.015f,
                0.07f,
                GetSurface(Stuff::Planks));
    }
    for (const f32 side : {-1.1f, -0.37f, 0.37f, 1.1f})
    {
        AddBeam(leaf, {side, 0.19f, -kHalfLength}, {side, 0.19f, kHalfLength}, 0.16f, 0.24f, GetSurface(Stuff::Timber));
    }
    for (const f32 ahead : {-2.2f, 0.2f, 2.3f})
    {
        AddBeam(leaf, {-kHalfWidth, 0.33f, ahead}, {kHalfWidth, 0.33f, ahead}, 0.14f, 0.05f, GetSurface(Stuff::Iron));
    }
    WriteSolid(file, kLeaf, leaf);
}

/// Disables the cranks, even for a player who is using one, until the bridge has stopped.
static void TakeAway(EventLinkSet &set, const EntityId (&cranks)[2])
{
    for (const EntityId crank : cranks)
    {
        set.AddLink(MessageId::Untrigger, crank);
        set.AddLink(MessageId::Deactivate, crank);
    }
}

static void Offer(EventLinkSet &set, const EntityId (&cranks)[2])
{
    for (const EntityId crank : cranks)
    {
        set.AddLink(MessageId::Activate, crank);
    }
}

/// side: -1 for the western leaf, which also enables and disables the cranks.
static void WriteWays(Stream &file, LinkSets &links, EntityId leaf, f32 side)
{
    constexpr u32 kSteps = 13;
    constexpr f32 kStart = 0.001f, kEnd = 0.999f; // fractions of the path
    Vector3 up[kSteps], down[kSteps], upFacings[kSteps], downFacings[kSteps];
    for (u32 i = 0; i < kSteps; ++i)
    {
        const f32 angle = kRaised * static_cast<f32>(i) / (kSteps - 1);
        const Vector3 ahead = At(-side * std::cos(angle), 0, std::sin(angle));
        const u32 last = kSteps - 1 - i;
        upFacings[i] = downFacings[last] = ahead;
        up[i] = down[last] = At(side * kBank, 0, 0) + ahead * kHalfLength;
    }
    std::vector<SplineEntity::Marker> rises, falls;
    if (side < 0)
    {
        EventLinkSet raised, isUp, lowered, isDown;
        TakeAway(raised, kRaiseIds);
        raised.AddLink(MessageId::Activate, kBlockerId);
        Offer(isUp, kLowerIds);
        TakeAway(lowered, kLowerIds);
        isDown.AddLink(MessageId::Deactivate, kBlockerId);
        Offer(isDown, kRaiseIds);
        rises = {MakeMarker(links, kStart, std::move(raised)), MakeMarker(links, kEnd, std::move(isUp))};
        falls = {MakeMarker(links, kStart, std::move(lowered)), MakeMarker(links, kEnd, std::move(isDown))};
    }
    WriteRide(file,
              {.mPath = leaf + 1,
               .mStart = leaf + 3,
               .mEnd = leaf + 4,
               .mPlaces = up,
               .mSeconds = kRide,
               .mMarkers = rises,
               .mFacings = upFacings,
               .mBlocksWay = false});
    WriteRideBack(file,
                  {.mPath = leaf + 2,
                   .mStart = leaf + 4,
                   .mEnd = leaf + 3,
                   .mPlaces = down,
                   .mSeconds = kRide,
                   .mMarkers = falls,
                   .mFacings = downFacings});
}

void WriteBridge(Stream &file, LinkSets &links, const NavGraph &ways)
{
    WriteLeaf(file);
    for (u32 i = 0; i < 2; ++i)
    {
        const f32 side = i == 0 ? -1.0f : 1.0f;
        WriteWays(file, links, kLeafIds[i], side);
        Lift leaf(kLeafIds[i]);
        leaf.SetModelPartWord(HashName(kLeaf), 0);
        leaf.SetTransform(At(side * kHalfLength, 0, 0), MatrixFromDirection({-side, 0, 0}), false);
        leaf.SetPath(kLeafIds[i] + 1);
        leaf.mStartSound = i == 0 ? HashName(kBridgeSound) : 0;
        leaf.mStopSound = i == 0 ? HashName(kBridgeStopSound) : 0;
        WriteEntityChunk(leaf, 0, file);

        const PlanBox bank = i == 0 ? kCrank : Turned(kCrank);
        WriteCrank(file, links, {kRaiseIds[i], kLeafIds[0], "RaiseBridge", {&bank, 1}, false, kLeafIds[1], true});
        WriteCrank(file, links, {kLowerIds[i], kLeafIds[0], "LowerBridge", {&bank, 1}, false, kLeafIds[1]});
    }
    WriteWayBlocker(file, kBlockerId, ways, {&kOverCanal, 1});
}
}
