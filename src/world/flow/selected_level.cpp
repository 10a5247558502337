#include "world/flow/selected_level.h"

#include "core/text/format.h"
#include "core/text/name_hash.h"

#include <cstring>

namespace Kovra
{
static char sPath[96];

void SelectLevel(const char *path)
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

static const char *GetFileName()
{
    const char *separator = std::strrchr(sPath, '\\');
    return separator ? separator + 1 : sPath;
}

NameHash GetCurrentLevelName()
{
    return HashNameNoExtension(GetFileName());
}

bool GetLevelFilePath(const char *extension, char *path, u32 size)
{
    const char *fileName = GetFileName();
    const char *dot = std::strrchr(fileName, '.');
    const u32 length = static_cast<u32>(dot ? dot - sPath : std::strlen(sPath));
    if (length + std::strlen(extension) >= size)
    {
        return false;
    }
    std::memcpy(path, sPath, length);
    std::strcpy(path + length, extension);
    return true;
}
}
