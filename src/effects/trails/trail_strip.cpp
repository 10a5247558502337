// Draws a trail as a strip of quads, from its oldest point to its source.

#include "core/maths/noise.h"
#include "effects/data/trail_template.h"
#include "effects/runtime/effect_frame.h"
#include "effects/runtime/effect_instance.h"
#include "effects/trails/trail_element.h"
#include "render/particles/particle_drawing.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
/// Both edges of the ribbon at one of its points.
struct StripEdge
{
    ParticleVertex mVertices[2];
};
}

// Takes magnitudes, because a negative sample moves a point just as far as a positive one. A curve
// without samples gives 0.
static f32 GetMost(const FloatCurve &curve)
{
    f32 most = 0;
    for (const f32 sample : curve.mSamples)
    {
        most = std::max(most, std::fabs(sample));
    }
    return most;
}

// The parts are added up, since width, turbulence, drift and displacement may all point the same
// way. With a greatest width of 2 and a drift of 3 along an axis of length 1, the result is 5.
// Parts whose flag is off add nothing, whatever their curves hold.
f32 TrailElement::GetExtent() const
{
    if (!mTrail)
    {
        return 0;
    }
    const u32 flags = mTrail->GetFlags();
    f32 displacement = 0;
    for (const Vector3 &sample : mTrail->mTrack.mSamples)
    {
        displacement = std::max(displacement, Length3(sample));
    }
    return GetMost(mTrail->mWidthCurve) + (flags & TrailTemplate::IsTurbulent ? GetMost(mTrail->mTurbulenceCurve) : 0) +
           (flags & TrailTemplate::Drifts ? GetMost(mTrail->mDriftCurve) * Length3(mTrail->mAxis) : 0) +
           (flags & TrailTemplate::IsDisplaced ? displacement : 0);
}

// Puts a cube of the extent around the source and, for a beam, around its far end too. For other
// trails both places are the same, so the second pass changes nothing.
void TrailElement::GrowBounds(Bounds &box, f32) const
{
    if (!mTrail)
    {
        return;
    }
    const u32 flags = mTrail->GetFlags();
    const f32 length = mTrail->mSettings[TrailTemplate::Length];
    const bool isBeam = flags & TrailTemplate::IsBeam;
    // However slowly its source goes, so much of the way hangs behind.
    const bool keepsLength = (flags & TrailTemplate::ByDistance) && !isBeam && !mFollowsParticles;
    // The direction of the hanging part is not known here, so its length goes into the cube on all
    // sides: an extent of 1 and a length of 10 reach 11 each way. A negative length must not
    // shrink the box.
    const f32 extent = GetExtent() + (keepsLength ? std::max(length, 0.0f) : 0);
    const Vector3 around = {extent, extent, extent};
    const Vector3 end = mPosition + mOrientation.GetForward() * (isBeam ? length : 0);
    for (const Vector3 &place : {mPosition, end})
    {
        box.IncludePoint(place - around);
        box.IncludePoint(place + around);
    }
}

/// Returns the number of steps between points over which the curves run.
f32 TrailElement::GetCurveLength(const TrailRibbon &ribbon) const
{
    // A picture that fills the trail is stretched over the points there are: 5 points with a
    // spacing of 0.5 make 3.5 steps. Otherwise the length is fixed and a young trail shows just
    // the first part of its curves.
    return mTrail->GetFlags() & TrailTemplate::FillsPicture ? f32(ribbon.mPoints.GetCount()) - 2 + ribbon.mSpacing
                                                            : f32(ribbon.mSteps);
}

