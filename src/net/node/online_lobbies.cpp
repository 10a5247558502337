#include "net/node/online_lobbies.h"

#include "core/containers/crowd.h"
#include "core/containers/remove_where.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "core/text/format.h"
#include "core/text/parse.h"
#include "net/node/online_node.h"
#include "platform/system/secure_random.h"

#include <algorithm>
#include <new>
#include <utility>

namespace Kovra
{
// Milliseconds
static constexpr u32 kSearchTime = 300;    // enough for eight questions and the last answer
static constexpr u32 kLongestSearch = 900; // finds lobbies on lines with a round trip of up to 800
static constexpr u32 kJoinTimeOut = 10000;
static constexpr u32 kAskInterval = 1000;

static constexpr u32 kMostFound = 512;
static constexpr u32 kMostOtherAddresses = 8;
static constexpr u32 kMostInvitations = 32;
static constexpr u32 kMostHeld = 8;
static constexpr u32 kMostApplicants = 24;
static constexpr u32 kApplicantTime = 15000; // milliseconds
/// Added to the version by a new owner, who may have missed the old owner's last updates.
static constexpr u32 kVersionsOfDead = 1000;

static constexpr LobbyEntry kAskOwner = LobbyEntry(100); // the asked member doesn't own the lobby

OnlineLobbies::~OnlineLobbies()
{
    for (HeldLobby *held : mHeld)
    {
        delete held;
    }
}

template <class... Values>
static void SendValues(OnlineNode &node, u64 user, SharedLobbyMessage message, const Values &...values)
{
    MemoryStream stream;
    WriteStreamU8(stream, u8(message));
    (WriteStreamBytes(stream, sizeof values, &values), ...);
    node.Lines().Send(user, LineMessage::Lobby, stream.GetData(), true);
}

static void SendState(OnlineNode &node, u64 user, const LobbyContent &content)
{
    MemoryStream stream;
    WriteStreamU8(stream, u8(SharedLobbyMessage::State));
    WriteLobbyContent(stream, content);
    node.Lines().Send(user, LineMessage::Lobby, stream.GetData(), true);
}

// Ownership

OnlineLobbies::HeldLobby *OnlineLobbies::FindHeld(u64 lobby) const
{
    for (HeldLobby *held : mHeld)
    {
        if (held->mContent.mLobby == lobby)
        {
            return held;
        }
    }
    return nullptr;
}

u64 OnlineLobbies::FindOwner(const LobbyContent &content) const
{
    for (const LobbySeat &seat : content.mSeats)
    {
        if (!seat.mHasGone)
        {
            return seat.mUser;
        }
    }
    return 0;
}

bool OnlineLobbies::IsOwner(const HeldLobby &held) const
{
    return FindOwner(held.mContent) == mNode.GetUser();
}

OnlineLobbies::HeldLobby *OnlineLobbies::FindOwned(u64 lobby) const
{
    HeldLobby *held = FindHeld(lobby);
    return held && IsOwner(*held) ? held : nullptr;
}

OnlineLobbies::HeldLobby *OnlineLobbies::Hold(LobbyContent &&content, u32 ownNumber)
{
    auto *held = mHeld.GetCount() < kMostHeld ? new (std::nothrow) HeldLobby : nullptr;
    if (!held || !mHeld.GrowAndAppend(held))
    {
        delete held;
        return nullptr;
    }
    held->mContent = std::move(content);
    held->mOwnNumber = ownNumber;
    held->mLastAsked = mNode.GetNow();
    return held;
}

void OnlineLobbies::Drop(HeldLobby *held)
{
    for (u32 i = 0; i < mHeld.GetCount(); ++i)
    {
        if (mHeld[i] == held)
        {
            mHeld.RemoveArrayElements(i);
            break;
        }
    }
    delete held;
}

CallId OnlineLobbies::Create(bool isPublic, u32 limit)
{
    const CallId call = mNode.MakeCall();
    LobbyContent content;
    content.mLobby = MakeSecureRandom<u64>() | 1;
    content.mVersion = 1;
    content.mLimit = limit < kMostLobbyMembers ? limit : kMostLobbyMembers;
    content.mIsPublic = isPublic;
    const u32 number = MakeSecureRandom<u32>();
    const u64 lobby = content.mLobby;
    const bool isMade =
        mNode.IsConnected() &&
        content.mSeats.GrowAndAppend({mNode.GetUser(), number, {mNode.GetKey(), mNode.Lines().GetOwnAddress()}}) &&
        Hold(std::move(content), number);
    mNode.Post(LobbyCreatedEvent{isMade ? lobby : 0}, call);
    return call;
}

// Joining and leaving

void OnlineLobbies::Ask(const Joining &joining)
{
    mNode.Lines().ForgetReplacement(joining.mAsked);
    SendValues(mNode, joining.mAsked, SharedLobbyMessage::Join, joining.mLobby, joining.mNumber);
}

u64 OnlineLobbies::FindSomebodyInside(const Joining &joining)
{
    const u64 lobby = joining.mLobby;
    for (const KnownBy &known : mKnownBy)
    {
        if (known.mLobby == lobby && known.mUser != joining.mLeaver && joining.mOwner == 0)
        {
            return known.mUser;
        }
    }
    for (const LobbyContent &found : mFound)
    {
        const u64 owner = found.mSeats[0].mUser;
        if (found.mLobby == lobby && owner != joining.mLeaver && (joining.mOwner == 0 || joining.mOwner == owner))
        {
            return mNode.Lines().Learn(found.mSeats[0].mContact, found.mOtherAddresses);
        }
    }
    for (const OnlinePerson &person : mNode.GetPeople())
    {
        if (person.mLobby == lobby && person.mUser != joining.mLeaver)
        {
            return mNode.Meet(person.mUser);
        }
    }
    return 0;
}

/// Looks for other members. The one who was asked may have left, while the lobby continues under others.
void OnlineLobbies::AskOthers(Joining &joining)
{
    if (joining.mAsked == 0 || joining.mLeaver != 0)
    {
        FinishJoining(joining.mLobby, LobbyEntry::Gone);
        return;
    }
    joining.mLeaver = std::exchange(joining.mAsked, 0u);
    joining.mOwner = 0;
    joining.mBegan = mNode.GetNow();
    mNode.AskAround(joining.mLobby);
}

/// Each call of AskOthers ends the condition, or removes attempts to join.
template <class Condition>
void OnlineLobbies::AskOthersWhere(const Condition &isLost)
{
    for (Joining *joining; (joining = std::ranges::find_if(mJoining, isLost)) != mJoining.end();)
    {
        AskOthers(*joining);
    }
}

CallId OnlineLobbies::Join(u64 lobby, u64 owner)
{
    Joining joining = {lobby, 0, mNode.MakeCall(), MakeSecureRandom<u32>(), mNode.GetNow()};
    joining.mOwner = owner;
    joining.mAsked = FindSomebodyInside(joining);
    if (FindHeld(lobby) || !mNode.IsConnected() || !mJoining.GrowAndAppend(joining))
    {
        mNode.Post(LobbyEnteredEvent{lobby, FindHeld(lobby) ? LobbyEntry::Entered : LobbyEntry::Gone}, joining.mCall);
    }
    else if (joining.mAsked != 0)
    {
        Ask(joining);
    }
    else
    {
        mNode.AskAround(lobby);
    }
    return joining.mCall;
}

void OnlineLobbies::FinishJoining(u64 lobby, LobbyEntry response)
{
    for (u32 i = 0; i < mJoining.GetCount(); ++i)
    {
        if (mJoining[i].mLobby == lobby)
        {
            mNode.Post(LobbyEnteredEvent{lobby, response}, mJoining[i].mCall);
            mJoining.RemoveArrayElements(i--);
        }
    }
}

void OnlineLobbies::Leave(u64 lobby)
{
    RemoveWhere(mJoining, // if he is admitted after all, he reports that he has left
                [lobby](const Joining &joining) { return joining.mLobby == lobby; });
    HeldLobby *held = FindHeld(lobby);
    if (!held)
    {
        return;
    }
    for (const LobbySeat &seat : held->mContent.mSeats)
    {
        if (seat.mUser != mNode.GetUser())
        {
            SendValues(mNode, seat.mUser, SharedLobbyMessage::Leave, lobby, held->mOwnNumber);
        }
    }
    Drop(held);
}

void OnlineLobbies::LeaveAll(bool tellsOthers)
{
    while (!mHeld.IsEmpty())
    {
        const u64 lobby = mHeld[0]->mContent.mLobby;
        if (tellsOthers)
        {
            Leave(lobby);
        }
        else
        {
            Drop(mHeld[0]);
        }
        mNode.Post(LobbyMemberChangedEvent{lobby, mNode.GetUser(), false});
    }
    while (!mJoining.IsEmpty())
    {
        FinishJoining(mJoining[0].mLobby, LobbyEntry::Gone);
    }
}

void OnlineLobbies::AnswerJoin(u64 sender, u64 lobby, u32 number)
{
    HeldLobby *held = FindHeld(lobby);
    if (!held)
    {
        SendValues(mNode, sender, SharedLobbyMessage::Refused, lobby, number, LobbyEntry::Gone, OnlineContact{});
        return;
    }
    LobbyContent &content = held->mContent;
    if (!IsOwner(*held))
    {
        const LobbySeat *owner = content.FindSeat(FindOwner(content));
        SendValues(mNode,
                   sender,
                   SharedLobbyMessage::Refused,
                   lobby,
                   number,
                   kAskOwner,
                   owner ? owner->mContact : OnlineContact{});
        return;
    }
    if (LobbySeat *seat = content.FindSeat(sender))
    {
        if (seat->mNumber == number)
        {
            return;
        }
        MarkGone(*held, *seat); // he has restarted
    }
    const LobbyEntry response = !content.mIsJoinable ? LobbyEntry::NotAllowed
                                : content.IsFull()   ? LobbyEntry::Full
                                                     : LobbyEntry::Entered;
    if (response != LobbyEntry::Entered)
    {
        SendValues(mNode, sender, SharedLobbyMessage::Refused, lobby, number, response, OnlineContact{});
        return;
    }
    const LobbySeat seat = {sender, number, mNode.Lines().FindContact(sender)};
    if (mAdmitsByHand)
    {
        AddApplicant(*held, seat);
    }
    else if (content.mSeats.GrowAndAppend(seat))
    {
        mNode.Post(LobbyMemberChangedEvent{lobby, sender, true});
        Tell(*held);
    }
}

/// If there are too many applicants, drops the oldest, preferably one from the same address, as one person can have any
/// number of keys.
void OnlineLobbies::AddApplicant(HeldLobby &held, const LobbySeat &seat)
{
    DynamicArray<Applicant> &all = held.mApplicants;
    DropApplicantOf(held, seat.mUser); // he has restarted
    if (all.GetCount() >= kMostApplicants)
    {
        const u32 address = seat.mContact.mAddress.mAddress;
        u32 dropped = 0;
        while (dropped < all.GetCount() && all[dropped].mSeat.mContact.mAddress.mAddress != address)
        {
            ++dropped;
        }
        DropApplicant(held, dropped < all.GetCount() ? dropped : 0);
    }
    if (all.GrowAndAppend({seat, mNode.GetNow()}))
    {
        mNode.Post(LobbyMemberChangedEvent{held.mContent.mLobby, seat.mUser, true});
        TellApplicant(held, all[all.GetCount() - 1]);
    }
}

void OnlineLobbies::DropApplicant(HeldLobby &held, u32 index)
{
    mNode.Post(LobbyMemberChangedEvent{held.mContent.mLobby, held.mApplicants[index].mSeat.mUser, false});
    held.mApplicants.RemoveArrayElements(index);
}

void OnlineLobbies::DropApplicantOf(HeldLobby &held, u64 user)
{
    for (u32 i = 0; i < held.mApplicants.GetCount(); ++i)
    {
        if (held.mApplicants[i].mSeat.mUser == user)
        {
            DropApplicant(held, i--);
        }
    }
}

bool OnlineLobbies::Admit(u64 lobby, u64 user)
{
    HeldLobby *held = FindOwned(lobby);
    for (u32 i = 0; held && i < held->mApplicants.GetCount(); ++i)
    {
        const LobbySeat seat = held->mApplicants[i].mSeat;
        if (seat.mUser == user && held->mContent.mSeats.GrowAndAppend(seat))
        {
            held->mApplicants.RemoveArrayElements(i);
            mNode.Post(LobbyMemberChangedEvent{lobby, user, true});
            Tell(*held);
            return true;
        }
    }
    return false;
}

bool OnlineLobbies::Remove(u64 lobby, u64 user)
{
    HeldLobby *held = FindOwned(lobby);
    LobbySeat *seat = held ? held->mContent.FindSeat(user) : nullptr;
    if (!seat || user == mNode.GetUser())
    {
        return false;
    }
    MarkGone(*held, *seat);
    return true;
}

void OnlineLobbies::OnRefused(u64 sender, u64 lobby, u32 number, LobbyEntry response, OnlineContact owner)
{
    if (owner.mAddress.mAddress == kThisMachine) // the sender's own machine
    {
        owner.mAddress.mAddress = mNode.Lines().FindContact(sender).mAddress.mAddress;
    }
    for (Joining &joining : mJoining)
    {
        if (joining.mLobby != lobby || joining.mNumber != number || joining.mAsked != sender)
        {
            continue;
        }
        if (response == kAskOwner)
        {
            const u64 user = mNode.Lines().Learn(owner);
            if (user != 0 && user != mNode.GetUser())
            {
                joining.mAsked = user;
                Ask(joining);
                return;
            }
            response = LobbyEntry::Gone;
        }
        if (response == LobbyEntry::Gone)
        {
            AskOthers(joining);
            return;
        }
        FinishJoining(lobby, response == LobbyEntry::Entered ? LobbyEntry::Failed : response);
        return;
    }
}

/// On the owner's machine this frees the seat at once. Other members wait for the owner's update, but no longer count
/// him.
void OnlineLobbies::MarkGone(HeldLobby &held, LobbySeat &seat)
{
    if (seat.mHasGone)
    {
        return;
    }
    seat.mHasGone = true;
    mNode.Post(LobbyMemberChangedEvent{held.mContent.mLobby, seat.mUser, false});
    if (IsOwner(held))
    {
        TakeOver(held);
        return;
    }
    ApplyKept(held);
}

/// Removes members who have gone. Called by the lobby's owner, whether new or not.
void OnlineLobbies::TakeOver(HeldLobby &held)
{
    DynamicArray<LobbySeat> &seats = held.mContent.mSeats;
    const bool takesOver = seats[0].mUser != mNode.GetUser();
    RemoveWhere(seats, [](const LobbySeat &seat) { return seat.mHasGone; });
    held.mContent.mVersion += takesOver ? kVersionsOfDead : 0;
    held.mKept.ClearBuffer();
    held.mHasChanged = true;
}

void OnlineLobbies::ForgetInvitationsOf(u64 user)
{
    RemoveWhere(mKnownBy, [user](const KnownBy &known) { return known.mUser == user; });
}

void OnlineLobbies::OnLineLost(u64 user)
{
    for (u32 i = 0; i < mHeld.GetCount(); ++i)
    {
        if (LobbySeat *seat = mHeld[i]->mContent.FindSeat(user))
        {
            seat->mIsLost |= !seat->mHasGone;
            MarkGone(*mHeld[i], *seat);
        }
        DropApplicantOf(*mHeld[i], user);
    }
    ForgetInvitationsOf(user);
    AskOthersWhere([user](const Joining &joining) { return joining.mAsked == user; });
}

// Updates from the owner

void OnlineLobbies::Tell(HeldLobby &held)
{
    held.mHasChanged = false;
    ++held.mContent.mVersion;
    for (const LobbySeat &seat : held.mContent.mSeats)
    {
        if (seat.mUser != mNode.GetUser())
        {
            SendState(mNode, seat.mUser, held.mContent);
        }
    }
    for (const Applicant &applicant : held.mApplicants)
    {
        TellApplicant(held, applicant);
    }
}

/// Sends the lobby's state with the applicant himself among the members.
void OnlineLobbies::TellApplicant(HeldLobby &held, const Applicant &applicant)
{
    DynamicArray<LobbySeat> &seats = held.mContent.mSeats;
    if (seats.GrowAndAppend(applicant.mSeat))
    {
        SendState(mNode, applicant.mSeat.mUser, held.mContent);
        seats.RemoveArrayElements(seats.GetCount() - 1);
    }
}

void OnlineLobbies::MeetMembers(const HeldLobby &held)
{
    for (const LobbySeat &seat : held.mContent.mSeats)
    {
        if (seat.mUser != mNode.GetUser() && !seat.mHasGone && mNode.Lines().Learn(seat.mContact) == seat.mUser)
        {
            mNode.Lines().Call(seat.mUser);
        }
    }
}

void OnlineLobbies::Apply(HeldLobby &held, LobbyContent &&content)
{
    const u64 lobby = content.mLobby;
    held.mAsked = 0;
    LobbyContent old = std::move(held.mContent);
    held.mContent = std::move(content);
    for (const LobbySeat &before : old.mSeats)
    {
        const LobbySeat *now = held.mContent.FindSeat(before.mUser);
        if (!before.mHasGone && (!now || now->mNumber != before.mNumber))
        {
            mNode.Post(LobbyMemberChangedEvent{lobby, before.mUser, false});
        }
    }
    for (LobbySeat &now : held.mContent.mSeats)
    {
        const LobbySeat *before = old.FindSeat(now.mUser);
        const bool isSame = before && before->mNumber == now.mNumber;
        now.mHasGone = isSame && before->mHasGone && !mNode.Lines().HasLine(now.mUser);
        if (!isSame || (before->mHasGone && !now.mHasGone))
        {
            mNode.Post(LobbyMemberChangedEvent{lobby, now.mUser, true});
        }
    }
    mNode.Post(LobbyDataChangedEvent{lobby, lobby, true});
    MeetMembers(held);
    if (IsOwner(held) && held.mContent.mSeats[0].mUser != mNode.GetUser())
    {
        TakeOver(held); // its sender has gone since
    }
}

/// Applies a stored state if its sender now counts as the owner.
void OnlineLobbies::ApplyKept(HeldLobby &held)
{
    for (u32 i = 0; i < held.mKept.GetCount(); ++i)
    {
        if (held.mKept[i].mSender == FindOwner(held.mContent))
        {
            KeptState kept = std::move(held.mKept[i]);
            held.mKept.RemoveArrayElements(i);
            OnState(kept.mSender, std::move(kept.mContent));
            return;
        }
    }
}

void OnlineLobbies::OnState(u64 sender, LobbyContent &&content)
{
    const u64 lobby = content.mLobby;
    const LobbySeat *own = content.FindSeat(mNode.GetUser());
    HeldLobby *held = FindHeld(lobby);
    if (!held)
    {
        for (const Joining &joining : mJoining)
        {
            if (own && joining.mLobby == lobby && joining.mNumber == own->mNumber && joining.mAsked == sender)
            {
                held = Hold(std::move(content), joining.mNumber);
                if (held)
                {
                    MeetMembers(*held);
                }
                FinishJoining(lobby, held ? LobbyEntry::Entered : LobbyEntry::Failed);
                return;
            }
        }
        if (own && mQuestions.Take(sender, mNode.GetNow()))
        {
            SendValues(mNode, sender, SharedLobbyMessage::Leave, lobby, own->mNumber);
        }
        return;
    }
    if (sender != FindOwner(held->mContent))
    {
        if (!held->mContent.FindSeat(sender))
        {
            SendValues(mNode, sender, SharedLobbyMessage::Out, lobby);
            return;
        }
        RemoveWhere(held->mKept, [sender](const KeptState &kept) { return kept.mSender == sender; });
        (void)held->mKept.GrowAndAppend({sender, std::move(content)});
        return;
    }
    if (!own || own->mNumber != held->mOwnNumber)
    {
        Drop(held);
        mNode.Post(LobbyMemberChangedEvent{lobby, mNode.GetUser(), false});
        return;
    }
    if (i32(content.mVersion - held->mContent.mVersion) > 0)
    {
        Apply(*held, std::move(content));
        ApplyKept(*held);
    }
}

/// Any member can send this. As the answer to a question it means that this machine isn't in the lobby any more. To the
/// owner it only means that the sender has left.
void OnlineLobbies::OnOut(HeldLobby &held, u64 sender)
{
    if (IsOwner(held))
    {
        MarkGone(held, *held.mContent.FindSeat(sender));
    }
    else if (sender == held.mAsked)
    {
        const u64 lobby = held.mContent.mLobby;
        Drop(&held);
        mNode.Post(LobbyMemberChangedEvent{lobby, mNode.GetUser(), false});
    }
}

void OnlineLobbies::OnMessage(u64 sender, Span<const u8> data)
{
    MemoryStream stream(data);
    const auto message = SharedLobbyMessage(ReadStreamU8(stream));
    if (message == SharedLobbyMessage::State)
    {
        LobbyContent content;
        if (ReadLobbyContent(stream, mNode.Lines().FindContact(sender).mAddress, content))
        {
            OnState(sender, std::move(content));
        }
        return;
    }
    if (message == SharedLobbyMessage::InviteToServer)
    {
        SocketAddress server = {.mAddress = ReadStreamU32(stream)};
        server.mPort = ReadStreamValue<u16>(stream);
        if (server.mAddress == kThisMachine) // the inviter's own machine
        {
            server.mAddress = mNode.Lines().FindContact(sender).mAddress.mAddress;
        }
        if (!stream.HasFailed() && server.mPort != 0)
        {
            mNode.Post(InvitedEvent{sender, 0, server});
        }
        return;
    }
    const u64 lobby = ReadStreamValue<u64>(stream);
    const u32 number =
        message == SharedLobbyMessage::Invite || message == SharedLobbyMessage::Out ? 0 : ReadStreamU32(stream);
    const bool isQuestion = message == SharedLobbyMessage::Join || message == SharedLobbyMessage::Ask;
    if (stream.HasFailed() || (isQuestion && !mQuestions.Take(sender, mNode.GetNow())))
    {
        return;
    }
    HeldLobby *held = FindHeld(lobby);
    LobbySeat *seat = held ? held->mContent.FindSeat(sender) : nullptr;
    switch (message)
    {
    case SharedLobbyMessage::Join:
        AnswerJoin(sender, lobby, number);
        break;
    case SharedLobbyMessage::Refused:
    {
        const auto response = ReadStreamValue<LobbyEntry>(stream);
        OnRefused(sender, lobby, number, response, ReadStreamValue<OnlineContact>(stream));
        break;
    }
    case SharedLobbyMessage::Leave:
        if (seat && seat->mNumber == number)
        {
            MarkGone(*held, *seat);
        }
        else if (held)
        {
            DropApplicantOf(*held, sender);
        }
        break;
    case SharedLobbyMessage::Invite:
        ForgetInvitationsOf(sender);
        if (mKnownBy.GetCount() >= kMostInvitations)
        {
            mKnownBy.RemoveArrayElements(0);
        }
        (void)mKnownBy.GrowAndAppend({lobby, sender});
        mNode.Post(InvitedEvent{sender, lobby, {}});
        break;
    case SharedLobbyMessage::Ask:
        if (!seat || seat->mNumber != number)
        {
            SendValues(mNode, sender, SharedLobbyMessage::Out, lobby);
        }
        else if (IsOwner(*held))
        {
            SendState(mNode, sender, held->mContent);
        }
        break;
    case SharedLobbyMessage::Out:
        if (seat)
        {
            OnOut(*held, sender);
        }
        break;
    default:
        break;
    }
}

void OnlineLobbies::Update()
{
    const u32 now = mNode.GetNow();
    for (HeldLobby *held : mHeld)
    {
        if (IsOwner(*held))
        {
            if (held->mHasChanged)
            {
                Tell(*held);
                mNode.Post(LobbyDataChangedEvent{held->mContent.mLobby, held->mContent.mLobby, true});
            }
            while (!held->mApplicants.IsEmpty() && now - held->mApplicants[0].mSince >= kApplicantTime)
            {
                DropApplicant(*held, 0);
            }
            continue;
        }
        for (LobbySeat &seat : held->mContent.mSeats)
        {
            if (!seat.mHasGone || !seat.mIsLost)
            {
                continue;
            }
            if (mNode.Lines().HasLine(seat.mUser))
            {
                seat.mHasGone = seat.mIsLost = false;
                mNode.Post(LobbyMemberChangedEvent{held->mContent.mLobby, seat.mUser, true});
            }
            else
            {
                mNode.Lines().Call(seat.mUser);
            }
        }
        // The owner has gone, and the next one hasn't sent anything yet: perhaps this machine itself was removed.
        if (held->mContent.mSeats[0].mHasGone && now - held->mLastAsked >= kAskInterval)
        {
            held->mLastAsked = now;
            held->mAsked = FindOwner(held->mContent);
            SendValues(mNode, held->mAsked, SharedLobbyMessage::Ask, held->mContent.mLobby, held->mOwnNumber);
        }
    }
    for (Joining &joining : mJoining)
    {
        if (joining.mAsked == 0)
        {
            joining.mAsked = FindSomebodyInside(joining);
            if (joining.mAsked != 0)
            {
                Ask(joining);
            }
            else if (!joining.mHasAskedAgain && now - joining.mBegan >= 2 * kSearchTime)
            {
                joining.mHasAskedAgain = true; // all questions may have been lost
                mNode.AskAround(joining.mLobby);
            }
        }
    }
    AskOthersWhere([now](const Joining &joining)
                   { return now - joining.mBegan >= (joining.mAsked == 0 ? 4 * kSearchTime : kJoinTimeOut); });
    if (mSearch && i32(now - mSearchEnd) >= 0)
    {
        FinishSearch();
    }
}

// Members and texts

u64 OnlineLobbies::GetOwner(u64 lobby) const
{
    const HeldLobby *held = FindHeld(lobby);
    return held ? FindOwner(held->mContent) : 0;
}

u32 OnlineLobbies::CountMembers(u64 lobby) const
{
    u32 count = 0;
    while (GetMember(lobby, count) != 0)
    {
        ++count;
    }
    return count;
}

u64 OnlineLobbies::GetMember(u64 lobby, u32 index) const
{
    const HeldLobby *held = FindHeld(lobby);
    for (u32 i = 0; held && i < held->mContent.mSeats.GetCount(); ++i)
    {
        const LobbySeat &seat = held->mContent.mSeats[i];
        if (!seat.mHasGone && index-- == 0)
        {
            return seat.mUser;
        }
    }
    return 0;
}

bool OnlineLobbies::IsMember(u64 lobby, u64 user) const
{
    const HeldLobby *held = FindHeld(lobby);
    const LobbySeat *seat = held ? held->mContent.FindSeat(user) : nullptr;
    return seat && !seat->mHasGone;
}

bool OnlineLobbies::IsFellow(u64 user) const
{
    for (const HeldLobby *held : mHeld)
    {
        const auto isHis = [user](const Applicant &applicant) { return applicant.mSeat.mUser == user; };
        if (held->mContent.FindSeat(user) || std::ranges::any_of(held->mApplicants, isHis))
        {
            return true;
        }
    }
    return false;
}

bool OnlineLobbies::SetOwner(u64 lobby, u64 user)
{
    HeldLobby *held = FindOwned(lobby);
    const LobbySeat *seat = held ? held->mContent.FindSeat(user) : nullptr;
    if (!seat || user == mNode.GetUser())
    {
        return false;
    }
    DynamicArray<LobbySeat> &seats = held->mContent.mSeats;
    const LobbySeat moved = *seat;
    seats.RemoveArrayElements(u32(seat - seats.GetData()));
    seats.InsertArrayElement(0, moved);
    Tell(*held); // the last update from this owner
    while (!held->mApplicants.IsEmpty())
    {
        DropApplicant(*held, 0); // they will ask the new owner
    }
    return true;
}

bool OnlineLobbies::SetText(u64 lobby, const char *key, const char *value)
{
    HeldLobby *held = FindOwned(lobby);
    if (held)
    {
        held->mHasChanged |= held->mContent.SetText(key, value);
    }
    return held;
}

template <class Value>
bool OnlineLobbies::SetValue(u64 lobby, Value LobbyContent::*value, Value wanted)
{
    HeldLobby *held = FindOwned(lobby);
    if (!held)
    {
        return false;
    }
    held->mHasChanged |= held->mContent.*value != wanted;
    held->mContent.*value = wanted;
    return true;
}

bool OnlineLobbies::SetLimit(u64 lobby, u32 limit)
{
    return limit <= kMostLobbyMembers && SetValue(lobby, &LobbyContent::mLimit, limit);
}

bool OnlineLobbies::SetJoinable(u64 lobby, bool isJoinable)
{
    return SetValue(lobby, &LobbyContent::mIsJoinable, isJoinable);
}

bool OnlineLobbies::SetPublic(u64 lobby, bool isPublic)
{
    return SetValue(lobby, &LobbyContent::mIsPublic, isPublic);
}

bool OnlineLobbies::SetServerPort(u64 lobby, u16 port)
{
    char text[8];
    FormatString(text, sizeof text, "%u", port);
    return SetText(lobby, kServerPortText, text) && SetJoinable(lobby, false);
}

const LobbyContent *OnlineLobbies::GetContent(u64 lobby) const
{
    const HeldLobby *held = FindHeld(lobby);
    return held ? &held->mContent : nullptr;
}

const char *OnlineLobbies::GetText(u64 lobby, const char *key) const
{
    const LobbyContent *content = GetContent(lobby);
    return content ? content->GetText(key) : "";
}

void OnlineLobbies::Invite(u64 lobby, u64 user)
{
    if (FindHeld(lobby) && mNode.Meet(user) != 0)
    {
        SendValues(mNode, user, SharedLobbyMessage::Invite, lobby);
    }
}

void OnlineLobbies::InviteToServer(const SocketAddress &server, u64 user)
{
    if (mNode.Meet(user) != 0)
    {
        SendValues(mNode, user, SharedLobbyMessage::InviteToServer, server.mAddress, server.mPort);
    }
}

// Searching

const LobbyContent *OnlineLobbies::GetShown() const
{
    for (const HeldLobby *held : mHeld)
    {
        if (IsOwner(*held) && held->mContent.mIsPublic)
        {
            return &held->mContent;
        }
    }
    return nullptr;
}

u64 OnlineLobbies::GetPublicLobby() const
{
    for (const HeldLobby *held : mHeld)
    {
        if (held->mContent.mIsPublic)
        {
            return held->mContent.mLobby;
        }
    }
    return 0;
}

static bool Passes(const LobbyFilter &filter, const LobbyContent &content)
{
    i32 value;
    if (!ParseInt(content.GetText(filter.mKey), value))
    {
        return false;
    }
    switch (filter.mComparison)
    {
    case LobbyFilter::Comparison::Equal:
        return value == filter.mValue;
    case LobbyFilter::Comparison::AtMost:
        return value <= filter.mValue;
    case LobbyFilter::Comparison::AtLeast:
        return value >= filter.mValue;
    case LobbyFilter::Comparison::NotEqual:
        return value != filter.mValue;
    }
    return false;
}

/// True for answers that an owner with several addresses has sent from each of them.
static bool IsSameGame(const LobbyContent &one, const LobbyContent &other)
{
    return one.mLobby == other.mLobby && one.mSeats[0].mContact.mKey == other.mSeats[0].mContact.mKey &&
           std::ranges::equal(one.mTexts, other.mTexts);
}

static void AddAddress(LobbyContent &found, const SocketAddress &address)
{
    found.mOtherAddresses.RemoveArrayElements(0, found.mOtherAddresses.GetCount() == kMostOtherAddresses);
    (void)found.mOtherAddresses.GrowAndAppend(address);
}

/// Keeps the newest answer from each address.
void OnlineLobbies::OnFound(LobbyContent &&content)
{
    const bool isOpen = (content.mIsJoinable && !content.IsFull()) || content.IsServer();
    const auto passes = [&content](const LobbyFilter &filter) { return Passes(filter, content); };
    if (!mSearch || !isOpen || !std::ranges::all_of(mFilters, passes))
    {
        return;
    }
    for (LobbyContent &found : mFinding)
    {
        const OnlineContact &owner = content.mSeats[0].mContact, &foundOwner = found.mSeats[0].mContact;
        if (found.mLobby != content.mLobby || !(foundOwner.mKey == owner.mKey))
        {
            continue;
        }
        if (foundOwner.mAddress == owner.mAddress)
        {
            if (content.mVersion > found.mVersion)
            {
                content.mOtherAddresses = std::move(found.mOtherAddresses);
                found = std::move(content);
            }
            return;
        }
        AddAddress(found, owner.mAddress);
        AddAddress(content, foundOwner.mAddress);
    }
    mSearchEnd = mFinding.IsEmpty() ? mNode.GetNow() + kSearchTime : mSearchEnd;
    if (mFinding.GetCount() >= kMostFound)
    {
        const auto getAddress = [](const LobbyContent &found) { return found.mSeats[0].mContact.mAddress.mAddress; };
        const auto getPlace = [](const LobbyContent &found) { return &found; }; // they are in order
        mFinding.RemoveArrayElements(FindOldestOfCrowd(mFinding, getAddress, getPlace));
    }
    (void)mFinding.GrowAndAppend(std::move(content));
}

/// Lists each game once, although its data may have changed between the answers from two addresses.
void OnlineLobbies::FinishSearch()
{
    mFound.ClearBuffer();
    for (LobbyContent &found : mFinding)
    {
        if (std::ranges::none_of(mFound, [&found](const LobbyContent &other) { return IsSameGame(found, other); }))
        {
            (void)mFound.GrowAndAppend(std::move(found));
        }
    }
    mFinding.ClearBuffer();
    mNode.Post(LobbiesFoundEvent{mFound.GetCount()}, mSearch);
    mSearch = 0;
}

CallId OnlineLobbies::Search(Span<const LobbyFilter> filters)
{
    mFinding.ClearBuffer();
    mFilters.ClearBuffer();
    for (const LobbyFilter &filter : filters)
    {
        (void)mFilters.GrowAndAppend(filter);
    }
    mSearch = mNode.MakeCall();
    mSearchEnd = mNode.GetNow() + kLongestSearch;
    mNode.AskAround();
    return mSearch;
}

const LobbyContent *OnlineLobbies::GetFound(u32 index) const
{
    return index < mFound.GetCount() ? &mFound[index] : nullptr;
}

SocketAddress OnlineLobbies::GetFoundServer(u32 index) const
{
    i32 port = 0;
    if (index >= mFound.GetCount() || !ParseInt(mFound[index].GetText(kServerPortText), port) || port <= 0 ||
        port > 0xFFFF)
    {
        return {};
    }
    return {mFound[index].mSeats[0].mContact.mAddress.mAddress, u16(port)};
}
}
