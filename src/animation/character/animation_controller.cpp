#include "animation/character/animation_controller.h"

#include "animation/character/clip_names.h"
#include "core/maths/heading_smoother.h"
#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/text/format.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
namespace
{
// The layers under the root, and where they stand among each other.
constexpr u32 kLocomotionId = 0x571C179B;
constexpr u32 kOverrideId = 0x97A508EC;
constexpr u32 kActionId = 0xE92425E3;
constexpr u32 kStanceLayerId = 0x7CED99BD;
constexpr u32 kMoodId = 0xE4142E50;
constexpr u32 kMoodPriority = 0x6000;
constexpr u32 kLocomotionPriority = 0x30000;
constexpr u32 kOverridePriority = 0x14000;
constexpr u32 kActionPriority = 0x3000;
constexpr u32 kIdlePosePriority = 0x28000;
constexpr u32 kTemplatePriority = 0x20000; // over standing and going, under what hands do

/// A change without keys. It holds the first place of a layer, so that what is played there has a link and fades.
constexpr u32 kRestPriority = 0x10000;

constexpr u32 kLayerFlags = AnimationNode::Active | AnimationNode::FinishOnlyCovered;
constexpr u32 kStanceLayerFlags =
    AnimationNode::Active | AnimationNode::RemoveWhenFinished | AnimationNode::AutomaticId;
constexpr u32 kOverlayLayerFlags =
    AnimationNode::FullRootTranslation | AnimationNode::FullRootRotation | AnimationNode::FullRootTransform;
constexpr u32 kIdlePoseFlags =
    AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::RemoveOnCommand | AnimationNode::Overlay;

constexpr f32 kAimChangeFade = 0.2f; // seconds
constexpr f32 kCoverFade = 0.2f;
constexpr f32 kIdlePoseTime = 0.5f;

constexpr f32 kStandsStill = 0.2f;       // metres a second
constexpr f32 kTurnsAround = 2.0943951f; // from here on a character stops to turn
constexpr f32 kLeanRate = 3;             // a second
constexpr f32 kLeanFrom = 0.31415927f;   // radians a second: slower turns don't lean

/// How fast the speeds follow each other, in steps a second, from one speed to another.
struct SpeedRates
{
    f32 mRates[kPoseSpeeds][kPoseSpeeds];
};
constexpr SpeedRates kRates = {{{0, 4, 10, 10}, {4, 0, 4, 8}, {4, 4, 0, 1}, {4, 4, 4, 0}}};
constexpr SpeedRates kArmedRates = {{{0, 4, 10, 10}, {4, 0, 4, 8}, {10, 10, 0, 1}, {10, 10, 10, 0}}};
constexpr SpeedRates kTurningRates = {{{0, 4, 4, 4}, {6, 0, 4, 4}, {6, 6, 0, 1}, {6, 6, 6, 0}}};
constexpr SpeedRates kAiRates = {{{0, 2.5f, 2, 2}, {2.5f, 0, 0.5f, 2}, {1.5f, 1.5f, 0, 1}, {4, 4, 4, 0}}};
constexpr SpeedRates kArmedAiRates = {{{0, 2.5f, 2, 2}, {10, 0, 0.5f, 2}, {10, 10, 0, 1}, {10, 10, 10, 0}}};
constexpr SpeedRates kTurningAiRates = {{{0, 4, 4, 4}, {16, 0, 4, 4}, {16, 16, 0, 1}, {16, 16, 16, 0}}};
}

CharacterAnimationController::CharacterAnimationController(ModelInstance &model)
    : mTree(model.GetAnimationTree()), mOwner(model.mOwner), mSets(*this), mAimRig(*this), mIdleVariations(*this),
      mTemplates(mTree), mRandomPhase(RandomUnitFloat())
{
}

CharacterAnimationController::CharacterAnimationController(AnimationTree &tree, EntityId owner)
    : mTree(tree), mOwner(owner), mSets(*this), mAimRig(*this), mIdleVariations(*this), mTemplates(mTree),
      mRandomPhase(RandomUnitFloat())
{
}

CharacterAnimationController::~CharacterAnimationController()
{
    Shutdown();
}

static u32 GetId(const AnimationNode *node)
{
    return node ? node->mId : 0;
}

