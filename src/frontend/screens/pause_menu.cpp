#include "frontend/screens/pause_menu.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/input/action_map.h"
#include "core/input/devices.h"
#include "core/input/key_codes.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"
#include "entity/classes/logic/logic_hooks.h"
#include "gui/core/message_box.h"
#include "gui/core/message_box_page.h"
#include "gui/draw2d/gui_overlay.h"
#include "gui/gui.h"
#include "resources/data_names.h"
#include "world/flow/game_settings.h"
#include "world/flow/level_pages.h"
#include "world/flow/level_states.h"
#include "world/flow/screen_fade.h"

namespace Kovra
{
static constexpr f32 kLeastTimeScale = 0.000001f;
static constexpr u32 kPauseAction = 0;

static bool sIsRequested;
static bool sIsPaused;
static ActionMap sKeys;

void SetTimeScale(f32 scale)
{
    gFrameTimer.mTimeScale = scale > 0 && scale < kLeastTimeScale ? 0 : scale;
}

bool IsGamePaused()
{
    return sIsPaused;
}

void SetLocalPauseRequest(bool isOn)
{
    sIsRequested = isOn;
}

bool IsPauseMenuShown(bool failsIfClosing, bool needsActive)
{
    return IsMenuPageShown(GetLevelPage(kPagePause), failsIfClosing, needsActive);
}

/// While the page fades in or out, the world is seen through it.
static bool DoesPauseMenuHideWorld()
{
    return IsPauseMenuShown(true, true) && FindMenuPage(GetLevelPage(kPagePause))->GetState() == kPageOpen;
}

void RequestPauseMenu()
{
    // Without its page nothing could end the pause. After the player's death there is nothing to go on with.
    if (GetLevelState() == LevelState::Play && FindMenuPage(GetLevelPage(kPagePause)) &&
        !IsMenuPageListedOpen(HashName(Names::kGameOverPage)))
    {
        SetLocalPauseRequest(true);
    }
}

static void RequestPauseOnMinimise()
{
    if (!IsMultiplayerGame() && !gGameSettings.mIsBenchmark)
    {
        RequestPauseMenu();
    }
}

static bool DoesAnyPagePauseGame()
{
    for (const OpenPageRecord &record : GetOpenPageRecords())
    {
        if (record.mOpen && record.mPage->mPageFlags & kPauseGame)
        {
            return true;
        }
    }
    return false;
}

void UpdatePause()
{
    if (GetActionValue(sKeys, kPauseAction) != 0)
    {
        RequestPauseMenu();
    }
    const bool mayOpen = GetLevelState() == LevelState::Play && ScreenFadeAllowsMenus() && !GetFocusedPage();
    if (sIsRequested && mayOpen && !IsPauseMenuShown(true))
    {
        OpenMenuPage(GetLevelPage(kPagePause), true, true);
    }
    const bool isPaused = (sIsRequested && !IsMultiplayerGame()) || (DoesAnyPagePauseGame() && !IsPauseMenuShown());
    if (isPaused != sIsPaused)
    {
        sIsPaused = isPaused;
        SetTimeScale(isPaused ? 0 : 1);
    }
}

void ResetPauseForLevel()
{
    sIsRequested = false;
    sIsPaused = false;
    SetTimeScale(1);
}

static bool UpdatePausePage(bool showHelp)
{
    if (showHelp || sIsRequested)
    {
        return true;
    }
    if (GetFirstMessageBox() || IsMenuPageOpen(kMessageBoxPage))
    {
        CloseAllMessageBoxes();
    }
    else if (IsPauseMenuShown(true))
    {
        CloseMenuPage(GetLevelPage(kPagePause));
    }
    return true;
}

static bool Resume(bool showHelp)
{
    if (!showHelp)
    {
        SetLocalPauseRequest(false);
    }
    return true;
}

static bool PrintIsInCutscene(bool showHelp)
{
    return showHelp || ConsolePrint(u"%d", gLogicHooks.mIsCutscenePlaying && gLogicHooks.mIsCutscenePlaying());
}

void StartPauseMenu()
{
    if (sKeys.mCount == 0)
    {
        InitActionMap(sKeys, 1);
        AddKeySource(sKeys, kPauseAction, kKeyEscape, PressMode::Pressed);
        AddKeySource(*GetOrCreateActionMap(sKeys, kFirstPad), kPauseAction, kPadStart, PressMode::Pressed);
    }
    AddOwnerActionMap(&sKeys, sKeys);
    RegisterCommand(u"Frontend.InGame.Pause.OnUpdate", UpdatePausePage);
    RegisterCommand(u"Frontend.InGame.Pause.OnBackRequest", Resume);
    RegisterCommand(u"Frontend.InGame.Pause.IsInCutscene", PrintIsInCutscene);
    gOverlayHooks.mIsPauseMenuShown = DoesPauseMenuHideWorld;
    gWindowHooks.mMinimise = RequestPauseOnMinimise;
    ResetPauseForLevel();
}

void ShutdownPauseMenu()
{
    gWindowHooks.mMinimise = nullptr;
    gOverlayHooks.mIsPauseMenuShown = nullptr;
    RemoveOwnerActionMaps(&sKeys);
}
}
