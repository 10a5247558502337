#include "game/weapons/muzzle_flash.h"

#include "core/time/frame_timer.h"
#include "physics/collision/ray_cast.h"
#include "render/lights/render_light.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct ShownFlash
{
    Flash mFlash;
    RenderLight *mLight = nullptr;
    f32 mTimeLeft = 0;
};
}

static ShownFlash sFlashes[8];

void ShowFlash(const Flash &flash)
{
    ShownFlash &shown = *std::ranges::min_element(sFlashes, {}, &ShownFlash::mTimeLeft);
    if (!shown.mLight)
    {
        shown.mLight = AllocRenderLight();
    }
    if (shown.mLight)
    {
        shown.mFlash = flash;
        shown.mTimeLeft = flash.mDuration;
        shown.mLight->mPosition = flash.mPosition;
        shown.mLight->mRange = flash.mRange;
        shown.mLight->mColour = flash.mColour;
        UpdateRenderLightProjection(*shown.mLight);
    }
}

/// Under a roof, walls throw the light back and the eye is used to the dark: bursts would light a cellar like a storm.
static bool IsUnderRoof(const Vector3 &place)
{
    constexpr f32 kHighestRoof = 7; // metres
    RayHit hit;
    return RayTestStaticWorld({.mStart = place, .mDirection = kWorldUp, .mLength = kHighestRoof}, hit);
}

void ShowMuzzleFlash(const Vector3 &muzzle)
{
    constexpr Vector3 kColour = {3.5f, 2.1f, 0.95f};
    ShowFlash(IsUnderRoof(muzzle) ? Flash{.mPosition = muzzle, .mColour = kColour * 0.6f, .mDuration = 0.12f}
                                  : Flash{.mPosition = muzzle, .mColour = kColour});
}

void UpdateMuzzleFlashes()
{
    for (ShownFlash &shown : sFlashes)
    {
        if (!shown.mLight)
        {
            continue;
        }
        if (shown.mTimeLeft <= 0)
        {
            ReleaseObjectLight(shown.mLight);
            shown = {};
            continue;
        }
        shown.mLight->mColour = shown.mFlash.mColour * (shown.mTimeLeft / shown.mFlash.mDuration);
        shown.mTimeLeft -= gFrameTimer.mScaledFrameTime; // so it is seen in a long frame too
    }
}

void ClearMuzzleFlashes()
{
    for (ShownFlash &shown : sFlashes)
    {
        ReleaseObjectLight(shown.mLight);
        shown = {};
    }
}
}
