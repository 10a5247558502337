/*
 * Tests the life, movement, bounds and lights of effects, and how they stand up to odd data and to
 * threads. Most tests change an EffectRecords, load it, spawn an effect, run a set time and
 * compare particles or states with values worked out by hand. Time passes only through Frame and
 * Run, so the waits in each test follow from its pass duration and particle lifetime. Worker
 * counts and the lamp callback are global and outlast a test, which is why the tests that set them
 * also put them back.
 */
#include "tests/effects/effect_records.h"

#include "core/maths/spline.h"
#include "core/threads/task_system.h"
#include "effects/world/affectors.h"
#include "render/lights/render_light.h"
#include "render/materials/material_drawing.h"

#include <cmath>

namespace Kovra
{
class Effects : public EffectsFixture
{
};

// Ten metres along +z, near enough for the camera in the distance test below, whose limit is 20.
static const Vector3 kInView = {0, 0, 10};

/// Particles must not depend on the number of steps.
class EffectFlight : public EffectsFixture, public testing::WithParamInterface<i32>
{
};
INSTANTIATE_TEST_SUITE_P(FramesASecond, EffectFlight, testing::Values(30, 60, 120));

TEST_P(EffectFlight, FollowsTheFormula)
{
    // Five seconds are run at each frame rate, and the same closed formula must hold for all of
    // them.
    const f32 frame = 1.0f / f32(GetParam());
    EffectRecords records(20);
    records.mEmitter.mFlags = EmitterTemplate::Accelerates;
    records.mEmitter.mAcceleration = {0, 9.8f, 0};
    const EffectHandle handle = SpawnEffectAt(kInView, {1, 0, 0}, Load(records));
    Run(5, frame);
    const Span<const Particle> particles = GetParticles(handle);
    EXPECT_NEAR(particles.mCount, 40, 1);
    for (const Particle &particle : particles)
    {
        // mAge is a fraction of the lifetime: 0.5 of 2 seconds is 1 second. By then a particle is
        // 3 metres along x and 4.9 along y.
        const f32 time = particle.mAge * records.mParticle.mLifetime;
        const Vector3 place = kInView + Vector3{3, 0, 0} * time + Vector3{0, 9.8f, 0} * (0.5f * time * time);
        // Allows the way flown in half a frame, since births fall between frames. At 60 frames a
        // second and an age of 1 second the speed is about 10.25, which allows 0.087 metres.
        EXPECT_LE(Length3(particle.mPosition - place), Length3(particle.mVelocity) * frame / 2 + 0.002f) << time;
    }
}

TEST_F(Effects, LiveAsLongAsTheirHandlesSay)
{
    EffectRecords records;
    records.mEffect.mPassDuration = 1;
    const NameHash name = Load(records);
    EXPECT_EQ(SpawnEffectAt(kInView, kWorldUp, HashName("unknown")), kNoEffect);

    EffectHandle once = SpawnEffectAt(kInView, kWorldUp, name);
    const EffectHandle kept = SpawnEffectAt(kInView, kWorldUp, name, kEffectInAllViews | kEffectIsKept);
    const EffectHandle idle = SpawnEffectAt(kInView, kWorldUp, name, kEffectInAllViews | kEffectStartsIdle);
    EffectHandle released = SpawnEffectAt(kInView, kWorldUp, name);
    Run(0.5f);
    EXPECT_EQ(GetEffectState(once), EffectState::Running);
    EXPECT_EQ(GetEffectState(idle), EffectState::Idle);
    EXPECT_EQ(GetParticles(idle).mCount, 0u);
    EXPECT_TRUE(SetEffectPosition(once, kInView));
    // ReleaseEffect takes the handle by reference and empties it, so the second call gets an empty
    // handle and must accept it.
    ReleaseEffect(released);
    EXPECT_EQ(released, kNoEffect);
    ReleaseEffect(released);

    // The clock is now at 1.5 seconds. The pass ended at 1, but particles born just before that
    // live until about 3.
    Run(1);
    EXPECT_EQ(GetEffectState(once), EffectState::Stopping); // its particles still fly
    EXPECT_EQ(GetEffectCount(), 3u);
    // At 3.6 seconds the last particle is gone. The finished effect still answers with a state,
    // and the failed SetEffectPosition empties the handle.
    Run(2.1f);
    EXPECT_EQ(GetEffectState(once), EffectState::Finished);
    EXPECT_FALSE(SetEffectPosition(once, kInView));
    EXPECT_EQ(once, kNoEffect);
    // A kept effect falls idle where others finish, so the same handle can start it again.
    EXPECT_EQ(GetEffectState(kept), EffectState::Idle);
    RestartEffect(kept);
    Run(0.5f);
    EXPECT_GT(GetParticles(kept).mCount, 5u);
    // With true the particles vanish at once, without waiting for their lifetime.
    StopEffect(kept, true);
    EXPECT_EQ(GetParticles(kept).mCount, 0u);
    EXPECT_EQ(GetEffectState(kept), EffectState::Idle);

    // Ends when the effects are full and the spawn returns kNoEffect, which counts as false.
    while (SpawnEffectAt(kInView, kWorldUp, name))
    {
    }
    EXPECT_EQ(GetEffectCount(), kMaxEffects);
    ResetEffectsForLevel();
    EXPECT_EQ(GetEffectCount(), 0u);
}

TEST_F(Effects, PreviewsBeginAndEndWithinAPass)
{
    EffectRecords records;
    records.mEffect.mPassDuration = records.mEmitter.mDuration = 1;
    const NameHash name = Load(records);
    const EffectHandle late = SpawnTimedEffect(kInView, {}, name, 0.4f, 0.8f);
    Run(0.1f);
    ASSERT_GT(GetParticles(late).mCount, 0u);
    // An age of 0.3 is 0.6 seconds of a 2 second life, though only 0.1 seconds have been run.
    EXPECT_GT(GetParticles(late)[0].mAge, 0.3f) << "as if it had begun with the pass";
    Run(0.2f);
    EXPECT_EQ(GetEffectState(late), EffectState::Running);
    // Half a second has been run. Were the particles left to fly, the effect would still be
    // stopping here.
    Run(0.2f);
    EXPECT_EQ(GetEffectState(late), EffectState::Finished) << "its particles go with it";
}

TEST_F(Effects, ShineWhileTheirCurveSaysSo)
{
    EffectRecords records;
    records.mEffect.mPassDuration = 1;
    records.mEffect.mFlags = EffectTemplate::HasLight;
    SetSamples<Vector4>(records.mEffect.mLightColourTrack, {{1, 0.5f, 0, 1}});
    // Only the start of the 1 second pass is bright. The light is counted at 0.1 seconds, while it
    // shines, and at 0.5, when the curve has reached zero.
    SetSamples<f32>(records.mEffect.mLightIntensityCurve, {4, 0, 0, 0, 0});
    const auto countLights = []
    {
        u32 count = 0;
        for (const auto light : GetRenderLightPool())
        {
            // Counts enabled lights, as a light in the pool may be switched off.
            count += light.mRecord.Has(RenderLight::Enabled);
        }
        return count;
    };
    SpawnEffectAt(kInView, kWorldUp, Load(records));
    Frame(0.05f);
    Frame(0.05f);
    EXPECT_EQ(countLights(), 1u);
    Run(0.4f);
    EXPECT_EQ(countLights(), 0u);
}

TEST_F(Effects, SmokeThatStandsStillDarkensWithTheLampBesideIt)
{
    // The callback is a plain function pointer, so its lambda can capture nothing and reads a
    // static instead. The static keeps its value between runs, hence the assignment.
    static f32 sLamp;
    sLamp = 1;
    gGetLampsAt = [](const Vector3 &) { return AmbientLight{{0, 0, 0, sLamp}, {0, 0, 0, sLamp}, {0, 0, 0, sLamp}}; };
    EffectRecords records;
    records.mParticle.mFlags |= ParticleTemplate::Lit;
    const EffectHandle smoke = SpawnEffectAt(kInView, kWorldUp, Load(records));
    Run(0.2f);
    const f32 lit = FindEffect(smoke)->mProbeColour.x;
    sLamp = 0;
    Run(0.1f);
    // The colour follows the lamp gradually: 0.1 seconds after the lamp went out, half of the
    // light is left.
    EXPECT_NEAR(FindEffect(smoke)->mProbeColour.x, lit / 2, 0.01f);
    // The pointer is global and would light the effects of later tests. The checks above are
    // EXPECT, which do not return early and skip this line.
    gGetLampsAt = nullptr;
}

TEST_F(Effects, OneThatWasMovedWhileIdleBeginsWhereItIs)
{
    // The high rate gives about 30 particles in the 0.05 seconds after the restart.
    EffectRecords records(600);
    records.mEffect.mPassDuration = 0.5f;
    records.mEmitter.mFlags = EmitterTemplate::InheritsVelocity;
    EffectHandle smoke = SpawnEffectAt(kInView, kWorldUp, Load(records), kEffectInAllViews | kEffectIsKept);
    // The pass of 0.5 seconds and the particle life of 2 are both over by now.
    Run(3);
    ASSERT_EQ(GetEffectState(smoke), EffectState::Idle);
    constexpr Vector3 kElsewhere = {5, 0, 10};
    SetEffectPosition(smoke, kElsewhere);
    RestartEffect(smoke);
    Run(0.05f);
    ASSERT_GT(GetParticles(smoke).mCount, 5u);
    for (const Particle &particle : GetParticles(smoke))
    {
        // At 3 metres a second nothing gets further than 0.15 metres in this time. If the jump of
        // 5 metres counted as movement, inherited velocity would throw the particles far beyond
        // the limit.
        EXPECT_LT(Length3(particle.mPosition - kElsewhere), 0.5f);
    }
}

TEST_F(Effects, BounceOffTheirPlaneAndFlyAlongTheirPath)
{
    EffectRecords records(20);
    records.mEmitter.mFlags = EmitterTemplate::Bounces;
    records.mEmitter.mFriction = 0;
    const NameHash name = Load(records);
    const EffectHandle ball = SpawnEffectAt(kInView, {1, 0, 0}, name);
    // The plane is 1.5 metres ahead, so a particle meets it after half a second. Its normal has
    // length 2, which must not change the bounce.
    SetEffectPlane(ball, kInView + Vector3{1.5f, 0, 0}, {-2, 0, 0});
    Spline path;
    const Vector3 points[] = {kInView, kInView + Vector3{0, 0, 2}, kInView + Vector3{2, 0, 2}};
    ASSERT_TRUE(SetSplinePoints(path, points));
    // Starts along x although the path first leads along z, so the particles must take their
    // direction from the path.
    const EffectHandle led = SpawnEffectAt(kInView, {1, 0, 0}, name);
    SetEffectPath(led, &path);
    Run(3);
    ASSERT_GT(GetParticles(ball).mCount, 30u);
    u32 returning = 0;
    for (const Particle &particle : GetParticles(ball))
    {
        // The extra 0.05 metres is one frame of flight, 3 / 60.
        EXPECT_LT(particle.mPosition.x, 1.55f);
        // Particles older than 0.5 seconds have bounced: about 1.5 seconds of births at 20 a
        // second, or 30.
        returning += particle.mVelocity.x < 0;
        EXPECT_NEAR(std::fabs(particle.mVelocity.x), particle.mVelocity.x < 0 ? 1.5f : 3, 0.01f) << "half is lost";
    }
    EXPECT_GT(returning, 20u);

    // 4 metres at 3 metres a second: particles at the end have disappeared.
    const Span<const Particle> particles = GetParticles(led);
    // The path takes about 4 / 3 seconds, so some 27 particles are left instead of the 40 that a
    // full lifetime would give.
    EXPECT_NEAR(particles.mCount, 20 * path.GetLength() / 3, 3);
    for (const Particle &particle : particles)
    {
        const f32 distance = particle.mAge * records.mParticle.mLifetime * 3;
        EXPECT_LT(Length3(particle.mPosition - GetSplinePoint(path, distance)), 0.1f) << distance;
    }
}

TEST_F(Effects, SomeOnlyActWhereACameraIsNear)
{
    EffectRecords records(20);
    records.mEmitter.mFlags = EmitterTemplate::ActsByDistance;
    records.mEmitter.mActivationFar = 20;
    records.mEmitter.mActivationDelay = 1;
    // At 30 metres the effect is beyond the activation distance of 20; the later move to 10 metres
    // brings it inside.
    EffectHandle smoke = SpawnEffectAt(kInView * 3, kWorldUp, Load(records));
    Run(3.1f);
    EXPECT_EQ(GetParticles(smoke).mCount, 0u) << "the camera is too far away";
    SetEffectPosition(smoke, kInView);
    // Still short of the delay of 1 second, which runs from the move and not from the spawn.
    Run(0.9f);
    EXPECT_EQ(GetParticles(smoke).mCount, 0u) << "it takes its time";
    // 1.9 seconds after the move the emitter has worked for 0.9 seconds, which makes about 18
    // particles.
    Run(1);
    EXPECT_GT(GetParticles(smoke).mCount, 10u);
}

/// Checks only particles that can be seen; others may be anywhere.
static bool AreParticlesInside(const EffectInstance &effect)
{
    const Bounds &box = effect.GetBounds();
    for (const Particle &particle : GetParticles(effect.mHandle))
    {
        // Each axis is tested by itself, with a centimetre for rounding. An effect without
        // particles passes.
        for (u32 axis = 0; axis < 3; ++axis)
        {
            const f32 place = particle.mPosition[axis];
            if (place < box[axis].mMin - 0.01f || place > box[axis].mMax + 0.01f)
            {
                return false;
            }
        }
    }
    return true;
}

TEST_F(Effects, StayWithinTheirBounds)
{
    constexpr u32 kFlags[] = {EmitterTemplate::Burst,
                              EmitterTemplate::Drag,
                              EmitterTemplate::DragBySize,
                              EmitterTemplate::Accelerates,
                              EmitterTemplate::Attracts,
                              EmitterTemplate::Turbulent,
                              EmitterTemplate::InheritsVelocity,
                              EmitterTemplate::CarriesParticles,
                              EmitterTemplate::FeelsWind};
    RandomState random;
    for (u32 trial = 0; trial < 60; ++trial)
    {
        EffectRecords records(30);
        EmitterTemplate &emitter = records.mEmitter;
        for (const u32 flag : kFlags)
        {
            // Each flag has a chance of 0.3, so a trial mixes two or three of the nine on average
            // and tests how their bounds add up.
            emitter.mFlags |= RandomUnitFloat(random) < 0.3f ? flag : 0;
        }
        emitter.mBurstCount = 50;
        emitter.mDrag = RandomFloatInRange(random, 0, 8);
        emitter.mAcceleration = RandomUnitVector(random) * 10;
        SetSamples<f32>(emitter.mTurbulenceCurve, {RandomFloatInRange(random, 0, 9)});
        SetSamples<Vector3>(emitter.mDirectionTrack, {{0.2f * RandomUnitFloat(random), 0, 0}});
        SetSamples<Vector3>(emitter.mDirectionSpreadTrack,
                            {{RandomUnitFloat(random), 0, RandomUnitFloat(random) < 0.5f ? 1.0f : 0}});
        // The kind repeats every 5 trials and the last value every 4, so each of the 20 pairs
        // comes up three times in 60 trials.
        records.mElement.mShape = {SpawnShape::Kind(1 + trial % 5), {0.5f, 1, 0.2f, 1.5f, 0.1f, 0.4f}, trial % 4};
        // Every trial has a name of its own, so its templates do not clash with earlier ones.
        const std::string name = "bounds" + std::to_string(trial);
        EffectHandle handle = SpawnEffectAt(kInView, RandomUnitVector(random), Load(records, name.c_str()));
        Vector3 place = kInView;
        SetLevelWind(RandomUnitVector(random) * 3);
        // Six seconds, three times the particle lifetime, so births and deaths have long been in
        // balance.
        for (u32 frame = 0; frame < 180; ++frame)
        {
            UpdateAffectorStatistics(); // gusts come with time
            // In every 2 seconds the effect rests for 21 frames and then jumps about for 39. This
            // covers bounds at rest, at the start of movement and after it.
            if (frame % 60 > 20)
            {
                place += RandomUnitVector(random) * 0.2f;
                SetEffectPosition(handle, place);
            }
            Frame(1.0f / 30);
            const EffectInstance *effect = FindEffect(handle);
            // Stops at the first failure, since one wrong bound would otherwise report again in
            // each following frame. The handle is looked up before it is used.
            ASSERT_TRUE(effect && AreParticlesInside(*effect)) << trial << " with flags " << emitter.mFlags;
        }
        ReleaseEffect(handle);
    }
}

/// Absurd data that is nevertheless accepted.
TEST_F(Effects, SurviveAbsurdData)
{
    using Change = void (*)(EffectRecords & records);
    // Lambdas without captures turn into function pointers, so the table can be constexpr. A new
    // case needs only one more entry.
    constexpr Change kChanges[] = {
        [](EffectRecords &records) { SetSamples<f32>(records.mEmitter.mRateCurve, {3e38f}); },
        [](EffectRecords &records) { SetSamples<f32>(records.mEmitter.mRateCurve, {1e-38f}); },
        [](EffectRecords &records) { SetSamples<f32>(records.mEmitter.mRateCurve, {}); },
        [](EffectRecords &records) { records.mEmitter.mBurstCount = ~0u; },
        [](EffectRecords &records)
        {
            records.mEmitter.mBurstCount = ~0u;
            records.mEmitter.mFlags = EmitterTemplate::Burst;
        },
        [](EffectRecords &records) { records.mEmitter.mDuration = 0; },
        [](EffectRecords &records) { records.mEmitter.mDuration = -1e-38f; },
        [](EffectRecords &records) { records.mEmitter.mSourceElement = 0; },
        [](EffectRecords &records) { records.mEmitter.mSourceElement = 77; },
        [](EffectRecords &records)
        {
            records.mEmitter.mFlags = EmitterTemplate::ByVolume | EmitterTemplate::Drag;
            records.mEmitter.mDrag = 1e-30f;
            records.mElement.mShape = {SpawnShape::Kind::Box, {5, -5, 5, -5, 5, -5}, 1};
        },
        [](EffectRecords &records) { records.mParticle.mLifetime = 0; },
        [](EffectRecords &records) { records.mParticle.mLifetime = -3e38f; },
        [](EffectRecords &records)
        {
            records.mParticle.mLifetimeSpread = -5;
            records.mParticle.mFlags = ~0u;
        },
        [](EffectRecords &records)
        {
            // A frame of 0.05 seconds covers about 5e28 such passes, so looping and prewarming
            // cannot step through them one by one.
            records.mEffect.mPassDuration = 1e-30f;
            records.mEffect.mFlags = EffectTemplate::Loops | EffectTemplate::Prewarms | EffectTemplate::HasLight |
                                     EffectTemplate::LightForEachParticle;
            SetSamples<f32>(records.mEmitter.mRateCurve, {1e9f});
        },
        [](EffectRecords &records) { records.mEffect.mPassDuration = 0; },
        [](EffectRecords &records)
        {
            // Close to the largest f32, so adding or squaring these values overflows to infinity.
            records.mEmitter.mAcceleration = {3e38f, -3e38f, 3e38f};
            records.mEmitter.mFlags = EmitterTemplate::Accelerates | EmitterTemplate::Turbulent;
        },
        [](EffectRecords &records)
        {
            records.mParticle.mTexture.mIsTimed = records.mParticle.mTexture.mLoops = true;
            records.mParticle.mTexture.mCrossfades = true;
            records.mParticle.mTexture.mFrameRate = 3e38f;
            records.mParticle.mTexture.mFrames.GrowAndAppend({1, 1, 1, 1, -5});
        },
    };
    for (u32 i = 0; i < std::size(kChanges); ++i)
    {
        EffectRecords records(200);
        kChanges[i](records);
        EffectHandle handle = SpawnEffectAt(kInView, kWorldUp, Load(records, std::to_string(i).c_str()));
        Run(5, 0.05f);
        // The place itself still fits into an f32, but the square of its distance does not.
        SetEffectPosition(handle, {3e38f, 0, 0});
        Run(5, 0.05f);
        // The main point is that the loop gets here without a crash or hang. An effect that did
        // not start has no particles and passes too.
        EXPECT_LE(GetParticles(handle).mCount, kMaxParticles) << i;
        ReleaseEffect(handle);
    }
}

TEST_F(Effects, SurviveDamagedFiles)
{
    RandomState random;
    for (u32 trial = 0; trial < 300; ++trial)
    {
        EffectRecords records(50);
        records.mParticle.mTexture.mFrames.GrowAndAppend({0, 0, 1, 1, 0});
        const std::string name = "damaged" + std::to_string(trial);
        ChunkFileWriter file;
        records.Write(file, name.c_str());
        const Span<const u8> bytes = file.Finish();
        // Copied because the writer hands out its bytes as const.
        std::vector<u8> damaged(bytes.begin(), bytes.end());
        for (u32 flips = 0; flips < 3; ++flips)
        {
            // The first 60 bytes stay whole. Three bytes after them get random values; the same
            // byte may be hit twice, or receive the value it had.
            damaged[u32(RandomIntInRange(random, 60, i32(damaged.size()) - 1))] = u8(StepRandom(random) >> 8);
        }
        MemoryStream stream(damaged.data(), u32(damaged.size()));
        // The result is ignored, because refusing the file and accepting it are both fine. If the
        // effect is not there, the spawn gives an empty handle and the rest must cope with it.
        ReadChunks(stream, "damaged");
        EffectHandle handle = SpawnEffectAt(kInView, kWorldUp, HashName(name.c_str()));
        Run(1, 0.1f);
        ReleaseEffect(handle);
    }
}

TEST_F(Effects, AreTheSameWithAnyNumberOfWorkers)
{
    EffectRecords records(40);
    records.mEmitter.mFlags = EmitterTemplate::Turbulent | EmitterTemplate::Drag;
    records.mEmitter.mDrag = 1;
    SetSamples<f32>(records.mEmitter.mTurbulenceCurve, {5});
    SetSamples<Vector3>(records.mEmitter.mDirectionSpreadTrack, {{0.3f, 0, 1}});
    const NameHash name = Load(records);
    u64 first = 0;
    // Zero workers must come first, as its hash is the one that the others are compared with.
    for (const i32 workers : {0, 1, 7})
    {
        // The count is set before the task system starts.
        SetWorkerCount(workers);
        InitTaskSystem();
        InitEffects();
        // Every run begins at the same scaled time, so a different hash cannot come from the
        // clock.
        gFrameTimer.mScaledTime = 0;
        for (u32 i = 0; i < 100; ++i)
        {
            // Ten columns from x = -5 to 4, each effect a metre further away than the one before.
            SpawnEffectAt(kInView + Vector3{f32(i % 10) - 5, 0, f32(i)}, kWorldUp, name);
        }
        Run(2);
        const u64 hash = HashAllParticles();
        // Only the run without workers stores its hash; it is then compared with itself.
        first = workers ? first : hash;
        EXPECT_EQ(hash, first) << workers;
        // The effects go while the task system still runs, and the next round starts both again.
        ResetEffectsForLevel();
        ShutdownTaskSystem();
    }
    SetWorkerCount(-1);
}

TEST_F(Effects, CanBeChangedAtAnyTimeWhileAllWorkersRun)
{
    SetWorkerCount(7);
    InitTaskSystem();
    EffectRecords records(60);
    records.mEffect.mPassDuration = 0.5f;
    records.mParticle.mLifetime = 0.3f;
    records.mEffect.mFlags = EffectTemplate::HasLight;
    SetSamples<Vector4>(records.mEffect.mLightColourTrack, {{1, 1, 1, 1}});
    SetSamples<f32>(records.mEffect.mLightIntensityCurve, {1});
    const NameHash name = Load(records);
    RandomState random;
    std::vector<EffectHandle> handles(200);
    // A frame starts on every 20th step, so 6000 steps give 300 frames, or 5 seconds. The steps
    // between them change effects while the last update may still be running on the workers.
    for (u32 step = 0; step < 6000; ++step)
    {
        EffectHandle &handle = handles[u32(RandomIntInRange(random, 0, 199))];
        const Vector3 place = kInView + RandomUnitVector(random) * 3;
        // Every third step spawns with kEffectUpdatesInPass, so both ways of updating are mixed.
        const u32 late = step % 3 ? 0u : u32(kEffectUpdatesInPass);
        switch (RandomIntInRange(random, 0, 5))
        {
        case 0:
            ReleaseEffect(handle);
            break;
        case 1:
            // Odd steps remove the particles at once, even steps let them fly on.
            StopEffect(handle, step % 2);
            break;
        case 2:
            RestartEffect(handle);
            break;
        default:
            // Half of all draws end here. A handle that is empty or finished makes
            // SetEffectPosition fail and gets a new effect, which keeps the number of effects up.
            if (!SetEffectPosition(handle, place))
            {
                handle = SpawnEffectAt(place, kWorldUp, name, kEffectInAllViews | late);
            }
            break;
        }
        if (step % 20 == 0)
        {
            Frame(1.0f / 60);
        }
    }
    for (const EffectHandle handle : handles)
    {
        StopEffect(handle, false);
    }
    // A pass of 0.5 seconds and a life of 0.3 are over within a second, so nothing may be left,
    // lights included.
    Run(1);
    EXPECT_EQ(GetEffectCount(), 0u);
    EXPECT_TRUE(GetRenderLightPool().begin() == GetRenderLightPool().end());
    ShutdownTaskSystem();
    SetWorkerCount(-1);
}

TEST_F(Effects, TakeTheirBrightnessFromOldParticles)
{
    // Version 18 of the particles has more than version 19: a word, and a number at the end.
    const auto writeOld = [](Stream &file, const char *name, f32 scale)
    {
        // Writes the present format to a buffer of its own, then rebuilds its first chunk as the
        // old version.
        ChunkFileWriter now;
        EffectRecords records;
        records.mParticle.mFlags = ParticleTemplate::Lit;
        records.Write(now, name);
        const Span<const u8> bytes = now.GetData();
        u32 size;
        // The chunk begins at byte 8 and its size stands 4 bytes further on. The size covers the
        // whole chunk, so the copy below leaves out the emitter and the effect.
        std::memcpy(&size, &bytes[12], sizeof(size));
        constexpr u32 kWordsBehind = 7;
        std::vector<u8> chunk(bytes.begin() + 8, bytes.begin() + 8 + size);
        // The extra word goes in front of the last seven words, 28 bytes before the old end. The
        // place is worked out before anything is inserted.
        const u32 place = size - kWordsBehind * 4;
        const u8 *number = reinterpret_cast<const u8 *>(&scale);
        chunk.insert(chunk.begin() + place, 4, 0);
        chunk.insert(chunk.end(), number, number + 4);
        // Two words of 4 bytes were added, hence size + 8. Size and version stand side by side and
        // are overwritten together.
        const u32 words[] = {size + 8, 18};
        std::memcpy(&chunk[4], words, sizeof(words));
        WriteStreamBytes(file, u32(chunk.size()), chunk.data());
    };
    const auto writeEffect = [](Stream &file, const char *name)
    {
        BeginChunk(file, ChunkCode("FXET"), 19, 0);
        WriteStreamU32(file, HashName(name));
        WriteStreamString(file, name);
        WriteCurve(Vector4Track(), file, true, false);
        WriteCurve(FloatCurve(), file, true, false);
        for (u32 word = 0; word < 10; ++word)
        {
            WriteStreamU32(file, 0);
        }
        EndChunk(file);
    };
    // The order of chunks matters: an effect takes the sum of the scales read since the effect
    // before it. So "one" gets 0.7, "two" gets 0.2 + 0.3 = 0.5, and "none", with no particles
    // before it, gets 0.
    ChunkFileWriter file;
    writeOld(file, "a", 0.7f);
    writeEffect(file, "one");
    writeOld(file, "b", 0.2f);
    writeOld(file, "c", 0.3f);
    writeEffect(file, "two");
    writeEffect(file, "none");
    Load(file);
    EXPECT_EQ(FindEffectTemplate(HashName("one"))->mProbeScale, 0.7f);
    EXPECT_EQ(FindEffectTemplate(HashName("two"))->mProbeScale, 0.5f);
    EXPECT_EQ(FindEffectTemplate(HashName("none"))->mProbeScale, 0);
}
}