/// Returns the point's position along the trail: 0 at the source, 1 at the end.
f32 TrailElement::GetPart(const TrailRibbon &ribbon, u32 point) const
{
    const u32 flags = mTrail->GetFlags(), count = ribbon.mPoints.GetCount();
    // The last point is the source. This test comes first, so that the source stays at 0 even
    // where the other points share the ribbon's age. The count must not be 0, or the subtraction
    // wraps round.
    if (point == count - 1)
    {
        return 0;
    }
    if ((flags & TrailTemplate::HasOneAge) && !(flags & TrailTemplate::FillsPicture))
    {
        return ribbon.mAge;
    }
    // The step next to the source is a partial one, mSpacing long; the others count as 1. With 6
    // points, a spacing of 0.25 and a length of 3, point 2 is 2.25 steps away, which gives 0.75,
    // while point 0 at 4.25 steps is held at 1. The lower limit of the divisor covers two points
    // with no spacing, whose length is 0.
    const f32 steps = f32(count) - 2 - f32(point) + ribbon.mSpacing;
    return std::clamp(steps / std::max(GetCurveLength(ribbon), 0.0001f), 0.0f, 1.0f);
}

/// Returns where the point is drawn. The trail's end moves smoothly from point to point, as its head does.
Vector3 TrailElement::GetSeenPlace(const TrailRibbon &ribbon, u32 point) const
{
    const DynamicArray<RibbonPoint> &points = ribbon.mPoints;
    const f32 count = f32(points.GetCount());
    // The trail's end as a fractional index. 6 points, a spacing of 0.25 and 3 steps give 1.25, a
    // quarter of the way from point 1 to point 2.
    const f32 end = std::clamp(count - 2 + ribbon.mSpacing - GetCurveLength(ribbon), 0.0f, count - 1);
    // Points older than the end all gather at it: in that example points 0 and 1 are both drawn at
    // 1.25, and point 2 stays where it is. Their quads have no area, so the vertex count need not
    // change. A part above 0 means that the end lies before the last point, so reading before + 1
    // stays within the array.
    const u32 before = std::max(point, u32(end));
    const f32 part = end > f32(point) ? end - f32(before) : 0;
    const Vector3 place =
        part > 0 ? LerpVector3(points[before].mPosition, points[before + 1].mPosition, part) : points[before].mPosition;
    // Displacement follows the interpolation, so the noise is taken at the smoothly moving place
    // and not at the stored points.
    return GetDisplaced(place, GetPart(ribbon, point));
}

/// Returns the position after drift and turbulence. part: along the trail, 0 to 1.
Vector3 TrailElement::GetDisplaced(const Vector3 &position, f32 part) const
{
    const u32 flags = mTrail->GetFlags();
    Vector3 place = position;
    if (flags & TrailTemplate::Drifts)
    {
        place += mTrail->mAxis * EvaluateSampledCurve(mTrail->mDriftCurve, part);
    }
    if (flags & TrailTemplate::IsTurbulent)
    {
        const f32 *scale = mTrail->mValues;
        // The noise is looked up at the position before drift, so the drift curve does not alter
        // the turbulence. Both horizontal axes share one scale.
        const Vector3 noise = VectorNoise({position.x * scale[0], position.y * scale[1], position.z * scale[0]},
                                          gEffectFrame.mTime * scale[2]);
        place += noise * EvaluateSampledCurve(mTrail->mTurbulenceCurve, part);
    }
    return place;
}

static f32 GetFadeBetween(f32 distance, f32 gone, f32 whole)
{
    // Works in either direction: for a distance of 90, gone at 100 and whole at 80, it gives -10 /
    // -20 = 0.5. Equal limits would divide by zero. They give 0, a hard edge, because
    // GetDistanceFade calls this just for distances on the fading side.
    return gone == whole ? 0 : std::clamp((distance - gone) / (whole - gone), 0.0f, 1.0f);
}

