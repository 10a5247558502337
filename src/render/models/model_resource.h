#pragma once

// A loaded model: its bones with their boxes, its locators, sounds and levels of detail, without GPU resources. Its
// geometry is the mesh of the same name (mesh.h). Models in the world are instances (model_instance.h).
//
// To make one, give each vertex its place in the bind pose and up to four bones:
//
//     ModelDesc model;
//     model.mName = "soldier";
//     model.mBones = {bones, 66};         // parents first
//     model.mMesh = {vertices, indices, groups};
//     model.mLevels = {levels, 2};        // "soldier_far0" from 12 m on ...
//     model.mLocators = {locators, 9};
//     WriteModel(file, model);

#include "animation/skeleton.h"
#include "core/containers/dynamic_string.h"
#include "core/maths/bounds.h"
#include "render/models/mesh.h"

namespace Kovra
{
class EntityCollisionShape;
struct ChunkHeader;
struct CollisionMesh;

/// A box in bone space. Same layout as in data files.
struct BoneBox
{
    static constexpr u32 kIsPresent = 1;

    Bounds mBox;
    u32 mFlags = 0;
};
static_assert(sizeof(BoneBox) == 28);

/// A place with a name: a muzzle, a hand, the eyes.
struct ModelLocator
{
    Vector3 mPosition;
    Matrix3 mOrientation;
    i32 mBone = kNoBone; // on which it lies; kNoBone: on the model itself
    NameHash mKey = 0;
};

/// The sound of a clip's event on this model. Of several with one id, one is picked at random.
struct ModelSound
{
    u32 mId = 0;
    f32 mVolume = 1;
    f32 mMinDistance = 1;
    f32 mMaxDistance = 10;
    f32 mPitch = 1;
    NameHash mEvent = 0;
    NameHash mOtherEvent = 0; // if the model belongs to an entity that no player controls; 0: the same
    NameHash mDialogue = 0;
    NameHash mSample = 0; // played directly, with the four numbers above
};

/// A clip's own sounds, for models that have none for its events. Null if it has none.
const DynamicArray<ModelSound> *FindClipSounds(NameHash clip);

/// Returns the id of an event's sound on ground of a physical class. For 0 and classes without such a sound, the usual
/// one is played.
constexpr u32 GetGroundSoundId(u32 event, NameHash physicalClass)
{
    return event + 31 * physicalClass;
}

/// From this distance on, the bones after the last one keep their reference pose.
struct BoneDetail
{
    f32 mDistance = 117.80973f; // metres x twice the view's half angle in radians
    u32 mLastBone = 0x7fffffff;
};

struct ModelResource
{
    ModelResource() = default;
    ~ModelResource();
    ModelResource(const ModelResource &) = delete;
    ModelResource &operator=(const ModelResource &) = delete;

    DynamicString mName;
    u32 mId = 0; // the name's hash, also that of its mesh

    ModelResource *mPreviousLevel = nullptr; // null: this is the model itself
    ModelResource *mNextLevel = nullptr;     // the next coarser one
    f32 mSwitchDistance = 0;                 // from which this level is drawn
    f32 mMaxDistance = 0;                    // of the model: it isn't drawn beyond; 0: no limit

    Bounds mBox;
    f32 mRadius = 0; // half its diagonal
    EntityCollisionShape *mShape = nullptr;
    CollisionMesh *mCollisionMesh = nullptr; // of the shape; null for a box

    Skeleton mSkeleton;
    bool mIsSkinned = false; // else each vertex is in the space of its one bone
    DynamicArray<Matrix4> mBindMatrices;
    DynamicArray<Matrix4> mInverseBindMatrices;
    DynamicArray<BoneBox> mBoneBoxes;
    DynamicArray<CollisionMesh *> mBoneMeshes; // in place of a box; may be empty, and each may be null
    BoneDetail mBoneDetails[3];

