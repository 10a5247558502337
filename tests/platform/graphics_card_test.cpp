// Things that only a graphics card does: several kinds of memory, missing features, outdated swap chains, failures. The
// functions at the top stand between the layer and the software driver, and pass calls on unchanged unless a test asks
// for something else.

#include "shaders/tests.h"
#include "tests/platform/graphics_fixture.h"
#include "tests/platform/virtual_display.h"

#include <dlfcn.h>
#include <vulkan/vulkan.h>

#include <utility>

namespace
{
// The order is that of the list vkGetPhysicalDeviceMemoryProperties hands out for a discrete card,
// so a value is at once a Vulkan memory type index, a bit in the mask of AskAsACard and an index
// into mRoom and mTaken. A new type has to be added in all of these places.
enum MemoryType : uint32_t
{
    kSpecial, // needs a feature
    kOnCard,
    kOnCardMapped,
    kInMain,
    kInMainCached,
    kTypeCount,
};

constexpr uint64_t kMegabyte = 1 << 20;

struct Card
{
    bool mIsDiscrete = false;
    uint32_t mVersion = 0; // 0: the driver's
    bool mLacksCompression = false;
    VkFormat mLackingFormat = VK_FORMAT_UNDEFINED;
    bool mHasNoSets = false;
    bool mIsMinimised = false;
    VkResult mNextSubmit = VK_SUCCESS;
    VkResult mNextAcquire = VK_SUCCESS;
    VkResult mNextPresent = VK_SUCCESS;
    uint32_t mFartherCards = 0; // before the driver's; they don't reach the screen

    // The limit of each type for all allocations together, not what is left of it. The default of
    // ~0 can't be exceeded, while {} as an initializer replaces it with zeros and leaves a card
    // that refuses each allocation.
    uint64_t mRoom[kTypeCount] = {~0ull, ~0ull, ~0ull, ~0ull, ~0ull}; // bytes
    // Counts what was granted. Nothing here lowers it when memory is freed, so tests can ask
    // whether a type was used at all, but not how much is in use now.
    uint64_t mTaken[kTypeCount] = {};
    uint32_t mSubmits = 0;
};

// The one state that all functions below read and the tests change. In its default state calls
// reach the driver and their results come back as they were. One-shot fields reset themselves, the
// others stay until a test resets them.
Card sCard;
}

// The functions below have the names of the real ones, so a plain call would end in themselves.
// RTLD_NEXT finds the next definition in the search order of the dynamic linker instead.
#define DRIVER(name) reinterpret_cast<PFN_##name>(dlsym(RTLD_NEXT, #name))

// Serves both the call that counts and the one that fills. With one farther card and one of the
// driver's, the first returns 2; in the second the driver writes to out[1] only. While counting,
// the subtraction may wrap around, which does no harm because the driver ignores the count when
// there is no array.
VkResult vkEnumeratePhysicalDevices(VkInstance instance, uint32_t *count, VkPhysicalDevice *out)
{
    const uint32_t farther = sCard.mFartherCards;
    uint32_t own = *count - farther;
    const VkResult result = DRIVER(vkEnumeratePhysicalDevices)(instance, &own, out ? out + farther : nullptr);
    *count = own + farther;
    for (uint32_t i = 0; out && i < farther; ++i)
    {
        // The farther cards are copies of the driver's first handle, so whatever the layer asks
        // them gets a real answer.
        out[i] = out[farther];
    }
    return result;
}

VkResult vkGetPhysicalDeviceSurfaceSupportKHR(VkPhysicalDevice adapter, uint32_t family, VkSurfaceKHR surface,
                                              VkBool32 *out)
{
    const VkResult result = DRIVER(vkGetPhysicalDeviceSurfaceSupportKHR)(adapter, family, surface, out);
    *out &= sCard.mFartherCards == 0;
    // Each question uses up one farther card: with mFartherCards = 1 the first answer is no and
    // the second is the driver's. The handles are equal, so the order of the questions is the only
    // thing that tells the cards apart. At zero nothing is subtracted, which keeps the count from
    // wrapping.
    sCard.mFartherCards -= sCard.mFartherCards != 0;
    return result;
}

void vkGetPhysicalDeviceProperties(VkPhysicalDevice adapter, VkPhysicalDeviceProperties *out)
{
    DRIVER(vkGetPhysicalDeviceProperties)(adapter, out);
    out->deviceType = sCard.mIsDiscrete ? VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU : out->deviceType;
    out->apiVersion = sCard.mVersion ? sCard.mVersion : out->apiVersion;
}

