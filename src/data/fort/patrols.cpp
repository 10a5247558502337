#include "data/fort/patrols.h"

#include "ai/behaviour/behaviour_node.h"
#include "ai/guidance/guidance_entities.h"
#include "data/fort/fort_plan.h"
#include "entity/core/entity_record.h"

namespace Kovra
{
namespace
{
struct Patrol
{
    EntityId mFirstPost; // the second one, the way there and the way back follow
    Vector3 mPlaces[2];
    Heading mLookTo[2];
    f32 mLeastWait, mMostWait; // seconds, at either end
};
}

static constexpr Patrol kPatrols[] = {
    {kBridgePatrol, {At(0, -24, 0), At(0, -36.5f, 0)}, {Heading::North, Heading::South}, 8, 11},
    {kSlotPatrol, {At(8, -14.6f, 5), At(0.8f, -15, 5)}, {Heading::North, Heading::South}, 4, 8},
    {kWallPatrol, {At(-14, 18.55f, 5), At(9, 18.55f, 5)}, {Heading::North, Heading::North}, 3, 7}};

/// Whoever is there stands still. mostWait: seconds; 0: for good.
static void WritePost(GuidanceNode &node, f32 leastWait, f32 mostWait, Stream &file)
{
    constexpr u32 kActAtNode = 7, kForOrder = 0, kForTime = 1;
    auto *act = new StateMachineNodeA(kActAtNode);
    act->mFlag = true;
    act->mSecondId = mostWait > 0 ? kForTime : kForOrder;
    act->mLow = leastWait;
    act->mHigh = mostWait;
    if (node.mTree.Own(act, "post"))
    {
        WriteEntityChunk(node, 0, file);
    }
}

/// end: 0 or 1.
static void WritePost(const Patrol &patrol, u32 end, EntityId wayOn, Stream &file)
{
    GuidanceNode node(patrol.mFirstPost + end);
    node.mPosition = patrol.mPlaces[end];
    node.SetRotation(QuaternionFromMatrix3(MatrixFromDirection(GetDirection(patrol.mLookTo[end]))));
    node.SetNodeLinks({&wayOn, 1});
    WritePost(node, patrol.mLeastWait, patrol.mMostWait, file);
}

static void WriteWay(EntityId id, EntityId from, EntityId to, Span<const Vector3> places, Stream &file)
{
    constexpr u32 kTravel = 8, kOnFoot = 3;
    GuidanceSpline way(id);
    auto *travel = new StateMachineNodeB(kTravel);
    travel->mCount = kOnFoot;
    if (way.Connect(from, to, places) && way.mTree.Own(travel, "way"))
    {
        WriteEntityChunk(way, 0, file);
    }
}

/// He goes to his place, wherever he is, and stays there.
static void WriteTalker(u32 which, Stream &file)
{
    const EntityId first = kTalkerWays[which], post = first + 1, way = first + 2;
    const Vector3 place = kTalkers[which], ahead = Normalised(kTalkers[1 - which] - place);
    const Vector3 there[] = {place - ahead, place};
    GuidanceNode start(first), end(post);
    start.mPosition = there[0];
    start.SetNodeLinks({&way, 1});
    WriteEntityChunk(start, 0, file);
    WriteWay(way, first, post, there, file);
    end.mPosition = place;
    end.SetRotation(QuaternionFromMatrix3(BasisFromDirection(kWorldUp, ahead)));
    WritePost(end, 0, 0, file);
}

void WritePatrols(Stream &file)
{
    WriteTalker(0, file);
    WriteTalker(1, file);
    GuidanceNode well(kWellPlace);
    well.mPosition = kFortWell;
    WriteEntityChunk(well, 0, file);
    for (const Patrol &patrol : kPatrols)
    {
        const EntityId first = patrol.mFirstPost, second = first + 1, wayThere = first + 2, wayBack = first + 3;
        const Vector3 there[] = {patrol.mPlaces[0], patrol.mPlaces[1]}, back[] = {there[1], there[0]};
        WritePost(patrol, 0, wayThere, file);
        WritePost(patrol, 1, wayBack, file);
        WriteWay(wayThere, first, second, there, file);
        WriteWay(wayBack, second, first, back, file);
    }
}
}
