#include "render/draw2d/batch2d.h"

#include "render/core/render_textures.h"
#include "render/draw2d/lines.h"
#include "render/draw2d/screen_image.h"
#include "tests/render/render_fixture.h"

#include <cmath>

namespace Kovra
{
namespace
{
class Draw2D : public RenderTest
{
protected:
    void SetUp() override
    {
        RenderTest::SetUp();
        StartRenderTextures();
    }

    void TearDown() override
    {
        StopRenderTextures();
        RenderTest::TearDown();
    }

    static OverlayQuad MakeQuad(f32 x, f32 y, f32 width, f32 height, u32 colour)
    {
        OverlayQuad quad{.mColours = {colour}};
        const f32 right = x + width;
        const f32 bottom = y + height;
        const f32 places[4][2] = {{x, y}, {right, y}, {right, bottom}, {x, bottom}};
        for (u32 corner = 0; corner < 4; ++corner)
        {
            quad.mX[corner] = places[corner][0];
            quad.mY[corner] = places[corner][1];
        }
        return quad;
    }

    /// Draws a frame over a background that covers everything.
    template <class Draw>
    static Picture DrawFrame(u32 background, Draw &&draw)
    {
        BeginFramePass();
        OverlayQuad whole = MakeQuad(0, 0, kWidth, kHeight, background);
        whole.mBlendMode = BlendMode::Off;
        Queue2DQuad(whole);
        draw();
        EndFramePass();
        return Capture();
    }
};

struct DrawCall
{
    DrawState2D mState;
    u32 mVertices;
};
std::vector<DrawCall> sCalls;

void RecordCall(const DrawState2D &state, const Vertex2D *, u32 count)
{
    sCalls.push_back({state, count});
}
}

/// Blends a source in the middle of each range with the background, channel by channel.
TEST_F(Draw2D, EveryBlendModeMixesColoursAsTheScreenShowsThem)
{
    constexpr f32 kThere = 0x80 / 255.0f;
    constexpr f32 kSource[3] = {0xFF / 255.0f, 0x80 / 255.0f, 0x20 / 255.0f};
    constexpr f32 kAlpha = 0x60 / 255.0f;
    const auto expect = [&](BlendMode mode, f32 s) -> f32
    {
        switch (mode)
        {
        case BlendMode::Alpha:
            return s * kAlpha + kThere * (1 - kAlpha);
        case BlendMode::MultiplyInverse:
            return kThere * (1 - s);
        case BlendMode::Multiply:
            return kThere * s;
        case BlendMode::MultiplyTwice:
            return 2 * kThere * s;
        case BlendMode::Additive:
            return s * kAlpha + kThere;
        case BlendMode::InverseDestination:
            return s * (1 - kThere);
        case BlendMode::Keep:
            return kThere;
        case BlendMode::MultiplyAndAdd:
            return s * kThere + kThere;
        case BlendMode::Minimum:
            return std::min(s, kThere);
        case BlendMode::Add:
            return s + kThere;
        case BlendMode::AddAndFade:
            return s + kThere * kAlpha;
        case BlendMode::PremultipliedAlpha:
            return s + kThere * (1 - kAlpha);
        default: // Off, and the background's alpha is 1
            return s;
        }
    };
    constexpr u32 kModes = static_cast<u32>(BlendMode::Count);
    const Picture picture = DrawFrame(0xFF808080,
                                      []
                                      {
                                          for (u32 mode = 0; mode < kModes; ++mode)
                                          {
                                              const f32 x = static_cast<f32>(mode * 4);
                                              OverlayQuad quad = MakeQuad(x, 8, 4, 8, 0x60FF8020);
                                              quad.mBlendMode = static_cast<BlendMode>(mode);
                                              Queue2DQuad(quad);
                                          }
                                      });
    for (u32 mode = 0; mode < kModes; ++mode)
    {
        if (mode == static_cast<u32>(BlendMode::AsItIs))
        {
            continue; // that of the quad before
        }
        const u32 colour = picture.At(mode * 4 + 2, 12);
        for (u32 channel = 0; channel < 3; ++channel)
        {
            const f32 wanted = std::min(expect(static_cast<BlendMode>(mode), kSource[channel]), 1.0f) * 255;
            EXPECT_NEAR(colour >> (24 - channel * 8) & 255, wanted, 1.5f) << "mode " << mode << " channel " << channel;
        }
    }
}

TEST_F(Draw2D, QuadsShareDrawCallsAndKeepTheirOrder)
{
    const i32 texture = AcquireTextureIndex("\\test"); // without a picture: white
    sCalls.clear();
    SetDraw2DObserver(RecordCall);
    const Picture picture = DrawFrame(0xFF000000,
                                      [texture]
                                      {
                                          Queue2DQuad(MakeQuad(0, 0, 20, 20, 0xFFFF0000));
                                          OverlayQuad quad = MakeQuad(10, 0, 20, 20, 0xFF00FF00);
                                          quad.mTexture = texture;
                                          Queue2DQuad(quad);
                                          quad = MakeQuad(15, 10, 20, 20, 0xFF0000FF);
                                          quad.mTexture = texture;
                                          Queue2DQuad(quad);
                                      });
    SetDraw2DObserver(nullptr);
    ASSERT_EQ(sCalls.size(), 3u); // the background has another blend mode
    EXPECT_EQ(sCalls[1].mVertices, 6u);
    EXPECT_EQ(sCalls[2].mVertices, 12u);
    EXPECT_EQ(sCalls[2].mState.mTexture, texture);
    EXPECT_EQ(picture.At(5, 5), 0xFF0000FFu);
    EXPECT_EQ(picture.At(12, 5), 0x00FF00FFu);
    EXPECT_EQ(picture.At(17, 15), 0x0000FFFFu);
}

TEST_F(Draw2D, MoreQuadsThanTheBufferHoldsAreAllDrawn)
{
    constexpr u32 kQuads = 20000;
    sCalls.clear();
    SetDraw2DObserver(RecordCall);
    const Picture picture = DrawFrame(0xFF000000,
                                      []
                                      {
                                          for (u32 i = 0; i < kQuads; ++i)
                                          {
                                              const f32 x = static_cast<f32>(i % kWidth);
                                              const f32 y = static_cast<f32>(i / kWidth % kHeight);
                                              Queue2DQuad(MakeQuad(x, y, 1, 1, 0xFF000000 | i));
                                          }
                                      });
    SetDraw2DObserver(nullptr);
    u32 vertices = 0;
    for (const DrawCall &call : sCalls)
    {
        vertices += call.mVertices;
    }
    EXPECT_EQ(vertices, (kQuads + 1) * 6);
    constexpr u32 kLast = kQuads - 1;
    EXPECT_EQ(picture.At(kLast % kWidth, kLast / kWidth % kHeight), kLast << 8 | 0xFF);
}

TEST_F(Draw2D, ColoursOfTheCornersRunIntoEachOther)
{
    const Picture picture = DrawFrame(0xFF000000,
                                      []
                                      {
                                          OverlayQuad quad = MakeQuad(0, 0, kWidth, kHeight, 0xFFFF0000);
                                          quad.mColours[1] = 0xFFFF0000;
                                          quad.mColours[2] = 0xFF0000FF;
                                          quad.mColours[3] = 0xFF0000FF;
                                          quad.mHasCornerColours = true;
                                          Queue2DQuad(quad);
                                      });
    EXPECT_GT(picture.At(32, 1) >> 24, 240u);
    EXPECT_LT(picture.At(32, 46) >> 24, 15u);
    EXPECT_NEAR(picture.At(32, 24) >> 24, 128, 8);
}

TEST_F(Draw2D, OthersFindTheTargetAsTheyLeftIt)
{
    BeginFramePass();
    Queue2DQuad(MakeQuad(0, 0, 8, 8, 0xFFFFFFFF));
    Flush2DBatch();
    EXPECT_EQ(gContext->GetTarget(0), GetOutputTarget());
    EndFramePass();
}

TEST_F(Draw2D, LinesLieOverEverythingInTheirColour)
{
    const Picture picture = DrawFrame(0xFF000000,
                                      []
                                      {
                                          AddLineOneColour({4, 10.5f}, {60, 10.5f}, 0xFF8040C0);
                                          AddLine({20.5f, 0}, {20.5f, 48}, 0xFF000000, 0xFFFFFFFF);
                                          Queue2DQuad(MakeQuad(0, 0, kWidth, kHeight, 0xFF202020));
                                      });
    const u32 colour = picture.At(40, 10);
    EXPECT_NEAR(colour >> 24, 0x80, 2);
    EXPECT_NEAR(colour >> 16 & 255, 0x40, 2);
    EXPECT_NEAR(colour >> 8 & 255, 0xC0, 2);
    EXPECT_LT(picture.At(20, 3) >> 24, picture.At(20, 44) >> 24);
    EXPECT_EQ(picture.At(40, 20), 0x202020FFu);
}

TEST_F(Draw2D, ComputedPicturesKeepTheirPixels)
{
    const f32 values[] = {0, 0.5f, 1, 2};
    ScreenImageQuad image;
    image.mIsFiltered = false;
    const Picture picture = DrawFrame(
        0xFF000000,
        [&]
        {
            image.Upload(
                values, 2, 2, 1, {.mScale = 50, .mIsReciprocal = true, .mIsInverted = true, .mZeroColour = 0x0000FF});
            image.Draw();
        });
    EXPECT_EQ(picture.At(30, 20), 0xFF0000FFu) << "zero has a colour of its own";
    EXPECT_EQ(picture.At(33, 20), 0x9B9B9BFFu) << "255 - 50 / 0.5";
    EXPECT_EQ(picture.At(1, 47), 0xCDCDCDFFu);
    EXPECT_EQ(picture.At(62, 47), 0xE6E6E6FFu);
}
}
