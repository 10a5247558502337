#pragma once

// Animates a character's hands handling its weapon. The weapon keeps the state and requests the actions.

#include "core/types.h"

namespace Kovra
{
class CharacterAnimationController;

/// Values are stored.
enum class WeaponAction : u32
{
    ReloadStart = 3,
    Reload = 4,
    ReloadEnd = 5,
    ReloadEmpty = 6,
    Shot = 9,
    LastShot = 10,
    AfterShot = 11,
    None = 19,
};

/// Kept by each weapon for the character that holds it.
struct WeaponAnimationState
{
    u32 mClipNode = 0, mDeltaNode = 0;
    NameHash mLastClip = 0;
    WeaponAction mLastAction = WeaponAction::None;
};

struct WeaponActionClip
{
    NameHash mClip = 0; // 0: none
    NameHash mDelta = 0;
    f32 mFadeIn = 0.2f, mFadeOut = 0.2f; // seconds
    bool mHasOwnFades = false;           // plays during the fade-in, and its fade-out ends with the clip
};
WeaponActionClip GetWeaponActionClip(const CharacterAnimationController &controller, WeaponAction action);

/// position: 0 to 1. Returns the id of the clip's node; 0 without a clip.
u32 PlayWeaponAction(CharacterAnimationController &controller, WeaponAnimationState &state, WeaponAction action,
                     f32 position = 0);
/// WeaponAction::None stands for any action.
bool IsWeaponActionPlaying(const CharacterAnimationController &controller, const WeaponAnimationState &state,
                           WeaponAction action = WeaponAction::None);
/// Returns the duration of the character's clip in seconds; 0 without one.
f32 GetWeaponActionLength(const CharacterAnimationController &controller, WeaponAction action);
}
