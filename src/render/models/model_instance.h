#pragma once

// A model in the world: up to three model resources on one skeleton, moved by an animation tree, with attachments
// (model_attachment.h). Characters, weapons, vehicles and loose objects own one each.
//
//     ModelInstance model(HashName("soldier"));
//     AddAnimationPlayerAutoId(model.GetAnimationTree(), ...);
//     ... each frame, its owner:
//     model.SetModelTransform(position, orientation);
//     model.GetModelPose();                                          // once: advances the clips
//     ModelPlace muzzle;
//     if (model.FindModelLocator(HashName("muz"), muzzle, true)) ... // any number of times
//     model.UpdateModelInstance();                                   // if visible: draws it
//
// Everything that follows from the pose is computed on demand, once for each step of the animation.
//
// Main thread. Jobs may sample the poses of several instances (GetAnimatedPose) while nothing else uses them.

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

/// How many bones are sampled; the others keep their reference pose.
enum class PoseDetail : u8
{
    ByDistance, // from the current view
    Full,
    Least,
};

/// Changes a finished pose after all modifiers: feet on the ground, a hand at a wheel. Not owned by the instance.
class PoseRig
{
public:
    virtual void ApplyToPose(ModelInstance &instance) = 0;
    /// Gets how far it may move the whole body. Returns false if it doesn't.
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
    static constexpr f32 kFrameTime = -1; // the game's time step
    static constexpr i32 kAnyGroup = -1;

    /// Flags of UpdateModelInstance.
    enum DrawFlag : u32
    {
        LitAtPosition = 0x400000, // not at the middle of its box
        MovesOnly = 0x2000000,    // nothing is drawn
        FixedLight = 0x4000000,   // SetModelLightColour instead of the light around it
        OnlyItself = 0x8000000,   // not passed on to attachments
    };

    /// An id that isn't loaded gives an instance without a model: it has a position, but all queries fail.
    explicit ModelInstance(u32 model = 0);
    /// Copies parts, pose and clips, and clones the attachments.
    ModelInstance(const ModelInstance &source);
    ModelInstance &operator=(const ModelInstance &) = delete;
    virtual ~ModelInstance();

    /// Copies the animation, position and look of another instance. Poses fit only if both have the same skeleton.
    void CopyFrom(const ModelInstance &source, bool copyParts, bool cloneAttachments);

    // ---- Parts: the first has the skeleton. The others need the same number of bones.

    /// Returns the model, even if it was refused for its number of bones. An id that isn't loaded empties the slot.
    ModelResource *SetModelPart(u32 model, u32 slot);
    ModelResource *GetPart(u32 slot) const { return slot < kParts ? mParts[slot] : nullptr; }
    u32 GetPartCount() const { return mPartCount; }
    u32 GetBoneCount() const { return mParts[0] ? mParts[0]->GetBoneCount() : 0; }

    // ---- Place

    /// Ignores differences below a thousandth.
    void SetModelTransform(const Vector3 &position, const Matrix3 &orientation);
    const Vector3 &GetPosition() const { return mPosition; }
    const Matrix3 &GetOrientation() const { return mOrientation; }
    const Quaternion &GetRotation() const { return mRotation; }
    BoneTransform GetPlace() const { return {mPosition, mRotation}; }

    // ---- Animation

    AnimationTree &GetAnimationTree() { return mTree; }
    const AnimationTree &GetAnimationTree() const { return mTree; }

    /// Called by the owner in each frame. Every call advances the clips: to only read the pose, query locators and
    /// bones.
    void GetModelPose(f32 dt = kFrameTime, bool updateSounds = true);
    /// Runs once a frame unless forced. Includes attachments.
    void TickModelAnimation(f32 dt = kFrameTime, bool force = false);
    /// Returns true without clips, modifiers, attachments and sounds: the owner needn't update it while it is out of
    /// view.
    bool IsStill() const;
    /// Updates the bones.
    void GetAnimatedPose(PoseDetail detail = PoseDetail::ByDistance);
    /// Call it after changes that the tree doesn't know about.
    void InvalidateModelCaches();

