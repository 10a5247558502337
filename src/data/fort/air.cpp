#include "data/fort/air.h"

#include "core/text/name_hash.h"
#include "data/level/blocks.h"
#include "entity/classes/volumes/effect_volume.h"
#include "entity/core/entity_record.h"
#include "render/environment/weather.h"
#include "resources/data_names.h"

namespace Kovra
{
namespace
{
struct AirRow
{
    PlanBox mBox;
    i32 mPriority;
    f32 mFadeTime; // seconds, in and out
    Vector3 mColour;
    f32 mStart, mEnd; // metres
    f32 mDensity;
};
}

static constexpr char kOutdoors[] = "Outdoors";

static constexpr AirRow kAir[] = {
    {{-12.3f, 2.3f, 6.7f, 15.3f, -0.4f, 9}, 20, 1.5f, {0.075f, 0.05f, 0.036f}, 4, 45, 0.4f}, // the hall
    {{-12.3f, 8.2f, 7, 16, -4, -0.4f}, 30, 1.5f, {0.035f, 0.042f, 0.04f}, 1, 26, 0.6f},      // the cellar
    {{12, 18, 14, 20, 5, 16.8f}, 20, 2, {0.1f, 0.075f, 0.055f}, 1, 60, 0.5f},                // the tower
};

static void AddBox(VolumeShapeSet &volume, const PlanBox &box)
{
    volume.AddShape(new VolumeBox(GetWorldBounds(box)));
}

static void WriteZone(Stream &file, EntityId id, const AirRow &row)
{
    EffectVolume zone(id);
    zone.mZone.mFadeInTime = zone.mZone.mFadeOutTime = row.mFadeTime;
    zone.mZone.mPriority = row.mPriority;
    auto *fog = new FogSet;
    fog->mFog.mColour = {row.mColour.x, row.mColour.y, row.mColour.z, 1};
    fog->mFog.mRange = {row.mStart, row.mEnd};
    RefreshRange(fog->mFog.mRange);
    fog->mFog.mMaxDensity = row.mDensity;
    zone.mZone.AddEnvironmentParameterSet(fog);
    if (row.mBox.mBottom > -20) // under a roof
    {
        zone.mZone.AddEnvironmentParameterSet(new ClearWeatherSet);
    }
    AddBox(zone.mZone.mFullVolume, row.mBox);
    WriteEntityChunk(zone, 0, file);
}

void WriteAir(Stream &file, EntityId firstId)
{
    WeatherPreset drift;
    drift.mName.AssignText(kOutdoors);
    drift.mKey = HashName(kOutdoors);
    drift.mEffect = HashName(Names::kDriftEffect);
    drift.mEffectDrop = 0;
    WriteWeatherChunk(file, {&drift, 1});

    EffectVolume outdoors(firstId++);
    auto *weather = new WeatherPresetSet;
    weather->mPreset = drift.mKey;
    outdoors.mZone.mPriority = 0;
    outdoors.mZone.AddEnvironmentParameterSet(weather);
    AddBox(outdoors.mZone.mFullVolume, {-120, 120, -120, 120, -40, 60});
    WriteEntityChunk(outdoors, 0, file);
    for (const AirRow &row : kAir)
    {
        WriteZone(file, firstId++, row);
    }
}
}
