#pragma once

// Named resources: textures, sounds, geometry, shaders. Each is stored in its own chunk ("RSCF"), whose kind and type
// select the reader.
//
// The owner of a kind writes its reader and its writer side by side, and registers the reader in its start-up function.
// Resources without a reader are skipped.

#include "core/types.h"

namespace Kovra
{
class Stream;

enum class ResourceKind : u32
{
    World = 0, // geometry, materials and shaders, by type
    Texture = 2,
    Sound = 3,
    File = 6, // names another chunk file, loaded at once; flag 1: that of the current language
};

struct Resource
{
    ResourceKind mKind;
    u32 mType = 0; // textures: their flags
    const char *mName = "";
    u32 mFlags = 0;
    u32 mVersion = 0;
    u32 mSize = 0; // bytes in the body, as read from the file. Not used when writing.
};

/// The stream is positioned at the body. Otherwise like a ChunkReader. Loader thread.
using ResourceReader = bool (*)(const Resource &resource, Stream &stream);

struct ResourceType
{
    static constexpr u32 kAnyType = ~0u;

    ResourceKind mKind;
    u32 mType;
    ResourceReader mReader = nullptr; // null: skipped
};
Span<const ResourceType> GetResourceTypes();

/// Start-up only. Kinds other than World have one reader for all types. Null removes the reader. Returns false if there
/// is no such row, or if it has another reader.
bool SetResourceReader(ResourceKind kind, u32 type, ResourceReader reader);

/// Start-up step, before any file is loaded.
void StartResourceChunks();

/// Returns the position of the body, to pass to EndResource, which fills in the sizes.
[[nodiscard]] u32 BeginResource(Stream &stream, const Resource &resource);
void EndResource(Stream &stream, u32 body);
}
