#include "net/service/online_layer.h"

#include "core/containers/remove_where.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "core/time/rate_limit.h"
#include "net/service/join_request.h"
#include "net/service/known_people.h"
#include "net/voice/push_to_talk.h"
#include "saves/boards/leaderboards.h"
#include "saves/users/local_user.h"

#include <algorithm>
#include <cstdlib>
#include <new>

namespace Kovra
{
static constexpr u32 kMostInvitations = 12;
static constexpr u64 kStrangers = 0; // stands for all of them, as one person can have many keys

namespace
{
struct OnlineLayer
{
    bool IsDeclined(u64 inviter) const
    {
        const u32 now = gFrameTimer.mMilliseconds;
        return !mDeclined.IsFree(inviter, now) || (!IsFriend(inviter) && !mDeclinedStrangers.IsFree(kStrangers, now));
    }

    void OnInvited(const InvitedEvent &event)
    {
        const auto isOfOtherStranger = [&event](const InvitedEvent &other)
        { return other.mInviter != event.mInviter && !IsFriend(other.mInviter); };
        if (IsDeclined(event.mInviter) ||
            (!IsFriend(event.mInviter) && std::ranges::any_of(mInvitations, isOfOtherStranger)))
        {
            return;
        }
        RemoveWhere(mInvitations, [&event](const InvitedEvent &other) { return other.mInviter == event.mInviter; });
        if (mInvitations.GetCount() == kMostInvitations)
        {
            mInvitations.RemoveArrayElements(kMostInvitations - 1);
        }
        if (mInvitations.GrowArray())
        {
            mInvitations.InsertArrayElement(0, event);
        }
    }

    /// Remembers the keys of members of the same lobby, who have proven them by their line.
    void RememberFellows()
    {
        constexpr u32 kInterval = 1000; // milliseconds
        const u64 lobby = mService.GetCurrentLobbyId();
        if (gFrameTimer.mMilliseconds - mLastRemembered < kInterval)
        {
            return;
        }
        mLastRemembered = gFrameTimer.mMilliseconds;
        for (u32 i = 0; i < mNode.Lobbies().CountMembers(lobby); ++i)
        {
            const u64 user = mNode.Lobbies().GetMember(lobby, i);
            if (mNode.Lines().HasLine(user))
            {
                RememberPerson(user, mNode.Lines().FindContact(user).mKey);
            }
        }
    }

    /// Removes invitations from strangers who have gone, as they block those of others.
    void ForgetStrangers()
    {
        RemoveWhere(mInvitations,
                    [this](const InvitedEvent &event)
                    { return !IsFriend(event.mInviter) && !mNode.Lines().HasLine(event.mInviter); });
    }

    OnlineNode mNode;
    Peers mPeers{mNode};
    OnlineService mService{mPeers};
    VoiceChat mVoice{mPeers};
    DynamicArray<InvitedEvent> mInvitations;
    RateLimit mDeclined{300000}; // inviters who got a no have to wait before they may ask again
    RateLimit mDeclinedStrangers{60000};
    SteamCallbackObject mInvited = SteamCallbackObject::To<&OnlineLayer::OnInvited>(this);
    u32 mLastFrame = ~0u;
    u32 mLastRemembered = 0; // milliseconds
};
}

static OnlineLayer *sLayer;

/// Keeps developers and testers to their own machine, and to copies with the same room number.
static void ReadRoom(LineSettings &settings)
{
    const char *room = std::getenv("GRAVECALL_ROOM");
    if (room && *room)
    {
        settings.mThisMachineOnly = true;
        settings.mRoom = u32(std::strtoul(room, nullptr, 10));
    }
}

bool StartSteam()
{
    char16_t name[33];
    char narrow[sizeof name / sizeof *name];
    GetUserName(name);
    NarrowText(narrow, name, sizeof narrow);
    if (sLayer && !sLayer->mNode.IsConnected())
    {
        sLayer->mNode.SetName(narrow); // the player may have changed it
    }
    if (sLayer || GetUserId() == 0)
    {
        return sLayer;
    }
    sLayer = new (std::nothrow) OnlineLayer;
    if (!sLayer)
    {
        return false;
    }
    LineSettings settings = {
        .mKey = &GetUserKey(), .mName = narrow, .mIsSameAsBefore = IsSameAsBefore, .mRemember = RememberPerson};
    ReadRoom(settings);
    LoadKnownPeople();
    sLayer->mNode.Start(settings);
    sLayer->mInvited.Register(sLayer->mNode);
    return true;
}

void ShutdownSteam()
{
    delete sLayer;
    sLayer = nullptr;
}

bool IsSteamRunning()
{
    return sLayer;
}

void UpdateSteam()
{
    if (!sLayer || sLayer->mLastFrame == gFrameTimer.mFrameCounter)
    {
        return;
    }
    sLayer->mLastFrame = gFrameTimer.mFrameCounter;
    sLayer->mNode.RunEvents();
    sLayer->ForgetStrangers();
    sLayer->RememberFellows();
    sLayer->mPeers.PumpP2PPackets();
    sLayer->mService.UpdateFrame();
    UpdatePushToTalk(sLayer->mVoice, sLayer->mPeers);
    sLayer->mVoice.Update();
}

OnlineNode &GetOnlineNode()
{
    return sLayer->mNode;
}

Peers &GetPeers()
{
    return sLayer->mPeers;
}

OnlineService &GetOnlineService()
{
    return sLayer->mService;
}

VoiceChat &GetVoiceChat()
{
    return sLayer->mVoice;
}

Span<const InvitedEvent> GetInvitations()
{
    return sLayer ? Span<const InvitedEvent>(sLayer->mInvitations) : Span<const InvitedEvent>();
}

void AcceptInvitation(u64 inviter)
{
    for (const InvitedEvent &event : GetInvitations())
    {
        if (event.mInviter == inviter)
        {
            event.mServer.mPort != 0 ? RequestServerJoin({.mIPv4 = event.mServer.mAddress}, event.mServer.mPort)
                                     : void(RequestLobbyJoin(event.mLobby));
            RemoveWhere(sLayer->mInvitations,
                        [inviter](const InvitedEvent &other) { return other.mInviter == inviter; });
            return;
        }
    }
}

void DeclineInvitation(u64 inviter)
{
    if (sLayer)
    {
        sLayer->mDeclined.Count(inviter, gFrameTimer.mMilliseconds);
        if (!IsFriend(inviter))
        {
            sLayer->mDeclinedStrangers.Count(kStrangers, gFrameTimer.mMilliseconds);
        }
        RemoveWhere(sLayer->mInvitations,
                    [inviter](const InvitedEvent &other)
                    { return other.mInviter == inviter || sLayer->IsDeclined(other.mInviter); });
    }
}
}
