#include "net/node/sealed_lines.h"

#include "core/containers/crowd.h"
#include "core/memory/aligned.h"
#include "core/text/narrow_text.h"
#include "platform/network/packet_channel.h"
#include "platform/system/sealing.h"
#include "platform/system/secure_random.h"
#include "saves/users/local_user.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <iterator>
#include <new>

namespace Kovra
{
/// Version of the messages in net/node only. Programs with different versions can't even tell each other why they don't
/// play together, so raise it only when those messages change.
static constexpr u32 kLineVersion = 1277;

// Milliseconds
static constexpr u32 kCallInterval = 100;
static constexpr u32 kAnswerLife = 3000; // of an answered line that its caller doesn't use
static constexpr u32 kAnswerRest = 1000; // of that one, before another call can replace it
static constexpr u32 kYieldTime = 500;
static constexpr u32 kKeepAlive = 300; // a dead program goes unnoticed for at least this long
static constexpr u32 kProbeInterval = 50;
static constexpr u32 kSuspicion = 200; // after a refusal: gone if silent for this long
static constexpr u32 kTimeOut = 15000;
static constexpr u32 kStrangerIdle = 60000;
static constexpr u32 kReplacedRest = 5000; // enough to leave a game

static constexpr u32 kMostDatagrams = 2000; // per frame
static constexpr u32 kMostCalls = 16;       // from strangers; each costs 0.2 ms, and each frame allows one more
static constexpr u32 kMostRefusals = 16;
static constexpr u32 kMostPartners = 600;
static constexpr u32 kMostStrangers = 24; // with a line
static constexpr u32 kMostWaitingBytes = 1024 * 1024;

static constexpr u16 kFirstPort = 27101;
static constexpr u16 kLastPort = 27108;

static constexpr u32 kLargestDatagram = 8192;

struct SealedLines::CallMessage
{
    LineWord mWord;
    u32 mVersion;
    u32 mRoom;
    u32 mToken;
    u8 mFresh[ExchangeKey::kSize];
    PublicKey mCaller;
    PublicKey mCalled;
    char mName[OnlinePerson::kNameSize];
    Signature mSignature; // of all fields before it
};

struct SealedLines::AnswerMessage
{
    LineWord mWord;
    u32 mCallerToken;
    u32 mToken;
    u32 mUnused;
    u8 mFresh[ExchangeKey::kSize];
    u8 mCallerFresh[ExchangeKey::kSize];
    PublicKey mCaller;
    PublicKey mCalled;
    char mName[OnlinePerson::kNameSize];
    Signature mSignature; // of all fields before it
};

/// One conversation. A partner has at most one of each kind: a call of ours, an answer of ours that he hasn't used yet,
/// and an open line.
struct SealedLines::Line final : PacketCarrier
{
    explicit Line(SealedLines &lines, const SocketAddress &address) : mLines(lines), mAddress(address)
    {
        mOwnToken = lines.MakeToken();
        mFresh = MakeExchangeKey();
        mBegan = mLastHeard = mLastSent = mLastUsed = lines.mNow;
        mLastTry = lines.mNow - kCallInterval;
    }

    bool SendPacket(Span<const u8> packet) override
    {
        u8 datagram[kLargestLongPayload + kPacketHeaderSize + DatagramSeal::kAddedSize];
        const u32 size = mSeal.Seal(packet, datagram);
        mLastSent = mLines.mNow;
        return SendDatagram(mLines.mSocket, mAddress, {datagram, size}) == SocketResult::Done;
    }

    /// Lets a call of ours wait a moment because the partner seems to call, too. It does so only once: somebody else
    /// may be repeating an old call of his.
    void Yield() { mYieldEnd = mYieldEnd != 0 ? mYieldEnd : mLines.mNow + kYieldTime; }
    bool Yields() const { return mYieldEnd != 0 && i32(mYieldEnd - mLines.mNow) > 0; }

