// A host and his guests over a bad wire, beside ENet on the same wire: the same messages, the same seeds. Time is the
// benchmark's own, so that a game of minutes takes a second and always goes the same way.

#include "bench.h"

#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "net/packets/driver.h"
#include "net/packets/game_messages.h"
#include "platform/network/bad_wire.h"
#include "platform/network/sockets.h"
#include "platform/system/sealing.h"
#include "platform/system/signatures.h"
#include "play/disconnect_reason.h"
#include "tests/support/wire_transport.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <deque>
#include <enet/enet.h>
#include <memory>
#include <utility>
#include <vector>

namespace Kovra
{
namespace
{
constexpr u32 kHeads = 28;          // bytes that each datagram costs on the way
constexpr u16 kHostPort = 10;       // guests have the following ones
constexpr f32 kFrame = 1000 / 60.f; // milliseconds

struct Datagram
{
    u16 mSender;
    std::vector<u8> mData;
};

/// Carries the datagrams of all machines.
class Net
{
public:
    // Puts the shared clock back to 5000 milliseconds, the same start that Step counts from, so
    // that each run sees the same times. With a socket, port 0 lets the system choose one, and its
    // address is read back because Send sends to it.
    Net(const WireFaults &faults, u32 seed, bool usesSocket) : mWire(seed, faults)
    {
        gFrameTimer.mMilliseconds = 5000;
        gFrameTimer.mUnscaledTime = 5;
        SocketResult result;
        mSocket = usesSocket ? OpenDatagramSocket({.mLocal = {kThisMachine, 0}}, result) : kNoSocket;
        GetSocketAddress(mSocket, mOwnAddress);
    }
    ~Net() { CloseSocket(mSocket); }

    // Both libraries' datagrams are counted here with the same cost for each, before the wire can
    // lose them, so lost and repeated datagrams are in the sum too.
    void Send(u16 sender, u16 receiver, Span<const u8> datagram)
    {
        mBytes += datagram.mCount + kHeads;
        // The datagram goes to our own socket and is read back at once, so that nothing piles up
        // there. What was read is dropped: delivery is left to the bad wire.
        if (mSocket != kNoSocket) // adds the system's own cost
        {
            SocketAddress from;
            u8 buffer[4096];
            u32 size;
            SendDatagram(mSocket, mOwnAddress, datagram);
            ReceiveDatagram(mSocket, {buffer, sizeof buffer}, size, from);
        }
        // The wire carries one number beside the bytes, so both ports are packed into it. From
        // port 12 to port 10 it is 12 * 65536 + 10 = 786442, and Step takes it apart again.
        mWire.Send(datagram, u64(sender) << 16 | receiver, gFrameTimer.mMilliseconds);
    }

    // Moves the clock on by a frame, then puts what is due into the receivers' queues. A datagram
    // sent during an update therefore arrives after the next step at the earliest, whichever
    // machine is updated first.
    void Step()
    {
        mTime += kFrame;
        // The fraction stays in mTime and only the sum is cut to whole milliseconds: 5016, 5033
        // and so on. Adding 16 in each frame would make the clock run slow.
        gFrameTimer.mMilliseconds = 5000 + u32(mTime);
        gFrameTimer.mUnscaledTime = f32(gFrameTimer.mMilliseconds) * 0.001f;
        Span<const u8> datagram;
        u64 ports;
        while (mWire.Take(gFrameTimer.mMilliseconds, datagram, ports))
        {
            // The bytes are copied because the next Take overwrites the span, while the datagram
            // waits until its receiver asks for it.
            mArrived[u16(ports)].push_back({u16(ports >> 16), {datagram.begin(), datagram.end()}});
        }
    }

    // Hands over the whole queue of a port and leaves an empty one in its place. The port must be
    // below 32.
    std::deque<Datagram> TakeArrived(u16 port) { return std::exchange(mArrived[port], {}); }

