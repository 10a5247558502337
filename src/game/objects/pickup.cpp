#include "game/objects/pickup.h"

#include "core/maths/random.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_sync.h"
#include "entity/messages/achievement_triggers.h"
#include "entity/messages/message_router.h"
#include "entity/messages/remote_messages.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/match/flags.h"
#include "game/match/tags.h"
#include "game/moves/framework/move_requests.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/player/player_controller.h"
#include "game/objects/object_states.h"
#include "game/objects/pickup_records.h"
#include "game/objects/thing_attributes.h"
#include "game/weapons/item.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/item_types.h"
#include "physics/collision/ray_cast.h"
#include "physics/collision/sweep.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"
#include "world/object_templates.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kRecordVersion = 5;
constexpr u32 kBaseRecordVersion = 1003;
constexpr u32 kMostListed = 32;
constexpr f32 kRemovalDelay = 5;     // seconds from being taken to its removal
constexpr f32 kFarthestPlayer = 200; // metres; farther ones don't count
constexpr f32 kGroundDistance = 0.05f;
constexpr u32 kCollisionMask = 0xFFFFFFC1; // characters and vehicles walk through them
constexpr u16 kPassedSurface = 0x200;

constexpr u16 kTakenEvent = 221;
constexpr u16 kBackEvent = 222;

enum PickupStateBit : u32
{
    PickupIsTaken = 1,
    PickupIsExpiring = 2,
    // In checkpoints
    PickupIsListed = 4,
    PickupHangs = 8,
};
constexpr u32 kKnownBits = PickupIsTaken | PickupIsExpiring | PickupIsListed | PickupHangs;

constinit ClassInstanceTable<PickupObject> sPickups{32};
u32 sListedCount;
}

const ClassInstanceTable<PickupObject> &GetPickups()
{
    return sPickups;
}

PickupObject::PickupObject(EntityId id) : GamePhysicalObject(kClass, id)
{
    mBlueprintCategory = kPickupCategory;
    SetPhysicsComponent(CreatePhysicsComponent(BodyKind::Free));
    if (PhysicsComponent *physics = GetPhysicsComponent())
    {
        physics->SetPhysicsBodyFlag(BodyPassesOthers, true);
        physics->SetPhysicsBodyFlag(BodyLiesOnOthers, true); // else it would vanish in crates and barrels
        physics->SetPhysicsBodyCollisionMask(kCollisionMask);
    }
    RemoveFromSyncTable(*this); // it sends its state when that changes
    sPickups.AddClassInstance(*this);
}

PickupObject::~PickupObject()
{
    SetListed(false);
    sPickups.RemoveClassInstance(*this);
}

void PickupObject::SetListed(bool isListed)
{
    sListedCount += u32(isListed) - u32(mIsListed);
    mIsListed = isListed;
}

void PickupObject::ApplyBlueprint(const Blueprint &blueprint)
{
    mLifetime = GetBlueprintFloat(&blueprint, 0xFCC5F4ED, 0);
    mRespawnInterval = GetBlueprintFloat(&blueprint, PickupAttribute::kRespawnInterval, 0);
    mMaximumRespawns = GetBlueprintInteger(&blueprint, 0x9F05FBFC, -1);
    const bool isStill = GetBlueprintBool(&blueprint, 0x25B0303A, true);
    SetStateFlag(AnimationFollowsBody, !isStill);
    SetStateFlag(AnimationMayFollowBody, !GetBlueprintBool(&blueprint, 0x989A8403, isStill));
    const ObjectTemplate *made = ResolveAlias(FindTypedRecordById(GetBlueprintInt(&blueprint, 0xE7814C81, 0)));
    if (made && made->mType == WorldObjectType::Model)
    {
        const auto &model = static_cast<const ModelTemplate &>(*made);
        SetModelAndAnimation(model.mModel, model.mClip);
    }
    else if (const NameHash skin = GetBlueprintInt(&blueprint, HashName("Skin"), 0))
    {
        SetModelAndAnimation(skin, GetBlueprintInt(&blueprint, HashName("Animation"), 0));
        mAnimationTime = RandomUnitFloat();
    }
    GamePhysicalObject::ApplyBlueprint(blueprint);
    ReadPickupContent(mContent, blueprint);
    mIsAlwaysTaken = GetBlueprintBool(&blueprint, PickupAttribute::kIsAlwaysTaken, false);
    const f32 mass = GetBlueprintFloat(&blueprint, PickupAttribute::kMass, 30);
    if (GetPhysicsComponent() && mass > 0)
    {
        GetPhysicsComponent()->SetPhysicsBodyInverseMass(1 / mass);
    }
}

