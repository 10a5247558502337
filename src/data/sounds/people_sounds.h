#pragma once

#include "render/models/model_resource.h"

#include <vector>

namespace Kovra
{
enum class Speaker : u8
{
    Soldier,
    Undead,
    Heavy,
};

/// What the sounds of clips are on somebody's model.
std::vector<ModelSound> GetClipSounds(Speaker speaker);
}
