#pragma once

// What entities do to everything that is light: winds, things that push, and how restless the air is. Particles feel
// the winds, grass the spheres as well.
//
// Main thread. Particles read the winds while a frame updates them, when nobody else runs.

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
    Bounds mRange; // in which the wind stays, by its three components
    bool mIsActive = true;
};

/// Made from all that are active, once a frame.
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

/// kNoIndex without memory.
[[nodiscard]] i32 AllocateWindAffector();
void FreeWindAffector(i32 index);
void SetWindVector(i32 index, const Vector3 &wind);
void SetWindRange(i32 index, const Bounds &range);
/// Blueprints of wind for matches, from light to strong.
inline constexpr NameHash kWindsByStrength[] = {
    HashName("wind_gentle_mp"), HashName("wind_medium_mp"), HashName("wind_strong_mp")};
/// The blueprint of the strength that a host has chosen, else the usual one.
const Blueprint *FindWindBlueprint(NameHash category, const Blueprint *usual);
/// The range that a blueprint gives to a wind of this direction. Strong weather has blueprints of its own in the same
/// category.
void ConfigureWindFromBlueprint(i32 index, NameHash category, NameHash blueprint, const Vector3 &direction);

/// The active ones whose cubes touch the box. Returns how many were written.
u32 QuerySphereAffectors(const Bounds &box, Span<const SphereAffector *> outSpheres);

/// The level's own wind, on average: metres a second. It comes in gusts.
void SetLevelWind(const Vector3 &wind);
/// When a world begins: as the data say.
void StartLevelWind();
/// Gusts reach one place after the other. Any thread, but not while a new frame begins.
Vector3 GetWindAt(const Vector3 &place);

/// A task, each frame: the counts and the clock.
void UpdateAffectorStatistics();
/// Before particles move: the sum of the winds.
void SumWinds();
/// When a level goes and at shut-down.
void ResetAffectorPools();
}
