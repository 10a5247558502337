#include "game/characters/action_names.h"
#include "game/weapons/bullet_path.h"

#include "ai/perception/perception_record.h"
#include "ai/perception/stimuli.h"
#include "audio/space/occlusion.h"
#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/appearance.h"
#include "game/characters/characters.h"
#include "game/characters/item_holder.h"
#include "game/characters/reference_points.h"
#include "game/objects/explosion.h"
#include "game/objects/impacts.h"
#include "game/objects/model_client_object.h"
#include "game/objects/object_hooks.h"
#include "game/objects/physical_object_client.h"
#include "game/weapons/ammo_record.h"
#include "game/weapons/bullet.h"
#include "game/weapons/firearm.h"
#include "game/weapons/hit_zones.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/item_types.h"
#include "game/weapons/weapon_attributes.h"
#include "physics/collision/oriented_box.h"
#include "physics/collision/ray_cast.h"
#include "play/game_settings.h"
#include "render/materials/material.h"
#include "render/materials/material_table.h"
#include "render/models/model_resource.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr f32 kFarthestExit = 50;  // metres
constexpr f32 kLeastSpeed = 25;    // metres a second
constexpr f32 kJustBehind = 0.01f; // metres: a bullet must not meet the same surface again
constexpr u16 kThinSurface = 1;
constexpr f32 kDeadly = 1023; // damage

/// Effect of an impact on the bullet.
struct BulletWay
{
    Vector3 mPosition; // where it goes on
    Vector3 mDirection;
    f32 mCost = 0; // of its power
    f32 mDeflection = 0;
    bool mRicochets = false;
    bool mPenetrates = false;
    // The surface where it comes out.
    Vector3 mExitNormal;
    NameHash mExitSurface = 0;
};

/// The part of a body that was hit.
struct BodyHit
{
    bool mIsHead = false;
    bool mIsHeart = false;
    bool mIsBelly = false;
};
}

bool Bullet::HasHit(EntityId entity) const
{
    const EntityId *end = mHitEntities + mHitCount;
    return std::find(mHitEntities + 0, end, entity) != end;
}

static PenetrationParams ReadPenetrationParams(NameHash physicalClass)
{
    const Blueprint *surface = FindBlueprint(ActorAttribute::kSurfaceMaterial, physicalClass);
    PenetrationParams params;
    using namespace PenetrationAttribute;
    params.mBaseCost = GetBlueprintFloat(surface, kBaseCost, params.mBaseCost);
    params.mCostPerMetre = GetBlueprintFloat(surface, kCostPerMetre, params.mCostPerMetre);
    params.mRicochetCost = GetBlueprintFloat(surface, kRicochetCost, params.mRicochetCost);
    // The data has degrees, the defaults have radians.
    params.mMinAngle = GetBlueprintFloat(surface, kMinAngle, params.mMinAngle / kDegree) * kDegree;
    params.mMaxAngle = GetBlueprintFloat(surface, kMaxAngle, params.mMaxAngle / kDegree) * kDegree;
    params.mDeflection = GetBlueprintFloat(surface, kDeflection, params.mDeflection);
    return params;
}

PenetrationParams ReadSurfacePenetrationParams(NameHash material)
{
    const MaterialRecord *record = FindMaterial(material);
    return ReadPenetrationParams(record && record->mPhysicalClass != 0 ? record->mPhysicalClass : kDefaultSurface);
}

static Vector3 FindLead(EntityId struck)
{
    const PhysicalObjectClient *object = FindPhysicalObjectClient(struck);
    return object ? FindBulletLead(*object) : Vector3();
}

/// Returns the offset between where a moving target is hit and where it is shown now. Without a scope impacts are shown
/// immediately, not when the bullet arrives.
static Vector3 FindShownLead(const Bullet &bullet, EntityId struck)
{
    return bullet.mIsScoped ? Vector3() : FindLead(struck);
}

// The bullet's path after the impact

