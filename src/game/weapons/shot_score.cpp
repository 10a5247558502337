#include "game/weapons/shot_score.h"

#include "core/maths/random.h"
#include "entity/messages/message_router.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/cameras/bulletcam/bullet_cam_frequency.h"
#include "game/cameras/bulletcam/bullet_cam_shot.h"
#include "game/cameras/bulletcam/shot_messages.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/characters/item_holder.h"
#include "game/moves/framework/move_manager.h"
#include "game/moves/player/player_object.h"
#include "game/objects/containers/container_client.h"
#include "game/weapons/firearm.h"
#include "game/weapons/hit_zones.h"
#include "resources/blueprints/blueprints.h"
#include "world/flow/game_settings.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
// Of bullet cameras.
static constexpr NameHash kLeastDistance = 0x6512250D; // metres
static constexpr NameHash kIsAlwaysAllowed = 0x73D1506B;
static constexpr NameHash kNeedsKill = 0x9F584690;
static constexpr NameHash kCrowdRadius = 0x61A46B9A; // metres: who stands nearby counts too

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

f32 GetDistanceScore(f32 distance)
{
    constexpr f32 kDistances[] = {0, 50, 100, 150, 200, 300};
    constexpr f32 kScores[] = {1, 1, 20, 40, 100, 100};
    for (u32 i = 1; i < 6; ++i)
    {
        if (distance < kDistances[i])
        {
            const f32 part = (distance - kDistances[i - 1]) / (kDistances[i] - kDistances[i - 1]);
            return kScores[i - 1] + (kScores[i] - kScores[i - 1]) * part;
        }
    }
    return kScores[5];
}

static f32 GetZoneScore(i32 bone)
{
    const u32 zone = bone >= 0 ? GetHitZone(static_cast<u32>(bone)) : kHeadZone - 1;
    return zone < 4 ? 1.5f : zone < kHeadZone ? 1.0f : zone == kHeadZone ? 3.0f : zone == 9 ? 2.5f : 2.0f;
}

f32 ShotScore::ComputeHitScore(const DamageEvent &event, const ActorClient &victim) const
{
    const f32 score = GetBlueprintFloat(FindObjectBlueprint(victim), ScoreAttribute::kScore, 0);
    const f32 motion = std::fabs(Dot3(victim.GetVelocity(), event.mDirection));
    return score * (1 + motion) * GetDistanceScore(event.mDistance) * GetZoneScore(event.mBone);
}

/// Not somebody who is in the air or gets up again, nor the kinds that a single shot doesn't end.
bool ShotScore::IsShowable(const ActorClient &victim) const
{
    const CharacterType type = victim.GetCharacterType();
    const MoveManager *moves = victim.GetMoveManager();
    const Move *move = moves ? moves->GetCurrentMove() : nullptr;
    const bool isInAir = move && (move->GetId() == HashName("Dravik2_Move_Jump") ||
                                  move->GetId() == HashName("Dravik2_Move_ResurrectRecover"));
    return victim.GetHealth() > 0 && !isInAir && type != CharacterType::Special && type != CharacterType::Big &&
           type != CharacterType::Ordinary;
}

void ShotScore::ChooseCandidate(const DamageEvent &event, const ActorClient &victim, bool isKill)
{
    const Blueprint *blueprint = FindObjectBlueprint(victim);
    const NameHash camera =
        GetBlueprintInt(blueprint, isKill ? ScoreAttribute::kKillCamera : ScoreAttribute::kHitCamera, 0);
    const bool isFirst = mKilled.mSegment == 0 && mHurt.mSegment == 0;
    const bool isLucky = isFirst && (StepRandom(GetThreadRandom()) >> 1) % 5 == 0;
    Candidate &candidate = isKill ? mKilled : mHurt;
    if (camera != 0 && candidate.mSegment == 0 && (isKill || isLucky))
    {
        candidate = {mPointCount - 1, camera, event.mDistance};
    }
}

