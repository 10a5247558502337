#pragma once

// Handles that can take over the drawing of an object's model. There is one kind: an x-ray, which cuts the model open
// along one or two capsules and shows what is inside.
//
//     EffectHandleObject *handle = CreateEffectHandleObject(EffectHandleObject::kXRay);
//     auto &xray = static_cast<XRayCutaway &>(*handle);
//     xray.SetCutStart(from);
//     xray.SetCutEnd(to);
//     xray.mIsActive = true;
//     ... in both halves of the draw list: handle->DrawHandledModel(instance);
//
// Main thread.

#include "core/maths/matrix.h"

namespace Kovra
{
class ModelInstance;

class EffectHandleObject
{
public:
    static constexpr i32 kXRay = 1;

    EffectHandleObject() = default;
    EffectHandleObject(const EffectHandleObject &) = delete;
    EffectHandleObject &operator=(const EffectHandleObject &) = delete;
    virtual ~EffectHandleObject() = default;

    /// Draws in the current half of the frame.
    virtual void DrawHandledModel(ModelInstance &instance) = 0;
    virtual i32 GetHandleKind() const = 0;

    bool mIsActive = false; // it draws the model
    bool mIsDrawn = true;   // if active but not this, the model is invisible
};

/// Returns null for any other kind. The caller owns the handle.
EffectHandleObject *CreateEffectHandleObject(i32 kind);

/// Positions are in the world.
class XRayCutaway : public EffectHandleObject
{
public:
    i32 GetHandleKind() const final { return kXRay; }

    void SetCutStart(const Vector3 &point);
    void SetCutEnd(const Vector3 &point);
    /// 0 or less: no second cut.
    void SetSecondCutRadius(f32 radius);

    Vector3 mFirstStart, mFirstEnd, mSecondStart, mSecondEnd;
    bool mHasSecondCut = true;
    ModelInstance *mInnerModel = nullptr; // not owned: shown inside
    f32 mFirstRadius = 0.25f;
    f32 mSecondRadius = 0.075f;
};

/// An opening that grows from one bone of a model to another.
struct GrowingCut
{
    i32 mStartBone = 0;
    i32 mEndBone = 0;
    f32 mRadius = 0.25f;
    f32 mRadiusSeconds = 0; // until it is that wide; 0: it never opens
    f32 mWaySeconds = 0;    // until it reaches the other bone; 0: it stays at the first
    bool mIsSecondCut = false;
};
/// seconds: since it began. Returns false and changes nothing if the model lacks one of the bones.
bool GrowCut(XRayCutaway &xray, const GrowingCut &cut, ModelInstance &instance, f32 seconds);

void DrawXRayCutaway(const XRayCutaway &xray, ModelInstance &instance);
/// Draws only the cuts, over a model that has been drawn. The target's depth needs a stencil.
void DrawXRayCuts(const XRayCutaway &xray, ModelInstance &instance);

// Created and released with the device.
void CreateXRayResources();
void ReleaseXRayResources();
}
