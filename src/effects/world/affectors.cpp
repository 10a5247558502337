/*
 * Holds the records of spheres, global affectors and winds in pools, and their totals in one
 * shared state. In a frame UpdateAffectorStatistics advances the clock, SumWinds then adds the
 * level's gusty wind to the active sources, and GetWindAt corrects that sum for a place. The order
 * matters, because the sum and its correction must use the same clock. The wind's range is worked
 * out apart from this, whenever a source's range, a source's removal or the level wind changes it.
 */
#include "effects/world/affectors.h"

#include "core/maths/noise.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
constinit IndexPool<SphereAffector> gSphereAffectors(16);
constinit IndexPool<GlobalAffector> gGlobalAffectors(16);
static constinit IndexPool<WindSource> sWinds(4);
static AffectorState sState;
static Vector3 sLevelWind;
// Used both for the gusts and for the wind range, which must allow for the strongest one.
static constexpr f32 kGustStrength = 0.7f;

const AffectorState &GetAffectorState()
{
    return sState;
}

i32 AllocateWindAffector()
{
    return sWinds.AcquirePoolIndex();
}

// Unites the sources' ranges, inactive ones included, then widens the result by the level wind at
// full gust on the side it blows to. A range of -2 to 3 with a level wind of 10 along that axis
// becomes -2 to 20.
static void UpdateWindRange()
{
    Bounds range;
    for (const auto wind : sWinds)
    {
        range.IncludeBounds(wind.mRecord.mRange);
    }
    // With nothing to unite the minimum stays above the maximum, so zero takes its place before
    // the level wind is added.
    sState.mWindRange = range.x.mMin <= range.x.mMax ? range : Bounds{{0, 0}, {0, 0}, {0, 0}};
    const Vector3 strongest = sLevelWind * (1 + kGustStrength);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        (strongest[axis] < 0 ? sState.mWindRange[axis].mMin : sState.mWindRange[axis].mMax) += strongest[axis];
    }
}

void FreeWindAffector(i32 index)
{
    sWinds.FreePoolIndex(index);
    UpdateWindRange();
}

// An index without a record is ignored. The new wind enters the total at the next SumWinds.
void SetWindVector(i32 index, const Vector3 &wind)
{
    if (WindSource *source = sWinds.GetPoolItem(index))
    {
        source->mWind = wind;
    }
}

void SetWindRange(i32 index, const Bounds &range)
{
    if (WindSource *source = sWinds.GetPoolItem(index))
    {
        source->mRange = range;
        UpdateWindRange();
    }
}

const Blueprint *FindWindBlueprint(NameHash category, const Blueprint *usual)
{
    const i32 strength = gGameSettings.mOptions.mWindStrength;
    // Strengths 1 to 3 pick entries 0 to 2, so 2 gives the medium wind. Other values, or a
    // category without that blueprint, fall back on the usual one.
    const Blueprint *chosen =
        strength >= 1 && strength <= 3 ? FindBlueprint(category, kWindsByStrength[strength - 1]) : nullptr;
    return chosen ? chosen : usual;
}

// Sets the range alone; the wind's vector comes from SetWindVector. If no blueprint is found, the
// old range stays.
void ConfigureWindFromBlueprint(i32 index, NameHash category, NameHash blueprint, const Vector3 &direction)
{
    const Blueprint *record = FindWindBlueprint(category, FindBlueprint(category, blueprint));
    if (!record)
    {
        return;
    }
    const f32 mean = GetBlueprintFloat(record, 1869883790, 0);
    const f32 change = GetBlueprintFloat(record, 71473176, 0);
    const f32 gust = GetBlueprintFloat(record, 3843169524, 0);
    // Calm and the gust both belong to the range. A mean of 3, a change of 1 and a gust of 6 give
    // 0 to 6.
    const f32 high = std::max({mean + change, 0.0f, gust});
    const f32 low = std::min({mean - change, 0.0f, gust});
    const Vector3 way = Normalised(direction);
    Bounds range;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        // A negative component swaps the limits, so they are sorted again: -0.5 turns 0 to 6 into
        // -3 to 0.
        range[axis] = {std::min(way[axis] * high, way[axis] * low), std::max(way[axis] * high, way[axis] * low)};
    }
    SetWindRange(index, range);
}

