#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
class ActorClient;

/// Something that belongs to a moment of a clip: dust under a foot, the ground that shakes under a heavy one. The
/// attribute is one of the character's blueprint, and names a blueprint of the category "AnimationEvent". What isn't
/// near the camera isn't shown, but can still shake it.
void PlayAnimationEventEffect(NameHash attribute, const ActorClient &character);

/// What belongs to his steps. beginningTags: ClipTag, of all clips that play on him, in the frame in which they begin.
void PlayStepEffects(const ActorClient &character, u32 beginningTags);

/// Attributes of characters' blueprints for steps. Each names what all blueprints of characters may have.
namespace StepAttribute
{
inline constexpr NameHash kWalk = HashName("StepEffect.Walk");
inline constexpr NameHash kRun = HashName("StepEffect.Run");
inline constexpr NameHash kFirst = HashName("StepEffect.First");
inline constexpr NameHash kSecond = HashName("StepEffect.Second");
}

/// An animation set, for all who leap: shown where they come down.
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
