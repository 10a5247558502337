#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
class ActorClient;

/// Plays an effect that belongs to a moment of a clip: dust under a foot, the ground shaking under a heavy one. The
/// attribute is one of the character's blueprint, and names a blueprint of the category "AnimationEvent". Effects far
/// from the camera aren't shown, but can still shake it.
void PlayAnimationEventEffect(NameHash attribute, const ActorClient &character);

/// Plays the effects of footsteps. beginningTags: ClipTags that begin in this frame, of all clips that play on the
/// character.
void PlayStepEffects(const ActorClient &character, u32 beginningTags);

/// Attributes for footsteps in characters' blueprints. Each names a blueprint of the category "AnimationEvent".
namespace StepAttribute
{
inline constexpr NameHash kWalk = HashName("StepEffect.Walk");
inline constexpr NameHash kRun = HashName("StepEffect.Run");
inline constexpr NameHash kFirst = HashName("StepEffect.First");
inline constexpr NameHash kSecond = HashName("StepEffect.Second");
}

/// An animation set for all characters that leap: shown where they land.
inline constexpr NameHash kLandingSet = 0x27DD40AA;

/// Attributes of an "AnimationEvent".
namespace AnimationEventAttribute
{
inline constexpr NameHash kLocator = 0xBF8C943A;      // of the model; 0: where the character is
inline constexpr NameHash kEffect = 0xC4F3622D;       // particles
inline constexpr NameHash kGroundImpact = 0xA3D05343; // on the ground below
inline constexpr NameHash kNeedsGround = 0xEF6D77D2;  // nothing happens in the air; false
inline constexpr NameHash kShake = 0x06854F06;        // of the camera
}
}