static void Reflect(const Bullet &bullet, const RayHit &hit, const PenetrationParams &surface, BulletWay &way)
{
    const f32 cosine = Dot3(bullet.mDirection, hit.mNormal);
    way.mRicochets = true;
    way.mDirection = Normalised(bullet.mDirection - hit.mNormal * (2 * cosine));
    way.mPosition = bullet.mPosition - bullet.mDirection * kJustBehind;
    way.mCost = -cosine * surface.mRicochetCost;
}

/// Decides at random: the flatter the hit, the more likely. Never off a body, whose hit boxes are mostly hit at an
/// angle.
static bool Ricochets(const Bullet &bullet, const RayHit &hit, const PenetrationParams &surface)
{
    const f32 cosine = Dot3(bullet.mDirection, hit.mNormal);
    if (!bullet.mIsFirstImpact || bullet.mWeapon.mClassCode != WeaponPlace::kRifle || cosine >= 0 ||
        FindActorClient(hit.mEntity))
    {
        return false;
    }
    const f32 angle = std::acos(std::min(-cosine, 1.0f));
    return angle > surface.mMaxAngle ||
           (angle > surface.mMinAngle &&
            RandomUnitFloat(GetThreadRandom()) * (surface.mMaxAngle - surface.mMinAngle) < angle - surface.mMinAngle);
}

/// Returns true within the distance at which the weapon's bullets pierce helmets, and can hit head and heart.
static bool IsWithinReach(const Bullet &bullet)
{
    const f32 reach = bullet.mWeapon.GetTuning().mHeadDistance;
    return reach < 0 || bullet.mTravelled <= reach;
}

/// Returns true if the bullet hits the steel helmet on his head. The face is free.
static bool MeetsHat(const Bullet &bullet, const ActorClient &character)
{
    constexpr f32 kBrim = 0.3f;    // of its height: the brim before the face is too thin to deflect a bullet
    constexpr f32 kDeepest = 0.3f; // metres behind where the head was hit
    const ModelResource *hat = FindModelResource(character.FindWornHat());
    Vector3 place;
    Matrix3 orientation;
    if (!hat || !GetEntityLocatorTransform(character.GetId(), GetHatLocator(), &place, &orientation))
    {
        return false;
    }
    place += FindBulletLead(character);
    Bounds crown = GetModelResourceBounds(*hat);
    crown.y.mMax -= (crown.y.mMax - crown.y.mMin) * kBrim;
    RayBoxHit hit;
    return IntersectRayBox(
               ToLocal(orientation, bullet.mPosition - place), ToLocal(orientation, bullet.mDirection), crown, hit) &&
           hit.mDistance < kDeepest;
}

/// Returns true if a helmet or the like deflects the bullet.
static bool IsDeflectedByPart(const Bullet &bullet, const RayHit &hit)
{
    const ActorClient *character = IsWithinReach(bullet) ? nullptr : FindActorClient(hit.mEntity);
    return character && (hit.mPart != -1 || MeetsHat(bullet, *character));
}

/// Measures how thick an object is where the bullet goes through, with a ray back from behind it.
static f32 MeasureThickness(const Bullet &bullet, ModelClientObject &object)
{
    constexpr f32 kThickest = 5; // metres
    RayQuery query;
    query.mStart = bullet.mPosition + bullet.mDirection * kThickest;
    query.mDirection = -bullet.mDirection;
    query.mLength = kThickest;
    RayHit hit(kThickest);
    return object.RayTest(query, hit) ? kThickest - hit.mDistance : 0;
}

static void LeaveSurface(BulletWay &way, const Vector3 &position, const Vector3 &normal, NameHash surface)
{
    way.mPenetrates = true;
    way.mPosition = position;
    way.mExitNormal = normal;
    way.mExitSurface = surface;
}

static void PenetrateObject(const Bullet &bullet, ModelClientObject &object, const PenetrationParams &surface,
                            BulletWay &way)
{
    const f32 depth = MeasureThickness(bullet, object);
    const f32 cost = depth * surface.mCostPerMetre + surface.mBaseCost;
    if (cost < bullet.mPower)
    {
        way.mCost = cost;
        LeaveSurface(way, bullet.mPosition + bullet.mDirection * (depth + kJustBehind), bullet.mDirection, 0);
    }
}

