#include "game/cameras/fly_camera.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/input/action_map.h"
#include "core/input/devices.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "game/cameras/camera_slots.h"
#include "play/game_settings.h"
#include "render/core/view.h"

#include <limits>

namespace Kovra
{
static constexpr char kSlotFile[] = "default.cam.txt";
static constexpr f32 kMaxPitch = 85 * kDegree;
static constexpr f32 kPreviewRadius = 8; // metres

namespace
{
enum FlyAction : u32
{
    kMoveForward,
    kMoveRight,
    kMoveDown,
    kRoll,
    kPitch,
    kYaw,
    kFast,
    kFaster,
    kSlow,
    kResetRoll,
    kToggleInvertY,
    kPreview, // held together with one of the following
    kNextAnimation,
    kPreviousAnimation,
    kTogglePreview,
    kFlyActionCount
};

struct Speeds
{
    f32 mFast = 20; // metres or radians a second
    f32 mNormal = 5;
    f32 mSlow = 0.5f;
    f32 mAcceleration = 20; // largest change of the input per second
};

struct FlyCamera
{
    i32 mSlot = 0;
    f32 mDeadZone = 0.266f; // only stored: sticks have dead zones of their own
    bool mInvertY = false;
    bool mUseAcceleration = false;
    Speeds mMove;
    Speeds mTurn = {.mNormal = 2, .mSlow = 0.5f, .mAcceleration = 10};

