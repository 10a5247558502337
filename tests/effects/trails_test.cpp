/*
 * Tests trails that follow a moving effect, follow particles, or lie on given points, at several
 * frame rates. LoadTrail builds the effect and GetTrail returns its trail once the update is over,
 * so a test can read ribbons right after a frame. Both rely on the trail being the last element. A
 * final test feeds in nonsense and only asks that every effect comes to an end.
 */
#include "effects/data/trail_template.h"
#include "effects/trails/trail_element.h"
#include "tests/effects/effect_records.h"

#include <cmath>

namespace Kovra
{
static const Vector3 kStart = {0, 0, 10};

class Trails : public EffectsFixture, public testing::WithParamInterface<i32>
{
protected:
    /// An effect with one trail; with an emitter before it, the trail follows its particles.
    NameHash LoadTrail(const TrailTemplate &trail, EffectRecords *emitter = nullptr)
    {
        ChunkFileWriter file;
        EffectTemplate effect;
        effect.mPassDuration = 10;
        if (emitter)
        {
            emitter->Write(file, "emitter");
            // The emitter is element 0, where GetParticles looks for it, and names the trail,
            // element 1, in mParent.
            effect.mElements.GrowAndAppend({.mTemplate = HashName("emitter"), .mParent = 1});
        }
        WriteTrailTemplate(file, "trail", trail, "none");
        effect.mElements.GrowAndAppend({.mTemplate = HashName("trail"), .mIsTrail = true});
        WriteEffectTemplate(file, "trail effect", effect);
        Load(file);
        return HashName("trail effect");
    }

