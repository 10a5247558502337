#include "core/maths/noise.h"
#include "core/maths/spline.h"
#include "effects/data/emitter_template.h"
#include "effects/data/particle_template.h"
#include "effects/particles/particle_emitter.h"
#include "effects/runtime/effect_frame.h"
#include "effects/runtime/effect_instance.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kDragStep = 1.0f / 30; // seconds, what drag is given for

f32 DragFactor(f32 drag, f32 seconds)
{
    const f32 kept = std::max(1 - drag * kDragStep, 0.0f);
    const f32 steps = seconds / kDragStep;
    const f32 divisor = steps + kept - steps * kept;
    return divisor > 0 ? kept / divisor : 0;
}

void ParticleEmitter::BounceParticle(Particle &particle, f32 seconds) const
{
    const Vector3 &normal = mOwner.mPlaneNormal;
    const f32 height = Dot3(particle.mPosition - mOwner.mPlanePoint, normal);
    if (height >= 0)
    {
        return;
    }
    particle.mPosition -= normal * (2 * height);
    const f32 inwards = Dot3(particle.mVelocity, normal);
    if (inwards < 0)
    {
        particle.mVelocity -= normal * ((1 + mEmitter->mBounce) * inwards);
    }
    const f32 friction = std::min(mEmitter->mFriction * seconds, 1.0f);
    particle.mVelocity -= (particle.mVelocity - normal * Dot3(particle.mVelocity, normal)) * friction;
}

void ParticleEmitter::PushParticle(Particle &particle, f32 seconds) const
{
    const u32 flags = mEmitter->mFlags;
    Vector3 &velocity = particle.mVelocity;
    if (flags & EmitterTemplate::Attracts)
    {
        const Vector3 way = Normalised(mOwner.mPosition - particle.mPosition);
        velocity += way * (seconds * EvaluateSampledCurve(mEmitter->mAccelerationCurve, particle.mAge));
    }
    else if (flags & EmitterTemplate::Accelerates)
    {
        velocity +=
            mEmitter->mAcceleration * (seconds * EvaluateSampledCurve(mEmitter->mAccelerationCurve, particle.mAge));
    }
    if (flags & EmitterTemplate::Turbulent)
    {
        velocity += VectorNoise(particle.mPosition * mEmitter->mTurbulenceFrequency, gEffectFrame.mTime) *
                    (seconds * EvaluateSampledCurve(mEmitter->mTurbulenceCurve, particle.mAge));
    }
    const Vector3 wind = flags & EmitterTemplate::FeelsWind ? gEffectFrame.mWind * mEmitter->mWindFactor : Vector3{};
    if (flags & EmitterTemplate::DragBySize)
    {
        const f32 scale = mParticle->mFlags & ParticleTemplate::ScalesWithEffect ? mOwner.mScales.mSize : 1;
        const f32 size = EvaluateSampledCurve(mParticle->mSizeCurve, particle.mAge) * scale;
        velocity = (velocity - wind) * DragFactor(size * mEmitter->mDrag, seconds) + wind;
    }
    else if (!(flags & EmitterTemplate::Drag))
    {
        velocity += wind * seconds;
    }
}

/// Nothing else moves these particles. They die when they reach the end of the path.
void ParticleEmitter::MoveAlongPath(u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        Particle &particle = mParticles[i];
        const f32 speed = Length3(particle.mVelocity);
        const f32 distance = particle.mAge * mParticle->GetLifetime(particle.mSeed) * speed;
        const Vector3 place = GetSplinePoint(*mOwner.mPath, distance);
        const Vector3 way = place - particle.mPosition;
        if (place == particle.mPosition)
        {
            particle.mAge = 1;
        }
        else
        {
            particle.mVelocity = Normalised(way) * speed;
        }
        particle.mPosition = place;
    }
}

void ParticleEmitter::MoveParticles(u32 count, f32 seconds)
{
    if (mParticle->mFlags & ParticleTemplate::Stays)
    {
        return;
    }
    if (mOwner.mPath)
    {
        if (seconds > 0)
        {
            MoveAlongPath(count);
        }
        return;
    }
    const u32 flags = mEmitter->mFlags;
    const bool bounces = mOwner.mHasPlane && (flags & EmitterTemplate::Bounces);
    const bool hasDrag = (flags & EmitterTemplate::Drag) && !(flags & EmitterTemplate::DragBySize);
    const f32 drag = hasDrag ? DragFactor(mEmitter->mDrag, seconds) : 1;
    const Vector3 wind =
        hasDrag && (flags & EmitterTemplate::FeelsWind) ? gEffectFrame.mWind * mEmitter->mWindFactor : Vector3{};
    for (u32 i = 0; i < count; ++i)
    {
        Particle &particle = mParticles[i];
        particle.mPosition += particle.mVelocity * seconds;
        if (bounces)
        {
            BounceParticle(particle, seconds);
        }
        PushParticle(particle, seconds);
        particle.mVelocity = (particle.mVelocity - wind) * drag + wind;
    }
}
}
