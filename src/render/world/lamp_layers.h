#pragma once

// Lamps that can go out. Most of their light is baked into the vertices and the light probes, so the share of each lamp
// is stored as well, and subtracted while the lamp is dark.
//
//     SetLampLit(flame, false);   // shot
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/maths/vector.h"

namespace Kovra
{
class Stream;

/// Same layout as in data files.
struct LampVertex
{
    u32 mVertex;  // of the level's first vertex buffer
    u8 mLight[4]; // red, green, blue, as they are in its colour; the last is unused
};
struct LampProbe
{
    u32 mProbe; // of the level's light probes
    f32 mLight[3][4];
};
struct LampLayer
{
    Vector3 mPlace;
    DynamicArray<LampVertex> mVertices;
    DynamicArray<LampProbe> mProbes;
};

/// Switches the light of the lamp at this position. Does nothing if it has no layer.
void SetLampLit(const Vector3 &place, bool isLit);
/// Call it before the objects of a level are created, at a restart or from a saved state: all lamps are dark until
/// their objects light them.
void DarkenLamps();
/// Call it when the level is unloaded.
void UnloadLampLayers();

/// Call it before the world is drawn in a frame: updates its colours.
void UpdateLampLayers();

/// Start-up: registers the reader.
void InitLampLayers();
void WriteLampLayers(Stream &file, Span<const LampLayer> layers);
}
