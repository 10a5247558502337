#pragma once

// Datagrams and streams of the system. Nothing here waits. Addresses and ports are in host order: 127.0.0.1 is
// 0x7F000001.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
inline constexpr i32 kNoSocket = -1;
inline constexpr u32 kAnyAddress = 0;
inline constexpr u32 kThisMachine = 0x7F000001;
inline constexpr u32 kThisMachineBroadcast = 0x7FFFFFFF; // reaches all its programs that share the port

struct SocketAddress
{
    u32 mAddress = kAnyAddress;
    u16 mPort = 0;

    bool operator==(const SocketAddress &) const = default;
};

enum class SocketResult : u8
{
    Done,
    WouldWait, // nothing has come, or there is no room to send now
    Refused,   // nobody listens at some address that we sent to
    TooLong,
    Unreachable,
    InUse, // the port
    Failed,
};

struct DatagramSocketOptions
{
    SocketAddress mLocal; // port 0: any that is free
    bool mMayBroadcast = false;
    bool mSharesPort = false; // with other programs that do so too: all of them get what is broadcast to it
};

/// kNoSocket when it can't be had; outResult then says why.
[[nodiscard]] i32 OpenDatagramSocket(const DatagramSocketOptions &options, SocketResult &outResult);
/// kNoSocket is fine.
void CloseSocket(i32 socket);
bool GetSocketAddress(i32 socket, SocketAddress &outAddress);
bool SetSocketBroadcast(i32 socket, bool mayBroadcast);

/// TooLong also for what the network can't carry in one piece.
SocketResult SendDatagram(i32 socket, const SocketAddress &receiver, Span<const u8> datagram);
/// TooLong: a datagram that didn't fit was dropped.
SocketResult ReceiveDatagram(i32 socket, Span<u8> buffer, u32 &outSize, SocketAddress &outSender);
/// Where a datagram went that nobody took: a program has ended there. False when there is nothing new.
bool TakeRefusedAddress(i32 socket, SocketAddress &outAddress);

// Streams: what is sent arrives in order, but not in the same pieces. CloseSocket ends them.

/// Where others may call. kNoSocket when the port can't be had.
[[nodiscard]] i32 OpenStreamListener(const SocketAddress &local);
/// The next who has called. kNoSocket when there is none.
[[nodiscard]] i32 AcceptStream(i32 listener, SocketAddress &outCaller);
/// Begins to call; GetCallResult tells how it went.
[[nodiscard]] i32 CallStream(const SocketAddress &listener);
/// WouldWait until somebody has answered.
SocketResult GetCallResult(i32 socket);
/// What there was room for; the rest has to be sent again.
SocketResult SendToStream(i32 socket, Span<const u8> data, u32 &outSent);
/// Done with no bytes: the other end has closed it.
SocketResult ReceiveFromStream(i32 socket, Span<u8> buffer, u32 &outSize);

struct LocalNetwork
{
    u32 mBroadcast; // reaches all machines of it
    u32 mMask;      // what their addresses have in common
};
/// Those that the machine is in, without its own 127.0.0.0. Returns how many.
u32 GetLocalNetworks(Span<LocalNetwork> outNetworks);

struct WireFaults;
/// For tests and plays: what the program sends from now on goes over a bad wire. Null: a good one again.
void SetSocketFaults(const WireFaults *faults, u32 seed);
}
