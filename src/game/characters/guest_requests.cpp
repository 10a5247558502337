#include "game/characters/guest_requests.h"

#include "ai/tasks/game_support.h"
#include "core/console/print.h"
#include "core/maths/finite.h"
#include "core/streams/bit_stream.h"
#include "core/time/frame_timer.h"
#include "core/time/rate_limit.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/core/volume_base.h"
#include "entity/messages/message_router.h"
#include "game/cameras/bulletcam/bullet_cam_record.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/characters.h"
#include "game/characters/loadout.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/match/tags.h"
#include "game/moves/framework/move_requests.h"
#include "game/moves/moves.h"
#include "game/objects/explosion.h"
#include "game/objects/impacts.h"
#include "game/objects/projectile.h"
#include "game/objects/trap.h"
#include "game/objects/turret.h"
#include "game/weapons/ammo_record.h"
#include "game/weapons/bullet.h"
#include "game/weapons/consumable_item.h"
#include "game/weapons/firearm.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/item_types.h"
#include "game/weapons/placeable_item.h"
#include "game/weapons/shot_trails.h"
#include "physics/collision/ray_cast.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
namespace
{
// Reach in metres.
constexpr f32 kHand = 3;
constexpr f32 kMove = 4; // to the place or the partner of a move
constexpr f32 kBlow = 3;
constexpr f32 kMuzzle = 1.5f; // before his eyes: he may hold it over a wall or past a post
constexpr f32 kSlack = 1.01f; // packed values have lost some digits

f32 sRequestTime; // game clock: when the guest's machine sent what IsPossible checks
}

EntityId FindPlayerBehind(EntityId id)
{
    if (GetPlayerInfos().FindClassInstance(id))
    {
        return id;
    }
    const GamePhysicalObject *object = FindGamePhysicalObject(id);
    EntityId character = id;
    if (object && object->GetClassId() == Turret::kClass)
    {
        character = static_cast<const Turret *>(object)->GetLastOperator();
    }
    else if (const GenericProjectile *thrown = GetProjectiles().FindClassInstance(id))
    {
        character = thrown->IsLaunched() ? kNoEntity : thrown->GetOwnerId();
    }
    const Actor *actor = FindActor(character);
    return actor ? actor->mPlayer : kNoEntity;
}

bool IsInReach(const Actor &character, const Vector3 &place, f32 reach)
{
    return Length3(place - character.GetPosition()) <= reach; // false for NaN
}

/// Returns true if he was within reach when his machine sent the request. If its records were missing then, he can have
/// run there and on: such a request arrives when he is somewhere else.
static bool WasInReach(Actor &character, const Vector3 &place, f32 reach)
{
    constexpr f32 kSprint = 7.5f, kLate = 1; // metres a second; seconds
    Actor::Silence &silence = character.mSilence;
    const f32 before = sRequestTime - silence.mBegin, after = silence.mEnd - sRequestTime;
    if (IsInReach(character, place, reach))
    {
        return true;
    }
    if (before < 0 || after < 0 || gFrameTimer.mGameClock >= silence.mEnd + kLate)
    {
        return false;
    }
    if (IsAdversarialGame()) // only on the straight way: else a modified program could fetch flags from its own base
    {
        return Length3(place - LerpVector3(silence.mFrom, silence.mTo, before / (before + after))) <= reach;
    }
    const bool wasThere = Length3(place - silence.mFrom) <= reach + kSprint * before &&
                          Length3(place - silence.mTo) <= reach + kSprint * after;
    if (wasThere) // he ran on from within reach of it, and can't have been everywhere at once
    {
        silence.mFrom = place;
        silence.mBegin = sRequestTime - reach / kSprint;
    }
    return wasThere;
}

