// The list of actions and their keys. Selecting one asks for a new key.

#include "data/pages/option_list.h"
#include "resources/data_names.h"

namespace Kovra
{
#define KEYS(name) "Profile.CMD.Control." name

static void AddListPage(DataSet &data)
{
    constexpr f32 kMouseTop = 160, kTop = 328, kRow = 34, kRows = 8, kWidth = 760;
    PageBuilder page("KeyOptions");
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, KEYS("PCMenuOpened"));
    SetBindingName(page.GetPage().mDeinitCommand, KEYS("PCMenuClosed"));
    Group &body = page.GetBody();
    AddHeading(body, "Options.Keys", 140);
    OptionList mouse(body, kMouseTop, MakePlace(776, kMouseTop + 6, 420, 120)); // there is no room beside the list
    mouse.AddSwitch("Controls.Accelerate", KEYS("UseMouseAcceleration"));
    mouse.AddSwitch("Controls.Smooth", KEYS("UseMouseSmoothing"));
    mouse.AddSwitch("Controls.Centre", "Frontend.Options.Controls.AutoCentreView");
    ListBox &list = AddList(body,
                            {.mName = "List",
                             .mPlace = MakePlace(Look::kMargin, kTop, kWidth, kRow * kRows),
                             .mRowHeight = kRow,
                             .mChoose = KEYS("Configuration.ChangeKey")},
                            {{.mCommand = KEYS("Configuration.IsHeading"),
                              .mWidth = 40,
                              .mSign = Look::kDiamondTexture,
                              .mColour = Look::kAccent},
                             {.mCommand = KEYS("Configuration.Commands"), .mWidth = 500},
                             {.mCommand = KEYS("Configuration.Keys"), .mColour = Look::kBright}});
    list.mListFlags |= ListBox::RefreshesAlways;
    list.mSelectionSource.SetBindingName(KEYS("Configuration.Line"));
    list.mSelectionTarget.SetBindingName(KEYS("Configuration.Line"));
    mouse.AddWidget(list);
    PreferFocus(list);
    mouse.Link();
    page.AddHints(true, {{"Hint.Reset", kInputX, KEYS("OnResetPressed")}});
    page.Write(data, Names::kOptionsPagesFile);
}

static void AddPadPage(DataSet &data)
{
    constexpr f32 kTop = 180, kRow = 34, kRows = 12, kWidth = 600;
    PageBuilder page("PadButtons");
    page.ShowBackdrop();
    page.AllowGoingBack();
    Group &body = page.GetBody();
    AddHeading(body, "Keys.PadButtons", 140);
    ListBox &list = AddList(body,
                            {.mName = "List",
                             .mPlace = MakePlace(Look::kMargin, kTop, kWidth, kRow * kRows),
                             .mCapacity = 16,
                             .mRowHeight = kRow,
                             .mChoose = KEYS("Pad.ChangeButton")},
                            {{.mCommand = KEYS("Pad.Commands"), .mWidth = 420},
                             {.mCommand = KEYS("Pad.Buttons"), .mColour = Look::kBright}});
    list.mListFlags |= ListBox::RefreshesAlways;
    PreferFocus(list);
    page.AddHints(true, {{"Hint.Reset", kInputX, KEYS("Pad.Reset")}});
    page.Write(data, Names::kOptionsPagesFile);
}

/// Panel behind the question, whose last line would otherwise cross the castle's lit windows.
static constexpr Rect kQuestionPanel = MakeCentredPlace(230, 960, 210);

/// Any button can be the new one, so none goes back by itself. The page's command decides that.
static void AddPressButtonPage(DataSet &data)
{
    PageBuilder page(Names::kPressButtonPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    page.GetPage().mPageFlags &= ~kHandleBack;
    SetBindingName(page.GetPage().mUpdateCommand, KEYS("Pad.UpdateGetButton"));
    Group &body = page.GetBody();
    AddImage(body, kQuestionPanel, Look::kPanel);
    FillFrom(AddText(body, MakeCentredPlace(250, 800, 60), nullptr, 1.2f, Look::kAccent, kTextCentre),
             KEYS("Pad.EditedCommand"));
    AddText(body, MakeCentredPlace(325, 1000, 44), "PadButtons.Press", Look::kItemSize, Look::kBright, kTextCentre);
    AddText(body, MakeCentredPlace(385, 900, 34), "PadButtons.Note", Look::kHintSize, Look::kMuted, kTextCentre);
    page.Write(data, Names::kOptionsPagesFile);
}

static void AddPressKeyPage(DataSet &data)
{
    PageBuilder page(Names::kPressKeyPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    page.GetPage().mPageFlags &= ~kHandleBack;
    SetBindingName(page.GetPage().mUpdateCommand, KEYS("UpdateGetKey"));
    Group &body = page.GetBody();
    AddImage(body, kQuestionPanel, Look::kPanel);
    FillFrom(AddText(body, MakeCentredPlace(250, 800, 60), nullptr, 1.2f, Look::kAccent, kTextCentre),
             KEYS("Configuration.EditedCommand"));
    AddText(body, MakeCentredPlace(325, 1000, 44), "Keys.Press", Look::kItemSize, Look::kBright, kTextCentre);
    for (const bool isForPad : {false, true})
    {
        const char *note = isForPad ? "Keys.Press.PadNote" : "Keys.Press.Note";
        ShowForPad(AddText(body, MakeCentredPlace(385, 800, 34), note, Look::kHintSize, Look::kMuted, kTextCentre),
                   isForPad);
    }
    page.Write(data, Names::kOptionsPagesFile);
}
#undef KEYS

void AddKeyPages(DataSet &data)
{
    AddListPage(data);
    AddPressKeyPage(data);
    AddPadPage(data);
    AddPressButtonPage(data);
}
}
