#include "play/selected_level.h"

#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "play/flow_hooks.h"
#include "play/game_settings.h"
#include "resources/levels/file_paths.h"
#include "resources/levels/level_catalogue.h"

namespace Kovra
{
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

// The hash of joined texts goes on from that of the first, so no path has to be put together.

static NameHash HashLevelPicture(const char *folder, const char *ending)
{
    FilePathParts parts;
    SplitFilePath(sPath, parts);
    char name[sizeof(sPath)];
    FormatString(name, sizeof(name), "%.*s", static_cast<i32>(parts.mName.mCount), parts.mName.mData);
    return HashNameContinue(HashNameContinue(HashName(folder), name), ending);
}

NameHash GetLevelMapPicture()
{
    return HashLevelPicture("\\hud\\LevelMaps\\", "");
}

NameHash GetLevelBriefingPicture()
{
    return HashLevelPicture("\\hud\\briefing_screens\\", "_brief");
}
}
