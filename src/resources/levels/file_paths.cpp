/*
 * Splits paths and builds new ones in buffers of the caller. FindFileName finds where the name
 * starts, and the other functions build on it or on SplitFilePath. The parts are spans into the
 * given path and last only as long as it does.
 */
#include "resources/levels/file_paths.h"

#include "core/text/format.h"
#include "core/text/name_hash.h"

#include <cstring>

namespace Kovra
{
static const char *FindFileName(const char *path)
{
    const char *name = path;
    for (const char *character = path; *character != '\0'; ++character)
    {
        if (*character == '/' || *character == '\\')
        {
            name = character + 1;
        }
    }
    return name;
}

bool SplitFilePath(const char *path, FilePathParts &outParts)
{
    const char *name = FindFileName(path);
    const char *end = path + std::strlen(path);
    // Searched from the name on, so a dot in a folder isn't taken for an extension.
    const char *dot = std::strrchr(name, '.');
    const char *nameEnd = dot ? dot : end;
    const char *extension = dot ? dot + 1 : end;
    // For "envs\A\b.pc" the name starts at 7 and the folder has 6 characters. Without a separator
    // it has none.
    outParts.mFolder = {path, static_cast<u32>(name > path ? name - path - 1 : 0)};
    outParts.mName = {name, static_cast<u32>(nameEnd - name)};
    outParts.mExtension = {extension, static_cast<u32>(end - extension)};
    return path != end;
}

NameHash LevelPathNameHash(const char *path)
{
    return HashNameNoExtension(FindFileName(path));
}

bool BuildLevelPath(const char *folder, const char *name, char *path, u32 size)
{
    // A cut path would name another file.
    if (std::strlen(folder) + std::strlen(name) + std::strlen("envs\\\\.pc") >= size)
    {
        *path = '\0';
        return false;
    }
    FormatString(path, size, "envs\\%s\\%s.pc", folder, name);
    return true;
}

bool ReplaceFileExtension(const char *path, const char *extension, char *destination, u32 size)
{
    FilePathParts parts;
    SplitFilePath(path, parts);
    const size_t length = static_cast<size_t>(parts.mName.end() - path);
    // ">=" keeps room for the terminator: "a/b.pc" with ".en" needs a size of 7.
    if (length + std::strlen(extension) >= size)
    {
        *destination = '\0';
        return false;
    }
    std::memcpy(destination, path, length);
    std::strcpy(destination + length, extension);
    return true;
}
}
