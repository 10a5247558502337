#include "render/draw2d/screen_image.h"

#include "core/containers/dynamic_array.h"
#include "render/draw2d/batch2d.h"

#include <algorithm>

namespace Kovra
{
static u32 MapValue(f32 value, const ImageMapping &mapping)
{
    const f32 brightness = mapping.mScale * (value - mapping.mOffset);
    const u32 byte = brightness > 0 ? static_cast<u32>(std::min(brightness, 255.0f)) : 0; // not a number: 0
    return mapping.mIsInverted ? 255 - byte : byte;
}

template <class T>
static u32 MapPixel(const T *values, u32 channels, const ImageMapping &mapping)
{
    u32 colour = 0;
    for (u32 channel = 0; channel < channels; ++channel)
    {
        f32 value = static_cast<f32>(values[channel]);
        if (mapping.mIsReciprocal)
        {
            if (value == 0)
            {
                return mapping.mZeroColour;
            }
            value = 1 / value;
        }
        colour |= MapValue(value, mapping) << channel * 8;
    }
    return (channels == 1 ? colour * 0x010101 : colour) & mapping.mChannelMask;
}

template <class T>
void ScreenImageQuad::Upload(const T *values, u32 width, u32 height, u32 channels, const ImageMapping &mapping)
{
    DynamicArray<u32> pixels;
    if (!gContext || width == 0 || height == 0 || channels == 0 || channels > 3 || !pixels.ReserveArray(width * height))
    {
        return;
    }
    for (u32 i = 0; i < width * height; ++i)
    {
        pixels.AppendToArray(static_cast<u32>(mAlpha) << 24 | MapPixel(values + i * channels, channels, mapping));
    }
    const TextureDesc *desc = mView ? &mView->GetTexture()->GetDesc() : nullptr;
    if (!desc || desc->mWidth != width || desc->mHeight != height)
    {
        const Ref<Texture> texture = GraphicsDevice::CreateTexture({.mWidth = width, .mHeight = height});
        mView = texture ? GraphicsDevice::CreateView(texture) : Ref<TextureView>();
    }
    if (mView)
    {
        gContext->UpdateTexture(mView->GetTexture(), {.mData = pixels.GetData(), .mRowPitch = width * 4});
    }
}

template void ScreenImageQuad::Upload(const u8 *, u32, u32, u32, const ImageMapping &);
template void ScreenImageQuad::Upload(const f32 *, u32, u32, u32, const ImageMapping &);

void ScreenImageQuad::Draw()
{
    const PictureSize size = GetPictureSize();
    OverlayQuad quad;
    for (u32 corner = 0; corner < 4; ++corner)
    {
        const bool isRight = corner == 1 || corner == 2;
        const bool isBottom = corner >= 2;
        quad.mX[corner] = (isRight ? mRect.mMax.x : mRect.mMin.x) * size.mWidth;
        quad.mY[corner] = (isBottom ? mRect.mMax.y : mRect.mMin.y) * size.mHeight;
        quad.mU[corner] = isRight;
        quad.mV[corner] = isBottom;
    }
    quad.mBlendMode = mAlpha == 255 ? BlendMode::Off : BlendMode::Additive;
    const bool before = SetPointSampling2D(!mIsFiltered);
    Draw2DQuadImmediate(quad, mView);
    SetPointSampling2D(before);
}
}
