#pragma once

// What walls hide. A small picture of the level's occluders, coarse solids that stand a little inside the real ones, is
// drawn on the processor in each frame, and boxes are compared with it. It answers IsBoxVisible (visibility.h).
//
// A worker draws it while the main thread updates other things. Who asks about a box before it is done waits, on any
// thread: the culling of the world does so on workers.

#include "core/maths/bounds.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Start-up: the reader, the job, and "Visibility.DebugRenderOpacity".
void StartOcclusion();
/// Shut-down.
void StopOcclusion();
/// When a level goes.
void ReleaseOcclusionData();

/// An update task, after all that moves the camera. Begins anew when the view has changed since.
void KickOcclusionBuffer();
/// Main thread: from here on boxes are compared with the current view. Draws the buffer if nobody has.
void FinishOcclusionBuffer();

/// False: it can't be seen. Boxes that reach the camera always are. exact: compares the sides of the box too.
bool TestBoxOcclusion(const Bounds &box, bool exact);

/// A pass: shows the buffer over the picture.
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
