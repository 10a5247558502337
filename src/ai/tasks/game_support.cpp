#include "ai/tasks/game_support.h"

#include "ai/characters/character_controller.h"
#include "core/maths/matrix.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"

#include <algorithm>

namespace Kovra
{
static constexpr NameHash kAimBone = 0x0001A7D2;
static constexpr f32 kAllyRange = 16;         // metres
static constexpr f32 kAllyWidth = 0.0871557f; // sine of half the cone that must be free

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

bool GetTargetPoint(EntityId target, Vector3 &outPoint)
{
    const PhysicalObject *object = FindPhysicalObject(target);
    if (object)
    {
        outPoint = GetEntityMiddlePoint(*object);
    }
    return object != nullptr;
}

bool IsAllyInView(const AiController &controller, EntityId target)
{
    const Actor *self = GetControlledActor(controller);
    Vector3 eye, point;
    Matrix3 view;
    if (!self || !GetEntityLocatorTransform(self->GetId(), kAimBone, &eye, &view))
    {
        return false;
    }
    const f32 range = GetTargetPoint(target, point) ? Length3(point - eye) : kAllyRange;
    for (const Actor *other : GetActors())
    {
        if (other == self || other->GetTeam() != self->GetTeam() || other->GetHealth() <= 0)
        {
            continue;
        }
        const Vector3 way = ToLocal(view, GetEntityMiddlePoint(*other) - eye);
        const f32 distance = Length3(way);
        // Who is near is broader than that.
        constexpr f32 kHalfWidth = 0.45f, kHalfHeight = 0.9f; // metres
        const f32 width = distance * kAllyWidth;
        if (way.z > 0 && distance < range && distance < kAllyRange &&
            __builtin_fabsf(way.x) < std::max(width, kHalfWidth) &&
            __builtin_fabsf(way.y) < std::max(width, kHalfHeight))
        {
            return true;
        }
    }
    return false;
}
}
