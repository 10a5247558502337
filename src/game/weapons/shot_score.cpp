#include "game/weapons/shot_score.h"

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/messages/achievement_triggers.h"
#include "entity/messages/message_router.h"
#include "frontend/hud/waves.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/bulletcam/bullet_cam_frequency.h"
#include "game/cameras/bulletcam/bullet_cam_shot.h"
#include "game/cameras/bulletcam/shot_messages.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/exertion_meter.h"
#include "game/characters/game_statistics.h"
#include "game/characters/item_holder.h"
#include "game/characters/kill_report.h"
#include "game/characters/player_spawn.h"
#include "game/moves/framework/move_manager.h"
#include "game/moves/player/player_object.h"
#include "game/moves/player/tagging.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/object_hooks.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "game/weapons/firearm.h"
#include "game/weapons/hit_zones.h"
#include "game/weapons/weapon_attributes.h"
#include "physics/collision/sweep.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
// The bullet's path

ShotScore::ShotScore(const Firearm &weapon, i32 serial, bool isScoped)
    : mWeapon(weapon), mSerial(serial), mIsScoped(isScoped)
{
}

void ShotScore::NotePoint(const Vector3 &place, BulletPathSegment::Kind kind, const Vector3 &normal)
{
    if (mPointCount < kMostBulletSegments)
    {
        mPath[mPointCount++] = {.mPoint = place, .mNormal = normal, .mKind = kind};
    }
    mHasGlancedOff = mHasGlancedOff || kind == BulletPathSegment::Kind::Ricochet;
}

void ShotScore::Send(EntityMessage *message, f32 travelled) const
{
    if (mIsScoped && mPointCount > 0)
    {
        const f32 delay = travelled / std::max(mWeapon.GetTuning().mBulletSpeed, 1.0f);
        const bool hasLeft = mPath[mPointCount - 1].mKind == BulletPathSegment::Kind::Exit;
        QueueShotMessage(message, delay, mPointCount - (hasLeft ? 2 : 1), mSerial);
    }
    else
    {
        PostEntityMessage(message);
    }
}

namespace
{
/// Scores of shots. The rules of the difficulty may change them.
struct ScoreRules
{
    f32 mMotion = 1;                                // for each metre a second that the victim goes across its way
    f32 mDistances[5] = {50, 100, 150, 200, 300};   // metres
    f32 mDistanceScores[5] = {1, 20, 40, 100, 100}; // at those
    f32 mZones[5] = {1.5f, 1, 3, 2.5f, 2};          // legs, arms and chest, head, belly, hips
    f32 mKillStep = 0.5f;                           // for each further kill
    f32 mStreakStep = 0.5f;                         // for each shot before it that killed
    i32 mLongestStreak = 4;
    f32 mCarriedItem = 1; // when the victim's own grenade kills him
    f32 mHeldBreath = 1.5f;
    f32 mDistanceExponent = 1.05f;
};
}

static ScoreRules ReadScoreRules()
{
    constexpr NameHash kDistance = 0x3A4AE9AF, kDistanceScore = 0xDBE7F8F5;
    constexpr NameHash kZones[] = {0x0801FC92, 0x9E4B8784, 0x8AF39980, 0x06AD31BF, 0x90858374};
    ScoreRules rules;
    const Blueprint *data = FindBlueprint(kScoreCategory, gGameSettings.mOptions.mWeaponDifficulty);
    if (!data)
    {
        return rules;
    }
    rules.mMotion = GetBlueprintFloat(data, 0xE96BC77E, rules.mMotion);
    rules.mCarriedItem = GetBlueprintFloat(data, 0x4BB7649E, rules.mCarriedItem);
    rules.mKillStep = GetBlueprintFloat(data, 0x3B4A62E9, rules.mKillStep);
    rules.mStreakStep = GetBlueprintFloat(data, 0xB5C88922, rules.mStreakStep);
    rules.mLongestStreak = std::max(GetBlueprintInteger(data, 0xB8B23523, rules.mLongestStreak), 0);
    rules.mHeldBreath = GetBlueprintFloat(data, 0xBE4BC22C, rules.mHeldBreath);
    rules.mDistanceExponent = GetBlueprintFloat(data, 0x024C350E, rules.mDistanceExponent);
    for (u32 i = 0; i < 5; ++i)
    {
        rules.mDistances[i] = GetBlueprintFloat(data, kDistance + i, rules.mDistances[i]);
        rules.mDistanceScores[i] = GetBlueprintFloat(data, kDistanceScore + i, rules.mDistanceScores[i]);
        rules.mZones[i] = GetBlueprintFloat(data, kZones[i], rules.mZones[i]);
    }
    return rules;
}

