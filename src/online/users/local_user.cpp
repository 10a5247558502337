#include "online/users/local_user.h"

#include "core/memory/aligned.h"
#include "core/startup/command_line.h"
#include "core/startup/user_files.h"
#include "platform/files/files.h"
#include "platform/files/private_files.h"
#include "platform/system/login_name.h"
#include "platform/system/secure_random.h"
#include "platform/system/signatures.h"

#include <cstdio>
#include <cstring>

namespace Kovra
{
namespace
{
struct LocalUser
{
    u64 mId = 0;
    SigningKey mKey;
    char mName[33] = "";
    char mFolder[kLongestPath] = "";
    char mSharedFolder[kLongestPath] = "";
    i32 mLock = kNoFile;
};
LocalUser sUser;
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

/// Made when there is none.
static bool ReadSeed(const char *path, u8 (&seed)[SigningKey::kSeedSize])
{
    u32 size = 0;
    char *bytes = ReadWholeFile(path, sizeof(seed), size);
    const bool isRead = bytes && size == sizeof(seed);
    if (isRead)
    {
        std::memcpy(seed, bytes, sizeof(seed));
    }
    FreeHeap(bytes);
    if (isRead)
    {
        return true;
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

UserStart StartLocalUser()
{
    StopLocalUser();
    char name[64] = "1";
    const char *value = FindCommandLineValue("-user");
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
    std::snprintf(
        folder, sizeof(folder), "Corvane Velmoran 2/PC_ProfileSaves/%llu", static_cast<unsigned long long>(sUser.mId));
    if (value)
    {
        std::snprintf(sUser.mName, sizeof(sUser.mName), "%.32s", name);
    }
    else
    {
        GetLoginName(sUser.mName, sizeof(sUser.mName));
    }
    if (!BuildSettingsPath(folder, sUser.mFolder, sizeof(sUser.mFolder)) ||
        !BuildSettingsPath("Corvane Velmoran 2/Leaderboards", sUser.mSharedFolder, sizeof(sUser.mSharedFolder)))
    {
        sUser.mId = 0;
    }
    return UserStart::Ready;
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
