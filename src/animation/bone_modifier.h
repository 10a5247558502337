#pragma once

#include "core/types.h"

namespace Kovra
{
class ModelInstance;

/// Changes a model's pose after its clips: wheels that follow the ground, a head that turns. It enters itself with the
/// model, and its maker deletes it, before the model or after.
class BoneModifier
{
public:
    /// isUpdated: Update runs in each frame. isApplied: Apply runs for each pose. Null: it changes nothing.
    BoneModifier(ModelInstance *model, bool isUpdated, bool isApplied);
    virtual ~BoneModifier();
    BoneModifier(const BoneModifier &) = delete;
    BoneModifier &operator=(const BoneModifier &) = delete;

    /// Seconds.
    virtual void Update(f32) {}
    /// These bones, the last one included, have just been sampled. Several times a frame, perhaps in a job: take the
    /// time from Update.
    virtual void Apply(u32, u32) {}
    /// The model is going.
    virtual void Detach() { mModel = nullptr; }

    ModelInstance *GetModel() const { return mModel; }

private:
    ModelInstance *mModel;
};
}
