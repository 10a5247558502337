#pragma once

#include "core/types.h"

namespace Kovra
{
class ModelInstance;

/// Changes a model's pose after its clips: wheels that follow the ground, a head that turns. It registers itself with
/// the model. Its creator deletes it, before or after the model.
class BoneModifier
{
public:
    /// isUpdated: Update runs in each frame. isApplied: Apply runs for each pose. Without a model it does nothing.
    BoneModifier(ModelInstance *model, bool isUpdated, bool isApplied);
    virtual ~BoneModifier();
    BoneModifier(const BoneModifier &) = delete;
    BoneModifier &operator=(const BoneModifier &) = delete;

    /// Seconds.
    virtual void Update(f32) {}
    /// Called when the bones from the first to the last (inclusive) have just been sampled. May run several times a
    /// frame, and in a job: take the time from Update.
    virtual void Apply(u32, u32) {}
    /// Called when the model is being destroyed.
    virtual void Detach() { mModel = nullptr; }

    ModelInstance *GetModel() const { return mModel; }

private:
    ModelInstance *mModel;
};
}
