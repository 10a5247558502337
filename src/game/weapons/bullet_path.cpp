#include "game/weapons/bullet_path.h"

#include "audio/space/occlusion.h"
#include "core/maths/random.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/item_holder.h"
#include "game/characters/reference_points.h"
#include "game/objects/impacts.h"
#include "game/objects/model_client_object.h"
#include "game/objects/object_hooks.h"
#include "game/objects/wind.h"
#include "game/weapons/ammo_record.h"
#include "game/weapons/firearm.h"
#include "game/weapons/hit_zones.h"
#include "game/weapons/shot_score.h"
#include "game/weapons/shot_trails.h"
#include "game/weapons/weapon_attributes.h"
#include "physics/collision/ray_cast.h"
#include "render/materials/material.h"
#include "render/materials/material_table.h"
#include "resources/blueprints/blueprints.h"
#include "world/flow/game_settings.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
constexpr u32 kMostPoints = ShotTrailRecord::kMostPoints;
constexpr f32 kStepLength = 50;    // metres, of a player's bullet
constexpr f32 kLeastSpeed = 25;    // metres a second
constexpr f32 kJustBehind = 0.01f; // metres: a bullet must not meet the same surface again
constexpr u16 kThinSurface = 1;
constexpr f32 kDegree = kPi / 180;

/// A bullet on its way.
struct Bullet
{
    const Firearm &mWeapon;
    const AmmoRecord *mAmmo;
    EntityId mShooter;
    i32 mSerial;
    bool mIsPlayers;
    bool mIsScoped;
    ShotScore &mScore; // of players' shots

    Vector3 mPosition;
    Vector3 mDirection;
    f32 mSpeed;
    f32 mPower;
    f32 mFullPower;
    f32 mTravelled = 0;
    bool mIsFirstImpact = true;
    // Who was hit already, and takes no more.
    EntityId mHitEntities[kMostPoints] = {};
    u32 mHitCount = 0;

    Vector3 mPoints[kMostPoints];
    u32 mPointCount = 0;
    u32 mLastRicochet = ~0u; // point; ~0: none
};

/// What an impact makes of it.
struct BulletWay
{
    Vector3 mPosition; // where it goes on
    Vector3 mDirection;
    f32 mCost = 0; // of its power
    f32 mDeflection = 0;
    bool mRicochets = false;
    bool mPenetrates = false;
};
}

static PenetrationParams ReadPenetrationParams(NameHash physicalClass)
{
    const Blueprint *surface = FindBlueprint(ActorAttribute::kSurfaceMaterial, physicalClass);
    PenetrationParams params;
    using namespace PenetrationAttribute;
    params.mBaseCost = GetBlueprintFloat(surface, kBaseCost, params.mBaseCost);
    params.mCostPerMetre = GetBlueprintFloat(surface, kCostPerMetre, params.mCostPerMetre);
    params.mRicochetCost = GetBlueprintFloat(surface, kRicochetCost, params.mRicochetCost);
    // In degrees in the data, but not the defaults.
    params.mMinAngle = GetBlueprintFloat(surface, kMinAngle, params.mMinAngle / kDegree) * kDegree;
    params.mMaxAngle = GetBlueprintFloat(surface, kMaxAngle, params.mMaxAngle / kDegree) * kDegree;
    params.mDeflection = GetBlueprintFloat(surface, kDeflection, params.mDeflection);
    return params;
}

f32 StepBullet(const Firearm &weapon, EntityId shooter, Vector3 &position, Vector3 &direction, f32 length, f32 &speed,
               RayHit &hit)
{
    const AmmoRecord *ammo = weapon.GetHolder().FindAmmo(weapon.GetTuning().mAmmoType);
    const Vector3 before = direction * speed;
    Vector3 after = before;
    if (const Vector3 wind = IsWindEnabled() ? GetWindVector() : Vector3(); Dot3(wind, wind) > 0)
    {
        // Only what blows across the way.
        const Vector3 side = MatrixFromDirection(direction).GetRight();
        after += side * (Dot3(wind, side) * (ammo ? ammo->mWindFactor : 1) * length / speed);
    }
    if (gGameSettings.mOptions.mBulletDrop &&
        GetBlueprintBool(GetGameRulesBlueprint(), BallisticRule::kBulletDrop, true))
    {
        after += kWorldDown * ((ammo ? ammo->mGravity : 10) * length / speed);
    }
    RayQuery query;
    query.mStart = position;
    query.mDirection = Normalised((before + after) * 0.5f);
    query.mLength = length;
    query.mIgnoredEntity = shooter;
    CastRay(query, hit);
    const f32 part = hit.mDistance / length;
    direction = before * (1 - part) + after * part;
    speed = NormaliseVector3(direction);
    position += query.mDirection * hit.mDistance;
    return hit.mDistance;
}

