#include "tests/render/render_fixture.h"

namespace Kovra
{
namespace
{
using Frame = RenderTest;

/// Linear, so half of it is 188 on the screen.
constexpr f32 kOrange[4] = {1, 0.5f, 0, 1};
constexpr u32 kOrangeShown = 0xFFBC00FF;

void DrawOrange()
{
    gContext->ClearTarget(GetOutputTarget(), kOrange);
}
}

TEST_F(Frame, ShowsWhatPassesDraw)
{
    RenderGameFrame();
    EXPECT_EQ(Capture().At(5, 5), 0x000000FFu);
    ASSERT_TRUE(InsertRenderPassBefore(kPassGuiDraw, 1, DrawOrange));
    RenderGameFrame();
    const Picture picture = Capture();
    EXPECT_EQ(picture.At(0, 0), kOrangeShown);
    EXPECT_EQ(picture.At(kWidth - 1, kHeight - 1), kOrangeShown);
    RemoveRenderPass(1);
    RenderGameFrame();
    EXPECT_EQ(Capture().At(5, 5), 0x000000FFu);
}
}
