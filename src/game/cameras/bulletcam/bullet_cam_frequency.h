#pragma once

// How often bullet cameras come. Each one that starts raises what the next shot must be worth, and a great one makes
// all shots worth less for a while. Both wear off with game time. The player's setting chooses how strongly.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// The player's setting (control_options.h) in steps: 0 never, 1 rarely to 4 always.
i32 GetBulletCamSetting();

class BulletCamFrequency
{
public:
    /// Each frame, in seconds of game time.
    void Update(f32 time);
    /// One has started, for a shot of this score.
    void UpdateBulletCamFrequency(f32 score);

    /// What a shot must be worth.
    f32 GetLeastScore() const { return mScore; }
    /// Of the next shot's score, up to 1.
    f32 GetBulletCamScoreMultiplier() const;
    /// Added to the limits of stages that only good shots have.
    f32 GetChooserBonus() const;

private:
    f32 mScore = 0;
    f32 mDecayTimer = 0; // seconds
    f32 mChanceScale = 1;
    f32 mCooldownElapsed = 0, mCooldown = 0; // seconds
    i32 mSetting = -1;                       // that all this belongs to
};
}
