#pragma once

// Lamps that can go out. Most of their light is baked into the vertices and the light probes, so what each of them adds
// is kept as well, and is taken away while its lamp is dark.
//
//     SetLampLit(flame, false);   // shot
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/maths/vector.h"

namespace Kovra
{
class Stream;

/// As in data files.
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

/// Of the lamp that stands here. Nothing happens when it has no layer.
void SetLampLit(const Vector3 &place, bool isLit);
/// Before the things of a level are made, anew or from a saved state: all are dark until they say that they burn.
void DarkenLamps();
/// When the level goes.
void UnloadLampLayers();

/// Before the world is drawn in a frame: brings its colours up to date.
void UpdateLampLayers();

/// Start-up: enters the reader.
void InitLampLayers();
void WriteLampLayers(Stream &file, Span<const LampLayer> layers);
}
