#pragma once

// Cutscene events of cameras: which one shows the scene, and how it behaves.

#include "core/maths/noise.h"
#include "scenes/cutscene_event.h"

namespace Kovra
{
class CutToCameraEvent final : public EventOfKind<17>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override { TransferBase(fields); }

protected:
    void Trigger() override;
};

/// Makes the camera look at somebody from now on, or along its track again.
class SetCameraTargetEvent final : public EventOfKind<18>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

    DynamicString mLookedAt; // empty: nobody

protected:
    void Trigger() override;
};

/// Changes the field of view of the camera that it names, else of all.
class BlendCameraFovEvent final : public EventOfKind<2>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

    f32 mSeconds = 0;
    f32 mFieldOfView = 0.8149293f; // radians
    f32 mEaseIn = 0, mEaseOut = 0; // fractions of the time

protected:
    void Trigger() override;
    void Update() override;

private:
    f32 mStart = 0;
    bool mIsDone = false;
};

/// Changes how a handheld camera shakes.
class BlendCameraSettingsEvent final : public EventOfKind<22>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

    NoiseRotation mShake;
    f32 mSeconds = 0;

protected:
    void Trigger() override;
};

class SetCameraLookLimitsEvent final : public EventOfKind<24>
{
public:
    using EventOfKind::EventOfKind;
    void TransferFields(SceneFields &fields) const override;

    Vector2 mLimits; // radians
    f32 mSeconds = 0;

protected:
    void Trigger() override;
    void Update() override;

private:
    Vector2 mStart;
};
}