void CharacterAnimationController::AddLayers()
{
    mLocomotionRoot = GetId(
        AddAnimationBlendNode(mTree, kLocomotionId, kLayerFlags, kLocomotionPriority, new AnimationWeightModifier));
    mOverrideLayer = GetId(AddAnimationBlendNode(
        mTree, kOverrideId, kLayerFlags, kOverridePriority, new ChildEnvelopeModifier(0, 0, false, true, false, true)));
    mActionLayer = GetId(AddAnimationBlendNode(
        mTree, kActionId, kLayerFlags | AnimationNode::SharePose, kActionPriority, new AnimationWeightModifier));
    mMoodLayer = GetId(AddAnimationBlendNode(mTree,
                                             kMoodId,
                                             AnimationNode::Active | AnimationNode::AutomaticId,
                                             kMoodPriority,
                                             new AnimationWeightModifier));
    // The first sets go right under the locomotion, beside this layer, which the first change of stance covers.
    AddAnimationBlendNode(mTree,
                          kStanceLayerId,
                          AnimationNode::Active | AnimationNode::RemoveWhenFinished,
                          kLocomotionPriority,
                          new AnimationWeightModifier,
                          FindBlendNode(mTree, mLocomotionRoot));
    mSets.SetParent(mLocomotionRoot);
}

void CharacterAnimationController::Init()
{
    if (mLocomotionRoot != 0)
    {
        return;
    }
    AddLayers();
    AnimationWeightModifier *link = new AnimationWeightModifier;
    link->mFlags |= AnimationWeightModifier::Layering;
    const u32 rest = PlayClip(AnimationNode::Active | AnimationNode::AutomaticId,
                              kRestPriority,
                              kRestClip,
                              link,
                              FindBlendNode(mTree, mActionLayer));
    if (AnimationClipPlayer *player = FindPlayerNode(rest))
    {
        player->RequestFinish();
    }
    mAimRig.Init();
    ResetHeading();
}

void CharacterAnimationController::Shutdown()
{
    delete mFace;
    mFace = nullptr;
    mAimRig.Shutdown();
    for (u32 *id : {&mLegsFlinch, &mArmsFlinch, &mTorsoFlinch})
    {
        RemoveAnimationNode(*id ? FindBlendNode(mTree, *id) : nullptr);
        *id = 0;
    }
    mIdleVariations.Stop();
    mTemplates.FadeOutAllLayers(0);
    mTemplates.Schedule(kNoTemplate, mTemplateClock);
    for (u32 *id : {&mLocomotionRoot, &mOverrideLayer, &mActionLayer, &mMoodLayer})
    {
        if (AnimationBlendNode *node = *id ? FindBlendNode(mTree, *id) : nullptr)
        {
            RemoveAnimationNode(node);
        }
        *id = 0;
    }
    mSets.Reset();
    mMoveLayer = mActionGroup = mDeathClip = mIdlePoseClip = 0;
    mTransition = {};
}

void CharacterAnimationController::PlayTemplate(u32 animTemplate, f32 elapsed)
{
    mTemplates.mPriority = kTemplatePriority;
    mTemplates.mEndsByTag = true;
    mTemplates.Schedule(animTemplate, mTemplateClock - elapsed);
}

void CharacterAnimationController::Tick(f32 dt)
{
    if (!(dt > 0) || mLocomotionRoot == 0)
    {
        return;
    }
    if (mDeathClip != 0 && mState.mIsAlive && !mState.mIsRagdoll)
    {
        RemoveAnimationNode(FindPlayerNode(mDeathClip)); // it has risen again, and would go on lying
        mDeathClip = 0;
    }
    if (mState.mIsAlive && !mState.mIsRagdoll && !mState.mIsHeld)
    {
        const PoseStance stance = mStance;
        UpdateLocomotion(dt);
        RefreshStanceAnimations();
        RestartActionForStance(stance);
    }
    mAimRig.UpdateAimRig(GetCurrentAnimationEntry(), dt);
    mIdleVariations.Update(dt);
    mTemplateClock += dt;
    mTemplates.Update(mState.mTags, mTemplateClock, dt);
    UpdateFace(dt);
    UpdateSlowDown(dt);
    UpdateIdlePose(dt);
}