static f32 GetDistanceFade(const TrailTemplate &trail, f32 distance)
{
    const f32 *settings = trail.mSettings;
    f32 fade = 1;
    if ((trail.GetFlags() & TrailTemplate::FadesNear) && distance < settings[TrailTemplate::NearFadeEnd])
    {
        fade = GetFadeBetween(distance, settings[TrailTemplate::NearFadeStart], settings[TrailTemplate::NearFadeEnd]);
    }
    if ((trail.GetFlags() & TrailTemplate::FadesFar) && distance > settings[TrailTemplate::FarFadeStart])
    {
        fade *= GetFadeBetween(distance, settings[TrailTemplate::FarFadeEnd], settings[TrailTemplate::FarFadeStart]);
    }
    return fade;
}

static f32 GetHalfWidth(const TrailTemplate &trail, f32 part, f32 age)
{
    const u32 flags = trail.GetFlags();
    // With one age for the whole ribbon the width is the same at all points, the source included,
    // although GetPart returns 0 there.
    f32 width = 0.5f * EvaluateSampledCurve(trail.mWidthCurve, flags & TrailTemplate::HasOneAge ? age : part);
    if (flags & TrailTemplate::HasPattern)
    {
        const f32 speed = trail.mSettings[TrailTemplate::PatternSpeed];
        // The first term adds the magnitude of the speed, which keeps the sum from going negative
        // while the age runs from 0 to 1; std::fmod would pass a negative sign on to the curve. A
        // speed of -2 at age 0.25 gives (-1 + 0.25) * -2 = 1.5, hence 0.5 on the curve before
        // repeats.
        const f32 place = (std::copysign(speed != 0 ? 1.0f : 0.0f, speed) + age) * speed +
                          trail.mSettings[TrailTemplate::PatternRepeat] * part;
        width *= EvaluateSampledCurve(trail.mPatternCurve, std::fmod(place, 1.0f));
    }
    return width;
}

/// Across the ribbon, as the camera sees it. alpha: less where one looks along it.
static Vector3 GetSideToCamera(const TrailTemplate &trail, const Vector3 &along, const Vector3 &toCamera, f32 &alpha)
{
    const Vector3 step = Normalised(along), way = Normalised(toCamera);
    const f32 nearness = std::fabs(Dot3(step, way));
    if ((trail.GetFlags() & TrailTemplate::HidesEndOn) && nearness > 0.999f)
    {
        // Fades from full at a nearness of 0.999 to nothing at 1, so the ribbon does not pop:
        // 0.9995 leaves half. Rounding can push the nearness past 1, hence the lower limit.
        alpha *= std::max((1 - nearness) * 1000, 0.0f);
    }
    // Nearly parallel vectors have a cross product too short to give a steady direction. A zero
    // side closes the ribbon at this point instead.
    return nearness < 0.999999f ? Normalised(Cross3(step, way)) : Vector3{};
}

static ParticleFog GetTrailFog(BlendMode blend)
{
    return blend == BlendMode::Additive || blend == BlendMode::Add ? ParticleFog::Dims : ParticleFog::Colours;
}

