/*
 * Draws small pictures through the graphics layer, reads them back and compares single pixels with
 * values worked out by hand. Most tests bind targets, shaders and constants on gContext, let Cells
 * or a draw call fill known places, and then call ReadPicture. Colours go in as 0xAABBGGRR, which
 * is the order of bytes in memory, and come out as 0xRRGGBBAA. The fixture starts a device for
 * each test and fails it for messages of the validation layer, so a test may check something
 * without an EXPECT of its own. The two tests at the end start without the fixture, because they
 * are about starting and stopping.
 */
#include "core/memory/aligned.h"
#include "platform/graphics/triangle_count.h"
#include "shaders/tests.h"
#include "tests/platform/graphics_fixture.h"

#include <cstring>
#include <thread>

namespace Kovra
{
namespace
{
using Graphics = GraphicsTest;

// Matches the two vertex elements of the triangle test, 8 bytes of position and 4 of colour, and
// its size is the stride.
struct ColourVertex
{
    f32 mX, mY;
    u32 mColour; // 0xAABBGGRR
};

// The vertex shader takes mPlace and the pixel shader mColour from the same buffer, so one update
// serves both stages.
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

    // The place is a size and an upper left corner in clip space, which is 2 wide. With 8 cells
    // the width is 0.25, and cell 2 starts at -1 + 2 * 0.25 = -0.5; the height of -2 leads from
    // the top edge to the bottom. The caller must have bound the buffer, a strip without vertex
    // layout and the shaders. The buffer is rewritten before each draw, so the draws recorded
    // earlier must keep their own values.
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
    // Upper left, upper right and lower left, in red, green and blue. The lower right half of the
    // target stays as it was cleared.
    static constexpr ColourVertex kVertices[] = {{-1, 1, 0xFF0000FF}, {1, 1, 0xFF00FF00}, {-1, -1, 0xFFFF0000}};
    TextureView *target = MakeTarget(64, 64);
    SwapChain::Present(false); // triangles are counted from here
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
    // Near the corner green is almost full but not exact, so only its upper four bits are
    // compared.
    EXPECT_EQ(picture.At(61, 0) & 0x00F00000u, 0xF00000u); // green above right
    SwapChain::Present(false);
    EXPECT_EQ(GetFrameTriangles(), 1u);
    // A frame without draws follows, to see that the count starts again instead of adding up.
    SwapChain::Present(false);
    EXPECT_EQ(GetFrameTriangles(), 0u);
}

// One picture for what callers take for granted: every cell would have another colour if the layer forgot one of them.
TEST_F(Graphics, LooseStateDrawsAsCallersExpect)
{
    constexpr u32 kCells = 8;
    constexpr u32 kWidth = kCells * 16;
    // The shaders for this picture write to the first target only. The other two are there to show
    // that their clear colours survive all the draws.
    TextureView *targets[] = {MakeTarget(kWidth, 16), MakeTarget(kWidth, 16), MakeTarget(kWidth, 16)};
    Texture *depthTexture = Hold(GraphicsDevice::CreateTexture(
        {.mWidth = kWidth, .mHeight = 16, .mFormat = PixelFormat::D24S8Typeless, .mBind = kBindTexture | kBindDepth}));
    TextureView *depth = Hold(GraphicsDevice::CreateView(depthTexture, {.mUse = kBindDepth}));
    // With read-only depth the same texture may be sampled while its stencil part is still
    // written.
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
    // SetDepth hasn't been called yet, so this also relies on depth being tested and written by
    // default.
    cells.Draw(2, kRed);
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::ColourPixel));
    // The quad has the depth that is already there. Greater must refuse the red one, and Equal
    // must then let the blue one through; had the draw without a pixel shader written no depth,
    // cell 2 would not end up blue.
    gContext->SetDepth({.mCompare = CompareTest::Greater});
    cells.Draw(2, kRed); // equal
    gContext->SetDepth({.mWrite = false, .mCompare = CompareTest::Equal});
    cells.Draw(2, kBlue);

    // An empty slot reads as zero, and so does a texture that is a target at the same time.
    TextureView *ownTexture = Hold(GraphicsDevice::CreateView(targets[1]->GetTexture()));
    // From here on depth is out of the way, so only the textures decide about the colour.
    gContext->SetDepth({.mTest = false, .mWrite = false});
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::ColourAndTexturePixel));
    cells.Draw(3, kRed);
    // The texture is still bound as the second target. Its clear colour has full green and blue,
    // so cell 4 would turn from green to cyan if it were read.
    gContext->SetTexture(ShaderStage::Pixel, 1, ownTexture);
    cells.Draw(4, kGreen);

    // Depth is read while stencil is written, then only marked pixels are drawn.
    static constexpr StencilFace kMark = {.mPass = StencilOp::Replace};
    static constexpr StencilFace kMarked = {.mCompare = CompareTest::Equal};
    gContext->SetTargets(targets, 1, stencilOnly);
    gContext->SetTexture(ShaderStage::Pixel, 2, depthAsTexture);
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::DepthPixel));
    // Writes 4 into the stencil of cell 5 alone. The shader turns the cleared depth of 1 into full
    // red there.
    gContext->SetDepth({.mTest = false, .mStencil = true, .mFront = kMark, .mBack = kMark}, 4);
    cells.Draw(5, kRed);
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::ColourPixel));
    gContext->SetDepth({.mTest = false, .mStencil = true, .mFront = kMarked, .mBack = kMarked}, 4);
    // Mask 4 lets only blue through, so cell 5 keeps its red and becomes 0xFF00FFFF. Cell 6 has no
    // mark and stays as cleared.
    gContext->SetBlend(Hold(GraphicsDevice::CreateBlendState({.mTargets = {{.mMask = 4}}})));
    cells.Draw(5, kBlue);
    cells.Draw(6, kBlue);
    gContext->SetBlend(nullptr);

    // The texture has left its slot when it became a target, and may come back now.
    gContext->SetDepth({.mTest = false});
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::ColourAndTexturePixel));
    gContext->SetTexture(ShaderStage::Pixel, 1, ownTexture);
    // Now the texture counts: red plus its green and blue gives white.
    cells.Draw(7, kRed);

    const Picture picture = ReadPicture(targets[0]->GetTexture());
    ShowPicture(picture, "loose_state");
    static constexpr u32 kExpected[kCells] = {
        0xFF0000FF, 0x00FF00FF, 0x0000FFFF, 0xFF0000FF, 0x00FF00FF, 0xFF00FFFF, 0x00000000, 0xFFFFFFFF};
    // Looks at the middle of each cell, 8 pixels from its edges.
    for (u32 cell = 0; cell < kCells; ++cell)
    {
        EXPECT_EQ(picture.At(cell * 16 + 8, 8), kExpected[cell]) << "cell " << cell;
    }
    const Picture second = ReadPicture(targets[1]->GetTexture());
    const Picture third = ReadPicture(targets[2]->GetTexture());
    // Goes over all columns, since a stray write could come from any of the cells.
    for (u32 x = 0; x < kWidth; ++x)
    {
        ASSERT_EQ(second.At(x, 8), 0x00FFFFFFu) << x;
        ASSERT_EQ(third.At(x, 8), 0xFF00FFFFu) << x;
    }
}

