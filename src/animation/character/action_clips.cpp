#include "animation/character/action_clips.h"

#include "animation/character/animation_controller.h"
#include "animation/character/clip_names.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
namespace
{
constexpr u32 kActionPriority = 0x10000;
constexpr NameHash kActionGroupId = HashName("WeaponActionsGroup");
constexpr u32 kGroupFlags = AnimationNode::Active | AnimationNode::RemoveWhenFinished;
constexpr f32 kResumeFade = 0.1f; // seconds, of an action that goes on in the middle
constexpr f32 kStopFade = 0.1f;

constexpr u32 kDeathPriority = 256;
constexpr u32 kDeathFlags = AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::RootTranslation |
                            AnimationNode::RootRotation | AnimationNode::RootTransform;
constexpr f32 kDeathFade = 0.2f;
}

NameHash CharacterAnimationController::FindStanceClip(const Blueprint *blueprint, NameHash key) const
{
    const u32 stance = u32(mState.mStance);
    const NameHash special =
        stance == 0
            ? 0
            : GetBlueprintInt(blueprint, HashNameContinue(HashNameContinue(key, "."), GetStanceName(stance)), 0);
    return special != 0 ? special : GetBlueprintInt(blueprint, key, 0);
}

u32 CharacterAnimationController::PlayClip(u32 flags, u32 priority, NameHash clip, AnimationWeightModifier *link,
                                           AnimationBlendNode *parent, f32 position)
{
    AnimationClipPlayer *player = AddAnimationPlayerAutoId(mTree, flags, priority, clip, link, parent);
    if (!player)
    {
        return 0;
    }
    if (!player->GetClip())
    {
        RemoveAnimationNode(player);
        return 0;
    }
    if (mFace)
    {
        mFace->AddEntry(clip, false); // the face has one of the same name, perhaps
    }
    SetAnimationNodePosition(*player, position);
    player->RequestPlay();
    return player->mId;
}

AnimationWeightModifier *CharacterAnimationController::MakeActionLink(const ActionClip &action) const
{
    const f32 fadeOut = action.mKeepsPose ? 0 : action.mFadeOut;
    EnvelopeWeightModifier *link;
    if (action.mPlaysAtOnce != action.mFadesAtEnd)
    {
        link =
            new ChildEnvelopeModifier(action.mFadeIn, fadeOut, false, action.mPlaysAtOnce, action.mFadesAtEnd, false);
    }
    else
    {
        link = action.mPlaysAtOnce ? new CrossFadeEnvelopeModifier(action.mFadeIn, fadeOut)
                                   : new EnvelopeWeightModifier(action.mFadeIn, fadeOut);
    }
    link->mFlags |= AnimationWeightModifier::Layering;
    link->mPlayOnHold = !action.mPlaysAtOnce;
    return link;
}

/// Returns the running group if the action can join it. Otherwise creates a new one that fades in over it.
AnimationBlendNode *CharacterAnimationController::GetActionGroup(const ActionClip &action)
{
    AnimationBlendNode *group = mActionGroup ? FindBlendNode(mTree, mActionGroup) : nullptr;
    if (group && action.mPosition <= 0 && !action.mRestart && mActionGroupTable == mPoseTable)
    {
        return group;
    }
    ChildEnvelopeModifier *link = new ChildEnvelopeModifier(action.mPosition > 0 ? kResumeFade : action.mFadeIn,
                                                            action.mFadeOut,
                                                            false,
                                                            action.mPlaysAtOnce,
                                                            action.mFadesAtEnd,
                                                            false);
    link->mPlayOnHold = !action.mPlaysAtOnce;
    group = AddAnimationBlendNode(mTree,
                                  kActionGroupId,
                                  kGroupFlags | AnimationNode::AutomaticId,
                                  kActionPriority,
                                  link,
                                  FindBlendNode(mTree, mActionLayer));
    mActionGroup = group ? group->mId : 0;
    mActionGroupTable = mPoseTable;
    return group;
}