f32 GetDistancePoints(f32 distance)
{
    return std::pow(std::clamp(distance, 0.0f, 1e5f), ReadScoreRules().mDistanceExponent);
}

f32 GetDistanceScore(f32 distance)
{
    const ScoreRules rules = ReadScoreRules();
    f32 from = 0, score = 1;
    for (u32 i = 0; i < 5; ++i)
    {
        if (distance < rules.mDistances[i])
        {
            const f32 part = (distance - from) / (rules.mDistances[i] - from);
            return score + (rules.mDistanceScores[i] - score) * part;
        }
        from = rules.mDistances[i];
        score = rules.mDistanceScores[i];
    }
    return score;
}

static f32 GetZoneScore(const ScoreRules &rules, i32 bone)
{
    const u32 zone = bone >= 0 ? GetHitZone(static_cast<u32>(bone)) : kHeadZone - 1;
    return rules.mZones[zone < 4 ? 0 : zone < kHeadZone ? 1 : zone == kHeadZone ? 2 : zone == 9 ? 3 : 4];
}

f32 ShotScore::ComputeHitScore(const DamageEvent &event, const PhysicalObjectClient &victim) const
{
    const f32 score = GetBlueprintFloat(FindObjectBlueprint(victim), ScoreAttribute::kScore, 0);
    const ScoreRules rules = ReadScoreRules();
    const f32 motion = Length3(Cross3(victim.GetVelocity(), event.mDirection)) * rules.mMotion;
    return score * (1 + motion) * GetDistanceScore(event.mDistance) * GetZoneScore(rules, event.mBone);
}

/// Friends score nothing, whether it hurts them or not.
bool ShotScore::IsFriend(const ActorClient &victim) const
{
    const ActorClient *shooter = mWeapon.GetHolder().GetActorClient();
    return shooter && !IsEnemyOf(*shooter, victim);
}

/// Returns false for victims in the air or getting up again, for kinds that a single shot doesn't kill, and for
/// opponents who have just respawned.
bool ShotScore::IsShowable(const ActorClient &victim) const
{
    const CharacterType type = victim.GetCharacterType();
    const MoveManager *moves = victim.GetMoveManager();
    const Move *move = moves ? moves->GetCurrentMove() : nullptr;
    const bool isInAir = move && (move->GetId() == HashName("Dravik2_Move_Jump") ||
                                  move->GetId() == HashName("Dravik2_Move_ResurrectRecover"));
    const bool isProtected = IsAdversarialGame() && gFrameTimer.mGameClock - victim.mSpawnTime < kTimeToLookRound;
    return victim.GetHealth() > 0 && !isInAir && !isProtected && type != CharacterType::Special &&
           type != CharacterType::Big && (type != CharacterType::Ordinary || IsAdversarialGame());
}

/// A running victim is shown where the bullet will meet him. Returns false if that is in a wall.
static bool HasRoomAt(const ActorClient &victim, const Vector3 &place)
{
    constexpr f32 kStep = 0.4f; // metres that the ground may rise until then
    const PhysicsComponent *physics = victim.GetPhysicsComponent();
    const EntityCollisionShape *shape = physics ? physics->GetPhysicsComponentShape() : nullptr;
    if (!shape || Length3(place - victim.GetPosition()) < 0.001f)
    {
        return true;
    }
    Bounds body = shape->GetBounds();
    body.y.mMax = std::max(body.y.mMax - kStep, body.y.mMin);
    return TestOrientedBoxSweep(body, place, victim.GetOrientation(), 0, physics->GetBodyId(), SweepWorld);
}