void PickupObject::ReapplyState()
{
    GamePhysicalObject::ReapplyState();
    mSpawnTime = gFrameTimer.mGameClock;
    PhysicsComponent *physics = GetPhysicsComponent();
    if (!physics)
    {
        return;
    }
    if (mContent.mKind == PickupKind::Refill)
    {
        physics->SetPhysicsBodyFlag(BodyPassesOthers, false);
        physics->SetPhysicsBodyCollisionMask(~0u);
        physics->SetPhysicsComponentMode(BodyKind::Fixed);
    }
    else
    {
        const bool isTag = mContent.mKind == PickupKind::Tag;
        const u16 passed = isTag ? 0 : kPassedSurface; // a tag beyond the level's border would be lost
        physics->SetPhysicsBodyFlag(BodyReportsImpacts, true);
        physics->SetPhysicsBodyFilterWord(physics->GetPhysicsBodyFilterWord() | passed);
        SetStateFlag(PassesRays, !isTag); // tags can be shot
    }
    if (const Blueprint *blueprint = FindObjectBlueprint(*this))
    {
        physics->SetPhysicsBodyShapeKind(
            static_cast<BodyShapeKind>(GetBlueprintInteger(blueprint, ThrownAttribute::kShapeKind, 0)));
    }
    if (mIsTaken || mHangs)
    {
        mHangs = false;
        physics->SetPhysicsBodyInactive(true);
    }
    else if (mContent.mKind == PickupKind::Flag)
    {
        physics->SetPhysicsBodyContactMode(BodyTurns::None); // it falls upright, and stays where it lands
        physics->SetRestitution(0);
    }
}

// Taking and respawning

void PickupObject::SetSpawnPlace(const Vector3 &position, const Matrix3 &orientation)
{
    mSpawnPosition = position;
    mSpawnOrientation = orientation;
}

void PickupObject::Take()
{
    if (mIsTaken)
    {
        return;
    }
    mIsTaken = true;
    Wake();
    MarkSyncEntryChanged(*this);
    if (PhysicsComponent *physics = GetPhysicsComponent())
    {
        physics->ClearPhysicsBodyMotion();
        physics->SetPhysicsBodyInactive(true);
    }
    if (mIsExpiring || mRespawnInterval == 0)
    {
        mRemovalTime = mContent.mIsAtHome ? 1e9f : kRemovalDelay; // marks the flag's base until it is back
    }
    FireEvent(kTakenEvent);
}

void PickupObject::SetQuantity(i32 quantity)
{
    mContent.mQuantity = quantity;
    MarkSyncEntryChanged(*this);
}

void PickupObject::Respawn()
{
    mIsTaken = false;
    MarkSyncEntryChanged(*this);
    SetTransform(mSpawnPosition, mSpawnOrientation, true);
    if (PhysicsComponent *physics = GetPhysicsComponent())
    {
        physics->SetPhysicsBodyInactive(false);
    }
    FireEvent(kBackEvent);
}

bool PickupObject::UpdateTimes()
{
    const f32 time = gFrameTimer.mScaledFrameTime;
    if (mRemovalTime > 0)
    {
        mRemovalTime -= time;
        if (mRemovalTime <= 0)
        {
            DestroyEntityAndNotify(*this);
        }
        return mRemovalTime > 0;
    }
    if (mIsExpiring && mLifetime > 0)
    {
        mAge += time;
        if (mAge > mLifetime)
        {
            DestroyEntityAndNotify(*this);
        }
        return mAge <= mLifetime;
    }
    if (!mIsTaken || (mMaximumRespawns >= 0 && mRespawns >= mMaximumRespawns))
    {
        return true;
    }
    mRespawnTimer += time;
    if (mRespawnTimer >= mRespawnInterval)
    {
        ++mRespawns;
        mRespawnTimer = 0;
        Respawn();
    }
    return true;
}

/// Returns true if UpdateTimes has something to count.
bool PickupObject::IsTimed() const
{
    return mRemovalTime > 0 || (mIsExpiring && mLifetime > 0) ||
           (mIsTaken && (mMaximumRespawns < 0 || mRespawns < mMaximumRespawns));
}