    bool mIsLoadPending = false;
    bool mWaitsForRelease = false; // the buttons that close a page also move down and roll
    Vector3 mSmoothMove;
    Vector3 mSmoothTurn;
};
}

bool gIsFlyCameraOn = false;
static bool sIsLent; // started by the level, for a player without a character
bool (*gControlPreviewObject)(const Vector3 &position, f32 radius, PreviewControl control) = nullptr;

static FlyCamera sCamera;
static CameraSlots sSlots;
static ActionMap sActions;

static void BindKeyboardAndMouse()
{
    AddStickSource(sActions, kMoveForward, 'W', 'S', false);
    AddStickSource(sActions, kMoveRight, 'D', 'A', false);
    AddStickSource(sActions, kMoveDown, kKeyDown, kKeyUp, false);
    AddStickSource(sActions, kRoll, kKeyRight, kKeyLeft, false);
    AddStickSource(sActions, kPitch, kMouseUp, kMouseDown, false, 2);
    AddStickSource(sActions, kYaw, kMouseRight, kMouseLeft, false, 2);
    AddKeySource(sActions, kFast, kKeyLeftShift, PressMode::Held);
    AddKeyChordSource(sActions, kFaster, kKeyLeftShift, kKeyLeftControl);
    AddKeySource(sActions, kSlow, kKeyLeftAlt, PressMode::Held);
    AddKeySource(sActions, kResetRoll, 'R', PressMode::Pressed);
    AddKeySource(sActions, kToggleInvertY, 'Y', PressMode::Pressed);
    AddKeySource(sActions, kPreview, kKeyLeftControl, PressMode::Held);
    AddKeySource(sActions, kNextAnimation, kKeyPeriod, PressMode::Pressed);
    AddKeySource(sActions, kPreviousAnimation, kKeyComma, PressMode::Pressed);
    AddKeySource(sActions, kTogglePreview, kKeySlash, PressMode::Pressed);
}

static void BindPad(ActionMap &pad)
{
    AddStickSource(pad, kMoveForward, kPadLeftStickUp, kPadLeftStickDown, true);
    AddStickSource(pad, kMoveRight, kPadLeftStickRight, kPadLeftStickLeft, true);
    AddStickSource(pad, kMoveDown, kPadA, kPadY, false);
    AddStickSource(pad, kRoll, kPadB, kPadX, false);
    AddStickSource(pad, kPitch, kPadRightStickUp, kPadRightStickDown, false);
    AddStickSource(pad, kYaw, kPadRightStickRight, kPadRightStickLeft, false);
    AddKeySource(pad, kFast, kPadLeftShoulder, PressMode::Held);
    AddKeySource(pad, kFast, kPadRightShoulder, PressMode::Held);
    AddKeyChordSource(pad, kFaster, kPadLeftShoulder, kPadRightShoulder);
    AddKeySource(pad, kSlow, kPadLeftTrigger, PressMode::Held);
    AddKeySource(pad, kSlow, kPadRightTrigger, PressMode::Held);
    AddKeySource(pad, kResetRoll, kPadLeftStick, PressMode::Pressed);
    AddKeySource(pad, kResetRoll, kPadRightStick, PressMode::Pressed);
    AddKeySource(pad, kToggleInvertY, kPadBack, PressMode::Pressed);
}

static bool LoadPlace()
{
    sCamera.mIsLoadPending = true;
    return true;
}

static bool SavePlace()
{
    const RenderView &view = GetCurrentView();
    sSlots.mSlots[sCamera.mSlot] = {view.mPosition, view.mOrientation};
    return WriteCameraSlotFile(sSlots, kSlotFile) || (ConsolePrint(u"Can't write %s", kSlotFile), false);
}

static void RegisterSpeed(const char16_t *name, f32 &speed)
{
    RegisterFloatVariable(name, &speed, 0, std::numeric_limits<f32>::max());
}

void RegisterFlyCameraCommands()
{
    if (sActions.mCount == 0)
    {
        InitActionMap(sActions, kFlyActionCount);
        BindKeyboardAndMouse();
        BindPad(*GetOrCreateActionMap(sActions, kFirstPad));
    }
    AddOwnerActionMap(&sActions, sActions);
    LoadCameraSlots(sSlots, kSlotFile);
    gIsFlyCameraOn = false;

    const ConsolePermissionScope scope(kConsoleEveryone);
    RegisterBoolVariable(u"Player.FlyCam", &gIsFlyCameraOn);
    RegisterIntVariable(u"Camera.FlyCam.CurrentIndex", &sCamera.mSlot, 0, CameraSlots::kCount - 1);
    RegisterCommand(u"Camera.FlyCam.LoadPosRot", LoadPlace, "Load camera pos&rot from CurrentIndex slot");
    RegisterCommand(u"Camera.FlyCam.SavePosRot", SavePlace, "Save camera pos&rot to CurrentIndex slot");
    RegisterFloatVariable(u"Camera.FlyCam.Behaviour.DeadZone", &sCamera.mDeadZone, 0, 0.3f);
    RegisterBoolVariable(u"Camera.FlyCam.Behaviour.InvertY", &sCamera.mInvertY);
    RegisterBoolVariable(u"Camera.FlyCam.Behaviour.UseAccel", &sCamera.mUseAcceleration);
    RegisterSpeed(u"Camera.FlyCam.Behaviour.Turn.Normal", sCamera.mTurn.mNormal);
    RegisterSpeed(u"Camera.FlyCam.Behaviour.Turn.Slow", sCamera.mTurn.mSlow);
    RegisterSpeed(u"Camera.FlyCam.Behaviour.Turn.Accel", sCamera.mTurn.mAcceleration);
    RegisterSpeed(u"Camera.FlyCam.Behaviour.Move.Fast", sCamera.mMove.mFast);
    RegisterSpeed(u"Camera.FlyCam.Behaviour.Move.Normal", sCamera.mMove.mNormal);
    RegisterSpeed(u"Camera.FlyCam.Behaviour.Move.Slow", sCamera.mMove.mSlow);
    RegisterSpeed(u"Camera.FlyCam.Behaviour.Move.Accel", sCamera.mMove.mAcceleration);
}

static f32 Get(FlyAction action)
{
    return GetActionValue(sActions, action);
}

/// Controls a nearby preview object while the modifier is held. Returns false if there is none.
static bool ControlPreview()
{
    const auto control = [](PreviewControl what)
    { return gControlPreviewObject(GetCurrentView().mPosition, kPreviewRadius, what); };
    if (!gControlPreviewObject || Get(kPreview) <= 0 || !control(PreviewControl::None))
    {
        return false;
    }
    if (Get(kNextAnimation) > 0)
    {
        control(PreviewControl::NextAnimation);
    }
    else if (Get(kPreviousAnimation) > 0)
    {
        control(PreviewControl::PreviousAnimation);
    }
    else if (Get(kTogglePreview) > 0)
    {
        control(PreviewControl::Toggle);
    }
    return true;
}

static f32 GetMoveSpeed()
{
    const Speeds &speeds = sCamera.mMove;
    if (Get(kFaster) > 0)
    {
        return BlendValue(speeds.mFast, 2 * speeds.mFast, Get(kFaster));
    }
    return Get(kFast) > 0 ? BlendValue(speeds.mNormal, speeds.mFast, Get(kFast))
                          : BlendValue(speeds.mNormal, speeds.mSlow, Get(kSlow));
}

/// Moves the smoothed value towards the input, and returns the value to use.
static Vector3 Accelerate(Vector3 &smooth, const Vector3 &input, f32 acceleration)
{
    if (!sCamera.mUseAcceleration || acceleration <= 0)
    {
        return input;
    }
    const f32 step = acceleration * gFrameTimer.mFrameTime;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        smooth[axis] += ClampValue(input[axis] - smooth[axis], -step, step);
    }
    return smooth;
}