    // With 11 guests the ports run from 10 to 21. More than 21 guests would go past the end.
    std::deque<Datagram> mArrived[32]; // by their receivers
    u64 mBytes = 0;

private:
    BadWire mWire;
    i32 mSocket;
    SocketAddress mOwnAddress;
    f32 mTime = 0;
};

/// Header of the messages that the game sends.
struct Head
{
    u32 mSent; // when
    u32 mIsReliable;
};

struct Arrivals
{
    // Counts each message that arrives, but keeps the delay of the reliable ones alone. The head
    // is copied out because the message may lie at an address that does not suit a Head.
    void Add(const void *message)
    {
        Head head;
        std::memcpy(&head, message, sizeof head);
        ++mCount;
        if (head.mIsReliable)
        {
            // Sender and receiver share one clock, so the difference is the real delay, in steps
            // of a frame.
            mDelays.push_back(gFrameTimer.mMilliseconds - head.mSent);
        }
    }
    std::vector<u32> mDelays; // of the reliable ones, milliseconds
    u32 mCount = 0;
};

/// Between a host and his guests.
class Lines
{
public:
    virtual ~Lines() = default;
    virtual bool AreOpen() const = 0;
    /// From the host to the guest, or the other way.
    virtual void Send(u32 guest, bool isDown, const void *message, u32 size, bool isReliable) = 0;
    virtual void Update() = 0;
};

/// A machine that uses our connections.
class Machine final : public ConnectedGame
{
public:
    // The driver and the list of players are ready before this body runs, since their initialisers
    // stand at the members.
    Machine(Net &net, Arrivals &arrivals, u16 port, u32 limit) : mArrivals(arrivals), mLimit(limit)
    {
        KeepResult(mDriver.StartConnections(new WireTransport(net, port)));
    }
    u32 GetMachineLimit() const override { return mLimit; }
    u32 GetMachineCount() const override { return u32(mPlayers.size()); }
    u32 GetPlayerLimit() const override { return mLimit; }
    Span<const EntityId> GetPlayers() const override { return mPlayers; }
    // Undoes the numbering of AddJoiner: the host is machine 0, and kHostId + 3 is machine 3. Ids
    // are not checked against the list.
    i32 FindMachine(EntityId player) const override { return i32(player - kHostId); }
    DisconnectReason CheckJoiner(const NetAddress &, const ConnectionRequest &) const override
    {
        return DisconnectReason::None;
    }
    // The list begins with the host, so the first guest becomes machine 1. Entries are not taken
    // out when a machine is lost, which keeps the numbers of the others.
    i32 AddJoiner(const ConnectionRequest &) override
    {
        mPlayers.push_back(kHostId + u32(mPlayers.size()));
        return i32(mPlayers.size()) - 1;
    }
    void OnJoined(i32) override {}
    void OnMachineLost(i32) override {}
    void ReceiveGameMessage(i32, const GameMessageHeader &, Span<const u8> data, bool) override
    {
        mArrivals.Add(data.mData);
    }
    bool HasRoomFor(i32) const override { return true; }
    bool IsLevelRunning() const override { return true; }
    void ApplyPingList(Span<const PlayerPing>) override {}
    Span<const u8> DescribeHost(const FindHostsMessage &, HostInformationMessage &) override { return {}; }