bool Believe(EntityId player, bool isPossible)
{
    static RateLimit sRefused(3'000, 20), sNamed(600'000);
    const u32 now = gFrameTimer.mMilliseconds;
    if (!isPossible && !sRefused.Take(player, now) && sNamed.Take(player, now))
    {
        const PlayerInfoRecord *record = FindPlayerRecord(player);
        ConsolePrint(u"%s's game reports impossible moves or shots", record ? record->mClientName : u"A player");
    }
    return isPossible;
}

// Moves

/// Returns true if nobody else has the partner, and it isn't a living player, who could defend himself.
static bool IsFreeFor(const Actor &character, EntityId partner)
{
    if (const Actor *other = FindActor(partner))
    {
        return (other->mPlayer == kNoEntity || other->GetHealth() <= 0) &&
               (other->mCarrier == kNoEntity || other->mCarrier == character.GetId());
    }
    const GamePhysicalObject *object = FindGamePhysicalObject(partner);
    const EntityId gunner = object && object->GetClassId() == Turret::kClass
                                ? static_cast<const Turret *>(object)->GetOperator()
                                : kNoEntity;
    return gunner == kNoEntity || gunner == character.GetId();
}

static bool IsPossibleMove(Actor &character, const EntityMessage &message)
{
    const MoveRequestView view = {message.mPayload, message.mPayloadSize};
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    if (!MayPlayersBegin(request.mMove) || (request.mFlags & MoveForced))
    {
        return false;
    }
    if (message.mPayloadSize < sizeof(request)) // shorter ones name neither a place nor a partner
    {
        return true;
    }
    const Vector3 directions = request.mDirection + request.mProbeDirection;
    const bool hasPlace = request.mPosition.x != 0 || request.mPosition.y != 0 || request.mPosition.z != 0;
    const GamePhysicalObject *partner = FindGamePhysicalObject(request.mPartner);
    return IsFinite(directions) && (!hasPlace || WasInReach(character, request.mPosition + character.mLead, kMove)) &&
           (!partner ||
            (WasInReach(character, partner->GetPosition(), kMove) && IsFreeFor(character, request.mPartner)));
}

/// Ends a refused move, which the guest's machine has already begun.
static void BreakMoveOff(const Actor &character, const EntityMessage &message)
{
    const MoveRequestView view = {message.mPayload, message.mPayloadSize};
    MoveRequestPayload request = ReadMoveRequest<MoveRequestPayload>(view);
    request.mFlags = 0;
    if (EntityMessage *answer = CreateEntityMessage(MessageId::EndMove, request))
    {
        answer->mAddress = ToClientObjects;
        answer->mSecondId = character.GetId();
        answer->mReliable = true;
        SendMessageToPlayerMachine(answer, character.mPlayer);
    }
}

// Items

static Firearm *FindFirearmInUse(const Actor &character)
{
    const GamePhysicalObject *gun = FindGamePhysicalObject(character.mTurret);
    Item *weapon = gun ? gun->GetCurrentWeapon() : character.GetCurrentWeapon();
    return weapon && weapon->GetKind() == ItemKind::Firearm ? static_cast<Firearm *>(weapon) : nullptr;
}

/// Accepts all objects created in the hand: their flight comes with a later message.
static bool IsPossibleLaunch(Actor &character, const LaunchProjectilePayload &launch)
{
    const Firearm *weapon = launch.mIsMounted ? FindFirearmInUse(character) : nullptr;
    return !launch.mIsMounted ||
           (weapon && weapon->GetTuning().mLaunchedItem == launch.mItem && weapon->GetClipRounds() > 0 &&
            WasInReach(character, launch.mPosition, kHand) && launch.mDamageScale == 1 && launch.mWord == 0);
}

static bool IsPossibleThrow(Actor &character, const ReleaseProjectilePayload &release)
{
    const GenericProjectile *thrown = FindProjectileInHand(character, release.mProjectile);
    const ItemDefinition *definition = thrown ? thrown->GetDefinition() : nullptr;
    return definition && WasInReach(character, release.mPosition + character.mLead, kHand) &&
           Length3(release.mVelocity) <= definition->mLaunchSpeed * kSlack && release.mFuseLeft >= 0 &&
           release.mFuseLeft <= definition->mFuseTime && release.mDamageScale == 1;
}

