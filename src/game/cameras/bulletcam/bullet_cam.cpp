#include "game/cameras/bulletcam/bullet_cam.h"

#include "audio/sounds/sound_events.h"
#include "audio/space/occlusion.h"
#include "core/time/frame_timer.h"
#include "effects/effects.h"
#include "entity/core/machine_table.h"
#include "entity/messages/achievement_triggers.h"
#include "entity/messages/message_router.h"
#include "entity/messages/remote_messages.h"
#include "frontend/hud/hud_effects.h"
#include "frontend/hud/hud_pages.h"
#include "frontend/screens/pause_menu.h"
#include "game/cameras/bulletcam/bullet_cam_attributes.h"
#include "game/cameras/bulletcam/bullet_cam_frequency.h"
#include "game/cameras/bulletcam/bullet_cam_shot.h"
#include "game/cameras/bulletcam/flight_model.h"
#include "game/cameras/bulletcam/shot_messages.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "game/moves/player/player_object.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/impacts.h"
#include "game/objects/projectile.h"
#include "game/weapons/shot_trails.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_attributes.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "render/core/passes.h"
#include "resources/blueprints/blueprint_store.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kLeastTimeScale = 0.00001f;

BulletCam::BulletCam() : ThirdPersonCamera(kNoEntity) {}

BulletCam::~BulletCam()
{
    StopBulletCam(false);
}

u32 BulletCam::FindTriggerSegment() const
{
    for (u32 i = 1; i < mSegmentCount; ++i)
    {
        if (mSegments[i].mKind == BulletPathSegment::Kind::Entry && mSegments[i].mIsTrigger)
        {
            return i;
        }
    }
    return kMostBulletSegments;
}

// Holding the shooter and the targets in place

/// Returns true for hits whose victims' poses are sent to other machines, in this order.
static bool HasKilledPose(const BulletPathSegment &segment)
{
    return segment.mKind == BulletPathSegment::Kind::Entry && segment.mIsTrigger && segment.mKills;
}

void BulletCam::HoldTargets()
{
    if (ActorClient *shooter = IsAdversarialGame() ? nullptr : FindActorClient(mShooter))
    {
        shooter->HoldForBulletCam(shooter->GetPosition(), shooter->GetOrientation(), true);
    }
    if (mIsPrivate)
    {
        for (const BulletPathSegment &segment : GetPath())
        {
            if (ActorClient *character = FindActorClient(segment.mTarget); character && character->IsAlive())
            {
                character->DelayFall();
            }
        }
        return;
    }
    u32 pose = 0;
    for (const BulletPathSegment &segment : GetPath())
    {
        if (segment.mKind != BulletPathSegment::Kind::Entry)
        {
            continue;
        }
        ActorClient *character = FindActorClient(segment.mTarget);
        const bool hasPose = mRecord && HasKilledPose(segment) && pose < mRecord->mPoseCount;
        if (const u32 index = pose; hasPose && ++pose && character && character->IsAlive())
        {
            ApplyBulletCamAnimState(mRecord->mPoses[index], *character);
        }
        if (character && character->IsAlive())
        {
            character->HoldForBulletCam(segment.mTargetPosition, character->GetOrientation(), true);
        }
        else if (ContainerClient *container = FindContainerClient(segment.mTarget))
        {
            container->SetBodiesInactive(true);
            container->RevealForBulletCam();
        }
    }
}

/// Releases it, or it couldn't fall.
void BulletCam::ReleaseTarget(EntityId target) const
{
    if (ActorClient *character = FindActorClient(target))
    {
        ReleaseBulletCamAnimState(*character);
        character->ReleaseFromBulletCam();
    }
    else if (ContainerClient *container = mIsPrivate ? nullptr : FindContainerClient(target))
    {
        container->SetBodiesInactive(false);
    }
}

void BulletCam::ReleaseTargets()
{
    ReleaseShooter();
    for (const BulletPathSegment &segment : GetPath())
    {
        ReleaseTarget(segment.mTarget);
    }
}

