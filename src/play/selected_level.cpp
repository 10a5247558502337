#include "play/selected_level.h"

#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "play/flow_hooks.h"
#include "play/game_settings.h"
#include "resources/levels/file_paths.h"
#include "resources/levels/level_catalogue.h"

namespace Kovra
{
bool gIsPrologue;

static char sPath[96];

void SelectLevel(const char *path)
{
    SetCurrentLevelPath(path);
    if (FindLevelIndex(GetCurrentLevelName(), LevelList::Solo) >= 0)
    {
        CallHook(gFlowHooks.mEnterSoloLevel, GetCurrentLevelName());
    }
    ApplyGameModeFlags();
}

bool IsTutorialSelected()
{
    const LevelEntry *level = FindLevelEntry(GetCurrentLevelName());
    return level && IsLevelTutorial(*level);
}

void SetCurrentLevelPath(const char *path)
{
    while (*path == '/' || *path == '\\')
    {
        ++path;
    }
    FormatString(sPath, sizeof(sPath), "%s", path);
    for (char *character = sPath; *character != '\0'; ++character)
    {
        if (*character == '/')
        {
            *character = '\\';
        }
    }
}

const char *GetCurrentLevelPath()
{
    return sPath;
}

NameHash GetCurrentLevelName()
{
    return LevelPathNameHash(sPath);
}

bool GetLevelFilePath(const char *extension, char *path, u32 size)
{
    return ReplaceFileExtension(sPath, extension, path, size);
}

NameHash GetLevelMapPicture()
{
    FilePathParts parts;
    SplitFilePath(sPath, parts);
    char name[sizeof(sPath)];
    FormatString(name, sizeof(name), "%.*s", static_cast<i32>(parts.mName.mCount), parts.mName.mData);
    return HashNameContinue(HashName("\\hud\\LevelMaps\\"), name); // the same hash as that of the whole path
}
}