/// Makes living characters look where they aim, and blink.
void CharacterAnimationController::UpdateFace(f32 dt)
{
    if (!mFace && mState.mFace != 0 && FindFacialRig(mState.mFace))
    {
        mFace = new FacialAnimation(mTree, mState.mFace, mState.mEntity);
    }
    if (!mFace)
    {
        return;
    }
    const bool isAlive = mState.mIsAlive && !mState.mIsRagdoll;
    if (isAlive && !IsShowingIdleVariation())
    {
        mFace->LookTo(Normalised(ToLocal(mState.mOrientation, mState.mAimDirection)), dt);
    }
    else
    {
        mFace->mBaseEyes = {};
    }
    mFace->mBaseEyes.mLidClose = isAlive ? mBlink.Update(dt) : 1;
    // Lines of dialogue move it, too, and end by themselves.
    if (isAlive && mState.mIsSpeaking)
    {
        mMovesMouth |= mFace->AddEntry(kSpeechFaceClip, true);
    }
    else if (std::exchange(mMovesMouth, false))
    {
        mFace->RemoveEntry(kSpeechFaceClip);
    }
    const f32 distance = mTree.mPlace ? Length3(*mTree.mPlace - gAnimationView.mPosition) : 0;
    mFace->UpdateFacial(dt, distance * 2 * gAnimationView.mHalfFieldOfView);
}

bool CharacterAnimationController::HasDied() const
{
    if (mDeathClip == 0 || mState.mIsAlive)
    {
        return false;
    }
    const AnimationClipPlayer *player = FindPlayerNode(mDeathClip);
    return !player || player->IsFinished() || player->GetPosition() >= mDeathEventTime;
}

void CharacterAnimationController::ResetHeading()
{
    mMoveAngle = 0;
    mSpeedBlend = 0;
    mHeading = GetHeading(mState.mOrientation.GetForward());
    mDirection.SetDirection({0, 0, 1});
}

void CharacterAnimationController::RerollAnimationVariation()
{
    mRandomPhase = RandomUnitFloat();
    mIdlePoseTimer = 0;
}

u32 CharacterAnimationController::AddControllerLayer(f32 fadeIn, bool sync, bool crossFade, bool overlay)
{
    AnimationBlendNode *root = FindBlendNode(mTree, mLocomotionRoot);
    if (!root)
    {
        return 0;
    }
    EnvelopeWeightModifier *link =
        crossFade ? new CrossFadeEnvelopeModifier(fadeIn, 0, sync) : new EnvelopeWeightModifier(fadeIn, 0, sync);
    link->mPlayOnHold = !crossFade;
    const u32 flags = kStanceLayerFlags | (overlay ? kOverlayLayerFlags : 0);
    const AnimationBlendNode *node =
        AddAnimationBlendNode(mTree, kStanceLayerId, flags, kLocomotionPriority, link, root);
    if (node)
    {
        mSets.SetParent(node->mId);
    }
    return GetId(node);
}

u32 CharacterAnimationController::AddMoveLayer(f32 fadeIn, f32 fadeOut)
{
    mMoveLayer = AddControllerLayer(fadeIn, false, true, false);
    mMoveFadeOut = fadeOut;
    return mMoveLayer;
}

PoseAim CharacterAnimationController::GetAimState() const
{
    const CharacterAnimationState &state = mState;
    if (!state.mIsAiDriven)
    {
        return state.mIsAiming ? PoseAim::Aim : PoseAim::Ready;
    }
    if (IsFlinching() && !state.mIsMounted)
    {
        return PoseAim::Neutral;
    }
    if (state.mAlertness == 2)
    {
        return state.mIsAiming ? PoseAim::Aim : PoseAim::Ready;
    }
    if (state.mAlertness == 3)
    {
        return state.mIsAiming || state.mSpeed == PoseSpeed::Idle ? PoseAim::Aim : PoseAim::Ready;
    }
    return state.mIsMounted ? PoseAim::Ready : PoseAim::Neutral;
}

/// Seconds over which a new stance covers the old one.
f32 CharacterAnimationController::GetStanceFade(PoseStance stance) const
{
    if (IsCoverPose(mStance) && IsCoverPose(stance))
    {
        return 0.3f;
    }
    const bool isStanding = mSpeedLow == 0 && mSpeedBlend < 0.5f;
    return mState.mIsAiming || mState.mHasMove || isStanding ? 0.35f : 0.15f;
}

