#pragma once

#include "core/types.h"

namespace Kovra
{
class ActorClient;
class CharacterLocomotion;

/// Finds the nearest dead body ahead, which can be searched once and carried off. Sets the action.
bool ProbeBody(CharacterLocomotion &loco);

/// Returns true if there is room before him for the body that he carries. Sets the action.
bool ProbeDropBody(CharacterLocomotion &loco);

/// Gives the searcher what a dead body has left: rounds for each of his guns. Works only once.
void LootCorpse(ActorClient &searcher, EntityId corpse);
}
