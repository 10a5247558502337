#include "platform/graphics/window_surface.h"

#include "core/time/clock.h"
#include "platform/graphics/context.h"
#include "platform/graphics/device.h"
#include "platform/graphics/frames.h"
#include "platform/graphics/list.h"
#include "platform/graphics/objects.h"
#include "platform/window/compositor.h"
#include "platform/window/window.h"

#include <SDL_events.h>
#include <SDL_video.h>
#include <SDL_vulkan.h>

#include <algorithm>

namespace Kovra
{
namespace
{
struct WindowImage
{
    VkImage mHandle;
    VkSemaphore mDrawn;
};
}

static u32 sWindowId = 0;
static VkSurfaceKHR sSurface = VK_NULL_HANDLE;
static VkSwapchainKHR sSwapChain = VK_NULL_HANDLE;
static List<WindowImage> sImages;
static VkExtent2D sSize = {};
static u32 sWantedLayers = 1; // 2: for the left and the right eye
static u32 sLayers = 1;       // that the screen shows
static bool sWaitsForScreen = false;
static bool sHasReported = false;
static bool sIsStalled = false; // waiting for the screen took too long, so nobody sees the window

SDL_Window *GetShownWindow()
{
    SDL_Window *window = sWindowId != 0 ? SDL_GetWindowFromID(sWindowId) : nullptr;
    return window && (SDL_GetWindowFlags(window) & SDL_WINDOW_SHOWN) ? window : nullptr;
}

static void DestroyImages()
{
    for (const WindowImage &image : sImages)
    {
        vkDestroySemaphore(gVulkan.mDevice, image.mDrawn, nullptr);
    }
    sImages.Clear();
}

static void WaitForScreen()
{
    ScopedLock lock(gVulkan.mQueueLock);
    vkQueueWaitIdle(gVulkan.mQueue);
}

/// SDL_Quit closes the connection to the screen without a word about its windows. The driver can't use it any more
/// then, not even to clean up.
static bool IsScreenGone()
{
    return !SDL_GetCurrentVideoDriver();
}

static void DestroySwapChain()
{
    ForgetCompositor();
    if (sSwapChain && IsScreenGone())
    {
        ReportMisuse("SDL_Quit was called before SwapChain::Stop");
        DestroyImages();
        sSwapChain = VK_NULL_HANDLE;
    }
    if (sSwapChain)
    {
        WaitForScreen();
        DestroyImages();
        vkDestroySwapchainKHR(gVulkan.mDevice, sSwapChain, nullptr);
        sSwapChain = VK_NULL_HANDLE;
    }
}

static void DestroySurface()
{
    DestroySwapChain();
    if (sSurface)
    {
        vkDestroySurfaceKHR(gVulkan.mInstance, sSurface, nullptr);
        sSurface = VK_NULL_HANDLE;
    }
}

static int OnEvent(void *, SDL_Event *event)
{
    if (event->type == SDL_WINDOWEVENT && event->window.event == SDL_WINDOWEVENT_HIDDEN &&
        event->window.windowID == sWindowId)
    {
        DestroySurface();
    }
    return 0;
}

/// Reports once per window, though every picture tries again.
static void ReportNoPicture(const char *reason)
{
    if (!std::exchange(sHasReported, true))
    {
        ReportMisuse("the window can't show pictures: %s", reason);
    }
}

static bool CreateSurface(SDL_Window *window)
{
    VkBool32 canPresent = VK_FALSE;
    if (!gVulkan.mCanPresent || !SDL_Vulkan_CreateSurface(window, gVulkan.mInstance, &sSurface))
    {
        sSurface = VK_NULL_HANDLE;
        ReportNoPicture(gVulkan.mCanPresent ? SDL_GetError() : "the driver has no swap chains");
        return false;
    }
    vkGetPhysicalDeviceSurfaceSupportKHR(gVulkan.mAdapter, gVulkan.mQueueFamily, sSurface, &canPresent);
    if (!canPresent)
    {
        ReportNoPicture("the graphics card doesn't reach its screen");
        DestroySurface();
    }
    return canPresent;
}

static bool HasScreen()
{
    const char *driver = SDL_GetCurrentVideoDriver();
    return driver && std::strcmp(driver, "dummy") != 0 && std::strcmp(driver, "offscreen") != 0;
}

bool CanAdapterShowIn(void *sdlWindow)
{
    auto *window = static_cast<SDL_Window *>(sdlWindow);
    VkSurfaceKHR surface = VK_NULL_HANDLE;
    if (!window || !HasScreen() || !SDL_Vulkan_CreateSurface(window, gVulkan.mInstance, &surface))
    {
        return true; // the swap chain will say what is wrong
    }
    VkBool32 canPresent = VK_FALSE;
    vkGetPhysicalDeviceSurfaceSupportKHR(gVulkan.mAdapter, gVulkan.mQueueFamily, surface, &canPresent);
    vkDestroySurfaceKHR(gVulkan.mInstance, surface, nullptr);
    return canPresent;
}

bool OpenWindowSurface(void *sdlWindow)
{
    auto *window = static_cast<SDL_Window *>(sdlWindow);
    if (!window || !HasScreen())
    {
        return true;
    }
    sWindowId = SDL_GetWindowID(window);
    sHasReported = false;
    SDL_AddEventWatch(OnEvent, nullptr);
    return !GetShownWindow() || CreateSurface(window);
}

void CloseWindowSurface()
{
    if (sWindowId != 0)
    {
        SDL_DelEventWatch(OnEvent, nullptr);
        DestroySurface();
        sWindowId = 0;
    }
}

/// The window is to show the picture's bytes as they are. The copy decodes them from sRGB, so its format must encode
/// them again. A plain one is the last resort: the picture is too dark in it.
static VkSurfaceFormatKHR ChooseFormat()
{
    u32 count = 0;
    vkGetPhysicalDeviceSurfaceFormatsKHR(gVulkan.mAdapter, sSurface, &count, nullptr);
    List<VkSurfaceFormatKHR> formats;
    vkGetPhysicalDeviceSurfaceFormatsKHR(gVulkan.mAdapter, sSurface, &count, formats.AddSpace(count));
    for (const VkFormat wanted :
         {VK_FORMAT_B8G8R8A8_SRGB, VK_FORMAT_R8G8B8A8_SRGB, VK_FORMAT_B8G8R8A8_UNORM, VK_FORMAT_R8G8B8A8_UNORM})
    {
        for (const VkSurfaceFormatKHR &format : formats)
        {
            if (format.format == wanted)
            {
                return format;
            }
        }
    }
    return {VK_FORMAT_UNDEFINED, VK_COLOR_SPACE_SRGB_NONLINEAR_KHR};
}

static VkPresentModeKHR ChooseMode(bool waitForScreen)
{
    VkPresentModeKHR modes[16];
    u32 count = 16;
    vkGetPhysicalDeviceSurfacePresentModesKHR(gVulkan.mAdapter, sSurface, &count, modes);
    for (const VkPresentModeKHR wanted : {VK_PRESENT_MODE_IMMEDIATE_KHR, VK_PRESENT_MODE_MAILBOX_KHR})
    {
        for (u32 i = 0; i < count && !waitForScreen; ++i)
        {
            if (modes[i] == wanted)
            {
                return wanted;
            }
        }
    }
    return VK_PRESENT_MODE_FIFO_KHR;
}

static VkCompositeAlphaFlagBitsKHR ChooseAlpha(VkCompositeAlphaFlagsKHR offered)
{
    for (const VkCompositeAlphaFlagBitsKHR wanted : {VK_COMPOSITE_ALPHA_OPAQUE_BIT_KHR,
                                                     VK_COMPOSITE_ALPHA_INHERIT_BIT_KHR,
                                                     VK_COMPOSITE_ALPHA_PRE_MULTIPLIED_BIT_KHR})
    {
        if (offered & wanted)
        {
            return wanted;
        }
    }
    return VK_COMPOSITE_ALPHA_POST_MULTIPLIED_BIT_KHR;
}

static VkExtent2D GetWindowSize(const VkSurfaceCapabilitiesKHR &surface, SDL_Window *window)
{
    if (surface.currentExtent.width != ~0u)
    {
        return surface.currentExtent;
    }
    int width = 0;
    int height = 0;
    SDL_Vulkan_GetDrawableSize(window, &width, &height);
    return {std::clamp(static_cast<u32>(width), surface.minImageExtent.width, surface.maxImageExtent.width),
            std::clamp(static_cast<u32>(height), surface.minImageExtent.height, surface.maxImageExtent.height)};
}

static bool HasWindowChangedSize(SDL_Window *window)
{
    VkSurfaceCapabilitiesKHR surface;
    if (vkGetPhysicalDeviceSurfaceCapabilitiesKHR(gVulkan.mAdapter, sSurface, &surface) != VK_SUCCESS)
    {
        return true;
    }
    const VkExtent2D size = GetWindowSize(surface, window);
    return size.width != sSize.width || size.height != sSize.height;
}

bool HasStereoSurface()
{
    VkSurfaceCapabilitiesKHR surface;
    return sSurface && vkGetPhysicalDeviceSurfaceCapabilitiesKHR(gVulkan.mAdapter, sSurface, &surface) == VK_SUCCESS &&
           surface.maxImageArrayLayers >= 2;
}

static void FindImages()
{
    u32 count = 0;
    vkGetSwapchainImagesKHR(gVulkan.mDevice, sSwapChain, &count, nullptr);
    List<VkImage> images;
    vkGetSwapchainImagesKHR(gVulkan.mDevice, sSwapChain, &count, images.AddSpace(count));
    for (const VkImage image : images)
    {
        const VkSemaphoreCreateInfo info = {.sType = VK_STRUCTURE_TYPE_SEMAPHORE_CREATE_INFO};
        VkSemaphore drawn = VK_NULL_HANDLE;
        vkCreateSemaphore(gVulkan.mDevice, &info, nullptr, &drawn);
        sImages.Add({image, drawn});
    }
}

/// Returns false while the window has no area, or can't be drawn to.
static bool CreateSwapChain(SDL_Window *window, bool waitForScreen, u32 layers)
{
    DestroySwapChain();
    VkSurfaceCapabilitiesKHR surface;
    if (vkGetPhysicalDeviceSurfaceCapabilitiesKHR(gVulkan.mAdapter, sSurface, &surface) != VK_SUCCESS)
    {
        DestroySurface(); // it is lost; the next picture makes a new one
        return false;
    }
    sSize = GetWindowSize(surface, window);
    const VkSurfaceFormatKHR format = ChooseFormat();
    if (sSize.width == 0 || sSize.height == 0)
    {
        return false;
    }
    if (format.format == VK_FORMAT_UNDEFINED || !(surface.supportedUsageFlags & VK_IMAGE_USAGE_TRANSFER_DST_BIT))
    {
        ReportNoPicture("the driver can't copy 8-bit colours into it");
        return false;
    }
    sWantedLayers = layers;
    sLayers = std::min(layers, surface.maxImageArrayLayers);
    const u32 wanted = surface.minImageCount > 3 ? surface.minImageCount : 3;
    const VkSwapchainCreateInfoKHR info = {
        .sType = VK_STRUCTURE_TYPE_SWAPCHAIN_CREATE_INFO_KHR,
        .surface = sSurface,
        .minImageCount = surface.maxImageCount != 0 && wanted > surface.maxImageCount ? surface.maxImageCount : wanted,
        .imageFormat = format.format,
        .imageColorSpace = format.colorSpace,
        .imageExtent = sSize,
        .imageArrayLayers = sLayers,
        .imageUsage = VK_IMAGE_USAGE_TRANSFER_DST_BIT,
        .preTransform = surface.currentTransform,
        .compositeAlpha = ChooseAlpha(surface.supportedCompositeAlpha),
        .presentMode = ChooseMode(waitForScreen),
        .clipped = VK_TRUE,
    };
    sWaitsForScreen = waitForScreen;
    if (vkCreateSwapchainKHR(gVulkan.mDevice, &info, nullptr, &sSwapChain) != VK_SUCCESS)
    {
        sSwapChain = VK_NULL_HANDLE;
        DestroySurface(); // it may be lost
        return false;
    }
    FindImages();
    return true;
}

/// Returns the index of the image to draw, or the number of images if there is none now.
static u32 TakeImage(SDL_Window *window, bool waitForScreen, u32 layers, VkSemaphore ready)
{
    constexpr u64 kPatience = 1000000000; // nanoseconds; a covered window may never give one back
    for (u32 attempt = 0; attempt < 2; ++attempt)
    {
        if ((!sSwapChain || sWaitsForScreen != waitForScreen || sWantedLayers != layers || attempt != 0) &&
            !CreateSwapChain(window, waitForScreen, layers))
        {
            break;
        }
        u32 index = 0;
        const VkResult result =
            vkAcquireNextImageKHR(gVulkan.mDevice, sSwapChain, kPatience, ready, VK_NULL_HANDLE, &index);
        if (result == VK_SUCCESS || result == VK_SUBOPTIMAL_KHR)
        {
            return index;
        }
        if (result == VK_ERROR_SURFACE_LOST_KHR)
        {
            DestroySurface();
            break;
        }
        if (result != VK_ERROR_OUT_OF_DATE_KHR)
        {
            break;
        }
    }
    return sImages.GetCount();
}

static void ChangeLayout(VkCommandBuffer commands, VkImage image, VkImageLayout from, VkImageLayout to)
{
    const bool isNew = from == VK_IMAGE_LAYOUT_UNDEFINED;
    const bool isDone = to == VK_IMAGE_LAYOUT_PRESENT_SRC_KHR;
    const VkImageMemoryBarrier2 barrier = {
        .sType = VK_STRUCTURE_TYPE_IMAGE_MEMORY_BARRIER_2,
        .srcStageMask = VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT,
        .srcAccessMask = isNew ? VK_ACCESS_2_NONE : VK_ACCESS_2_TRANSFER_WRITE_BIT,
        .dstStageMask = isDone ? VK_PIPELINE_STAGE_2_NONE : VK_PIPELINE_STAGE_2_ALL_TRANSFER_BIT,
        .dstAccessMask = isDone ? VK_ACCESS_2_NONE : VK_ACCESS_2_TRANSFER_WRITE_BIT,
        .oldLayout = from,
        .newLayout = to,
        .srcQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
        .dstQueueFamilyIndex = VK_QUEUE_FAMILY_IGNORED,
        .image = image,
        .subresourceRange = {VK_IMAGE_ASPECT_COLOR_BIT, 0, 1, 0, VK_REMAINING_ARRAY_LAYERS}};
    const VkDependencyInfo dependency = {
        .sType = VK_STRUCTURE_TYPE_DEPENDENCY_INFO, .imageMemoryBarrierCount = 1, .pImageMemoryBarriers = &barrier};
    vkCmdPipelineBarrier2(commands, &dependency);
}

static void CopyToWindow(VkCommandBuffer commands, const VulkanTexture &picture, VkImage image)
{
    const i32 width = static_cast<i32>(picture.GetDesc().mWidth);
    const i32 height = static_cast<i32>(picture.GetDesc().mHeight);
    const i32 windowWidth = static_cast<i32>(sSize.width);
    const i32 windowHeight = static_cast<i32>(sSize.height);
    const ScreenRectangle place = FitPicture(width, height, windowWidth, windowHeight);
    const bool isSameSize = place.mWidth == width && place.mHeight == height;
    const VkImageSubresourceLayers layers = {VK_IMAGE_ASPECT_COLOR_BIT, 0, 0, sLayers};
    const VkImageBlit blit = {
        .srcSubresource = layers,
        .srcOffsets = {{0, 0, 0}, {width, height, 1}},
        .dstSubresource = layers,
        .dstOffsets = {{place.mX, place.mY, 0}, {place.mX + place.mWidth, place.mY + place.mHeight, 1}}};
    ChangeLayout(commands, image, VK_IMAGE_LAYOUT_UNDEFINED, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL);
    if (place.mWidth != windowWidth || place.mHeight != windowHeight)
    {
        const VkClearColorValue black = {{0, 0, 0, 1}};
        const VkImageSubresourceRange all = {VK_IMAGE_ASPECT_COLOR_BIT, 0, 1, 0, VK_REMAINING_ARRAY_LAYERS};
        vkCmdClearColorImage(commands, image, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, &black, 1, &all);
        ChangeLayout(commands, image, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL);
    }
    vkCmdBlitImage(commands,
                   picture.mHandle,
                   VK_IMAGE_LAYOUT_GENERAL,
                   image,
                   VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL,
                   1,
                   &blit,
                   isSameSize ? VK_FILTER_NEAREST : VK_FILTER_LINEAR);
    ChangeLayout(commands, image, VK_IMAGE_LAYOUT_TRANSFER_DST_OPTIMAL, VK_IMAGE_LAYOUT_PRESENT_SRC_KHR);
}

/// Returns false while nobody sees the window: a driver that waits for the screen would hold the program until somebody
/// does.
static bool IsPictureWanted(SDL_Window *window, bool waitForScreen)
{
    if (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED)
    {
        return false;
    }
    if (waitForScreen)
    {
        SubmitContext(); // the device draws meanwhile
        return WaitForCompositor();
    }
    return true;
}

bool ShowInWindow(const VulkanTexture &picture, bool waitForScreen)
{
    SDL_Window *window = GetShownWindow();
    if (!window || GraphicsDevice::IsLost() || !IsPictureWanted(window, waitForScreen) ||
        (!sSurface && !CreateSurface(window)))
    {
        return false;
    }
    // Xwayland lets hidden windows wait for a second, without saying that they are hidden.
    const bool hasFocus = SDL_GetWindowFlags(window) & SDL_WINDOW_INPUT_FOCUS;
    sIsStalled = sIsStalled && !hasFocus;
    waitForScreen = waitForScreen && !sIsStalled;
    const u64 start = ReadPerformanceCounter();
    const VkCommandBuffer commands = BeginCopies();
    const VkSemaphore ready = GetRecordingSlot().mImageReady;
    const u32 index = TakeImage(window, waitForScreen, picture.GetDesc().mLayers, ready);
    if (index >= sImages.GetCount())
    {
        return false;
    }
    const WindowImage image = sImages[index];
    CopyToWindow(commands, picture, image.mHandle);
    SubmitContext(ready, image.mDrawn);
    if (GraphicsDevice::IsLost())
    {
        return true; // the window would wait for ever
    }

    const VkPresentInfoKHR info = {.sType = VK_STRUCTURE_TYPE_PRESENT_INFO_KHR,
                                   .waitSemaphoreCount = 1,
                                   .pWaitSemaphores = &image.mDrawn,
                                   .swapchainCount = 1,
                                   .pSwapchains = &sSwapChain,
                                   .pImageIndices = &index};
    ExpectCompositor(window);
    gVulkan.mQueueLock.Lock();
    const VkResult result = vkQueuePresentKHR(gVulkan.mQueue, &info);
    gVulkan.mQueueLock.Unlock();
    StartWaitingForCompositor();
    sIsStalled |= waitForScreen && !hasFocus && ReadPerformanceCounter() - start > kTicksPerSecond / 2;
    if (result == VK_ERROR_SURFACE_LOST_KHR)
    {
        DestroySurface();
    }
    else if (result == VK_ERROR_OUT_OF_DATE_KHR || (result == VK_SUBOPTIMAL_KHR && HasWindowChangedSize(window)))
    {
        DestroySwapChain(); // the next picture makes a new one
    }
    return true;
}
}
