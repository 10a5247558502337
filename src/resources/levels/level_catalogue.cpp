#include "resources/levels/level_catalogue.h"

#include "core/containers/dynamic_array.h"
#include "core/startup/shutdown_callbacks.h"
#include "core/text/name_hash.h"
#include "resources/blueprints/blueprints.h"
#include "resources/chunks/chunk_file.h"
#include "resources/files/data_file.h"
#include "resources/levels/file_info.h"
#include "resources/levels/file_paths.h"
#include "resources/levels/header_levels.h"
#include "resources/levels/stop_points.h"
#include "resources/text/text_tables.h"

#include <cstring>

namespace Kovra
{
namespace
{
constexpr u32 kListCount = 2;
constexpr i32 kNoLevel = -1;

DynamicArray<LevelEntry> sLevels;
LevelEntry sDefaultLevel;
bool sHasDefaultLevel;
i32 sLists[kListCount][kLevelsInList] = {{-1, -1, -1, -1, -1}, {-1, -1, -1, -1, -1}};
}

Span<const LevelEntry> GetLevelEntries()
{
    return sLevels;
}

const LevelEntry *GetDefaultLevelEntry()
{
    return sHasDefaultLevel ? &sDefaultLevel : nullptr;
}

bool AddLevelEntry(const LevelEntry &level, bool isDefault)
{
    if (isDefault)
    {
        if (!sHasDefaultLevel)
        {
            sDefaultLevel = level;
            sHasDefaultLevel = true;
        }
        return true;
    }
    for (const LevelEntry &known : sLevels)
    {
        if (known.mId == level.mId)
        {
            return true; // the files of a pack may be read twice
        }
    }
    return sLevels.GrowAndAppend(level);
}

static const Blueprint *FindLevelBlueprint(const LevelEntry &level)
{
    return FindBlueprint(level.mCategory, level.mName);
}

bool IsLevelAvailable(const LevelEntry &level)
{
    return FindLevelBlueprint(level) != nullptr;
}

const char *GetLevelName(const LevelEntry &level)
{
    return GetBlueprintString(FindLevelBlueprint(level), HashName("Mission"), "");
}

const char *GetLevelFolder(const LevelEntry &level)
{
    return GetBlueprintString(FindLevelBlueprint(level), HashName("Environment"), "");
}

NameHash GetLevelEntryNameHash(const LevelEntry &level)
{
    return HashName(GetLevelName(level));
}

NameHash GetLevelEntryFolderHash(const LevelEntry &level)
{
    return HashName(GetLevelFolder(level));
}

GameMode GetLevelKind(const LevelEntry &level)
{
    AttributeValue mode;
    if (!GetBlueprintAttribute(FindLevelBlueprint(level), HashName("gamemode"), mode))
    {
        return GameMode::CoopCampaign;
    }
    if (mode.mKind == AttributeKind::Hash)
    {
        return FindGameModeIndex(mode.mHash);
    }
    if (mode.mKind != AttributeKind::Integer)
    {
        return GameMode::CoopCampaign;
    }
    const bool isKnown = mode.mInteger >= 0 && mode.mInteger < static_cast<i32>(GameMode::Unknown);
    return isKnown ? static_cast<GameMode>(mode.mInteger) : GameMode::Unknown;
}

/// Pictures are named by where they lie for those who made them; the game knows them from "\" on.
static const char *StripGraphicsPrefix(const char *path)
{
    constexpr char kFolder[] = "Graphics";
    const char *folder = std::strstr(path, kFolder);
    return folder ? folder + std::strlen(kFolder) : path;
}

const char *GetLevelImagePath(const LevelEntry &level, bool isForLoading)
{
    const NameHash attribute = isForLoading ? HashName("loadingimage") : HashName("previewimage");
    const char *path = GetBlueprintString(FindLevelBlueprint(level), attribute, nullptr);
    return path ? StripGraphicsPrefix(path) : nullptr;
}

const char16_t *GetLevelDisplayName(const LevelEntry &level)
{
    return GetTextRefText(level.mId, level.mTextCategory);
}

const char16_t *GetLevelDescription(const LevelEntry &level)
{
    return FindTextByBlueprintAttribute(FindLevelBlueprint(level), HashName("description"));
}

const char16_t *GetLevelBriefing(const LevelEntry &level)
{
    return FindTextByBlueprintAttribute(FindLevelBlueprint(level), HashName("briefing"));
}

NameHash GetLevelBriefingDialogue(const LevelEntry &level)
{
    return GetBlueprintInt(FindLevelBlueprint(level), HashName("dialogue"), 0);
}

bool IsLevelTutorial(const LevelEntry &level)
{
    return GetBlueprintBool(FindLevelBlueprint(level), HashName("tutorial"), false);
}

const char16_t *GetLevelChallenge(const LevelEntry &level)
{
    return FindTextByBlueprintAttribute(FindLevelBlueprint(level), HashName("challenge"));
}

NameHash GetLevelChallengeBriefing(const LevelEntry &level)
{
    AttributeValue name;
    const bool isThere = GetBlueprintAttribute(FindLevelBlueprint(level), HashName("challenge"), name);
    return isThere && name.mHash ? HashNameContinue(name.mHash, ".Briefing") : 0;
}

static i32 *GetList(LevelList list)
{
    return sLists[static_cast<u32>(list)];
}

static void EmptyLists()
{
    for (auto &list : sLists)
    {
        for (i32 &place : list)
        {
            place = kNoLevel;
        }
    }
}

void BuildLevelLists()
{
    EmptyLists();
    for (u32 index = 0; index < sLevels.GetCount(); ++index)
    {
        const GameMode mode = GetLevelKind(sLevels[index]);
        if (mode != GameMode::Solo && mode != GameMode::CoopCampaign)
        {
            continue;
        }
        i32 *list = GetList(mode == GameMode::Solo ? LevelList::Solo : LevelList::Campaign);
        for (u32 place = 0; place < kLevelsInList; ++place)
        {
            const char mark[] = {'L', 'V', 'L', '0', static_cast<char>('1' + place), '\0'};
            if (std::strstr(GetLevelName(sLevels[index]), mark))
            {
                list[place] = static_cast<i32>(index);
            }
        }
    }
}

const LevelEntry *GetListedLevel(u32 place, LevelList list)
{
    const i32 index = place < kLevelsInList ? GetList(list)[place] : kNoLevel;
    return index == kNoLevel ? nullptr : &sLevels[static_cast<u32>(index)];
}

NameHash GetLevelNameHash(u32 place, LevelList list)
{
    const LevelEntry *level = GetListedLevel(place, list);
    return level ? GetLevelEntryNameHash(*level) : 0;
}

i32 FindLevelIndex(NameHash levelName, LevelList list)
{
    for (u32 place = 0; place < kLevelsInList; ++place)
    {
        const LevelEntry *level = GetListedLevel(place, list);
        if (level && GetLevelEntryNameHash(*level) == levelName)
        {
            return static_cast<i32>(place);
        }
    }
    return -1;
}

u32 FindNextLevelIndex(i32 place, LevelList list)
{
    u32 next = static_cast<u32>(place + 1);
    while (next < kLevelsInList && !GetListedLevel(next, list))
    {
        ++next;
    }
    return next;
}

const LevelEntry *FindLevelEntry(NameHash levelName)
{
    for (const LevelEntry &level : sLevels)
    {
        if (GetLevelKind(level) == GameMode::Solo && GetLevelEntryNameHash(level) == levelName)
        {
            return &level;
        }
    }
    return nullptr;
}

const LevelEntry *GetMatchLevel(u32 index)
{
    for (const LevelEntry &level : sLevels)
    {
        if (IsAdversarialMode(GetLevelKind(level)) && index-- == 0)
        {
            return &level;
        }
    }
    return nullptr;
}

const LevelEntry *FindMatchLevel(NameHash levelName)
{
    u32 index = 0;
    const LevelEntry *level;
    while ((level = GetMatchLevel(index++)) && GetLevelEntryNameHash(*level) != levelName)
    {
    }
    return level;
}

bool GetLevelPath(NameHash levelName, char *path, u32 size, NameHash *outFolder)
{
    const LevelEntry *level = FindLevelEntry(levelName);
    level = level ? level : FindMatchLevel(levelName);
    if (!level || !BuildLevelPath(GetLevelFolder(*level), GetLevelName(*level), path, size))
    {
        return false;
    }
    if (outFolder)
    {
        *outFolder = GetLevelEntryFolderHash(*level);
    }
    return true;
}

bool LevelFileExists(const LevelEntry &level)
{
    char path[260];
    return BuildLevelPath(GetLevelFolder(level), GetLevelName(level), path, sizeof(path)) && FileExists(path);
}

void StartLevelCatalogue()
{
    SetChunkReader(ChunkCode("dlcl"), ReadLevelEntryChunk);
    SetChunkReader(ChunkCode("mhdr"), ReadHeaderLevelChunk);
    SetChunkReader(ChunkCode("FNFO"), ReadFileInfoChunk);
    SetChunkReader(ChunkCode("EMOD"), ReadStopSetChunk);
    SetChunkReader(ChunkCode("STPS"), ReadStopPointChunk);
    static ShutdownCallback sCallback = {"levels", ClearLevelCatalogue};
    RegisterShutdownCallback(sCallback);
}

void ClearLevelCatalogue()
{
    EmptyLists();
    sLevels.ClearBuffer();
    sHasDefaultLevel = false;
    ClearHeaderLevels();
    ClearStopSets();
}
}