namespace
{
constexpr BlendFactor kOne = BlendFactor::One;
constexpr BlendFactor kZero = BlendFactor::Zero;

/// A cell of 8 pixels, drawn with one colour over 0x40404040.
struct DrawCase
{
    const char *mName;
    u32 mColour;            // 0xAABBGGRR
    bool mCounterClockwise; // the corners
    RasterState mRaster;
    BlendDesc mBlend;
    u32 mExpected[3]; // of each target, 0xRRGGBBAA
};

// Adds the colours and keeps the alpha of the target: 0x10, 0x20 and 0x30 over 0x40 give 0x50,
// 0x60 and 0x70, with alpha still 0x40.
constexpr BlendTarget kAdd = {.mOn = true, .mSource = kOne, .mDest = kOne, .mSourceAlpha = kZero, .mDestAlpha = kOne};
// An alpha of 0x80 is 128 / 255, so white over 0x40 gives about 128 + 64 * 127 / 255 = 160, which
// is 0xA0. The alpha of the source replaces that of the target.
constexpr BlendTarget kAlpha = {.mOn = true,
                                .mSource = BlendFactor::SrcAlpha,
                                .mDest = BlendFactor::InvSrcAlpha,
                                .mSourceAlpha = kOne,
                                .mDestAlpha = kZero};
constexpr u32 kBefore = 0x40404040;

// Where mIndependent is not set, the first entry of mTargets has to hold for all three targets;
// that is why "added" names one and expects three equal results. In "the smaller one" each channel
// is the minimum of both sides, alpha included: 0x80, 0x20, 0x30 and 0xFF against 0x40 give
// 0x40203040.
const DrawCase kDrawCases[] = {
    {"clockwise is front", 0xFF302010, false, {}, {}, {0x102030FF, 0x102030FF, 0x102030FF}},
    {"the back is culled", 0xFF302010, true, {}, {}, {kBefore, kBefore, kBefore}},
    {"the other front", 0xFF302010, true, {.mFrontCounterClockwise = true}, {}, {0x102030FF, 0x102030FF, 0x102030FF}},
    {"front culled", 0xFF302010, false, {.mCull = CullMode::Front}, {}, {kBefore, kBefore, kBefore}},
    {"outside the scissor", 0xFF302010, false, {.mScissor = true}, {}, {kBefore, kBefore, kBefore}},
    {"added", 0xFF302010, false, {}, {.mTargets = {kAdd}}, {0x50607040, 0x50607040, 0x50607040}},
    {"by alpha", 0x80FFFFFF, false, {}, {.mTargets = {kAlpha}}, {0xA0A0A080, 0xA0A0A080, 0xA0A0A080}},
    {"the smaller one",
     0xFF302080,
     false,
     {},
     {.mTargets = {{.mOn = true, .mSource = kOne, .mDest = kOne, .mMinimum = true}}},
     {0x40203040, 0x40203040, 0x40203040}},
    {"each target by itself",
     0xFF302010,
     false,
     {},
     {.mIndependent = true, .mTargets = {kAdd, {.mMask = 4}, {.mMask = 0}}},
     {0x50607040, 0x40403040, kBefore}},
};
}