static void Fly()
{
    const f32 turnSpeed = BlendValue(sCamera.mTurn.mNormal, sCamera.mTurn.mSlow, Get(kSlow));
    const Vector3 moveInput = {Get(kMoveRight), Get(kMoveDown), Get(kMoveForward)};
    const Vector3 turnInput = {Get(kPitch), Get(kYaw), Get(kRoll)};
    const f32 time = gFrameTimer.mFrameTime;
    const Vector3 move =
        Accelerate(sCamera.mSmoothMove, moveInput * GetMoveSpeed(), sCamera.mMove.mAcceleration) * time;
    const Vector3 turn = Accelerate(sCamera.mSmoothTurn, turnInput * turnSpeed, sCamera.mTurn.mAcceleration) * time;

    const RenderView &view = GetCurrentView();
    const Vector3 position = view.mPosition + ToWorld(view.mOrientation, move);
    const f32 pitch = view.mPitch + (sCamera.mInvertY ? -turn.x : turn.x);
    const f32 roll = Get(kResetRoll) > 0 ? 0 : view.mRoll + turn.z;
    const Matrix3 orientation =
        MatrixFromEulerAngles({ClampValue(pitch, -kMaxPitch, kMaxPitch), view.mYaw + turn.y, roll});
    if (Get(kToggleInvertY) > 0)
    {
        sCamera.mInvertY = !sCamera.mInvertY;
    }
    // Exact, or the small steps at a high frame rate would be ignored.
    SetViewPosition(position, true);
    SetViewOrientation(orientation, true);
}

void StartFlyCamera(const Vector3 &position, const Matrix3 &orientation)
{
    gIsFlyCameraOn = true;
    sIsLent = true;
    SelectView(0);
    SetViewPosition(position, true);
    SetViewOrientation(orientation, true);
}

void StopFlyCamera()
{
    gIsFlyCameraOn = false;
    sIsLent = false;
}

void UpdateFlyCamera()
{
    if (gIsFlyCameraOn && !sIsLent && IsAdversarialGame())
    {
        gIsFlyCameraOn = false; // he would see where the others hide
        ConsolePrint(u"The fly camera can't be used in a match");
    }
    if (!gIsFlyCameraOn)
    {
        sIsLent = false;
        return;
    }
    SelectView(0);
    if (sCamera.mIsLoadPending)
    {
        sCamera.mIsLoadPending = false;
        SetViewPosition(sSlots.mSlots[sCamera.mSlot].mPosition, true);
        SetViewOrientation(sSlots.mSlots[sCamera.mSlot].mOrientation, true);
    }
    // The actions are off while the player types or uses a menu.
    const bool isButtonHeld = Get(kMoveDown) != 0 || Get(kRoll) != 0;
    sCamera.mWaitsForRelease = !sActions.mEnabled || (sCamera.mWaitsForRelease && isButtonHeld);
    if (!sCamera.mWaitsForRelease && !ControlPreview())
    {
        Fly();
    }
}
}
