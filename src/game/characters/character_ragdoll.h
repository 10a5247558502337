#pragma once

#include "core/containers/dynamic_array.h"
#include "game/objects/model_ragdoll.h"

namespace Kovra
{
class ActorClient;
class Stream;

/// Start-up: how hits act on ragdolls can be set from the console.
void RegisterRagdollImpulseVariables();

// What a checkpoint and other machines know of how a character lies. Read, it is kept for his client half, which lies
// down so.
void WriteFallenPose(Stream &stream, EntityId character);
void ReadFallenPose(Stream &stream, EntityId character);
/// Those that nobody has taken.
void ForgetFallenPoses();

// Each machine lets the dead fall by itself. Once one has come to rest on the host, he lies so on all of them.
void StartFallenPoses();
/// Host, at a network tick.
void TellWhereTheDeadLie();

/// A character that has fallen. It lasts until he gets up or goes, or until too many lie about.
class CharacterRagdoll final : public ModelRagdoll, public RagdolledCharacter
{
public:
    /// Null when the character has no model, or no ragdoll that fits it. impulse: at that point, in kilogram metres a
    /// second.
    static CharacterRagdoll *Start(ActorClient &character, const Vector3 &impulse, const Vector3 &point);
    ~CharacterRagdoll() override;

    /// By somebody who shoots or strikes at him as he lies there.
    void HitAgain(const Vector3 &impulse, const Vector3 &point);
    /// By somebody who has to do with him.
    void Disturb();
    /// True once each time.
    bool HasComeToRest();
    /// Not at once, so that nobody sees him jump.
    void LieDownAs(DynamicArray<BodyPlace> &&bodies);
    void MoveToGoal();
    /// Each frame: whoever may get up again is given up last.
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
