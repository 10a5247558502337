#include "resources/levels/game_modes.h"

#include "core/text/name_hash.h"

#include <cstring>
#include <strings.h>

namespace Kovra
{
namespace
{
struct ModeRow
{
    const char *mName; // in data
    const char *mShortName = "";
    bool mCanBeChosen = false; // by its short name
};

constexpr ModeRow kModes[] = {
    {"coop_campaign"},
    {"coop_waves"},
    {"coop_bombing_run"},
    {"coop_sniper_teams"},
    {"team_deathmatch", "TDM", true},
    {"deathmatch", "DM", true},
    {"team_distance_king", "TDK", true},
    {"distance_king", "DK", true},
    {"keep_the_flag", "CTF", true},
    {"tag_harvest", "TH", true},
    {"team_tag_harvest", "TTH", true},
    {"domination", "DOM"},
    {"attackdefense", "1CTF"},
    {"rifle_versus_machine_gun", "RVM"},
    {"solo"},
    {"dlc"},
};
constexpr u32 kModeCount = sizeof(kModes) / sizeof(kModes[0]);
static_assert(kModeCount == static_cast<u32>(GameMode::Unknown));
}

GameMode FindGameModeIndex(NameHash name)
{
    u32 mode = 0;
    while (mode < kModeCount && HashName(kModes[mode].mName) != name)
    {
        ++mode;
    }
    return static_cast<GameMode>(mode);
}

const char *GetGameModeName(GameMode mode)
{
    return kModes[static_cast<u32>(mode)].mName;
}

const char *GetGameTypeShortName(GameMode mode)
{
    return mode < GameMode::Unknown ? kModes[static_cast<u32>(mode)].mShortName : "";
}

GameMode ParseGameTypeName(const char *text)
{
    for (u32 mode = 0; mode < kModeCount; ++mode)
    {
        const ModeRow &row = kModes[mode];
        const size_t length = std::strlen(row.mShortName);
        if (length != 0 && strncasecmp(text, row.mShortName, length) == 0)
        {
            return row.mCanBeChosen ? static_cast<GameMode>(mode) : GameMode::Solo;
        }
    }
    return GameMode::Solo;
}
}
