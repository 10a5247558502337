#pragma once

// Coronas: the glow around lamps. The owner allocates a corona, fills it and releases it:
//
//     mCorona = AllocCoronaRecord();       // may be null
//     mCorona->mTexture = GetTextureIndex(key);
//     ReleaseObjectCorona(mCorona);
//
// Main thread.

#include "core/maths/bounds.h"
#include "core/memory/index_pool.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
struct Corona;
struct RenderView;

/// Changes a corona in frames in which it is visible.
class CoronaUpdater
{
public:
    virtual void UpdateCorona(Corona &corona) = 0;

protected:
    ~CoronaUpdater() = default;
};

struct Corona
{
    enum Flags : u32
    {
        Hidden = 0x1,
        Directional = 0x2,  // brightest from the direction that it faces
        StaysFarAway = 0x8, // else it is gone at 75 m
        StaysNear = 0x10,   // else it fades before the camera goes through it
    };

    Bounds GetBounds() const;

    Vector3 mPosition;
    Vector3 mDirection; // unit vector that it faces
    u32 mFlags = 0;
    f32 mSize = 0; // half of its width, in metres
    i32 mTexture = kNoTexture;
    Vector3 mColour; // linear
    f32 mOffset = 0; // x size: distance in front of its lamp. Above 0 it fades softly where it meets walls
    CoronaUpdater *mUpdater = nullptr; // the owner's
    i32 mPoolIndex = kNoIndex;
};

/// Returns null if out of memory.
[[nodiscard]] Corona *AllocCoronaRecord();
/// Copies everything but its updater. Returns null if out of memory.
[[nodiscard]] Corona *CloneCoronaRecord(const Corona &corona);
/// Accepts null.
void ReleaseObjectCorona(Corona *corona);
/// Call it when all owners are gone.
void FreeCoronas();
/// Changes each time that all coronas were freed; never 0.
u32 GetCoronaGeneration();

/// Returns up to 1. It isn't drawn at 0 or less. offset: from its position to where it is drawn.
f32 GetCoronaIntensity(const Corona &corona, const Vector3 &offset, const RenderView &view);

/// Render pass.
void RenderCoronas();
}
