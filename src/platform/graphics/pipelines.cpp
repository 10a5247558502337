/*
 * Finds the Vulkan pipeline for a key and creates it at its first use. Pipelines for draws and for
 * compute shaders share one hash table, whose chains own them until ForgetPipelines or
 * FreePipelines takes them out. For a draw, PipelineParts gathers the create info: it links the
 * shader stages, matches the vertex layout with the vertex shader's inputs and unpacks the blend
 * state from the key. Pipeline layouts are shared through sLayouts, and successful draws'
 * pipelines are passed on to the pipeline store. Failed creations stay in the table with a null
 * handle, so they aren't tried again at the next lookup.
 */
#include "platform/graphics/pipelines.h"

#include "platform/graphics/constant_branches.h"
#include "platform/graphics/device.h"
#include "platform/graphics/list.h"
#include "platform/graphics/objects.h"
#include "platform/graphics/pipeline_store.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct LayoutOfSets
{
    // Set layouts are told apart by their addresses, so they must stay in place while an entry
    // refers to them.
    const SetLayout *mVertex;
    const SetLayout *mPixel;
    VkPipelineLayout mHandle;
};

/// The input of vkCreateGraphicsPipelines. It points into itself.
struct PipelineParts
{
    // Call SetShaders, SetVertexInput, SetBlend and Create in this order, and stop when one of the
    // first two returns false. Create reads what the others have filled in.
    bool SetShaders(const VulkanShader &vertex, const VulkanShader *pixel);
    bool SetVertexInput(const VulkanShader &vertex, const VulkanLayout *layout);
    void SetBlend(const PipelineKey &key);
    VkPipeline Create(const PipelineKey &key, VkPipelineLayout layout);
    ~PipelineParts();

    // The shader modules in here are owned, and the destructor frees mStageCount of them. The
    // arrays start uninitialized; only entries below their counts may be read.
    VkPipelineShaderStageCreateInfo mStages[2];
    u32 mStageCount = 0;
    VkVertexInputAttributeDescription mAttributes[VulkanLayout::kMaxElements];
    u32 mAttributeCount = 0;
    VkVertexInputBindingDescription mSlots[kMaxVertexSlots];
    u32 mSlotCount = 0;
    VkPipelineColorBlendAttachmentState mBlend[kMaxTargets];
    VkFormat mTargetFormats[kMaxTargets];
    u32 mTargetCount = 0;
};
}

static constexpr u32 kBuckets = 1024;
// Each bucket is a chain linked by mNext, with the newest pipeline first.
static Pipeline *sBuckets[kBuckets];
static List<LayoutOfSets> sLayouts;
// Counts failed attempts too, and doesn't go down when pipelines are freed.
static u32 sCompiled;

// Works on the raw bytes, as do the comparisons with memcmp, so a key must have no padding and its
// size must be a multiple of 4.
static u32 HashKey(const PipelineKey &key)
{
    u32 words[sizeof(PipelineKey) / 4];
    std::memcpy(words, &key, sizeof(key));
    u32 hash = 0;
    for (const u32 word : words)
    {
        hash = (hash ^ word) * 0x9E3779B1u;
        // A multiplication carries changes only towards the higher bits, but the bucket comes from
        // the lowest 10. The shift brings the high bits down again.
        hash ^= hash >> 15;
    }
    return hash % kBuckets;
}

// Uses 4 bits for each factor, followed by the switches and the mask.
u32 PackBlend(const BlendTarget &target)
{
    // The factors have no effect when blending is off or nothing is written. Leaving them out
    // gives such states the same key, so no extra pipelines are compiled for them.
    if (!target.mOn || target.mMask == 0)
    {
        return static_cast<u32>(target.mMask) << 24;
    }
    // For example, factors 2 and 3 for colour, 1 and 0 for alpha, and a mask of 15 give
    // 0x0F010132. UnpackBlend turns this into SRC_ALPHA, ONE_MINUS_SRC_ALPHA, ONE and ZERO, added,
    // with all four channels written.
    return static_cast<u32>(target.mSource) | static_cast<u32>(target.mDest) << 4 |
           static_cast<u32>(target.mSourceAlpha) << 8 | static_cast<u32>(target.mDestAlpha) << 12 | 1u << 16 |
           (target.mMinimum ? 1u << 17 : 0) | static_cast<u32>(target.mMask) << 24;
}