PenetrationParams ReadSurfacePenetrationParams(NameHash material)
{
    const MaterialRecord *record = FindMaterial(material);
    return ReadPenetrationParams(record && record->mPhysicalClass != 0 ? record->mPhysicalClass : kDefaultSurface);
}

// Impacts

static void Reflect(const Bullet &bullet, const RayHit &hit, const PenetrationParams &surface, BulletWay &way)
{
    const f32 cosine = Dot3(bullet.mDirection, hit.mNormal);
    way.mRicochets = true;
    way.mDirection = Normalised(bullet.mDirection - hit.mNormal * (2 * cosine));
    way.mPosition = bullet.mPosition - bullet.mDirection * kJustBehind;
    way.mCost = -cosine * surface.mRicochetCost;
}

/// A random one, the flatter the more likely. Never off a body: its hit boxes turn their sides to most shots.
static bool Ricochets(const Bullet &bullet, const RayHit &hit, const PenetrationParams &surface)
{
    const f32 cosine = Dot3(bullet.mDirection, hit.mNormal);
    if (!bullet.mIsFirstImpact || bullet.mWeapon.mClassCode != 0 || cosine >= 0 || FindActorClient(hit.mEntity))
    {
        return false;
    }
    const f32 angle = std::acos(std::min(-cosine, 1.0f));
    return angle > surface.mMaxAngle ||
           (angle > surface.mMinAngle &&
            RandomUnitFloat(GetThreadRandom()) * (surface.mMaxAngle - surface.mMinAngle) < angle - surface.mMinAngle);
}

/// How thick a thing is where the bullet goes through: the way back from behind it finds the far side.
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

/// Whether it comes out on the other side, and where.
static void Penetrate(const Bullet &bullet, const RayHit &hit, const PenetrationParams &surface, BulletWay &way)
{
    way.mCost = std::max(bullet.mPower, bullet.mFullPower); // it stops, unless there is a way out
    if (hit.mSurfaceFlags & kThinSurface)
    {
        way.mPenetrates = true;
        way.mPosition = bullet.mPosition + bullet.mDirection * kJustBehind;
        way.mCost = surface.mBaseCost;
        return;
    }
    if (ModelClientObject *object = FindModelClientObject(hit.mEntity))
    {
        const f32 depth = MeasureThickness(bullet, *object);
        const f32 cost = depth * surface.mCostPerMetre + surface.mBaseCost;
        if (cost < bullet.mPower)
        {
            way.mCost = cost;
            way.mPenetrates = true;
            way.mPosition = bullet.mPosition + bullet.mDirection * (depth + kJustBehind);
        }
        return;
    }
    if (bullet.mPower < surface.mBaseCost * 0.5f)
    {
        return;
    }
    const f32 deepest = surface.mCostPerMetre > 0
                            ? (bullet.mPower - surface.mBaseCost * 0.5f) / (surface.mCostPerMetre * 0.5f)
                            : kStepLength;
    RayQuery query;
    query.mStart = bullet.mPosition + bullet.mDirection * kJustBehind;
    query.mDirection = bullet.mDirection;
    query.mLength = std::min(deepest, kStepLength);
    query.mIgnoredEntity = bullet.mShooter;
    query.mHitsBackFaces = true;
    RayHit exit;
    if (!CastRay(query, exit))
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
    if (way.mCost < bullet.mPower)
    {
        way.mPenetrates = isSame;
        // Never back in front of the surface that it has just passed.
        const f32 depth = std::max(isSame ? exit.mDistance + kJustBehind : exit.mDistance - kJustBehind, kJustBehind);
        way.mPosition = bullet.mPosition + bullet.mDirection * depth;
    }
}

