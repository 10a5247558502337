#pragma once

// How often bullet cameras start. Each one raises the score that the next shot needs, and a great one lowers the score
// of all shots for a while. Both wear off with game time. The player's setting chooses how strongly.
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
    /// Call it when a bullet camera has started, for a shot of this score.
    void UpdateBulletCamFrequency(f32 score);

    /// Returns the score that a shot needs.
    f32 GetLeastScore() const { return mScore; }
    /// Returns a factor for the next shot's score, up to 1.
    f32 GetBulletCamScoreMultiplier() const;
    /// Returns a bonus for the limits of stages that only good shots have.
    f32 GetChooserBonus() const;

private:
    f32 mScore = 0;
    f32 mDecayTimer = 0; // seconds
    f32 mChanceScale = 1;
    f32 mCooldownElapsed = 0, mCooldown = 0; // seconds
    i32 mSetting = -1;                       // to which the values above belong
};
}