static VkPipelineColorBlendAttachmentState UnpackBlend(u32 packed)
{
    // The position in this table is the 4-bit number that PackBlend stores, so the order must
    // follow the values of the factors there.
    static constexpr VkBlendFactor kFactors[] = {
        VK_BLEND_FACTOR_ZERO,
        VK_BLEND_FACTOR_ONE,
        VK_BLEND_FACTOR_SRC_ALPHA,
        VK_BLEND_FACTOR_ONE_MINUS_SRC_ALPHA,
        VK_BLEND_FACTOR_SRC_COLOR,
        VK_BLEND_FACTOR_ONE_MINUS_SRC_COLOR,
        VK_BLEND_FACTOR_DST_COLOR,
        VK_BLEND_FACTOR_ONE_MINUS_DST_COLOR,
        VK_BLEND_FACTOR_DST_ALPHA,
        VK_BLEND_FACTOR_ONE_MINUS_DST_ALPHA,
    };
    // The shift binds tighter than the &, so this tests bit 17. Vulkan ignores the factors for
    // MIN. One operation serves both colour and alpha.
    const VkBlendOp operation = packed & 1u << 17 ? VK_BLEND_OP_MIN : VK_BLEND_OP_ADD;
    return {packed >> 16 & 1,
            kFactors[packed & 15],
            kFactors[packed >> 4 & 15],
            operation,
            kFactors[packed >> 8 & 15],
            kFactors[packed >> 12 & 15],
            operation,
            packed >> 24};
}

static const ShaderVariable *FindVariable(const ShaderVariable *variables, u32 count, const ShaderVariable &wanted)
{
    for (u32 i = 0; i < count; ++i)
    {
        if (variables[i].mIndex == wanted.mIndex && std::strcmp(variables[i].mSemantic, wanted.mSemantic) == 0)
        {
            return &variables[i];
        }
    }
    return nullptr;
}

// SetShaders changes words of the code for one pairing of shaders, so it works on a copy and
// leaves the shader's own code as it is for other pipelines.
static void CopyCode(const VulkanShader &shader, List<u32> &outWords)
{
    outWords.Clear();
    std::memcpy(outWords.AddSpace(shader.GetSpirvCount()), shader.GetSpirv(), shader.GetSpirvCount() * sizeof(u32));
}

// May change the words on a software device. The module belongs to the caller; here that is
// PipelineParts, whose destructor frees it.
static VkPipelineShaderStageCreateInfo MakeStage(VkShaderStageFlagBits stage, List<u32> &words)
{
    if (gVulkan.mIsSoftware)
    {
        HideConstantBranches(words, stage == VK_SHADER_STAGE_FRAGMENT_BIT);
    }
    const VkShaderModuleCreateInfo info = {.sType = VK_STRUCTURE_TYPE_SHADER_MODULE_CREATE_INFO,
                                           .codeSize = words.GetCount() * sizeof(u32),
                                           .pCode = words.begin()};
    VkShaderModule module = VK_NULL_HANDLE;
    vkCreateShaderModule(gVulkan.mDevice, &info, nullptr, &module);
    return {.sType = VK_STRUCTURE_TYPE_PIPELINE_SHADER_STAGE_CREATE_INFO,
            .stage = stage,
            .module = module,
            .pName = "main"};
}

