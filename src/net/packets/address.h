#pragma once

// Where a machine of a game is: at an address of the network, or behind a user of the online layer.

#include "core/types.h"

namespace Kovra
{
inline constexpr u16 kDefaultGamePort = 3658;

struct NetAddress
{
    u32 mIPv4 = 0; // host order
    u32 mUnused = 0;
    u64 mUser = 0; // 0: none
};

/// The number of a user, not only of anything that the online layer knows.
bool IsValidUser(u64 user);

/// Two with users are the same when the users are; otherwise the network's address counts.
bool IsSameAddress(const NetAddress &a, const NetAddress &b);

enum class AddressMode : u32
{
    IPv4,
    User,
};

inline constexpr u32 kLongestAddressText = 32; // with the zero

/// "10.0.0.7:3658", or a user as eight numbers of three digits without a port.
void AddressToText(const NetAddress &address, u16 port, AddressMode mode, char (&outText)[kLongestAddressText]);

/// "10.0.0.7"
void HostToText(const NetAddress &address, char (&outText)[kLongestAddressText]);

/// Only 31 characters are read. Without a port, or with one that can't be, outPort is 0. In the IPv4 mode a text that
/// is no address gives 0.0.0.0 and true; in the other one it gives false.
bool TextToAddress(const char *text, AddressMode mode, NetAddress &outAddress, u16 &outPort);
}
