#pragma once

// Attachments: things that follow the pose of a model, at a locator or directly at a bone.
//
//     AttachInstanceToLocator(soldier, rifle, HashName("RightHand"), false, 0);
//
//     auto *helmet = new InstanceAttachment(new ModelInstance(id), true);
//     helmet->AttachToBone(soldier, offset, bone, true);
//
// For effects and trails see effects/world/effect_attachment.h; for lamps with their glow and all other world objects
// see world/placement_holder.h.
//
// An attachment that is owned by its model is deleted when it is detached, when it has finished, or with the model. Any
// other belongs to its creator, even after its model is deleted.

#include "render/models/model_instance.h"

namespace Kovra
{
class ModelAttachment
{
public:
    enum Flag : u32
    {
        Owned = 0x1,       // by the model: deletes itself when it is detached
        OwnsContent = 0x2, // deletes what it carries
        IsHitByRays = 0x4,
        KeepsRotation = 0x8, // in the world, whatever the pose does
        KeepsPosition = 0x10,
        HasOffset = 0x20,
        IsInWorld = 0x40, // its last place came from a pose in the world
    };

    ModelAttachment() = default;
    ModelAttachment(const ModelAttachment &source);
    ModelAttachment &operator=(const ModelAttachment &) = delete;
    /// Detach it first.
    virtual ~ModelAttachment() = default;

    /// Attaches it to the first locator with this key, on the model or on an attached instance. Returns false if it is
    /// already attached, or if there is no such locator; then an owned one is deleted.
    virtual bool AttachToLocator(ModelInstance &instance, NameHash key, bool owned);
    /// offset: in bone space. kNoBone: on the model itself. Returns false if it is already attached, or if the model
    /// has no such bone.
    virtual bool AttachToBone(ModelInstance &instance, const BoneTransform &offset, i32 bone, bool owned);
    /// Deletes an owned attachment.
    virtual void Detach();
    bool ReattachToLocator(ModelInstance &instance, NameHash key, bool owned);

    virtual bool IsFinished() const { return false; }
    virtual void SetHidden(bool) {}
    virtual void SyncCarriedEntity() {}
    virtual bool RayTest(const ModelPlace &, const RayQuery &, RayHit &) { return false; }
    /// Returns null if this kind can't be copied. The copy isn't attached.
    virtual ModelAttachment *Clone() const { return nullptr; }
    virtual ModelInstance *GetCarriedInstance() const { return nullptr; }
    /// Called before the carried instance is deleted.
    virtual void ForgetContent() {}
    /// Runs once a frame unless forced.
    virtual void Tick(f32, bool) {}
    /// Moves and draws the content.
    virtual void SetTransform(const ModelPlace &, u32) {}
    /// Calls the function for each instance that it carries.
    virtual void Visit(void (*)(ModelInstance &instance, void *argument), void *) {}
    virtual void SetUserWord(f32, bool) {}
    virtual void SetLightColour(const Vector3 &, bool) {}
    /// Returns kNoBone if it is on the model itself or not attached.
    virtual i32 GetLocatorBone() const;
    /// bones: in model space, or in the world. Returns false if its locator is gone.
    virtual bool UpdateFromPose(Span<const BoneTransform> bones, bool isInWorld);
    virtual bool GetBoundingSphere(Vector3 &, f32 &) const { return false; }
    virtual void ReleaseContent() {}

    /// Returns false if it isn't attached or its locator is gone.
    bool GetAttachmentTransform(ModelPlace &outPlace);
    /// Gets the transform in model space.
    bool GetAttachmentLocalTransform(ModelPlace &outPlace);
    void SetAttachmentOffset(const BoneTransform &offset);

    ModelInstance *GetParent() const { return mParent; }
    ModelAttachment *GetNext() const { return mNext; }

    u32 mFlags = 0;
    i32 mGroup = 0; // FindModelLocator can search a single group
    u32 mSetDrawFlags = 0;
    u32 mClearDrawFlags = 0;

protected:
    friend class ModelInstance;

    void LinkTo(ModelInstance &instance, bool owned);
    void StorePlace(const BoneTransform &place, bool isInWorld);
    void SetFlag(u32 flag, bool on) { mFlags = on ? mFlags | flag : mFlags & ~flag; }
    /// Runs once a frame unless forced.
    bool BeginTick(bool force);
    static void SetParent(ModelInstance &instance, ModelInstance *parent) { instance.mParent = parent; }

    ModelInstance *mParent = nullptr;
    ModelAttachment *mNext = nullptr;
    i32 mLocator = -1; // in the part's list; -1: attached to mBone
    u32 mPart = 0;
    i32 mBone = kNoBone;
    BoneTransform mOffset;
    BoneTransform mPlace;
    u32 mPoseStamp = kNoStamp;
    u32 mTickFrame = kNoStamp;

    static constexpr u32 kNoStamp = ~1u;

private:
    bool RefreshPlace();
};

/// Marks it as owned, and detaches it.
void ReleaseAttachment(ModelAttachment &attachment);

/// Carries another model.
class InstanceAttachment : public ModelAttachment
{
public:
    /// ownsInstance: deletes the instance with the attachment.
    InstanceAttachment(ModelInstance *instance, bool ownsInstance);
    InstanceAttachment(const InstanceAttachment &source);
    ~InstanceAttachment() override;

    void SetHidden(bool hidden) override;
    void SyncCarriedEntity() override;
    bool RayTest(const ModelPlace &place, const RayQuery &query, RayHit &hit) override;
    ModelAttachment *Clone() const override { return new InstanceAttachment(*this); }
    ModelInstance *GetCarriedInstance() const override { return mInstance; }
    void ForgetContent() override { mInstance = nullptr; }
    void Tick(f32 dt, bool force) override;
    void SetTransform(const ModelPlace &place, u32 drawFlags) override;
    void Visit(void (*visit)(ModelInstance &instance, void *argument), void *argument) override;
    void SetUserWord(f32 word, bool propagate) override;
    void SetLightColour(const Vector3 &colour, bool propagate) override;
    bool UpdateFromPose(Span<const BoneTransform> bones, bool isInWorld) override;
    bool GetBoundingSphere(Vector3 &outCentre, f32 &outRadius) const override;
    void ReleaseContent() override;

    bool mAppliesRootMotion = true;
    f32 mNextTimeStep = -1; // for the next tick alone; negative: the usual one

protected:
    void PlaceCarriedInstance();
    void AddRootMotion();

    ModelInstance *mInstance;
};

/// Carries a model that is held at a point of one of its bones: the point stays at the locator.
class PinnedInstanceAttachment : public InstanceAttachment
{
public:
    PinnedInstanceAttachment(ModelInstance *instance, bool ownsInstance, i32 bone, const Vector3 &worldPoint);

    ModelAttachment *Clone() const override { return new InstanceAttachment(*this); }
    void Tick(f32 dt, bool force) override;
    bool UpdateFromPose(Span<const BoneTransform> bones, bool isInWorld) override;

private:
    i32 mBone;
    Vector3 mPoint; // in the world, then in the bone's space
    bool mHasPoint = false;
    bool mHasRotation = false;
    Quaternion mKeptRotation;
};

/// Returns false if there is no such locator; an owned child is then deleted.
bool AttachInstanceToLocator(ModelInstance &parent, ModelInstance *child, NameHash key, bool ownsChild, i32 group);
}
