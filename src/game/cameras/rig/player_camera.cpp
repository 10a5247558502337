#include "game/cameras/rig/player_camera.h"

#include "core/maths/heading_smoother.h"
#include "core/maths/scalar.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "game/cameras/places/view_point.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/body_shapes.h"
#include "game/characters/characters.h"
#include "game/moves/player/player_object.h"
#include "physics/collision/ray_cast.h"
#include "play/game_settings.h"
#include "render/core/view.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static Vector3 GetEyes(const ActorClient &character)
{
    return character.GetPosition() + kWorldUp * GetEyeHeight(character.GetPosture());
}

/// Continues from the view of `camera`, but never through a scope.
void PlayerCamera::BeginWhereItIs(const ThirdPersonCamera &camera)
{
    static_cast<ThirdPersonCamera &>(*this) = camera;
    mState = CameraState::Follow;
    mIsInTransition = false;
    mFieldOfView = mFraming.mBaseFieldOfView;
}

void PlayerCamera::TakeOverCharacterCamera(const ThirdPersonCamera &camera, EntityId killer)
{
    BeginWhereItIs(camera);
    const Blueprint *blueprint = FindBlueprint(kPlayerCategory, HashName("DeathCamera"));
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
    const bool isKillerSecret = IsMultiplayerGame() && !gGameSettings.mOptions.mShowsPlayersKiller;
    mKiller = killer == mTarget || isKillerSecret ? kNoEntity : killer;
    const ActorClient *own = FindActorClient(mTarget);
    mKillerDirection = {};
    mDeathPlace = own ? GetEyes(*own) : mPosition;
    EnterPhase(DeathPhase::Body, mDeath.mBodyTime);
}

void PlayerCamera::StartSpectating()
{
    const ActorClient *own = FindActorClient(mTarget);
    if (mMode == Mode::NotStarted && own && own->GetCharacterCamera())
    {
        BeginWhereItIs(*own->GetCharacterCamera()); // there may be nobody to watch
    }
    mMode = Mode::Spectate;
    mShown = kNoEntity;
    mIsSpectating = true;
    mSnap = true;
}

void PlayerCamera::UpdateThirdPersonCamera()
{
    if (mMode == Mode::NotStarted && FindActorClient(mTarget))
    {
        return ThirdPersonCamera::UpdateThirdPersonCamera(); // his character has no camera yet
    }
    mMode = mMode == Mode::NotStarted ? Mode::ViewPoints : mMode;
    mMode == Mode::Spectate ? SpectateStep() : mMode == Mode::Death ? DeathStep() : ViewPointStep();
}

// Friends and view points: the item keys switch between them, in the order of their ids

namespace
{
class Chooser
{
public:
    explicit Chooser(EntityId current) : mCurrent(current) {}

    void Offer(EntityId id)
    {
        mFirst = std::min(mFirst, id);
        mLast = mLast == kNoEntity ? id : std::max(mLast, id);
        mBefore = id < mCurrent && (mBefore == kNoEntity || id > mBefore) ? id : mBefore;
        mAfter = id > mCurrent ? std::min(mAfter, id) : mAfter;
    }

    /// Returns kNoEntity if there is none.
    EntityId Choose() const
    {
        const PlayerObject *player = GetLocalPlayer();
        const EntityId first = mFirst == kNobody ? kNoEntity : mFirst;
        if (mCurrent == kNoEntity || !player)
        {
            return first;
        }
        if (player->mController.IsPressed(PlayerAction::NextItem))
        {
            return mAfter == kNobody ? first : mAfter;
        }
        if (player->mController.IsPressed(PlayerAction::PreviousItem))
        {
            return mBefore == kNoEntity ? mLast : mBefore;
        }
        return mCurrent;
    }

private:
    static constexpr EntityId kNobody = ~EntityId(0);

    const EntityId mCurrent;
    EntityId mFirst = kNobody, mLast = kNoEntity, mBefore = kNoEntity, mAfter = kNobody;
};
}

void PlayerCamera::SpectateStep()
{
    const ActorClient *own = FindActorClient(mTarget);
    const i32 team = own ? own->GetActorTeam() : kNoTeam;
    Chooser chooser(mShown);
    for (const ActorClient *character : GetActorClients())
    {
        if (character->IsAlive() && character->GetId() != mTarget && character->mFlags.mIsPlayers &&
            character->GetActorTeam() == team)
        {
            chooser.Offer(character->GetId());
        }
    }
    const EntityId before = mShown;
    mShown = chooser.Choose();
    const ActorClient *character = FindActorClient(mShown);
    if (!character || !character->IsAlive())
    {
        // The view stays where the watched player fell.
        mRestTime -= gFrameTimer.mScaledFrameTime;
        mShown = character && mRestTime > 0 ? mShown : kNoEntity;
        return;
    }
    constexpr f32 kRestTime = 3; // seconds
    mRestTime = kRestTime;
    mSnap = mSnap || before != mShown;
    const EntityId target = mTarget;
    mTarget = mShown;
    ThirdPersonCamera::UpdateThirdPersonCamera();
    mTarget = target;
}

