/*
 * Creates and frees the device's shaders, vertex layouts and samplers. A shader copies its code,
 * checks its tables and takes its slot masks and a descriptor set layout from them. Set layouts
 * are shared: shaders of one stage with equal bindings get the same one, kept in a list under
 * sLock until FreeSetLayouts. Shaders and vertex layouts draw ids from one counter and join the
 * pipeline store once complete. On release they leave it and drop the pipelines built from them.
 */
#include "platform/graphics/device.h"
#include "platform/graphics/list.h"
#include "platform/graphics/objects.h"
#include "platform/graphics/pipeline_store.h"

#include <algorithm>
#include <atomic>
#include <cstring>

namespace Kovra
{
static ReentrantLock sLock; // guards the set layouts
static List<SetLayout *> sSetLayouts;
// Starts at 1, so 0 can mean none, as in VulkanLayout::FreeDeviceParts. One counter serves both
// kinds because ForgetPipelines gets an id without its kind.
static u32 sNextId = 1; // of shaders and vertex layouts

static u32 TakeId()
{
    return std::atomic_ref<u32>(sNextId).fetch_add(1, std::memory_order_relaxed);
}

VkDescriptorType SetLayout::GetType(u32 index) const
{
    switch (mBindings[index].mKind)
    {
    case BindingKind::Constants:
        return mDynamicSlots & 1u << mBindings[index].mBinding ? VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER_DYNAMIC
                                                               : VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER;
    case BindingKind::Sampler:
        return VK_DESCRIPTOR_TYPE_SAMPLER;
    case BindingKind::UnorderedTexture:
        return VK_DESCRIPTOR_TYPE_STORAGE_IMAGE;
    default:
        return VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE;
    }
}

/// The frame's constants and the materials', at the first three registers, are not rewritten within a frame, so they
/// come last.
static u32 ChooseDynamicSlots(u32 constantSlots)
{
    u32 chosen = 0;
    u32 count = 0;
    for (u32 i = 0; i < kMaxConstantSlots && count < kMaxDynamicConstants; ++i)
    {
        // Starts at register 3 and wraps around: with 0 and 3 in use, 3 is taken first and 0 only
        // if the limit allows another.
        const u32 slot = (i + 3) % kMaxConstantSlots;
        if (constantSlots & 1u << slot)
        {
            chosen |= 1u << slot;
            ++count;
        }
    }
    return chosen;
}

// The caller must hold sLock, as the new layout joins the list. If the device refuses, nothing is
// added and a later call tries again.
static SetLayout *CreateSetLayout(const ShaderBinding *bindings, u32 count, u32 dynamicSlots, ShaderStage stage)
{
    const VkShaderStageFlags flags = stage == ShaderStage::Vertex  ? VK_SHADER_STAGE_VERTEX_BIT
                                     : stage == ShaderStage::Pixel ? VK_SHADER_STAGE_FRAGMENT_BIT
                                                                   : VK_SHADER_STAGE_COMPUTE_BIT;
    auto *layout = new SetLayout{};
    layout->mStage = stage;
    layout->mDynamicSlots = dynamicSlots;
    layout->mBindingCount = count;
    std::memcpy(layout->mBindings, bindings, count * sizeof(ShaderBinding));
    VkDescriptorSetLayoutBinding descriptions[sizeof(layout->mBindings) / sizeof(ShaderBinding)];
    for (u32 i = 0; i < count; ++i)
    {
        descriptions[i] = {bindings[i].mBinding, layout->GetType(i), 1, flags, nullptr};
    }
    const VkDescriptorSetLayoutCreateInfo info = {
        .sType = VK_STRUCTURE_TYPE_DESCRIPTOR_SET_LAYOUT_CREATE_INFO, .bindingCount = count, .pBindings = descriptions};
    if (vkCreateDescriptorSetLayout(gVulkan.mDevice, &info, nullptr, &layout->mHandle) != VK_SUCCESS)
    {
        delete layout;
        return nullptr;
    }
    sSetLayouts.Add(layout);
    return layout;
}

// Finding and creating happen under one lock, so two threads can't both create the same layout.
// Equal sets have equal bytes because MakeShaderCode sorts bindings by register. The constant
// slots aren't compared, since the bindings determine them.
static const SetLayout *FindSetLayout(const ShaderBinding *bindings, u32 count, u32 constantSlots, ShaderStage stage)
{
    ScopedLock lock(sLock);
    for (const SetLayout *layout : sSetLayouts)
    {
        if (layout->mStage == stage && layout->mBindingCount == count &&
            std::memcmp(layout->mBindings, bindings, count * sizeof(ShaderBinding)) == 0)
        {
            return layout;
        }
    }
    return CreateSetLayout(bindings, count, ChooseDynamicSlots(constantSlots), stage);
}

// Shaders keep plain pointers to these layouts, so they must not use them afterwards.
void FreeSetLayouts()
{
    ScopedLock lock(sLock);
    for (SetLayout *layout : sSetLayouts)
    {
        vkDestroyDescriptorSetLayout(gVulkan.mDevice, layout->mHandle, nullptr);
        delete layout;
    }
    sSetLayouts.Clear();
}

/// Reads no bytes outside the given ones, which may come from anywhere.
bool VulkanShader::ReadTables()
{
    mHead = reinterpret_cast<const ShaderHead *>(mWords);
    if (mCount < sizeof(ShaderHead) / 4 || mHead->mMagic != ShaderHead::kMagic)
    {
        return false;
    }
    // With 2 bindings, 3 inputs and 1 output this is (16 + 8 + 128) / 4 = 38 words. The sum below
    // is 64-bit, so a huge mCodeWords can't wrap around to match.
    const u64 tableWords = (sizeof(ShaderHead) + mHead->mBindingCount * sizeof(ShaderBinding) +
                            (mHead->mInputCount + mHead->mOutputCount) * sizeof(ShaderVariable)) /
                           4;
    if (tableWords + mHead->mCodeWords != mCount)
    {
        return false;
    }
    const auto *bindings = reinterpret_cast<const ShaderBinding *>(mHead + 1);
    mInputs = reinterpret_cast<const ShaderVariable *>(bindings + mHead->mBindingCount);
    mStage = static_cast<ShaderStage>(mHead->mStage);
    for (u32 i = 0; i < mHead->mBindingCount; ++i)
    {
        const u32 binding = bindings[i].mBinding;
        switch (bindings[i].mKind)
        {
        case BindingKind::Constants:
            mConstantSlots |= 1u << binding;
            break;
        case BindingKind::Texture:
            // Bits count from the first binding of the kind: binding 19 is t3 and sets bit 3.
            mTextureSlots |= 1u << (binding - kFirstTextureBinding);
            break;
        case BindingKind::Sampler:
            mSamplerSlots |= 1u << (binding - kFirstSamplerBinding);
            break;
        case BindingKind::UnorderedTexture:
            if (mStage != ShaderStage::Compute || !gVulkan.mHasCompute ||
                binding >= kFirstUnorderedBinding + kMaxUnorderedSlots)
            {
                return false;
            }
            break;
        default:
            return false;
        }
    }
    mSetLayout = FindSetLayout(bindings, mHead->mBindingCount, mConstantSlots, mStage);
    return mSetLayout != nullptr;
}

bool VulkanShader::Create(const ShaderCode &code)
{
    mId = TakeId();
    mCount = code.mCount;
    mWords = static_cast<u32 *>(AllocHeapArray(sizeof(u32), code.mCount));
    if (!mWords || !code.mWords)
    {
        return false;
    }
    std::memcpy(mWords, code.mWords, code.mCount * sizeof(u32));
    if (!ReadTables())
    {
        return false;
    }
    mHash = HashContents(mWords, mCount * sizeof(u32));
    // Comes last, so the store gets a shader with its tables and hash filled in. After a failure
    // above, the words stay for FreeDeviceParts.
    AddPipelinePart(*this);
    return true;
}

void VulkanShader::FreeDeviceParts()
{
    // mWords also marks that there is something to free, so a second call does nothing. The set
    // layout stays, as other shaders may share it.
    if (mWords)
    {
        RemovePipelinePart(mId);
        ForgetPipelines(mId);
        FreeHeap(mWords);
        mWords = nullptr;
    }
}

// Gives a semantic the form that it has in ShaderVariable. The number at its end is added to
// index: texcoord3 with index 1 becomes TEXCOORD with index 4. If the name is too long, both
// outputs stay untouched.
bool NormaliseSemantic(const char *semantic, char (&outSemantic)[sizeof(ShaderVariable::mSemantic)], u32 &index)
{
    size_t length = std::strlen(semantic);
    u32 number = 0;
    for (u32 scale = 1; length > 1 && semantic[length - 1] >= '0' && semantic[length - 1] <= '9'; scale *= 10)
    {
        number += static_cast<u32>(semantic[--length] - '0') * scale;
    }
    if (length >= sizeof(outSemantic))
    {
        return false;
    }
    // Clears the whole array, not just the terminator, because VulkanLayout::Create hashes every
    // byte.
    std::memset(outSemantic, 0, sizeof(outSemantic));
    for (size_t i = 0; i < length; ++i)
    {
        const char c = semantic[i];
        outSemantic[i] = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
    }
    index += number;
    return true;
}

static bool IsVertexFormat(const FormatInfo &format)
{
    VkFormatProperties properties;
    vkGetPhysicalDeviceFormatProperties(gVulkan.mAdapter, format.mVulkan, &properties);
    return properties.bufferFeatures & VK_FORMAT_FEATURE_VERTEX_BUFFER_BIT;
}

bool VulkanLayout::Create(const VertexElement *elements, u32 count)
{
    if (count > kMaxElements)
    {
        return false;
    }
    mId = TakeId();
    mCount = count;
    // Next free byte of each slot. Elements are packed in their order: sizes 12 and 8 in slot 0
    // get offsets 0 and 12, while slot 1 starts at 0 again.
    u32 offsets[kMaxVertexSlots] = {};
    for (u32 i = 0; i < count; ++i)
    {
        LayoutElement &element = mElements[i];
        const FormatInfo *format = FindFormat(elements[i].mFormat);
        element.mIndex = elements[i].mIndex;
        if (!format || !IsVertexFormat(*format) || elements[i].mSlot >= kMaxVertexSlots ||
            !NormaliseSemantic(elements[i].mSemantic, element.mSemantic, element.mIndex))
        {
            return false;
        }
        element.mSlot = elements[i].mSlot;
        element.mPerInstance = elements[i].mPerInstance;
        element.mFormat = format->mVulkan;
        element.mOffset = offsets[element.mSlot];
        offsets[element.mSlot] += format->mBlockBytes;
        mSlots |= 1u << element.mSlot;
        // Lists the values instead of hashing the struct, so padding can't disturb the result.
        // Each hash goes into the next, which makes the order of elements count.
        const u32 numbers[] = {
            element.mIndex, element.mSlot, element.mPerInstance, static_cast<u32>(element.mFormat), element.mOffset};
        mHash =
            HashContents(numbers, sizeof(numbers), HashContents(element.mSemantic, sizeof(element.mSemantic), ~mHash));
    }
    AddPipelinePart(*this);
    return true;
}

// The semantic must already be in capitals without its number, as the comparison is exact. The
// result points into this layout.
const LayoutElement *VulkanLayout::Find(const char *semantic, u32 index) const
{
    for (u32 i = 0; i < mCount; ++i)
    {
        if (mElements[i].mIndex == index && std::strcmp(mElements[i].mSemantic, semantic) == 0)
        {
            return &mElements[i];
        }
    }
    return nullptr;
}

void VulkanLayout::FreeDeviceParts()
{
    if (mId != 0)
    {
        RemovePipelinePart(mId);
        ForgetPipelines(mId);
        mId = 0;
    }
}

static VkSamplerAddressMode GetAddressMode(TextureAddress address)
{
    switch (address)
    {
    case TextureAddress::Wrap:
        return VK_SAMPLER_ADDRESS_MODE_REPEAT;
    case TextureAddress::Border:
        return VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_BORDER;
    default:
        return VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE;
    }
}

bool VulkanSampler::Create(const SamplerDesc &desc)
{
    // Also decides the mip filter. MagPoint therefore magnifies to the nearest texel but minifies
    // and blends mips linearly, while Point uses nearest throughout.
    const VkFilter small = desc.mFilter == TextureFilter::Point ? VK_FILTER_NEAREST : VK_FILTER_LINEAR;
    // A software renderer would take three times as long for a frame.
    const bool isAnisotropic =
        desc.mFilter == TextureFilter::Anisotropic && desc.mAnisotropy > 1 && !gVulkan.mIsSoftware;
    // A request for 32 on a device with a limit of 8 gives 8. Vulkan ignores the value if
    // anisotropy is off.
    const f32 anisotropy =
        std::min(static_cast<f32>(std::min(desc.mAnisotropy, 16u)), gVulkan.mLimits.maxSamplerAnisotropy);
    // CompareTest must have the same values as VkCompareOp, as it is cast. The value Never turns
    // the comparison off instead of failing each test.
    const VkSamplerCreateInfo info = {
        .sType = VK_STRUCTURE_TYPE_SAMPLER_CREATE_INFO,
        .magFilter = desc.mFilter == TextureFilter::MagPoint ? VK_FILTER_NEAREST : small,
        .minFilter = small,
        .mipmapMode = small == VK_FILTER_LINEAR ? VK_SAMPLER_MIPMAP_MODE_LINEAR : VK_SAMPLER_MIPMAP_MODE_NEAREST,
        .addressModeU = GetAddressMode(desc.mAddress.mU),
        .addressModeV = GetAddressMode(desc.mAddress.mV),
        .addressModeW = GetAddressMode(desc.mAddress.mW),
        .anisotropyEnable = isAnisotropic,
        .maxAnisotropy = anisotropy,
        .compareEnable = desc.mCompare != CompareTest::Never,
        .compareOp = static_cast<VkCompareOp>(desc.mCompare),
        .maxLod = VK_LOD_CLAMP_NONE,
        .borderColor = VK_BORDER_COLOR_FLOAT_OPAQUE_WHITE,
    };
    return vkCreateSampler(gVulkan.mDevice, &info, nullptr, &mHandle) == VK_SUCCESS;
}

void VulkanSampler::FreeDeviceParts()
{
    if (mHandle)
    {
        vkDestroySampler(gVulkan.mDevice, mHandle, nullptr);
        mHandle = VK_NULL_HANDLE;
    }
}
}