/// Finds out whether it comes out on the other side, and where.
static void Penetrate(const Bullet &bullet, const RayHit &hit, const PenetrationParams &surface, BulletWay &way)
{
    way.mCost = std::max(bullet.mPower, bullet.mFullPower); // it stops, unless there is a way out
    if (hit.mSurfaceFlags & kThinSurface)
    {
        LeaveSurface(way, bullet.mPosition + bullet.mDirection * kJustBehind, -hit.mNormal, hit.mSurface);
        way.mCost = surface.mBaseCost;
        return;
    }
    if (ModelClientObject *object = FindModelClientObject(hit.mEntity))
    {
        PenetrateObject(bullet, *object, surface, way);
        return;
    }
    if (bullet.mPower < surface.mBaseCost * 0.5f)
    {
        return;
    }
    const f32 deepest = surface.mCostPerMetre > 0
                            ? (bullet.mPower - surface.mBaseCost * 0.5f) / (surface.mCostPerMetre * 0.5f)
                            : kFarthestExit;
    RayQuery query;
    query.mStart = bullet.mPosition + bullet.mDirection * kJustBehind;
    query.mDirection = bullet.mDirection;
    query.mLength = std::min(deepest, kFarthestExit);
    query.mIgnoredEntity = bullet.mShooter;
    query.mHitsBackFaces = true;
    RayHit exit;
    if (!CastBulletRay(query, exit))
    {
        return;
    }
    const bool isBackFace = Dot3(exit.mNormal, bullet.mDirection) > 0;
    const bool isSame = exit.mEntity == hit.mEntity && (isBackFace || exit.mSurfaceFlags & kThinSurface);
    if (isSame)
    {
        const PenetrationParams other = ReadSurfacePenetrationParams(exit.mSurface);
        way.mCost =
            ((other.mCostPerMetre + surface.mCostPerMetre) * exit.mDistance + other.mBaseCost + surface.mBaseCost) *
            0.5f;
    }
    else
    {
        way.mCost = exit.mDistance * surface.mCostPerMetre + surface.mBaseCost;
    }
    if (way.mCost >= bullet.mPower)
    {
        return;
    }
    if (isSame)
    {
        LeaveSurface(way,
                     bullet.mPosition + bullet.mDirection * (exit.mDistance + kJustBehind),
                     isBackFace ? exit.mNormal : -exit.mNormal,
                     exit.mSurface);
    }
    else
    {
        // It never continues from before the surface that it has just passed.
        way.mPosition = bullet.mPosition + bullet.mDirection * std::max(exit.mDistance - kJustBehind, kJustBehind);
    }
}

static BulletWay FindBulletWay(const Bullet &bullet, const RayHit &hit)
{
    BulletWay way{.mPosition = bullet.mPosition, .mDirection = bullet.mDirection};
    const bool isDeflected = IsDeflectedByPart(bullet, hit);
    if (!bullet.mIsPlayers)
    {
        way.mRicochets = isDeflected;
        way.mCost = std::max(bullet.mPower, 1.0f);
        return way;
    }
    const PenetrationParams surface = isDeflected                    ? ReadPenetrationParams(HashName("metal"))
                                      : FindActorClient(hit.mEntity) ? ReadPenetrationParams(kFleshSurface)
                                                                     : ReadSurfacePenetrationParams(hit.mSurface);
    way.mDeflection = surface.mDeflection;
    isDeflected || Ricochets(bullet, hit, surface) ? Reflect(bullet, hit, surface, way)
                                                   : Penetrate(bullet, hit, surface, way);
    return way;
}

// Damage

/// Returns true if the bullet's path passes close to a point of the body, at most `deepest` metres behind the hit.
static bool PassesPoint(const Bullet &bullet, EntityId body, NameHash locator, f32 radius, f32 deepest = 1)
{
    Vector3 centre;
    if (radius <= 0 || !GetEntityLocatorTransform(body, locator, &centre, nullptr))
    {
        return false;
    }
    const Vector3 way = centre + FindLead(body) - bullet.mPosition;
    const f32 depth = Dot3(way, bullet.mDirection);
    return depth < deepest && Length3(way - bullet.mDirection * depth) < radius;
}