void BulletCam::ReleaseShooter()
{
    if (ActorClient *shooter = FindActorClient(mShooter))
    {
        shooter->ReleaseFromBulletCam();
    }
}

bool BulletCam::IsHolding(EntityId character) const
{
    if (!IsActive() || character == kNoEntity)
    {
        return false;
    }
    const ActorClient *client = FindActorClient(character);
    return character == mShooter || (client && client->mFlags.mIsHeldByBulletCam);
}

bool BulletCam::FindShooterPlace(NameHash locator, Vector3 &outPosition, Matrix3 &outOrientation) const
{
    const ActorClient *shooter = FindActorClient(mShooter);
    const Item *weapon = shooter ? shooter->GetCurrentWeapon() : nullptr;
    // Other weapons that he carries have the same locators.
    return (weapon && static_cast<const Weapon *>(weapon)->FindPlace(locator, outPosition, outOrientation)) ||
           (locator != kMuzzleLocator && GetEntityLocatorTransform(mShooter, locator, &outPosition, &outOrientation));
}

// Start and stop

bool BulletCam::Prepare(const BulletCamRequest &request)
{
    mIsPrivate = request.mIsPrivate;
    mShot = mIsPrivate ? kNoShot : request.mShot; // the others don't wait for the hit
    mShooter = request.mShooter;
    mSegmentCount = std::min(request.mPath.mCount, kMostBulletSegments);
    std::copy(request.mPath.mData, request.mPath.mData + mSegmentCount, mSegments);
    mRicochetCount = static_cast<u32>(std::count_if(mSegments,
                                                    mSegments + mSegmentCount,
                                                    [](const BulletPathSegment &segment)
                                                    { return segment.mKind == BulletPathSegment::Kind::Ricochet; }));
    mFlightCursor = mPassedSegment = 0;
    const u32 hit = FindTriggerSegment();
    if (hit == kMostBulletSegments)
    {
        return false;
    }
    Vector3 muzzle;
    Matrix3 orientation;
    if (FindShooterPlace(kMuzzleLocator, muzzle, orientation))
    {
        mSegments[0].mPoint = muzzle;
    }
    mBulletPosition = mSegments[0].mPoint;
    const Vector3 direction = Normalised(mSegments[hit].mPoint - mSegments[hit - 1].mPoint);
    mBulletDirection = direction;
    mSideDirection = -direction;
    mIsMirrored = false;
    mVictim = mSegments[hit].mTarget;
    return true;
}

static constexpr u32 kVictimPass = HashName("BulletCamVictim"), kBulletPass = HashName("BulletCamBullet");

static void BeginDrawingPass()
{
    if (BulletCam *camera = GetBulletCam())
    {
        camera->BeginDrawing();
    }
}

static void DrawBulletPass()
{
    if (BulletCam *camera = GetBulletCam())
    {
        camera->DrawBullet();
    }
}

/// Finds the victim's parts that the bullet passes through. The first one may name another camera blueprint.
const Blueprint *BulletCam::PrepareVictimParts(const Blueprint *blueprint)
{
    const u32 hit = FindTriggerSegment();
    mVictimView.ForgetParts();
    if (Vector3 exit; mRecord)
    {
        exit = FindExitPoint(hit, exit) ? exit : mSegments[hit].mPoint;
        const Span<const NameHash> names(mRecord->mParts, mRecord->mPartCount);
        mVictimView.TakeParts(mVictim, names, mSegments[hit].mPoint, exit, mSideDirection);
    }
    else if (const BulletPathSegment &entry = mSegments[hit]; entry.mPart != 0)
    {
        mVictimView.TakeParts(mVictim, {&entry.mPart, 1}, entry.mPoint, entry.mPoint, mSideDirection);
    }
    else if (FindExitPoint(hit, exit))
    {
        mVictimView.ChooseParts(mVictim, mSegments[hit].mPoint, exit, mSideDirection);
    }
    const Vector3 &look = GetVictimPartDirection();
    mIsMirrored = mBulletDirection.x * look.z - look.x * mBulletDirection.z < 0 && !(look == mSideDirection);
    const Span<const VictimPart> parts = mVictimView.GetParts();
    const Blueprint *other =
        parts.mCount > 0 && !mRecord
            ? FindBlueprint(kBulletCamCategory,
                            GetBlueprintInt(parts.mData[0].mBlueprint, VictimPartAttribute::kCamera, 0))
            : nullptr;
    return other ? other : blueprint;
}

