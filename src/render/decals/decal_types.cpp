#include "render/decals/decal_types.h"

#include "core/maths/random.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
struct DecalGroup
{
    NameHash mName = 0;
    u32 mType = 0; // its index
    u32 mFirst = 0;
    u32 mCount = 0;
};

struct DecalTables
{
    DynamicArray<DecalType> mTypes;
    DynamicArray<DecalGroup> mGroups;
    DynamicArray<DecalPicture> mPictures; // of all groups
};

constexpr u32 kChunkType = ChunkCode("DCAL");
constexpr u32 kVersion = 5;
enum PictureFlag : u32
{
    kMirroredAcross = 1,
    kMirroredUpright = 2,
};
}

static DecalTables sTables;

bool PickDecal(NameHash name, Decal &outDecal)
{
    const DecalGroup *group = std::find_if(
        sTables.mGroups.begin(), sTables.mGroups.end(), [name](const DecalGroup &each) { return each.mName == name; });
    if (group == sTables.mGroups.end() || group->mCount == 0)
    {
        return false;
    }
    const u32 picture = (StepRandom(GetThreadRandom()) >> 8) % group->mCount;
    outDecal = {sTables.mTypes[group->mType], sTables.mPictures[group->mFirst + picture]};
    return true;
}

Vector2 GetSway(const DecalType &type, f32 now)
{
    const bool sways = type.mSwaySpeed.x > 0 || type.mSwaySpeed.y > 0;
    return sways ? Vector2{std::sin(type.mSwaySpeed.x * now) * type.mSwayAmount.x,
                           std::cos(type.mSwaySpeed.y * now) * type.mSwayAmount.y}
                 : Vector2();
}

// Reading

static NameHash ReadName(Stream &stream)
{
    char name[128] = "";
    ReadStreamString(stream, name, sizeof(name));
    return HashName(name);
}

static f32 ReadSeconds(Stream &stream)
{
    const f32 value = ReadStreamF32(stream);
    return std::isfinite(value) ? value : 0;
}

static DecalType ReadType(Stream &stream, u32 version)
{
    DecalType type;
    type.mName = ReadName(stream);
    const u32 unusedNames = 1 + (version < 4 ? 2 : 0) + (version == 2 || version == 3 ? 1 : 0);
    for (u32 i = 0; i < unusedNames; ++i)
    {
        ReadStreamString(stream, nullptr, 0);
    }
    type.mMaterial = ReadStreamU32(stream);
    SkipStreamBytes(stream, version >= 4 ? 12 : 8); // sizes of buffers
    SkipStreamBytes(stream, version >= 5 ? 1 : 0);
    const bool expires = ReadStreamBool(stream);
    type.mFadeIn = ReadSeconds(stream);
    type.mFadeOut = ReadSeconds(stream);
    type.mLife = ReadSeconds(stream);
    type.mLife = expires ? type.mLife : -1;
    SkipStreamBytes(stream, version >= 1 ? 3 : 0);
    if (version >= 3)
    {
        for (f32 *value : {&type.mSwaySpeed.x, &type.mSwaySpeed.y, &type.mSwayAmount.x, &type.mSwayAmount.y})
        {
            *value = ReadSeconds(stream);
        }
    }
    return type;
}

static DecalPicture ReadPicture(Stream &stream)
{
    DecalPicture picture;
    f32 *const edges[] = {&picture.mLeft, &picture.mTop, &picture.mRight, &picture.mBottom};
    for (f32 *edge : edges)
    {
        *edge = ReadSeconds(stream);
    }
    const u32 flags = ReadStreamU32(stream);
    if (flags & kMirroredAcross)
    {
        std::swap(picture.mLeft, picture.mRight);
    }
    if (flags & kMirroredUpright)
    {
        std::swap(picture.mTop, picture.mBottom);
    }
    constexpr f32 kLeast = 0.001f, kMost = 50;
    picture.mHalfHeight = std::clamp(ReadSeconds(stream), kLeast, kMost);
    picture.mHalfWidth = std::clamp(ReadSeconds(stream), kLeast, kMost);
    return picture;
}