static BodyHit FindBodyHit(const Bullet &bullet, const RayHit &hit, const ActorClient *character)
{
    if (!character || hit.mBone < 0 || !IsWithinReach(bullet))
    {
        return {};
    }
    const Blueprint *rules = GetGameRulesBlueprint();
    const Blueprint *weapon = bullet.mWeapon.GetDataRecord();
    const auto passes = [&](NameHash locator, NameHash radius, NameHash factor)
    {
        const f32 size = GetBlueprintFloat(rules, radius, 0.15f) * GetBlueprintFloat(weapon, factor, 1);
        return bullet.mIsPlayers && PassesPoint(bullet, hit.mEntity, locator, size);
    };
    const bool hasOwnHeart = character->GetCharacterType() == CharacterType::LastStand &&
                             GetEntityLocatorTransform(hit.mEntity, BodyLocator::kLastStandHeart, nullptr, nullptr);
    const NameHash heart = hasOwnHeart ? BodyLocator::kLastStandHeart : BodyLocator::kHeart;
    const bool hasBelly = GetBlueprintFloat(FindObjectBlueprint(*character), 0xCA24F0ED, 100) > 0.001f;
    BodyHit body;
    body.mIsHead = GetHitZone(static_cast<u32>(hit.mBone)) == kHeadZone;
    body.mIsHeart =
        (hit.mBone == 3 || hit.mBone == 4) && passes(heart, hasOwnHeart ? 0xA7C074BE : 0x8C4E4E5D, 0xEEAE0E4F);
    body.mIsBelly =
        hasBelly && (hit.mBone == 1 || hit.mBone == 2) && passes(BodyLocator::kBelly, 0x8464A3D0, 0x1A408E94);
    return body;
}

/// Returns true if the hit kills him immediately, as a player's shots into the head do with ordinary people.
static bool KillsAtOnce(const ActorClient &character, const BodyHit &body)
{
    const Actor *entity = character.FindEntityHalf();
    const bool isFinishable = entity ? entity->IsFinishable() : character.mFlags.mIsFinishable;
    return (body.mIsHead && isFinishable) ||
           (body.mIsHeart && character.GetCharacterType() == CharacterType::LastStand && isFinishable);
}

/// Returns the damage before the target's own factors. power: the part of the bullet's that is left, 0 to 1.
static f32 ComputeDamage(const Firearm &weapon, const AmmoRecord *ammo, bool isPlayers, f32 power, i32 bone,
                         const ActorClient *character, const BodyHit &body)
{
    f32 damage = weapon.mBaseDamage * (ammo ? ammo->mDamageFactor : 1) * power;
    if (!character)
    {
        return damage;
    }
    const bool isVictimPlayers = character->GetPlayerId() != kNoEntity;
    const Blueprint *rules = GetAIRulesBlueprint();
    if (isVictimPlayers != isPlayers)
    {
        const NameHash factor = isVictimPlayers ? AiRulesAttribute::kHurtsPlayers : AiRulesAttribute::kHurtsOthers;
        damage *= GetBlueprintFloat(rules, factor, 1);
    }
    const GameRuleOptions &options = gGameSettings.mOptions;
    const bool isInHead = bone >= 0 && GetHitZone(static_cast<u32>(bone)) == kHeadZone;
    if (options.mHeadShotsOnly && !isInHead) // at any distance, unlike body.mIsHead
    {
        return 0;
    }
    if (!isPlayers || bone < 0)
    {
        return damage;
    }
    const CharacterType type = character->GetCharacterType();
    const bool isStrong = type == CharacterType::Special || type == CharacterType::Big;
    const bool isOneShotGame = options.mOneShotKills && weapon.mClassCode == WeaponPlace::kRifle;
    if (!isStrong && damage > 0 && (isOneShotGame || KillsAtOnce(*character, body)))
    {
        return kDeadly;
    }
    return damage * GetHitZoneDamageMultiplier(static_cast<u32>(bone), weapon.mDamageType, type);
}

