#include "core/console/print.h"
#include "core/maths/quaternion.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "physics/collision/collision_mesh.h"
#include "physics/collision/collision_shape.h"
#include "render/models/model_store.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
// Flags of "HSKN".
enum SkeletonFlag : u32
{
    kHasBoneMeshes = 0x1,
    kHasBox = 0x2,
    kHasMesh = 0x4,
    kHasSecondReference = 0x10,
    kHasBoneWords = 0x20,
    kHasNoSkinBlock = 0x40,
    kHasLateWords = 0x80,
};
constexpr u32 kSkeletonVersion = 14;
constexpr u32 kSkinBlockSize = 72; // for each bone of the skin: the tools' own
constexpr u32 kSoundVersion = 6;
constexpr f32 kFarthest = 1e6f;
}

/// Refuses a chunk with a line that names the model.
static bool RefuseModel(const char *name, const char *fault)
{
    ConsolePrint(u"The model %s is refused: %s", name, fault);
    return false;
}

static bool SkipRest(Stream &stream)
{
    SkipStreamBytes(stream, stream.GetReadableBytes());
    return true;
}

static bool IsSoundVector(const Vector3 &v)
{
    return std::abs(v.x) < kFarthest && std::abs(v.y) < kFarthest && std::abs(v.z) < kFarthest;
}

static void ReadReference(Stream &stream, Skeleton &skeleton)
{
    for (BoneTransform &bone : skeleton.mReference)
    {
        bone.mPosition = ReadVector3(stream);
        bone.mRotation = NormalisedQuaternion(ReadQuaternion(stream));
        if (!IsSoundVector(bone.mPosition) || !(DotQuaternion(bone.mRotation, bone.mRotation) > 0.5f))
        {
            stream.Fail("a bone has no place");
        }
    }
}

static void ReadBoneMeshes(Stream &stream, u32 version, ModelResource &model)
{
    const u32 count = model.GetBoneCount();
    if (!model.mBoneMeshes.ReserveArray(count))
    {
        return stream.Fail("no memory");
    }
    for (u32 bone = 0; bone < count && !stream.HasFailed(); ++bone)
    {
        ReadStreamString(stream, nullptr, 0);
        if (version >= 10)
        {
            ReadStreamBool(stream);
        }
        ReadStreamU32(stream);
        auto *mesh = new CollisionMesh;
        ReadCollisionMesh(*mesh, stream);
        if (mesh->mQuads.IsEmpty())
        {
            delete mesh;
            mesh = nullptr;
        }
        model.mBoneMeshes.AppendToArray(mesh);
    }
}

/// Reads the collision shape of the whole model.
static void ReadModelShape(Stream &stream, const ChunkHeader &header, ModelResource &model)
{
    if (header.mVersion >= 5 && (header.mFourth & kHasBox))
    {
        model.mBox = ReadBounds(stream);
        model.mShape = new EntityCollisionShape(model.mBox);
    }
    if (header.mVersion >= 6 && (header.mFourth & kHasMesh))
    {
        ReadStreamU32(stream);
        model.mCollisionMesh = new CollisionMesh;
        ReadCollisionMesh(*model.mCollisionMesh, stream);
        if (!model.mCollisionMesh->mQuads.IsEmpty())
        {
            delete model.mShape;
            model.mShape = new EntityCollisionShape(*model.mCollisionMesh);
            model.mBox = model.mShape->GetBounds();
        }
    }
}

static void ReadMirrorMap(Stream &stream, Skeleton &skeleton)
{
    const u32 count = skeleton.GetBoneCount();
    if (!skeleton.mMirror.ReserveArray(count))
    {
        return stream.Fail("no memory");
    }
    for (u32 bone = 0; bone < count; ++bone)
    {
        skeleton.mMirror.AppendToArray(ReadStreamU32(stream));
    }
}

static void ReadBoneDetails(Stream &stream, ModelResource &model)
{
    const u32 count = ReadStreamCount(stream, 8);
    for (u32 i = 0; i < count; ++i)
    {
        const BoneDetail detail = {ReadStreamF32(stream), ReadStreamU32(stream)};
        if (i < 3)
        {
            model.mBoneDetails[i] = {detail.mDistance, std::min(detail.mLastBone, model.GetBoneCount() - 1)};
        }
    }
}

