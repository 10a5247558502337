#pragma once

#include "game/spawners/spawn_point.h"

#include <utility>

namespace Kovra
{
class Actor;

struct SpawnLimits
{
    i32 mMaxInPlay = 3;
    i32 mMaxToSpawn = 6;    // SpawnPoint::kNoLimit
    i32 mSpawnsPerStep = 1; // spawned together, once there is room for all of them
};

/// Keeps a part of the level populated.
class SpawnController : public Node
{
public:
    static constexpr u16 kClass = 89;
    static constexpr u32 kMostPlayers = 4;

    enum ControllerFlag : u32
    {
        ChecksDistance = 0x1, // to the players
        OnlyInView = 0x2,
        OnlyOutOfView = 0x4,
        HasToldAllDead = 0x8,
        HasToldLimit = 0x10,
        OnlyOnRequest = 0x20,
    };

    struct PointSlot
    {
        EntityId mPoint = kNoEntity;
        f32 mWeight = 1;
    };

    explicit SpawnController(EntityId id);
    ~SpawnController() override;

    /// The limits for the current number of players.
    const SpawnLimits &GetLimits() const;
    SpawnLimits &GetLimits() { return const_cast<SpawnLimits &>(std::as_const(*this).GetLimits()); }
    u32 GetInPlayCount() const { return mInPlay.GetCount(); }
    /// Returns false if the object wasn't spawned here.
    bool NoteSpawnedEnd(EntityId object, bool wasKilled);
    bool ReplaceSpawnedId(EntityId object, EntityId next) { return Kovra::ReplaceSpawnedId(mInPlay, object, next); }

    void Shutdown() override;
    void Update() override;
    bool HandleMessage(const EntityMessage &message) override;
    bool IsKindOf(u16 classId) const override { return classId == kClass || Node::IsKindOf(classId); }
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    bool SetProperty(NameHash key, const TypedValue &value) override;
    void TransferFields(RecordFields &fields) const override;

    SpawnLimits mLimits[kMostPlayers]; // for 1 to 4 players
    f32 mMinimumDelay = 1;             // seconds between two spawns
    f32 mMaximumDelay = 1;
    f32 mMinimumGameDelay = 0; // additional seconds between two, after the first mMaxInPlay spawns
    f32 mMaximumGameDelay = 0;
    f32 mMinimumDistance = 1; // metres to the players
    f32 mMaximumDistance = 100;
    u32 mControllerFlags = 0;
    DynamicArray<SpawnTemplate> mTemplates;
    DynamicArray<PointSlot> mPoints;
    SpawnChooser mTemplateChooser;
    SpawnChooser mPointChooser;
    EntityId mGuidanceNode = kNoEntity; // for spawned characters
    EntityId mSquad = kNoEntity;        // for characters whose spawn point names none
    EntityId mLinkedActor = kNoEntity;  // spawning stops when this character dies

private:
    i32 GetPlayerCount() const;
    bool IsSpent() const;
    bool HasRoom() const;
    bool CanSpawnAtAll() const;
    bool CanSpawn() const;
    bool MayUsePoint(const SpawnPoint &point) const;
    bool MayUsePointNear(const SpawnPoint &point, const Actor &player) const;
    bool ChooseTemplate(SpawnTemplate &outTemplate);
    bool ChoosePoint(SpawnRequest &request);
    void AnswerRequest(const EntityMessage &message);
    void Spawn(const SpawnRequest &request);
    void CountSpawned(EntityId object);
    void CheckLimits();
    void TellReady();
    DynamicArray<EntityId> FindAllInPlay() const;
    void TransferPlainFields(RecordFields &fields) const;
    void TransferPopulation(RecordFields &fields, u32 version) const;

    f32 mTimer = 0;        // seconds until the next spawn
    f32 mGameTimer = -100; // additional seconds until then; below -50: not drawn yet
    i32 mSpawnedTotal = 0;
    i32 mRemovedTotal = 0;
    i32 mPlayerCount = -1; // the highest number so far
    bool mHasToldReady = false;
    u8 mStoredBytes[2] = {}; // only kept for saving
    DynamicArray<EntityId> mInPlay;
    DynamicArray<SpawnRequest> mWaiting; // requests that wait until there is room
};

const ClassInstanceTable<SpawnController> &GetSpawnControllers();

/// Counts all living characters except the players and their comrades.
u32 CountLivingEnemies();

/// Call it when an object that a spawner may have made was killed or removed.
void NoteSpawnedEnd(EntityId object, bool wasKilled);
/// Call it when one character replaces another: it counts for the spawners that made the old one.
void NotifySpawnedReplaced(EntityId object, EntityId next);
}