const Vector3 &BulletCam::GetVictimPartDirection() const
{
    const Span<const VictimPart> parts = mVictimView.GetParts();
    return parts.mCount > 0 ? parts.mData[0].mDirection : mSideDirection;
}

void BulletCam::ShowVictimPart(u32 index)
{
    PlayPhaseSound(PhaseAttribute::kPartSound);
    if (const PlayerObject *player = GetLocalPlayer(); player && player->GetControlledEntity() == mShooter)
    {
        const Blueprint *part = mVictimView.GetParts().mData[index].mBlueprint;
        RaiseAchievementEvent(GetBlueprintInt(part, VictimPartAttribute::kEvent, 0), 0); // it was his shot
    }
    mVictimView.ShowPart(index);
    mBullet.Spend();
}

/// Starts the weapon's clip. The stage advances it together with the shooter.
void BulletCam::PlayWeaponClip() const
{
    const ActorClient *shooter = mWeaponClip != 0 ? FindActorClient(mShooter) : nullptr;
    if (const Item *weapon = shooter ? shooter->GetCurrentWeapon() : nullptr)
    {
        static_cast<const Weapon *>(weapon)->PlayModelClip(mWeaponClip);
    }
}

/// Returns false if somebody could surprise the shooter.
static bool IsSafeToWatch(const ActorClient &shooter)
{
    const Blueprint *rules = FindBlueprint(kTuningCategory, kMatchCamRules);
    const f32 health = GetBlueprintFloat(rules, MatchCamRule::kLeastHealth, 0) * 0.01f;
    const f32 grenade = GetBlueprintFloat(rules, MatchCamRule::kGrenadeDistance, 0);
    const f32 enemy = GetBlueprintFloat(rules, MatchCamRule::kEnemyDistance, 0);
    const f32 height = GetBlueprintFloat(rules, MatchCamRule::kEnemyHeight, 0);
    for (const PhysicalObjectClient *object : GetPhysicalObjectClients())
    {
        const Vector3 way = object->GetPosition() - shooter.GetPosition();
        const bool isEnemy = object->IsHostile() && object->GetHealth() > 0;
        if ((object->GetClassId() == GenericProjectile::kClass && Length3(way) < grenade) ||
            (isEnemy && std::fabs(way.y) < height && Length3({way.x, 0, way.z}) < enemy))
        {
            return false;
        }
    }
    return shooter.GetHealth() >= health * shooter.GetMaximumHealth();
}

/// Returns false in a match if the shooter has to be on his guard, or has just watched another victim.
bool BulletCam::MayWatch() const
{
    const ActorClient *shooter = IsAdversarialGame() ? FindActorClient(mShooter) : nullptr;
    const f32 pause = GetBlueprintFloat(FindBlueprint(kTuningCategory, kMatchCamRules), MatchCamRule::kPause, 0);
    const bool isTooSoon = mVictim != mLastVictim && std::fabs(gFrameTimer.mGameClock - mLastStart) < pause;
    return !shooter || (IsSafeToWatch(*shooter) && !isTooSoon);
}

