#pragma once

// The glass of a telescopic sight flashes when somebody aims it at the player: brighter the better he aims.

#include "core/types.h"

namespace Kovra
{
class ActorClient;

// Of an enemy's blueprint, floats.
inline constexpr NameHash kGlintInterval = 0xBFA5EBBB; // seconds
inline constexpr NameHash kGlintFacing = 0x7A712C05;   // degrees: who looks farther away sees nothing

/// 0: it can't be seen. cosine: between his aim and the way to the player.
f32 GetGlintBrightness(f32 cosine);

/// Host: who is about to shoot gives himself away on all machines. False: he has no such sight, or none flashes in this
/// game.
bool AnnounceShot(const ActorClient &shooter);
/// Each machine, to its own player.
void ShowAnnouncedShot(const ActorClient &shooter);

/// An update of each frame, for all who aim at the player of this machine.
void UpdateScopeGlints();
/// A level begins: nobody has flashed yet.
void ForgetScopeGlints();
/// Start-up: console names.
void StartScopeGlints();
}
