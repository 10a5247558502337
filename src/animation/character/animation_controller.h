#pragma once

// Turns what a character does into clips: how it stands and goes, what its hands do, where it aims, how it takes a hit
// and dies. One for each character, made and driven by its client half:
//
//     CharacterAnimationController controller(model);
//     controller.mState.mPoseTable = ...;
//     controller.Init();
//     ... each frame:
//     controller.mState.mSpeed = ...;
//     controller.Tick(gFrameTimer.mScaledFrameTime);
//     if (controller.TakeTransition(transition)) ... // a move that leads over
//     if (controller.HasDied()) ...                  // from here on he falls by himself: the ragdoll's turn
//     model.GetModelPose();
//
// A CharacterRig beside it keeps the feet on the ground.
//
// The tree's root has these layers, in the order in which they are sampled:
//
//     locomotion          stance layers, each with a set of clips for two speeds and two directions (stance_sets.h)
//     override            shots
//     action              reloading, throwing: upper bodies, straight into the root's pose
//     idle variations, aim, flinches
//
// Main thread.

#include "animation/animation_tree.h"
#include "animation/character/aim_rig.h"
#include "animation/character/animation_state.h"
#include "animation/character/direction_smoother.h"
#include "animation/character/hit_reactions.h"
#include "animation/character/idle_variations.h"
#include "animation/character/stance_sets.h"
#include "animation/clip_tags.h"
#include "animation/facial_animation.h"

namespace Kovra
{
class ModelInstance;
struct Blueprint;

/// A move that leads from one speed to another, with a clip of its own.
struct MovementTransition
{
    NameHash mClip = 0;
    f32 mAngle = 0;
    PoseSpeed mSpeed = PoseSpeed::Idle;
    PoseAim mAim = PoseAim::Ready;
    PoseStance mStance = PoseStance::Stand;
    i32 mGroup = -1, mItem = -1; // of the directions; -1: none
};

struct ActionClip
{
    NameHash mClip = 0;
    NameHash mDelta = 0;                 // a change that plays with it
    f32 mFadeIn = 0.1f, mFadeOut = 0.1f; // seconds
    bool mIsOverride = false;            // on the layer of shots
    bool mRestart = false;               // not in the group of the last action
    bool mPlaysAtOnce = false;           // else when it has faded in
    bool mFadesAtEnd = false;            // so that the fade is over with the clip
    bool mKeepsPose = false;             // at its end, until the next one covers it
    u32 mFlags = AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::RemoveOnCommand;
    f32 mPosition = 0;
};

class CharacterAnimationController
{
public:
    /// Of a person in the world. The model must live as long.
    explicit CharacterAnimationController(ModelInstance &model);
    CharacterAnimationController(AnimationTree &tree, EntityId owner);
    ~CharacterAnimationController();
    CharacterAnimationController(const CharacterAnimationController &) = delete;
    CharacterAnimationController &operator=(const CharacterAnimationController &) = delete;

    /// The layers. The tree must have its skeleton. Fill mState first.
    void Init();
    /// Takes everything out of the tree again.
    void Shutdown();
    /// dt: game time, 0 while paused.
    void Tick(f32 dt);

    CharacterAnimationState mState;

    // ---- What comes out

    /// True once for each: the character is to start the move.
    bool TakeTransition(MovementTransition &outTransition);
    /// The death clip has come to where he falls by himself, or is gone.
    bool HasDied() const;
    bool IsShowingIdleVariation() const { return mIdleVariations.IsShowingIdleVariation(); }
    /// Takes a hit.
    bool IsFlinching() const;
    /// How it holds its weapon.
    PoseAim GetAimState() const;
    /// Null without a pose table.
    const PoseClips *GetCurrentAnimationEntry() const { return mSets.GetCurrentClips(); }
    AnimationTree &GetTree() const { return mTree; }
    /// Speech and moods of its face. Null without a rig for it.
    FacialAnimation *GetFace() const { return mFace; }
    EntityId GetOwner() const { return mOwner; }
    /// Where the movements of its mood lie. Null before Init.
    AnimationBlendNode *GetMoodLayer() const { return mMoodLayer ? FindBlendNode(mTree, mMoodLayer) : nullptr; }

    // ---- Actions

    /// Adds a clip and plays it. Takes the link over. Returns the node's id, 0 without such a clip.
    u32 PlayClip(u32 flags, u32 priority, NameHash clip, AnimationWeightModifier *link, AnimationBlendNode *parent,
                 f32 position = 0);
    /// On the action layer. Returns the clip's node, 0 without one.
    u32 PlayAction(const ActionClip &action, u32 *outDeltaNode = nullptr);
    /// Fades the running action out within a tenth of a second.
    void StopActionGroup();
    /// position: 0 to 1. False: it can't act.
    bool PlayActionA(NameHash clip, NameHash delta, f32 position);
    /// resume: as a loaded game finds it, near its end. False without such a clip.
    bool PlayDeathClip(NameHash clip, bool resume);
    /// The blueprint of its actions or of its deaths, by the weapon in its hands. 0: none.
    NameHash GetClipSet(bool ofDeaths) const;
    /// A clip by its key, or that with the stance behind it. 0: none.
    NameHash FindStanceClip(const Blueprint *blueprint, NameHash key) const;

