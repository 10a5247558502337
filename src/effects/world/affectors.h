#pragma once

// How entities move everything that is light: winds, objects that push, and how restless the air is. Particles feel the
// winds, grass the spheres as well.
//
// Main thread. Particles read the winds while a frame updates them, when nothing else runs.

#include "core/maths/bounds.h"
#include "core/memory/index_pool.h"
#include "core/text/name_hash.h"

namespace Kovra
{
struct Blueprint;

/// Pushes what it touches.
struct SphereAffector
{
    Vector3 mCentre;
    f32 mValue = 0;
    f32 mRadius = 1;
    f32 mStrength = 1;
    bool mIsActive = true;
};

/// Moves what is light everywhere.
struct GlobalAffector
{
    f32 mValue = 1;
    f32 mRate = 1; // of the affector clock
    bool mIsActive = true;
};

struct WindSource
{
    Vector3 mWind; // metres a second
    Bounds mRange; // limits of the wind's three components
    bool mIsActive = true;
};

/// Totals of all active affectors, updated once a frame.
struct AffectorState
{
    Vector3 mWind;
    Bounds mWindRange = {{0, 0}, {0, 0}, {0, 0}};
    u32 mSphereCount = 0;
    u32 mGlobalCount = 0;
    u32 mWindCount = 0;
    f32 mStrength = 0; // sum of the values
    f32 mClock = 0;    // seconds, by the mean rate
};
const AffectorState &GetAffectorState();

/// Owners take and free their records here.
extern IndexPool<SphereAffector> gSphereAffectors;
extern IndexPool<GlobalAffector> gGlobalAffectors;

/// Returns kNoIndex if out of memory.
[[nodiscard]] i32 AllocateWindAffector();
void FreeWindAffector(i32 index);
void SetWindVector(i32 index, const Vector3 &wind);
void SetWindRange(i32 index, const Bounds &range);
/// Blueprints of wind for matches, from light to strong.
inline constexpr NameHash kWindsByStrength[] = {
    HashName("wind_gentle_mp"), HashName("wind_medium_mp"), HashName("wind_strong_mp")};
/// Returns the blueprint of the wind strength that the host has chosen, else the usual one.
const Blueprint *FindWindBlueprint(NameHash category, const Blueprint *usual);
/// Sets the range that a blueprint gives to a wind of this direction. A strength that the host has chosen has a
/// blueprint of its own in the same category.
void ConfigureWindFromBlueprint(i32 index, NameHash category, NameHash blueprint, const Vector3 &direction);

/// Collects the active spheres whose bounding cubes touch the box. Returns how many were written.
u32 QuerySphereAffectors(const Bounds &box, Span<const SphereAffector *> outSpheres);

/// Sets the level's own wind, on average: metres a second. It comes in gusts.
void SetLevelWind(const Vector3 &wind);
/// Sets the level's wind from its data. Call it when a world begins.
void StartLevelWind();
/// Returns the wind at a place, because gusts reach one place after the other. Any thread, but not while a new frame
/// begins.
Vector3 GetWindAt(const Vector3 &place);

/// Task of each frame: updates the counts and the clock.
void UpdateAffectorStatistics();
/// Sums the winds. Call it before particles move.
void SumWinds();
/// Call it when a level is unloaded and at shut-down.
void ResetAffectorPools();
}