    bool Send(LineMessage kind, Span<const u8> data, bool isReliable)
    {
        u8 payload[2 + kLargestLineMessage];
        memcpy(payload, &kind, sizeof kind);
        if (!data.IsEmpty())
        {
            memcpy(payload + 2, data.mData, data.mCount);
        }
        return mChannel.Send({payload, 2 + data.mCount}, isReliable, mLines.mNow) != PacketSend::StoreFull;
    }

    SealedLines &mLines;
    SocketAddress mAddress;
    u32 mOwnToken = 0;
    ExchangeKey mFresh;
    u8 mCallerFresh[ExchangeKey::kSize] = {}; // tells a repeated call from a new one
    DatagramSeal mSeal;
    AnswerMessage mAnswer = {};

    // Times, in milliseconds
    u32 mBegan = 0;
    u32 mLastTry = 0;
    u32 mLastHeard = 0;
    u32 mLastSent = 0;
    u32 mLastUsed = 0; // by anything but keep-alives
    u32 mSuspected = 0;
    u32 mYieldEnd = 0; // 0: hasn't yielded
    bool mIsSuspected = false;
    bool mIsUsed = false;  // by the partner, who therefore knows that it is open
    bool mHangsUp = false; // once everything has arrived

    PacketChannel mChannel{*this, {.mPayload = kLargestLongPayload, .mStoredPackets = 240, .mStoredBytes = 128 * 1024}};
};

struct WaitingMessage
{
    u8 *mData;
    u32 mSize;
    LineMessage mKind;
};

struct SealedLines::Partner
{
    ~Partner()
    {
        delete mLine;
        delete mCalling;
        delete mAnswered;
        DropWaiting();
    }
    void DropWaiting()
    {
        for (const WaitingMessage &message : mWaiting)
        {
            FreeHeap(message.mData);
        }
        mWaiting.ClearBuffer();
        mWaitingBytes = 0;
    }
    void DropLine(Line *&line)
    {
        delete line;
        line = nullptr;
    }

    /// Remembers a call whose answer wasn't used before another call came: somebody may repeat old calls of his.
    void DropAnswered()
    {
        if (mAnswered)
        {
            memcpy(&mOldCalls[mOldCallCount++ % std::size(mOldCalls)], mAnswered->mCallerFresh, sizeof mOldCalls[0]);
            DropLine(mAnswered);
        }
    }
    bool IsOldCall(const u8 (&callerFresh)[ExchangeKey::kSize]) const
    {
        return std::ranges::any_of(mOldCalls,
                                   [&](u64 start) { return memcmp(&start, callerFresh, sizeof start) == 0; });
    }

