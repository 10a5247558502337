#pragma once

#include "frontend/hud/hit_indicators.h"
#include "frontend/hud/hud_character.h"

namespace Kovra
{
/// Input for a frame of the HUD. Times in seconds.
struct HUDFrame
{
    f32 mTime = 0;            // game time, 0 while it is paused
    f32 mGameTime = 0;        // sum of mTime
    bool mIsPlaying = true;   // the level has begun and can be seen
    bool mIsPageOpen[2] = {}; // of the scope and of binoculars
    f32 mAspect = 16.0f / 9;
};

/// The HUD of one character, for as long as this machine's player plays him. It writes gHUD.
class PlayerHUD
{
public:
    /// Resets what the previous HUD has left.
    explicit PlayerHUD(EntityId owner);
    ~PlayerHUD();
    PlayerHUD(const PlayerHUD &) = delete;
    PlayerHUD &operator=(const PlayerHUD &) = delete;

    void UpdatePlayerHUD(const HUDCharacter &character, const HUDFrame &frame);

    /// `place`: where the attacker stands.
    void AddHitIndicator(EntityId attacker, const Vector3 &place);
    /// Call when a bullet has passed close by.
    void TriggerNearMiss();
    /// Shows that there is no room for this posture.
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

/// Returns null while the player has no character.
PlayerHUD *GetPlayerHUD();
}