f32 ComputeMostDamage(const Firearm &weapon, const DamageEvent &event)
{
    // Whether these kill depends on the target's state, which may have changed since the shot.
    const bool isWeakPart = event.mType == kWeakPartDamage || event.mType == kScopedWeakPartDamage;
    if (FindActor(event.mTarget) ? event.mHitsHead || event.mHitsHeart : isWeakPart)
    {
        return kDeadly;
    }
    return ComputeDamage(
        weapon, weapon.GetWeaponAmmoRecord(), true, 1, event.mBone, FindActorClient(event.mTarget), BodyHit());
}

static NameHash GetDamageType(const Bullet &bullet)
{
    const NameHash own = bullet.mWeapon.mDamageType;
    const NameHash scoped = bullet.mIsScoped ? bullet.mWeapon.GetTuning().mScopedDamageType : 0;
    return scoped != 0 ? scoped : own != 0 ? own : bullet.mAmmo ? bullet.mAmmo->mDamageType : 0;
}

/// Returns true if a rifle hits a part that holds a machine together.
static bool IsWeakPoint(const Bullet &bullet, const RayHit &hit)
{
    const PhysicalObjectClient *object = bullet.mIsPlayers && bullet.mWeapon.mClassCode == WeaponPlace::kRifle &&
                                                 hit.mPart != -1 && hit.mPart != 0 && !FindActorClient(hit.mEntity)
                                             ? FindPhysicalObjectClient(hit.mEntity)
                                             : nullptr;
    const auto isIt = [&](NameHash attribute)
    { return GetBlueprintInt(FindObjectBlueprint(*object), attribute, 0) == static_cast<NameHash>(hit.mPart); };
    return object && std::ranges::any_of(PenetrationAttribute::kWeakParts, isIt);
}

/// Creates the damage event. The caller adds the effects, and hits of head, heart and belly.
static DamageEvent DescribeHit(const Bullet &bullet, const RayHit &hit, NameHash type, f32 damage)
{
    DamageEvent event = MakeDamageEvent(type, hit.mEntity, damage, bullet.mShooter);
    event.mWeapon = bullet.mWeapon.GetId();
    event.mShot = bullet.mSerial;
    event.mMuzzle = kMuzzleLocator;
    event.mPosition = bullet.mPosition - FindShownLead(bullet, hit.mEntity);
    event.mDirection = bullet.mDirection;
    event.mNormal = hit.mNormal;
    event.mImpulse = bullet.mAmmo ? bullet.mAmmo->mImpulse : 0;
    event.mBone = hit.mBone;
    event.mPart = hit.mPart;
    event.mIsQuiet = bullet.mWeapon.mClassCode == WeaponPlace::kPistol && bullet.mWeapon.GetTuning().mIsQuiet;
    event.mIsScoped = bullet.mIsScoped;
    event.mDistance = bullet.mTravelled;
    return event;
}

static NameHash GetAmmoEffect(const Bullet &bullet, const BulletWay &way)
{
    return !bullet.mAmmo ? 0 : way.mRicochets ? bullet.mAmmo->mRicochetEffect : bullet.mAmmo->mImpactEffect;
}

static void SendShotDamage(const Bullet &bullet, const DamageEvent &event, const Vector3 *exit)
{
    if (bullet.mIsPlayers)
    {
        bullet.mScore.NoteHit(event, exit);
        bullet.mScore.Send(CreateDamageEventMessage(event), bullet.mTravelled);
    }
    else
    {
        SendDamageEvent(event);
    }
}

