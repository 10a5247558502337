#include "effects/data/emitter_template.h"

#include "effects/data/template_chunk.h"

namespace Kovra
{
static constexpr u32 kVersion = 8;

bool ReadEmitterTemplate(EmitterTemplate &emitter, Stream &stream, u32 version)
{
    if (version != kVersion)
    {
        return false;
    }
    ReadFiniteCurve(emitter.mSpeedCurve, stream);
    ReadFiniteCurve(emitter.mDirectionTrack, stream);
    ReadFiniteCurve(emitter.mSpeedSpreadCurve, stream);
    ReadFiniteCurve(emitter.mDirectionSpreadTrack, stream);
    ReadFiniteCurve(emitter.mRateCurve, stream);
    ReadFiniteCurve(emitter.mChanceCurve, stream);
    ReadFiniteCurve(emitter.mAccelerationCurve, stream);
    ReadFiniteCurve(emitter.mTurbulenceCurve, stream);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        emitter.mAcceleration[axis] = ReadStreamFiniteF32(stream);
    }
    emitter.mParticle = ReadStreamU32(stream);
    for (f32 *value : {&emitter.mDuration,
                       &emitter.mDrag,
                       &emitter.mBounce,
                       &emitter.mFriction,
                       &emitter.mTimeScale,
                       &emitter.mInheritVelocity,
                       &emitter.mTurbulenceFrequency,
                       &emitter.mActivationNear,
                       &emitter.mActivationFar,
                       &emitter.mActivationDelay})
    {
        *value = ReadStreamFiniteF32(stream);
    }
    emitter.mBurstCount = ReadStreamU32(stream);
    emitter.mSourceElement = ReadStreamI32(stream);
    emitter.mWindFactor = ReadStreamFiniteF32(stream);
    emitter.mFlags = ReadStreamU32(stream);
    return !stream.HasFailed();
}

void WriteEmitterTemplate(Stream &file, const char *name, const EmitterTemplate &emitter)
{
    BeginTemplateChunk(file, "FXST", kVersion, name);
    WriteSampledCurve(emitter.mSpeedCurve, file);
    WriteSampledCurve(emitter.mDirectionTrack, file);
    WriteSampledCurve(emitter.mSpeedSpreadCurve, file);
    WriteSampledCurve(emitter.mDirectionSpreadTrack, file);
    WriteSampledCurve(emitter.mRateCurve, file);
    WriteSampledCurve(emitter.mChanceCurve, file);
    WriteSampledCurve(emitter.mAccelerationCurve, file);
    WriteSampledCurve(emitter.mTurbulenceCurve, file);
    WriteStreamVector3(file, emitter.mAcceleration);
    WriteStreamU32(file, emitter.mParticle);
    for (const f32 value : {emitter.mDuration,
                            emitter.mDrag,
                            emitter.mBounce,
                            emitter.mFriction,
                            emitter.mTimeScale,
                            emitter.mInheritVelocity,
                            emitter.mTurbulenceFrequency,
                            emitter.mActivationNear,
                            emitter.mActivationFar,
                            emitter.mActivationDelay})
    {
        WriteStreamF32(file, value);
    }
    WriteStreamU32(file, emitter.mBurstCount);
    WriteStreamI32(file, emitter.mSourceElement);
    WriteStreamF32(file, emitter.mWindFactor);
    WriteStreamU32(file, emitter.mFlags);
    EndChunk(file);
}
}
