#pragma once

// Occlusion culling. In each frame the CPU draws a small picture of the level's occluders, coarse solids slightly
// inside the real ones, and boxes are compared with it. IsBoxVisible (visibility.h) uses it.
//
// A worker draws it while the main thread updates other things. Tests of boxes wait until it is done. Any thread may
// test: the culling of the world does so on workers.

#include "core/maths/bounds.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Start-up: registers the reader, the job, and "Visibility.DebugRenderOpacity".
void StartOcclusion();
/// Shut-down.
void StopOcclusion();
/// Call it when a level is unloaded.
void ReleaseOcclusionData();

/// Update task, after everything that moves the camera. Restarts if the view has changed since.
void KickOcclusionBuffer();
/// Main thread: from here on boxes are compared with the current view. Draws the buffer if that hasn't been done.
void FinishOcclusionBuffer();

/// Returns false if the box is hidden. Boxes that reach the camera are always visible. exact: compares the sides of the
/// box too.
bool TestBoxOcclusion(const Bounds &box, bool exact);

/// Render pass: shows the buffer over the picture.
void DrawOcclusionDebug();

struct Occluders
{
    Span<const Vector3> mVertices;
    /// Quads, counter-clockwise where they hide something. The last corner may be kNoCorner.
    static constexpr u16 kNoCorner = 0xffff;
    Span<const u16> mIndices;
};
bool ReadOccluderChunk(const ChunkHeader &header, Stream &stream);
void WriteOccluderChunk(Stream &file, const Occluders &occluders);

/// For tests and benchmarks: draws it for the current view, on this thread.
void UpdateOcclusionBuffer();
}
