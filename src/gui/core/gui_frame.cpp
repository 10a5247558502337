#include "gui/core/gui_frame.h"

#include "core/input/devices.h"
#include "core/input/menu_input.h"
#include "core/input/text_entry.h"
#include "core/threads/main_thread.h"
#include "core/window/main_window.h"
#include "gui/core/animation.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/message_box.h"
#include "gui/core/object_types.h"
#include "gui/core/virtual_screen.h"
#include "gui/gui.h"
#include "render/core/render_textures.h"

namespace Kovra
{
static u32 sUpdateDepth; // a command may load something, and the loading page is updated meanwhile
static u32 sInputFlags;
static bool sIsInputArmed;
static u32 sEditedWidget;
static const MenuPage *sPressedPage;
static bool sWantsOutputTexture;
static bool sHasOutputTexture;

void SkipGUIInput()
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

static void EndTextEdit(GUIObject *widget, bool accepted)
{
    sEditedWidget = 0;
    EndTextEntry();
    if (widget)
    {
        widget->EndEdit(accepted);
    }
}

void EndTextEdit(bool accepted)
{
    if (sEditedWidget != 0)
    {
        EndTextEdit(FindGUIObject(sEditedWidget), accepted);
    }
}

void EndTextEditOn(const MenuPage &page)
{
    if (GUIObject *widget = page.FindChildById(sEditedWidget))
    {
        EndTextEdit(widget, false);
    }
}

/// A pad can't type, but it must get out of the field again.
static TextEntryResult ReadPadInTextEdit()
{
    const bool goesOn = IsMenuActionActive(kMenuAccept) || IsMenuActionActive(kMenuUp) || IsMenuActionActive(kMenuDown);
    return !IsPadInUse()                     ? TextEntryResult::Going
           : goesOn                          ? TextEntryResult::Confirmed
           : IsMenuActionActive(kMenuCancel) ? TextEntryResult::Cancelled
                                             : TextEntryResult::Going;
}

static void UpdateTextEdit()
{
    TextEntryResult result = sEditedWidget != 0 ? UpdateTextEntry() : TextEntryResult::Going;
    // If there are input flags, this frame's press has opened the field.
    if (result == TextEntryResult::Going && sEditedWidget != 0 && sInputFlags == 0)
    {
        result = ReadPadInTextEdit();
    }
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

void DeleteReleasedGUIObjects()
{
    DeleteReleasedObjects();
    DeleteReleasedAnimations();
    DeleteFinishedMessageBoxes();
}

void UpdateGUI()
{
    CheckMainThread();
    ++sUpdateDepth;
    if (sWantsOutputTexture && !sHasOutputTexture)
    {
        sHasOutputTexture = gGuiRenderTexture.Create();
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
    if (--sUpdateDepth == 0)
    {
        DeleteReleasedGUIObjects();
    }
}

void ResetGUIState()
{
    EndTextEdit(false);
    CloseAllMessageBoxes();
    StopAllGUISounds();
    DestroyAllMenuPages();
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
    FollowLoadSets(true);
    gWindowHooks.mRefreshGuiLayout = RefreshGuiPageLayout;
    RefreshGuiPageLayout();
}

void ShutdownGUI()
{
    gWindowHooks.mRefreshGuiLayout = nullptr;
    ClearPendingMessageBoxes();
    ResetGUIState();
    DeleteReleasedGUIObjects();
    FollowLoadSets(false);
    SetMenuInputActive(false);
    DestroyMenuInputMap();
}
}
