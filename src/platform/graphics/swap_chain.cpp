/*
 * Keeps one back buffer for frames to be drawn into and gives it to the window surface when a
 * picture is done. The eyes are layers of that single texture, one normally and two in stereo.
 * Resize and SetStereo replace the buffer but hold the old one until the new one exists. Present
 * ends the frame and paces the caller against the device.
 */
#include "platform/graphics/context.h"
#include "platform/graphics/device.h"
#include "platform/graphics/frames.h"
#include "platform/graphics/objects.h"
#include "platform/graphics/triangle_count.h"
#include "platform/graphics/window_surface.h"

namespace Kovra
{
static Ref<VulkanTexture> sBackBuffer;
static u32 sEyes = 1;
static bool sSimulatesStereo = false;
static u64 sLastPicture = 0; // the frame that ended with the last Present

/// Creates the only texture whose views may be linear or sRGB.
static bool CreateBackBuffer(u32 width, u32 height)
{
    sBackBuffer = nullptr;
    if (!gVulkan.mDevice)
    {
        return false;
    }
    const Ref<VulkanTexture> texture = Ref<VulkanTexture>::Adopt(new VulkanTexture);
    const TextureDesc desc = {.mWidth = width,
                              .mHeight = height,
                              .mLayers = sEyes,
                              .mFormat = PixelFormat::RGBA8Srgb,
                              .mBind = kBindTexture | kBindTarget};
    if (!texture->Create(desc, nullptr, true))
    {
        return false;
    }
    sBackBuffer = texture;
    return true;
}

bool SwapChain::Start(void *sdlWindow, u32 width, u32 height)
{
    CloseWindowSurface();
    if (!CreateBackBuffer(width, height) || !OpenWindowSurface(sdlWindow))
    {
        Stop();
        return false;
    }
    return true;
}

void SwapChain::Stop()
{
    CloseWindowSurface();
    sBackBuffer = nullptr;
    sEyes = 1;
    sLastPicture = 0;
}

void SwapChain::Resize(u32 width, u32 height)
{
    if (sBackBuffer && (sBackBuffer->GetDesc().mWidth != width || sBackBuffer->GetDesc().mHeight != height))
    {
        const Ref<VulkanTexture> old = sBackBuffer;
        if (!CreateBackBuffer(width, height))
        {
            sBackBuffer = old; // the picture is stretched
        }
    }
}

bool SwapChain::HasStereo()
{
    return sSimulatesStereo || HasStereoSurface();
}

void SwapChain::SimulateStereo(bool on)
{
    sSimulatesStereo = on;
}

bool SwapChain::SetStereo(bool on)
{
    const u32 eyes = on && HasStereo() ? 2 : 1;
    if (sBackBuffer && eyes != sEyes)
    {
        // CreateBackBuffer reads sEyes and drops sBackBuffer first, so the old texture is held
        // here and the count is set before the call. On failure both go back together, because
        // sEyes has to match the buffer's layers.
        const Ref<VulkanTexture> old = sBackBuffer;
        sEyes = eyes;
        if (!CreateBackBuffer(old->GetDesc().mWidth, old->GetDesc().mHeight))
        {
            sBackBuffer = old;
            sEyes = old->GetDesc().mLayers;
        }
    }
    // Asking for stereo without support leaves one eye and returns false.
    return on == (sEyes == 2);
}

Texture *SwapChain::GetBackBuffer()
{
    return sBackBuffer;
}

void SwapChain::Present(bool waitForScreen)
{
    if (!gContext)
    {
        return;
    }
    if (!sBackBuffer || !ShowInWindow(*sBackBuffer, waitForScreen))
    {
        SubmitContext();
    }
    FinishTriangleCount();
    // Waits for the picture of the previous Present, not the one just ended. If that was frame 6
    // and this call ended frame 7, it waits for 6 and then stores 7.
    gVulkan.mFrames.Wait(sLastPicture);
    sLastPicture = GetCurrentFrame() - 1;
}

bool SwapChain::Capture(u8 *rgba, u32 size, u32 eye)
{
    return gContext && sBackBuffer && gContext->ReadTexture(sBackBuffer, rgba, size, eye);
}
}
