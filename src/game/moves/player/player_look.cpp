#include "core/input/devices.h"
#include "core/maths/heading_smoother.h"
#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/actor_client.h"
#include "game/characters/reference_points.h"
#include "game/moves/framework/move_manager.h"
#include "game/moves/player/body_turn_limits.h"
#include "game/moves/player/breath.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/player_step.h"
#include "game/objects/turret.h"
#include "game/weapons/aim_assist.h"
#include "physics/collision/ray_cast.h"
#include "physics/lift_room.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "render/core/view.h"

#include <cmath>

namespace Kovra
{
ControlOptions gControlOptions;
f32 gFirstPersonTurnSpeedX = 0.5f;
f32 gFirstPersonTurnSpeedY = 0.5f;

static constexpr f32 kMostUp = kPi / 2 - 5 * kDegree;
static constexpr f32 kMostDown = kPi / 2 - 15 * kDegree;

namespace
{
/// Radians. Up and right are positive.
struct LookAngles
{
    f32 mPitch = 0;
    f32 mYaw = 0;
};
}

static LookAngles ReadAxes(const PlayerController &controller, PlayerAction up, PlayerAction right)
{
    return {controller.ReadControllerInput(up), controller.ReadControllerInput(right)};
}

/// Returns the factor that slows down turning in a narrow view.
static f32 GetScopeZoomRatio(const ThirdPersonCamera &camera)
{
    const f32 base = camera.mFraming.mBaseFieldOfView;
    return camera.mState == CameraState::Scope && base != 0 ? camera.mFieldOfView / base : 1;
}

static LookAngles ReadLookAxes(const PlayerController &controller, const ActorClient &character)
{
    const ThirdPersonCamera *camera = character.GetCharacterCamera();
    if (!camera)
    {
        return {};
    }
    switch (camera->mState)
    {
    case CameraState::Follow:
    case CameraState::AlternativeFollow:
        return ReadAxes(controller, PlayerAction::LookUp, PlayerAction::LookRight);
    case CameraState::Aim:
        return character.mTurret == kNoEntity
                   ? ReadAxes(controller, PlayerAction::LookUpAiming, PlayerAction::LookRightAiming)
                   : ReadAxes(controller, PlayerAction::LookUpTurret, PlayerAction::LookRightTurret);
    case CameraState::Scope:
    {
        const i32 limits = character.GetLookLimits();
        if (limits != 0 && limits != 4)
        {
            return {};
        }
        const LookAngles axes =
            GetBreath(character).mIsHeld
                ? ReadAxes(controller, PlayerAction::LookUpBreathHeld, PlayerAction::LookRightBreathHeld)
                : ReadAxes(controller, PlayerAction::LookUpScoped, PlayerAction::LookRightScoped);
        const f32 ratio = GetScopeZoomRatio(*camera);
        return {axes.mPitch * ratio, axes.mYaw * ratio};
    }
    }
    return {};
}

static void ApplyLookSensitivity(const ActorClient &character, LookAngles &axes)
{
    const LookSensitivity &curve = IsPadInUse() ? gControllerTuning.mPad : gControllerTuning.mMouse;
    const ThirdPersonCamera *camera = character.GetCharacterCamera();
    const bool isScoped = camera && camera->mState == CameraState::Scope;
    const f32 x = isScoped ? gControlOptions.mAimSensitivityX : gControlOptions.mSensitivityX;
    const f32 y = isScoped ? gControlOptions.mAimSensitivityY : gControlOptions.mSensitivityY;
    axes.mYaw *= curve.mMinX + std::pow(x, curve.mExpX) * (curve.mMaxX - curve.mMinX);
    axes.mPitch *= curve.mMinY + std::pow(y, curve.mExpY) * (curve.mMaxY - curve.mMinY);
}

/// Returns the factor that slows down turning over an enemy, because sticks are coarse: the closer he is, to the middle
/// and to the player, the slower.
static f32 GetAimAssistScale(const PlayerController &controller, const ActorClient &character)
{
    const ControllerTuning &tuning = gControllerTuning;
    const bool isMagnified = controller.mViewMode == ViewMode::Scope || controller.mViewMode == ViewMode::Binoculars;
    if (!IsPadInUse() || isMagnified || !gGameSettings.mOptions.mAimAssist)
    {
        return 1;
    }
    const Vector3 eye = GetCurrentView().mPosition;
    const Vector3 aim = character.GetAimDirection();
    const ActorClient *target = FindAimAssistTarget(eye, aim, tuning.mAimAssistRange, character);
    if (!target)
    {
        return 1;
    }
    RayQuery query = {.mStart = eye, .mDirection = GetCharacterMiddlePoint(*target) - eye};
    const f32 aside = Length3(query.mDirection - aim * Dot3(query.mDirection, aim));
    query.mLength = NormaliseVector3(query.mDirection);
    query.mIgnoredEntity = character.GetId();
    RayHit wall;
    if (RayTestStaticWorld(query, wall))
    {
        return 1;
    }
    const f32 near = (tuning.mAimAssistRange - query.mLength) / (tuning.mAimAssistRange - tuning.mAimAssistInnerRange);
    const f32 share = ClampToUnit(near) * (1 - ClampToUnit(aside / kAimAssistRadius));
    return tuning.mAimAssistFarScale + (tuning.mAimAssistNearScale - tuning.mAimAssistFarScale) * share;
}

/// Returns how far the look turns in this frame.
static LookAngles ReadLook(PlayerController &controller, const ActorClient &character)
{
    LookAngles axes = ReadLookAxes(controller, character);
    axes.mPitch = gControlOptions.mInvertY ? -axes.mPitch : axes.mPitch;
    ApplyLookSensitivity(character, axes);
    const f32 speed = gControllerTuning.mLookSpeed * std::hypot(axes.mPitch, axes.mYaw);
    controller.mLookMotion = speed > gControllerTuning.mLookMotionThreshold ? controller.mLookMotion + speed : 0;
    constexpr f32 kStill = 0.01f;
    const bool isStill = speed <= kStill && controller.mRequestedViewMode == ViewMode::Normal;
    controller.mNoLookTime = isStill ? controller.mNoLookTime + gFrameTimer.mFrameTime : 0;
    const f32 time = gFrameTimer.mScaledFrameTime * gControllerTuning.mLookSpeed;
    LookAngles turn = {axes.mPitch * time, axes.mYaw * time};
    constexpr f32 kCentreAfter = 2; // seconds
    if (controller.mNoLookTime > kCentreAfter && gControlOptions.mAutoCentreView)
    {
        turn.mPitch = gFrameTimer.mScaledFrameTime * character.GetAimDirection().y;
    }
    if (turn.mPitch != 0 || turn.mYaw != 0)
    {
        const f32 scale = GetAimAssistScale(controller, character);
        turn = {turn.mPitch * scale, turn.mYaw * scale};
    }
    if (character.GetSpeedClass() == SpeedClass::Sprint)
    {
        turn.mYaw *= controller.mSprint.mTurnScale;
    }
    return turn;
}

static void LeaveScopeSway(PlayerController &controller, LookAngles &look)
{
    ScopeSway &sway = controller.mSway;
    look.mPitch -= sway.mPitch + sway.mKickPitch;
    look.mYaw -= sway.mYaw + sway.mKickYaw;
    controller.mLookMotion = 0;
    sway.mYaw = sway.mPitch = sway.mPause = sway.mLastHealth = 0;
}

/// Without a scope, a shot kicks up the weapon and the view. Both return by themselves, the same way at any frame rate.
static void UpdateHandKick(ScopeSway &sway, LookAngles &look)
{
    constexpr f32 kStrength = 9; // relative to a scope's kick: arms give way at once
    constexpr f32 kReturn = 13;  // a second
    const f32 time = gFrameTimer.mScaledFrameTime;
    if (sway.mKickStrength > 0)
    {
        sway.mKickPitchVelocity += sway.mKickStrength * kStrength;
        sway.mKickYawVelocity += sway.mKickStrength * kStrength * RandomFloatInRange(-0.3f, 0.3f);
        sway.mKickStrength = 0;
    }
    const auto advance = [time](f32 &angle, f32 &velocity)
    {
        const f32 rest = std::exp(-kReturn * time);
        const f32 way = (velocity + kReturn * angle) * time;
        velocity = (velocity - kReturn * way) * rest;
        angle = (angle + way) * rest;
    };
    advance(sway.mKickPitch, sway.mKickPitchVelocity);
    advance(sway.mKickYaw, sway.mKickYawVelocity);
    look.mPitch += sway.mKickPitch;
    look.mYaw += sway.mKickYaw;
}

static void KickScope(ScopeSway &sway, f32 fatigue, bool isStanding)
{
    const ControllerTuning &tuning = gControllerTuning;
    sway.mKickPitch = sway.mKickYaw = sway.mKickPitchVelocity = sway.mKickYawVelocity = 0;
    const f32 bonus = isStanding ? 1 + tuning.mKickStandingBonus : 1;
    sway.mKickPitchVelocity = (tuning.mKickFatigueScale * fatigue + 1) * sway.mKickStrength * bonus;
    sway.mKickStrength = 0;
}

static void AdvanceKick(ScopeSway &sway, f32 time)
{
    const ControllerTuning &tuning = gControllerTuning;
    sway.mKickYaw += time * sway.mKickYawVelocity;
    sway.mKickPitch += time * sway.mKickPitchVelocity;
    sway.mKickYawVelocity -= sway.mKickYaw * time * tuning.mSpring;
    sway.mKickPitchVelocity -= sway.mKickPitch * time * tuning.mSpring;
    sway.mKickYawVelocity -= time * sway.mKickYawVelocity * tuning.mDamp;
    sway.mKickPitchVelocity -= time * sway.mKickPitchVelocity * tuning.mDamp;
}

/// Adds the sway of the scope to the look, replacing that of the last frame.
static void UpdateScopeSway(PlayerController &controller, LookAngles &look, ActorClient &character)
{
    if (controller.mViewMode != ViewMode::Scope)
    {
        LeaveScopeSway(controller, look);
        UpdateHandKick(controller.mSway, look);
        return;
    }
    const Breath breath = GetBreath(character);
    if (!breath.mExists)
    {
        return;
    }
    if (controller.IsHeld(PlayerAction::HoldBreath))
    {
        SetBreathHeld(character, !breath.mIsHeld);
    }
    const ControllerTuning &tuning = gControllerTuning;
    ScopeSway &sway = controller.mSway;
    const f32 time = gFrameTimer.mScaledFrameTime;
    if (breath.mIsHeld || controller.mLookMotion > tuning.mTurnAngleThreshold)
    {
        sway.mPause = tuning.mSwaySuspendTime;
    }
    if (sway.mKickStrength > 0)
    {
        sway.mPause = tuning.mSwaySuspendTime;
        KickScope(sway, breath.mFatigue, character.IsStanding());
    }
    constexpr f32 kSmallKick = 0.001f;
    if (std::hypot(sway.mKickYawVelocity, sway.mKickPitchVelocity) > kSmallKick ||
        std::hypot(sway.mKickYaw, sway.mKickPitch) > kSmallKick)
    {
        sway.mPause = tuning.mSwaySuspendTime;
    }
    sway.mFade = ClampToUnit(sway.mFade + time);
    look.mPitch -= sway.mPitch + sway.mKickPitch;
    look.mYaw -= sway.mYaw + sway.mKickYaw;
    if (character.GetHealth() < sway.mLastHealth)
    {
        const f32 strength = RandomFloatInRange(tuning.mDamageKickMin, tuning.mDamageKickMax);
        const f32 angle = RandomFloatInRange(0, 2 * kPi);
        sway.mKickYawVelocity += std::sin(angle) * strength;
        sway.mKickPitchVelocity += std::cos(angle) * strength;
    }
    sway.mLastHealth = character.GetHealth();
    AdvanceKick(sway, time);
    if (sway.mPause <= 0)
    {
        const bool isStanding = character.IsStanding();
        const f32 bonusX = isStanding ? 1 + tuning.mXFreqStandingBonus : 1;
        const f32 bonusY = isStanding ? 1 + tuning.mYFreqStandingBonus : 1;
        const f32 step = time * sway.mFade;
        sway.mPhaseX += (tuning.mXFreqFatigueScale * breath.mFatigue + tuning.mXFreq) * bonusX * step;
        sway.mPhaseY += (tuning.mYFreqFatigueScale * breath.mFatigue + tuning.mYFreq) * bonusY * step;
    }
    else
    {
        sway.mPause -= time;
    }
    sway.mYaw = std::sin(sway.mPhaseX) * (tuning.mXAmpFatigueScale * breath.mFatigue + tuning.mXAmp);
    sway.mPitch = std::sin(sway.mPhaseY) * tuning.mYAmp;
    look.mPitch += sway.mPitch + sway.mKickPitch;
    look.mYaw += sway.mYaw + sway.mKickYaw;
}

/// Publishes the turning speed for the scope's picture, which drags behind.
static void PublishTurnSpeed(const ThirdPersonCamera *camera, f32 pitch, f32 yaw)
{
    const f32 time = gFrameTimer.mScaledFrameTime;
    if (!camera || camera->mState != CameraState::Scope || time <= 0)
    {
        return;
    }
    constexpr f32 kFullSpeed = 15 * kDegree; // a second
    constexpr f32 kWideAspect = 16.0f / 9;
    const f32 x = yaw / time / kFullSpeed * (GetCurrentView().mAspect / kWideAspect);
    const f32 y = pitch / time / kFullSpeed;
    gFirstPersonTurnSpeedX = (ClampValue(x, -1, 1) + 1) / 2;
    gFirstPersonTurnSpeedY = (ClampValue(y, -1, 1) + 1) / 2;
}

/// Limits the look to a cone around the target that he must look at. From outside it turns there instead of jumping.
static Vector3 LimitToTarget(const PlayerController &controller, const ActorClient &character, const Vector3 &look)
{
    const PlacedClientObject *target = controller.mIsLookAtActive || controller.mIsScopeLookAtActive
                                           ? FindPlacedObject(controller.mLookAtTarget)
                                           : nullptr;
    if (!target)
    {
        return look;
    }
    constexpr f32 kNoCone = 0.01f, kRate = 2 * kPi; // radians, and a second
    const Vector3 towards = Normalised(target->GetPosition() - character.GetPosition());
    const auto turn = [&character](const Vector3 &there)
    { return LimitDirectionTurn(character.GetAimDirection(), there, kRate * gFrameTimer.mScaledFrameTime); };
    if (controller.mLookAtCone < kNoCone)
    {
        return turn(towards);
    }
    const Matrix3 frame = MatrixFromDirection(towards);
    const Vector3 local = ToLocal(frame, look);
    const f32 cosine = std::cos(controller.mLookAtCone);
    const f32 aside = std::hypot(local.x, local.y);
    if (local.z >= cosine || aside == 0)
    {
        return look;
    }
    const f32 ahead = aside * cosine / std::sqrt(1 - cosine * cosine);
    return turn(ToWorld(frame, Normalised({local.x, local.y, ahead})));
}

/// While he gets down or up behind his scope, limits the look to what his body allows.
static Vector3 LimitToMove(const PlayerController &controller, const ActorClient &character, const Vector3 &look)
{
    constexpr i32 kWithinLimits = 4;
    if (controller.mViewMode != ViewMode::Scope || character.GetLookLimits() != kWithinLimits)
    {
        return look;
    }
    const ActorClient::LookLimits &limits = character.mLookLimits;
    const Vector3 ahead = limits.mDirection == Vector3() ? character.GetFacing() : limits.mDirection;
    return LimitDirectionTurn(ahead, look, limits.mAngle);
}

/// Turns a heavy gun after his look, at its own speed.
static Vector3 TurnTurret(PlayerController &controller, const ActorClient &gunner, const TurretClient &turret,
                          const Vector3 &wanted)
{
    controller.mTurretPitchLeft = controller.mTurretYawLeft = 0;
    const Vector3 before = gunner.GetAimDirection();
    const Vector3 aim = turret.TurnAim(before, wanted, gFrameTimer.mScaledFrameTime);
    if (!TestTurretTurnClear(gunner, turret, aim))
    {
        return before;
    }
    const Vector3 goal = turret.LimitAim(wanted);
    controller.mTurretPitchLeft = std::asin(ClampValue(-goal.y, -1, 1)) - std::asin(ClampValue(-aim.y, -1, 1));
    controller.mTurretYawLeft = std::remainder(GetHeading(goal) - GetHeading(aim), 2 * kPi);
    return aim;
}

static void SetAimDirection(ActorClient &character, const Vector3 &direction)
{
    character.SetLookDirection(direction);
    if (ThirdPersonCamera *camera = character.GetCharacterCamera())
    {
        camera->SetCameraLookDirection(direction);
    }
}

/// Turns his look with the lorry or lift that he stands on.
static void TurnWithCarrier(PlayerController &controller, ActorClient &character)
{
    const PhysicsComponent *body = character.GetPhysicsComponent();
    f32 heading = 0;
    const BodyId carrier = body ? FindCarrierHeading(*body, heading) : kNoBody;
    const f32 turn = heading - controller.mCarrierHeading;
    const bool isSame = carrier != kNoBody && carrier == controller.mCarrier;
    controller.mCarrier = carrier;
    controller.mCarrierHeading = heading;
    const Move *move = character.GetMoveManager() ? character.GetMoveManager()->GetCurrentMove() : nullptr;
    if (isSame && turn != 0 && !(move && move->IsTurning()))
    {
        SetAimDirection(character, ToWorld(MatrixFromEulerAngles({0, turn, 0}), character.GetAimDirection()));
    }
}

void UpdatePlayerLook(PlayerController &controller, ActorClient &character)
{
    ThirdPersonCamera *camera = character.GetCharacterCamera();
    if (camera && controller.mViewMode == ViewMode::Aim && controller.IsPressed(PlayerAction::SwapShoulder))
    {
        camera->mMirrorsShoulder = !camera->mMirrorsShoulder;
    }
    LookAngles turn = ReadLook(controller, character);
    TurnWithCarrier(controller, character);
    const Vector3 aim = character.GetAimDirection();
    const Vector3 facing = character.GetOrientation().GetForward();
    const Matrix3 heading = MatrixFromEulerAngles({0, GetHeading(facing), 0});
    const Vector3 local = ToLocal(heading, aim);
    const LookAngles before = {std::asin(ClampValue(-local.y, -1, 1)), GetHeading(local)};
    LookAngles look = before;
    UpdateScopeSway(controller, look, character);
    const TurretClient *turret = FindTurretClient(character.mTurret);
    if (turret)
    {
        turn.mPitch += controller.mTurretPitchLeft;
        turn.mYaw += controller.mTurretYawLeft;
    }
    look.mPitch = ClampValue(look.mPitch + turn.mPitch, -kMostDown, kMostUp);
    look.mYaw = std::remainder(look.mYaw + turn.mYaw, 2 * kPi);
    PublishTurnSpeed(camera, look.mPitch - before.mPitch, look.mYaw - before.mYaw);
    const f32 level = std::cos(look.mPitch);
    const Vector3 direction =
        ToWorld(heading, {std::sin(look.mYaw) * level, -std::sin(look.mPitch), std::cos(look.mYaw) * level});
    Vector3 aimed = LimitToTarget(controller, character, Normalised(direction));
    aimed = LimitToMove(controller, character, aimed);
    if (character.IsProne() && character.GetLocomotion())
    {
        LimitAimToBodyTurn(*character.GetLocomotion(), aimed);
    }
    SetAimDirection(character, turret ? TurnTurret(controller, character, *turret, aimed) : aimed);
}
}
