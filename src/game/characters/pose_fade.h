#pragma once

#include "animation/bone_modifier.h"
#include "animation/pose.h"
#include "core/containers/dynamic_array.h"

namespace Kovra
{
/// Leads a model from the pose that it has now, wherever its bones are in the world, over to what its clips say.
class PoseFade final : public BoneModifier
{
public:
    /// The model is about to be placed there. seconds: that it takes.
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
