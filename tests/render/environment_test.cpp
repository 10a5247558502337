#include "render/environment/environment_zones.h"

#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/classes/effects/pfx_effect.h"
#include "render/core/view_drivers.h"
#include "render/environment/environment_sets.h"
#include "render/environment/weather.h"
#include "render/lights/shadow_cascades.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/effects/effect_records.h"

#include <gtest/gtest.h>

namespace Kovra
{
namespace
{
class Environment : public testing::Test
{
protected:
    static constexpr f32 kStep = 0.1f;

    void SetUp() override
    {
        SetUpMainView();
        ResetFog();
        gFrameTimer.mScaledFrameTime = kStep;
        for (EnvironmentEffectSet &zone : sZones)
        {
            zone.ClearEnvironmentParameterSets();
            zone.mFullVolume.Clear();
            zone.mBlendVolume.Clear();
            zone.mFadeInTime = zone.mFadeOutTime = 0;
        }
        SetEnvironmentZoneSource({[](const Vector3 &place, void (*visit)(EntityId, const EnvironmentEffectSet &))
                                  {
                                      for (EntityId id = 0; id < 2; ++id)
                                      {
                                          if (sZones[id].mFullVolume.ContainsPoint(place) ||
                                              sZones[id].mBlendVolume.ContainsPoint(place))
                                          {
                                              visit(id, sZones[id]);
                                          }
                                      }
                                  },
                                  [](EntityId id, bool &outIsLive) -> const EnvironmentEffectSet *
                                  {
                                      outIsLive = !sIsGone;
                                      return sIsGone ? nullptr : &sZones[id];
                                  }});
        sIsGone = false;
    }

    void TearDown() override
    {
        ClearEnvironmentZones();
        SetEnvironmentZoneSource({});
        ClearWeather();
        ResetFog();
    }

    static void AddFog(EnvironmentEffectSet &zone, f32 end)
    {
        auto *fog = new FogSet;
        fog->mFog.mRange.mEnd = end;
        zone.AddEnvironmentParameterSet(fog);
    }

