#include "core/time/frame_timer.h"
#include "tests/gui/every_widget.h"
#include "tests/gui/text_fixture.h"

namespace Kovra
{
class ListPicture : public TextTest
{
protected:
    void SetUp() override { StartWithPicture(1920, 1080); }
};

TEST_F(ListPicture, ShowsSelectionsAndCutsEntriesAtTheEdge)
{
    InitialiseGUI();
    RegisterSampleNames();
    gSample.mScore = 5;
    gSample.mPlayer = 2;
    MenuPage *page = new MenuPage;
    FillEveryWidgetPage(*page);
    ASSERT_TRUE(RegisterMenuPage(page));
    OpenMenuPage(page->GetId());
    const auto update = []
    {
        gFrameTimer.mFrameTime = 0.1f;
        for (u32 frame = 0; frame < 5; ++frame, ++gFrameTimer.mFrameCounter)
        {
            UpdateGUI();
        }
    };
    update();
    static_cast<DropDown *>(page->FindWidget(HashName("Quality")))->OpenDropDown(true);
    for (const char *name : {"Scores", "Players", "Grid", "View", "Carousel"})
    {
        SendGUIEventTo(page->FindWidget(HashName(name)), 0, GUIEventKind::RollOn);
    }
    update();
    const Picture picture = DrawFrame([] { DrawOpenPages(false); });
    ShowPicture(picture, "every_widget");
    ShutdownGUI();

    const auto at = [&picture](u32 x, u32 y) { return picture.At(x * 3 / 2, y * 3 / 2); };
    const u32 lit = at(300, 100); // the text box has the focus
    const u32 plain = at(700, 290);
    EXPECT_NE(lit, plain);
    EXPECT_EQ(at(700, 370), lit);
    EXPECT_EQ(at(300, 370), lit); // in the open drop-down
    EXPECT_EQ(at(940, 90), lit);
    EXPECT_EQ(at(700, 450), plain);
    EXPECT_EQ(at(700, 460), at(5, 5));
}
}
