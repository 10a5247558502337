#pragma once

#include "core/types.h"

namespace Kovra
{
/// What the music can tell. Levels send these by triggers of their own (data/level/mood_music.h).
enum class MusicMood : u32
{
    Watch = 100, // nothing is heard yet, but all that follows begins at once
    Silence,
    Search,
    Fight,
    FirstHold, // a siege that grows
    SecondHold,
    ThirdHold,
    Dawn,
    Menus,
};
}
