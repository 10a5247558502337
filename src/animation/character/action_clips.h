#pragma once

// What a character's hands do with its weapon. The weapon keeps the state and asks for the action.

#include "core/types.h"

namespace Kovra
{
class CharacterAnimationController;

/// Stored numbers.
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
    bool mHasOwnFades = false;           // it plays from the first frame, and its fade ends with it
};
WeaponActionClip GetWeaponActionClip(const CharacterAnimationController &controller, WeaponAction action);

/// position: 0 to 1. Returns the clip's node, 0 without a clip.
u32 PlayWeaponAction(CharacterAnimationController &controller, WeaponAnimationState &state, WeaponAction action,
                     f32 position = 0);
/// WeaponAction::None: any.
bool IsWeaponActionPlaying(const CharacterAnimationController &controller, const WeaponAnimationState &state,
                           WeaponAction action = WeaponAction::None);
/// Seconds that it takes with the clip that the character has. 0 without one.
f32 GetWeaponActionLength(const CharacterAnimationController &controller, WeaponAction action);
}