static BulletWay FindBulletWay(const Bullet &bullet, const RayHit &hit)
{
    BulletWay way{.mPosition = bullet.mPosition, .mDirection = bullet.mDirection};
    if (!bullet.mIsPlayers)
    {
        way.mCost = std::max(bullet.mPower, 1.0f);
        return way;
    }
    const PenetrationParams surface = FindActorClient(hit.mEntity) ? ReadPenetrationParams(HashName("Body"))
                                                                   : ReadSurfacePenetrationParams(hit.mSurface);
    way.mDeflection = surface.mDeflection;
    Ricochets(bullet, hit, surface) ? Reflect(bullet, hit, surface, way) : Penetrate(bullet, hit, surface, way);
    return way;
}

/// Before the target's own factors.
static f32 ComputeDamage(const Bullet &bullet, const RayHit &hit, const ActorClient *character, bool isHead)
{
    f32 damage = bullet.mWeapon.mBaseDamage * (bullet.mAmmo ? bullet.mAmmo->mDamageFactor : 1);
    if (bullet.mFullPower > 0)
    {
        damage *= bullet.mPower / bullet.mFullPower;
    }
    if (!character)
    {
        return damage;
    }
    const bool isVictimPlayers = character->GetPlayerId() != kNoEntity;
    const Blueprint *rules = GetAIRulesBlueprint();
    if (isVictimPlayers != bullet.mIsPlayers)
    {
        damage *= GetBlueprintFloat(rules, isVictimPlayers ? 0x71E27A9F : 0x65B3B5D0, 1);
    }
    const GameRuleOptions &options = gGameSettings.mOptions;
    if (options.mHeadShotsOnly && !isHead)
    {
        return 0;
    }
    if (!bullet.mIsPlayers || hit.mBone < 0)
    {
        return damage;
    }
    constexpr f32 kDeadly = 1023;
    const bool isStrong =
        character->GetCharacterType() == CharacterType::Special || character->GetCharacterType() == CharacterType::Big;
    if (options.mOneShotKills && bullet.mWeapon.mClassCode == 0 && !isStrong)
    {
        return kDeadly;
    }
    const NameHash type = bullet.mWeapon.mDamageType;
    return damage * GetHitZoneDamageMultiplier(static_cast<u32>(hit.mBone), type, character->GetCharacterType());
}

static NameHash GetDamageType(const Bullet &bullet)
{
    const NameHash own = bullet.mWeapon.mDamageType;
    const NameHash scoped = bullet.mIsScoped ? bullet.mWeapon.GetTuning().mScopedDamageType : 0;
    return scoped != 0 ? scoped : own != 0 ? own : bullet.mAmmo ? bullet.mAmmo->mDamageType : 0;
}

static void HurtEntity(Bullet &bullet, const RayHit &hit, const BulletWay &way)
{
    const EntityId *end = bullet.mHitEntities + bullet.mHitCount;
    const bool isNew = std::find(bullet.mHitEntities + 0, bullet.mHitEntities + bullet.mHitCount, hit.mEntity) == end;
    if (isNew && bullet.mHitCount < kMostPoints)
    {
        bullet.mHitEntities[bullet.mHitCount++] = hit.mEntity;
    }
    const ActorClient *character = FindActorClient(hit.mEntity);
    const f32 headDistance = bullet.mWeapon.GetTuning().mHeadDistance;
    const bool isHead = character && hit.mBone >= 0 && GetHitZone(static_cast<u32>(hit.mBone)) == kHeadZone &&
                        (headDistance < 0 || bullet.mTravelled <= headDistance);
    const f32 damage = isNew ? ComputeDamage(bullet, hit, character, isHead) : 0;

    DamageEvent event = MakeDamageEvent(GetDamageType(bullet), hit.mEntity, damage, bullet.mShooter);
    event.mWeapon = bullet.mWeapon.GetId();
    event.mShot = bullet.mSerial;
    event.mMuzzle = kMuzzleLocator;
    event.mPosition = bullet.mPosition;
    event.mDirection = bullet.mDirection;
    event.mNormal = hit.mNormal;
    event.mImpulse = bullet.mAmmo ? bullet.mAmmo->mSecondValue : 0;
    event.mSurfaceEffect = character ? HashName("Body") : hit.mSurface;
    event.mAmmoEffect = !bullet.mAmmo    ? 0
                        : way.mRicochets ? bullet.mAmmo->mRicochetEffect
                                         : bullet.mAmmo->mImpactEffect;
    event.mBone = hit.mBone;
    event.mPart = hit.mPart;
    event.mIsQuiet = bullet.mWeapon.mClassCode == 1 && bullet.mWeapon.GetTuning().mIsQuiet;
    event.mIsScoped = bullet.mIsScoped;
    event.mHitsHead = isHead;
    event.mDistance = bullet.mTravelled;
    if (bullet.mIsPlayers)
    {
        bullet.mScore.NoteHit(event, way.mPenetrates ? &way.mPosition : nullptr);
        bullet.mScore.Send(CreateDamageEventMessage(event), bullet.mTravelled);
    }
    else
    {
        SendDamageEvent(event);
    }
}