    u64 mUser = 0;
    OnlineContact mContact;
    DynamicArray<SocketAddress> mOtherAddresses; // tried until a line is open
    char mName[OnlinePerson::kNameSize] = "";
    bool mIsProven = false; // has proven that the key is his
    bool mHasReplacedUs = false;
    u32 mReplaced = 0; // when, in milliseconds
    Line *mLine = nullptr;
    Line *mCalling = nullptr;
    Line *mAnswered = nullptr;
    u64 mOldCalls[16] = {}; // first bytes of the callers' keys
    u32 mOldCallCount = 0;
    DynamicArray<WaitingMessage> mWaiting;
    u32 mWaitingBytes = 0;
};

template <class Message>
static Signature SignMessage(const SigningKey &key, const Message &message)
{
    return SignData(key, {reinterpret_cast<const u8 *>(&message), offsetof(Message, mSignature)});
}

template <class Message>
static bool IsMessageSignedBy(const PublicKey &key, const Message &message)
{
    return IsSignedBy(key, {reinterpret_cast<const u8 *>(&message), offsetof(Message, mSignature)}, message.mSignature);
}

static bool AgreeOnLine(const ExchangeKey &own, const u8 (&theirs)[ExchangeKey::kSize], const PublicKey &caller,
                        const PublicKey &called, const u8 (&callerFresh)[ExchangeKey::kSize],
                        const u8 (&calledFresh)[ExchangeKey::kSize], bool isCaller, SealKeys &outKeys)
{
    struct
    {
        PublicKey mCaller;
        PublicKey mCalled;
        u8 mFresh[2][ExchangeKey::kSize];
    } context = {caller, called, {}};
    memcpy(context.mFresh[0], callerFresh, sizeof callerFresh);
    memcpy(context.mFresh[1], calledFresh, sizeof calledFresh);
    return AgreeOnKeys(own, theirs, {reinterpret_cast<const u8 *>(&context), sizeof context}, isCaller, outKeys);
}

// Starting

bool SealedLines::Open(const LineSettings &settings)
{
    Close();
    mSettings = settings;
    mUser = MakeUserId(settings.mKey->mPublic);
    // Firewalls can open a few ports for the game. If other copies use them all, any port will do.
    const u32 local = settings.mThisMachineOnly ? kThisMachine : kAnyAddress;
    u16 port = settings.mThisMachineOnly ? 0 : kFirstPort;
    SocketResult result;
    mSocket = OpenDatagramSocket({.mLocal = {local, port}, .mMayBroadcast = true}, result);
    while (result == SocketResult::InUse && port != 0)
    {
        port = port < kLastPort ? u16(port + 1) : 0;
        mSocket = OpenDatagramSocket({.mLocal = {local, port}, .mMayBroadcast = true}, result);
    }
    mCallsLeft = kMostCalls;
    return mSocket != kNoSocket;
}

SocketAddress SealedLines::GetOwnAddress() const
{
    SocketAddress address;
    GetSocketAddress(mSocket, address);
    address.mAddress = kThisMachine;
    return address;
}

void SealedLines::Close()
{
    for (Partner *partner : mPartners)
    {
        for (u32 i = 0; partner->mLine && i < 3; ++i) // some may get lost
        {
            partner->mLine->Send(LineMessage::Goodbye, {}, false);
        }
        delete partner;
    }
    mPartners.ClearBuffer();
    CloseSocket(mSocket);
    mSocket = kNoSocket;
}

// Partners

SealedLines::Partner *SealedLines::FindPartner(u64 user) const
{
    for (Partner *partner : mPartners)
    {
        if (partner->mUser == user)
        {
            return partner;
        }
    }
    return nullptr;
}

/// Drops idle partners whom the owner doesn't know, as anybody can invent people.
bool SealedLines::MakeRoomForPartner()
{
    for (u32 i = 0; mPartners.GetCount() >= kMostPartners && i < mPartners.GetCount(); ++i)
    {
        Partner *partner = mPartners[i];
        const bool isIdle = !partner->mLine && !partner->mCalling && !partner->mAnswered && partner != mCurrent;
        if (isIdle && !mOwner.IsKnown(partner->mUser))
        {
            delete partner;
            mPartners.RemoveArrayElements(i);
        }
    }
    return mPartners.GetCount() < kMostPartners;
}

static void Copy(DynamicArray<SocketAddress> &destination, Span<const SocketAddress> source)
{
    destination.TruncateArray(0);
    for (const SocketAddress &address : source)
    {
        (void)destination.GrowAndAppend(address);
    }
}

u64 SealedLines::Learn(const OnlineContact &contact, Span<const SocketAddress> others)
{
    const u64 user = MakeUserId(contact.mKey);
    if (Partner *known = FindPartner(user))
    {
        // Somebody else can make a key with the same id, but can't replace a partner who has proven his.
        if (!(known->mContact.mKey == contact.mKey))
        {
            if (known->mIsProven || known->mCalling)
            {
                return 0;
            }
            known->mContact.mKey = contact.mKey;
        }
        if (!known->mLine)
        {
            known->mContact.mAddress = contact.mAddress;
            Copy(known->mOtherAddresses, others);
        }
        return user;
    }
    if (user == mUser || !MakeRoomForPartner())
    {
        return user == mUser && contact.mKey == mSettings.mKey->mPublic ? user : 0;
    }
    auto *partner = new (std::nothrow) Partner;
    if (!partner || !mPartners.GrowAndAppend(partner))
    {
        delete partner;
        return 0;
    }
    partner->mUser = user;
    partner->mContact = contact;
    Copy(partner->mOtherAddresses, others);
    return user;
}

OnlineContact SealedLines::FindContact(u64 user) const
{
    const Partner *partner = FindPartner(user);
    return partner ? partner->mContact : OnlineContact{};
}

const char *SealedLines::GetName(u64 user) const
{
    const Partner *partner = FindPartner(user);
    return partner ? partner->mName : "";
}

bool SealedLines::HasLine(u64 user) const
{
    const Partner *partner = FindPartner(user);
    return partner && partner->mLine;
}

u32 SealedLines::CountStrangers() const
{
    u32 count = 0;
    for (const Partner *partner : mPartners)
    {
        count += (partner->mLine || partner->mAnswered) && !mOwner.IsKnown(partner->mUser);
    }
    return count;
}

/// Drops a stranger who has been idle for long, as one person can make any number of keys. Genuine callers say at once
/// what they want, and are known from then on.
void SealedLines::DropIdleStranger()
{
    const auto getLine = [](const Partner *partner) { return partner->mLine ? partner->mLine : partner->mAnswered; };
    const auto getAddress = [&](const Partner *partner)
    {
        const bool isStranger = getLine(partner) && partner != mCurrent && !mOwner.IsKnown(partner->mUser);
        return isStranger ? getLine(partner)->mAddress.mAddress : 0;
    };
    const auto getLastUse = [&](const Partner *partner) { return getLine(partner)->mLastUsed; };
    const u32 index = FindOldestOfCrowd(mPartners, getAddress, getLastUse);
    if (index < mPartners.GetCount())
    {
        Partner &stranger = *mPartners[index];
        if (stranger.mLine)
        {
            stranger.mLine->Send(LineMessage::Goodbye, {}, false);
        }
        stranger.DropLine(stranger.mAnswered);
        Lose(stranger, SessionLoss::Gone);
    }
}

u32 SealedLines::MakeToken() const
{
    for (;;)
    {
        const u32 token = MakeSecureRandom<u32>();
        Line *line;
        const bool isWord = token == u32(LineWord::Call) || token == u32(LineWord::Answer) ||
                            token == u32(LineWord::Refusal) || token == u32(LineWord::Question) ||
                            token == u32(LineWord::Presence);
        if (!isWord && !FindByToken(token, line))
        {
            return token;
        }
    }
}

SealedLines::Partner *SealedLines::FindByToken(u32 token, Line *&outLine) const
{
    for (Partner *partner : mPartners)
    {
        for (Line *line : {partner->mLine, partner->mCalling, partner->mAnswered})
        {
            if (line && line->mOwnToken == token)
            {
                outLine = line;
                return partner;
            }
        }
    }
    return nullptr;
}

bool SealedLines::WasReplaced(u64 user) const
{
    const Partner *partner = FindPartner(user);
    return partner && partner->mHasReplacedUs && mNow - partner->mReplaced < kReplacedRest;
}

void SealedLines::ForgetReplacement(u64 user)
{
    if (Partner *partner = FindPartner(user))
    {
        partner->mHasReplacedUs = false;
    }
}

bool SealedLines::IsImpostor(u64 user, const PublicKey &key) const
{
    return mSettings.mIsSameAsBefore && !mSettings.mIsSameAsBefore(user, key);
}

// Calling

bool SealedLines::BeginCall(Partner &partner)
{
    if (partner.mLine || partner.mCalling)
    {
        return true;
    }
    partner.mCalling = WasReplaced(partner.mUser) ? nullptr : new (std::nothrow) Line(*this, partner.mContact.mAddress);
    if (!partner.mCalling)
    {
        return false;
    }
    if (partner.mAnswered)
    {
        partner.mCalling->Yield();
    }
    else
    {
        SendCall(partner, *partner.mCalling);
    }
    return true;
}

/// receiver: null for all addresses where he may be.
void SealedLines::SendCall(Partner &partner, Line &line, const SocketAddress *receiver)
{
    CallMessage call = {LineWord::Call, kLineVersion, mSettings.mRoom, line.mOwnToken};
    memcpy(call.mFresh, line.mFresh.mPublic, sizeof call.mFresh);
    call.mCaller = mSettings.mKey->mPublic;
    call.mCalled = partner.mContact.mKey;
    CopyStringBounded(call.mName, mSettings.mName, sizeof call.mName);
    call.mSignature = SignMessage(*mSettings.mKey, call);
    const Span<const u8> datagram = {reinterpret_cast<const u8 *>(&call), sizeof call};
    if (receiver)
    {
        SendBare(*receiver, datagram);
        return;
    }
    line.mLastTry = mNow;
    SendBare(line.mAddress, datagram);
    for (const SocketAddress &address : partner.mOtherAddresses)
    {
        SendBare(address, datagram);
    }
}

void SealedLines::OnCall(const SocketAddress &sender, const CallMessage &call)
{
    if (call.mVersion != kLineVersion || call.mRoom != mSettings.mRoom || !(call.mCalled == mSettings.mKey->mPublic) ||
        call.mCaller == call.mCalled)
    {
        return;
    }
    const u64 user = MakeUserId(call.mCaller);
    Partner *partner = FindPartner(user);
    const auto isSameCall = [&](const Line *line)
    { return line && memcmp(line->mCallerFresh, call.mFresh, sizeof call.mFresh) == 0; };
    if (partner && (isSameCall(partner->mLine) || isSameCall(partner->mAnswered)))
    {
        const Line &line = isSameCall(partner->mLine) ? *partner->mLine : *partner->mAnswered;
        SendBare(sender, {reinterpret_cast<const u8 *>(&line.mAnswer), sizeof line.mAnswer});
        return;
    }
    if (partner && partner->mLine && !partner->mLine->mIsUsed)
    {
        // The partner can't know yet that his answer has arrived. Another line would look as if he had restarted.
        partner->mLine->Send(LineMessage::KeepAlive, {}, false);
        return;
    }
    if (partner &&
        (partner->IsOldCall(call.mFresh) || (partner->mAnswered && mNow - partner->mAnswered->mBegan < kAnswerRest)))
    {
        return;
    }
    // Anybody can call in the name of a player whom this one knows, but not from his address.
    if (!mOwner.IsKnown(user) || !partner || partner->mContact.mAddress.mAddress != sender.mAddress)
    {
        // Addresses that call repeatedly leave half of the calls to others.
        if (mCallsLeft == 0 || (!mCallers.IsFree(sender.mAddress, mNow) && mCallsLeft <= kMostCalls / 2))
        {
            return;
        }
        --mCallsLeft;
        (void)mCallers.Take(sender.mAddress, mNow);
    }
    // A call may be repeated by somebody else. A caller proves his address by using the answer.
    const bool hasContact = partner && partner->mContact.mKey == call.mCaller;
    if (!IsMessageSignedBy(call.mCaller, call) || IsImpostor(user, call.mCaller) ||
        (!hasContact && Learn({call.mCaller, sender}) != user))
    {
        return;
    }
    partner = FindPartner(user);
    if (!partner->mLine && !partner->mAnswered && !mOwner.IsKnown(user) && CountStrangers() >= kMostStrangers)
    {
        mCurrent = partner; // keeps him while the owner is told about the other one
        DropIdleStranger();
        mCurrent = nullptr;
    }
    partner->mIsProven = true;
    CopyOnlineName(partner->mName, call.mName);
    if (partner->mCalling && mUser < user)
    {
        SendCall(*partner, *partner->mCalling, &sender);
        return;
    }
    if (partner->mCalling)
    {
        partner->mCalling->Yield();
    }
    partner->DropAnswered();
    auto *line = new (std::nothrow) Line(*this, sender);
    if (!line || !AgreeOnLine(line->mFresh,
                              call.mFresh,
                              call.mCaller,
                              call.mCalled,
                              call.mFresh,
                              line->mFresh.mPublic,
                              false,
                              line->mSeal.mKeys))
    {
        delete line;
        return;
    }
    partner->mAnswered = line;
    line->mSeal.mTheirToken = call.mToken;
    memcpy(line->mCallerFresh, call.mFresh, sizeof call.mFresh);
    AnswerMessage &answer = line->mAnswer;
    answer = {LineWord::Answer, call.mToken, line->mOwnToken, 0};
    memcpy(answer.mFresh, line->mFresh.mPublic, sizeof answer.mFresh);
    memcpy(answer.mCallerFresh, call.mFresh, sizeof answer.mCallerFresh);
    answer.mCaller = call.mCaller;
    answer.mCalled = call.mCalled;
    CopyStringBounded(answer.mName, mSettings.mName, sizeof answer.mName);
    answer.mSignature = SignMessage(*mSettings.mKey, answer);
    SendBare(sender, {reinterpret_cast<const u8 *>(&answer), sizeof answer});
}

void SealedLines::OnAnswer(const SocketAddress &sender, const AnswerMessage &answer)
{
    Line *line = nullptr;
    Partner *partner = FindByToken(answer.mCallerToken, line);
    if (!partner)
    {
        return;
    }
    if (line == partner->mLine)
    {
        line->Send(LineMessage::KeepAlive, {}, false); // he doesn't know yet that his answer has arrived
        return;
    }
    if (line != partner->mCalling || line->Yields() ||
        memcmp(answer.mCallerFresh, line->mFresh.mPublic, sizeof answer.mCallerFresh) != 0 ||
        !(answer.mCalled == partner->mContact.mKey) || !(answer.mCaller == mSettings.mKey->mPublic))
    {
        return;
    }
    if (!IsMessageSignedBy(answer.mCalled, answer) || IsImpostor(partner->mUser, answer.mCalled) ||
        !AgreeOnLine(line->mFresh,
                     answer.mFresh,
                     answer.mCaller,
                     answer.mCalled,
                     line->mFresh.mPublic,
                     answer.mFresh,
                     true,
                     line->mSeal.mKeys))
    {
        return;
    }
    line->mSeal.mTheirToken = answer.mToken;
    line->mAddress = sender;
    line->mLastHeard = mNow;
    line->mIsSuspected = false;
    partner->mIsProven = true;
    CopyOnlineName(partner->mName, answer.mName);
    partner->mLine = line;
    partner->mCalling = nullptr;
    partner->DropLine(partner->mAnswered);
    partner->mContact.mAddress = sender;
    partner->mOtherAddresses.ClearBuffer();
    line->Send(LineMessage::KeepAlive, {}, false);
    SendWaiting(*partner);
}

// Lost lines

void SealedLines::OnRefusal(const SocketAddress &sender, u32 token)
{
    for (const Partner *partner : mPartners)
    {
        if (partner->mLine && partner->mLine->mSeal.mTheirToken == token && partner->mLine->mAddress == sender)
        {
            Suspect(sender);
        }
    }
}

/// Anybody can forge such a report, so silence has to confirm that he is gone.
void SealedLines::Suspect(const SocketAddress &address)
{
    for (const Partner *partner : mPartners)
    {
        for (Line *line : {partner->mLine, partner->mCalling})
        {
            if (line && line->mAddress == address && !line->mIsSuspected)
            {
                line->mIsSuspected = true;
                line->mSuspected = mNow;
            }
        }
    }
}

void SealedLines::Lose(Partner &partner, SessionLoss reason)
{
    partner.DropLine(partner.mLine);
    partner.DropLine(partner.mCalling);
    partner.DropWaiting();
    mOwner.OnLineLost(partner.mUser, reason);
}

// Receiving

void SealedLines::OnSealed(const SocketAddress &sender, Span<const u8> datagram)
{
    u32 token;
    memcpy(&token, datagram.mData, sizeof token);
    Line *line = nullptr;
    Partner *partner = FindByToken(token, line);
    if (!partner || line == partner->mCalling)
    {
        if (!partner && mRefusalsLeft > 0)
        {
            --mRefusalsLeft;
            const u32 refusal[] = {u32(LineWord::Refusal), token};
            SendBare(sender, {reinterpret_cast<const u8 *>(refusal), sizeof refusal});
        }
        return;
    }
    u8 packet[kLargestDatagram];
    if (!line->mSeal.Open(datagram, packet))
    {
        return;
    }
    const u32 size = datagram.mCount - DatagramSeal::kAddedSize;
    mCurrent = partner;
    line->mAddress = sender;
    line->mLastHeard = mNow;
    line->mIsSuspected = false;
    line->mIsUsed = true;
    if (line == partner->mAnswered)
    {
        const bool hadLine = partner->mLine;
        for (u32 i = 0; hadLine && i < 3; ++i) // some may get lost
        {
            partner->mLine->Send(LineMessage::Replaced, {}, false);
        }
        partner->DropLine(partner->mLine);
        if (hadLine)
        {
            mOwner.OnLineLost(partner->mUser, SessionLoss::Gone); // he has restarted, or plays on another computer
        }
        partner->mAnswered = nullptr;
        partner->DropLine(partner->mCalling);
        partner->mLine = line;
        partner->mContact.mAddress = sender;
    }
    switch (line->mChannel.Receive({packet, size}, mNow))
    {
    case PacketArrival::Plain:
        TakeMessage(*partner, {packet + kPacketHeaderSize, size - kPacketHeaderSize});
        break;
    case PacketArrival::Reliable:
        for (Span<const u8> payload; line->mChannel.TakeReliablePacket(payload);)
        {
            TakeMessage(*partner, payload);
        }
        break;
    default:
        break;
    }
    mCurrent = nullptr;
}

void SealedLines::TakeMessage(Partner &partner, Span<const u8> payload)
{
    LineMessage kind;
    memcpy(&kind, payload.mData, sizeof kind); // no packet is shorter
    switch (kind)
    {
    case LineMessage::KeepAlive:
        break;
    case LineMessage::Replaced:
        partner.mHasReplacedUs = true;
        partner.mReplaced = mNow;
        [[fallthrough]];
    case LineMessage::Goodbye:
        partner.mLine->mSuspected = mNow - kSuspicion; // not at once, as its packets are still being read
        partner.mLine->mIsSuspected = true;
        break;
    case LineMessage::Packet:
    case LineMessage::Lobby:
        partner.mLine->mLastUsed = mNow;
        mOwner.OnLineMessage(partner.mUser, kind, {payload.mData + 2, payload.mCount - 2});
        break;
    }
}

void SealedLines::Receive(u32 now)
{
    mNow = now;
    mCallsLeft += mCallsLeft < kMostCalls;
    mRefusalsLeft = kMostRefusals;
    SocketAddress sender;
    while (TakeRefusedAddress(mSocket, sender))
    {
        Suspect(sender);
    }
    alignas(8) u8 datagram[kLargestDatagram];
    for (u32 i = 0; i < kMostDatagrams && mSocket != kNoSocket; ++i)
    {
        u32 size;
        const SocketResult result = ReceiveDatagram(mSocket, datagram, size, sender);
        if (result == SocketResult::TooLong || result == SocketResult::Refused)
        {
            continue;
        }
        if (result != SocketResult::Done)
        {
            return;
        }
        if (size < 8)
        {
            continue;
        }
        u32 words[2];
        memcpy(words, datagram, sizeof words);
        switch (LineWord(words[0]))
        {
        case LineWord::Call:
            if (size == sizeof(CallMessage))
            {
                OnCall(sender, *reinterpret_cast<const CallMessage *>(datagram));
            }
            break;
        case LineWord::Answer:
            if (size == sizeof(AnswerMessage))
            {
                OnAnswer(sender, *reinterpret_cast<const AnswerMessage *>(datagram));
            }
            break;
        case LineWord::Refusal:
            OnRefusal(sender, words[1]);
            break;
        case LineWord::Question:
        case LineWord::Presence:
            mOwner.OnBareDatagram(sender, LineWord(words[0]), {datagram, size});
            break;
        default:
            if (size > DatagramSeal::kAddedSize + kPacketHeaderSize)
            {
                OnSealed(sender, {datagram, size});
            }
        }
    }
}

// Sending

void SealedLines::SendBare(const SocketAddress &receiver, Span<const u8> datagram)
{
    SendDatagram(mSocket, receiver, datagram);
}

void SealedLines::SendWaiting(Partner &partner)
{
    u32 sent = 0;
    for (const WaitingMessage &message : partner.mWaiting)
    {
        if (!partner.mLine->Send(message.mKind, {message.mData, message.mSize}, true))
        {
            break;
        }
        partner.mWaitingBytes -= message.mSize;
        FreeHeap(message.mData);
        ++sent;
    }
    partner.mWaiting.RemoveArrayElements(0, sent);
}

bool SealedLines::Send(u64 user, LineMessage kind, Span<const u8> data, bool isReliable)
{
    Partner *partner = FindPartner(user);
    if (!partner || data.mCount > kLargestLineMessage || !BeginCall(*partner))
    {
        return false;
    }
    if (partner->mLine)
    {
        partner->mLine->mLastUsed = mNow;
        if (!isReliable || (partner->mWaiting.IsEmpty() && partner->mLine->Send(kind, data, true)))
        {
            return isReliable || partner->mLine->Send(kind, data, false);
        }
    }
    if (!isReliable)
    {
        return true;
    }
    auto *copy = static_cast<u8 *>(AllocHeap(data.mCount + 1));
    if (!copy || partner->mWaitingBytes + data.mCount > kMostWaitingBytes ||
        !partner->mWaiting.GrowAndAppend({copy, data.mCount, kind}))
    {
        FreeHeap(copy);
        return false;
    }
    if (!data.IsEmpty())
    {
        memcpy(copy, data.mData, data.mCount);
    }
    partner->mWaitingBytes += data.mCount;
    return true;
}

bool SealedLines::Call(u64 user)
{
    Partner *partner = FindPartner(user);
    return partner && BeginCall(*partner);
}

void SealedLines::HangUp(u64 user)
{
    Partner *partner = FindPartner(user);
    if (partner && partner->mLine)
    {
        partner->mLine->mHangsUp = true;
    }
}

// Per-frame update

void SealedLines::UpdateOpenLine(Partner &partner)
{
    Line &line = *partner.mLine;
    if (line.mIsSuspected && mNow - line.mSuspected >= kSuspicion)
    {
        Lose(partner, SessionLoss::Gone);
        return;
    }
    if (mNow - line.mLastHeard >= kTimeOut)
    {
        Lose(partner, SessionLoss::TimedOut);
        return;
    }
    const bool isStranger = !mOwner.IsKnown(partner.mUser);
    const bool isIdle = isStranger && mNow - line.mLastUsed >= kStrangerIdle;
    if (isIdle || (line.mHangsUp && partner.mWaiting.IsEmpty() && line.mChannel.GetFillLevel() == 0))
    {
        line.Send(LineMessage::Goodbye, {}, false);
        isStranger ? Lose(partner, SessionLoss::Gone) : partner.DropLine(partner.mLine);
        return;
    }
    SendWaiting(partner);
    line.mChannel.Update(mNow);
    if (mNow - line.mLastSent >= (line.mIsSuspected ? kProbeInterval : kKeepAlive))
    {
        line.Send(LineMessage::KeepAlive, {}, false);
    }
}

void SealedLines::UpdatePartner(Partner &partner)
{
    if (partner.mAnswered && mNow - partner.mAnswered->mBegan >= kAnswerLife)
    {
        partner.DropLine(partner.mAnswered);
    }
    if (Line *line = partner.mCalling; line && !line->Yields())
    {
        const bool isRefused = line->mIsSuspected && mNow - line->mSuspected >= kSuspicion;
        if (isRefused || mNow - line->mBegan >= kTimeOut)
        {
            Lose(partner, isRefused ? SessionLoss::Gone : SessionLoss::TimedOut);
        }
        else if (mNow - line->mLastTry >= kCallInterval)
        {
            SendCall(partner, *line);
        }
    }
    if (partner.mLine)
    {
        UpdateOpenLine(partner);
    }
    else if (!partner.mWaiting.IsEmpty())
    {
        BeginCall(partner); // his own call has failed
    }
}

void SealedLines::Update(u32 now)
{
    mNow = now;
    for (u32 i = 0; i < mPartners.GetCount(); ++i)
    {
        mCurrent = mPartners[i];
        UpdatePartner(*mPartners[i]);
    }
    mCurrent = nullptr;
}
}
