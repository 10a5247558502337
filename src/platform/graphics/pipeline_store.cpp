/*
 * Keeps a list of recipes for pipelines, and moves it together with the driver's cache data to and
 * from a block of bytes. Shaders and vertex layouts enter sParts while they exist, and
 * FindPipeline reports successful creations through RememberPipeline. In a later run,
 * ReadPipelines restores the recipes, and repeated calls of PreparePipelines match their hashes
 * with the parts at hand and create the pipelines ahead of the draws. ReadPipelines has to come
 * before the first pipeline is created if the driver's data is to be used, and WritePipelines
 * before FreePipelineStore.
 */
#include "platform/graphics/pipeline_store.h"

#include "platform/graphics/device.h"
#include "platform/graphics/list.h"
#include "platform/graphics/objects.h"
#include "platform/system/clock.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// A pipeline's key with contents in place of ids.
struct Recipe
{
    u64 mVertexShader;
    u64 mPixelShader; // 0: none
    u64 mLayout;      // 0: none
    PipelineKey mKey; // its ids are 0
    // Takes the place of padding at the end. Recipes are compared and stored as raw bytes, and
    // padding could differ between equal recipes.
    u32 mUnused = 0;
};
static_assert(sizeof(Recipe) == 64);

struct KnownRecipe
{
    Recipe mRecipe;
    // False for a recipe that was read and not used yet. PreparePipelines works on those, and
    // WritePipelines stores only the others.
    bool mIsMade; // in this run
};

/// A shader or a vertex layout that exists now.
struct Part
{
    u64 mHash;
    u32 mId;
    // One of the two pointers is set, the other is null. They aren't owned, so RemovePipelinePart
    // must be called before the object goes away.
    const VulkanShader *mShader;
    const VulkanLayout *mLayout;
};

/// The head of the file. The recipes follow, then the driver's data.
struct FileHead
{
    static constexpr u32 kMagic = 0x31504B47; // also says how the rest is laid out
    u32 mMagic = kMagic;
    u32 mRecipeCount = 0;
    u32 mDriverBytes = 0;
    u32 mVendor = 0;
    u32 mDevice = 0;
    u32 mDriver = 0;
    u8 mDriverId[VK_UUID_SIZE] = {};
    u64 mChecksum = 0; // of all that follows
};
// Six u32 take 24 bytes, the driver's id 16 and the checksum 8, so there is no padding and the
// head can be copied as it is.
static_assert(sizeof(FileHead) == 48);

// Bounds the linear search of FindRecipe and the stored recipes, which take at most 4096 * 64
// bytes = 256 KiB.
constexpr u32 kMostRecipes = 4096;
}

static ReentrantLock sLock; // guards the parts
static List<Part> sParts;
static List<KnownRecipe> sRecipes;
static VkPipelineCache sCache = VK_NULL_HANDLE;

// An FNV-1a hash. Passing the result for one block as the hash of the next gives the same value as
// hashing both in one piece; a size of 0 returns the hash unchanged.
u64 HashContents(const void *bytes, u32 size, u64 hash)
{
    const u8 *data = static_cast<const u8 *>(bytes);
    for (u32 i = 0; i < size; ++i)
    {
        hash = (hash ^ data[i]) * 0x100000001B3;
    }
    return hash;
}

void AddPipelinePart(const VulkanShader &shader)
{
    const ScopedLock lock(sLock);
    sParts.Add({shader.mHash, shader.mId, &shader, nullptr});
}

void AddPipelinePart(const VulkanLayout &layout)
{
    const ScopedLock lock(sLock);
    sParts.Add({layout.mHash, layout.mId, nullptr, &layout});
}

void RemovePipelinePart(u32 id)
{
    const ScopedLock lock(sLock);
    for (u32 i = 0; i < sParts.GetCount(); ++i)
    {
        if (sParts[i].mId == id)
        {
            return sParts.RemoveUnordered(i);
        }
    }
}

static void CreateCache(const void *bytes, u32 size)
{
    const VkPipelineCacheCreateInfo info = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_CACHE_CREATE_INFO, .initialDataSize = size, .pInitialData = bytes};
    if (vkCreatePipelineCache(gVulkan.mDevice, &info, nullptr, &sCache) != VK_SUCCESS)
    {
        // Vulkan accepts a null cache when creating pipelines, and GetPipelineCache tries again at
        // its next call.
        sCache = VK_NULL_HANDLE; // it works without
    }
}

VkPipelineCache GetPipelineCache()
{
    if (!sCache)
    {
        CreateCache(nullptr, 0);
    }
    return sCache;
}

static KnownRecipe *FindRecipe(const Recipe &recipe)
{
    KnownRecipe *found = std::find_if(sRecipes.begin(),
                                      sRecipes.end(),
                                      [&](const KnownRecipe &known)
                                      { return std::memcmp(&known.mRecipe, &recipe, sizeof(recipe)) == 0; });
    return found != sRecipes.end() ? found : nullptr;
}

