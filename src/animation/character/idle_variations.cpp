#include "animation/character/idle_variations.h"

#include "animation/character/animation_controller.h"
#include "animation/character/clip_names.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kPatience = 3, kAiPatience = 0.5f; // seconds
static constexpr f32 kStopFade = 0.1f;
static constexpr f32 kLooksAhead = 0.9f; // cosine: a player's body follows his look beyond that
static constexpr f32 kMoodTime = 10;     // seconds between two movements
static constexpr u32 kMoodPriority = 0x6000;

IdleVariationPlayer::IdleVariationPlayer(CharacterAnimationController &controller)
    : mController(controller), mPlayer(controller.GetTree())
{
}

void IdleVariationPlayer::Stop()
{
    mPlayer.FadeOutAllLayers(0);
    mPlayer.Schedule(kNoTemplate, mClock);
    mMoodClip = 0;
    mMood = ~0u;
}

bool IdleVariationPlayer::MayIdle() const
{
    const CharacterAnimationState &state = mController.mState;
    const bool looksAside = !state.mIsAiDriven && state.mHasWeapon &&
                            Dot3(state.mAimDirection, state.mOrientation.GetForward()) < kLooksAhead;
    return !looksAside && state.mIsAlive && !state.mHasMove && !state.mIsAiming && state.mSpeed == PoseSpeed::Idle &&
           (!state.mHasWeapon || state.mIsWeaponReady) && !state.mIsItemBusy && !mController.IsFlinching() &&
           !mController.IsPlayingTemplate();
}

void IdleVariationPlayer::Update(f32 dt)
{
    const CharacterAnimationState &state = mController.mState;
    mClock += dt;
    const bool hasNewTags = !(mTags == state.mTags);
    mTags = state.mTags;
    mIdleTime = MayIdle() && !hasNewTags ? mIdleTime + dt : 0;

    const PoseClips *entry = mController.GetCurrentAnimationEntry();
    const u32 wanted = entry ? entry->mIdleTemplate : kNoTemplate;
    const u32 choice = mIdleTime >= (state.mIsAiDriven ? kAiPatience : kPatience) ? wanted : kNoTemplate;
    if (choice != mTemplate)
    {
        if (choice == kNoTemplate)
        {
            mPlayer.FadeOutAllLayers(kStopFade);
        }
        else
        {
            mController.RerollAnimationVariation();
        }
        mTemplate = choice;
        mPlayer.Schedule(choice, mClock);
    }
    mPlayer.Update(mTags, mClock, dt);
    UpdateMood(dt);
}

void IdleVariationPlayer::UpdateMood(f32 dt)
{
    const CharacterAnimationState &state = mController.mState;
    if (state.mMoodClips == 0 || !state.mIsAlive)
    {
        return;
    }
    constexpr u32 kStartled = 2, kFighting = 3;
    u32 mood = std::min(state.mAlertness, kFighting);
    AnimationClipPlayer *old = mMoodClip ? FindAnimationNode(mController.GetTree(), mMoodClip) : nullptr;
    const bool hasStartled = mMood == kStartled && (!old || old->IsFinished());
    if (mood == kStartled && (mMood == kFighting || hasStartled))
    {
        mood = kFighting; // until he calms down
    }
    mMoodTime -= dt;
    if (mood == mMood && (mMoodTime > 0 || mood == kStartled))
    {
        return;
    }
    constexpr const char *kKeys[] = {"Calm", "Suspicious", "Startled", "Fighting"};
    const NameHash clip = ChooseClipVersion(FindBlueprint(kClipSetCategory, state.mMoodClips), HashName(kKeys[mood]));
    if (clip != 0)
    {
        EnvelopeWeightModifier *link = new EnvelopeWeightModifier(0.2f);
        link->mPlayOnHold = true;
        const u32 flags = AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::RemoveOnCommand |
                          (mood == kStartled ? 0 : u32(AnimationNode::Loop));
        mMoodClip = mController.PlayClip(flags, kMoodPriority, clip, link, mController.GetMoodLayer());
        if (old && old->mOwnLink)
        {
            ReplaceAnimationNodeLink(*old, new TimedFadeOutModifier(0.2f, old->mOwnLink->GetFullWeight()));
        }
    }
    mMoodTime = kMoodTime;
    mMood = mood;
}
}
