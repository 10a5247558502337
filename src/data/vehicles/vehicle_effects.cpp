#include "core/text/name_hash.h"
#include "data/effects/effect_parts.h"
#include "data/vehicles/vehicles.h"

#include <utility>

namespace Kovra
{
namespace
{
constexpr Vector3 kRoadDust = {0.38f, 0.33f, 0.27f}, kFumes = {0.2f, 0.2f, 0.21f}, kOilSmoke = {0.035f, 0.033f, 0.03f};
constexpr f32 kGravity = 9.8f, kPass = 8; // seconds
}

static EffectTemplate MakeEffect(bool loops, f32 seconds)
{
    EffectTemplate effect;
    effect.mPassDuration = seconds;
    effect.mFlags = loops ? u32(EffectTemplate::Loops) : 0;
    effect.mProbeScale = 0.25f;
    return effect;
}

/// Emits particles inside a flat disc of this radius.
static EffectLayer Flow(EffectLayer layer, f32 rate, const Throw &way, f32 radius)
{
    SetStream(layer, rate, kPass, way);
    layer.mShape = {.mKind = SpawnShape::Kind::Ellipsoid, .mSize = {radius, 0.05f, radius}};
    return layer;
}

static void WriteFire(ChunkFileWriter &file)
{
    EffectTemplate effect = MakeEffect(true, kPass);
    effect.mFlags |= EffectTemplate::Prewarms | EffectTemplate::HasLight;
    effect.mSound = HashName(kVehicleFireSound);
    SetSamples(effect.mLightColourTrack, {Vector4{1, 0.5f, 0.18f, 1}});
    SetSamples(effect.mLightIntensityCurve,
               {4.0f, 5.0f, 3.6f, 4.6f, 5.2f, 3.8f, 4.9f, 3.5f, 4.5f, 5.1f, 3.7f, 4.8f, 3.9f, 5.0f, 3.6f, 4.0f});
    effect.mLightRadius = 11;
    const Throw rises = {.mSpeed = 2.2f, .mSpeedSpread = 0.5f, .mCone = 14, .mGravity = -0.5f, .mDrag = 0.15f};
    WriteEffect(file,
                kVehicleFireEffect,
                std::move(effect),
                Join(Flow(MakeSmoke(kOilSmoke, 0.8f, 7.5f, 0.7f, 3.4f), 9, rises, 0.7f),
                     Flow(MakeFire(2.1f, 0.95f, 0.62f),
                          46,
                          {.mSpeed = 1.7f, .mSpeedSpread = 0.5f, .mCone = 11, .mGravity = -1},
                          0.85f),
                     Flow(MakeSparks(6, 1.8f, 0.01f),
                          14,
                          {.mSpeed = 2.6f, .mSpeedSpread = 0.6f, .mCone = 25, .mGravity = -0.6f, .mDrag = 0.7f},
                          0.6f)));
}

/// Fire, and a cloud of smoke that gives away the tank's position.
static void WriteCannonMuzzle(ChunkFileWriter &file)
{
    EffectLayer flash = MakeFlash({6, 4.2f, 2.2f}, 0.09f, 1.5f);
    SetBurst(flash, 1, {});
    EffectLayer smoke = MakeSmoke({0.45f, 0.43f, 0.4f}, 0.55f, 3.2f, 0.3f, 1.9f);
    SetBurst(smoke, 22, {.mSpeed = 9, .mSpeedSpread = 0.9f, .mCone = 22, .mGravity = -0.15f, .mDrag = 3.2f});
    EffectLayer fire = MakeFire(4, 0.14f, 0.5f);
    SetBurst(fire, 14, {.mSpeed = 13, .mSpeedSpread = 0.8f, .mCone = 16, .mDrag = 4});
    EffectLayer sparks = MakeSparks(7, 0.5f, 0.012f);
    SetBurst(sparks, 20, {.mSpeed = 24, .mSpeedSpread = 0.7f, .mCone = 14, .mGravity = kGravity, .mDrag = 1.5f});
    WriteEffect(file,
                kCannonMuzzleEffect,
                MakeEffect(false, 1),
                Join(std::move(flash), std::move(smoke), std::move(fire), std::move(sparks)));
}

void WriteVehicleEffects(ChunkFileWriter &file)
{
    WriteCannonMuzzle(file);
    WriteFire(file);
    const Throw puffs = {.mSpeed = 1.3f, .mSpeedSpread = 0.5f, .mCone = 13, .mGravity = -0.25f, .mDrag = 1.6f};
    WriteEffect(file,
                kExhaustEffect,
                MakeEffect(true, kPass),
                Join(Flow(MakeSmoke(kFumes, 0.24f, 1.3f, 0.05f, 0.42f), 15, puffs, 0.02f)));
    EffectLayer start = MakeSmoke(kFumes * 0.6f, 0.6f, 2.2f, 0.09f, 0.8f);
    SetBurst(start, 14, {.mSpeed = 2.6f, .mSpeedSpread = 0.7f, .mCone = 16, .mGravity = -0.2f, .mDrag = 1.8f});
    WriteEffect(file, kEngineStartEffect, MakeEffect(false, 1), Join(std::move(start)));
    const Throw raised = {.mSpeed = 2.4f, .mSpeedSpread = 0.7f, .mCone = 42, .mGravity = 0.05f, .mDrag = 1.5f};
    EffectLayer grit = MakeDebris(ParticlePicture::Chip, kRoadDust * 0.3f, 0.6f, 0.018f);
    WriteEffect(
        file,
        kWheelDustEffect,
        MakeEffect(true, kPass),
        Join(
            Flow(MakeSmoke(kRoadDust, 0.6f, 3.2f, 0.25f, 1.7f), 18, raised, 0.14f),
            Flow(std::move(grit), 9, {.mSpeed = 2.8f, .mSpeedSpread = 0.6f, .mCone = 25, .mGravity = kGravity}, 0.1f)));
    const Vector3 water = {0.75f, 0.8f, 0.85f};
    WriteEffect(file,
                kWheelSplashEffect,
                MakeEffect(true, kPass),
                Join(Flow(MakeSmoke(water, 0.6f, 0.9f, 0.2f, 1.2f),
                          34,
                          {.mSpeed = 4.2f, .mSpeedSpread = 0.6f, .mCone = 48, .mGravity = 6, .mDrag = 1.2f},
                          0.2f),
                     Flow(MakeDebris(ParticlePicture::Drop, water, 0.9f, 0.045f),
                          110,
                          {.mSpeed = 5.4f, .mSpeedSpread = 0.7f, .mCone = 50, .mGravity = kGravity},
                          0.2f)));
}
}
