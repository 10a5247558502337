#include "shaders/tests.h"
#include "tests/platform/graphics_fixture.h"

// The software driver keeps memory that the leak checker would report.
extern "C" __attribute__((weak)) const char *__asan_default_options()
{
    return "detect_leaks=0";
}

namespace Kovra
{
namespace
{
using Graphics = GraphicsTest;

struct ColourVertex
{
    f32 mX, mY;
    u32 mColour; // 0xAABBGGRR
};

struct TestConstants
{
    f32 mColour[4];
    f32 mPlace[4];
};

constexpr f32 kRed[4] = {1, 0, 0, 1};
constexpr f32 kGreen[4] = {0, 1, 0, 1};
constexpr f32 kBlue[4] = {0, 0, 1, 1};

/// Draws cells of 16 pixels, side by side, in the colour of the constants.
class Cells
{
public:
    Cells(GraphicsBuffer *constants, u32 count) : mConstants(constants), mCount(count) {}

    void Draw(u32 cell, const f32 (&colour)[4])
    {
        TestConstants values;
        std::copy(colour, colour + 4, values.mColour);
        const f32 width = 2.0f / static_cast<f32>(mCount);
        const f32 place[] = {width, -2, -1 + width * static_cast<f32>(cell), 1};
        std::copy(place, place + 4, values.mPlace);
        gContext->Update(mConstants, &values, sizeof(values));
        gContext->Draw(4);
    }

private:
    GraphicsBuffer *mConstants;
    u32 mCount;
};
}

TEST_F(Graphics, ClearsAndDrawsATriangle)
{
    static constexpr VertexElement kElements[] = {{"SV_Position", 0, PixelFormat::RG32Float},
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
    gContext->SetShader(ShaderStage::Vertex, MakeShader(Shaders::TriangleVertex));
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::TrianglePixel));
    gContext->Draw(3);

    const Picture picture = ReadPicture(target->GetTexture());
    ShowPicture(picture, "triangle");
    EXPECT_EQ(picture.At(63, 63), 0x0000FFFFu);            // cleared
    EXPECT_GT(picture.At(1, 1), 0xF0000000u);              // red above left
    EXPECT_EQ(picture.At(61, 0) & 0x00F00000u, 0xF00000u); // green above right
}

// One picture for what callers take for granted: every cell would have another colour if the layer forgot one of them.
TEST_F(Graphics, LooseStateDrawsAsCallersExpect)
{
    constexpr u32 kCells = 8;
    constexpr u32 kWidth = kCells * 16;
    TextureView *targets[] = {MakeTarget(kWidth, 16), MakeTarget(kWidth, 16), MakeTarget(kWidth, 16)};
    Texture *depthTexture = Hold(GraphicsDevice::CreateTexture(
        {.mWidth = kWidth, .mHeight = 16, .mFormat = PixelFormat::D24S8Typeless, .mBind = kBindTexture | kBindDepth}));
    TextureView *depth = Hold(GraphicsDevice::CreateView(depthTexture, {.mUse = kBindDepth}));
    TextureView *stencilOnly =
        Hold(GraphicsDevice::CreateView(depthTexture, {.mUse = kBindDepth, .mReadOnlyDepth = true}));
    TextureView *depthAsTexture = Hold(GraphicsDevice::CreateView(depthTexture, {.mFormat = PixelFormat::D24Read}));
    GraphicsBuffer *constants = MakeConstants(sizeof(TestConstants));
    Cells cells(constants, kCells);

    gContext->SetTargets(targets, 3, depth);
    gContext->ClearTarget(targets[0], {0, 0, 0, 0});
    gContext->ClearTarget(targets[1], {0, 1, 1, 1});
    gContext->ClearTarget(targets[2], {1, 0, 1, 1});
    gContext->ClearDepth(depth, 1, 0);
    gContext->SetViewport({.mWidth = kWidth, .mHeight = 16});
    gContext->SetLayout(nullptr, Topology::TriangleStrip);
    gContext->SetShader(ShaderStage::Vertex, MakeShader(Shaders::PlacedVertex));
    gContext->SetConstants(ShaderStage::Vertex, 1, constants);
    gContext->SetConstants(ShaderStage::Pixel, 1, constants);

    // Each draw sees the constants of its moment, and the shader writes one of the three targets.
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::ColourPixel));
    cells.Draw(0, kRed);
    cells.Draw(1, kGreen);

    // Without a pixel shader only depth is written.
    gContext->SetShader(ShaderStage::Pixel, nullptr);
    cells.Draw(2, kRed);
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::ColourPixel));
    gContext->SetDepth({.mCompare = CompareTest::Greater});
    cells.Draw(2, kRed); // equal
    gContext->SetDepth({.mWrite = false, .mCompare = CompareTest::Equal});
    cells.Draw(2, kBlue);

    // An empty slot reads as zero, and so does a texture that is a target at the same time.
    TextureView *ownTexture = Hold(GraphicsDevice::CreateView(targets[1]->GetTexture()));
    gContext->SetDepth({.mTest = false, .mWrite = false});
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::ColourAndTexturePixel));
    cells.Draw(3, kRed);
    gContext->SetTexture(ShaderStage::Pixel, 1, ownTexture);
    cells.Draw(4, kGreen);

    // Depth is read while stencil is written, then only marked pixels are drawn.
    static constexpr StencilFace kMark = {.mPass = StencilOp::Replace};
    static constexpr StencilFace kMarked = {.mCompare = CompareTest::Equal};
    gContext->SetTargets(targets, 1, stencilOnly);
    gContext->SetTexture(ShaderStage::Pixel, 2, depthAsTexture);
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::DepthPixel));
    gContext->SetDepth({.mTest = false, .mStencil = true, .mFront = kMark, .mBack = kMark}, 4);
    cells.Draw(5, kRed);
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::ColourPixel));
    gContext->SetDepth({.mTest = false, .mStencil = true, .mFront = kMarked, .mBack = kMarked}, 4);
    cells.Draw(6, kRed);

    // The texture has left its slot when it became a target, and may come back now.
    gContext->SetDepth({.mTest = false});
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::ColourAndTexturePixel));
    gContext->SetTexture(ShaderStage::Pixel, 1, ownTexture);
    cells.Draw(7, kRed);

    const Picture picture = ReadPicture(targets[0]->GetTexture());
    ShowPicture(picture, "loose_state");
    static constexpr u32 kExpected[kCells] = {
        0xFF0000FF, 0x00FF00FF, 0x0000FFFF, 0xFF0000FF, 0x00FF00FF, 0xFF0000FF, 0x00000000, 0xFFFFFFFF};
    for (u32 cell = 0; cell < kCells; ++cell)
    {
        EXPECT_EQ(picture.At(cell * 16 + 8, 8), kExpected[cell]) << "cell " << cell;
    }
    for (u32 x = 0; x < kWidth; ++x)
    {
        ASSERT_EQ(ReadPicture(targets[1]->GetTexture()).At(x, 8), 0x00FFFFFFu) << x;
        ASSERT_EQ(ReadPicture(targets[2]->GetTexture()).At(x, 8), 0xFF00FFFFu) << x;
    }
}
}
