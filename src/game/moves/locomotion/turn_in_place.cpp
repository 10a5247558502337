#include "game/moves/locomotion/turn_in_place.h"

#include "animation/character/animation_controller.h"
#include "animation/clip_player.h"
#include "core/maths/scalar.h"
#include "game/characters/actor_client.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kFadeOut = 0.1f; // seconds

NameHash FindTurnClip(const ActorClient &character, f32 angle)
{
    const CharacterAnimationController *controller = character.GetAnimationController();
    const PoseClips *clips = controller ? controller->GetCurrentAnimationEntry() : nullptr;
    const u32 size = std::fabs(angle) < 67.5f * kDegree ? 0 : std::fabs(angle) < 135 * kDegree ? 1 : 2;
    return clips && std::isfinite(angle) ? clips->mTurnClips[2 * size + (angle < 0 ? 0 : 1)] : 0;
}

/// Returns false if there is no such clip.
bool TurnInPlace::Start(const ActorClient &character, f32 heading, f32 angle, f32 rate)
{
    mWait = 0;
    mClip.mClip = FindTurnClip(character, angle);
    const AnimationClip *clip = mClip.GetClip();
    mDuration = clip ? clip->mDuration / rate : 0;
    mClip.mDuration = mDuration;
    mClip.mBlendTime = 0.15f;
    mClip.mFadeOutTime = kFadeOut;
    mClip.mCrossFades = true;
    mIsTurning = mDuration > 0 && mClip.Play(character.GetAnimationController()->GetTree(), false);
    mFrom = heading;
    mAngle = angle;
    mElapsed = 0;
    return mIsTurning;
}

f32 TurnInPlace::Update(const ActorClient &character, f32 heading, f32 angle, f32 time)
{
    constexpr f32 kStep = 90 * kDegree;
    constexpr f32 kSmall = 0.6f * kStep, kLarge = 0.9f * kStep, kAbout = 1.5f * kStep;
    constexpr f32 kPatience = 1; // second
    const f32 aside = std::fabs(angle);
    const f32 step = angle < 0 ? -kStep : kStep;
    if (!mIsTurning)
    {
        mWait = aside > kSmall ? mWait + time : 0;
        if (aside > kLarge)
        {
            (aside > kAbout && Start(character, heading, 2 * step)) || Start(character, heading, step);
        }
        else if (mWait > kPatience)
        {
            Start(character, heading, step / 2, aside / kSmall);
        }
    }
    if (!mIsTurning)
    {
        return heading;
    }
    mElapsed += time;
    const f32 part = ClampToUnit(mElapsed / mDuration);
    mIsTurning = part < 1;
    return mFrom + mAngle * part * part * (3 - 2 * part); // eased like the steps of the clip
}

void TurnInPlace::Stop(const ActorClient &character)
{
    const CharacterAnimationController *controller = character.GetAnimationController();
    if (mIsTurning && controller && mClip.IsOn(controller->GetTree()))
    {
        if (AnimationClipPlayer *player = mClip.GetNode())
        {
            SetAnimationNodeStopPosition(*player, std::fmin(player->GetPosition() + kFadeOut / mDuration, 1));
        }
    }
    mIsTurning = false;
    mWait = 0;
}
}
