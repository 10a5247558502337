#include "effects/particles/particle_emitter.h"

#include "effects/data/effect_stores.h"
#include "effects/data/effect_template.h"
#include "effects/data/emitter_template.h"
#include "effects/data/particle_template.h"
#include "effects/particles/draw_buckets.h"
#include "effects/runtime/effect_frame.h"
#include "effects/runtime/effect_instance.h"
#include "render/lights/render_light.h"
#include "render/particles/particle_drawing.h"

#include <algorithm>

namespace Kovra
{
ParticleEmitter::ParticleEmitter(EffectInstance &owner, const Vector3 &position, const Matrix3 &orientation,
                                 NameHash emitter, const SpawnShape &shape, u32 seed)
    : ElementInstance(owner, position, orientation), mEmitter(FindEmitterTemplate(emitter)),
      mParticle(mEmitter ? FindParticleTemplate(mEmitter->mParticle) : nullptr), mShape(shape)
{
    mRandom.x ^= seed;
    for (u32 i = 0; i < 8; ++i)
    {
        StepRandom(mRandom); // neighbouring seeds begin alike
    }
    if (mEmitter)
    {
        mActivationTimer = mEmitter->mActivationDelay;
        mIsEmitting = true;
    }
}

void ParticleEmitter::Stop(bool immediate)
{
    if (immediate || (mEmitter && (mEmitter->mFlags & EmitterTemplate::StopsAtOnce)))
    {
        mParticles.TruncateArray(0);
        mVertexCount = 0;
        if (mFollower)
        {
            mFollower->OnParticlesCleared();
        }
    }
}

void ParticleEmitter::Reset()
{
    mIsBurstDone = false;
    mAge = 0;
}

void ParticleEmitter::Place(const Vector3 &position, const Matrix3 *orientation, bool carry)
{
    const u32 flags = mEmitter ? mEmitter->mFlags : 0;
    if (carry || (flags & EmitterTemplate::CarriesParticles))
    {
        const bool turns = orientation && (flags & EmitterTemplate::TurnsParticles);
        for (Particle &particle : mParticles)
        {
            const Vector3 local = particle.mPosition - mPosition;
            particle.mPosition = position + (turns ? ToWorld(*orientation, ToLocal(mOrientation, local)) : local);
            if (turns)
            {
                particle.mVelocity = ToWorld(*orientation, ToLocal(mOrientation, particle.mVelocity));
            }
        }
    }
    mPosition = position;
    if (orientation)
    {
        mOrientation = *orientation;
    }
}

void ParticleEmitter::SetElapsed(f32 seconds)
{
    if (mEmitter)
    {
        mAge = mEmitter->mDuration > 0 ? seconds / mEmitter->mDuration : 1;
    }
}

void ParticleEmitter::AddLights(DynamicArray<RenderLight *> &lights, u32 &ioCount)
{
    for (const Particle &particle : mParticles)
    {
        if (ioCount == lights.GetCount())
        {
            RenderLight *light = lights.GrowArray() ? AllocRenderLight() : nullptr;
            if (!light)
            {
                return;
            }
            lights.AppendToArray(light);
        }
        FillEffectLight(*lights[ioCount++], *mOwner.GetTemplate(), particle.mAge, particle.mPosition);
    }
}

bool ParticleEmitter::PickSourcePosition(RandomState &random, f32 seconds, Vector3 &outPosition)
{
    if (mParticles.IsEmpty())
    {
        return false;
    }
    const Particle &particle = mParticles[(StepRandom(random) >> 1) % mParticles.GetCount()];
    outPosition = particle.mPosition - particle.mVelocity * seconds;
    return true;
}

f32 ParticleEmitter::GetLongestLife() const
{
    return mParticle ? std::max(mParticle->GetLongestLife(), 0.001f) : 0;
}

f32 ParticleEmitter::GetInheritedReach() const
{
    return mParticle && (mEmitter->mFlags & EmitterTemplate::InheritsVelocity)
               ? __builtin_fabsf(mEmitter->mInheritVelocity) * mParticle->GetLongestLife()
               : 0;
}

f32 ParticleEmitter::GetExtent() const
{
    return mParticle ? CurveMaxUpTo(mParticle->mSizeCurve, 1) : 0;
}

bool ParticleEmitter::IsLit() const
{
    return mParticle && (mParticle->mFlags & ParticleTemplate::Lit);
}

u64 ParticleEmitter::GetSortKey(u32 index) const
{
    return mParticle
               ? ComputeSortKey(
                     mPosition, mParticle->mTexture.mBlendMode, mParticle->mFlags & ParticleTemplate::DrawnAhead, index)
               : 0;
}

/// Some emit only while a camera is at a certain distance, and take their time to begin and to end.
void ParticleEmitter::UpdateActivation(f32 seconds)
{
    const auto isInBand = [this](const EffectView &view)
    {
        const f32 distance = Length3(view.mPosition - mPosition);
        return view.mIsActive && distance > mEmitter->mActivationNear && distance < mEmitter->mActivationFar;
    };
    const EffectView *views = gEffectFrame.mViews;
    mActivationTimer += std::any_of(views, views + gEffectFrame.mViewCount, isInBand) ? seconds : -seconds;
    mIsEmitting = mIsEmitting ? mActivationTimer > 0 : mActivationTimer > mEmitter->mActivationDelay;
    mActivationTimer = std::max(std::min(mActivationTimer, mEmitter->mActivationDelay), 0.0f);
}

void ParticleEmitter::AgeParticles(f32 seconds)
{
    const bool wraps = (mParticle->mFlags & ParticleTemplate::Stays) && mOwner.mState != EffectState::Stopping;
    u32 kept = 0;
    for (const Particle &old : mParticles)
    {
        Particle particle = old;
        const f32 lifetime = mParticle->GetLifetime(particle.mSeed);
        particle.mAge += lifetime > 0 ? seconds / lifetime : 0;
        if (particle.mAge > 1 && wraps)
        {
            particle.mAge = 0;
        }
        if (particle.mAge <= 1)
        {
            mParticles[kept++] = particle;
        }
        else if (mFollower)
        {
            mFollower->OnParticleGone(kept);
        }
    }
    mParticles.TruncateArray(kept);
}

void ParticleEmitter::FreezeParticles()
{
    for (Particle &particle : mParticles)
    {
        particle.mAge = mAge;
    }
    mFreeze = FreezeState::Frozen;
}

void ParticleEmitter::Update(bool isVisible)
{
    mVertexCount = 0;
    if (!mParticle || mEmitter->mDuration == 0)
    {
        return;
    }
    const f32 frame = gEffectFrame.mSeconds;
    const f32 seconds = mEmitter->mFlags & EmitterTemplate::HasTimeScale ? frame * mEmitter->mTimeScale : frame;
    mAge += seconds / mEmitter->mDuration;
    if (mEmitter->mFlags & EmitterTemplate::ActsByDistance)
    {
        UpdateActivation(frame);
    }
    const bool wasEmpty = mParticles.IsEmpty();
    AgeParticles(seconds);
    const u32 oldCount = mParticles.GetCount(); // those born now come with what they have flown
    if (mAge < 1 && mIsEmitting && (isVisible || mParticle->mBirthSound))
    {
        EmitParticles(seconds);
    }
    if (isVisible && !mParticles.IsEmpty())
    {
        MoveParticles(oldCount, seconds);
        if (mFollower)
        {
            mFollower->OnParticlesMoved(GetParticles());
        }
        BuildParticleVertices();
    }
    if (mFreeze == FreezeState::Requested && !mParticles.IsEmpty())
    {
        FreezeParticles();
    }
    if (wasEmpty && mParticles.IsEmpty())
    {
        mParticles.ClearBuffer();
    }
}

void ParticleEmitter::Draw()
{
    if (mVertexCount && mFreeze != FreezeState::Requested)
    {
        DrawParticleRange(mParticle->mTexture, mOwner.mVisibleViews, mFirstVertex, mVertexCount);
    }
}
}