    Arrivals &mArrivals;
    const u32 mLimit;
    std::vector<EntityId> mPlayers{kHostId};
    // Declared last, so that it is destroyed first, while the players and the limit that it can
    // ask this object for still exist.
    NetworkDriver mDriver{*this};
};

class OurLines final : public Lines
{
public:
    // The host's limit is one more than the guests, because he is in the list of players himself.
    // Guests get the ports after his, from 11 on, and ask to join here; the exchange itself needs
    // the updates that Measure makes.
    OurLines(Net &net, Arrivals &arrivals, u32 guests) : mHost(net, arrivals, kHostPort, guests + 1)
    {
        mHost.mDriver.StartHosting(false);
        for (u32 i = 0; i < guests; ++i)
        {
            mGuests.push_back(std::make_unique<Machine>(net, arrivals, kHostPort + 1 + i, 1));
            mGuests[i]->mDriver.ConnectToHost({.mIPv4 = 1}, kHostPort);
        }
    }
    // Asks the guests alone whether they are connected, not the host.
    bool AreOpen() const override
    {
        const auto isIn = [](const std::unique_ptr<Machine> &guest)
        { return guest->mDriver.GetConnectState() == ConnectState::Connected; };
        return std::all_of(mGuests.begin(), mGuests.end(), isIn);
    }
    void Send(u32 guest, bool isDown, const void *message, u32 size, bool isReliable) override
    {
        EntityMessage sent;
        sent.mId = MessageId::Trigger;
        // The cast is needed because mPayload points to bytes that may be changed. The message is
        // the caller's buffer, which Measure overwrites for the next one.
        sent.mPayload = static_cast<u8 *>(const_cast<void *>(message));
        sent.mPayloadSize = size;
        sent.mReliable = isReliable;
        if (isDown)
        {
            // Guests get slots in the order in which they were let in; all of them get the same.
            mHost.mDriver.SendGameMessageToSlot(i32(guest) + 1, sent);
        }
        else
        {
            mGuests[guest]->mDriver.SendGameMessageToSlot(0, sent);
        }
    }
    void Update() override
    {
        mHost.mDriver.UpdateNetwork();
        for (const std::unique_ptr<Machine> &guest : mGuests)
        {
            guest->mDriver.UpdateNetwork();
        }
    }

private:
    Machine mHost;
    std::vector<std::unique_ptr<Machine>> mGuests;
};

// ENet's socket functions get no pointer of ours, so they find the wire and the ports through
// these two variables. That allows one EnetLines at a time.
Net *sNet;
std::vector<u16> sPorts; // indexed by socket

class EnetLines final : public Lines
{
public:
    // The wire and the empty list of ports must be set before the first enet_host_create, which
    // already creates and binds a socket through the functions at the end. Clearing the list makes
    // socket numbers start from 0 again.
    EnetLines(Net &net, Arrivals &arrivals, u32 guests) : mArrivals(arrivals), mPeers(guests)
    {
        sNet = &net;
        sPorts.clear();
        for (u32 i = 0; i <= guests; ++i)
        {
            const ENetAddress address = {ENET_HOST_ANY, u16(kHostPort + i)};
            // The host has room for all guests, a guest for his one line. There are two channels,
            // one for reliable and one for unreliable messages, and the zeros set no limit to
            // bandwidth.
            mHosts.push_back(enet_host_create(&address, i == 0 ? guests : 1, 2, 0, 0));
            // ENet sends no checksum unless it is given one. Both ends need it, because it makes
            // the header longer.
            mHosts[i]->checksum = enet_crc32;
        }
        const ENetAddress host = {1, kHostPort};
        for (u32 i = 0; i < guests; ++i)
        {
            // This only begins the connection; the handshake proceeds as Update services the
            // hosts.
            enet_host_connect(mHosts[i + 1], &host, 2, 0);
        }
    }
    ~EnetLines() override
    {
        for (ENetHost *host : mHosts)
        {
            enet_host_destroy(host);
        }
    }
    // ENet reports a connection at both ends, so 11 guests make 22 events. mPeers serves for its
    // size alone.
    bool AreOpen() const override { return mOpened == 2 * mPeers.size(); }
    void Send(u32 guest, bool isDown, const void *message, u32 size, bool isReliable) override
    {
        // The game's messages begin with a header for the receiver, whichever library carries them.
        u8 data[kLargestGameMessage];
        // Nobody reads the header's bytes here, since Update skips them; only their size counts.
        // The message and header together must fit into kLargestGameMessage. Measure sends at most
        // 1099 bytes.
        std::memcpy(data + sizeof(GameMessageHeader), message, size);
        // ENet copies the data into the packet, so the local buffer may go when this returns.
        ENetPacket *packet =
            enet_packet_create(data, size + sizeof(GameMessageHeader), isReliable ? ENET_PACKET_FLAG_RELIABLE : 0);
        // Within one channel ENet holds an unreliable message until the reliable ones sent before
        // it have arrived. A channel of their own spares them that wait.
        enet_peer_send(isDown ? &mHosts[0]->peers[guest] : mHosts[guest + 1]->peers, isReliable ? 0 : 1, packet);
    }
    void Update() override
    {
        for (ENetHost *host : mHosts)
        {
            ENetEvent event;
            // With a timeout of 0 the call sends and receives without waiting and returns one
            // event at most, so it is repeated until nothing is left.
            while (enet_host_service(host, &event, 0) > 0)
            {
                if (event.type == ENET_EVENT_TYPE_RECEIVE)
                {
                    mArrivals.Add(event.packet->data + sizeof(GameMessageHeader));
                    // A received packet belongs to the caller, who must destroy it after reading.
                    enet_packet_destroy(event.packet);
                }
                else if (event.type == ENET_EVENT_TYPE_CONNECT)
                {
                    // Otherwise it holds back unreliable messages when the line is bad.
                    enet_peer_throttle_configure(event.peer, 5000, ENET_PEER_PACKET_THROTTLE_SCALE, 0);
                    ++mOpened;
                }
            }
        }
    }

private:
    Arrivals &mArrivals;
    std::vector<ENetHost *> mHosts;
    std::vector<ENetPeer *> mPeers;
    u32 mOpened = 0;
};

struct Measured
{
    f32 mJoining = 0;         // milliseconds until all are in
    f64 mTimePerMessage = 0;  // seconds
    f64 mBytesPerMessage = 0; // including all overhead
    u32 mWorst = 0;           // milliseconds that one in a hundred reliable messages takes at least
};

/// Sends what the game sends in a fight: the state of the world in each tick, and an event now and then.
template <class Kind>
Measured Measure(u32 guests, f32 seconds, const WireFaults &faults, u32 seed, bool usesSocket = false)
{
    constexpr f32 kTick = 90; // milliseconds
    Measured measured;
    // The order matters: the lines hold references to the net and the arrivals, so they must be
    // made after them and destroyed before them.
    Arrivals arrivals;
    Net net(faults, seed, usesSocket);
    Kind lines(net, arrivals, guests);
    // Gives up after 20 seconds of the benchmark's time. A run whose line did not open goes on all
    // the same, with about 20000 as its time of joining.
    for (; !lines.AreOpen() && measured.mJoining < 20000; measured.mJoining += kFrame)
    {
        net.Step();
        lines.Update();
    }
    RandomState random{seed, 7};
    u8 message[1200] = {};
    // Taken after joining, so that the handshakes do not count towards the bytes for each message.
    const u64 bytesBefore = net.mBytes;
    const f64 begin = GetWorkedTime();
    f32 sinceTick = 0;
    // Writes the time of sending into the start of the message, where Arrivals::Add finds it. The
    // rest of the buffer stays zero.
    const auto send = [&](u32 guest, bool isDown, u32 size, bool isReliable)
    {
        const Head head = {gFrameTimer.mMilliseconds, isReliable};
        std::memcpy(message, &head, sizeof head);
        lines.Send(guest, isDown, message, size, isReliable);
    };
    for (f32 time = 0; time < seconds * 1000; time += kFrame)
    {
        net.Step();
        const bool isTick = (sinceTick += kFrame) >= kTick;
        // The remainder is kept, so that ticks are 90 ms apart on average although frames take
        // 16.7 ms. The first comes after six frames, at 100 ms, and leaves 10; the next needs only
        // five frames more.
        sinceTick -= isTick ? kTick : 0;
        for (u32 guest = 0; guest < guests; ++guest)
        {
            send(guest, false, 88, false);
            if (isTick)
            {
                // Sizes are 200 to 1099 bytes for the state and 60 to 299 for the event. They
                // depend on the seed alone, so both libraries get the same load.
                send(guest, true, 200 + StepRandom(random) % 900, false);
                send(guest, true, 60 + StepRandom(random) % 240, true);
            }
        }
        lines.Update();
    }
    // Counts what arrived, not what was sent, so lost messages make the others dearer.
    const f64 count = arrivals.mCount;
    measured.mTimePerMessage = (GetWorkedTime() - begin) / count;
    measured.mBytesPerMessage = f64(net.mBytes - bytesBefore) / count;
    std::sort(arrivals.mDelays.begin(), arrivals.mDelays.end());
    // Of 200 sorted delays this takes number 198 counted from 0, the second longest, so two in 200
    // take at least that long.
    measured.mWorst = arrivals.mDelays.empty() ? 0 : arrivals.mDelays[arrivals.mDelays.size() * 99 / 100];
    return measured;
}

/// Returns the mean of all seeds.
template <class Kind>
Measured MeasureMany(const WireFaults &faults)
{
    constexpr u32 kSeeds = 12;
    Measured sum;
    u32 worst = 0;
    for (u32 seed = 1; seed <= kSeeds; ++seed)
    {
        const Measured one = Measure<Kind>(11, 60, faults, seed);
        sum.mJoining += one.mJoining / kSeeds;
        worst += one.mWorst;
    }
    // The whole milliseconds are added first and divided once, since dividing each would lose its
    // remainder. Time and bytes for each message are not averaged and stay 0.
    sum.mWorst = worst / kSeeds;
    return sum;
}
}

/// The cost of encryption for each packet, at both ends.
static void MeasureSeal()
{
    constexpr u32 kPackets = 2000, kSize = 400;
    KeepResult(MakeSigningKey({})); // the first seal of a new player is slow
    const ExchangeKey players = MakeExchangeKey(), servers = MakeExchangeKey();
    SealKeys called, calling;
    // Each end combines its own key with the other's public one, and the flag tells the two ends
    // apart.
    KeepResult(AgreeOnKeys(players, servers.mPublic, {}, true, calling));
    KeepResult(AgreeOnKeys(servers, players.mPublic, {}, false, called));
    u32 token;
    DatagramSeal player = DatagramSeal::MakeBeside(calling, token), server = DatagramSeal::MakeBeside(called, token);
    f64 best = 1;
    for (u32 run = 0; run < 20; ++run)
    {
        const f64 begin = GetWorkedTime();
        for (u32 i = 0; i < kPackets; ++i)
        {
            u8 packet[kSize] = {}, datagram[kSize + DatagramSeal::kAddedSize];
            player.Seal(packet, datagram);
            // Opened at once and in the order of sealing, so nothing is lost or late here, and the
            // time covers both ends.
            KeepResult(server.Open(datagram, packet));
        }
        // The fastest of 20 runs is the one least disturbed by other work on the machine.
        best = std::min(best, (GetWorkedTime() - begin) / kPackets);
    }
    ReportBenchmark("a packet of 400 bytes sealed and opened", best, 0, 3e-6);
    std::printf("%-44s %u bytes\n", "the same on the wire, more", DatagramSeal::kAddedSize);
}

void Bench_connections()
{
    MeasureSeal();
    // Each Net changes this clock, so its value is kept here and put back at the end.
    const u32 clock = gFrameTimer.mMilliseconds;
    enet_initialize();
    // On a wire without faults, but through a real socket, since this pair is compared by working
    // time and bytes. The runs below compare delays and need no socket.
    Measured ours = Measure<OurLines>(11, 60, {}, 1, true);
    Measured theirs = Measure<EnetLines>(11, 60, {}, 1, true);
    ReportBenchmark("a message to one of 11 guests", ours.mTimePerMessage, theirs.mTimePerMessage, 1);
    std::printf(
        "%-44s %.0f beside %.0f bytes\n", "the same on the wire", ours.mBytesPerMessage, theirs.mBytesPerMessage);
    for (const f32 loss : {0.0f, 0.02f, 0.1f})
    {
        // Shortest and longest delay are equal, so loss is the one thing that differs between the
        // three rounds.
        const WireFaults faults = {.mLost = loss, .mShortestDelay = 50, .mLongestDelay = 50};
        ours = MeasureMany<OurLines>(faults);
        theirs = MeasureMany<EnetLines>(faults);
        char name[64];
        std::snprintf(name, sizeof name, "worst reliable of 100, 50 ms, %.0f %% lost", f64(loss) * 100);
        // At 10 % loss the target is 0.7 of ENet's delay. Otherwise it allows two frames more than
        // ENet: if ENet takes 100 ms, 1 + 33.3 / 100 = 1.33.
        const f64 target = loss > 0.05f ? 0.7 : 1 + 2 * f64(kFrame) / theirs.mWorst;
        ReportBenchmark(name, ours.mWorst * 0.001, theirs.mWorst * 0.001, target);
        std::snprintf(name, sizeof name, "until 11 are in, %.0f %% lost", f64(loss) * 100);
        ReportBenchmark(name, f64(ours.mJoining) * 0.001, 0, loss > 0 ? 1 : 0.3);
    }
    gFrameTimer.mMilliseconds = clock;
}
}

