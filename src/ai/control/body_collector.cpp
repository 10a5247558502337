#include "ai/control/body_collector.h"

#include "ai/control/ai_controller.h"
#include "ai/tasks/game_support.h"
#include "game/characters/actor.h"
#include "game/characters/character_types.h"

namespace Kovra
{
void BodyCollector::UpdateBodies()
{
    CollectNearbyBodies(mBodies, ComputeBox(), GetGroupMask());
    for (u32 i = mBodies.GetCount(); i > 0; --i)
    {
        if (IsExcluded(mBodies[i - 1].mBody))
        {
            mBodies.RemoveArrayElements(i - 1);
        }
    }
}

Bounds CharacterBodyCollector::ComputeBox() const
{
    constexpr f32 kReach = 8; // metres
    const Vector3 place = mOwner.GetHostPosition();
    return GrowBounds({{place.x, place.x}, {place.y, place.y}, {place.z, place.z}}, kReach);
}

u32 CharacterBodyCollector::GetGroupMask() const
{
    constexpr u32 kNotForSuicides = 0x2; // suicide bombers don't avoid these
    const Actor *actor = GetControlledActor(mOwner);
    return actor && actor->GetCharacterType() == CharacterType::Suicide ? ~kNotForSuicides : ~0u;
}

bool CharacterBodyCollector::IsExcluded(BodyId body) const
{
    return body == mOwner.GetHost().GetBodyIds().mBody;
}
}
