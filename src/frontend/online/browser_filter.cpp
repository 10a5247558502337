#include "frontend/online/browser_filter.h"

#include "core/console/registry.h"
#include "core/text/format.h"
#include "frontend/online/network_menus.h"
#include "frontend/online/page_commands.h"
#include "net/lobby/search_results.h"
#include "saves/profile/player_profile.h"
#include "saves/profile/profile_files.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
using Block = LobbySettingsBlock;

/// Indices into LobbyFilterSettings::mSwitches.
enum Switch : u32
{
    ShowDedicated,
    ShowPlayerHosted,
    ShowFull,
    ShowEmpty,
    ShowPassworded,
    UseGameFilters,
    FirstMode,
};

struct ModeSwitch
{
    const char16_t *mName;
    GameMode mMode;
};

struct RuleFilter
{
    const char16_t *mName;
    u32 mSwitch; // bit of LobbySettingsBlock::mSwitches; 0: not a switch there
};

constexpr const char16_t *kSwitches[] = {
    u"ShowDedicated", u"ShowPlayerHosted", u"ShowFull", u"ShowEmpty", u"ShowPassworded", u"UseGameFilters"};
static_assert(std::size(kSwitches) == FirstMode);

constexpr ModeSwitch kModes[] = {{u"Mode.DM", GameMode::Deathmatch},
                                 {u"Mode.TDM", GameMode::TeamDeathmatch},
                                 {u"Mode.DK", GameMode::DistanceKing},
                                 {u"Mode.TDK", GameMode::TeamDistanceKing},
                                 {u"Mode.CTF", GameMode::KeepTheFlag},
                                 {u"Mode.RVM", GameMode::RifleVersusMachineGun},
                                 {u"Mode.TH", GameMode::TagHarvest},
                                 {u"Mode.TTH", GameMode::TeamTagHarvest},
                                 {u"Mode.DMNTN", GameMode::Domination},
                                 {u"Mode.AD", GameMode::AttackDefend}};
static_assert(std::size(kModes) + FirstMode == LobbyFilterSettings::kSwitchCount);

constexpr char16_t kWind[] = u"Wind";

constexpr RuleFilter kRules[] = {{u"FriendlyFire", Block::FriendlyFire},
                                 {u"Tagging", Block::Tagging},
                                 {u"OneShotKills", Block::OneShotKills},
                                 {u"SingleBulletRld", Block::SingleBulletReload},
                                 {u"ForceRespawn", Block::ForcesRespawn},
                                 {u"ZoomOutToReload", Block::ZoomsOutToReload},
                                 {u"AimAssist", Block::AimAssist},
                                 {u"SecondaryWeaps", Block::SubMachineGuns},
                                 {u"Pistols", Block::Pistols},
                                 {u"Items", Block::Items},
                                 {u"Glint", Block::ScopeGlint},
                                 {u"ShowPlayerKiller", Block::ShowsPlayersKiller},
                                 {u"BulletCam", Block::BulletCam},
                                 {u"BulletTrails", Block::BulletTrails},
                                 {u"BulletDrop", Block::BulletDrop},
                                 {kWind, 0},
                                 {u"HeadShotsOnly", Block::HeadShotsOnly},
                                 {u"SuddenDeath", Block::SuddenDeath},
                                 {u"NoCross", 0}, // no game has this rule
                                 {u"Grenades", Block::Items},
                                 {u"TripMines", Block::TripMines},
                                 {u"LandMines", Block::LandMines},
                                 {u"TNT", Block::Explosives}};
static_assert(std::size(kRules) == LobbyFilterSettings::kRuleCount);

LobbyFilterSettings sBackup; // restored if the player cancels
bool sShowedPlayerHosted;    // in the previous frame
}

static LobbyFilterSettings &GetFilter()
{
    return gPlayerProfile.mServerFilter;
}

static bool IsModeShown(GameMode mode)
{
    for (u32 i = 0; i < std::size(kModes); ++i)
    {
        if (kModes[i].mMode == mode)
        {
            return GetFilter().mSwitches[FirstMode + i];
        }
    }
    return false;
}

