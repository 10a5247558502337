#pragma once

// The implementations of the public classes.

#include "platform/graphics/formats.h"
#include "platform/graphics/graphics.h"
#include "platform/graphics/memory.h"
#include "platform/graphics/shader_code.h"

#include <vulkan/vulkan.h>

namespace Kovra
{
class LevelReader;

/// Immutable buffers are plain memory of the graphics card. The others are rings of slices in CPU-writable memory: a
/// write that must not disturb recorded draws goes to the next slice whose frame is done; if there is none, the ring is
/// replaced by one of twice the length.
class VulkanBuffer final : public GraphicsBuffer
{
public:
    ~VulkanBuffer() override { FreeDeviceParts(); }
    [[nodiscard]] bool Create(u32 size, u32 bind, BufferUsage usage, const void *data, u32 writes = 1);
    [[nodiscard]] bool Create(u32 size, u32 bind, LevelReader &reader);

    bool IsRing() const { return mSliceCount != 0; }
    u8 *GetMemory() const { return mMemory.mMapped + mOffset; }

    /// The contents of the new slice are undefined. Only while holding the render lock.
    [[nodiscard]] bool TakeNextSlice();

    VkBuffer mHandle = VK_NULL_HANDLE;
    u32 mOffset = 0; // of the current slice

private:
    void FreeDeviceParts() override;
    const char *GetKindName() const override { return "buffer"; }
    [[nodiscard]] bool CreateRing(u32 sliceCount);
    [[nodiscard]] bool CreateStatic(LevelReader &reader, u32 dataSize);
    [[nodiscard]] bool SetSize(u32 size, u32 bind);

    DeviceMemory mMemory;
    VkBufferUsageFlags mVulkanUsage = 0;
    u32 mSliceSize = 0;
    u32 mSliceCount = 0;
    u32 mSlice = 0;
    u64 *mSliceUses = nullptr; // the last frame that may read each slice
};

class VulkanTexture final : public Texture
{
public:
    ~VulkanTexture() override { FreeDeviceParts(); }
    [[nodiscard]] bool Create(const TextureDesc &desc, const PixelData *data, bool mutableFormat);
    [[nodiscard]] bool Create(const TextureDesc &desc, LevelReader &reader);

    VkImageAspectFlags GetAspects() const;

    VkImage mHandle = VK_NULL_HANDLE;
    const FormatInfo *mInfo = nullptr; // of the image itself
    u32 mTargetUses = 0;               // number of target slots in which it is bound; belongs to the context
    bool mMutable = false;

private:
    bool CreateImage(const TextureDesc &desc, bool mutableFormat);
    bool Upload(LevelReader &reader);
    void FreeDeviceParts() override;
    const char *GetKindName() const override { return "texture"; }
    DeviceMemory mMemory;
};

class VulkanView final : public TextureView
{
public:
    ~VulkanView() override { FreeDeviceParts(); }
    [[nodiscard]] bool Create(Texture *texture, const TextureViewDesc &desc);

    VulkanTexture *GetVulkanTexture() const { return static_cast<VulkanTexture *>(mTexture.Get()); }
    bool Fits(TextureShape shape) const { return mShapes & 1u << static_cast<u32>(shape); }
    bool Overlaps(const VulkanView &other) const;

    VkImageView mHandle = VK_NULL_HANDLE;
    VkFormat mFormat = VK_FORMAT_UNDEFINED;
    u32 mShapes = 0; // bit n: can be bound to a texture slot of shape n

private:
    void FreeDeviceParts() override;
    const char *GetKindName() const override { return "view"; }
};

/// Constant buffers of a stage that can be rewritten without a new descriptor set. Every device supports 8 for two
/// stages.
inline constexpr u32 kMaxDynamicConstants = 4;

/// For one stage.
inline constexpr u32 kMaxBindings = kMaxConstantSlots + kMaxTextureSlots + kMaxSamplerSlots + kMaxUnorderedSlots;

/// The registers that a shader uses, shared by all shaders with the same ones. Exists until the device stops.
struct SetLayout
{
    VkDescriptorType GetType(u32 index) const;