/// Skips fields that were never used, and reads the levels of bones.
static void ReadSkeletonEnd(Stream &stream, const ChunkHeader &header, ModelResource &model)
{
    const u32 version = header.mVersion, bones = model.GetBoneCount();
    const u32 skipped = (version >= 8 && (header.mFourth & kHasSecondReference) ? bones * 28 : 0) +
                        (version >= 9 && (header.mFourth & kHasBoneWords) ? bones * 4 : 0) + (version >= 11 ? 4 : 0) +
                        (version >= 12 && (header.mFourth & kHasLateWords) ? 4 + bones * 4 : 0) +
                        (version >= 13 ? 4 : 0);
    SkipStreamBytes(stream, skipped);
    if (version >= 14)
    {
        ReadBoneDetails(stream, model);
    }
    if (version >= 16)
    {
        ReadStreamU32(stream);
    }
}

static void ReadBones(Stream &stream, const ChunkHeader &header, ModelResource &model)
{
    const u32 skinBones = header.mMore[0];
    model.mIsSkinned = skinBones != 0;
    if (skinBones != 0 && !(header.mFourth & kHasNoSkinBlock))
    {
        SkipStreamBytes(stream, CheckStreamCount(stream, skinBones, kSkinBlockSize) * kSkinBlockSize);
    }
    for (i32 &parent : model.mSkeleton.mParents)
    {
        parent = ReadStreamI32(stream);
    }
    ReadReference(stream, model.mSkeleton);
    if (header.mVersion >= 10)
    {
        ReadStreamBool(stream);
    }
    if (header.mFourth & kHasBoneMeshes)
    {
        ReadBoneMeshes(stream, header.mVersion, model);
    }
    ReadModelShape(stream, header, model);
    if (header.mVersion >= 7)
    {
        ReadMirrorMap(stream, model.mSkeleton);
    }
    ReadSkeletonEnd(stream, header, model);
}

static void FinishSkeleton(ModelResource &model)
{
    // Code that walks the bones relies on parents coming before their children.
    CheckSkeletonBones(model.mSkeleton);
    for (u32 bone = 0; bone < model.GetBoneCount(); ++bone)
    {
        i32 &parent = model.mSkeleton.mParents[bone];
        parent = bone == 0 ? kNoBone : parent < static_cast<i32>(bone) ? std::max(parent, 0) : 0;
    }
    ComputeSkeletonReferenceMatrices(model.mSkeleton, model.mBindMatrices, model.mInverseBindMatrices);
    model.mRadius = Length3(model.mBox.GetHalfExtents());
}

bool ReadSkeletonChunk(const ChunkHeader &header, Stream &stream)
{
    char name[100];
    ReadStreamString(stream, name, sizeof(name));
    const u32 id = HashName(name);
    if (GetModelStore().ShareStoreEntry(id))
    {
        return SkipRest(stream);
    }
    const u32 bones = header.mMore[1];
    if (bones == 0 || bones > kMaxBones)
    {
        return RefuseModel(name, bones ? "it has more than 128 bones" : "it has no bones");
    }
    auto *model = new ModelResource;
    model->mName.AssignText(name);
    model->mId = id;
    if (SetModelBoneCount(*model, bones))
    {
        ReadBones(stream, header, *model);
    }
    else
    {
        stream.Fail("no memory");
    }
    if (stream.HasFailed())
    {
        delete model;
        return RefuseModel(name, stream.GetFailure());
    }
    FinishSkeleton(*model);
    return GetModelStore().InsertStoreEntry(id, model) != nullptr;
}

/// Assigns the whole collision mesh to the root bone.
static void WriteBoneMeshes(Stream &file, const ModelDesc &model)
{
    const CollisionMesh none;
    for (u32 bone = 0; bone < model.mBones.mCount; ++bone)
    {
        WriteStreamString(file, "");
        WriteStreamBool(file, false);
        WriteStreamU32(file, 0);
        WriteCollisionMesh(bone == 0 ? *model.mCollision : none, file);
    }
}

