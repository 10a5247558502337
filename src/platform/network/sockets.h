#pragma once

// The system's datagram and stream sockets. None of the functions waits. Addresses and ports are in host byte order:
// 127.0.0.1 is 0x7F000001.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
inline constexpr i32 kNoSocket = -1;
inline constexpr u32 kAnyAddress = 0;
inline constexpr u32 kThisMachine = 0x7F000001;
inline constexpr u32 kThisMachineBroadcast = 0x7FFFFFFF; // reaches all programs on this machine that share the port

struct SocketAddress
{
    u32 mAddress = kAnyAddress;
    u16 mPort = 0;

    bool operator==(const SocketAddress &) const = default;
};

enum class SocketResult : u8
{
    Done,
    WouldWait, // nothing has arrived, or there is no room to send now
    Refused,   // no program listens at an address to which we sent
    TooLong,
    Unreachable,
    InUse, // the port
    Failed,
};

struct DatagramSocketOptions
{
    SocketAddress mLocal; // port 0: any free one
    bool mMayBroadcast = false;
    bool mSharesPort = false; // with other programs that do so, too: all of them get broadcasts to it
};

/// Returns kNoSocket on failure; outResult has the reason.
[[nodiscard]] i32 OpenDatagramSocket(const DatagramSocketOptions &options, SocketResult &outResult);
/// Accepts kNoSocket.
void CloseSocket(i32 socket);
bool GetSocketAddress(i32 socket, SocketAddress &outAddress);
bool SetSocketBroadcast(i32 socket, bool mayBroadcast);

/// Returns TooLong also if the network can't send the datagram in one piece.
SocketResult SendDatagram(i32 socket, const SocketAddress &receiver, Span<const u8> datagram);
/// Returns TooLong if a datagram didn't fit and was dropped.
SocketResult ReceiveDatagram(i32 socket, Span<u8> buffer, u32 &outSize, SocketAddress &outSender);
/// Gets the address of a datagram that was refused, because the program there has ended. Returns false if there is no
/// new one.
bool TakeRefusedAddress(i32 socket, SocketAddress &outAddress);

// Streams: data arrives in order, but may be split differently. CloseSocket ends them.

/// Opens a port for incoming connections. Returns kNoSocket if the port isn't available.
[[nodiscard]] i32 OpenStreamListener(const SocketAddress &local);
/// Accepts the next incoming connection. Returns kNoSocket if there is none.
[[nodiscard]] i32 AcceptStream(i32 listener, SocketAddress &outCaller);
/// Starts to connect; GetCallResult returns the result.
[[nodiscard]] i32 CallStream(const SocketAddress &listener);
/// Returns WouldWait until the connection is accepted or fails.
SocketResult GetCallResult(i32 socket);
/// Sends as much as there is room for; the caller has to send the rest later.
SocketResult SendToStream(i32 socket, Span<const u8> data, u32 &outSent);
/// Returns Done without any bytes if the other end has closed the stream.
SocketResult ReceiveFromStream(i32 socket, Span<u8> buffer, u32 &outSize);

struct LocalNetwork
{
    u32 mBroadcast; // reaches all machines in the network
    u32 mMask;      // the bits that their addresses have in common
};
/// Lists this machine's networks, except its own 127.0.0.0. Returns their number.
u32 GetLocalNetworks(Span<LocalNetwork> outNetworks);

struct WireFaults;
/// For tests: sends all datagrams over a simulated bad connection from now on. Null restores the normal one.
void SetSocketFaults(const WireFaults *faults, u32 seed);
}
