#pragma once

// Named resources: a texture, a sound, geometry, shaders. Each stands in a chunk of its own ("RSCF"), whose kind and
// type say who reads it.
//
// The owner of a kind writes its reader and its writer side by side, and enters the reader in its start-up function.
// What nobody reads is skipped.

#include "core/types.h"

namespace Kovra
{
class Stream;

enum class ResourceKind : u32
{
    World = 0, // geometry, materials and shaders, by type
    Texture = 2,
    Sound = 3,
    File = 6, // names another chunk file, which is loaded at once; flag 1: that of the language
};

struct Resource
{
    ResourceKind mKind;
    u32 mType = 0; // textures: their flags
    const char *mName = "";
    u32 mFlags = 0;
    u32 mVersion = 0;
    u32 mSize = 0; // of the body in bytes, as the file says. Writers leave it out.
};

/// The stream stands at the body. Otherwise as a ChunkReader; on the loader thread.
using ResourceReader = bool (*)(const Resource &resource, Stream &stream);

struct ResourceType
{
    static constexpr u32 kAnyType = ~0u;

    ResourceKind mKind;
    u32 mType;
    ResourceReader mReader = nullptr; // null: skipped
};
Span<const ResourceType> GetResourceTypes();

/// Start-up only. Kinds other than World have one reader for all types. Null takes the reader out again. False when
/// there is no such row, or when it has another reader.
bool SetResourceReader(ResourceKind kind, u32 type, ResourceReader reader);

/// A step of start-up, before any file is loaded.
void StartResourceChunks();

/// Returns where the body begins, for EndResource, which enters the sizes.
[[nodiscard]] u32 BeginResource(Stream &stream, const Resource &resource);
void EndResource(Stream &stream, u32 body);
}
