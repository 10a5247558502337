#pragma once

#include "animation/bone_modifier.h"
#include "core/text/name_hash.h"
#include "render/models/model_attachment.h"
#include "render/models/model_drawing.h"
#include "render/models/models.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/stores/resource_chunks.h"

#include <gtest/gtest.h>

#include <vector>

namespace Kovra
{
/// Builds a mesh of boxes, each of which follows a bone.
class BoxModel
{
public:
    std::vector<MeshVertex> mVertices;
    std::vector<u16> mIndices;
    std::vector<MeshGroup> mGroups;
    std::vector<ModelBone> mBones;
    std::vector<ModelLocatorDesc> mLocators;

    /// In model space. A new material starts a new group.
    void AddBox(const Vector3 &min, const Vector3 &max, NameHash material, u8 bone, i32 slot = 0)
    {
        const Vector3 size = max - min;
        const Vector3 x = {size.x, 0, 0}, y = {0, size.y, 0}, z = {0, 0, size.z};
        if (mGroups.empty() || mGroups.back().mMaterial != material || mGroups.back().mVisibilitySlot != slot)
        {
            mGroups.push_back({.mMaterial = material, .mVisibilitySlot = slot});
        }
        for (const auto &[corner, side1, side2] : {std::tuple{min, y, x},
                                                   std::tuple{min, z, y},
                                                   std::tuple{min, x, z},
                                                   std::tuple{max, -x, -y},
                                                   std::tuple{max, -y, -z},
                                                   std::tuple{max, -z, -x}})
        {
            AddQuad(corner, side1, side2, bone);
        }
    }

    MeshDesc GetMesh() const { return {mVertices, mIndices, mGroups}; }

    ModelDesc GetDesc(const char *name) const
    {
        return {.mName = name, .mBones = mBones, .mMesh = GetMesh(), .mLocators = mLocators};
    }

private:
    void AddQuad(const Vector3 &corner, const Vector3 &side1, const Vector3 &side2, u8 bone)
    {
        const u16 first = static_cast<u16>(mVertices.size());
        const Vector3 normal = Normalised(Cross3(side1, side2));
        for (const Vector2 &uv : {Vector2{0, 0}, Vector2{1, 0}, Vector2{1, 1}, Vector2{0, 1}})
        {
            mVertices.push_back(
                {.mPosition = corner + side1 * uv.x + side2 * uv.y, .mNormal = normal, .mUv = uv, .mBones = {bone}});
        }
        for (const u16 index : {0, 1, 2, 0, 2, 3})
        {
            mIndices.push_back(static_cast<u16>(first + index));
        }
        mGroups.back().mIndexCount += 6;
    }
};

/// A pole of three parts, each one metre long, standing on the ground. The middle part is thinner.
inline BoxModel MakePole(NameHash material = 0)
{
    BoxModel pole;
    for (u32 bone = 0; bone < 3; ++bone)
    {
        const f32 bottom = -static_cast<f32>(bone);
        const f32 half = bone == 1 ? 0.1f : 0.2f;
        pole.mBones.push_back(
            {.mParent = static_cast<i32>(bone) - 1, .mReference = {{0, bone == 0 ? 0.0f : -1.0f, 0}, {}}});
        pole.AddBox({-half, bottom - 1, -half}, {half, bottom, half}, material, static_cast<u8>(bone));
    }
    pole.mLocators = {{.mName = "top", .mBone = 2, .mPosition = {0, -1, 0}}, {.mName = "base"}};
    return pole;
}

/// Rotates a bone about an axis, in addition to the clips.
class BendBone : public BoneModifier
{
public:
    BendBone(ModelInstance &model, u32 bone, const Vector3 &axis, f32 angle)
        : BoneModifier(&model, false, true), mBone(bone), mTurn(QuaternionFromAxisAngle(axis, angle))
    {
        model.InvalidateModelCaches();
    }

    void Apply(u32, u32) override
    {
        BoneTransform &bone = GetModel()->GetAnimationTree().GetPose().mBones[mBone];
        bone.mRotation = bone.mRotation * mTurn;
    }

private:
    u32 mBone;
    Quaternion mTurn;
};

inline bool LoadModel(const ModelDesc &model)
{
    ChunkFileWriter file;
    if (!WriteModel(file, model))
    {
        return false;
    }
    MemoryStream stream(file.Finish());
    return ReadChunks(stream, "model");
}
}
