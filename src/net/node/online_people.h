#pragma once

// Finds other players on the local network. A question is broadcast to a port that all copies of the program share.
// Each one answers with its player, the player's lobby, and all of the lobby's data if the player owns it.
//
// Answers aren't authenticated: only a call verifies who somebody is.
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "core/time/rate_limit.h"
#include "platform/network/sockets.h"
#include "platform/system/signatures.h"

namespace Kovra
{
class OnlineNode;

struct OnlinePerson
{
    static constexpr u32 kNameSize = 64; // including the terminating zero
    static constexpr u16 kNoPing = 0xFFFF;

    u64 mUser = 0;
    char mName[kNameSize] = ""; // Latin-1
    u64 mLobby = 0;             // a public one, or the one that was asked for; 0: none
    u16 mPing = kNoPing;        // round trip, milliseconds
    bool mIsServer = false;     // dedicated server, without a player
};

/// Copies a name received from others: terminates it and removes unprintable characters.
void CopyOnlineName(char (&destination)[OnlinePerson::kNameSize], const char (&source)[OnlinePerson::kNameSize]);

class OnlinePeople
{
public:
    explicit OnlinePeople(OnlineNode &node) : mNode(node) {}
    ~OnlinePeople() { Close(); }
    OnlinePeople(const OnlinePeople &) = delete;
    OnlinePeople &operator=(const OnlinePeople &) = delete;

    /// Returns false if others can't find this machine; it can still find them.
    bool Open(u32 room, bool thisMachineOnly);
    void Close();

    /// Sends the question eight times, since datagrams may get lost. lobby: its members reveal themselves even if it
    /// isn't public.
    void Ask(u64 lobby = 0);
    Span<const OnlinePerson> Get() const { return mPeople; }
    /// True if another machine uses the same player's key, because the files were copied. The two can't talk to each
    /// other.
    bool HasDouble() const { return mHasDouble; }
    /// Returns the user's key and address from the latest answer. Without an address if there is none.
    struct OnlineContact FindContact(u64 user) const;

    /// Answers the questions of others.
    void Receive();
    void Update();
    void OnPresence(const SocketAddress &sender, Span<const u8> datagram);

private:
    struct Source
    {
        PublicKey mKey;
        SocketAddress mAddress;
        u32 mHeard; // milliseconds
        u64 mQuestion;
    };
    static constexpr u32 kQuestions = 8;

    void SendQuestion();
    void FindNetworks();
    bool IsInOwnNetwork(u32 address) const;
    void Answer(const SocketAddress &asker, u64 question, u64 lobby);

    OnlineNode &mNode;
    i32 mSocket = kNoSocket;
    u32 mRoom = 0;
    bool mThisMachineOnly = false;
    LocalNetwork mNetworks[16] = {};
    u32 mNetworkCount = 0;
    u32 mNetworksFound = 0;      // time, milliseconds
    u64 mQuestion = 0;           // repeated in answers, with the number of the attempt in its lowest byte
    u32 mAsked[kQuestions] = {}; // time, milliseconds
    u64 mWantedLobby = 0;
    u32 mQuestionsLeft = 0;
    RateLimit mAskers{20, 100}; // by address: several copies may run on one machine
    bool mHasDouble = false;
    u32 mLastQuestion = 0; // milliseconds
    DynamicArray<OnlinePerson> mPeople;
    DynamicArray<Source> mSources; // for each entry of mPeople
};
}
