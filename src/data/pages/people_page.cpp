#include "frontend/online/people_page.h"

#include "data/pages/page_builder.h"
#include "resources/data_names.h"

namespace Kovra
{
void AddPeoplePage(DataSet &data)
{
    constexpr f32 kTop = 214, kRowHeight = 34, kRows = 11, kWidth = 860;
    PageBuilder page(kPeoplePage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mInitCommand, "FrontEnd.People.Open");
    SetBindingName(page.GetPage().mUpdateCommand, "FrontEnd.People.Update");
    Group &body = page.GetBody();
    AddHeading(body, "People.Heading", 116);
    FillFrom(AddText(body, MakePlace(Look::kMargin, 128, kWidth, 36), nullptr, Look::kBodySize, Look::kBright),
             "FrontEnd.People.Advice");
    ListBox &list = AddList(
        body,
        {.mName = "List",
         .mPlace = MakePlace(Look::kMargin, kTop, kWidth, kRowHeight * kRows),
         .mRowHeight = kRowHeight,
         .mChoose = "FrontEnd.People.Choose"},
        {{.mCommand = "FrontEnd.People.IsFriend", .mWidth = 36, .mSign = Look::kTowerTexture, .mColour = Look::kAccent},
         {.mCommand = "FrontEnd.People.Name", .mWidth = 460, .mHeading = "Boards.Player", .mColour = Look::kBright},
         {.mCommand = "FrontEnd.People.Relation", .mTextFlags = kTextRight}});
    list.mListFlags |= ListBox::RefreshesAlways;
    BindInput(list, kInputX, "FrontEnd.People.ToggleFriend");
    PreferFocus(list);
    page.AddHints(true, {{"Hint.Friend", kInputX}});
    page.Write(data, Names::kFrontEndPagesFile);
}
}
