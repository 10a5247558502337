// The page of questions and notices: a band across the screen, over whatever is open.

#include "data/pages/page_builder.h"
#include "resources/data_names.h"

#include <string>

namespace Kovra
{
static constexpr f32 kTop = 218;
static constexpr f32 kBottom = 480;

/// `answer`: Yes, No or Confirm. `offset`: from the middle.
static Button &AddAnswer(GUIObject &parent, const std::string &answer, f32 offset)
{
    constexpr f32 kWidth = 180;
    const std::string key = "Answer." + answer;
    const std::string command = "GUIMenu.Messagebox.AcceptXButton" + answer;
    const Rect place = MakePlace((Look::kPageSize.x - kWidth) / 2 + offset, kBottom - 92, kWidth, Look::kRowHeight);
    Button &button =
        AddButton(parent, place, {.mKey = key.c_str(), .mCommand = command.c_str(), .mIsBack = answer != "Yes"}, true);
    ShowWhen(button, ("GUIMenu.Messagebox.VisibleButton" + answer).c_str(), "1");
    return button;
}

void AddMessageBoxPage(DataSet &data)
{
    constexpr i32 kAboveMenus = 900;
    constexpr Rect kScreen = Look::kWholeScreen;
    PageBuilder page(Names::kMessageBoxPage);
    page.GetPage().mPriority = kAboveMenus;
    Group &body = page.GetBody();
    AddImage(body, kScreen, MakePaint(0x04060C, 0.78f));
    AddImage(body, {{kScreen.mMin.x, kTop}, {kScreen.mMax.x, kBottom}}, MakePaint(0x0C1122));
    AddOrnament(body, {Look::kPageSize.x / 2, kTop}, 1100);
    AddImage(body, MakeCentredPlace(kBottom - 3, 1100, 6), Look::kAccent, Look::kLineTexture);
    FillFrom(AddText(body, MakeCentredPlace(kTop + 36, 860, 120), nullptr, Look::kItemSize, Look::kBright, kTextCentre),
             "GUIMenu.Messagebox.PopulateDialog");

    Button &yes = AddAnswer(body, "Yes", -100);
    Button &no = AddAnswer(body, "No", 100);
    yes.mNeighbours[GUIWidget::Right] = no.GetId();
    no.mNeighbours[GUIWidget::Left] = yes.GetId();
    PreferFocus(no); // a second press in haste loses nothing
    PreferFocus(AddAnswer(body, "Confirm", 0));
    page.Write(data, Names::kGlobalPagesFile);
}
}
