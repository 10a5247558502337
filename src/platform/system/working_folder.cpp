/*
 * Compares a path with the current folder character by character. The result points into the
 * caller's string, so it is valid only as long as that is.
 */
#include "platform/system/working_folder.h"

#include "platform/files/files.h"

#include <cctype>
#include <unistd.h>

namespace Kovra
{
static int FoldPathCharacter(char c)
{
    return c == '\\' ? '/' : std::tolower(static_cast<unsigned char>(c));
}

const char *GetPathInWorkingFolder(const char *path)
{
    char folder[kLongestPath];
    if (!getcwd(folder, sizeof(folder)))
    {
        return path;
    }
    const char *rest = path;
    for (const char *expected = folder; *expected; ++expected, ++rest)
    {
        // A path shorter than the folder ends here too, as its final zero differs from the
        // expected character.
        if (FoldPathCharacter(*expected) != FoldPathCharacter(*rest))
        {
            return path;
        }
    }
    // "/game" isn't the folder of "/games/level".
    return FoldPathCharacter(*rest) == '/' ? rest + 1 : path;
}
}
