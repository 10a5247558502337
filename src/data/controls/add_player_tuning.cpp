#include "data/data_set.h"
#include "game/cameras/rig/third_person_camera.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kAtOnce = 1000; // a second: within any frame

/// The soldier is 1.8 metres tall. The camera stands over his right shoulder, near enough that the fort's rooms hold
/// it.
static CameraFraming MakeFraming()
{
    CameraFraming framing;
    framing.mStandPivot = {0, -1.6f, 0};
    framing.mStandOffset = {0.5f, -1.68f, -2.3f};
    framing.mStandFocus = framing.mTurretFocus = {0, -1.95f, 0}; // over his head
    framing.mCrouchPivot = {0, -1.1f, 0};
    framing.mCrouchOffset = framing.mCrouchMoveOffset = {0.5f, -1.2f, -2.1f};
    framing.mCrouchFocus = framing.mCrouchMoveFocus = {0, -1.8f, 0}; // it sinks faster than his head
    framing.mCoverFocus = {0, -1.6f, 0};
    framing.mPronePivot = {0, -0.45f, 0};
    framing.mProneOffset = {0.5f, -1, -2.2f};
    framing.mProneFocus = {0, -0.9f, 0};
    framing.mDownPivot = {0, -0.6f, 0};
    framing.mDownFocus = {0, -1.2f, 0};
    framing.mDownOffset = {0.4f, -1.2f, -2.4f};

    framing.mAimStandPivot = {0, -1.55f, 0};
    framing.mAimStandOffset = {0.56f, -1.66f, -1.6f};
    framing.mAimPivot = {0, -1.1f, 0};
    framing.mAimOffset = framing.mAimCrouchOffset = {0.56f, -1.42f, -1.6f};
    framing.mAimOffsetLeft = {-0.56f, -1.42f, -1.6f};
    framing.mAimPronePivot = {0, -0.4f, 0};
    framing.mAimProneOffset = {0.45f, -0.8f, -1.2f};
    framing.mScopeStandOffset = {0.05f, -1.62f, 0.2f};
    framing.mScopeCrouchOffset = {0.05f, -1.15f, 0.25f};
    framing.mScopeProneOffset = {0.05f, -0.4f, 0.3f};
    framing.mRaisedShift = {0, -0.25f, 0.3f};
    // Where he will look past the end of a wall. He has his back to it.
    framing.mCoverBaseLeft = {-0.75f, 0, 0.234f};
    framing.mCoverBaseRight = {0.75f, 0, 0.534f};

    framing.mAltStandPivot = framing.mStandPivot;
    framing.mAltStandOffset = {0.6f, -1.7f, -1.7f};
    framing.mAltCrouchPivot = framing.mCrouchPivot;
    framing.mAltCrouchOffset = {0.6f, -1.25f, -1.7f};
    framing.mAltPronePivot = framing.mPronePivot;
    framing.mAltProneOffset = framing.mProneOffset;
    framing.mTurretPivot = {0, -1.6f, 0};
    framing.mTurretOffset = {0.5f, -1.82f, -1.15f};
    framing.mSprintOffset = {0.45f, -1.55f, -2.3f};
    framing.mSprintSwayX = 0.04f;
    framing.mSprintSwayY = 0.05f;
    framing.mSprintPullBack = 0.35f;
    framing.mSprintFovGain = 0.12f;

    framing.mBlendRate = 9;
    framing.mPullInRate = kAtOnce; // else one would see the wall from behind
    framing.mRecoverRate = 4;
    return framing;
}

/// Each stop of the zoom magnifies by the same factor.
static void AddZoomCurve(DataSet &data)
{
    constexpr NameHash kCurve = HashName("Zoom");
    constexpr u32 kSteps = 8;
    constexpr f32 kRatio = 0.3f; // of the rifle's narrowest field of view to its widest
    static FloatCurve sZoom;     // it is written when all has been added
    InitCurveFromPoints(sZoom, kSteps + 1, 0.0f, 1.0f, 0, 1);
    for (u32 i = 0; i <= kSteps; ++i)
    {
        sZoom.mSamples[i] = (1 - std::pow(kRatio, static_cast<f32>(i) / kSteps)) / (1 - kRatio);
    }
    data.AddBlueprintCurve("Player", {.mName = kCurve, .mCurve = &sZoom});
    const BlueprintAttributeData curve[] = {BlueprintAttributeData::Hash("ZoomCurve", kCurve)};
    data.AddBlueprint("Player", {HashName("ScopeCamera"), 0, curve});
    data.AddBlueprint("Player", {HashName("BinocularsCamera"), 0, curve});
}

void AddPlayerTuning(DataSet &data)
{
    AddZoomCurve(data);
    DynamicArray<BlueprintAttributeData> camera;
    DescribeFraming(MakeFraming(), camera);
    data.AddBlueprint("Player", {HashName("Camera"), 0, camera});
    data.AddBlueprint("Player", {HashName("AdversarialCamera"), 0, camera});

    // With the sliders in the middle a stick turns him round in a second, and up and down more slowly.
    const BlueprintAttributeData sticks[] = {BlueprintAttributeData::Float("MinXSensitivity", 0.6f),
                                             BlueprintAttributeData::Float("MaxXSensitivity", 3.6f),
                                             BlueprintAttributeData::Float("MinYSensitivity", 0.4f),
                                             BlueprintAttributeData::Float("MaxYSensitivity", 2.2f)};
    data.AddBlueprint("Player", {HashName("ControlSettings"), 0, sticks});
    const BlueprintAttributeData sprint[] = {BlueprintAttributeData::Float("Sprint Max Time", 8),
                                             BlueprintAttributeData::Float("Sprint Cool Down Time", 3),
                                             BlueprintAttributeData::Float("Sprint Turn Scale", 0.4f)};
    data.AddBlueprint("Player", {HashName("Sprint"), 0, sprint});
    const BlueprintAttributeData assist[] = {BlueprintAttributeData::Float("Max_Range", 30),
                                             BlueprintAttributeData::Float("Min_Range", 2),
                                             BlueprintAttributeData::Float("Far_Scale", 0.8f),
                                             BlueprintAttributeData::Float("Near_Scale", 0.45f)};
    data.AddBlueprint("Player", {HashName("Aim_Assist"), 0, assist});
    const BlueprintAttributeData zoom[] = {BlueprintAttributeData::Float("Zoom.Min", 1)};
    data.AddBlueprint("Player", {HashName("Zoom"), 0, zoom});
    const BlueprintAttributeData death[] = {BlueprintAttributeData::Float("KillerZoomFov", 25)}; // degrees
    data.AddBlueprint("Player", {HashName("DeathCamera"), 0, death});
}
}
