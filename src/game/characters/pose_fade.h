#pragma once

#include "animation/bone_modifier.h"
#include "animation/pose.h"
#include "core/containers/dynamic_array.h"

namespace Kovra
{
/// Fades a model from its present pose in the world to that of its clips.
class PoseFade final : public BoneModifier
{
public:
    /// Call it before the model is placed there. seconds: length of the fade.
    PoseFade(ModelInstance &model, const Vector3 &position, const Matrix3 &orientation, f32 seconds);

    bool IsOver() const { return mTime >= mDuration; }

    void Update(f32 seconds) override { mTime += seconds; }
    void Apply(u32 first, u32 last) override;

private:
    DynamicArray<BoneTransform> mBones; // each under its parent
    const f32 mDuration;
    f32 mTime = 0;
};
}