/// Stages are linked by the names of their semantics: the pixel shader's inputs get the locations of the outputs.
bool PipelineParts::SetShaders(const VulkanShader &vertex, const VulkanShader *pixel)
{
    List<u32> words;
    CopyCode(vertex, words);
    // The count goes up together with the module's creation, so the destructor frees it even if
    // the pixel shader is turned down below.
    mStages[mStageCount++] = MakeStage(VK_SHADER_STAGE_VERTEX_BIT, words);
    if (!pixel)
    {
        return true;
    }
    // Replaces the vertex shader's words, which MakeStage has already passed to Vulkan.
    CopyCode(*pixel, words);
    for (u32 i = 0; i < pixel->GetInputCount(); ++i)
    {
        const ShaderVariable &input = pixel->GetInputs()[i];
        const ShaderVariable *output = FindVariable(vertex.GetOutputs(), vertex.GetOutputCount(), input);
        // The reverse is allowed: outputs that the pixel shader doesn't read are left alone.
        if (!output)
        {
            ReportMisuse(
                "a pixel shader reads %s%u, which the vertex shader doesn't write", input.mSemantic, input.mIndex);
            return false;
        }
        // mLocationWord is the place in the SPIR-V where the input's location stands. If the
        // vertex shader writes TEXCOORD0 to location 2, the pixel shader's TEXCOORD0 becomes 2,
        // whatever it was. This has to happen before MakeStage creates the module.
        words[input.mLocationWord] = output->mLocation;
    }
    mStages[mStageCount++] = MakeStage(VK_SHADER_STAGE_FRAGMENT_BIT, words);
    return true;
}

bool PipelineParts::SetVertexInput(const VulkanShader &vertex, const VulkanLayout *layout)
{
    u32 slots = 0;
    for (u32 i = 0; i < vertex.GetInputCount(); ++i)
    {
        const ShaderVariable &input = vertex.GetInputs()[i];
        // An input such as a matrix can span several locations, each fed by an element of its own.
        // With 4 locations from location 3 and index 0, it takes the elements with indices 0 to 3
        // at locations 3 to 6.
        for (u32 part = 0; part < input.mLocations; ++part)
        {
            // A null layout is fine for a vertex shader without inputs, because then this loop
            // never runs.
            const LayoutElement *element = layout ? layout->Find(input.mSemantic, input.mIndex + part) : nullptr;
            // Also stops before mAttributes overflows, with the same message.
            if (!element || mAttributeCount == VulkanLayout::kMaxElements)
            {
                ReportMisuse(
                    "a vertex shader reads %s%u, which the vertex layout lacks", input.mSemantic, input.mIndex + part);
                return false;
            }
            mAttributes[mAttributeCount++] = {
                input.mLocation + part, element->mSlot, element->mFormat, element->mOffset};
            // Several elements can share a vertex buffer, but Vulkan wants one binding description
            // for each slot. The bits in slots remember which ones have theirs, and the first
            // element found decides whether the slot advances per instance.
            if (!(slots & 1u << element->mSlot))
            {
                slots |= 1u << element->mSlot;
                // The stride is 0 here because it is a dynamic state, set while recording.
                mSlots[mSlotCount++] = {element->mSlot,
                                        0,
                                        element->mPerInstance ? VK_VERTEX_INPUT_RATE_INSTANCE
                                                              : VK_VERTEX_INPUT_RATE_VERTEX};
            }
        }
    }
    return true;
}

void PipelineParts::SetBlend(const PipelineKey &key)
{
    for (u32 i = 0; i < kMaxTargets; ++i)
    {
        mTargetFormats[i] = static_cast<VkFormat>(key.mTargetFormats[i]);
        mBlend[i] = UnpackBlend(key.mBlend[i]);
        // Targets are counted up to the last one with a format, so gaps keep their place as
        // VK_FORMAT_UNDEFINED. Formats in places 0 and 2 give a count of 3, the same way
        // EnterTargets counts the attachments of a pass.
        mTargetCount = key.mTargetFormats[i] ? i + 1 : mTargetCount;
    }
}