// Indexed, with the colours in a second buffer that advances by instance.
TEST_F(Graphics, QuadsAreCulledCutAndBlended)
{
    constexpr u32 kCount = std::size(kDrawCases);
    constexpr u32 kWidth = kCount * 8;
    // The corners of a quad are upper left, upper right, lower left and lower right. The first six
    // indices go round both triangles clockwise, the other six counter-clockwise.
    static constexpr u16 kIndices[] = {0, 1, 2, 2, 1, 3, 0, 2, 1, 2, 3, 1};
    static constexpr VertexElement kElements[] = {{"SV_Position", 0, PixelFormat::RG32Float},
                                                  {"Colour", 0, PixelFormat::RGBA8Unorm, 1, true}};
    f32 corners[kCount * 4][2];
    u32 colours[kCount];
    for (u32 i = 0; i < kCount * 4; ++i)
    {
        // Neighbours share an edge. With 9 cases, the right corners of the second quad lie at 2 *
        // 2 / 9 - 1, which is pixel 16 of 72.
        corners[i][0] = static_cast<f32>(i / 4 + (i & 1)) * 2 / kCount - 1;
        corners[i][1] = i & 2 ? -1 : 1;
        colours[i / 4] = kDrawCases[i / 4].mColour;
    }
    TextureView *targets[] = {MakeTarget(kWidth, 8), MakeTarget(kWidth, 8), MakeTarget(kWidth, 8)};
    gContext->SetTargets(targets, 3, nullptr);
    for (TextureView *target : targets)
    {
        // 64 / 255 is stored as exactly 0x40, the kBefore of the table.
        gContext->ClearTarget(target, {64 / 255.0f, 64 / 255.0f, 64 / 255.0f, 64 / 255.0f});
    }
    gContext->SetViewport({.mWidth = kWidth, .mHeight = 8});
    // Starts left of the target, while Vulkan allows no negative offset, so the layer has to cut
    // it to fit. The rectangle misses the middle of the fifth cell, and cases without mScissor
    // must ignore it.
    gContext->SetScissor({-5, 2, 20, 1});
    gContext->SetLayout(Hold(GraphicsDevice::CreateLayout(kElements, 2)), Topology::Triangles);
    gContext->SetVertexBuffer(
        0, Hold(GraphicsDevice::CreateBuffer(sizeof(corners), kBindVertex, BufferUsage::Immutable, corners)), 8);
    gContext->SetVertexBuffer(
        1, Hold(GraphicsDevice::CreateBuffer(sizeof(colours), kBindVertex, BufferUsage::Default, colours)), 4);
    gContext->SetIndexBuffer(
        Hold(GraphicsDevice::CreateBuffer(sizeof(kIndices), kBindIndex, BufferUsage::Immutable, kIndices)));
    gContext->SetShader(ShaderStage::Vertex, MakeShader(Shaders::TriangleVertex));
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::ThreeTargetsPixel));
    for (u32 i = 0; i < kCount; ++i)
    {
        gContext->SetRaster(kDrawCases[i].mRaster);
        gContext->SetBlend(Hold(GraphicsDevice::CreateBlendState(kDrawCases[i].mBlend)));
        // The base vertex picks the four corners and the first instance picks the colour, so case
        // i reads entry i of the second buffer. The two winding orders differ only in the first
        // index.
        gContext->DrawIndexed(6, kDrawCases[i].mCounterClockwise ? 6 : 0, static_cast<i32>(i * 4), 1, i);
    }
    for (u32 target = 0; target < 3; ++target)
    {
        const Picture picture = ReadPicture(targets[target]->GetTexture());
        ShowPicture(picture, target == 0 ? "blended" : "blended_others");
        for (u32 i = 0; i < kCount; ++i)
        {
            EXPECT_EQ(picture.At(i * 8 + 4, 4), kDrawCases[i].mExpected[target]) << kDrawCases[i].mName << target;
        }
    }
}

