/*
 * Turns the way of a source into ribbons of points, which BuildStrip makes into vertices and Draw
 * issues for the current frame. The source is the effect itself, the particles of an emitter, or a
 * line that is laid or given as a whole. mRibbons owns its ribbons until the destructor; the first
 * mActive are in use and the others wait for StartRibbon to take them again. Behind particles,
 * ribbon i belongs to particle i, so removals must keep the order.
 */
#include "effects/trails/trail_element.h"

#include "core/maths/spline.h"
#include "effects/data/effect_stores.h"
#include "effects/data/trail_template.h"
#include "effects/particles/draw_buckets.h"
#include "effects/particles/particle_emitter.h"
#include "effects/runtime/effect_frame.h"
#include "effects/runtime/effect_instance.h"
#include "render/particles/particle_drawing.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace Kovra
{
TrailElement::TrailElement(EffectInstance &owner, const Vector3 &position, const Matrix3 &orientation, NameHash trail)
    : ElementInstance(owner, position, orientation), mTrail(FindTrailTemplate(trail))
{
    Reset();
}

TrailElement::~TrailElement()
{
    for (TrailRibbon *ribbon : mRibbons)
    {
        delete ribbon;
    }
}

// Ribbons

/// Points that a ribbon holds; the oldest make room.
u32 TrailElement::GetCapacity() const
{
    // One point more than steps: a length of 10 with a spacing of 0.5 gives 20 steps and 21
    // points. The result lies between 2 and kMostPoints, even for a spacing of zero.
    const f32 *settings = mTrail->mSettings;
    const f32 points = mTrail->GetFlags() & TrailTemplate::ByDistance
                           ? settings[TrailTemplate::Length] / settings[TrailTemplate::Spacing]
                           : settings[TrailTemplate::PointRate] * settings[TrailTemplate::Lifetime];
    return points > 0 ? u32(std::min(std::ceil(points) + 1, f32(kMostPoints))) : 2;
}

TrailRibbon *TrailElement::StartRibbon()
{
    if (mActive == mRibbons.GetCount())
    {
        TrailRibbon *ribbon = mActive < kMostRibbons ? new (std::nothrow) TrailRibbon : nullptr;
        // The reserved room is also the ribbon's limit, as PushPoint drops the oldest point rather
        // than let the array grow.
        if (!ribbon || !ribbon->mPoints.ReserveArray(GetCapacity() + 1) || !mRibbons.GrowAndAppend(ribbon))
        {
            delete ribbon;
            return nullptr;
        }
    }
    TrailRibbon *ribbon = mRibbons[mActive++];
    ribbon->mPoints.TruncateArray(0);
    ribbon->mAge = ribbon->mSpacing = 0;
    ribbon->mSteps = std::max(GetCapacity(), 3u) - 2;
    // Marks the vertices as those of no frame, so Draw passes over what a reused ribbon still
    // holds.
    ribbon->mFrame = ~0u;
    return ribbon;
}

void TrailElement::RemoveRibbon(u32 index)
{
    // Moves the removed ribbon just behind the active ones: A B C D without B becomes A C D, then
    // B, ready for reuse. Swapping it with the last one would give particles the wrong ribbons.
    std::rotate(mRibbons.begin() + index, mRibbons.begin() + index + 1, mRibbons.begin() + mActive);
    --mActive;
}

Vector3 TrailElement::GetSide() const
{
    return mTrail->GetFlags() & TrailTemplate::FacesCamera ? Vector3{} : mOrientation.GetDown();
}

static void PushPoint(DynamicArray<RibbonPoint> &points, const RibbonPoint &point)
{
    if (points.GetCount() == points.GetCapacity())
    {
        points.RemoveArrayElements(0);
    }
    points.AppendToArray(point);
}

/// Returns a point between the source and the last fixed point. x: 0 at the source, 1 at the fixed point.
static Vector3 GetPlaceBetween(const Vector3 &source, const Vector3 &fixed, const Vector3 &tangent, f32 x,
                               bool isSmooth)
{
    // The smooth curve leaves the source along the straight line and arrives at the fixed point
    // along the tangent. If the tangent equals the step, the square and cubic terms vanish and the
    // line stays straight.
    const Vector3 step = fixed - source;
    return isSmooth ? source + step * x + (step * 3 - step * 2 - tangent) * (x * x) +
                          (step * -2 + step + tangent) * (x * x * x)
                    : source + step * x;
}

// Replaces the newest point, which only marked the source, by the fixed points now due and the
// source's new place. By distance, 2.3 spacings from the last fixed point add points 1 and 2
// spacings from there, and 0.3 remains in mSpacing. By time, a remainder of 0.6 plus 0.5 due makes
// 1.1: one point, and 0.1 remains.
void TrailElement::AddPoint(TrailRibbon &ribbon, const RibbonPoint &point) const
{
    DynamicArray<RibbonPoint> &points = ribbon.mPoints;
    const u32 count = points.GetCount();
    const bool byDistance = mTrail->GetFlags() & TrailTemplate::ByDistance;
    const f32 spacing = std::max(mTrail->mSettings[TrailTemplate::Spacing], 0.001f);
    const f32 due = std::max(mTrail->mSettings[TrailTemplate::PointRate], 0.0f) * gEffectFrame.mSeconds;
    if (count < 2)
    {
        if (count == 1)
        {
            const f32 way = Length3(point.mPosition - points[0].mPosition);
            if (byDistance && way == 0)
            {
                return;
            }
            ribbon.mSpacing += byDistance ? way / spacing : due;
        }
        PushPoint(points, point);
        return;
    }
    // A copy, because PushPoint can shift the array.
    const RibbonPoint fixed = points[count - 2];
    const f32 way = Length3(fixed.mPosition - point.mPosition);
    const f32 steps = byDistance ? way / spacing : ribbon.mSpacing + due;
    // Leads from the fixed point back to the one before it, so the smooth curve passes the fixed
    // point without a kink.
    const Vector3 before = count > 2 ? points[count - 3].mPosition - fixed.mPosition : Vector3{};
    const Vector3 tangent = Normalised(before) * way;
    const bool isSmooth = mTrail->GetFlags() & TrailTemplate::IsSmooth;
    // More than it holds would only push each other out.
    const f32 most = f32(points.GetCapacity());
    // Cuts whole steps but keeps the fraction: 1000.25 steps with room for 22 start at 22.25,
    // close to the source, while part still refers to the whole way.
    f32 left = steps > most ? most + (steps - std::floor(steps)) : steps;
    points.TruncateArray(count - 1);
    while (left > 1)
    {
        left -= 1;
        const f32 part = left / steps;
        PushPoint(points,
                  {GetPlaceBetween(point.mPosition, fixed.mPosition, tangent, part, isSmooth),
                   Normalised(point.mSide * (1 - part) + fixed.mSide * part)});
    }
    ribbon.mSpacing = left;
    PushPoint(points, point);
}

/// Lays the points along the effect's path, or straight ahead if it has none.
void TrailElement::LayLine(TrailRibbon &ribbon) const
{
    const Spline *path = mOwner.mPath;
    const f32 length = path ? path->GetLength() : mTrail->mSettings[TrailTemplate::Length];
    // Widens the spacing if the line would need too many points: a length of 100 with a spacing of
    // 0.1 gets about 0.39 instead.
    const f32 spacing = std::max(mTrail->mSettings[TrailTemplate::Spacing], length / f32(kMostPoints - 1));
    if (!(length > 0) || !(spacing > 0))
    {
        return;
    }
    const u32 count = std::min(u32(std::ceil(length / spacing)) + 1, kMostPoints);
    ribbon.mPoints.TruncateArray(0);
    if (!ribbon.mPoints.ReserveArray(count))
    {
        return;
    }
    for (u32 i = 0; i < count; ++i)
    {
        // The last step may be shorter: a length of 10 with a spacing of 3 gives points at 0, 3,
        // 6, 9 and 10.
        const f32 distance = std::min(f32(i) * spacing, length);
        Vector3 place = path ? GetSplinePoint(*path, distance) : mPosition + mOrientation.GetForward() * distance;
        if (mTrail->GetFlags() & TrailTemplate::IsDisplaced)
        {
            const Vector3 way = path ? GetSplineTangent(*path, distance) : mOrientation.GetForward();
            const f32 part = std::fmod(mTrail->mValues[3] * f32(i) * spacing, 1.0f);
            place += ToWorld(MatrixFromDirection(Normalised(way)), EvaluateSampledCurve(mTrail->mTrack, part));
        }
        ribbon.mPoints.AppendToArray({place, {}});
    }
    ribbon.mSpacing = length <= spacing ? length / spacing : 0;
    ribbon.mSteps = std::max(count, 3u) - 2;
}

void TrailElement::SetPoints(Span<const Vector3> points)
{
    // Keeps Update from adding points at the source or laying a line over these.
    mIsGiven = true;
    for (u32 i = 0; i < mActive; ++i)
    {
        TrailRibbon &ribbon = *mRibbons[i];
        ribbon.mPoints.TruncateArray(0);
        for (const Vector3 &point : points)
        {
            PushPoint(ribbon.mPoints, {point, {}});
        }
        ribbon.mSpacing = 1;
    }
}

// Part of an effect

void TrailElement::Update(bool isVisible)
{
    if (!mTrail)
    {
        return;
    }
    mHasBegun = true;
    const u32 flags = mTrail->GetFlags();
    if (!mFollowsParticles && !mIsLaid && !mIsGiven && mActive > 0)
    {
        mIsLaid = mOwner.mPath || (flags & TrailTemplate::IsBeam);
        mIsLaid ? LayLine(*mRibbons[0]) : AddPoint(*mRibbons[0], {mPosition, GetSide()});
    }
    const f32 fading = mTrail->mSettings[TrailTemplate::Fading];
    // A fading time of 2 seconds adds 0.01 to the age in a frame of 0.02 seconds. With
    // AgesWhenStopped, the age stands still while the effect runs.
    const bool ages =
        fading > 0 && !((flags & TrailTemplate::AgesWhenStopped) && mOwner.mState == EffectState::Running);
    // Backwards, because RemoveRibbon moves the later ribbons down by one.
    for (u32 i = mActive; i-- > 0;)
    {
        TrailRibbon &ribbon = *mRibbons[i];
        ribbon.mAge += ages ? gEffectFrame.mSeconds / fading : 0;
        // These ribbons get points and strips from OnParticlesMoved, and end with their particles
        // rather than by age.
        if (mFollowsParticles)
        {
            continue;
        }
        if (ribbon.mAge > 1)
        {
            RemoveRibbon(i);
        }
        else if (isVisible)
        {
            BuildStrip(ribbon);
        }
    }
}

void TrailElement::Draw()
{
    for (u32 i = 0; i < mActive; ++i)
    {
        TrailRibbon &ribbon = *mRibbons[i];
        if (ribbon.mFrame == gEffectFrame.mNumber && ribbon.mVertexCount > 0)
        {
            DrawParticleRange(mTrail->mTexture, mOwner.mVisibleViews, ribbon.mFirstVertex, ribbon.mVertexCount);
        }
    }
}

void TrailElement::Stop(bool immediate)
{
    // Otherwise the ribbons stay until Update finds them too old.
    if (immediate || (mTrail && (mTrail->GetFlags() & TrailTemplate::StopsAtOnce)))
    {
        mActive = 0;
    }
}

void TrailElement::Reset()
{
    if (!mTrail || mFollowsParticles)
    {
        return;
    }
    // A ribbon still in use keeps its points and only becomes young again.
    if (mActive > 0)
    {
        mRibbons[0]->mAge = 0;
        return;
    }
    mIsLaid = mHasBegun = false;
    if (TrailRibbon *ribbon = StartRibbon())
    {
        AddPoint(*ribbon, {mPosition, GetSide()});
    }
}

void TrailElement::Place(const Vector3 &position, const Matrix3 *orientation, bool carry)
{
    // Before the first update the points move along even without carry, or a ribbon would stretch
    // from the place of creation to the new one. This needs the old mPosition, so it comes before
    // the assignment.
    for (u32 i = 0; (carry || !mHasBegun) && i < mActive; ++i)
    {
        for (RibbonPoint &point : mRibbons[i]->mPoints)
        {
            point.mPosition += position - mPosition;
        }
    }
    mPosition = position;
    mOrientation = orientation ? *orientation : mOrientation;
}

bool TrailElement::PickSourcePosition(RandomState &random, f32, Vector3 &outPosition)
{
    if (mActive == 0)
    {
        return false;
    }
    const TrailRibbon &ribbon = *mRibbons[StepRandom(random) % mActive];
    const u32 count = ribbon.mPoints.GetCount();
    if (count < 2)
    {
        outPosition = count ? GetSeenPlace(ribbon, 0) : mPosition;
        return count > 0;
    }
    const u32 segment = (StepRandom(random) >> 8) % (count - 1);
    outPosition =
        LerpVector3(GetSeenPlace(ribbon, segment), GetSeenPlace(ribbon, segment + 1), RandomUnitFloat(random));
    return true;
}

u64 TrailElement::GetSortKey(u32 index) const
{
    return ComputeSortKey(mPosition, mTrail ? mTrail->mTexture.mBlendMode : BlendMode::Alpha, false, index);
}

f32 TrailElement::GetLongestLife() const
{
    return mTrail ? std::max(mTrail->mSettings[TrailTemplate::Lifetime], mTrail->mSettings[TrailTemplate::Fading]) : 0;
}

bool TrailElement::IsLit() const
{
    return mTrail && (mTrail->GetFlags() & TrailTemplate::Lit);
}

// Behind particles

ParticleFollower *TrailElement::FollowParticles()
{
    if (!mTrail || mFollowsParticles)
    {
        return nullptr;
    }
    // Drops the ribbon that the constructor began, because ribbon 0 must belong to particle 0. The
    // call therefore has to come before the first birth.
    mFollowsParticles = true;
    mActive = 0;
    return this;
}

void TrailElement::OnParticleBorn(const Particle &particle)
{
    // The new ribbon goes behind the active ones, which fits a particle that is added at the end.
    if (TrailRibbon *ribbon = StartRibbon())
    {
        AddPoint(*ribbon, {particle.mPosition, {}});
    }
}

void TrailElement::OnParticleGone(u32 index)
{
    if (index < mActive)
    {
        RemoveRibbon(index);
    }
}

void TrailElement::OnParticlesMoved(Span<const Particle> particles)
{
    for (u32 i = 0; i < std::min(particles.mCount, mActive); ++i)
    {
        AddPoint(*mRibbons[i], {particles.mData[i].mPosition, {}});
        BuildStrip(*mRibbons[i]);
    }
}
}
