#include "net/packets/address.h"

#include <cstdio>
#include <cstring>

namespace Kovra
{
bool IsValidUser(u64 user)
{
    const u32 account = u32(user);
    const u32 instance = u32(user >> 32) & 0xFFFFF;
    const u32 type = u32(user >> 52) & 0xF;
    const u32 universe = u32(user >> 56);
    if (universe < 1 || universe > 5 || type < 1 || type > 10)
    {
        return false;
    }
    switch (type)
    {
    case 1: // a person
        return account != 0 && instance <= 4;
    case 3: // a game server
        return account != 0;
    case 7: // a group
        return account != 0 && instance == 0;
    default:
        return true;
    }
}

bool IsSameAddress(const NetAddress &a, const NetAddress &b)
{
    return IsValidUser(a.mUser) && IsValidUser(b.mUser) ? a.mUser == b.mUser : a.mIPv4 == b.mIPv4;
}

void AddressToText(const NetAddress &address, u16 port, AddressMode mode, char (&outText)[kLongestAddressText])
{
    u8 bytes[8];
    if (mode == AddressMode::User && IsValidUser(address.mUser))
    {
        for (u32 i = 0; i < 8; ++i)
        {
            bytes[i] = u8(address.mUser >> (56 - 8 * i));
        }
        snprintf(outText,
                 sizeof outText,
                 "%03u.%03u.%03u.%03u.%03u.%03u.%03u.%03u",
                 bytes[0],
                 bytes[1],
                 bytes[2],
                 bytes[3],
                 bytes[4],
                 bytes[5],
                 bytes[6],
                 bytes[7]);
        return;
    }
    for (u32 i = 0; i < 4; ++i)
    {
        bytes[i] = u8(address.mIPv4 >> (24 - 8 * i));
    }
    snprintf(outText, sizeof outText, "%u.%u.%u.%u:%u", bytes[0], bytes[1], bytes[2], bytes[3], port);
}

void HostToText(const NetAddress &address, char (&outText)[kLongestAddressText])
{
    AddressToText(address, 0, AddressMode::IPv4, outText);
    *std::strchr(outText, ':') = 0;
}

/// Reads one to three digits.
static bool ReadByte(const char *&text, u8 &outByte)
{
    u32 value = 0;
    u32 digits = 0;
    for (; *text >= '0' && *text <= '9'; ++text, ++digits)
    {
        value = value * 10 + u32(*text - '0');
        if (digits == 3)
        {
            return false;
        }
    }
    outByte = u8(value);
    return digits != 0 && value <= 0xFF;
}

static bool ReadPort(const char *text, u16 &outPort)
{
    u32 value = 0;
    const char *digit = text;
    for (; *digit >= '0' && *digit <= '9' && value <= 0xFFFF; ++digit)
    {
        value = value * 10 + u32(*digit - '0');
    }
    const bool isPort = digit != text && *digit == 0 && value <= 0xFFFF && (value != 0 || digit == text + 1);
    outPort = isPort ? u16(value) : 0;
    return isPort;
}

static bool ReadAddress(const char *text, NetAddress &outAddress, u16 &outPort)
{
    u32 dots = 0;
    for (const char *place = text; *place; ++place)
    {
        dots += *place == '.';
    }
    if (dots != 3 && dots != 7)
    {
        return false;
    }
    u64 value = 0;
    for (u32 i = 0; i <= dots; ++i)
    {
        u8 byte;
        if ((i != 0 && *text++ != '.') || !ReadByte(text, byte))
        {
            return false;
        }
        value = value << 8 | byte;
    }
    outAddress.mIPv4 = dots == 3 ? u32(value) : 0;
    outAddress.mUser = dots == 7 ? value : 0;
    return *text == 0 || (dots == 3 && *text == ':' && ReadPort(text + 1, outPort));
}

bool TextToAddress(const char *text, AddressMode mode, NetAddress &outAddress, u16 &outPort)
{
    outAddress = {};
    outPort = 0;
    char copy[kLongestAddressText] = {};
    strncpy(copy, text ? text : "", sizeof copy - 1);
    if (mode == AddressMode::User)
    {
        const bool isAddress = ReadAddress(copy, outAddress, outPort);
        outAddress = isAddress ? outAddress : NetAddress();
        return isAddress;
    }
    if (char *colon = strchr(copy, ':'))
    {
        ReadPort(colon + 1, outPort);
        *colon = 0;
    }
    u16 none;
    if (!ReadAddress(copy, outAddress, none) || outAddress.mUser != 0)
    {
        outAddress = {};
    }
    return true;
}
}
