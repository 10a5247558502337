#include "game/cameras/rig/player_camera.h"

#include "core/maths/scalar.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor_client.h"
#include "game/characters/body_shapes.h"
#include "game/characters/characters.h"
#include "game/moves/player/player_object.h"
#include "physics/collision/ray_cast.h"
#include "resources/blueprints/blueprints.h"
#include "world/flow/game_settings.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kDegree = kPi / 180;

static Vector3 GetEyes(const ActorClient &character)
{
    return character.GetPosition() + kWorldUp * GetEyeHeight(character.GetPosture());
}

void PlayerCamera::TakeOverCharacterCamera(const ThirdPersonCamera &camera, EntityId killer)
{
    static_cast<ThirdPersonCamera &>(*this) = camera;
    const Blueprint *blueprint = FindBlueprint(HashName("Player"), HashName("DeathCamera"));
    const auto read = [blueprint](const char *name, f32 &value)
    { value = GetBlueprintFloat(blueprint, HashName(name), value); };
    mDeath = {};
    read("FirstPhaseTime", mDeath.mBodyTime);
    read("KillerPhaseTime", mDeath.mKillerTime);
    read("LostSightLimit", mDeath.mLostSightLimit);
    read("SightCheckDistance", mDeath.mSightCheckDistance);
    read("CloseDistance", mDeath.mCloseDistance);
    read("TurnRate", mDeath.mTurnRate);
    read("TurnRateAfterLoss", mDeath.mTurnRateAfterLoss);
    mDeath.mKillerFov = GetBlueprintFloat(blueprint, HashName("KillerZoomFov"), mDeath.mKillerFov / kDegree) * kDegree;

    mMode = Mode::Death;
    mKiller = killer == mTarget ? kNoEntity : killer;
    mState = CameraState::Follow;
    mIsInTransition = false;
    mFieldOfView = mFraming.mBaseFieldOfView;
    EnterPhase(DeathPhase::Body, mDeath.mBodyTime);
}

void PlayerCamera::StartSpectating()
{
    mMode = Mode::Spectate;
    mSpectated = kNoEntity;
    mIsSpectating = true;
    mSnap = true;
}

void PlayerCamera::UpdateThirdPersonCamera()
{
    if (mMode == Mode::Spectate)
    {
        SpectateStep();
    }
    else if (mMode == Mode::Death)
    {
        DeathStep();
    }
    else
    {
        ThirdPersonCamera::UpdateThirdPersonCamera();
    }
}

// Friends

void PlayerCamera::ChooseSpectated(bool isNext, bool isPrevious)
{
    const ActorClient *own = FindActorClient(mTarget);
    const i32 team = own ? own->GetActorTeam() : kNoTeam;
    EntityId first = kNoEntity, last = kNoEntity, before = kNoEntity, after = kNoEntity;
    for (const ActorClient *character : GetActorClients())
    {
        const EntityId id = character->GetId();
        if (!character->IsAlive() || id == mTarget || !character->mFlags.mIsPlayers ||
            character->GetActorTeam() != team)
        {
            continue;
        }
        first = first == kNoEntity || id < first ? id : first;
        last = last == kNoEntity || id > last ? id : last;
        before = id < mSpectated && (before == kNoEntity || id > before) ? id : before;
        after = id > mSpectated && (after == kNoEntity || id < after) ? id : after;
    }
    if (mSpectated == kNoEntity)
    {
        mSpectated = first;
    }
    else if (isNext)
    {
        mSpectated = after != kNoEntity ? after : first;
    }
    else if (isPrevious)
    {
        mSpectated = before != kNoEntity ? before : last;
    }
}

void PlayerCamera::SpectateStep()
{
    const PlayerObject *player = GetLocalPlayer();
    const EntityId shown = mSpectated;
    if (player)
    {
        ChooseSpectated(player->mController.IsPressed(PlayerAction::NextItem),
                        player->mController.IsPressed(PlayerAction::PreviousItem));
    }
    const ActorClient *character = FindActorClient(mSpectated);
    if (!character || !character->IsAlive())
    {
        // The view rests on where he fell.
        mSpectated = character ? mSpectated : kNoEntity;
        return;
    }
    mSnap = mSnap || shown != mSpectated;
    const EntityId own = mTarget;
    mTarget = mSpectated;
    ThirdPersonCamera::UpdateThirdPersonCamera();
    mTarget = own;
}

// Death

void PlayerCamera::EnterPhase(DeathPhase phase, f32 time)
{
    mPhase = phase;
    mPhaseTime = time;
    mLostSightTime = 0;
}