void RememberPipeline(const PipelineKey &key, const VulkanShader &vertex, const VulkanShader *pixel,
                      const VulkanLayout *layout)
{
    Recipe recipe = {vertex.mHash, pixel ? pixel->mHash : 0, layout ? layout->mHash : 0, key};
    // The ids would make recipes differ that describe the same pipeline, so only the hashes
    // identify the parts.
    recipe.mKey.mVertexShader = recipe.mKey.mPixelShader = recipe.mKey.mLayout = 0;
    if (KnownRecipe *known = FindRecipe(recipe))
    {
        // A recipe that came from ReadPipelines is confirmed here, even if a draw created the
        // pipeline before PreparePipelines got to it. Without this it would be missing from the
        // next file.
        known->mIsMade = true;
    }
    else if (sRecipes.GetCount() < kMostRecipes)
    {
        sRecipes.Add({recipe, true});
    }
}

void FreePipelineStore()
{
    vkDestroyPipelineCache(gVulkan.mDevice, sCache, nullptr);
    sCache = VK_NULL_HANDLE;
    sRecipes.Clear();
}

// Storage between runs

static FileHead MakeHead()
{
    VkPhysicalDeviceProperties properties;
    vkGetPhysicalDeviceProperties(gVulkan.mAdapter, &properties);
    // The counts and the checksum stay 0 until WritePipelines knows them.
    FileHead head;
    head.mVendor = properties.vendorID;
    head.mDevice = properties.deviceID;
    head.mDriver = properties.driverVersion;
    std::memcpy(head.mDriverId, properties.pipelineCacheUUID, VK_UUID_SIZE);
    return head;
}

/// Returns true if a draw could ask for the same. The bytes of a recipe may come from anywhere.
static bool IsSound(const Recipe &recipe)
{
    const PipelineKey &key = recipe.mKey;
    // Accepts the core formats up to the last one with depth and stencil, and also 0, which is
    // VK_FORMAT_UNDEFINED and means no target. The compressed formats come after this limit.
    const auto isTarget = [](u8 format) { return format <= VK_FORMAT_D32_SFLOAT_S8_UINT; };
    return std::all_of(key.mTargetFormats, key.mTargetFormats + 4, isTarget) && isTarget(key.mDepthFormat) &&
           (key.mTopologyClass == VK_PRIMITIVE_TOPOLOGY_LINE_LIST ||
            key.mTopologyClass == VK_PRIMITIVE_TOPOLOGY_TRIANGLE_LIST) &&
           key.mWireframe <= 1;
}

void GraphicsDevice::ReadPipelines(Span<const u8> bytes)
{
    FileHead head;
    if (!gVulkan.mDevice || bytes.mCount < sizeof(head))
    {
        return;
    }
    std::memcpy(&head, bytes.mData, sizeof(head));
    const u8 *rest = bytes.mData + sizeof(head);
    const u32 size = bytes.mCount - static_cast<u32>(sizeof(head));
    // The sum is made in 64 bits so that a large mDriverBytes can't wrap around and match. Two
    // recipes and 1000 driver bytes need a size of 2 * 64 + 1000 = 1128. The checksum comes last,
    // when the size is known to fit.
    if (head.mMagic != FileHead::kMagic || head.mRecipeCount > kMostRecipes ||
        u64{head.mRecipeCount} * sizeof(Recipe) + head.mDriverBytes != size ||
        head.mChecksum != HashContents(rest, size))
    {
        return;
    }
    for (u32 i = 0; i < head.mRecipeCount; ++i)
    {
        Recipe recipe;
        // Copied because the bytes needn't be aligned for a Recipe.
        std::memcpy(&recipe, rest + i * sizeof(recipe), sizeof(recipe));
        if (IsSound(recipe) && !FindRecipe(recipe))
        {
            sRecipes.Add({recipe, false});
        }
    }
    FileHead own = MakeHead();
    const bool isSameDriver = own.mVendor == head.mVendor && own.mDevice == head.mDevice &&
                              own.mDriver == head.mDriver &&
                              std::memcmp(own.mDriverId, head.mDriverId, VK_UUID_SIZE) == 0;
    // Recipes hold for a different driver too, but its compiled data doesn't. An existing cache is
    // kept, since pipelines may already have gone into it.
    if (isSameDriver && !sCache && head.mDriverBytes != 0)
    {
        CreateCache(rest + head.mRecipeCount * sizeof(Recipe), head.mDriverBytes);
    }
}

