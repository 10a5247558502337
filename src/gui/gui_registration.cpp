#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/name_hash.h"
#include "gui/core/animation.h"
#include "gui/core/gui_frame.h"
#include "gui/core/gui_sounds.h"
#include "gui/gui.h"
#include "resources/chunks/chunk_file.h"

#include <climits>

namespace Kovra
{
// Ids, for data and game code to read.
static i32 sActiveWidget;
static i32 sLastActiveWidget;
static i32 sFocusedPage;

static bool sIsInputSuppressed;
static bool sAllowsBack;

void SetActiveWidget(u32 id)
{
    const i32 widget = static_cast<i32>(id);
    if (widget != sActiveWidget)
    {
        sLastActiveWidget = sActiveWidget;
        sActiveWidget = widget;
    }
}

void PublishFocusedPage(u32 id)
{
    sFocusedPage = static_cast<i32>(id);
}

void PublishPageState(const MenuPage *focusedPage, bool isInputSuppressed)
{
    sAllowsBack = focusedPage && focusedPage->IsBackAllowed();
    sIsInputSuppressed = isInputSuppressed;
}

static bool OpenPageCommand(const char *name, bool)
{
    OpenMenuPage(HashName(name));
    return true;
}

static bool ChangePageCommand(const char *name, bool)
{
    CloseMenuPage(GetCurrentMenuPageName());
    OpenMenuPage(HashName(name));
    return true;
}

static bool PlayMusicTrackCommand(const char *, bool)
{
    // Old pages still ask for it. Music follows the cues of event actions.
    return true;
}

static bool StopMusicCommand()
{
    if (gGUISoundHooks.mStopMusic)
    {
        gGUISoundHooks.mStopMusic();
    }
    return true;
}

void RegisterGUIMenuCommands()
{
    RegisterIntVariable(u"GUIMenu.ActiveWidget", &sActiveWidget, INT_MIN, INT_MAX);
    RegisterIntVariable(u"GUIMenu.LastActiveWidget", &sLastActiveWidget, INT_MIN, INT_MAX);
    RegisterIntVariable(u"GUIMenu.FocusedPage", &sFocusedPage, INT_MIN, INT_MAX);
    RegisterBoolVariable(u"GUIMenu.SuppressingInput", &sIsInputSuppressed);
    RegisterBoolVariable(u"GUIMenu.AllowBack", &sAllowsBack);
    RegisterTextCommand(
        u"GUIMenu.OpenPage", OpenPageCommand, "Opens a menu page with the given name. Never sets back link");
    RegisterTextCommand(u"GUIMenu.ChangePage",
                        ChangePageCommand,
                        "Opens menu page with the given name and closes current one. Never sets back link");
    RegisterTextCommand(
        u"GUIMenu.PlayMusicTrack", PlayMusicTrackCommand, "Plays a music name with the specified name.");
    RegisterCommand(u"GUIMenu.StopMusic", StopMusicCommand, "Stops the current music from playing.");
}

void RegisterGUIChunkReaders()
{
    SetChunkReader(ChunkCode("UIMP"), ReadPageChunk);
    SetChunkReader(ChunkCode("UIAN"), ReadAnimationsChunk);
    SetChunkReader(ChunkCode("UIAU"), ReadGUISoundTable);
}
}
