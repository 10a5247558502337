#pragma once

// The address of a machine in a game: an IP address, or a user of the online layer.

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

/// Returns true if the id is a user's, not that of another object of the online layer.
bool IsValidUser(u64 user);

/// Compares the users if both have one, else the IP addresses.
bool IsSameAddress(const NetAddress &a, const NetAddress &b);

enum class AddressMode : u32
{
    IPv4,
    User,
};

inline constexpr u32 kLongestAddressText = 32; // including the terminating zero

/// Writes "10.0.0.7:3658", or a user as eight numbers of three digits without a port.
void AddressToText(const NetAddress &address, u16 port, AddressMode mode, char (&outText)[kLongestAddressText]);

/// Writes "10.0.0.7".
void HostToText(const NetAddress &address, char (&outText)[kLongestAddressText]);

/// Reads at most 31 characters. outPort is 0 if the port is missing or invalid. If the text is no address, returns true
/// and 0.0.0.0 in IPv4 mode, and false in User mode.
bool TextToAddress(const char *text, AddressMode mode, NetAddress &outAddress, u16 &outPort);
}