void ShotScore::ChooseCandidate(const DamageEvent &event, const ActorClient &victim, bool isKill)
{
    const Blueprint *blueprint = FindObjectBlueprint(victim);
    const NameHash camera =
        GetBlueprintInt(blueprint, isKill ? ScoreAttribute::kKillCamera : ScoreAttribute::kHitCamera, 0);
    const bool isFirst = mKilled.mSegment == 0 && mHurt.mSegment == 0;
    const bool isLucky = isFirst && (StepRandom(GetThreadRandom()) >> 1) % 5 == 0;
    Candidate &candidate = isKill ? mKilled : mHurt;
    if (camera != 0 && candidate.mSegment == 0 && (isKill || isLucky) &&
        HasRoomAt(victim, mPath[mPointCount - 1].mTargetPosition))
    {
        candidate = {mPointCount - 1, camera, event.mDistance};
    }
}

/// Some objects have a bullet camera for the shot that breaks them.
void ShotScore::ChooseObject(const DamageEvent &event, const ContainerClient &object)
{
    const Blueprint *blueprint = object.FindPartBlueprint();
    const NameHash camera = GetBlueprintInt(blueprint, kBulletCamCategory, 0);
    mPath[mPointCount - 1].mTargetPosition = object.GetPosition();
    const ContainerEntity *entity = FindContainer(event.mTarget);
    if (camera != 0 && mKilled.mSegment == 0 && entity && entity->IsBrokenBy(event))
    {
        mKilled = {mPointCount - 1, camera, event.mDistance};
        mScore += GetBlueprintFloat(blueprint, ScoreAttribute::kScore, 0) * GetDistanceScore(event.mDistance);
    }
}

void ShotScore::NoteVehicle(const DamageEvent &event, const PhysicalObjectClient &vehicle)
{
    constexpr f32 kStands = 0.2f; // metres that it goes until the bullet comes: nothing holds it there meanwhile
    BulletPathSegment &entry = mPath[mPointCount - 1];
    const Vector3 lead = FindBulletLead(vehicle);
    entry.mTargetPosition = vehicle.GetPosition() + lead;
    entry.mPart = event.mPart != -1 ? static_cast<NameHash>(event.mPart) : 0;
    const f32 damage = event.mAmount * GetDamageTypeMultiplier(vehicle, event.mType, false);
    entry.mKills = vehicle.GetHealth() > 0 && vehicle.GetHealth() <= damage;
    const Blueprint *blueprint = FindObjectBlueprint(vehicle);
    NameHash camera = 0;
    if (entry.mKills)
    {
        ++mKillCount;
        mScore += ComputeHitScore(event, vehicle);
        camera = GetBlueprintInt(blueprint, ScoreAttribute::kKillCamera, 0);
    }
    else if (vehicle.GetHealth() > 0 && entry.mPart == VehicleAttribute::kHatch)
    {
        constexpr NameHash kHatchScore = 0x2788F062, kHatchCamera = 0x05400FEE;
        mScore += GetBlueprintFloat(blueprint, kHatchScore, 0) * GetDistanceScore(event.mDistance);
        camera = GetBlueprintInt(blueprint, kHatchCamera, 0);
        mKillCount += camera != 0; // the driver
    }
    if (camera != 0 && mKilled.mSegment == 0 && Length3(lead) < kStands)
    {
        mKilled = {mPointCount - 1, camera, event.mDistance};
    }
}

void ShotScore::TellShooter(NameHash event, i32 value, f32 travelled) const
{
    const ActorClient *gunner = mWeapon.GetHolder().GetActorClient(); // the weapon's owner, or the gunner
    const EntityId shooter = gunner ? gunner->GetId() : mWeapon.GetHolder().GetOwnerId();
    if (EntityMessage *message = CreateEntityMessage(MessageId::RaiseAchievementEvent, KeyValuePayload{event, value}))
    {
        message->mAddress = message->mSecondId = shooter;
        message->mReliable = true;
        Send(message, travelled);
    }
}

