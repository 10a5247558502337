#pragma once

#include "animation/template_player.h"

namespace Kovra
{
class CharacterAnimationController;

/// What somebody does who has nothing to do. After a while of standing about, his idle template; and all the time the
/// small movements of his mood.
class IdleVariationPlayer
{
public:
    explicit IdleVariationPlayer(CharacterAnimationController &controller);

    void Update(f32 dt);
    void Stop();
    /// The template plays.
    bool IsShowingIdleVariation() const { return mPlayer.IsPlaying(); }

private:
    bool MayIdle() const;
    void UpdateMood(f32 dt);

    CharacterAnimationController &mController;
    TemplateLayerPlayer mPlayer;
    TagList mTags;
    f32 mClock = 0;    // seconds, of its own
    f32 mIdleTime = 0; // for which it has stood about
    u32 mTemplate = kNoTemplate;

    u32 mMood = ~0u;
    f32 mMoodTime = 0; // until the next movement
    u32 mMoodClip = 0;
};
}
