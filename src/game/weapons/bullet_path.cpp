#include "game/weapons/bullet_path.h"

#include "entity/messages/message_router.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/item_holder.h"
#include "game/characters/reference_points.h"
#include "game/moves/player/player_controller.h"
#include "game/objects/object_hooks.h"
#include "game/objects/wind.h"
#include "game/weapons/ammo_record.h"
#include "game/weapons/bullet.h"
#include "game/weapons/firearm.h"
#include "game/weapons/item_types.h"
#include "game/weapons/weapon_attributes.h"
#include "physics/collision/ray_cast.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kStepLength = 50; // metres, of a player's bullet

bool CastBulletRay(const RayQuery &query, RayHit &hit)
{
    CastRay(query, hit);
    if (gBulletTest.mLeadSpeed > 0)
    {
        // CastRay only tests objects whose boxes the ray meets now, not where they will be.
        for (PhysicalObjectClient *object : GetPhysicalObjectClients())
        {
            if (FindBulletLead(*object) != Vector3() && object->RayTest(query, hit))
            {
                hit.mHitWorld = false;
                hit.mPlacedMesh = RayHit::kNoPlacedMesh;
            }
        }
    }
    return hit.HitSomething();
}

f32 StepBullet(const Firearm &weapon, EntityId shooter, Vector3 &position, Vector3 &direction, f32 length, f32 &speed,
               RayHit &hit)
{
    const AmmoRecord *ammo = weapon.GetWeaponAmmoRecord();
    const Vector3 before = direction * speed;
    Vector3 after = before;
    if (const Vector3 wind = IsWindEnabled() ? GetWindVector() : Vector3(); Dot3(wind, wind) > 0)
    {
        // Only crosswind counts.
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
    CastBulletRay(query, hit);
    const f32 part = hit.mDistance / length;
    direction = before * (1 - part) + after * part;
    speed = NormaliseVector3(direction);
    position += query.mDirection * hit.mDistance;
    return hit.mDistance;
}

/// Tells the character if the bullet passes him closely.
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
    const bool isPlayers = character.GetPlayerId() != kNoEntity;
    if (nearest >= bullet.mWeapon.mNearMissRadius[isPlayers ? 0 : 1])
    {
        return;
    }
    const NearMissPayload payload{.mAnimationSet = bullet.mWeapon.mAnimationSet,
                                  .mPlace = place,
                                  .mShooter = bullet.mShooter,
                                  .mKind = bullet.mWeapon.mClassCode == WeaponPlace::kRifle ? 0x10003u : 3u};
    if (EntityMessage *message = CreateEntityMessage(MessageId::NearMiss, payload))
    {
        message->mAddress = character.GetId();
        message->mSecondId = bullet.mShooter;
        PostEntityMessage(message);
    }
}

/// Shows the trail from the muzzle, though a player's bullet starts at his eyes.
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
    if (!bullet.mWeapon.FindPlace(kMuzzleLocator, trail.mPoints[0], orientation))
    {
        bullet.mWeapon.ComputeMuzzlePosition(trail.mPoints[0], orientation);
    }
    TellShotTrail(trail, bullet.mShooter);
}

/// Some weapons launch explosives, which the entity half of their owner or gunner creates.
static void FireMountedShot(const Firearm &weapon, const Vector3 &origin, const Vector3 &direction)
{
    const ActorClient *gunner = weapon.GetHolder().GetActorClient();
    const LaunchProjectilePayload launch{.mPosition = origin,
                                         .mRotation = QuaternionFromMatrix3(MatrixFromDirection(direction)),
                                         .mItem = weapon.GetTuning().mLaunchedItem,
                                         .mIsMounted = 1};
    if (EntityMessage *message = CreateEntityMessage(MessageId::LaunchProjectile, launch))
    {
        message->mAddress = message->mSecondId = gunner ? gunner->GetId() : weapon.GetHolder().GetOwnerId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

void FireShot(const Firearm &weapon, const Vector3 &origin, const Vector3 &direction, i32 serial)
{
    if (weapon.mItemType == ItemType::kHeavy)
    {
        FireMountedShot(weapon, origin, direction);
        return;
    }
    const ItemHolder &holder = weapon.GetHolder();
    const ActorClient *owner = holder.GetActorClient();
    const bool isPlayers = QueryOwnerState(holder);
    const PlayerController *controller = isPlayers && owner ? owner->GetPlayerController() : nullptr;
    const bool isScoped =
        controller && controller->mViewMode == ViewMode::Scope && weapon.mClassCode == WeaponPlace::kRifle;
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
                  .mSpeed = weapon.GetTuning().mBulletSpeed};
    const f32 range = weapon.GetShotRange();
    bullet.mPoints[bullet.mPointCount++] = origin;
    score.NotePoint(origin, BulletPathSegment::Kind::Start, {});
    // Moving objects are hit where they will be when the bullet arrives.
    gBulletTest = {.mIsOn = true, .mLeadSpeed = isPlayers ? bullet.mSpeed : 0, .mMuzzle = origin};
    while (bullet.mPointCount < Bullet::kMostPoints && bullet.mTravelled < range)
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
        const bool isConcerned = character->GetId() != bullet.mShooter && !bullet.HasHit(character->GetId());
        if (isConcerned && character->GetHealth() > 0)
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