    static const TrailElement &GetTrail(EffectHandle handle)
    {
        // Frame only starts the update, so the ribbons may still be changing until this returns.
        WaitEffectUpdate();
        const DynamicArray<ElementInstance *> &elements = FindEffect(handle)->GetElements();
        return static_cast<const TrailElement &>(*elements[elements.GetCount() - 1]);
    }
};
// The rates lie far apart, so that a frame may cover more or less than the spacing between points.
INSTANTIATE_TEST_SUITE_P(FramesASecond, Trails, testing::Values(15, 60, 144));

TEST_P(Trails, ShowTheLastMetresOfAWay)
{
    TrailTemplate trail;
    trail.SetFlags(TrailTemplate::ByDistance | TrailTemplate::FacesCamera | TrailTemplate::AgesWhenStopped);
    trail.mSettings[TrailTemplate::Length] = 4;
    trail.mSettings[TrailTemplate::Spacing] = 0.5f;
    trail.mSettings[TrailTemplate::Fading] = 0.5f;
    EffectHandle handle = SpawnEffectAt(kStart, {1, 0, 0}, LoadTrail(trail));
    const f32 frame = 1.0f / f32(GetParam());
    // Starts the trail at x = 0 before the effect moves, so that the distances below count from
    // there.
    Frame(frame);
    f32 way = 0;
    for (i32 i = 0; i < GetParam(); ++i)
    {
        // Nine metres in one second. At 15 frames a second a step is 0.6 metres, longer than the
        // spacing, so points must be set between frames; at 144 it is 0.0625, and several frames
        // share a point.
        way += 9 * frame;
        ASSERT_TRUE(SetEffectPosition(handle, kStart + Vector3{way, 0, 0}));
        Frame(frame);
    }
    ASSERT_EQ(GetTrail(handle).GetRibbonCount(), 1u);
    const DynamicArray<RibbonPoint> &points = GetTrail(handle).GetRibbon(0).mPoints;
    const u32 count = points.GetCount();
    // The last point is the newest and stays at the effect itself, so the loop below leaves it
    // out.
    EXPECT_NEAR(points[count - 1].mPosition.x, way, 0.001f);
    // The oldest point may lie up to one spacing beyond the length of 4, plus a little for
    // rounding.
    EXPECT_NEAR(way - points[0].mPosition.x, 4, 0.51f);
    for (u32 i = 0; i + 1 < count; ++i)
    {
        const f32 steps = points[i].mPosition.x / 0.5f;
        EXPECT_NEAR(steps, std::round(steps), 0.01f) << i; // wherever the frames were
    }

    StopEffect(handle, false);
    // With a fading of 0.5 seconds, the trail must still be there after 0.4 and gone after 0.7.
    Run(0.4f, frame);
    EXPECT_NE(GetEffectState(handle), EffectState::Finished);
    Run(0.3f, frame);
    EXPECT_EQ(GetEffectState(handle), EffectState::Finished);
}

TEST_P(Trails, FollowEachParticle)
{
    TrailTemplate trail;
    trail.SetFlags(TrailTemplate::FacesCamera);
    EffectRecords records(30);
    const EffectHandle handle = SpawnEffectAt(kStart, {1, 0, 0}, LoadTrail(trail, &records));
    // Three seconds, longer than a particle lives, so ribbons must also keep in step when
    // particles die and others take their place.
    for (i32 i = 0; i < 3 * GetParam(); ++i)
    {
        Frame(1.0f / f32(GetParam()));
        // Fetched before the particles, because GetTrail waits for the update.
        const TrailElement &element = GetTrail(handle);
        const Span<const Particle> particles = GetParticles(handle);
        ASSERT_EQ(element.GetRibbonCount(), particles.mCount);
        for (u32 p = 0; p < particles.mCount; ++p)
        {
            const DynamicArray<RibbonPoint> &points = element.GetRibbon(p).mPoints;
            // Compared exactly: ribbon p must end at the very position of particle p, not near it.
            ASSERT_EQ(points[points.GetCount() - 1].mPosition, particles.mData[p].mPosition);
        }
    }
}

TEST_P(Trails, LieWhereTheyAreLaid)
{
    TrailTemplate trail;
    trail.SetFlags(TrailTemplate::FacesCamera | TrailTemplate::AgesWhenStopped);
    trail.mSettings[TrailTemplate::Lifetime] = 2; // 20 points
    const Vector3 points[] = {kStart, kStart + Vector3{5, -3, 0}, kStart + Vector3{9, 0, 0}};
    EffectHandle handle = SpawnEffectAt(kStart, {1, 0, 0}, LoadTrail(trail));
    for (i32 i = 0; i < 3 * GetParam(); ++i)
    {
        // The effect moves a metre along z in every frame, which must neither shift the laid
        // points nor add new ones.
        SetEffectPosition(handle, kStart + Vector3{0, 0, f32(i)});
        SetEffectTrailPoints(handle, points);
        Frame(1.0f / f32(GetParam()));
        const DynamicArray<RibbonPoint> &laid = GetTrail(handle).GetRibbon(0).mPoints;
        ASSERT_EQ(laid.GetCount(), 3u);
        ASSERT_EQ(laid[2].mPosition, points[2]);
        // The box must hold the laid points, from x = 0 to 9 and down to y = -3. It must not grow
        // with the effect, which gets as far as z = 54 even at 15 frames a second.
        const Bounds &box = FindEffect(handle)->GetBounds();
        ASSERT_TRUE(box.x.mMin <= 0 && box.x.mMax >= 9 && box.y.mMin <= -3 && box.z.mMax < 12);
    }
    StopEffect(handle, true);
}

TEST_F(EffectsFixture, TrailsOfNonsenseEnd)
{
    for (const f32 nonsense : {0.0f, -3.0f, 1e30f})
    {
        // Five sets of flags with three values for every setting make 15 effects, each with a name
        // of its own.
        for (const u32 flags : {0u, 1u, 0x201u, 0x1fu, 0xffffu})
        {
            ChunkFileWriter file;
            TrailTemplate trail;
            for (f32 &setting : trail.mSettings)
            {
                setting = nonsense;
            }
            trail.SetFlags(flags);
            const std::string name = std::to_string(nonsense) + " " + std::to_string(flags);
            WriteTrailTemplate(file, name.c_str(), trail, "none");
            EffectTemplate effect;
            effect.mElements.GrowAndAppend({.mTemplate = HashName(name.c_str()), .mIsTrail = true});
            WriteEffectTemplate(file, name.c_str(), effect);
            Load(file);
            EffectHandle handle = SpawnEffectAt(kStart, {0, 0, 1}, HashName(name.c_str()));
            for (i32 i = 0; i < 30; ++i)
            {
                // Squares make the jumps longer with each frame, up to 57 metres for the last.
                // With a spacing of 0 or less, filling such a gap point by point would never end.
                SetEffectPosition(handle, kStart + Vector3{f32(i * i), 0, 0});
                Frame(0.1f);
            }
            ReleaseEffect(handle);
        }
    }
}
}
