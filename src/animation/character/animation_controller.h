#pragma once

// Chooses the clips for what a character does: stance and locomotion, hand actions, aim, hit reactions and death. Each
// character's client half owns and updates one:
//
//     CharacterAnimationController controller(model);
//     controller.mState.mPoseTable = ...;
//     controller.Init();
//     ... each frame:
//     controller.mState.mSpeed = ...;
//     controller.Tick(gFrameTimer.mScaledFrameTime);
//     if (controller.TakeTransition(transition)) ... // start a transition move
//     if (controller.HasDied()) ...                  // switch to the ragdoll
//     model.GetModelPose();
//
// A CharacterRig beside it keeps the feet on the ground.
//
// The tree's root has these layers, in the order in which they are sampled:
//
//     locomotion          stance layers, each with a set of clips for two speeds and two directions (stance_sets.h),
//                         or with the clip of a move
//     override            shots
//     action              reloading, throwing: upper body, written directly into the root's pose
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

/// A move with its own clip that leads from one speed to another.
struct MovementTransition
{
    NameHash mClip = 0;
    f32 mAngle = 0;
    PoseSpeed mSpeed = PoseSpeed::Idle;
    PoseAim mAim = PoseAim::Ready;
    PoseStance mStance = PoseStance::Stand;
    i32 mGroup = -1, mItem = -1; // of the direction; -1: none
};

struct ActionClip
{
    NameHash mClip = 0;
    NameHash mDelta = 0;                 // additive clip that plays with it
    f32 mFadeIn = 0.1f, mFadeOut = 0.1f; // seconds
    bool mIsOverride = false;            // plays on the layer of shots
    bool mRestart = false;               // starts a new group instead of joining the last action's
    bool mPlaysAtOnce = false;           // else after the fade-in
    bool mFadesAtEnd = false;            // the fade-out ends with the clip
    bool mKeepsPose = false;             // holds the last pose until the next clip covers it
    u32 mFlags = AnimationNode::Active | AnimationNode::AutomaticId | AnimationNode::RemoveOnCommand;
    f32 mPosition = 0;
};

class CharacterAnimationController
{
public:
    /// For a person in the world. The model must outlive the controller.
    explicit CharacterAnimationController(ModelInstance &model);
    CharacterAnimationController(AnimationTree &tree, EntityId owner);
    ~CharacterAnimationController();
    CharacterAnimationController(const CharacterAnimationController &) = delete;
    CharacterAnimationController &operator=(const CharacterAnimationController &) = delete;

    /// Adds the layers. Set the tree's skeleton and fill mState first.
    void Init();
    /// Removes all its nodes from the tree.
    void Shutdown();
    /// dt: game time, 0 while paused.
    void Tick(f32 dt);

    CharacterAnimationState mState;

    // ---- Results

    /// Returns true once for each move that the character must start.
    bool TakeTransition(MovementTransition &outTransition);
    /// Returns true once the death clip has reached the point where the ragdoll takes over, or has been removed.
    bool HasDied() const;
    bool IsShowingIdleVariation() const { return mIdleVariations.IsShowingIdleVariation(); }
    /// True while a hit reaction plays.
    bool IsFlinching() const;
    /// Returns how the character holds its weapon.
    PoseAim GetAimState() const;
    /// Returns null without a pose table.
    const PoseClips *GetCurrentAnimationEntry() const { return mSets.GetCurrentClips(); }
    AnimationTree &GetTree() const { return mTree; }
    /// Animates speech and moods of the face. Null without a facial rig.
    FacialAnimation *GetFace() const { return mFace; }
    EntityId GetOwner() const { return mOwner; }
    /// The layer of the mood's small movements. Null before Init.
    AnimationBlendNode *GetMoodLayer() const { return mMoodLayer ? FindBlendNode(mTree, mMoodLayer) : nullptr; }

    // ---- Actions