    DynamicArray<ModelLocator> mLocators;
    DynamicArray<ModelSound> mSounds; // by ascending ids

    u32 GetBoneCount() const { return mSkeleton.GetBoneCount(); }
    const ModelLocator *FindLocator(NameHash key) const;
    /// Gets the bounds of the bone's mesh or its box. Returns false if it has neither.
    bool GetBoneBounds(u32 bone, Bounds &outBox) const;
};

/// Returns null if there is none. Any thread.
ModelResource *FindModelResource(u32 id);

/// Returns the bounds of its collision shape, else its box.
const Bounds &GetModelResourceBounds(const ModelResource &model);

/// Sizes the arrays of a skeleton. Returns false for more than kMaxBones, and if out of memory.
[[nodiscard]] bool SetModelBoneCount(ModelResource &model, u32 count);

MeshRecord *GetModelMesh(const ModelResource &model);
/// Returns true if the test holds for any of the mesh's materials.
bool AnyModelMaterial(const ModelResource &model, bool (*test)(NameHash material, bool useRemap), bool useRemap);
bool IsTranslucentMaterialHash(NameHash material, bool useRemap);

struct ModelBone
{
    static constexpr u32 kItself = ~0u;

    i32 mParent = kNoBone;
    BoneTransform mReference; // under its parent
    u32 mMirror = kItself;    // the same bone on the other side
    Bounds mBox;              // in its own space, for rays; empty: around the vertices that mostly follow it
};

struct ModelLocatorDesc
{
    const char *mName = "";
    i32 mBone = kNoBone;
    Vector3 mPosition; // in the bone's space
    Matrix3 mOrientation;
};

/// A level of detail: coarser geometry on the model's bones.
struct ModelLevel
{
    const char *mName = "";
    f32 mDistance = 0; // metres in a view of normal width
    MeshDesc mMesh;
};

struct ModelDesc
{
    const char *mName = "";
    Span<const ModelBone> mBones;
    MeshDesc mMesh;
    Span<const ModelLevel> mLevels; // by ascending distances
    Span<const ModelLocatorDesc> mLocators;
    Span<const ModelSound> mSounds;
    Span<const BoneDetail> mBoneDetails; // up to 3
    /// If false, each vertex follows only its strongest bone, which draws many models of a kind faster: for objects.
    bool mIsSkinned = true;
    /// Mesh that rays hit, for things with gaps. Null: a box.
    const CollisionMesh *mCollision = nullptr;
};

/// Writes all chunks of a model. Returns false if its parts don't fit together, and if out of memory.
[[nodiscard]] bool WriteModel(Stream &file, const ModelDesc &model);

// Single chunks. Each names the model; only the first creates it, so it must come first.

/// "HSKN": the bones.
bool ReadSkeletonChunk(const ChunkHeader &header, Stream &stream);
void WriteSkeletonChunk(Stream &file, const ModelDesc &model, const Bounds &box);
/// "HSBB": their boxes.
bool ReadBoneBoxChunk(const ChunkHeader &header, Stream &stream);
void WriteBoneBoxChunk(Stream &file, const char *model, Span<const BoneBox> boxes);
/// "HMPT": the locators.
bool ReadLocatorChunk(const ChunkHeader &header, Stream &stream);
void WriteLocatorChunk(Stream &file, const char *model, Span<const ModelLocatorDesc> locators);
/// "HSND": the sounds of a model or a clip.
bool ReadModelSoundChunk(const ChunkHeader &header, Stream &stream);
void WriteModelSoundChunk(Stream &file, const char *model, Span<const ModelSound> sounds);
/// "HSKL": a level of detail.
bool ReadModelLevelChunk(const ChunkHeader &header, Stream &stream);
void WriteModelLevelChunk(Stream &file, const char *model, const char *level, f32 distance);

/// Start-up: registers the readers.
void StartModelResources();
/// Shut-down, when no instance is left.
void ClearModelResources();
}
