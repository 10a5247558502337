/*
 * Builds small effects in memory, loads them through the ordinary chunk reader and steps them
 * frame by frame, so that tests can measure what flies. EffectRecords holds the templates that a
 * test changes before Write turns them into chunks. EffectsFixture reads those chunks, returns the
 * hashed name for spawning, and moves the global frame timer by hand. As loading goes through
 * bytes, a change to the records after Load has no effect on the loaded templates.
 */
#pragma once

#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "effects/data/effect_stores.h"
#include "effects/data/effect_template.h"
#include "effects/data/emitter_template.h"
#include "effects/data/particle_template.h"
#include "effects/effects.h"
#include "effects/particles/particle_emitter.h"
#include "effects/runtime/effect_instance.h"
#include "effects/runtime/effect_list.h"
#include "render/core/view.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

namespace Kovra
{
// Replaces all samples; an empty list leaves the curve without any. A failed ASSERT_TRUE returns
// from this function only, so the caller carries on.
template <class Value>
void SetSamples(Curve<Value> &curve, const std::vector<Value> &samples)
{
    curve.mSamples.ClearBuffer();
    ASSERT_TRUE(curve.mSamples.ReserveArray(u32(samples.size())));
    for (const Value &sample : samples)
    {
        curve.mSamples.AppendToArray(sample);
    }
}

/// An effect with one emitter, which emits white particles along +z.
struct EffectRecords
{
    explicit EffectRecords(f32 rate = 20)
    {
        // Single samples keep every curve constant. With a lifetime of 2 seconds and 20 particles
        // a second, about 40 particles fly once the first ones begin to die.
        SetSamples<Vector4>(mParticle.mColourTrack, {{1, 1, 1, 1}});
        SetSamples<f32>(mParticle.mSizeCurve, {0.1f});
        mParticle.mLifetime = 2;
        SetSamples<f32>(mEmitter.mSpeedCurve, {3});
        SetSamples<f32>(mEmitter.mRateCurve, {rate});
        SetSamples<f32>(mEmitter.mChanceCurve, {1});
        SetSamples<f32>(mEmitter.mAccelerationCurve, {1});
        mEmitter.mBurstCount = 1000;
        mEmitter.mDuration = 10;
        mEffect.mPassDuration = 10;
    }

    void Write(Stream &file, const char *name, const char *texture = "none")
    {
        // Particle, emitter and effect share one name, and their links are its hash. They are set
        // here because the name is known only now.
        mEmitter.mParticle = HashName(name);
        WriteParticleTemplate(file, name, mParticle, texture);
        WriteEmitterTemplate(file, name, mEmitter);
        EffectElement element = mElement;
        element.mTemplate = HashName(name);
        // Emptied first, so that a second Write does not add a second element.
        mEffect.mElements.ClearBuffer();
        mEffect.mElements.GrowAndAppend(element);
        WriteEffectTemplate(file, name, mEffect);
    }

    ParticleTemplate mParticle;
    EmitterTemplate mEmitter;
    EffectElement mElement;
    EffectTemplate mEffect;
};

/// Effects without pictures, sounds and clock. The test sets the length of each frame.
class EffectsFixture : public testing::Test
{
protected:
    void SetUp() override
    {
        InitFrameTimer();
        SetUpMainView();
        InitEffects();
    }

    void TearDown() override { ShutdownEffects(); }

    void Load(ChunkFileWriter &file)
    {
        MemoryStream stream(file.Finish());
        EXPECT_TRUE(ReadChunks(stream, "effects"));
    }

    NameHash Load(EffectRecords &records, const char *name = "effect")
    {
        ChunkFileWriter file;
        records.Write(file, name);
        Load(file);
        return HashName(name);
    }

    void Frame(f32 seconds)
    {
        // The clock must move before the queues are processed and the update starts, as both
        // belong to the new frame.
        gFrameTimer.mScaledFrameTime = seconds;
        gFrameTimer.mScaledTime += seconds;
        ++gFrameTimer.mFrameCounter;
        ProcessEffectQueues();
        StartEffectUpdate();
    }

    void Run(f32 seconds, f32 frame = 1.0f / 60)
    {
        // Rounds to the nearest whole number of frames: 0.05 seconds at 1/60 gives 3, even if the
        // division yields 2.9999.
        for (i32 frames = i32(seconds / frame + 0.5f); frames > 0; --frames)
        {
            Frame(frame);
        }
    }
};

/// Returns the particles of the effect's first element.
inline Span<const Particle> GetParticles(EffectHandle handle)
{
    const EffectInstance *effect = FindEffect(handle);
    // The cast is unchecked, so element 0 must be an emitter. An effect that is gone gives an
    // empty span.
    return effect ? static_cast<const ParticleEmitter *>(effect->GetElements()[0])->GetParticles()
                  : Span<const Particle>();
}

// FNV-1a, but fed with 32-bit words instead of bytes. The order of effects, elements and particles
// counts too, and every element must be an emitter.
inline u64 HashAllParticles()
{
    u64 hash = 0xcbf29ce484222325;
    WaitEffectUpdate();
    for (const EffectInstance *effect : GetEffects())
    {
        for (const ElementInstance *element : effect->GetElements())
        {
            for (const Particle &particle : static_cast<const ParticleEmitter *>(element)->GetParticles())
            {
                u32 words[sizeof(Particle) / 4];
                std::memcpy(words, &particle, sizeof(words));
                for (const u32 word : words)
                {
                    hash = (hash ^ word) * 0x100000001b3;
                }
            }
        }
    }
    return hash;
}
}
