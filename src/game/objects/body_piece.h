#pragma once

// A piece that has come off a character: a helmet or a part of its equipment. It exists on this machine only, and for a
// short time. To break one off, call RequestSpawn (game/objects/deferred_spawns.h). Pieces that bend, such as straps,
// have a ragdoll named after their model.

#include "game/objects/deferred_spawns.h"
#include "game/objects/model_ragdoll.h"
#include "game/objects/physical_object_client.h"
#include "physics/collision/collision_shape.h"

namespace Kovra
{
/// Meaning of DeferredSpawn::mValues for body pieces.
enum BodyPieceValue : u32
{
    PieceModel,
    PieceEffect, // blueprint of the effect that removes it; 0: removed at once
    PieceSurface,
};

class BodyPieceClient : public PhysicalObjectClient, public SpawnedObject
{
public:
    static constexpr u16 kClass = 0x8025;

    BodyPieceClient(EntityId id, const DeferredSpawn &request);
    ~BodyPieceClient() override;

    bool HasRagdoll() const { return mRagdoll && mRagdoll->GetRagdoll(); }

    /// Starts to remove it.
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
    Vector3 mRestPlace; // where it was when mRestTime began
};

/// Does nothing if the model isn't loaded or there are already 32 pieces.
void CreateBodyPiece(const DeferredSpawn &request);
}