void vkGetPhysicalDeviceFeatures2(VkPhysicalDevice adapter, VkPhysicalDeviceFeatures2 *out)
{
    DRIVER(vkGetPhysicalDeviceFeatures2)(adapter, out);
    // Can only take the feature away, never claim one that the driver lacks.
    out->features.textureCompressionBC &= !sCard.mLacksCompression;
}

void vkGetPhysicalDeviceFormatProperties(VkPhysicalDevice adapter, VkFormat format, VkFormatProperties *out)
{
    DRIVER(vkGetPhysicalDeviceFormatProperties)(adapter, format, out);
    *out = format == sCard.mLackingFormat ? VkFormatProperties{} : *out;
}

void vkGetPhysicalDeviceMemoryProperties(VkPhysicalDevice adapter, VkPhysicalDeviceMemoryProperties *out)
{
    constexpr VkFlags kLocal = VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT;
    constexpr VkFlags kMapped = VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT | VK_MEMORY_PROPERTY_HOST_COHERENT_BIT;
    DRIVER(vkGetPhysicalDeviceMemoryProperties)(adapter, out);
    // Only the list of types is replaced. The heaps stay the driver's, and each type names heap 0
    // because the second member is left out. kSpecial comes first and has all the flags of
    // kOnCardMapped, so a search that takes the first match without looking at the extra flag
    // would end there.
    if (sCard.mIsDiscrete)
    {
        out->memoryTypeCount = kTypeCount;
        out->memoryTypes[kSpecial] = {kLocal | kMapped | VK_MEMORY_PROPERTY_DEVICE_COHERENT_BIT_AMD};
        out->memoryTypes[kOnCard] = {kLocal};
        out->memoryTypes[kOnCardMapped] = {kLocal | kMapped};
        out->memoryTypes[kInMain] = {kMapped};
        out->memoryTypes[kInMainCached] = {kMapped | VK_MEMORY_PROPERTY_HOST_CACHED_BIT};
    }
}

// Makes every resource fit every type, so that the layer's choice depends on the use alone. Sizes
// grow to whole pages: 100 bytes become 65536, and 65537 become 131072. The mask for five types is
// 0b11111.
static void AskAsACard(VkMemoryRequirements &needs)
{
    constexpr uint64_t kPage = 65536;
    if (sCard.mIsDiscrete)
    {
        needs = {(needs.size + kPage - 1) / kPage * kPage, kPage, (1u << kTypeCount) - 1};
    }
}

void vkGetBufferMemoryRequirements(VkDevice device, VkBuffer buffer, VkMemoryRequirements *out)
{
    DRIVER(vkGetBufferMemoryRequirements)(device, buffer, out);
    AskAsACard(*out);
}

void vkGetImageMemoryRequirements(VkDevice device, VkImage image, VkMemoryRequirements *out)
{
    DRIVER(vkGetImageMemoryRequirements)(device, image, out);
    AskAsACard(*out);
}

VkResult vkAllocateMemory(VkDevice device, const VkMemoryAllocateInfo *info, const VkAllocationCallbacks *allocator,
                          VkDeviceMemory *out)
{
    VkMemoryAllocateInfo passed = *info;
    if (sCard.mIsDiscrete)
    {
        // The invented index is kept for the books, and the driver gets its own type 0, since it
        // knows nothing of the list above.
        const uint32_t type = std::exchange(passed.memoryTypeIndex, 0);
        // A refused request is not added to mTaken, and the driver doesn't hear of it.
        if (sCard.mTaken[type] + info->allocationSize > sCard.mRoom[type])
        {
            return VK_ERROR_OUT_OF_DEVICE_MEMORY;
        }
        sCard.mTaken[type] += info->allocationSize;
    }
    return DRIVER(vkAllocateMemory)(device, &passed, allocator, out);
}

VkResult vkAllocateDescriptorSets(VkDevice device, const VkDescriptorSetAllocateInfo *info, VkDescriptorSet *out)
{
    return sCard.mHasNoSets ? VK_ERROR_OUT_OF_DEVICE_MEMORY : DRIVER(vkAllocateDescriptorSets)(device, info, out);
}