void CharacterAnimationController::RefreshStanceAnimations()
{
    const PoseStance stance = mState.mStance;
    if (IsStanceReplaced())
    {
        mStance = stance;
        return;
    }
    const PoseAim aim = GetAimState();
    const bool hasNewAim = aim != mAim || (mState.mPoseTable != mPoseTable && mPoseTable != 0);
    StanceSets::Request request;
    request.mFade = hasNewAim ? kAimChangeFade : 0;
    if (mMoveLayer != 0)
    {
        AddControllerLayer(mMoveFadeOut, false, true, false);
        mSets.ForgetSets();
        mMoveLayer = 0;
        request.mFade = 0;
        request.mSync = false;
    }
    else if (stance != mStance && mState.mHasMove && (IsCoverPose(stance) || IsCoverPose(mStance)))
    {
        request.mFade = kCoverFade;
    }
    else if (stance != mStance)
    {
        // Also below a move: that has to fade in itself.
        AddControllerLayer(GetStanceFade(stance), true, true, false);
        mSets.ForgetSets();
    }
    else if (mSpeedLow == 0 && mSpeedBlend < 1 && mState.mSpeed != PoseSpeed::Idle)
    {
        request.mSync = false; // a gait begins with its first step
    }
    mStance = stance;
    mAim = aim;
    mPoseTable = mState.mPoseTable;
    request.mLow = LookupPoseEntry(mPoseTable, u32(aim), u32(stance), mSpeedLow);
    request.mHigh = LookupPoseEntry(mPoseTable, u32(aim), u32(stance), mSpeedLow + 1);
    request.mBlend = mSpeedBlend;
    request.mAngle = mMoveAngle;
    request.mHoldsPose = mState.mMoveHoldsPose;
    if (request.mLow && request.mHigh)
    {
        mSets.PlayStanceSets(request);
        if (mTransition.mClip == 0) // a transition's direction is kept for the clips after it
        {
            mSets.PreferGroup(-1);
        }
    }
}

/// Chooses the direction of the legs: along the cover, or as the body moves. Returns true if the character must stop
/// first to turn round.
bool CharacterAnimationController::ChooseDirection(Vector3 &direction, PoseSpeed &target, bool &instant)
{
    using Cover = CharacterAnimationState::Cover;
    const bool isStanding = mSpeedLow == 0 && mSpeedBlend == 0;
    if (mState.mCover == Cover::None || (mState.mCover == Cover::Leaning && !mState.mHasMove))
    {
        instant |= isStanding;
        const bool hasDirection = Dot3(direction, direction) > 0;
        const f32 change = WrapAngle(mMoveAngle - GetHeading(direction));
        if (isStanding || !hasDirection || !mState.mIsSimulatedHere || std::fabs(change) <= kTurnsAround)
        {
            return false;
        }
        direction = mDirection.GetDirection();
        target = PoseSpeed::Idle;
        return true;
    }
    instant = true;
    const f32 side = mState.mCover == Cover::AtRight ? 1 : mState.mCover == Cover::AtLeft ? -1 : 0;
    const bool turns = side != 0 && !isStanding && direction.x * side < 0;
    direction = {turns ? -side : side, 0, 0};
    target = turns ? PoseSpeed::Idle : target;
    return turns;
}

void CharacterAnimationController::UpdateLocomotion(f32 dt)
{
    using Cover = CharacterAnimationState::Cover;
    Vector3 direction = ToLocal(mState.mOrientation, mState.mVelocity);
    direction.y = 0;
    const f32 speed = NormaliseVector3(direction);
    const f32 velocityAngle = GetHeading(direction);
    PoseSpeed target = mState.mSpeed;
    if (speed < kStandsStill)
    {
        direction = {};
        target = PoseSpeed::Idle; // whatever it wants, a wall is in its way
    }
    const PoseSpeed reported = target;
    if (mState.mIsAiDriven && mSlowDownCount > 0 && !IsFlinching())
    {
        target = PoseSpeed(std::max(i32(target) - i32(mSlowDownCount), 0));
    }
    bool instant = IsStanceReplaced();
    const bool reverse = ChooseDirection(direction, target, instant);
    const bool stands = mState.mMoveHoldsSpeed || mState.mCover == Cover::AtLeft || mState.mCover == Cover::AtRight ||
                        mState.mCover == Cover::Emerging;
    target = stands ? PoseSpeed::Idle : target;

    if (Dot3(direction, direction) > 0.001f)
    {
        if (instant)
        {
            mDirection.SetDirection(direction);
        }
        else
        {
            const f32 left = std::fabs(WrapAngle(GetHeading(direction) - mDirection.GetAngle()));
            const f32(&angles)[2] = mState.mTurnAngles;
            const f32 t = ClampToUnit((left - angles[0]) / (angles[1] - angles[0]));
            mDirection.TurnTowards(direction, BlendValue(mState.mTurnRates[0], mState.mTurnRates[1], t));
        }
    }
    mDirection.Advance(dt);
    mMoveAngle = mDirection.GetAngle();
    target = mState.mIsMounted ? std::min(target, PoseSpeed::Slow) : target;
    TryTransitions(target, reported, reverse, velocityAngle);
    ClimbSpeeds(IsStanceReplaced() ? 1e9f : dt, target, reverse); // unseen, it takes no time
    UpdateTurnWeights(dt);
}

