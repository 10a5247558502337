#pragma once

// Questions about the game that several tasks of characters ask.

#include "core/maths/vector.h"
#include "entity/messages/entity_message.h"

namespace Kovra
{
class Actor;
class AiController;
class BehaviourTask;
class CharacterAiController;
class CoverpointNode;
class Item;
struct NodeParameter;

/// Returns null if the actor has been removed, or if the controller isn't a character's.
Actor *GetControlledActor(const AiController &controller);
/// Returns the controller as its class, or null if it isn't a character's.
CharacterAiController *FindCharacterMind(const AiController &controller);
/// Returns the gun that the actor mans, or else the weapon in its hands. Null if there is none.
Item *GetWeaponInUse(const Actor &actor);
/// Finds the point at which somebody aims. Returns false if the target has been removed.
bool GetTargetPoint(EntityId target, Vector3 &outPoint);
/// Accepts a position or an entity. locator: of the entity's model, used if it has it; 0: none.
bool EvaluatePoint(const NodeParameter &parameter, NameHash locator, BehaviourTask &task, Vector3 &outPlace);
/// Returns true while the character makes this move.
bool IsInMove(EntityId character, NameHash move);
/// Returns true if somebody of its own team stands between its weapon and the target.
bool IsAllyInView(const AiController &controller, EntityId target);
/// Returns true if another living character is this near, in metres; by default, too near for anybody else to stand
/// there.
bool IsSomebodyNear(const AiController &controller, const Vector3 &place, f32 distance = 0.8f);
bool IsPlayerNear(const Vector3 &place, f32 distance, EntityId except = kNoEntity);
/// Returns true if a player would notice a character vanish or appear there. Close to a player even behind a corner, as
/// the character may be in his way.
bool IsWatched(const Vector3 &place);

/// Returns true if it has heard a grenade that can hurt it: then its hands can leave everything else for later.
bool IsGrenadeNear(const AiController &controller);

/// Returns where a character stands who leans out of a cover point. index: of the point's ways to lean out.
Vector3 GetLeanOutPlace(const CoverpointNode &cover, u32 index);

/// Posts a message to the agent's own entity. Its AI gets it after the tasks have worked. Returns false if `message` is
/// null, as when there was none left.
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
