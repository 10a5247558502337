#pragma once

#include "core/types.h"

namespace Kovra
{
class ActorClient;
class CharacterLocomotion;
struct LocomotionMoveRequest;

/// Finds the nearest dead body ahead, which can be searched once and carried off. Sets the action.
bool ProbeBody(CharacterLocomotion &loco);

/// For minds: says where and how he takes this body. Returns false if he can't stand beside it.
bool PrepareGrab(ActorClient &bearer, const ActorClient &body, LocomotionMoveRequest &request);

/// Returns true if there is room before him for the body that he carries. Sets the action.
bool ProbeDropBody(CharacterLocomotion &loco);

/// Gives the searcher what a dead body has left: rounds for each of his guns. Works only once.
void LootCorpse(ActorClient &searcher, EntityId corpse);
}
