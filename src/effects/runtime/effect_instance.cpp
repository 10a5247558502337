#include "effects/runtime/effect_instance.h"

#include "audio/sounds/sound_events.h"
#include "effects/data/effect_stores.h"
#include "effects/data/effect_template.h"
#include "effects/particles/draw_buckets.h"
#include "effects/particles/particle_emitter.h"
#include "effects/runtime/effect_frame.h"
#include "effects/trails/trail_element.h"

#include <algorithm>
#include <new>

namespace Kovra
{
EffectFrame gEffectFrame;

EffectInstance::~EffectInstance()
{
    for (ElementInstance *element : mElements)
    {
        delete element;
    }
    ReleaseEffectLights();
    StopSound(&mSound, 0, false);
}

static ElementInstance *CreateElement(EffectInstance &owner, const EffectElement &element, const SpawnShape *shape,
                                      u32 seed)
{
    if (element.mIsTrail)
    {
        return new (std::nothrow) TrailElement(owner, owner.mPosition, owner.mOrientation, element.mTemplate);
    }
    return new (std::nothrow) ParticleEmitter(
        owner, owner.mPosition, owner.mOrientation, element.mTemplate, shape ? *shape : element.mShape, seed);
}

void EffectInstance::CreateElements(const SpawnShape *shape)
{
    const DynamicArray<EffectElement> &elements = mTemplate->mElements;
    if (!mElements.ReserveArray(elements.GetCount()))
    {
        return;
    }
    for (u32 i = 0; i < elements.GetCount(); ++i)
    {
        ElementInstance *element = CreateElement(*this, elements[i], shape, mHandle * 31 + i);
        mElements.AppendToArray(element);
        mMaxParticleLife = std::max(mMaxParticleLife, element ? element->GetLongestLife() : 0);
        mIsLit = mIsLit || (element && element->IsLit());
    }
}

/// Trails behind particles.
void EffectInstance::LinkFollowers()
{
    for (u32 i = 0; i < mElements.GetCount(); ++i)
    {
        const EffectElement &record = mTemplate->mElements[i];
        const u32 parent = u32(record.mParent);
        if (!mElements[i] || record.mIsTrail || parent >= mElements.GetCount() || !mElements[parent])
        {
            continue;
        }
        if (ParticleFollower *follower = mElements[parent]->FollowParticles())
        {
            static_cast<ParticleEmitter *>(mElements[i])->SetFollower(follower);
        }
    }
}

static EffectBucket ChooseBucket(const EffectTemplate &effect, u32 spawnFlags)
{
    constexpr u32 kOverlayFlags = EffectTemplate::IsOverlay | EffectTemplate::IsOverlay2;
    return effect.mFlags & EffectTemplate::IsTranslucent                             ? EffectBucket::Translucent
           : (effect.mFlags & kOverlayFlags) != 0 || (spawnFlags & kEffectIsOverlay) ? EffectBucket::Overlay
                                                                                     : EffectBucket::Scene;
}

bool EffectInstance::InitEffectInstance(const Vector3 &position, const Matrix3 &orientation, NameHash effect,
                                        const SpawnShape *shape, EntityId owner)
{
    mPosition = position;
    mOrientation = orientation;
    mOwner = owner;
    mSitsAtOrigin = shape != nullptr;
    mTemplate = FindEffectTemplate(effect);
    if (!mTemplate)
    {
        return false;
    }
    CreateElements(shape);
    LinkFollowers();
    if (!(mMaxParticleLife > 0))
    {
        return false;
    }
    mBucket = ChooseBucket(*mTemplate, mSpawnFlags);
    mUpdatesInPass = (mSpawnFlags & kEffectUpdatesInPass) || (mTemplate->mFlags & EffectTemplate::UpdatesInPass);
    for (u32 i = 0; i < mElements.GetCount(); ++i)
    {
        PlaceElement(i, mPosition, &mOrientation, false);
    }
    if (mSpawnFlags & kEffectStartsIdle)
    {
        mState = EffectState::Idle;
    }
    else
    {
        RestartEffectElements();
    }
    ComputeEffectBounds();
    return true;
}

/// `position` and `orientation` are the effect's. Without an orientation the element keeps its own.
void EffectInstance::PlaceElement(u32 index, const Vector3 &position, const Matrix3 *orientation, bool carry)
{
    ElementInstance *element = mElements[index];
    if (!element)
    {
        return;
    }
    const EffectElement &record = mTemplate->mElements[index];
    if (mSitsAtOrigin)
    {
        element->Place(position, orientation, carry);
    }
    else if (orientation)
    {
        const Matrix3 turned = *orientation * record.mOrientation;
        element->Place(position + ToWorld(*orientation, record.mOffset), &turned, carry);
    }
    else
    {
        element->Place(position + ToWorld(mOrientation, record.mOffset), nullptr, carry);
    }
}

void EffectInstance::MoveEffectInstance(const Vector3 &position, const Matrix3 *orientation, bool carry)
{
    const bool carriesAlways =
        (mSpawnFlags & kEffectCarriesParticles) || (mTemplate->mFlags & EffectTemplate::CarriesParticles);
    if (!(position == mPosition))
    {
        MoveBoundsTo(position);
    }
    for (u32 i = 0; i < mElements.GetCount(); ++i)
    {
        PlaceElement(i, position, orientation, carry || carriesAlways);
    }
    const bool leavesParticles = !carry && !carriesAlways && mElapsed > 0 && IsUpdated();
    mMoveDelta = leavesParticles ? mMoveDelta + position - mPosition : Vector3{};
    mPosition = position;
    if (orientation)
    {
        mOrientation = *orientation;
    }
}

void EffectInstance::Finish()
{
    mWantsPrewarming = true;
    mState = mSpawnFlags & kEffectIsKept ? EffectState::Idle : EffectState::Finished;
}

void EffectInstance::StopEffectInstance(bool immediate)
{
    if (immediate)
    {
        StopSound(&mSound, 0, false);
        Finish();
    }
    else if (mState == EffectState::Running)
    {
        mState = EffectState::Stopping;
    }
    for (ElementInstance *element : mElements)
    {
        if (element)
        {
            element->Stop(immediate);
        }
    }
}

void EffectInstance::RestartEffectElements()
{
    mElapsed = 0;
    for (u32 i = 0; i < mElements.GetCount(); ++i)
    {
        if (mElements[i])
        {
            mElements[i]->Reset();
            PlaceElement(i, mPosition, &mOrientation, false);
        }
    }
    mState = EffectState::Running;
    mWantsSound = mTemplate->mSound != 0;
    if (mWantsPrewarming)
    {
        PrewarmEffectElements();
        mWantsPrewarming = false;
    }
}

/// Prewarms only effects that loop, because a burst must be seen from its beginning.
void EffectInstance::PrewarmEffectElements()
{
    constexpr u32 kBoth = EffectTemplate::Prewarms | EffectTemplate::Loops;
    for (u32 i = 0; (mTemplate->mFlags & kBoth) == kBoth && i < mElements.GetCount(); ++i)
    {
        if (mElements[i])
        {
            mElements[i]->Prewarm(mTemplate->mPassDuration);
        }
    }
}

void EffectInstance::SetEffectElapsed(f32 elapsed)
{
    mElapsed = elapsed;
    for (ElementInstance *element : mElements)
    {
        if (element)
        {
            element->SetElapsed(mTemplate->mPassDuration * elapsed);
        }
    }
}

/// Returns null if the element is an emitter.
TrailElement *EffectInstance::GetTrail(u32 index) const
{
    return mTemplate->mElements[index].mIsTrail ? static_cast<TrailElement *>(mElements[index]) : nullptr;
}

void EffectInstance::SetTrailOpacity(f32 opacity)
{
    for (u32 i = 0; i < mElements.GetCount(); ++i)
    {
        if (TrailElement *trail = GetTrail(i))
        {
            trail->SetOpacity(opacity);
        }
    }
}

void EffectInstance::FreezeElements()
{
    for (ElementInstance *element : mElements)
    {
        if (element)
        {
            element->Freeze();
        }
    }
}

void EffectInstance::AdvancePass(f32 seconds)
{
    const f32 step = mTemplate->mPassDuration > 0 ? seconds / mTemplate->mPassDuration : 0;
    mElapsed += step;
    if (!(mElapsed > 1) || mState != EffectState::Running)
    {
        return;
    }
    if (mTemplate->mFlags & EffectTemplate::Loops)
    {
        RestartEffectElements();
        mElapsed = std::min(step, 1.0f);
    }
    else
    {
        mState = EffectState::Stopping;
    }
}

void EffectInstance::UpdateElements()
{
    const f32 seconds = mTemplate->mPassDuration * mElapsed;
    for (u32 i = 0; i < mElements.GetCount(); ++i)
    {
        const f32 start = mTemplate->mElements[i].mStartTime;
        if (mElements[i] && (start <= 0 || start < seconds))
        {
            mElements[i]->Update(IsVisible());
            if (IsVisible() && !mIsHidden)
            {
                AddToDrawBucket(mBucket, *mElements[i], i);
            }
        }
    }
}

bool EffectInstance::HasLiveElement() const
{
    return std::any_of(mElements.begin(),
                       mElements.end(),
                       [](const ElementInstance *element) { return element && element->IsAlive(); });
}

void EffectInstance::Update()
{
    // It is prewarmed when it comes into view, so that smoke doesn't begin to rise only then.
    if (IsVisible() && !mWasVisible)
    {
        PrewarmEffectElements();
    }
    mWasVisible = IsVisible();
    AdvancePass(gEffectFrame.mSeconds);
    UpdateElements();
    mMoveDelta = {};
    if (mElapsed >= mStopAt && mState == EffectState::Running)
    {
        StopEffectInstance(true);
    }
    if (mState == EffectState::Stopping && mSound == kNoSound && !HasLiveElement())
    {
        Finish();
    }
}

// Sound. A looping one comes and goes with the listeners by itself.

void EffectInstance::StartEffectSound()
{
    SoundEvent *event = FindSoundEvent(mTemplate->mSound);
    PlaySound({.mEvent = event, .mOutHandle = &mSound, .mPosition = &mPosition, .mOwner = mOwner});
    mWantsSound = event && mSound == kNoSound && (mTemplate->mFlags & EffectTemplate::Loops); // refused: try again
}

void EffectInstance::UpdateEffectSound()
{
    if (mSound == kNoSound)
    {
        if (mWantsSound && mState == EffectState::Running)
        {
            StartEffectSound();
        }
    }
    else if (mState != EffectState::Running && IsSoundLooping(mSound))
    {
        StopSound(&mSound);
    }
    else if (IsSoundPlaying(mSound))
    {
        SetSoundPosition(mSound, mPosition);
    }
    else
    {
        ReleaseSound(&mSound);
    }
}
}
