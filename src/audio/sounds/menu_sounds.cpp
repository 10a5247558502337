#include "audio/sounds/menu_sounds.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "gui/core/gui_sounds.h"

namespace Kovra
{
static SoundHandle PlayByName(NameHash event)
{
    SoundHandle sound;
    PlaySound({FindSoundEvent(event), &sound});
    return sound;
}

void ConnectGUISounds()
{
    gGUISoundHooks.mPlay = PlayByName;
    gGUISoundHooks.mIsPlaying = IsSoundPlaying;
    gGUISoundHooks.mRelease = [](SoundHandle sound) { StopSound(&sound); };
    gGUISoundHooks.mForget = [](SoundHandle sound) { ReleaseSound(&sound); };
    gGUISoundHooks.mSetVolume = SetSoundVolume;
}
}
