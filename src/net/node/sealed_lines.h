#pragma once

// Lines are encrypted connections to other users. Both ends authenticate by their keys.
//
// The caller sends a fresh key, the other end answers with its own. Both are signed, and the line's secrets are derived
// from them and from both identities. Datagrams:
//
//     u32 token     identifies the line at the receiver; or one of LineWord
//     u64 number    never the same twice
//     sealed        a packet of PacketChannel, whose payload begins with a LineMessage
//
// If two users call each other at the same moment, the call of the one with the lower id counts.
//
// Main thread. Only Receive and Update call the owner.

#include "core/containers/dynamic_array.h"
#include "core/time/rate_limit.h"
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
    Refusal = 0x53464552, // no line has that token
    Question = 0x3F4F4857,
    Presence = 0x45524548,
};

enum class LineMessage : u16
{
    KeepAlive = 1,
    Goodbye = 2,
    Packet = 3, // from the program
    Lobby = 4,
    Replaced = 5, // the last message: another program with the same key has called
};

inline constexpr u32 kLargestLineMessage = 4000;

/// The claimed address of a user, from the user or others. Only a call verifies it.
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
    u16 mGameVersion = kPacketProtocolVersion; // users of other versions may call, but its links refuse them
    /// Returns true if the key, whose ownership is proven, is the one known for that user id. If null, any key with
    /// that id is accepted.
    bool (*mIsSameAsBefore)(u64 user, const PublicKey &key) = nullptr;
    void (*mRemember)(u64 user, const PublicKey &key) = nullptr; // for servers: called when a user has joined
};

class SealedLinesOwner
{
public:
    virtual void OnLineMessage(u64 user, LineMessage kind, Span<const u8> data) = 0;
    /// Also called for idle strangers whose line was closed. Messages that hadn't arrived are lost.
    virtual void OnLineLost(u64 user, SessionLoss reason) = 0;
    /// Returns false for strangers, whose number of lines is limited.
    virtual bool IsKnown(u64 user) const = 0;
    /// Called for datagrams outside lines.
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
    /// Notifies all other ends.
    void Close();
    bool IsOpen() const { return mSocket != kNoSocket; }
    /// The address for other programs on this machine.
    SocketAddress GetOwnAddress() const;

    /// Receives datagrams. `now` is in milliseconds.
    void Receive(u32 now);
    void Update(u32 now);

    /// Records a user's contact, but keeps the address of a user with an open line. Returns the id of the key's user,
    /// or 0 if another key is already known for it. others: further addresses to call.
    u64 Learn(const OnlineContact &contact, Span<const SocketAddress> others = {});
    /// Has no address if the user is unknown.
    OnlineContact FindContact(u64 user) const;
    /// The user's own choice of name; "" until received.
    const char *GetName(u64 user) const;

    /// Calls the user first if necessary. Reliable messages are queued meanwhile, others are lost. Returns false if the
    /// user is unknown, or too much is queued.
    bool Send(u64 user, LineMessage kind, Span<const u8> data, bool isReliable);
    /// Opens a line unless there is one or one is being opened.
    bool Call(u64 user);
    bool HasLine(u64 user) const;
    /// Returns true if the line to the user was lost because another program with this one's key has called him. For a
    /// few seconds this one doesn't call him again, or the two would replace each other without end.
    bool WasReplaced(u64 user) const;
    /// Call it if the player himself wants to reach the user: this program may then replace the other one in turn.
    void ForgetReplacement(u64 user);
    /// Closes the line in the next update, after all sent messages.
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
    void SendCall(Partner &partner, Line &line, const SocketAddress *receiver = nullptr);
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
    void DropIdleStranger();

    SealedLinesOwner &mOwner;
    LineSettings mSettings;
    i32 mSocket = kNoSocket;
    u64 mUser = 0;
    u32 mNow = 0;
    // Limits on the work that strangers can cause: calls left to check, and refusals left to send
    u32 mCallsLeft = 0;
    RateLimit mCallers{1000}; // by address
    u32 mRefusalsLeft = 0;
    DynamicArray<Partner *> mPartners;
    const Partner *mCurrent = nullptr; // in use while the owner is being called
};
}
