#pragma once

// A model in the world: up to three model resources on one skeleton, moved by an animation tree, with other things
// hanging on it (model_attachment.h). Characters, weapons, vehicles and loose objects own one each.
//
//     ModelInstance model(HashName("soldier"));
//     AddAnimationPlayerAutoId(model.GetAnimationTree(), ...);
//     ... each frame, its owner:
//     model.SetModelTransform(position, orientation);
//     model.GetModelPose();                                          // once: the clips go on
//     ModelPlace muzzle;
//     if (model.FindModelLocator(HashName("muz"), muzzle, true)) ... // any number of times
//     model.UpdateModelInstance();                                   // when it is seen: it is drawn
//
// All that follows from the pose is worked out when somebody asks for it, and once for each step of the animation.
//
// Main thread. Jobs may sample the poses of several instances (GetAnimatedPose) while nobody else uses them.

#include "animation/animation_tree.h"
#include "render/materials/texture_animation.h"
#include "render/models/model_resource.h"
#include "render/models/object_lighting.h"

namespace Kovra
{
class BoneModifier;
class ModelAttachment;
class ModelInstance;
struct ModelSoundRecord;
struct RayHit;
struct RayQuery;

struct ModelPlace
{
    Vector3 mPosition;
    Matrix3 mOrientation;
};

/// How many bones are sampled; the others keep their reference.
enum class PoseDetail : u8
{
    ByDistance, // from the current view
    Full,
    Least,
};

/// Changes a finished pose after all modifiers: feet on the ground, a hand at a wheel. Belongs to somebody else.
class PoseRig
{
public:
    virtual void ApplyToPose(ModelInstance &instance) = 0;
    /// How far it may move the whole body. False: not at all.
    virtual bool GetBoxOffset(Vector3 &) const { return false; }

protected:
    ~PoseRig() = default;
};

/// The bones under the model's root, as shaders read them.
struct BoneMatrixBlock
{
    Matrix4 mWorld; // of the root bone
    Matrix4 mInverseWorld;
    DynamicArray<Matrix4> mBones; // from each bone to the root's space
    u32 mStamp = 0;               // of the pose that they belong to; 0: none
};

struct ModelBounds
{
    Vector3 mCentre; // in the world
    f32 mRadius = -1;
    Bounds mBox; // of the animated pose, in the model's space
    u32 mBoxStamp = 0;
    u32 mSeenBoxStamp = 0;
    u32 mSeenTransformCount = 0;
};

class ModelInstance
{
public:
    static constexpr u32 kParts = 3;
    static constexpr u32 kVisibilitySlots = 139;
    static constexpr f32 kFrameTime = -1; // the game's, in place of a time step
    static constexpr i32 kAnyGroup = -1;

    /// Flags of UpdateModelInstance.
    enum DrawFlag : u32
    {
        LitAtPosition = 0x400000, // not at the middle of its box
        MovesOnly = 0x2000000,    // nothing is drawn
        FixedLight = 0x4000000,   // SetModelLightColour instead of the light around it
        OnlyItself = 0x8000000,   // what hangs on it doesn't get this flag
    };

    /// Ids that aren't loaded give an instance without a model: it has a place and answers no question.
    explicit ModelInstance(u32 model = 0);
    /// The same parts, pose and clips, with copies of what hangs on it.
    ModelInstance(const ModelInstance &source);
    ModelInstance &operator=(const ModelInstance &) = delete;
    virtual ~ModelInstance();

    /// The animation, place and look of another instance. Poses fit only when both have the same skeleton.
    void CopyFrom(const ModelInstance &source, bool copyParts, bool cloneAttachments);

    // ---- Parts: the first has the skeleton. The others need as many bones.

    /// Returns the model, also when it was refused for its bones. An id that isn't loaded empties the slot.
    ModelResource *SetModelPart(u32 model, u32 slot);
    ModelResource *GetPart(u32 slot) const { return slot < kParts ? mParts[slot] : nullptr; }
    u32 GetPartCount() const { return mPartCount; }
    u32 GetBoneCount() const { return mParts[0] ? mParts[0]->GetBoneCount() : 0; }

    // ---- Place

    /// Differences below a thousandth don't count.
    void SetModelTransform(const Vector3 &position, const Matrix3 &orientation);
    const Vector3 &GetPosition() const { return mPosition; }
    const Matrix3 &GetOrientation() const { return mOrientation; }
    const Quaternion &GetRotation() const { return mRotation; }
    BoneTransform GetPlace() const { return {mPosition, mRotation}; }

    // ---- Animation

    AnimationTree &GetAnimationTree() { return mTree; }
    const AnimationTree &GetAnimationTree() const { return mTree; }

    /// The owner's step in each frame. Every call moves the clips on: whoever only wants to know the pose asks for
    /// places.
    void GetModelPose(f32 dt = kFrameTime, bool updateSounds = true);
    /// Once a frame unless forced. Also what hangs on it.
    void TickModelAnimation(f32 dt = kFrameTime, bool force = false);
    /// Nothing moves it, hangs on it or sounds: its owner needn't step it while nobody sees it.
    bool IsStill() const;
    /// Brings the bones up to date.
    void GetAnimatedPose(PoseDetail detail = PoseDetail::ByDistance);
    /// After changes that the tree doesn't know about.
    void InvalidateModelCaches();

    /// What changes the pose after the clips. They enter themselves, in the order in which they come.
    void AddBoneModifier(BoneModifier &modifier, bool isUpdated, bool isApplied);
    void RemoveBoneModifier(BoneModifier &modifier);
    void SetPoseRig(PoseRig *rig) { mRig = rig; }
    PoseRig *GetPoseRig() const { return mRig; }
    bool mIsRigOn = true;