VkResult vkQueueSubmit2(VkQueue queue, uint32_t count, const VkSubmitInfo2 *submits, VkFence fence)
{
    // Counts failed submissions, too.
    ++sCard.mSubmits;
    // Taking the failure out resets it, so exactly one submission fails. The driver then sees
    // neither the work nor the fence, and nothing that waits for them would be signalled.
    const VkResult failure = std::exchange(sCard.mNextSubmit, VK_SUCCESS);
    return failure ? failure : DRIVER(vkQueueSubmit2)(queue, count, submits, fence);
}

VkResult vkGetPhysicalDeviceSurfaceCapabilitiesKHR(VkPhysicalDevice adapter, VkSurfaceKHR surface,
                                                   VkSurfaceCapabilitiesKHR *out)
{
    const VkResult result = DRIVER(vkGetPhysicalDeviceSurfaceCapabilitiesKHR)(adapter, surface, out);
    // Vulkan reports a minimised window on some platforms as a surface of 0 x 0, for which no swap
    // chain can be created.
    out->currentExtent = sCard.mIsMinimised ? VkExtent2D{} : out->currentExtent;
    return result;
}

VkResult vkAcquireNextImageKHR(VkDevice device, VkSwapchainKHR swapChain, uint64_t patience, VkSemaphore ready,
                               VkFence fence, uint32_t *outIndex)
{
    // Happens once, like a failed submission. The driver is left out, so no image is taken,
    // outIndex is not written and the semaphore stays unsignalled.
    const VkResult failure = std::exchange(sCard.mNextAcquire, VK_SUCCESS);
    return failure ? failure : DRIVER(vkAcquireNextImageKHR)(device, swapChain, patience, ready, fence, outIndex);
}

VkResult vkQueuePresentKHR(VkQueue queue, const VkPresentInfoKHR *info)
{
    // Here the driver goes first: the picture is handed over and the semaphores are waited for,
    // and only the answer is replaced. VK_SUCCESS is zero, so VK_SUBOPTIMAL_KHR counts as a
    // replacement although it is no error.
    const VkResult result = DRIVER(vkQueuePresentKHR)(queue, info);
    const VkResult failure = std::exchange(sCard.mNextPresent, VK_SUCCESS);
    return failure ? failure : result;
}

namespace Kovra
{
namespace
{
class GraphicsCard : public GraphicsTest
{
protected:
    void SetUp() override
    {
        // Must come before the base class starts the device, which asks for the memory types while
        // starting.
        sCard = {.mIsDiscrete = true};
        GraphicsTest::SetUp();
    }

    void TearDown() override
    {
        // The device stops while the card is still the one it was started with; only then do the
        // next tests get the plain driver back.
        GraphicsTest::TearDown();
        sCard = {};
    }

    /// Then Draw(4) fills the target with green.
    TextureView *PrepareGreenQuad()
    {
        // The first four numbers are the colour, the last four the size and the upper left corner
        // in clip space: 2 wide and -2 high from (-1, 1) covers all of it. Both stages read the
        // same buffer.
        static constexpr f32 kColourAndPlace[] = {0, 1, 0, 1, 2, -2, -1, 1};
        GraphicsBuffer *constants = MakeConstants(sizeof(kColourAndPlace));
        TextureView *target = MakeTarget(8, 8);
        gContext->Update(constants, kColourAndPlace, sizeof(kColourAndPlace));
        gContext->SetTarget(target);
        gContext->SetViewport({.mWidth = 8, .mHeight = 8});
        gContext->SetLayout(nullptr, Topology::TriangleStrip);
        gContext->SetShader(ShaderStage::Vertex, MakeShader(Shaders::PlacedVertex));
        gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::ColourPixel));
        gContext->SetConstants(ShaderStage::Vertex, 1, constants);
        gContext->SetConstants(ShaderStage::Pixel, 1, constants);
        return target;
    }
};

class GraphicsCardWithScreen : public GraphicsCard
{
protected:
    // A member, because it is then created before SetUp starts the device and lives until after
    // TearDown.
    VirtualDisplay mDisplay;
};
}