void ShotScore::NoteScopedKill(const DamageEvent &event, const ActorClient &victim) const
{
    constexpr NameHash kHead = 0xBD8CB8DA, kHeadAfterRicochet = 0x9D869B15;
    constexpr NameHash kDistance = 0x03642F45;    // 0: the sum has grown, 1: the best one too
    constexpr u32 kCountsScopedKills = 0x1000000; // one of the state flags that a level can set
    if (event.mHitsHead)
    {
        TellShooter(kHead, static_cast<i32>(event.mDistance * 100), event.mDistance);
    }
    if (event.mHitsHead && mHasGlancedOff)
    {
        TellShooter(kHeadAfterRicochet, 0, event.mDistance);
    }
    const ActorClient *shooter = mWeapon.GetHolder().GetActorClient();
    if (!shooter || !shooter->IsControlledByPlayer())
    {
        return;
    }
    if (shooter->GetStateFlags() & kCountsScopedKills)
    {
        TellShooter(AchievementEvent::kScopedFromPlace, 0, event.mDistance);
    }
    AddToStatistic(Statistic::RunningKills, victim.GetSpeedClass() >= SpeedClass::Medium);
    if (const TagMarker *mark = FindTagMarker(victim.GetId()))
    {
        const bool isTeam = gGameSettings.mMode == GameMode::CoopSniperTeams;
        AddToStatistic(Statistic::SpottedKills, mark->mIsRemote && isTeam);
        AddToStatistic(Statistic::MarkedKills, !mark->mIsRemote && !mark->mIsAutomatic);
    }
    const f32 points = GetDistancePoints(event.mDistance);
    if (NoteKillDistance(points))
    {
        TellShooter(kDistance, 1, event.mDistance);
    }
    TellShooter(kDistance, 0, event.mDistance);
}

void ShotScore::NoteKill(const ActorClient &victim, f32 score)
{
    ++mKillCount;
    mScore += score;
    mKillsAi = mKillsAi || victim.mFlags.mIsAiDriven;
    mKillsSpecial = mKillsSpecial || victim.GetCharacterType() == CharacterType::Special;
}

/// Called enemies are worth less.
f32 ShotScore::GetScore() const
{
    return mScore * (mKillsAi && !mKillsSpecial ? GetKillFactor() : 1);
}

void ShotScore::NoteCarriedItem(const ActorClient &carrier, const Item &item, const Vector3 &place, f32 travelled)
{
    constexpr NameHash kCarriedItem = 0x8E1F9148;
    NotePoint(place, BulletPathSegment::Kind::Entry, {});
    BulletPathSegment &entry = mPath[mPointCount - 1];
    entry.mTarget = carrier.GetId();
    entry.mTargetPosition = carrier.GetPosition() + FindBulletLead(carrier);
    ++mHitCount;
    TellShooter(kCarriedItem, static_cast<i32>(travelled * 100), travelled);
    TellShooter(AchievementEvent::kExplosiveUsed, 7, travelled);
    if (carrier.GetHealth() <= 0 || IsFriend(carrier))
    {
        return;
    }
    entry.mKills = true;
    const f32 worth = GetBlueprintFloat(FindObjectBlueprint(carrier), ScoreAttribute::kScore, 0);
    NoteKill(carrier, worth * ReadScoreRules().mCarriedItem * GetDistanceScore(travelled));
    mIsUnfit = mIsUnfit || !IsShowable(carrier);
    const NameHash camera = GetBlueprintInt(item.GetDataRecord(), ScoreAttribute::kKillCamera, 0);
    if (camera != 0 && mKilled.mSegment == 0 && HasRoomAt(carrier, entry.mTargetPosition))
    {
        mKilled = {mPointCount - 1, camera, travelled};
    }
}

