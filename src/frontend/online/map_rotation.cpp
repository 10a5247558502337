#include "frontend/online/map_rotation.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/text/parse.h"
#include "core/text/wide_text.h"
#include "frontend/online/server_settings.h"
#include "play/program_state.h"
#include "resources/levels/level_catalogue.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace Kovra
{
namespace
{
constexpr i32 kMostMaps = 64;

struct MapRotationEntry
{
    GameMode mMode = GameMode::Solo;
    i32 mTimeLimit = kPreviousLimit; // minutes
    i32 mScoreLimit = kPreviousLimit;
    u8 mTeams = 1;
    char16_t mName[128] = u""; // of the map, as players read it
};

struct MapRotation
{
    MapRotationEntry mEntries[kMostMaps];
    i32 mCount = 0; // console variable
    u32 mCurrent = 0;
    bool mIsChosen = false; // chosen during a match, whose rules must not change
};
MapRotation sRotation;
}

static bool IsEntry(u32 index)
{
    return index < static_cast<u32>(sRotation.mCount);
}

static const char16_t *GetName(const LevelEntry &level)
{
    const char16_t *name = GetLevelDisplayName(level);
    return name ? name : u"";
}

/// Returns null if there is no such map. Every map supports all modes.
static const LevelEntry *FindRotationMap(const char16_t *name)
{
    u32 index = 0;
    const LevelEntry *level;
    while ((level = GetMatchLevel(index++)) && CompareWideNoCase(GetName(*level), name) != 0)
    {
    }
    return level;
}

GameMode GetRotationEntryMode(u32 index)
{
    return IsEntry(index) ? sRotation.mEntries[index].mMode : GameMode::Solo;
}

i32 GetRotationEntryTimeLimit(u32 index)
{
    return IsEntry(index) ? sRotation.mEntries[index].mTimeLimit : 0;
}

const LevelEntry *GetRotationEntryLevel(u32 index)
{
    return IsEntry(index) ? FindRotationMap(sRotation.mEntries[index].mName) : nullptr;
}

/// Keeps the previous limit only within a mode: points differ between modes.
static i32 GetScoreLimit(const MapRotationEntry &entry, GameMode modeBefore, i32 before)
{
    return entry.mScoreLimit != kPreviousLimit ? entry.mScoreLimit
           : entry.mMode == modeBefore         ? before
                                               : GetUsualSettings(entry.mMode, 0).mOptions.mScoreLimit;
}

/// Makes the entry the host's next game.
static bool RotateMapIndex(i32 index, bool noArgument)
{
    if (noArgument)
    {
        return ConsolePrint(u"Current rotation index = %u.", sRotation.mCurrent);
    }
    if (sRotation.mCount == 0)
    {
        ConsolePrint(u"The map rotation list is empty.");
        return false;
    }
    if (index < 0 || index >= sRotation.mCount)
    {
        ConsolePrint(u"Invalid value, max is %u.", sRotation.mCount - 1);
        return false;
    }
    sRotation.mCurrent = static_cast<u32>(index);
    const MapRotationEntry &entry = sRotation.mEntries[index];
    const LevelEntry *level = GetRotationEntryLevel(sRotation.mCurrent);
    if (!level)
    {
        return ConsolePrint(u"There is an error with the next map");
    }
    ConsolePrint(u"Next map will be %S (%s)", GetName(*level), GetGameTypeShortName(entry.mMode));
    sRotation.mIsChosen = GetApplicationState() == ApplicationState::InLevel;
    if (sRotation.mIsChosen)
    {
        return true;
    }
    HostSettings settings = gGameSettings;
    settings.mOptions.mScoreLimit = GetScoreLimit(entry, settings.mMode, settings.mOptions.mScoreLimit);
    if (entry.mMode != settings.mMode)
    {
        settings.mOptions.mRespawnTime = GetUsualSettings(entry.mMode, 0).mOptions.mRespawnTime;
    }
    settings.mLevel = GetLevelEntryNameHash(*level);
    settings.mMode = entry.mMode;
    settings.mMatchTimeLimit = entry.mTimeLimit == kPreviousLimit ? settings.mMatchTimeLimit : u32(entry.mTimeLimit);
    ChangeHostedGame(settings);
    return true;
}

bool AddMapToRotation(const char16_t *name, GameMode mode, i32 timeLimit, i32 scoreLimit, u8 teams)
{
    const LevelEntry *level = FindRotationMap(name);
    if (!level || sRotation.mCount == kMostMaps)
    {
        return false;
    }
    MapRotationEntry &entry = sRotation.mEntries[sRotation.mCount];
    entry = {mode, timeLimit, scoreLimit, IsTeamGameType(mode) ? teams : u8(1)};
    CopyWideStringBounded(entry.mName, GetName(*level), static_cast<u32>(std::size(entry.mName)));
    ConsolePrint(u"Map %S added to rotation (slot %u)", entry.mName, sRotation.mCount);
    if (++sRotation.mCount == 1)
    {
        RotateMapIndex(0, false);
    }
    return true;
}

u32 RemoveRotationEntry(u32 index)
{
    if (!IsEntry(index))
    {
        return 0;
    }
    if (index == sRotation.mCurrent)
    {
        RotateToNextMap();
    }
    MapRotationEntry *entries = sRotation.mEntries;
    std::copy(entries + index + 1, entries + sRotation.mCount, entries + index);
    --sRotation.mCount;
    u32 &current = sRotation.mCurrent;
    current -= current > index;
    current = std::min(current, static_cast<u32>(std::max(sRotation.mCount - 1, 0)));
    return current;
}

static u32 GetNextIndex()
{
    return sRotation.mCount == 0 ? 0 : (sRotation.mCurrent + 1) % static_cast<u32>(sRotation.mCount);
}

void RotateToNextMap()
{
    if (sRotation.mCount != 0)
    {
        RotateMapIndex(static_cast<i32>(GetNextIndex()), false);
    }
}

void BeginMapRotation()
{
    if (sRotation.mCount != 0)
    {
        RotateMapIndex(static_cast<i32>(sRotation.mCurrent), false);
    }
}

void RotateAfterMatch()
{
    if (sRotation.mCount != 0)
    {
        RotateMapIndex(static_cast<i32>(sRotation.mIsChosen ? sRotation.mCurrent : GetNextIndex()), false);
    }
}

// Adding from the console: "<map>" <gametype> [TL=<minutes>] [SL=<score>]

/// Reads a name in quotes, or else the first word. Returns the rest.
static const char16_t *TakeMapName(const char16_t *text, char16_t (&outName)[128])
{
    const bool isQuoted = *text == u'"';
    text += isQuoted;
    u32 length = 0;
    for (; *text != 0 && *text != (isQuoted ? u'"' : u' '); ++text)
    {
        if (length + 1 < std::size(outName))
        {
            outName[length++] = *text;
        }
    }
    outName[length] = 0;
    text += *text != 0;
    while (*text == u' ')
    {
        ++text;
    }
    return text;
}

/// most: the highest limit in the menus. Guests reject higher ones.
static i32 ReadLimit(const char *text, const char *mark, i32 most, const char16_t *complaint)
{
    const char *found = std::strstr(text, mark);
    i32 limit = kPreviousLimit;
    if (found && (!ParseInt(found + std::strlen(mark), limit) || limit < 0))
    {
        ConsolePrint(complaint);
        return kPreviousLimit;
    }
    return std::min(limit, most);
}

static bool AddMap(const char16_t *text, bool noArgument)
{
    constexpr u8 kTeams = 2;
    char16_t name[128];
    char rest[128];
    NarrowText(rest, TakeMapName(noArgument ? u"" : text, name), sizeof rest);
    const GameMode mode = ParseGameTypeName(rest);
    if (mode == GameMode::Solo)
    {
        ConsolePrint(u"Must specify a valid gametype.");
        return false;
    }
    const i32 timeLimit = ReadLimit(rest, "TL=", 60, u"Invalid timelimit.");
    const i32 scoreLimit = ReadLimit(rest, "SL=", 9999, u"Invalid scorelimit.");
    const LevelEntry *level = FindRotationMap(name);
    if (!level || !LevelFileExists(*level))
    {
        return ConsolePrint(u"Cannot add map %s with game type %s", name, GetGameTypeShortName(mode));
    }
    const bool isAdded = AddMapToRotation(name, mode, timeLimit, scoreLimit, kTeams);
    if (!isAdded)
    {
        ConsolePrint(sRotation.mCount == kMostMaps ? u"Map rotation queue is full, cannot add %s"
                                                   : u"Failed to add map %s to rotation",
                     name);
    }
    return isAdded;
}

static bool RemoveMap(i32 index, bool)
{
    if (!IsEntry(static_cast<u32>(index)))
    {
        ConsolePrint(u"Map rotation index out of range.");
        return false;
    }
    if (sRotation.mCount == 1)
    {
        ConsolePrint(u"Cannot remove the last map from rotation");
        return false;
    }
    RemoveRotationEntry(static_cast<u32>(index));
    return true;
}

static bool ClearRotation()
{
    sRotation.mCount = 0;
    sRotation.mCurrent = 0;
    return ConsolePrint(u"Map rotation list is now empty.");
}

// Lists

static void PrintEntry(u32 index, i32 timeLimit, i32 scoreLimit)
{
    const MapRotationEntry &entry = sRotation.mEntries[index];
    if (!GetRotationEntryLevel(index))
    {
        ConsolePrint(u"%2u: Error", index);
        return;
    }
    const bool isOldTime = entry.mTimeLimit == kPreviousLimit, isOldScore = entry.mScoreLimit == kPreviousLimit;
    ConsolePrint(u"%2u: %-24S %-6s %sTL=%3u%s %sSL=%3u%s",
                 index,
                 entry.mName,
                 GetGameTypeShortName(entry.mMode),
                 isOldTime ? "(" : "",
                 timeLimit,
                 isOldTime ? ")" : "",
                 isOldScore ? "(" : "",
                 scoreLimit,
                 isOldScore ? ")" : "");
}

static bool ListRotation()
{
    if (sRotation.mCount == 0)
    {
        return ConsolePrint(u"Map rotation list is empty.");
    }
    ConsolePrint(u"%u maps in rotation:", sRotation.mCount);
    // Entries without limits take over the previous ones, the first entry those of the current game.
    i32 timeLimit = static_cast<i32>(gGameSettings.mMatchTimeLimit), scoreLimit = gGameSettings.mOptions.mScoreLimit;
    GameMode mode = gGameSettings.mMode;
    bool isCarriedOver = false;
    for (u32 i = 0; IsEntry(i); ++i)
    {
        const MapRotationEntry &entry = sRotation.mEntries[i];
        timeLimit = entry.mTimeLimit == kPreviousLimit ? timeLimit : entry.mTimeLimit;
        scoreLimit = GetScoreLimit(entry, mode, scoreLimit);
        mode = entry.mMode;
        isCarriedOver |= entry.mTimeLimit == kPreviousLimit || entry.mScoreLimit == kPreviousLimit;
        PrintEntry(i, timeLimit, scoreLimit);
    }
    if (isCarriedOver)
    {
        ConsolePrint(u"(Limits in brackets are using the settings from the previous map)");
    }
    return ConsolePrint(u"Current rotation index = %u.", sRotation.mCurrent);
}

static bool ListMaps()
{
    char modes[64] = "";
    for (u32 mode = 0; mode < static_cast<u32>(GameMode::Unknown); ++mode)
    {
        const char *name = GetGameTypeShortName(static_cast<GameMode>(mode));
        if (name[0] && ParseGameTypeName(name) != GameMode::Solo)
        {
            const u32 length = static_cast<u32>(std::strlen(modes));
            FormatString(modes + length, sizeof modes - length, length ? "/%s" : "%s", name);
        }
    }
    ConsolePrint(u"Available maps:");
    for (u32 index = 0; const LevelEntry *level = GetMatchLevel(index); ++index)
    {
        if (LevelFileExists(*level))
        {
            ConsolePrint(u" %-24S %s", GetName(*level), modes);
        }
    }
    return true;
}

static void PrintMap(const char16_t *format, u32 index)
{
    if (const LevelEntry *level = GetRotationEntryLevel(index))
    {
        ConsolePrint(format, GetName(*level), GetGameTypeShortName(sRotation.mEntries[index].mMode));
    }
}

// Console commands for the pages

template <auto kPrint>
static bool ForEntry(i32 index, bool noArgument)
{
    return noArgument || (index >= 0 && index < sRotation.mCount && kPrint(sRotation.mEntries[index]));
}

static bool PrintEntryMode(const MapRotationEntry &entry)
{
    const char *name = GetGameTypeShortName(entry.mMode);
    return IsTeamGameType(entry.mMode) ? ConsolePrint(u"%d %s", static_cast<i32>(entry.mTeams), name)
                                       : ConsolePrint(u"%s", name);
}

void RegisterMapRotationCommands()
{
#define ROTATION(name) u"MapRotation." name
    using Entry = const MapRotationEntry &;
    const ConsolePermissionScope scope(kConsoleEveryone);
    sRotation = {};
    RegisterIntVariable(ROTATION("NumMapsInRotation"), &sRotation.mCount, 0, kMostMaps)->mReadOnly = true;
    RegisterRawTextCommand(ROTATION("AddMap"),
                           AddMap,
                           "Adds map on specified gametype, with optional setting of time limit and score limit\n"
                           "Syntax: MapRotation.AddMap \"<map>\" <gametype> [TL=<timelimit>] [SL=<scorelimit>]");
    RegisterUnsignedCommand(ROTATION("RemoveMap"), RemoveMap, "Removes map rotation entry at specified index.")
        ->mNeedsArgument = true;
    RegisterUnsignedCommand(
        ROTATION("RotateMapIndex"), RotateMapIndex, "Sets the index in the map rotation of the next map to be played.");
    RegisterCommand(ROTATION("ClearMapRotation"), ClearRotation, "Removes all entries from map rotation list.");
    RegisterCommand(ROTATION("ListMapRotation"), ListRotation, "Displays all entries in map rotation list.");
    RegisterCommand(ROTATION("ListMaps"), ListMaps, "Displays available maps and their applicable gametypes.");
    RegisterCommand(
        ROTATION("CurrentMap"),
        []
        {
            PrintMap(u"Current map is %s (%S)", sRotation.mCurrent);
            return true;
        },
        "Displays the current map.");
    RegisterCommand(
        ROTATION("NextMap"),
        []
        {
            PrintMap(u"Next map is %s (%S)", GetNextIndex());
            return true;
        },
        "Displays the next map in rotation.");
    RegisterUnsignedCommand(ROTATION("PopulateMapName"),
                            ForEntry<[](Entry entry) { return ConsolePrintLine(entry.mName); }>,
                            "Populate listbox with rotation map name.");
    RegisterUnsignedCommand(
        ROTATION("PopulateMapGametype"), ForEntry<PrintEntryMode>, "Populate listbox with rotation map gametype.");
    RegisterUnsignedCommand(ROTATION("PopulateMapTimeLimit"),
                            ForEntry<[](Entry entry) { return ConsolePrint(u"%d", entry.mTimeLimit); }>,
                            "Populate listbox with rotation map time limit.");
    RegisterUnsignedCommand(ROTATION("PopulateMapScoreLimit"),
                            ForEntry<[](Entry entry) { return ConsolePrint(u"%d", entry.mScoreLimit); }>,
                            "Populate listbox with rotation map score limit.");
#undef ROTATION
}
}