static bool IsPossiblePlacement(Actor &character, const EntityMessage &message)
{
    PlacementRecord record;
    const Item *item =
        ReadPlacementRecord(message, record) ? character.mItems.FindItem(kItemGroup, record.mItem) : nullptr;
    if (!item || item->GetKind() != ItemKind::Placeable)
    {
        return false;
    }
    const f32 reach = kHand + static_cast<const PlaceableItem *>(item)->GetReach();
    return WasInReach(character, record.mPosition, reach) && WasInReach(character, record.mWireEnd, reach);
}

/// The item may be empty already: it is used up before it takes effect.
static bool IsPossibleCure(const Actor &character, const ConsumablePayload &used)
{
    const InventoryCategory *items = character.mItems.FindInventoryCategory(kItemGroup);
    for (const Item *item : items ? items->GetItems() : Span<Item *const>())
    {
        if (item->GetKind() == ItemKind::Consumable && static_cast<const ConsumableItem *>(item)->IsLike(used) &&
            (!item->IsEmpty() || item->TestItemStateForAction(item->GetState(), false)))
        {
            return true;
        }
    }
    return false;
}

static bool IsPossibleRevival(Actor &character, const WordPayload &whom)
{
    const Actor *target = FindActor(whom.mValue);
    return target && target->GetTeam() == character.GetTeam() && WasInReach(character, target->GetPosition(), kMove);
}

static bool IsPossiblePickup(Actor &character, const WordPayload &taken)
{
    const GamePhysicalObject *thing = FindGamePhysicalObject(taken.mValue);
    return thing && character.GetHealth() > 0 && WasInReach(character, thing->GetPosition(), kMove);
}

/// Returns false if he uses up more things than anybody can carry or find. Only his machine says how many are left.
static bool TakeThing(Actor &character)
{
    constexpr f32 kInterval = 2, kInARow = 10; // seconds; things
    return TakeTime(character.mThingsTime, kInterval, gFrameTimer.mGameClock, kInterval * kInARow);
}

bool IsPossible(Actor &character, const EntityMessage &message)
{
    sRequestTime = message.mTimeStamp;
    const auto test = [&](const auto *payload, auto isPossible) { return payload && isPossible(character, *payload); };
    switch (message.mId)
    {
    case MessageId::RequestMove:
        if (!IsPossibleMove(character, message))
        {
            BreakMoveOff(character, message);
            return false;
        }
        return true;
    case MessageId::EndMove: // it must name a move
        return ReadMoveRequest<MoveRequestPayload>({message.mPayload, message.mPayloadSize}).mMove != 0;
    case MessageId::StartReviving:
        return test(message.GetPayload<WordPayload>(), IsPossibleRevival);
    case MessageId::TakePickup:
        return test(message.GetPayload<WordPayload>(), IsPossiblePickup);
    case MessageId::LaunchProjectile:
        return test(message.GetPayload<LaunchProjectilePayload>(), IsPossibleLaunch);
    case MessageId::ReleaseProjectile:
        return test(message.GetPayload<ReleaseProjectilePayload>(), IsPossibleThrow) && TakeThing(character);
    case MessageId::ConsumableUsed:
        return test(message.GetPayload<ConsumablePayload>(), IsPossibleCure) && TakeThing(character);
    case MessageId::PlaceItem:
        return IsPossiblePlacement(character, message) && TakeThing(character);
    case MessageId::ItemCleared:
        return IsPossibleClearing(character, message);
    default:
        return true;
    }
}

// Damage to others

/// Returns the firearm if he carries it or mans it, else null.
static Firearm *FindFirearm(const Actor &shooter, NameHash id)
{
    Firearm *inUse = FindFirearmInUse(shooter);
    Item *item = inUse && inUse->GetId() == id ? inUse : shooter.mItems.FindItem(kWeaponGroup, id);
    return item && item->GetKind() == ItemKind::Firearm ? static_cast<Firearm *>(item) : nullptr;
}