// ENet calls these for the time and its sockets. The linker prefers the program's own versions.
extern "C"
{
    // ENet's timeouts and repeats follow the benchmark's clock, so they come at the same moments
    // in each run.
    enet_uint32 enet_time_get(void)
    {
        return Kovra::gFrameTimer.mMilliseconds;
    }
    // A socket is just an index into sPorts. Its port is 0 until it is bound.
    ENetSocket enet_socket_create(ENetSocketType)
    {
        Kovra::sPorts.push_back(0);
        return ENetSocket(Kovra::sPorts.size() - 1);
    }
    int enet_socket_bind(ENetSocket socket, const ENetAddress *address)
    {
        Kovra::sPorts[size_t(socket)] = address->port;
        return 0;
    }
    int enet_socket_get_address(ENetSocket socket, ENetAddress *address)
    {
        *address = {1, Kovra::sPorts[size_t(socket)]};
        return 0;
    }
    // There is nothing to set on such a socket; 0 reports success.
    int enet_socket_set_option(ENetSocket, ENetSocketOption, int)
    {
        return 0;
    }
    // The entry stays, since removing it would shift the numbers of later sockets. The next
    // EnetLines clears the list.
    void enet_socket_destroy(ENetSocket) {}
    // ENet passes a datagram in pieces, which are joined here because the wire takes one span. Its
    // largest MTU is 4096 bytes, the size of the buffer. The full size is returned even if the
    // wire loses the datagram, as with a real network.
    int enet_socket_send(ENetSocket socket, const ENetAddress *address, const ENetBuffer *buffers, size_t count)
    {
        Kovra::u8 datagram[4096];
        Kovra::u32 size = 0;
        for (size_t i = 0; i < count; ++i)
        {
            std::memcpy(datagram + size, buffers[i].data, buffers[i].dataLength);
            size += Kovra::u32(buffers[i].dataLength);
        }
        // The port alone finds the receiver; the address plays no part.
        Kovra::sNet->Send(Kovra::sPorts[size_t(socket)], address->port, {datagram, size});
        return int(size);
    }
    // Takes the oldest waiting datagram; 0 tells ENet that there is none. The address given back
    // must be 1, as in enet_host_connect, because ENet ignores a datagram for a known peer that
    // comes from another address.
    int enet_socket_receive(ENetSocket socket, ENetAddress *address, ENetBuffer *buffers, size_t)
    {
        std::deque<Kovra::Datagram> &arrived = Kovra::sNet->mArrived[Kovra::sPorts[size_t(socket)]];
        if (arrived.empty())
        {
            return 0;
        }
        const Kovra::Datagram datagram = std::move(arrived.front());
        arrived.pop_front();
        *address = {1, datagram.mSender};
        std::memcpy(buffers[0].data, datagram.mData.data(), datagram.mData.size());
        return int(datagram.mData.size());
    }
}
