#pragma once

// Who else is there. A question goes to a port that all copies of the program share, in the whole local network, and
// each answers it: who plays, his lobby, and all about the lobby when he owns it.
//
// Anybody can answer, and with anything: who it really is turns out when he is called.
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "platform/network/sockets.h"
#include "platform/system/signatures.h"

namespace Kovra
{
class OnlineNode;

struct OnlinePerson
{
    static constexpr u32 kNameSize = 64; // with the zero
    static constexpr u16 kNoPing = 0xFFFF;

    u64 mUser = 0;
    char mName[kNameSize] = ""; // Latin-1
    u64 mLobby = 0;             // that anybody may join, or for which was asked; 0: none
    u16 mPing = kNoPing;        // milliseconds to him and back
    bool mIsServer = false;     // nobody plays there
};

/// As others send it: it gets an end, and loses what can't be shown.
void CopyOnlineName(char (&destination)[OnlinePerson::kNameSize], const char (&source)[OnlinePerson::kNameSize]);

class OnlinePeople
{
public:
    explicit OnlinePeople(OnlineNode &node) : mNode(node) {}
    ~OnlinePeople() { Close(); }
    OnlinePeople(const OnlinePeople &) = delete;
    OnlinePeople &operator=(const OnlinePeople &) = delete;

    /// False when others can't ask this machine; it can still ask them.
    bool Open(u32 room, bool thisMachineOnly);
    void Close();

    /// Eight times, for a datagram may get lost. lobby: who is in it says so, also when others aren't told.
    void Ask(u64 lobby = 0);
    Span<const OnlinePerson> Get() const { return mPeople; }
    /// Another machine has the key of this one's player: he has copied his files. Neither hears the other.
    bool HasDouble() const { return mHasDouble; }
    /// Where he said that he is. Without an address when he hasn't.
    struct OnlineContact FindContact(u64 user) const;

    /// Takes the questions of others.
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
    u32 mNetworksFound = 0;      // when, milliseconds
    u64 mQuestion = 0;           // answers repeat it, with the number of the try in its lowest byte
    u32 mAsked[kQuestions] = {}; // when, milliseconds
    u64 mWantedLobby = 0;
    u32 mQuestionsLeft = 0;
    bool mHasDouble = false;
    u32 mLastQuestion = 0; // milliseconds
    DynamicArray<OnlinePerson> mPeople;
    DynamicArray<Source> mSources; // of each of them
};
}