bool BulletCam::StartBulletCam(const BulletCamRequest &request)
{
    const Blueprint *blueprint = FindBlueprint(kBulletCamCategory, request.mBlueprint);
    if (!blueprint || mIsRunning || !Prepare(request) || !MayWatch())
    {
        return false;
    }
    mIsRunning = true;
    mIsUpdating = false;
    mRecord = request.mRecord;
    HoldTargets();
    blueprint = PrepareVictimParts(blueprint);
    if (mIsPrivate)
    {
        blueprint = FindBlueprint(kBulletCamCategory, GetBlueprintInt(blueprint, BulletCamAttribute::kPrivateSet, 0));
    }
    f32 score = request.mScore;
    const bool isChosen = blueprint && ChooseShot(*blueprint, score);
    mRecord = nullptr; // the caller owns it
    if (!isChosen || !BuildFlightLeg())
    {
        StopBulletCam(false);
        return false;
    }
    if (std::none_of(
            mStages, mStages + mStageCount, [](const BulletCamShot *stage) { return stage->UsesVictimParts(); }))
    {
        mVictimView.ForgetParts();
    }
    if (const ActorClient *viewer = FindLocalPlayerActor(); viewer && viewer->GetCharacterCamera())
    {
        static_cast<ThirdPersonCamera &>(*this) = *viewer->GetCharacterCamera();
    }
    mBullet.Start(*blueprint, mBulletPosition, mBulletDirection);
    InsertRenderPassBefore(kPassVisibility, kVictimPass, BeginDrawingPass);
    InsertRenderPassBefore(kPassSortDrawList, kBulletPass, DrawBulletPass);
    ClearShotTrails(); // so slow and so close, a trail would look like a beam
    PlaySound({.mEvent = FindSoundEvent(GetBlueprintInt(blueprint, BulletCamAttribute::kStartSound, 0))});
    mHasPushedMix = HoldMixerState(kBulletCamMixerState);
    StartBulletPicture(*blueprint);
    ShowHUD(false);
    PlayWeaponClip();
    mLastVictim = mVictim;
    mLastStart = gFrameTimer.mGameClock;
    mStages[0]->Enter();
    TakePose();
    ApplyTimeScale();
    if (PlayerObject *player = GetLocalPlayer())
    {
        player->mBulletCamFrequency.UpdateBulletCamFrequency(score);
    }
    if (!request.mRecord && IsCoopMultiplayerGame())
    {
        ShowToOthers(request, *blueprint, score);
    }
    return true;
}

void BulletCam::ShowToOthers(const BulletCamRequest &request, const Blueprint &blueprint, f32 score) const
{
    if (!IsHost()) // the host may not show it, but has to know how long the shooter can't defend himself
    {
        EntityMessage *message = CreateEntityMessage(MessageId::BulletCamTimeLeft, FloatPayload{GetRemainingTime()});
        if (const ActorClient *shooter = FindActorClient(mShooter))
        {
            SendReliably(*shooter, message);
        }
    }
    if (mIsPrivate)
    {
        return;
    }
    BulletCamRecord record;
    record.mShooter = mShooter;
    record.mSegmentCount = mSegmentCount;
    std::copy(request.mPath.mData, request.mPath.mData + mSegmentCount, record.mSegments);
    record.mScore = score;
    record.mBlueprint = blueprint.mName; // a part of the victim may have named another one
    record.mStages = mChosen;
    record.mDropsStartUp = mDropsStartUp;
    for (const VictimPart &part : mVictimView.GetParts())
    {
        record.mParts[record.mPartCount++] = part.mBlueprint->mName;
    }
    for (const BulletPathSegment &segment : GetPath())
    {
        if (!HasKilledPose(segment) || record.mPoseCount == BulletCamRecord::kMostPoses)
        {
            continue;
        }
        if (const ActorClient *killed = FindActorClient(segment.mTarget))
        {
            CaptureBulletCamAnimState(record.mPoses[record.mPoseCount], *killed);
        }
        ++record.mPoseCount;
    }
    SendBulletCamRecord(record);
}

