// How far the particles of an emitter can come, from its data alone.

#include "effects/data/emitter_template.h"
#include "effects/data/particle_template.h"
#include "effects/particles/particle_emitter.h"
#include "effects/runtime/effect_instance.h"
#include "effects/world/affectors.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kFaintest = 10.0f / 255; // an alpha that nobody sees
static constexpr f32 kFarthest = 1e5f;        // metres; no level is larger

/// Returns how far drag lets a particle fly, in seconds of flight at its first speed. Without drag, that is longer than
/// any life. A constant push brings a particle to its final speed in the same time.
static f32 GetDragTime(const EmitterTemplate &emitter, const ParticleTemplate &particle, f32 scale)
{
    const bool bySize = emitter.mFlags & EmitterTemplate::DragBySize;
    const f32 drag = bySize                                   ? CurveMinUpTo(particle.mSizeCurve, 1) * scale
                     : emitter.mFlags & EmitterTemplate::Drag ? 1
                                                              : 0;
    const f32 lost = std::min(emitter.mDrag * drag / 30, 1.0f);
    constexpr f32 kLongFrame = 1.0f / 15; // the first one is flown without drag
    return lost > 0 ? kLongFrame + (1 - lost) / (30 * lost) : 1e9f;
}

static f32 GetGreatestRoll(const Vector3Track &track)
{
    f32 most = 0;
    for (const Vector3 &sample : track.mSamples)
    {
        most = std::max(most, __builtin_fabsf(sample.z));
    }
    return most;
}

static void Widen(Bounds &box, f32 margin)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        box[axis].mMin -= margin;
        box[axis].mMax += margin;
    }
}

/// Adds the smaller ends of both boxes, and the greater ones.
static void AddBox(Bounds &box, const Bounds &reach)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        box[axis].mMin += reach[axis].mMin;
        box[axis].mMax += reach[axis].mMax;
    }
}

static void AddWay(Bounds &box, const Vector3 &way)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        (way[axis] < 0 ? box[axis].mMin : box[axis].mMax) += way[axis];
    }
}

/// Returns the box that particles can reach by their launch alone, around the emitter's +z axis and by the widest
/// angles.
static Bounds GetLaunchBox(const EmitterTemplate &emitter, f32 part, f32 distance)
{
    const Vector2 spread = TrackMaxAbsXY(emitter.mDirectionSpreadTrack, part);
    const Vector2 base = TrackMaxAbsXY(emitter.mDirectionTrack, part);
    f32 x = std::min(base.x + spread.x, 1.0f), y = std::min(base.y + spread.y, 1.0f);
    const f32 widest = std::max(x, y);
    const f32 back = widest > 0.5f ? std::cos(widest * kPi) * distance : 0;
    x = std::min(x, 0.5f);
    y = std::min(y, 0.5f);
    f32 across = std::sin(y * kPi) * distance, down = std::sin(x * kPi) * distance;
    if (GetGreatestRoll(emitter.mDirectionSpreadTrack) + GetGreatestRoll(emitter.mDirectionTrack) > 0)
    {
        across = down = std::min(std::hypot(across, down), distance); // turned about the way forward
    }
    return {{-across, across}, {-down, down}, {std::min(back, 0.0f), distance}};
}

/// Seconds after which nothing is seen of a particle any more.
static f32 GetVisibleLife(const ParticleTemplate &particle)
{
    return particle.GetLongestLife() *
           std::min(CurveLastPositive(particle.mSizeCurve), TrackLastAlphaAbove(particle.mColourTrack, kFaintest));
}

