#pragma once

// Textures of a level come small with it. Their full resolution waits in a few large streaming files and is loaded
// while somebody sees it: one texture at a time, on a thread of its own, the most wanted first, within a budget.
//
// Who draws something that has textures says each frame how much they are wanted (a StreamingSource). Once a frame a
// job picks what to load next, and what has to go for it: that disappears three frames later, unless it is wanted
// again.
//
// The thread holds the streaming lock for a whole load and never waits for the render lock. Locks in their order:
// render, streaming, texture names, files.

#include "core/maths/bounds.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// A camera, as far as it matters how well one sees something.
struct StreamingView
{
    Vector3 mPosition;
    Vector3 mForward = {0, 0, 1};
    f32 mZoom = 1; // the usual field of view / that of the camera
};

/// How far from the camera textures are wanted at all.
f32 GetStreamingRange(const StreamingView &view);

/// How much the textures of something are wanted that fills this box: up to 20000, 0 when it is too far away.
u32 GetStreamingPriority(const StreamingView &view, const Bounds &box);

/// Counts for this frame; the highest one holds. Any thread.
void RaiseStreamPriority(i32 texture, u32 priority);

/// The same for the textures of a material, by their weight in its look. Any thread.
void RequestMaterialStreaming(NameHash material, u32 priority, bool useRemap);

/// Those who know what can be seen. Each raises the priorities of what it has near the view, on a task worker while the
/// main thread draws: never wait for the render lock there.
enum class StreamingSource : u8
{
    World,        // static world, by its boxes
    VisibleWorld, // by visibility
    InstancedMeshes,
    Models, // in the draw list
    Objects,
    Count,
};
void SetStreamingSource(StreamingSource source, void (*request)(const StreamingView &view));

/// Start-up: who finds the ten textures of a material, in the order of its record. It gives null for unknown ones.
void SetMaterialTextureFinder(const i32 *(*find)(NameHash material, bool useRemap));

// Main thread, once in a frame: the first takes pictures away that nobody wants and starts the job, the second waits
// for it.
void TextureStreamingFrameUpdate(Span<const StreamingView> views);
void WaitForTextureStreaming();

/// Before a level shows itself: loads what is wanted most in this view, for at most 1.5 seconds.
void PrefetchLevelTextures(const StreamingView &view);

/// Main thread. Loads a texture now, whatever the budget. reload: also when it is there. False when it isn't streamed.
bool ForceStreamTexture(i32 texture, bool reload = false);

/// Whether the level has any.
bool HasStreamedTextures();
bool HasStreamedEntry(i32 texture);
bool IsStreamedTextureResident(i32 texture);

/// The share of those textures that are there, of the ones that are streamed. 1 when none is.
f32 MaterialStreamedFraction(Span<const i32> textures);

/// Bytes on the device, 0 for any number. What is there is loaded anew when it is wanted again. Main thread.
void SetStreamingBudget(u32 bytes);
u32 GetStreamingBudget();

/// Which textures stand where in which files. Refused while textures are being streamed.
bool ReadTextureStreamChunk(const ChunkHeader &header, Stream &stream);

struct StreamedTextureData
{
    const char *mName;
    u32 mFile;   // in the chunk's list
    u32 mOffset; // of its DDS image
    u32 mSize;
    u32 mOptions = 0; // TextureLoadOptions
};
/// At most four files.
void WriteTextureStreamChunk(Stream &stream, Span<const char *const> files, Span<const StreamedTextureData> textures);

/// Start-up and shut-down.
void StartTextureStreamingThread();
void StopTextureStreamingThread();

/// Forgets all streamed textures and closes their files. Main thread.
void ResetTextureStreaming();

/// The index is about to be released. Main thread.
void ForgetStreamedTexture(i32 texture);
}
