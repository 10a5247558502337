#include "net/node/online_node.h"

#include "core/containers/remove_where.h"
#include "core/memory/aligned.h"
#include "core/text/narrow_text.h"
#include "core/time/clock.h"
#include "saves/users/local_user.h"

#include <cstring>

namespace Kovra
{
static constexpr u32 kStoodStill = 14000;                // milliseconds; others drop this machine after 15 s
static constexpr u32 kMostPacketBytes = 4 * 1024 * 1024; // not yet read by the program
static constexpr u32 kMostOfStranger = 64 * 1024;
static constexpr u32 kMostStrangers = 48;
static constexpr u32 kPacketCost = 64; // bytes of overhead

static u32 ReadMilliseconds()
{
    return u32(ReadPerformanceCounter() / (kTicksPerSecond / 1000));
}

// Events

SteamCallbackObject::~SteamCallbackObject()
{
    Unregister();
    CancelCallResult();
}

void SteamCallbackObject::Enter(OnlineNode &node)
{
    for (const SteamCallbackObject *callback : node.mCallbacks)
    {
        if (callback == this)
        {
            return;
        }
    }
    (void)node.mCallbacks.GrowAndAppend(this);
}

void SteamCallbackObject::Forget()
{
    if (!mNode || mIsRegistered || mCall != 0)
    {
        return;
    }
    for (SteamCallbackObject *&callback : mNode->mCallbacks)
    {
        callback = callback == this ? nullptr : callback;
    }
    mNode = nullptr;
}

void SteamCallbackObject::Register(OnlineNode &node)
{
    mNode = &node;
    mIsRegistered = true;
    Enter(node);
}

void SteamCallbackObject::Unregister()
{
    mIsRegistered = false;
    Forget();
}

void SteamCallbackObject::SetCallResult(OnlineNode &node, CallId call)
{
    mNode = &node;
    mCall = call;
    Enter(node);
    Forget();
}

void SteamCallbackObject::CancelCallResult()
{
    mCall = 0;
    Forget();
}

void OnlineNode::HandOut(const QueuedEvent &event)
{
    // Callbacks may add and remove others, and themselves.
    for (u32 i = 0; i < mCallbacks.GetCount(); ++i)
    {
        SteamCallbackObject *callback = mCallbacks[i];
        if (!callback || callback->mId != event.mId)
        {
            continue;
        }
        const bool isAnswer = event.mCall != 0 && callback->mCall == event.mCall;
        if (!isAnswer && !callback->mIsRegistered)
        {
            continue;
        }
        const auto handler = callback->mHandler;
        void *owner = callback->mOwner;
        if (isAnswer)
        {
            callback->CancelCallResult();
        }
        handler(owner, event.mData);
    }
}

// Starting

OnlineNode::~OnlineNode()
{
    Disconnect();
    for (SteamCallbackObject *callback : mCallbacks)
    {
        if (callback)
        {
            callback->mNode = nullptr;
            callback->mIsRegistered = false;
            callback->mCall = 0;
        }
    }
    FreeHeap(mTaken);
}

void OnlineNode::Start(const LineSettings &settings)
{
    mSettings = settings;
    mUser = MakeUserId(settings.mKey->mPublic);
    SetName(settings.mName);
    mSettings.mName = mName;
    mNow = ReadMilliseconds();
}

void OnlineNode::SetName(const char *name)
{
    CopyStringBounded(mName, name, sizeof mName);
}

bool OnlineNode::Connect()
{
    mNow = ReadMilliseconds();
    if (IsConnected())
    {
        return true;
    }
    if (!mLines.Open(mSettings))
    {
        return false;
    }
    mPeople.Open(mSettings.mRoom, mSettings.mThisMachineOnly);
    return true;
}

void OnlineNode::Disconnect()
{
    mLobbies.LeaveAll(IsConnected());
    mPeople.Close();
    mLines.Close();
    mStore.Clear();
    while (!mStrangers.IsEmpty())
    {
        ForgetStranger(mStrangers[0].mUser);
    }
    mAccepted.ClearBuffer();
}

// Per-frame update

void OnlineNode::RunEvents()
{
    const u32 now = ReadMilliseconds();
    const bool stoodStill = now - mNow >= kStoodStill;
    mNow = now;
    if (IsConnected())
    {
        if (stoodStill)
        {
            mLobbies.LeaveAll(true);
        }
        mPeople.Receive();
        mLines.Receive(now);
        mPeople.Update();
        mLobbies.Update();
        mLines.Update(now);
        for (const Stranger &stranger : mStrangers)
        {
            Post(SessionWantedEvent{stranger.mUser});
        }
    }
    DynamicArray<QueuedEvent> events = std::move(mEvents); // events posted from here on wait for the next frame
    mEvents.ClearBuffer();
    for (const QueuedEvent &event : events)
    {
        HandOut(event);
    }
    u32 left = 0;
    for (SteamCallbackObject *callback : mCallbacks)
    {
        if (callback)
        {
            mCallbacks[left++] = callback;
        }
    }
    mCallbacks.TruncateArray(left);
}

// People

void OnlineNode::AskAround(u64 lobby)
{
    if (IsConnected())
    {
        mPeople.Ask(lobby);
    }
}

u64 OnlineNode::Meet(u64 user)
{
    if (user == mUser || mLines.FindContact(user).mAddress.mPort != 0)
    {
        return user;
    }
    const OnlineContact contact = mPeople.FindContact(user);
    return contact.mAddress.mPort != 0 ? mLines.Learn(contact) : 0;
}

u16 OnlineNode::GetPing(u64 user) const
{
    for (const OnlinePerson &person : GetPeople())
    {
        if (person.mUser == user)
        {
            return person.mPing;
        }
    }
    return OnlinePerson::kNoPing;
}

const char *OnlineNode::GetNameOf(u64 user) const
{
    const char *name = user == mUser ? mName : mLines.GetName(user);
    for (const OnlinePerson &person : GetPeople())
    {
        name = *name == '\0' && person.mUser == user ? person.mName : name;
    }
    return name;
}

bool OnlineNode::IsKnown(u64 user) const
{
    return mLobbies.IsFellow(user) || IsAccepted(user);
}

void OnlineNode::OnBareDatagram(const SocketAddress &sender, LineWord word, Span<const u8> datagram)
{
    if (word == LineWord::Presence)
    {
        mPeople.OnPresence(sender, datagram);
    }
}

// Packets

bool OnlineNode::PacketStore::Keep(u64 sender, Span<const u8> data, u32 mostBytes)
{
    const u32 cost = data.mCount + kPacketCost;
    auto *copy = mBytes + cost <= mostBytes ? static_cast<u8 *>(AllocHeap(data.mCount + 1)) : nullptr;
    if (!copy || !mPackets.GrowAndAppend({sender, copy, data.mCount}))
    {
        FreeHeap(copy);
        return false;
    }
    if (!data.IsEmpty())
    {
        memcpy(copy, data.mData, data.mCount);
    }
    mBytes += cost;
    return true;
}

OnlineNode::Packet OnlineNode::PacketStore::TakeFirst()
{
    const Packet packet = mPackets[0];
    mPackets.RemoveArrayElements(0);
    mBytes -= packet.mSize + kPacketCost;
    return packet;
}

void OnlineNode::PacketStore::DropPacketsOf(u64 sender)
{
    u32 left = 0;
    for (const Packet &packet : mPackets)
    {
        if (packet.mSender != sender)
        {
            mPackets[left++] = packet;
            continue;
        }
        mBytes -= packet.mSize + kPacketCost;
        FreeHeap(packet.mData);
    }
    mPackets.TruncateArray(left);
}

void OnlineNode::PacketStore::Clear()
{
    for (const Packet &packet : mPackets)
    {
        FreeHeap(packet.mData);
    }
    mPackets.TruncateArray(0);
    mBytes = 0;
}

bool OnlineNode::IsAccepted(u64 user) const
{
    for (const u64 accepted : mAccepted)
    {
        if (accepted == user)
        {
            return true;
        }
    }
    return user == mUser;
}

void OnlineNode::AcceptSession(u64 user)
{
    if (IsAccepted(user))
    {
        return;
    }
    (void)mAccepted.GrowAndAppend(user);
    for (Stranger &stranger : mStrangers)
    {
        while (stranger.mUser == user && !stranger.mStore.mPackets.IsEmpty())
        {
            const Packet packet = stranger.mStore.TakeFirst();
            if (!mStore.Keep(user, {packet.mData, packet.mSize}, kMostPacketBytes))
            {
                mLines.HangUp(user); // a lost line is better than a missing packet
            }
            FreeHeap(packet.mData);
        }
    }
    ForgetStranger(user);
}

void OnlineNode::ForgetStranger(u64 user)
{
    for (u32 i = 0; i < mStrangers.GetCount(); ++i)
    {
        if (mStrangers[i].mUser == user)
        {
            mStrangers[i].mStore.Clear();
            mStrangers.RemoveArrayElements(i--);
        }
    }
}

void OnlineNode::CloseSession(u64 user)
{
    const bool hadSession =
        IsAccepted(user); // if not, its line was lost, and the user may already be back on a new one
    RemoveWhere(mAccepted, [user](u64 other) { return other == user; });
    mStore.DropPacketsOf(user);
    ForgetStranger(user);
    if (hadSession && !mLobbies.IsFellow(user))
    {
        mLines.HangUp(user);
    }
}

bool OnlineNode::KeepPacket(u64 sender, Span<const u8> data)
{
    if (IsAccepted(sender))
    {
        return mStore.Keep(sender, data, kMostPacketBytes);
    }
    Stranger *stranger = nullptr;
    for (Stranger &other : mStrangers)
    {
        stranger = other.mUser == sender ? &other : stranger;
    }
    if (!stranger && mStrangers.GetCount() < kMostStrangers && mStrangers.GrowAndAppend({sender, PacketStore()}))
    {
        stranger = &mStrangers[mStrangers.GetCount() - 1];
    }
    return stranger && stranger->mStore.Keep(sender, data, kMostOfStranger);
}

bool OnlineNode::SendPacket(u64 user, Span<const u8> data, PacketKind kind)
{
    if (data.mCount > kLargestOnlinePacket || !IsConnected())
    {
        return false;
    }
    if (user == mUser)
    {
        return KeepPacket(user, data);
    }
    AcceptSession(user);
    return Meet(user) != 0 && mLines.Send(user, LineMessage::Packet, data, kind == PacketKind::Reliable);
}

bool OnlineNode::ReadPacket(Span<const u8> &outData, u64 &outSender)
{
    if (mStore.mPackets.IsEmpty())
    {
        return false;
    }
    const Packet packet = mStore.TakeFirst();
    FreeHeap(mTaken);
    mTaken = packet.mData;
    outData = {packet.mData, packet.mSize};
    outSender = packet.mSender;
    return true;
}

void OnlineNode::OnLineMessage(u64 user, LineMessage kind, Span<const u8> data)
{
    if (kind == LineMessage::Lobby)
    {
        mLobbies.OnMessage(user, data);
    }
    else if (!KeepPacket(user, data))
    {
        ForgetStranger(user);
        mLines.HangUp(user); // a lost line is better than a missing packet
    }
}

void OnlineNode::OnLineLost(u64 user, SessionLoss reason)
{
    mLobbies.OnLineLost(user);
    ForgetStranger(user);
    for (u32 i = 0; i < mAccepted.GetCount(); ++i)
    {
        if (mAccepted[i] == user)
        {
            mAccepted.RemoveArrayElements(i--);
            Post(SessionLostEvent{user, reason});
        }
    }
}
}