TEST_F(GraphicsCard, MemoryIsChosenByItsUseAndOverflowsIntoMainMemory)
{
    // Uploads leave the small mapped part of the card alone. The first is larger than staging usually is, and its
    // memory has a rest behind the buffer that the second must not take.
    const std::vector<u32> pixels(1501 * 1501, 0xFF123456);
    TextureView *large = MakeTexture(1501, 1501, pixels.data());
    TextureView *small = MakeTexture(2, 2, pixels.data());
    EXPECT_GT(sCard.mTaken[kOnCard], 0u);
    EXPECT_GT(sCard.mTaken[kInMain], 0u);
    EXPECT_EQ(sCard.mTaken[kOnCardMapped], 0u);
    // The texel 0xFF123456 lies in memory as 56 34 12 FF, and a picture gives it back as
    // 0xRRGGBBAA. The last texel shows that the whole upload has arrived.
    EXPECT_EQ(ReadPicture(large->GetTexture()).At(1500, 1500), 0x563412FFu);
    EXPECT_EQ(ReadPicture(small->GetTexture()).At(1, 1), 0x563412FFu);
    // Reading back is what takes cached memory, so this must follow ReadPicture.
    EXPECT_GT(sCard.mTaken[kInMainCached], 0u);
    MakeConstants(16);
    EXPECT_GT(sCard.mTaken[kOnCardMapped], 0u);

    // With no room left on the card, new allocations have to fall back to main memory. The texture
    // needs 2100 * 2100 * 4 = 17640000 bytes, and the test counts on neither object fitting into
    // memory that was allocated before.
    sCard.mRoom[kOnCard] = sCard.mRoom[kOnCardMapped] = 0;
    constexpr TextureDesc kHuge = {.mWidth = 2100, .mHeight = 2100};
    EXPECT_TRUE(GraphicsDevice::CreateTexture(kHuge));
    EXPECT_TRUE(GraphicsDevice::CreateBuffer(17 * kMegabyte, kBindVertex, BufferUsage::Dynamic));
    sCard.mRoom[kInMain] = sCard.mRoom[kInMainCached] = 0;
    EXPECT_FALSE(GraphicsDevice::CreateTexture(kHuge));
    EXPECT_EQ(sCard.mTaken[kSpecial], 0u);
}

// On a card each wait takes as long as the frames that are under way.
TEST_F(GraphicsCard, SmallUploadsAfterALevelsManyWaitForNothing)
{
    const std::vector<u8> bytes(8 * kMegabyte);
    // Together 72 megabytes go through staging.
    for (u32 i = 0; i < 9; ++i)
    {
        EXPECT_TRUE(GraphicsDevice::CreateBuffer(8 * kMegabyte, kBindVertex, BufferUsage::Immutable, bytes.data()));
    }
    const u32 submits = sCard.mSubmits;
    EXPECT_EQ(submits, 1u); // staging was full once
    for (u32 i = 0; i < 5; ++i)
    {
        MakeTexture(4, 4, bytes.data());
    }
    // The small textures must find room in staging as the large uploads left it. One more
    // submission would mean that the layer had emptied it again.
    EXPECT_EQ(sCard.mSubmits, submits);
}

TEST_F(GraphicsCard, ADrawWithoutMemoryIsLeftOut)
{
    TextureView *target = PrepareGreenQuad();
    sCard.mHasNoSets = true;
    gContext->Draw(4);
    // The state doesn't change between the three draws. The last one shows green only if the
    // failed ones haven't marked their descriptors as bound.
    gContext->Draw(4);
    sCard.mHasNoSets = false;
    gContext->Draw(4);
    EXPECT_EQ(ReadPicture(target->GetTexture()).At(4, 4), 0x00FF00FFu);
}

TEST_F(GraphicsCard, NobodyWaitsForALostDevice)
{
    TextureView *target = PrepareGreenQuad();
    EventQuery *query = Hold(GraphicsDevice::CreateQuery());
    // Sends off what is pending while submissions still work, so the failure below meets a frame
    // of the loop.
    gContext->Flush();
    EXPECT_FALSE(GraphicsDevice::IsLost());
    sCard.mNextSubmit = VK_ERROR_DEVICE_LOST;
    testing::internal::CaptureStderr();
    // Only the first submission fails, so the layer has to remember the loss by itself. Several
    // frames follow because waiting for older ones is where a program would hang.
    for (u32 frame = 0; frame < 8; ++frame)
    {
        gContext->Draw(4);
        gContext->EndQuery(query);
        SwapChain::Present(false);
        EXPECT_TRUE(gContext->IsQueryDone(query));
    }
    EXPECT_NE(testing::internal::GetCapturedStderr().find("has stopped working"), std::string::npos);
    EXPECT_TRUE(GraphicsDevice::IsLost());
    u32 pixels[8 * 8];
    EXPECT_FALSE(gContext->ReadTexture(target->GetTexture(), pixels, sizeof(pixels)));
}

