#include "frontend/hud/hud_pages.h"

#include "frontend/hud/hud_state.h"
#include "frontend/screens/level_pages.h"
#include "frontend/screens/pause_menu.h"
#include "game/moves/player/player_object.h"
#include "gui/gui.h"
#include "play/game_settings.h"
#include "play/level_state.h"

namespace Kovra
{
static constexpr u32 kHeldPages[] = {kPageScope, kPageBinoculars};

static bool sIsRequested[2];

bool CanShowHUD()
{
    return !IsBulletCamActive() && !gGameSettings.mIsBenchmark && !IsLevelComplete();
}

/// Also closes a page that opens in this frame, as the HUD does when a bullet camera ends in the scope.
static void Close(u32 page)
{
    if (IsMenuPageOpen(GetLevelPage(page)))
    {
        CloseMenuPage(GetLevelPage(page), true);
    }
}

void ShowHUD(bool isShown)
{
    if (!isShown)
    {
        gHUD.mIsEnabled = false;
        for (const u32 page : {kPageHUD, kPageScope, kPageBinoculars})
        {
            Close(page);
        }
    }
    else if (CanShowHUD())
    {
        gHUD.mIsEnabled = true;
        OpenMenuPage(GetLevelPage(kPageHUD), false);
    }
}

void RequestHeldMenu(u32 page)
{
    if (!IsMenuPageListedOpen(GetLevelPage(kPageMap)))
    {
        sIsRequested[0] |= page == kPageScope;
        sIsRequested[1] |= page == kPageBinoculars;
    }
}

void ProcessInGameMenuRequests()
{
    for (u32 index = 0; index < 2; ++index)
    {
        const NameHash page = GetLevelPage(kHeldPages[index]);
        const bool isWanted = sIsRequested[index] && !IsBulletCamActive();
        const bool isOpen = IsMenuPageListedOpen(page);
        sIsRequested[index] = false;
        if (isWanted && !isOpen && FindMenuPage(page))
        {
            OpenMenuPage(page, false);
        }
        else if (!isWanted && isOpen && !IsPauseMenuShown(true))
        {
            CloseMenuPage(page, true);
            ShowHUD(true); // dead players need it, too: it darkens the picture and shows the respawn time
        }
    }
}

void SetInScope(bool isOn)
{
    gHUD.mIsInScope = isOn;
    if (isOn)
    {
        Close(kPageHUD);
        Close(kPageBinoculars);
    }
}

void SetLookingThroughBinoculars(bool isOn)
{
    gHUD.mUsesBinoculars = isOn;
    if (isOn)
    {
        Close(kPageHUD);
        Close(kPageScope);
    }
}
}