    static inline EnvironmentEffectSet sZones[2];
    static inline bool sIsGone = false;
};
}

TEST_F(Environment, StrongerZonesHideWeakerOnes)
{
    for (i32 i = 0; i < 2; ++i)
    {
        sZones[i].mFullVolume.AddShape(new VolumeSphere({}, 5));
        sZones[i].mPriority = 2 - i;
        AddFog(sZones[i], 100.0f + 50 * static_cast<f32>(i));
    }
    UpdateEnvironment();
    EXPECT_EQ(GetEnvironmentZoneWeight(0), 1);
    EXPECT_EQ(GetEnvironmentZoneWeight(1), 0);
    EXPECT_EQ(gCurrentFog.mRange.mEnd, 100);
    SetViewPosition({20, 0, 0});
    UpdateEnvironment();
    EXPECT_EQ(gCurrentFog.mRange.mEnd, gLevelFog.mRange.mEnd);
    UpdateEnvironment();
    EXPECT_FALSE(gZoneTuning);
}

TEST_F(Environment, ZonesGrowAndFadeInTheirTime)
{
    sZones[0].mFullVolume.AddShape(new VolumeSphere({}, 5));
    sZones[0].mFadeInTime = 2;
    sZones[0].mFadeOutTime = 1;
    AddFog(sZones[0], 50);
    for (i32 frame = 0; frame < 10; ++frame)
    {
        UpdateEnvironment();
    }
    EXPECT_NEAR(GetEnvironmentZoneWeight(0), 0.5f, 1e-4f);
    EXPECT_NEAR(gCurrentFog.mRange.mEnd, 150, 0.1f);
    SetViewPosition({20, 0, 0});
    for (i32 frame = 0; frame < 3; ++frame)
    {
        UpdateEnvironment();
    }
    EXPECT_NEAR(GetEnvironmentZoneWeight(0), 0.2f, 1e-4f);
}

/// One lies in the other, or beside it.
TEST_F(Environment, FogStaysBetweenTwoZonesThatBothHaveIt)
{
    for (const f32 width : {15.0f, 5.0f})
    {
        ClearEnvironmentZones();
        for (i32 i = 0; i < 2; ++i)
        {
            sZones[i].ClearEnvironmentParameterSets();
            sZones[i].mFullVolume.Clear();
            sZones[i].mFullVolume.AddShape(new VolumeSphere({i == 0 ? 0 : 10.0f, 0, 0}, i == 0 ? 4 : width));
            sZones[i].mPriority = 2 - i;
            sZones[i].mFadeInTime = sZones[i].mFadeOutTime = 1;
            AddFog(sZones[i], 50);
        }
        for (i32 frame = 0; frame < 40; ++frame)
        {
            SetViewPosition({frame < 15 || frame > 25 ? 10.0f : 0.0f, 0, 0});
            UpdateEnvironment();
            EXPECT_TRUE(frame < 10 || gCurrentFog.mRange.mEnd < 51) << frame;
        }
    }
}

TEST_F(Environment, FogFadesWhereAStrongerZoneHasNone)
{
    for (i32 i = 0; i < 2; ++i)
    {
        sZones[i].mFullVolume.AddShape(new VolumeSphere({}, i == 0 ? 5.0f : 15.0f));
        sZones[i].mPriority = 2 - i;
    }
    sZones[0].mFadeInTime = 1;
    AddFog(sZones[1], 50);
    SetViewPosition({10, 0, 0});
    UpdateEnvironment();
    EXPECT_EQ(gCurrentFog.mRange.mEnd, 50);
    SetViewPosition({});
    for (i32 frame = 1; frame <= 10; ++frame)
    {
        UpdateEnvironment();
        EXPECT_NEAR(gCurrentFog.mRange.mEnd, 50 + 20 * frame, 0.1f);
    }
}

TEST_F(Environment, FogOfZonesGrowsAsTheLevelsDoes)
{
    sZones[0].mFullVolume.AddShape(new VolumeSphere({}, 5));
    AddFog(sZones[0], 125);
    static_cast<FogSet *>(sZones[0].mSets[0])->mFog.mMaxDensity = 0.4f;
    SetFogSwitch(true);
    SetFogUseCurve(true);
    for (const auto &[density, half] : {std::pair(0.8f, 0.1f), {0.0f, 0.2f}}) // also where the level has none
    {
        SetFogMaxDensity(density);
        SetFogCurveShape(0.5f, density / 4);
        UpdateEnvironment();
        EXPECT_NEAR(FogAmountAt(75), half, 1e-3f);
        EXPECT_NEAR(FogAmountAt(124.9f), 0.4f, 0.01f);
    }
}

TEST_F(Environment, ZonesThatGoTakeTheirWeatherAlong)
{
    StartWeather();
    ChunkFileWriter file;
    WeatherPreset snow;
    snow.mKey = HashName("Snow");
    WriteWeatherChunk(file, {&snow, 1});
    MemoryStream stream(file.Finish());
    ReadChunks(stream, "weather");
    for (const bool isReset : {false, true})
    {
        sIsGone = false;
        sZones[0].mFullVolume.Clear();
        sZones[0].mFullVolume.AddShape(new VolumeSphere({}, 5));
        sZones[0].mFadeOutTime = 1;
        auto *weather = new WeatherPresetSet;
        weather->mPreset = snow.mKey;
        sZones[0].AddEnvironmentParameterSet(weather);
        UpdateEnvironment();
        EXPECT_EQ(GetCurrentWeather()->mIntensity, 1);
        if (isReset)
        {
            ClearEnvironmentZones();
            EXPECT_EQ(GetCurrentWeather()->mIntensity, 0);
            continue;
        }
        LeaveEnvironmentZone(0, sZones[0]);
        sZones[0].mFullVolume.Clear();
        sIsGone = true;
        UpdateEnvironment();
        EXPECT_NEAR(GetCurrentWeather()->mIntensity, 0.9f, 0.01f) << "in its time";
        for (u32 frame = 0; frame < 11; ++frame)
        {
            UpdateEnvironment();
        }
        EXPECT_EQ(GetCurrentWeather()->mIntensity, 0);
    }
}

TEST_F(Environment, ZonesShareAnEffect)
{
    struct Effect : PfxEffectClient
    {
        Effect() : PfxEffectClient(1000) {}
        void Activate() override { ++mSwitches; }
        void Deactivate() override { ++mSwitches; }
        u32 mSwitches = 0;
    } effect;
    for (i32 i = 0; i < 2; ++i)
    {
        sZones[i].mFullVolume.AddShape(new VolumeSphere({}, i == 0 ? 5.0f : 15.0f));
        sZones[i].mPriority = 2 - i;
        auto *shared = new EffectSwitchSet;
        shared->mEffect = effect.GetId();
        sZones[i].AddEnvironmentParameterSet(shared);
    }
    for (const f32 place : {0, 0, 10, 10, 0})
    {
        SetViewPosition({place, 0, 0});
        UpdateEnvironment();
        EXPECT_TRUE(effect.IsActive());
    }
    EXPECT_EQ(effect.mSwitches, 0u) << "it would begin anew";
    SetViewPosition({20, 0, 0});
    UpdateEnvironment();
    EXPECT_FALSE(effect.IsActive());
}

TEST_F(Environment, EqualZonesDontDependOnTheWayThere)
{
    for (i32 i = 0; i < 2; ++i)
    {
        sZones[i].mFullVolume.AddShape(new VolumeSphere({i == 0 ? -4.0f : 4.0f, 0, 0}, 5));
        sZones[i].mPriority = 5;
        AddFog(sZones[i], 100.0f + 50 * static_cast<f32>(i));
    }
    for (const f32 from : {-8, 8})
    {
        SetViewPosition({from, 0, 0});
        UpdateEnvironment();
        SetViewPosition({});
        UpdateEnvironment();
        EXPECT_EQ(gCurrentFog.mRange.mEnd, 100) << from;
    }
}

/// As a storm in a valley, while the rest of the level has snow.
TEST_F(Environment, WeatherMayDifferWithinAZone)
{
    InitEffects();
    StartWeather();
    ChunkFileWriter file;
    EffectRecords().Write(file, "flakes");
    const WeatherPreset presets[] = {{.mKey = 1, .mEffect = HashName("flakes")},
                                     {.mKey = 2, .mEffect = HashName("flakes")}};
    WriteWeatherChunk(file, presets);
    MemoryStream stream(file.Finish());
    ReadChunks(stream, "weather");
    for (i32 i = 0; i < 2; ++i)
    {
        sZones[i].mFullVolume.AddShape(new VolumeSphere({}, i == 0 ? 5.0f : 15.0f));
        sZones[i].mPriority = 2 - i;
        auto *weather = new WeatherPresetSet;
        weather->mPreset = presets[i].mKey;
        sZones[i].AddEnvironmentParameterSet(weather);
    }
    for (u32 frame = 0; frame < 10; ++frame)
    {
        ++gFrameTimer.mFrameCounter;
        UpdateEnvironment();
        ProcessEffectQueues();
        StartEffectUpdate();
    }
    WaitEffectUpdate();
    u32 flakes = 0;
    for (const EffectInstance *effect : GetEffects())
    {
        flakes += static_cast<const ParticleEmitter *>(effect->GetElements()[0])->GetParticles().mCount;
    }
    EXPECT_NEAR(flakes, 20, 3);
    EXPECT_EQ(GetCurrentWeather()->mKey, presets[0].mKey);
    ClearWeather();
    ShutdownEffects();
}

TEST_F(Environment, NoSnowFallsBetweenTwoRooms)
{
    StartWeather();
    ChunkFileWriter file;
    const WeatherPreset snow = {.mIntensity = 1};
    WriteWeatherChunk(file, {&snow, 1});
    MemoryStream stream(file.Finish());
    ReadChunks(stream, "weather");
    for (i32 i = 0; i < 2; ++i)
    {
        sZones[i].mFullVolume.AddShape(new VolumeSphere({i * 10.0f, 0, 0}, 4));
        sZones[i].mPriority = 5;
        sZones[i].mFadeInTime = sZones[i].mFadeOutTime = 1;
        sZones[i].AddEnvironmentParameterSet(new ClearWeatherSet);
    }
    for (i32 frame = 0; frame < 40; ++frame)
    {
        SetViewPosition({frame < 15 || frame > 25 ? 0.0f : 10.0f, 0, 0});
        UpdateEnvironment();
        EXPECT_TRUE(frame < 10 || GetCurrentWeather()->mIntensity == 0)
            << frame << " " << GetCurrentWeather()->mIntensity;
    }
}

TEST_F(Environment, BlendVolumesSayHowStrongAZoneIs)
{
    VolumeShapeSet box, round;
    box.AddShape(new VolumeBox({{-1, 1}, {-1, 1}, {0, 8}}));
    EXPECT_NEAR(GetVolumeBlendWeight(box, {0, 0, 2}), 0.25f, 1e-5f);
    EXPECT_EQ(GetVolumeBlendWeight(box, {2, 0, 2}), 0);
    round.AddShape(new VolumeCylinder({0, 0, 0}, 4, 3));
    round.AddShape(new VolumeSphere({0, -4, 0}, 4));
    EXPECT_NEAR(GetVolumeBlendWeight(round, {2, -1, 0}), 0.75f, 1e-5f);
    EXPECT_EQ(GetVolumeBlendWeight(round, {0, -4, 0}), 0); // above the cylinder
}

TEST_F(Environment, SetsComeBackFromAStream)
{
    EnvironmentEffectSet zone, read;
    auto *tuning = new ViewTuningSet;
    tuning->mTuning.mBloomPasses = 3;
    zone.AddEnvironmentParameterSet(tuning);
    zone.AddEnvironmentParameterSet(nullptr);
    zone.AddEnvironmentParameterSet(new ClearWeatherSet);
    AddFog(zone, 77);
    zone.mPriority = -2;
    MemoryStream stream;
    WriteRecord(stream, zone);
    stream.SetPosition(0);
    ReadRecord(stream, read);
    ASSERT_FALSE(stream.HasFailed());
    ASSERT_EQ(read.mSets.GetCount(), 4u);
    EXPECT_EQ(static_cast<const ViewTuningSet *>(read.mSets[0])->mTuning.mBloomPasses, 3u);
    EXPECT_EQ(read.mSets[1], nullptr);
    EXPECT_EQ(static_cast<const FogSet *>(read.mSets[3])->mFog.mRange.mEnd, 77);
    EXPECT_EQ(read.mPriority, -2);
}

TEST_F(Environment, BloomFadesInWhereOneSideHasNone)
{
    ViewTuningBlock without, with;
    without.mBloomEnabled = false;
    with.mBloomIntensity = 0.4f;
    ViewTuningBlock tuning = without;
    BlendViewTuning(tuning, with, 0.25f);
    EXPECT_TRUE(tuning.mBloomEnabled);
    EXPECT_FLOAT_EQ(tuning.mBloomIntensity, 0.1f);
    tuning = with;
    BlendViewTuning(tuning, without, 0.25f);
    EXPECT_FLOAT_EQ(tuning.mBloomIntensity, 0.3f);
}

TEST_F(Environment, OldWeatherSaysHowTheSunsShadowsAre)
{
    const auto read = [](u32 version, std::initializer_list<f32> strengths, std::initializer_list<f32> distances)
    {
        MemoryStream written;
        for (u32 word = 0; word < 11; ++word) // the last two have come and gone again
        {
            WriteStreamU32(written, 0);
        }
        for (const auto &list : {strengths, distances})
        {
            WriteStreamU32(written, static_cast<u32>(list.size()));
            for (const f32 value : list)
            {
                WriteStreamF32(written, value);
            }
        }
        WriteStreamU32(written, 0); // presets
        MemoryStream stream(written.GetData());
        return ReadWeatherChunk({.mVersion = version}, stream) ? GetSunShadowSettings() : SunShadowSettings{-2, -2};
    };
    EXPECT_EQ(read(16, {0.4f, 1}, {1, 2, 3}).mStrength, 0.4f);
    EXPECT_EQ(read(16, {0.4f, 1}, {1, 2, 3}).mDistance, 3);
    EXPECT_EQ(read(16, {}, {1, 2, 3, 4, 5, 6, 7, 8, 9}).mDistance, 7);
    EXPECT_LT(read(16, {}, {1}).mStrength, 0) << "the sun's own";
    ClearWeather();
    EXPECT_EQ(GetSunShadowSettings().mDistance, 0);
}

TEST_F(Environment, WeatherIsChosenByName)
{
    StartWeather();
    const auto load = [](Span<const WeatherPreset> presets)
    {
        ChunkFileWriter file;
        WriteWeatherChunk(file, presets);
        MemoryStream stream(file.Finish());
        ReadChunks(stream, "weather");
    };
    load({});
    ASSERT_TRUE(GetCurrentWeather());
    EXPECT_STREQ(GetCurrentWeather()->mName.GetText(), "Default");
    EXPECT_EQ(GetCurrentWeather()->mIntensity, 0);
    WeatherPreset presets[2];
    presets[1].mKey = HashName("Snow");
    load(presets);
    EXPECT_EQ(SelectWeather(HashName("Rain")), 2u);
    EXPECT_EQ(SelectWeather(HashName("Snow")), 1u);
    SetWeatherIntensity(0.5f);
    EXPECT_EQ(GetWeatherPresets()[1].mIntensity, 0.5f);
    gFrameTimer.mScaledFrameTime = 0.3f;
    for (const f32 phase : {0.6f, 0.2f, 0.8f})
    {
        UpdateWeather();
        EXPECT_NEAR(GetWeatherPhase(), phase, 1e-5f);
    }
}
}
