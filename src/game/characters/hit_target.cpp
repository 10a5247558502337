#include "game/characters/hit_target.h"

#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/objects/object_hooks.h"
#include "physics/collision/ray_cast.h"

#include <utility>

namespace Kovra
{
EntityId FindHitTarget(const Vector3 &from, const Vector3 &to, EntityId ignored)
{
    const Vector3 way = to - from;
    RayHit hit;
    const BulletTest before = std::exchange(gBulletTest, {.mIsOn = true});
    CastRay({.mStart = from, .mDirection = Normalised(way), .mLength = Length3(way), .mIgnoredEntity = ignored}, hit);
    gBulletTest = before;
    const PhysicalObjectClient *object = hit.mEntity != kNoEntity ? FindPhysicalObjectClient(hit.mEntity) : nullptr;
    if (!object || !object->IsHostile() || object->GetHealth() <= 0)
    {
        return kNoEntity;
    }
    const ActorClient *character = FindActorClient(hit.mEntity);
    const bool isOutOfPlay =
        character && (character->mFlags.mIsTaken || character->GetCharacterType() == CharacterType::Special);
    return isOutOfPlay ? kNoEntity : hit.mEntity;
}
}