// Meant to be called twice: with null bytes it returns the size needed, then it fills the buffer
// and returns the size used. A result above the given size means that nothing was written, and 0
// that there is no device. Three made recipes and 1000 driver bytes need 48 + 192 + 1000 = 1240.
u32 GraphicsDevice::WritePipelines(u8 *bytes, u32 size)
{
    constexpr size_t kMostDriverBytes = 64u << 20;
    if (!gVulkan.mDevice)
    {
        return 0;
    }
    FileHead head = MakeHead();
    // Recipes that weren't made in this run belong to shaders that no longer exist, or to a level that will make them
    // again.
    for (const KnownRecipe &known : sRecipes)
    {
        head.mRecipeCount += known.mIsMade;
    }
    size_t driverBytes = 0;
    // Without a destination, Vulkan only reports the size. If the data is too large or can't be
    // had, the recipes are stored alone.
    if (!sCache || vkGetPipelineCacheData(gVulkan.mDevice, sCache, &driverBytes, nullptr) != VK_SUCCESS ||
        driverBytes > kMostDriverBytes)
    {
        driverBytes = 0;
    }
    const u32 recipeBytes = head.mRecipeCount * static_cast<u32>(sizeof(Recipe));
    const u32 needed = static_cast<u32>(sizeof(head) + recipeBytes + driverBytes);
    if (!bytes || size < needed)
    {
        return needed;
    }
    u8 *rest = bytes + sizeof(head);
    u8 *end = rest;
    for (const KnownRecipe &known : sRecipes)
    {
        if (known.mIsMade)
        {
            std::memcpy(end, &known.mRecipe, sizeof(Recipe));
            end += sizeof(Recipe);
        }
    }
    // driverBytes goes in as the room available and comes back as the bytes written. If the data
    // no longer fits, Vulkan returns VK_INCOMPLETE, and the file then ends after the recipes.
    if (driverBytes != 0 && vkGetPipelineCacheData(gVulkan.mDevice, sCache, &driverBytes, end) != VK_SUCCESS)
    {
        driverBytes = 0;
    }
    head.mDriverBytes = static_cast<u32>(driverBytes);
    // Follows the data, as it covers the bytes actually written, which can be fewer than were
    // needed at first.
    head.mChecksum = HashContents(rest, recipeBytes + head.mDriverBytes);
    std::memcpy(bytes, &head, sizeof(head));
    return static_cast<u32>(sizeof(head)) + recipeBytes + head.mDriverBytes;
}

// The caller holds sLock for as long as it uses the result, which points into sParts.
static const Part *FindPart(u64 hash)
{
    const Part *found =
        std::find_if(sParts.begin(), sParts.end(), [hash](const Part &part) { return part.mHash == hash; });
    return found != sParts.end() ? found : nullptr;
}

/// Returns false if one of its parts doesn't exist (yet).
static bool MakeFromRecipe(const Recipe &recipe)
{
    const Part *vertex = FindPart(recipe.mVertexShader);
    const Part *pixel = recipe.mPixelShader ? FindPart(recipe.mPixelShader) : nullptr;
    const Part *layout = recipe.mLayout ? FindPart(recipe.mLayout) : nullptr;
    // A hash of 0 means that the part isn't wanted, while any other hash must lead to a part of
    // the right kind and stage.
    if (!vertex || !vertex->mShader || vertex->mShader->GetStage() != ShaderStage::Vertex ||
        (recipe.mPixelShader && (!pixel || !pixel->mShader || pixel->mShader->GetStage() != ShaderStage::Pixel)) ||
        (recipe.mLayout && (!layout || !layout->mLayout)))
    {
        return false;
    }
    PipelineKey key = recipe.mKey;
    // With the ids of this run, the key equals the one that a draw with these parts will look up.
    key.mVertexShader = vertex->mId;
    key.mPixelShader = pixel ? pixel->mId : 0;
    key.mLayout = layout ? layout->mId : 0;
    FindPipeline(key, *vertex->mShader, pixel ? pixel->mShader : nullptr, layout ? layout->mLayout : nullptr);
    return true;
}

// Creates pipelines until the time is up and then returns true, so the caller should come back;
// false means that the whole list was walked. Recipes whose parts are missing are passed over and
// get another chance at the next call.
bool GraphicsDevice::PreparePipelines(u32 milliseconds)
{
    // A tick is 100 ns, so 5 milliseconds are 50,000 ticks.
    const u64 end = ReadSystemTicks() + milliseconds * u64{10'000};
    const ScopedLock lock(sLock); // no part is removed meanwhile
    for (u32 i = 0; i < sRecipes.GetCount(); ++i)
    {
        if (sRecipes[i].mIsMade || !MakeFromRecipe(sRecipes[i].mRecipe))
        {
            continue;
        }
        // Set even if the creation failed, so that it isn't repeated at each call.
        sRecipes[i].mIsMade = true;
        // The time is checked after a creation, so even a budget of 0 makes one pipeline if one
        // can be made.
        if (ReadSystemTicks() >= end)
        {
            return true;
        }
    }
    return false;
}
}
