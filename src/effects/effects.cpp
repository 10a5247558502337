#include "effects/effects.h"

namespace Kovra
{
// No file brings effects yet: each spawn is refused, and no handle lives.

EffectHandle SpawnEffect(const Vector3 &, const Matrix3 &, NameHash, u32, EntityId, const SpawnShape *)
{
    return kNoEffect;
}

EffectHandle SpawnEffectAt(const Vector3 &position, const Vector3 &direction, NameHash effect, u32 flags,
                           EntityId owner, const SpawnShape *shape)
{
    return SpawnEffect(position, MatrixFromDirection(direction), effect, flags, owner, shape);
}

EffectState GetEffectState(EffectHandle)
{
    return EffectState::Finished;
}

void RestartEffect(EffectHandle) {}
void StopEffect(EffectHandle, bool) {}
void SetEffectHidden(EffectHandle, bool) {}

void ReleaseEffect(EffectHandle &handle)
{
    handle = kNoEffect;
}

bool SetEffectTransform(EffectHandle &handle, const Vector3 &, const Matrix3 &, bool)
{
    handle = kNoEffect;
    return false;
}

bool SetEffectPosition(EffectHandle &handle, const Vector3 &, bool)
{
    handle = kNoEffect;
    return false;
}

void SetEffectScales(EffectHandle, const EffectScales &) {}
void SetEffectPlane(EffectHandle, const Vector3 &, const Vector3 &) {}
void SetEffectPath(EffectHandle, const Spline *) {}
void SetEffectBucket(EffectHandle, EffectBucket) {}
void SetEffectElapsed(EffectHandle, f32) {}
}