/// Some things are worth a look when they are shot.
void ShotScore::ChooseObject(const DamageEvent &event, const ContainerClient &object)
{
    const Blueprint *blueprint = object.FindPartBlueprint();
    const NameHash camera = GetBlueprintInt(blueprint, kBulletCamCategory, 0);
    mPath[mPointCount - 1].mTargetPosition = object.GetPosition();
    if (camera != 0 && mKilled.mSegment == 0)
    {
        mKilled = {mPointCount - 1, camera, event.mDistance};
        mScore += GetBlueprintFloat(blueprint, ScoreAttribute::kScore, 0) * GetDistanceScore(event.mDistance);
    }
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
    if (const ActorClient *victim = FindActorClient(event.mTarget))
    {
        // The bullet met him where he will be when it comes.
        const f32 delay = event.mDistance / std::max(mWeapon.GetTuning().mBulletSpeed, 1.0f);
        entry.mTargetPosition = victim->GetPosition() + victim->GetVelocity() * delay;
        const f32 damage = event.mAmount * GetDamageTypeMultiplier(*victim, event.mType, event.mHitsHead != 0);
        const bool isKill = victim->GetHealth() > 0 && victim->GetHealth() <= damage;
        entry.mKills = isKill;
        mKillCount += isKill;
        mScore += isKill ? ComputeHitScore(event, *victim) : 0;
        mIsUnfit = mIsUnfit || !IsShowable(*victim);
        ChooseCandidate(event, *victim, isKill);
    }
    else if (const ContainerClient *object = FindContainerClient(event.mTarget))
    {
        ChooseObject(event, *object);
    }
    if (exit)
    {
        NotePoint(*exit, BulletPathSegment::Kind::Exit, event.mDirection);
        mPath[mPointCount - 1].mTarget = event.mTarget;
    }
}

/// What the others near the victim add.
static f32 CountCrowd(const ActorClient &victim, f32 radius)
{
    f32 score = 0;
    for (const ActorClient *character : GetActorClients())
    {
        const bool isNear = Length3(character->GetPosition() - victim.GetPosition()) < radius;
        if (isNear && character->IsAlive() && character->mFlags.mIsAiDriven && character->GetId() != victim.GetId())
        {
            score += GetBlueprintFloat(FindObjectBlueprint(*character), ScoreAttribute::kScore, 0);
        }
    }
    return score;
}

void ShotScore::Finish()
{
    constexpr f32 kScoreStep = 0.5f; // for each further kill
    ActorClient *shooter = mWeapon.GetHolder().GetActorClient();
    PlayerObject *player = GetLocalPlayer();
    if (ItemHolder *holder = shooter ? shooter->GetItemHolder() : nullptr)
    {
        holder->mHitStreak = mHitCount == 0 ? 0 : holder->mHitStreak + (mKillCount > 0);
    }
    const Candidate &best = mKilled.mSegment != 0 ? mKilled : mHurt;
    const Blueprint *camera = FindBlueprint(kBulletCamCategory, best.mBlueprint);
    const bool isWanted = gIsBulletCamEnabled && GetBulletCamSetting() > 0 && gGameSettings.mOptions.mBulletCam &&
                          !IsMultiplayerGame() && mIsScoped && !mIsUnfit;
    if (!isWanted || !player || !shooter || shooter->GetId() != player->GetControlledEntity() || best.mSegment == 0 ||
        !camera || best.mTravelled < GetBlueprintFloat(camera, kLeastDistance, 1e30f) ||
        (mKillCount == 0 && GetBlueprintBool(camera, kNeedsKill, false)))
    {
        return;
    }
    f32 score = mScore * (1 + kScoreStep * static_cast<f32>(std::max(mKillCount, 1u) - 1)) *
                player->mBulletCamFrequency.GetBulletCamScoreMultiplier();
    const f32 radius = GetBlueprintFloat(camera, kCrowdRadius, 0);
    if (const ActorClient *victim = FindActorClient(mPath[best.mSegment].mTarget); victim && radius > 0)
    {
        score += CountCrowd(*victim, radius);
    }
    if (score < player->mBulletCamFrequency.GetLeastScore() && !GetBlueprintBool(camera, kIsAlwaysAllowed, false))
    {
        return;
    }
    mPath[best.mSegment].mIsTrigger = true;
    player->mBulletCam.StartBulletCam({.mPath = {mPath, mPointCount},
                                       .mShooter = shooter->GetId(),
                                       .mShot = mSerial,
                                       .mBlueprint = best.mBlueprint,
                                       .mScore = score});
}
}