/// Returns the box that particles can reach, relative to the position where they are born.
Bounds ParticleEmitter::GetFlightBounds(f32 part) const
{
    const u32 flags = mEmitter->mFlags;
    const EffectScales &scales = mOwner.mScales;
    const f32 life = mFollower ? mParticle->GetLongestLife() : GetVisibleLife(*mParticle);
    const bool scalesSize = mParticle->mFlags & ParticleTemplate::ScalesWithEffect;
    const f32 dragTime = GetDragTime(*mEmitter, *mParticle, scalesSize ? std::min(scales.mSize, 1.0f) : 1);
    const f32 speed = CurveMaxUpTo(mEmitter->mSpeedCurve, part) *
                      (flags & EmitterTemplate::ScalesSpeed ? __builtin_fabsf(scales.mSpeed) : 1);
    const f32 distance = std::min(speed * std::min(life, dragTime), kFarthest);
    Bounds reach = TransformBoxBounds(GetLaunchBox(*mEmitter, part, distance), mOrientation, false);

    // Metres for each metre per second squared.
    const f32 push = std::min(std::min(0.5f * life * (life + 1.0f / 15), dragTime * life), kFarthest);
    const f32 most = std::max(CurveMaxUpTo(mEmitter->mAccelerationCurve, 1), 0.0f);
    const f32 least = std::min(CurveMinUpTo(mEmitter->mAccelerationCurve, 1), 0.0f);
    if (flags & EmitterTemplate::Attracts)
    {
        Widen(reach, std::max(most, -least) * push);
    }
    else if (flags & EmitterTemplate::Accelerates)
    {
        AddWay(reach, mEmitter->mAcceleration * (most * push));
        AddWay(reach, mEmitter->mAcceleration * (least * push));
    }
    if (flags & EmitterTemplate::Turbulent)
    {
        Widen(reach, 0.5f * CurveMaxUpTo(mEmitter->mTurbulenceCurve, 1) * push);
    }
    if (flags & EmitterTemplate::FeelsWind)
    {
        const f32 factor = __builtin_fabsf(mEmitter->mWindFactor) * std::max(life, push);
        const Bounds &wind = GetAffectorState().mWindRange;
        AddBox(reach,
               {{wind.x.mMin * factor, wind.x.mMax * factor},
                {wind.y.mMin * factor, wind.y.mMax * factor},
                {wind.z.mMin * factor, wind.z.mMax * factor}});
    }
    return reach;
}

/// Returns the box in which particles are born: around the emitter, or around the particles of another one.
Bounds ParticleEmitter::GetBirthBounds(f32 seconds) const
{
    Bounds box;
    const DynamicArray<ElementInstance *> &elements = mOwner.GetElements();
    if (u32(mEmitter->mSourceElement) < elements.GetCount() && elements[u32(mEmitter->mSourceElement)] &&
        !mIsAskedForBounds)
    {
        mIsAskedForBounds = true; // they may come from each other
        elements[u32(mEmitter->mSourceElement)]->GrowBounds(box, seconds);
        mIsAskedForBounds = false;
    }
    if (box.x.mMin > box.x.mMax)
    {
        box = {};
        box.IncludePoint(mPosition);
    }
    const Bounds shape = GetShapeBounds(mShape);
    AddBox(box, mShape.mFlags & SpawnShape::Turns ? TransformBoxBounds(shape, mOrientation, false) : shape);
    return box;
}

void ParticleEmitter::GrowBounds(Bounds &box, f32 seconds) const
{
    if (!mParticle || !(mEmitter->mDuration > 0))
    {
        return;
    }
    const bool isBurst = mEmitter->mFlags & EmitterTemplate::Burst;
    Bounds reach = GetBirthBounds(seconds);
    if (!(mEmitter->mFlags & EmitterTemplate::StaysInShape) && !(mParticle->mFlags & ParticleTemplate::Stays))
    {
        AddBox(reach, GetFlightBounds(isBurst ? 0 : std::min(seconds / mEmitter->mDuration, 1.0f)));
    }
    const bool scales = mParticle->mFlags & ParticleTemplate::ScalesWithEffect;
    Widen(reach, GetExtent() * (scales ? __builtin_fabsf(mOwner.mScales.mSize) : 1));
    for (u32 axis = 0; axis < 3; ++axis)
    {
        reach[axis].mMin = std::max(reach[axis].mMin, mPosition[axis] - kFarthest);
        reach[axis].mMax = std::min(reach[axis].mMax, mPosition[axis] + kFarthest);
    }
    box.IncludeBounds(reach);
}
}