/// Returns true if no bullet that he fired alive can still be in flight. A guest's machine may hear of his death late.
static bool IsLongDead(const Actor &character)
{
    constexpr f32 kFlight = 1; // seconds
    const PlayerInfo *player = GetPlayerInfos().FindClassInstance(character.mPlayer);
    return player && player->GetIdleTime() > kFlight;
}

/// Returns true if the shooter's bullets can fly to the place from within reach, where he was lately.
static bool CanShootAt(Actor &shooter, const Firearm &weapon, const Vector3 &place, f32 reach)
{
    const auto isOpen = [&](const Vector3 &eyes)
    { return Length3(place - eyes) <= reach && PassesWalls(weapon, eyes, place); };
    return std::ranges::any_of(shooter.RememberAimPoint(), isOpen);
}

/// Like CanShootAt, but the bullets may also begin beside his head: without a scope, players look over a shoulder, and
/// past edges that hide the place from their eyes. muzzle: walls that are nearer than so many metres aren't in the way.
static bool CanShootPastEdges(Actor &shooter, const Firearm &weapon, const Vector3 &place, f32 muzzle = 0)
{
    constexpr Vector2 kStarts[] = {{0, 0}, {0.5f, 0.3f}, {-0.5f, 0.3f}}; // metres beside and above his eyes
    const auto isOpen = [&](const Vector3 &eyes)
    {
        Vector3 way = place - eyes;
        const f32 distance = NormaliseVector3(way);
        const auto isOpenFrom = [&](const Vector2 &start)
        {
            const Vector3 from = eyes + Vector3{way.z, 0, -way.x} * start.x + kWorldUp * start.y;
            return PassesWalls(weapon, eyes, from) &&
                   PassesWalls(weapon, from + way * std::min(muzzle, distance), place);
        };
        return distance <= weapon.GetShotRange() + kHand && std::ranges::any_of(kStarts, isOpenFrom);
    };
    return std::ranges::any_of(shooter.RememberAimPoint(), isOpen);
}

/// distance: that the bullet has flown. direction: where it flew when it hit.
static bool CanHaveHit(Actor &shooter, const Firearm &weapon, Actor &target, const Vector3 &hit, f32 distance,
                       const Vector3 &direction)
{
    constexpr f32 kBody = 3, kArms = 1.5f, kBefore = 0.01f; // metres
    constexpr f32 kTurn = 0.5f;                             // cosine: walls deflect bullets no further
    const f32 range = weapon.GetShotRange() + kHand;
    RayHit wall;
    RayTestStaticWorld({hit, -direction, std::clamp(distance, 0.0f, range)}, wall);
    const Vector3 start = hit - direction * (wall.mDistance - kBefore); // at the muzzle, or off the last wall
    const bool isOffWall = wall.mHitWorld && Dot3(Normalised(start - shooter.GetAimPoint()), direction) > kTurn;
    const bool isWay =
        CanShootPastEdges(shooter, weapon, hit) || CanShootAt(shooter, weapon, start, isOffWall ? range : kArms);
    const auto isHit = [&](const Vector3 &body)
    {
        return Length3(body - hit) <= kBody && ((isWay && PassesWalls(weapon, hit, body)) ||
                                                CanShootAt(shooter, weapon, body, range)); // runners are hit ahead
    };
    return std::ranges::any_of(target.RememberAimPoint(), isHit);
}

static bool IsExplosive(const BaseEntity &target)
{
    const u16 id = target.GetClassId();
    return id == GenericProjectile::kClass || id == Trap::kClass || id == Tripmine::kClass;
}

