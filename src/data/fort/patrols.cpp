/*
 * Writes the guidance nodes that guards follow in the fort. Each patrol becomes a closed loop of
 * four nodes: two posts where a guard waits, and two walks that join them, one for each direction.
 * A post links to the walk that leaves it, and the walk leads to the other post. The talkers' ways
 * back and the sleepers' place at the well are written beside them.
 */
#include "data/fort/patrols.h"

#include "ai/guidance/guidance_entities.h"
#include "data/fort/fort_plan.h"
#include "data/level/groups.h"
#include "entity/core/entity_record.h"

namespace Kovra
{
namespace
{
struct Patrol
{
    EntityId mFirstPost; // followed by the second one, the way there and the way back
    Vector3 mPlaces[2];
    Heading mLookTo[2];
    f32 mLeastWait, mMostWait; // seconds, at either end
};
}

static constexpr Patrol kPatrols[] = {
    {kBridgePatrol, {At(0, -24, 0), At(0, -36.5f, 0)}, {Heading::North, Heading::South}, 8, 11},
    {kSlotPatrol, {At(8, -14.6f, 5), At(0.8f, -15, 5)}, {Heading::North, Heading::South}, 4, 8},
    {kWallPatrol, {At(-14, 18.55f, 5), At(9, 18.55f, 5)}, {Heading::North, Heading::North}, 3, 7}};

/// end: 0 or 1.
static void WritePost(const Patrol &patrol, u32 end, EntityId wayOn, Stream &file)
{
    GuidanceNode node(patrol.mFirstPost + end);
    node.mPosition = patrol.mPlaces[end];
    node.SetRotation(QuaternionFromMatrix3(MatrixFromDirection(GetDirection(patrol.mLookTo[end]))));
    // Links to the walk, not straight to the other post.
    node.SetNodeLinks({&wayOn, 1});
    WriteStop(file, node, patrol.mLeastWait, patrol.mMostWait);
}

void WritePatrols(Stream &file)
{
    for (const u32 talker : {0, 1})
    {
        // 1 - talker picks the partner, so each way back names its own place first and the other's
        // second.
        WriteWayBack(file, kTalkerWays[talker], {kTalkers[talker], kTalkers[1 - talker]});
    }
    GuidanceNode well(kWellPlace);
    well.mPosition = kFortWell;
    WriteEntityChunk(well, 0, file);
    for (const Patrol &patrol : kPatrols)
    {
        // A patrol takes four ids in a row, so first posts must lie at least four apart: the wall
        // patrol uses 2380 to 2383, and kTalkerWays begins at 2384.
        const EntityId first = patrol.mFirstPost, second = first + 1, wayThere = first + 2, wayBack = first + 3;
        const Vector3 there[] = {patrol.mPlaces[0], patrol.mPlaces[1]}, back[] = {there[1], there[0]};
        WritePost(patrol, 0, wayThere, file);
        WritePost(patrol, 1, wayBack, file);
        WriteWalk(file, wayThere, first, second, there);
        WriteWalk(file, wayBack, second, first, back);
    }
}
}