void WriteSkeletonChunk(Stream &file, const ModelDesc &model, const Bounds &box)
{
    const u32 meshes = model.mCollision ? kHasBoneMeshes | kHasMesh : 0;
    BeginChunk(file, ChunkCode("HSKN"), kSkeletonVersion, kHasBox | kHasNoSkinBlock | meshes);
    WriteStreamU32(file, model.mIsSkinned ? model.mBones.mCount : 0);
    WriteStreamU32(file, model.mBones.mCount);
    WriteStreamString(file, model.mName);
    for (const ModelBone &bone : model.mBones)
    {
        WriteStreamI32(file, bone.mParent);
    }
    for (const ModelBone &bone : model.mBones)
    {
        WriteStreamVector3(file, bone.mReference.mPosition);
        WriteQuaternion(file, bone.mReference.mRotation);
    }
    WriteStreamBool(file, false);
    if (model.mCollision)
    {
        WriteBoneMeshes(file, model);
    }
    WriteBounds(file, box);
    if (model.mCollision)
    {
        WriteStreamU32(file, 0);
        WriteCollisionMesh(*model.mCollision, file);
    }
    for (u32 bone = 0; bone < model.mBones.mCount; ++bone)
    {
        const u32 mirror = model.mBones[bone].mMirror;
        WriteStreamU32(file, mirror == ModelBone::kItself ? bone : mirror);
    }
    WriteStreamU32(file, 0);
    WriteStreamU32(file, 0);
    WriteStreamU32(file, model.mBoneDetails.mCount);
    for (const BoneDetail &detail : model.mBoneDetails)
    {
        WriteStreamF32(file, detail.mDistance);
        WriteStreamU32(file, detail.mLastBone);
    }
    EndChunk(file);
}

/// Reads the model's name at the start of chunks that add to a model. Returns null if the model is missing.
static ModelResource *ReadModelName(Stream &stream, char (&name)[256])
{
    ReadStreamString(stream, name, sizeof(name));
    ModelResource *model = FindModelResource(HashName(name));
    if (!model)
    {
        RefuseModel(name, "its bones must come first");
    }
    return model;
}

/// Returns a box around all bone boxes in the bind pose.
static Bounds GetBoxOfBones(const ModelResource &model)
{
    Bounds box;
    for (u32 bone = 0; bone < model.mBoneBoxes.GetCount(); ++bone)
    {
        const BoneBox &boneBox = model.mBoneBoxes[bone];
        if (boneBox.mFlags & BoneBox::kIsPresent)
        {
            const f32(&m)[4][4] = model.mBindMatrices[bone].m;
            const Matrix3 turn =
                MatrixFromAxes({m[0][0], m[0][1], m[0][2]}, {m[1][0], m[1][1], m[1][2]}, {m[2][0], m[2][1], m[2][2]});
            Bounds placed = TransformBoxBounds(boneBox.mBox, turn, false);
            for (u32 axis = 0; axis < 3; ++axis)
            {
                placed[axis].mMin += m[3][axis];
                placed[axis].mMax += m[3][axis];
            }
            box.IncludeBounds(placed);
        }
    }
    return box.x.mMin <= box.x.mMax ? box : Bounds{{0, 0}, {0, 0}, {0, 0}};
}

bool ReadBoneBoxChunk(const ChunkHeader &, Stream &stream)
{
    char name[256];
    ModelResource *model = ReadModelName(stream, name);
    if (!model)
    {
        return false;
    }
    if (!model->mBoneBoxes.IsEmpty())
    {
        return SkipRest(stream);
    }
    const u32 count = ReadStreamCount(stream, sizeof(BoneBox));
    DynamicArray<BoneBox> boxes;
    if (count != model->GetBoneCount() || !boxes.ReserveArray(count))
    {
        return RefuseModel(name, "it needs a box for each bone");
    }
    for (u32 i = 0; i < count; ++i)
    {
        auto box = ReadStreamValue<BoneBox>(stream);
        const Bounds &b = box.mBox;
        const bool isSound =
            IsSoundVector({b.x.mMin, b.y.mMin, b.z.mMin}) && IsSoundVector({b.x.mMax, b.y.mMax, b.z.mMax});
        box.mFlags = isSound ? box.mFlags : 0;
        boxes.AppendToArray(box);
    }
    model->mBoneBoxes = std::move(boxes);
    model->mBox = GetBoxOfBones(*model);
    model->mRadius = Length3(model->mBox.GetHalfExtents());
    if (!model->mCollisionMesh || model->mCollisionMesh->mQuads.IsEmpty())
    {
        delete model->mShape;
        model->mShape = new EntityCollisionShape(model->mBox);
    }
    return !stream.HasFailed();
}

void WriteBoneBoxChunk(Stream &file, const char *model, Span<const BoneBox> boxes)
{
    BeginChunk(file, ChunkCode("HSBB"), 0, 0);
    WriteStreamString(file, model);
    WriteStreamU32(file, boxes.mCount);
    WriteStreamBytes(file, boxes.mCount * sizeof(BoneBox), boxes.mData);
    EndChunk(file);
}

