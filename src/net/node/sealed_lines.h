#pragma once

// Lines to other users. Two who talk to each other prove by their keys who they are, and seal all that they send.
//
// One calls with a fresh key, the other answers with his. Both are signed, and the secrets of the line come from them
// and from who the two are. Datagrams:
//
//     u32 token     the receiver's, names the line; or one of LineWord
//     u64 number    never the same twice
//     sealed        a packet of PacketChannel, whose payload begins with a LineMessage
//
// When two call each other at the same moment, the call of the lower user stands.
//
// Main thread. Only Receive and Update call the owner.

#include "core/containers/dynamic_array.h"
#include "net/node/online_events.h"
#include "net/node/online_people.h"
#include "platform/network/packet_channel.h"

namespace Kovra
{
/// Datagrams outside of lines begin with these.
enum class LineWord : u32
{
    Call = 0x4C4C4143,
    Answer = 0x52534E41,
    Refusal = 0x53464552, // there is no line with that token
    Question = 0x3F4F4857,
    Presence = 0x45524548,
};

enum class LineMessage : u16
{
    KeepAlive = 1,
    Goodbye = 2,
    Packet = 3, // of the program
    Lobby = 4,
};

inline constexpr u32 kLargestLineMessage = 4000;

/// Where somebody is, as he or others say. Whether it's he turns out when he is called.
struct OnlineContact
{
    PublicKey mKey;
    SocketAddress mAddress;
};

struct LineSettings
{
    const SigningKey *mKey = nullptr;
    const char *mName = "";
    u32 mRoom = 0;
    bool mThisMachineOnly = false;
    u16 mGameVersion = kPacketProtocolVersion; // others may call, and hear from its links that theirs is another
    /// Whether somebody who has proven that the key is his is the user he was before. Null: whoever has the number.
    bool (*mIsSameAsBefore)(u64 user, const PublicKey &key) = nullptr;
    void (*mRemember)(u64 user, const PublicKey &key) = nullptr; // for servers: he has joined
};

class SealedLinesOwner
{
public:
    virtual void OnLineMessage(u64 user, LineMessage kind, Span<const u8> data) = 0;
    /// Also when he was a stranger who had nothing more to say. What was sent to him and hadn't arrived is lost.
    virtual void OnLineLost(u64 user, SessionLoss reason) = 0;
    /// Strangers can only have so many lines.
    virtual bool IsKnown(u64 user) const = 0;
    /// A datagram outside of lines.
    virtual void OnBareDatagram(const SocketAddress &sender, LineWord word, Span<const u8> datagram) = 0;

protected:
    ~SealedLinesOwner() = default;
};

class SealedLines
{
public:
    explicit SealedLines(SealedLinesOwner &owner) : mOwner(owner) {}
    ~SealedLines() { Close(); }
    SealedLines(const SealedLines &) = delete;
    SealedLines &operator=(const SealedLines &) = delete;

    bool Open(const LineSettings &settings);
    /// Says goodbye to all.
    void Close();
    bool IsOpen() const { return mSocket != kNoSocket; }
    /// Where programs of this machine reach it.
    SocketAddress GetOwnAddress() const;

    /// Takes what has come. Milliseconds.
    void Receive(u32 now);
    void Update(u32 now);

    /// Whose line stands keeps the address that he has. Gives back whose key it is, 0 for one that can't be his.
    /// others: he is called there as well.
    u64 Learn(const OnlineContact &contact, Span<const SocketAddress> others = {});
    /// Without an address when he is unknown.
    OnlineContact FindContact(u64 user) const;
    /// As he calls himself; empty before he has.
    const char *GetName(u64 user) const;

    /// Calls him first if need be. What is reliable waits meanwhile, the rest is lost. False: nobody knows where he is,
    /// or too much waits.
    bool Send(u64 user, LineMessage kind, Span<const u8> data, bool isReliable);
    /// Makes sure that there is a line, or will be.
    bool Call(u64 user);
    bool HasLine(u64 user) const;
    /// Ends with the next update, after what was sent.
    void HangUp(u64 user);

    void SendBare(const SocketAddress &receiver, Span<const u8> datagram);

private:
    struct Line;
    struct Partner;
    struct CallMessage;
    struct AnswerMessage;

    Partner *FindPartner(u64 user) const;
    Partner *FindByToken(u32 token, Line *&outLine) const;
    u32 MakeToken() const;
    bool IsImpostor(u64 user, const PublicKey &key) const;
    bool BeginCall(Partner &partner);
    void SendCall(Partner &partner, Line &line);
    void OnCall(const SocketAddress &sender, const CallMessage &call);
    void OnAnswer(const SocketAddress &sender, const AnswerMessage &answer);
    void OnRefusal(const SocketAddress &sender, u32 token);
    void Suspect(const SocketAddress &address);
    void OnSealed(const SocketAddress &sender, Span<const u8> datagram);
    void TakeMessage(Partner &partner, Span<const u8> payload);
    void SendWaiting(Partner &partner);
    void UpdatePartner(Partner &partner);
    void UpdateOpenLine(Partner &partner);
    void Lose(Partner &partner, SessionLoss reason);
    bool MakeRoomForPartner();
    u32 CountStrangers() const;
    void DropIdlestStranger();

    SealedLinesOwner &mOwner;
    LineSettings mSettings;
    i32 mSocket = kNoSocket;
    u64 mUser = 0;
    u32 mNow = 0;
    // What strangers can make it do: calls that it may still look at, and refusals that it may still send
    u32 mCallsLeft = 0;
    u32 mLastStranger = 0; // his address
    u32 mRefusalsLeft = 0;
    DynamicArray<Partner *> mPartners;
    const Partner *mCurrent = nullptr; // being worked on while the owner is called
};
}
