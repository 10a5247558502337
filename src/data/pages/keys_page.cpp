// What the player does, each with its key. Who presses one is asked for another.

#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "data/pages/option_list.h"
#include "game/moves/player/key_commands.h"
#include "resources/data_names.h"

namespace Kovra
{
#define KEYS(name) "Profile.CMD.Control." name

static Button &AddKeyLine(GUIObject &parent, const Rect &place, u32 command)
{
    constexpr f32 kKeyWidth = 170, kTextSize = 0.66f;
    char number[16];
    char text[64];
    FormatString(number, sizeof(number), "%d", command);
    FormatString(text, sizeof(text), "Keys.%s", GetKeyCommandName(command));
    Button &button = AddObject<Button>(parent, place, GetKeyCommandName(command));
    button.mButtonFlags = Button::ClosesPage;
    BindInput(button, kInputAccept, KEYS("Configuration.ChangeKey"), number);
    button.mInputBindings.mEntries[0].mTarget = HashName(Names::kPressKeyPage);

    const Vector2 size = GetRectSize(place);
    Vector4 lit = Look::kAccent;
    lit.w = 0.16f;
    Animate(AddShade(button, {{}, size}, lit), Look::kFocusFade);
    const Rect label = MakePlace(30, 0, size.x - kKeyWidth - 40, size.y);
    Animate(AddText(button, label, text, kTextSize, Look::kMuted), Look::kFocusColour);
    const Rect right = MakePlace(size.x - kKeyWidth, 0, kKeyWidth, size.y);
    TextElement &key = AddText(button, right, nullptr, kTextSize, Look::kBright);
    FillFrom(key, KEYS("Configuration.Keys"));
    key.GetOrCreateCommands().mPopulateNumber = command;
    return button;
}

static void AddListPage(DataSet &data)
{
    constexpr u32 kRows = kKeyCommandCount / 2;
    constexpr f32 kTop = 152, kRow = 29, kWidth = 500;
    PageBuilder page("KeyOptions");
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mUpdateCommand, "Frontend.Options.ControlLayout.OnUpdate");
    AddHeading(page.GetBody(), "Options.Keys", 140);
    // The picture's lit windows lie behind them.
    constexpr f32 kFirstColumn = Look::kMargin - 30, kSecondColumn = kFirstColumn + kWidth + 60;
    AddImage(page.GetBody(),
             MakePlace(kFirstColumn, kTop, kSecondColumn + kWidth - kFirstColumn, kRow * kRows),
             MakePaint(0x0A0B1A, 0.62f));
    std::vector<GUIWidget *> lines;
    for (u32 command = 0; command < kKeyCommandCount; ++command)
    {
        const f32 x = command < kRows ? kFirstColumn : kSecondColumn;
        const f32 y = kTop + kRow * static_cast<f32>(command % kRows);
        lines.push_back(&AddKeyLine(page.GetBody(), MakePlace(x, y, kWidth, kRow), command));
    }
    for (u32 row = 0; row < kRows; ++row)
    {
        lines[row]->mNeighbours[GUIWidget::Right] = lines[row + kRows]->GetId();
        lines[row + kRows]->mNeighbours[GUIWidget::Left] = lines[row]->GetId();
    }
    OptionList list(page.GetBody(), kTop + kRow * kRows + 6);
    list.AddLevel("Keys.PadLayout", "Frontend.Options.Controls.Layout", "Frontend.Options.Controls.CMD.Layout");
    list.AddAction({.mKey = "Options.Reset", .mCommand = KEYS("OnResetPressed")});
    list.AddAction({.mKey = "Options.Back", .mIsBack = true, .mGoesBack = true});
    list.Link(lines);
    page.AddHints(true);
    page.Write(data, Names::kOptionsPagesFile);
}

static void AddPressKeyPage(DataSet &data)
{
    PageBuilder page(Names::kPressKeyPage);
    page.ShowBackdrop();
    page.AllowGoingBack();
    SetBindingName(page.GetPage().mUpdateCommand, KEYS("UpdateGetKey"));
    Group &body = page.GetBody();
    FillFrom(AddText(body, MakeCentredPlace(250, 800, 60), nullptr, 1.2f, Look::kAccent, kTextCentre),
             KEYS("Configuration.EditedCommand"));
    AddText(body, MakeCentredPlace(325, 1000, 44), "Keys.Press", Look::kItemSize, Look::kBright, kTextCentre);
    AddText(body, MakeCentredPlace(385, 800, 34), "Keys.Press.Note", Look::kHintSize, Look::kMuted, kTextCentre);
    page.Write(data, Names::kOptionsPagesFile);
}
#undef KEYS

void AddKeyPages(DataSet &data)
{
    AddListPage(data);
    AddPressKeyPage(data);
}
}
