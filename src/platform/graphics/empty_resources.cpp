/*
 * Builds one constant and vertex buffer, one sampler and a 1x1x1 texture view for each
 * TextureShape, to be bound where a slot is empty. Create turns each enum value into a description
 * with DescribeTexture and stores the view at that value's index. Release drops all references,
 * after which Create can run again.
 */
#include "platform/graphics/empty_resources.h"

namespace Kovra
{
// As large as any constant buffer of ours.
static constexpr u32 kBufferSize = 16384;

static TextureDesc DescribeTexture(TextureShape shape)
{
    const u32 index = static_cast<u32>(shape);
    const bool isDepth = shape >= TextureShape::DepthPlane;
    const bool isUint = !isDepth && shape >= TextureShape::UintLine;
    // The uint shapes must repeat the order of the plain ones, with Line at 0: subtracting
    // UintLine then gives the matching plain shape. Depth shapes must come last, and are compared
    // by their own names below.
    const auto plain = isUint ? static_cast<TextureShape>(index - static_cast<u32>(TextureShape::UintLine)) : shape;
    TextureDesc desc;
    desc.mFormat = isDepth ? PixelFormat::D32Float : isUint ? PixelFormat::RGBA8Uint : PixelFormat::RGBA8Unorm;
    desc.mBind = isDepth ? kBindTexture | kBindDepth : kBindTexture;
    desc.mDimension = plain == TextureShape::Line ? 1 : plain == TextureShape::Volume ? 3 : 2;
    desc.mCube = plain == TextureShape::Cube || plain == TextureShape::DepthCube;
    const bool isArray = plain == TextureShape::PlaneArray || plain == TextureShape::DepthPlaneArray;
    desc.mLayers = desc.mCube ? 6 : isArray ? 2 : 1;
    return desc;
}

bool EmptyResources::Create()
{
    mBuffer = Ref<VulkanBuffer>::Adopt(new VulkanBuffer);
    mSampler = Ref<VulkanSampler>::Adopt(new VulkanSampler);
    if (!mBuffer->Create(kBufferSize, kBindConstant | kBindVertex, BufferUsage::Immutable, nullptr) ||
        !mSampler->Create({}))
    {
        // What was created so far stays in the members until Release or the destructor.
        return false;
    }
    for (u32 shape = 0; shape < static_cast<u32>(TextureShape::Count); ++shape)
    {
        const Ref<VulkanTexture> texture = Ref<VulkanTexture>::Adopt(new VulkanTexture);
        mTextures[shape] = Ref<VulkanView>::Adopt(new VulkanView);
        if (!texture->Create(DescribeTexture(static_cast<TextureShape>(shape)), nullptr, false) ||
            !mTextures[shape]->Create(texture, {}))
        {
            return false;
        }
    }
    return true;
}

void EmptyResources::Release()
{
    *this = {};
}
}
