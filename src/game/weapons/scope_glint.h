#pragma once

// The glass of a telescopic sight flashes when an enemy aims it at the player: the better his aim, the brighter.

#include "core/types.h"

namespace Kovra
{
class ActorClient;

// Attributes of an enemy's blueprint, floats.
inline constexpr NameHash kGlintInterval = 0xBFA5EBBB; // seconds
inline constexpr NameHash kGlintFacing = 0x7A712C05;   // degrees: players who look farther away see nothing

/// Returns 0 if invisible. cosine: of the angle between the shooter's aim and the direction to the player.
f32 GetGlintBrightness(f32 cosine);

/// Host: shows on all machines that a character is about to shoot. Returns false if he has no such sight, or if none
/// flashes in this game.
bool AnnounceShot(const ActorClient &shooter);
/// Each machine: shows the flash to its own player.
void ShowAnnouncedShot(const ActorClient &shooter);

/// An update task, each frame: flashes of all who aim at this machine's player.
void UpdateScopeGlints();
/// Call it when a level begins.
void ForgetScopeGlints();
/// Start-up: console names.
void StartScopeGlints();
}
