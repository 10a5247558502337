#include "frontend/online/rule_lists.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "frontend/online/page_commands.h"
#include "frontend/online/server_settings.h"
#include "game/match/match.h"

#include <iterator>

namespace Kovra
{
namespace
{
struct RuleLine
{
    const char16_t *mVariable;
    const char *mText;
    const char *mGroup = nullptr;  // heading, if this line begins a group
    const char *mValues = nullptr; // "Wind" for the texts "Wind.0" and so on. Null: a switch, or seconds
    bool (*mIsOffered)() = nullptr;
};

bool HasTeams()
{
    return IsTeamGameType(GetEditedSettings().mMode);
}

bool HasSuddenDeath()
{
    return CanHaveSuddenDeath(GetEditedSettings().mMode);
}

#define RULE(name) u"Frontend.ServerSettings." name
constexpr const char16_t *kWindRule = RULE("WindStrength");
constexpr RuleLine kMatchRules[] = {
    {RULE("SniperRifles"), "Rule.Rifles", "Rules.Weapons"},
    {RULE("SMGs"), "Rule.SubMachineGuns"},
    {RULE("Pistols"), "Rule.Pistols"},
    {RULE("InfinitePistolAmmo"), "Rule.PistolAmmo"},
    {RULE("Grenades"), "Rule.Grenades"},
    {RULE("TripMines"), "Rule.TripMines"},
    {RULE("LandMines"), "Rule.LandMines"},
    {RULE("TNT"), "Rule.Explosives"},
    {RULE("FriendlyFire"), "Rule.FriendlyFire", "Rules.Wounds", nullptr, HasTeams},
    {RULE("OneShotKills"), "Rule.OneShotKills"},
    {RULE("HeadShotsOnly"), "Rule.HeadShotsOnly"},
    {RULE("BulletDrop"), "Rule.BulletDrop", "Rules.Shooting"},
    {kWindRule, "Rule.Wind", nullptr, "Wind"},
    {RULE("AimAssist"), "Rule.AimAssist"},
    {RULE("BulletTrails"), "Rule.BulletTrails"},
    {RULE("SniperScopeGlint"), "Rule.Glint"},
    {RULE("Tagging"), "Rule.Tagging"},
    {RULE("SingleBulletReload"), "Rule.SingleBullets"},
    {RULE("ZoomOutToReload"), "Rule.ZoomOut"},
    {u"Frontend.Lobby.AllowJoinInProgress", "Rule.JoinLate", "Rules.Course"},
    {RULE("WarmupTimeSecs"), "Rule.Warmup"},
    {RULE("ForceRespawn"), "Rule.ForceRespawn"},
    {RULE("SuddenDeath"), "Rule.SuddenDeath", nullptr, nullptr, HasSuddenDeath},
    {RULE("AutoBalanceTeams"), "Rule.Balance", nullptr, nullptr, HasTeams},
    {RULE("BulletCam"), "Host.BulletCam", "Rules.Cameras"},
    {RULE("DeathCam"), "Rule.DeathCam"},
    {RULE("ShowPlayersKiller"), "Rule.ShowKiller"},
    {RULE("SpectatorCam"), "Rule.Spectator"},
};
#undef RULE

#define FILTER(name) u"Frontend.Lobby.Filter." name
constexpr char kWanted[] = "Wanted";
constexpr RuleLine kFilters[] = {
    {FILTER("ShowPlayerHosted"), "Filter.PlayerHosted", "Filters.Games"},
    {FILTER("ShowDedicated"), "Filter.Dedicated"},
    {FILTER("ShowFull"), "Filter.Full"},
    {FILTER("ShowEmpty"), "Filter.Empty"},
    {FILTER("ShowPassworded"), "Filter.Password"},
    {FILTER("UseGameFilters"), "Filter.UseBelow"},
    {FILTER("Mode.TDM"), "Mode.team_deathmatch", "Filters.Modes"},
    {FILTER("Mode.DM"), "Mode.deathmatch"},
    {FILTER("Mode.TDK"), "Mode.team_distance_king"},
    {FILTER("Mode.DK"), "Mode.distance_king"},
    {FILTER("Mode.CTF"), "Mode.keep_the_flag"},
    {FILTER("Mode.TH"), "Mode.tag_harvest"},
    {FILTER("Mode.TTH"), "Mode.team_tag_harvest"},
    {FILTER("Mode.DMNTN"), "Mode.domination"},
    {FILTER("Mode.AD"), "Mode.attackdefense"},
    {FILTER("Mode.RVM"), "Mode.rifle_versus_machine_gun"},
    {FILTER("SecondaryWeaps"), "Rule.SubMachineGuns", "Filters.Rules", kWanted},
    {FILTER("Pistols"), "Rule.Pistols", nullptr, kWanted},
    {FILTER("Grenades"), "Rule.Grenades", nullptr, kWanted},
    {FILTER("TripMines"), "Rule.TripMines", nullptr, kWanted},
    {FILTER("LandMines"), "Rule.LandMines", nullptr, kWanted},
    {FILTER("TNT"), "Rule.Explosives", nullptr, kWanted},
    {FILTER("FriendlyFire"), "Rule.FriendlyFire", nullptr, kWanted},
    {FILTER("OneShotKills"), "Rule.OneShotKills", nullptr, kWanted},
    {FILTER("HeadShotsOnly"), "Rule.HeadShotsOnly", nullptr, kWanted},
    {FILTER("BulletDrop"), "Rule.BulletDrop", nullptr, kWanted},
    {FILTER("Wind"), "Rule.Wind", nullptr, kWanted},
    {FILTER("AimAssist"), "Rule.AimAssist", nullptr, kWanted},
    {FILTER("BulletTrails"), "Rule.BulletTrails", nullptr, kWanted},
    {FILTER("Glint"), "Rule.Glint", nullptr, kWanted},
    {FILTER("Tagging"), "Rule.Tagging", nullptr, kWanted},
    {FILTER("SingleBulletRld"), "Rule.SingleBullets", nullptr, kWanted},
    {FILTER("ZoomOutToReload"), "Rule.ZoomOut", nullptr, kWanted},
    {FILTER("ForceRespawn"), "Rule.ForceRespawn", nullptr, kWanted},
    {FILTER("SuddenDeath"), "Rule.SuddenDeath", nullptr, kWanted},
    {FILTER("BulletCam"), "Host.BulletCam", nullptr, kWanted},
    {FILTER("ShowPlayerKiller"), "Rule.ShowKiller", nullptr, kWanted},
};
#undef FILTER

struct RuleList
{
    const char16_t *mPrefix;
    Span<const RuleLine> mLines;
};
constexpr RuleList kLists[] = {
    {u"Frontend.ServerSettings.Rules.%s", {kMatchRules, std::size(kMatchRules)}},
    {u"Frontend.Lobby.Filter.Rules.%s", {kFilters, std::size(kFilters)}},
};
}

/// Skips lines that don't apply at the moment. Returns null behind the last.
static const RuleLine *FindLine(u32 list, i32 row)
{
    for (const RuleLine &line : kLists[list].mLines)
    {
        if ((!line.mIsOffered || line.mIsOffered()) && row-- == 0)
        {
            return &line;
        }
    }
    return nullptr;
}

static bool PrintGroup(const RuleLine &line)
{
    return PrintMenuText(line.mGroup ? line.mGroup : "");
}

static bool PrintName(const RuleLine &line)
{
    return PrintMenuText(line.mText);
}

static bool PrintValue(const RuleLine &line)
{
    const Var *variable = FindConsoleVariable(line.mVariable);
    if (!variable || variable->mType == Var::Type::Bool)
    {
        return PrintMenuText(variable && *variable->mStorage.mBool ? "Level.On" : "Level.Off");
    }
    if (!line.mValues)
    {
        const i32 seconds = *variable->mStorage.mInt;
        return seconds == 0 ? PrintMenuText("Level.Off") : ConsolePrint(u"%d s", seconds);
    }
    char key[32];
    FormatString(key, sizeof key, "%s.%d", line.mValues, *variable->mStorage.mInt);
    return PrintMenuText(key);
}

static constexpr i32 kMapsOwnWind = -1; // the map's own wind, which can be chosen only here, not on the console

/// Changes the value by one step, wrapping around at the ends.
template <i32 kStep>
static bool Change(const RuleLine &line)
{
    constexpr i32 kSeconds = 5; // per step
    Var *variable = FindConsoleVariable(line.mVariable);
    if (!variable)
    {
        return false;
    }
    i32 value = 0;
    if (variable->mType == Var::Type::Bool)
    {
        value = !*variable->mStorage.mBool;
    }
    else
    {
        const i32 least = line.mVariable == kWindRule ? kMapsOwnWind : variable->mMinimum.mInt;
        value = *variable->mStorage.mInt + (line.mValues ? kStep : kStep * kSeconds);
        value = value > variable->mMaximum.mInt ? least : value < least ? variable->mMaximum.mInt : value;
        if (value < variable->mMinimum.mInt)
        {
            *variable->mStorage.mInt = value;
            return true;
        }
    }
    char16_t text[16];
    FormatWideString(text, std::size(text), u"%d", value);
    return SetConsoleVariableFromText(line.mVariable, text);
}

template <u32 kList, bool (*kFunction)(const RuleLine &)>
static bool ForLine(i32 row, bool noArgument)
{
    const RuleLine *line = noArgument || row < 0 ? nullptr : FindLine(kList, row);
    return line ? kFunction(*line) : false;
}

template <u32 kList>
static void RegisterList()
{
    static constexpr struct
    {
        const char16_t *mName;
        bool (*mFunction)(i32, bool);
    } kCommands[] = {{u"Group", ForLine<kList, PrintGroup>},
                     {u"Name", ForLine<kList, PrintName>},
                     {u"Value", ForLine<kList, PrintValue>},
                     {u"Next", ForLine<kList, Change<1>>},
                     {u"Previous", ForLine<kList, Change<-1>>}};
    for (const auto &command : kCommands)
    {
        char16_t name[64];
        FormatWideString(name, std::size(name), kLists[kList].mPrefix, command.mName);
        RegisterUnsignedCommand(name, command.mFunction);
    }
}

void RegisterRuleLists()
{
    RegisterList<0>();
    RegisterList<1>();
}
}
