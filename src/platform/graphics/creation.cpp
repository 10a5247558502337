#include "platform/graphics/device.h"
#include "platform/graphics/objects.h"
#include "platform/graphics/shader_compiler.h"

#include <cstdio>

namespace Kovra
{
/// Hands out a finished object, and gives back a failed one.
template <class T>
static T *FinishCreation(T *object, bool created)
{
    if (created)
    {
        return object;
    }
    object->Release();
    return nullptr;
}

GraphicsBuffer *GraphicsDevice::CreateBuffer(u32 size, u32 bind, BufferUsage usage, const void *data)
{
    auto *buffer = gVulkan.mDevice ? new VulkanBuffer : nullptr;
    return buffer ? FinishCreation(buffer, buffer->Create(size, bind, usage, data)) : nullptr;
}

Texture *GraphicsDevice::CreateTexture(const TextureDesc &desc, const PixelData *data)
{
    auto *texture = gVulkan.mDevice ? new VulkanTexture : nullptr;
    return texture ? FinishCreation(texture, texture->Create(desc, data)) : nullptr;
}

TextureView *GraphicsDevice::CreateView(Texture *texture, const TextureViewDesc &desc)
{
    auto *view = gVulkan.mDevice && texture ? new VulkanView : nullptr;
    return view ? FinishCreation(view, view->Create(texture, desc)) : nullptr;
}

Shader *GraphicsDevice::CreateShader(const ShaderCode &code)
{
    auto *shader = gVulkan.mDevice ? new VulkanShader : nullptr;
    return shader ? FinishCreation(shader, shader->Create(code)) : nullptr;
}

Shader *GraphicsDevice::CompileShader(ShaderStage stage, const char *text)
{
    CompiledHlsl result;
    if (!CompileHlsl({.mStage = stage, .mText = text}, result))
    {
        std::fprintf(stderr, "Graphics: a shader doesn't compile:\n%s\n%s\n", result.GetMessages(), text);
        return nullptr;
    }
    return CreateShader(result.GetCode());
}

VertexLayout *GraphicsDevice::CreateLayout(const VertexElement *elements, u32 count)
{
    auto *layout = gVulkan.mDevice ? new VulkanLayout : nullptr;
    return layout ? FinishCreation(layout, layout->Create(elements, count)) : nullptr;
}

BlendState *GraphicsDevice::CreateBlendState(const BlendDesc &desc)
{
    return gVulkan.mDevice ? new VulkanBlendState(desc) : nullptr;
}

Sampler *GraphicsDevice::CreateSampler(const SamplerDesc &desc)
{
    auto *sampler = gVulkan.mDevice ? new VulkanSampler : nullptr;
    return sampler ? FinishCreation(sampler, sampler->Create(desc)) : nullptr;
}

EventQuery *GraphicsDevice::CreateQuery()
{
    return gVulkan.mDevice ? new VulkanQuery : nullptr;
}
}
