#include "gui/draw2d/teleport_fade.h"

#include "core/time/frame_timer.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_ids.h"
#include "gui/draw2d/overlay_quad.h"
#include "play/screen_fade.h"

#include <cmath>

namespace Kovra
{
namespace
{
enum class FadeState : u8
{
    Idle,
    FadingIn,
    Covered, // for one frame
    FadingOut,
};

struct ScreenFade
{
    FadeState mState = FadeState::Idle;
    FadeState mNextState = FadeState::Idle; // from the next frame on
    f32 mTime = 0;                          // seconds in the state
    f32 mDuration = 0;                      // seconds of each way
    u32 mColour = 0;
    f32 mAlpha = 0;
    TeleportPayload mRequest;
};
}

static ScreenFade sFade;
static FadePlacer sPlacer = nullptr;

void ResetScreenFade()
{
    sFade = {};
}

bool StartTeleportFade(const TeleportPayload &request)
{
    if (sFade.mState != FadeState::Idle || sFade.mNextState != FadeState::Idle)
    {
        return false;
    }
    sFade.mRequest = request;
    sFade.mColour = request.mColour;
    // Whatever is no time is none: it would cover the screen for ever.
    sFade.mDuration = request.mColour != 0 && request.mSecondFadeTime > 0 ? request.mSecondFadeTime : 0;
    sFade.mNextState = sFade.mDuration > 0 ? FadeState::FadingIn : FadeState::Covered;
    return true;
}

bool HandleTeleportMessage(const EntityMessage &message)
{
    const TeleportPayload *request = message.GetPayload<TeleportPayload>();
    return request && StartTeleportFade(*request);
}

void SetFadePlacer(FadePlacer placer)
{
    sPlacer = placer;
}

static void PlacePlayers()
{
    for (u32 destination = 0; destination < 2; ++destination)
    {
        if (sPlacer && sFade.mRequest.mDestinations & 1u << destination)
        {
            sPlacer(destination, sFade.mRequest.mPositions[destination], sFade.mRequest.mRotations[destination]);
        }
    }
}

void UpdateScreenFade()
{
    sFade.mTime = sFade.mState == sFade.mNextState ? sFade.mTime + gFrameTimer.mFrameTime : 0;
    sFade.mState = sFade.mNextState;
    const bool isOver = sFade.mTime >= sFade.mDuration;
    switch (sFade.mState)
    {
    case FadeState::Idle:
        sFade.mAlpha = 0;
        break;
    case FadeState::FadingIn:
        sFade.mAlpha = isOver ? 1 : sFade.mTime / sFade.mDuration;
        sFade.mNextState = isOver ? FadeState::Covered : FadeState::FadingIn;
        break;
    case FadeState::Covered:
        sFade.mAlpha = 1;
        sFade.mNextState = sFade.mDuration > 0 ? FadeState::FadingOut : FadeState::Idle;
        PlacePlayers();
        break;
    case FadeState::FadingOut:
        sFade.mAlpha = isOver ? 0 : 1 - sFade.mTime / sFade.mDuration;
        sFade.mNextState = isOver ? FadeState::Idle : FadeState::FadingOut;
        break;
    }
}

u32 GetTeleportColour()
{
    const f32 strength = sFade.mColour != 0 ? sFade.mAlpha : 0;
    const u32 alpha = static_cast<u32>(std::lround(strength * 255));
    return alpha << 24 | (sFade.mColour & 0xFFFFFF);
}

void DrawScreenFadePass()
{
    for (const u32 colour : {GetScreenFadeColour(), GetTeleportColour()})
    {
        if (colour >> 24 != 0)
        {
            const PictureSize size = GetPictureSize();
            FillRect({{0, 0}, {size.mWidth, size.mHeight}}, colour);
        }
    }
    FlushOverlayDrawing();
}
}