/// Returns true if it lies on the level itself. On a crate or a lift it must stay free to fall later.
static bool LiesOnGround(const PickupObject &pickup)
{
    const Vector3 place = pickup.GetPosition();
    const f32 height = pickup.GetPhysicsComponent()->GetPhysicsBodyBounds().y.mMax - place.y;
    RayHit ground;
    return RayTestStaticWorld({.mStart = place, .mDirection = kWorldDown, .mLength = height + 0.05f}, ground);
}

void PickupObject::UpdateRest()
{
    PhysicsComponent *physics = GetPhysicsComponent();
    if (!physics || physics->GetKind() == BodyKind::Fixed || physics->IsPhysicsBodyInactive())
    {
        return;
    }
    MarkSyncEntryChanged(*this); // else it would hang in the air on other machines
    if (physics->IsPhysicsBodyAtRest())
    {
        if (mContent.mIsTransient)
        {
            DestroyEntityAndNotify(*this);
        }
        else if (LiesOnGround(*this))
        {
            physics->SetPhysicsBodyInactive(true);
        }
    }
    else if (mContent.mKind == PickupKind::Flag &&
             ProbeDistance(GetPosition(), kGroundDistance, kWorldDown, 0, physics->GetBodyId(), 0, nullptr, false) <=
                 kGroundDistance)
    {
        physics->SetPhysicsBodyInactive(true);
    }
}

void PickupObject::Update()
{
    if (!UpdateTimes())
    {
        return;
    }
    GamePhysicalObject::Update();
    if (IsMarkedForDestroy())
    {
        return;
    }
    UpdateRest();
    if (IsIdle() && !IsTimed())
    {
        Rest();
    }
}

/// Players can also collect the tags of the fallen by shooting them.
void PickupObject::OnDamaged(const DamageRecord &record)
{
    const Actor *taker = FindActor(record.mInstigator);
    if (!taker || taker->GetPlayerId() == kNoEntity)
    {
        return;
    }
    const GameMode mode = gGameSettings.mMode;
    const bool isForTaker = (mode == GameMode::TagHarvest && taker->GetPlayerId() != mContent.mOwner) ||
                            (mode == GameMode::TeamTagHarvest && taker->GetActorTeam() != i32(mContent.mTeam));
    if (!isForTaker)
    {
        return;
    }
    struct TakePayload
    {
        EntityId mPickup;
        u32 mUnused;
    };
    if (EntityMessage *message = CreateEntityMessage(MessageId::TakePickup, TakePayload{GetId(), 0}, GetClassId()))
    {
        message->mReliable = true;
        SendEntityMessage(*this, message, taker->GetId());
    }
}

static bool GiveItem(ItemHolder &holder, NameHash group, NameHash id, i32 quantity, bool mustHaveIt)
{
    Item *item = holder.FindItem(group, id);
    if (id == 0 || (!item && mustHaveIt) || (item && !item->HasRoom()))
    {
        return false;
    }
    ChangeInventoryItem(holder, group, id, quantity);
    return holder.FindItem(group, id) != nullptr;
}

static void RefillWeapon(ItemHolder &holder, const PickupContent &refill)
{
    constexpr i32 kAll = 0xFFFF; // as much as he can carry
    const NameHash weapon = static_cast<NameHash>(refill.mRefilled);
    if (holder.FindItem(kWeaponGroup, weapon))
    {
        ChangeInventoryItem(holder, kWeaponGroup, weapon, refill.mQuantity > 0 ? refill.mQuantity : kAll);
    }
}