void BulletCam::StopBulletCam(bool isFinished)
{
    if (!mIsRunning)
    {
        return;
    }
    mStageIndex = mStageCount; // the calls below may ask IsActive()
    if (mIsUpdating)
    {
        return; // the update finishes this when the stage has returned
    }
    mIsRunning = false;
    RemoveRenderPass(kVictimPass);
    RemoveRenderPass(kBulletPass);
    mVictimView.Hide();
    mVictimView.ForgetParts();
    mBullet.End();
    DeleteStages();
    for (SoundHandle *sound : {&mLoopSound, &mFlightSound, &mHitSound, &mLastSound})
    {
        StopSound(sound);
    }
    if (mHasPushedMix)
    {
        ReleaseMixerState(kBulletCamMixerState);
        mHasPushedMix = false;
    }
    EndBulletPicture();
    ReleaseTargets();
    ApplyGameSpeed();
    mSegmentCount = 0;
    mShooter = mVictim = kNoEntity;
    if (GetLevelState() == LevelState::Play)
    {
        ShowHUD(true);
    }
    if (isFinished)
    {
        ReleaseShotMessages(kAllSegments, mShot);
    }
}

void BulletCam::DeleteStages()
{
    for (BulletCamShot *&stage : mStages)
    {
        delete stage;
        stage = nullptr;
    }
    mStageCount = mStageIndex = 0;
}

// The flight

bool BulletCam::BuildFlightLeg()
{
    const u32 first = mFlightCursor;
    if (first + 1 >= mSegmentCount)
    {
        return false;
    }
    // The first leg ends at the hit that triggered the camera, later ones at the next body.
    const auto endsLeg = [&](const BulletPathSegment &segment)
    { return segment.mKind == BulletPathSegment::Kind::Entry && (segment.mIsTrigger || first > 0); };
    do
    {
        ++mFlightCursor;
    } while (mFlightCursor + 1 < mSegmentCount && !endsLeg(mSegments[mFlightCursor]));
    mFlightStart = mSegments[first].mPoint;
    mFlightEnd = mSegments[mFlightCursor].mPoint;
    mFlightLength = SetFlight(GetPath(), first, mFlightCursor);
    if (mFlightLength <= 0)
    {
        return false;
    }
    mFlightDirection = mBulletDirection = Normalised(mFlightEnd - mFlightStart);
    return true;
}

void BulletCam::AdvanceFlightLeg()
{
    if (!BuildFlightLeg())
    {
        mBullet.End(); // it has come to rest
    }
    else if (mStageIndex < mStageCount)
    {
        mStages[mStageIndex]->OnFlightLegAdvanced();
    }
}

bool BulletCam::FindExitPoint(u32 segment, Vector3 &outPoint) const
{
    for (u32 i = segment; i < mSegmentCount; ++i)
    {
        if (mSegments[i].mKind == BulletPathSegment::Kind::Exit && mSegments[i].mTarget == mSegments[segment].mTarget)
        {
            outPoint = mSegments[i].mPoint;
            return true;
        }
    }
    return false;
}

void BulletCam::TakeVictimFromCursor()
{
    const BulletPathSegment &segment = mSegments[std::min(mFlightCursor, kMostBulletSegments - 1)];
    const bool isBody = mFlightCursor < mSegmentCount && segment.mKind == BulletPathSegment::Kind::Entry;
    mVictim = isBody ? segment.mTarget : kNoEntity;
}

/// Also hits the bodies that the bullet passes through on its way.
void BulletCam::AdvanceBullet()
{
    u32 last = mPassedSegment;
    while (last + 1 < mSegmentCount &&
           Dot3(mBulletPosition - mSegments[last + 1].mPoint, mSegments[last + 1].mPoint - mSegments[last].mPoint) >= 0)
    {
        ++last;
    }
    for (u32 i = mPassedSegment + 1; i <= last; ++i)
    {
        if (mSegments[i].mKind == BulletPathSegment::Kind::Entry && mSegments[i].mTarget != mVictim)
        {
            OnBulletImpact(i);
            OnBulletExit(i);
        }
    }
    if (last > mPassedSegment)
    {
        mPassedSegment = last;
        if (mSegments[last].mKind == BulletPathSegment::Kind::Exit)
        {
            mBullet.Spend();
        }
        else if (mSegments[last].mKind == BulletPathSegment::Kind::Surface)
        {
            mBullet.Tumble();
        }
        ReleaseShotMessages(last, mShot);
    }
}

// Called by the stages

