#pragma once

// The half of an object that is seen, on every machine:
//
//     PlacedClientObject -> ModelClientObject -> PhysicalObjectClient -> client halves of characters, vehicles, props
//
// It has a model, a health, and may hang on the model of another object. Without a model everything but the picture
// works: servers and tests live on that. Rays find moving things by these objects alone.
//
// The renderer calls GetDrawBounds and UpdatePose, in which the object draws itself. Main thread.

#include "entity/core/class_instance_table.h"
#include "entity/core/client_object.h"
#include "entity/messages/message_ids.h"
#include "physics/collision/object_tree.h"

namespace Kovra
{
class AnimationClipPlayer;
class AnimationEntries;
class EntityCollisionShape;
class ModelAttachment;
class ModelInstance;
class MoveManager;
class PhysicsComponent;
struct AnimationClockPayload;
struct BoneTransform;
struct DamageRecord;
struct DialogueEventPayload;
struct ModelEffectPayload;
struct ObjectAnimationPayload;

/// What the entity half tells of itself, from either of its messages.
struct ReplicatedObjectState
{
    Vector3 mPosition;
    Quaternion mRotation;
    f32 mHealth = 0;
    NameHash mModelParts[3] = {};
    NameHash mAnimation = 0;
    u32 mAnimationFlags = 0;
    f32 mAnimationTime = 0;
    f32 mAnimationRate = 1;
    u32 mStateFlags = 0; // PhysicalObject::StateFlags
    EntityId mAttachParent = kNoEntity;
    u32 mAttachParameter = 0;
    NameHash mBlueprintName = 0; // 0: as before
    u16 mClockSpeed = 100;       // hundredths
    u8 mClockCycle = 0;
    bool mHasParts = true; // else only the first of the parts, and neither time nor rate nor clock, are known
};

/// Where on the other's model something hangs: at a locator, else at a bone.
struct AttachPoint
{
    NameHash mLocator = 0;
    i32 mBone = -1;    // -1: on the model itself
    u32 mPart = ~0u;   // path of a container's part; ~0u: the first that has the locator
    Vector3 mPosition; // from there on
    Quaternion mRotation;
};

/// Of MessageId::AttachAtPointOfPart.
struct AttachAtPartPayload
{
    AttachAtPointPayload mPoint;
    u32 mPart = ~0u;
};

class ModelClientObject : public PlacedClientObject, public CollidableObject
{
public:
    ModelClientObject(u16 classId, EntityId id);
    ~ModelClientObject() override;

    // Where it is seen in this frame: on the model that it hangs on, else where it was put.
    using PlacedClientObject::GetPosition;
    Vector3 GetPosition() const override;
    Matrix3 GetOrientation() const override;
    /// Puts it there, with its model.
    void SetTransform(const Vector3 &position, const Matrix3 &rotation) override;
    /// A place that the host has sent, which was right at that time. Between two of them the object moves.
    void SetClientTransform(const Vector3 &position, const Quaternion &rotation, f32 time);

    /// Null when it has none.
    ModelInstance *GetModel() const { return mModel; }
    /// What is shown on its model for a while. Null without a model.
    AnimationEntries *GetAnimationEntries();
    // 0: whatever it is.
    bool IsSpeaking(NameHash event = 0) const { return mDialogue != -1 && (event == 0 || event == mDialogueEvent); }
    bool IsSounding(NameHash event) const { return mSound != -1 && (event == 0 || event == mSoundEvent); }
    f32 GetHealth() const { return mHealth; }
    virtual bool IsAlive() const { return mHealth > 0; }
    /// Its body on this machine, whoever has it. Null when there is none.
    virtual PhysicsComponent *GetPhysicsComponent() const { return nullptr; }
    /// Of its model. Null without one.
    const EntityCollisionShape *FindModelShape() const;

    /// Runs its moves. Null when nobody has given it any; the object owns it.
    MoveManager *GetMoveManager() const { return mMoveManager; }

    // Hanging on the model of another object, or on a part of a container. `time` is that of the message: older ones
    // than the last change count for nothing, and true is the answer. False when it hangs on something already, or the
    // other has no model.
    EntityId GetAttachParent() const { return mAttachParent; }
    virtual bool Attach(EntityId parent, u32 locator, f32 time, bool linksBodies);
    virtual bool AttachToEntity(EntityId parent, const AttachPoint &point, f32 time);
    virtual bool Detach(f32 time);

    /// From MessageId::HideByOwner and whoever carries it.
    virtual void SetHiddenByOwner(bool isHidden);

    // What happened to its health.
    virtual void OnDied() {}
    virtual void OnHealthChanged(f32 /*health*/) {}