TEST_F(Graphics, BuffersKeepWhatDrawsOfOlderFramesRead)
{
    // The targets are read only after all the frames have been recorded. If a later update had
    // reached the memory of an earlier frame, that frame's colour would be wrong.
    constexpr u32 kFrames = 12;
    GraphicsBuffer *written = MakeConstants(sizeof(TestConstants));
    GraphicsBuffer *kept = Hold(GraphicsDevice::CreateBuffer(36, kBindConstant, BufferUsage::Default));
    // Sizes of constant buffers are rounded up to a multiple of 16.
    EXPECT_EQ(kept->GetSize(), 48u);
    EXPECT_EQ(GraphicsDevice::CreateBuffer(0, kBindConstant, BufferUsage::Default), nullptr);
    TextureView *targets[kFrames];
    for (TextureView *&target : targets)
    {
        target = MakeTarget(32, 16);
    }
    gContext->SetViewport({.mWidth = 32, .mHeight = 16});
    gContext->SetLayout(nullptr, Topology::TriangleStrip);
    gContext->SetShader(ShaderStage::Vertex, MakeShader(Shaders::PlacedVertex));
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::ColourPixel));
    gContext->SetConstants(ShaderStage::Vertex, 1, written);
    gContext->Update(kept, kRed, sizeof(kRed));
    // Eight bytes replace red and green only. Blue and alpha are the same in both colours, so the
    // result is full green only if the first update is kept underneath.
    gContext->Update(kept, kGreen, 8); // the rest stays
    Cells cells(written, 2);
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        gContext->SetTarget(targets[frame]);
        gContext->SetConstants(ShaderStage::Pixel, 1, written);
        // The number of the frame is its red value: frame 5 must read back as 0x050000FF.
        cells.Draw(0, {static_cast<f32>(frame) / 255, 0, 0, 1});
        gContext->SetConstants(ShaderStage::Pixel, 1, kept);
        // The red goes into the buffer that only the vertex shader reads now, and the pixel shader
        // takes its green from the other one.
        cells.Draw(1, kRed);
        SwapChain::Present(false);
    }
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        const Picture picture = ReadPicture(targets[frame]->GetTexture());
        EXPECT_EQ(picture.At(8, 8), frame << 24 | 255);
        EXPECT_EQ(picture.At(24, 8), 0x00FF00FFu);
    }
}

namespace
{
// mTexel is one texel, or one whole block for the BC formats, and is repeated over the texture.
// Numbers of several bytes start with the lowest: 0, 0, 0, 0x3F is the float 0.5 and reads as
// 0x80, and 0x1F, 0xF8 is 0xF81F, full red and blue. Channels that a format lacks read as 0, alpha
// as 255. For sRGB, 188 becomes about half the light, 0x80, while alpha is not converted.
struct TextureCase
{
    const char *mName;
    PixelFormat mFormat;
    u8 mTexel[16];
    u32 mRowSize; // of the 4 x 4 texels
    u32 mExpected;
};

// BC blocks hold two colours of 5, 6 and 5 bits, then 2 bits a texel; BC3 has alpha in front.
constexpr TextureCase kTextureCases[] = {
    {"RGBA8", PixelFormat::RGBA8Unorm, {10, 20, 30, 40}, 16, 0x0A141E28},
    {"BGRA8", PixelFormat::BGRA8Unorm, {10, 20, 30, 40}, 16, 0x1E140A28},
    {"BGRX8", PixelFormat::BGRX8Unorm, {10, 20, 30, 40}, 16, 0x1E140AFF},
    {"RGBA8 sRGB", PixelFormat::RGBA8Srgb, {255, 188, 0, 128}, 16, 0xFF800080},
    {"A8", PixelFormat::A8Unorm, {77}, 4, 0x0000004D},
    {"R8", PixelFormat::R8Unorm, {77}, 4, 0x4D0000FF},
    {"RGBA16", PixelFormat::RGBA16Unorm, {0, 0x80, 0xFF, 0xFF, 0, 0, 0xFF, 0xFF}, 32, 0x80FF00FF},
    {"R32 float", PixelFormat::R32Float, {0, 0, 0, 0x3F}, 16, 0x800000FF},
    {"565", PixelFormat::B5G6R5Unorm, {0x1F, 0xF8}, 8, 0xFF00FFFF},
    {"BC1", PixelFormat::BC1, {0x00, 0xF8, 0x00, 0x00, 0, 0, 0, 0}, 8, 0xFF0000FF},
    {"BC3", PixelFormat::BC3, {64, 0, 0, 0, 0, 0, 0, 0, 0xE0, 0x07, 0, 0, 0, 0, 0, 0}, 16, 0x00FF0040},
};
}

