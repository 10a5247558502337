#include "tests/gui/every_widget.h"
#include "tests/gui/quad_fixture.h"
#include "tests/gui/text_fixture.h"
#include "tests/support/count_allocations.h"

#ifdef CAN_COUNT_ALLOCATIONS
namespace Kovra
{
namespace
{
using SteadyText = TextTest;
using SteadyPage = QuadFixture;
}

static void DrawMuchText()
{
    RenderGameFrame();
    BeginFramePass();
    const Rect rect = {{100, 100}, {600, 600}};
    for (u32 i = 0; i < 300; ++i)
    {
        DrawText2D({.mText = u"Text that is wrapped and drawn in the middle of a rectangle",
                    .mClip = &rect,
                    .mFlags = kTextInRect | kTextWrap | kTextMiddle | kTextCentre});
        FillRect(rect, 0x10FFFFFF);
    }
    EndFramePass();
}

TEST_F(SteadyText, AllocatesNothing)
{
    StopRenderTextures();
    StopRenderer();
    StartRenderer(false); // the validation layer borrows functions of ours, and would count too
    StartRenderTextures();
    for (u32 frame = 0; frame < 6; ++frame)
    {
        DrawMuchText();
    }
    const AllocationCounter counter;
    DrawMuchText();
    EXPECT_EQ(counter.GetCount(), 0u);
}

TEST_F(SteadyPage, OfEveryWidgetAllocatesNothing)
{
    RegisterSampleNames();
    MenuPage *page = new MenuPage;
    FillEveryWidgetPage(*page);
    ASSERT_TRUE(RegisterMenuPage(page));
    OpenMenuPageByHash(page->GetId(), HashName("Players"), true, false);
    Step(kOpening);
    const AllocationCounter counter;
    ++gFrameTimer.mFrameCounter;
    UpdateGUI();
    DrawOpenPages(false);
    EXPECT_EQ(counter.GetCount(), 0u);
}
}
#endif
