/*
 * Starts Vulkan for the renderer, keeps the shared state in gVulkan and tears it down again. Start
 * runs a chain of steps: instance, adapter, device, timelines, then frames and context. The first
 * step that fails ends the chain and leads to Stop. The adapter search stores each candidate in
 * gVulkan and sProperties before testing it, so the checks read those globals. While running, the
 * timelines tell how far the queue has come. A failed submission, wait or end of recording sets
 * sIsLost, and from then on waits return instead of hanging.
 */
#include "platform/graphics/device.h"

#include "platform/graphics/context.h"
#include "platform/graphics/frames.h"
#include "platform/graphics/list.h"
#include "platform/graphics/objects.h"
#include "platform/graphics/pipelines.h"
#include "platform/graphics/uploads.h"
#include "platform/graphics/window_surface.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>

namespace Kovra
{
VulkanDevice gVulkan;

// Null unless the instance was created with validation; Stop uses that to tell whether there is a
// messenger to destroy.
static VkDebugUtilsMessengerEXT sMessenger = VK_NULL_HANDLE;
// Describes the adapter that ChooseAdapter tried last, which is the chosen one once it has
// succeeded.
static VkPhysicalDeviceProperties sProperties = {};
// Empty as long as nothing has failed; SetFailure tests the first character for this.
static char sFailure[512] = "";
// Raised and read through atomic_ref, as messages can come from several threads. Start resets it
// with an ordinary write, so Start must not overlap with other use of the layer.
static u32 sMessages = 0;
// Set by the first fatal result and cleared only by Start.
static std::atomic<bool> sIsLost = false;

void ReportMisuse(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    std::fputs("Graphics: ", stderr);
    std::vfprintf(stderr, format, arguments);
    std::fputc('\n', stderr);
    va_end(arguments);
    // Validation messages and failed results pass through here too, so GetMessageCount covers them
    // as well as misuse.
    std::atomic_ref<u32>(sMessages).fetch_add(1);
}

/// Keeps the first reason only.
static void SetFailure(const char *format, ...)
{
    // Callers needn't check for an earlier reason: the last message in Start, for example, takes
    // effect only if no step before it gave one.
    if (sFailure[0] != '\0')
    {
        return;
    }
    va_list arguments;
    va_start(arguments, format);
    // Cuts a longer text off at 511 characters and still ends it with a zero.
    std::vsnprintf(sFailure, sizeof(sFailure), format, arguments);
    va_end(arguments);
}

// Vulkan's errors are negative, while codes such as VK_TIMEOUT are positive and count as success.
// Unlike LoseDeviceUnless, this leaves the device in use after a failure.
bool Succeeded(VkResult result, const char *what)
{
    if (result < 0)
    {
        ReportMisuse("%s failed with code %d", what, result);
    }
    return result >= 0;
}

/// Returns false after a failure, which loses the device.
static bool LoseDeviceUnless(VkResult result)
{
    // The exchange runs only for a failure and returns the old value, so the message is printed
    // once even if several threads fail together.
    if (result < 0 && !sIsLost.exchange(true))
    {
        std::fprintf(stderr, "Graphics: %s has stopped working (code %d)\n", sProperties.deviceName, result);
    }
    return result >= 0;
}

// Vulkan's recording calls return nothing, so an error such as running out of memory while
// recording shows up here.
void EndCommands(VkCommandBuffer commands)
{
    LoseDeviceUnless(vkEndCommandBuffer(commands));
}

// Once the device is lost nothing is submitted, but the queue is still emptied: IsFinished now
// returns true for every value, so callers may free or reuse what earlier work is still reading.
void SubmitToQueue(const VkSubmitInfo2 *submits, u32 count)
{
    if (sIsLost || !LoseDeviceUnless(vkQueueSubmit2(gVulkan.mQueue, count, submits, VK_NULL_HANDLE)))
    {
        vkQueueWaitIdle(gVulkan.mQueue); // earlier work may still run, and now counts as finished
    }
}

// The semaphore starts at 0, as no initial value is given, and mFinished is reset to match. After
// a restart, the old count would make new submissions look finished.
bool Timeline::Create()
{
    const VkSemaphoreTypeCreateInfo type = {.sType = VK_STRUCTURE_TYPE_SEMAPHORE_TYPE_CREATE_INFO,
                                            .semaphoreType = VK_SEMAPHORE_TYPE_TIMELINE};
    const VkSemaphoreCreateInfo info = {.sType = VK_STRUCTURE_TYPE_SEMAPHORE_CREATE_INFO, .pNext = &type};
    mFinished = 0;
    return vkCreateSemaphore(gVulkan.mDevice, &info, nullptr, &mSemaphore) == VK_SUCCESS;
}

// Vulkan ignores a null handle here, so this also suits a timeline that was never created.
void Timeline::Destroy()
{
    vkDestroySemaphore(gVulkan.mDevice, mSemaphore, nullptr);
    mSemaphore = VK_NULL_HANDLE;
}

// Compares with the cached count first and asks the driver only if that is too low. With 7 in the
// cache, a question about 5 makes no call, while one about 9 reads the semaphore and stores what
// it finds. A failed read loses the device, so the answer is true then too.
bool Timeline::IsFinished(u64 value)
{
    // Threads share the cache without a lock. The release store below pairs with this load, so a
    // thread that sees a count here also sees what the storing thread did before.
    std::atomic_ref<u64> finished(mFinished);
    u64 now = finished.load(std::memory_order_acquire);
    if (now < value && LoseDeviceUnless(vkGetSemaphoreCounterValue(gVulkan.mDevice, mSemaphore, &now)))
    {
        finished.store(now, std::memory_order_release);
    }
    return now >= value || sIsLost;
}

void Timeline::Wait(u64 value)
{
    // In steps: another thread may lose the device with the submission that this one waits for.
    constexpr u64 kStep = 100000000; // nanoseconds
    // Each round looks for a lost device, then waits for at most 0.1 seconds. Running out of time
    // gives VK_TIMEOUT, which is positive and so doesn't lose the device.
    while (!IsFinished(value))
    {
        const VkSemaphoreWaitInfo info = {.sType = VK_STRUCTURE_TYPE_SEMAPHORE_WAIT_INFO,
                                          .semaphoreCount = 1,
                                          .pSemaphores = &mSemaphore,
                                          .pValues = &value};
        LoseDeviceUnless(vkWaitSemaphores(gVulkan.mDevice, &info, kStep));
    }
}

static VKAPI_ATTR VkBool32 VKAPI_CALL OnValidationMessage(VkDebugUtilsMessageSeverityFlagBitsEXT,
                                                          VkDebugUtilsMessageTypeFlagsEXT,
                                                          const VkDebugUtilsMessengerCallbackDataEXT *data, void *)
{
    // The text is passed as an argument, since a percent sign in it would otherwise be read as
    // part of the format.
    ReportMisuse("%s", data->pMessage);
    // VK_FALSE lets the Vulkan call that caused the message go on; VK_TRUE would abort it.
    return VK_FALSE;
}

static bool HasLayer(const char *name)
{
    u32 count = 0;
    // Vulkan lists are read in two calls: the first has no array and gives the count, the second
    // fills the space made for that many.
    vkEnumerateInstanceLayerProperties(&count, nullptr);
    List<VkLayerProperties> layers;
    vkEnumerateInstanceLayerProperties(&count, layers.AddSpace(count));
    for (const VkLayerProperties &layer : layers)
    {
        if (std::strcmp(layer.layerName, name) == 0)
        {
            return true;
        }
    }
    return false;
}

/// Enables every kind of window surface that there is, since the window comes later.
static void ChooseInstanceExtensions(bool validation, List<const char *> &outNames)
{
    static constexpr const char *kSurfaces[] = {"VK_KHR_surface",
                                                "VK_KHR_xlib_surface",
                                                "VK_KHR_xcb_surface",
                                                "VK_KHR_wayland_surface",
                                                "VK_KHR_win32_surface"};
    u32 count = 0;
    vkEnumerateInstanceExtensionProperties(nullptr, &count, nullptr);
    List<VkExtensionProperties> available;
    vkEnumerateInstanceExtensionProperties(nullptr, &count, available.AddSpace(count));
    // Surfaces that this system doesn't list must stay out, as vkCreateInstance fails if asked for
    // an extension that is absent.
    for (const char *wanted : kSurfaces)
    {
        if (std::strstr(wanted, "wayland") && !std::getenv("XDG_RUNTIME_DIR"))
        {
            continue; // the driver would complain on stderr
        }
        for (const VkExtensionProperties &extension : available)
        {
            if (std::strcmp(extension.extensionName, wanted) == 0)
            {
                // Adds the literal from kSurfaces rather than the equal name in available, because
                // that list ends with this function while CreateInstance still uses the pointers.
                outNames.Add(wanted);
            }
        }
    }
    if (validation)
    {
        outNames.Add(VK_EXT_DEBUG_UTILS_EXTENSION_NAME);
    }
}

static bool CreateInstance(bool validation)
{
    static constexpr const char *kValidationLayer = "VK_LAYER_KHRONOS_validation";
    // Asking for a missing layer would make vkCreateInstance fail, so this goes on without
    // validation. The extensions, the chain and the messenger below follow the changed flag.
    if (validation && !HasLayer(kValidationLayer))
    {
        ReportMisuse("the Vulkan validation layer is not installed");
        validation = false;
    }
    List<const char *> extensions;
    ChooseInstanceExtensions(validation, extensions);
    // Used twice. In the chain of the instance info it catches messages from creating and
    // destroying the instance, when no messenger exists; the messenger created below covers the
    // time between.
    const VkDebugUtilsMessengerCreateInfoEXT messages = {
        .sType = VK_STRUCTURE_TYPE_DEBUG_UTILS_MESSENGER_CREATE_INFO_EXT,
        .messageSeverity =
            VK_DEBUG_UTILS_MESSAGE_SEVERITY_WARNING_BIT_EXT | VK_DEBUG_UTILS_MESSAGE_SEVERITY_ERROR_BIT_EXT,
        .messageType = VK_DEBUG_UTILS_MESSAGE_TYPE_VALIDATION_BIT_EXT, // speed is measured, not guessed
        .pfnUserCallback = OnValidationMessage};
    const VkValidationFeatureEnableEXT enabled = VK_VALIDATION_FEATURE_ENABLE_SYNCHRONIZATION_VALIDATION_EXT;
    const VkValidationFeaturesEXT features = {.sType = VK_STRUCTURE_TYPE_VALIDATION_FEATURES_EXT,
                                              .pNext = &messages,
                                              .enabledValidationFeatureCount = 1,
                                              .pEnabledValidationFeatures = &enabled};
    const VkApplicationInfo application = {.sType = VK_STRUCTURE_TYPE_APPLICATION_INFO,
                                           .pApplicationName = "Gravecall",
                                           .pEngineName = "Kovra",
                                           .apiVersion = VK_API_VERSION_1_3};
    // With validation the chain runs from info to features to messages. Without it there is no
    // chain, and a layer count of 0 makes Vulkan ignore the name.
    const VkInstanceCreateInfo info = {.sType = VK_STRUCTURE_TYPE_INSTANCE_CREATE_INFO,
                                       .pNext = validation ? &features : nullptr,
                                       .pApplicationInfo = &application,
                                       .enabledLayerCount = validation ? 1u : 0u,
                                       .ppEnabledLayerNames = &kValidationLayer,
                                       .enabledExtensionCount = extensions.GetCount(),
                                       .ppEnabledExtensionNames = extensions.begin()};
    const VkResult result = vkCreateInstance(&info, nullptr, &gVulkan.mInstance);
    if (result != VK_SUCCESS)
    {
        // Stop tests this handle, so it must be null after a failure.
        gVulkan.mInstance = VK_NULL_HANDLE;
        SetFailure("There is no Vulkan driver (code %d).\nInstall your card's driver, such as mesa-vulkan-drivers.",
                   result);
        return false;
    }
    if (validation)
    {
        // The loader need not export functions of extensions, so the address has to be asked for.
        const auto create = reinterpret_cast<PFN_vkCreateDebugUtilsMessengerEXT>(
            vkGetInstanceProcAddr(gVulkan.mInstance, "vkCreateDebugUtilsMessengerEXT"));
        create(gVulkan.mInstance, &messages, nullptr, &sMessenger);
    }
    return true;
}

namespace
{
/// All that the layer uses beyond what every driver must have, and what it must have in version 1.3.
struct Features
{
    // Each structure points to the one declared before it, so the driver can walk from mBase
    // through m11 and m12 to m13. The pointers lead into this very object, and a copy would still
    // point into the old one, so pass it by reference.
    VkPhysicalDeviceVulkan13Features m13 = {.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_3_FEATURES};
    VkPhysicalDeviceVulkan12Features m12 = {.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_2_FEATURES,
                                            .pNext = &m13};
    VkPhysicalDeviceVulkan11Features m11 = {.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_VULKAN_1_1_FEATURES,
                                            .pNext = &m12};
    VkPhysicalDeviceFeatures2 mBase = {.sType = VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_FEATURES_2, .pNext = &m11};
};

// mFind returns a reference, so that one entry can both read a flag from what the driver offers
// and set it in what is wanted. mName ends the failure message after the word lacks.
struct NeededFeature
{
    const char *mName;
    VkBool32 &(*mFind)(Features &features);
};

// The lambda captures nothing, so it converts to the plain function pointer in NeededFeature.
#define KOVRA_FEATURE(member, text)                                                                                    \
    {                                                                                                                  \
        text, [](Features &f) -> VkBool32 & { return f.member; }                                                       \
    }
// CheckFeatures demands each entry and also switches it on for CreateDevice, so one more line here
// is enough to require another feature.
const NeededFeature kNeededFeatures[] = {
    KOVRA_FEATURE(mBase.features.robustBufferAccess, "checked buffer access"),
    KOVRA_FEATURE(mBase.features.independentBlend, "independent blending"),
    KOVRA_FEATURE(mBase.features.fillModeNonSolid, "wireframe drawing"),
    KOVRA_FEATURE(mBase.features.samplerAnisotropy, "anisotropic filtering"),
    KOVRA_FEATURE(mBase.features.textureCompressionBC, "BC texture compression"),
    KOVRA_FEATURE(m11.multiview, "multiview"),
    KOVRA_FEATURE(m12.timelineSemaphore, "timeline semaphores"),
    KOVRA_FEATURE(m12.uniformBufferStandardLayout, "standard layout of uniform buffers"),
    KOVRA_FEATURE(m13.robustImageAccess, "checked image access"), // Load outside a texture, or an empty slot, gives 0
    KOVRA_FEATURE(m13.dynamicRendering, "dynamic rendering"),
    KOVRA_FEATURE(m13.synchronization2, "synchronization2"),
    KOVRA_FEATURE(m13.maintenance4, "maintenance4"),
    KOVRA_FEATURE(m13.shaderDemoteToHelperInvocation, "demotion to helper invocations"),
};
#undef KOVRA_FEATURE
}

/// Checks what the renderer does with formats beyond what every driver must offer. Others are checked one by one, when
/// a texture or a vertex layout is created.
static bool CheckFormats()
{
    constexpr VkFormatFeatureFlags kRead = VK_FORMAT_FEATURE_SAMPLED_IMAGE_BIT;
    constexpr VkFormatFeatureFlags kFiltered = kRead | VK_FORMAT_FEATURE_SAMPLED_IMAGE_FILTER_LINEAR_BIT;
    constexpr VkFormatFeatureFlags kDepth = kRead | VK_FORMAT_FEATURE_DEPTH_STENCIL_ATTACHMENT_BIT;
    static constexpr struct
    {
        VkFormat mFormat;
        VkFormatFeatureFlags mFeatures;
        const char *mName;
    } kNeeded[] = {
        {kDepthStencilFormat, kDepth, "32-bit depth buffers with stencil"},
        {VK_FORMAT_D32_SFLOAT, kDepth, "32-bit depth buffers"},
        {VK_FORMAT_R16_UNORM, kFiltered, "filtered textures with one channel of 16 bits"},
        {VK_FORMAT_R16G16B16A16_UNORM, kFiltered, "filtered textures with four channels of 16 bits"},
        {VK_FORMAT_R32_SFLOAT, kFiltered, "filtered textures of 32-bit floats"},
    };
    for (const auto &needed : kNeeded)
    {
        VkFormatProperties format;
        vkGetPhysicalDeviceFormatProperties(gVulkan.mAdapter, needed.mFormat, &format);
        // Every wanted bit must be there, not just one of them. For kFiltered, which is 0x1001, a
        // format that can be sampled but not filtered leaves 0x1 and is refused.
        if ((format.optimalTilingFeatures & needed.mFeatures) != needed.mFeatures)
        {
            SetFailure("%s lacks %s.", sProperties.deviceName, needed.mName);
            return false;
        }
    }
    return true;
}

static bool CheckLimits()
{
    if (gVulkan.mLimits.maxPerStageDescriptorSampledImages < kMaxTextureSlots)
    {
        SetFailure("%s has only %u textures for a shader, the game needs %u.",
                   sProperties.deviceName,
                   gVulkan.mLimits.maxPerStageDescriptorSampledImages,
                   kMaxTextureSlots);
        return false;
    }
    return true;
}

/// Names what is missing, as device creation would fail without a reason.
static bool CheckFeatures(Features &outWanted)
{
    // Comes before the query, whose 1.3 structure means something only to a driver of that
    // version.
    if (sProperties.apiVersion < VK_API_VERSION_1_3)
    {
        SetFailure("The driver of %s offers Vulkan %u.%u, the game needs 1.3.",
                   sProperties.deviceName,
                   VK_API_VERSION_MAJOR(sProperties.apiVersion),
                   VK_API_VERSION_MINOR(sProperties.apiVersion));
        return false;
    }
    Features available;
    vkGetPhysicalDeviceFeatures2(gVulkan.mAdapter, &available.mBase);
    for (const NeededFeature &feature : kNeededFeatures)
    {
        if (!feature.mFind(available))
        {
            SetFailure("The driver of %s lacks %s.", sProperties.deviceName, feature.mName);
            return false;
        }
        // If a later feature is missing, the flags set so far stay in outWanted. That doesn't
        // matter, as another adapter must have the same features before it is chosen.
        feature.mFind(outWanted) = VK_TRUE;
    }
    // Optional, so its absence isn't a failure. Both flags are written anew for each adapter that
    // gets this far, which replaces what the one before left.
    gVulkan.mHasCompute = available.mBase.features.shaderStorageImageWriteWithoutFormat;
    outWanted.mBase.features.shaderStorageImageWriteWithoutFormat = gVulkan.mHasCompute;
    return true;
}

// Takes the first family that can draw and keeps compute only if that same family offers it, since
// the device gets a single queue. Must follow CheckFeatures, which sets mHasCompute for this
// adapter.
static bool ChooseQueue()
{
    u32 count = 0;
    vkGetPhysicalDeviceQueueFamilyProperties(gVulkan.mAdapter, &count, nullptr);
    List<VkQueueFamilyProperties> families;
    vkGetPhysicalDeviceQueueFamilyProperties(gVulkan.mAdapter, &count, families.AddSpace(count));
    for (u32 i = 0; i < count; ++i)
    {
        if (families[i].queueFlags & VK_QUEUE_GRAPHICS_BIT)
        {
            gVulkan.mQueueFamily = i;
            gVulkan.mHasCompute = gVulkan.mHasCompute && (families[i].queueFlags & VK_QUEUE_COMPUTE_BIT);
            return true;
        }
    }
    SetFailure("%s can't draw.", sProperties.deviceName);
    return false;
}

static bool HasSwapChains()
{
    u32 count = 0;
    vkEnumerateDeviceExtensionProperties(gVulkan.mAdapter, nullptr, &count, nullptr);
    List<VkExtensionProperties> extensions;
    vkEnumerateDeviceExtensionProperties(gVulkan.mAdapter, nullptr, &count, extensions.AddSpace(count));
    for (const VkExtensionProperties &extension : extensions)
    {
        if (std::strcmp(extension.extensionName, VK_KHR_SWAPCHAIN_EXTENSION_NAME) == 0)
        {
            return true;
        }
    }
    return false;
}

static bool ReachesWindow(void *sdlWindow)
{
    const bool reaches = CanAdapterShowIn(sdlWindow);
    if (!reaches)
    {
        SetFailure("%s can't show pictures on this screen.", sProperties.deviceName);
    }
    return reaches;
}

/// Tries the fastest kind of graphics card first. If one lacks something, tries the next.
static bool ChooseAdapter(bool mustPresent, void *sdlWindow, Features &outWanted)
{
    static constexpr VkPhysicalDeviceType kOrder[] = {VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU,
                                                      VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU,
                                                      VK_PHYSICAL_DEVICE_TYPE_VIRTUAL_GPU,
                                                      VK_PHYSICAL_DEVICE_TYPE_CPU,
                                                      VK_PHYSICAL_DEVICE_TYPE_OTHER};
    u32 count = 0;
    vkEnumeratePhysicalDevices(gVulkan.mInstance, &count, nullptr);
    List<VkPhysicalDevice> adapters;
    vkEnumeratePhysicalDevices(gVulkan.mInstance, &count, adapters.AddSpace(count));
    // The outer loop goes over kinds and the inner one over cards, so an integrated card that is
    // listed first still comes after a discrete one listed second. Cards of one kind keep the
    // order of the list.
    for (const VkPhysicalDeviceType type : kOrder)
    {
        for (const VkPhysicalDevice adapter : adapters)
        {
            // Stored before the tests, because HasSwapChains, the checks and ChooseQueue read them
            // from here.
            vkGetPhysicalDeviceProperties(adapter, &sProperties);
            gVulkan.mAdapter = adapter;
            gVulkan.mLimits = sProperties.limits;
            gVulkan.mCanPresent = HasSwapChains();
            // The kind is compared first, so a card can record a reason only in the round for its
            // kind. ChooseQueue has to come after CheckFeatures, and the window is tried last.
            if (sProperties.deviceType == type && (gVulkan.mCanPresent || !mustPresent) && CheckFeatures(outWanted) &&
                CheckFormats() && CheckLimits() && ChooseQueue() && (!mustPresent || ReachesWindow(sdlWindow)))
            {
                vkGetPhysicalDeviceMemoryProperties(adapter, &gVulkan.mMemory);
                gVulkan.mIsSoftware = type == VK_PHYSICAL_DEVICE_TYPE_CPU;
                return true;
            }
        }
    }
    return false;
}

/// Takes a card that can't show pictures if there is no other: not every run has a window.
static bool ChooseAdapter(void *sdlWindow, Features &outWanted)
{
    // The second search drops the demands for swap chains and the window but repeats the other
    // tests. Reasons from the first one are kept, which lets Start report a better card that was
    // passed over.
    if (ChooseAdapter(true, sdlWindow, outWanted) || ChooseAdapter(false, sdlWindow, outWanted))
    {
        return true;
    }
    // Takes effect only if no card gave a reason, for example if the list of adapters is empty.
    SetFailure(
        "There is no graphics card with a Vulkan driver.\nInstall your card's driver, such as mesa-vulkan-drivers.");
    return false;
}

static bool CreateDevice(Features &features)
{
    static constexpr const char *kSwapChain = VK_KHR_SWAPCHAIN_EXTENSION_NAME;
    const f32 priority = 1;
    const VkDeviceQueueCreateInfo queue = {.sType = VK_STRUCTURE_TYPE_DEVICE_QUEUE_CREATE_INFO,
                                           .queueFamilyIndex = gVulkan.mQueueFamily,
                                           .queueCount = 1,
                                           .pQueuePriorities = &priority};
    // The features travel in the chain, so pEnabledFeatures stays null, as Vulkan forbids using
    // both. Without swap chains the extension count is 0 and the name is ignored.
    const VkDeviceCreateInfo info = {.sType = VK_STRUCTURE_TYPE_DEVICE_CREATE_INFO,
                                     .pNext = &features.mBase,
                                     .queueCreateInfoCount = 1,
                                     .pQueueCreateInfos = &queue,
                                     .enabledExtensionCount = gVulkan.mCanPresent ? 1u : 0u,
                                     .ppEnabledExtensionNames = &kSwapChain};
    const VkResult result = vkCreateDevice(gVulkan.mAdapter, &info, nullptr, &gVulkan.mDevice);
    if (result != VK_SUCCESS)
    {
        // Keeps Stop from destroying a device that doesn't exist.
        gVulkan.mDevice = VK_NULL_HANDLE;
        SetFailure("%s can't be used (code %d).", sProperties.deviceName, result);
        return false;
    }
    vkGetDeviceQueue(gVulkan.mDevice, gVulkan.mQueueFamily, 0, &gVulkan.mQueue);
    return true;
}

bool GraphicsDevice::Start(bool validation, void *sdlWindow)
{
    // Clears what an earlier run left: SetFailure would keep the old reason, and a device still
    // marked as lost would get no submissions.
    sFailure[0] = '\0';
    sMessages = 0;
    sIsLost = false;
    Features features;
    // Each step uses what the one before it stored in gVulkan, and the && stops at the first
    // failure.
    const bool created = CreateInstance(validation) && ChooseAdapter(sdlWindow, features) && CreateDevice(features);
    if (created && gVulkan.mFrames.Create() && gVulkan.mUploads.Create() && CreateFrames() && StartContext())
    {
        if (sFailure[0] != '\0') // of a graphics card that was passed over
        {
            std::fprintf(stderr, "Graphics: %s Drawing with %s.\n", sFailure, sProperties.deviceName);
            sFailure[0] = '\0';
        }
        return true;
    }
    // The instance, adapter and device steps give their own reasons, which stay. This one is for
    // the steps after them.
    SetFailure("%s has no memory left.", sProperties.deviceName);
    Stop();
    return false;
}

// The wait comes before the frees, as the device may still be using these objects. The device
// itself goes last, since Vulkan wants whatever was made from it destroyed first.
static void DestroyDevice()
{
    StopContext();
    vkDeviceWaitIdle(gVulkan.mDevice);
    FreeAllObjects();
    FreePipelines();
    FreeSetLayouts();
    DestroyUploads();
    DestroyFrames();
    FreeMemoryBlocks();
    gVulkan.mFrames.Destroy();
    gVulkan.mUploads.Destroy();
    vkDestroyDevice(gVulkan.mDevice, nullptr);
    gVulkan.mDevice = VK_NULL_HANDLE;
}

// Undoes Start in reverse order and also follows a start that failed halfway: each handle is
// tested, and set to null once destroyed.
void GraphicsDevice::Stop()
{
    SwapChain::Stop();
    if (gVulkan.mDevice)
    {
        DestroyDevice();
    }
    // Comes after the device, so that messages about its destruction still arrive, and before the
    // instance that the messenger belongs to.
    if (sMessenger)
    {
        const auto destroy = reinterpret_cast<PFN_vkDestroyDebugUtilsMessengerEXT>(
            vkGetInstanceProcAddr(gVulkan.mInstance, "vkDestroyDebugUtilsMessengerEXT"));
        destroy(gVulkan.mInstance, sMessenger, nullptr);
        sMessenger = VK_NULL_HANDLE;
    }
    if (gVulkan.mInstance)
    {
        vkDestroyInstance(gVulkan.mInstance, nullptr);
        gVulkan.mInstance = VK_NULL_HANDLE;
    }
}

// Empty after a successful start. The text lies in a static buffer, which the next start
// overwrites.
const char *GraphicsDevice::GetFailure()
{
    return sFailure;
}

bool GraphicsDevice::IsLost()
{
    return sIsLost;
}

u32 GraphicsDevice::GetMessageCount()
{
    return std::atomic_ref<u32>(sMessages).load();
}

// Points into sProperties, so the text changes when Start searches for an adapter again.
const char *GraphicsDevice::GetAdapterName()
{
    return sProperties.deviceName;
}

bool GraphicsDevice::IsSoftware()
{
    return gVulkan.mIsSoftware;
}

// Adds up the heaps that are local to the device: 8 GiB local, 16 GiB of other memory and 256 MiB
// local give 8.25 GiB. A card that shares the system's memory may mark that as local too, so a
// large figure doesn't prove a separate card.
u64 GraphicsDevice::GetDedicatedMemory()
{
    u64 size = 0;
    for (u32 i = 0; i < gVulkan.mMemory.memoryHeapCount; ++i)
    {
        const VkMemoryHeap &heap = gVulkan.mMemory.memoryHeaps[i];
        size += heap.flags & VK_MEMORY_HEAP_DEVICE_LOCAL_BIT ? heap.size : 0;
    }
    return size;
}

// Gives each of four parts 16 bits, the most significant first, so that two versions from one
// vendor can be compared as plain integers.
u64 GraphicsDevice::GetDriverVersion()
{
    constexpr u32 kNvidia = 0x10DE;
    const u32 version = sProperties.driverVersion;
    const auto join = [](u64 a, u64 b, u64 c, u64 d) { return a << 48 | b << 32 | c << 16 | d; };
    // This vendor packs its parts into 10, 8, 8 and 6 bits: 5, 4, 3 and 2 arrive as 5 << 22 | 4 <<
    // 14 | 3 << 6 | 2 and leave as 5 << 48 | 4 << 32 | 3 << 16 | 2. Other versions are read in
    // Vulkan's own layout, which has three parts here, so the last is 0.
    return sProperties.vendorID == kNvidia
               ? join(version >> 22, version >> 14 & 255, version >> 6 & 255, version & 63)
               : join(VK_API_VERSION_MAJOR(version), VK_API_VERSION_MINOR(version), VK_API_VERSION_PATCH(version), 0);
}

u32 GraphicsDevice::GetFeatureLevel()
{
    // The higher value needs both the storage image feature of the driver and compute on the
    // chosen queue.
    return gVulkan.mHasCompute ? 0xB000 : 0xA100;
}
}
