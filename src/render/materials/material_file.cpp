#include "render/materials/material_file.h"

#include "core/containers/dynamic_array.h"
#include "core/streams/record_fields.h"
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

static void TransferKeys(RecordFields &fields, u32 version, const MaterialRecord &material, u32 first, u32 count)
{
    for (u32 texture = first; texture < first + count; ++texture)
    {
        fields(material.mTextureKeys[texture]);
        fields.Unused(version < 10 ? 4 : 0);
    }
}

static void TransferWater(RecordFields &fields, u32 version, const MaterialRecord &material)
{
    const WaterSurface &water = material.mWater;
    fields.Set(material.mIsWater, fields.Value(u32(material.mIsWater)) == 1);
    fields(water.mReflectionColour, water.mRefractionColour, water.mFogColour, water.mFogScale);
    fields(water.mScroll1, water.mScroll2, water.mRippleScale);
    fields.If(version >= 13, water.mDistortionScale);
    fields(water.mDepth, water.mWavesX, water.mWavesZ);
}

/// Transfers the fields that were added after version 14.
static void TransferLaterFields(RecordFields &fields, u32 version, const MaterialRecord &material)
{
    if (version >= 15)
    {
        fields.Unused(version < 27 ? 8 : 4);
    }
    if (version >= 22)
    {
        fields(material.mShaderKey);
    }
    else if (version >= 19)
    {
        fields.Set(material.mShaderKey, 0x80000000ull << 32 | fields.Value(0u));
    }
    fields.If(version >= 20, material.mRefractivity);
    if (version >= 21)
    {
        fields.Unused((version < 23 ? 16 : 0) + (version < 25 ? 20 : 16) + (version >= 28 ? 8 : 0));
    }
    if (version >= 23)
    {
        fields(material.mAlbedoModifier);
        fields.Unused(4);
    }
    fields.If(version >= 26, material.mPrelightStrength);
}

/// Transfers everything but the hash and the word behind it.
static void TransferMaterial(RecordFields &fields, u32 version, const MaterialRecord &material)
{
    TransferKeys(fields, version, material, 0, 5);
    fields.Unused(version < 24 ? 24 : 0);
    fields(material.mTextureAnimation);
    fields.Unused(version < 10 ? 4 : 0);
    fields(material.mBlend);
    TransferKeys(fields, version, material, 5, 1);
    fields(material.mGlowStrength, material.mGlowColour, material.mGlowColourShare);
    TransferWater(fields, version, material);
    fields(material.mPhysicalClass);
    TransferKeys(fields, version, material, 6, 1);
    fields(material.mReflectivity);
    if (version >= 9)
    {
        TransferKeys(fields, version, material, 7, 1);
        fields(material.mParallaxScale);
    }
    if (version >= 16)
    {
        TransferKeys(fields, version, material, 8, 2);
        fields(material.mAlbedoDetailUVScale, material.mAlbedoDetailScale);
        fields(material.mNormalDetailUVScale, material.mNormalDetailScale);
    }
    fields.If(version >= 18, material.mClass);
    if (version >= 17)
    {
        fields(material.mFlags, material.mVisibility);
    }
    else
    {
        ReadOldFlags(fields.GetStream(), version, fields.Edit(material));
    }
    TransferLaterFields(fields, version, material);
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
    RecordFields fields(stream, true);
    DynamicArray<PendingMaterial> sharing; // after those whose rows they share
    u32 nextRow = GetNextLookupRow();
    for (u32 count = ReadStreamCount(stream, 216); count > 0; --count)
    {
        PendingMaterial material;
        u32 rowWord = 0; // before version 29 the row itself, then a material that has the same
        fields(material.mRecord.mHash, rowWord);
        TransferMaterial(fields, version, material.mRecord);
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
    RecordFields fields(stream, false);
    for (const MaterialRecord &material : materials)
    {
        fields(material.mHash);
        fields.Unused(4);
        TransferMaterial(fields, kChunkVersion, material);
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
