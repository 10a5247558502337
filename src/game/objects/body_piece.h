#pragma once

// A piece that has come off a character: a helmet, a part of its equipment. Only this machine has it, and only for a
// while. Whoever breaks one off calls RequestSpawn (game/objects/deferred_spawns.h). A piece that bends, such as a
// strap, has a ragdoll of its model's name.

#include "game/objects/deferred_spawns.h"
#include "game/objects/model_ragdoll.h"
#include "game/objects/physical_object_client.h"
#include "physics/collision/collision_shape.h"

namespace Kovra
{
/// What DeferredSpawn::mValues mean for one.
enum BodyPieceValue : u32
{
    PieceModel,
    PieceEffect, // blueprint with which it disappears; 0: it just goes
    PieceSurface,
};

class BodyPieceClient : public PhysicalObjectClient, public SpawnedObject
{
public:
    static constexpr u16 kClass = 0x8025;

    BodyPieceClient(EntityId id, const DeferredSpawn &request);
    ~BodyPieceClient() override;

    bool HasRagdoll() const { return mRagdoll && mRagdoll->GetRagdoll(); }

    /// It starts to disappear.
    void Expire() override;
    void Update() override;
    void Shutdown() override;
    void OnDamageEvent(const DamageRecord &record, bool isFatal) override;
    NameHash GetTypeKey() const override { return mSurface; }

private:
    bool StartRagdoll(const DeferredSpawn &request);
    void MakeBody(const DeferredSpawn &request);
    bool UpdateRest();

    EntityCollisionShape mShape;
    ModelRagdoll *mRagdoll = nullptr;
    const NameHash mEffectName;
    const NameHash mSurface;
    f32 mRestTime = 0;
    Vector3 mRestPlace; // since then
};

/// Nothing without its model, and while there are 32.
void CreateBodyPiece(const DeferredSpawn &request);
}
