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

/// Returns the sounds that clips play on a speaker's model.
std::vector<ModelSound> GetClipSounds(Speaker speaker);
}