static bool HasWantedRules(const LobbySettingsBlock &settings)
{
    constexpr u32 kAny = 0, kWith = 1;
    for (u32 i = 0; i < std::size(kRules); ++i)
    {
        const bool isWind = kRules[i].mName == kWind;
        const u32 wanted = kRules[i].mSwitch != 0 || isWind ? GetFilter().mRules[i] : kAny;
        const bool isOn = isWind ? settings.mWindStrength != 0 : (settings.mSwitches & kRules[i].mSwitch);
        if (wanted != kAny && isOn != (wanted == kWith))
        {
            return false;
        }
    }
    return true;
}

bool PassesBrowserFilter(const PlayerSlot &game)
{
    const LobbySettingsBlock settings = GetGameSettings(game);
    const GameMode mode = static_cast<GameMode>(std::min(settings.mGameMode, static_cast<u32>(GameMode::Unknown)));
    const bool isMatch = IsAdversarialMode(mode);
    if (!isMatch || !IsAdversarialMenuActive())
    {
        return isMatch == IsAdversarialMenuActive();
    }
    const bool(&switches)[LobbyFilterSettings::kSwitchCount] = GetFilter().mSwitches;
    const bool isDedicated = (settings.mSwitches & LobbySettingsBlock::IsDedicated) != 0;
    if (!switches[isDedicated ? ShowDedicated : ShowPlayerHosted] ||
        (game.mAdvert.mMembers == 0 && !switches[ShowEmpty]) ||
        (game.mAdvert.mMembers == game.mAdvert.mCapacity && !switches[ShowFull]) ||
        (game.mAdvert.mHasPassword && !switches[ShowPassworded]))
    {
        return false;
    }
    return !switches[UseGameFilters] || (IsModeShown(mode) && HasWantedRules(settings));
}

void KeepOneKindOfServer()
{
    bool &dedicated = GetFilter().mSwitches[ShowDedicated];
    bool &playerHosted = GetFilter().mSwitches[ShowPlayerHosted];
    if (!dedicated && !playerHosted)
    {
        (sShowedPlayerHosted ? playerHosted : dedicated) = true;
    }
    sShowedPlayerHosted = playerHosted;
}

static void ResetFilters()
{
    std::fill(GetFilter().mSwitches + FirstMode, std::end(GetFilter().mSwitches), true);
    std::ranges::fill(GetFilter().mRules, 0u);
}

static void AcceptFilters()
{
    ChangeProfile(ProfileFile::Settings);
}

static void CancelFilters()
{
    GetFilter() = sBackup;
}

static void BeginEditing()
{
    sBackup = GetFilter();
}

void RegisterBrowserFilter()
{
    constexpr char16_t kFormat[] = u"Frontend.Lobby.Filter.%s";
    sBackup = {};
    sShowedPlayerHosted = true;
    char16_t name[64];
    for (u32 i = 0; i < LobbyFilterSettings::kSwitchCount; ++i)
    {
        FormatWideString(name, std::size(name), kFormat, i < FirstMode ? kSwitches[i] : kModes[i - FirstMode].mName);
        RegisterBoolVariable(name, &GetFilter().mSwitches[i]);
    }
    for (u32 i = 0; i < LobbyFilterSettings::kRuleCount; ++i)
    {
        FormatWideString(name, std::size(name), kFormat, kRules[i].mName);
        RegisterIntVariable(name, reinterpret_cast<i32 *>(&GetFilter().mRules[i]), 0, 2);
    }
    RegisterCommand(u"Frontend.Lobby.FiltersReset", RunAction<ResetFilters>);
    RegisterCommand(u"Frontend.Lobby.FiltersAccept", RunAction<AcceptFilters>);
    RegisterCommand(u"Frontend.Lobby.FiltersCancel", RunAction<CancelFilters>);
    RegisterCommand(u"Frontend.Lobby.FilterBeginEditing", RunAction<BeginEditing>);
}
}
