#pragma once

#include "core/maths/curve.h"

namespace Kovra
{
/// How particles are emitted, and what moves them. Some curves run over the emitter's pass, some over the age of a
/// particle.
struct EmitterTemplate
{
    enum Flags : u32
    {
        FeelsWind = 0x1,
        Bounces = 0x2, // off the effect's plane
        HasTimeScale = 0x8,
        CarriesParticles = 0x10, // when it moves
        Burst = 0x20,            // all at once
        Turbulent = 0x80,
        DragBySize = 0x100,
        Drag = 0x200,
        Accelerates = 0x400,
        Attracts = 0x800, // to the effect
        InheritsVelocity = 0x1000,
        ActsByDistance = 0x2000,
        ScalesSpeed = 0x8000,
        StopsAtOnce = 0x10000,
        TurnsParticles = 0x20000,
        ByVolume = 0x40000,     // rate and count for each cubic metre of the shape
        StaysInShape = 0x80000, // the bounds leave out the flight of the particles
        ByArea = 0x100000,
    };

    // Over the pass. Angles in half turns about x, y and z: particles leave along the emitter's +z.
    FloatCurve mSpeedCurve;
    Vector3Track mDirectionTrack;
    FloatCurve mSpeedSpreadCurve; // the fraction of the speed that some of them may lack
    Vector3Track mDirectionSpreadTrack;
    FloatCurve mRateCurve; // particles a second
    FloatCurve mChanceCurve;
    // Over the age of a particle.
    FloatCurve mAccelerationCurve;
    FloatCurve mTurbulenceCurve;

    Vector3 mAcceleration; // times its curve; +y is down
    NameHash mParticle = 0;
    f32 mDuration = 1; // seconds of a pass
    f32 mDrag = 0;     // 30 stops a particle within a thirtieth of a second
    f32 mBounce = 0.5f;
    f32 mFriction = 1;
    f32 mTimeScale = 1;
    f32 mInheritVelocity = 1;
    f32 mTurbulenceFrequency = 1; // a metre
    // It starts when a camera has been between these distances, in metres, for the delay, in seconds.
    f32 mActivationNear = 0;
    f32 mActivationFar = 100;
    f32 mActivationDelay = 5;
    u32 mBurstCount = 32;    // also the maximum that live at once
    i32 mSourceElement = -1; // particles are born where those of this element are
    f32 mWindFactor = 1;
    u32 mFlags = 0;
};

bool ReadEmitterTemplate(EmitterTemplate &emitter, Stream &stream, u32 version);
/// Writes a whole chunk.
void WriteEmitterTemplate(Stream &file, const char *name, const EmitterTemplate &emitter);
}
