#include "data/sounds/game_sounds.h"

#include "audio/engine/wave_samples.h"
#include "core/text/name_hash.h"

#include <string>

namespace Kovra
{
FadeCurve MakeFalloff(f32 fullUpTo, f32 range)
{
    FadeCurve curve;
    for (f32 distance = fullUpTo; distance < range; distance *= 1.4f)
    {
        AddCurvePoint(curve, distance, fullUpTo / distance * (range - distance) / (range - fullUpTo));
    }
    AddCurvePoint(curve, range, 0);
    return curve;
}

std::vector<SoundChild> WriteComputedSound(Stream &file, SoundEventData event, const std::vector<Signal> &takes)
{
    const bool loops = event.mSettings.mLooping && !(event.mSettings.mFlags & kSoundRestarts);
    std::vector<SoundChild> children;
    for (const Signal &take : takes)
    {
        const std::string name = event.mName + ("." + std::to_string(children.size()));
        const NameHash hash = HashName(name.c_str());
        const std::vector<i16> pcm = ToPcm({&take, 1});
        WriteWaveResource(file, name.c_str(), MakePcmFormat(1, kSignalRate), pcm, loops);
        WriteSoundSampleChunk(file, name.c_str(), {.mWave = hash, .mLoops = loops});
        children.push_back({hash});
    }
    event.mChildren = children;
    WriteSoundEventChunk(file, event);
    return children;
}
}
