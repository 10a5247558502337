#pragma once

// Things that lie about and can be taken: weapons, rounds, items, flags, the tags of the fallen.
//
// A level's pickups come from its data. Others are made while it runs, by SpawnPickup. Who takes one gets what it holds
// (GivePickup); then it is hidden, and comes back after a while or goes.

#include "effects/effect_types.h"
#include "game/objects/game_physical_object.h"
#include "game/objects/physical_object_client.h"

namespace Kovra
{
class ActorClient;

/// Stored and sent numbers.
enum class PickupKind : i32
{
    Nothing,
    Rounds, // for a weapon that the taker has
    Weapon,
    Item,
    Refill, // stands there for good: who uses it fills up an item
    Event,  // tells the taker's links; also what is to be collected
    Flag,
    Tag,
};

inline constexpr u32 kNoPickupTeam = 4;

/// What it holds, as both halves know it.
struct PickupContent
{
    NameHash mMatch = 0; // the weapon that its rounds are for
    NameHash mItem = 0;
    NameHash mWeapon = 0;
    PickupKind mKind = PickupKind::Nothing;
    i32 mRefilled = 0; // key of the item that a refill is for
    i32 mValue = 0;    // stored only
    i32 mQuantity = 0;
    EntityId mOwner = kNoEntity; // of a tag the fallen player, of a flag who dropped it
    i32 mEventValue = -1;
    NameHash mEffects[4] = {}; // the first two: the sound for other takers, and for the player
    u32 mTeam = kNoPickupTeam;
    bool mWasSpawned = false;
    bool mIsTransient = false; // goes when it comes to rest
    bool mIsAtHome = false;    // a flag at its team's base
};

/// How to make one while the level runs.
struct PickupRequest
{
    NameHash mBlueprint = 0;
    Vector3 mPosition;
    Matrix3 mOrientation;
    Vector3 mVelocity;
    Vector3 mAngularVelocity;
    i32 mQuantity = -1; // below 0: drawn at random, as the blueprint says
    u32 mTeam = kNoPickupTeam;
    bool mIsTransient = false;
    bool mFalls = true; // else it stays where it is
    EntityId mOwner = kNoEntity;
};

class PickupObject : public GamePhysicalObject
{
public:
    static constexpr u16 kClass = 92;

    explicit PickupObject(EntityId id);
    ~PickupObject() override;

    const PickupContent &GetContent() const { return mContent; }
    bool IsTaken() const { return mIsTaken; }
    /// Taken also when the taker has no room for it.
    bool IsAlwaysTaken() const { return mIsAlwaysTaken; }
    void Take();
    void SetAtHome(bool isAtHome) { mContent.mIsAtHome = isAtHome; }
    /// Where it comes back.
    void SetSpawnPlace(const Vector3 &position, const Matrix3 &orientation);
    /// Of an event: what its taker's achievement event says.
    void SetEventValue(i32 value) { mContent.mEventValue = value; }
    void SetQuantity(i32 quantity) { mContent.mQuantity = quantity; }
    /// Of a tag: who killed its owner.
    EntityId mSecondPlayer = kNoEntity;

    void ReapplyState() override;
    void Update() override;
    bool IsKindOf(u16 classId) const override { return classId == kClass; }
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
    /// Each match has its own flags.
    bool IsSaved() const override
    {
        return !mContent.mIsTransient && mRemovalTime <= 0 && mContent.mKind != PickupKind::Flag;
    }
    void SendState() override;
    void WriteReplicatedState(Stream &stream) const override;
    void OnDamaged(const DamageRecord &record) override;

private:
    friend PickupObject *SpawnPickup(const PickupRequest &request);
    friend void RemoveOnePickup();

    u32 GetStateWord() const;
    void SetListed(bool isListed);
    void Respawn();
    /// False when it has gone.
    bool UpdateTimes();
    bool IsTimed() const;
    void UpdateRest();
    void SettleFlag();

    PickupContent mContent;
    Vector3 mSpawnPosition;
    Matrix3 mSpawnOrientation;
    f32 mLifetime = 0;        // seconds, of one that expires
    f32 mRespawnInterval = 0; // seconds; 0: never comes back
    f32 mRespawnTimer = 0;
    f32 mAge = 0;
    f32 mRemovalTime = 0; // seconds until it goes; 0: it doesn't
    f32 mSpawnTime = 0;   // game clock
    i32 mMaximumRespawns = -1;
    i32 mRespawns = 1;
    u32 mStoredState = 0; // bits that have no meaning here
    bool mIsTaken = false;
    bool mIsExpiring = false;
    bool mIsAlwaysTaken = false;
    bool mIsListed = false; // counts among those of which there may be 32
    bool mHangs = false;    // where it was saved, and doesn't fall
};

class PickupObjectClient : public PhysicalObjectClient
{
public:
    explicit PickupObjectClient(EntityId id);
    ~PickupObjectClient() override;

    const PickupContent &GetContent() const { return mContent; }
    bool IsTaken() const { return mIsTaken; }
    EffectHandle GetMarker() const { return mMarker; }
    /// When a player of this machine has come to another team.
    void RefreshTeamLook();

    void ReadSpawnData(Stream &stream, f32 time) override;
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;

    /// Of a flag: who asked to bring it back, or kNoEntity.
    EntityId mReturner = kNoEntity;

private:
    void SetTaken(bool isTaken);
    void ShowChange();
    EffectHandle ShowBlueprintEffect(NameHash key) const;
    /// Flags and tags look another way to those whose they are.
    void ApplyTeamLook();
    /// What shows from afar where they lie.
    void StartMarker();
    void MoveMarker();

    PickupContent mContent;
    EffectHandle mMarker = kNoEffect;
    EffectHandle mGlow = kNoEffect; // since it came back
    f32 mMarkerHeight = 0;          // above it
    bool mIsOwn = false;            // of this machine's player, or of his team
    bool mIsTaken = false;
};

/// Host. Null, and nothing happens, without such a blueprint. When 32 lie about one of them goes.
PickupObject *SpawnPickup(const PickupRequest &request);

/// Host, for MessageId::TakePickup: gives the taker what it holds, and takes it away when that worked. Flags and tags
/// are the game modes'.
void GivePickup(EntityId pickup, GamePhysicalObject &taker);

/// Host: the weapon in its hands falls to the ground, for others to take.
void DropWeapon(const GamePhysicalObject &character);

/// Fills up the weapon that a refill is for, when the hand is in the crate.
void UseRefill(const ActorClient &character, EntityId refill);

/// Each frame, for this machine's player: he takes rounds that he walks over, and what he reaches for.
void TakePickupsInFront();
/// The weapon or item that he would take. Null when there is none.
const PickupObjectClient *FindThingInReach(const ActorClient &character);
/// It is there, and he has a use and room for it.
bool CanUsePickup(const ActorClient &character, const PickupObjectClient &pickup);

const ClassInstanceTable<PickupObject> &GetPickups();
const ClassInstanceTable<PickupObjectClient> &GetPickupClients();

/// Calls visit(pickup) for those in a box, and for some that are just outside; on any machine.
template <class Visit>
void VisitPickupsInBox(const Bounds &box, Visit &&visit)
{
    BoxWalkObjects(box,
                   [&](CollidableObject &object)
                   {
                       if (object.GetRayKind() == PickupObject::kClass)
                       {
                           visit(static_cast<PickupObjectClient &>(object));
                       }
                   });
}

/// Whether something to be collected was found in an earlier game. Entered by the player's records; null: nothing was.
extern bool (*gIsCollectibleFound)(i32 index);
}
