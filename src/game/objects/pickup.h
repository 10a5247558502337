#pragma once

// Things that can be picked up: weapons, ammunition, items, flags, and the tags of killed players.
//
// A level's pickups come from its data; SpawnPickup creates others during the game. Players who take one get its
// content (GivePickup). The pickup is then hidden, and respawns after a while or is removed.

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
    Rounds, // ammunition for a weapon that the taker has
    Weapon,
    Item,
    Refill, // stays in place and refills an item when used
    Event,  // fires an event for the taker; also used for collectibles
    Flag,
    Tag,
};

inline constexpr u32 kNoPickupTeam = 4;

/// Its content, as both halves know it.
struct PickupContent
{
    NameHash mMatch = 0; // the weapon that its ammunition is for
    NameHash mItem = 0;
    NameHash mWeapon = 0;
    PickupKind mKind = PickupKind::Nothing;
    i32 mRefilled = 0; // key of the item that a refill is for
    i32 mValue = 0;    // stored only
    i32 mQuantity = 0;
    EntityId mOwner = kNoEntity; // tag: the killed player; flag: the player who dropped it
    i32 mEventValue = -1;
    NameHash mEffects[4] = {}; // the first two: pickup sounds for others and for players
    u32 mTeam = kNoPickupTeam;
    bool mWasSpawned = false;
    bool mIsTransient = false; // removed when it comes to rest
    bool mIsAtHome = false;    // a flag at its team's base
};

/// Describes a pickup to spawn during the game.
struct PickupRequest
{
    NameHash mBlueprint = 0;
    Vector3 mPosition;
    Matrix3 mOrientation;
    Vector3 mVelocity;
    Vector3 mAngularVelocity;
    i32 mQuantity = -1; // below 0: random, within the blueprint's limits
    u32 mTeam = kNoPickupTeam;
    bool mIsTransient = false;
    bool mFalls = true; // if false, it stays where it is
    EntityId mOwner = kNoEntity;
};

/// Seconds for which the flag of a turn has been carried or has lain somewhere. Flags bring it to players who join.
extern f32 gFlagTime;

class PickupObject : public GamePhysicalObject
{
public:
    static constexpr u16 kClass = 92;

    explicit PickupObject(EntityId id);
    ~PickupObject() override;

    const PickupContent &GetContent() const { return mContent; }
    bool IsTaken() const { return mIsTaken; }
    /// Also removed if the taker has no room for it.
    bool IsAlwaysTaken() const { return mIsAlwaysTaken; }
    void Take();
    void SetAtHome(bool isAtHome) { mContent.mIsAtHome = isAtHome; }
    /// Sets where it respawns.
    void SetSpawnPlace(const Vector3 &position, const Matrix3 &orientation);
    /// For events: the value sent with the taker's achievement event.
    void SetEventValue(i32 value) { mContent.mEventValue = value; }
    void SetQuantity(i32 quantity);
    /// For tags: the player who killed the owner.
    EntityId mSecondPlayer = kNoEntity;

    void ReapplyState() override;
    void Update() override;
    bool IsKindOf(u16 classId) const override { return classId == kClass; }
    void ApplyBlueprint(const Blueprint &blueprint) override;
    void TransferFields(RecordFields &fields) const override;
    /// Flags aren't saved: each match creates its own.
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
    /// Returns false if it has been removed.
    bool UpdateTimes();
    bool IsTimed() const;
    void UpdateRest();

    PickupContent mContent;
    Vector3 mSpawnPosition;
    Matrix3 mSpawnOrientation;
    f32 mLifetime = 0;        // seconds, if it expires
    f32 mRespawnInterval = 0; // seconds; 0: never respawns
    f32 mRespawnTimer = 0;
    f32 mAge = 0;
    f32 mRemovalTime = 0; // seconds until it is removed; 0: it stays
    f32 mSpawnTime = 0;   // game clock
    i32 mMaximumRespawns = -1;
    i32 mRespawns = 1;
    u32 mStoredState = 0; // bits without a meaning here
    bool mIsTaken = false;
    bool mIsExpiring = false;
    bool mIsAlwaysTaken = false;
    bool mIsListed = false; // counts towards the limit of 32
    bool mHangs = false;    // it was saved in mid-air, and doesn't fall
};

class PickupObjectClient : public PhysicalObjectClient
{
public:
    explicit PickupObjectClient(EntityId id);
    ~PickupObjectClient() override;

    const PickupContent &GetContent() const { return mContent; }
    bool IsTaken() const { return mIsTaken; }
    /// Returns whether a flag or tag belongs to this machine's player or his team.
    bool IsOwn() const { return mIsOwn; }
    EffectHandle GetMarker() const { return mMarker; }
    /// Call it when a player of this machine has changed teams.
    void RefreshTeamLook();

    void ReadSpawnData(Stream &stream, f32 time) override;
    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;

private:
    void SetTaken(bool isTaken);
    void ShowChange();
    EffectHandle ShowBlueprintEffect(NameHash key) const;
    /// Flags and tags look different to their own side.
    void ApplyTeamLook();
    /// Starts the marker that shows flags and tags from afar.
    void StartMarker();
    void MoveMarker();

    PickupContent mContent;
    EffectHandle mMarker = kNoEffect;
    EffectHandle mGlow = kNoEffect; // shown since it respawned
    f32 mMarkerHeight = 0;          // metres above the pickup
    bool mIsOwn = false;
    bool mIsTaken = false;
};

/// Host. Returns null if there is no such blueprint. If there are already 32, removes one of them.
PickupObject *SpawnPickup(const PickupRequest &request);

/// Host, for MessageId::TakePickup: gives the content to the taker, and removes the pickup if that worked. Flags and
/// tags are passed on to their game modes.
void GivePickup(EntityId pickup, GamePhysicalObject &taker);

/// Host: drops the character's current weapon for others to take.
void DropWeapon(const GamePhysicalObject &character);

/// Refills the weapon that a crate is for. Called when the character's hand is in the crate.
void UseRefill(const ActorClient &character, EntityId refill);

/// Call it each frame. This machine's player takes ammunition that he walks over, and whatever he reaches for.
void TakePickupsInFront();
/// Returns the weapon or item that the character could take, or null.
const PickupObjectClient *FindThingInReach(const ActorClient &character);
/// Returns true if the pickup is there and the character has a use and room for it.
bool CanUsePickup(const ActorClient &character, const PickupObjectClient &pickup);

const ClassInstanceTable<PickupObject> &GetPickups();
const ClassInstanceTable<PickupObjectClient> &GetPickupClients();

/// Any machine. Calls visit(pickup) for the pickups in a box, and for some just outside.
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

/// Tells whether a collectible was found in an earlier game. Entered by the player's records; null: none was.
extern bool (*gIsCollectibleFound)(i32 index);
}
