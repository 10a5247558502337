#pragma once

// Where enemies come from. A spawn controller keeps so many alive in a part of the level; each of them appears at one
// of its spawn points. The level's logic steers both with messages, and hears of each birth and death by events:
//
//     RequestSpawn, SetMaxInPlay, SetMaxToSpawn, ResetSpawnCount, DestroySpawned, KillSpawned
//
// On the host.

#include "entity/classes/nodes/node.h"
#include "entity/messages/message_ids.h"
#include "game/spawners/spawn_request.h"

namespace Kovra
{
class PhysicalObject;

namespace SpawnerEvent
{
inline constexpr u16 kKilled = 3;
inline constexpr u16 kAllDead = 120; // and nobody is left to come
inline constexpr u16 kSpawnCount = 120, kKillCount = 250;
inline constexpr u16 kLastCount = 100; // events 121 to 220 and 251 to 350 say how many there have been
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
        IsHiddenFromPlayers = 0x1, // nobody comes while a player could see it
        HasToldAllDead = 0x4,
        HasToldLimit = 0x8,
        UsesPositionNode = 0x10,
    };

    explicit SpawnPoint(EntityId id);
    ~SpawnPoint() override;

    /// Its own limits.
    bool CanSpawnHere(bool ignoresInPlay) const;
    /// A moment has gone by since the last one.
    bool IsRested() const;
    /// One without templates takes all.
    bool IsTemplateAllowed(const Blueprint *blueprint) const;
    /// Where whoever comes stands: this point, or its position node.
    const OrientedNode &GetPlace() const;

    /// Makes the object and puts it there. It isn't live yet: call FinishSpawn next. Null when its blueprint names no
    /// physical object.
    PhysicalObject *Spawn(const SpawnRequest &request);
    void FinishSpawn(PhysicalObject &object, const SpawnRequest &request);
    /// False: it didn't come from here.
    bool NoteSpawnedEnd(EntityId object, bool wasKilled);
    bool ReplaceSpawnedId(EntityId object, EntityId next);

    bool HandleMessage(const EntityMessage &message) override;
    bool IsKindOf(u16 classId) const override { return classId == kClass || OrientedNode::IsKindOf(classId); }
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    u32 mSpawnPointFlags = UsesPositionNode;
    EntityId mPositionNode = kNoEntity; // whoever comes stands there instead
    i32 mMaxToSpawn = kNoLimit;
    i32 mMaxInPlay = kNoLimit;
    f32 mReuseDelay = 1; // seconds
    DynamicArray<SpawnTemplate> mTemplates;
    SpawnChooser mChooser;
    EntityId mGuidanceNode = kNoEntity; // for those that come
    EntityId mSquad = kNoEntity;
    bool mSpawnsHidden = false;
    bool mSpawnsDownAndOut = false;

private:
    void PlaceSpawned(PhysicalObject &object, const SpawnRequest &request) const;
    void AnswerRequest(const EntityMessage &message);
    void CheckLimits();
    void ReadPlainRecord(Stream &stream);

    f32 mLastSpawnTime;
    i32 mSpawnedTotal = 0;
    DynamicArray<EntityId> mInPlay;
};

const ClassInstanceTable<SpawnPoint> &GetSpawnPoints();

// For both kinds of spawners.
/// To each of them, from the spawner.
void SendToSpawned(const BaseEntity &spawner, MessageId message, const DynamicArray<EntityId> &objects);
/// What a message makes of a limit. `least`: of relative changes.
i32 ChangeSpawnLimit(const EntityMessage &message, i32 limit, i32 least);
bool RemoveSpawnedId(DynamicArray<EntityId> &objects, EntityId object);
bool ReplaceSpawnedId(DynamicArray<EntityId> &objects, EntityId object, EntityId next);
}