void BulletCam::PlayPhaseSound(NameHash attribute)
{
    const Blueprint *phase = FindBlueprint(kPhaseCategory, mHitPreset ? mHitPreset : mTravelPreset);
    const bool isHit = attribute == PhaseAttribute::kImpactSound;
    if (isHit)
    {
        ReleaseSound(&mHitSound); // of an earlier one, which has ended
    }
    PlaySound({.mEvent = FindSoundEvent(GetBlueprintInt(phase, attribute, 0)),
               .mOutHandle = isHit ? &mHitSound : nullptr,
               .mPosition = &mBulletPosition});
    StopSound(&mLoopSound);
    StopSound(&mFlightSound);
}

void BulletCam::OnBulletImpact(u32 segment)
{
    if (segment >= mSegmentCount)
    {
        return;
    }
    const BulletPathSegment hit = mSegments[segment]; // copied: a message may stop the camera
    if (hit.mKind == BulletPathSegment::Kind::Entry)
    {
        const bool isFurther = mVictimView.GetParts().mCount > 0 || IsSoundPlaying(mHitSound);
        PlayPhaseSound(isFurther ? PhaseAttribute::kEntrySound : PhaseAttribute::kImpactSound);
        ReleaseTarget(hit.mTarget);
        const Blueprint *phase = FindBlueprint(kPhaseCategory, mHitPreset ? mHitPreset : mTravelPreset);
        if (const NameHash effect = GetBlueprintInt(phase, PhaseAttribute::kEntryEffect, 0))
        {
            SpawnEffectAt(hit.mPoint, -mFlightDirection, effect);
        }
    }
    ReleaseShotMessages(segment, mShot);
    StartCameraShakeAt(kBulletImpactShake, mBulletPosition);
}

void BulletCam::OnBulletExit(u32 segment)
{
    Vector3 exit;
    if (segment >= mSegmentCount || !FindExitPoint(segment, exit))
    {
        return;
    }
    PlayPhaseSound(PhaseAttribute::kExitSound);
    constexpr f32 kSplatterDistance = 2;
    if (Length3(exit - mPosition) < kSplatterDistance && FindActorClient(mSegments[segment].mTarget))
    {
        SplatterScreen();
    }
    const Blueprint *phase = FindBlueprint(kPhaseCategory, mHitPreset ? mHitPreset : mTravelPreset);
    if (const NameHash effect = GetBlueprintInt(phase, PhaseAttribute::kExitEffect, 0))
    {
        SpawnEffectAt(exit, mFlightDirection, effect);
    }
    if (FindActorClient(mSegments[segment].mTarget)) // the exit wound
    {
        ShowImpact({.mPosition = exit,
                    .mDirection = -mFlightDirection, // from outside
                    .mNormal = mFlightDirection,
                    .mEffect = kFleshSurface,
                    .mInstigator = mShooter,
                    .mStruck = mSegments[segment].mTarget,
                    .mBone = mSegments[segment].mBone});
    }
}

void BulletCam::StartLoopSound(NameHash sound)
{
    if (mLoopSound == kNoSound)
    {
        PlaySound({.mEvent = FindSoundEvent(sound), .mOutHandle = &mLoopSound, .mPosition = &mBulletPosition});
    }
}

void BulletCam::StartFlightSound(NameHash sound)
{
    if (mFlightSound == kNoSound)
    {
        PlaySound({.mEvent = FindSoundEvent(sound), .mOutHandle = &mFlightSound});
    }
}

// Each frame

f32 BulletCam::GetRemainingTime() const
{
    f32 time = 0;
    for (u32 i = mStageIndex; i < mStageCount; ++i)
    {
        time += mStages[i]->GetDuration() - (i == mStageIndex ? mStages[i]->GetElapsed() : 0);
    }
    return time;
}

void BulletCam::ApplyTimeScale() const
{
    if (!IsGamePaused())
    {
        SetTimeScale(std::max(mStages[mStageIndex]->GetTimeScale(), kLeastTimeScale));
    }
}

