#pragma once

#include "core/maths/vector.h"
#include "game/characters/character_types.h"
#include "game/moves/player/player_controller.h"

namespace Kovra
{
class ActorClient;

/// The state of the player's character, as the HUD needs it.
struct HUDCharacter
{
    EntityId mId = kNoEntity;
    Vector3 mPosition;
    Vector3 mFacing{0, 0, 1};
    f32 mHealth = 0, mMaximumHealth = 1;
    Posture mPosture = Posture::Stand;
    ViewMode mViewMode = ViewMode::Normal;
    bool mIsOnTurret = false;

    struct Weapon
    {
        bool mExists = false;
        bool mIsFirearm = false;
        const char *mName = "";
        i32 mType = 0;
        u32 mClip = 0, mReserve = 0;
        bool mIsUnlimited = false;
        f32 mSpread = 0;      // radians
        bool mIsUsed = false; // fired, reloaded, drawn
        bool mIsFired = false, mIsReloading = false;
        i32 mScope = -1;                  // -1: none
        bool mIsFirstWeaponEmpty = false; // the rifle has no rounds in reserve

        // Through a scope: where a shot would end.
        bool mHits = false;
        Vector3 mImpact;
        bool mIsImpactHidden = false; // behind something that the bullet flies over
        bool mHasAimAid = true;       // the game shows him mImpact
    } mWeapon;

    struct Item
    {
        bool mExists = false;
        const char *mName = "";
        u32 mCount = 0;
        bool mIsThrown = false, mIsUsed = false;
        f32 mFuseLeft = 0; // seconds; 0: it doesn't burn
    } mItem;

    struct Breath
    {
        bool mExists = false;
        f32 mHeartRate = 0;
        bool mHasBeat = false;
        bool mCanHold = false, mCanFocus = false;
        bool mIsHeld = false, mIsFocused = false;
        f32 mHoldTime = 0;
        f32 mSightWidth = 1, mSightColour = 1; // less while he concentrates
    } mBreath;

    bool mIsWindy = false;
    Vector3 mWind; // metres a second
};

HUDCharacter DescribeCharacter(const ActorClient &character);

/// Returns false if the character is dead or the level has blocked the action.
bool HasControl(const ActorClient &character, PlayerAction action);
/// Returns whether something other than the looker blocks the straight line from the camera to the place.
bool IsPlaceHidden(const Vector3 &place, EntityId looker);
}
