// Both ends of a lobby's links: the host admits players, keeps the member list and reports its changes to all others.
// The link tells who sent a message, whatever the message says.

#include "core/text/foreign_text.h"
#include "core/time/frame_timer.h"
#include "net/links/peer_links.h"
#include "net/links/socket_links.h"
#include "net/lobby/lobby.h"
#include "net/lobby/lobby_messages.h"
#include "net/lobby/quality_rating.h"
#include "net/server/ban_list.h"
#include "play/disconnect_reason.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <iterator>
#include <utility>

namespace Kovra
{
static constexpr u32 kDataInterval = 1000;  // milliseconds between updates of a member's data
static constexpr u32 kClockInterval = 5000; // milliseconds

/// Must not be called from a link's callback.
bool Lobby::ChooseLinks(bool areSockets)
{
    if (mLobbyLink && mHostLink && mHasSocketLinks == areSockets)
    {
        return true;
    }
    delete mLobbyLink;
    delete mHostLink;
    mHasSocketLinks = areSockets;
    if (areSockets)
    {
        const LineSettings &settings = mPeers->GetNode().GetSettings();
        const SocketServer server = {.mKey = settings.mKey,
                                     .mAddress = GetListeningAddress(settings.mThisMachineOnly),
                                     .mIsSameAsBefore = settings.mIsSameAsBefore,
                                     .mRemember = settings.mRemember};
        mLobbyLink = MakeSocketHostLink(*this, server);
        mHostLink = MakeSocketClientLink(*this, settings.mKey);
    }
    else
    {
        mLobbyLink = MakePeerHostLink(*mPeers, *this);
        mHostLink = MakePeerClientLink(*mPeers, *this);
    }
    return mLobbyLink && mHostLink;
}

// Host

bool Lobby::OpenLobbyLink()
{
    constexpr u16 kFurtherPorts = 9; // for more servers on one machine
    if (mLobbyLink->IsOpen())
    {
        return true;
    }
    u16 port = kLobbyLinkPort;
    while (!mLobbyLink->Open(port) && mHasSocketLinks && port < kLobbyLinkPort + kFurtherPorts)
    {
        ++port;
    }
    LoadBanList(port);
    return mLobbyLink->IsOpen();
}

template <class Message>
void Lobby::SendToMembers(LobbyMessage type, const Message &message)
{
    for (const LobbyMember *member : mMembers->GetMembers())
    {
        if (!member->mIsLocal && !member->mIsNew && member->mLinkId != 0)
        {
            mLobbyLink->SendTo(member->mLinkId, u16(type), GetMessageBytes(message));
        }
    }
}

u64 Lobby::GetHostUser() const
{
    return IsLobbyActive() ? mPeers->GetNode().GetUser() : mTarget.mAddress.mUser;
}

Span<const u8> Lobby::GetGreeting()
{
    return mIsLocked ? Span<const u8>(mPasswordLock.mPoint) : Span<const u8>();
}

LinkCode Lobby::CheckJoin(u32 peer, Span<const u8> data)
{
    const u64 user = mLobbyLink->GetPeerAddress(peer).mUser;
    if (!IsLobbyActive() || mState == LobbyState::Creating || user == 0)
    {
        return LinkCode::Failed;
    }
    if (IsBanned(user))
    {
        return LinkCode::Kicked;
    }
    JoinRequest request;
    ReconnectRequest reconnection;
    if (ReadLobbyMessage(data, reconnection))
    {
        return TakeBack(peer, user); // members stay, even if the last host pretended that a vote had kicked them
    }
    if (IsVotedOut(user))
    {
        return LinkCode::VotedOut;
    }
    return ReadLobbyMessage(data, request) ? AdmitMember(peer, user, request) : LinkCode::OtherVersion;
}

/// A program could try thousands of passwords a second, and each takes time to check. So after a wrong one, the next
/// from that address isn't looked at for a moment, whatever key it comes with: anybody can have any number of keys.
/// Friends who share an address hardly notice it, as their programs ask again after LinkCode::Failed.
LinkCode Lobby::CheckPasswordOf(u32 peer, u64 user, const PasswordProof &proof)
{
    if (!mIsLocked || std::ranges::find(mInvited, user) != std::end(mInvited))
    {
        return LinkCode::Accepted;
    }
    const u32 guesser = mLobbyLink->GetPeerAddress(peer).mIPv4;
    const u32 now = gFrameTimer.mMilliseconds;
    const u64 names[] = {mPeers->GetNode().GetUser(), user};
    constexpr PasswordProof kNone; // of players who haven't been asked for a password yet
    if (memcmp(&proof, &kNone, sizeof proof) == 0)
    {
        return LinkCode::WrongPassword;
    }
    if (!mWrongPasswords.IsFree(guesser, now))
    {
        return LinkCode::Failed;
    }
    if (CheckPassword(mPasswordLock, GetMessageBytes(names), proof))
    {
        return LinkCode::Accepted;
    }
    mWrongPasswords.Count(guesser, now);
    return LinkCode::WrongPassword;
}

void Lobby::NoteInvited(u64 user)
{
    u64 *place = std::find(std::begin(mInvited), std::end(mInvited) - 1, user); // else replaces the oldest
    std::copy_backward(mInvited, place, place + 1);
    mInvited[0] = user;
    mIsInvitedChanged = true;
}

LinkCode Lobby::AdmitMember(u32 peer, u64 user, const JoinRequest &request)
{
    if (IsMigrating(mState) || (GetPhase() != LobbyPhase::Lobby && (!mAllowsJoining || mIsJoiningClosed || IsRanked())))
    {
        return LinkCode::GameIsClosed;
    }
    if (const LinkCode code = CheckPasswordOf(peer, user, request.mPassword); code != LinkCode::Accepted)
    {
        return code;
    }
    const LobbyMember *former = mMembers->FindLobbyMemberByUser(user);
    if (!former && mMembers->GetFreePlaces() == 0)
    {
        return LinkCode::Full;
    }
    if (!mJoins.Take(mLobbyLink->GetPeerAddress(peer).mIPv4, gFrameTimer.mMilliseconds))
    {
        return LinkCode::MustWait;
    }
    // He reconnected before the loss of his old link was noticed. That one ends by itself; closing it would close the
    // new one.
    if (former)
    {
        OnPeerClosed(former->mLinkId, LinkCode::TimedOut);
    }
    LobbyMemberRecord record;
    record.mUser = user;
    record.mTeam = mMembers->ChooseTeamForJoin();
    record.mLinkId = peer;
    memcpy(record.mName, request.mName, sizeof record.mName);
    record.mData = request.mData;
    record.mVoiceChannels = request.mChannels.mVoice;
    record.mTextChannels = request.mChannels.mText;
    record.mHasMicrophone = request.mHasMicrophone != 0;
    record.mHostPreference = request.mHostPreference;
    if (record.mTeam == kNoLobbyTeam || !mMembers->AddLobbyMember(record))
    {
        return LinkCode::Full;
    }
    mPeers->GetNode().Lobbies().Admit(mService->GetCurrentLobbyId(), user);
    return LinkCode::Accepted;
}

void Lobby::SendClock()
{
    mLastClockTime = gFrameTimer.mMilliseconds;
    SendToMembers(LobbyMessage::Clock, gFrameTimer.mGameClock);
}

void Lobby::SendLobbyBlock()
{
    mMembers->mIsBlockChanged = false;
    mMembers->mAreAttributesChanged = true;
    SendToMembers(LobbyMessage::Lobby, mMembers->mBlock);
}

/// Sends the name to one member, or to all if peer is 0.
void Lobby::SendServerName(u32 peer)
{
    if (IsServer())
    {
        char16_t name[kLobbyNameSize] = {};
        GetLobbyName(name);
        peer != 0 ? (void)mLobbyLink->SendTo(peer, u16(LobbyMessage::ServerName), GetMessageBytes(name))
                  : SendToMembers(LobbyMessage::ServerName, name);
    }
}

void Lobby::OnPeerConnected(u32 peer)
{
    SendServerName(peer);
    mLobbyLink->SendTo(peer, u16(LobbyMessage::Clock), GetMessageBytes(gFrameTimer.mGameClock));
    if (mIsLocked && !IsServer()) // no member ever takes over from a server
    {
        mLobbyLink->SendTo(peer, u16(LobbyMessage::Password), GetMessageBytes(mPasswordLock));
        mLobbyLink->SendTo(peer, u16(LobbyMessage::Invited), GetMessageBytes(mInvited));
    }
}

void Lobby::OnPeerClosed(u32 peer, LinkCode code)
{
    LobbyMember *member = IsLobbyActive() && !mIsHandingOver ? mMembers->FindLobbyMemberByLinkId(peer) : nullptr;
    if (member)
    {
        member->mLeaveCode = u16(code);
        mMembers->RemoveLobbyMember(*member);
        SendToMembers(LobbyMessage::MemberLeft, peer);
        BalanceTeams();
    }
}

void Lobby::PutOut(LobbyMember &member, LinkCode code)
{
    const u32 peer = member.mLinkId;
    OnPeerClosed(peer, code); // don't let the others wait for his answer
    mLobbyLink->ClosePeer(peer, code);
}

/// Players never have to change teams during a match.
void Lobby::BalanceTeams()
{
    if (IsLobbyActive() && mState == LobbyState::PreGame)
    {
        mMembers->BalanceTeams();
    }
}

void Lobby::OnPeerMessage(u32 peer, u16 type, Span<const u8> data)
{
    LobbyMember *member = IsLobbyActive() ? mMembers->FindLobbyMemberByLinkId(peer) : nullptr;
    if (!member)
    {
        return;
    }
    MemberDataMessage choice;
    u64 invited;
    const bool isForObserver = type == u16(LobbyMessage::Chat) || type >= u16(LobbyMessage::FirstFree) ||
                               IsRemoteConsoleMessage(LobbyMessage(type));
    if (isForObserver && mObserver)
    {
        mObserver->OnLobbyMessage(LobbyMessage(type), data, member);
    }
    else if (type == u16(LobbyMessage::Invited) && ReadLobbyMessage(data, invited))
    {
        NoteInvited(invited);
    }
    else if (type == u16(LobbyMessage::MemberData) && ReadLobbyMessage(data, choice))
    {
        member->mIsReady = choice.mIsReady != 0;
        member->mIsInGame = choice.mIsInGame != 0;
        member->mIsServerReady = choice.mIsServerReady != 0;
        member->mData = choice.mData;
        member->mVoiceChannels = choice.mChannels.mVoice;
        member->mTextChannels = choice.mChannels.mText;
        member->mMutedBy = choice.mChannels.mMutedBy;
        member->mHasMicrophone = choice.mHasMicrophone != 0;
        member->mHostPreference = choice.mHostPreference;
        member->mIsChanged = true;
        if (mState == LobbyState::PreGame)
        {
            mMembers->LetIntoTeam(*member, choice.mWantedTeam);
        }
    }
}

static MemberUpdateMessage BuildMemberUpdate(const LobbyMember &member)
{
    MemberUpdateMessage update;
    update.mId = member.mId;
    update.mIsLoaded = member.mIsLoaded;
    update.mIsReady = member.mIsReady;
    update.mIsInGame = member.mIsInGame;
    update.mIsServerReady = member.mIsServerReady;
    update.mTeam = member.mTeam;
    update.mData = member.mData;
    memcpy(update.mScore, member.mScore, sizeof update.mScore);
    update.mChannels = {member.mVoiceChannels, member.mTextChannels, 0, member.mMutedBy};
    update.mHasMicrophone = member.mHasMicrophone;
    update.mLinkId = member.mLinkId;
    update.mHostPreference = member.mHostPreference;
    update.mFurtherPlayers = member.mFurtherPlayers;
    update.mPlayers = member.mPlayers;
    return update;
}

/// Sends new members to all others, then the whole list and the lobby's data to the new ones. With that they have
/// joined.
void Lobby::WelcomeNewMembers()
{
    for (const LobbyMember *newcomer : mMembers->GetMembers())
    {
        if (newcomer->mIsNew && !newcomer->mIsLocal)
        {
            SendToMembers(LobbyMessage::Member, static_cast<const LobbyMemberRecord &>(*newcomer));
        }
    }
    for (LobbyMember *newcomer : mMembers->GetMembers())
    {
        for (const LobbyMember *member : mMembers->GetMembers())
        {
            if (newcomer->mIsNew && !newcomer->mIsLocal)
            {
                mLobbyLink->SendTo(newcomer->mLinkId,
                                   u16(LobbyMessage::Member),
                                   GetMessageBytes(static_cast<const LobbyMemberRecord &>(*member)));
            }
        }
        if (newcomer->mIsNew && !newcomer->mIsLocal)
        {
            mLobbyLink->SendTo(newcomer->mLinkId, u16(LobbyMessage::Lobby), GetMessageBytes(mMembers->mBlock));
        }
    }
    for (LobbyMember *member : mMembers->GetMembers())
    {
        member->mIsNew = false;
    }
}

void Lobby::HostBroadcastStep()
{
    if (!mMembers || IsMigrating(mState) || mState == LobbyState::Terminating)
    {
        return;
    }
    SendLocalMemberData();
    if (!mMembers->mIsHosting)
    {
        return;
    }
    for (LobbyMember *member : mMembers->GetMembers())
    {
        if (member->mIsChanged && !member->mIsNew)
        {
            SendToMembers(LobbyMessage::MemberUpdate, BuildMemberUpdate(*member));
        }
        member->mIsChanged = false;
    }
    if (mMembers->mIsBlockChanged)
    {
        SendLobbyBlock();
    }
    WelcomeNewMembers();
    if (std::exchange(mIsInvitedChanged, false) && mIsLocked && !IsServer())
    {
        SendToMembers(LobbyMessage::Invited, mInvited);
    }
    if (mState == LobbyState::PreGame && gFrameTimer.mMilliseconds - mLastClockTime >= kClockInterval)
    {
        SendClock();
    }
}

bool Lobby::SendLobbyMessage(LobbyMessage type, Span<const u8> data)
{
    const bool isOwn = type < LobbyMessage::Chat && !IsRemoteConsoleMessage(type);
    if (!mMembers || isOwn || (type > LobbyMessage::LastFree && !IsVoteMessage(type)))
    {
        return false;
    }
    return mMembers->mIsHosting ? mLobbyLink && mLobbyLink->SendToAll(u16(type), data)
                                : mHostLink && mHostLink->Send(u16(type), data);
}

bool Lobby::SendToMember(const LobbyMember &member, LobbyMessage type, Span<const u8> data)
{
    return IsLobbyActive() && mLobbyLink->SendTo(member.mLinkId, u16(type), data);
}

// Guests

void Lobby::ConnectToHost(const NetAddress &address, u16 port)
{
    JoinRequest request;
    request.mUser = mPeers->GetNode().GetUser();
    mService->GetLocalPlayerName(request.mName, std::size(request.mName));
    request.mHostPreference = GetQualityLevel();
    request.mQuality = mTarget.mPing;
    request.mData = mMemberData;
    request.mHasMicrophone = mHasMicrophone;
    mHostLink->Connect(address, port, GetMessageBytes(request));
}

/// Proves the password to the host without revealing it: anybody may have opened a lobby of that name, or use that
/// address.
void Lobby::OnGreeted(u64 host, Span<const u8> greeting, Span<u8> wish)
{
    mTarget.mAddress.mUser = host;
    u8 lock[PasswordLock::kSize];
    const u64 names[] = {host, mPeers->GetNode().GetUser()};
    PasswordProof proof;
    if (HasPassword() && greeting.mCount == sizeof lock && wish.mCount == sizeof(JoinRequest))
    {
        memcpy(lock, greeting.mData, sizeof lock);
        if (ProvePassword(GetPasswordBytes(), lock, GetMessageBytes(names), proof))
        {
            memcpy(wish.mData + offsetof(JoinRequest, mPassword), &proof, sizeof proof);
        }
    }
}

void Lobby::SendLocalMemberData()
{
    const u32 now = gFrameTimer.mMilliseconds;
    if (!mIsDataChanged || mMembers->mIsHosting || !mHasLobbyBlock || now - mLastDataTime < kDataInterval)
    {
        return;
    }
    mIsDataChanged = false;
    mLastDataTime = now;
    MemberDataMessage choice;
    choice.mIsReady = mIsReady;
    choice.mIsInGame = mIsInGame;
    choice.mIsServerReady = mState == LobbyState::PreparingServer;
    choice.mWantedTeam = std::exchange(mWantedTeam, kNoLobbyTeam);
    choice.mData = mMemberData;
    choice.mHasMicrophone = mHasMicrophone;
    choice.mHostPreference = GetQualityLevel();
    mHostLink->Send(u16(LobbyMessage::MemberData), GetMessageBytes(choice));
}

void Lobby::OnLinkMessage(u16 type, Span<const u8> data)
{
    if (!mMembers || mMembers->mIsHosting)
    {
        return;
    }
    LobbyBlock block;
    LobbyMemberRecord record;
    MemberUpdateMessage update;
    PasswordLock lock;
    char16_t name[kLobbyNameSize];
    u32 linkId;
    f32 clock;
    switch (LobbyMessage(type))
    {
    case LobbyMessage::Lobby:
        if (ReadLobbyMessage(data, block))
        {
            ApplyLobbyBlock(block);
        }
        break;
    case LobbyMessage::Member:
        if (ReadLobbyMessage(data, record))
        {
            ApplyMemberRecord(record);
        }
        break;
    case LobbyMessage::MemberUpdate:
        if (ReadLobbyMessage(data, update))
        {
            ApplyMemberUpdate(update);
        }
        break;
    case LobbyMessage::MemberLeft:
        if (LobbyMember *member = ReadLobbyMessage(data, linkId) ? mMembers->FindLobbyMemberByLinkId(linkId) : nullptr;
            member && !member->mIsLocal)
        {
            mMembers->RemoveLobbyMember(*member);
        }
        break;
    case LobbyMessage::Password:
        if (ReadLobbyMessage(data, lock))
        {
            mPasswordLock = lock;
            mIsLocked = true;
            mMembers->mAreAttributesChanged = true;
        }
        break;
    case LobbyMessage::Invited:
        (void)ReadLobbyMessage(data, mInvited);
        break;
    case LobbyMessage::ServerName:
        if (ReadLobbyMessage(data, name))
        {
            name[kLobbyNameSize - 1] = 0;
            CopyForeignText(mTarget.mDescription, name);
        }
        break;
    case LobbyMessage::Clock:
        if (ReadLobbyMessage(data, clock) && clock >= 0)
        {
            constexpr f32 kJump = 10; // seconds: the host's clock was reset for a game that then failed
            SyncGameClock(clock, !mHasLobbyBlock || std::abs(clock - gFrameTimer.mGameClock) > kJump);
        }
        break;
    default:
        if (mObserver && (type >= u16(LobbyMessage::Chat) || IsRemoteConsoleMessage(LobbyMessage(type))))
        {
            mObserver->OnLobbyMessage(LobbyMessage(type), data, nullptr);
        }
        break;
    }
}

void Lobby::ApplyLobbyBlock(const LobbyBlock &block)
{
    if (block.mCapacity == 0 || block.mCapacity > kLobbyCapacity || block.mTeamCount > kMostLobbyTeams)
    {
        return;
    }
    mMembers->mBlock = block;
    mMembers->mAreAttributesChanged = true;
    mAllowsJoining = block.mSettings.mAllowsJoining != 0; // the host's choice, even if joining is closed for the moment
    const bool isRunning = block.mPhase >= LobbyPhase::PreparingGame && block.mPhase <= LobbyPhase::InGame;
    if (!mHasLobbyBlock && mState == LobbyState::Connecting && isRunning)
    {
        mSavedGameCounter = block.mGameCounter; // joins the running game
    }
    mHasLobbyBlock = true;
}

void Lobby::ApplyMemberRecord(const LobbyMemberRecord &record)
{
    LobbyMember *member = mMembers->FindLobbyMemberByUser(record.mUser);
    if (!member)
    {
        mMembers->AddLobbyMember(record);
        return;
    }
    mMembers->CopyMemberRecord(*member, record);
    if (member->mIsLocal)
    {
        member->mData = mMemberData;
        member->mIsReady = mIsReady;
    }
}

void Lobby::ApplyMemberUpdate(const MemberUpdateMessage &update)
{
    LobbyMember *member = mMembers->FindLobbyMemberByLinkId(update.mLinkId);
    if (!member)
    {
        return;
    }
    member->mId = update.mId;
    member->mIsLoaded = update.mIsLoaded;
    member->mIsServerReady = update.mIsServerReady;
    member->mVoiceChannels = update.mChannels.mVoice;
    member->mTextChannels = update.mChannels.mText;
    member->mMutedBy = update.mChannels.mMutedBy;
    member->mHasMicrophone = update.mHasMicrophone != 0;
    member->mHostPreference = update.mHostPreference;
    member->mFurtherPlayers = update.mFurtherPlayers;
    member->mPlayers = update.mPlayers;
    memcpy(member->mScore, update.mScore, sizeof member->mScore);
    mMembers->SetMemberTeam(*member, update.mTeam);
    if (!member->mIsLocal) // this machine knows its own state better than the host
    {
        member->mIsReady = update.mIsReady != 0;
        member->mIsInGame = update.mIsInGame != 0;
        member->mData = update.mData;
    }
}

static DisconnectReason GetLeaveReason(LinkCode code)
{
    switch (code)
    {
    case LinkCode::HostClosed:
        return DisconnectReason::ServerQuit;
    case LinkCode::Kicked:
        return DisconnectReason::ServerKick;
    case LinkCode::TimedOut:
        return DisconnectReason::Timeout;
    case LinkCode::Full:
        return DisconnectReason::ServerFull;
    case LinkCode::OtherVersion:
        return DisconnectReason::Version;
    case LinkCode::NotTrusted:
        return DisconnectReason::AuthDenied;
    case LinkCode::GameIsClosed:
        return DisconnectReason::JoiningClosed;
    case LinkCode::WrongPassword:
        return DisconnectReason::Password;
    case LinkCode::VotedOut:
        return DisconnectReason::Voted;
    case LinkCode::Replaced:
        return DisconnectReason::ProfileLoggedOut;
    default:
        return DisconnectReason::LinkFailed;
    }
}

void Lobby::OnLinkClosed(LinkCode code)
{
    mHasLobbyBlock = false;
    if (!mMembers || mMembers->mIsHosting || IsMigrating(mState) || mState == LobbyState::Terminating)
    {
        return;
    }
    const DisconnectReason reason = GetLeaveReason(code);
    const bool isUnwanted = code == LinkCode::Kicked || code == LinkCode::Full || code == LinkCode::GameIsClosed ||
                            code == LinkCode::WrongPassword || code == LinkCode::VotedOut ||
                            code == LinkCode::Replaced || code == LinkCode::OtherVersion;
    // Servers admit nobody while players read the result of a match, or load the next one. Any host lets players wait
    // if many others have just joined from their address.
    constexpr u32 kMostAttempts = 3, kMostAttemptsOfClosed = 60; // half a second apart
    const bool opensSoon = code == LinkCode::MustWait || (code == LinkCode::GameIsClosed && mHasSocketLinks);
    if ((!isUnwanted || opensSoon) && mState == LobbyState::Connecting &&
        ++mAttempts < (opensSoon ? kMostAttemptsOfClosed : kMostAttempts))
    {
        mService->LeavePlatformLobby(); // the old link was still closing, or the host has changed
        SetLobbyState(LobbyState::JoiningLobby);
    }
    else if (!isUnwanted && IsMigrationAllowed())
    {
        if (LobbyMember *host = mMembers->GetHostMember())
        {
            mMembers->RemoveLobbyMember(*host);
        }
        mMembers->mBlock.mHostLinkId = 0;
        SetLobbyState(LobbyState::MigratingAfterLoss);
    }
    else if (mError == DisconnectReason::None)
    {
        const bool isOver = IsRanked() && mState == LobbyState::PostGame; // everybody leaves after a ranked game
        LeaveLobby(isOver ? DisconnectReason::None : reason);
    }
}
}
