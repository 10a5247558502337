/*
 * Leads each "RSCF" chunk to the reader that its kind and type select in sTypes, and writes such
 * chunks. Owners enter their readers in the table at start-up; reading a chunk then takes kind,
 * type and size from the header and the name from the stream, and hands over at the body. When
 * writing, BeginResource and EndResource enclose the body, whose size is known only at the end.
 */
#include "resources/stores/resource_chunks.h"

#include "core/startup/enter_function.h"
#include "core/streams/primitives.h"
#include "core/text/format.h"
#include "resources/chunks/chunk_file.h"
#include "resources/text/languages.h"

#include <cstring>

namespace Kovra
{
namespace
{
constexpr u32 kAnyType = ResourceType::kAnyType;
constexpr u32 kSizeWord = 6; // of the header: the body's size
}

/// Loads another file at once. In files that differ by language, its extension is the current one's.
static bool LoadNamedFile(const Resource &resource, Stream &)
{
    constexpr u32 kIsInLanguage = 1;
    if (!(resource.mFlags & kIsInLanguage))
    {
        return LoadChunkFile(resource.mName);
    }
    // A dot before the last slash belongs to a folder: "a.b/menu" has no extension. With the
    // language code "de", "a.b/menu" becomes "a.b/menu.de", and so does "a.b/menu.en".
    const char *dot = std::strrchr(resource.mName, '.');
    const bool hasExtension = dot && !std::strpbrk(dot, "/\\");
    char path[300];
    FormatString(path,
                 sizeof(path),
                 "%.*s.%s",
                 static_cast<i32>(hasExtension ? dot - resource.mName : std::strlen(resource.mName)),
                 resource.mName,
                 GetLanguageCode());
    return LoadChunkFile(path);
}

static ResourceType sTypes[] = {
    {ResourceKind::World, 7},  // ground cover
    {ResourceKind::World, 11}, // static world
    {ResourceKind::World, 12}, // rows of the material lookup texture
    {ResourceKind::World, 14}, // shaders of materials
    {ResourceKind::World, 15}, // geometry of a model
    {ResourceKind::World, 16}, // geometry of instanced meshes
    {ResourceKind::Texture, kAnyType},
    {ResourceKind::Sound, kAnyType},
    {ResourceKind::File, kAnyType, LoadNamedFile},
};

Span<const ResourceType> GetResourceTypes()
{
    return sTypes;
}

static ResourceType *FindResourceType(ResourceKind kind, u32 type)
{
    for (ResourceType &row : sTypes)
    {
        if (row.mKind == kind && (row.mType == type || row.mType == kAnyType))
        {
            return &row;
        }
    }
    return nullptr;
}

bool SetResourceReader(ResourceKind kind, u32 type, ResourceReader reader)
{
    ResourceType *row = FindResourceType(kind, type);
    return EnterFunction(row ? &row->mReader : nullptr, reader);
}

static bool ReadResourceChunk(const ChunkHeader &header, Stream &stream)
{
    char name[256];
    ReadStreamString(stream, name, sizeof(name));
    // mName points into the local buffer above, so a reader that keeps the name must copy it.
    const Resource resource = {.mKind = static_cast<ResourceKind>(header.mMore[0]),
                               .mType = header.mMore[1],
                               .mName = name,
                               .mFlags = header.mFourth,
                               .mVersion = header.mVersion,
                               .mSize = header.mMore[2]};
    const ResourceType *row = FindResourceType(resource.mKind, resource.mType);
    // A World type without a row is skipped below, while an unknown kind, such as 5, is refused.
    if (stream.HasFailed() || (!row && resource.mKind != ResourceKind::World))
    {
        return false;
    }
    if (row && row->mReader)
    {
        return row->mReader(resource, stream);
    }
    return SkipChunk(stream);
}

void StartResourceChunks()
{
    SetChunkReader(ChunkCode("RSCF"), ReadResourceChunk);
}

u32 BeginResource(Stream &stream, const Resource &resource)
{
    BeginChunk(stream, ChunkCode("RSCF"), resource.mVersion, resource.mFlags);
    WriteStreamU32(stream, static_cast<u32>(resource.mKind));
    WriteStreamU32(stream, resource.mType);
    // Holds the place of the size. Kind and type are words 4 and 5 of the chunk, so this is word
    // 6, at byte 24, where EndResource writes.
    WriteStreamU32(stream, 0);
    WriteStreamString(stream, resource.mName);
    return stream.GetPosition();
}

void EndResource(Stream &stream, u32 body)
{
    // The name comes before the body and isn't counted: from 100 to 164, the size is 64.
    const u32 size = stream.GetPosition() - body;
    if (stream.WriteAt(4, &size, stream.mChunk.mStart + kSizeWord * 4) != 4)
    {
        stream.Fail("a resource's size can't be entered");
    }
    EndChunk(stream);
}
}
