#include "data/effects/effect_parts.h"

#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file_writer.h"

#include <algorithm>
#include <string>

namespace Kovra
{
void SetPictures(EffectLayer &layer, ParticlePicture picture)
{
    constexpr f32 kSide = 1.0f / kPicturesInRow;
    layer.mPicture = picture;
    TextureRef &texture = layer.mLook.mTexture;
    texture.mFrames.ClearBuffer();
    texture.mFrameRate = 0;
    texture.mIsTimed = texture.mLoops = texture.mStartsAnywhere = true;
    for (u32 i = 0; i < kPicturesInRow * kPicturesInRow; ++i)
    {
        const f32 left = f32(i % kPicturesInRow) * kSide, top = f32(i / kPicturesInRow) * kSide;
        texture.mFrames.GrowAndAppend({left, top, left + kSide, top + kSide, 0});
    }
}

static void SetThrow(EmitterTemplate &emitter, const Throw &way)
{
    SetSamples(emitter.mSpeedCurve, {way.mSpeed});
    SetSamples(emitter.mSpeedSpreadCurve, {way.mSpeedSpread});
    // Spreading around one axis and turning around the forward axis makes a round cone.
    SetSamples(emitter.mDirectionSpreadTrack, {Vector3{way.mCone / 180, 0, way.mCone > 0 ? 1.0f : 0}});
    SetSamples(emitter.mDirectionTrack, {Vector3{}});
    SetSamples(emitter.mChanceCurve, {1.0f});
    SetSamples(emitter.mAccelerationCurve, {1.0f});
    emitter.mAcceleration = kWorldDown * way.mGravity;
    if (way.mGravity != 0)
    {
        emitter.mFlags |= EmitterTemplate::Accelerates;
    }
    emitter.mDrag = way.mDrag;
    if (way.mDrag > 0)
    {
        emitter.mFlags |= EmitterTemplate::Drag;
    }
}

void SetBurst(EffectLayer &layer, u32 count, const Throw &way)
{
    SetThrow(layer.mEmitter, way);
    layer.mEmitter.mFlags |= EmitterTemplate::Burst;
    layer.mEmitter.mBurstCount = count;
    layer.mEmitter.mDuration = 1;
    DynamicArray<Vector4> &colours = layer.mLook.mColourTrack.mSamples;
    colours[0].w = std::max(colours[0].w, colours[1].w); // visible at once
}

void SetStream(EffectLayer &layer, f32 rate, f32 seconds, const Throw &way)
{
    SetThrow(layer.mEmitter, way);
    SetSamples(layer.mEmitter.mRateCurve, {rate});
    layer.mEmitter.mBurstCount = u32(rate * layer.mLook.GetLongestLife() * 1.1f) + 2;
    layer.mEmitter.mDuration = seconds;
}

EffectLayer MakeSmoke(const Vector3 &colour, f32 alpha, f32 lifetime, f32 size, f32 endSize)
{
    EffectLayer layer;
    SetPictures(layer, ParticlePicture::Puff);
    ParticleTemplate &look = layer.mLook;
    const auto fade = [&](f32 part) { return Vector4{colour.x, colour.y, colour.z, alpha * part}; };
    SetSamples(look.mColourTrack, {fade(0), fade(1), fade(0.85f), fade(0.6f), fade(0.35f), fade(0.15f), fade(0)});
    SetSamples(look.mSizeCurve, {size, size + (endSize - size) * 0.6f, endSize});
    SetSamples(look.mSizeSpreadCurve, {0.35f});
    SetSamples(look.mTurnCurve, {0.0f, 0.12f});
    look.mLifetime = lifetime * 0.75f;
    look.mLifetimeSpread = lifetime * 0.5f;
    look.mSoftness = 0.4f;
    look.mFlags = ParticleTemplate::Lit | ParticleTemplate::RandomLifetime | ParticleTemplate::SpinsBothWays |
                  ParticleTemplate::FadesNear;
    layer.mEmitter.mFlags |= EmitterTemplate::FeelsWind;
    layer.mEmitter.mWindFactor = 0.5f;
    look.mNearFadeEnd = 1.5f;
    look.mNearFadeStart = 0.2f;
    return layer;
}

EffectLayer MakeFire(f32 brightness, f32 lifetime, f32 size)
{
    EffectLayer layer;
    SetPictures(layer, ParticlePicture::Flame);
    ParticleTemplate &look = layer.mLook;
    SetSamples(look.mColourTrack,
               {Vector4{brightness, brightness * 0.9f, brightness * 0.7f, 0},
                Vector4{brightness, brightness * 0.85f, brightness * 0.6f, 0.9f},
                Vector4{brightness, brightness * 0.7f, brightness * 0.4f, 0.6f},
                Vector4{brightness * 0.8f, brightness * 0.4f, brightness * 0.2f, 0}});
    SetSamples(look.mSizeCurve, {size * 0.7f, size, size * 0.75f, size * 0.35f});
    SetSamples(look.mSizeSpreadCurve, {0.4f});
    look.mLifetime = lifetime * 0.75f;
    look.mLifetimeSpread = lifetime * 0.5f;
    look.mSoftness = 0.2f;
    look.mTexture.mBlendMode = BlendMode::Additive;
    look.mFlags = ParticleTemplate::FixedAngle | ParticleTemplate::RandomLifetime | ParticleTemplate::FlipsAcross;
    return layer;
}

EffectLayer MakeSparks(f32 brightness, f32 lifetime, f32 width)
{
    EffectLayer layer;
    SetPictures(layer, ParticlePicture::Spark);
    ParticleTemplate &look = layer.mLook;
    SetSamples(look.mColourTrack,
               {Vector4{brightness, brightness * 0.75f, brightness * 0.4f, 1},
                Vector4{brightness, brightness * 0.55f, brightness * 0.2f, 1},
                Vector4{brightness * 0.7f, brightness * 0.25f, brightness * 0.05f, 0.7f},
                Vector4{brightness * 0.4f, brightness * 0.08f, 0, 0}});
    SetSamples(look.mSizeCurve, {width, width * 0.6f});
    SetSamples(look.mSizeSpreadCurve, {0.5f});
    look.mLifetime = lifetime * 0.4f;
    look.mLifetimeSpread = lifetime * 0.8f;
    look.mStretchTime = 0.03f;
    look.mTexture.mBlendMode = BlendMode::Additive;
    look.mFlags = ParticleTemplate::Stretched | ParticleTemplate::RandomLifetime;
    return layer;
}

EffectLayer MakeDebris(ParticlePicture picture, const Vector3 &colour, f32 lifetime, f32 size)
{
    EffectLayer layer;
    SetPictures(layer, picture);
    ParticleTemplate &look = layer.mLook;
    const Vector4 solid = {colour.x, colour.y, colour.z, 1}, gone = {colour.x, colour.y, colour.z, 0};
    SetSamples(look.mColourTrack, {solid, solid, solid, solid, gone});
    SetSamples(look.mSizeCurve, {size});
    SetSamples(look.mSizeSpreadCurve, {0.75f});
    SetSamples(look.mTurnCurve, {0.0f, 2.5f});
    look.mLifetime = lifetime * 0.75f;
    look.mLifetimeSpread = lifetime * 0.5f;
    look.mFlags = ParticleTemplate::Lit | ParticleTemplate::RandomLifetime | ParticleTemplate::SpinsBothWays |
                  ParticleTemplate::FadesNear; // or one chip could fill the screen
    look.mNearFadeEnd = 1.1f;
    look.mNearFadeStart = 0.5f;
    return layer;
}

EffectLayer MakeFlash(const Vector3 &colour, f32 lifetime, f32 size)
{
    EffectLayer layer;
    SetPictures(layer, ParticlePicture::Spark);
    ParticleTemplate &look = layer.mLook;
    SetSamples(look.mColourTrack,
               {Vector4{colour.x, colour.y, colour.z, 1}, Vector4{colour.x, colour.y * 0.6f, colour.z * 0.3f, 0}});
    SetSamples(look.mSizeCurve, {size * 0.6f, size});
    look.mLifetime = lifetime;
    look.mSoftness = 0.3f;
    look.mTexture.mBlendMode = BlendMode::Additive;
    return layer;
}

void WriteEffect(ChunkFileWriter &file, const char *name, EffectTemplate effect, std::vector<EffectLayer> layers)
{
    for (u32 i = 0; i < layers.size(); ++i)
    {
        EffectLayer &layer = layers[i];
        const std::string part = std::string(name) + "." + std::to_string(i);
        layer.mEmitter.mParticle = HashName(part.c_str());
        WriteParticleTemplate(file, part.c_str(), layer.mLook, GetPictureName(layer.mPicture));
        WriteEmitterTemplate(file, part.c_str(), layer.mEmitter);
        effect.mElements.GrowAndAppend({.mTemplate = HashName(part.c_str()),
                                        .mOffset = layer.mOffset,
                                        .mStartTime = layer.mStartTime,
                                        .mShape = layer.mShape});
    }
    WriteEffectTemplate(file, name, effect);
}
}
