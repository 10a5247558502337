#include "core/console/lines.h"
#include "core/console/panel.h"
#include "gui/draw2d/console_panel.h"
#include "gui/draw2d/debug_text.h"
#include "gui/draw2d/fonts.h"
#include "tests/gui/quad_fixture.h"

namespace Kovra
{
/// With a second font, whose only letter, "i", is 4 wide and 30 high.
class DeveloperText : public QuadFixture
{
protected:
    static constexpr char kNarrow[] = "\\fonts\\narrow";

    void SetUp() override
    {
        QuadFixture::SetUp();
        Font *font = new Font;
        std::snprintf(font->mName, sizeof(font->mName), "%s", kNarrow);
        font->mLineHeight = 30;
        FontPage page;
        page.mFirstCode = page.mLastCode = 'i';
        page.mWidth = page.mHeight = 30;
        Append(page.mGlyphs, FontGlyph{.mWidth = 4, .mCode = 'i'});
        Append(font->mPages, std::move(page));
        AddFont(font);
    }

    void TearDown() override
    {
        SetDefaultFont(-1);
        SetDebugFont(-1);
        SetDebugTextShown(false);
        GetConsolePanel() = {};
        QuadFixture::TearDown();
    }
};

TEST_F(DeveloperText, OnlyALoadedFontBecomesTheDefault)
{
    SetDefaultFont(FindFontByName(kNarrow));
    SetDefaultFont(5);
    EXPECT_EQ(ResetFont(), FindFontByName(kNarrow));
}

TEST_F(DeveloperText, DebugTextEndsAtItsColumnInEitherFont)
{
    constexpr u32 kFlags = kDebugTextRight | kDebugTextInFont;
    const auto draw = [] { DrawDebugText(20, 2, ~0u, kFlags, "%s", "iiiii"); };
    EXPECT_TRUE(Record(draw).empty());
    SetDebugTextShown(true);
    EXPECT_EQ(MeasureDebugTextWidth("iiiii", kFlags), 5);
    ExpectRect(Record(draw).back().mPlace, {{190, 25}, {200, 45}});
    SetDebugFont(FindFontByName(kNarrow));
    EXPECT_EQ(MeasureDebugTextWidth("iiiii", 0), 5);
    EXPECT_EQ(MeasureDebugTextWidth("iiiii", kFlags), 2);
    ExpectRect(Record(draw).back().mPlace, {{196, 28}, {200, 58}});
}

TEST_F(DeveloperText, ConsoleStripShowsTheNewestLinesWithoutPrompt)
{
    ConsolePanel &panel = GetConsolePanel();
    panel.mFontScale = 1;
    for (const char16_t *line : {u"a", u"b", u"c"})
    {
        StoreConsoleLine(line);
    }
    ShowRecentLines(2, true);
    EXPECT_EQ(panel.mHeight, 42);
    const std::vector<Quad> quads = Record(DrawConsolePass);
    EXPECT_EQ(ReadLetters(quads).substr(1, 2), "cb") << "behind the background";
    ShowRecentLines(0, false);
    EXPECT_EQ(panel.mHeight, 42);
    EXPECT_EQ(panel.mTargetHeight, 0);
}

TEST_F(DeveloperText, ConsoleKeepsTheNameOfAFontThatExists)
{
    ConsolePanel &panel = GetConsolePanel();
    panel.mFontScale = 1;
    panel.SetFontByName(kNarrow);
    ResetConsole();
    ShowRecentLines(1, true);
    EXPECT_EQ(panel.mHeight, 32);
    panel.SetFontByName("unknown");
    ShowRecentLines(1, true);
    EXPECT_EQ(panel.mHeight, 22);
    EXPECT_FALSE(panel.mFontName);
}
}