bool ReadLocatorChunk(const ChunkHeader &header, Stream &stream)
{
    constexpr u32 kLeastSize = 56;
    char name[256];
    ModelResource *model = ReadModelName(stream, name);
    if (!model)
    {
        return false;
    }
    if (!model->mLocators.IsEmpty())
    {
        return SkipRest(stream);
    }
    const u32 count = CheckStreamCount(stream, header.mMore[0], kLeastSize);
    DynamicArray<ModelLocator> locators;
    if (!locators.ReserveArray(count))
    {
        return false;
    }
    for (u32 i = 0; i < count; ++i)
    {
        ModelLocator locator;
        locator.mPosition = ReadVector3(stream);
        locator.mOrientation = ReadMatrix3x3(stream);
        locator.mBone = ReadStreamI32(stream);
        char locatorName[256];
        ReadStreamString(stream, locatorName, sizeof(locatorName));
        locator.mKey = HashName(locatorName);
        locators.AppendToArray(locator);
    }
    if (stream.HasFailed())
    {
        return RefuseModel(name, "its locators are cut off");
    }
    model->mLocators = std::move(locators);
    return true;
}

void WriteLocatorChunk(Stream &file, const char *model, Span<const ModelLocatorDesc> locators)
{
    BeginChunk(file, ChunkCode("HMPT"), 0, 0);
    WriteStreamU32(file, locators.mCount);
    WriteStreamString(file, model);
    for (const ModelLocatorDesc &locator : locators)
    {
        WriteStreamVector3(file, locator.mPosition);
        WriteMatrix3x3(file, locator.mOrientation);
        WriteStreamI32(file, locator.mBone);
        WriteStreamString(file, locator.mName);
    }
    EndChunk(file);
}

static ModelSound ReadModelSound(Stream &stream, u32 version)
{
    ModelSound sound;
    sound.mId = ReadStreamU32(stream);
    sound.mVolume = version >= 1 ? ReadStreamF32(stream) : 1;
    sound.mMinDistance = version >= 2 ? ReadStreamF32(stream) : 1;
    sound.mMaxDistance = version >= 2 ? ReadStreamF32(stream) : 10;
    sound.mPitch = version >= 3 ? ReadStreamF32(stream) : 1;
    sound.mEvent = version >= 4 ? ReadStreamU32(stream) : 0;
    sound.mOtherEvent = version >= 6 ? ReadStreamU32(stream) : 0;
    sound.mDialogue = version >= 5 ? ReadStreamU32(stream) : 0;
    char sample[256];
    ReadStreamString(stream, sample, sizeof(sample));
    sound.mSample = HashName(sample);
    return sound;
}

bool ReadModelSoundChunk(const ChunkHeader &header, Stream &stream)
{
    constexpr u32 kIsOfClip = 1;
    constexpr u32 kLeastSize = 8;
    const bool isOfClip = header.mFourth & kIsOfClip;
    char name[256];
    ModelResource *model = isOfClip ? nullptr : ReadModelName(stream, name);
    if (isOfClip)
    {
        ReadStreamString(stream, name, sizeof(name));
    }
    if ((!model && !isOfClip) || header.mVersion > kSoundVersion)
    {
        return false;
    }
    if (isOfClip ? GetClipSoundStore().ShareStoreEntry(HashName(name)) != nullptr : !model->mSounds.IsEmpty())
    {
        return SkipRest(stream);
    }
    const u32 count = CheckStreamCount(stream, header.mMore[0], kLeastSize);
    DynamicArray<ModelSound> sounds;
    if (!sounds.ReserveArray(count))
    {
        return false;
    }
    for (u32 i = 0; i < count; ++i)
    {
        sounds.AppendToArray(ReadModelSound(stream, header.mVersion));
    }
    if (stream.HasFailed())
    {
        return RefuseModel(name, "its sounds are cut off");
    }
    std::stable_sort(
        sounds.begin(), sounds.end(), [](const ModelSound &a, const ModelSound &b) { return a.mId < b.mId; });
    if (isOfClip)
    {
        return GetClipSoundStore().InsertStoreEntry(HashName(name), new DynamicArray<ModelSound>(std::move(sounds))) !=
               nullptr;
    }
    model->mSounds = std::move(sounds);
    return true;
}

