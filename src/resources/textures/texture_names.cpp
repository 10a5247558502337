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
    bool mIsDetailScaled = false;
    Ref<TextureView> mView;
};
}

static ReentrantLock sLock; // all of the following; after the locks of streaming
static NamedTexture sTextures[kMaxTextures];
static HashTable<i32> sIndices(kMaxTextures);
static u16 sFreeIndices[kMaxTextures]; // the last one is the next to be taken
static u32 sFreeCount = 0;
static DynamicArray<i32> sLevelTextures;
static u32 sLevelGroup = 0; // whose list it is

static bool IsNamed(i32 texture)
{
    return static_cast<u32>(texture) < kMaxTextures && sTextures[texture].mGroup != kGroupFree;
}

static bool IsSceneryName(const char *name)
{
    static constexpr const char *kFolders[] = {"carpet", "characters", "environments", "objects", "specialfx"};
    for (const char *folder : kFolders)
    {
        const size_t length = std::strlen(folder);
        for (const char *place = name; *place != '\0'; ++place)
        {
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
    sFreeCount = kMaxTextures;
    for (u32 i = 0; i < kMaxTextures; ++i)
    {
        sFreeIndices[i] = static_cast<u16>(kMaxTextures - 1 - i);
    }
}

i32 AcquireTextureIndex(const char *name, bool *outIsNew)
{
    const u32 key = HashNameNoExtension(name);
    const ScopedLock lock(sLock);
    const i32 *known = key != 0 ? sIndices.FindHashEntry(key) : nullptr;
    if (outIsNew)
    {
        *outIsNew = !known;
    }
    if (known)
    {
        return *known;
    }
    if (key == 0 || sFreeCount == 0 || !sIndices.InsertHashEntry(key, sFreeIndices[sFreeCount - 1]))
    {
        return kNoTexture;
    }
    const i32 texture = sFreeIndices[--sFreeCount];
    sTextures[texture] = {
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
    ForgetStreamedTexture(texture);
    const ScopedLock lock(sLock);
    if (IsNamed(texture))
    {
        SetTextureTableView(texture, TexturePicture::Loaded, nullptr);
        sIndices.RemoveHashEntry(sTextures[texture].mKey);
        sTextures[texture] = {};
        sFreeIndices[sFreeCount++] = static_cast<u16>(texture);
    }
}

const char *GetTextureName(i32 texture)
{
    const ScopedLock lock(sLock);
    return IsNamed(texture) ? sTextures[texture].mName.GetText() : nullptr;
}

/// Not under the lock: releasing one waits for streaming, which takes names.
template <class Condition>
static void ReleaseTexturesWhere(Condition condition)
{
    for (i32 texture = 0; texture < static_cast<i32>(kMaxTextures); ++texture)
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

void ReleaseTextureGroup(u32 group)
{
    ReleaseTexturesWhere([group](i32 other) { return other == static_cast<i32>(group); });
    if (sLevelGroup == group)
    {
        FreeLevelTextureList();
    }
}

void ReleaseLevelTextures()
{
    ResetTextureStreaming();
    ReleaseTexturesWhere([](i32 group) { return group != kGroupFree && group != kGroupCommon; });
    FreeLevelTextureList();
}

void ReleaseAllTextures()
{
    ReleaseTexturesWhere([](i32 group) { return group != kGroupFree; });
    FreeLevelTextureList();
    const ScopedLock lock(sLock);
    sIndices.DestroyHashTable();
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
    sLevelGroup = GetLoadContext().mGroup;
    if (sLevelTextures.ReserveArray(count))
    {
        while (sLevelTextures.AppendToArray(kNoTexture))
        {
        }
    }
}

i32 SetLevelTexture(u32 place, const char *name)
{
    const ScopedLock lock(sLock);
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
    return IsNamed(texture) ? sTextures[texture].mFlags : 0;
}

void AddTextureFlags(i32 texture, u32 flags)
{
    const ScopedLock lock(sLock);
    if (IsNamed(texture))
    {
        sTextures[texture].mFlags |= flags;
    }
}

bool BeginTextureLoad(i32 texture)
{
    const ScopedLock lock(sLock);
    const bool isMissing = IsNamed(texture) && sTextures[texture].mGroup < kGroupCommon;
    if (isMissing)
    {
        sTextures[texture].mGroup = static_cast<i32>(GetLoadContext().mGroup);
    }
    return isMissing;
}

void EndTextureLoad(i32 texture, const Ref<TextureView> &view)
{
    const ScopedLock lock(sLock);
    if (!IsNamed(texture))
    {
        return;
    }
    sTextures[texture].mView = view;
    SetTextureTableView(texture, TexturePicture::Loaded, view);
    if (!view)
    {
        sTextures[texture].mGroup = kGroupFailed;
    }
}

bool IsDetailScaledTexture(i32 texture)
{
    const ScopedLock lock(sLock);
    return IsNamed(texture) && sTextures[texture].mIsDetailScaled;
}

i32 GetTextureGroup(i32 texture)
{
    const ScopedLock lock(sLock);
    return static_cast<u32>(texture) < kMaxTextures ? sTextures[texture].mGroup : kGroupFree;
}
}