u32 CharacterAnimationController::PlayAction(const ActionClip &action, u32 *outDeltaNode)
{
    if (outDeltaNode)
    {
        *outDeltaNode = 0;
    }
    // Before the group is made: without a clip it would only fade nothing.
    if (!FindAnimationClip(action.mClip))
    {
        return 0;
    }
    AnimationBlendNode *parent = action.mIsOverride ? FindBlendNode(mTree, mOverrideLayer) : GetActionGroup(action);
    if (!parent)
    {
        return 0;
    }
    if (ChildEnvelopeModifier *link = parent->mOwnLink ? parent->mOwnLink->AsChildEnvelope() : nullptr)
    {
        link->mPlayOnFadeIn = action.mPlaysAtOnce;
        link->mWaitForEnding = action.mFadesAtEnd;
        link->mPlayOnHold = !action.mPlaysAtOnce;
        SetEnvelopeTimes(*link, action.mFadeIn, action.mFadeOut);
    }
    const auto play = [&](NameHash clip, u32 flags)
    {
        const u32 id =
            PlayClip(action.mFlags | flags, kActionPriority, clip, MakeActionLink(action), parent, action.mPosition);
        AnimationClipPlayer *player = action.mPlaysAtOnce ? nullptr : FindPlayerNode(id);
        if (player)
        {
            player->RequestPause(); // its link plays it
        }
        return id;
    };
    const u32 node = play(action.mClip, 0);
    if (action.mDelta != 0 && outDeltaNode)
    {
        *outDeltaNode = play(action.mDelta, AnimationNode::Overlay);
    }
    else if (action.mDelta != 0)
    {
        play(action.mDelta, AnimationNode::Overlay);
    }
    return node;
}

void CharacterAnimationController::StopActionGroup()
{
    AnimationBlendNode *group = mActionGroup ? FindBlendNode(mTree, mActionGroup) : nullptr;
    if (!group)
    {
        return;
    }
    group->Command(AnimationCommand::Finish);
    if (group->mOwnLink && group->mOwnLink->IsEnvelope())
    {
        EnvelopeWeightModifier &link = static_cast<EnvelopeWeightModifier &>(*group->mOwnLink);
        SetEnvelopeTimes(link, link.mFadeInTime, kStopFade);
    }
}

bool CharacterAnimationController::CanAct() const
{
    return mState.mIsAlive && mLocomotionRoot != 0;
}

bool CharacterAnimationController::PlayActionA(NameHash clip)
{
    if (!CanAct())
    {
        return false;
    }
    if (clip != 0)
    {
        ActionClip action{.mClip = clip};
        action.mFadesAtEnd = true;
        PlayAction(action);
    }
    return true;
}

/// Continues an action, such as a reload, with the clip of the new stance. Actions without one end as they began.
void CharacterAnimationController::RestartActionForStance(PoseStance oldStance)
{
    WeaponAnimationState *weapon = mState.mWeaponAnimation;
    const AnimationClipPlayer *player = weapon && weapon->mClipNode ? FindPlayerNode(weapon->mClipNode) : nullptr;
    if (mState.mStance == oldStance || !player || player->IsFinished())
    {
        return;
    }
    const NameHash clip = GetWeaponActionClip(*this, weapon->mLastAction).mClip;
    if (clip == 0 || clip == player->GetClipId())
    {
        return;
    }
    const f32 position = player->GetPosition();
    StopActionGroup();
    PlayWeaponAction(*this, *weapon, weapon->mLastAction, position);
}

bool CharacterAnimationController::PlayDeathClip(NameHash clip)
{
    if (clip == 0)
    {
        return true;
    }
    const u32 id = PlayClip(kDeathFlags, kDeathPriority, clip, new CrossFadeEnvelopeModifier(kDeathFade), nullptr);
    AnimationClipPlayer *player = FindPlayerNode(id);
    if (!player)
    {
        return false;
    }
    mDeathEventTime = 1;
    for (const TagRange &range : player->GetClip()->mTagRanges)
    {
        if (range.mTags & ClipTag::Decided)
        {
            mDeathEventTime = range.mStart;
            break;
        }
    }
    mDeathClip = id;
    return true;
}

