#include "net/service/steam.h"

#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "net/service/known_people.h"
#include "net/voice/push_to_talk.h"
#include "online/users/local_user.h"

#include <cstdlib>
#include <new>

namespace Kovra
{
static constexpr u32 kMostInvitations = 12;

namespace
{
struct SteamClient
{
    void OnInvited(const InvitedEvent &event)
    {
        ForgetInvitation(event.mLobby);
        if (mInvitations.GetCount() == kMostInvitations)
        {
            mInvitations.RemoveArrayElements(kMostInvitations - 1);
        }
        if (mInvitations.GrowArray())
        {
            mInvitations.InsertArrayElement(0, {event.mInviter, event.mLobby});
        }
    }

    OnlineNode mNode;
    Peers mPeers{mNode};
    OnlineService mService{mPeers};
    VoiceChat mVoice{mPeers};
    DynamicArray<OnlineInvitation> mInvitations;
    SteamCallbackObject mInvited = SteamCallbackObject::To<&SteamClient::OnInvited>(this);
    u32 mLastFrame = ~0u;
};
}

static SteamClient *sClient;

/// Whoever develops or tests keeps to his own machine, and to copies with the same number.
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
    if (sClient && !sClient->mNode.IsConnected())
    {
        sClient->mNode.SetName(narrow); // he may have chosen another one
    }
    if (sClient || GetUserId() == 0)
    {
        return sClient;
    }
    sClient = new (std::nothrow) SteamClient;
    if (!sClient)
    {
        return false;
    }
    LineSettings settings = {.mKey = &GetUserKey(), .mName = narrow, .mIsSameAsBefore = IsSameAsBefore};
    ReadRoom(settings);
    LoadKnownPeople();
    sClient->mNode.Start(settings);
    sClient->mInvited.Register(sClient->mNode);
    return true;
}

void ShutdownSteam()
{
    delete sClient;
    sClient = nullptr;
}

bool IsSteamRunning()
{
    return sClient;
}

void UpdateSteam()
{
    if (!sClient || sClient->mLastFrame == gFrameTimer.mFrameCounter)
    {
        return;
    }
    sClient->mLastFrame = gFrameTimer.mFrameCounter;
    sClient->mNode.RunEvents();
    sClient->mPeers.PumpP2PPackets();
    sClient->mService.UpdateFrame();
    UpdatePushToTalk(sClient->mVoice, sClient->mPeers);
    sClient->mVoice.Update();
}

OnlineNode &GetOnlineNode()
{
    return sClient->mNode;
}

Peers &GetPeers()
{
    return sClient->mPeers;
}

OnlineService &GetOnlineService()
{
    return sClient->mService;
}

VoiceChat &GetVoiceChat()
{
    return sClient->mVoice;
}

Span<const OnlineInvitation> GetInvitations()
{
    return sClient ? Span<const OnlineInvitation>(sClient->mInvitations.GetData(), sClient->mInvitations.GetCount())
                   : Span<const OnlineInvitation>();
}

void ForgetInvitation(u64 lobby)
{
    for (u32 i = 0; sClient && i < sClient->mInvitations.GetCount(); ++i)
    {
        if (sClient->mInvitations[i].mLobby == lobby)
        {
            sClient->mInvitations.RemoveArrayElements(i--);
        }
    }
}
}
