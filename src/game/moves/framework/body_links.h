#pragma once

// Who holds whom. Each end of it is told apart, in both halves of a character; KeepBodyLinks sees to it that nobody is
// left held or without his weapon when the other one, or a move, has gone.
//
// Main thread.

#include "game/characters/character_types.h"

namespace Kovra
{
class ActorClient;
struct LocomotionMoveRequest;

/// Whose body the character handles; kNoEntity: nobody's.
void SetBodyPartner(ActorClient &bearer, EntityId body);
/// It lies on his shoulder.
void SetCarryingBody(ActorClient &bearer, bool carries);
/// Who has the body; kNoEntity: nobody.
void SetCarrier(ActorClient &body, EntityId bearer);
void SetBodyState(ActorClient &body, BodyState state);

/// The bearer lets go. The body falls from where it is.
void ReleaseCarriedBody(ActorClient &bearer);
/// Nobody has it any more: it is a ragdoll again.
void LetBodyFall(ActorClient &body);

/// Starts the other half of a move of two, on this machine; each machine does so for itself. False when the other one
/// is gone or can't.
bool StartPartnerMove(const ActorClient &character, EntityId partner, const LocomotionMoveRequest &request);

/// Each frame, for each character.
void KeepBodyLinks(ActorClient &character);
}
