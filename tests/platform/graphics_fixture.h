#pragma once

#include "platform/graphics/graphics.h"
#include "tests/platform/picture.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

namespace Kovra
{
// The thread sanitizer finds a race inside the validation layer.
#ifdef __SANITIZE_THREAD__
inline constexpr bool kValidation = false;
#else
inline constexpr bool kValidation = true;
#endif

/// A device for each test. Messages of the validation layer and leaked objects fail the test.
class GraphicsTest : public testing::Test
{
protected:
    void SetUp() override
    {
        setenv("LP_NUM_THREADS", "2", 1); // for the software driver; others use this machine, too
        ASSERT_TRUE(GraphicsDevice::Start(kValidation)) << GraphicsDevice::GetFailure();
    }

    void TearDown() override
    {
        mHeld.clear();
        GraphicsDevice::Stop();
        EXPECT_EQ(GraphicsDevice::GetLiveObjectCount(), 0u);
        EXPECT_EQ(GraphicsDevice::GetMessageCount(), 0u);
    }

    /// Keeps an object until the test ends.
    template <class T>
    T *Hold(const Ref<T> &object)
    {
        EXPECT_TRUE(object);
        mHeld.push_back(object.Get());
        return object;
    }

    /// Creates a texture that can be drawn to and read.
    TextureView *MakeTarget(u32 width, u32 height, PixelFormat format = PixelFormat::RGBA8Unorm)
    {
        Texture *texture = Hold(GraphicsDevice::CreateTexture(
            {.mWidth = width, .mHeight = height, .mFormat = format, .mBind = kBindTexture | kBindTarget}));
        return Hold(GraphicsDevice::CreateView(texture, {.mUse = kBindTarget}));
    }

    TextureView *MakeTexture(u32 width, u32 height, const void *pixels, PixelFormat format = PixelFormat::RGBA8Unorm,
                             u32 texelSize = 4)
    {
        const PixelData data = {.mData = pixels, .mRowPitch = width * texelSize};
        Texture *texture =
            Hold(GraphicsDevice::CreateTexture({.mWidth = width, .mHeight = height, .mFormat = format}, &data));
        return Hold(GraphicsDevice::CreateView(texture));
    }

    GraphicsBuffer *MakeConstants(u32 size)
    {
        return Hold(GraphicsDevice::CreateBuffer(size, kBindConstant, BufferUsage::Dynamic));
    }

    Shader *MakeShader(const ShaderCode &code) { return Hold(GraphicsDevice::CreateShader(code)); }

private:
    std::vector<Ref<GraphicsObject>> mHeld;
};
}
