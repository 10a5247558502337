#include "gui/core/gui_frame.h"

#include "core/input/menu_input.h"
#include "core/input/text_entry.h"
#include "core/threads/main_thread.h"
#include "gui/core/animation.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/message_box.h"
#include "gui/core/object_types.h"
#include "gui/core/virtual_screen.h"
#include "gui/gui.h"

namespace Kovra
{
GUIHooks gGUIHooks;

static u32 sInputFlags;
static bool sIsInputArmed;
static u32 sEditedWidget;
static const MenuPage *sPressedPage;
static bool sWantsOutputTexture;
static bool sHasOutputTexture;
static bool sIsUpdating;
static bool sWantsReset;

void SkipInputOfFrame()
{
    sIsInputArmed = false;
}

void RequestGUIOutputTexture()
{
    sWantsOutputTexture = true;
}

bool HasGUIOutputTexture()
{
    return sHasOutputTexture;
}

u32 GetGUIInputFlags()
{
    return sInputFlags;
}

bool ClaimButtonPress(const MenuPage &page)
{
    sPressedPage = sPressedPage ? sPressedPage : &page;
    return sPressedPage == &page;
}

void SetEditedWidget(u32 id)
{
    sEditedWidget = id;
}

u32 GetEditedWidget()
{
    return sEditedWidget;
}

void EndTextEdit(bool accepted)
{
    const u32 id = sEditedWidget;
    sEditedWidget = 0;
    if (id != 0)
    {
        EndTextEntry();
        if (GUIObject *widget = FindGUIObject(id))
        {
            widget->EndEdit(accepted);
        }
    }
}

static void UpdateTextEdit()
{
    const TextEntryResult result = sEditedWidget != 0 ? UpdateTextEntry() : TextEntryResult::Going;
    if (result != TextEntryResult::Going)
    {
        EndTextEdit(result == TextEntryResult::Confirmed);
    }
}

static bool IsAnyPageWaiting()
{
    for (const OpenPageRecord &record : GetOpenPageRecords())
    {
        if (IsWaitingForClosingPage(*record.mPage))
        {
            return true;
        }
    }
    return false;
}

/// Pages, boxes and animations, once nothing uses them any more.
static void DeleteWhatHasGone()
{
    if (sWantsReset)
    {
        ResetGUIState();
    }
    DeleteReleasedPages();
    DeleteFinishedMessageBoxes();
}

void UpdateGUI()
{
    CheckMainThread();
    sIsUpdating = true;
    if (sWantsOutputTexture && !sHasOutputTexture)
    {
        sHasOutputTexture = gGUIHooks.mCreateOutputTexture && gGUIHooks.mCreateOutputTexture();
        sWantsOutputTexture = sHasOutputTexture;
    }
    UpdateMessageBoxes();
    ReleaseFinishedGUISounds();
    sPressedPage = nullptr;
    sInputFlags = sIsInputArmed ? ReadGUINavigationInput() : 0;
    UpdateOpenPages(sInputFlags);
    UpdateTextEdit();
    sIsInputArmed = true;
    PublishPageState(GetFocusedPage(), IsAnyPageWaiting());
    sIsUpdating = false;
    DeleteWhatHasGone();
}

void ResetGUIState()
{
    sWantsReset = sIsUpdating;
    if (sIsUpdating)
    {
        return;
    }
    EndTextEdit(false);
    CloseAllMessageBoxes();
    StopAllGUISounds();
    DestroyAllMenuPages();
    DeleteReleasedPages();
    DeleteFinishedMessageBoxes();
    ReleaseGUIAnimations();
    sWantsOutputTexture = false;
}

void InitialiseGUI()
{
    CheckMainThread();
    ResetGUIState();
    ResetDefaultNames();
    ResetPageFrame();
    ClearGUISoundTable();
    sInputFlags = 0;
    sHasOutputTexture = false;
    BuildMenuInputMap();
    RegisterGUIMenuCommands();
    RegisterMessageBoxCommands();
    RegisterGUIChunkReaders();
    RefreshGuiPageLayout();
}

void ShutdownGUI()
{
    ClearPendingMessageBoxes();
    ResetGUIState();
    SetMenuInputActive(false);
    DestroyMenuInputMap();
}
}