void GivePickup(EntityId id, GamePhysicalObject &taker)
{
    PickupObject *pickup = sPickups.FindClassInstance(id);
    ItemHolder *holder = taker.GetInventory();
    if (!pickup || pickup->IsTaken() || !holder)
    {
        return;
    }
    const PickupContent &content = pickup->GetContent();
    bool isTaken = false;
    switch (content.mKind)
    {
    case PickupKind::Rounds:
        // They are useless without the weapon.
        if (!holder->FindItem(kWeaponGroup, content.mMatch))
        {
            return;
        }
        isTaken = GiveItem(*holder, kWeaponGroup, content.mMatch, content.mQuantity, true);
        break;
    case PickupKind::Weapon:
        isTaken = GiveItem(*holder, kWeaponGroup, content.mWeapon, content.mQuantity, false);
        break;
    case PickupKind::Item:
        isTaken = GiveItem(*holder, kItemGroup, content.mItem, content.mQuantity, false);
        if (const Item *item = isTaken ? holder->FindItem(kItemGroup, content.mItem) : nullptr;
            item && item->mItemType == ItemType::kSatchel)
        {
            UseInventoryItem(*holder->FindInventoryCategory(kItemGroup), content.mItem); // a task asks for it
        }
        break;
    case PickupKind::Event:
        SendEntityMessage(*pickup,
                          CreateEntityMessage(MessageId::RaiseAchievementEvent,
                                              KeyValuePayload{AchievementEvent::kGoldFound, content.mEventValue}),
                          taker.GetId());
        isTaken = true;
        break;
    case PickupKind::Refill: // stays for the next player
        RefillWeapon(*holder, content);
        return;
    case PickupKind::Flag:
        if (Actor *character = FindActor(taker.GetId()))
        {
            TouchFlag(*pickup, *character);
        }
        return;
    case PickupKind::Tag:
        if (const Actor *character = FindActor(taker.GetId()))
        {
            TouchTag(*pickup, *character);
        }
        return;
    default:
        return;
    }
    pickup = sPickups.FindClassInstance(id);
    if (pickup && (isTaken || pickup->IsAlwaysTaken()))
    {
        pickup->Take();
        const NameHash sound = pickup->GetContent().mEffects[taker.GetPlayerId() != kNoEntity];
        SendEntityMessage(taker,
                          CreateEntityMessage(MessageId::PlaySoundEvent, WordPayload{sound}, taker.GetClassId()),
                          ToClientObjects);
    }
}

void DropWeapon(const GamePhysicalObject &character)
{
    ItemHolder *holder = character.GetInventory();
    const Item *weapon = character.GetCurrentWeapon();
    if (!holder || !weapon)
    {
        return;
    }
    const NameHash id = weapon->GetId();
    PickupRequest request{.mBlueprint = id,
                          .mPosition = character.GetPosition() + kWorldUp,
                          .mOrientation = character.GetOrientation(),
                          .mVelocity = character.GetVelocity() + kWorldUp,
                          .mAngularVelocity = RandomUnitVector() * 2,
                          .mQuantity = std::max(static_cast<i32>(weapon->GetUnits()), 1)}; // 0 would mean a full one
    if (SpawnPickup(request))
    {
        ChangeInventoryItem(*holder, kWeaponGroup, id, -1);
    }
}

/// Returns true if the holder could use the pickup, or if it goes whether he has room or not.
static bool HasRoomFor(const ItemHolder &holder, const PickupObjectClient &pickup)
{
    const PickupContent &content = pickup.GetContent();
    const bool isRefill = content.mKind == PickupKind::Refill;
    const bool needsRoom =
        isRefill || !GetBlueprintBool(FindObjectBlueprint(pickup), PickupAttribute::kIsAlwaysTaken, false);
    switch (content.mKind)
    {
    case PickupKind::Event:
        return true;
    case PickupKind::Refill:
    case PickupKind::Rounds:
    {
        const Item *item =
            holder.FindItem(kWeaponGroup, isRefill ? static_cast<NameHash>(content.mRefilled) : content.mMatch);
        return item && (item->HasRoom() || !needsRoom);
    }
    default:
    {
        const Item *item = holder.FindItem(content.mKind == PickupKind::Item ? content.mItem : content.mWeapon);
        return !item || item->HasRoom() || !needsRoom;
    }
    }
}

/// Returns true if players must reach for it. They take rounds as they walk.
static bool IsReachedFor(PickupKind kind)
{
    return kind == PickupKind::Weapon || kind == PickupKind::Item || kind == PickupKind::Event ||
           kind == PickupKind::Refill;
}

/// Finds the pickup in reach that is nearest to where he looks.
static const PickupObjectClient *FindPickupInFront(const ActorClient &character, bool isReaching)
{
    constexpr f32 kReach = 1.1f, kAbove = 2, kBelow = 0.5f; // metres
    constexpr f32 kLooksAt = 0.5f;                          // metres ahead of him
    const Vector3 aim = character.GetAimDirection(), ahead = Normalised({aim.x, 0, aim.z}) * kLooksAt;
    const PickupObjectClient *found = nullptr;
    f32 nearest = 2 * kReach;
    for (const PickupObjectClient *pickup : GetPickupClients())
    {
        const PickupContent &content = pickup->GetContent();
        const Vector3 way = pickup->GetPosition() - character.GetPosition();
        const f32 aside = std::hypot(way.x - ahead.x, way.z - ahead.z);
        if (!pickup->IsTaken() && std::hypot(way.x, way.z) < kReach && aside < nearest && way.y > -kAbove &&
            way.y < kBelow && (IsReachedFor(content.mKind) ? isReaching : content.mKind == PickupKind::Rounds) &&
            HasRoomFor(*character.GetItemHolder(), *pickup))
        {
            nearest = aside;
            found = pickup;
        }
    }
    return found;
}

