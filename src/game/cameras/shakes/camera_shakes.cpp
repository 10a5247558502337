#include "game/cameras/shakes/camera_shakes.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/input/devices.h"
#include "core/maths/matrix.h"
#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/client_object.h"
#include "entity/core/machine_table.h"
#include "entity/messages/system_messages.h"
#include "game/cameras/fly_camera.h"
#include "game/characters/characters.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/player_console.h"
#include "platform/window/pads.h"
#include "render/core/view.h"
#include "resources/blueprints/blueprints.h"
#include "resources/blueprints/track_attribute.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr NameHash kShakeCategory = HashName("Shakes");

namespace
{
struct CameraShake
{
    ShakeId mId = kNoShake;

    // From the blueprint. If a curve is null, its part of the shake is missing.
    f32 mRadius = 0; // metres
    const FloatCurve *mFalloff = nullptr;
    const Vector3Track *mAmplitude = nullptr; // pitch, yaw and roll
    const Vector3Track *mFrequency = nullptr; // swings a second
    const FloatCurve *mLowMotor = nullptr;
    const Vector2Track *mHighMotor = nullptr; // x counts
    f32 mViewTime = 0, mLowTime = 0, mHighTime = 0, mDuration = 0;
    bool mIsOwnersAlone = false; // felt only by the player whose entity causes it
    bool mIsFullForOwner = false;
    bool mLoops = false;
    bool mUsesGameTime = true;

    f32 mElapsed = 0;
    Vector3 mSigns{1, 1, 1};
    EntityId mSource = kNoEntity;
    bool mIsOwners = false; // caused by this machine's player
    bool mIsEverywhere = false;
    bool mIsPaused = false;
    Vector3 mPosition;
};

struct MotorStrengths
{
    f32 mLow = 0, mHigh = 0;
};
}

static DynamicArray<CameraShake> sShakes;
static ShakeId sNextId;
static bool sHadVibration;  // the player's setting in the last frame
static RandomState sRandom; // its own, because the number of shakes isn't deterministic

template <class Value>
static const Curve<Value> *ReadTrack(const Blueprint *shake, const char *attribute)
{
    const NameHash name = GetBlueprintInt(shake, HashName(attribute), 0);
    const TrackAttribute *track = name ? FindBlueprintTrack(kShakeCategory, name) : nullptr;
    return track ? track->GetTrack<Value>() : nullptr;
}

static CameraShake ReadCameraShakeBlueprint(const Blueprint *blueprint)
{
    const auto read = [blueprint](const char *name) { return GetBlueprintFloat(blueprint, HashName(name), 0); };
    const auto is = [blueprint](const char *name, bool otherwise = false)
    { return GetBlueprintBool(blueprint, HashName(name), otherwise); };
    CameraShake shake;
    shake.mRadius = read("Distance.Max");
    shake.mFalloff = ReadTrack<f32>(blueprint, "Distance.Falloff");
    shake.mAmplitude = ReadTrack<Vector3>(blueprint, "Camera.Amplitude");
    shake.mFrequency = ReadTrack<Vector3>(blueprint, "Camera.Frequency");
    shake.mLowMotor = ReadTrack<f32>(blueprint, "Rumble.Motor1.Amplitude");
    shake.mHighMotor = ReadTrack<Vector2>(blueprint, "Rumble.Motor2.Amplitude");
    shake.mViewTime = read("Camera.Duration");
    shake.mLowTime = read("Rumble.Motor1.Duration");
    shake.mHighTime = read("Rumble.Motor2.Duration");
    shake.mDuration = std::max({shake.mViewTime, shake.mLowTime, shake.mHighTime});
    shake.mIsOwnersAlone = is("OwnerViewOnly");
    shake.mIsFullForOwner = is("OwnerViewFull");
    shake.mLoops = is("Loop");
    shake.mUsesGameTime = is("UseGameTime", true);
    const auto drawSign = [&](const char *isFixed)
    { return is(isFixed) || (StepRandom(sRandom) & 2) != 0 ? 1.0f : -1.0f; };
    shake.mSigns.y = drawSign("Yaw.FixedSign");
    shake.mSigns.z = drawSign("Roll.FixedSign");
    return shake;
}

// Start and stop

