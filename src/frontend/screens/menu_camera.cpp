#include "frontend/screens/menu_camera.h"

#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "game/cameras/places/view_point.h"
#include "gui/gui.h"
#include "physics/collision/ray_cast.h"
#include "play/program_state.h"
#include "play/screen_fade.h"
#include "render/core/view_drivers.h"
#include "resources/data_names.h"

#include <cmath>
#include <cstring>
#include <strings.h>
#include <utility>

namespace Kovra
{
namespace
{
constexpr f32 kWayTime = 1.7f;   // seconds
constexpr f32 kBusyTime = 0.35f; // seconds of it in which the menus take no input, because their pages change
constexpr f32 kFadeTime = 0.3f;
constexpr u32 kBlack = 0xFF000000;

struct Spot
{
    const char *mName;
    MenuView mView;
};
constexpr Spot kSpots[] = {{"start", MenuView::Title},
                           {"mainmenu", MenuView::Main},
                           {"options", MenuView::Options},
                           {"display", MenuView::Options},
                           {"singleplayer", MenuView::Alone},
                           {"difficulty", MenuView::Alone},
                           {"multiplayer", MenuView::Others},
                           {"quickmatch", MenuView::Others},
                           {"searching", MenuView::Others},
                           {"pregame", MenuView::Lobby},
                           {"leaderboards", MenuView::Career}};

/// The camera's place for pages that don't move it themselves.
struct PageSpot
{
    const char *mPage;
    const char *mSpot;
};
constexpr PageSpot kPages[] = {{Names::kTitlePage, "start"},
                               {Names::kMainMenuPage, "mainmenu"},
                               {Names::kOptionsPage, "options"},
                               {Names::kCampaignPage, "singleplayer"},
                               {Names::kCoopMenuPage, "multiplayer"},
                               {Names::kMatchMenuPage, "leaderboards"},
                               {Names::kLobbyPage, "pregame"},
                               {Names::kTeamLobbyPage, "pregame"},
                               {"Career", "leaderboards"}};

struct MenuCamera
{
    char mCurrent[64] = "";     // the place or path that was requested last
    char mDestination[32] = ""; // where the path leads
    bool mIsTransition = false;
    bool mForcesNext = false;
    u32 mPage = 0; // the last page seen

