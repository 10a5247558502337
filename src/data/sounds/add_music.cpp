#include "audio/engine/streamed_sources.h"
#include "audio/music/music_data.h"
#include "core/threads/parallel_for.h"
#include "data/data_set.h"
#include "data/sounds/music_cues.h"
#include "data/sounds/score.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <cstring>
#include <utility>
#include <vector>

// The music of levels follows the situation. There is one track for sneaking, one for a siege, and one for its end.
// Each has layers that start and stop at bar lines, so every change is heard within two seconds and on the beat.

namespace Kovra
{
namespace
{
enum Part : u32
{
    Mist,
    March,
    Drums,
    Brass,
    Terror,
    Dawn,
    Evening,
    PartCount
};
struct PartRow
{
    const char *mName;
    Stage (*mPlay)();
};
constexpr PartRow kParts[PartCount] = {{"Music.Mist", PlayMist},
                                       {"Music.March", PlayMarch},
                                       {"Music.Drums", PlayDrums},
                                       {"Music.Brass", PlayBrass},
                                       {"Music.Terror", PlayTerror},
                                       {"Music.Dawn", PlayDawn},
                                       {"Music.Evening", PlayEvening}};
constexpr f32 kHeadroom = 0.6f; // gain of stored parts, so that their loudest beat fits

constexpr char kWatchTrack[] = "Watch", kSiegeTrack[] = "Siege", kDawnTrack[] = "Dawn", kMenuTrack[] = "Menus";

// Seconds
constexpr f32 kUp = 0.04f;     // short, or a drum's first stroke would be cut
constexpr f32 kSlowly = 0.35f; // strings
constexpr f32 kDown = 1.1f;
constexpr f32 kOnTheBeat = 0.05f; // a cue that waits for a bar starts this long before it
}

static void WriteParts(Stream &file)
{
    constexpr u32 kStep = 3; // there is next to nothing above 4 kHz
    std::vector<i16> samples[PartCount];
    StreamedWave waves[PartCount];
    const auto makeWave = [&](u32 i)
    {
        Stage stage = kParts[i].mPlay();
        Signal sides[] = {std::move(stage.mLeft), std::move(stage.mRight)};
        for (Signal &side : sides)
        {
            side = Multiplied(std::move(side), Signal(side.size(), kHeadroom));
        }
        samples[i] = ToPcm(sides, kStep);
        waves[i] = {kParts[i].mName, MakeAdpcmFormat(2, kSignalRate / kStep), samples[i]};
    };
    ParallelFor(PartCount, 1, makeWave);
    WriteStreamedSourcesChunk(file, waves);
}

namespace
{
struct Layer
{
    Part mPart;
    f32 mVolume;
};
}

/// Each further layer adds 2 to 3 LU.
static MusicTrack MakeTrack(const char *name, std::initializer_list<Layer> layers)
{
    MusicTrack track;
    std::strcpy(track.mName, name);
    u32 count = 0;
    for (const Layer &layer : layers)
    {
        track.mLayerVolumes[count] = layer.mVolume;
        std::strcpy(track.mLayers[count++], kParts[layer.mPart].mName);
    }
    track.mLoopEnd = kPieceSeconds;
    track.mTempo = 60 / kBeat;
    track.mBeatsPerBar = 2;
    return track;
}

static FadeCurve MakeCurve(f32 from, f32 to, f32 seconds)
{
    FadeCurve curve;
    AddCurvePoint(curve, 0, from);
    AddCurvePoint(curve, seconds, to);
    return curve;
}

/// Rises slowly: in the menus there is time to listen.
static MusicCue MakeMenus()
{
    constexpr f32 kRises = 2.5f; // seconds
    MusicCue cue;
    cue.mId = u32(MusicMood::Menus);
    cue.mTrack = HashName(kMenuTrack);
    cue.mFromAltStart = false;
    cue.mStartTime = kOnTheBeat;
    cue.mFadeOut = MakeCurve(1, 0, kDown);
    cue.mFadeIn = MakeCurve(0, 1, kRises);
    return cue;
}

/// Plays only the first `heard` layers.
static MusicCue MakeLayers(MusicMood mood, u32 heard, f32 firstUp = kUp)
{
    MusicCue cue;
    cue.mId = u32(mood);
    cue.mType = MusicCue::Type::FadeLayers;
    cue.mWaitsForBar = true;
    for (u32 layer = 0; layer < kMostMusicLayers; ++layer)
    {
        const bool isHeard = layer < heard;
        cue.mLayers[layer].mFade = isHeard ? MusicCue::Fade::Raise : MusicCue::Fade::Lower;
        cue.mLayers[layer].mCurve = isHeard ? MakeCurve(0, 1, layer == 0 ? firstUp : kUp) : MakeCurve(1, 0, kDown);
    }
    return cue;
}

/// Switches to another track, with only its first layer.
static MusicCue MakeChange(MusicMood mood, const char *track, bool loops)
{
    MusicCue cue;
    cue.mId = u32(mood);
    cue.mTrack = HashName(track);
    cue.mFromAltStart = false;
    cue.mLoops = loops;
    cue.mStartTime = kOnTheBeat;
    cue.mFadeOut = MakeCurve(1, 0, kDown);
    cue.mFadeIn = MakeCurve(0, 1, kUp);
    cue.mMutedLayers[1] = cue.mMutedLayers[2] = true;
    return cue;
}

static MusicCue MakeBeginning()
{
    MusicCue cue;
    cue.mId = u32(MusicMood::Watch);
    cue.mType = MusicCue::Type::Play;
    cue.mTrack = HashName(kWatchTrack);
    cue.mFromAltStart = false;
    for (bool &isMuted : cue.mMutedLayers)
    {
        isMuted = true;
    }
    return cue;
}

void AddMusic(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kMusicFile);
    WriteParts(file);
    const MusicTrack tracks[] = {MakeTrack(kWatchTrack, {{Mist, 0.52f}, {March, 0.42f}, {Drums, 0.5f}}),
                                 MakeTrack(kSiegeTrack, {{March, 0.61f}, {Brass, 0.4f}, {Terror, 0.385f}}),
                                 MakeTrack(kDawnTrack, {{Dawn, 0.49f}}),
                                 MakeTrack(kMenuTrack, {{Mist, 0.36f}, {Evening, 0.5f}})};
    const MusicCue cues[] = {MakeBeginning(),
                             MakeLayers(MusicMood::Silence, 0),
                             MakeLayers(MusicMood::Search, 1, kSlowly),
                             MakeLayers(MusicMood::Fight, 3, kSlowly),
                             MakeChange(MusicMood::FirstHold, kSiegeTrack, true),
                             MakeLayers(MusicMood::SecondHold, 2),
                             MakeLayers(MusicMood::ThirdHold, 3),
                             MakeChange(MusicMood::Dawn, kDawnTrack, false),
                             MakeMenus()};
    WriteMusicChunk(file, tracks, cues);
}
}