void BulletCam::TakePose()
{
    BulletCamShot &stage = *mStages[mStageIndex];
    StagePose pose{mBulletPosition, mBulletDirection, mPosition, mOrientation};
    stage.GetCameraPose(pose);
    mBulletPosition = pose.mBulletPosition;
    mBulletDirection = pose.mBulletDirection;
    mPosition = pose.mPosition;
    mOrientation = pose.mOrientation;
    mFieldOfView = stage.GetFieldOfView();
    mVictimView.SetCuts(stage.GetFocus(), stage.GetExitFocus());
}

void BulletCam::DrawBullet()
{
    mBullet.Draw();
    mVictimView.EndDrawing(mBullet.GetInstance());
}

/// If nobody waits, the victim goes on until his machine hears of the hit. Lets the bullet's path end where he is now.
/// Returns false if the stage can't show him there.
bool BulletCam::FollowVictim(BulletCamShot &stage)
{
    if (!mIsPrivate)
    {
        return true;
    }
    const ActorClient *victim = FindActorClient(mVictim);
    if (!victim)
    {
        return false; // he has left the game
    }
    const Vector3 way = victim->GetPosition() - mSegments[mFlightCursor].mTargetPosition;
    mFlightEnd += way;
    for (u32 i = mFlightCursor; i < mSegmentCount; ++i)
    {
        mSegments[i].mPoint += way;
    }
    return stage.BuildPath();
}

void BulletCam::AdvanceStages(f32 time)
{
    while (time > 0 && IsActive())
    {
        if (mStages[mStageIndex]->ConsumeTime(time))
        {
            return;
        }
        if (!IsActive())
        {
            return; // an effect of the hit has stopped the camera
        }
        mStages[mStageIndex]->Leave();
        if (++mStageIndex < mStageCount && !FollowVictim(*mStages[mStageIndex]))
        {
            mStageIndex = mStageCount;
        }
        if (IsActive())
        {
            mStages[mStageIndex]->Enter();
            mBullet.Jump();
        }
    }
}

/// Returns true if the level has ended, there is no character to return to, or he has to defend himself.
static bool IsOver(EntityId shooterId)
{
    const ActorClient *shooter = FindActorClient(shooterId);
    return !GetLocalPlayer() || !gGameSettings.mOptions.mBulletCam || !shooter || !shooter->IsAlive() ||
           GetLevelState() != LevelState::Play || (IsAdversarialGame() && !IsSafeToWatch(*shooter));
}

/// Returns true if the shooter skips it. Time is slow for his friends, too, so it ends for all of them.
static bool IsSkipped(EntityId shooter)
{
    const PlayerObject &player = *GetLocalPlayer();
    if (player.GetControlledEntity() != shooter || !player.mController.IsPressed(PlayerAction::ContextMove))
    {
        return false;
    }
    if (IsCoopMultiplayerGame())
    {
        SendBulletCamEnd(shooter);
    }
    return true;
}

void BulletCam::UpdateThirdPersonCamera()
{
    if (!IsActive())
    {
        return;
    }
    if (IsOver(mShooter) || IsSkipped(mShooter))
    {
        StopBulletCam(true);
        return;
    }
    const bool isPaused = IsGamePaused() || gFrameTimer.mPaused;
    const f32 time = isPaused ? 0 : gFrameTimer.mFrameTime;
    SetSoundVolume(mLoopSound, isPaused ? 0 : 1); // its sound category isn't paused
    const f32 before = GetRemainingTime();
    mIsUpdating = true;
    AdvanceStages(time);
    if (IsActive())
    {
        ApplyTimeScale();
        TakePose();
        mBullet.Move(mBulletPosition, mBulletDirection, mStages[mStageIndex]->GetTravelRate() * time);
        SetSoundPosition(mLoopSound, mBulletPosition);
        if (before > mOutroTime && GetRemainingTime() <= mOutroTime)
        {
            PlaySound(
                {.mEvent = FindSoundEvent(mOutroSound), .mOutHandle = &mLastSound, .mPosition = &mBulletPosition});
        }
        AdvanceBullet();
    }
    mIsUpdating = false;
    if (!IsActive())
    {
        StopBulletCam(true);
    }
}
}
