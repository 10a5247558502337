#pragma once

#include "frontend/hud/hit_indicators.h"
#include "frontend/hud/hud_character.h"

namespace Kovra
{
/// The world around a frame of the HUD. Times in seconds.
struct HUDFrame
{
    f32 mTime = 0;            // of the game, none while it is paused
    f32 mGameTime = 0;        // sum of them
    bool mIsPlaying = true;   // the level has begun and can be seen
    bool mIsPageOpen[2] = {}; // of the scope and of binoculars
    f32 mAspect = 16.0f / 9;
};

/// The HUD of one character, from when this machine's player plays it until he doesn't. It writes gHUD.
class PlayerHUD
{
public:
    /// What the HUD before has left is reset.
    explicit PlayerHUD(EntityId owner);
    ~PlayerHUD();
    PlayerHUD(const PlayerHUD &) = delete;
    PlayerHUD &operator=(const PlayerHUD &) = delete;

    void UpdatePlayerHUD(const HUDCharacter &character, const HUDFrame &frame);

    /// `place`: where the attacker stands.
    void AddHitIndicator(EntityId attacker, const Vector3 &place);
    /// A bullet has passed close by.
    void TriggerNearMiss();
    /// There is no room for this posture.
    void ShowNoStanceChangeHint(Posture posture);
    void RestartWeaponTimer() { mWeaponTimer = 0; }

    EntityId GetOwnerId() const { return mOwner; }
    const HUDCharacter &GetCharacter() const { return mCharacter; }
    const HitIndicatorList &GetHits() const { return mHits; }

private:
    void UpdateFadeIn(const HUDFrame &frame);
    void UpdateReticuleState(f32 aspect);
    void UpdateThrowableIndicator();
    void UpdateHeartRateDisplay(const HUDFrame &frame);
    void UpdateWindMeter();
    void UpdateHits(f32 seconds);
    void UpdateBulletDropMarker();
    void UpdateWeapon();
    void UpdateWeaponsDisplay(f32 seconds);
    void UpdateItem();
    void UpdateStance(f32 seconds);
    void OfferReload();

    const EntityId mOwner;
    HUDCharacter mCharacter; // of this frame
    HitIndicatorList mHits;
    f32 mShownTime = 0;
    f32 mFadeInTime = 0;
    f32 mWeaponTimer = 0;
    f32 mHitTimeLeft = 0;
    f32 mNearMissLeft = 0;
    f32 mStanceHintLeft = 0;
    i32 mLastHeartRate = 0;
    const char *mLastItem = nullptr;
    bool mIsHeartBlinking = false;
};

/// Null while the player has no character.
PlayerHUD *GetPlayerHUD();
}
