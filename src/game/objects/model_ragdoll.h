#pragma once

#include "animation/bone_modifier.h"
#include "physics/ragdoll_slots.h"

namespace Kovra
{
/// A model that has fallen: its bones go where the bodies of a ragdoll lie. It lasts until its maker deletes it, or
/// until too many lie about.
class ModelRagdoll : public BoneModifier
{
public:
    /// Fills in the definition's and the model's part of the request. kNoRagdollSlot when there is no ragdoll of this
    /// name, when the model has no pose, and when there are too many. With mTimeBefore its clips play on for so long,
    /// and the ragdoll goes on as they moved it.
    [[nodiscard]] static RagdollHandle CreateSlot(ModelInstance &model, NameHash definition, RagdollRequest request);

    ModelRagdoll(ModelInstance &model, RagdollHandle slot) : BoneModifier(&model, false, true), mSlot(slot) {}
    ~ModelRagdoll() override;

    /// Each frame: the object goes along, and fades when it is time. False: it was given up.
    bool UpdatePlace();
    /// Null when it was given up.
    Ragdoll *GetRagdoll() const;
    RagdollHandle GetSlot() const { return mSlot; }
    /// impulse: at that point, in kilogram metres a second.
    void Hit(const Vector3 &impulse, const Vector3 &point);

    void Apply(u32 first, u32 last) override;

protected:
    const RagdollHandle mSlot; // may have gone
};
}
