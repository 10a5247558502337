// The box that an effect is culled by. It is foretold from the data when the effect begins, not measured from the
// particles; while the effect moves, it also takes in where that has been during the last lives of its particles.

#include "core/maths/spline.h"
#include "effects/data/effect_template.h"
#include "effects/runtime/effect_frame.h"
#include "effects/runtime/effect_instance.h"
#include "effects/trails/trail_element.h"
#include "render/materials/material_drawing.h"
#include "render/models/light_probes.h"
#include "render/world/visibility.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
static constexpr f32 kBrightestProbe = 2; // luminance; more would glare
static constexpr f32 kProbeStep = 0.5f;   // metres after which the light is looked up again
static constexpr u32 kProbeFrames = 4;    // after so many it is anyway: lamps go out, and blasts are over soon

static void MoveBounds(Bounds &box, const Vector3 &offset)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        box[axis].mMin += offset[axis];
        box[axis].mMax += offset[axis];
    }
}

static Bounds GetBoundsAround(Span<const Vector3> points, f32 extent)
{
    Bounds box;
    for (const Vector3 &point : points)
    {
        box.IncludePoint(point);
    }
    for (u32 axis = 0; axis < 3; ++axis)
    {
        box[axis].mMin -= extent;
        box[axis].mMax += extent;
    }
    return box;
}

void EffectInstance::ComputeEffectBounds()
{
    Bounds box;
    f32 extent = 0;
    for (ElementInstance *element : mElements)
    {
        if (element)
        {
            element->GrowBounds(box, mTemplate->mPassDuration > 0 ? mTemplate->mPassDuration : 1e6f);
            extent = std::max(extent, element->GetExtent());
            mInheritedReach = std::max(mInheritedReach, element->GetInheritedReach());
        }
    }
    if (mPath && mPath->mPoints.GetCount() > 2)
    {
        // The outermost points only lead the curve.
        box = GetBoundsAround({mPath->mPoints.GetData() + 1, mPath->mPoints.GetCount() - 2}, extent);
    }
    SetForetoldBounds(box);
}

void EffectInstance::SetForetoldBounds(const Bounds &box)
{
    mBounds = mLocalBounds = box;
    MoveBounds(mLocalBounds, -mPosition);
    if (mHasMovingBox)
    {
        StretchBounds();
    }
}

void EffectInstance::SetTrailPoints(Span<const Vector3> points)
{
    f32 extent = 0;
    for (u32 i = 0; i < mElements.GetCount(); ++i)
    {
        if (TrailElement *trail = GetTrail(i))
        {
            trail->SetPoints(points);
            extent = std::max(extent, trail->GetExtent());
        }
    }
    mHasMovingBox = false; // they lie there wherever it has been
    SetForetoldBounds(GetBoundsAround(points, extent));
}

/// Extends the predicted box by the way that the effect has moved.
void EffectInstance::StretchBounds()
{
    Bounds way = mMovingBox;
    way.IncludeBounds(mPreviousMovingBox);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        mBounds[axis] = {mLocalBounds[axis].mMin + way[axis].mMin, mLocalBounds[axis].mMax + way[axis].mMax};
    }
}

void EffectInstance::MoveBoundsTo(const Vector3 &position)
{
    if (mSpawnFlags & kEffectCarriesParticles)
    {
        mBounds = mLocalBounds;
        return MoveBounds(mBounds, position);
    }
    if (!mHasMovingBox)
    {
        mHasMovingBox = true;
        mMovingBox = {};
        mMovingBox.IncludePoint(mPosition);
        mPreviousMovingBox = mMovingBox;
        mMovingBoxTimer = 0;
    }
    mMovingBox.IncludePoint(position);
    StretchBounds();
}

/// Forgets where the effect was longer ago than its particles live.
void EffectInstance::AgeMovingBox(f32 seconds)
{
    if (!mHasMovingBox)
    {
        return;
    }
    if (mInheritedReach > 0 && seconds > 0)
    {
        mMovingBox.IncludePoint(mPosition + mMoveDelta * (mInheritedReach / seconds));
        StretchBounds();
    }
    mMovingBoxTimer += seconds;
    if (mMovingBoxTimer >= mMaxParticleLife)
    {
        mMovingBoxTimer = 0;
        mPreviousMovingBox = mMovingBox;
        mMovingBox = {};
        mMovingBox.IncludePoint(mPosition);
        mHasMovingBox = std::memcmp(&mPreviousMovingBox, &mMovingBox, sizeof(mMovingBox)) != 0;
        StretchBounds();
    }
}

void EffectInstance::FindVisibleViews()
{
    const u32 current = GetCurrentViewIndex();
    mVisibleViews = 0;
    for (u32 view = 0; view < GetViewCount(); ++view)
    {
        if (!IsViewActive(view) || !(mSpawnFlags & 1u << view))
        {
            continue;
        }
        if (view != GetCurrentViewIndex())
        {
            SelectView(view);
        }
        Bounds box = mBounds;
        bool isVisible;
        if (mBucket == EffectBucket::Far)
        {
            MoveBounds(box, GetCurrentView().mPosition);
            isVisible = IsBoxVisible(box, true, false);
        }
        else
        {
            isVisible = TestVisibilityThrottled(mNextVisibilityTest[view], box);
        }
        mVisibleViews |= u8(isVisible << view);
    }
    if (current != GetCurrentViewIndex())
    {
        SelectView(current);
    }
}

static f32 SumSizes(const Vector4 &light)
{
    return __builtin_fabsf(light.x) + __builtin_fabsf(light.y) + __builtin_fabsf(light.z) + __builtin_fabsf(light.w);
}

/// Sums the light from all directions, because a puff of smoke has no normal.
void EffectInstance::SampleProbe()
{
    AmbientLight light = SampleLightProbes(GetLightProbes(), mPosition);
    if (gGetLampsAt)
    {
        light = light + gGetLampsAt(mPosition);
    }
    mProbeColour =
        Vector3{SumSizes(light.mRed), SumSizes(light.mGreen), SumSizes(light.mBlue)} * (2 * mTemplate->mProbeScale);
    const f32 luminance = Dot3(mProbeColour, {0.3f, 0.59f, 0.11f});
    if (luminance > kBrightestProbe)
    {
        mProbeColour *= kBrightestProbe / luminance;
    }
    mProbePlace = mPosition;
    mIsProbed = true;
    mFramesUnprobed = 0;
}

void EffectInstance::PrepareUpdate()
{
    AgeMovingBox(gEffectFrame.mSeconds);
    FindVisibleViews();
    const Vector3 way = mPosition - mProbePlace;
    const bool isItsTurn = ++mFramesUnprobed >= kProbeFrames;
    if (mIsLit && IsVisible() && (!mIsProbed || isItsTurn || Dot3(way, way) > kProbeStep * kProbeStep))
    {
        SampleProbe();
    }
}
}
