#pragma once

// The glow that one sees around a lamp. Its owner takes a corona, fills it, and gives it back:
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

/// Changes a corona in the frames in which it is seen.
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
        Directional = 0x2,  // brightest from where it faces
        StaysFarAway = 0x8, // else it is gone at 75 m
        StaysNear = 0x10,   // else it fades before the camera goes through it
    };

    Bounds GetBounds() const;

    Vector3 mPosition;
    Vector3 mDirection; // that it faces, of length 1
    u32 mFlags = 0;
    f32 mSize = 0; // half of its width, in metres
    i32 mTexture = kNoTexture;
    Vector3 mColour; // linear
    f32 mOffset = 0; // x size: how far it stands before its lamp. Above 0 it fades softly where it meets walls
    CoronaUpdater *mUpdater = nullptr; // the owner's
    i32 mPoolIndex = kNoIndex;
};

/// Null without memory.
[[nodiscard]] Corona *AllocCoronaRecord();
/// All but its updater. Null without memory.
[[nodiscard]] Corona *CloneCoronaRecord(const Corona &corona);
/// Null is fine.
void ReleaseObjectCorona(Corona *corona);
/// When all owners are gone.
void FreeCoronas();
/// Another one after each time that all were freed; never 0.
u32 GetCoronaGeneration();

/// 0 to 1; 0 or less: it isn't drawn. offset: from its place to where it is drawn.
f32 GetCoronaIntensity(const Corona &corona, const Vector3 &offset, const RenderView &view);

/// A pass.
void RenderCoronas();
}
