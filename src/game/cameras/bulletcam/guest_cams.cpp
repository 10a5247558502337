#include "game/cameras/bulletcam/guest_cams.h"

#include "core/time/frame_timer.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
namespace
{
struct GuestCam
{
    EntityId mShooter = kNoEntity;
    f32 mTimeLeft = 0; // seconds
};
GuestCam sGuestCams[4]; // friends: in matches nobody is protected
}

void NoteGuestCam(EntityId shooter, f32 seconds)
{
    constexpr f32 kLongest = 10;
    GuestCam *place = sGuestCams;
    for (GuestCam &other : sGuestCams)
    {
        place = other.mShooter == shooter || (place->mShooter != shooter && other.mTimeLeft <= 0) ? &other : place;
    }
    *place = {shooter, std::fmin(seconds, kLongest)};
}

bool IsWatchingGuestCam(EntityId character)
{
    return std::any_of(std::begin(sGuestCams),
                       std::end(sGuestCams),
                       [character](const GuestCam &camera)
                       { return camera.mTimeLeft > 0 && camera.mShooter == character; });
}

void TickGuestCams()
{
    // Game time is slow while this machine shows a shot, but the cameras themselves don't slow down.
    const f32 time = gFrameTimer.mScaledFrameTime > 0 ? gFrameTimer.mFrameTime : 0;
    for (GuestCam &camera : sGuestCams)
    {
        camera.mTimeLeft -= time;
    }
}

void ForgetGuestCams()
{
    std::fill(std::begin(sGuestCams), std::end(sGuestCams), GuestCam());
}
}