void PlayerCamera::TurnTo(const Vector3 &direction, f32 rate)
{
    const f32 weight = ClampValue(rate * gFrameTimer.mScaledFrameTime, 0.001f, 1);
    const f32 pitch = std::asin(ClampValue(-direction.y, -1, 1));
    const f32 turn = std::remainder(std::atan2(direction.x, direction.z) - mAngles.y, 2 * kPi);
    AimAt({BlendValue(mAngles.x, pitch, weight), mAngles.y + turn * weight, 0});
    mLookDirection = mOrientation.GetForward();
}

bool PlayerCamera::CanSee(const ActorClient &killer) const
{
    Vector3 way = GetEyes(killer) - mPosition;
    RayQuery query;
    query.mStart = mPosition;
    query.mLength = NormaliseVector3(way);
    query.mDirection = way;
    RayHit hit;
    return !RayTestStaticWorld(query, hit) || hit.mDistance >= mDeath.mSightCheckDistance;
}

void PlayerCamera::LookAtKiller(f32 time)
{
    const ActorClient *killer = FindActorClient(mKiller);
    f32 distance = 0;
    if (killer && CanSee(*killer))
    {
        mKillerDirection = GetEyes(*killer) - mPosition;
        distance = NormaliseVector3(mKillerDirection);
        mLostSightTime = 0;
    }
    else
    {
        mLostSightTime += time;
    }
    if (!killer || mLostSightTime > mDeath.mLostSightLimit)
    {
        EnterPhase(DeathPhase::KillerLost, mDeath.mKillerTime);
        return;
    }
    const f32 fov = distance > mDeath.mCloseDistance ? mDeath.mKillerFov : mFraming.mBaseFieldOfView;
    constexpr f32 kZoomRate = 4; // a second
    mFieldOfView = BlendValue(mFieldOfView, fov, ClampToUnit(kZoomRate * time));
    if (!(mKillerDirection == Vector3()))
    {
        TurnTo(mKillerDirection, mDeath.mTurnRate);
    }
}

void PlayerCamera::LookFreely(f32 time)
{
    const PlayerObject *player = GetLocalPlayer();
    if (!player)
    {
        return;
    }
    const f32 pitch = mAngles.x + player->mController.ReadControllerInput(PlayerAction::LookUp) * time;
    const f32 yaw = mAngles.y + player->mController.ReadControllerInput(PlayerAction::LookRight) * time;
    AimAt({ClampValue(pitch, -kPi / 2, kPi / 2), yaw, 0});
}

/// Up and back, until the whole body is in the picture.
void PlayerCamera::RiseAbove(const ActorClient &body, f32 time)
{
    constexpr f32 kHeight = 2.2f;
    constexpr f32 kDistance = 1.8f;
    constexpr f32 kRate = 2; // a second
    const f32 part = ClampToUnit(kRate * time);
    const Vector3 offset = mPosition - body.GetPosition();
    DriftCamera(body, kWorldUp * std::fmax(kHeight + offset.y, 0), part);
    const f32 distance = std::hypot(offset.x, offset.z);
    if (distance > 0 && distance < kDistance)
    {
        DriftCamera(body, Vector3{offset.x, 0, offset.z} * ((kDistance - distance) / distance), part);
    }
}

void PlayerCamera::DeathStep()
{
    const f32 time = gFrameTimer.mScaledFrameTime;
    const ActorClient *body = FindActorClient(mTarget);
    mPhaseTime -= time;
    switch (mPhase)
    {
    case DeathPhase::Body:
    case DeathPhase::KillerLost:
        if (body)
        {
            RiseAbove(*body, time);
            TurnTo(Normalised(body->GetPosition() - mPosition),
                   mPhase == DeathPhase::Body ? mDeath.mTurnRate : mDeath.mTurnRateAfterLoss);
        }
        if (mPhaseTime < 0)
        {
            const bool showsKiller = mPhase == DeathPhase::Body && mKiller != kNoEntity;
            EnterPhase(showsKiller ? DeathPhase::Killer : DeathPhase::FreeLook, mDeath.mKillerTime);
        }
        break;
    case DeathPhase::Killer:
        LookAtKiller(time);
        if (mPhaseTime < 0)
        {
            EnterPhase(DeathPhase::FreeLook, 0);
        }
        break;
    case DeathPhase::FreeLook:
        mFieldOfView = mFraming.mBaseFieldOfView;
        if (IsCoopMultiplayerGame())
        {
            StartSpectating();
        }
        else
        {
            LookFreely(time);
        }
        break;
    }
}
}
