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

static void TransferParticle(RecordFields &fields, const ParticleTemplate &particle, u32 version, const char *texture)
{
    fields(particle.mColourTrack, particle.mSizeCurve, particle.mTurnCurve, particle.mSizeSpreadCurve);
    TransferTextureRef(fields, particle.mTexture, texture);
    fields(particle.mLifetime, particle.mLifetimeSpread, particle.mStretchTime, particle.mAngle, particle.mAngleCount);
    fields.Unused(version == kOldVersion ? 4 : 0);
    fields(particle.mNearFadeEnd, particle.mNearFadeStart, particle.mFlags);
    fields(particle.mFarFadeStart, particle.mFarFadeEnd, particle.mSoftness, particle.mBirthSound);
    const f32 probeScale = version == kOldVersion ? fields.Value(0.0f) : 0;
    if (version == kOldVersion && particle.mFlags & ParticleTemplate::Lit)
    {
        CarryProbeScale(probeScale);
    }
}

bool ReadParticleTemplate(ParticleTemplate &particle, Stream &stream, u32 version)
{
    if (version != kOldVersion && version != kNewestVersion)
    {
        return false;
    }
    RecordFields fields(stream, true);
    TransferParticle(fields, particle, version, nullptr);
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
    RecordFields fields(file, false);
    TransferParticle(fields, particle, kNewestVersion, texture);
    EndChunk(file);
}
}
