#pragma once

// Links between characters who hold each other. Each end is set on its own, in both halves of a character.
// KeepBodyLinks makes sure that nobody is left held, or without his weapon, when the other one or a move has gone.
//
// Main thread.

#include "game/characters/character_types.h"

namespace Kovra
{
class ActorClient;
struct LocomotionMoveRequest;

/// body: the one that the character handles; kNoEntity for none.
void SetBodyPartner(ActorClient &bearer, EntityId body);
/// Sets whether he has the body on his shoulder.
void SetCarryingBody(ActorClient &bearer, bool carries);
/// bearer: the character who has the body; kNoEntity for none.
void SetCarrier(ActorClient &body, EntityId bearer);
void SetBodyState(ActorClient &body, BodyState state);

/// Makes the bearer let go. The body falls from where it is.
void ReleaseCarriedBody(ActorClient &bearer);
/// Makes a body a ragdoll again when nobody has it any more.
void LetBodyFall(ActorClient &body);

/// Starts the partner's half of a move for two, on this machine; each machine does so for itself. Returns false if the
/// partner is gone or can't.
bool StartPartnerMove(const ActorClient &character, EntityId partner, const LocomotionMoveRequest &request);

/// Each frame, for each character.
void KeepBodyLinks(ActorClient &character);
}
