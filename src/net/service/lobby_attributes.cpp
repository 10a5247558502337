#include "net/service/lobby_attributes.h"

#include "core/text/format.h"
#include "core/text/narrow_text.h"
#include "core/text/parse.h"

namespace Kovra
{
static constexpr char kBlob[] = "Binary Blob";

struct AttributeKey
{
    explicit AttributeKey(u32 attribute) { FormatString(mText, sizeof mText, "Attribute %u", attribute); }

    char mText[LobbyText::kKeySize];
};

static i32 ReadNumber(const LobbyContent &lobby, const char *key)
{
    i32 value = 0;
    (void)ParseInt(lobby.GetText(key), value);
    return value;
}

/// Returns -1 if it isn't a hexadecimal digit.
static i32 ReadHexDigit(char digit)
{
    return digit >= '0' && digit <= '9'   ? digit - '0'
           : digit >= 'a' && digit <= 'f' ? digit - 'a' + 10
           : digit >= 'A' && digit <= 'F' ? digit - 'A' + 10
                                          : -1;
}

/// Bytes without two valid digits keep their value.
static void ReadBlob(const char *text, u8 (&blob)[32])
{
    for (u32 i = 0; i < sizeof blob && text[0] && text[1]; ++i, text += 2)
    {
        const i32 high = ReadHexDigit(text[0]);
        const i32 low = ReadHexDigit(text[1]);
        blob[i] = high >= 0 && low >= 0 ? u8(high << 4 | low) : blob[i];
    }
}

LobbyAdvert ReadLobbyAdvert(const LobbyContent &lobby)
{
    LobbyAdvert advert;
    for (u32 i = 0; i < LobbyAttributes::kCount; ++i)
    {
        advert.mAttributes.mValues[i] = ReadNumber(lobby, AttributeKey(i).mText);
    }
    ReadBlob(lobby.GetText(kBlob), advert.mAttributes.mBlob);
    advert.mCapacity = u32(ReadNumber(lobby, "MaxPlayers"));
    advert.mPrivateSlots = u32(ReadNumber(lobby, "PrivateSlots"));
    advert.mMembers = u32(ReadNumber(lobby, "NumPlayers"));
    advert.mFreePublicSlots = u32(ReadNumber(lobby, "FreePublicSlots"));
    advert.mHasPassword = ReadNumber(lobby, "Passworded") == 1;
    return advert;
}

static void WriteNumber(OnlineLobbies &lobbies, u64 lobby, const char *key, i32 value)
{
    char text[16];
    FormatString(text, sizeof text, "%d", value);
    lobbies.SetText(lobby, key, text);
}

void WriteLobbyAdvert(OnlineLobbies &lobbies, u64 lobby, const LobbyAdvert &advert)
{
    for (u32 i = 0; i < LobbyAttributes::kCount; ++i)
    {
        WriteNumber(lobbies, lobby, AttributeKey(i).mText, advert.mAttributes.mValues[i]);
    }
    char blob[2 * sizeof advert.mAttributes.mBlob + 1];
    for (u32 i = 0; i < sizeof advert.mAttributes.mBlob; ++i)
    {
        blob[2 * i] = "0123456789abcdef"[advert.mAttributes.mBlob[i] >> 4];
        blob[2 * i + 1] = "0123456789abcdef"[advert.mAttributes.mBlob[i] & 15];
    }
    blob[sizeof blob - 1] = '\0';
    lobbies.SetText(lobby, kBlob, blob);
    WriteNumber(lobbies, lobby, "MaxPlayers", i32(advert.mCapacity));
    WriteNumber(lobbies, lobby, "PrivateSlots", i32(advert.mPrivateSlots));
    WriteNumber(lobbies, lobby, "NumPlayers", i32(advert.mMembers));
    WriteNumber(lobbies, lobby, "FreePublicSlots", i32(advert.mFreePublicSlots));
    WriteNumber(lobbies, lobby, "Passworded", advert.mHasPassword);
}

static LobbyFilter::Comparison ToLobbyFilter(SearchFilter::Comparison comparison)
{
    switch (comparison)
    {
    case SearchFilter::Comparison::AtLeast:
        return LobbyFilter::Comparison::AtLeast;
    case SearchFilter::Comparison::AtMost:
        return LobbyFilter::Comparison::AtMost;
    case SearchFilter::Comparison::NotEqual:
        return LobbyFilter::Comparison::NotEqual;
    default:
        return LobbyFilter::Comparison::Equal;
    }
}

u32 BuildLobbySearchFilters(Span<const SearchFilter> filters, LobbyFilter (&outFilters)[kMostSearchFilters + 2])
{
    u32 count = 0;
    for (const SearchFilter &filter : filters)
    {
        if (count < kMostSearchFilters)
        {
            LobbyFilter &out = outFilters[count++];
            CopyStringBounded(out.mKey, AttributeKey(filter.mAttribute).mText, sizeof out.mKey);
            out.mValue = filter.mValue;
            out.mComparison = ToLobbyFilter(filter.mComparison);
        }
    }
    outFilters[count++] = {"FreePublicSlots", 1, LobbyFilter::Comparison::AtLeast};
    outFilters[count++] = {"Hidden", 0, LobbyFilter::Comparison::Equal};
    return count;
}
}
