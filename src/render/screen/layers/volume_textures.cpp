#include "render/screen/layers/volume_textures.h"

#include "core/containers/dynamic_array.h"
#include "core/memory/aligned.h"
#include "core/streams/primitives.h"
#include "core/threads/lock.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

namespace Kovra
{
namespace
{
struct VolumeTexture
{
    u32 mId;
    Ref<TextureView> mView;
};
}

static constexpr u32 kLargestSide = 2048;
static constexpr u32 kTexelSize = 4;

static ReentrantLock sLock; // the loader's thread fills the list
static DynamicArray<VolumeTexture> sTextures;

void ClearVolumeTextures()
{
    const ScopedLock lock(sLock);
    sTextures.ClearBuffer();
}

TextureView *FindVolumeTexture(u32 id)
{
    const ScopedLock lock(sLock);
    for (const VolumeTexture &texture : sTextures)
    {
        if (texture.mId == id)
        {
            return texture.mView;
        }
    }
    return nullptr;
}

static Ref<TextureView> ReadVolumeTexture(Stream &stream, const u32 (&sides)[3])
{
    const u64 size = u64{sides[0]} * sides[1] * sides[2] * kTexelSize;
    if (sides[0] > kLargestSide || sides[1] > kLargestSide || sides[2] > kLargestSide || size == 0 ||
        size > stream.GetReadableBytes())
    {
        stream.Fail("a volume texture is larger than its data");
        return {};
    }
    void *texels = AllocHeap(size);
    Ref<TextureView> view;
    if (texels && ReadStreamBytes(stream, static_cast<u32>(size), texels))
    {
        const PixelData data = {
            .mData = texels, .mRowPitch = sides[0] * kTexelSize, .mSlicePitch = sides[0] * sides[1] * kTexelSize};
        const Ref<Texture> texture = GraphicsDevice::CreateTexture({.mWidth = sides[0],
                                                                    .mHeight = sides[1],
                                                                    .mDepth = sides[2],
                                                                    .mFormat = PixelFormat::BGRA8Srgb,
                                                                    .mDimension = 3},
                                                                   &data);
        view = texture ? GraphicsDevice::CreateView(texture) : Ref<TextureView>();
    }
    FreeHeap(texels);
    return view;
}

/// Takes the place of those that were there.
static bool ReadVolumeTextures(const ChunkHeader &header, Stream &stream)
{
    constexpr u32 kSmallestRecord = 16;
    if (static_cast<i32>(header.mVersion) > 0)
    {
        return false;
    }
    ClearVolumeTextures();
    for (u32 left = ReadStreamCount(stream, kSmallestRecord); left > 0 && !stream.HasFailed(); --left)
    {
        const u32 id = ReadStreamU32(stream);
        const u32 sides[] = {ReadStreamU32(stream), ReadStreamU32(stream), ReadStreamU32(stream)};
        Ref<TextureView> view = ReadVolumeTexture(stream, sides);
        const ScopedLock lock(sLock);
        if (view && !FindVolumeTexture(id))
        {
            sTextures.GrowAndAppend({id, std::move(view)});
        }
    }
    return !stream.HasFailed();
}

void StartVolumeTextures()
{
    SetChunkReader(ChunkCode("VTEX"), ReadVolumeTextures);
}

void WriteVolumeTextureChunk(ChunkFileWriter &file, Span<const VolumeTextureData> textures)
{
    BeginChunk(file, ChunkCode("VTEX"), 0, 0);
    WriteStreamU32(file, textures.mCount);
    for (const VolumeTextureData &texture : textures)
    {
        WriteStreamU32(file, texture.mId);
        for (u32 axis = 0; axis < 3; ++axis)
        {
            WriteStreamU32(file, texture.mSize);
        }
        WriteStreamBytes(file, texture.mSize * texture.mSize * texture.mSize * kTexelSize, texture.mTexels);
    }
    EndChunk(file);
}
}