VkPipeline PipelineParts::Create(const PipelineKey &key, VkPipelineLayout layout)
{
    // What is listed here is set on the command buffer instead of being part of the pipeline, so
    // draws that differ only in these states can share one.
    static constexpr VkDynamicState kDynamicStates[] = {
        VK_DYNAMIC_STATE_VIEWPORT,
        VK_DYNAMIC_STATE_SCISSOR,
        VK_DYNAMIC_STATE_CULL_MODE,
        VK_DYNAMIC_STATE_FRONT_FACE,
        VK_DYNAMIC_STATE_PRIMITIVE_TOPOLOGY,
        VK_DYNAMIC_STATE_DEPTH_TEST_ENABLE,
        VK_DYNAMIC_STATE_DEPTH_WRITE_ENABLE,
        VK_DYNAMIC_STATE_DEPTH_COMPARE_OP,
        VK_DYNAMIC_STATE_DEPTH_BIAS_ENABLE,
        VK_DYNAMIC_STATE_DEPTH_BIAS,
        VK_DYNAMIC_STATE_STENCIL_TEST_ENABLE,
        VK_DYNAMIC_STATE_STENCIL_OP,
        VK_DYNAMIC_STATE_STENCIL_COMPARE_MASK,
        VK_DYNAMIC_STATE_STENCIL_WRITE_MASK,
        VK_DYNAMIC_STATE_STENCIL_REFERENCE,
        VK_DYNAMIC_STATE_VERTEX_INPUT_BINDING_STRIDE, // last: it may only stand here with vertex buffers
    };
    const VkPipelineDynamicStateCreateInfo dynamic = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_DYNAMIC_STATE_CREATE_INFO,
        .dynamicStateCount = static_cast<u32>(sizeof(kDynamicStates) / 4 - (mSlotCount == 0 ? 1 : 0)),
        .pDynamicStates = kDynamicStates};
    const VkPipelineVertexInputStateCreateInfo input = {.sType =
                                                            VK_STRUCTURE_TYPE_PIPELINE_VERTEX_INPUT_STATE_CREATE_INFO,
                                                        .vertexBindingDescriptionCount = mSlotCount,
                                                        .pVertexBindingDescriptions = mSlots,
                                                        .vertexAttributeDescriptionCount = mAttributeCount,
                                                        .pVertexAttributeDescriptions = mAttributes};
    // With a dynamic topology, this one only fixes the class. A pipeline made for a triangle list
    // can also draw strips, but not lines.
    const VkPipelineInputAssemblyStateCreateInfo assembly = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_INPUT_ASSEMBLY_STATE_CREATE_INFO,
        .topology = static_cast<VkPrimitiveTopology>(key.mTopologyClass)};
    // The viewport and the scissor rectangle themselves are dynamic, but their number still has to
    // be given.
    const VkPipelineViewportStateCreateInfo viewport = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_VIEWPORT_STATE_CREATE_INFO, .viewportCount = 1, .scissorCount = 1};
    const VkPipelineRasterizationStateCreateInfo raster = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_RASTERIZATION_STATE_CREATE_INFO,
        .polygonMode = key.mWireframe ? VK_POLYGON_MODE_LINE : VK_POLYGON_MODE_FILL,
        .lineWidth = 1};
    const VkPipelineMultisampleStateCreateInfo samples = {.sType =
                                                              VK_STRUCTURE_TYPE_PIPELINE_MULTISAMPLE_STATE_CREATE_INFO,
                                                          .rasterizationSamples = VK_SAMPLE_COUNT_1_BIT};
    // Leaves the rest at 0, since the tests, the comparisons and the stencil values are dynamic.
    const VkPipelineDepthStencilStateCreateInfo depth = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_DEPTH_STENCIL_STATE_CREATE_INFO};
    const VkPipelineColorBlendStateCreateInfo blend = {.sType =
                                                           VK_STRUCTURE_TYPE_PIPELINE_COLOR_BLEND_STATE_CREATE_INFO,
                                                       .attachmentCount = mTargetCount,
                                                       .pAttachments = mBlend};
    const auto depthFormat = static_cast<VkFormat>(key.mDepthFormat);
    // Stands in for a render pass object, as passes begin with vkCmdBeginRendering. The formats
    // must agree with the attachments of the pass in which the pipeline is used.
    const VkPipelineRenderingCreateInfo rendering = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_RENDERING_CREATE_INFO,
        .colorAttachmentCount = mTargetCount,
        .pColorAttachmentFormats = mTargetFormats,
        .depthAttachmentFormat = depthFormat,
        .stencilAttachmentFormat = depthFormat == kDepthStencilFormat ? depthFormat : VK_FORMAT_UNDEFINED};
    const VkGraphicsPipelineCreateInfo info = {.sType = VK_STRUCTURE_TYPE_GRAPHICS_PIPELINE_CREATE_INFO,
                                               .pNext = &rendering,
                                               .stageCount = mStageCount,
                                               .pStages = mStages,
                                               .pVertexInputState = &input,
                                               .pInputAssemblyState = &assembly,
                                               .pViewportState = &viewport,
                                               .pRasterizationState = &raster,
                                               .pMultisampleState = &samples,
                                               .pDepthStencilState = &depth,
                                               .pColorBlendState = &blend,
                                               .pDynamicState = &dynamic,
                                               .layout = layout};
    VkPipeline pipeline = VK_NULL_HANDLE;
    return Succeeded(vkCreateGraphicsPipelines(gVulkan.mDevice, GetPipelineCache(), 1, &info, nullptr, &pipeline),
                     "creating a pipeline")
               ? pipeline
               : VK_NULL_HANDLE;
}

