#include "data/level/groups.h"

#include "ai/behaviour/behaviour_node.h"
#include "ai/guidance/guidance_entities.h"
#include "ai/squads/infantry_squad.h"
#include "core/text/name_hash.h"
#include "entity/core/entity_record.h"
#include "game/characters/actor_attributes.h"
#include "game/spawners/spawn_controller.h"

namespace Kovra
{
void WriteGroup(Stream &file, EntityId id, const EnemyGroup &group, Span<const EventLinkRef> events)
{
    const i32 count = static_cast<i32>(group.mPosts.size());
    SpawnController controller(id++);
    controller.mLimits[0] = {count, count, count};
    controller.mLimits[1] = controller.mLimits[2] = controller.mLimits[3] = controller.mLimits[0];
    controller.mSquad = group.mSquad;
    controller.mGuidanceNode = group.mWay;
    controller.mControllerFlags |= group.mAppearsUnseen ? u32(SpawnController::OnlyOutOfView) : 0;
    controller.mPointChooser.SetKind(SpawnChooser::InTurn);
    controller.mTemplates.GrowAndAppend(
        {.mBlueprintName = HashName(group.mBlueprint), .mBlueprintCategory = kActorCategory});
    if (group.mOtherMind)
    {
        controller.mTemplateChooser.SetKind(SpawnChooser::InTurn);
        controller.mTemplates.GrowAndAppend(controller.mTemplates[0]);
        controller.mTemplates[1].mVariant = HashName(group.mOtherMind);
    }
    for (const Post &post : group.mPosts)
    {
        SpawnPoint point(id++);
        point.mPosition = post.mPlace;
        point.SetRotation(QuaternionFromMatrix3(BasisFromDirection(kWorldUp, post.mLooksAt - post.mPlace)));
        point.mMaxToSpawn = 1;
        point.mReuseDelay = 0;
        controller.mPoints.GrowAndAppend({point.GetId()});
        WriteEntityChunk(point, 0, file);
    }
    controller.SetEntityEnabled(group.mIsThere);
    if (controller.SetEventLinks(events))
    {
        WriteEntityChunk(controller, 0, file);
    }
}

void WriteSquad(Stream &file, EntityId id, Span<const EventLinkRef> reports)
{
    constexpr u32 kGoAhead = 2;
    InfantrySquad squad(id);
    squad.SetTeam(kDeadTeam);
    squad.SetRoleLimits(0, kGoAhead);
    squad.SetTurretWeight(0);
    if (squad.SetEventLinks(reports))
    {
        WriteEntityChunk(squad, 0, file);
    }
}

void WriteStop(Stream &file, GuidanceNode &node, f32 leastWait, f32 mostWait)
{
    auto *act = new StateMachineNodeA;
    act->mActs = true;
    act->mWait = mostWait > 0 ? NodeWait::ForTime : NodeWait::ForOrder;
    act->mLeastWait = leastWait;
    act->mMostWait = mostWait;
    if (node.mTree.Own(act, "post"))
    {
        WriteEntityChunk(node, 0, file);
    }
}

void WriteWalk(Stream &file, EntityId id, EntityId from, EntityId to, Span<const Vector3> places)
{
    GuidanceSpline way(id);
    auto *travel = new StateMachineNodeB;
    travel->mTravel = SplineTravel::OnFoot;
    if (way.Connect(from, to, places) && way.mTree.Own(travel, "way"))
    {
        WriteEntityChunk(way, 0, file);
    }
}

void WriteWayBack(Stream &file, EntityId id, const Post &post)
{
    const EntityId last = id + 1, way = id + 2;
    const Vector3 ahead = Normalised(post.mLooksAt - post.mPlace), places[] = {post.mPlace - ahead, post.mPlace};
    GuidanceNode start(id), end(last);
    start.mPosition = places[0];
    start.SetNodeLinks({&way, 1});
    WriteEntityChunk(start, 0, file);
    WriteWalk(file, way, id, last, places);
    end.mPosition = post.mPlace;
    end.SetRotation(QuaternionFromMatrix3(BasisFromDirection(kWorldUp, ahead)));
    WriteStop(file, end, 0, 0);
}
}
