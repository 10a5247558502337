#include "effects/data/emitter_template.h"

#include "effects/data/template_chunk.h"

namespace Kovra
{
static constexpr u32 kVersion = 8;

static void TransferFields(RecordFields &fields, const EmitterTemplate &emitter)
{
    fields(emitter.mSpeedCurve, emitter.mDirectionTrack, emitter.mSpeedSpreadCurve, emitter.mDirectionSpreadTrack);
    fields(emitter.mRateCurve, emitter.mChanceCurve, emitter.mAccelerationCurve, emitter.mTurbulenceCurve);
    fields(emitter.mAcceleration, emitter.mParticle, emitter.mDuration, emitter.mDrag, emitter.mBounce);
    fields(emitter.mFriction, emitter.mTimeScale, emitter.mInheritVelocity, emitter.mTurbulenceFrequency);
    fields(emitter.mActivationNear, emitter.mActivationFar, emitter.mActivationDelay, emitter.mBurstCount);
    fields(emitter.mSourceElement, emitter.mWindFactor, emitter.mFlags);
}

bool ReadEmitterTemplate(EmitterTemplate &emitter, Stream &stream, u32 version)
{
    if (version != kVersion)
    {
        return false;
    }
    ReadRecord(stream, emitter);
    return !stream.HasFailed();
}

void WriteEmitterTemplate(Stream &file, const char *name, const EmitterTemplate &emitter)
{
    BeginTemplateChunk(file, "FXST", kVersion, name);
    WriteRecord(file, emitter);
    EndChunk(file);
}
}