// Vulkan needs the modules only while the pipeline is being created, so they can go whether or not
// that succeeded.
PipelineParts::~PipelineParts()
{
    for (u32 i = 0; i < mStageCount; ++i)
    {
        vkDestroyShaderModule(gVulkan.mDevice, mStages[i].module, nullptr);
    }
}

/// Compute shaders have one set, like draws without a pixel shader.
static VkPipelineLayout FindLayout(const SetLayout *vertex, const SetLayout *pixel)
{
    for (const LayoutOfSets &layout : sLayouts)
    {
        if (layout.mVertex == vertex && layout.mPixel == pixel)
        {
            return layout.mHandle;
        }
    }
    // The vertex set is number 0 and the pixel set number 1. The vertex layout must not be null.
    const VkDescriptorSetLayout sets[] = {vertex->mHandle, pixel ? pixel->mHandle : VK_NULL_HANDLE};
    const VkPipelineLayoutCreateInfo info = {
        .sType = VK_STRUCTURE_TYPE_PIPELINE_LAYOUT_CREATE_INFO, .setLayoutCount = pixel ? 2u : 1u, .pSetLayouts = sets};
    VkPipelineLayout handle = VK_NULL_HANDLE;
    Succeeded(vkCreatePipelineLayout(gVulkan.mDevice, &info, nullptr, &handle), "creating a pipeline layout");
    sLayouts.Add({vertex, pixel, handle});
    return handle;
}

const Pipeline *FindPipeline(const PipelineKey &key, const VulkanShader &vertex, const VulkanShader *pixel,
                             const VulkanLayout *layout)
{
    // A reference to the head of the chain, so that the assignment at the end puts the new
    // pipeline in front.
    Pipeline *&bucket = sBuckets[HashKey(key)];
    for (const Pipeline *pipeline = bucket; pipeline; pipeline = pipeline->mNext)
    {
        if (std::memcmp(&pipeline->mKey, &key, sizeof(key)) == 0)
        {
            return pipeline;
        }
    }
    PipelineParts parts;
    const VkPipelineLayout setLayout = FindLayout(vertex.mSetLayout, pixel ? pixel->mSetLayout : nullptr);
    VkPipeline handle = VK_NULL_HANDLE;
    // If either step fails, the handle stays null and Create isn't reached with half-filled parts.
    if (parts.SetShaders(vertex, pixel) && parts.SetVertexInput(vertex, layout))
    {
        parts.SetBlend(key);
        handle = parts.Create(key, setLayout);
    }
    if (handle)
    {
        // Only pipelines that could be created are worth repeating in the next run.
        RememberPipeline(key, vertex, pixel, layout);
    }
    ++sCompiled;
    u32 vertexSlots = 0;
    for (u32 i = 0; i < parts.mSlotCount; ++i)
    {
        // One more than the highest slot, not the number of slots: with slots 0 and 3 in use it is
        // 4.
        vertexSlots = std::max(vertexSlots, parts.mSlots[i].binding + 1);
    }
    // Added even with a null handle. Otherwise a faulty pair of shaders would be compiled and
    // reported again at each draw, so callers must check the handle before binding.
    return bucket = new Pipeline{key, handle, setLayout, vertexSlots, bucket};
}