static void HurtEntity(Bullet &bullet, const RayHit &hit, const BulletWay &way)
{
    const bool isNew = !bullet.HasHit(hit.mEntity);
    if (isNew && bullet.mHitCount < Bullet::kMostPoints)
    {
        bullet.mHitEntities[bullet.mHitCount++] = hit.mEntity;
    }
    const ActorClient *character = FindActorClient(hit.mEntity);
    const BodyHit body = FindBodyHit(bullet, hit, character);
    const f32 power = bullet.mFullPower > 0 ? bullet.mPower / bullet.mFullPower : 1;
    const f32 damage =
        isNew ? ComputeDamage(bullet.mWeapon, bullet.mAmmo, bullet.mIsPlayers, power, hit.mBone, character, body) : 0;
    DamageEvent event = DescribeHit(bullet, hit, GetDamageType(bullet), damage);
    event.mSurfaceEffect = character ? kFleshSurface : hit.mSurface;
    event.mAmmoEffect = GetAmmoEffect(bullet, way);
    event.mHitsHead = body.mIsHead;
    event.mHitsHeart = body.mIsHeart;
    event.mHitsBelly = body.mIsBelly;
    const bool isWeakPoint = IsWeakPoint(bullet, hit);
    if (isWeakPoint)
    {
        event.mType = bullet.mIsScoped ? kScopedWeakPartDamage : kWeakPartDamage;
        event.mAmount = kDeadly;
        bullet.mPower = 0; // it stays in there
    }
    SendShotDamage(bullet, event, way.mPenetrates && !isWeakPoint ? &way.mPosition : nullptr);
}

// Impact effects

static ImpactRecord DescribeImpact(const Bullet &bullet, const Vector3 &position, const Vector3 &direction,
                                   const Vector3 &normal)
{
    ImpactRecord record;
    record.mDamageType = GetDamageType(bullet);
    record.mWeapon = bullet.mWeapon.GetId();
    record.mShooter = bullet.mShooter;
    record.mPosition = position;
    record.mDirection = direction;
    record.mNormal = normal;
    return record;
}

/// Sends the impact to all machines, which show it.
static void TellImpact(const Bullet &bullet, const ImpactRecord &record)
{
    if (EntityMessage *message = CreateImpactMessage(record))
    {
        message->mAddress = ToGameSystem;
        message->mSecondId = bullet.mShooter;
        bullet.mScore.Send(message, bullet.mTravelled);
    }
}

/// Shows an impact that doesn't hurt him: sparks off his helmet, or blood behind him.
static void TellEntityImpact(const Bullet &bullet, EntityId target, const Vector3 &position, const Vector3 &normal,
                             NameHash surface)
{
    EntityImpactRecord record;
    static_cast<ImpactBase &>(record) = DescribeImpact(bullet, position, -normal, normal);
    record.mShot = bullet.mSerial;
    record.mTarget = target;
    record.mMaterialEffect = surface;
    if (EntityMessage *message = CreateImpactMessage(record))
    {
        message->mAddress = target;
        message->mSecondId = bullet.mShooter;
        bullet.mScore.Send(message, bullet.mTravelled);
    }
}

static void MarkSurface(const Bullet &bullet, const RayHit &hit, const BulletWay &way)
{
    using Kind = BulletPathSegment::Kind;
    bullet.mScore.NotePoint(bullet.mPosition,
                            way.mRicochets    ? Kind::Ricochet
                            : way.mPenetrates ? Kind::Passing
                                              : Kind::Surface,
                            hit.mNormal);
    ImpactRecord record = DescribeImpact(bullet, bullet.mPosition, bullet.mDirection, hit.mNormal);
    record.mEffect = GetAmmoEffect(bullet, way);
    record.mMaterial = hit.mSurface;
    record.mSurfaceFlags = hit.mSurfaceFlags;
    TellImpact(bullet, record);
    if (way.mPenetrates)
    {
        ImpactRecord exit = DescribeImpact(bullet, way.mPosition, -bullet.mDirection, way.mExitNormal);
        exit.mMaterial = way.mExitSurface;
        TellImpact(bullet, exit);
    }
}

/// Lets those who are near hear where it strikes.
static void PostImpactNoise(const Bullet &bullet, bool isQuiet)
{
    constexpr f32 kRadius = 10; // metres
    if (!isQuiet)
    {
        PostWeaponStimulus(bullet.mShooter,
                           bullet.mPosition,
                           bullet.mWeapon.mClassCode == WeaponPlace::kRifle ? StimulusKind::kOtherTrace
                                                                            : StimulusKind::kTrace,
                           kRadius);
    }
}

// Explosions