    /// Shows a hit on the model: a flinch, a push. The time is that of the message.
    virtual void ApplyHit(const DamageRecord & /*record*/, f32 /*time*/) {}

    /// The model is new, or has other parts.
    virtual void OnModelChanged() {}
    /// The pose of this frame. UpdatePose draws it.
    virtual void AdvancePose();

    void OnVisibilityChanged() override;

    // What the renderer asks for.
    void UpdatePose() override;
    bool PrepareDraw() override;
    bool IsDrawn() const override;
    void RequestTextures() override;
    void GetBounds(Bounds &outBounds) const override;

    // What rays ask for.
    EntityId GetRayEntity() const final { return GetId(); }
    u16 GetRayKind() const final { return GetClassId(); }
    Bounds GetRayBounds() const override;
    bool RayTest(const RayQuery &query, RayHit &hit) override;
    /// Whether rays find it at all.
    bool IsRayTestable() const { return mIsRayTestable && !IsHidden(); }

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void Shutdown() override;

protected:
    /// Whether Update has nothing to do before something changes.
    bool IsIdle() const;
    /// Makes the model when there is none. Parts that aren't loaded stay away.
    void SetModelParts(const NameHash (&parts)[3]);
    /// `time` is that of the message. force: also the place of an object that moves.
    void ApplyReplicatedObjectState(const ReplicatedObjectState &state, f32 time, bool force);
    /// Only a later one than the last counts.
    void ApplyHealth(f32 health, f32 time);
    /// 0: it stays.
    void ApplyBlueprintName(NameHash name);
    void ApplyPlace(const ReplicatedObjectState &state, f32 time, bool force);
    void ApplyAttachment(const ReplicatedObjectState &state, f32 time);

    f32 mHealth = 0;
    MoveManager *mMoveManager = nullptr;
    bool mIsStateFrozen = false; // takes only health and blueprint from the host

private:
    /// From the level: then it is drawn with the sky.
    void SetAbsent(bool isAbsent);
    void ApplyModel(const ReplicatedObjectState &state, f32 time);
    void ApplyAnimationState(const ReplicatedObjectState &state);
    void ApplyAnimationClock(const AnimationClockPayload &clock);
    void PlayDialogue(const DialogueEventPayload &request);
    void UpdateSounds();
    void PlayObjectSound(NameHash event);
    void ShowEffect(const ModelEffectPayload &request);
    void ApplyAnimationRequest(const ObjectAnimationPayload &request, f32 time);
    AnimationClipPlayer *FindSlotPlayer() const;
    AnimationClipPlayer *PlaySlotAnimation(NameHash clip, u32 flags, f32 blendTime);
    AnimationClipPlayer *PlaySlotAnimationRange(NameHash clip, u32 flags, f32 blendTime, f32 start, f32 end);
    void SetSlotAnimationEnd(f32 end);
    void DestroyModel();
    bool StaysAttached();
    void AttachSoon(EntityId parent, u32 locator, f32 time, bool linksBodies);
    void ForgetAwaited(f32 time);
    void AttachWhenItIsThere();
    bool FindAttachedPlace(Vector3 &outPosition, Matrix3 &outOrientation) const;

    /// On which it hangs at the host's. Here that may come a little later.
    struct AwaitedParent
    {
        EntityId mParent = kNoEntity;
        u32 mLocator = 0;
        f32 mTime = 0;
        bool mLinksBodies = false;
        f32 mPatience = 10; // seconds
    };

    ModelInstance *mModel = nullptr;
    AnimationEntries *mEntries = nullptr;   // made when they are first asked for
    ModelAttachment *mAttachment = nullptr; // that carries it while it hangs on another one
    NameHash mSentModel = 0; // the first part, as the host had it last; this machine may show another one
    // The clip that was asked for last, as the host has it too.
    NameHash mClip = 0;
    u32 mClipFlags = 0;
    f32 mClipEnd = 1;    // part of its length
    u32 mSlotPlayer = 0; // node of the model's tree
    EntityId mAttachParent = kNoEntity;
    AttachPoint mAttachPoint;
    AwaitedParent mAwaited;
    f32 mHealthTime = 0;
    f32 mAnimationTime = 0;
    f32 mAttachTime = 0;
    bool mIsLinkedToParent = false;
    bool mIsRayTestable = true;
    bool mIsAbsent = false;
    bool mHasTransform = false; // one was received
    // Both at its place; SoundHandles.
    i32 mDialogue = -1; // speech
    i32 mSound = -1;    // the last that it was told to play
    NameHash mDialogueEvent = 0, mSoundEvent = 0;
};

/// Start-up: objects that are drawn with the sky.
void StartSkyObjects();

/// Null when there is none.
ModelClientObject *FindModelClientObject(EntityId id);
}