    // ---- Where things are. False, and nothing is written: there is no such bone or locator, or no pose.

    /// On the model, then on what hangs on it. toWorld: else in the model's space. group: only what hangs in this
    /// group.
    bool FindModelLocator(NameHash key, ModelPlace &outPlace, bool toWorld, i32 group = kAnyGroup);
    bool GetBoneModelSpaceTransform(i32 bone, ModelPlace &outPlace, bool toWorld);
    /// A place in the model's space as the bone sees it: what hangs there keeps it.
    bool GetBoneTransform(const BoneTransform &place, i32 bone, BoneTransform &outPlace);
    /// Around what all parts have at the bone, in its own space.
    bool GetBoneBounds(u32 bone, Bounds &outBox) const;

    /// The sphere around the model and all that hangs on it.
    const ModelBounds &GetModelBoundingSphere();
    /// A box around that sphere.
    void GetModelBounds(Bounds &outBounds);
    void UpdateModelBoundingSphere();
    /// The middle of the model, in whose light it stands.
    Vector3 GetLitPlace();

    /// Places the model and tests its bones' boxes as they are posed, then what hangs on it. True when it was hit
    /// nearer than before. mEntity is the caller's to enter.
    bool RayTestModel(const Vector3 &position, const Matrix3 &orientation, const RayQuery &query, RayHit &hit);
    void SetRayExcluded(u32 bone, bool excluded);

    // ---- Drawing

    /// Queues it, with all that hangs on it. viewMask: a bit for each view.
    void UpdateModelInstance(u32 drawFlags = 0, u32 viewMask = ~0u);
    /// Works out the light at a place in the world. Virtual for things with a light of their own.
    virtual void SubmitForDrawing(const Vector3 &position);
    const BoneMatrixBlock &GetModelBoneMatrices();

    /// Groups of triangles have a slot. 0 and those from 16 on are shown at first.
    void SetGroupShown(u32 slot, bool shown);
    bool IsGroupShown(i32 slot) const;
    /// How much of the model is there: below 1 it dissolves, at 0 nothing is drawn.
    void SetModelUserWord(f32 word, bool toAttachments);
    f32 GetUserWord() const { return mUserWord; }
    void SetModelLightColour(const Vector3 &colour, bool toAttachments);
    const Vector3 &GetLightColour() const { return mLightColour; }
    /// material_remaps.h
    void SetMaterialsRemapped(bool remapped, bool toAttachments);

    bool mUsesRemap = false; // of materials
    u32 mDrawFrame = 0;      // in which it was last queued
    AnimationClock mClock;   // of its materials
    ObjectLightingRecord mLighting;

    // ---- What hangs on it

    ModelAttachment *GetAttachments() const { return mAttachments; }
    ModelInstance *GetParent() const { return mParent; }
    /// Brings them to their places in the current pose.
    void PassPoseToAttachments();

    // ---- Sounds of its clips: see model_sounds.h

    /// set: what plays the clip, for sounds that last as long as that.
    virtual void PlayEventSound(u32 event, const void *set, const Vector3 &position, u32 flags);
    ModelSoundRecord *mSounds = nullptr;

    EntityId mOwner = kNoEntity;
    bool mHidesAttachments = false; // effects that come to hang on it, too

private:
    friend class ModelAttachment;

    struct CachedLocator
    {
        BoneTransform mPlace; // in the model's space
        u32 mStamp = 0;
    };

    void RebindAttachments(u32 slot, const ModelResource &before);
    void MergeBoneBoxes();
    u32 SelectLastBone(PoseDetail detail);
    bool SampleClips(PoseDetail detail);
    void UndoRig();
    void RefreshModelBoneMatrices();
    bool ComputeLocatorTransform(NameHash key, BoneTransform &outPlace) const;
    bool FindCachedLocatorTransform(NameHash key, ModelPlace &outPlace, bool toWorld);
    bool GetBoneInModel(u32 bone, BoneTransform &outPlace) const;
    void UpdateModelLocalBox();
    bool RayTestBones(const RayQuery &query, RayHit &hit);

    ModelResource *mParts[kParts] = {};
    u32 mPartCount = 0;
    DynamicArray<Bounds> mMergedBoxes; // of each bone, over the parts; only with two or more

    Vector3 mPosition;
    Matrix3 mOrientation;
    Quaternion mRotation;
    u32 mTransformCount = 0;

    AnimationTree mTree;
    u32 mAnimationFrame = ~0u;
    u32 mSoundFrame = ~0u;
    DynamicArray<BoneModifier *> mUpdatedModifiers;
    DynamicArray<BoneModifier *> mAppliedModifiers;
    PoseRig *mRig = nullptr;
    u32 mRigStamp = 0;
    DynamicArray<BoneTransform> mClipBones; // before the rig changed them
    u32 mClipStamp = 0;                     // of the pose that has them again; 0: none
    u32 mLastClipBone = 0;

    HashTable<CachedLocator> mLocatorCache{16};
    ModelBounds mBounds;
    BoneMatrixBlock mMatrices;
    BoneMask mRayExclusions;

    u64 mHiddenGroups[(kVisibilitySlots + 63) / 64]; // a bit for each slot
    f32 mUserWord = 1;
    Vector3 mLightColour;

    ModelAttachment *mAttachments = nullptr; // the latest first
    ModelInstance *mParent = nullptr;        // that carries it
};
}
