#include "tests/gui/gui_fixture.h"

namespace Kovra
{
class MenuPages : public GUIFixture
{
protected:
    /// Two pages that lead to each other.
    void SetUp() override
    {
        GUIFixture::SetUp();
        MenuPage &main = AddPage("Main");
        AddButton(main, "Quit", {{100, 100}, {300, 150}});
        TestButton &options = AddButton(main, "ToOptions", {{100, 200}, {300, 250}}, "Options");
        options.mNeighbours[GUIWidget::Up] = HashName("Quit");
        Append(main.mPreferredFocus, HashName("ToOptions"));
        for (MenuPage *page : {&main, &AddPage("Options")})
        {
            SetCommand(page->mInitCommand, "Test.Log", (std::string("+") + page->GetName()).c_str());
            SetCommand(page->mDeinitCommand, "Test.Log", (std::string("-") + page->GetName()).c_str());
            SetCommand(page->mBackCommand, "Test.Log", (std::string("<") + page->GetName()).c_str());
        }
        AddButton(*FindMenuPage(HashName("Options")), "Apply", {{400, 200}, {600, 250}});
    }

    static std::string GetFocus()
    {
        const MenuPage *page = GetFocusedPage();
        const GUIWidget *widget = page ? page->GetFocusedWidget() : nullptr;
        return std::string(page ? page->GetName() : "") + "/" + (widget ? widget->GetName() : "");
    }
};

TEST_F(MenuPages, KeysAndPointerRunEachCommandOnce)
{
    // A pause menu works while the game's time stands still.
    gFrameTimer.mScaledFrameTime = 0;
    EXPECT_TRUE(OpenMenuPage(HashName("Main")));
    Step(kOpening);
    EXPECT_EQ(TakeLog(), "+Main ");
    EXPECT_EQ(GetFocus(), "Main/ToOptions");

    Press(kKeyReturn);
    Step(kOpening);
    EXPECT_EQ(TakeLog(), "ToOptions +Options ");
    EXPECT_EQ(GetFocus(), "Options/Apply");

    Press(kKeyReturn);
    EXPECT_EQ(TakeLog(), "Apply ");

    Press(kKeyEscape);
    Step(kOpening);
    EXPECT_EQ(TakeLog(), "-Options <Options ");
    EXPECT_EQ(GetFocus(), "Main/ToOptions");

    Press(kKeyUp);
    EXPECT_EQ(GetFocus(), "Main/Quit");

    PlacePointer(200, 225);
    Step();
    EXPECT_EQ(GetFocus(), "Main/ToOptions");
    FeedMouseButton(0, true);
    Step(5);
    FeedMouseButton(0, false);
    Step(kOpening);
    EXPECT_EQ(TakeLog(), "ToOptions +Options ");
}
}
