#pragma once

#include "game/cameras/rig/third_person_camera.h"

namespace Kovra
{
/// What the player sees while he has no character of his own to follow: others who still play, places of the level, or
/// his own end.
class PlayerCamera : public ThirdPersonCamera
{
public:
    enum class Mode : i32
    {
        Spectate,   // another player
        Character,  // his own: that one's camera is used
        ViewPoints, // places that the level names
    };

    using ThirdPersonCamera::ThirdPersonCamera;

    Mode mMode = Mode::Character;
};
}
