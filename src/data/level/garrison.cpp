#include "data/level/garrison.h"

#include "core/text/name_hash.h"
#include "data/level/fort_plan.h"
#include "entity/core/entity_record.h"
#include "game/characters/actor_attributes.h"
#include "game/spawners/spawn_controller.h"

namespace Kovra
{
static constexpr EntityId kFirstId = 2050; // two for each post

void WriteGarrison(Stream &file)
{
    EntityId id = kFirstId;
    for (const FortPost &post : GetFortPosts())
    {
        SpawnPoint point(id++);
        point.mPosition = post.mPlace;
        point.SetRotation(QuaternionFromMatrix3(MatrixFromDirection(GetDirection(post.mHeading))));
        WriteEntityChunk(point, 0, file);

        SpawnController controller(id++);
        for (SpawnLimits &limits : controller.mLimits)
        {
            limits = {.mMaxInPlay = 1, .mMaxToSpawn = 1};
        }
        controller.mTemplates.GrowAndAppend(
            {.mBlueprintName = HashName(post.mWho), .mBlueprintCategory = kActorCategory});
        controller.mPoints.GrowAndAppend({point.GetId()});
        WriteEntityChunk(controller, 0, file);
    }
}
}
