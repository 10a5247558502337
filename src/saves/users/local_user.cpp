#include "saves/users/local_user.h"

#include "core/console/print.h"
#include "core/memory/aligned.h"
#include "core/startup/command_line.h"
#include "core/startup/user_files.h"
#include "core/text/plain_letters.h"
#include "core/text/wide_text.h"
#include "platform/files/files.h"
#include "platform/files/private_files.h"
#include "platform/system/login_name.h"
#include "platform/system/secure_random.h"
#include "platform/system/signatures.h"
#include "play/server_mode.h"
#include "saves/profile/cloud_file.h"

#include <cstdio>
#include <cstring>
#include <iterator>
#include <string_view>

namespace Kovra
{
namespace
{
struct LocalUser
{
    u64 mId = 0;
    SigningKey mKey;
    char mName[33] = "";
    char16_t mChosenName[33] = u"";
    char mFolder[kLongestPath] = "";
    char mSharedFolder[kLongestPath] = "";
    i32 mLock = kNoFile;
};
LocalUser sUser;

constexpr char kNameFile[] = "name.txt"; // Latin-1, as others are sent it
}

/// It becomes the name of a file.
static bool IsGoodName(const char *name)
{
    const size_t length = std::strlen(name);
    return length > 0 && length < 32 &&
           std::strspn(name, "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789-_") == length;
}

static bool BuildNamedPath(const char *name, const char *extension, char (&path)[kLongestPath])
{
    char file[128];
    std::snprintf(file, sizeof(file), "Corvane Velmoran 2/Users/%s.%s", name, extension);
    return BuildSettingsPath(file, path, sizeof(path));
}

/// Makes a new one if there is none, or an empty file because the first start was interrupted or the disk was full. A
/// damaged one is never overwritten: all files of the player belong to it.
static bool ReadSeed(const char *path, u8 (&seed)[SigningKey::kSeedSize])
{
    u32 size = 0;
    char *bytes = ReadWholeFile(path, sizeof(seed), size);
    const bool isRead = bytes && size == sizeof(seed);
    const bool isEmpty = bytes && size == 0;
    if (isRead)
    {
        std::memcpy(seed, bytes, sizeof(seed));
    }
    FreeHeap(bytes);
    if (isRead)
    {
        return true;
    }
    if (!isEmpty && PathExists(path) && !SetFileAside(path))
    {
        return false;
    }
    FillWithSecureRandom(seed, sizeof(seed));
    return MakePrivateFile(path) && WriteWholeFile(path, seed, sizeof(seed));
}

/// Somebody who plays at home, with the number of his account.
u64 MakeUserId(const PublicKey &key)
{
    constexpr u64 kPublicUniverse = 1ull << 56;
    constexpr u64 kPerson = 1ull << 52;
    const u32 account = HashPublicKey(key);
    return kPublicUniverse | kPerson | (account != 0 ? account : 1);
}

static bool BuildUserFolder(u64 user, char (&path)[kLongestPath])
{
    char folder[64];
    std::snprintf(
        folder, sizeof(folder), "Corvane Velmoran 2/PC_ProfileSaves/%llu", static_cast<unsigned long long>(user));
    return BuildSettingsPath(folder, path, sizeof(path));
}

bool PlaysHere(u64 user)
{
    char path[kLongestPath];
    return user != 0 && BuildUserFolder(user, path) && PathExists(path);
}

static void AddToChosenName(char16_t letter, u32 &length)
{
    const bool isPrinted = (letter >= u' ' && letter < 0x7F) || (letter > 0xA0 && letter <= 0xFF);
    if (isPrinted && (letter != u' ' || length > 0) && length + 1 < std::size(sUser.mChosenName))
    {
        sUser.mChosenName[length++] = letter;
    }
}

static bool IsForeignCapital(char16_t letter)
{
    bool isCapital = false;
    SpellInLatin(letter, isCapital);
    return isCapital;
}

/// Spells Cyrillic and Greek names in Latin letters, and removes characters that can't be printed or sent, and spaces
/// at both ends.
static void TakeChosenName(const char16_t *name)
{
    u32 length = 0;
    bool isAfterCapital = false;
    for (; *name; ++name)
    {
        AddToChosenName(*name <= 0xFF ? *name : GetPlainLetter(*name), length);
        bool isCapital = false;
        const char *letter = SpellInLatin(*name, isCapital);
        const bool isInCapitals = isCapital && (isAfterCapital || IsForeignCapital(name[1])); // the whole word
        isAfterCapital = isCapital;
        for (; *letter; ++letter, isCapital = isInCapitals)
        {
            AddToChosenName(static_cast<char16_t>(isCapital ? *letter - 'a' + 'A' : *letter), length);
        }
    }
    while (length > 0 && sUser.mChosenName[length - 1] == u' ')
    {
        --length;
    }
    sUser.mChosenName[length] = 0;
}

static void ReadChosenName()
{
    char path[kLongestPath];
    u32 size = 0;
    char *text = BuildUserPath(kNameFile, path, sizeof path) ? ReadWholeFile(path, 64, size) : nullptr;
    if (text)
    {
        char16_t name[65];
        WidenText(name, text, std::size(name));
        TakeChosenName(name);
        FreeHeap(text);
    }
}

bool ChooseUserName(const char16_t *name)
{
    char16_t before[33];
    GetUserName(before);
    if (std::u16string_view(before) == name)
    {
        return false;
    }
    TakeChosenName(name);
    char path[kLongestPath];
    char text[33];
    const u32 length = NarrowText(text, sUser.mChosenName, sizeof text);
    if (BuildUserPath(kNameFile, path, sizeof path) && !WriteWholeFile(path, text, length))
    {
        ConsolePrint(u"The player's name can't be written");
        NoteSavingFailure();
    }
    return true;
}

UserStart StartLocalUser()
{
    StopLocalUser();
    char name[64] = "1";
    const char *value = FindCommandLineValue("-user");
    const bool isServer = !value && IsDedicatedServer();
    if (isServer)
    {
        std::snprintf(name, sizeof(name), "server"); // whoever starts it may play as well
    }
    if (value)
    {
        GetCommandLineString("-user", name, sizeof(name));
    }
    if (!IsGoodName(name))
    {
        return UserStart::BadName;
    }
    char lock[kLongestPath];
    char key[kLongestPath];
    char folder[kLongestPath];
    u8 seed[SigningKey::kSeedSize];
    if (!BuildNamedPath(name, "lock", lock) || !BuildNamedPath(name, "key", key) ||
        !BuildSettingsPath("Corvane Velmoran 2/Users", folder, sizeof(folder)) || !CreateFolder(folder))
    {
        return UserStart::Ready;
    }
    if (LockFile(lock, sUser.mLock) == LockResult::HeldByOther)
    {
        return UserStart::PlaysAlready;
    }
    if (!ReadSeed(key, seed))
    {
        return UserStart::Ready;
    }
    sUser.mKey = MakeSigningKey(seed);
    sUser.mId = MakeUserId(sUser.mKey.mPublic);
    if (value || isServer)
    {
        std::snprintf(sUser.mName, sizeof(sUser.mName), "%.32s", name);
    }
    else
    {
        GetLoginName(sUser.mName, sizeof(sUser.mName));
    }
    if (!BuildUserFolder(sUser.mId, sUser.mFolder) ||
        !BuildSettingsPath("Corvane Velmoran 2/Leaderboards", sUser.mSharedFolder, sizeof(sUser.mSharedFolder)))
    {
        sUser.mId = 0;
    }
    ReadChosenName();
    return UserStart::Ready;
}

void RetryLocalUser()
{
    if (sUser.mId != 0)
    {
        return;
    }
    char16_t name[33];
    CopyWideStringBounded(name, sUser.mChosenName, std::size(name));
    WaitForSavedFiles(); // their thread asks for the user's folder
    StartLocalUser();
    if (PlaysHere(sUser.mId))
    {
        StopLocalUser(); // what was played since the start would replace them
    }
    if (*name)
    {
        ChooseUserName(name);
    }
}

void StopLocalUser()
{
    CloseFile(sUser.mLock);
    sUser = {};
}

u64 GetUserId()
{
    return sUser.mId;
}

const SigningKey &GetUserKey()
{
    return sUser.mKey;
}

void GetUserName(char16_t (&outName)[33])
{
    if (*sUser.mChosenName)
    {
        CopyWideStringBounded(outName, sUser.mChosenName, std::size(outName));
        return;
    }
    u32 length = 0;
    for (const char *letter = sUser.mName; *letter; ++letter)
    {
        outName[length++] = static_cast<u8>(*letter) < 0x80 ? static_cast<char16_t>(*letter) : u'?';
    }
    outName[length] = 0;
}

static bool BuildPath(const char *folder, const char *file, char *path, u32 size)
{
    const int length = sUser.mId != 0 ? std::snprintf(path, size, "%s/%s", folder, file) : -1;
    const bool fits = length >= 0 && static_cast<u32>(length) < size;
    if (!fits && size > 0)
    {
        *path = '\0';
    }
    return fits;
}

bool BuildUserPath(const char *file, char *path, u32 size)
{
    return BuildPath(sUser.mFolder, file, path, size);
}

bool BuildSharedPath(const char *file, char *path, u32 size)
{
    return BuildPath(sUser.mSharedFolder, file, path, size);
}
}