    CameraView mStart;
    const ViewPointClient *mTarget = nullptr; // null: nowhere yet
    f32 mElapsed = 0;
    bool mFades = false; // something is in the way: fades to black and reappears at the target
};
MenuCamera sCamera;
}

static const Spot *FindSpot(const char *name)
{
    for (const Spot &spot : kSpots)
    {
        if (strcasecmp(spot.mName, name) == 0)
        {
            return &spot;
        }
    }
    return nullptr;
}

/// Copies the part between the first and the second hyphen. Empty for a place.
static void FindDestination(const char *name, char (&outDestination)[32])
{
    const char *hyphen = std::strchr(name, '-');
    FormatString(outDestination, sizeof(outDestination), "%s", hyphen ? hyphen + 1 : "");
    outDestination[std::strcspn(outDestination, "-")] = 0;
}

static const ViewPointClient *FindView(const Spot &spot)
{
    return GetViewPoints().FindClassInstance(kFirstMenuViewId + static_cast<u32>(spot.mView));
}

/// Adds a slow sway, so that the camera never stands quite still.
static CameraView GetView(const ViewPointClient &place)
{
    const f32 time = gFrameTimer.mUnscaledTime;
    const Vector3 sway = {0.5f * std::sin(time * 0.17f), 0.2f * std::sin(time * 0.11f), 0};
    return {.mPosition = place.mPosition + ToWorld(place.mRotation, sway), .mOrientation = place.mRotation};
}

static bool IsWayFree(const Vector3 &start, const Vector3 &end)
{
    const Vector3 way = end - start;
    const f32 length = Length3(way);
    RayHit hit(length);
    return length == 0 ||
           !RayTestStaticWorld({.mStart = start, .mDirection = way / length, .mLength = length, .mHitsBackFaces = true},
                               hit);
}

static void GoTo(const ViewPointClient *place, bool atOnce)
{
    if (!place || place == sCamera.mTarget)
    {
        return;
    }
    const RenderView &view = GetCurrentView();
    sCamera.mStart = {.mPosition = view.mPosition, .mOrientation = view.mOrientation};
    sCamera.mElapsed = atOnce || !sCamera.mTarget ? kWayTime : 0;
    sCamera.mTarget = place;
    sCamera.mFades = sCamera.mElapsed == 0 && !IsWayFree(view.mPosition, place->mPosition);
    if (sCamera.mFades)
    {
        StartScreenFade(FadeMode::ToColour, kFadeTime, kBlack);
    }
}

void ActivateCutscene(const char *name)
{
    const bool isForced = std::exchange(sCamera.mForcesNext, false);
    char destination[32];
    FindDestination(name, destination);
    const bool isWay = destination[0] != 0;
    const bool isInFrontEnd = GetApplicationState() == ApplicationState::FrontEnd ||
                              GetRequestedApplicationState() == ApplicationState::FrontEnd;
    const bool isThere = strcasecmp(name, sCamera.mCurrent) == 0 ||
                         (isWay && !isForced && strcasecmp(destination, sCamera.mCurrent) == 0);
    const bool isOnItsWay = sCamera.mIsTransition && sCamera.mElapsed < kBusyTime;
    const bool mustWait = isOnItsWay && !isForced && (isWay || strcasecmp(name, sCamera.mDestination) == 0);
    if (!isInFrontEnd || isThere || mustWait)
    {
        return;
    }
    FormatString(sCamera.mCurrent, sizeof(sCamera.mCurrent), "%s", name);
    FormatString(sCamera.mDestination, sizeof(sCamera.mDestination), "%s", destination);
    sCamera.mIsTransition = isWay;
    if (const Spot *spot = FindSpot(isWay ? destination : name))
    {
        GoTo(FindView(*spot), !isWay);
    }
}

void ForceNextCutscene()
{
    sCamera.mForcesNext = true;
}

void ResetCameraTransitions()
{
    sCamera = {};
}

static void FollowPages()
{
    const u32 page = GetCurrentMenuPageName();
    if (page == sCamera.mPage || sCamera.mIsTransition)
    {
        return;
    }
    for (const PageSpot &row : kPages)
    {
        if (HashName(row.mPage) == page)
        {
            char way[64];
            FormatString(way, sizeof(way), "%s-%s", sCamera.mCurrent, row.mSpot);
            ActivateCutscene(sCamera.mTarget ? way : row.mSpot);
        }
    }
    sCamera.mPage = page;
}

/// Jumps to the target once the picture is black.
static void FadeToTarget()
{
    if (IsScreenFadeSettled())
    {
        sCamera.mFades = false;
        sCamera.mElapsed = kWayTime;
        StartScreenFade(FadeMode::FromColour, kFadeTime, kBlack);
    }
}

void FrontEndCameraResumeTask()
{
    FollowPages();
    if (!sCamera.mTarget)
    {
        return;
    }
    sCamera.mElapsed += gFrameTimer.mFrameTime;
    if (sCamera.mFades)
    {
        FadeToTarget();
    }
    if (sCamera.mIsTransition)
    {
        SkipGUIInput();
        if (sCamera.mElapsed >= kBusyTime)
        {
            ActivateCutscene(sCamera.mDestination);
        }
    }
    ApplyScriptedCamera({.mStart = sCamera.mStart,
                         .mTarget = sCamera.mFades ? sCamera.mStart : GetView(*sCamera.mTarget),
                         .mBlendTime = kWayTime,
                         .mElapsed = sCamera.mElapsed});
}

static bool ActivateByConsole(const char *name, bool noArgument)
{
    if (!noArgument)
    {
        ActivateCutscene(name);
    }
    return !noArgument;
}

/// Pages of options name their camera path when they open.
static bool OpenOptions(const char *way, bool noArgument)
{
    ActivateByConsole(way, noArgument);
    return true;
}

void RegisterMenuCamera()
{
    sCamera = {};
    RegisterBoolVariable(u"FrontEnd.IsTransitionCutscene", &sCamera.mIsTransition);
    RegisterTextCommand(u"FrontEnd.ActivateCutscene", ActivateByConsole);
    RegisterTextCommand(u"Frontend.Options.OnInit", OpenOptions);
}
}
