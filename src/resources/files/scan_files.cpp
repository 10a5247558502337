/*
 * Looks up files by name pattern on disk and hands their paths to a callback, first from the
 * game's own data, then from the content packs. ScanFiles brings the folder and the pattern into
 * shape and calls ScanData once for each root. ScanData gathers the folders, then lists each again
 * and filters its entries. What the callback returns is ignored, so a failure doesn't end the
 * scan.
 */
#include "resources/files/scan_files.h"

#include "platform/files/folder_listing.h"
#include "resources/files/content_packs.h"

#include <string>
#include <vector>

namespace Kovra
{
static char ToLower(char character)
{
    return character >= 'A' && character <= 'Z' ? static_cast<char>(character - 'A' + 'a') : character;
}

static bool IsSame(char text, char pattern, bool ignoreCase)
{
    return pattern == '?' || text == pattern || (ignoreCase && ToLower(text) == ToLower(pattern));
}

// Runs in one pass with a single point to fall back to. With "*.pc" and "a.pc.pc", the first ".pc"
// matches, but text remains when the pattern has ended. The search then resumes one character
// after its last start, until the second ".pc" ends both.
bool MatchWildcard(const char *text, const char *pattern, bool ignoreCase)
{
    // Only the last '*' has to be tried with more text: what stood before it has found its place.
    const char *afterStar = nullptr;
    const char *starText = nullptr;
    while (*text != '\0')
    {
        // Tested before IsSame, or a '*' in the text would use up the star as an ordinary
        // character.
        if (*pattern == '*')
        {
            afterStar = ++pattern;
            starText = text;
        }
        else if (*pattern != '\0' && IsSame(*text, *pattern, ignoreCase))
        {
            ++text;
            ++pattern;
        }
        else if (afterStar)
        {
            pattern = afterStar;
            text = ++starText;
        }
        else
        {
            return false;
        }
    }
    // Stars left over stand for no characters, so "a*" matches "a".
    while (*pattern == '*')
    {
        ++pattern;
    }
    return *pattern == '\0';
}

/// Adds the folders below those of the list, level by level.
static void ScanFolders(std::vector<std::string> &folders)
{
    // The vector grows inside the loop, so the size is read again each time, and an index is used
    // because push_back can move the elements.
    for (size_t index = 0; index < folders.size(); ++index)
    {
        FolderListing listing;
        listing.ReadFolder(folders[index].c_str());
        for (const FolderEntry &entry : listing.GetEntries())
        {
            if (entry.mIsFolder)
            {
                folders.push_back(folders[index] + entry.mName + "/");
            }
        }
    }
}

/// `packFolder` is "" for the game's own data.
static void ScanData(const std::string &packFolder, const std::string &folder, const char *pattern,
                     bool (*callback)(const char *path), bool recursive)
{
    std::vector<std::string> folders = {packFolder + folder};
    if (recursive)
    {
        ScanFolders(folders);
    }
    // Parents stand before their subfolders in the list, so going backwards visits the deepest
    // first. The test comes before the decrement, which lets the unsigned index stop after 0.
    for (size_t index = folders.size(); index-- > 0;)
    {
        FolderListing listing;
        listing.ReadFolder(folders[index].c_str());
        for (const FolderEntry &entry : listing.GetEntries())
        {
            // Cuts off the pack's own folder: with "P/" as pack folder, "P/envs/a.pc" is passed on
            // as "envs/a.pc".
            const std::string path = folders[index].substr(packFolder.size()) + entry.mName;
            if (!entry.mIsFolder && MatchWildcard(entry.mName, pattern, true) &&
                (packFolder.empty() || IsInContentPack(path.c_str())))
            {
                callback(path.c_str());
            }
        }
    }
}

void ScanFiles(const char *folder, const char *extension, bool (*callback)(const char *path), bool recursive,
               bool packsOnly)
{
    std::string start = folder;
    for (char &character : start)
    {
        character = character == '\\' ? '/' : character;
    }
    // ".pc" becomes "*.pc". Letter case is ignored when it is matched.
    const std::string pattern = std::string("*") + extension;
    if (!packsOnly)
    {
        ScanData("", start, pattern.c_str(), callback, recursive);
    }
    for (const u32 pack : GetContentPacks())
    {
        char packFolder[32];
        if (GetDlcFolder(pack, packFolder, sizeof(packFolder)))
        {
            ScanData(packFolder, start, pattern.c_str(), callback, recursive);
        }
    }
}
}
