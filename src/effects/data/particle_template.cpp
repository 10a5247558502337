#include "effects/data/particle_template.h"

#include "effects/data/template_chunk.h"

namespace Kovra
{
static constexpr u32 kOldVersion = 18;
static constexpr u32 kNewestVersion = 19;

// A file is read by one thread, and the particles stand before the effects that use them.
static thread_local f32 sCarriedProbeScale = -1;

static void CarryProbeScale(f32 scale)
{
    if (sCarriedProbeScale < 0)
    {
        sCarriedProbeScale = scale;
    }
    else if (sCarriedProbeScale != scale)
    {
        sCarriedProbeScale = 0.5f;
    }
}

f32 TakeCarriedProbeScale()
{
    const f32 scale = sCarriedProbeScale;
    sCarriedProbeScale = -1;
    return scale;
}

bool ReadParticleTemplate(ParticleTemplate &particle, Stream &stream, u32 version)
{
    if (version != kOldVersion && version != kNewestVersion)
    {
        return false;
    }
    ReadFiniteCurve(particle.mColourTrack, stream);
    ReadFiniteCurve(particle.mSizeCurve, stream);
    ReadFiniteCurve(particle.mTurnCurve, stream);
    ReadFiniteCurve(particle.mSizeSpreadCurve, stream);
    ReadTextureRef(particle.mTexture, stream);
    particle.mLifetime = ReadStreamFiniteF32(stream);
    particle.mLifetimeSpread = ReadStreamFiniteF32(stream);
    particle.mStretchTime = ReadStreamFiniteF32(stream);
    particle.mAngle = ReadStreamFiniteF32(stream);
    particle.mAngleCount = ReadStreamU32(stream);
    if (version == kOldVersion)
    {
        SkipStreamBytes(stream, 4);
    }
    particle.mNearFadeEnd = ReadStreamFiniteF32(stream);
    particle.mNearFadeStart = ReadStreamFiniteF32(stream);
    particle.mFlags = ReadStreamU32(stream);
    particle.mFarFadeStart = ReadStreamFiniteF32(stream);
    particle.mFarFadeEnd = ReadStreamFiniteF32(stream);
    particle.mSoftness = ReadStreamFiniteF32(stream);
    particle.mBirthSound = ReadStreamU32(stream);
    if (version == kOldVersion)
    {
        const f32 scale = ReadStreamFiniteF32(stream);
        if (particle.mFlags & ParticleTemplate::Lit)
        {
            CarryProbeScale(scale);
        }
    }
    if (particle.mFlags & ParticleTemplate::KeepsAngle)
    {
        particle.mFlags &= ~u32(ParticleTemplate::KeepsAngle);
        InitCurveFromPoints(particle.mTurnCurve, 16, 1000.0f, 1000.0f, 0, 1);
    }
    return !stream.HasFailed();
}

void WriteParticleTemplate(Stream &file, const char *name, const ParticleTemplate &particle, const char *texture)
{
    BeginTemplateChunk(file, "FXPT", kNewestVersion, name);
    WriteSampledCurve(particle.mColourTrack, file);
    WriteSampledCurve(particle.mSizeCurve, file);
    WriteSampledCurve(particle.mTurnCurve, file);
    WriteSampledCurve(particle.mSizeSpreadCurve, file);
    WriteTextureRef(particle.mTexture, texture, file);
    WriteStreamF32(file, particle.mLifetime);
    WriteStreamF32(file, particle.mLifetimeSpread);
    WriteStreamF32(file, particle.mStretchTime);
    WriteStreamF32(file, particle.mAngle);
    WriteStreamU32(file, particle.mAngleCount);
    WriteStreamF32(file, particle.mNearFadeEnd);
    WriteStreamF32(file, particle.mNearFadeStart);
    WriteStreamU32(file, particle.mFlags);
    WriteStreamF32(file, particle.mFarFadeStart);
    WriteStreamF32(file, particle.mFarFadeEnd);
    WriteStreamF32(file, particle.mSoftness);
    WriteStreamU32(file, particle.mBirthSound);
    EndChunk(file);
}
}
