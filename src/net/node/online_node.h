#pragma once

// The online layer. Each copy of the program is a node: it finds the others in the local network, proves who plays, and
// talks to them over sealed lines. There is no service beside it, no thread, and nothing waits.
//
//     node.Start({.mKey = &GetUserKey(), .mName = "Anna"});
//     node.Connect();      // now others can see it
//     node.RunEvents();    // once a frame
//
// Until Connect nothing is sent, and nobody is heard.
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
    Plain,    // may get lost, and overtake others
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

    /// The key outlives the node.
    void Start(const LineSettings &settings);

    /// Opens it to others. False when there is no port.
    bool Connect();
    /// Leaves all lobbies, and tells the others.
    void Disconnect();
    bool IsConnected() const { return mLines.IsOpen(); }

    /// Takes what has come, and sends what waits. The only place that calls those who wait for events.
    void RunEvents();

    u64 GetUser() const { return mUser; }
    const char *GetName() const { return mName; }
    /// Before Connect: whoever he has met knows him by the old one.
    void SetName(const char *name);
    const PublicKey &GetKey() const { return mSettings.mKey->mPublic; }
    const LineSettings &GetSettings() const { return mSettings; }

    OnlineLobbies &Lobbies() { return mLobbies; }
    const OnlineLobbies &Lobbies() const { return mLobbies; }

    // People

    /// Asks who is there, or in that lobby. They are in the list after 0.3 s at the latest, and for 5 s.
    void AskAround(u64 lobby = 0);
    Span<const OnlinePerson> GetPeople() const { return mPeople.Get(); }
    const OnlinePeople &People() const { return mPeople; }
    /// Milliseconds to him and back, as he last answered. OnlinePerson::kNoPing for who hasn't.
    u16 GetPing(u64 user) const;
    /// Empty for those whom this machine never met.
    const char *GetNameOf(u64 user) const;

    // Packets. Whoever is sent one is thereby accepted. One's own id is fine.

    /// False: nobody knows where he is, or too much waits for him.
    bool SendPacket(u64 user, Span<const u8> data, PacketKind kind);
    /// False when none is left. The data hold until the next call.
    bool ReadPacket(Span<const u8> &outData, u64 &outSender);
    /// His packets are read from now on.
    void AcceptSession(u64 user);
    /// What he sends from now on waits until he is accepted again.
    void CloseSession(u64 user);

    // For the parts of the node

    SealedLines &Lines() { return mLines; }
    /// Milliseconds, the same during a frame.
    u32 GetNow() const { return mNow; }
    CallId MakeCall() { return ++mLastCall; }
    /// Whoever waits for it hears of it in RunEvents.
    template <class Event>
    void Post(const Event &event, CallId call = 0)
    {
        static_assert(sizeof event <= sizeof QueuedEvent::mData);
        QueuedEvent queued = {Event::kId, call, {}};
        __builtin_memcpy(queued.mData, &event, sizeof event);
        (void)mEvents.GrowAndAppend(queued);
    }
    /// So that he can be called, when he was only seen. 0: nobody knows where he is.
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
    /// Packets that wait to be read, and the memory that they take. One without content takes some as well.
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
    DynamicArray<SteamCallbackObject *> mCallbacks; // null: has gone while events are handed out

    DynamicArray<u64> mAccepted;
    PacketStore mStore;                // of those who were accepted, also of some who have gone since
    DynamicArray<Stranger> mStrangers; // the others. Each has his own, so that he can't fill that of friends.
    u8 *mTaken = nullptr;
};
}