static void TellBlast(const Bullet &bullet, const ExplosionRecord &blast)
{
    if (EntityMessage *message = CreateExplosionMessage(blast))
    {
        message->mAddress = ToGameSystem;
        message->mSecondId = blast.mInstigator;
        message->mReliable = true;
        bullet.mScore.Send(message, bullet.mTravelled);
    }
}

/// Some bullets explode at the first thing that they hit.
static bool Explode(Bullet &bullet, const RayHit &hit)
{
    const Blueprint *type = FindBlueprint(kDamageTypeCategory, GetDamageType(bullet));
    if (!GetBlueprintBool(type, DamageTypeAttribute::kIsExplosive, false))
    {
        return false;
    }
    const FirearmTuning::Blast &power = bullet.mWeapon.GetTuning().mBlast;
    bullet.mScore.NotePoint(bullet.mPosition, BulletPathSegment::Kind::Surface, hit.mNormal);
    ImpactRecord record = DescribeImpact(bullet, bullet.mPosition, bullet.mDirection, hit.mNormal);
    record.mEffect = bullet.mAmmo ? bullet.mAmmo->mImpactEffect : 0;
    record.mMaterial = hit.mSurface;
    TellImpact(bullet, record);
    TellBlast(bullet,
              {.mDamageType = record.mDamageType,
               .mItem = bullet.mWeapon.GetId(),
               .mInstigator = bullet.mShooter,
               .mShot = bullet.mSerial,
               .mDamage = power.mDamage,
               .mImpulse = power.mImpulse,
               .mInnerRadius = power.mInnerRadius,
               .mOuterRadius = power.mOuterRadius,
               .mPosition = bullet.mPosition + hit.mNormal * kJustBehind});
    return true;
}

static const Item *FindCarriedItemInWay(const Bullet &bullet, const ActorClient &carrier)
{
    constexpr f32 kRadius = 0.08f, kDeepest = 0.35f; // metres: behind an arm, but not through the whole body
    for (const InventoryCategory *category : carrier.mItems.GetCategories())
    {
        for (const Item *item : category->GetItems())
        {
            if (item->GetCarriedAt() != 0 &&
                PassesPoint(bullet, carrier.GetId(), item->GetCarriedAt(), kRadius, kDeepest))
            {
                return item;
            }
        }
    }
    return nullptr;
}

/// A scoped shot can set off the grenade on somebody's belt.
static bool SetOffCarriedItem(const Bullet &bullet, const RayHit &hit)
{
    const ActorClient *carrier = bullet.mIsPlayers && bullet.mIsScoped ? FindActorClient(hit.mEntity) : nullptr;
    const Item *item = carrier ? FindCarriedItemInWay(bullet, *carrier) : nullptr;
    const ItemDefinition *charge = item ? FindOrCreateItemDefinition(item->GetId()) : nullptr;
    if (!charge || charge->mExplosionDamage <= 0)
    {
        return false;
    }
    bullet.mScore.NoteCarriedItem(*carrier, *item, bullet.mPosition, bullet.mTravelled);
    const KeyValuePayload cleared{item->GetCategory().GetKey(), static_cast<i32>(item->GetId())};
    if (EntityMessage *message = CreateEntityMessage(MessageId::ItemCleared, cleared))
    {
        message->mAddress = carrier->GetId();
        message->mSecondId = bullet.mShooter;
        message->mReliable = true;
        bullet.mScore.Send(message, bullet.mTravelled);
    }
    ImpactRecord record = DescribeImpact(bullet, bullet.mPosition, kWorldDown, kWorldUp);
    record.mDamageType = charge->mExplosionDamageType;
    record.mWeapon = charge->mName;
    record.mEffect = charge->mDetonationEffect;
    record.mCameraShake = charge->mCameraShake;
    TellImpact(bullet, record);
    TellBlast(bullet,
              {.mDamageType = charge->mExplosionDamageType,
               .mItem = charge->mName,
               .mInstigator = bullet.mShooter,
               .mShot = bullet.mSerial,
               .mDamage = charge->mExplosionDamage * ItemDefinition::kOnTheBody,
               .mImpulse = charge->mExplosionImpulse,
               .mInnerRadius = charge->mInnerRadius,
               .mOuterRadius = charge->mOuterRadius,
               .mPosition = bullet.mPosition});
    return true;
}

