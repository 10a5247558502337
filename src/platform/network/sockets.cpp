#include "platform/network/sockets.h"

#include "core/time/clock.h"
#include "platform/network/bad_wire.h"

#include <arpa/inet.h>
#include <cerrno>
#include <cstring>
#include <ifaddrs.h>
#include <linux/errqueue.h>
#include <net/if.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <new>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace Kovra
{
static BadWire *sBadWire;

static sockaddr_in ToSystem(const SocketAddress &address)
{
    sockaddr_in result = {};
    result.sin_family = AF_INET;
    result.sin_port = htons(address.mPort);
    result.sin_addr.s_addr = htonl(address.mAddress);
    return result;
}

static SocketAddress FromSystem(const sockaddr_in &address)
{
    return {ntohl(address.sin_addr.s_addr), ntohs(address.sin_port)};
}

static SocketResult ResultOfError(int error)
{
    switch (error)
    {
    case EAGAIN:
    case ENOBUFS:
    case EINTR:
        return SocketResult::WouldWait;
    case ECONNREFUSED:
        return SocketResult::Refused;
    case EMSGSIZE:
        return SocketResult::TooLong;
    case EHOSTUNREACH:
    case ENETUNREACH:
    case ENETDOWN:
        return SocketResult::Unreachable;
    case EADDRINUSE:
        return SocketResult::InUse;
    default:
        return SocketResult::Failed;
    }
}

static bool SetOption(i32 socket, int level, int name, int value)
{
    return setsockopt(socket, level, name, &value, sizeof value) == 0;
}

i32 OpenDatagramSocket(const DatagramSocketOptions &options, SocketResult &outResult)
{
    const i32 handle = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    const sockaddr_in local = ToSystem(options.mLocal);
    const bool isOpen = handle >= 0 && SetOption(handle, IPPROTO_IP, IP_RECVERR, 1) &&
                        (!options.mSharesPort || SetOption(handle, SOL_SOCKET, SO_REUSEADDR, 1)) &&
                        SetSocketBroadcast(handle, options.mMayBroadcast) &&
                        bind(handle, reinterpret_cast<const sockaddr *>(&local), sizeof local) == 0;
    outResult = isOpen ? SocketResult::Done : ResultOfError(errno);
    if (!isOpen)
    {
        CloseSocket(handle);
        return kNoSocket;
    }
    return handle;
}

void CloseSocket(i32 socket)
{
    if (socket >= 0)
    {
        close(socket);
    }
}

bool GetSocketAddress(i32 socket, SocketAddress &outAddress)
{
    sockaddr_in address = {};
    socklen_t size = sizeof address;
    const bool isKnown = getsockname(socket, reinterpret_cast<sockaddr *>(&address), &size) == 0;
    outAddress = FromSystem(address);
    return isKnown;
}

bool SetSocketBroadcast(i32 socket, bool mayBroadcast)
{
    return SetOption(socket, SOL_SOCKET, SO_BROADCAST, mayBroadcast);
}

/// Repeats a call that fails. The system reports a refused datagram, or a machine that can't be reached, through the
/// next call, whatever that does and to whom. A fault of the call itself comes again.
template <class Call>
static ssize_t CallAgainAfterReport(Call &&call)
{
    ssize_t result = call();
    for (u32 tries = 0; result < 0 && errno != EAGAIN && tries < 8; ++tries)
    {
        result = call();
    }
    return result;
}

static SocketResult SendToSystem(i32 socket, const SocketAddress &receiver, Span<const u8> datagram)
{
    const sockaddr_in address = ToSystem(receiver);
    const ssize_t sent = CallAgainAfterReport(
        [&]
        {
            return sendto(socket,
                          datagram.mData,
                          datagram.mCount,
                          MSG_NOSIGNAL,
                          reinterpret_cast<const sockaddr *>(&address),
                          sizeof address);
        });
    return sent >= 0 ? SocketResult::Done : ResultOfError(errno);
}

static u32 ReadMilliseconds()
{
    return u32(ReadPerformanceCounter() / (kTicksPerSecond / 1000));
}

/// Delivers datagrams that have travelled long enough on the bad wire.
static void LetDatagramsArrive()
{
    Span<const u8> datagram;
    u64 receiver;
    while (sBadWire && sBadWire->Take(ReadMilliseconds(), datagram, receiver))
    {
        SendToSystem(i32(receiver >> 48), {u32(receiver >> 16), u16(receiver)}, datagram);
    }
}

SocketResult SendDatagram(i32 socket, const SocketAddress &receiver, Span<const u8> datagram)
{
    if (!sBadWire)
    {
        return SendToSystem(socket, receiver, datagram);
    }
    sBadWire->Send(datagram, u64(socket) << 48 | u64(receiver.mAddress) << 16 | receiver.mPort, ReadMilliseconds());
    LetDatagramsArrive();
    return SocketResult::Done;
}

SocketResult ReceiveDatagram(i32 socket, Span<u8> buffer, u32 &outSize, SocketAddress &outSender)
{
    LetDatagramsArrive();
    sockaddr_in address = {};
    const ssize_t size = CallAgainAfterReport(
        [&]
        {
            socklen_t addressSize = sizeof address;
            return recvfrom(
                socket, buffer.mData, buffer.mCount, MSG_TRUNC, reinterpret_cast<sockaddr *>(&address), &addressSize);
        });
    outSize = 0;
    if (size < 0)
    {
        return ResultOfError(errno);
    }
    outSender = FromSystem(address);
    if (size > ssize_t(buffer.mCount))
    {
        return SocketResult::TooLong;
    }
    outSize = u32(size);
    return SocketResult::Done;
}

bool TakeRefusedAddress(i32 socket, SocketAddress &outAddress)
{
    sockaddr_in address = {};
    alignas(cmsghdr) char control[512];
    for (;;)
    {
        msghdr message = {};
        message.msg_name = &address;
        message.msg_namelen = sizeof address;
        message.msg_control = control;
        message.msg_controllen = sizeof control;
        if (recvmsg(socket, &message, MSG_ERRQUEUE) < 0)
        {
            return false;
        }
        for (cmsghdr *part = CMSG_FIRSTHDR(&message); part; part = CMSG_NXTHDR(&message, part))
        {
            sock_extended_err error;
            if (part->cmsg_level == IPPROTO_IP && part->cmsg_type == IP_RECVERR)
            {
                memcpy(&error, CMSG_DATA(part), sizeof error);
                if (error.ee_errno == ECONNREFUSED)
                {
                    outAddress = FromSystem(address);
                    return true;
                }
            }
        }
    }
}

i32 OpenStreamListener(const SocketAddress &local)
{
    constexpr int kMostWaiting = 32;
    const i32 handle = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    const sockaddr_in address = ToSystem(local);
    // A restarted server gets its port at once, though old connections still fade out.
    const bool isOpen = handle >= 0 && SetOption(handle, SOL_SOCKET, SO_REUSEADDR, 1) &&
                        bind(handle, reinterpret_cast<const sockaddr *>(&address), sizeof address) == 0 &&
                        listen(handle, kMostWaiting) == 0;
    if (!isOpen)
    {
        CloseSocket(handle);
        return kNoSocket;
    }
    return handle;
}

i32 AcceptStream(i32 listener, SocketAddress &outCaller)
{
    sockaddr_in address = {};
    socklen_t size = sizeof address;
    const i32 handle = accept4(listener, reinterpret_cast<sockaddr *>(&address), &size, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (handle < 0)
    {
        return kNoSocket;
    }
    outCaller = FromSystem(address);
    SetOption(handle, IPPROTO_TCP, TCP_NODELAY, 1);
    return handle;
}

i32 CallStream(const SocketAddress &listener)
{
    const i32 handle = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    const sockaddr_in address = ToSystem(listener);
    const bool isCalling =
        handle >= 0 && SetOption(handle, IPPROTO_TCP, TCP_NODELAY, 1) &&
        (connect(handle, reinterpret_cast<const sockaddr *>(&address), sizeof address) == 0 || errno == EINPROGRESS);
    if (!isCalling)
    {
        CloseSocket(handle);
        return kNoSocket;
    }
    return handle;
}

SocketResult GetCallResult(i32 socket)
{
    pollfd state = {.fd = socket, .events = POLLOUT, .revents = 0};
    if (poll(&state, 1, 0) <= 0)
    {
        return SocketResult::WouldWait;
    }
    int error = 0;
    socklen_t size = sizeof error;
    const bool isKnown = getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size) == 0;
    return isKnown && error == 0 ? SocketResult::Done : ResultOfError(isKnown ? error : errno);
}

SocketResult SendToStream(i32 socket, Span<const u8> data, u32 &outSent)
{
    const ssize_t sent = send(socket, data.mData, data.mCount, MSG_NOSIGNAL);
    outSent = sent > 0 ? u32(sent) : 0;
    return sent >= 0 ? SocketResult::Done : ResultOfError(errno);
}

SocketResult ReceiveFromStream(i32 socket, Span<u8> buffer, u32 &outSize)
{
    const ssize_t size = recv(socket, buffer.mData, buffer.mCount, 0);
    outSize = size > 0 ? u32(size) : 0;
    return size >= 0 ? SocketResult::Done : ResultOfError(errno);
}

u32 GetLocalNetworks(Span<LocalNetwork> outNetworks)
{
    ifaddrs *networks = nullptr;
    if (getifaddrs(&networks) != 0)
    {
        return 0;
    }
    u32 count = 0;
    for (const ifaddrs *network = networks; network && count < outNetworks.mCount; network = network->ifa_next)
    {
        const bool isUsable = (network->ifa_flags & (IFF_UP | IFF_BROADCAST)) == (IFF_UP | IFF_BROADCAST);
        if (isUsable && network->ifa_broadaddr && network->ifa_netmask && network->ifa_broadaddr->sa_family == AF_INET)
        {
            sockaddr_in address, mask;
            memcpy(&address, network->ifa_broadaddr, sizeof address);
            memcpy(&mask, network->ifa_netmask, sizeof mask);
            outNetworks[count++] = {FromSystem(address).mAddress, FromSystem(mask).mAddress};
        }
    }
    freeifaddrs(networks);
    return count;
}

void SetSocketFaults(const WireFaults *faults, u32 seed)
{
    delete sBadWire;
    sBadWire = faults ? new (std::nothrow) BadWire(seed, *faults) : nullptr;
}
}