    /// What its mind wants it to play; kNoTemplate: no more. elapsed: seconds since it began.
    void PlayTemplate(u32 animTemplate, f32 elapsed);
    bool IsPlayingTemplate() const { return mTemplates.IsPlaying(); }
    const TemplateLayerPlayer &GetTemplatePlayer() const { return mTemplates; }

    // ---- Hits

    /// forced: the character dies of it, but has no clip for that.
    HitOutcome ReactToHit(const CharacterHit &hit, bool forced = false);
    HitOutcome ReactToKillingHit(const CharacterHit &hit);

    // ---- Standing and going

    /// Faces where the body does, from standing.
    void ResetHeading();
    /// What plays from now on lies over what stands there. Returns the new layer's id, 0 when there is none.
    u32 AddControllerLayer(f32 fadeIn, bool sync, bool crossFade, bool overlay);
    /// Idle clips of the entry, under a node.
    void PlayIdlePose(const PoseClips &clips, AnimationBlendNode *parent, bool keepPosition);
    /// Another place in its idle clips.
    void RerollAnimationVariation();
    f32 GetVariationPlace() const { return mRandomPhase; }

private:
    friend class StanceSets;

    void AddLayers();
    void UpdateLocomotion(f32 dt);
    void RefreshStanceAnimations();
    bool ChooseDirection(Vector3 &direction, PoseSpeed &target, bool &instant);
    void ClimbSpeeds(f32 time, PoseSpeed target, bool reverse);
    void UpdateTurnWeights(f32 dt);
    void UpdateIdlePose(f32 dt);
    f32 GetStanceFade(PoseStance stance) const;
    void TryTransitions(PoseSpeed target, PoseSpeed reported, bool reverse, f32 velocityAngle);
    bool StartMovementTransition(const Blueprint &clips, PoseSpeed speed, f32 angle, bool sameClass);
    bool PlayHitReaction(const CharacterHit &hit, bool forced, bool fromHealth, bool isStrong);
    AnimationBlendNode *GetFlinchGroup(u32 &id, const char *name, u32 priority);
    void PlayFlinch(AnimationBlendNode *group, NameHash clip, f32 weight, u32 priority, f32 fadeIn = 0.1f,
                    u32 rootFlags = 0);
    void PlayBlendedFlinch(AnimationBlendNode *group, const char *region, const Vector3 &direction, f32 weight);
    void PlayBodyHit(bool forced);
    void PlayHandPoses();
    NameHash ChooseDirectionalHitClip(const char *region, const Vector3 &direction, bool ofDeath, bool swapsSides,
                                      bool isRunning = false) const;
    NameHash ChooseLegsHitClip(const Vector3 &direction) const;
    NameHash ChooseHealthHitClip(const char *region) const;
    void UpdateSlowDown(f32 dt);
    void UpdateFace(f32 dt);
    bool CanAct() const;
    void RestartActionForStance(PoseStance oldStance);
    AnimationWeightModifier *MakeActionLink(const ActionClip &action) const;
    AnimationBlendNode *GetActionGroup(const ActionClip &action);
    AnimationClipPlayer *FindPlayerNode(u32 id) const { return FindAnimationNode(mTree, id); }

    AnimationTree &mTree;
    const EntityId mOwner;
    StanceSets mSets;
    AimRig mAimRig;
    IdleVariationPlayer mIdleVariations;
    TemplateLayerPlayer mTemplates;
    f32 mTemplateClock = 0; // seconds
    FacialAnimation *mFace = nullptr;
    bool mMovesMouth = false; // for what it calls out
    Blink mBlink;

    // Nodes by id, since they come and go by themselves. 0: none.
    u32 mLocomotionRoot = 0;
    u32 mOverrideLayer = 0;
    u32 mActionLayer = 0;
    u32 mMoodLayer = 0;
    u32 mActionGroup = 0;
    NameHash mActionGroupTable = 0; // that counted when the group was made
    u32 mActionClipA = 0, mActionClipB = 0;
    u32 mDeathClip = 0;
    f32 mDeathEventTime = 1;
    u32 mIdlePoseClip = 0;
    f32 mIdlePoseTimer = 999;

    // What the clips show now.
    PoseStance mStance = PoseStance::Stand;
    PoseAim mAim = PoseAim::Ready;
    NameHash mPoseTable = 0;
    u32 mSpeedLow = 0;   // the slower one of two neighbouring speeds
    f32 mSpeedBlend = 0; // 0 to 1, from the slower to the faster
    f32 mMoveAngle = 0;  // where it goes against where it faces, radians
    f32 mHeading = 0;
    DirectionSmoother mDirection;
    f32 mRandomPhase;

    // After a hit an AI goes more slowly for a while.
    u32 mSlowDownCount = 0; // speeds
    f32 mSlowDownTime = 0;
    u32 mLegsFlinch = 0, mArmsFlinch = 0, mTorsoFlinch = 0;
    u32 mBodyHitClip = 0;
    u32 mHandPoses[2] = {}; // left, right

    MovementTransition mTransition; // without a clip: none
};
}
