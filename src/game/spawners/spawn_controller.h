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
    i32 mSpawnsPerStep = 1; // at once; as much room must be free
};

/// Keeps a part of the level populated.
class SpawnController : public Node
{
public:
    static constexpr u16 kClass = 89;
    static constexpr u32 kMostPlayers = 4;

    enum ControllerFlag : u32
    {
        ChecksDistance = 0x1, // of the players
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

    /// For as many as play.
    const SpawnLimits &GetLimits() const;
    SpawnLimits &GetLimits() { return const_cast<SpawnLimits &>(std::as_const(*this).GetLimits()); }
    u32 GetInPlayCount() const { return mInPlay.GetCount(); }
    /// False: it didn't come from here.
    bool NoteSpawnedEnd(EntityId object, bool wasKilled);
    bool ReplaceSpawnedId(EntityId object, EntityId next) { return Kovra::ReplaceSpawnedId(mInPlay, object, next); }

    void Shutdown() override;
    void Update() override;
    bool HandleMessage(const EntityMessage &message) override;
    bool IsKindOf(u16 classId) const override { return classId == kClass || Node::IsKindOf(classId); }
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    bool SetProperty(NameHash key, const TypedValue &value) override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    SpawnLimits mLimits[kMostPlayers]; // for 1 to 4 players
    f32 mMinimumDelay = 1;             // seconds between two
    f32 mMaximumDelay = 1;
    f32 mMinimumGameDelay = 0; // further seconds, once there have been as many as may live at once
    f32 mMaximumGameDelay = 0;
    f32 mMinimumDistance = 1; // of the players
    f32 mMaximumDistance = 100;
    u32 mControllerFlags = 0;
    DynamicArray<SpawnTemplate> mTemplates;
    DynamicArray<PointSlot> mPoints;
    SpawnChooser mTemplateChooser;
    SpawnChooser mPointChooser;
    EntityId mGuidanceNode = kNoEntity; // for those that come
    EntityId mSquad = kNoEntity;        // for those whose point names none
    EntityId mLinkedActor = kNoEntity;  // nobody comes any more when he is dead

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
    void ReadPlainRecord(Stream &stream);
    void ReadPopulation(Stream &stream, u32 version);
    void WritePlainRecord(Stream &stream) const;

    f32 mTimer = 0;        // seconds until the next one may come
    f32 mGameTimer = -100; // the same; below -50 it isn't drawn yet
    i32 mSpawnedTotal = 0;
    i32 mRemovedTotal = 0;
    i32 mPlayerCount = -1; // the most there have been
    bool mHasToldReady = false;
    u8 mStoredBytes[2] = {}; // only travel with the record
    DynamicArray<EntityId> mInPlay;
    DynamicArray<SpawnRequest> mWaiting; // until there is room
};

const ClassInstanceTable<SpawnController> &GetSpawnControllers();

/// All characters but the players' and their comrades.
u32 CountLivingEnemies();

/// Something that a spawner may have made was killed, or has gone.
void NoteSpawnedEnd(EntityId object, bool wasKilled);
/// Somebody takes the place of somebody else, and counts as him for the spawners that made that one.
void NotifySpawnedReplaced(EntityId object, EntityId next);
}
