#include "game/weapons/muzzle_flash.h"

#include "core/time/frame_timer.h"
#include "render/lights/render_light.h"

#include <algorithm>

namespace Kovra
{
namespace
{
constexpr f32 kDuration = 0.07f; // seconds
constexpr Vector3 kColour = {7, 4.2f, 1.9f};

struct Flash
{
    RenderLight *mLight = nullptr;
    f32 mTimeLeft = 0;
};
}

static Flash sFlashes[8];

void ShowMuzzleFlash(const Vector3 &muzzle)
{
    Flash &flash = *std::ranges::min_element(sFlashes, {}, &Flash::mTimeLeft);
    if (!flash.mLight)
    {
        flash.mLight = AllocRenderLight();
    }
    if (flash.mLight)
    {
        flash.mTimeLeft = kDuration;
        flash.mLight->mPosition = muzzle;
        flash.mLight->mRange = 9;
        flash.mLight->mColour = kColour;
        UpdateRenderLightProjection(*flash.mLight);
    }
}

void UpdateMuzzleFlashes()
{
    for (Flash &flash : sFlashes)
    {
        if (!flash.mLight)
        {
            continue;
        }
        if (flash.mTimeLeft <= 0)
        {
            ReleaseObjectLight(flash.mLight);
            flash = {};
            continue;
        }
        flash.mLight->mColour = kColour * (flash.mTimeLeft / kDuration);
        flash.mTimeLeft -= gFrameTimer.mScaledFrameTime; // so it is seen in a long frame too
    }
}

void ClearMuzzleFlashes()
{
    for (Flash &flash : sFlashes)
    {
        ReleaseObjectLight(flash.mLight);
        flash = {};
    }
}
}
