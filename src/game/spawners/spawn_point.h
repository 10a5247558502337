#pragma once

// Where enemies appear. A spawn controller keeps a number of them alive in a part of the level; each appears at one of
// its spawn points. The level's logic controls both with messages, and receives an event for each spawn and death:
//
//     RequestSpawn, SetMaxInPlay, SetMaxToSpawn, ResetSpawnCount, DestroySpawned, KillSpawned
//
// Runs on the host.

#include "entity/classes/nodes/node.h"
#include "entity/messages/message_ids.h"
#include "game/spawners/spawn_request.h"

namespace Kovra
{
class PhysicalObject;

namespace SpawnerEvent
{
inline constexpr u16 kKilled = 3;
inline constexpr u16 kAllDead = 120; // and no more will spawn
inline constexpr u16 kSpawnCount = 120, kKillCount = 250;
inline constexpr u16 kLastCount = 100; // events 121 to 220 and 251 to 350 carry the count
inline constexpr u16 kSpawned = 223;
inline constexpr u16 kLimitReached = 250;
inline constexpr u16 kReady = 10031;
inline constexpr u16 kNotReady = 10032;
}

class SpawnPoint : public OrientedNode
{
public:
    static constexpr u16 kClass = 90;
    static constexpr i32 kNoLimit = -1;

    enum SpawnPointFlag : u32
    {
        IsHiddenFromPlayers = 0x1, // doesn't spawn while a player could see it
        HasToldAllDead = 0x4,
        HasToldLimit = 0x8,
        UsesPositionNode = 0x10,
    };

    explicit SpawnPoint(EntityId id);
    ~SpawnPoint() override;

    /// Returns false if one of its own limits is reached.
    bool CanSpawnHere(bool ignoresInPlay) const;
    /// Returns true once mReuseDelay has passed since the last spawn.
    bool IsRested() const;
    /// Returns true if its list of templates has this blueprint or a parent of it, or is empty.
    bool IsTemplateAllowed(const Blueprint *blueprint) const;
    /// Returns where spawned objects are placed: this point or its position node.
    const OrientedNode &GetPlace() const;

    /// Creates and places the object. It isn't live until FinishSpawn is called. Returns null if the blueprint names no
    /// physical object.
    PhysicalObject *Spawn(const SpawnRequest &request);
    void FinishSpawn(PhysicalObject &object, const SpawnRequest &request);
    /// Returns false if the object wasn't spawned here.
    bool NoteSpawnedEnd(EntityId object, bool wasKilled);
    bool ReplaceSpawnedId(EntityId object, EntityId next);

    bool HandleMessage(const EntityMessage &message) override;
    bool IsKindOf(u16 classId) const override { return classId == kClass || OrientedNode::IsKindOf(classId); }
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;

    u32 mSpawnPointFlags = UsesPositionNode;
    EntityId mPositionNode = kNoEntity; // spawned objects are placed there instead
    i32 mMaxToSpawn = kNoLimit;
    i32 mMaxInPlay = kNoLimit;
    f32 mReuseDelay = 1; // seconds
    DynamicArray<SpawnTemplate> mTemplates;
    SpawnChooser mChooser;
    EntityId mGuidanceNode = kNoEntity; // for spawned characters
    EntityId mSquad = kNoEntity;
    bool mSpawnsHidden = false;
    bool mSpawnsDownAndOut = false;

private:
    void PlaceSpawned(PhysicalObject &object, const SpawnRequest &request) const;
    void AnswerRequest(const EntityMessage &message);
    void CheckLimits();
    void TransferPlainFields(RecordFields &fields) const;

    f32 mLastSpawnTime;
    i32 mSpawnedTotal = 0;
    DynamicArray<EntityId> mInPlay;
};

const ClassInstanceTable<SpawnPoint> &GetSpawnPoints();

// For both kinds of spawners.
/// Sends a message from the spawner to each of the objects.
void SendToSpawned(const BaseEntity &spawner, MessageId message, const DynamicArray<EntityId> &objects);
/// Applies a message that changes a limit, and returns the new limit. `least`: lower bound for relative changes.
i32 ChangeSpawnLimit(const EntityMessage &message, i32 limit, i32 least);
bool RemoveSpawnedId(DynamicArray<EntityId> &objects, EntityId object);
bool ReplaceSpawnedId(DynamicArray<EntityId> &objects, EntityId object, EntityId next);
}
