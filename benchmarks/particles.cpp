// 1,000 effects with 16 particles each, all in view: one update with everything that is drawn of them.

#include "bench.h"
#include "core/console/run.h"
#include "core/text/name_hash.h"
#include "core/threads/task_system.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"
#include "effects/data/effect_template.h"
#include "effects/data/emitter_template.h"
#include "effects/data/particle_template.h"
#include "effects/effects.h"
#include "effects/particles/particle_emitter.h"
#include "effects/runtime/effect_instance.h"
#include "effects/runtime/effect_list.h"
#include "render/core/renderer.h"
#include "render/core/view_drivers.h"
#include "render/screen/scene_copy.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace Kovra
{
static constexpr u32 kEffects = 1000;
static constexpr u32 kFrames = 200;
static constexpr u32 kParticlesEach = 16; // 16,000: all that a picture has room for

// Appends one sample. Calls on the same curve add up, so their order is the order of the samples.
template <class Value>
static void SetSample(Curve<Value> &curve, const Value &value)
{
    curve.mSamples.GrowAndAppend(value);
}

// Builds an effect, its emitter and its particle in code and loads them through a chunk file. All
// three are named "smoke" and refer to each other by the hash of that name: the effect's element
// to the emitter, and the emitter to the particle.
static void LoadSmoke()
{
    ParticleTemplate particle;
    // The smoke appears quickly from nothing, then fades to a fifth.
    for (const f32 alpha : {0.0f, 1.0f, 0.5f, 0.2f})
    {
        SetSample(particle.mColourTrack, Vector4{1, 1, 1, alpha});
    }
    SetSample(particle.mSizeCurve, 0.2f);
    SetSample(particle.mSizeCurve, 0.5f);
    SetSample(particle.mTurnCurve, 0.5f);
    // 200 frames at 1/60 s are about 3.3 s. With a lifetime and durations of 1000, nothing ends
    // during the run, and the number of particles stays the same.
    particle.mLifetime = 1000;
    EmitterTemplate emitter;
    SetSample(emitter.mSpeedCurve, 1.0f);
    SetSample(emitter.mDirectionSpreadTrack, Vector3{0.1f, 0, 1});
    SetSample(emitter.mChanceCurve, 1.0f);
    SetSample(emitter.mAccelerationCurve, 1.0f);
    emitter.mAcceleration = {0, -0.2f, 0};
    emitter.mDrag = 2;
    emitter.mFlags = EmitterTemplate::Burst | EmitterTemplate::Accelerates | EmitterTemplate::Drag;
    emitter.mBurstCount = kParticlesEach;
    emitter.mDuration = 1000;
    emitter.mParticle = HashName("smoke");
    EffectTemplate effect;
    effect.mPassDuration = 1000;
    effect.mElements.GrowAndAppend({.mTemplate = HashName("smoke")});
    ChunkFileWriter file;
    WriteParticleTemplate(file, "smoke", particle, "none");
    WriteEmitterTemplate(file, "smoke", emitter);
    WriteEffectTemplate(file, "smoke", effect);
    MemoryStream stream(file.Finish());
    ReadChunks(stream, "smoke");
}

// Folds the raw bits of all particles into one number. Each step multiplies by 31, so the order of
// effects and particles matters as well as their values.
static u32 HashParticles()
{
    u32 hash = 0;
    for (const EffectInstance *effect : GetEffects())
    {
        // The cast relies on LoadSmoke, which gives the effect exactly one element, an emitter.
        for (const Particle &particle : static_cast<ParticleEmitter *>(effect->GetElements()[0])->GetParticles())
        {
            u32 words[sizeof(Particle) / 4];
            // Copying the bytes allows floats to be read as integers without breaking the aliasing
            // rules.
            std::memcpy(words, &particle, sizeof(words));
            for (const u32 word : words)
            {
                hash = hash * 31 + word;
            }
        }
    }
    return hash;
}

static void MeasureWithWorkers(i32 workers)
{
    // The count has to be set before the task system starts.
    SetWorkerCount(workers);
    InitTaskSystem();
    InitEffects();
    LoadSmoke();
    for (u32 i = 0; i < kEffects; ++i)
    {
        // A grid of 40 by 25 at depth 40: effect 0 is at (-20, -12) and effect 999 at (19, 12).
        SpawnEffectAt({f32(i % 40) - 20, f32(i / 40) - 12, 40}, kWorldUp, HashName("smoke"));
    }
    f64 best = 1e30;
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        ++gFrameTimer.mFrameCounter;
        // Wall time, since the main thread waits for the workers. The wait belongs inside the
        // measured part, or only the handing out of work would be counted.
        const f64 start = GetBenchmarkTime();
        ProcessEffectQueues();
        StartEffectUpdate();
        WaitEffectUpdate();
        best = std::min(best, GetBenchmarkTime() - start);
        RenderGameFrame(); // gives the vertices' memory back
    }
    char name[100];
    std::snprintf(name, sizeof(name), "1,000 effects, 16,000 particles, %d workers", workers);
    ReportBenchmark(name, best, 0, 2e-3);
    // Every run spawns the same effects and takes the same number of frames, so the hashes for 0,
    // 1 and 7 workers can be compared to see whether threading changes the outcome.
    std::printf("state after %u frames: %08x\n", kFrames, HashParticles());
    ShutdownEffects();
    ShutdownTaskSystem();
    SetWorkerCount(-1);
}

void Bench_particles()
{
    InitConsole();
    ResizeWindowToClient(320, 180);
    InitRenderer();
    ApplyCamera({.mPosition = {0, 0, 0}, .mFov = 1.2f});
    gFrameTimer.mScaledFrameTime = 1.0f / 60;
    for (const i32 workers : {0, 1, 7})
    {
        MeasureWithWorkers(workers);
    }
    ReleaseScreenEffectResources();
    ReleaseRendererResources();
    ShutdownConsole();
}
}
