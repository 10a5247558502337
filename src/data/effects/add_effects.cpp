// The effects of the game. Lengths in metres, times in seconds, colours linear.

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/effects/effect_parts.h"
#include "data/sounds/game_sounds.h"
#include "effects/data/trail_template.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <utility>

namespace Kovra
{
static constexpr f32 kGravity = 9.8f;
static constexpr f32 kProbeScale = 0.25f;

static constexpr Vector3 kStoneDust = {0.95f, 0.88f, 0.78f};
static constexpr Vector3 kStone = {0.42f, 0.4f, 0.37f};
static constexpr Vector3 kEarth = {0.16f, 0.11f, 0.07f};
static constexpr Vector3 kEarthDust = {0.42f, 0.33f, 0.24f};
static constexpr Vector3 kWood = {0.5f, 0.34f, 0.2f};
static constexpr Vector3 kWoodDust = {0.9f, 0.75f, 0.55f};
static constexpr Vector3 kBlood = {0.3f, 0.012f, 0.01f};
static constexpr Vector3 kFireSmoke = {0.14f, 0.13f, 0.125f};

static EffectLayer Burst(EffectLayer layer, u32 count, const Throw &way, f32 radius = 0)
{
    SetBurst(layer, count, way);
    if (radius > 0)
    {
        layer.mShape = {.mKind = SpawnShape::Kind::Sphere, .mSize = {radius}};
    }
    return layer;
}

static EffectLayer Stream(EffectLayer layer, f32 rate, f32 seconds, const Throw &way, f32 radius = 0)
{
    SetStream(layer, rate, seconds, way);
    if (radius > 0)
    {
        layer.mShape = {.mKind = SpawnShape::Kind::Ellipsoid, .mSize = {radius, 0.05f, radius}};
    }
    return layer;
}

/// Makes a loop that starts as if it had been running for long.
static EffectTemplate MakeLoop(f32 seconds)
{
    EffectTemplate effect;
    effect.mPassDuration = seconds;
    effect.mFlags = EffectTemplate::Loops | EffectTemplate::Prewarms;
    effect.mProbeScale = kProbeScale;
    return effect;
}

static EffectTemplate MakeOnce(f32 seconds)
{
    EffectTemplate effect;
    effect.mPassDuration = seconds;
    effect.mProbeScale = kProbeScale;
    return effect;
}

/// The brazier's light is an entity of its own.
static void AddFires(ChunkFileWriter &file)
{
    constexpr f32 kPass = 8;
    const auto makeBrazier = []
    {
        return Join(Stream(MakeSmoke(kFireSmoke, 0.3f, 3.2f, 0.2f, 0.85f),
                           7,
                           kPass,
                           {.mSpeed = 1.1f, .mSpeedSpread = 0.4f, .mCone = 12, .mGravity = -0.25f, .mDrag = 0.2f},
                           0.12f),
                    Stream(MakeFire(1.5f, 0.75f, 0.27f),
                           42,
                           kPass,
                           {.mSpeed = 0.95f, .mSpeedSpread = 0.5f, .mCone = 9, .mGravity = -0.6f},
                           0.24f),
                    Stream(MakeSparks(5, 1.6f, 0.008f),
                           7,
                           kPass,
                           {.mSpeed = 1.7f, .mSpeedSpread = 0.6f, .mCone = 22, .mGravity = -0.5f, .mDrag = 0.8f},
                           0.2f));
    };
    WriteEffect(file, Names::kBrazierEffect, MakeLoop(kPass), makeBrazier());
    EffectTemplate beacon = MakeLoop(kPass);
    beacon.mSound = HashName(kFireSound);
    WriteEffect(file, kBeaconEffect, std::move(beacon), makeBrazier());
    WriteEffect(file,
                Names::kTorchEffect,
                MakeLoop(kPass),
                Join(Stream(MakeSmoke(kFireSmoke, 0.16f, 1.8f, 0.08f, 0.35f),
                            6,
                            kPass,
                            {.mSpeed = 0.9f, .mSpeedSpread = 0.4f, .mCone = 12, .mGravity = -0.2f}),
                     Stream(MakeFire(1.5f, 0.5f, 0.11f),
                            34,
                            kPass,
                            {.mSpeed = 0.6f, .mSpeedSpread = 0.5f, .mCone = 9, .mGravity = -0.6f},
                            0.05f)));
}

/// Scales the size and speed of particles.
static std::vector<EffectLayer> ScaleLayers(std::vector<EffectLayer> layers, f32 scale)
{
    for (EffectLayer &layer : layers)
    {
        for (Curve<f32> *curve : {&layer.mLook.mSizeCurve, &layer.mEmitter.mSpeedCurve})
        {
            for (f32 &sample : curve->mSamples)
            {
                sample *= scale;
            }
        }
    }
    return layers;
}

static void AddExplosion(ChunkFileWriter &file, const char *name, f32 scale)
{
    EffectTemplate effect = MakeOnce(1.5f);
    effect.mFlags |= EffectTemplate::HasLight | EffectTemplate::LightFades;
    SetSamples(effect.mLightColourTrack, {Vector4{1, 0.62f, 0.28f, 1}, Vector4{1, 0.4f, 0.1f, 1}});
    SetSamples(effect.mLightIntensityCurve, {7.0f, 4.5f, 1.8f, 0.5f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f});
    effect.mLightRadius = 14 * scale;

    EffectLayer fireball = MakeFire(3.2f, 0.5f, 1.1f);
    fireball.mPicture = ParticlePicture::Puff;
    fireball.mLook.mFlags &= ~u32(ParticleTemplate::FixedAngle);
    for (Vector4 &colour : fireball.mLook.mColourTrack.mSamples)
    {
        colour.y *= 0.6f;
        colour.z *= 0.35f;
    }
    WriteEffect(
        file,
        name,
        std::move(effect),
        ScaleLayers(Join(Burst(MakeSmoke(kEarthDust, 0.6f, 3, 0.7f, 2.4f),
                               26,
                               {.mSpeed = 13, .mSpeedSpread = 0.4f, .mCone = 89, .mGravity = 0.1f, .mDrag = 3.2f},
                               0.3f),
                         Burst(MakeSmoke({0.05f, 0.045f, 0.04f}, 1, 5, 1.0f, 2.7f),
                               40,
                               {.mSpeed = 11, .mSpeedSpread = 0.85f, .mCone = 60, .mGravity = -0.5f, .mDrag = 3.2f},
                               0.5f),
                         Burst(std::move(fireball),
                               26,
                               {.mSpeed = 9, .mSpeedSpread = 0.8f, .mCone = 80, .mGravity = -1, .mDrag = 4.5f},
                               0.4f),
                         Burst(MakeFlash({9, 6, 3}, 0.1f, 3.2f), 1, {}),
                         Burst(MakeDebris(ParticlePicture::Chip, kEarth, 2.2f, 0.13f),
                               90,
                               {.mSpeed = 13, .mSpeedSpread = 0.7f, .mCone = 42, .mGravity = kGravity, .mDrag = 0.3f},
                               0.4f),
                         Burst(MakeSparks(9, 0.9f, 0.022f),
                               50,
                               {.mSpeed = 18, .mSpeedSpread = 0.7f, .mCone = 80, .mGravity = kGravity, .mDrag = 1.6f},
                               0.2f)),
                    scale));
}

/// Short, warm, and small enough to leave the gun visible. fire: metres to each side; smoke: number of puffs.
static void AddMuzzle(ChunkFileWriter &file, const char *name, f32 fire, u32 smoke)
{
    EffectTemplate effect = MakeOnce(0.5f);
    effect.mFlags |= EffectTemplate::HasLight | EffectTemplate::LightFades;
    SetSamples(effect.mLightColourTrack, {Vector4{1, 0.6f, 0.25f, 1}});
    SetSamples(effect.mLightIntensityCurve, {1.5f * fire, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f});
    effect.mLightRadius = 22 * fire;
    EffectLayer star = MakeFlash({3.6f, 2.6f, 1.5f}, 0.045f, fire);
    SetPictures(star, ParticlePicture::Star);
    star.mLook.mSoftness = 0;
    star.mOffset = {0, 0, 0.3f * fire};
    EffectLayer tongue = MakeFire(4, 0.05f, 0.35f * fire); // points forwards; the faster, the longer
    SetPictures(tongue, ParticlePicture::Spark);
    tongue.mLook.mFlags |= ParticleTemplate::Stretched;
    tongue.mLook.mStretchTime = 0.035f;
    WriteEffect(file,
                name,
                std::move(effect),
                Join(Burst(MakeSmoke({0.75f, 0.72f, 0.68f}, 0.22f, 0.9f, 0.03f, 0.24f),
                           smoke,
                           {.mSpeed = 3, .mSpeedSpread = 0.8f, .mCone = 9, .mGravity = -0.25f, .mDrag = 5}),
                     Burst(std::move(star), 1, {}),
                     Burst(std::move(tongue), 3, {.mSpeed = 40 * fire, .mSpeedSpread = 0.6f, .mCone = 8}),
                     Burst(MakeSparks(5, 0.12f, 0.004f), 4, {.mSpeed = 11, .mSpeedSpread = 0.6f, .mCone = 10})));
}

/// A streak of light as long as the bullet's path in a fiftieth of a second. It fades soon after.
static void AddTracer(ChunkFileWriter &file)
{
    TrailTemplate trail;
    trail.SetFlags(TrailTemplate::ByDistance | TrailTemplate::FacesCamera | TrailTemplate::FillsPicture |
                   TrailTemplate::AgesWhenStopped | TrailTemplate::FadesNear);
    trail.mSettings[TrailTemplate::Length] = 8;
    trail.mSettings[TrailTemplate::Spacing] = 1;
    trail.mSettings[TrailTemplate::Fading] = 0.07f;
    trail.mSettings[TrailTemplate::NearFadeStart] = 1.5f; // nearer, it would be a bar across the screen
    trail.mSettings[TrailTemplate::NearFadeEnd] = 15;
    trail.mTexture.mBlendMode = BlendMode::Additive;
    constexpr f32 kMiddle = 0.5f / kPicturesInRow; // centre of the first spark: the streak thins out only across
    trail.mTexture.mFrames.GrowAndAppend({kMiddle, 0, kMiddle, 1.0f / kPicturesInRow, 0});
    SetSamples(trail.mColourTrack, {Vector4{7, 4.5f, 2, 1}, Vector4{5, 2.6f, 0.9f, 0.6f}, Vector4{3, 1.2f, 0.3f, 0}});
    SetSamples(trail.mAlphaCurve, {1.0f, 0.0f});
    SetSamples(trail.mWidthCurve, {0.09f, 0.04f});
    WriteTrailTemplate(file, Names::kTracerEffect, trail, GetPictureName(ParticlePicture::Spark));
    EffectTemplate effect = MakeOnce(10);
    effect.mElements.GrowAndAppend({.mTemplate = HashName(Names::kTracerEffect), .mIsTrail = true});
    WriteEffectTemplate(file, Names::kTracerEffect, effect);
}

/// A bullet's wake, slow enough to be seen.
static void AddWake(ChunkFileWriter &file, const char *name, f32 length, const Vector3 &colour, f32 density)
{
    TrailTemplate trail;
    trail.SetFlags(TrailTemplate::ByDistance | TrailTemplate::FacesCamera | TrailTemplate::FillsPicture |
                   TrailTemplate::HidesEndOn);
    trail.mSettings[TrailTemplate::Length] = length;
    trail.mSettings[TrailTemplate::Spacing] = length / 24;
    trail.mSettings[TrailTemplate::Fading] = 0.1f;
    trail.mTexture.mBlendMode = BlendMode::Alpha;
    constexpr f32 kMiddle = 0.5f / kPicturesInRow;
    trail.mTexture.mFrames.GrowAndAppend({kMiddle, 0, kMiddle, 1.0f / kPicturesInRow, 0});
    SetSamples(trail.mColourTrack,
               {Vector4{colour.x, colour.y, colour.z, density},
                Vector4{colour.x, colour.y, colour.z, density * 0.5f},
                Vector4{colour.x, colour.y, colour.z, 0}});
    SetSamples(trail.mAlphaCurve, {1.0f, 0.0f});
    SetSamples(trail.mWidthCurve, {0.012f, 0.03f, 0.06f});
    WriteTrailTemplate(file, name, trail, GetPictureName(ParticlePicture::Spark));
    EffectTemplate effect = MakeOnce(10);
    effect.mElements.GrowAndAppend({.mTemplate = HashName(name), .mIsTrail = true});
    WriteEffectTemplate(file, name, effect);
}

/// The arc of an aimed throw, from the landing point back to the hand, where it fades out.
static void AddThrowArc(ChunkFileWriter &file)
{
    TrailTemplate trail;
    trail.SetFlags(TrailTemplate::ByDistance | TrailTemplate::FacesCamera | TrailTemplate::FillsPicture |
                   TrailTemplate::AgesWhenStopped);
    trail.mSettings[TrailTemplate::Length] = 40; // the most points that a path can have
    trail.mSettings[TrailTemplate::Fading] = 0.15f;
    trail.mTexture.mBlendMode = BlendMode::Alpha;
    constexpr f32 kMiddle = 0.5f / kPicturesInRow;
    trail.mTexture.mFrames.GrowAndAppend({kMiddle, 0, kMiddle, 1.0f / kPicturesInRow, 0});
    SetSamples(trail.mColourTrack, {Vector4{3, 2.7f, 2.1f, 0.9f}, Vector4{3, 2.7f, 2.1f, 0.1f}});
    SetSamples(trail.mAlphaCurve, {1.0f, 0.0f});
    SetSamples(trail.mWidthCurve, {0.09f, 0.03f});
    WriteTrailTemplate(file, kThrowArcEffect, trail, GetPictureName(ParticlePicture::Spark));
    EffectTemplate effect = MakeOnce(0); // until stopped
    effect.mElements.GrowAndAppend({.mTemplate = HashName(kThrowArcEffect), .mIsTrail = true});
    WriteEffectTemplate(file, kThrowArcEffect, effect);
}

/// A point of light: any larger or brighter, it would look like a lamp or a white disc.
static void AddGlint(ChunkFileWriter &file)
{
    EffectLayer flash = MakeFlash({2.4f, 2.4f, 2.7f}, 0.35f, 0.22f);
    flash.mLook.mFlags |= ParticleTemplate::ScalesWithEffect;
    SetSamples(flash.mLook.mSizeCurve, {0.03f, 0.22f, 0.16f, 0.03f});
    WriteEffect(file, Names::kGlintEffect, MakeOnce(0.4f), Join(Burst(std::move(flash), 1, {})));
}

/// Sparks that rise to head height, and a glow at their base.
static void AddTagMarker(ChunkFileWriter &file)
{
    constexpr f32 kPass = 4;
    EffectLayer glow = MakeFlash({2.6f, 1.8f, 0.5f}, 1, 0.2f);
    SetSamples(glow.mLook.mSizeCurve, {0.16f, 0.22f, 0.16f});
    EffectLayer sparks = MakeFlash({5, 3.4f, 0.9f}, 2, 0.08f);
    SetSamples(sparks.mLook.mSizeCurve, {0.09f, 0.08f, 0.04f});
    WriteEffect(file,
                kTagMarkerEffect,
                MakeLoop(kPass),
                Join(Stream(std::move(glow), 2, kPass, {}),
                     Stream(std::move(sparks), 9, kPass, {.mSpeed = 0.08f, .mCone = 180, .mGravity = -0.8f}, 0.1f)));
}

/// Makes a fuse visible from far away, and its light visible around corners.
static void LightFuse(EffectTemplate &effect, f32 radius)
{
    effect.mFlags |= EffectTemplate::HasLight;
    SetSamples(effect.mLightColourTrack, {Vector4{1, 0.55f, 0.2f, 1}});
    SetSamples(effect.mLightIntensityCurve,
               {2.2f, 3.0f, 1.8f, 2.6f, 3.2f, 2.0f, 2.9f, 1.7f, 2.5f, 3.1f, 1.9f, 2.8f, 2.1f, 3.0f, 1.8f, 2.2f});
    effect.mLightRadius = radius;
}

/// A grenade's fuse. Players who see it land at their feet have two seconds to run.
static void AddFuse(ChunkFileWriter &file)
{
    constexpr f32 kPass = 6;
    EffectTemplate effect = MakeOnce(kPass);
    effect.mSound = HashName("People.fuse");
    LightFuse(effect, 4);
    WriteEffect(file,
                Names::kFuseEffect,
                std::move(effect),
                Join(Stream(MakeSmoke({0.8f, 0.8f, 0.78f}, 0.4f, 0.9f, 0.02f, 0.12f),
                            45,
                            kPass,
                            {.mSpeed = 0.3f, .mSpeedSpread = 0.8f, .mCone = 60, .mGravity = -0.3f, .mDrag = 2}),
                     Stream(MakeFlash({5, 2.6f, 0.8f}, 0.16f, 0.16f), 14, kPass, {}),
                     Stream(MakeSparks(8, 0.4f, 0.008f),
                            60,
                            kPass,
                            {.mSpeed = 1.6f, .mSpeedSpread = 0.7f, .mCone = 80, .mGravity = kGravity})));
}

/// The fuse of a keg that an attacker carries.
static void AddKegFuse(ChunkFileWriter &file)
{
    constexpr f32 kPass = 4;
    EffectTemplate effect = MakeLoop(kPass);
    LightFuse(effect, 5);
    WriteEffect(file,
                kKegFuseEffect,
                std::move(effect),
                Join(Stream(MakeSmoke({0.3f, 0.28f, 0.26f}, 0.4f, 1.4f, 0.04f, 0.32f),
                            14,
                            kPass,
                            {.mSpeed = 0.6f, .mSpeedSpread = 0.6f, .mCone = 25, .mGravity = -0.5f, .mDrag = 1}),
                     Stream(MakeFlash({5, 2.6f, 0.8f}, 0.16f, 0.2f), 14, kPass, {}),
                     Stream(MakeFire(3, 0.3f, 0.07f), 24, kPass, {.mSpeed = 0.4f, .mCone = 20, .mGravity = -0.5f}),
                     Stream(MakeSparks(8, 0.5f, 0.009f),
                            70,
                            kPass,
                            {.mSpeed = 2.6f, .mSpeedSpread = 0.7f, .mCone = 75, .mGravity = kGravity * 0.6f})));
}

/// Debris that shots throw out of surfaces.
static void AddImpacts(ChunkFileWriter &file)
{
    constexpr f32 kSeconds = 0.6f;
    WriteEffect(file,
                Names::kStoneImpactEffect,
                MakeOnce(kSeconds),
                Join(Burst(MakeSmoke(kStoneDust, 0.75f, 1.4f, 0.07f, 0.45f),
                           12,
                           {.mSpeed = 2.6f, .mSpeedSpread = 0.8f, .mCone = 32, .mGravity = 0.15f, .mDrag = 4.5f}),
                     Burst(MakeDebris(ParticlePicture::Chip, kStone, 0.9f, 0.024f),
                           16,
                           {.mSpeed = 4.5f, .mSpeedSpread = 0.8f, .mCone = 50, .mGravity = kGravity}),
                     Burst(MakeSparks(5, 0.16f, 0.004f),
                           4,
                           {.mSpeed = 8, .mSpeedSpread = 0.6f, .mCone = 60, .mGravity = kGravity})));
    WriteEffect(file,
                Names::kWoodImpactEffect,
                MakeOnce(kSeconds),
                Join(Burst(MakeSmoke(kWoodDust, 0.5f, 0.9f, 0.05f, 0.3f),
                           6,
                           {.mSpeed = 1.8f, .mSpeedSpread = 0.8f, .mCone = 35, .mGravity = 0.2f, .mDrag = 4.5f}),
                     Burst(MakeDebris(ParticlePicture::Splinter, kWood, 1.1f, 0.065f),
                           16,
                           {.mSpeed = 4.2f, .mSpeedSpread = 0.8f, .mCone = 48, .mGravity = kGravity, .mDrag = 0.5f})));
    WriteEffect(file,
                Names::kMetalImpactEffect,
                MakeOnce(kSeconds),
                Join(Burst(MakeSmoke(kStoneDust, 0.15f, 0.6f, 0.03f, 0.16f), 3, {.mSpeed = 1, .mCone = 30, .mDrag = 4}),
                     Burst(MakeFlash({5, 4, 2.5f}, 0.05f, 0.12f), 1, {}),
                     Burst(MakeSparks(8, 0.45f, 0.006f),
                           26,
                           {.mSpeed = 8, .mSpeedSpread = 0.75f, .mCone = 62, .mGravity = kGravity, .mDrag = 1})));
    WriteEffect(file,
                Names::kEarthImpactEffect,
                MakeOnce(kSeconds),
                Join(Burst(MakeSmoke(kEarthDust, 0.7f, 1.2f, 0.07f, 0.42f),
                           8,
                           {.mSpeed = 2.4f, .mSpeedSpread = 0.7f, .mCone = 28, .mGravity = 0.3f, .mDrag = 4}),
                     Burst(MakeDebris(ParticlePicture::Chip, kEarth, 0.9f, 0.035f),
                           18,
                           {.mSpeed = 4.2f, .mSpeedSpread = 0.7f, .mCone = 30, .mGravity = kGravity})));
    WriteEffect(file,
                Names::kFleshImpactEffect,
                MakeOnce(kSeconds),
                Join(Burst(MakeSmoke(kBlood, 0.75f, 0.5f, 0.05f, 0.22f),
                           7,
                           {.mSpeed = 1.5f, .mSpeedSpread = 0.8f, .mCone = 35, .mGravity = 1.5f, .mDrag = 4}),
                     Burst(MakeDebris(ParticlePicture::Drop, kBlood, 0.7f, 0.028f),
                           16,
                           {.mSpeed = 2.8f, .mSpeedSpread = 0.8f, .mCone = 40, .mGravity = kGravity})));
}

/// Seeds drifting around the camera, as far as such small things are visible.
static void AddDrift(ChunkFileWriter &file)
{
    constexpr f32 kPass = 8;
    EffectLayer seeds = MakeSmoke({1, 0.93f, 0.8f}, 0.75f, 9, 0.009f, 0.009f);
    seeds.mPicture = ParticlePicture::Spark;
    SetStream(
        seeds, 16, kPass, {.mSpeed = 0.18f, .mSpeedSpread = 0.8f, .mCone = 180, .mGravity = 0.01f, .mDrag = 0.05f});
    seeds.mShape = {
        .mKind = SpawnShape::Kind::Torus, .mSize = {6, 3.2f}, .mFlags = SpawnShape::Turns}; // not at the camera itself
    WriteEffect(file, Names::kDriftEffect, MakeLoop(kPass), Join(seeds));
}

/// Faint dust raised by running feet.
static void AddStepDust(ChunkFileWriter &file)
{
    WriteEffect(file,
                Names::kStepEffect,
                MakeOnce(0.3f),
                Join(Burst(MakeSmoke(kStoneDust, 0.16f, 0.8f, 0.07f, 0.34f),
                           4,
                           {.mSpeed = 0.5f, .mSpeedSpread = 0.8f, .mCone = 70, .mDrag = 3})));
}

/// Spreads a layer over a box, for instance across a gate or a tunnel. half: half the size along each axis.
static EffectLayer Spread(EffectLayer layer, const Vector3 &half)
{
    layer.mShape = {.mKind = SpawnShape::Kind::Box, .mSize = {-half.x, half.x, -half.y, half.y, -half.z, half.z}};
    return layer;
}

static void AddTorrent(ChunkFileWriter &file)
{
    constexpr f32 kLasts = 15;
    constexpr Vector3 kFoam = {2.3f, 2.5f, 2.6f}, kMouth = {1.9f, 0.8f, 0.1f};
    WriteEffect(file,
                kTorrentEffect,
                MakeOnce(kLasts),
                Join(Spread(Stream(MakeSmoke(kFoam, 0.95f, 1.3f, 0.35f, 1.3f),
                                   150,
                                   kLasts,
                                   {.mSpeed = 8, .mSpeedSpread = 0.5f, .mCone = 12, .mGravity = 7, .mDrag = 0.6f}),
                            kMouth),
                     Spread(Stream(MakeDebris(ParticlePicture::Chip, kFoam, 0.9f, 0.025f),
                                   90,
                                   kLasts,
                                   {.mSpeed = 9, .mSpeedSpread = 0.6f, .mCone = 20, .mGravity = kGravity}),
                            kMouth)));
}

static void AddFalls(ChunkFileWriter &file)
{
    const auto makeEffect = [](const char *sound)
    {
        EffectTemplate effect = MakeOnce(5);
        effect.mSound = HashName(sound);
        return effect;
    };
    constexpr Vector3 kGate = {1.6f, 0.05f, 0.1f}, kMouth = {0.2f, 1, 0.7f}, kTunnel = {2.5f, 0.2f, 0.7f},
                      kGrave = {0.45f, 0.45f, 0.05f};
    WriteEffect(file,
                kGateDustEffect,
                makeEffect(kGateStrikeSound),
                Join(Spread(Burst(MakeSmoke(kStoneDust, 0.85f, 3.6f, 0.3f, 1.7f),
                                  80,
                                  {.mSpeed = 3.5f, .mSpeedSpread = 0.8f, .mCone = 78, .mGravity = 0.1f, .mDrag = 3}),
                            kGate),
                     Spread(Burst(MakeDebris(ParticlePicture::Chip, kStone, 1, 0.03f),
                                  30,
                                  {.mSpeed = 3, .mSpeedSpread = 0.8f, .mCone = 60, .mGravity = kGravity}),
                            kGate),
                     Spread(Burst(MakeSparks(6, 0.3f, 0.006f),
                                  24,
                                  {.mSpeed = 5, .mSpeedSpread = 0.7f, .mCone = 80, .mGravity = kGravity}),
                            kGate)));
    WriteEffect(file,
                kWallBurstEffect,
                MakeOnce(5),
                Join(Spread(Burst(MakeSmoke(kStoneDust, 0.7f, 4.5f, 0.35f, 1.5f),
                                  46,
                                  {.mSpeed = 6, .mSpeedSpread = 0.85f, .mCone = 38, .mGravity = 0.05f, .mDrag = 2.2f}),
                            kMouth),
                     Spread(Burst(MakeDebris(ParticlePicture::Chip, kStone, 1.6f, 0.07f),
                                  90,
                                  {.mSpeed = 7, .mSpeedSpread = 0.8f, .mCone = 40, .mGravity = kGravity}),
                            kMouth)));
    WriteEffect(file,
                kRockfallEffect,
                makeEffect(kRockfallSound),
                Join(Spread(Burst(MakeSmoke(kStoneDust, 0.8f, 7, 0.5f, 1.9f),
                                  60,
                                  {.mSpeed = 3, .mSpeedSpread = 0.9f, .mCone = 120, .mGravity = 0.1f, .mDrag = 1.6f}),
                            kTunnel),
                     Spread(Burst(MakeDebris(ParticlePicture::Chip, kStone, 1.4f, 0.12f),
                                  120,
                                  {.mSpeed = 2.5f, .mSpeedSpread = 0.9f, .mCone = 180, .mGravity = kGravity}),
                            kTunnel)));
    constexpr f32 kStirs = 3.4f; // seconds
    WriteEffect(file,
                kGraveEffect,
                makeEffect(kEarthSound),
                Join(Spread(Stream(MakeSmoke(kEarthDust, 0.55f, 1.8f, 0.16f, 0.65f),
                                   16,
                                   kStirs,
                                   {.mSpeed = 0.9f, .mSpeedSpread = 0.8f, .mCone = 65, .mGravity = 0.1f, .mDrag = 2}),
                            kGrave),
                     Spread(Stream(MakeDebris(ParticlePicture::Chip, kEarth, 0.8f, 0.06f),
                                   70,
                                   kStirs,
                                   {.mSpeed = 3.2f, .mSpeedSpread = 0.8f, .mCone = 35, .mGravity = kGravity}),
                            kGrave)));
}

void AddEffects(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kCommonFile);
    WriteParticlePictures(file);
    AddFires(file);
    AddExplosion(file, Names::kExplosionEffect, 1);
    AddExplosion(file, Names::kSmallBlast, 0.85f);
    AddExplosion(file, Names::kLargeBlast, 1.35f);
    AddExplosion(file, kCartBlastEffect, 2.3f);
    AddMuzzle(file, Names::kMuzzleSmokeEffect, 0.16f, 6);
    AddMuzzle(file, kBurstMuzzleEffect, 0.13f, 1);
    AddMuzzle(file, kQuietMuzzleEffect, 0.05f, 2);
    AddTracer(file);
    AddWake(file, Names::kBulletTrailEffect, 2.4f, {1.2f, 1.25f, 1.3f}, 0.5f);
    AddWake(file, Names::kBloodTrailEffect, 0.8f, kBlood, 0.9f);
    AddThrowArc(file);
    AddFuse(file);
    AddKegFuse(file);
    AddGlint(file);
    AddTagMarker(file);
    AddDrift(file);
    AddImpacts(file);
    AddStepDust(file);
    AddFalls(file);
    AddTorrent(file);
}
}
