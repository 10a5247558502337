#include "render/environment/environment_zones.h"

#include "core/time/frame_timer.h"
#include "render/core/view_drivers.h"
#include "render/environment/environment_sets.h"
#include "render/environment/weather.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <new>
#include <utility>

namespace Kovra
{
namespace
{
struct ActiveVolume
{
    EntityId mId;
    i32 mPriority = 5;
    f32 mWeight = 0; // how far it has faded in, no more than stronger ones leave it
    bool mIsInside = true;
    EnvironmentEffectSet *mRemains = nullptr; // of a zone that is gone, until they have faded
};
}

static EnvironmentZoneSource sSource;
static DynamicArray<ActiveVolume> sVolumes; // from the weakest to the strongest
static bool sHasChangedPicture = false;

void SetEnvironmentZoneSource(const EnvironmentZoneSource &source)
{
    sSource = source;
}

/// Returns null if nothing is left of the zone. outIsLive: whether the zone still exists and contains the camera.
static const EnvironmentEffectSet *FindZone(const ActiveVolume &volume, bool &outIsLive)
{
    outIsLive = false;
    const EnvironmentEffectSet *zone = sSource.mFind ? sSource.mFind(volume.mId, outIsLive) : nullptr;
    return zone ? zone : volume.mRemains;
}

static bool HasSetting(const ActiveVolume &volume, EnvironmentParameterSet::Kind kind)
{
    bool isLive = false;
    const EnvironmentEffectSet *zone = FindZone(volume, isLive);
    return zone && std::ranges::any_of(zone->mSets, [kind](const auto *set) { return set && set->GetKind() == kind; });
}

static ZoneWeight GetZoneWeight(const ActiveVolume &volume, EnvironmentParameterSet::Kind kind)
{
    f32 left = 1, leftByAll = 1;
    for (const ActiveVolume &other : sVolumes)
    {
        const f32 share = HasSetting(other, kind) ? other.mWeight : 0;
        left -= &other > &volume ? share : 0;
        leftByAll -= share;
    }
    return {volume.mWeight, left > 0 ? std::min(volume.mWeight / left, 1.0f) : 0, leftByAll};
}

static void ApplyVolumeSets(const ActiveVolume &volume, ViewTuningBlock &tuning)
{
    bool isLive = false;
    const EnvironmentEffectSet *zone = FindZone(volume, isLive);
    for (u32 i = 0; zone && i < zone->mSets.GetCount(); ++i)
    {
        if (zone->mSets[i])
        {
            zone->mSets[i]->Apply(GetZoneWeight(volume, zone->mSets[i]->GetKind()), tuning);
        }
    }
}

void LeaveEnvironmentZone(EntityId id, EnvironmentEffectSet &zone)
{
    ActiveVolume *volume = std::ranges::find(sVolumes, id, &ActiveVolume::mId);
    auto *remains = volume != sVolumes.end() && !volume->mRemains ? new (std::nothrow) EnvironmentEffectSet : nullptr;
    if (remains)
    {
        std::swap(remains->mSets, zone.mSets);
        remains->mFadeOutTime = zone.mFadeOutTime;
        volume->mRemains = remains;
    }
}

void ClearEnvironmentZones()
{
    ViewTuningBlock unused;
    for (ActiveVolume &volume : sVolumes)
    {
        volume.mWeight = 0;
        ApplyVolumeSets(volume, unused);
        delete volume.mRemains;
    }
    ApplyZoneSwitches();
    sVolumes.ClearBuffer();
    gZoneTuning = nullptr;
}

f32 GetEnvironmentZoneWeight(EntityId id)
{
    const auto *volume = std::ranges::find(sVolumes, id, &ActiveVolume::mId);
    return volume != sVolumes.end() ? volume->mWeight : 0;
}

static void NoteVolume(EntityId id, const EnvironmentEffectSet &zone)
{
    ActiveVolume *volume = std::ranges::find(sVolumes, id, &ActiveVolume::mId);
    if (volume == sVolumes.end())
    {
        if (!sVolumes.GrowAndAppend({id}))
        {
            return;
        }
        volume = sVolumes.end() - 1;
    }
    volume->mPriority = zone.mPriority;
}

/// Seconds of 0: at once.
static f32 MoveTowards(f32 weight, f32 target, f32 seconds)
{
    const f32 step = seconds > 0 ? gFrameTimer.mScaledFrameTime / seconds : 1;
    return weight < target ? std::min(weight + step, target) : std::max(weight - step, target);
}

static void UpdateVolumeWeight(ActiveVolume &volume, const Vector3 &place)
{
    bool isLive = false;
    const EnvironmentEffectSet *zone = FindZone(volume, isLive);
    if (!zone)
    {
        volume.mWeight = 0;
        volume.mIsInside = false;
        return;
    }
    const bool isInBlend = isLive && zone->mBlendVolume.ContainsPoint(place);
    const bool isInFull = isLive && zone->mFullVolume.ContainsPoint(place);
    const f32 target = isInBlend ? GetVolumeBlendWeight(zone->mBlendVolume, place) : static_cast<f32>(isInFull);
    volume.mWeight =
        MoveTowards(volume.mWeight, target, target > volume.mWeight ? zone->mFadeInTime : zone->mFadeOutTime);
    volume.mIsInside = volume.mWeight > 0 || isInBlend || isInFull;
}

/// The strongest zones come first; of equal ones, that with the lowest id. The others share what they leave over, and
/// fade in from there when a stronger one goes.
static void ShareWeights()
{
    std::sort(sVolumes.begin(),
              sVolumes.end(),
              [](const ActiveVolume &a, const ActiveVolume &b)
              { return a.mPriority != b.mPriority ? a.mPriority < b.mPriority : a.mId > b.mId; });
    f32 left = 1;
    for (u32 place = sVolumes.GetCount(); place-- > 0;)
    {
        sVolumes[place].mWeight = std::min(sVolumes[place].mWeight, left);
        left -= sVolumes[place].mWeight;
    }
}

namespace
{
/// The fog values that zones blend.
struct FogBlend
{
    Vector4 mColour;
    ScaledRange mRange;
    f32 mMaxDensity;
    f32 mAuxAmount;
};
}

static FogBlend GetFogBlend(const FogSettings &fog)
{
    return {fog.mColour, fog.mRange, fog.mMaxDensity, fog.mAuxAmount};
}

/// Scales the level's curve to the blended density. Where the level's air is clear, fog grows evenly.
static void FitFogCurve()
{
    const f32 density = gCurrentFog.mMaxDensity, levelDensity = gLevelFog.mMaxDensity;
    const Vector2 shape = gLevelFog.mCurveShape;
    gCurrentFog.mCurveShape = {shape.x, density * (levelDensity > 0 ? shape.y / levelDensity : shape.x)};
    BuildFogCurve(gCurrentFog);
}

/// Afterwards the fog is as the level has it, but for its table.
static void BeginFogBlend()
{
    gCurrentFog.mColour = gLevelFog.mColour;
    gCurrentFog.mRange = gLevelFog.mRange;
    gCurrentFog.mMaxDensity = gLevelFog.mMaxDensity;
    gCurrentFog.mAuxAmount = gLevelFog.mAuxAmount;
}

static void ForgetLeftVolumes()
{
    u32 kept = 0;
    for (const ActiveVolume &volume : sVolumes)
    {
        if (volume.mIsInside)
        {
            sVolumes[kept++] = volume;
        }
        else
        {
            delete volume.mRemains;
        }
    }
    sVolumes.TruncateArray(kept);
}

static void UpdateEnvironmentZones()
{
    static ViewTuningBlock sTuning;
    const Vector3 place = GetCurrentView().mPosition;
    if (sSource.mVisitAt)
    {
        sSource.mVisitAt(place, NoteVolume);
    }
    if (sVolumes.IsEmpty() && !sHasChangedPicture)
    {
        return;
    }
    for (ActiveVolume &volume : sVolumes)
    {
        UpdateVolumeWeight(volume, place);
    }
    ShareWeights();
    const FogBlend before = GetFogBlend(gCurrentFog);
    BeginFogBlend();
    sTuning = gViewTuning;
    for (const ActiveVolume &volume : sVolumes)
    {
        ApplyVolumeSets(volume, sTuning);
    }
    ApplyZoneSwitches();
    const FogBlend after = GetFogBlend(gCurrentFog);
    constexpr u32 kSize = offsetof(FogBlend, mAuxAmount) + sizeof(f32); // what follows has no value
    if (std::memcmp(&before, &after, kSize) != 0)
    {
        FitFogCurve();
        BuildFogTable();
    }
    sHasChangedPicture = !sVolumes.IsEmpty();
    gZoneTuning = sHasChangedPicture ? &sTuning : nullptr;
    ForgetLeftVolumes();
}

void UpdateEnvironment()
{
    UpdateEnvironmentZones();
    UpdateWeather();
}
}