/// All machines show it.
static void TellImpact(const Bullet &bullet, const RayHit &hit, const Vector3 &direction, const Vector3 &normal,
                       NameHash effect)
{
    ImpactRecord record;
    record.mDamageType = GetDamageType(bullet);
    record.mWeapon = bullet.mWeapon.GetId();
    record.mShooter = bullet.mShooter;
    record.mPosition = bullet.mPosition;
    record.mDirection = direction;
    record.mNormal = normal;
    record.mEffect = effect;
    record.mMaterial = hit.mSurface;
    record.mSurfaceFlags = hit.mSurfaceFlags;
    if (EntityMessage *message = CreateEntityMessage(MessageId::HitRecord, record))
    {
        message->mAddress = ToGameSystem;
        message->mSecondId = bullet.mShooter;
        bullet.mScore.Send(message, bullet.mTravelled);
    }
}

static void ProcessBulletImpact(Bullet &bullet, const RayHit &hit)
{
    const BulletWay way = FindBulletWay(bullet, hit);
    if (hit.mEntity != kNoEntity)
    {
        HurtEntity(bullet, hit, way);
    }
    else
    {
        const NameHash effect = !bullet.mAmmo    ? 0
                                : way.mRicochets ? bullet.mAmmo->mRicochetEffect
                                                 : bullet.mAmmo->mImpactEffect;
        using Kind = BulletPathSegment::Kind;
        bullet.mScore.NotePoint(bullet.mPosition,
                                way.mRicochets    ? Kind::Ricochet
                                : way.mPenetrates ? Kind::Passing
                                                  : Kind::Surface,
                                hit.mNormal);
        TellImpact(bullet, hit, bullet.mDirection, hit.mNormal, effect);
    }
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

// Near misses

static void CheckNearMiss(const Bullet &bullet, const ActorClient &character)
{
    const Vector3 ears = GetCharacterUpperPoint(character);
    f32 nearest = 1e30f;
    Vector3 place;
    for (u32 i = 0; i + 1 < bullet.mPointCount; ++i)
    {
        const Vector3 way = bullet.mPoints[i + 1] - bullet.mPoints[i];
        const f32 length = Dot3(way, way);
        const f32 part = length > 1e-6f ? std::clamp(Dot3(ears - bullet.mPoints[i], way) / length, 0.0f, 1.0f) : 0;
        const Vector3 point = bullet.mPoints[i] + way * part;
        if (const f32 distance = Length3(point - ears); distance < nearest)
        {
            nearest = distance;
            place = point;
        }
    }
    struct NearMissPayload
    {
        NameHash mAnimationSet;
        u32 mOne = 1;
        Vector3 mPlace;
        f32 mStrength = 1;
        EntityId mShooter;
        u32 mKind;
    };
    static_assert(sizeof(NearMissPayload) == 32);
    const bool isPlayers = character.GetPlayerId() != kNoEntity;
    if (nearest >= bullet.mWeapon.mNearMissRadius[isPlayers ? 0 : 1])
    {
        return;
    }
    const NearMissPayload payload{.mAnimationSet = bullet.mWeapon.mAnimationSet,
                                  .mPlace = place,
                                  .mShooter = bullet.mShooter,
                                  .mKind = bullet.mWeapon.mClassCode == 0 ? 0x10003u : 3u};
    if (EntityMessage *message = CreateEntityMessage(MessageId::NearMiss, payload))
    {
        message->mAddress = character.GetId();
        message->mSecondId = bullet.mShooter;
        PostEntityMessage(message);
    }
}

/// From the muzzle, though a player's bullet comes out of his eyes.
static void ShowTrail(const Bullet &bullet, const Vector3 &direction)
{
    if (!bullet.mAmmo)
    {
        return;
    }
    const NameHash(&effects)[2] =
        IsAdversarialGame() ? bullet.mAmmo->mAdversarialTrailEffects : bullet.mAmmo->mTrailEffects;
    ShotTrailRecord trail{.mPointCount = bullet.mPointCount,
                          .mSplit = std::min(bullet.mLastRicochet, bullet.mPointCount),
                          .mDirection = direction,
                          .mEffects = {effects[0], effects[1]},
                          .mSpeed = bullet.mWeapon.GetTuning().mBulletSpeed};
    std::copy(bullet.mPoints, bullet.mPoints + bullet.mPointCount, trail.mPoints);
    Matrix3 orientation;
    bullet.mWeapon.ComputeMuzzlePosition(trail.mPoints[0], orientation);
    TellShotTrail(trail, bullet.mShooter);
}

void FireShot(const Firearm &weapon, const Vector3 &origin, const Vector3 &direction, i32 serial)
{
    const ItemHolder &holder = weapon.GetHolder();
    const ActorClient *owner = holder.GetActorClient();
    const bool isPlayers = QueryOwnerState(holder);
    const bool isScoped = isPlayers && owner && owner->mFlags.mAimsThroughSight && weapon.mClassCode == 0;
    ShotScore score(weapon, serial, isScoped);
    Bullet bullet{.mWeapon = weapon,
                  .mAmmo = weapon.GetWeaponAmmoRecord(),
                  .mShooter = owner ? owner->GetId() : holder.GetOwnerId(),
                  .mSerial = serial,
                  .mIsPlayers = isPlayers,
                  .mIsScoped = isScoped,
                  .mScore = score,
                  .mPosition = origin,
                  .mDirection = direction,
                  .mSpeed = weapon.GetTuning().mBulletSpeed,
                  .mPower = weapon.mPenetrationPower,
                  .mFullPower = weapon.mPenetrationPower};
    const f32 range = weapon.GetShotRange();
    bullet.mPoints[bullet.mPointCount++] = origin;
    score.NotePoint(origin, BulletPathSegment::Kind::Start, {});
    // Moving things are hit where they will be when the bullet comes.
    gBulletTest.mIsOn = true;
    gBulletTest.mLeadSpeed = isPlayers ? bullet.mSpeed : 0;
    while (bullet.mPointCount < kMostPoints && bullet.mTravelled < range)
    {
        RayHit hit;
        const f32 left = range - bullet.mTravelled;
        if (isPlayers)
        {
            bullet.mTravelled += StepBullet(weapon,
                                            bullet.mShooter,
                                            bullet.mPosition,
                                            bullet.mDirection,
                                            std::min(left, kStepLength),
                                            bullet.mSpeed,
                                            hit);
        }
        else
        {
            RayQuery query;
            query.mStart = bullet.mPosition;
            query.mDirection = bullet.mDirection;
            query.mLength = left;
            query.mIgnoredEntity = bullet.mShooter;
            CastRay(query, hit);
            bullet.mPosition += bullet.mDirection * hit.mDistance;
            bullet.mTravelled += hit.mDistance;
        }
        bullet.mPoints[bullet.mPointCount++] = bullet.mPosition;
        if (hit.HitSomething())
        {
            ProcessBulletImpact(bullet, hit);
            if (!isPlayers || bullet.mPower <= 0)
            {
                break;
            }
        }
        else
        {
            score.NotePoint(bullet.mPosition, BulletPathSegment::Kind::Passing, {});
        }
    }
    gBulletTest = {};
    ShowTrail(bullet, direction);
    for (const ActorClient *character : GetActorClients())
    {
        const EntityId *end = bullet.mHitEntities + bullet.mHitCount;
        const bool wasHit =
            std::find(bullet.mHitEntities + 0, bullet.mHitEntities + bullet.mHitCount, character->GetId()) != end;
        if (character->GetId() != bullet.mShooter && character->GetHealth() > 0 && !wasHit)
        {
            CheckNearMiss(bullet, *character);
        }
    }
    if (isPlayers)
    {
        score.Finish();
    }
}
}