TEST_F(Graphics, TexturesOfEveryFormatReadAsTheirColour)
{
    TextureView *target = MakeTarget(16, 16);
    GraphicsBuffer *constants = MakeConstants(sizeof(TestConstants));
    gContext->SetTarget(target);
    gContext->SetViewport({.mWidth = 16, .mHeight = 16});
    gContext->SetLayout(nullptr, Topology::TriangleStrip);
    gContext->SetShader(ShaderStage::Vertex, MakeShader(Shaders::PlacedVertex));
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::ColourAndTexturePixel));
    gContext->SetConstants(ShaderStage::Vertex, 1, constants);
    Cells cells(constants, 1);
    for (const TextureCase &test : kTextureCases)
    {
        // Larger than any case needs; the largest, RGBA16, takes 4 rows of 32 bytes.
        u8 texels[16 * 16];
        // A row of 16 bytes means 4 bytes a texel, one of 32 means 8. A row of 8 bytes is taken as
        // one BC1 block, and the 16 of BC3 are one block, too, so both repeat as a whole. The next
        // line corrects this for 565, which has 2 bytes a texel and also a row of 8.
        const u32 repeat = test.mRowSize == 8 || test.mFormat == PixelFormat::BC3 ? test.mRowSize : test.mRowSize / 4;
        const u32 length = test.mFormat == PixelFormat::B5G6R5Unorm ? 2 : repeat;
        for (u32 i = 0; i < sizeof(texels); ++i)
        {
            texels[i] = test.mTexel[i % length];
        }
        const PixelData data = {.mData = texels, .mRowPitch = test.mRowSize};
        Texture *texture =
            Hold(GraphicsDevice::CreateTexture({.mWidth = 4, .mHeight = 4, .mFormat = test.mFormat}, &data));
        gContext->SetTexture(ShaderStage::Pixel, 1, Hold(GraphicsDevice::CreateView(texture)));
        // The shader adds the texture to this colour, so zero leaves the texture alone.
        cells.Draw(0, {0, 0, 0, 0});
        EXPECT_EQ(ReadPicture(target->GetTexture()).At(8, 8), test.mExpected) << test.mName;
    }
}

