#include "resources/files/content_packs.h"

#include "core/cipher/block_cipher.h"
#include "core/cipher/cipher_keys.h"
#include "core/memory/aligned.h"
#include "core/startup/shutdown_callbacks.h"
#include "core/text/name_hash.h"
#include "core/threads/lock.h"
#include "platform/files/files.h"
#include "resources/chunks/chunk_file.h"
#include "resources/files/digest.h"
#include "resources/files/new_packs.h"
#include "resources/files/scan_files.h"

#include <cstdio>
#include <cstring>
#include <iterator>
#include <string>
#include <unordered_map>
#include <vector>

namespace Kovra
{
namespace
{
constexpr u32 kPacks[] = {1, 2, 3, 4};

/// A list of files, enciphered from the digest on. The entries follow: the length of a path with its zero, the path.
struct FileListHeader
{
    static constexpr u32 kVersion = 1;
    static constexpr u32 kLargestFile = 32768;

    u32 mVersion;
    u8 mDigest[kDigestSize]; // of all that follows
    u32 mPack;
    u32 mCount;
};
static_assert(sizeof(FileListHeader) == 28);
constexpr u32 kCipherStart = 4;
constexpr u32 kDigestedStart = kCipherStart + kDigestSize;

struct PackFiles
{
    ReentrantLock mLock;
    std::unordered_map<NameHash, u32> mPacks; // by the path
};

bool sIsOnlineServiceActive = false;
bool sHasEnvironmentHeaders = false;
bool sIsInstalled[std::size(kPacks)]; // when the lists were last read
}

static PackFiles &GetPackFiles()
{
    static PackFiles sFiles;
    return sFiles;
}

void SetOnlineServiceActive(bool isActive)
{
    __atomic_store_n(&sIsOnlineServiceActive, isActive, __ATOMIC_RELAXED);
}

bool IsOnlineServiceActive()
{
    return __atomic_load_n(&sIsOnlineServiceActive, __ATOMIC_RELAXED);
}

Span<const u32> GetContentPacks()
{
    return kPacks;
}

/// Returns false if the text was cut, because it would name another file.
template <class... Arguments>
static bool PrintPath(char *path, u32 size, const char *format, Arguments... arguments)
{
    const int length = std::snprintf(path, size, format, arguments...);
    return length >= 0 && static_cast<u32>(length) < size;
}

bool GetDlcFolder(u32 pack, char *folder, u32 size)
{
    return IsOnlineServiceActive() && PrintPath(folder, size, "DLC/%u/", pack);
}

/// 0 for none.
static u32 FindPackOfFile(const char *path)
{
    PackFiles &files = GetPackFiles();
    const ScopedLock lock(files.mLock);
    const auto file = files.mPacks.find(HashName(path));
    return file == files.mPacks.end() ? 0 : file->second;
}

bool IsInContentPack(const char *path)
{
    return IsOnlineServiceActive() && FindPackOfFile(path) != 0;
}

bool ResolveDlcPath(const char *path, char *destination, u32 size)
{
    if (!IsOnlineServiceActive())
    {
        return PrintPath(destination, size, "%s", path);
    }
    const u32 pack = FindPackOfFile(path);
    const bool fits =
        pack == 0 ? PrintPath(destination, size, "%s", path) : PrintPath(destination, size, "DLC/%u/%s", pack, path);
    for (char *character = destination; fits && *character != '\0'; ++character)
    {
        *character = *character == '\\' ? '/' : *character;
    }
    return fits;
}

void ClearDlcFileTable()
{
    PackFiles &files = GetPackFiles();
    const ScopedLock lock(files.mLock);
    files.mPacks.clear();
}

static bool ReadListOfPack(u32 pack)
{
    char folder[32];
    return GetDlcFolder(pack, folder, sizeof(folder)) &&
           ReadDlcFileList((std::string(folder) + "FileList.dat").c_str());
}

void LoadDlcFileLists()
{
    static ShutdownCallback sCallback = {"content packs", ClearDlcFileTable};
    RegisterShutdownCallback(sCallback);
    ClearDlcFileTable();
    for (u32 index = 0; index < std::size(kPacks); ++index)
    {
        sIsInstalled[index] = ReadListOfPack(kPacks[index]);
    }
}

/// Deciphers the list in place and checks it.
static bool OpenFileList(u8 *list, u32 size, FileListHeader &header)
{
    if (size < sizeof(header))
    {
        return false;
    }
    std::memcpy(&header, list, sizeof(header));
    if (header.mVersion != FileListHeader::kVersion)
    {
        return false;
    }
    DecipherBlocks(list + kCipherStart, size - kCipherStart, GetCipherKey(CipherKeyUse::Content));
    std::memcpy(&header, list, sizeof(header));

    Md5Context context;
    u8 digest[kDigestSize];
    Md5Init(context);
    Md5Update(context, list + kDigestedStart, size - kDigestedStart);
    Md5Final(context, digest);
    return std::memcmp(digest, header.mDigest, sizeof(digest)) == 0;
}

/// Entries up to the first that doesn't end within the list. False when the pack lacks one of them.
static bool AddListedFiles(const FileListHeader &header, const u8 *next, const u8 *end)
{
    const std::string folder = "DLC/" + std::to_string(header.mPack) + "/";
    std::vector<NameHash> found;
    for (u32 entry = 0; entry < header.mCount && end - next > 4; ++entry)
    {
        u32 length;
        std::memcpy(&length, next, 4);
        next += 4;
        if (length == 0 || length > static_cast<size_t>(end - next) || next[length - 1] != '\0')
        {
            break;
        }
        const char *path = reinterpret_cast<const char *>(next);
        if (!PathExists((folder + path).c_str()))
        {
            return false;
        }
        found.push_back(HashName(path));
        next += length;
    }
    PackFiles &files = GetPackFiles();
    const ScopedLock lock(files.mLock);
    for (const NameHash path : found)
    {
        files.mPacks[path] = header.mPack;
    }
    return true;
}

bool ReadDlcFileList(const char *path)
{
    u32 size = 0;
    u8 *list = reinterpret_cast<u8 *>(ReadWholeFile(path, FileListHeader::kLargestFile, size));
    FileListHeader header;
    const bool isValid =
        list && OpenFileList(list, size, header) && AddListedFiles(header, list + sizeof(header), list + size);
    FreeHeap(list);
    return isValid;
}

bool WriteDlcFileList(const char *path, u32 pack, Span<const char *const> files)
{
    FileListHeader header = {FileListHeader::kVersion, {}, pack, files.mCount};
    std::string list(reinterpret_cast<const char *>(&header), sizeof(header));
    for (const char *file : files)
    {
        const u32 length = static_cast<u32>(std::strlen(file)) + 1;
        list.append(reinterpret_cast<const char *>(&length), 4);
        list.append(file, length);
    }
    list.append((8 - (list.size() - kCipherStart) % 8) % 8, '\0');

    Md5Context context;
    Md5Init(context);
    Md5Update(context, list.data() + kDigestedStart, static_cast<u32>(list.size()) - kDigestedStart);
    Md5Final(context, reinterpret_cast<u8 *>(list.data()) + kCipherStart);
    EncipherBlocks(
        list.data() + kCipherStart, static_cast<u32>(list.size()) - kCipherStart, GetCipherKey(CipherKeyUse::Content));
    return list.size() <= FileListHeader::kLargestFile &&
           WriteWholeFile(path, list.data(), static_cast<u32>(list.size()));
}

void LoadEnvironmentHeaders()
{
    ScanFiles("ENVS\\", ".hdr", LoadChunkFile, true, true);
    sHasEnvironmentHeaders = true;
}

void ForgetEnvironmentHeaders()
{
    sHasEnvironmentHeaders = false;
}

static bool sHearsOfInstalledPacks = false;
static bool sHasNewPack = false;

bool HasNewPack()
{
    return sHasNewPack;
}

void SetHasNewPack(bool hasOne)
{
    sHasNewPack = hasOne;
}

void RegisterDlcInstalledCallback()
{
    sHearsOfInstalledPacks = true;
}

void UnregisterDlcInstalledCallback()
{
    sHearsOfInstalledPacks = false;
}

void OnDlcInstalled()
{
    if (sHearsOfInstalledPacks)
    {
        LoadDlcFileLists();
        sHasNewPack = true;
    }
}

void LookForInstalledPacks()
{
    for (u32 index = 0; index < std::size(kPacks); ++index)
    {
        if (!sIsInstalled[index] && ReadListOfPack(kPacks[index]))
        {
            return OnDlcInstalled();
        }
    }
}

void LoadDlcContent()
{
    LoadDlcFileLists();
    if (!sHasEnvironmentHeaders)
    {
        LoadEnvironmentHeaders();
    }
}
}
