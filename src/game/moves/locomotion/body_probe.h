#pragma once

#include "core/types.h"

namespace Kovra
{
class ActorClient;
class CharacterLocomotion;

/// The nearest dead body ahead, which can be searched once and carried off. Sets the action.
bool ProbeBody(CharacterLocomotion &loco);

/// There is room before him for what he carries. Sets the action.
bool ProbeDropBody(CharacterLocomotion &loco);

/// What the dead has left goes to whoever searches him: rounds for each of his guns. Only once.
void LootCorpse(ActorClient &searcher, EntityId corpse);
}
