#include "net/service/online_layer.h"

#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "net/service/known_people.h"
#include "net/voice/push_to_talk.h"
#include "saves/users/local_user.h"

#include <cstdlib>
#include <new>

namespace Kovra
{
static constexpr u32 kMostInvitations = 12;

namespace
{
struct OnlineLayer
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
    SteamCallbackObject mInvited = SteamCallbackObject::To<&OnlineLayer::OnInvited>(this);
    u32 mLastFrame = ~0u;
};
}

static OnlineLayer *sLayer;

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
    if (sLayer && !sLayer->mNode.IsConnected())
    {
        sLayer->mNode.SetName(narrow); // he may have chosen another one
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
    LineSettings settings = {.mKey = &GetUserKey(), .mName = narrow, .mIsSameAsBefore = IsSameAsBefore};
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

Span<const OnlineInvitation> GetInvitations()
{
    return sLayer ? Span<const OnlineInvitation>(sLayer->mInvitations.GetData(), sLayer->mInvitations.GetCount())
                  : Span<const OnlineInvitation>();
}

void ForgetInvitation(u64 lobby)
{
    for (u32 i = 0; sLayer && i < sLayer->mInvitations.GetCount(); ++i)
    {
        if (sLayer->mInvitations[i].mLobby == lobby)
        {
            sLayer->mInvitations.RemoveArrayElements(i--);
        }
    }
}
}