/// Triggers, guns and helping a friend up use the same key, and come first. Downed characters can't reach for anything.
static bool MayReach(const ActorClient &character)
{
    const PlayerController *controls = character.GetPlayerController();
    const CharacterLocomotion *loco = character.GetLocomotion();
    const bool isAtGun = character.mTurret != kNoEntity || character.IsMountingGun() ||
                         (loco && loco->mUseCandidate == LocomotionAction::Mount);
    return !character.IsDowned() && !isAtGun && (!controls || !controls->mIsInteractionOffered);
}

const PickupObjectClient *FindThingInReach(const ActorClient &character)
{
    const PickupObjectClient *pickup = character.IsAlive() && character.GetItemHolder() && MayReach(character)
                                           ? FindPickupInFront(character, true)
                                           : nullptr;
    return pickup && pickup->GetContent().mKind != PickupKind::Rounds ? pickup : nullptr;
}

bool CanUsePickup(const ActorClient &character, const PickupObjectClient &pickup)
{
    return !pickup.IsTaken() && character.GetItemHolder() && HasRoomFor(*character.GetItemHolder(), pickup);
}

/// Asks the host for the pickup.
static void AskForPickup(const ActorClient &character, EntityId pickup)
{
    SendReliably(character,
                 CreateEntityMessage(MessageId::TakePickup, KeyValuePayload{pickup, 0}, character.GetClassId()));
}

void UseRefill(const ActorClient &character, EntityId refill)
{
    if (character.IsSimulatedHere())
    {
        AskForPickup(character, refill);
    }
}

static void StartRefill(ActorClient &character, const PickupObjectClient &refill)
{
    if (character.IsProne())
    {
        character.SetCharacterPosture(Posture::Crouch, false); // he must get up first
        return;
    }
    LocomotionMoveRequest request;
    request.mMove = MoveId::kUseCrate;
    request.mDirection = refill.GetPosition() - character.GetPosition();
    request.mDirection.y = 0;
    request.mPartner = refill.GetId();
    if (!character.IsInMove())
    {
        RequestMove(character.GetId(), request);
    }
}

void TakePickupsInFront()
{
    ActorClient *character = FindLocalPlayerActor();
    PlayerController *controls = character ? character->GetPlayerController() : nullptr;
    if (!controls || !character->IsAlive() || !character->GetItemHolder())
    {
        return;
    }
    static bool sServesOther = false; // until the key is released
    const bool isHeld = controls->IsHeld(PlayerAction::Pickup);
    sServesOther = isHeld && (sServesOther || !MayReach(*character));
    const bool isReaching = isHeld && !sServesOther;
    const PickupObjectClient *found = FindPickupInFront(*character, isReaching);
    controls->mHasTakenThing = isReaching && (controls->mHasTakenThing || found);
    if (found && found->GetContent().mKind == PickupKind::Refill)
    {
        StartRefill(*character, *found);
    }
    else if (found)
    {
        AskForPickup(*character, found->GetId());
    }
}

// Creation and removal

static f32 GetDistanceToPlayers(const Vector3 &position)
{
    f32 nearest = kFarthestPlayer;
    for (const GamePhysicalObject *object : GetGamePhysicalObjects())
    {
        if (object->GetPlayerId() != kNoEntity)
        {
            const f32 distance = Length3(object->GetPosition() - position);
            nearest = distance < nearest ? distance : nearest;
        }
    }
    return nearest;
}

/// Removes the pickup with the highest product of age and distance to the players.
void RemoveOnePickup()
{
    PickupObject *worst = nullptr;
    f32 highest = 0;
    for (PickupObject *pickup : sPickups)
    {
        if (pickup->mIsListed && pickup->mRemovalTime <= 0)
        {
            const f32 age = gFrameTimer.mGameClock - pickup->mSpawnTime;
            const f32 score = GetDistanceToPlayers(pickup->GetPosition()) * age;
            worst = score > highest ? pickup : worst;
            highest = score > highest ? score : highest;
        }
    }
    if (worst)
    {
        DestroyEntityAndNotify(*worst);
    }
}