static bool CanSee(const Vector3 &from, const ActorClient &character, f32 checkedDistance)
{
    Vector3 way = GetEyes(character) - from;
    RayQuery query;
    query.mStart = from;
    query.mLength = NormaliseVector3(way);
    query.mDirection = way;
    RayHit hit;
    return !RayTestStaticWorld(query, hit) || hit.mDistance >= checkedDistance;
}

/// Returns true if the direction is in the picture of a camera with this orientation.
static bool IsInPicture(const Matrix3 &frame, const Vector3 &direction)
{
    const RenderView &view = GetCurrentView();
    const Vector3 local = ToLocal(frame, direction);
    return local.z > 0 && std::fabs(local.x) < local.z * view.mHorizontal.mTangent &&
           std::fabs(local.y) < local.z * view.mVertical.mTangent;
}

/// Looks at the nearest visible character, and stays with him as long as he is seen.
void PlayerCamera::TrackNearest(const ViewPointClient &point, Vector3 &direction)
{
    constexpr f32 kFar = 999; // metres
    const auto getDistance = [&](const ActorClient &character)
    {
        const Vector3 way = GetEyes(character) - point.mPosition;
        const bool isSeen = character.IsAlive() && character.GetId() != mTarget && IsInPicture(point.mRotation, way) &&
                            CanSee(point.mPosition, character, kFar);
        return isSeen ? Length3(way) : kFar;
    };
    const ActorClient *tracked = FindActorClient(mTracked);
    f32 nearest = tracked ? getDistance(*tracked) : kFar;
    if (nearest >= kFar)
    {
        tracked = nullptr;
        for (const ActorClient *character : GetActorClients())
        {
            if (const f32 distance = getDistance(*character); distance < nearest)
            {
                nearest = distance;
                tracked = character;
            }
        }
    }
    mTracked = tracked ? tracked->GetId() : kNoEntity;
    direction = tracked ? Normalised(GetEyes(*tracked) - point.mPosition) : direction;
}

void PlayerCamera::ViewPointStep()
{
    Chooser chooser(mShown);
    for (const ViewPointClient *point : GetViewPoints())
    {
        if (point->IsActive())
        {
            chooser.Offer(point->GetId());
        }
    }
    const EntityId before = mShown;
    mShown = chooser.Choose();
    const ViewPointClient *point = GetViewPoints().FindClassInstance(mShown);
    if (!point)
    {
        mShown = kNoEntity;
        return;
    }
    if (mShown != before)
    {
        mTracked = kNoEntity;
        mSnap = true;
    }
    mPosition = point->mPosition;
    Vector3 direction = point->mRotation.GetForward();
    if (point->mTracks)
    {
        TrackNearest(*point, direction);
    }
    constexpr f32 kTurnRate = 2; // a second
    TurnTo(direction, mSnap ? 1e6f : kTurnRate);
    mSnap = false;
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
    const f32 turn = std::remainder(GetHeading(direction) - mAngles.y, 2 * kPi);
    AimAt({BlendValue(mAngles.x, pitch, weight), mAngles.y + turn * weight, 0});
    mLookDirection = mOrientation.GetForward();
}

void PlayerCamera::LookAtKiller(f32 time)
{
    const ActorClient *killer = FindActorClient(mKiller);
    if (killer && mIsPulledToDeathPlace)
    {
        constexpr f32 kRate = 6; // a second
        const ActorClient *body = FindActorClient(mTarget);
        if (body)
        {
            DriftCamera(*body, mDeathPlace - mPosition, ClampToUnit(kRate * time));
        }
    }
    if (killer && CanSee(mPosition, *killer, mDeath.mSightCheckDistance))
    {
        mKillerDirection = Normalised(GetEyes(*killer) - mPosition);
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
    if (mKillerDirection == Vector3())
    {
        return; // he hasn't been seen yet
    }
    const bool isFar = Length3(GetEyes(*killer) - mPosition) > mDeath.mCloseDistance;
    constexpr f32 kZoomRate = 4; // a second
    mFieldOfView =
        BlendValue(mFieldOfView, isFar ? mDeath.mKillerFov : mFraming.mBaseFieldOfView, ClampToUnit(kZoomRate * time));
    TurnTo(mKillerDirection, mDeath.mTurnRate);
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

/// Moves up and back until the whole body is in the picture.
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

static bool HasFriends()
{
    return !IsAdversarialGame() || IsTeamGameType(gGameSettings.mMode);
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
        if (mPhase == DeathPhase::KillerLost)
        {
            constexpr f32 kRate = 10; // a second
            mFieldOfView = BlendValue(mFieldOfView, mFraming.mBaseFieldOfView, ClampToUnit(kRate * time));
        }
        if (mPhaseTime < 0)
        {
            const bool showsKiller = mPhase == DeathPhase::Body && mKiller != kNoEntity;
            const ActorClient *killer = FindActorClient(mKiller);
            mIsPulledToDeathPlace = showsKiller && killer && !CanSee(mPosition, *killer, mDeath.mSightCheckDistance) &&
                                    CanSee(mDeathPlace, *killer, mDeath.mSightCheckDistance);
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
        if (IsMultiplayerGame() && HasFriends() && gGameSettings.mOptions.mSpectatorCam)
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
