// Pages that take no input: the two of the program's start, and those that are seen while something loads.

#include "data/pages/page_builder.h"
#include "gui/widgets/progress_bar.h"
#include "resources/data_names.h"

namespace Kovra
{
static void AddNight(GUIObject &parent)
{
    AddImage(parent, Look::kWholeScreen, Look::kNight);
}

static void AddLogoPage(DataSet &data)
{
    PageBuilder page(Names::kLogoPage);
    Group &body = page.GetBody();
    AddNight(body);
    AddImage(body, MakeCentredPlace(60, 480, 480), MakePaint(0x2A3763, 0.5f), Look::kGlowTexture);
    AddImage(body, MakeCentredPlace(215, 160, 160), Look::kAccent, Look::kTowerTexture);
    AddText(body, MakeCentredPlace(395, 600, 64), "Engine.Name", 1.5f, Look::kBright, kTextCentre);
    AddText(body, MakeCentredPlace(455, 600, 30), "Engine.Line", Look::kHintSize, Look::kMuted, kTextCentre);
    page.Write(data, Names::kStartupPagesFile);
}

static void AddLegalPage(DataSet &data)
{
    PageBuilder page(Names::kLegalPage);
    Group &body = page.GetBody();
    AddNight(body);
    AddText(body, MakeCentredPlace(190, 600, 60), "Game.Name", 1.3f, Look::kBright, kTextCentre);
    AddOrnament(body, {Look::kPageSize.x / 2, 268}, 420);
    FillFrom(AddText(body, MakeCentredPlace(290, 780, 220), nullptr, Look::kBodySize, Look::kMuted, kTextCentre),
             "FrontEnd.PopulateLegalText");
    page.Write(data, Names::kStartupPagesFile);
}

void AddStartupPages(DataSet &data)
{
    AddLogoPage(data);
    AddLegalPage(data);
}

static void AddProgressBar(GUIObject &parent, const Rect &place)
{
    ProgressBar &bar = AddObject<ProgressBar>(parent, place, "Progress");
    bar.mVariable.SetBindingName("Load.Progress");
    bar.mFocusable = false;
    const Rect whole = {{}, GetRectSize(place)};
    AddImage(bar, whole, MakePaint(0xFFFFFF, 0.14f));
    bar.mParts[0] = {AddImage(bar, whole, Look::kAccent).GetId(), ProgressBar::Fill::FromLeft};
}

static void AddLoadingPage(DataSet &data, const char *name, const char *file, bool showsControls)
{
    PageBuilder page(name);
    Group &body = page.GetBody();
    AddNight(body);
    Animate(AddImage(body, MakeCentredPlace(262, 88, 88), Look::kAccent, Look::kTowerTexture), Look::kPulse);
    AddText(body, MakeCentredPlace(362, 400, 44), "Loading", Look::kItemSize, Look::kBright, kTextCentre);
    AddProgressBar(body, MakeCentredPlace(418, 280, 2));
    if (showsControls)
    {
        for (const bool isForPad : {false, true})
        {
            const char *key = isForPad ? "Loading.Pad" : "Loading.Keys";
            const Rect place = MakeCentredPlace(612, 1080, 36);
            ShowForPad(AddText(page.GetFooter(), place, key, Look::kBodySize, Look::kMuted, kTextCentre), isForPad);
        }
        const Rect place = MakeCentredPlace(652, 1080, 36);
        AddText(page.GetFooter(), place, "Loading.More", Look::kBodySize, Look::kMuted, kTextCentre);
    }
    page.Write(data, file);
}

void AddLoadingPages(DataSet &data)
{
    AddLoadingPage(data, Names::kFrontEndLoadingPage, Names::kLoadingPagesFile, false);
    AddLoadingPage(data, Names::kBenchmarkLoadingPage, Names::kLoadingPagesFile, false);
    AddLoadingPage(data, Names::kLevelChangePage, Names::kLoadingPagesFile, false);
    AddLoadingPage(data, Names::kLevelLoadingPage, Names::kLevelLoadingPagesFile, true);
}
}
