#include "effects/data/emitter_template.h"
#include "effects/data/particle_template.h"
#include "effects/particles/birth_sounds.h"
#include "effects/particles/particle_emitter.h"
#include "effects/runtime/effect_instance.h"

#include <algorithm>

namespace Kovra
{
/// Data may ask for any number of particles in an instant; the rest of them is dropped.
static u32 LimitCount(f32 count)
{
    return count > 0 ? u32(std::min(count, f32(kMaxParticles))) : 0;
}

/// Returns the factor for rate and count.
f32 ParticleEmitter::GetShapeMeasure() const
{
    return mEmitter->mFlags & EmitterTemplate::ByArea     ? GetShapeArea(mShape)
           : mEmitter->mFlags & EmitterTemplate::ByVolume ? GetShapeVolume(mShape)
                                                          : 1;
}

void ParticleEmitter::EmitParticles(f32 seconds)
{
    if (mEmitter->mFlags & EmitterTemplate::Burst)
    {
        const u32 wanted = std::min(mEmitter->mBurstCount, kMaxParticles);
        for (u32 i = mParticles.GetCount(); !mIsBurstDone && i < wanted; ++i)
        {
            SpawnParticle(seconds, seconds, true);
        }
        mIsBurstDone = true;
        return;
    }
    const f32 rate = EvaluateSampledCurve(mEmitter->mRateCurve, mAge) * GetShapeMeasure() * mOwner.mScales.mRate;
    if (!(rate > 0))
    {
        return;
    }
    mOwed += rate * seconds;
    const u32 due = LimitCount(mOwed);
    mOwed = due < kMaxParticles ? mOwed - f32(due) : 0;
    for (u32 i = due; i-- > 0;)
    {
        SpawnParticle(std::min((mOwed + f32(i)) / rate, seconds), seconds, true);
    }
}

/// Spawns as many particles as the emitter does in `span` seconds, the last of them `offset` seconds ago.
void ParticleEmitter::PrewarmSpan(f32 span, f32 offset)
{
    const f32 rate = EvaluateSampledCurve(mEmitter->mRateCurve, mAge) * GetShapeMeasure() * mOwner.mScales.mRate;
    const u32 count = LimitCount(rate * span);
    for (u32 i = count; i-- > 0;)
    {
        SpawnParticle(f32(i) / rate + offset, 0, false);
    }
}

void ParticleEmitter::Prewarm(f32 seconds)
{
    if (!mParticle || !mIsEmitting)
    {
        return;
    }
    const f32 life = mParticle->GetLongestLife();
    const f32 pass = mEmitter->mDuration;
    if (!(seconds > pass))
    {
        return PrewarmSpan(life, 0);
    }
    // Between two passes the emitter rests.
    const u32 passes = LimitCount(life / seconds) + 1;
    for (u32 i = std::min(passes, 64u); i-- > 0;)
    {
        PrewarmSpan(std::min(pass, life), f32(i) * seconds);
    }
}

/// `emitterAge`: when it was born. `age`: seconds since then.
Vector3 ParticleEmitter::ComputeLaunchVelocity(f32 emitterAge, f32 age)
{
    const Vector3 base = EvaluateSampledCurve(mEmitter->mDirectionTrack, emitterAge);
    const Vector3 spread = EvaluateSampledCurve(mEmitter->mDirectionSpreadTrack, emitterAge);
    const f32 lack = RandomUnitFloat(mRandom) * EvaluateSampledCurve(mEmitter->mSpeedSpreadCurve, emitterAge);
    f32 speed = EvaluateSampledCurve(mEmitter->mSpeedCurve, emitterAge) * (1 - lack);
    if (mEmitter->mDrag > 0 && (mEmitter->mFlags & (EmitterTemplate::Drag | EmitterTemplate::DragBySize)))
    {
        const f32 scale = mEmitter->mFlags & EmitterTemplate::Drag ? 1 : EvaluateSampledCurve(mParticle->mSizeCurve, 0);
        speed *= DragFactor(mEmitter->mDrag * scale, age);
    }
    if (mEmitter->mFlags & EmitterTemplate::ScalesSpeed)
    {
        speed *= mOwner.mScales.mSpeed;
    }
    Vector3 angles;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        angles[axis] = RandomFloatInRange(mRandom, -kPi, kPi) * spread[axis] + base[axis] * kPi;
    }
    // The turn about the way forward comes last: with it, a spread about one axis becomes a round cone.
    const Matrix3 turn = MatrixFromEulerAngles({0, 0, angles.z}) * MatrixFromEulerAngles({angles.x, angles.y, 0});
    return ToWorld(mOrientation, turn.GetForward() * speed);
}

void ParticleEmitter::SpawnParticle(f32 age, f32 frameSeconds, bool hasSound)
{
    const f32 emitterAge = std::clamp(mAge - age / mEmitter->mDuration, 0.0f, 1.0f);
    const u32 limit = LimitCount(f32(mEmitter->mBurstCount) * GetShapeMeasure() + 0.5f);
    if (mOwner.mState != EffectState::Running || mParticles.GetCount() >= limit ||
        RandomUnitFloat(mRandom) > EvaluateSampledCurve(mEmitter->mChanceCurve, mAge) ||
        !mParticles.ReserveArray(limit))
    {
        return;
    }
    const Vector3 ownerVelocity = frameSeconds > 0 ? mOwner.mMoveDelta / frameSeconds : Vector3{};
    Particle particle = {.mPosition = mPosition};
    const DynamicArray<ElementInstance *> &elements = mOwner.GetElements();
    if (u32(mEmitter->mSourceElement) < elements.GetCount())
    {
        ElementInstance *source = elements[u32(mEmitter->mSourceElement)];
        if (!source || source == this || !source->PickSourcePosition(mRandom, age, particle.mPosition))
        {
            return;
        }
    }
    if (!(mEmitter->mFlags & EmitterTemplate::CarriesParticles))
    {
        particle.mPosition -= ownerVelocity * age;
    }
    const Vector3 place = GetShapePoint(mShape, mRandom);
    particle.mPosition += mShape.mFlags & SpawnShape::Turns ? ToWorld(mOrientation, place) : place;
    if (mParticle->mBirthSound && hasSound)
    {
        QueueBirthSound({mParticle->mBirthSound, particle.mPosition});
    }
    particle.mVelocity = ComputeLaunchVelocity(emitterAge, age);
    if (mEmitter->mFlags & EmitterTemplate::InheritsVelocity)
    {
        particle.mVelocity += mEmitter->mInheritVelocity * ownerVelocity;
    }
    particle.mSeed = RandomUnitFloat(mRandom);
    const f32 lifetime = mParticle->GetLifetime(particle.mSeed);
    particle.mAge = lifetime > 0 ? std::min(age / lifetime, 1.0f) : 0;
    if (mFollower)
    {
        mFollower->OnParticleBorn(particle);
    }
    if (!(mParticle->mFlags & ParticleTemplate::Stays))
    {
        particle.mPosition += particle.mVelocity * age;
    }
    if (mEmitter->mFlags & EmitterTemplate::Accelerates)
    {
        // Acceleration since the particle's birth makes its flight the same at any frame rate.
        const f32 strength = EvaluateSampledCurve(mEmitter->mAccelerationCurve, 0);
        particle.mPosition += mEmitter->mAcceleration * (strength * 0.5f * age * age);
        particle.mVelocity += mEmitter->mAcceleration * (strength * age);
    }
    mParticles.AppendToArray(particle);
}
}
