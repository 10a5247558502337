/*
 * Writes a patrol on the north wall: two posts and the two ways between them. Each post links to
 * the way that leaves it and each way to the post where it ends, which makes an endless round.
 */
#include "data/level/patrols.h"

#include "ai/behaviour/behaviour_node.h"
#include "ai/guidance/guidance_entities.h"
#include "data/level/fort_plan.h"
#include "entity/core/entity_record.h"

namespace Kovra
{
/// He looks over the wall for a while.
static void WritePost(EntityId id, const Vector3 &place, Heading looksTo, EntityId wayOn, Stream &file)
{
    constexpr u32 kActAtNode = 7, kForTime = 1;
    GuidanceNode node(id);
    node.mPosition = place;
    node.SetRotation(QuaternionFromMatrix3(MatrixFromDirection(GetDirection(looksTo))));
    node.SetNodeLinks({&wayOn, 1});
    auto *act = new StateMachineNodeA(kActAtNode);
    act->mFlag = true;
    act->mSecondId = kForTime;
    act->mLow = 3; // seconds
    act->mHigh = 7;
    if (node.mTree.Own(act, "post"))
    {
        WriteEntityChunk(node, 0, file);
    }
}

static void WriteWay(EntityId id, EntityId from, EntityId to, Span<const Vector3> places, Stream &file)
{
    constexpr u32 kTravel = 8, kOnFoot = 3;
    GuidanceSpline way(id);
    auto *travel = new StateMachineNodeB(kTravel);
    travel->mCount = kOnFoot;
    // Both steps must succeed, the connection first; otherwise the way is left out of the file.
    if (way.Connect(from, to, places) && way.mTree.Own(travel, "way"))
    {
        WriteEntityChunk(way, 0, file);
    }
}

void WritePatrols(Stream &file)
{
    constexpr Vector3 kWest = At(-14, 18.55f, 5), kEast = At(9, 18.55f, 5);
    // The places run in the direction of travel, so the way back needs the reverse order.
    constexpr Vector3 kThere[] = {kWest, kEast}, kBack[] = {kEast, kWest};
    // The patrol takes four ids, from kWallPatrol on.
    constexpr EntityId kOtherEnd = kWallPatrol + 1, kWayThere = kWallPatrol + 2, kWayBack = kWallPatrol + 3;
    WritePost(kWallPatrol, kWest, Heading::North, kWayThere, file);
    WritePost(kOtherEnd, kEast, Heading::North, kWayBack, file);
    WriteWay(kWayThere, kWallPatrol, kOtherEnd, kThere, file);
    WriteWay(kWayBack, kOtherEnd, kWallPatrol, kBack, file);
}
}
