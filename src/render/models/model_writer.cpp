#include "core/streams/stream.h"
#include "render/models/model_resource.h"

#include <algorithm>

namespace Kovra
{
/// Returns true if all indices of bones and vertices are valid.
static bool IsSoundMesh(const MeshDesc &mesh, u32 bones)
{
    u64 indices = 0;
    for (const MeshGroup &group : mesh.mGroups)
    {
        indices += group.mIndexCount;
    }
    const auto hasItsBones = [bones](const MeshVertex &vertex)
    {
        for (u32 i = 0; i < 4; ++i)
        {
            if (vertex.mWeights[i] > 0 && vertex.mBones[i] >= bones)
            {
                return false;
            }
        }
        return true;
    };
    return indices == mesh.mIndices.mCount && std::all_of(mesh.mVertices.begin(), mesh.mVertices.end(), hasItsBones);
}

static bool AreSoundBones(Span<const ModelBone> bones)
{
    for (u32 bone = 0; bone < bones.mCount; ++bone)
    {
        const i32 parent = bones[bone].mParent;
        if (bone == 0 ? parent != kNoBone : parent < 0 || parent >= static_cast<i32>(bone))
        {
            return false;
        }
    }
    return bones.mCount > 0 && bones.mCount <= kMaxBones;
}

static u8 GetStrongestBone(const MeshVertex &vertex)
{
    return vertex.mBones[std::max_element(vertex.mWeights, vertex.mWeights + 4) - vertex.mWeights];
}

/// Computes the place of each bone in the bind pose.
static bool PlaceBones(Span<const ModelBone> bones, DynamicArray<BoneTransform> &outPlaces)
{
    if (!outPlaces.ReserveArray(bones.mCount))
    {
        return false;
    }
    for (const ModelBone &bone : bones)
    {
        outPlaces.AppendToArray(bone.mParent == kNoBone ? bone.mReference : outPlaces[bone.mParent] * bone.mReference);
    }
    return true;
}

/// Takes the given boxes. For bones without one, makes a box around the vertices that mostly follow them.
static bool MakeBoneBoxes(const ModelDesc &model, const DynamicArray<BoneTransform> &places,
                          DynamicArray<BoneBox> &outBoxes)
{
    if (!outBoxes.ReserveArray(model.mBones.mCount))
    {
        return false;
    }
    for (const ModelBone &bone : model.mBones)
    {
        outBoxes.AppendToArray({bone.mBox});
    }
    for (const MeshVertex &vertex : model.mMesh.mVertices)
    {
        const u8 bone = GetStrongestBone(vertex);
        const Bounds &given = model.mBones[bone].mBox;
        if (given.x.mMin > given.x.mMax)
        {
            const BoneTransform &place = places[bone];
            outBoxes[bone].mBox.IncludePoint(
                RotateVector3ByQuaternion(ConjugateQuaternion(place.mRotation), vertex.mPosition - place.mPosition));
        }
    }
    for (BoneBox &box : outBoxes)
    {
        box.mFlags = box.mBox.x.mMin <= box.mBox.x.mMax ? BoneBox::kIsPresent : 0;
    }
    return true;
}

/// Vertices of meshes without a skin are stored in the space of their bone.
static bool WriteMesh(Stream &file, const char *name, const MeshDesc &mesh, const DynamicArray<BoneTransform> &places,
                      bool isSkinned, bool isFarLevel)
{
    DynamicArray<MeshVertex> moved;
    MeshDesc desc = mesh;
    if (!isSkinned)
    {
        if (!moved.ReserveArray(mesh.mVertices.mCount))
        {
            return false;
        }
        for (MeshVertex vertex : mesh.mVertices)
        {
            const u8 bone = GetStrongestBone(vertex);
            const Quaternion back = ConjugateQuaternion(places[bone].mRotation);
            vertex.mPosition = RotateVector3ByQuaternion(back, vertex.mPosition - places[bone].mPosition);
            vertex.mNormal = RotateVector3ByQuaternion(back, vertex.mNormal);
            vertex.mTangent = RotateVector3ByQuaternion(back, vertex.mTangent);
            vertex.mBinormal = RotateVector3ByQuaternion(back, vertex.mBinormal);
            vertex.mBones[0] = bone;
            const f32 weights[4] = {1, 0, 0, 0};
            std::copy(weights, weights + 4, vertex.mWeights);
            moved.AppendToArray(vertex);
        }
        desc.mVertices = moved;
    }
    DynamicArray<ModelVertex> vertices;
    if (!PackMeshVertices(desc, vertices))
    {
        return false;
    }
    WriteMeshBlock(file, name, vertices, mesh.mIndices, mesh.mGroups, isFarLevel);
    return true;
}

static bool IsSoundModel(const ModelDesc &model)
{
    const u32 bones = model.mBones.mCount;
    const auto isSoundLevel = [bones](const ModelLevel &level) { return IsSoundMesh(level.mMesh, bones); };
    const auto hasBone = [bones](const ModelLocatorDesc &locator) { return locator.mBone < static_cast<i32>(bones); };
    return AreSoundBones(model.mBones) && IsSoundMesh(model.mMesh, bones) && model.mBoneDetails.mCount <= 3 &&
           std::all_of(model.mLevels.begin(), model.mLevels.end(), isSoundLevel) &&
           std::all_of(model.mLocators.begin(), model.mLocators.end(), hasBone);
}

bool WriteModel(Stream &file, const ModelDesc &model)
{
    DynamicArray<BoneTransform> places;
    DynamicArray<BoneBox> boxes;
    if (!IsSoundModel(model) || !PlaceBones(model.mBones, places) || !MakeBoneBoxes(model, places, boxes))
    {
        return false;
    }
    Bounds box;
    for (const MeshVertex &vertex : model.mMesh.mVertices)
    {
        box.IncludePoint(vertex.mPosition);
    }
    WriteSkeletonChunk(file, model, model.mMesh.mVertices.IsEmpty() ? Bounds{{0, 0}, {0, 0}, {0, 0}} : box);
    WriteBoneBoxChunk(file, model.mName, boxes);
    if (!model.mLocators.IsEmpty())
    {
        WriteLocatorChunk(file, model.mName, model.mLocators);
    }
    if (!model.mSounds.IsEmpty())
    {
        WriteModelSoundChunk(file, model.mName, model.mSounds);
    }
    if (!WriteMesh(file, model.mName, model.mMesh, places, model.mIsSkinned, false))
    {
        return false;
    }
    for (const ModelLevel &level : model.mLevels)
    {
        WriteModelLevelChunk(file, model.mName, level.mName, level.mDistance);
        if (!WriteMesh(file, level.mName, level.mMesh, places, model.mIsSkinned, true))
        {
            return false;
        }
    }
    return true;
}
}
