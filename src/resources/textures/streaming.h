#pragma once

// A level's textures are first loaded at low resolution. The full resolution is stored in a few large streaming files
// and is loaded while the texture is visible: one texture at a time, on a separate thread, the highest priority first,
// within a memory budget.
//
// Code that draws textured objects sets their textures' priorities each frame (a StreamingSource). Once a frame a job
// chooses the next texture to load, and the one to evict for it. An evicted texture is released three frames later,
// unless it is wanted again.
//
// The thread holds the streaming lock for a whole load and never waits for the render lock. Lock order: render,
// streaming, texture names, files.

#include "core/maths/bounds.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// The camera values that determine how well an object can be seen.
struct StreamingView
{
    Vector3 mPosition;
    Vector3 mForward = {0, 0, 1};
    f32 mZoom = 1; // default field of view / the camera's
};

/// Returns the distance in metres beyond which textures aren't streamed.
f32 GetStreamingRange(const StreamingView &view);

/// Returns the streaming priority for an object with these bounds: up to 20000, or 0 if it is too far away.
u32 GetStreamingPriority(const StreamingView &view, const Bounds &box);

/// Raises a texture's priority for this frame. The highest value counts. Any thread.
void RaiseStreamPriority(i32 texture, u32 priority);

/// Raises the priorities of a material's textures, weighted by their influence on its look. Any thread.
void RequestMaterialStreaming(NameHash material, u32 priority, bool useRemap);

/// Systems that know what is visible. Each raises the priorities of its textures near the view, on a task worker while
/// the main thread draws. Never wait for the render lock there.
enum class StreamingSource : u8
{
    World,        // static world, by bounding boxes
    VisibleWorld, // static world, by visibility
    InstancedMeshes,
    Models, // models in the draw list
    Objects,
    Count,
};
void SetStreamingSource(StreamingSource source, void (*request)(const StreamingView &view));

/// Start-up. Sets the function that returns the ten textures of a material, in the order of its record, or null if the
/// material is unknown.
void SetMaterialTextureFinder(const i32 *(*find)(NameHash material, bool useRemap));

// Main thread, once a frame. The first releases evicted textures and starts the job, the second waits for it.
void TextureStreamingFrameUpdate(Span<const StreamingView> views);
void WaitForTextureStreaming();

/// Called before a level is shown. Loads the textures with the highest priority in this view, for at most 1.5 seconds.
void PrefetchLevelTextures(const StreamingView &view);

/// Main thread. Loads a texture now, regardless of the budget. reload: even if it is already loaded. Returns false if
/// it isn't a streamed texture.
bool ForceStreamTexture(i32 texture, bool reload = false);

/// Whether the level has any streamed textures.
bool HasStreamedTextures();
bool HasStreamedEntry(i32 texture);
bool IsStreamedTextureResident(i32 texture);

/// Returns the fraction of the streamed textures among these that are loaded. 1 if none is streamed.
f32 MaterialStreamedFraction(Span<const i32> textures);

/// Sets the budget in bytes of device memory; 0 means no limit. Evicts all streamed textures, which are reloaded when
/// they are next wanted. Main thread.
void SetStreamingBudget(u32 bytes);
u32 GetStreamingBudget();

/// Reads the list of streamed textures and their positions in the streaming files. Returns false while textures are
/// being streamed.
bool ReadTextureStreamChunk(const ChunkHeader &header, Stream &stream);

struct StreamedTextureData
{
    const char *mName;
    u32 mFile;   // index in the chunk's list of files
    u32 mOffset; // position of its DDS image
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

/// Called before the texture index is released. Main thread.
void ForgetStreamedTexture(i32 texture);
}
