/*
 * Draws a small scene of particles and a line and compares the last frame with a stored picture.
 * The fixture builds on the scene test instead of EffectsFixture, so it starts the effects and
 * steps the frames itself. Spawn and SpawnLine each write templates to memory, load them and start
 * one effect. Every number here shapes the picture, so changing one calls for a new stored
 * picture.
 */
#include "effects/data/trail_template.h"
#include "render/core/render_textures.h"
#include "tests/effects/effect_records.h"
#include "tests/render/scene_fixture.h"
#include "tests/support/stored_picture.h"

namespace Kovra
{
/// The textures are white, so that the quads themselves are visible.
class ParticlePicture : public SceneTest
{
protected:
    void SetUp() override
    {
        // The scene comes first, then render textures, then effects; TearDown goes the other way
        // round, so nothing loses what it was built on.
        SceneTest::SetUp();
        StartRenderTextures();
        InitFrameTimer();
        InitEffects();
        AcquireTextureIndex("white");
    }

    void TearDown() override
    {
        ShutdownEffects();
        StopRenderTextures();
        SceneTest::TearDown();
    }

    static void Spawn(EffectRecords &records, const char *name, const Vector3 &position)
    {
        // Added here with |=, so a test may assign its own flags beforehand without losing the
        // burst. mBurstCount then sets how many particles appear.
        records.mEmitter.mFlags |= EmitterTemplate::Burst;
        ChunkFileWriter file;
        records.Write(file, name, "white");
        MemoryStream stream(file.Finish());
        EXPECT_TRUE(ReadChunks(stream, name));
        EXPECT_NE(SpawnEffectAt(position, kWorldUp, HashName(name)), kNoEffect);
    }
};

/// A line from a thin blue end to a thick yellow one.
static void SpawnLine(const Vector3 &position, const Vector3 &direction)
{
    TrailTemplate line;
    line.SetFlags(TrailTemplate::IsBeam | TrailTemplate::FacesCamera);
    // A length of 4 with a spacing of 0.2 makes 20 steps, enough for a smooth change of colour and
    // width.
    line.mSettings[TrailTemplate::Length] = 4;
    line.mSettings[TrailTemplate::Spacing] = 0.2f;
    // The first sample belongs to the yellow, wide end, as in the width curve below.
    SetSamples<Vector4>(line.mColourTrack, {{2, 1.5f, 0, 1}, {0, 0.3f, 2, 1}});
    SetSamples<f32>(line.mAlphaCurve, {1});
    SetSamples<f32>(line.mWidthCurve, {0.3f, 0.1f});
    ChunkFileWriter file;
    WriteTrailTemplate(file, "line", line, "white");
    EffectTemplate effect;
    // mIsTrail makes the element look for its name among the trails instead of the emitters.
    effect.mElements.GrowAndAppend({.mTemplate = HashName("line"), .mIsTrail = true});
    WriteEffectTemplate(file, "line", effect);
    MemoryStream stream(file.Finish());
    EXPECT_TRUE(ReadChunks(stream, "line"));
    EXPECT_NE(SpawnEffectAt(position, direction, HashName("line")), kNoEffect);
}

/// Soft squares that touch the ground, a fountain of sparks, a pane that bends what is behind it, and a trail.
TEST_F(ParticlePicture, ShowsSquaresStreaksAndBentLight)
{
    EffectRecords smoke;
    smoke.mEmitter.mBurstCount = 4;
    SetSamples<f32>(smoke.mEmitter.mSpeedCurve, {1});
    SetSamples<Vector3>(smoke.mEmitter.mDirectionSpreadTrack, {{0.4f, 0, 1}});
    SetSamples<f32>(smoke.mParticle.mSizeCurve, {0.5f});
    SetSamples<Vector4>(smoke.mParticle.mColourTrack, {{0.8f, 0.3f, 0.1f, 0.6f}});
    smoke.mParticle.mSoftness = 0.8f;
    Spawn(smoke, "smoke", {0.2f, -0.2f, 2.6f});

    EffectRecords sparks;
    sparks.mEmitter.mBurstCount = 40;
    sparks.mEmitter.mFlags = EmitterTemplate::Accelerates;
    // After the 0.4 seconds shown, this has moved each spark by 0.5 * 9.8 * 0.16 = 0.78 metres
    // along +y.
    sparks.mEmitter.mAcceleration = {0, 9.8f, 0};
    SetSamples<f32>(sparks.mEmitter.mSpeedCurve, {5});
    SetSamples<Vector3>(sparks.mEmitter.mDirectionSpreadTrack, {{0.25f, 0, 1}});
    SetSamples<f32>(sparks.mParticle.mSizeCurve, {0.02f});
    SetSamples<Vector4>(sparks.mParticle.mColourTrack, {{3, 2, 0.5f, 1}});
    sparks.mParticle.mFlags = ParticleTemplate::Stretched;
    sparks.mParticle.mTexture.mBlendMode = BlendMode::Additive;
    Spawn(sparks, "sparks", {1.9f, -0.2f, 2.2f});

    EffectRecords pane;
    pane.mEmitter.mBurstCount = 1;
    // Without speed the single pane stays exactly where it is spawned.
    SetSamples<f32>(pane.mEmitter.mSpeedCurve, {0});
    SetSamples<f32>(pane.mParticle.mSizeCurve, {0.5f});
    pane.mParticle.mFlags = ParticleTemplate::FixedAngle;
    pane.mParticle.mTexture.mBlendMode = BlendMode(11);
    Spawn(pane, "pane", {-1.9f, -1.5f, 1});

    SpawnLine({-2, -2.6f, 2.5f}, {1, 0, 0});

    // Four frames of 0.1 seconds let the effects spread before the picture is taken. Each one is
    // also rendered, as in the game.
    gFrameTimer.mScaledFrameTime = 0.1f;
    for (u32 frame = 0; frame < 4; ++frame)
    {
        ++gFrameTimer.mFrameCounter;
        ProcessEffectQueues();
        StartEffectUpdate();
        RenderGameFrame();
    }
    ExpectStoredPicture(Capture(), "particles");
}
}
