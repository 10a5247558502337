/*
 * Creates the device's objects and hands them out as references to their public types, while the
 * objects themselves are the Vulkan classes. The functions pass their arguments on to Make, which
 * allocates the object and lets its Create do the work. CompileShader first turns HLSL into code
 * and then goes the same way through CreateShader. Callers get null on failure.
 */
#include "platform/graphics/device.h"
#include "platform/graphics/objects.h"
#include "platform/graphics/shader_compiler.h"
#include "platform/graphics/texture_reading.h"

#include <cstdio>

namespace Kovra
{
// Adopt takes over the reference that the new object starts with. If Create fails, that reference
// ends here and the object is deleted, so destructors must cope with an object that is only partly
// created.
template <class Public, class Object, class... Arguments>
static Ref<Public> Make(Arguments &&...arguments)
{
    if (!gVulkan.mDevice)
    {
        return nullptr;
    }
    const Ref<Object> object = Ref<Object>::Adopt(new Object);
    return object->Create(arguments...) ? Ref<Public>(object) : nullptr;
}

Ref<GraphicsBuffer> GraphicsDevice::CreateBuffer(u32 size, u32 bind, BufferUsage usage, const void *data, u32 writes)
{
    return Make<GraphicsBuffer, VulkanBuffer>(size, bind, usage, data, writes);
}

Ref<GraphicsBuffer> GraphicsDevice::CreateBuffer(u32 size, u32 bind, LevelReader &reader)
{
    return Make<GraphicsBuffer, VulkanBuffer>(size, bind, reader);
}

Ref<Texture> GraphicsDevice::CreateTexture(const TextureDesc &desc, const PixelData *data)
{
    return Make<Texture, VulkanTexture>(desc, data, false);
}

Ref<Texture> GraphicsDevice::CreateTexture(const TextureDesc &desc, LevelReader &reader)
{
    return Make<Texture, VulkanTexture>(desc, reader);
}

Ref<TextureView> GraphicsDevice::CreateView(Texture *texture, const TextureViewDesc &desc)
{
    // Checked here because Make passes its arguments on without looking at them.
    return texture ? Make<TextureView, VulkanView>(texture, desc) : nullptr;
}

Ref<Shader> GraphicsDevice::CreateShader(const ShaderCode &code)
{
    return Make<Shader, VulkanShader>(code);
}

Ref<Shader> GraphicsDevice::CompileShader(ShaderStage stage, const char *text)
{
    CompiledHlsl result;
    if (!CompileHlsl({.mStage = stage, .mText = text}, result))
    {
        // Prints the whole text too, so that the lines named in the messages can be looked up.
        std::fprintf(stderr, "Graphics: a shader doesn't compile:\n%s\n%s\n", result.GetMessages(), text);
        return nullptr;
    }
    return CreateShader(result.GetCode());
}

Ref<VertexLayout> GraphicsDevice::CreateLayout(const VertexElement *elements, u32 count)
{
    return Make<VertexLayout, VulkanLayout>(elements, count);
}

Ref<BlendState> GraphicsDevice::CreateBlendState(const BlendDesc &desc)
{
    return Make<BlendState, VulkanBlendState>(desc);
}

Ref<Sampler> GraphicsDevice::CreateSampler(const SamplerDesc &desc)
{
    return Make<Sampler, VulkanSampler>(desc);
}

Ref<EventQuery> GraphicsDevice::CreateQuery()
{
    return Make<EventQuery, VulkanQuery>();
}
}
