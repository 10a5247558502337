#include "render/materials/material_file.h"

#include "core/containers/dynamic_array.h"
#include "core/streams/primitives.h"
#include "render/core/render_lock.h"
#include "render/materials/material_drawing.h"
#include "render/materials/material_table.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/resource_chunks.h"
#include "resources/textures/texture_names.h"

#include <algorithm>
#include <vector>

namespace Kovra
{
namespace
{
constexpr u32 kChunkType = ChunkCode("MARE");
constexpr u32 kOldestVersion = 8;
constexpr u32 kChunkVersion = 29;
constexpr u32 kRowsVersion = 2;

/// Reads or writes words, so that one list of fields is enough for both.
struct WordStream
{
    template <class... Values>
    void operator()(Values &...values)
    {
        static_assert(((sizeof(Values) % 4 == 0) && ...));
        (Transfer(&values, sizeof(Values)), ...);
    }

    void Transfer(void *value, u32 size)
    {
        mIsWriting ? WriteStreamBytes(mStream, size, value) : void(ReadStreamBytes(mStream, size, value));
    }

    /// Skips words that have no meaning for the game.
    void Skip(u32 words)
    {
        for (u32 word = 0; words > 0; --words)
        {
            Transfer(&word, 4);
        }
    }

    Stream &mStream;
    bool mIsWriting = false;
};

struct PendingMaterial
{
    MaterialRecord mRecord;
    NameHash mReference; // whose lookup row it shares, 0 for none
};
}

/// Versions 8 to 16 say it in several ways.
static void ReadOldFlags(Stream &stream, u32 version, MaterialRecord &material)
{
    u32 isDecal = material.mBlend != MaterialBlend::Opaque;
    bool isHidden = false;
    if (version >= 14)
    {
        const u32 flags = ReadStreamU32(stream);
        isDecal = flags >> 2 & 1;
        isHidden = (flags & 3) == 3;
    }
    else if (version >= 11)
    {
        isDecal = ReadStreamBool(stream);
        const bool first = version >= 12 && ReadStreamBool(stream);
        const bool second = version >= 12 && ReadStreamBool(stream);
        isHidden = first && second;
    }
    material.mFlags = isDecal;
    material.mVisibility = isHidden ? MaterialVisibility::Hidden : MaterialVisibility::Full;
}

static void TransferKeys(WordStream &words, u32 version, MaterialRecord &material, u32 first, u32 count)
{
    for (u32 texture = first; texture < first + count; ++texture)
    {
        words(material.mTextureKeys[texture]);
        words.Skip(version < 10 ? 1 : 0);
    }
}

static void TransferWater(WordStream &words, u32 version, MaterialRecord &material)
{
    WaterSurface &water = material.mWater;
    u32 kind = material.mIsWater;
    words(kind, water.mReflectionColour, water.mRefractionColour, water.mFogColour, water.mFogScale);
    material.mIsWater = kind == 1;
    words(water.mScroll1, water.mScroll2, water.mRippleScale);
    if (version >= 13)
    {
        words(water.mDistortionScale);
    }
    words(water.mDepth, water.mWavesX, water.mWavesZ);
}

/// Transfers the fields that were added after version 14.
static void TransferLaterFields(WordStream &words, u32 version, MaterialRecord &material)
{
    if (version >= 15)
    {
        words.Skip(version < 27 ? 2 : 1);
    }
    if (version >= 22)
    {
        words(material.mShaderKey);
    }
    else if (version >= 19)
    {
        u32 key = 0;
        words(key);
        material.mShaderKey = 0x80000000ull << 32 | key;
    }
    if (version >= 20)
    {
        words(material.mRefractivity);
    }
    if (version >= 21)
    {
        words.Skip((version < 23 ? 4 : 0) + (version < 25 ? 5 : 4) + (version >= 28 ? 2 : 0));
    }
    if (version >= 23)
    {
        words(material.mAlbedoModifier);
        words.Skip(1);
    }
    if (version >= 26)
    {
        words(material.mPrelightStrength);
    }
}

/// Transfers everything but the hash and the word behind it.
static void TransferMaterial(WordStream &words, u32 version, MaterialRecord &material)
{
    TransferKeys(words, version, material, 0, 5);
    words.Skip(version < 24 ? 6 : 0);
    words(material.mTextureAnimation);
    words.Skip(version < 10 ? 1 : 0);
    words(material.mBlend);
    TransferKeys(words, version, material, 5, 1);
    words(material.mGlowStrength, material.mGlowColour, material.mGlowColourShare);
    TransferWater(words, version, material);
    words(material.mPhysicalClass);
    TransferKeys(words, version, material, 6, 1);
    words(material.mReflectivity);
    if (version >= 9)
    {
        TransferKeys(words, version, material, 7, 1);
        words(material.mParallaxScale);
    }
    if (version >= 16)
    {
        TransferKeys(words, version, material, 8, 2);
        words(material.mAlbedoDetailUVScale, material.mAlbedoDetailScale);
        words(material.mNormalDetailUVScale, material.mNormalDetailScale);
    }
    if (version >= 18)
    {
        words(material.mClass);
    }
    if (version >= 17)
    {
        words(material.mFlags, material.mVisibility);
    }
    else
    {
        ReadOldFlags(words.mStream, version, material);
    }
    TransferLaterFields(words, version, material);
}

static void ResolveMaterialTextures(MaterialRecord &material)
{
    for (u32 texture = 0; texture < kMaterialTextures; ++texture)
    {
        // Others may be drawing with the material.
        const i32 index = GetTextureIndex(material.mTextureKeys[texture]);
        __atomic_store_n(&material.mTextures[texture], index, __ATOMIC_RELAXED);
    }
}

/// Others may draw with it as soon as it is in the table.
static void AddMaterial(MaterialRecord &record)
{
    ResolveMaterialTextures(record);
    bool isNew = false;
    CreateMaterialConstants(record);
    MaterialRecord *material = InsertMaterial(record, isNew);
    if (!isNew)
    {
        ResolveMaterialTextures(*material);
    }
}

LookupRow::LookupRow()
{
    for (f32(&texel)[4] : mTexels)
    {
        std::fill_n(texel, 4, 1.0f);
    }
}

bool ReadMaterialChunk(const ChunkHeader &header, Stream &stream)
{
    const u32 version = header.mVersion;
    if (version < kOldestVersion || version > kChunkVersion)
    {
        return false;
    }
    WordStream words = {stream};
    DynamicArray<PendingMaterial> sharing; // after those whose rows they share
    u32 nextRow = GetNextLookupRow();
    for (u32 count = ReadStreamCount(stream, 216); count > 0; --count)
    {
        PendingMaterial material;
        u32 rowWord = 0; // before version 29 the row itself, then a material that has the same
        words(material.mRecord.mHash, rowWord);
        TransferMaterial(words, version, material.mRecord);
        if (stream.HasFailed())
        {
            break;
        }
        if (version >= 29 && rowWord != 0)
        {
            material.mReference = rowWord;
            sharing.GrowAndAppend(std::move(material));
            continue;
        }
        material.mRecord.mLookupRow = i32(version >= 29 ? nextRow : GetNextLookupRow() + rowWord);
        ++nextRow;
        AddMaterial(material.mRecord);
    }
    for (PendingMaterial &material : sharing)
    {
        const MaterialRecord *reference = FindMaterial(material.mReference);
        material.mRecord.mLookupRow = reference ? reference->mLookupRow : -1;
        AddMaterial(material.mRecord);
    }
    return !stream.HasFailed();
}

void WriteMaterialChunk(Stream &stream, Span<const MaterialRecord> materials)
{
    BeginChunk(stream, kChunkType, kChunkVersion, 0);
    WriteStreamU32(stream, materials.mCount);
    WordStream words = {stream, true};
    for (MaterialRecord material : materials)
    {
        words(material.mHash);
        words.Skip(1);
        TransferMaterial(words, kChunkVersion, material);
    }
    EndChunk(stream);
}

static void ReadLookupRow(Stream &stream, u16 *texels)
{
    LookupRow row;
    ReadStreamBytes(stream, sizeof(row), &row);
    for (u32 texel = 0; texel < kLookupRowTexels; ++texel)
    {
        for (const f32 value : row.mTexels[texel])
        {
            const f32 scaled = value * 65535 * 0.5f;
            *texels++ = u16(scaled > 0 ? std::min(scaled, 65535.0f) : 0); // also for what isn't a number
        }
    }
}

bool LoadMaterialLookupRows(const Resource &resource, Stream &stream)
{
    const u32 count = ReadStreamCount(stream, sizeof(LookupRow));
    const u32 first = GetNextLookupRow();
    DynamicArray<u16> texels;
    if (resource.mVersion != kRowsVersion || count > kMaxLookupRows - std::min(first, kMaxLookupRows) ||
        !texels.ReserveArray(count * kLookupRowTexels * 4))
    {
        return false;
    }
    for (u32 row = 0; row < count; ++row)
    {
        ReadLookupRow(stream, texels.GetData() + row * kLookupRowTexels * 4);
    }
    if (stream.HasFailed())
    {
        return false;
    }
    const RenderLockScope lock;
    if (count > 0 && gContext && GetMaterialLookupTexture())
    {
        gContext->UpdateTexture(GetMaterialLookupTexture(),
                                {.mData = texels.GetData(), .mRowPitch = kLookupRowTexels * 8},
                                0,
                                first,
                                kLookupRowTexels,
                                count);
    }
    TakeLookupRows(count);
    return true;
}

void WriteMaterialLookupRows(Stream &stream, Span<const LookupRow> rows)
{
    const u32 body = BeginResource(
        stream, {.mKind = ResourceKind::World, .mType = 12, .mFlags = kRowsVersion, .mVersion = kRowsVersion});
    WriteStreamU32(stream, rows.mCount);
    WriteStreamBytes(stream, rows.mCount * sizeof(LookupRow), rows.mData);
    EndResource(stream, body);
}

void WritePlainMaterials(Stream &stream, Span<const MaterialRecord> materials)
{
    const std::vector<LookupRow> rows(materials.mCount);
    WriteMaterialChunk(stream, materials);
    WriteMaterialLookupRows(stream, {rows.data(), materials.mCount});
}
}
