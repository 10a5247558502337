#include "net/server/ban_list.h"

#include "core/console/print.h"
#include "core/containers/node_list.h"
#include "core/memory/aligned.h"
#include "core/startup/user_files.h"
#include "core/text/wide_text.h"
#include "platform/files/files.h"
#include "play/server_mode.h"
#include "saves/profile/cloud_file.h"

#include <cstdio>
#include <cstring>
#include <iterator>
#include <utility>

namespace Kovra
{
static constexpr u32 kVersion = 1;
static constexpr u32 kLargestFile = 16 * 1024 * 1024;

namespace
{
struct BanFileHeader
{
    u32 mVersion = kVersion;
    u32 mCount = 0;
};

NodeList<BanEntry> sBans; // newest first
NodeList<u64> sVotedOut;
bool sIsLoaded;
bool sIsDamaged; // the file has more than could be read
char sPath[kLongestPath];
}

/// Returns false if not all bans could be read.
static bool ReadBans(Span<const u8> file)
{
    BanFileHeader header;
    const bool hasHeader = file.mCount >= sizeof header;
    if (hasHeader)
    {
        memcpy(&header, file.mData, sizeof header);
    }
    if (!hasHeader || header.mVersion != kVersion)
    {
        ConsolePrint(u"Error reading ban list file");
        return false;
    }
    const u32 whole = (file.mCount - u32(sizeof header)) / u32(sizeof(BanEntry));
    for (u32 i = 0; i < header.mCount && i < whole; ++i)
    {
        BanEntry entry;
        memcpy(&entry, file.mData + sizeof header + i * sizeof entry, sizeof entry);
        entry.mName[std::size(entry.mName) - 1] = 0;
        sBans.ListPushBack(entry);
    }
    if (header.mCount > whole)
    {
        ConsolePrint(u"Error reading ban list file");
    }
    else if (header.mCount != 0)
    {
        ConsolePrint(u"Read ban list, %u entries", sBans.GetCount());
    }
    return header.mCount <= whole;
}

void LoadBanList(u16 port)
{
    sBans.ClearNodeList(); // keeps the bans for this game: this machine may have taken over from another host
    sIsDamaged = false;
    char name[64];
    std::snprintf(name, sizeof name, "Corvane Velmoran 2/bans_%d.dat", port);
    sIsLoaded = BuildSettingsPath(name, sPath, sizeof sPath);
    u32 size = 0;
    char *data = sIsLoaded ? ReadWholeFile(sPath, kLargestFile, size) : nullptr;
    if (!data)
    {
        if (IsDedicatedServer()) // most players have none
        {
            ConsolePrint(u"No ban list to load");
        }
        return;
    }
    ConsolePrint(u"Reading ban list from %s", sPath);
    sIsDamaged = !ReadBans({reinterpret_cast<const u8 *>(data), size});
    FreeHeap(data);
}

void ClearBanList()
{
    sBans.ClearNodeList();
    EndBansForThisGame();
    sIsLoaded = false;
    sIsDamaged = false;
}

static void SaveBanList()
{
    if (std::exchange(sIsDamaged, false))
    {
        SetFileAside(sPath);
    }
    const BanFileHeader header = {.mCount = sBans.GetCount()};
    const u32 size = u32(sizeof header) + header.mCount * u32(sizeof(BanEntry));
    auto *data = static_cast<u8 *>(AllocHeap(size));
    if (data)
    {
        memcpy(data, &header, sizeof header);
        u8 *place = data + sizeof header;
        for (const auto &node : sBans)
        {
            memcpy(place, &node.mValue, sizeof(BanEntry));
            place += sizeof(BanEntry);
        }
    }
    if (!data || !WriteWholeFile(sPath, data, size))
    {
        ConsolePrint(u"failed to write to ban list file %s", sPath);
    }
    FreeHeap(data);
}

bool IsBanned(u64 user)
{
    return sBans.FindListNode({.mUser = user}) != nullptr;
}

const BanEntry *GetBan(u32 index)
{
    for (const auto &node : sBans)
    {
        if (index-- == 0)
        {
            return &node.mValue;
        }
    }
    return nullptr;
}

void AddBan(u64 user, const char16_t *name)
{
    BanEntry entry = {.mUser = user};
    CopyWideStringBounded(entry.mName, name, std::size(entry.mName));
    if (sIsLoaded && !sBans.FindListNode(entry) && sBans.ListPushFront(entry))
    {
        SaveBanList();
    }
}

void RemoveBan(u64 user)
{
    bool isRemoved = false;
    while (sIsLoaded && sBans.RemoveListEntry({.mUser = user})) // a file may list somebody twice
    {
        isRemoved = true;
    }
    if (isRemoved)
    {
        SaveBanList();
    }
}

void BanForThisGame(u64 user)
{
    if (!IsVotedOut(user))
    {
        sVotedOut.ListPushFront(user);
    }
}

bool IsVotedOut(u64 user)
{
    return sVotedOut.FindListNode(user) != nullptr;
}

void EndBansForThisGame()
{
    sVotedOut.ClearNodeList();
}
}
