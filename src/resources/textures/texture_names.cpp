/*
 * Gives each texture name an index and keeps its flags, group, load sets and loaded view. An index
 * combines a place in the table with a count of that place's releases, so an old index stops
 * matching once its texture is gone. Loading runs from AcquireTextureIndex through
 * BeginTextureLoad, which claims the work, to EndTextureLoad, which stores the view. Textures go
 * one by one, by load set or by group. The table hands out no indices until InitTextureTable has
 * filled the list of free places.
 */
#include "resources/textures/texture_names.h"

#include "core/containers/dynamic_array.h"
#include "core/containers/dynamic_string.h"
#include "core/containers/hash_table.h"
#include "core/streams/primitives.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "core/threads/lock.h"
#include "core/threads/main_thread.h"
#include "resources/loading/load_context.h"
#include "resources/textures/streaming.h"
#include "resources/textures/texture_table.h"
#include "resources/textures/texture_views.h"

#include <atomic>
#include <cstring>
#include <strings.h>

namespace Kovra
{
namespace
{
struct NamedTexture
{
    DynamicString mName;
    u32 mKey = 0;
    u32 mFlags = 0;
    i32 mGroup = kGroupFree;
    u32 mSets = 0; // a bit for each load set that brought it
    bool mIsDetailScaled = false;
    Ref<TextureView> mView;
};
}

// Reentrant because functions here call each other while holding it, as SetLevelTexture does with
// AcquireTextureIndex.
static ReentrantLock sLock; // all of the following; after the locks of streaming
static NamedTexture sTextures[kMaxTextures];
static HashTable<i32> sIndices(kMaxTextures);
static u16 sFreePlaces[kMaxTextures]; // the last one is the next to be taken
static u32 sFreeCount = 0;
static DynamicArray<i32> sLevelTextures;
static i32 sLevelSet = kNoLoadSet; // whose list it is

static std::atomic<i32> sIndexOfPlace[kMaxTextures]; // rises by kMaxTextures with each release

static void ResetPlaces()
{
    for (u32 place = 0; place < kMaxTextures; ++place)
    {
        sIndexOfPlace[place] = static_cast<i32>(place);
    }
}

i32 GetTexturePlace(i32 texture)
{
    // The low bits are the place, which requires kMaxTextures to be a power of two. After place 5
    // is released once, its index is 5 + kMaxTextures, and the old 5 gives kNoTexture.
    const i32 place = texture & static_cast<i32>(kMaxTextures - 1);
    return texture >= 0 && sIndexOfPlace[place].load(std::memory_order_relaxed) == texture ? place : kNoTexture;
}

/// Returns null if the index isn't in use. Call it under the lock.
static NamedTexture *FindNamed(i32 texture)
{
    const i32 place = GetTexturePlace(texture);
    return place != kNoTexture && sTextures[place].mGroup != kGroupFree ? &sTextures[place] : nullptr;
}

static bool IsSceneryName(const char *name)
{
    static constexpr const char *kFolders[] = {"carpet", "characters", "environments", "objects", "specialfx"};
    for (const char *folder : kFolders)
    {
        const size_t length = std::strlen(folder);
        for (const char *place = name; *place != '\0'; ++place)
        {
            // The folder may start anywhere in the name, in any case, but a separator must follow:
            // "\Objects\a.dds" counts, "\objects.dds" doesn't.
            if (strncasecmp(place, folder, length) == 0 && (place[length] == '\\' || place[length] == '/'))
            {
                return true;
            }
        }
    }
    return false;
}

void InitTextureTable()
{
    ReleaseAllTextures();
    const ScopedLock lock(sLock);
    ResetPlaces();
    sFreeCount = kMaxTextures;
    for (u32 i = 0; i < kMaxTextures; ++i)
    {
        // Filled backwards, so that place 0 is taken first.
        sFreePlaces[i] = static_cast<u16>(kMaxTextures - 1 - i);
    }
}

i32 AcquireTextureIndex(const char *name, bool *outIsNew)
{
    const u32 key = HashNameNoExtension(name);
    const ScopedLock lock(sLock);
    // Only the hash is compared. Names with equal hashes share one index, and the first name is
    // the one kept.
    const i32 *known = key != 0 ? sIndices.FindHashEntry(key) : nullptr;
    if (outIsNew)
    {
        *outIsNew = !known;
    }
    if (known)
    {
        return *known;
    }
    // Place 0 merely stands in when none is free; the check below then returns before it is used.
    const u16 place = sFreeCount > 0 ? sFreePlaces[sFreeCount - 1] : 0;
    const i32 texture = sIndexOfPlace[place];
    if (key == 0 || sFreeCount == 0 || !sIndices.InsertHashEntry(key, texture))
    {
        return kNoTexture;
    }
    // The place is taken only after the hash entry is in, so a failed insertion leaves the free
    // list as it was.
    --sFreeCount;
    sTextures[place] = {
        .mName = DynamicString(name), .mKey = key, .mGroup = kGroupNotLoaded, .mIsDetailScaled = IsSceneryName(name)};
    return texture;
}

i32 GetTextureIndex(u32 key)
{
    const ScopedLock lock(sLock);
    const i32 *texture = sIndices.FindHashEntry(key);
    return texture ? *texture : kNoTexture;
}

void ReleaseTextureIndex(i32 texture)
{
    CheckMainThread();
    // Must come before the lock is taken: the streaming locks go first, and the reverse order
    // could deadlock.
    ForgetStreamedTexture(texture);
    const ScopedLock lock(sLock);
    if (NamedTexture *named = FindNamed(texture))
    {
        const u32 place = static_cast<u32>(named - sTextures);
        // Cleared while the index is still valid, before it changes below.
        SetTextureTableView(texture, TexturePicture::Loaded, nullptr);
        sIndices.RemoveHashEntry(named->mKey);
        *named = {};
        sFreePlaces[sFreeCount++] = static_cast<u16>(place);
        // The place just freed is the next to be taken, so it needs a new index at once. The mask
        // keeps the index from becoming negative when it wraps.
        sIndexOfPlace[place] = static_cast<i32>((static_cast<u32>(texture) + kMaxTextures) & 0x7FFFFFFF);
    }
}

const char *GetTextureName(i32 texture)
{
    const ScopedLock lock(sLock);
    const NamedTexture *named = FindNamed(texture);
    return named ? named->mName.GetText() : nullptr;
}

/// Call it without the lock. Releasing a texture waits for streaming, which needs the lock for names.
template <class Condition>
static void ReleaseTexturesWhere(Condition condition)
{
    for (const std::atomic<i32> &texture : sIndexOfPlace)
    {
        if (condition(GetTextureGroup(texture)))
        {
            ReleaseTextureIndex(texture);
        }
    }
}

static void FreeLevelTextureList()
{
    const ScopedLock lock(sLock);
    sLevelTextures.ClearBuffer();
}

void ReleaseTexturesOfLoadSet(u32 set)
{
    // Sets whose numbers differ by a multiple of 32 share a bit.
    const u32 bit = 1u << (set & 31);
    for (u32 place = 0; place < kMaxTextures; ++place)
    {
        bool isLast = false;
        {
            const ScopedLock lock(sLock);
            NamedTexture &texture = sTextures[place];
            // Sets 0 and 2 give 0b101: releasing set 0 leaves 0b100, and releasing set 2 then
            // finds only its own bit and frees the texture. Free places have no bits and never
            // match.
            isLast = texture.mSets == bit;
            texture.mSets &= ~bit;
        }
        if (isLast)
        {
            // Outside the lock's scope, because releasing first has to go through streaming.
            ReleaseTextureIndex(sIndexOfPlace[place]);
        }
    }
    if (sLevelSet == static_cast<i32>(set))
    {
        FreeLevelTextureList();
    }
}

void ReleaseLevelTextures()
{
    ResetTextureStreaming();
    // Also drops names that were never loaded or failed to load; only the common group survives.
    ReleaseTexturesWhere([](i32 group) { return group != kGroupFree && group != kGroupCommon; });
    FreeLevelTextureList();
}

void ReleaseAllTextures()
{
    ReleaseTexturesWhere([](i32 group) { return group != kGroupFree; });
    FreeLevelTextureList();
    const ScopedLock lock(sLock);
    sIndices.DestroyHashTable();
    // No place can be taken after this until InitTextureTable is called again.
    sFreeCount = 0;
}

void WriteTextureReport(u32 group, Stream &stream)
{
    const ScopedLock lock(sLock);
    bool hasAny = false;
    const auto write = [&](const char *name)
    {
        char line[512];
        WriteStreamBytes(stream, FormatString(line, sizeof(line), "Texture:\t\t\t%s\n", name), line);
        hasAny = true;
    };
    for (const NamedTexture &texture : sTextures)
    {
        if (texture.mGroup == static_cast<i32>(group))
        {
            write(texture.mName.GetText());
        }
    }
    if (!hasAny)
    {
        write("None");
    }
}

void MakeLevelTextureList(u32 count)
{
    const ScopedLock lock(sLock);
    sLevelTextures.ClearBuffer();
    sLevelSet = GetLoadContext().mSet;
    if (sLevelTextures.ReserveArray(count))
    {
        // Relies on an append being refused once the reserved space is full. If reserving fails
        // the list stays empty, and GetLevelTexture returns kNoTexture for each place.
        while (sLevelTextures.AppendToArray(kNoTexture))
        {
        }
    }
}

i32 SetLevelTexture(u32 place, const char *name)
{
    const ScopedLock lock(sLock);
    // The name gets its index even if the place lies outside the list.
    const i32 texture = AcquireTextureIndex(name);
    if (place < sLevelTextures.GetCount())
    {
        sLevelTextures[place] = texture;
    }
    return texture;
}

i32 GetLevelTexture(u32 place)
{
    const ScopedLock lock(sLock);
    return place < sLevelTextures.GetCount() ? sLevelTextures[place] : kNoTexture;
}

u32 GetTextureFlags(i32 texture)
{
    const ScopedLock lock(sLock);
    const NamedTexture *named = FindNamed(texture);
    return named ? named->mFlags : 0;
}

void AddTextureFlags(i32 texture, u32 flags)
{
    const ScopedLock lock(sLock);
    if (NamedTexture *named = FindNamed(texture))
    {
        named->mFlags |= flags;
    }
}

// Returns true to the one caller that has to load the image. Setting the group under the lock
// claims the work, so a second thread asking meanwhile gets false.
bool BeginTextureLoad(i32 texture)
{
    const ScopedLock lock(sLock);
    NamedTexture *named = FindNamed(texture);
    if (!named)
    {
        return false;
    }
    const i32 group = static_cast<i32>(GetLoadContext().mGroup);
    const bool isMissing = named->mGroup < kGroupCommon;
    if (isMissing || group == kGroupCommon) // what the program itself needs stays, whoever brought it first
    {
        named->mGroup = group;
    }
    // Recorded even if the image is already there, so the texture outlives the set that first
    // loaded it.
    named->mSets |= GetLoadSetBit();
    return isMissing;
}

void EndTextureLoad(i32 texture, const Ref<TextureView> &view)
{
    const ScopedLock lock(sLock);
    NamedTexture *named = FindNamed(texture);
    // The texture may have been released during the load; its view is then not stored.
    if (!named)
    {
        return;
    }
    named->mView = view;
    SetTextureTableView(texture, TexturePicture::Loaded, view);
    if (!view)
    {
        named->mGroup = kGroupFailed;
    }
}

bool IsDetailScaledTexture(i32 texture)
{
    const ScopedLock lock(sLock);
    const NamedTexture *named = FindNamed(texture);
    return named && named->mIsDetailScaled;
}

bool IsTextureShared(i32 texture)
{
    const ScopedLock lock(sLock);
    const NamedTexture *named = FindNamed(texture);
    // Clearing the lowest bit leaves something only if there are two or more: 0b0110 gives 0b0100,
    // but 0b0100 gives 0.
    return named && (named->mSets & (named->mSets - 1)) != 0;
}

i32 GetTextureGroup(i32 texture)
{
    const ScopedLock lock(sLock);
    const NamedTexture *named = FindNamed(texture);
    return named ? named->mGroup : static_cast<i32>(kGroupFree);
}
}
