#include "net/peers/peers.h"

#include "core/containers/remove_where.h"

#include <cstring>

namespace Kovra
{
static constexpr u32 kPeerMagic = 0x459D1D37;

struct PeerHeader
{
    u32 mMagic;
    PeerMessage mType;
    u16 mValue;
};
static_assert(sizeof(PeerHeader) == kPeerHeaderSize);

Peers::Peers(OnlineNode &node) : mNode(node)
{
    mSessionWanted.Register(node);
    mSessionLost.Register(node);
}

P2PPeer *Peers::FindP2PPeer(u64 user)
{
    for (P2PPeer &peer : mPeers)
    {
        if (peer.mUser == user)
        {
            return &peer;
        }
    }
    return nullptr;
}

void Peers::AddP2PPeer(u64 user, bool isForLobby)
{
    P2PPeer *peer = FindP2PPeer(user);
    if (!peer)
    {
        if (!mPeers.GrowAndAppend({user}))
        {
            return;
        }
        peer = &mPeers[mPeers.GetCount() - 1];
    }
    ++peer->mReferences;
    peer->mLobbyReferences += isForLobby;
}

void Peers::RemoveP2PPeer(u64 user, bool isForLobby)
{
    P2PPeer *peer = FindP2PPeer(user);
    if (!peer)
    {
        return;
    }
    const bool hasLeft = isForLobby && peer->mLobbyReferences == 1;
    peer->mLobbyReferences -= isForLobby && peer->mLobbyReferences > 0;
    if (--peer->mReferences == 0)
    {
        PumpP2PPackets(); // the last ones say why the user leaves
        mPeers.RemoveArrayElements(u32(peer - mPeers.GetData()));
        mNode.CloseSession(user);
    }
    if (hasLeft)
    {
        TellLost(user);
    }
}

void Peers::TellLost(u64 user)
{
    for (u32 i = 0; i < mListeners.GetCount(); ++i)
    {
        mListeners[i].mListener->OnPeerLost(user);
    }
}

/// A user who isn't a peer yet may become one soon, as others learn later that he has joined the lobby. The node asks
/// again.
void Peers::OnSessionWanted(const SessionWantedEvent &event)
{
    if (FindP2PPeer(event.mUser))
    {
        mNode.AcceptSession(event.mUser);
    }
}

void Peers::OnSessionLost(const SessionLostEvent &event)
{
    TellLost(event.mUser);
}

bool Peers::SendP2PMessage(u64 user, PeerMessage type, u16 value, Span<const u8> data, bool isReliable)
{
    if (!FindP2PPeer(user) || data.mCount > kLargestPeerData)
    {
        return false;
    }
    u8 message[kLargestOnlinePacket];
    const PeerHeader header = {kPeerMagic, type, value};
    memcpy(message, &header, sizeof header);
    if (!data.IsEmpty())
    {
        memcpy(message + sizeof header, data.mData, data.mCount);
    }
    return mNode.SendPacket(
        user, {message, kPeerHeaderSize + data.mCount}, isReliable ? PacketKind::Reliable : PacketKind::Plain);
}

void Peers::AddListener(PeerMessage type, PeerListener &listener)
{
    (void)mListeners.GrowAndAppend({type, &listener});
}

void Peers::RemoveListener(PeerListener &listener)
{
    RemoveWhere(mListeners, [&listener](const auto &other) { return other.mListener == &listener; });
}

void Peers::PumpP2PPackets()
{
    Span<const u8> message;
    for (u64 sender; mNode.ReadPacket(message, sender);)
    {
        PeerHeader header;
        if (message.mCount < sizeof header)
        {
            continue;
        }
        memcpy(&header, message.mData, sizeof header);
        const Span<const u8> data(message.mData + sizeof header, message.mCount - kPeerHeaderSize);
        for (u32 i = 0; header.mMagic == kPeerMagic && i < mListeners.GetCount(); ++i)
        {
            if (mListeners[i].mType == header.mType)
            {
                mListeners[i].mListener->OnPeerMessage(sender, header.mValue, data);
            }
        }
    }
}
}