// The whole impact

/// Updates power, speed and direction of the bullet.
static void GoOn(Bullet &bullet, const RayHit &hit, const BulletWay &way)
{
    bullet.mIsFirstImpact = false;
    bullet.mLastRicochet = way.mRicochets ? bullet.mPointCount - 1 : bullet.mLastRicochet;
    bullet.mTravelled += Length3(way.mPosition - bullet.mPosition);
    bullet.mPosition = way.mPosition;
    bullet.mDirection = way.mDirection;
    const f32 left = bullet.mPower - way.mCost;
    if (left > 0 && way.mDeflection != 0)
    {
        RandomState &random = GetThreadRandom();
        Vector3 any = Normalised(
            {RandomFloatInRange(random, -1, 1), RandomFloatInRange(random, -1, 1), RandomFloatInRange(random, -1, 1)});
        any = Dot3(any, way.mRicochets ? hit.mNormal : bullet.mDirection) < 0 ? -any : any;
        any.y *= any.y < 0 ? 0.1f : 1; // hardly ever upwards
        bullet.mDirection = Normalised(bullet.mDirection * bullet.mPower + any * (way.mCost * way.mDeflection));
    }
    bullet.mSpeed = bullet.mPower > 0 ? std::max(kLeastSpeed, bullet.mSpeed / bullet.mPower * left) : kLeastSpeed;
    bullet.mPower = left;
}

bool PassesWalls(const Firearm &weapon, const Vector3 &from, const Vector3 &to)
{
    constexpr f32 kTouch = 0.1f; // metres: what he lies on or leans against isn't in the way
    ShotScore unused(weapon, 0, false);
    Bullet bullet{.mWeapon = weapon, .mScore = unused, .mPosition = from, .mDirection = Normalised(to - from)};
    const auto getWayLeft = [&] { return std::max(Dot3(to - bullet.mPosition, bullet.mDirection) - kTouch, 0.0f); };
    for (RayHit wall; RayTestStaticWorld({bullet.mPosition, bullet.mDirection, getWayLeft()}, wall);)
    {
        bullet.mPosition += bullet.mDirection * wall.mDistance;
        BulletWay way{.mPosition = bullet.mPosition, .mDirection = bullet.mDirection};
        Penetrate(bullet, wall, ReadSurfacePenetrationParams(wall.mSurface), way);
        GoOn(bullet, wall, way);
        if (bullet.mPower <= 0)
        {
            return false;
        }
    }
    return true;
}

void ProcessBulletImpact(Bullet &bullet, const RayHit &hit)
{
    if (Explode(bullet, hit) || SetOffCarriedItem(bullet, hit))
    {
        bullet.mPower = 0;
        return;
    }
    const BulletWay way = FindBulletWay(bullet, hit);
    const bool isQuiet = hit.mEntity != kNoEntity && bullet.mWeapon.mClassCode == WeaponPlace::kPistol &&
                         bullet.mWeapon.GetTuning().mIsQuiet;
    PostImpactNoise(bullet, isQuiet);
    const Vector3 lead = FindShownLead(bullet, hit.mEntity); // found before he is hurt: the dead have none
    if (hit.mEntity == kNoEntity)
    {
        MarkSurface(bullet, hit, way);
    }
    else if (way.mRicochets && FindActorClient(hit.mEntity))
    {
        bullet.mScore.NotePoint(bullet.mPosition, BulletPathSegment::Kind::Ricochet, hit.mNormal);
        TellEntityImpact(bullet, hit.mEntity, bullet.mPosition - lead, hit.mNormal, HashName("metal"));
    }
    else
    {
        HurtEntity(bullet, hit, way);
        if (way.mPenetrates && FindActorClient(hit.mEntity))
        {
            TellEntityImpact(bullet, hit.mEntity, way.mPosition - lead, bullet.mDirection, kFleshSurface);
        }
    }
    GoOn(bullet, hit, way);
}
}
