#include "frontend/screens/key_options.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/containers/dynamic_array.h"
#include "core/input/devices.h"
#include "core/input/key_codes.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "frontend/screens/confirm_box.h"
#include "frontend/screens/player_options.h"
#include "game/moves/player/key_commands.h"
#include "game/moves/player/player_actions.h"
#include "gui/core/open_pages.h"
#include "gui/core/page_registry.h"
#include "gui/draw2d/button_glyphs.h"
#include "gui/draw2d/button_signs.h"
#include "gui/widgets/list_box.h"
#include "resources/blueprints/input_bindings.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <iterator>
#include <utility>

namespace Kovra
{
static u32 sEdited;      // command that gets a new key
static u32 sWanted;      // the chosen key, which another command would lose
static i32 sBoundLayout; // pad layout that was last applied

/// Returns false for keys that menus, votes, the console and the system need, and for input that isn't a key press.
static bool CanBeChosen(u32 key)
{
    constexpr u8 kReserved[] = {kKeyShift,
                                kKeyControl,
                                kKeyAlt, // code for either key; the left and the right one have their own, too
                                kKeyEscape,
                                kKeyLeftSystem,
                                kKeyRightSystem,
                                kKeyMenu,
                                kKeyPrint,
                                kKeyBackQuote,
                                kKeyNumLock,
                                kKeyScrollLock,
                                kKeyF1,
                                kKeyF1 + 1};
    for (const u32 reserved : kReserved)
    {
        if (key == reserved)
        {
            return false;
        }
    }
    return key != 0 && key < kNoInput && (key < kMouseDoubleClickLeft || key > kMouseDoubleClickRight) &&
           (key < kMouseUp || key > kMouseRight);
}

bool HasPendingRebind()
{
    return IsMenuPageOpen(HashName(Names::kPressKeyPage));
}

void ResetPendingRebind()
{
    if (MenuPage *page = FindMenuPage(HashName(Names::kPressKeyPage)))
    {
        GoBackFromPage(*page);
        CloseMenuPage(page->GetId());
    }
}

static const char16_t *FindCommandText(const char *group, const char *name)
{
    char key[64];
    FormatString(key, sizeof(key), "%s.%s", group, name);
    return FindText(HashName(Names::kMenuTexts), HashName(key));
}

/// Returns another command that would lose the key, or kKeyCommandCount if there is none.
static u32 FindOwner(u32 key)
{
    u32 command = 0;
    while (command < kKeyCommandCount &&
           (command == sEdited || GetCommandKey(command) != key || MayShareKey(command, sEdited)))
    {
        ++command;
    }
    return command;
}

static void TakeKey(u32 key)
{
    for (u32 owner; (owner = FindOwner(key)) < kKeyCommandCount;)
    {
        SetCommandKey(owner, kNoInput);
    }
    SetCommandKey(sEdited, key);
    SavePlayerOptions(true);
    ResetPendingRebind();
}

static void ChooseKey(u32 key)
{
    sWanted = key;
    if (const u32 owner = FindOwner(key); owner < kKeyCommandCount)
    {
        const char16_t *name = FindCommandText("Keys", GetKeyCommandName(owner));
        return ShowConfirmBoxAbout(Names::kTakeKeyQuestion, name ? name : u"", [] { TakeKey(sWanted); });
    }
    TakeKey(key);
}

/// Called in each frame of the page that asks for a key. Backspace can be chosen here, but goes back everywhere else.
static bool WaitForKey()
{
    const MenuPage *page = GetFocusedPage();
    if (!page || page->GetId() != HashName(Names::kPressKeyPage) || !page->IsPageAcceptingInput())
    {
        return true;
    }
    if (IsInputButtonDown(kKeyboardMouse, kKeyEscape) || IsInputButtonDown(kFirstPad, kPadB))
    {
        ResetPendingRebind();
        return true;
    }
    for (u32 key = kNoInput; key-- > 0;)
    {
        if (CanBeChosen(key) && IsInputButtonDown(kKeyboardMouse, key))
        {
            ChooseKey(key);
            return true;
        }
    }
    return true;
}

static bool PrintText(const char *group, const char *name)
{
    const char16_t *text = FindCommandText(group, name);
    return ConsolePrintLine(text ? text : u"");
}

static bool PrintCommand(u32 command)
{
    return PrintText("Keys", GetKeyCommandName(command));
}

/// Prints the movement keys, usually "W A S D", in a text that says what they are for.
static bool PrintMoveKeysIn(const char16_t *format)
{
    char16_t keys[128] = u"";
    char16_t text[256];
    u32 length = 0;
    for (u32 command = 0; command < 4; ++command)
    {
        char16_t character[2];
        const char16_t *name = GetInputName(GetCommandKey(command), character);
        length += FormatWideString(keys + length, 128 - length, command ? u" %s" : u"%s", name ? name : u"-");
    }
    FormatWideString(text, std::size(text), format, keys);
    return ConsolePrintLine(text);
}

/// Shown to players who are waiting for their first level.
static bool PrintFirstKeys()
{
    const char16_t *format = FindCommandText("Loading", "Keys");
    return format && PrintMoveKeysIn(format);
}

namespace
{
/// A line of the list: a command, or the heading above the first command of a group.
struct KeyLine
{
    const char *mGroup; // null: no heading
    u32 mCommand;
};
}

static DynamicArray<KeyLine> sLines;
static i32 sSelectedLine; // console variable

static void FillLines()
{
    sLines.TruncateArray(0);
    const char *group = nullptr;
    for (u32 command = 0; command < kKeyCommandCount; ++command)
    {
        if (const char *previous = std::exchange(group, GetKeyCommandGroup(command)); group != previous)
        {
            sLines.GrowAndAppend({group, command});
        }
        sLines.GrowAndAppend({nullptr, command});
    }
}

static bool PrintLineText(const KeyLine &line)
{
    return line.mGroup ? PrintText("KeyGroup", line.mGroup) : PrintCommand(line.mCommand);
}

static bool PrintIsHeading(const KeyLine &line)
{
    return ConsolePrint(u"%d", line.mGroup != nullptr);
}

static bool PrintKey(const KeyLine &line)
{
    char16_t character[2];
    const char16_t *name = line.mGroup ? u"" : GetInputName(GetCommandKey(line.mCommand), character);
    return ConsolePrintLine(name ? name : u"-");
}

static bool StartEditing(const KeyLine &line)
{
    sEdited = line.mGroup ? sEdited : line.mCommand;
    return line.mGroup || LeadToPage(HashName(Names::kPressKeyPage));
}

/// For commands that take the index of a line.
template <bool (*Function)(const KeyLine &)>
static bool ForLine(i32 line, bool)
{
    return static_cast<u32>(line) < sLines.GetCount() && Function(sLines[static_cast<u32>(line)]);
}

// The pad

static bool ListLayout(i32 layout, bool)
{
    static constexpr const char *kNames[ControlChoice::kPadLayouts] = {"Standard", "Sticks", "Triggers"};
    return layout >= 0 && layout < ControlChoice::kPadLayouts && PrintText("PadLayout", kNames[layout]);
}

namespace
{
/// A pad button, named after one of its actions. Its text is that of the key for the action.
struct PadLine
{
    PlayerAction mAction;
    const char *mName;
};
constexpr PadLine kPadLines[] = {{PlayerAction::Fire, "Fire"},
                                 {PlayerAction::Aim, "Aim"},
                                 {PlayerAction::ToggleScope, "Scope"},
                                 {PlayerAction::Interact, "Use"},
                                 {PlayerAction::ContextMove, "Vault"},
                                 {PlayerAction::Crouch, "Crouch"},
                                 {PlayerAction::Cover, "Cover"},
                                 {PlayerAction::ToggleFast, "Sprint"},
                                 {PlayerAction::NextWeapon, "NextWeapon"},
                                 {PlayerAction::ReadyItem, "Throw"},
                                 {PlayerAction::PreviousItem, "PreviousItem"},
                                 {PlayerAction::NextItem, "NextItem"},
                                 {PlayerAction::SwapShoulder, "Shoulder"},
                                 {PlayerAction::ToggleBinoculars, "Binoculars"},
                                 {PlayerAction::ShowMarkers, "Map"},
                                 {PlayerAction::Talk, "Talk"}};

u32 sEditedLine;     // index into kPadLines
bool sAwaitsRelease; // the button that selected the line is still pressed
}

static u32 FindPressedButton()
{
    for (u32 button = kPadA; button <= kPadRightStick; ++button)
    {
        if (button != kPadStart && IsInputButtonDown(kFirstPad, button))
        {
            return button;
        }
    }
    return kNoInput;
}

/// Called in each frame of the page that asks for a button. The pad's start button leaves it, as Escape does.
static bool WaitForButton()
{
    MenuPage *page = GetFocusedPage();
    if (!page || page->GetId() != HashName(Names::kPressButtonPage) || !page->IsPageAcceptingInput())
    {
        return true;
    }
    const u32 button = FindPressedButton();
    const bool isLeft = IsInputButtonDown(kFirstPad, kPadStart) || IsInputButtonDown(kKeyboardMouse, kKeyEscape);
    sAwaitsRelease &= button != kNoInput;
    if (!isLeft && (sAwaitsRelease || button == kNoInput))
    {
        return true;
    }
    if (!isLeft)
    {
        ExchangePadButtons(GetActionPadButton(u32(kPadLines[sEditedLine].mAction)), button);
        BindPlayerControls();
        SavePlayerOptions(true);
    }
    GoBackFromPage(*page);
    return true;
}

static bool PrintButtonUse(u32 line)
{
    return PrintText("Keys", kPadLines[line].mName);
}

static bool PrintButton(u32 line)
{
    const u32 button = GetActionPadButton(u32(kPadLines[line].mAction));
    const char16_t sign[] = {GetPadButtonCode(button), u'\0'};
    return ConsolePrintLine(*sign ? sign : u"-");
}

static bool StartEditingButton(u32 line)
{
    sEditedLine = line;
    sAwaitsRelease = true;
    return LeadToPage(HashName(Names::kPressButtonPage));
}

template <bool (*Function)(u32)>
static bool ForPadLine(i32 line, bool)
{
    return static_cast<u32>(line) < std::size(kPadLines) && Function(static_cast<u32>(line));
}

static bool ResetButtons()
{
    SetPadButtons({});
    BindPlayerControls();
    SavePlayerOptions(true);
    return true;
}

static bool FollowLayout()
{
    if (sBoundLayout != gControlChoice.mPadLayout)
    {
        sBoundLayout = gControlChoice.mPadLayout;
        BindPlayerControls();
        SavePlayerOptions(true);
    }
    return true;
}

static bool ResetKeys()
{
    ResetCommandKeys();
    ResetMouseOptions();
    SavePlayerOptions(true);
    return true;
}

static bool AskToReset()
{
    ShowConfirmBox(Names::kResetControlsQuestion, [] { ResetKeys(); });
    return true;
}

static bool UpdateList()
{
    if (ListBox *list = AsListBox(FindGUIWidget(HashName("KeyOptions.List"))))
    {
        list->SetListBoxEntryCount(sLines.GetCount());
    }
    return true;
}

void RegisterKeyOptionCommands()
{
#define KEYS(name) u"Profile.CMD.Control." name
    gControlChoice = {};
    sBoundLayout = 0;
    FillLines();
    sSelectedLine = 1; // the first command, below its heading
    RegisterIntVariable(KEYS("Configuration.Line"), &sSelectedLine, 0, static_cast<i32>(sLines.GetCount()) - 1);
    RegisterUnsignedCommand(KEYS("Configuration.Commands"), ForLine<PrintLineText>);
    RegisterUnsignedCommand(KEYS("Configuration.IsHeading"), ForLine<PrintIsHeading>);
    RegisterUnsignedCommand(KEYS("Configuration.Keys"), ForLine<PrintKey>);
    RegisterUnsignedCommand(KEYS("Configuration.ChangeKey"), ForLine<StartEditing>);
    RegisterCommand(KEYS("Configuration.EditedCommand"), [] { return PrintCommand(sEdited); });
    RegisterCommand(KEYS("Configuration.MoveKeys"), [] { return PrintMoveKeysIn(u"%s"); });
    RegisterCommand(KEYS("Configuration.FirstKeys"), PrintFirstKeys);
    RegisterCommand(KEYS("UpdateGetKey"), WaitForKey);
    RegisterCommand(KEYS("OnResetPressed"), AskToReset);
    RegisterIntVariable(
        u"Frontend.Options.Controls.Layout", &gControlChoice.mPadLayout, 0, ControlChoice::kPadLayouts - 1);
    RegisterUnsignedCommand(u"Frontend.Options.Controls.CMD.Layout",
                            [](i32, bool noArgument) { return ListLayout(gControlChoice.mPadLayout, noArgument); });
    RegisterCommand(KEYS("ResetToDefault"), ResetKeys);
    RegisterUnsignedCommand(KEYS("Pad.Commands"), ForPadLine<PrintButtonUse>);
    RegisterUnsignedCommand(KEYS("Pad.Buttons"), ForPadLine<PrintButton>);
    RegisterUnsignedCommand(KEYS("Pad.ChangeButton"), ForPadLine<StartEditingButton>);
    RegisterCommand(KEYS("Pad.EditedCommand"), [] { return PrintButtonUse(sEditedLine); });
    RegisterCommand(KEYS("Pad.UpdateGetButton"), WaitForButton);
    RegisterCommand(KEYS("Pad.Reset"), ResetButtons);
    RegisterCommand(KEYS("UpdateKeyboardMouseList"), UpdateList);
    RegisterUnsignedCommand(u"Frontend.Options.ControlLayout.ListLayout", ListLayout);
    RegisterCommand(u"Frontend.Options.ControlLayout.OnInit", [] { return true; });
    RegisterCommand(u"Frontend.Options.ControlLayout.OnDeInit", FollowLayout);
    RegisterCommand(u"Frontend.Options.ControlLayout.OnUpdate", FollowLayout);
#undef KEYS
}
}
