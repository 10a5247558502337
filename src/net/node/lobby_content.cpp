#include "net/node/lobby_content.h"

#include "core/streams/primitives.h"
#include "core/text/narrow_text.h"
#include "saves/users/local_user.h"

#include <cstring>

namespace Kovra
{
static constexpr u32 kLargestTexts = 2800; // bytes for all texts of a lobby, so that they fit into one message

LobbySeat *LobbyContent::FindSeat(u64 user)
{
    for (LobbySeat &seat : mSeats)
    {
        if (seat.mUser == user)
        {
            return &seat;
        }
    }
    return nullptr;
}

const char *LobbyContent::GetText(const char *key) const
{
    for (const LobbyText &text : mTexts)
    {
        if (strcmp(text.mKey, key) == 0)
        {
            return text.mValue;
        }
    }
    return "";
}

bool LobbyContent::SetText(const char *key, const char *value)
{
    LobbyText added;
    CopyStringBounded(added.mKey, key, sizeof added.mKey);
    CopyStringBounded(added.mValue, value, sizeof added.mValue);
    size_t size = strlen(added.mKey) + strlen(added.mValue) + 8;
    LobbyText *place = nullptr;
    for (LobbyText &text : mTexts)
    {
        const bool isIt = strcmp(text.mKey, added.mKey) == 0;
        place = isIt ? &text : place;
        size += isIt ? 0 : strlen(text.mKey) + strlen(text.mValue) + 8;
    }
    if (size > kLargestTexts || (place && strcmp(place->mValue, added.mValue) == 0))
    {
        return false;
    }
    if (place)
    {
        *place = added;
        return true;
    }
    return mTexts.GetCount() < kMostTexts && mTexts.GrowAndAppend(added);
}

void WriteLobbyContent(Stream &stream, const LobbyContent &content)
{
    WriteStreamBytes(stream, sizeof content.mLobby, &content.mLobby);
    WriteStreamU32(stream, content.mVersion);
    WriteStreamU8(stream, u8(content.mLimit));
    WriteStreamBool(stream, content.mIsJoinable);
    WriteStreamBool(stream, content.mIsPublic);
    WriteStreamU8(stream, u8(content.mSeats.GetCount()));
    WriteStreamU32(stream, content.mTexts.GetCount());
    for (const LobbySeat &seat : content.mSeats)
    {
        WriteStreamU32(stream, seat.mNumber);
        WriteStreamBytes(stream, sizeof seat.mContact.mKey, &seat.mContact.mKey);
        WriteStreamU32(stream, seat.mContact.mAddress.mAddress);
        WriteStreamU32(stream, seat.mContact.mAddress.mPort);
    }
    for (const LobbyText &text : content.mTexts)
    {
        WriteStreamString(stream, text.mKey);
        WriteStreamString(stream, text.mValue);
    }
}

static bool IsOwnMachine(u32 address)
{
    return address >> 24 == 127;
}

bool ReadLobbyContent(Stream &stream, const SocketAddress &sender, LobbyContent &outContent)
{
    ReadStreamBytes(stream, sizeof outContent.mLobby, &outContent.mLobby);
    outContent.mVersion = ReadStreamU32(stream);
    outContent.mLimit = ReadStreamU8(stream);
    outContent.mIsJoinable = ReadStreamBool(stream);
    outContent.mIsPublic = ReadStreamBool(stream);
    const u32 seats = ReadStreamU8(stream);
    const u32 texts = ReadStreamU32(stream);
    if (outContent.mLobby == 0 || outContent.mLimit > kMostLobbyMembers || seats == 0 || seats > kMostLobbyMembers ||
        texts > LobbyContent::kMostTexts)
    {
        return false;
    }
    for (u32 i = 0; i < seats; ++i)
    {
        LobbySeat seat;
        seat.mNumber = ReadStreamU32(stream);
        ReadStreamBytes(stream, sizeof seat.mContact.mKey, &seat.mContact.mKey);
        seat.mContact.mAddress.mAddress = ReadStreamU32(stream);
        seat.mContact.mAddress.mPort = u16(ReadStreamU32(stream));
        if (IsOwnMachine(seat.mContact.mAddress.mAddress) && !IsOwnMachine(sender.mAddress))
        {
            seat.mContact.mAddress.mAddress = sender.mAddress;
        }
        seat.mUser = MakeUserId(seat.mContact.mKey);
        if (outContent.FindSeat(seat.mUser) || !outContent.mSeats.GrowAndAppend(seat))
        {
            return false;
        }
    }
    for (u32 i = 0; i < texts; ++i)
    {
        LobbyText text;
        ReadStreamString(stream, text.mKey, sizeof text.mKey);
        ReadStreamString(stream, text.mValue, sizeof text.mValue);
        if (!outContent.mTexts.GrowAndAppend(text))
        {
            return false;
        }
    }
    return !stream.HasFailed();
}
}