TEST_F(GraphicsCardWithScreen, ThePictureComesBackAfterEveryTrouble)
{
    static constexpr Card kTroubles[] = {
        {.mNextAcquire = VK_ERROR_OUT_OF_DATE_KHR},
        {.mNextAcquire = VK_ERROR_SURFACE_LOST_KHR},
        {.mNextAcquire = VK_TIMEOUT},
        {.mNextPresent = VK_ERROR_OUT_OF_DATE_KHR},
        {.mNextPresent = VK_ERROR_SURFACE_LOST_KHR},
        {.mNextPresent = VK_SUBOPTIMAL_KHR},
        {.mIsMinimised = true, .mNextAcquire = VK_ERROR_OUT_OF_DATE_KHR},
    };
    ASSERT_TRUE(mDisplay.Works());
    SDL_Window *window = SDL_CreateWindow("Test", 0, 0, 32, 32, SDL_WINDOW_VULKAN | SDL_WINDOW_BORDERLESS);
    ASSERT_TRUE(SwapChain::Start(window, 32, 32));
    const auto show = [](u32 colour)
    {
        const std::vector<u32> pixels(32 * 32, colour);
        // The trouble strikes in one frame, and the second gives the layer a chance to show the
        // picture with a new swap chain.
        for (u32 frame = 0; frame < 2; ++frame)
        {
            gContext->UpdateTexture(SwapChain::GetBackBuffer(), {.mData = pixels.data(), .mRowPitch = 32 * 4});
            SwapChain::Present(false);
        }
    };
    u32 green = 0x8000;
    for (const Card &trouble : kTroubles)
    {
        // Single fields are copied, because assigning the whole card would turn off mIsDiscrete
        // under the running device.
        sCard.mIsMinimised = trouble.mIsMinimised;
        sCard.mNextAcquire = trouble.mNextAcquire;
        sCard.mNextPresent = trouble.mNextPresent;
        show(0);
        sCard.mIsMinimised = false;
        // Each trouble gets a shade of its own, from 0x9000 to 0xF000, so a picture left over from
        // the round before can't pass.
        green += 0x1000;
        show(0xFF000000 | green);
        EXPECT_TRUE(mDisplay.WaitForPixel(16, 16, green)) << &trouble - kTroubles;
    }
    SDL_DestroyWindow(window);
}

TEST(GraphicsWithoutFixture, StartTakesACardThatReachesTheWindow)
{
    const VirtualDisplay display;
    ASSERT_TRUE(display.Works());
    SDL_Window *window = SDL_CreateWindow("Test", 0, 0, 32, 32, SDL_WINDOW_VULKAN | SDL_WINDOW_BORDERLESS);
    // The driver's card is listed twice. The first entry is refused for the window, which gives
    // the message, and the second is taken.
    sCard.mFartherCards = 1;
    testing::internal::CaptureStderr();
    ASSERT_TRUE(GraphicsDevice::Start(kValidation, window));
    EXPECT_NE(testing::internal::GetCapturedStderr().find("can't show pictures on this screen"), std::string::npos);
    EXPECT_TRUE(SwapChain::Start(window, 32, 32));
    GraphicsDevice::Stop();
    SDL_DestroyWindow(window);
    sCard = {};
}

TEST(GraphicsWithoutFixture, StartNamesWhatACardLacks)
{
    static constexpr struct
    {
        Card mCard;
        const char *mText;
    } kCases[] = {
        {{.mVersion = VK_API_VERSION_1_2}, "offers Vulkan 1.2, the game needs 1.3"},
        {{.mLacksCompression = true}, "lacks BC texture compression"},
        {{.mLackingFormat = VK_FORMAT_D32_SFLOAT_S8_UINT}, "lacks 32-bit depth buffers with stencil"},
        {{.mLackingFormat = VK_FORMAT_R16_UNORM}, "lacks filtered textures"},
        {{.mIsDiscrete = true, .mRoom = {}}, "has no memory left"},
    };
    for (const auto &test : kCases)
    {
        // Replaces the whole card, so that nothing of the case before remains, not even its
        // counts. No device is running at this point.
        sCard = test.mCard;
        EXPECT_FALSE(GraphicsDevice::Start(kValidation));
        EXPECT_NE(std::string(GraphicsDevice::GetFailure()).find(test.mText), std::string::npos)
            << GraphicsDevice::GetFailure();
        // A start that fails halfway has to clean up after itself without a complaint from the
        // validation layer.
        EXPECT_EQ(GraphicsDevice::GetMessageCount(), 0u);
        EXPECT_EQ(GraphicsDevice::GetLiveObjectCount(), 0u);
    }
    sCard = {};
}
}
