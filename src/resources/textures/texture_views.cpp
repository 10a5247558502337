/*
 * Keeps three atomic view pointers for each texture place and resolves an index to the first one
 * that isn't null, or else to one shared white texture. Readers take no lock, since views are
 * stored with release and loaded with acquire.
 */
#include "resources/textures/texture_views.h"

#include <atomic>
#include <cstring>

namespace Kovra
{
static std::atomic<TextureView *> sViews[kMaxTextures][3];
static Ref<TextureView> sDefault;

TextureView *GetTexture(i32 texture)
{
    if (texture < 0)
    {
        return nullptr;
    }
    const i32 place = GetTexturePlace(texture);
    if (place == kNoTexture)
    {
        return sDefault;
    }
    // The order of TexturePicture is the priority: with Streamed and Loaded both set, slot 1 is
    // returned before slot 2 is looked at.
    for (const std::atomic<TextureView *> &picture : sViews[place])
    {
        if (TextureView *view = picture.load(std::memory_order_acquire))
        {
            return view;
        }
    }
    return sDefault;
}

TextureView *GetDefaultTexture()
{
    return sDefault;
}

void SetTextureTableView(i32 texture, TexturePicture picture, TextureView *view)
{
    const i32 place = GetTexturePlace(texture);
    if (place != kNoTexture)
    {
        sViews[place][static_cast<u32>(picture)].store(view, std::memory_order_release);
    }
}

bool CreateDefaultTexture()
{
    u32 pixels[4 * 4];
    std::memset(pixels, 0xFF, sizeof(pixels));
    const PixelData data = {.mData = pixels, .mRowPitch = 4 * 4};
    const Ref<Texture> texture =
        GraphicsDevice::CreateTexture({.mWidth = 4, .mHeight = 4, .mFormat = PixelFormat::BGRA8Unorm}, &data);
    sDefault = texture ? GraphicsDevice::CreateView(texture) : nullptr;
    return sDefault != nullptr;
}

void ReleaseDefaultTexture()
{
    sDefault = nullptr;
}
}
