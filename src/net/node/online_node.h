#pragma once

// The online layer. Each copy of the program is a node: it finds the others on the network, proves who plays, and talks
// to them over sealed lines. There is no service beside it, no thread, and nothing waits.
//
//     node.Start({.mKey = &GetUserKey(), .mUser = GetUserId(), .mName = "Anna"});
//     node.Connect();      // now others can see it
//     node.RunEvents();    // once a frame
//
// Until Connect nothing is sent, and nobody is heard.
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "net/node/online_callback.h"
#include "net/node/online_lobbies.h"
#include "net/node/online_people.h"

namespace Kovra
{
struct OnlineSettings
{
    const SigningKey *mKey = nullptr;
    u64 mUser = 0;
    const char *mName = ""; // UTF-8
    /// Other machines neither see nor hear it.
    bool mThisMachineOnly = false;
    /// Copies meet only others with the same number.
    u32 mRoom = 0;
};

enum class PacketKind : u8
{
    Plain,    // may get lost, and overtake others
    Reliable, // arrives once, in order with the others of its kind
};

inline constexpr u32 kLargestOnlinePacket = 2048;

class OnlineNode
{
public:
    OnlineNode();
    ~OnlineNode();
    OnlineNode(const OnlineNode &) = delete;
    OnlineNode &operator=(const OnlineNode &) = delete;

    void Start(const OnlineSettings &settings);
    /// The others are told.
    void Stop();

    /// Opens it to others. False when there is no port.
    bool Connect();
    void Disconnect();
    bool IsConnected() const;

    /// Takes what has come, and sends what waits. The only place that calls those who wait for events.
    void RunEvents();

    u64 GetUser() const { return mUser; }
    const char *GetName() const { return mName; }

    OnlineLobbies &Lobbies() { return *mLobbies; }

    // People

    /// Asks who is there. They are in the list after 0.3 s at the latest, and for 5 s.
    void AskAround();
    Span<const OnlinePerson> GetPeople() const;
    /// Empty for those whom this machine never met.
    const char *GetNameOf(u64 user) const;

    // Packets. Whoever is sent one is thereby accepted. One's own id is fine.

    bool SendPacket(u64 user, Span<const u8> data, PacketKind kind);
    /// False when none is left. The data hold until the next call.
    bool ReadPacket(Span<const u8> &outData, u64 &outSender);
    /// His packets are read from now on.
    void AcceptSession(u64 user);
    /// What he sends from now on waits until he is accepted again.
    void CloseSession(u64 user);

private:
    friend class SteamCallbackObject;

    u64 mUser = 0;
    char mName[OnlinePerson::kNameSize] = "";
    OnlineLobbies *mLobbies = nullptr;
};
}
