#pragma once

#include "core/containers/dynamic_array.h"
#include "game/objects/model_ragdoll.h"

namespace Kovra
{
class ActorClient;
class Stream;

/// Start-up: how hits act on ragdolls can be set from the console.
void RegisterRagdollImpulseVariables();

// The pose of a fallen character, for checkpoints and other machines. A pose that was read is kept until his client
// half takes it.
void WriteFallenPose(Stream &stream, EntityId character);
void ReadFallenPose(Stream &stream, EntityId character);
/// Discards the poses that no client half has taken.
void ForgetFallenPoses();

// Each machine lets the dead fall by itself. Once a body has come to rest on the host, it takes that pose on all of
// them, unless it lies on a vehicle or a lift.
void StartFallenPoses();
/// Host, at a network tick: sends the poses of bodies that have come to rest on the ground.
void TellWhereTheDeadLie();

/// The ragdoll of a character. It lasts until he gets up or is removed, or until there are too many.
class CharacterRagdoll final : public ModelRagdoll, public RagdolledCharacter
{
public:
    /// Returns null if the character has no model, or no ragdoll that fits it. impulse: at that point, in kilogram
    /// metres a second.
    static CharacterRagdoll *Start(ActorClient &character, const Vector3 &impulse, const Vector3 &point);
    ~CharacterRagdoll() override;

    /// Applies another shot or blow to him as he lies there.
    void HitAgain(const Vector3 &impulse, const Vector3 &point);
    /// Call it while somebody handles the body: it no longer follows the pose on the host.
    void Disturb();
    /// Returns true once each time the ragdoll comes to rest.
    bool HasComeToRest();
    /// Leads to another pose, gradually so that nobody sees him jump.
    void LieDownAs(DynamicArray<BodyPlace> &&bodies);
    void MoveToGoal();
    /// Each frame: protects characters who may get up again, so that their ragdolls are given up last.
    void UpdateProtection();

    bool MayGiveRagdollUp() const override;
    void ReleaseCharacterRagdoll() override;
    bool IsSeen() const override;

private:
    CharacterRagdoll(ActorClient &character, ModelInstance &model, RagdollHandle slot);

    bool MayRise() const;

    ActorClient &mCharacter;
    bool mIsAtRest = false;
    DynamicArray<BodyPlace> mStart, mGoal; // of its bodies; empty: it lies as it fell
    f32 mProgress = 0;                     // from one to the other
};
}
