#include "frontend/hud/match_clocks.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "frontend/online/page_commands.h"
#include "game/characters/character_types.h"
#include "game/match/match.h"
#include "game/match/teams.h"
#include "game/moves/player/player_object.h"
#include "gui/elements/row_content.h"
#include "play/game_settings.h"
#include "play/selected_level.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <algorithm>

namespace Kovra
{
MatchClocks gMatchClocks;

static bool PrintSuddenDeathClock()
{
    constexpr f32 kLongest = 59; // seconds; the display has room for two digits
    const f32 left = std::clamp(GetSuddenDeathEnd() - gFrameTimer.mGameClock, 0.0f, kLongest);
    return gGameSettings.mMatchTimeLimit == 0 || ConsolePrint(u"00:%02u", static_cast<u32>(left));
}

/// Prints who is ahead: in blue if that is the player's own team, in red if he is behind.
static bool PrintSuddenDeathText()
{
    constexpr const char *kTexts[] = {"Match.FirstTeamAhead", "Match.SecondTeamAhead", "Match.Tie"};
    constexpr Vector4 kTie = {0.859f, 0.729f, 0.569f, 1}, kAhead = {0.627f, 0.741f, 1, 1},
                      kBehind = {0.824f, 0.235f, 0, 1};
    const i32 ahead = ComputeTeamResult();
    const char *text = kTexts[ahead == kNoTeam ? 2 : ahead];
    const bool isOwn = ahead == GetPlayerTeam(GetLocalPlayerEntityId());
    return ApplyTextSourceToTarget({.mText = GetMenuText(text),
                                    .mColour = ahead == kNoTeam ? kTie
                                               : isOwn          ? kAhead
                                                                : kBehind,
                                    .mHasColour = true}) ||
           PrintMenuText(text);
}

/// Prints what players must know about this level's sudden death.
static bool PrintSuddenDeathWarning()
{
    const char16_t *text =
        FindText(HashName(Names::kMenuTexts), HashNameContinue(GetCurrentLevelName(), ".SuddenDeath"));
    return text && ConsolePrintLine(text);
}

/// Prints nothing: the page shows the remaining time with its own pictures.
static bool PrintNoExplosiveClock(i32, bool noArgument)
{
    return noArgument || !GetLocalPlayer() || ConsolePrintLine(u"");
}

template <f32 MatchClocks::*Clock>
static bool IsDominationClockOn()
{
    return gGameSettings.mMode == GameMode::Domination && gMatchClocks.*Clock != 0;
}

static bool DoNothing()
{
    return true;
}

void RegisterMatchClocks()
{
    constexpr f32 kLongest = 120; // seconds
    gMatchClocks = {};
    RegisterFloatVariable(u"DV2.HUD.DomNewZonesCountdown", &gMatchClocks.mNewZones, 0, kLongest);
    RegisterFloatVariable(u"DV2.HUD.DomTotalDomCountdown", &gMatchClocks.mTotalDomination, 0, kLongest);
    RegisterCommand(u"DV2.HUD.IsDomNewZoneCountdownActive", IsDominationClockOn<&MatchClocks::mNewZones>);
    RegisterCommand(u"DV2.HUD.IsDomTotalDomCountdownActive", IsDominationClockOn<&MatchClocks::mTotalDomination>);
    RegisterCommand(u"DV2.HUD.PopulateTotalDomCountdown", DoNothing);
    RegisterCommand(u"DV2.HUD.RenderSuddenDeathTimer", PrintSuddenDeathClock);
    RegisterCommand(u"DV2.HUD.RenderSuddenDeathText", PrintSuddenDeathText);
    RegisterCommand(u"DV2.HUD.RenderSuddenDeathWarning", PrintSuddenDeathWarning);
    RegisterCommand(u"DV2.HUD.IsInSuddenDeathMode", [] { return ConsolePrint(u"%d", GetSuddenDeathEnd() > 0); });
    RegisterCommand(u"DV2.HUD.RenderRemainingEnemiesText",
                    [] { return PrintMenuText(IsAdversarialGame() ? "Match.OpponentsLeft" : "Wave.EnemiesLeft"); });
    RegisterCommand(u"DV2.HUD.RenderMPPlayerNames", DoNothing);
    RegisterUnsignedCommand(u"Dravik2.HUD.PopulateExplosiveTimer", PrintNoExplosiveClock);
}
}