/// Changes the speed of the legs step by step, without leaving one out: standing, walking, running, sprinting.
void CharacterAnimationController::ClimbSpeeds(f32 time, PoseSpeed targetSpeed, bool reverse)
{
    const u32 target = u32(targetSpeed);
    const SpeedRates &faster = mState.mIsAiDriven ? (mState.mIsWeaponReady ? kArmedAiRates : kAiRates)
                                                  : (mState.mIsWeaponReady ? kArmedRates : kRates);
    const SpeedRates &slower = reverse ? (mState.mIsAiDriven ? kTurningAiRates : kTurningRates) : faster;
    while (time > 0)
    {
        const bool slowsDown = target < mSpeedLow + 1;
        const f32 left = slowsDown ? mSpeedBlend : 1 - mSpeedBlend;
        const f32 rate = slowsDown ? slower.mRates[mSpeedLow + 1][target] : faster.mRates[mSpeedLow][target];
        if (left > rate * time)
        {
            mSpeedBlend += slowsDown ? -rate * time : rate * time;
            return;
        }
        time -= rate > 0 ? left / rate : 0;
        mSpeedBlend = slowsDown ? 0 : 1;
        if (slowsDown ? target >= mSpeedLow : target <= mSpeedLow + 1)
        {
            return;
        }
        mSpeedLow += slowsDown ? -1 : 1;
        mSpeedBlend = slowsDown ? 1 : 0;
    }
}

/// The body leans into a turn.
void CharacterAnimationController::UpdateTurnWeights(f32 dt)
{
    const f32 heading = GetHeading(mState.mOrientation.GetForward()) + mMoveAngle;
    const f32 turn = WrapAngle(heading - mHeading) / dt;
    const f32 step = kLeanRate * dt;
    mHeading = heading;
    mSets.mTurnRight = ClampToUnit(mSets.mTurnRight + (turn > kLeanFrom ? step : -step));
    mSets.mTurnLeft = ClampToUnit(mSets.mTurnLeft + (turn < -kLeanFrom ? step : -step));
}

void CharacterAnimationController::PlayIdlePose(const PoseClips &clips, AnimationBlendNode *parent, bool varies)
{
    const bool isFree = !mState.mCarriesBody && !mState.mIsCarried && !mState.mIsMounted && mState.mIsSimulatedHere;
    if (!isFree)
    {
        return;
    }
    if (clips.mIdleClip != 0)
    {
        PlayClip(kIdlePoseFlags, kIdlePosePriority, clips.mIdleClip, new AnimationWeightModifier, parent);
    }
    if (varies && clips.mIdlePoseClip != 0)
    {
        mIdlePoseClip = PlayClip(
            kIdlePoseFlags, kIdlePosePriority, clips.mIdlePoseClip, new AnimationWeightModifier, parent, mRandomPhase);
        if (AnimationClipPlayer *player = FindPlayerNode(mIdlePoseClip))
        {
            player->RequestPause();
        }
    }
}

/// Gives each character a slightly different pose, and blends to a new variation without a jump.
void CharacterAnimationController::UpdateIdlePose(f32 dt)
{
    AnimationClipPlayer *player = mIdlePoseClip ? FindPlayerNode(mIdlePoseClip) : nullptr;
    if (mState.mIsWeaponReady)
    {
        mIdlePoseTimer = kIdlePoseTime;
    }
    f32 target = mRandomPhase;
    if (player && player->GetPosition() != target)
    {
        if (mIdlePoseTimer < kIdlePoseTime)
        {
            const f32 part = dt / std::max(dt, kIdlePoseTime - mIdlePoseTimer);
            target = BlendValue(player->GetPosition(), target, part);
        }
        SetAnimationNodePosition(*player, target, true);
    }
    mIdlePoseTimer += mIdlePoseTimer < kIdlePoseTime ? dt : 0;
}

