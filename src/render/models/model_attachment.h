#pragma once

// Things that hang on a model and follow its pose: at a locator, or directly at a bone.
//
//     AttachInstanceToLocator(soldier, rifle, HashName("RightHand"), false, 0);
//
//     auto *helmet = new InstanceAttachment(new ModelInstance(id), true);
//     helmet->AttachToBone(soldier, offset, bone, true);
//
// Effects, also those that leave a trail, hang on models by effects/world/effect_attachment.h; lamps with their glow
// and all other world objects by world/placement_holder.h.
//
// An attachment that is owned by its model goes when it is detached, when it has finished, or with the model. Any other
// belongs to its maker, also after its model is gone.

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

    /// At the first locator of this key, on the model or on an instance that hangs on it. False when it hangs somewhere
    /// already, and when there is no such locator: then an owned one is gone.
    virtual bool AttachToLocator(ModelInstance &instance, NameHash key, bool owned);
    /// offset: in the bone's space. kNoBone: on the model itself. False when it hangs somewhere already, and for a bone
    /// that the model doesn't have.
    virtual bool AttachToBone(ModelInstance &instance, const BoneTransform &offset, i32 bone, bool owned);
    /// An owned one is gone afterwards.
    virtual void Detach();
    bool ReattachToLocator(ModelInstance &instance, NameHash key, bool owned);

    virtual bool IsFinished() const { return false; }
    virtual void SetHidden(bool) {}
    virtual void SyncCarriedEntity() {}
    virtual bool RayTest(const ModelPlace &, const RayQuery &, RayHit &) { return false; }
    /// Null when this kind can't be copied. The copy hangs nowhere.
    virtual ModelAttachment *Clone() const { return nullptr; }
    virtual ModelInstance *GetCarriedInstance() const { return nullptr; }
    /// The carried instance is going.
    virtual void ForgetContent() {}
    /// Once a frame unless forced.
    virtual void Tick(f32, bool) {}
    /// Moves and draws the content.
    virtual void SetTransform(const ModelPlace &, u32) {}
    /// Hands over each instance that it carries.
    virtual void Visit(void (*)(ModelInstance &instance, void *argument), void *) {}
    virtual void SetUserWord(f32, bool) {}
    virtual void SetLightColour(const Vector3 &, bool) {}
    /// kNoBone: on the model itself, or nowhere.
    virtual i32 GetLocatorBone() const;
    /// bones: in the model's space, or in the world. False when its locator is gone.
    virtual bool UpdateFromPose(Span<const BoneTransform> bones, bool isInWorld);
    virtual bool GetBoundingSphere(Vector3 &, f32 &) const { return false; }
    virtual void ReleaseContent() {}

    /// False when it hangs nowhere or its locator is gone.
    bool GetAttachmentTransform(ModelPlace &outPlace);
    /// In the model's space.
    bool GetAttachmentLocalTransform(ModelPlace &outPlace);
    void SetAttachmentOffset(const BoneTransform &offset);

    ModelInstance *GetParent() const { return mParent; }
    ModelAttachment *GetNext() const { return mNext; }

    u32 mFlags = 0;
    i32 mGroup = 0; // FindModelLocator can search one alone
    u32 mSetDrawFlags = 0;
    u32 mClearDrawFlags = 0;

protected:
    friend class ModelInstance;

    void LinkTo(ModelInstance &instance, bool owned);
    void StorePlace(const BoneTransform &place, bool isInWorld);
    void SetFlag(u32 flag, bool on) { mFlags = on ? mFlags | flag : mFlags & ~flag; }
    /// Once a frame unless forced.
    bool BeginTick(bool force);
    static void SetParent(ModelInstance &instance, ModelInstance *parent) { instance.mParent = parent; }

    ModelInstance *mParent = nullptr;
    ModelAttachment *mNext = nullptr;
    i32 mLocator = -1; // in the part's list; -1: it hangs on mBone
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

/// Marks it as owned, if wanted, and detaches it.
void ReleaseAttachment(ModelAttachment &attachment, bool makeOwned);

/// Carries another model.
class InstanceAttachment : public ModelAttachment
{
public:
    /// The instance goes with the attachment when it is owned.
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

/// Carries a model that is held by a point of one of its bones: the point stays at the locator.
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

/// False when there is no such locator; an owned child is gone then.
bool AttachInstanceToLocator(ModelInstance &parent, ModelInstance *child, NameHash key, bool ownsChild, i32 group);
}
