#pragma once

// The online layer. Each copy of the program is a node: it finds the others on the local network, authenticates its
// player, and talks to them over encrypted lines. It needs no external service and no thread, and never blocks.
//
//     node.Start({.mKey = &GetUserKey(), .mName = "Anna"});
//     node.Connect();      // makes it visible to others
//     node.RunEvents();    // once a frame
//
// Before Connect nothing is sent or received.
//
// Main thread.

#include "net/node/online_callback.h"
#include "net/node/online_lobbies.h"
#include "net/node/online_people.h"
#include "net/node/sealed_lines.h"

namespace Kovra
{
enum class PacketKind : u8
{
    Plain,    // may get lost or arrive out of order
    Reliable, // arrives once, in order with the others of its kind
};

inline constexpr u32 kLargestOnlinePacket = 2048;

class OnlineNode final : SealedLinesOwner
{
public:
    OnlineNode() = default;
    ~OnlineNode();
    OnlineNode(const OnlineNode &) = delete;
    OnlineNode &operator=(const OnlineNode &) = delete;

    /// The key must outlive the node.
    void Start(const LineSettings &settings);

    /// Makes the node visible to others. Returns false if no port can be opened.
    bool Connect();
    /// Leaves all lobbies and notifies the others.
    void Disconnect();
    bool IsConnected() const { return mLines.IsOpen(); }

    /// Receives and sends. Event callbacks are only called from here.
    void RunEvents();

    u64 GetUser() const { return mUser; }
    const char *GetName() const { return mName; }
    /// Call it before Connect: nodes that have already met this one keep the old name.
    void SetName(const char *name);
    const PublicKey &GetKey() const { return mSettings.mKey->mPublic; }
    const LineSettings &GetSettings() const { return mSettings; }

    OnlineLobbies &Lobbies() { return mLobbies; }
    const OnlineLobbies &Lobbies() const { return mLobbies; }

    // People

    /// Asks for all players, or for the members of a lobby. Answers are in GetPeople within 0.3 s, and stay for 5 s.
    void AskAround(u64 lobby = 0);
    Span<const OnlinePerson> GetPeople() const { return mPeople.Get(); }
    const OnlinePeople &People() const { return mPeople; }
    /// Round-trip time to the user in milliseconds, from the last answer; OnlinePerson::kNoPing without one.
    u16 GetPing(u64 user) const;
    /// Returns "" for users whom this machine has never met.
    const char *GetNameOf(u64 user) const;

    // Packets. Sending one to a user also accepts the user's packets. The node's own id is allowed.

    /// Returns false if the user's address is unknown, or too much data is queued for the user.
    bool SendPacket(u64 user, Span<const u8> data, PacketKind kind);
    /// Returns false if none is left. The data stays valid until the next call.
    bool ReadPacket(Span<const u8> &outData, u64 &outSender);
    /// Accepts the user's packets for ReadPacket.
    void AcceptSession(u64 user);
    /// Drops the user's packets. Later ones wait until the user is accepted again.
    void CloseSession(u64 user);

    // For the parts of the node

    SealedLines &Lines() { return mLines; }
    /// Milliseconds; constant during a frame.
    u32 GetNow() const { return mNow; }
    CallId MakeCall() { return ++mLastCall; }
    /// Queues an event; RunEvents delivers it.
    template <class Event>
    void Post(const Event &event, CallId call = 0)
    {
        static_assert(sizeof event <= sizeof QueuedEvent::mData);
        QueuedEvent queued = {Event::kId, call, {}};
        __builtin_memcpy(queued.mData, &event, sizeof event);
        (void)mEvents.GrowAndAppend(queued);
    }
    /// Prepares calling a user who is only known from GetPeople. Returns 0 if the user's address is unknown.
    u64 Meet(u64 user);

private:
    friend class SteamCallbackObject;
    struct QueuedEvent
    {
        OnlineEvent mId;
        CallId mCall;
        alignas(8) u8 mData[24];
    };
    struct Packet
    {
        u64 mSender;
        u8 *mData;
        u32 mSize;
    };
    /// Packets waiting to be read, and their memory. Empty packets count too.
    struct PacketStore
    {
        bool Keep(u64 sender, Span<const u8> data, u32 mostBytes);
        Packet TakeFirst();
        void DropPacketsOf(u64 sender);
        void Clear();

        DynamicArray<Packet> mPackets;
        u32 mBytes = 0;
    };
    struct Stranger
    {
        u64 mUser;
        PacketStore mStore;
    };

    void OnLineMessage(u64 user, LineMessage kind, Span<const u8> data) override;
    void OnLineLost(u64 user, SessionLoss reason) override;
    bool IsKnown(u64 user) const override;
    void OnBareDatagram(const SocketAddress &sender, LineWord word, Span<const u8> datagram) override;

    bool IsAccepted(u64 user) const;
    bool KeepPacket(u64 sender, Span<const u8> data);
    void ForgetStranger(u64 user);
    void HandOut(const QueuedEvent &event);

    LineSettings mSettings;
    u64 mUser = 0;
    char mName[OnlinePerson::kNameSize] = "";
    u32 mNow = 0;
    CallId mLastCall = 0;

    SealedLines mLines{*this};
    OnlinePeople mPeople{*this};
    OnlineLobbies mLobbies{*this};

    DynamicArray<QueuedEvent> mEvents;
    DynamicArray<SteamCallbackObject *> mCallbacks; // null: removed while events are being delivered

    DynamicArray<u64> mAccepted;
    PacketStore mStore;                // from accepted users, including some who have left since
    DynamicArray<Stranger> mStrangers; // users not accepted yet; each has its own store, so none can fill up mStore
    u8 *mTaken = nullptr;
};
}