bool CharacterAnimationController::TakeTransition(MovementTransition &outTransition)
{
    outTransition = mTransition;
    mTransition = {};
    return outTransition.mClip != 0;
}

void CharacterAnimationController::TryTransitions(PoseSpeed target, PoseSpeed reported, bool reverse, f32 velocityAngle)
{
    const bool isBlocked = mState.mHasMove || mMoveLayer != 0 || mTransition.mClip != 0;
    const Blueprint *clips = isBlocked ? nullptr : FindBlueprint(kClipSetCategory, GetClipSet(false));
    if (!clips)
    {
        return;
    }
    bool isFound = false;
    const bool turnsWithClip = reverse && !mState.mIsAiDriven && !mState.mIsInMatch; // in a match it would cost time
    for (u32 speed = u32(reported); turnsWithClip && speed > 0 && !isFound; --speed)
    {
        isFound = StartMovementTransition(*clips, PoseSpeed(speed), velocityAngle, false);
    }
    using Cover = CharacterAnimationState::Cover;
    if (mState.mCover == Cover::AtLeft || mState.mCover == Cover::AtRight)
    {
        return;
    }
    const i32 current = i32(mSpeedLow) + (mSpeedBlend >= 0.5f ? 1 : 0);
    for (i32 speed = i32(target); !isFound; speed += speed < current ? 1 : -1)
    {
        isFound = StartMovementTransition(*clips, PoseSpeed(speed), mMoveAngle, speed == current);
        if (speed == current)
        {
            return;
        }
    }
}

bool CharacterAnimationController::StartMovementTransition(const Blueprint &clips, PoseSpeed speed, f32 angle,
                                                           bool sameClass)
{
    const PoseAim aim = GetAimState();
    const PoseTableEntry *entry = LookupPoseEntry(mState.mPoseTable, u32(aim), u32(mState.mStance), u32(speed));
    if (!entry || (mState.mIsAiDriven && (speed != PoseSpeed::Idle || IsFlinching())))
    {
        return false;
    }
    NameHash key = HashNameContinue(HashName("Into"), GetSpeedName(u32(speed)));
    StanceSets::Place place;
    if (entry->mGroupCount > 0)
    {
        StanceSets::Place places[2];
        const u32 count = StanceSets::FindPlaces(*entry, angle, places);
        const i32 current = mSets.GetCurrentGroup(mSpeedBlend >= 0.5f ? 1 : 0);
        if (count == 0)
        {
            return false;
        }
        u32 chosen = count == 2 && places[1].mIsInside ? 1 : 0;
        for (u32 i = 0; sameClass && !places[0].mIsInside && !places[count - 1].mIsInside && i < count; ++i)
        {
            chosen = places[i].mGroup == current ? i : chosen;
        }
        place = places[chosen];
        if (sameClass && place.mGroup == current)
        {
            return false;
        }
        char text[32];
        FormatString(text, sizeof(text), "Region%02dAnim%02d", place.mGroup + 1, place.mItem + 1);
        key = HashNameContinue(key, text);
    }
    else if (sameClass)
    {
        return false;
    }
    NameHash clip =
        mState.mStance == PoseStance::CrouchHigh ? GetBlueprintInt(&clips, HashNameContinue(key, ".High"), 0) : 0;
    clip = clip != 0 ? clip : GetBlueprintInt(&clips, key, 0);
    if (clip == 0)
    {
        return false;
    }
    mTransition = {clip, angle, speed, aim, mState.mStance, place.mGroup, place.mItem};
    mSets.PreferGroup(place.mGroup);
    return true;
}

NameHash CharacterAnimationController::GetClipSet(bool ofDeaths) const
{
    const Blueprint *clips = FindBlueprint(kWeaponClipsCategory, mState.mWeaponClips);
    return GetBlueprintInt(clips, ofDeaths ? WeaponClipKey::kDeathClips : WeaponClipKey::kActionClips, 0);
}
}
