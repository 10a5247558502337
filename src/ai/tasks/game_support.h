#pragma once

// What several tasks of characters ask of the game.

#include "core/maths/vector.h"
#include "entity/messages/entity_message.h"

namespace Kovra
{
class Actor;
class AiController;
class BehaviourTask;
class CharacterAiController;
class CoverpointNode;
struct NodeParameter;

/// Null when it has gone, and for a mind that isn't a character's.
Actor *GetControlledActor(const AiController &controller);
/// The same mind. Null for one that isn't a character's.
CharacterAiController *FindCharacterMind(const AiController &controller);
/// Where somebody aims at it. False when it has gone.
bool GetTargetPoint(EntityId target, Vector3 &outPoint);
/// A place, or an entity: then a point of its model, when it has that. locator 0: none.
bool EvaluatePoint(const NodeParameter &parameter, NameHash locator, BehaviourTask &task, Vector3 &outPlace);
/// Its body makes this move. False for who makes none.
bool IsInMove(EntityId character, NameHash move);
/// Somebody of its own team stands between its weapon and the target.
bool IsAllyInView(const AiController &controller, EntityId target);
/// Another living character is within so many metres: by default, too near for somebody else to stand there.
bool IsSomebodyNear(const AiController &controller, const Vector3 &place, f32 distance = 0.8f);
bool IsPlayerNear(const Vector3 &place, f32 distance);
/// A player would notice who vanishes there, or appears. One who bars the way does even behind a corner.
bool IsWatched(const Vector3 &place);

/// One that it has heard, and that can hurt it: whatever else its hands do can wait.
bool IsGrenadeNear(const AiController &controller);

/// Where somebody stands who leans out of a cover point.
Vector3 GetLeanOutPlace(const CoverpointNode &cover, u32 index);

/// To the agent's own entity. Its mind gets it when the tasks have worked. False without a message left.
bool PostToHost(const AiController &controller, EntityMessage *message);
template <class Payload>
bool TellHost(const AiController &controller, MessageId id, const Payload &payload)
{
    return PostToHost(controller, CreateEntityMessage(id, payload));
}
inline bool TellHost(const AiController &controller, MessageId id)
{
    return PostToHost(controller, CreateEntityMessage(id, 0));
}
}