PickupObject *SpawnPickup(const PickupRequest &request)
{
    const Blueprint *blueprint = FindBlueprint(kPickupCategory, request.mBlueprint);
    if (!blueprint)
    {
        return nullptr;
    }
    if (!request.mIsTransient && sListedCount >= kMostListed)
    {
        RemoveOnePickup();
    }
    auto *pickup = new (std::nothrow) PickupObject(kNoEntity);
    if (!pickup)
    {
        return nullptr;
    }
    pickup->mBlueprintName = request.mBlueprint;
    AddToSyncTable(*pickup, false);
    pickup->SetPosition(request.mPosition);
    pickup->SetOrientation(request.mOrientation);
    pickup->SetSpawnPlace(request.mPosition, request.mOrientation);
    pickup->ApplyBlueprint(*blueprint);
    PickupContent &content = pickup->mContent;
    content.mQuantity = request.mQuantity >= 0 ? request.mQuantity
                                               : RandomIntInRange(GetBlueprintInteger(blueprint, 0xD79E6671, 1),
                                                                  GetBlueprintInteger(blueprint, 0x4446AF1F, 1));
    content.mOwner = request.mOwner;
    content.mIsAtHome = content.mKind == PickupKind::Flag && request.mOwner == kNoEntity;
    content.mTeam = request.mTeam & 7;
    content.mWasSpawned = true;
    content.mIsTransient = request.mIsTransient;
    pickup->ReapplyState();
    if (PhysicsComponent *physics = pickup->GetPhysicsComponent())
    {
        physics->SetPhysicsComponentVelocities(request.mVelocity, request.mAngularVelocity);
        request.mFalls ? physics->WakeComponentBody() : physics->SetPhysicsBodyInactive(true);
    }
    pickup->ReplicateState(kNoEntity, true);
    if (!request.mIsTransient && content.mKind != PickupKind::Flag && content.mKind != PickupKind::Tag)
    {
        pickup->SetListed(true);
    }
    return pickup;
}

// Stored record

void PickupObject::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(kRecordVersion);
    fields.Expect(kBaseRecordVersion);
    fields(mSpawnPosition, mSpawnOrientation, mRespawnTimer, mAge);
    fields.Value(mContent.mQuantity); // stored again below
    const PhysicsComponent *physics = GetPhysicsComponent();
    const bool hangs = mHangs || (IsActive() && !mIsTaken && physics && physics->IsPhysicsBodyInactive());
    const u32 state = fields.Value(GetStateWord() | mIsListed * PickupIsListed | hangs * PickupHangs);
    fields(mRespawns, mRemovalTime);
    GamePhysicalObject::TransferFields(fields);
    TransferPickupWords(fields, mContent);
    fields.If(version >= 5, mContent.mOwner);
    fields.If(version >= 3, mContent.mEventValue);
    fields.If(version >= 2, mSpawnTime);
    fields.If(version >= 1, mContent.mEffects[0], mContent.mEffects[1]);
    if (!fields.IsReading())
    {
        return;
    }
    PickupObject &pickup = fields.Edit(*this);
    pickup.mStoredState = state;
    pickup.mIsTaken = state & PickupIsTaken;
    pickup.mIsExpiring = state & PickupIsExpiring;
    pickup.mHangs = state & PickupHangs;
    pickup.SetListed(state & PickupIsListed);
    if (physics && !physics->IsPhysicsBodyAtRest())
    {
        AddToSyncTable(pickup, false);
    }
}

// State for client halves

u32 PickupObject::GetStateWord() const
{
    return (mStoredState & ~kKnownBits) | mIsTaken * PickupIsTaken | mIsExpiring * PickupIsExpiring;
}

void PickupObject::SendState()
{
    const PickupStatePayload state{.mObject = GetObjectState(),
                                   .mIsAtHome = mContent.mIsAtHome,
                                   .mTags = static_cast<u8>(mContent.mKind == PickupKind::Tag ? mContent.mQuantity : 0),
                                   .mState = GetStateWord()};
    SendEntityMessage(*this, CreateEntityMessage(MessageId::ClassState, state, GetClassId()), ToClientObjects);
}

void PickupObject::WriteReplicatedState(Stream &stream) const
{
    WriteStreamU32(stream, GetStateWord());
    GamePhysicalObject::WriteReplicatedState(stream);
    WriteRecord(stream, mContent);
}

extern const EntityClass KovraEntityClass_PickupObject = {
    .mId = PickupObject::kClass,
    .mName = "KovraEntityClass_PickupObject",
    .mCreate = CreateEntity<PickupObject>,
    .mOnCreate = CreateClientFromMessage<PickupObjectClient, EntityMessage>,
};
}