bool IsPossibleHit(const DamageEvent &event)
{
    constexpr f32 kAbove = 0.2f; // metres: a mine lies in the grass
    Actor *attacker = FindActor(event.mInstigator);
    BaseEntity *target = FindEntity(event.mTarget);
    Vector3 place;
    if (!attacker || !target || !GetEntityPosition(*target, place) ||
        (event.mSecondId != kNoEntity && event.mSecondId != event.mInstigator) || IsLongDead(*attacker))
    {
        return false;
    }
    if (event.mType == HashName("Fall"))
    {
        return event.mTarget == event.mInstigator;
    }
    if (IsAdversarialGame()) // his machine may not have told that he fires
    {
        attacker->mDowned.mProtectionTime = 0;
    }
    if (event.mType == kMeleeDamage)
    {
        return IsInReach(*attacker, place, kBlow);
    }
    Firearm *weapon = FindFirearm(*attacker, event.mWeapon);
    const AmmoRecord *ammo = weapon ? weapon->GetWeaponAmmoRecord() : nullptr;
    Actor *victim = FindActor(event.mTarget);
    const bool isPossible =
        weapon && IsInReach(*attacker, place, weapon->GetShotRange() + kHand) &&
        event.mAmount <= ComputeMostDamage(*weapon, event) * kSlack &&
        std::fabs(event.mImpulse) <= (ammo ? ammo->mImpulse : 0) * kSlack && weapon->TakeGuestsShot(event.mShot) &&
        (!IsExplosive(*target) || // or a modified program would kill everybody who takes out a grenade
         CanShootPastEdges(*attacker, *weapon, place + kWorldUp * kAbove)) &&
        (!victim || victim->GetHealth() <= 0 || // the dead lie elsewhere on each machine
         CanHaveHit(*attacker, *weapon, *victim, event.mPosition, event.mDistance, event.mDirection));
    return Believe(attacker->mPlayer, isPossible);
}

bool IsPossibleTrail(const EntityMessage &message)
{
    ShotTrailRecord shot;
    const Actor *shooter = FindActor(message.mSecondId);
    const Firearm *weapon = shooter && ReadShotTrail(message, shot) ? FindFirearmInUse(*shooter) : nullptr;
    const AmmoRecord *ammo = weapon ? weapon->GetWeaponAmmoRecord() : nullptr;
    return ammo &&
           std::ranges::equal(shot.mEffects,
                              IsAdversarialGame() ? ammo->mAdversarialTrailEffects : ammo->mTrailEffects) &&
           shot.mSpeed * kSlack >= weapon->GetTuning().mBulletSpeed;
}

/// Returns true if somebody else is there, who may carry what has exploded.
static bool IsBesideOther(const ImpactBase &impact)
{
    constexpr f32 kBody = 3; // metres
    for (const Actor *other : GetActors())
    {
        if (other->GetId() != impact.mShooter && IsInReach(*other, impact.mPosition, kBody))
        {
            return true;
        }
    }
    return false;
}

bool IsPossibleMark(const EntityMessage &message)
{
    constexpr f32 kMarks = 4, kSlowest = 2, kDelay = 1; // of a pellet; shots a second; seconds
    constexpr f32 kOff = 0.1f, kView = 10;              // metres
    ImpactRecord surface;
    EntityImpactRecord struck;
    const bool isSurface = message.mId == MessageId::PackedHitRecord;
    if (!(isSurface ? ReadImpactRecord(message, surface) : ReadImpactRecord(message, struck)))
    {
        return false;
    }
    const ImpactBase &impact = isSurface ? static_cast<const ImpactBase &>(surface) : struck;
    Actor *shooter = FindActor(impact.mShooter);
    const Firearm *own = shooter ? FindFirearm(*shooter, impact.mWeapon) : nullptr;
    const auto *weapon = // a rifle sets off what others carry
        own || !shooter ? own : static_cast<const Firearm *>(shooter->mItems.FindWeapon(WeaponPlace::kRifle));
    // Explosions hide more than a bullet's dust, and shake the views of all who are near, also behind walls.
    const Blueprint *type = FindBlueprint(kDamageTypeCategory, impact.mDamageType);
    const bool isBlast = surface.mCameraShake != 0 || GetBlueprintBool(type, DamageTypeAttribute::kIsExplosive, false);
    if (!weapon || (isBlast && !(own ? own->GetTuning().mBlast.mDamage > 0 : IsBesideOther(impact))))
    {
        return false;
    }
    const f32 marks = isBlast ? 1 : static_cast<f32>(std::max(weapon->GetTuning().mPelletCount, 1u)) * kMarks;
    const f32 interval = 1 / (std::max(weapon->GetTuning().mFireRate, kSlowest) * marks);
    const Vector3 place = impact.mPosition + impact.mNormal * kOff;
    const bool hidesNothing = !isBlast && !IsPlayerNear(place, kView, impact.mShooter);
    return TakeTime(shooter->mMarksTime, interval, gFrameTimer.mGameClock, kDelay) &&
           (hidesNothing || CanShootPastEdges(*shooter, *weapon, place, kMuzzle));
}

