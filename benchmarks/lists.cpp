// A list of 512 rows, as when players look for a game: what its update costs in a frame.

#include "bench.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"
#include "gui/core/open_pages.h"
#include "gui/core/page_registry.h"
#include "gui/elements/text_element.h"
#include "gui/gui.h"
#include "gui/widgets/list_box.h"
#include "tests/gui/gui_samples.h"

namespace Kovra
{
static constexpr i32 kRows = 512;

// Fills a page with one list whose rows are stamped from template entry 0. Each row holds four
// text cells, and all four take their text from the same command.
static void AddList(MenuPage &page)
{
    ListBox &list = Add<ListBox>(page, "Games", {{100, 100}, {1100, 600}});
    list.mEntryCapacity = kRows;
    list.mListFlags = ListBox::RefreshesAlways;
    ListBoxEntry &row = list.GetTemplate(0);
    row.SetDesignRect({{}, {1000, 25}});
    for (const char *column : {"Host", "Level", "Players", "Ping"})
    {
        const u32 text = Add<TextElement>(row, column, {{}, {200, 25}}).GetId();
        list.mContentCommands.SetCommand(text, "Test.Cell");
    }
}

void Bench_lists()
{
    ResizeWindowToClient(1280, 720);
    InitConsole();
    InitialiseGUI();
    // Prints the text of a cell. For row 512 and above, the left side of the && is already false,
    // so nothing is printed and the command returns false.
    RegisterIntCommand(u"Test.Cell", [](i32 row, bool) { return row < kRows && ConsolePrint(u"Row %d", row); });
    MenuPage &page = *CreateMenuPage("Browser", {{}, {1280, 720}});
    // The clock starts before the list is built, so the first result covers building, opening and
    // one update.
    const f64 start = GetBenchmarkTime();
    AddList(page);
    OpenMenuPage(page.GetId());
    const auto update = []
    {
        ++gFrameTimer.mFrameCounter;
        UpdateGUI();
    };
    update();
    ReportBenchmark("lists: open one of 512 rows", GetBenchmarkTime() - start, 0, 5e-3);
    gFrameTimer.mFrameTime = 1.0f / 60;
    // Sixty updates at 1/60 s each let one second of menu time pass first, which keeps the cost of
    // opening out of the second result.
    for (u32 frame = 0; frame < 60; ++frame)
    {
        update();
    }
    ReportBenchmark("lists: 512 rows, a frame", MeasureSeconds(200, update), 0, 50e-6);
    ShutdownGUI();
    ShutdownConsole();
}
}