static NameHash GetWeaponActionKey(WeaponAction action)
{
    switch (action)
    {
    case WeaponAction::ReloadStart:
        return WeaponClipKey::kReloadStart;
    case WeaponAction::Reload:
        return WeaponClipKey::kReload;
    case WeaponAction::ReloadEnd:
        return WeaponClipKey::kReloadEnd;
    case WeaponAction::ReloadEmpty:
        return WeaponClipKey::kReloadEmpty;
    case WeaponAction::Shot:
        return WeaponClipKey::kShot;
    case WeaponAction::LastShot:
        return WeaponClipKey::kLastShot;
    case WeaponAction::AfterShot:
        return WeaponClipKey::kAfterShot;
    case WeaponAction::None:
        break;
    }
    return 0;
}

WeaponActionClip GetWeaponActionClip(const CharacterAnimationController &controller, WeaponAction action)
{
    const Blueprint *clips = FindBlueprint(kWeaponClipsCategory, controller.mState.mWeaponClips);
    const NameHash key = GetWeaponActionKey(action);
    WeaponActionClip result;
    result.mClip = key != 0 ? controller.FindStanceClip(clips, key) : 0;
    result.mDelta = result.mClip != 0 ? controller.FindStanceClip(clips, HashNameContinue(key, ".Delta")) : 0;
    switch (action)
    {
    case WeaponAction::ReloadStart:
        result.mFadeOut = 0;
        break;
    case WeaponAction::ReloadEnd:
        result.mFadeIn = 0;
        result.mHasOwnFades = true;
        break;
    case WeaponAction::Reload:
    case WeaponAction::ReloadEmpty:
    {
        // The clips around it have the fades.
        const bool hasStart = controller.FindStanceClip(clips, WeaponClipKey::kReloadStart) != 0;
        const bool hasEnd = controller.FindStanceClip(clips, WeaponClipKey::kReloadEnd) != 0;
        result.mFadeIn = hasStart ? 0 : 0.2f;
        result.mFadeOut = hasEnd ? 0 : 0.2f;
        result.mHasOwnFades = !hasStart && !hasEnd;
        break;
    }
    case WeaponAction::Shot:
    case WeaponAction::LastShot:
        result.mFadeIn = 0.05f;
        result.mFadeOut = 0.1f;
        result.mHasOwnFades = true;
        break;
    default:
        result.mHasOwnFades = true;
        break;
    }
    if (result.mClip == 0 && action == WeaponAction::ReloadEmpty)
    {
        return GetWeaponActionClip(controller, WeaponAction::Reload);
    }
    if (result.mClip == 0 && action == WeaponAction::LastShot)
    {
        return GetWeaponActionClip(controller, WeaponAction::Shot);
    }
    return result;
}

u32 PlayWeaponAction(CharacterAnimationController &controller, WeaponAnimationState &state, WeaponAction action,
                     f32 position)
{
    const WeaponActionClip clip = GetWeaponActionClip(controller, action);
    if (clip.mClip == 0)
    {
        return 0;
    }
    ActionClip play{.mClip = clip.mClip, .mDelta = clip.mDelta, .mFadeIn = clip.mFadeIn, .mFadeOut = clip.mFadeOut};
    play.mIsOverride = action == WeaponAction::Shot || action == WeaponAction::LastShot;
    play.mPlaysAtOnce = play.mFadesAtEnd = clip.mHasOwnFades;
    play.mPosition = position;
    if (action != state.mLastAction && IsWeaponActionPlaying(controller, state, state.mLastAction))
    {
        controller.StopActionGroup();
        play.mRestart = true;
    }
    state.mLastClip = clip.mClip;
    state.mLastAction = action;
    state.mClipNode = controller.PlayAction(play, &state.mDeltaNode);
    return state.mClipNode;
}

bool IsWeaponActionPlaying(const CharacterAnimationController &controller, const WeaponAnimationState &state,
                           WeaponAction action)
{
    const AnimationClipPlayer *player =
        state.mClipNode ? FindAnimationNode(controller.GetTree(), state.mClipNode) : nullptr;
    return player && !player->IsFinished() &&
           (action == WeaponAction::None || player->GetClipId() == GetWeaponActionClip(controller, action).mClip);
}

f32 GetWeaponActionLength(const CharacterAnimationController &controller, WeaponAction action)
{
    const AnimationClip *clip = FindAnimationClip(GetWeaponActionClip(controller, action).mClip);
    return clip ? clip->mDuration : 0;
}
}
