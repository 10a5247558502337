#include "ai/tasks/game_support.h"

#include "ai/behaviour/node_parameter.h"
#include "ai/characters/character_controller.h"
#include "core/maths/matrix.h"
#include "entity/classes/nodes/cover_point.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "game/moves/framework/game_move.h"
#include "physics/collision/ray_cast.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kAllyRange = 16; // metres

Actor *GetControlledActor(const AiController &controller)
{
    return FindActor(controller.GetHost().GetEntityId());
}

CharacterAiController *FindCharacterMind(const AiController &controller)
{
    const Actor *actor = GetControlledActor(controller);
    return actor && actor->GetAi() == &controller ? static_cast<CharacterAiController *>(actor->GetAi()) : nullptr;
}

bool PostToHost(const AiController &controller, EntityMessage *message)
{
    if (message)
    {
        message->mAddress = message->mSecondId = controller.GetHost().GetEntityId();
        PostEntityMessage(message);
    }
    return message != nullptr;
}

Item *GetWeaponInUse(const Actor &actor)
{
    const GamePhysicalObject *gun = actor.mTurret != kNoEntity ? FindGamePhysicalObject(actor.mTurret) : nullptr;
    return gun ? gun->GetCurrentWeapon() : actor.GetCurrentWeapon();
}

bool GetTargetPoint(EntityId target, Vector3 &outPoint)
{
    if (const PhysicalObject *object = FindPhysicalObject(target))
    {
        outPoint = GetEntityMiddlePoint(*object);
        return true;
    }
    const BaseEntity *mark = FindEntity(target); // a target for shooting
    return mark && mark->GetPosition(outPoint);
}

bool EvaluatePoint(const NodeParameter &parameter, NameHash locator, BehaviourTask &task, Vector3 &outPlace)
{
    EntityId entity;
    return (locator != 0 && EvaluateEntity(parameter, task, entity) &&
            GetEntityLocatorTransform(entity, locator, &outPlace, nullptr)) ||
           EvaluatePosition(parameter, task, outPlace);
}

bool IsInMove(EntityId character, NameHash move)
{
    const ActorClient *client = FindActorClient(character);
    const MoveManager *moves = client ? client->GetMoveManager() : nullptr;
    const Move *current = moves ? moves->GetCurrentMove() : nullptr;
    return current && current->GetId() == move;
}

Vector3 GetLeanOutPlace(const CoverpointNode &cover, u32 index)
{
    return cover.mPosition + ToWorld(MatrixFromQuaternion(cover.GetRotation()), cover.mLeanOuts[index].mOffset);
}

bool IsSomebodyNear(const AiController &controller, const Vector3 &place, f32 distance)
{
    for (const Actor *actor : GetActors())
    {
        if (actor->GetId() != controller.GetHost().GetEntityId() && actor->GetHealth() > 0 &&
            Length3(actor->GetPosition() - place) < distance)
        {
            return true;
        }
    }
    return false;
}

bool IsPlayerNear(const Vector3 &place, f32 distance, EntityId except)
{
    for (const Actor *actor : GetActors())
    {
        if (actor->GetHealth() > 0 && actor->GetId() != except && IsPlayerControlled(actor->GetId()) &&
            Length3(actor->GetPosition() - place) < distance)
        {
            return true;
        }
    }
    return false;
}

bool IsWatched(const Vector3 &place)
{
    constexpr f32 kInTheWay = 3, kSight = 60; // metres
    for (const Actor *actor : GetActors())
    {
        const Vector3 chest = place + kWorldUp, way = actor->GetAimPoint() - chest;
        const f32 distance = Length3(way);
        RayHit wall;
        if (actor->GetHealth() > 0 && IsPlayerControlled(actor->GetId()) && distance < kSight &&
            (distance < kInTheWay ||
             !RayTestStaticWorld({.mStart = chest, .mDirection = Normalised(way), .mLength = distance}, wall)))
        {
            return true;
        }
    }
    return false;
}

bool IsAllyInView(const AiController &controller, EntityId target)
{
    const Actor *self = GetControlledActor(controller);
    const CharacterAiController *mind = FindCharacterMind(controller);
    if (!self || !mind)
    {
        return false;
    }
    // Measured from the eyes, as somebody may stand beside the barrel, and towards the target, as the barrel may still
    // be turning there.
    const Vector3 eye = self->GetAimPoint();
    Vector3 point;
    const bool hasTarget = GetTargetPoint(target, point);
    const f32 range = hasTarget ? Length3(point - eye) : kAllyRange;
    const Matrix3 view = hasTarget ? MatrixFromDirection(point - eye) : self->GetOrientation();
    for (const Actor *other : GetActors())
    {
        if (other == self || other->GetTeam() != self->GetTeam() || other->GetHealth() <= 0)
        {
            continue;
        }
        constexpr f32 kLength = 2; // metres, of a body in any pose
        const Vector3 rough = ToLocal(view, other->GetPosition() - eye);
        const f32 away = Length3(rough);
        if (rough.z < -kLength || away > kAllyRange + kLength ||
            __builtin_fabsf(rough.x) > 2 * kLength + away * mind->mAim.mClearCone.x)
        {
            continue; // the exact position needs the whole pose, which is slow
        }
        const Vector3 way = ToLocal(view, GetEntityMiddlePoint(*other) - eye);
        const f32 distance = Length3(way);
        // Near bodies are wider than the cone.
        constexpr f32 kHalfWidth = 0.5f, kHalfHeight = 0.9f; // metres
        const Vector2 &cone = mind->mAim.mClearCone;         // leaves room for stray shots
        if (way.z > 0 && distance < range && distance < kAllyRange &&
            __builtin_fabsf(way.x) < std::max(distance * cone.x, kHalfWidth) &&
            __builtin_fabsf(way.y) < std::max(distance * cone.y, kHalfHeight))
        {
            return true;
        }
    }
    return false;
}
}