// Writes (count - 1) * 6 vertices for one view, oldest quad first. BuildStrip has to have reserved
// that many.
void TrailElement::WriteStrip(ParticleVertex *vertices, const TrailRibbon &ribbon, const EffectView &view) const
{
    const TrailTemplate &trail = *mTrail;
    const u32 flags = trail.GetFlags(), count = ribbon.mPoints.GetCount();
    // Points in the far bucket are relative to the camera, so they need the position of the view
    // being written.
    const Vector3 origin = mOwner.mBucket == EffectBucket::Far ? view.mPosition : Vector3{};
    const FrameChoice frames =
        ChooseTextureFrames(trail.mTexture, ribbon.mAge, trail.mSettings[TrailTemplate::Fading], 0);
    const Vector3 tint = flags & TrailTemplate::Lit ? mOwner.mProbeColour : Vector3{1, 1, 1};
    const auto getPlace = [&](u32 point) { return GetSeenPlace(ribbon, point) + origin; };

    StripEdge last;
    for (u32 i = 0; i < count; ++i)
    {
        const f32 part = GetPart(ribbon, i);
        const Vector3 place = getPlace(i), toCamera = view.mPosition - place;
        const Vector4 colour = EvaluateSampledCurve(trail.mColourTrack, part);
        f32 alpha =
            colour.w * EvaluateSampledCurve(trail.mAlphaCurve, ribbon.mAge) * GetDistanceFade(trail, Length3(toCamera));
        Vector3 side = ribbon.mPoints[i].mSide;
        if (flags & TrailTemplate::FacesCamera)
        {
            // The direction runs from the previous point to the next, which turns the ribbon
            // evenly at bends. The first and last points use themselves in place of the neighbour
            // they lack.
            const Vector3 along = getPlace(std::min(i + 1, count - 1)) - getPlace(i > 0 ? i - 1 : 0);
            side = GetSideToCamera(trail, along, toCamera, alpha);
        }
        side *= GetHalfWidth(trail, part, ribbon.mAge);
        StripEdge edge;
        for (u32 end = 0; end < 2; ++end)
        {
            const auto getTexture = [&](const TextureFrame &frame)
            {
                return Vector2{frame.mLeft + part * (frame.mRight - frame.mLeft) + trail.mValues[4] * ribbon.mAge,
                               end ? frame.mBottom : frame.mTop};
            };
            // Edge 0 lies on the negative side and takes the top of the picture, edge 1 the
            // bottom. Opacity is applied after the clamp, so it still dims a ribbon whose alpha
            // exceeds 1.
            edge.mVertices[end] = {.mPosition = end ? place + side : place - side,
                                   .mFrameWeight = trail.mTexture.mCrossfades ? frames.mWeight : 1,
                                   .mColour = {colour.x * tint.x,
                                               colour.y * tint.y,
                                               colour.z * tint.z,
                                               std::clamp(alpha, 0.0f, 1.0f) * mOpacity},
                                   .mTexture = getTexture(frames.mCurrent),
                                   .mNextTexture = getTexture(frames.mNext),
                                   .mFog = f32(GetTrailFog(trail.mTexture.mBlendMode))};
        }
        // The first point has no predecessor and just fills `last`, so n points make n - 1 quads.
        if (i > 0)
        {
            // Two triangles that share the diagonal from the old edge's vertex 0 to the new edge's
            // vertex 1.
            for (const ParticleVertex *vertex : {&last.mVertices[0],
                                                 &last.mVertices[1],
                                                 &edge.mVertices[1],
                                                 &last.mVertices[0],
                                                 &edge.mVertices[1],
                                                 &edge.mVertices[0]})
            {
                *vertices++ = *vertex;
            }
        }
        last = edge;
    }
}

void TrailElement::BuildStrip(TrailRibbon &ribbon) const
{
    const u32 count = ribbon.mPoints.GetCount();
    // Set before the early returns, so that a ribbon too short or without room in the buffer is
    // left with nothing to draw this frame.
    ribbon.mVertexCount = 0;
    ribbon.mFrame = gEffectFrame.mNumber;
    if (count < 2)
    {
        return;
    }
    const u32 needed = (count - 1) * 6;
    // One block holds a copy for each visible view, since sides and fades depend on the camera. 5
    // points need 24 vertices; with views 0 and 2 visible 48 are reserved, and view 2 starts 24
    // after view 0. mVertexCount stays the count for one view.
    ParticleVertex *vertices =
        ReserveParticleVertices(needed * u32(__builtin_popcount(mOwner.mVisibleViews)), ribbon.mFirstVertex);
    if (!vertices)
    {
        return;
    }
    ribbon.mVertexCount = needed;
    for (u32 i = 0; i < gEffectFrame.mViewCount; ++i)
    {
        if (mOwner.mVisibleViews & 1u << i)
        {
            WriteStrip(vertices, ribbon, gEffectFrame.mViews[i]);
            vertices += needed;
        }
    }
}
}