// Each texture holds the numbers 1, 2, 3 ... in the order of its layers, mips, slices and texels.
TEST_F(Graphics, EveryKindOfTextureIsRead)
{
    static constexpr struct
    {
        TextureDesc mDesc;
        u32 mTexels; // of the largest mip
    } kKinds[] = {
        {{.mWidth = 4, .mFormat = PixelFormat::R8Unorm, .mDimension = 1}, 4},
        {{.mWidth = 2, .mHeight = 2, .mLayers = 2, .mMips = 2, .mFormat = PixelFormat::R8Unorm}, 4},
        {{.mDepth = 2, .mFormat = PixelFormat::R8Unorm, .mDimension = 3}, 1},
        {{.mLayers = 6, .mFormat = PixelFormat::R8Unorm, .mCube = true}, 1},
        {{.mFormat = PixelFormat::R8Uint}, 1},
    };
    u8 numbers[64];
    for (u32 i = 0; i < sizeof(numbers); ++i)
    {
        numbers[i] = static_cast<u8>(i + 1);
    }
    TextureView *target = MakeTarget(16, 16);
    GraphicsBuffer *constants = MakeConstants(sizeof(TestConstants));
    gContext->SetTarget(target);
    gContext->SetViewport({.mWidth = 16, .mHeight = 16});
    gContext->SetLayout(nullptr, Topology::TriangleStrip);
    gContext->SetShader(ShaderStage::Vertex, MakeShader(Shaders::PlacedVertex));
    gContext->SetShader(ShaderStage::Pixel, MakeShader(Shaders::KindsPixel));
    gContext->SetConstants(ShaderStage::Vertex, 1, constants);
    // Point filtering keeps neighbouring numbers from being mixed.
    gContext->SetSampler(ShaderStage::Pixel, 2, Hold(GraphicsDevice::CreateSampler({.mFilter = TextureFilter::Point})));
    Cells cells(constants, 1);
    cells.Draw(0, kRed);
    EXPECT_EQ(ReadPicture(target->GetTexture()).At(8, 8), 0u); // all slots empty

    for (u32 kind = 0; kind < std::size(kKinds); ++kind)
    {
        const TextureDesc &desc = kKinds[kind].mDesc;
        PixelData data[8];
        const u8 *next = numbers;
        // One entry for each mip of each layer, the mips of a layer together. The two slices of
        // the volume share a single entry.
        for (u32 i = 0; i < desc.mLayers * desc.mMips; ++i)
        {
            data[i] = {.mData = next, .mRowPitch = desc.mWidth >> i % desc.mMips};
            // The shift is by (i % mMips) * 2, as each mip has a quarter of the texels. The second
            // kind therefore holds 1 to 4, 5, 6 to 9 and 10, and the small mip of its second layer
            // is the 0x0A expected below.
            next += kKinds[kind].mTexels >> i % desc.mMips * 2;
        }
        Texture *texture = Hold(GraphicsDevice::CreateTexture(desc, data));
        // The slots start at 3, in the order of kKinds.
        gContext->SetTexture(ShaderStage::Pixel, 3 + kind, Hold(GraphicsDevice::CreateView(texture)));
    }
    cells.Draw(0, kRed);
    // 4 + 1, then the small mip of the second layer, the second slice, and the fourth face.
    EXPECT_EQ(ReadPicture(target->GetTexture()).At(8, 8), 0x050A0204u);
}

// Descriptions come from files.
TEST_F(Graphics, ImpossibleTexturesGiveNull)
{
    // A texture of 4 x 4 has three mips, 4, 2 and 1, so a fourth is refused; a cube needs six
    // layers. The layer has to find all this before Vulkan is asked, because a message of the
    // validation layer would fail the test as well.
    static constexpr TextureDesc kDescs[] = {
        {.mWidth = 0},
        {.mWidth = 0xFFFFFFFF, .mHeight = 0xFFFFFFFF},
        {.mWidth = 4, .mHeight = 4, .mMips = 4},
        {.mMips = 0},
        {.mMips = 40},
        {.mLayers = 1u << 30},
        {.mWidth = 4, .mHeight = 4, .mLayers = 5, .mCube = true},
        {.mFormat = static_cast<PixelFormat>(1000)},
        {.mFormat = PixelFormat::RGB32Float},
        {.mFormat = PixelFormat::BC1, .mBind = kBindTarget},
        {.mFormat = PixelFormat::RGBA8Unorm, .mBind = kBindDepth},
    };
    for (const TextureDesc &desc : kDescs)
    {
        EXPECT_EQ(GraphicsDevice::CreateTexture(desc), nullptr) << &desc - kDescs;
    }
    // Two layers, not made as a target. The views below fail in turn for a use the texture wasn't
    // created with, for a format other than its own, for a layer past the last (0 and 1 exist) and
    // for having no texture.
    Texture *texture = Hold(GraphicsDevice::CreateTexture({.mLayers = 2}));
    EXPECT_EQ(GraphicsDevice::CreateView(texture, {.mUse = kBindTarget}), nullptr);
    EXPECT_EQ(GraphicsDevice::CreateView(texture, {.mFormat = PixelFormat::RGBA8Srgb}), nullptr);
    EXPECT_EQ(GraphicsDevice::CreateView(texture, {.mFirstLayer = 2}), nullptr);
    EXPECT_EQ(GraphicsDevice::CreateView(nullptr), nullptr);
}

