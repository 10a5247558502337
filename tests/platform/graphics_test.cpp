#include "platform/graphics/graphics.h"
#include "shaders/tests.h"
#include "tests/platform/picture.h"

#include <gtest/gtest.h>

#include <cstdlib>

// The software driver keeps memory that the leak checker would report.
extern "C" __attribute__((weak)) const char *__asan_default_options()
{
    return "detect_leaks=0";
}

namespace Kovra
{
namespace
{
class Graphics : public testing::Test
{
protected:
    void SetUp() override
    {
        setenv("LP_NUM_THREADS", "2", 1);
        ASSERT_TRUE(GraphicsDevice::Start(true)) << GraphicsDevice::GetFailure();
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
    T *Hold(T *object)
    {
        EXPECT_NE(object, nullptr);
        mHeld.push_back(object);
        return object;
    }

    TextureView *MakeTarget(u32 width, u32 height, PixelFormat format = PixelFormat::RGBA8Unorm)
    {
        Texture *texture = Hold(GraphicsDevice::CreateTexture(
            {.mWidth = width, .mHeight = height, .mFormat = format, .mBind = kBindTexture | kBindTarget}));
        return Hold(GraphicsDevice::CreateView(texture, {.mUse = kBindTarget}));
    }

private:
    std::vector<Ref<GraphicsObject>> mHeld;
};

struct ColourVertex
{
    f32 mX, mY;
    u32 mColour; // 0xAABBGGRR
};
}

TEST_F(Graphics, ClearsAndDrawsATriangle)
{
    static constexpr VertexElement kElements[] = {{"Position", 0, PixelFormat::RG32Float},
                                                  {"Colour", 0, PixelFormat::RGBA8Unorm}};
    static constexpr ColourVertex kVertices[] = {{-1, 1, 0xFF0000FF}, {1, 1, 0xFF00FF00}, {-1, -1, 0xFFFF0000}};
    TextureView *target = MakeTarget(64, 64);
    gContext->SetTarget(target);
    gContext->SetViewport({.mWidth = 64, .mHeight = 64});
    gContext->ClearTarget(target, {0, 0, 1, 1});
    gContext->SetLayout(Hold(GraphicsDevice::CreateLayout(kElements, 2)), Topology::Triangles);
    gContext->SetVertexBuffer(
        0,
        Hold(GraphicsDevice::CreateBuffer(sizeof(kVertices), kBindVertex, BufferUsage::Immutable, kVertices)),
        sizeof(ColourVertex));
    gContext->SetShader(ShaderStage::Vertex, Hold(GraphicsDevice::CreateShader(Shaders::TriangleVertex)));
    gContext->SetShader(ShaderStage::Pixel, Hold(GraphicsDevice::CreateShader(Shaders::TrianglePixel)));
    gContext->Draw(3);

    const Picture picture = ReadPicture(target->GetTexture());
    ShowPicture(picture, "triangle");
    EXPECT_EQ(picture.At(63, 63), 0x0000FFFFu);            // cleared
    EXPECT_GT(picture.At(1, 1), 0xF0000000u);              // red above left
    EXPECT_EQ(picture.At(61, 0) & 0x00F00000u, 0xF00000u); // green above right
}
}
