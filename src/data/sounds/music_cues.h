#pragma once

#include "core/types.h"

namespace Kovra
{
/// The moods that the music can express. Levels send them with their own triggers (data/level/mood_music.h).
enum class MusicMood : u32
{
    Watch = 100, // silent, but all later moods then start at once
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