static bool IsFeltAnywhere(const CameraShake &shake)
{
    if (shake.mIsEverywhere || shake.mLoops || shake.mDuration <= 0 || (shake.mIsFullForOwner && shake.mIsOwners))
    {
        return true;
    }
    if (shake.mIsOwnersAlone && !shake.mIsOwners)
    {
        return false;
    }
    for (u32 i = 0; i < GetViewCount(); ++i)
    {
        if (Length3(GetView(i).mPosition - shake.mPosition) < shake.mRadius)
        {
            return true;
        }
    }
    return false;
}

static ShakeId Begin(CameraShake &shake)
{
    if (!IsFeltAnywhere(shake))
    {
        return kNoShake;
    }
    shake.mId = sNextId++;
    return sShakes.GrowAndAppend(shake) ? shake.mId : kNoShake;
}

/// Returns false if there is no such entity, or it has no place.
static bool FollowSource(CameraShake &shake)
{
    const PlacedClientObject *source = FindPlacedObject(shake.mSource);
    if (source)
    {
        shake.mPosition = source->GetPosition();
    }
    return source;
}

ShakeId StartCameraShake(NameHash name, EntityId source)
{
    const Blueprint *blueprint = name ? FindBlueprint(kShakeCategory, name) : nullptr;
    if (!blueprint)
    {
        return kNoShake;
    }
    CameraShake shake = ReadCameraShakeBlueprint(blueprint);
    shake.mSource = source;
    shake.mIsEverywhere = source == kNoEntity;
    shake.mIsOwners = IsPlayerCharacter(source);
    if (!shake.mIsEverywhere && !FollowSource(shake))
    {
        if (!shake.mIsOwners)
        {
            return kNoShake;
        }
        shake.mPosition = GetCurrentView().mPosition; // a player himself has no place
    }
    return Begin(shake);
}

ShakeId StartCameraShakeAt(NameHash name, const Vector3 &position)
{
    const Blueprint *blueprint = name ? FindBlueprint(kShakeCategory, name) : nullptr;
    if (!blueprint)
    {
        return kNoShake;
    }
    CameraShake shake = ReadCameraShakeBlueprint(blueprint);
    shake.mPosition = position;
    return Begin(shake);
}

template <class Condition>
static void RemoveThose(Condition &&isOver)
{
    for (u32 i = sShakes.GetCount(); i-- > 0;)
    {
        if (isOver(sShakes[i]))
        {
            sShakes.RemoveArrayElements(i);
        }
    }
}

void StopCameraShake(ShakeId &id)
{
    RemoveThose([id](const CameraShake &shake) { return shake.mId == id; });
    id = kNoShake;
}

void StopCameraShakesOfSource(EntityId source)
{
    RemoveThose([source](const CameraShake &shake) { return shake.mSource == source; });
}

void PauseCameraShakes(bool isPaused)
{
    for (CameraShake &shake : sShakes)
    {
        shake.mIsPaused = isPaused;
    }
    UpdateCameraShakes(); // the motors stop at once
}

u32 CountCameraShakes()
{
    return sShakes.GetCount();
}

// Each frame

void UpdateCameraShakeTimes()
{
    if (sHadVibration && !gControlOptions.mVibrates)
    {
        sShakes.ClearBuffer();
    }
    sHadVibration = gControlOptions.mVibrates;
    for (CameraShake &shake : sShakes)
    {
        if (shake.mIsPaused)
        {
            continue;
        }
        if (shake.mSource != kNoEntity && !FollowSource(shake) && !shake.mIsOwners)
        {
            shake.mSource = kNoEntity; // it was deleted
        }
        shake.mElapsed += shake.mUsesGameTime ? gFrameTimer.mScaledFrameTime : gFrameTimer.mFrameTime;
        if (shake.mLoops && shake.mDuration > 0 && shake.mElapsed > shake.mDuration)
        {
            shake.mElapsed -= shake.mDuration;
        }
    }
    RemoveThose([](const CameraShake &shake) { return shake.mElapsed > shake.mDuration; });
}

/// Returns 0 if the shake isn't felt there.
static f32 GetWeight(const CameraShake &shake, u32 view)
{
    const bool isOwn = shake.mIsOwners && view == 0;
    if (shake.mIsPaused || (shake.mIsOwnersAlone && !isOwn))
    {
        return 0;
    }
    if (shake.mIsEverywhere || (shake.mIsFullForOwner && isOwn))
    {
        return 1;
    }
    const f32 distance = Length3(GetView(view).mPosition - shake.mPosition);
    if (shake.mRadius <= 0 || distance > shake.mRadius)
    {
        return 0;
    }
    const f32 part = distance / shake.mRadius;
    return shake.mFalloff ? EvaluateSampledCurve(*shake.mFalloff, part) : 1 - part;
}