bool IsPossibleShow(const EntityMessage &message)
{
    constexpr f32 kOff = 5, kPause = 60, kInARow = 3; // metres, as runners are hit ahead; seconds; shots
    BulletCamRecord record;
    BitReader reader(message.mPayload, message.mPayloadSize);
    Actor *shooter = ReadBulletCamRecord(reader, record) ? FindActor(record.mShooter) : nullptr;
    if (!shooter || record.mSegmentCount == 0) // he has seen enough
    {
        return shooter != nullptr;
    }
    EntityId victim = kNoEntity;
    for (const BulletPathSegment &hit : Span(record.mSegments, record.mSegmentCount))
    {
        Actor *target = hit.mKind == BulletPathSegment::Kind::Entry ? FindActor(hit.mTarget) : nullptr;
        const auto isNear = [&hit](const Vector3 &body) { return Length3(body - hit.mTargetPosition) <= kOff; };
        if (target && (target->IsPlayerSide() || std::ranges::none_of(target->RememberAimPoint(), isNear)))
        {
            return false;
        }
        victim = target && hit.mIsTrigger && target->GetHealth() > 0 ? hit.mTarget : victim;
    }
    const EntityId last = std::exchange(shooter->mShown.mVictim, victim);
    const Actor *survivor = FindActor(last);
    const bool hasKilled = last != kNoEntity && (!survivor || survivor->GetHealth() <= 0);
    return hasKilled || TakeTime(shooter->mShown.mTime, kPause, gFrameTimer.mGameClock, kPause * kInARow);
}

namespace
{
/// An explosive that a player has just shot on somebody else's body.
struct ClearedItem
{
    EntityId mShooter = kNoEntity, mCarrier = kNoEntity;
    NameHash mItem = 0;
    f32 mTime = 0; // game clock
};
}

static ClearedItem sCleared;

bool IsPossibleClearing(const Actor &carrier, const EntityMessage &message)
{
    const auto *cleared = message.GetPayload<KeyValuePayload>();
    const Actor *shooter = FindActor(message.mSecondId);
    const auto item = cleared ? static_cast<NameHash>(cleared->mValue) : 0;
    const ItemDefinition *charge =
        cleared && carrier.mItems.FindItem(cleared->mKey, item) ? FindOrCreateItemDefinition(item) : nullptr;
    if (!shooter ||
        !(IsAdversarialGame() ? AreRivals(shooter->mPlayer, carrier.mPlayer)
                              : shooter->GetTeam() != carrier.GetTeam()) ||
        !charge || charge->mExplosionDamage <= 0)
    {
        return false;
    }
    sCleared = {shooter->GetId(), carrier.GetId(), item, gFrameTimer.mGameClock};
    return true;
}

static bool IsWithin(const ExplosionRecord &blast, f32 damage, f32 impulse, f32 inner, f32 outer)
{
    return blast.mDamage <= damage * kSlack && std::fabs(blast.mImpulse) <= impulse * kSlack &&
           blast.mInnerRadius <= inner * kSlack && blast.mOuterRadius <= outer * kSlack;
}

