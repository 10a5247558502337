#pragma once

#include "animation/bone_modifier.h"
#include "physics/ragdoll_slots.h"

namespace Kovra
{
/// Moves a model's bones with the bodies of a ragdoll. The creator owns it, but the ragdoll itself may be removed
/// earlier if there are too many.
class ModelRagdoll : public BoneModifier
{
public:
    /// Fills in the definition's and the model's part of the request. Returns kNoRagdollSlot if there is no ragdoll of
    /// this name, the model has no pose, or there are too many ragdolls. If mTimeBefore is set, the clips advance by
    /// that time first, and the ragdoll continues their movement.
    [[nodiscard]] static RagdollHandle CreateSlot(ModelInstance &model, NameHash definition, RagdollRequest request);

    ModelRagdoll(ModelInstance &model, RagdollHandle slot) : BoneModifier(&model, false, true), mSlot(slot) {}
    ~ModelRagdoll() override;

    /// Call it each frame. Fades the model when it is time. Returns false once the ragdoll is gone.
    bool UpdatePlace();
    /// Returns null if the ragdoll has been removed.
    Ragdoll *GetRagdoll() const;
    RagdollHandle GetSlot() const { return mSlot; }
    /// impulse: in kilogram metres a second, applied at `point`.
    void Hit(const Vector3 &impulse, const Vector3 &point);

    void Apply(u32 first, u32 last) override;

protected:
    const RagdollHandle mSlot; // may no longer be valid
};
}
