// The page of questions and notices: a band across the screen, over whatever is open.

#include "data/pages/page_builder.h"
#include "gui/widgets/text_box.h"
#include "resources/data_names.h"

#include <string>

namespace Kovra
{
static constexpr f32 kTop = 218;
static constexpr f32 kBottom = 480;

/// `answer`: Yes, No or Confirm. `offset`: from the middle. `otherKey`: text key that replaces the answer's own.
static Button &AddAnswer(GUIObject &parent, const std::string &answer, f32 offset, const char *otherKey = nullptr)
{
    constexpr f32 kWidth = 180;
    const std::string key = otherKey ? otherKey : "Answer." + answer;
    const std::string command = "GUIMenu.Messagebox.AcceptXButton" + answer;
    const Rect place = MakePlace((Look::kPageSize.x - kWidth) / 2 + offset, kBottom - 92, kWidth, Look::kRowHeight);
    Button &button =
        AddButton(parent, place, {.mKey = key.c_str(), .mCommand = command.c_str(), .mIsBack = answer != "Yes"}, true);
    ShowWhen(button, ("GUIMenu.Messagebox.VisibleButton" + answer).c_str(), "1");
    return button;
}

static void LinkAnswers(Button &left, Button &right)
{
    left.mNeighbours[GUIWidget::Right] = right.GetId();
    right.mNeighbours[GUIWidget::Left] = left.GetId();
}

/// A text box with its own answers. The return key ends the input and accepts it.
static void AddInput(GUIObject &parent)
{
    constexpr f32 kWidth = 420;
    constexpr char kVisible[] = "GUIMenu.Messagebox.VisibleTextInput";
    const Rect whole = {{}, {kWidth, 40}};
    TextBox &box = AddObject<TextBox>(parent, MakeCentredPlace(kTop + 124, kWidth, 40), "Input");
    ShowWhen(box, kVisible, "1");
    AddImage(box, whole, WithAlpha(Look::kMuted, 0.14f));
    TextElement &text = AddText(box, whole, nullptr, Look::kBodySize, Look::kBright, kTextCentre);
    text.mTextFlags &= ~u32(kTextWrap);
    box.ResizeTextBuffer(31);
    box.SetDisplay(text.GetId());
    box.mVariable.SetBindingName("GUIMenu.Messagebox.TextInput");
    box.mOptions.mIsPassword = box.mOptions.mShowEmpty = box.mOptions.mShowCaret = true;
    box.mOptions.mNoEditOnFocus = false;
    SetBindingName(box.mAcceptCommand, "GUIMenu.Messagebox.AcceptXButtonYes");
    PreferFocus(box);
    Button &accept = AddAnswer(parent, "Yes", -100, "Answer.Accept");
    Button &cancel = AddAnswer(parent, "No", 100, "Answer.Cancel");
    LinkAnswers(accept, cancel);
    for (Button *button : {&accept, &cancel})
    {
        ShowWhen(*button, kVisible, "1");
        button->mNeighbours[GUIWidget::Up] = box.GetId();
    }
    box.mNeighbours[GUIWidget::Down] = accept.GetId();
}

/// Shows activity while the player can only wait.
static void AddActivity(GUIObject &parent)
{
    constexpr f32 kStep = 34, kSize = 14;
    Group &signs = AddObject<Group>(parent, MakeCentredPlace(kBottom - 122, 3 * kStep, kSize), "Activity");
    ShowWhen(signs, "GUIMenu.Messagebox.VisibleActivity", "1");
    f32 speed = 1;
    for (u32 i = 0; i < 3; ++i)
    {
        const Rect place = MakePlace(static_cast<f32>(i) * kStep + (kStep - kSize) / 2, 0, kSize, kSize);
        ImageElement &sign = AddImage(signs, place, Look::kAccent, Look::kDiamondTexture);
        Animate(sign, Look::kPulse);
        sign.mAnimationRefs[0].mSpeed = speed;
        speed *= 1.3f;
    }
    ShowWhen(AddAnswer(parent, "No", 0, "Answer.StopWaiting"), "GUIMenu.Messagebox.VisibleActivity", "1");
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

    AddInput(body);
    AddActivity(body);
    Button &yes = AddAnswer(body, "Yes", -100);
    Button &no = AddAnswer(body, "No", 100);
    LinkAnswers(yes, no);
    for (Button *button : {&yes, &no})
    {
        ShowWhen(*button, "GUIMenu.Messagebox.VisibleTextInput", "0");
    }
    ShowWhen(no, "GUIMenu.Messagebox.VisibleActivity", "0");
    PreferFocus(no); // the safe answer if the player presses twice by mistake
    PreferFocus(AddAnswer(body, "Confirm", 0));
    page.Write(data, Names::kGlobalPagesFile);
}
}
