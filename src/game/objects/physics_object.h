#pragma once

// A loose object in a level: a crate, a barrel, debris. To place one where data is made:
//
//     PhysicsObject crate(id);
//     crate.SetBodyKind(BodyKind::Free);
//     crate.SetModelPartWord(HashName("crate"), 0);
//     crate.SetPosition({4, -1, 10});
//     WriteEntityChunk(crate, 0, file);

#include "game/objects/game_physical_object.h"
#include "game/objects/physical_object_client.h"

namespace Kovra
{
enum class BodyKind : u32;

/// Surface flags that this object has for probes of the world, which may be told to ignore them: see ProbeDistance.
struct ProbePasses
{
    bool m400 = false;
    bool m4000 = false;
    bool m2000 = true;
};

class PhysicsObject : public GamePhysicalObject
{
public:
    static constexpr u16 kClass = 7;

    explicit PhysicsObject(EntityId id);

    /// Gives it a body, or changes the kind of its body. Fixed objects block the navigation links that they cover.
    void SetBodyKind(BodyKind kind, bool updateNavigation = true);

    void ReapplyState() override;
    void Update() override;
    void TransferFields(RecordFields &fields) const override;
    void SendState() override;
    void WriteReplicatedState(Stream &stream) const override;
    void OnAbsenceChanged() override { mIsAnnounced = false; }

    ProbePasses mProbePasses;
    bool mBlocksView = false; // else AIs see through it

protected:
    void SetUpdated(bool isUpdated) override;

private:
    void TransferBodySettings(RecordFields &fields) const;

    bool mIsAnnounced = false; // to its client halves
    bool mIsToldIdle = false;  // they know that it is at rest
    bool mFlagA = true;        // stored only
};

class PhysicsObjectClient : public PhysicalObjectClient
{
public:
    explicit PhysicsObjectClient(EntityId id) : PhysicalObjectClient(PhysicsObject::kClass, id) {}

    void ReadSpawnData(Stream &stream, f32 time) override;
    void OnSpawnFlags(u32 stateFlags) override;
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    bool RayTest(const RayQuery &query, RayHit &hit) override;

    ProbePasses mProbePasses;
};
}
