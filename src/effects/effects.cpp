#include "effects/effects.h"

#include "core/maths/noise.h"
#include "effects/data/effect_stores.h"
#include "effects/data/effect_template.h"
#include "effects/particles/birth_sounds.h"
#include "effects/runtime/effect_frame.h"
#include "effects/runtime/effect_instance.h"
#include "effects/runtime/effect_list.h"
#include "effects/world/affectors.h"
#include "render/particles/particle_drawing.h"
#include "render/world/instanced_meshes.h"
#include "render/world/world_drawing.h"

#include <algorithm>
#include <new>

namespace Kovra
{
static DynamicArray<EffectInstance *> sEffects; // by ascending handles
static EffectHandle sLastHandle = kNoEffect;

Span<EffectInstance *const> GetEffects()
{
    return sEffects;
}

u32 GetEffectCount()
{
    return sEffects.GetCount();
}

EffectInstance *FindEffect(EffectHandle handle)
{
    if (handle == kNoEffect)
    {
        return nullptr; // without waiting for the particles
    }
    WaitEffectUpdate();
    const auto isBefore = [](const EffectInstance *effect, EffectHandle sought) { return effect->mHandle < sought; };
    EffectInstance **const place = std::lower_bound(sEffects.begin(), sEffects.end(), handle, isBefore);
    const bool isThere =
        place != sEffects.end() && (*place)->mHandle == handle && (*place)->mState != EffectState::Finished;
    return isThere ? *place : nullptr;
}

// Spawning

EffectHandle SpawnEffect(const Vector3 &position, const Matrix3 &orientation, NameHash effect, u32 flags,
                         EntityId owner, const SpawnShape *shape)
{
    if (!effect || sEffects.GetCount() >= kMaxEffects || !sEffects.ReserveArray(kMaxEffects))
    {
        return kNoEffect;
    }
    WaitEffectUpdate();
    auto *instance = new (std::nothrow) EffectInstance(sLastHandle + 1, flags);
    if (!instance || !instance->InitEffectInstance(position, orientation, effect, shape, owner))
    {
        delete instance;
        return kNoEffect;
    }
    sEffects.AppendToArray(instance);
    return ++sLastHandle;
}

EffectHandle SpawnEffectAt(const Vector3 &position, const Vector3 &direction, NameHash effect, u32 flags,
                           EntityId owner, const SpawnShape *shape)
{
    return SpawnEffect(position, MatrixFromDirection(direction), effect, flags, owner, shape);
}

EffectHandle SpawnTimedEffect(const Vector3 &position, const Matrix3 &orientation, NameHash effect, f32 startTime,
                              f32 stopTime, u32 flags, EntityId owner)
{
    const EffectHandle handle =
        SpawnEffect(position, orientation, effect, flags | kEffectUpdatesInPass, owner, nullptr);
    if (EffectInstance *instance = FindEffect(handle))
    {
        instance->mStopAt = stopTime;
        if (startTime > 0)
        {
            instance->SetEffectElapsed(startTime);
            instance->FreezeElements();
        }
    }
    return handle;
}

// Commands

bool IsLastingEffectMissing(EffectHandle handle, NameHash effect)
{
    const EffectTemplate *data = handle == kNoEffect ? FindEffectTemplate(effect) : nullptr;
    return data && (data->mFlags & EffectTemplate::Loops);
}

EffectState GetEffectState(EffectHandle handle)
{
    const EffectInstance *effect = FindEffect(handle);
    return effect ? effect->mState : EffectState::Finished;
}

f32 GetEffectElapsed(EffectHandle handle)
{
    const EffectInstance *effect = FindEffect(handle);
    return effect ? effect->GetElapsed() : 0;
}

void RestartEffect(EffectHandle handle)
{
    if (EffectInstance *effect = FindEffect(handle); effect && effect->mState != EffectState::Running)
    {
        effect->RestartEffectElements();
    }
}

void StopEffect(EffectHandle handle, bool immediate)
{
    if (EffectInstance *effect = FindEffect(handle))
    {
        effect->StopEffectInstance(immediate);
    }
}

void ReleaseEffect(EffectHandle &handle)
{
    if (EffectInstance *effect = FindEffect(handle))
    {
        effect->mState = EffectState::Finished;
    }
    handle = kNoEffect;
}

void SetEffectHidden(EffectHandle handle, bool isHidden)
{
    if (EffectInstance *effect = FindEffect(handle))
    {
        effect->mIsHidden = isHidden;
    }
}

static bool MoveEffect(EffectHandle &handle, const Vector3 &position, const Matrix3 *orientation, bool carry)
{
    EffectInstance *effect = FindEffect(handle);
    if (!effect)
    {
        handle = kNoEffect;
        return false;
    }
    effect->MoveEffectInstance(position, orientation, carry);
    return true;
}

bool SetEffectTransform(EffectHandle &handle, const Vector3 &position, const Matrix3 &orientation, bool carry)
{
    return MoveEffect(handle, position, &orientation, carry);
}

bool SetEffectPosition(EffectHandle &handle, const Vector3 &position)
{
    return MoveEffect(handle, position, nullptr, false);
}

// Parameters

void SetEffectScales(EffectHandle handle, const EffectScales &scales)
{
    if (EffectInstance *effect = FindEffect(handle))
    {
        effect->mScales = scales;
        effect->ComputeEffectBounds();
    }
}

void SetEffectPlane(EffectHandle handle, const Vector3 &point, const Vector3 &normal)
{
    if (EffectInstance *effect = FindEffect(handle))
    {
        effect->mPlanePoint = point;
        effect->mPlaneNormal = Normalised(normal);
        effect->mHasPlane = true;
    }
}

void SetEffectPath(EffectHandle handle, const Spline *path)
{
    if (EffectInstance *effect = FindEffect(handle))
    {
        effect->mPath = path;
        effect->ComputeEffectBounds();
    }
}

void SetEffectTrailPoints(EffectHandle handle, Span<const Vector3> points)
{
    if (EffectInstance *effect = FindEffect(handle))
    {
        effect->SetTrailPoints(points);
    }
}

void SetEffectTrailValue(EffectHandle handle, f32 opacity)
{
    if (EffectInstance *effect = FindEffect(handle))
    {
        effect->SetTrailOpacity(opacity);
    }
}

void SetEffectBucket(EffectHandle handle, EffectBucket bucket)
{
    if (EffectInstance *effect = FindEffect(handle))
    {
        effect->mBucket = bucket;
    }
}

void SetEffectElapsed(EffectHandle handle, f32 elapsed)
{
    if (EffectInstance *effect = FindEffect(handle))
    {
        effect->SetEffectElapsed(elapsed);
    }
}

// A frame

/// Sphere affectors also bend the grass.
static void PushPlants()
{
    for (const auto item : gSphereAffectors)
    {
        if (item.mRecord.mIsActive)
        {
            AddMeshPusher(item.mRecord.mCentre, item.mRecord.mRadius, item.mRecord.mStrength);
        }
    }
}

void ProcessEffectQueues()
{
    FinishEffectUpdate();
    SumWinds();
    PushPlants();
    PlayBirthSounds();
    u32 kept = 0;
    for (EffectInstance *effect : sEffects)
    {
        if (effect->mState == EffectState::Finished)
        {
            delete effect;
            continue;
        }
        effect->UpdateEffectSound();
        effect->UpdateLight();
        sEffects[kept++] = effect;
    }
    sEffects.TruncateArray(kept);
}

// Start and end

static void DrawParticlesBelowWater()
{
    DrawParticleBucket(EffectBucket::BelowWater);
}

void InitEffects()
{
    sLastHandle = kNoEffect;
    StartEffectStores();
    InitNoiseTables();
    CreateParticleResources();
    gDrawParticlesBelowWater = DrawParticlesBelowWater;
    gGetWindAt = GetWindAt;
}

static void FlushEffects()
{
    ForgetEffectUpdate();
    DropBirthSounds();
    for (EffectInstance *effect : sEffects)
    {
        delete effect;
    }
    sEffects.TruncateArray(0);
}

void ResetEffectsForLevel()
{
    FlushEffects();
    ResetAffectorPools();
}

void ShutdownEffects()
{
    ResetEffectsForLevel();
    sEffects.ClearBuffer();
    ReleaseParticleResources();
    ClearEffectStores();
    gDrawParticlesBelowWater = nullptr;
    gGetWindAt = nullptr;
}
}