/// Returns true if the hit will be deadly.
static bool ExpectKill(ActorClient &victim, f32 damage)
{
    constexpr f32 kLag = 1; // seconds: over a slow line, and if the hit has to be sent again
    if (victim.GetHealth() <= 0)
    {
        return false; // hits on a body don't count when it rises again
    }
    const f32 now = gFrameTimer.mGameClock;
    const bool isRecent = now - victim.mHitTime < kLag;
    const f32 health = isRecent ? std::min(victim.GetHealth(), victim.mExpectedHealth) : victim.GetHealth();
    victim.mExpectedHealth = health - damage;
    victim.mHitTime = now;
    return health > 0 && health <= damage;
}

void ShotScore::NoteHit(const DamageEvent &event, const Vector3 *exit)
{
    if (mPointCount + 1 >= kMostBulletSegments)
    {
        return;
    }
    NotePoint(event.mPosition, BulletPathSegment::Kind::Entry, event.mNormal);
    BulletPathSegment &entry = mPath[mPointCount - 1];
    entry.mTarget = event.mTarget;
    entry.mBone = event.mBone;
    ++mHitCount;
    if (ActorClient *victim = FindActorClient(event.mTarget))
    {
        entry.mTargetPosition = victim->GetPosition() + FindBulletLead(*victim);
        const f32 damage = event.mAmount * GetDamageTypeMultiplier(*victim, event.mType, event.mHitsHead != 0);
        const bool isFriend = IsFriend(*victim);
        const bool isKill = !isFriend && ExpectKill(*victim, damage);
        entry.mKills = isKill;
        if (isKill)
        {
            NoteKill(*victim, ComputeHitScore(event, *victim));
        }
        if (isKill && mIsScoped)
        {
            NoteScopedKill(event, *victim);
        }
        mIsUnfit = mIsUnfit || isFriend || !IsShowable(*victim);
        ChooseCandidate(event, *victim, isKill);
    }
    else if (const ContainerClient *object = FindContainerClient(event.mTarget))
    {
        ChooseObject(event, *object);
    }
    else if (const PhysicalObjectClient *vehicle = FindPhysicalObjectClient(event.mTarget);
             vehicle && vehicle->IsDrivenObject())
    {
        NoteVehicle(event, *vehicle);
    }
    if (exit)
    {
        NotePoint(*exit, BulletPathSegment::Kind::Exit, event.mDirection);
        mPath[mPointCount - 1].mTarget = event.mTarget;
    }
}

namespace
{
/// What is near a victim, and may suffer with him.
struct Crowd
{
    f32 mScore = 0;
    u32 mCount = 0;
};
}

static Crowd CountCrowd(EntityId victim, const Vector3 &place, f32 radius, bool countsObjects)
{
    Crowd crowd;
    for (const PhysicalObjectClient *object : GetPhysicalObjectClients())
    {
        const ActorClient *character = FindActorClient(object->GetId());
        const bool counts = character ? character->mFlags.mIsAiDriven : countsObjects && !object->IsHidden();
        if (counts && object->IsAlive() && object->GetId() != victim && Length3(object->GetPosition() - place) < radius)
        {
            crowd.mScore += GetBlueprintFloat(FindObjectBlueprint(*object), ScoreAttribute::kScore, 0);
            ++crowd.mCount;
        }
    }
    return crowd;
}

/// Chooses another camera if one bullet kills several people.
static NameHash ChooseCamera(NameHash ofVictim, EntityId victim, u32 kills)
{
    const ActorClient *character = kills >= 2 ? FindActorClient(victim) : nullptr;
    const NameHash attribute = ScoreAttribute::kCamerasOfSeveral[std::min(std::max(kills, 2u), 4u) - 2];
    return character ? GetBlueprintInt(FindObjectBlueprint(*character), attribute, ofVictim) : ofVictim;
}

