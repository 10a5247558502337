#pragma once

// The visible half of an object, on every machine:
//
//     PlacedClientObject -> ModelClientObject -> PhysicalObjectClient -> client halves of characters, vehicles, props
//
// It has a model and health, and can be attached to another object's model. Without a model everything but drawing
// works, as on servers and in tests. Rays only find moving objects through this class.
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

/// State of the entity half, from either of its messages.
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
    NameHash mBlueprintName = 0; // 0: unchanged
    u16 mClockSpeed = 100;       // hundredths
    u8 mClockCycle = 0;
    bool mHasParts = true; // if false, only the first part is known, and neither time, rate nor clock
};

/// Where an object is attached to its parent's model: at a locator, or at a bone.
struct AttachPoint
{
    NameHash mLocator = 0;
    i32 mBone = -1;    // -1: the model itself
    u32 mPart = ~0u;   // path of a container's part; ~0u: the first that has the locator
    Vector3 mPosition; // relative to that
    Quaternion mRotation;
};

/// Payload of MessageId::AttachAtPointOfPart.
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

    // Its visible place in this frame: on its parent's model, or where it was placed.
    using PlacedClientObject::GetPosition;
    Vector3 GetPosition() const override;
    Matrix3 GetOrientation() const override;
    /// Moves the object and its model there at once.
    void SetTransform(const Vector3 &position, const Matrix3 &rotation) override;
    /// Adds a place sent by the host, with its time stamp. The object moves smoothly between two of them.
    void SetClientTransform(const Vector3 &position, const Quaternion &rotation, f32 time);
    /// As SetClientTransform, but the object is there at once and moves on from there.
    void StartClientTransform(const Vector3 &position, const Quaternion &rotation, f32 time);

    /// Null if it has none.
    ModelInstance *GetModel() const { return mModel; }
    /// Returns the temporary animation sets shown on its model. Null without a model.
    AnimationEntries *GetAnimationEntries();
    // event: 0 for any.
    bool IsSpeaking(NameHash event = 0) const { return mDialogue != -1 && (event == 0 || event == mDialogueEvent); }
    bool IsSounding(NameHash event) const { return mSound != -1 && (event == 0 || event == mSoundEvent); }
    f32 GetHealth() const { return mHealth; }
    virtual bool IsAlive() const { return mHealth > 0; }
    /// Returns the body on this machine, of either half, or null.
    virtual PhysicsComponent *GetPhysicsComponent() const { return nullptr; }
    /// Returns the shape of its model, or null without one.
    const EntityCollisionShape *FindModelShape() const;

    /// Runs its moves. Owned by the object; null if it has no moves.
    MoveManager *GetMoveManager() const { return mMoveManager; }

    // Attach it to the model of another object, or to a part of a container. `time` is the message's time stamp:
    // requests older than the last change are ignored, and return true. Return false if it is already attached, or if
    // the parent has no model.
    EntityId GetAttachParent() const { return mAttachParent; }
    virtual bool AttachToEntity(EntityId parent, const AttachPoint &point, f32 time);
    virtual bool Detach(f32 time);

    /// Called for MessageId::HideByOwner and by whatever carries the object.
    virtual void SetHiddenByOwner(bool isHidden);

    virtual void OnDied() {}

    /// Shows a hit on the model: a flinch or a push. time: the message's time stamp.
    virtual void ApplyHit(const DamageRecord & /*record*/, f32 /*time*/) {}

    /// Called when the model is new or has different parts.
    virtual void OnModelChanged() {}
    /// Computes the pose of this frame. UpdatePose draws it.
    virtual void AdvancePose();

    void OnVisibilityChanged() override;

    // Called by the renderer.
    void UpdatePose() override;
    bool PrepareDraw() override;
    bool IsDrawn() const override;
    void RequestTextures() override;
    void GetBounds(Bounds &outBounds) const override;

    // Called by ray tests.
    EntityId GetRayEntity() const final { return GetId(); }
    u16 GetRayKind() const final { return GetClassId(); }
    Bounds GetRayBounds() const override;
    bool RayTest(const RayQuery &query, RayHit &hit) override;
    /// Returns true if rays can hit it.
    bool IsRayTestable() const { return mIsRayTestable && !IsHidden(); }

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void Shutdown() override;

protected:
    /// Returns true if Update has nothing to do until something changes.
    bool IsIdle() const;
    /// Creates the model if there is none. Parts that aren't loaded are left out.
    void SetModelParts(const NameHash (&parts)[3]);
    /// time: the message's time stamp. force: also applies the place if the object is moving.
    void ApplyReplicatedObjectState(const ReplicatedObjectState &state, f32 time, bool force);
    /// Ignores values older than the last one.
    void ApplyHealth(f32 health, f32 time);
    /// 0: keeps the current one.
    void ApplyBlueprintName(NameHash name);
    void ApplyPlace(const ReplicatedObjectState &state, f32 time, bool force);
    void ApplyAttachment(const ReplicatedObjectState &state, f32 time);

    f32 mHealth = 0;
    MoveManager *mMoveManager = nullptr;
    bool mIsStateFrozen = false; // only applies health and blueprint from the host

private:
    /// Absent objects are not part of the level: they are drawn with the sky.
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
    void AttachSoon(EntityId parent, const AttachPoint &point, f32 time);
    void ForgetAwaited(f32 time);
    void AttachWhenItIsThere();
    bool FindAttachedPlace(Vector3 &outPosition, Matrix3 &outOrientation) const;

    /// The parent it is attached to on the host, which may not exist here yet.
    struct AwaitedParent
    {
        EntityId mParent = kNoEntity;
        AttachPoint mPoint;
        f32 mTime = 0;
        f32 mPatience = 10; // seconds left to wait
    };

    ModelInstance *mModel = nullptr;
    AnimationEntries *mEntries = nullptr;   // created when first asked for
    ModelAttachment *mAttachment = nullptr; // attaches it to its parent
    NameHash mSentModel = 0; // the first part as last sent by the host; this machine may show another one
    // The last requested clip, which the host plays too.
    NameHash mClip = 0;
    u32 mClipFlags = 0;
    f32 mClipEnd = 1;    // fraction of its length
    u32 mSlotPlayer = 0; // node of the model's tree
    EntityId mAttachParent = kNoEntity;
    AttachPoint mAttachPoint;
    AwaitedParent mAwaited;
    f32 mHealthTime = 0;
    f32 mAnimationTime = 0;
    f32 mAttachTime = 0;
    bool mIsRayTestable = true;
    bool mIsAbsent = false;
    bool mHasTransform = false; // a place was received
    // SoundHandles that follow the object.
    i32 mDialogue = -1; // speech
    i32 mSound = -1;    // the last requested sound
    NameHash mDialogueEvent = 0, mSoundEvent = 0;
};

/// Start-up: registers the objects that are drawn with the sky.
void StartSkyObjects();

/// Returns null if there is none.
ModelClientObject *FindModelClientObject(EntityId id);
}