    /// Modifiers change the pose after the clips, in the order in which they were added. They add themselves.
    void AddBoneModifier(BoneModifier &modifier, bool isUpdated, bool isApplied);
    void RemoveBoneModifier(BoneModifier &modifier);
    void SetPoseRig(PoseRig *rig) { mRig = rig; }
    PoseRig *GetPoseRig() const { return mRig; }
    bool mIsRigOn = true;

    // ---- Positions. These return false and write nothing if there is no such bone or locator, or no pose.

    /// Searches the model, then its attachments. toWorld: in the world, else in model space. group: searches only
    /// attachments of this group.
    bool FindModelLocator(NameHash key, ModelPlace &outPlace, bool toWorld, i32 group = kAnyGroup);
    bool GetBoneModelSpaceTransform(i32 bone, ModelPlace &outPlace, bool toWorld);
    /// Converts a place from model space to bone space, where it is the offset of an attachment.
    bool GetBoneTransform(const BoneTransform &place, i32 bone, BoneTransform &outPlace);
    /// Gets the box around all parts' geometry at the bone, in bone space.
    bool GetBoneBounds(u32 bone, Bounds &outBox) const;

    /// Returns the sphere around the model and its attachments.
    const ModelBounds &GetModelBoundingSphere();
    /// Gets a box around that sphere.
    void GetModelBounds(Bounds &outBounds);
    void UpdateModelBoundingSphere();
    /// Returns the middle of the model, where its light is sampled.
    Vector3 GetLitPlace();

    /// Places the model and tests the boxes of its posed bones, then its attachments. Returns true for a nearer hit
    /// than before. The caller sets mEntity.
    bool RayTestModel(const Vector3 &position, const Matrix3 &orientation, const RayQuery &query, RayHit &hit);
    void SetRayExcluded(u32 bone, bool excluded);

    // ---- Drawing

    /// Queues it with its attachments. viewMask: a bit for each view.
    void UpdateModelInstance(u32 drawFlags = 0, u32 viewMask = ~0u);
    /// Computes the light at a position in the world. Virtual for things with their own light.
    virtual void SubmitForDrawing(const Vector3 &position);
    const BoneMatrixBlock &GetModelBoneMatrices();

    /// slot: of groups of triangles. 0 and those from 16 on are shown at first.
    void SetGroupShown(u32 slot, bool shown);
    bool IsGroupShown(i32 slot) const;
    /// How much of the model is visible: below 1 it dissolves, at 0 nothing is drawn.
    void SetModelUserWord(f32 word, bool toAttachments);
    f32 GetUserWord() const { return mUserWord; }
    void SetModelLightColour(const Vector3 &colour, bool toAttachments);
    const Vector3 &GetLightColour() const { return mLightColour; }
    /// material_remaps.h
    void SetMaterialsRemapped(bool remapped);

    bool mUsesRemap = false; // of materials
    u32 mDrawFrame = 0;      // in which it was last queued
    AnimationClock mClock;   // of its materials
    ObjectLightingRecord mLighting;

    // ---- Attachments

    ModelAttachment *GetAttachments() const { return mAttachments; }
    ModelInstance *GetParent() const { return mParent; }
    /// Moves them to their places in the current pose.
    void PassPoseToAttachments();

    // ---- Sounds of its clips: see model_sounds.h

    /// set: the player of the clip, for sounds that last as long as the clip.
    virtual void PlayEventSound(u32 event, const void *set, const Vector3 &position, u32 flags);
    ModelSoundRecord *mSounds = nullptr;

    EntityId mOwner = kNoEntity;
    bool mHidesAttachments = false; // also effects that are attached later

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
    u32 mClipStamp = 0;                     // of the pose that these bones belong to; 0: none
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