void ShotScore::Finish()
{
    ActorClient *shooter = mWeapon.GetHolder().GetActorClient();
    PlayerObject *player = GetLocalPlayer();
    const ScoreRules rules = ReadScoreRules();
    const f32 value = GetScore() * GetBlueprintFloat(mWeapon.GetDataRecord(), WeaponAttribute::kScoreFactor, 1) *
                      (1 + rules.mKillStep * static_cast<f32>(std::max(mKillCount, 1u) - 1));
    f32 streak = 1;
    if (ItemHolder *holder = shooter ? shooter->GetItemHolder() : nullptr)
    {
        const u32 longest = static_cast<u32>(rules.mLongestStreak);
        streak += rules.mStreakStep * static_cast<f32>(std::min(holder->mHitStreak, longest));
        holder->mHitStreak = mHitCount == 0 ? 0 : holder->mHitStreak + (mKillCount > 0);
    }
    const bool isOwn = player && shooter && shooter->GetId() == player->GetControlledEntity();
    if (isOwn)
    {
        const bool isOneBullet = mWeapon.GetTuning().mPelletCount < 2; // with pellets each kill scores
        NoteShot(mSerial, mHitCount, isOneBullet ? value * streak * GetRulesScoreFactor() : 0, mIsScoped);
    }
    if (mHitCount == 0)
    {
        TellShooter(AchievementEvent::kMissed, mIsScoped, 0);
    }
    else if (mIsScoped)
    {
        TellShooter(AchievementEvent::kKillsOfShot, static_cast<i32>(mKillCount), 0);
    }
    if (ExertionMeter *meter = shooter ? shooter->GetExertionMeter() : nullptr)
    {
        const f32 rise = GetBlueprintFloat(mWeapon.GetDataRecord(), WeaponAttribute::kExcitement, 1);
        meter->QuickenHeart(std::max(rise, 0.0f) / static_cast<f32>(std::max(mWeapon.GetTuning().mPelletCount, 1u)));
    }
    const Candidate &best = mKilled.mSegment != 0 ? mKilled : mHurt;
    const Blueprint *camera = FindBlueprint(kBulletCamCategory, best.mBlueprint);
    const bool isWanted =
        gIsBulletCamEnabled && GetBulletCamSetting() > 0 && gGameSettings.mOptions.mBulletCam && mIsScoped && !mIsUnfit;
    if (!isWanted || !isOwn || best.mSegment == 0 || !camera ||
        best.mTravelled < GetBlueprintFloat(camera, BulletCamRule::kLeastDistance, 1e30f))
    {
        return;
    }
    const BulletPathSegment &hit = mPath[best.mSegment];
    const Crowd crowd = CountCrowd(hit.mTarget,
                                   hit.mTargetPosition,
                                   GetBlueprintFloat(camera, BulletCamRule::kCrowdRadius, 0),
                                   GetBlueprintBool(camera, BulletCamRule::kCountsObjects, false));
    if (GetBlueprintBool(camera, BulletCamRule::kNeedsKill, false) &&
        mKillCount + (crowd.mScore > 0 ? crowd.mCount : 0) == 0)
    {
        return;
    }
    const ExertionMeter *breath = shooter->GetExertionMeter();
    const f32 score = value * (breath && breath->IsHoldingBreath() ? rules.mHeldBreath : 1) *
                          player->mBulletCamFrequency.GetBulletCamScoreMultiplier() +
                      crowd.mScore;
    if (score < player->mBulletCamFrequency.GetLeastScore() &&
        !GetBlueprintBool(camera, BulletCamRule::kIsAlwaysAllowed, false))
    {
        return;
    }
    const i32 left = gGameSettings.mMode == GameMode::CoopWaves ? GetEnemiesLeft() : -1;
    const bool endsWave = left > 0 && mHitCount >= static_cast<u32>(left);
    const bool isForAll = endsWave || GetBlueprintBool(camera, BulletCamRule::kIsForAll, false);
    mPath[best.mSegment].mIsTrigger = true;
    player->mBulletCam.StartBulletCam(
        {.mPath = {mPath, mPointCount},
         .mShooter = shooter->GetId(),
         .mShot = mSerial,
         .mBlueprint = ChooseCamera(best.mBlueprint, mPath[best.mSegment].mTarget, mKillCount),
         .mScore = score,
         .mIsPrivate = IsAdversarialGame() || (IsCoopMultiplayerGame() && !isForAll)});
}
}