TEST_F(Graphics, PartsOfTexturesAreRewrittenAndCopied)
{
    static constexpr u32 kOld[16] = {};
    // Rows of three texels, of which the update takes two. The zeros at their ends are skipped by
    // the row pitch of 12 bytes.
    static constexpr u32 kNew[] = {0xFF0000FF, 0xFF00FF00, 0, 0xFFFF0000, 0xFFFFFFFF, 0};
    TextureView *from = MakeTexture(4, 4, kOld);
    Texture *to = Hold(GraphicsDevice::CreateTexture({.mWidth = 4, .mHeight = 4}));
    gContext->UpdateTexture(from->GetTexture(), {.mData = kNew, .mRowPitch = 12}, 1, 2, 2, 2);
    // Columns 3 and 4 of a texture with columns 0 to 3. The whole update is dropped rather than
    // cut, which is why the texel at (3, 3) is still zero.
    gContext->UpdateTexture(from->GetTexture(), {.mData = kNew, .mRowPitch = 12}, 3, 2, 2, 2); // outside
    gContext->Copy(to, from->GetTexture());
    const Picture picture = ReadPicture(to);
    EXPECT_EQ(picture.At(0, 2), 0u);
    EXPECT_EQ(picture.At(1, 2), 0xFF0000FFu);
    EXPECT_EQ(picture.At(2, 2), 0x00FF00FFu);
    EXPECT_EQ(picture.At(1, 3), 0x0000FFFFu);
    EXPECT_EQ(picture.At(2, 3), 0xFFFFFFFFu);
    EXPECT_EQ(picture.At(3, 3), 0u);
}

TEST_F(Graphics, TargetsAndViewportComeBackAfterAScope)
{
    TextureView *outer = MakeTarget(8, 8);
    Texture *depth = Hold(
        GraphicsDevice::CreateTexture({.mWidth = 8, .mHeight = 8, .mFormat = PixelFormat::D24S8, .mBind = kBindDepth}));
    TextureView *depthView = Hold(GraphicsDevice::CreateView(depth, {.mUse = kBindDepth}));
    gContext->SetTarget(outer, depthView);
    gContext->SetViewport({.mWidth = 8, .mHeight = 8});
    {
        // Remembers the targets and the viewport, and puts them back when the block ends.
        const TargetScope scope;
        gContext->SetTarget(MakeTarget(4, 4));
        gContext->SetViewport({.mWidth = 4, .mHeight = 4});
        EXPECT_NE(gContext->GetTarget(0), outer);
    }
    EXPECT_EQ(gContext->GetTarget(0), outer);
    EXPECT_EQ(gContext->GetDepthView(), depthView);
    EXPECT_EQ(gContext->GetViewport().mWidth, 8);
}

// A loader may hold a lock that the frame waits for, so it must never wait for the frame.
TEST_F(Graphics, TexturesAreMadeWhileAFrameIsRecorded)
{
    TextureView *target = MakeTarget(64, 64);
    gContext->ClearTarget(target, kRed); // recorded, not submitted

    // 24 textures of 4 megabytes each, 96 together.
    std::vector<Ref<TextureView>> views(24);
    std::thread loader(
        [&views]
        {
            // More than may wait for the device at once.
            std::vector<u32> pixels(1024 * 1024, 0xFF123456);
            const PixelData data = {.mData = pixels.data(), .mRowPitch = 4096};
            for (Ref<TextureView> &view : views)
            {
                const Ref<Texture> texture = GraphicsDevice::CreateTexture({.mWidth = 1024, .mHeight = 1024}, &data);
                view = GraphicsDevice::CreateView(texture);
                // Released right away, while its upload may still be waiting. The layer has to
                // keep what the device needs until the upload is done.
                const Ref<Texture> thrownAway = GraphicsDevice::CreateTexture({.mWidth = 8, .mHeight = 8}, &data);
            }
        });
    // The frame is still open and this thread does nothing but wait, so a loader that waited for
    // the frame would hang the test here.
    loader.join();
    ASSERT_TRUE(views.back());
    EXPECT_EQ(ReadPicture(views.back()->GetTexture()).At(1023, 1023), 0x563412FFu);
}

TEST_F(Graphics, QueriesTellWhenTheDeviceIsThere)
{
    EventQuery *query = Hold(GraphicsDevice::CreateQuery());
    EXPECT_TRUE(gContext->IsQueryDone(query)); // never ended: nobody may wait for it
    gContext->ClearTarget(MakeTarget(64, 64), kRed);
    gContext->EndQuery(query);
    // Nothing is flushed after EndQuery, so the layer itself must see to it that the work is sent
    // off. The limit turns endless polling into a failure.
    u32 polls = 0;
    while (!gContext->IsQueryDone(query))
    {
        ASSERT_LT(++polls, 100000000u);
    }
}

