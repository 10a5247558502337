#include "data/level/groups.h"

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
    controller.mPointChooser.SetKind(SpawnChooser::InTurn);
    controller.mTemplates.GrowAndAppend(
        {.mBlueprintName = HashName(group.mBlueprint), .mBlueprintCategory = kActorCategory});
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
}
