#include "gui/core/message_box_page.h"

#include "core/console/registry.h"
#include "gui/core/message_box.h"
#include "gui/gui.h"
#include "gui/widgets/text_box.h"

#include <climits>

namespace Kovra
{
static constexpr u32 kNoFlags = ~0u;

static u32 sAppliedFlags = kNoFlags;
static const MessageBox *sAppliedBox; // only to be compared
static u32 sPageBelow;

// The page's widgets follow these.
static bool sShowYes;
static bool sShowNo;
static bool sShowConfirm;
static bool sShowTextInput;
static bool sShowNumericInput;
static bool sShowActivity;
static i32 sYesStatus;
static i32 sNoStatus;
static i32 sConfirmStatus;
static char16_t sTextInput[32];
static i32 sNumericInput;

u32 GetPageBelowMessageBox()
{
    return sPageBelow;
}

void SetPageBelowMessageBox(u32 id)
{
    sPageBelow = id;
}

static void RememberPageBelow()
{
    const u32 current = GetCurrentMenuPageName();
    sPageBelow = current != kMessageBoxPage ? current : sPageBelow;
}

bool OpenMessageBoxPage()
{
    if (!IsMenuPageOpen(kMessageBoxPage) || IsMenuPageClosing(kMessageBoxPage))
    {
        RememberPageBelow();
        sAppliedFlags = kNoFlags;
        sYesStatus = 0;
        sNoStatus = 0;
        sConfirmStatus = 0;
        return OpenMenuPage(kMessageBoxPage, true, true);
    }
    if (IsMenuPageListedOpen(kMessageBoxPage) && GetCurrentMenuPageName() != kMessageBoxPage)
    {
        RememberPageBelow();
        SetFocusedPage(FindMenuPage(kMessageBoxPage));
    }
    return true;
}

void CloseMessageBoxPage()
{
    CloseMenuPage(kMessageBoxPage);
}

static void ShowButtons(u32 flags)
{
    const u32 buttons = flags & MessageBox::Buttons;
    sShowYes = buttons == MessageBox::YesNo || buttons == MessageBox::YesNoWithStatus;
    sShowNo = sShowYes || buttons == MessageBox::No;
    sShowConfirm = buttons == MessageBox::Confirm || buttons == MessageBox::ConfirmWithStatus;
    if (sShowConfirm)
    {
        sConfirmStatus = buttons == MessageBox::ConfirmWithStatus;
    }
    if (sShowNo)
    {
        sYesStatus = buttons == MessageBox::YesNoWithStatus;
        sNoStatus = buttons != MessageBox::YesNo;
    }
}

void ApplyHeadFlags()
{
    const MessageBox *box = GetFirstMessageBox();
    if (!box || (box == sAppliedBox && box->GetFlags() == sAppliedFlags))
    {
        return;
    }
    sAppliedBox = box; // another question begins with its own first choice, or a press would answer the wrong one
    sAppliedFlags = box->GetFlags();
    TextBox::LeaveEdit(); // the keys are for the question, not for a field behind it
    ShowButtons(sAppliedFlags);
    sShowTextInput = sAppliedFlags & MessageBox::TextInput;
    sShowNumericInput = sAppliedFlags & MessageBox::NumericInput;
    sShowActivity = sAppliedFlags & MessageBox::Activity;
    MenuPage *page = FindMenuPage(kMessageBoxPage);
    if (IsMenuPageListedOpen(kMessageBoxPage))
    {
        page->ReapplyVisibility();
        page->FocusInitialWidget();
        if (page->FindWidget(box->mFirstChoice))
        {
            page->ChangeFocus(box->mFirstChoice);
        }
    }
    else if (page)
    {
        page->mPendingFocusId = box->mFirstChoice;
    }
}

static bool OpenCommand(const char *name, bool)
{
    ShowNamedMessageBox(name);
    return true;
}

/// Data asks for rows; the box is the first and only one.
static bool PopulateDialogCommand(i32 row, bool)
{
    MessageBox *box = row != 0 ? nullptr : GetFirstMessageBox();
    return box && box->PopulateText();
}

static bool PopulateNumericLabelCommand(i32 row, bool)
{
    MessageBox *box = row != 0 ? nullptr : GetFirstMessageBox();
    return box && box->PopulateNumericLabel();
}

static bool AcceptCommand()
{
    AnswerMessageBox(true);
    return true;
}

static bool DeclineCommand()
{
    AnswerMessageBox(false);
    return true;
}

void RegisterMessageBoxCommands()
{
    RegisterTextCommand(u"GUIMenu.Messagebox.Open", OpenCommand);
    RegisterUnsignedCommand(u"GUIMenu.Messagebox.PopulateDialog", PopulateDialogCommand);
    RegisterUnsignedCommand(u"GUIMenu.Messagebox.PopulateNumericLabel", PopulateNumericLabelCommand);
    RegisterCommand(u"GUIMenu.Messagebox.AcceptXButtonYes", AcceptCommand);
    RegisterCommand(u"GUIMenu.Messagebox.AcceptXButtonNo", DeclineCommand);
    RegisterCommand(u"GUIMenu.Messagebox.AcceptXButtonConfirm", AcceptCommand);
    RegisterBoolVariable(u"GUIMenu.Messagebox.VisibleButtonYes", &sShowYes);
    RegisterBoolVariable(u"GUIMenu.Messagebox.VisibleButtonNo", &sShowNo);
    RegisterBoolVariable(u"GUIMenu.Messagebox.VisibleButtonConfirm", &sShowConfirm);
    RegisterBoolVariable(u"GUIMenu.Messagebox.VisibleNumericInput", &sShowNumericInput);
    RegisterBoolVariable(u"GUIMenu.Messagebox.VisibleTextInput", &sShowTextInput);
    RegisterBoolVariable(u"GUIMenu.Messagebox.VisibleActivity", &sShowActivity);
    RegisterStringVariable(u"GUIMenu.Messagebox.TextInput", sTextInput, 32)->mSecret = true; // passwords
    RegisterIntVariable(u"GUIMenu.Messagebox.NumericInput", &sNumericInput, INT_MIN, INT_MAX);
    RegisterIntVariable(u"GUIMenu.Messagebox.StatusTextButtonYes", &sYesStatus, 0, 100);
    RegisterIntVariable(u"GUIMenu.Messagebox.StatusTextButtonNo", &sNoStatus, 0, 100);
    RegisterIntVariable(u"GUIMenu.Messagebox.StatusTextButtonConfirm", &sConfirmStatus, 0, 100);
}
}
