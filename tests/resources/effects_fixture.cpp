/*
 * Writes a small effect from its parts: a particle template, an emitter, a trail, and an effect
 * whose two elements refer to templates by number. Curves, texture frames and elements all hold
 * entries, so reading them covers lists that aren't empty. The fixture pairs this with functions
 * that start and clear the effect stores.
 */
#include "effects/data/effect_stores.h"
#include "effects/data/effect_template.h"
#include "effects/data/emitter_template.h"
#include "effects/data/particle_template.h"
#include "effects/data/trail_template.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
/// Sparks with a streak behind each of them.
static void WriteEffects(ChunkFileWriter &file)
{
    ParticleTemplate spark;
    InitCurveFromPoints(spark.mSizeCurve, 3, 0.1f, 0.0f, 0, 1);
    InitCurveFromPoints(spark.mColourTrack, 2, Vector4{1, 1, 1, 1}, Vector4{1, 0, 0, 0}, 0, 1);
    spark.mTexture.mFrames.AppendToArray({0, 0, 0.5f, 0.5f});
    spark.mTexture.mFrames.AppendToArray({0.5f, 0.5f, 1, 1, 0.5f});
    WriteParticleTemplate(file, "Spark", spark, "spark");

    EmitterTemplate emitter;
    InitCurveFromPoints(emitter.mRateCurve, 2, 10.0f, 20.0f, 0, 1);
    WriteEmitterTemplate(file, "Sparks", emitter);

    TrailTemplate streak;
    InitCurveFromPoints(streak.mWidthCurve, 2, 0.1f, 0.0f, 0, 1);
    WriteTrailTemplate(file, "Streak", streak, "streak");

    EffectTemplate effect;
    // Counted from 0 in the order of writing, the emitter is 1 and the trail is 2, and the
    // elements use these numbers.
    effect.mElements.AppendToArray({.mTemplate = 1, .mShape = {.mKind = SpawnShape::Kind::Sphere, .mSize = {1}}, .mParent = 1});
    effect.mElements.AppendToArray({.mTemplate = 2, .mIsTrail = true});
    WriteEffectTemplate(file, "Fireworks", effect);
}

ReaderFixture Fixture_Effects()
{
    return {StartEffectStores, WriteEffects, ClearEffectStores};
}
}
