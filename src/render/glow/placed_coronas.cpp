#include "render/glow/placed_coronas.h"

#include "core/containers/dynamic_array.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"

namespace Kovra
{
static constexpr u32 kChunkType = ChunkCode("CRNA");
static constexpr u32 kNewestVersion = 4;

static DynamicArray<PlacedCorona> sPlaced;
static u32 sGeneration = 0; // of the coronas that they have
static u32 sShownCount = 0; // the first so many have one

void ClearPlacedCoronas()
{
    sPlaced.ClearBuffer();
    sShownCount = 0;
}

static void ReadCorona(PlacedCorona &corona, Stream &stream, u32 version)
{
    SkipStreamBytes(stream, version >= 1 ? 12 : 0);
    corona.mColour = ReadVector3(stream);
    corona.mSize = ReadStreamFiniteF32(stream);
    const u32 place = ReadStreamU32(stream);
    corona.mTexture = place == ~0u ? kNoTexture : GetLevelTexture(place);
    corona.mPosition = ReadVector3(stream);
    corona.mDirection = ReadVector3(stream);
    corona.mOptions = ReadStreamU32(stream);
    if (version >= 2)
    {
        (void)ReadStreamString(stream, nullptr, 0);
    }
    SkipStreamBytes(stream, version >= 3 ? 4 : 0);
    corona.mOffset = version >= 4 ? ReadStreamFiniteF32(stream) : 0;
}

bool ReadPlacedCoronas(const ChunkHeader &header, Stream &stream)
{
    constexpr u32 kLeastSize = 48; // of a corona
    SkipStreamBytes(stream, header.mVersion >= 1 ? 4 : 0);
    const u32 count = CheckStreamCount(stream, header.mMore[0], kLeastSize);
    const u32 first = sPlaced.GetCount();
    if (count == 0 || header.mVersion > kNewestVersion || !sPlaced.ReserveArray(first + count))
    {
        return false;
    }
    for (u32 i = 0; i < count; ++i)
    {
        sPlaced.AppendToArray({});
        ReadCorona(sPlaced[first + i], stream, header.mVersion);
    }
    if (stream.HasFailed())
    {
        sPlaced.TruncateArray(first);
        return false;
    }
    return true;
}

void WritePlacedCoronas(Stream &file, Span<const PlacedCorona> coronas)
{
    BeginChunk(file, kChunkType, kNewestVersion, 0);
    WriteStreamU32(file, coronas.mCount);
    WriteStreamU32(file, 0);
    for (const PlacedCorona &corona : coronas)
    {
        for (u32 word = 0; word < 3; ++word)
        {
            WriteStreamU32(file, 0);
        }
        WriteStreamVector3(file, corona.mColour);
        WriteStreamF32(file, corona.mSize);
        WriteStreamI32(file, corona.mTexture);
        WriteStreamVector3(file, corona.mPosition);
        WriteStreamVector3(file, corona.mDirection);
        WriteStreamU32(file, corona.mOptions);
        WriteStreamString(file, nullptr);
        WriteStreamU32(file, 0);
        WriteStreamF32(file, corona.mOffset);
    }
    EndChunk(file);
}

void StartPlacedCoronas()
{
    SetChunkReader(kChunkType, ReadPlacedCoronas);
}

static void FillCorona(Corona &corona, const PlacedCorona &placed)
{
    const auto take = [&](u32 option, u32 flag) { return placed.mOptions & option ? flag : 0; };
    corona.mPosition = placed.mPosition;
    corona.mDirection = placed.mDirection;
    corona.mFlags = take(PlacedCorona::Directional, Corona::Directional) |
                    take(PlacedCorona::StaysFarAway, Corona::StaysFarAway) |
                    take(PlacedCorona::StaysNear, Corona::StaysNear);
    corona.mSize = placed.mSize;
    corona.mTexture = placed.mTexture;
    corona.mColour = placed.mColour;
    corona.mOffset = placed.mOffset;
}

void SyncPlacedCoronas()
{
    sShownCount = sGeneration == GetCoronaGeneration() ? sShownCount : 0;
    sGeneration = GetCoronaGeneration();
    for (; sShownCount < sPlaced.GetCount(); ++sShownCount)
    {
        const PlacedCorona &placed = sPlaced[sShownCount];
        Corona *corona = placed.mTexture >= 0 ? AllocCoronaRecord() : nullptr;
        if (corona)
        {
            FillCorona(*corona, placed);
        }
    }
}
}