TEST_F(Graphics, AFrameLikeTheLastTakesNoMemory)
{
    GraphicsBuffer *constants = MakeConstants(sizeof(TestConstants));
    static constexpr u32 kTexels[16] = {};
    TextureView *textures[] = {MakeTexture(4, 4, kTexels), MakeTexture(4, 4, kTexels), nullptr};
    TextureView *targets[] = {MakeTarget(64, 16), MakeTarget(64, 16)};
    Shader *pixel = MakeShader(Shaders::ColourAndTexturePixel);
    gContext->SetViewport({.mWidth = 64, .mHeight = 16});
    gContext->SetLayout(nullptr, Topology::TriangleStrip);
    gContext->SetShader(ShaderStage::Vertex, MakeShader(Shaders::PlacedVertex));
    gContext->SetShader(ShaderStage::Pixel, pixel);
    gContext->SetConstants(ShaderStage::Vertex, 1, constants);
    gContext->SetConstants(ShaderStage::Pixel, 1, constants);
    Cells cells(constants, 4);
    // Changes something with each draw: the texture, which is an empty slot every third time, the
    // cell, and the target halfway. The update at the end adds the path of uploads to it.
    const auto drawFrame = [&]
    {
        for (u32 i = 0; i < 200; ++i)
        {
            gContext->SetTarget(targets[i / 100]);
            gContext->SetTexture(ShaderStage::Pixel, 1, textures[i % 3]);
            cells.Draw(i % 4, kRed);
        }
        gContext->UpdateTexture(textures[0]->GetTexture(), {.mData = kTexels, .mRowPitch = 16});
        SwapChain::Present(false);
    };
    // Lets pools and lists grow to the size that such a frame needs, before allocations are
    // forbidden.
    for (u32 frame = 0; frame < 20; ++frame)
    {
        drawFrame();
    }
    // The next allocation would fail from here on. If a frame took one, the failure would be used
    // up and the call at the end would get its memory.
    FailAllocationAfter(0);
    for (u32 frame = 0; frame < 10; ++frame)
    {
        drawFrame();
    }
    EXPECT_EQ(AllocHeap(1), nullptr); // nobody took the failure that was meant for the next allocation
}

TEST(GraphicsWithoutFixture, StartSaysWhyItFails)
{
    // The Vulkan loader takes its list of drivers from this variable. The file doesn't exist, so
    // no driver is found.
    setenv("VK_ICD_FILENAMES", "/no/such/driver.json", 1);
    EXPECT_FALSE(GraphicsDevice::Start(false));
    EXPECT_NE(std::strstr(GraphicsDevice::GetFailure(), "driver"), nullptr) << GraphicsDevice::GetFailure();
    EXPECT_EQ(gContext, nullptr);
    // The tests share a process, and later ones need the real driver again.
    unsetenv("VK_ICD_FILENAMES");
}

TEST(GraphicsWithoutFixture, ObjectsMayOutliveTheDevice)
{
    setenv("LP_NUM_THREADS", "2", 1);
    // Without a device, creating something gives null instead of a crash.
    EXPECT_EQ(GraphicsDevice::CreateTexture({}), nullptr);
    ASSERT_TRUE(GraphicsDevice::Start(kValidation));
    Ref<Texture> texture = GraphicsDevice::CreateTexture({});
    Ref<TextureView> view = GraphicsDevice::CreateView(texture);
    Ref<Shader> shader = GraphicsDevice::CreateShader(Shaders::ColourPixel);
    // A view that is still bound must not trouble Stop either.
    gContext->SetTexture(ShaderStage::Pixel, 0, view);
    testing::internal::CaptureStderr();
    GraphicsDevice::Stop();
    EXPECT_NE(testing::internal::GetCapturedStderr().find("a texture was not released"), std::string::npos);
    // The texture, the view and the shader are still referenced here. They stay valid as objects,
    // and the leak is reported on stderr without counting as a message of the validation layer.
    EXPECT_EQ(GraphicsDevice::GetLiveObjectCount(), 3u);
    EXPECT_EQ(GraphicsDevice::GetMessageCount(), 0u);
    // The references are dropped with the device already gone, so their release must not call into
    // it, but still has to lower the count to zero.
    texture = nullptr;
    view = nullptr;
    shader = nullptr;
    EXPECT_EQ(GraphicsDevice::GetLiveObjectCount(), 0u);
}
}