void WriteModelSoundChunk(Stream &file, const char *model, Span<const ModelSound> sounds)
{
    BeginChunk(file, ChunkCode("HSND"), kSoundVersion, 0);
    WriteStreamU32(file, sounds.mCount);
    WriteStreamString(file, model);
    for (const ModelSound &sound : sounds)
    {
        WriteStreamU32(file, sound.mId);
        for (const f32 value : {sound.mVolume, sound.mMinDistance, sound.mMaxDistance, sound.mPitch})
        {
            WriteStreamF32(file, value);
        }
        for (const u32 value : {sound.mEvent, sound.mOtherEvent, sound.mDialogue})
        {
            WriteStreamU32(file, value);
        }
        WriteStreamString(file, "");
    }
    EndChunk(file);
}

static bool CopyModel(ModelResource &model, const ModelResource &source)
{
    model.mBox = source.mBox;
    model.mRadius = source.mRadius;
    model.mIsSkinned = source.mIsSkinned;
    model.mSkeleton.mId = source.mSkeleton.mId;
    std::copy(source.mBoneDetails, source.mBoneDetails + 3, model.mBoneDetails);
    return model.mSkeleton.mParents.CopyArray(source.mSkeleton.mParents) &&
           model.mSkeleton.mReference.CopyArray(source.mSkeleton.mReference) &&
           model.mSkeleton.mMirror.CopyArray(source.mSkeleton.mMirror) &&
           model.mSkeleton.mBoneNames.CopyArray(source.mSkeleton.mBoneNames) &&
           model.mBindMatrices.CopyArray(source.mBindMatrices) &&
           model.mInverseBindMatrices.CopyArray(source.mInverseBindMatrices) &&
           model.mBoneBoxes.CopyArray(source.mBoneBoxes) && model.mLocators.CopyArray(source.mLocators) &&
           model.mSounds.CopyArray(source.mSounds);
}

/// Appends a coarser level of detail. Threads that are drawing see the list with or without it.
static void AppendLevel(ModelResource &model, ModelResource &level)
{
    ModelResource *last = &model;
    while (last->mNextLevel)
    {
        last = last->mNextLevel;
    }
    level.mPreviousLevel = last;
    __atomic_store_n(&last->mNextLevel, &level, __ATOMIC_RELEASE);
}

bool ReadModelLevelChunk(const ChunkHeader &header, Stream &stream)
{
    constexpr u32 kHasNoBones = 1;
    char name[256];
    ModelResource *model = ReadModelName(stream, name);
    char levelName[100];
    ReadStreamString(stream, levelName, sizeof(levelName));
    const u32 id = HashName(levelName);
    if (!model)
    {
        return false;
    }
    if (GetModelStore().ShareStoreEntry(id))
    {
        return SkipRest(stream);
    }
    const u32 bones = ReadStreamU32(stream);
    if (bones != 0 && !(header.mFourth & kHasNoBones))
    {
        SkipStreamBytes(stream, CheckStreamCount(stream, bones, kSkinBlockSize) * kSkinBlockSize);
    }
    auto *level = new ModelResource;
    level->mName.AssignText(levelName);
    level->mId = id;
    level->mSwitchDistance = ReadStreamF32(stream);
    if (stream.HasFailed() || !(level->mSwitchDistance >= 0) || !CopyModel(*level, *model))
    {
        delete level;
        return RefuseModel(levelName, "this level of detail is damaged");
    }
    AppendLevel(*model, *level);
    return GetModelStore().InsertStoreEntry(id, level) != nullptr;
}

void WriteModelLevelChunk(Stream &file, const char *model, const char *level, f32 distance)
{
    BeginChunk(file, ChunkCode("HSKL"), 0, 1);
    WriteStreamString(file, model);
    WriteStreamString(file, level);
    WriteStreamU32(file, 0);
    WriteStreamF32(file, distance);
    EndChunk(file);
}

void StartModelResources()
{
    SetChunkReader(ChunkCode("HSKN"), ReadSkeletonChunk);
    SetChunkReader(ChunkCode("HSBB"), ReadBoneBoxChunk);
    SetChunkReader(ChunkCode("HMPT"), ReadLocatorChunk);
    SetChunkReader(ChunkCode("HSND"), ReadModelSoundChunk);
    SetChunkReader(ChunkCode("HSKL"), ReadModelLevelChunk);
}
}