static void ReadGroup(Stream &stream, DecalTables &tables)
{
    DecalGroup group;
    group.mName = ReadName(stream);
    const NameHash type = ReadStreamU32(stream);
    SkipStreamBytes(stream, 5);
    constexpr u32 kPictureSize = 28;
    group.mFirst = tables.mPictures.GetCount();
    for (u32 left = ReadStreamCount(stream, kPictureSize); left > 0; --left)
    {
        group.mCount += tables.mPictures.GrowAndAppend(ReadPicture(stream));
    }
    for (const DecalType &each : tables.mTypes)
    {
        if (each.mName == type)
        {
            group.mType = u32(&each - tables.mTypes.begin());
            tables.mGroups.GrowAndAppend(group);
            return;
        }
    }
    stream.Fail("a group of marks has no kind");
}

/// Replaces what an earlier file has brought. Marks keep what they are made of, so none changes.
static bool ReadDecalChunk(const ChunkHeader &header, Stream &stream)
{
    DecalTables tables;
    for (u32 left = ReadStreamCount(stream, 30); left > 0 && !stream.HasFailed(); --left)
    {
        tables.mTypes.GrowAndAppend(ReadType(stream, header.mVersion));
    }
    for (u32 left = ReadStreamCount(stream, 17); left > 0 && !stream.HasFailed(); --left)
    {
        ReadGroup(stream, tables);
    }
    if (!stream.HasFailed())
    {
        sTables = std::move(tables);
    }
    return !stream.HasFailed();
}

// Writing

static void WritePicture(Stream &file, const DecalPicture &picture)
{
    const bool isMirrored = picture.mLeft > picture.mRight, isTurned = picture.mTop > picture.mBottom;
    WriteStreamF32(file, std::min(picture.mLeft, picture.mRight));
    WriteStreamF32(file, std::min(picture.mTop, picture.mBottom));
    WriteStreamF32(file, std::max(picture.mLeft, picture.mRight));
    WriteStreamF32(file, std::max(picture.mTop, picture.mBottom));
    WriteStreamU32(file, isMirrored * u32(kMirroredAcross) + isTurned * u32(kMirroredUpright));
    WriteStreamF32(file, picture.mHalfHeight);
    WriteStreamF32(file, picture.mHalfWidth);
}

void WriteDecalChunk(Stream &file, Span<const DecalTypeDesc> types, Span<const DecalGroupDesc> groups)
{
    BeginChunk(file, kChunkType, kVersion, 0);
    WriteStreamU32(file, types.mCount);
    for (const DecalTypeDesc &desc : types)
    {
        WriteStreamString(file, desc.mName);
        WriteStreamString(file, "");
        WriteStreamU32(file, desc.mType.mMaterial);
        for (const u32 size : {64u, 256u, 0u})
        {
            WriteStreamU32(file, size);
        }
        WriteStreamBool(file, false);
        WriteStreamBool(file, desc.mType.mLife >= 0);
        WriteStreamF32(file, desc.mType.mFadeIn);
        WriteStreamF32(file, desc.mType.mFadeOut);
        WriteStreamF32(file, desc.mType.mLife);
        for (u32 i = 0; i < 3; ++i)
        {
            WriteStreamBool(file, true);
        }
        for (const f32 value :
             {desc.mType.mSwaySpeed.x, desc.mType.mSwaySpeed.y, desc.mType.mSwayAmount.x, desc.mType.mSwayAmount.y})
        {
            WriteStreamF32(file, value);
        }
    }
    WriteStreamU32(file, groups.mCount);
    for (const DecalGroupDesc &group : groups)
    {
        WriteStreamString(file, group.mName);
        WriteStreamU32(file, HashName(group.mType));
        WriteStreamU32(file, 0);
        WriteStreamBool(file, false);
        WriteStreamU32(file, group.mPictures.mCount);
        for (const DecalPicture &picture : group.mPictures)
        {
            WritePicture(file, picture);
        }
    }
    EndChunk(file);
}

void StartDecalTypes()
{
    SetChunkReader(kChunkType, ReadDecalChunk);
}

void ClearDecalTypes()
{
    sTables = DecalTables();
}
}
