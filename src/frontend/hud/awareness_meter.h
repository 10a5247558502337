#pragma once

// Shows which enemies are about to notice the player, have seen him, or have lost him again. Each enemy has an
// indicator, which points at him (hud_drawing.h).
//
//     meter.FollowEnemy(id, place, doubt); // each frame, for all enemies that know something of him
//     meter.UpdateIndicators(seconds);
//
// Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
struct AwarenessIndicator
{
    enum class State : u8
    {
        Watching, // he isn't sure of what he sees
        Sees,
        Lost,
    };

    EntityId mEnemy = kNoEntity;
    Vector3 mPlace; // of the enemy
    State mState = State::Watching;
    f32 mDoubt = 1;   // 1: he has just noticed something; 0: he is sure; above 1: he knows of nobody
    f32 mFadeIn = 0;  // 0 to 1
    f32 mFadeOut = 0; // 0 to 1, since he has lost the player
    f32 mVision = 0;  // 0 to 1: how much of it he has seen
};

class AwarenessMeter
{
public:
    void ClearAwarenessMeter() { mCount = 0; }
    /// Updates an enemy, who is shown once his doubt is down to warningDoubt.
    void FollowEnemy(EntityId enemy, const Vector3 &place, f32 doubt, f32 warningDoubt = 1);
    /// Removes an enemy who is dead or downed: he neither sees the player nor has lost him.
    void ForgetEnemy(EntityId enemy);
    /// Enemies for whom FollowEnemy wasn't called since the last update count as knowing of nobody.
    void UpdateIndicators(f32 seconds);
    Span<const AwarenessIndicator> Get() const { return {mIndicators, mCount}; }

private:
    static constexpr u32 kCapacity = 16;

    AwarenessIndicator *FindAwarenessIndicator(EntityId enemy);
    AwarenessIndicator *CreateAwarenessIndicator(EntityId enemy);

    AwarenessIndicator mIndicators[kCapacity];
    u32 mCount = 0;
};
AwarenessMeter &GetAwarenessMeter();

/// Command of the pages that show the meter: updates it, each frame.
bool UpdateAwarenessMeter();
}