    /// Adds a clip and plays it. Takes ownership of the link. Returns the node's id, or 0 if there is no such clip.
    u32 PlayClip(u32 flags, u32 priority, NameHash clip, AnimationWeightModifier *link, AnimationBlendNode *parent,
                 f32 position = 0);
    /// Plays a clip on the action layer. Returns the node's id, or 0 if there is no such clip.
    u32 PlayAction(const ActionClip &action, u32 *outDeltaNode = nullptr);
    /// Fades the running action out within a tenth of a second.
    void StopActionGroup();
    /// Returns false if the character can't act.
    bool PlayActionA(NameHash clip);
    /// Returns false if there is no such clip.
    bool PlayDeathClip(NameHash clip);
    /// Returns the blueprint of action or death clips for the weapon in the character's hands; 0 if there is none.
    NameHash GetClipSet(bool ofDeaths) const;
    /// Looks a clip up by its key with the stance appended, then by the key alone. Returns 0 if there is none.
    NameHash FindStanceClip(const Blueprint *blueprint, NameHash key) const;

    /// Plays the template that the AI asks for; kNoTemplate ends it. elapsed: seconds since it began.
    void PlayTemplate(u32 animTemplate, f32 elapsed);
    bool IsPlayingTemplate() const { return mTemplates.IsPlaying(); }
    const TemplateLayerPlayer &GetTemplatePlayer() const { return mTemplates; }

    // ---- Hits

    /// forced: for a killing hit without a death clip.
    HitOutcome ReactToHit(const CharacterHit &hit, bool forced = false);
    HitOutcome ReactToKillingHit(const CharacterHit &hit);

    // ---- Locomotion

    /// Resets the heading to the body's direction, at a standstill.
    void ResetHeading();
    /// Adds a layer above the existing locomotion clips for all later ones. Returns its id, or 0 on failure.
    u32 AddControllerLayer(f32 fadeIn, bool sync, bool crossFade, bool overlay);
    /// Adds a layer for the clip of a move. Standing and walking rest until the move is over, and then cover it with
    /// clips that begin anew. Returns the layer's id, or 0 on failure.
    u32 AddMoveLayer(f32 fadeIn, f32 fadeOut);
    /// Plays the entry's idle clips under a node. varies: also the one that gives each character a pose of his own.
    void PlayIdlePose(const PoseClips &clips, AnimationBlendNode *parent, bool varies = true);
    /// Picks another random position in the idle clips.
    void RerollAnimationVariation();
    f32 GetVariationPlace() const { return mRandomPhase; }

private:
    friend class StanceSets;

    void AddLayers();
    /// Returns true while a move's clip plays instead of those of standing and walking.
    bool IsStanceReplaced() const { return mMoveLayer != 0 && mState.mMoveReplacesStance; }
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
    bool mMovesMouth = false; // playing kSpeechFaceClip
    Blink mBlink;

    // Nodes by id, since the tree may remove them at any time. 0: none.
    u32 mLocomotionRoot = 0;
    u32 mOverrideLayer = 0;
    u32 mActionLayer = 0;
    u32 mMoodLayer = 0;
    u32 mMoveLayer = 0;   // until other clips cover it
    f32 mMoveFadeOut = 0; // seconds
    u32 mActionGroup = 0;
    NameHash mActionGroupTable = 0; // table in use when the group was created
    u32 mDeathClip = 0;
    f32 mDeathEventTime = 1;
    u32 mIdlePoseClip = 0;
    f32 mIdlePoseTimer = 999;

    // The state that the clips currently show.
    PoseStance mStance = PoseStance::Stand;
    PoseAim mAim = PoseAim::Ready;
    NameHash mPoseTable = 0;
    u32 mSpeedLow = 0;   // the slower one of two neighbouring speeds
    f32 mSpeedBlend = 0; // 0 to 1, from the slower to the faster
    f32 mMoveAngle = 0;  // direction of movement relative to the heading, radians
    f32 mHeading = 0;
    DirectionSmoother mDirection;
    f32 mRandomPhase;

    // AI characters move more slowly for a while after a hit.
    u32 mSlowDownCount = 0; // speed levels lost
    f32 mSlowDownTime = 0;
    u32 mLegsFlinch = 0, mArmsFlinch = 0, mTorsoFlinch = 0;
    u32 mBodyHitClip = 0;
    u32 mHandPoses[2] = {}; // left, right

    MovementTransition mTransition; // none if it has no clip
};
}