const Pipeline *FindComputePipeline(const VulkanShader &shader)
{
    // The compute shader's id takes the vertex shader's place and the rest of the key keeps its
    // defaults. Sharing the table relies on ids that differ between shaders of all stages.
    const PipelineKey key = {.mVertexShader = shader.mId};
    Pipeline *&bucket = sBuckets[HashKey(key)];
    for (const Pipeline *pipeline = bucket; pipeline; pipeline = pipeline->mNext)
    {
        if (std::memcmp(&pipeline->mKey, &key, sizeof(key)) == 0)
        {
            return pipeline;
        }
    }
    const VkPipelineLayout layout = FindLayout(shader.mSetLayout, nullptr);
    // Nothing is linked or patched here, so the shader's own words are used without a copy.
    const VkShaderModuleCreateInfo code = {.sType = VK_STRUCTURE_TYPE_SHADER_MODULE_CREATE_INFO,
                                           .codeSize = shader.GetSpirvCount() * sizeof(u32),
                                           .pCode = shader.GetSpirv()};
    VkShaderModule module = VK_NULL_HANDLE;
    vkCreateShaderModule(gVulkan.mDevice, &code, nullptr, &module);
    const VkComputePipelineCreateInfo info = {.sType = VK_STRUCTURE_TYPE_COMPUTE_PIPELINE_CREATE_INFO,
                                              .stage = {.sType = VK_STRUCTURE_TYPE_PIPELINE_SHADER_STAGE_CREATE_INFO,
                                                        .stage = VK_SHADER_STAGE_COMPUTE_BIT,
                                                        .module = module,
                                                        .pName = "main"},
                                              .layout = layout};
    VkPipeline handle = VK_NULL_HANDLE;
    if (!Succeeded(vkCreateComputePipelines(gVulkan.mDevice, GetPipelineCache(), 1, &info, nullptr, &handle),
                   "creating a compute pipeline"))
    {
        handle = VK_NULL_HANDLE;
    }
    vkDestroyShaderModule(gVulkan.mDevice, module, nullptr);
    ++sCompiled;
    // Unlike draws, this isn't passed to RememberPipeline, so PreparePipelines doesn't create
    // compute pipelines. They still go through the driver's cache.
    return bucket = new Pipeline{key, handle, layout, 0, bucket};
}

u32 GetCompiledPipelineCount()
{
    return sCompiled;
}

template <class Condition>
static void FreeWhere(Condition &&condition)
{
    for (Pipeline *&bucket : sBuckets)
    {
        // link points at the pointer that leads to the current pipeline, be it the bucket or the
        // mNext of the one before. Removing the head thus needs no case of its own, and after a
        // removal link stays where it is to look at the successor.
        for (Pipeline **link = &bucket; *link;)
        {
            Pipeline *pipeline = *link;
            if (!condition(pipeline->mKey))
            {
                link = &pipeline->mNext;
                continue;
            }
            *link = pipeline->mNext;
            // Vulkan ignores a null handle, which failed pipelines have. For the others, the GPU
            // must have finished the work that uses them.
            vkDestroyPipeline(gVulkan.mDevice, pipeline->mHandle, nullptr);
            delete pipeline;
        }
    }
}

// The id may be that of a shader or a vertex layout, so the two kinds must not share ids. Pointers
// returned earlier for these pipelines become invalid. Their recipes stay in the store and are
// still written.
void ForgetPipelines(u32 id)
{
    FreeWhere([id](const PipelineKey &key)
              { return key.mVertexShader == id || key.mPixelShader == id || key.mLayout == id; });
}

// Needs the device to exist still. WritePipelines has to come before it, because the recipes and
// the driver's cache go as well.
void FreePipelines()
{
    FreeWhere([](const PipelineKey &) { return true; });
    for (const LayoutOfSets &layout : sLayouts)
    {
        vkDestroyPipelineLayout(gVulkan.mDevice, layout.mHandle, nullptr);
    }
    sLayouts.Clear();
    FreePipelineStore();
}
}
