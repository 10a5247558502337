/*
 * Finds the user's data and documents folders from environment variables, the password database
 * and the desktop's settings file, unless another folder has been set. A request looks first at
 * the folder set for it, and only if that is empty works out the home folder and what lies below
 * it. The set folders are shared without a lock, so they must not change while another thread
 * asks.
 */
#include "platform/files/user_folders.h"

#include "core/memory/aligned.h"
#include "platform/files/files.h"

#include <cstdio>
#include <cstdlib>
#include <string>

#include <pwd.h>
#include <unistd.h>

namespace Kovra
{
static char sOtherFolders[2][kLongestPath]; // "" for the user's own

static std::string GetHomeFolder()
{
    const char *home = std::getenv("HOME");
    // An absolute HOME wins; otherwise the password entry decides, and without one the result is
    // empty.
    if (!home || *home != '/')
    {
        const passwd *user = getpwuid(getuid());
        home = user ? user->pw_dir : "";
    }
    return home;
}

/// Returns the folder from an environment variable, else one below the home folder. Relative paths in the variable are
/// ignored.
static std::string GetBaseFolder(const std::string &home, const char *variable, const char *otherwise)
{
    const char *folder = std::getenv(variable);
    return folder && *folder == '/' ? folder : home + otherwise;
}

/// Reads the documents folder from the desktop's settings, which have lines like XDG_DOCUMENTS_DIR="$HOME/Documents".
static std::string FindDocuments(const std::string &home)
{
    constexpr char kKey[] = "\nXDG_DOCUMENTS_DIR=\"";
    constexpr char kHome[] = "$HOME";
    u32 size;
    char *text =
        ReadWholeFile((GetBaseFolder(home, "XDG_CONFIG_HOME", "/.config") + "/user-dirs.dirs").c_str(), 65536, size);
    // The added newline lets the key, which begins with one, match on the first line too. A line
    // that starts with # doesn't match.
    const std::string lines = std::string("\n") + (text ? text : "");
    FreeHeap(text);

    const size_t key = lines.find(kKey);
    if (key == std::string::npos)
    {
        return home;
    }
    const size_t start = key + sizeof(kKey) - 1;
    const std::string folder = lines.substr(start, lines.find_first_of("\"\n", start) - start);
    if (folder.compare(0, sizeof(kHome) - 1, kHome) == 0)
    {
        // With the home folder /home/u, "$HOME/Documents" becomes /home/u/Documents.
        return home + folder.substr(sizeof(kHome) - 1);
    }
    return folder[0] == '/' ? folder : home;
}

bool GetUserFolder(UserFolder folder, char *path, u32 size)
{
    std::string result = sOtherFolders[static_cast<u32>(folder)];
    if (result.empty())
    {
        const std::string home = GetHomeFolder();
        result =
            folder == UserFolder::Data ? GetBaseFolder(home, "XDG_DATA_HOME", "/.local/share") : FindDocuments(home);
    }
    while (result.size() > 1 && result.back() == '/')
    {
        result.pop_back();
    }
    // Strictly less, to leave room for the closing zero.
    const bool fits = !result.empty() && result.size() < size;
    std::snprintf(path, size, "%s", fits ? result.c_str() : "");
    return fits;
}

// Copies the path into the array, cut to kLongestPath - 1 characters. Null is stored as "", which
// GetUserFolder takes as not set.
void SetUserFolder(UserFolder folder, const char *path)
{
    std::snprintf(sOtherFolders[static_cast<u32>(folder)], kLongestPath, "%s", path ? path : "");
}
}