static void EvaluateCameraShake(const CameraShake &shake, f32 weight, Matrix3 &orientation, MotorStrengths &motors)
{
    const f32 time = shake.mElapsed;
    if (shake.mAmplitude && shake.mFrequency && time <= shake.mViewTime && shake.mViewTime > 0)
    {
        const Vector3 size = EvaluateSampledCurve(*shake.mAmplitude, time / shake.mViewTime) * weight;
        const Vector3 swings = EvaluateSampledCurve(*shake.mFrequency, time / shake.mViewTime);
        Vector3 angles;
        for (u32 axis = 0; axis < 3; ++axis)
        {
            angles[axis] = std::sin(time * swings[axis] * 2 * kPi) * size[axis] * shake.mSigns[axis];
        }
        orientation = orientation * MatrixFromEulerAngles(angles);
    }
    if (shake.mLowMotor && time <= shake.mLowTime && shake.mLowTime > 0)
    {
        const f32 own = EvaluateSampledCurve(*shake.mLowMotor, time / shake.mLowTime) * weight;
        motors.mLow = ClampToUnit(motors.mLow + own);
    }
    if (shake.mHighMotor && time <= shake.mHighTime && shake.mHighTime > 0)
    {
        const f32 own = EvaluateSampledCurve(*shake.mHighMotor, time / shake.mHighTime).x * weight;
        motors.mHigh = ClampToUnit(motors.mHigh + own);
    }
}

void UpdateCameraShakes()
{
    const bool isStill = IsInCutscene() || GetGameTimeScale() <= 0 || gIsFlyCameraOn || gIsCameraFixed;
    const u32 current = GetCurrentViewIndex();
    for (u32 view = 0; view < GetViewCount(); ++view)
    {
        MotorStrengths motors;
        if (!isStill && !sShakes.IsEmpty())
        {
            SelectView(view);
            Matrix3 orientation = GetCurrentView().mOrientation;
            for (const CameraShake &shake : sShakes)
            {
                if (const f32 weight = GetWeight(shake, view); weight != 0)
                {
                    EvaluateCameraShake(shake, weight, orientation, motors);
                }
            }
            SetViewOrientation(orientation);
        }
        const bool isWanted = gControlOptions.mVibrates && IsPadInUse();
        const auto getSpeed = [isWanted](f32 strength) { return static_cast<u16>(isWanted ? strength * 65535 : 0); };
        SetPadRumble(view, getSpeed(motors.mLow), getSpeed(motors.mHigh));
    }
    SelectView(current);
}

// Start-up, messages, console

void ResetCameraShakes()
{
    sShakes.ClearBuffer();
    for (u32 pad = 0; pad < kPadCount; ++pad)
    {
        SetPadRumble(pad, 0, 0);
    }
}

static bool HandleStart(const EntityMessage &message)
{
    if (const auto *payload = message.GetPayload<EntityValuePayload>())
    {
        StartCameraShake(payload->mFirst, payload->mEntity);
    }
    return true;
}

static bool HandleStop(const EntityMessage &message)
{
    if (const auto *payload = message.GetPayload<EntityValuePayload>())
    {
        StopCameraShakesOfSource(payload->mFirst);
    }
    return true;
}

static bool StartFromConsole(const char *name, bool)
{
    StartCameraShake(HashName(name), kFirstPlayer);
    return true;
}

static bool StopFromConsole()
{
    StopCameraShakesOfSource(kFirstPlayer);
    return true;
}

void StartCameraShakes()
{
    sShakes.ClearBuffer();
    sNextId = 0;
    sRandom = {};
    SetEngineMessageHandler(MessageId::StartCameraShake, HandleStart);
    SetEngineMessageHandler(MessageId::StopCameraShake, HandleStop);
    RegisterTextCommand(
        u"Camera.Shake.Start",
        StartFromConsole,
        "Usage: Camera.Shake.Start <Shake Blueprint Name>\nStarts a camera shake with Player 1 as the source")
        ->mNeedsArgument = true;
    RegisterCommand(u"Camera.Shake.Stop",
                    StopFromConsole,
                    "Usage: Camera.Shake.Stop\nStops all camera shakes started by Camera.Shake.Start");
}
}