u32 QuerySphereAffectors(const Bounds &box, Span<const SphereAffector *> outSpheres)
{
    u32 count = 0;
    for (const auto item : gSphereAffectors)
    {
        const SphereAffector &sphere = item.mRecord;
        const Vector3 &centre = sphere.mCentre;
        const f32 radius = sphere.mRadius;
        const Bounds cube = {{centre.x - radius, centre.x + radius},
                             {centre.y - radius, centre.y + radius},
                             {centre.z - radius, centre.z + radius}};
        // Once the span is full, further spheres are left out without notice, in pool order.
        if (count < outSpheres.mCount && sphere.mIsActive && cube.Overlaps(box))
        {
            outSpheres[count++] = &sphere;
        }
    }
    return count;
}

void SetLevelWind(const Vector3 &wind)
{
    sLevelWind = wind;
    UpdateWindRange();
}

void StartLevelWind()
{
    const Blueprint *wind = FindBlueprint(HashName("Wind"), HashName("Level"));
    SetLevelWind({GetBlueprintFloat(wind, HashName("East"), 0), 0, GetBlueprintFloat(wind, HashName("North"), 0)});
}

/// Returns the factor by which a gust changes the wind, `ahead` metres downwind.
static f32 GetGust(f32 ahead)
{
    constexpr f32 kLength = 25, kRate = 0.25f;
    // The pattern travels downwind at 25 * 0.25 = 6.25 metres per second of the affector clock:
    // what is at 0 now is 50 metres on after 8 seconds.
    return 1 + kGustStrength * Noise1(sState.mClock * kRate - ahead / kLength);
}

Vector3 GetWindAt(const Vector3 &place)
{
    // mWind already contains the level wind with the gust at distance 0. Taking that out leaves
    // the sources, and the gust for this place goes in instead. If the clock moved after SumWinds,
    // the two gusts would not cancel.
    const Vector3 others = sState.mWind - sLevelWind * GetGust(0);
    return others + sLevelWind * GetGust(Dot3(place, Normalised(sLevelWind)));
}

template <class Record>
static u32 CountActive(const IndexPool<Record> &pool)
{
    u32 count = 0;
    for (const auto item : pool)
    {
        count += item.mRecord.mIsActive;
    }
    return count;
}

void UpdateAffectorStatistics()
{
    sState.mSphereCount = CountActive(gSphereAffectors);
    sState.mGlobalCount = CountActive(gGlobalAffectors);
    sState.mWindCount = CountActive(sWinds);
    sState.mStrength = 0;
    f32 rate = 0;
    for (const auto item : gGlobalAffectors)
    {
        if (item.mRecord.mIsActive)
        {
            sState.mStrength += item.mRecord.mValue;
            rate += item.mRecord.mRate;
        }
    }
    // The clock runs at the mean rate of the active global affectors: rates of 1 and 3 double its
    // speed. Without any it keeps to scaled frame time.
    sState.mClock += gFrameTimer.mScaledFrameTime * (sState.mGlobalCount ? rate / f32(sState.mGlobalCount) : 1);
}

void SumWinds()
{
    sState.mWind = sLevelWind * GetGust(0);
    for (const auto wind : sWinds)
    {
        if (wind.mRecord.mIsActive)
        {
            sState.mWind += wind.mRecord.mWind;
        }
    }
}

void ResetAffectorPools()
{
    gSphereAffectors.FreePoolBlocks();
    gGlobalAffectors.FreePoolBlocks();
    sWinds.FreePoolBlocks();
    sState = {};
    // Comes last, as the level wind lies outside the state and the range must be worked out from
    // empty pools.
    SetLevelWind({});
}
}
