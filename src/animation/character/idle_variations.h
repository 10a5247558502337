#pragma once

#include "animation/template_player.h"

namespace Kovra
{
class CharacterAnimationController;

/// Animates characters that have nothing to do. Plays their idle template after they have stood still for a while, and
/// the small movements of their mood all the time.
class IdleVariationPlayer
{
public:
    explicit IdleVariationPlayer(CharacterAnimationController &controller);

    void Update(f32 dt);
    void Stop();
    /// True while the idle template plays.
    bool IsShowingIdleVariation() const { return mPlayer.IsPlaying(); }

private:
    bool MayIdle() const;
    void UpdateMood(f32 dt);

    CharacterAnimationController &mController;
    TemplateLayerPlayer mPlayer;
    TagList mTags;
    f32 mClock = 0;    // seconds
    f32 mIdleTime = 0; // seconds spent standing still
    u32 mTemplate = kNoTemplate;

    u32 mMood = ~0u;
    f32 mMoodTime = 0; // seconds until the next movement
    u32 mMoodClip = 0;
};
}