bool IsPossibleBlast(const ExplosionRecord &blast)
{
    constexpr f32 kSoon = 1; // seconds: both messages leave together
    Actor *shooter = FindActor(blast.mInstigator);
    if (Firearm *weapon = shooter ? FindFirearm(*shooter, blast.mItem) : nullptr)
    {
        const FirearmTuning::Blast &power = weapon->GetTuning().mBlast;
        return IsWithin(blast, power.mDamage, power.mImpulse, power.mInnerRadius, power.mOuterRadius) &&
               CanShootPastEdges(*shooter, *weapon, blast.mPosition, kMuzzle) && weapon->TakeGuestsShot(blast.mShot);
    }
    const bool isCleared = shooter && sCleared.mShooter == blast.mInstigator && sCleared.mItem == blast.mItem &&
                           std::fabs(gFrameTimer.mGameClock - sCleared.mTime) < kSoon;
    const ItemDefinition *charge = isCleared ? FindOrCreateItemDefinition(blast.mItem) : nullptr;
    Actor *carrier = charge ? FindActor(sCleared.mCarrier) : nullptr;
    auto *rifle = carrier ? static_cast<Firearm *>(shooter->mItems.FindWeapon(WeaponPlace::kRifle)) : nullptr;
    return rifle &&
           IsWithin(blast,
                    charge->mExplosionDamage * ItemDefinition::kOnTheBody,
                    charge->mExplosionImpulse,
                    charge->mInnerRadius,
                    charge->mOuterRadius) &&
           rifle->TakeGuestsShot(blast.mShot) && CanHaveHit(*shooter, *rifle, *carrier, blast.mPosition, 0, {});
}

// Players who respawn or leave

bool MayRespawn(EntityId player)
{
    constexpr f32 kLag = 0.5f; // seconds: his machine may have heard of his death first
    const PlayerInfo *info = GetPlayerInfos().FindClassInstance(player);
    return info && info->mMayRespawn &&
           (info->mIsIdleExempt || info->GetIdleTime() + kLag >= static_cast<f32>(gGameSettings.mOptions.mRespawnTime));
}

/// Passes the parts that he carries for the level to the nearest player.
static void LeaveParts(Actor &character)
{
    Actor *nearest = nullptr;
    const auto getDistance = [&](const Actor &other) { return Length3(other.GetPosition() - character.GetPosition()); };
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        Actor *other = FindActor(player->GetCharacter());
        if (other && other != &character && (!nearest || getDistance(*other) < getDistance(*nearest)))
        {
            nearest = other;
        }
    }
    if (nearest)
    {
        nearest->mFlags.mParts += std::exchange(character.mFlags.mParts, u8(0));
    }
}

static void DismissPlayer(EntityId player)
{
    PlayerInfo *info = GetPlayerInfos().FindClassInstance(player);
    if (Actor *character = info ? FindActor(info->GetCharacter()) : nullptr)
    {
        LeaveParts(*character);
        DropTagsOf(*character);
        RemovePlayerCharacter(*character);
    }
    if (info)
    {
        SendEntityMessage(*info, CreateEntityMessage(MessageId::PauseRequestOff)); // nobody waits for him
        DestroyEntityAndNotify(*info);
    }
}

void DismissMachine(i32 machine)
{
    const MachineRecord left = GetMachine(machine);
    for (u32 i = 0; i < left.mPlayerCount; ++i)
    {
        DismissPlayer(left.mPlayers[i]);
        ForgetLoadout(left.mPlayers[i]);
    }
    RemoveMachine(machine);
}

void DismissAbsentPlayers()
{
    if (!IsNetworkGame())
    {
        return;
    }
    for (const PlayerInfo *info : GetPlayerInfos())
    {
        if (FindMachineOfPlayer(info->GetId()) == kNoMachine)
        {
            DismissPlayer(info->GetId());
        }
    }
}
}
