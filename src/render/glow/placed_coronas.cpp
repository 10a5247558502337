#include "render/glow/placed_coronas.h"

#include "core/containers/dynamic_array.h"
#include "core/streams/record_fields.h"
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

static void TransferCorona(RecordFields &fields, u32 version, const PlacedCorona &corona)
{
    fields.Unused(version >= 1 ? 12 : 0);
    fields(corona.mColour, corona.mSize, corona.mTexture);
    if (fields.IsReading() && corona.mTexture != kNoTexture)
    {
        fields.Edit(corona).mTexture = GetLevelTexture(u32(corona.mTexture));
    }
    fields(corona.mPosition, corona.mDirection, corona.mOptions);
    fields.UnusedTexts(version >= 2 ? 1 : 0, nullptr);
    fields.Unused(version >= 3 ? 4 : 0);
    fields.If(version >= 4, corona.mOffset);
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
    RecordFields fields(stream, true);
    for (u32 i = 0; i < count; ++i)
    {
        sPlaced.AppendToArray({});
        TransferCorona(fields, header.mVersion, sPlaced[first + i]);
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
    RecordFields fields(file, false);
    for (const PlacedCorona &corona : coronas)
    {
        TransferCorona(fields, kNewestVersion, corona);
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
