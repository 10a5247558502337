#pragma once

#include "animation/bone_modifier.h"
#include "physics/ragdoll_slots.h"

namespace Kovra
{
class ActorClient;

/// Start-up: how hits act on ragdolls can be set from the console.
void RegisterRagdollImpulseVariables();

/// A character that has fallen: its model's bones go where the bodies of a ragdoll lie. It lasts until the character
/// gets up or goes, or until too many lie about.
class CharacterRagdoll final : public BoneModifier, public RagdolledCharacter
{
public:
    /// Null when the character has no model, or no ragdoll that fits it. impulse: at that point, in kilogram metres a
    /// second.
    static CharacterRagdoll *Start(ActorClient &character, const Vector3 &impulse, const Vector3 &point);
    ~CharacterRagdoll() override;

    /// Each frame: the character goes along. False: it was given up.
    bool UpdatePlace();
    /// Null when it was given up.
    Ragdoll *GetRagdoll() const;
    /// impulse: at that point, in kilogram metres a second.
    void Hit(const Vector3 &impulse, const Vector3 &point);

    void Apply(u32 first, u32 last) override;

    bool MayGiveRagdollUp() const override;
    void ReleaseCharacterRagdoll() override;

private:
    CharacterRagdoll(ActorClient &character, ModelInstance &model, RagdollHandle slot);

    ActorClient &mCharacter;
    const RagdollHandle mSlot;
};
}