    VkDescriptorSetLayout mHandle;
    ShaderStage mStage;
    u32 mDynamicSlots; // bit n: constants at register n are dynamic
    u32 mBindingCount;
    ShaderBinding mBindings[kMaxBindings];
};

class VulkanShader final : public Shader
{
public:
    ~VulkanShader() override { FreeDeviceParts(); }
    [[nodiscard]] bool Create(const ShaderCode &code);

    const ShaderVariable *GetInputs() const { return mInputs; }
    u32 GetInputCount() const { return mHead->mInputCount; }
    const ShaderVariable *GetOutputs() const { return mInputs + mHead->mInputCount; }
    u32 GetOutputCount() const { return mHead->mOutputCount; }
    u32 GetWrittenTargets() const { return mHead->mTargets; }
    const u32 *GetSpirv() const { return mWords + mCount - mHead->mCodeWords; }
    u32 GetSpirvCount() const { return mHead->mCodeWords; }

    u32 mId = 0;   // unique, never reused
    u64 mHash = 0; // of its code
    const SetLayout *mSetLayout = nullptr;
    u32 mConstantSlots = 0; // bit n: reads register n
    u32 mTextureSlots = 0;
    u32 mSamplerSlots = 0;

private:
    void FreeDeviceParts() override;
    const char *GetKindName() const override { return "shader"; }
    [[nodiscard]] bool ReadTables();

    u32 *mWords = nullptr;
    u32 mCount = 0;
    const ShaderHead *mHead = nullptr;
    const ShaderVariable *mInputs = nullptr;
};

struct LayoutElement
{
    char mSemantic[sizeof(ShaderVariable::mSemantic)];
    bool mPerInstance;
    u32 mIndex;
    u32 mSlot;
    VkFormat mFormat;
    u32 mOffset;
};

class VulkanLayout final : public VertexLayout
{
public:
    ~VulkanLayout() override { FreeDeviceParts(); }
    [[nodiscard]] bool Create(const VertexElement *elements, u32 count);
    const LayoutElement *Find(const char *semantic, u32 index) const;

    static constexpr u32 kMaxElements = 16;
    u32 mId = 0;    // unique, never reused
    u64 mHash = 0;  // of its elements
    u32 mSlots = 0; // bit n: slot n has elements
    u32 mCount = 0;
    LayoutElement mElements[kMaxElements];

private:
    void FreeDeviceParts() override;
    const char *GetKindName() const override { return "vertex layout"; }
};

class VulkanBlendState final : public BlendState
{
public:
    [[nodiscard]] bool Create(const BlendDesc &desc)
    {
        mDesc = desc;
        return true;
    }

    BlendDesc mDesc;

private:
    void FreeDeviceParts() override {}
    const char *GetKindName() const override { return "blend state"; }
};

class VulkanSampler final : public Sampler
{
public:
    ~VulkanSampler() override { FreeDeviceParts(); }
    [[nodiscard]] bool Create(const SamplerDesc &desc);
    VkSampler mHandle = VK_NULL_HANDLE;

private:
    void FreeDeviceParts() override;
    const char *GetKindName() const override { return "sampler"; }
};

class VulkanQuery final : public EventQuery
{
public:
    [[nodiscard]] bool Create() { return true; }

    u64 mFrame = 0; // done when this frame is

private:
    void FreeDeviceParts() override {}
    const char *GetKindName() const override { return "query"; }
};

/// Converts a semantic to the form used for comparison: capitals, and the number at its end added to `index`. Returns
/// false if it is too long.
[[nodiscard]] bool NormaliseSemantic(const char *semantic, char (&outSemantic)[sizeof(ShaderVariable::mSemantic)],
                                     u32 &index);

/// Frees objects that no frame uses any more. Only while holding the render lock.
void CollectObjects();

/// Frees and prints all remaining objects, in use or not. Call before the device is destroyed.
void FreeAllObjects();

/// Frees a buffer as soon as the frame that is currently recorded is done. Thread-safe.
void RetireBuffer(VkBuffer buffer, const DeviceMemory &memory);

void FreeSetLayouts();
}
