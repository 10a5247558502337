#include "net/service/online_service.h"

#include "core/text/foreign_text.h"
#include "core/text/wide_text.h"
#include "play/disconnect_reason.h"

#include <algorithm>
#include <new>

namespace Kovra
{
OnlineService::OnlineService(Peers &peers) : mPeers(peers)
{
    peers.GetNode().Lobbies().AdmitByHand();
}

OnlineService::~OnlineService()
{
    LeavePlatformLobby();
}

// Own lobby

void OnlineService::PublishLobbyAttributes(const LobbyAdvert &advert)
{
    LeavePlatformLobby();
    mAdvert = advert;
    mRecord = new (std::nothrow) LobbyRecord(mPeers);
    if (mRecord)
    {
        mRecord->Create(true, advert.mCapacity);
    }
}

void OnlineService::UpdateLobbyAttributes(const LobbyAdvert &advert)
{
    mAdvert = advert;
    if (mOwnsLobby)
    {
        Publish();
    }
}

void OnlineService::Publish()
{
    OnlineLobbies &lobbies = mPeers.GetNode().Lobbies();
    const u64 lobby = GetCurrentLobbyId();
    LobbyAdvert advert = mAdvert;
    if (mIsServer && advert.mPrivateSlots == 0)
    {
        advert.mFreePublicSlots = std::max(advert.mFreePublicSlots, 1u); // searches must also find full servers
    }
    lobbies.SetLimit(lobby, advert.mCapacity);
    lobbies.SetPublic(lobby, advert.mFreePublicSlots > 0); // games of friends are by invitation only
    WriteLobbyAdvert(lobbies, lobby, advert);
}

/// A new owner publishes everything again, as the old owner's data are out of date.
void OnlineService::UpdateFrame()
{
    const bool ownsLobby = mRecord && mRecord->IsLocalLobbyOwner();
    if (ownsLobby && !mOwnsLobby)
    {
        OnlineNode &node = mPeers.GetNode();
        if (*node.Lobbies().GetText(GetCurrentLobbyId(), "Hidden") == '\0')
        {
            node.Lobbies().SetText(GetCurrentLobbyId(), "Hidden", "0");
        }
        // This machine may not have published anything yet.
        const LobbyContent *content = node.Lobbies().GetContent(GetCurrentLobbyId());
        mAdvert = mAdvert.mCapacity > 0 || !content ? mAdvert : ReadLobbyAdvert(*content);
        Publish();
        mRecord->SetLobbyHostData(node.GetName(), node.GetUser());
    }
    mOwnsLobby = ownsLobby;
}

bool OnlineService::IsLobbyReady() const
{
    return mRecord && mRecord->GetState() == LobbyRecord::State::Inside;
}

void OnlineService::LeavePlatformLobby()
{
    delete mRecord;
    mRecord = nullptr;
    mOwnsLobby = false;
    mIsServer = false;
    mAdvert = {};
}

void OnlineService::GiveLobbyTo(u64 user)
{
    if (mRecord && mRecord->IsLocalLobbyOwner() && user != mPeers.GetNode().GetUser())
    {
        mPeers.GetNode().Lobbies().SetOwner(GetCurrentLobbyId(), user);
    }
}

void OnlineService::SetLobbyJoinable(bool isJoinable)
{
    mPeers.GetNode().Lobbies().SetJoinable(GetCurrentLobbyId(), isJoinable && !mIsServer);
}

void OnlineService::PublishServer(u16 port)
{
    mIsServer = mPeers.GetNode().Lobbies().SetServerPort(GetCurrentLobbyId(), port);
}

void OnlineService::SetLobbyDescription(const char16_t *text)
{
    char narrow[LobbyText::kValueSize];
    NarrowText(narrow, text, sizeof narrow);
    mPeers.GetNode().Lobbies().SetText(GetCurrentLobbyId(), "Description", narrow);
}

void OnlineService::GetLobbyDescription(Span<char16_t> outText) const
{
    WidenText(outText.mData, mPeers.GetNode().Lobbies().GetText(GetCurrentLobbyId(), "Description"), outText.mCount);
    CopyForeignText(outText, outText.mData);
}

void OnlineService::BeginGame(bool mayBeJoined)
{
    mPeers.GetNode().Lobbies().SetText(GetCurrentLobbyId(), "Hidden", mayBeJoined ? "0" : "1");
}

void OnlineService::EndGame()
{
    BeginGame(true);
}

u64 OnlineService::GetCurrentLobbyId() const
{
    return mRecord ? mRecord->GetLobbyRecordLobbyId() : 0;
}

u64 OnlineService::GetLobbyOwner() const
{
    return mRecord ? mRecord->GetLobbyOwner() : 0;
}

// Searching

void OnlineService::StartLobbySearch(Span<const SearchFilter> filters)
{
    CancelLobbySearch();
    if (mPeers.GetNode().IsConnected())
    {
        LobbyFilter lobbyFilters[kMostSearchFilters + 2];
        const u32 count = BuildLobbySearchFilters(filters, lobbyFilters);
        mIsSearching = true;
        mFound.SetCallResult(mPeers.GetNode(), mPeers.GetNode().Lobbies().Search({lobbyFilters, count}));
    }
}

void OnlineService::CancelLobbySearch()
{
    mFound.CancelCallResult();
    mIsSearching = false;
    mResults.TruncateArray(0);
}

void OnlineService::OnFound(const LobbiesFoundEvent &event)
{
    const OnlineLobbies &lobbies = mPeers.GetNode().Lobbies();
    mIsSearching = false;
    for (u32 i = 0; i < event.mCount && mResults.GetCount() < kMostResults; ++i)
    {
        const LobbyContent *found = lobbies.GetFound(i);
        if (!found)
        {
            break;
        }
        PlayerSlot slot = {.mLobby = found->mLobby, .mHost = found->mSeats[0].mUser};
        slot.mAdvert = ReadLobbyAdvert(*found);
        const LobbyAdvert &advert = slot.mAdvert;
        if (slot.mLobby == GetCurrentLobbyId() || advert.mCapacity == 0 || advert.mCapacity > kMostLobbyMembers ||
            advert.mMembers > advert.mCapacity)
        {
            continue;
        }
        slot.mPing = mPeers.GetNode().GetPing(slot.mHost);
        WidenText(slot.mName, found->GetText("HostName"), u32(sizeof slot.mName / sizeof *slot.mName));
        WidenText(slot.mDescription, found->GetText("Description"), kLobbyNameSize);
        CopyForeignText(slot.mName, slot.mName);
        CopyForeignText(slot.mDescription, slot.mDescription);
        if (const SocketAddress server = lobbies.GetFoundServer(i); server.mPort != 0)
        {
            slot.mLobby = 0;
            slot.mAddress = {.mIPv4 = server.mAddress, .mUser = slot.mHost};
            slot.mPort = server.mPort;
        }
        (void)mResults.GrowAndAppend(slot);
    }
}

bool OnlineService::PollServerList()
{
    return !mIsSearching;
}

Span<PlayerSlot> OnlineService::GetResults()
{
    return mResults;
}

static DisconnectReason GetJoinError(LobbyEntry response)
{
    switch (response)
    {
    case LobbyEntry::Gone:
        return DisconnectReason::LobbyGone;
    case LobbyEntry::NotAllowed:
        return DisconnectReason::JoiningClosed;
    case LobbyEntry::Full:
        return DisconnectReason::ServerFull;
    default:
        return DisconnectReason::Unknown;
    }
}

PlatformJoin OnlineService::JoinPlatformLobby(const PlayerSlot &slot, NetAddress &outAddress, u16 &outPort,
                                              DisconnectReason &outError)
{
    outAddress = {};
    if (slot.mLobby == 0)
    {
        outAddress = slot.mAddress;
        outPort = slot.mPort != 0 ? slot.mPort : kLobbyLinkPort;
        return PlatformJoin::Ready;
    }
    if (!mRecord)
    {
        mRecord = new (std::nothrow) LobbyRecord(mPeers);
        if (mRecord)
        {
            mRecord->Join(slot.mLobby, slot.mHost);
            return PlatformJoin::UnderWay;
        }
    }
    if (!mRecord || mRecord->GetState() == LobbyRecord::State::Failed)
    {
        outError = GetJoinError(mRecord ? mRecord->GetResponse() : LobbyEntry::Failed);
        return PlatformJoin::Failed;
    }
    if (mRecord->GetState() != LobbyRecord::State::Inside)
    {
        return PlatformJoin::UnderWay;
    }
    outAddress.mUser = GetLobbyOwner();
    outPort = kLobbyLinkPort;
    return PlatformJoin::Ready;
}

// Players

void OnlineService::GetLocalPlayerName(char16_t *outName, u32 size) const
{
    WidenText(outName, mPeers.GetNode().GetName(), size);
}

void OnlineService::Invite(u64 user)
{
    mPeers.GetNode().Lobbies().Invite(GetCurrentLobbyId(), user);
}

void OnlineService::InviteToServer(const NetAddress &address, u16 port, u64 user)
{
    mPeers.GetNode().Lobbies().InviteToServer({address.mIPv4, port != 0 ? port : kLobbyLinkPort}, user);
}
}
