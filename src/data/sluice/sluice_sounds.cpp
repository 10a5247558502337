/*
 * Computes the level's sounds and writes them with the rooms that shape them and the phonons that
 * place them. WriteSluiceSounds runs it all: first the rooms, then the sound events, then one
 * chunk of phonons that refer to those events by name. Western rooms and the paired emitters get
 * eastern counterparts by the same half turn as the level's plan.
 */
#include "data/sluice/sluice_sounds.h"

#include "audio/space/phonon_chunk.h"
#include "core/text/name_hash.h"
#include "data/level/blocks.h"
#include "data/level/level_sounds.h"
#include "data/sluice/sluice_plan.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/nature.h"
#include "data/sounds/struck.h"

#include <vector>

// The gates always leak, so that players can hear where the canal is.

namespace Kovra
{
namespace
{
// Each name is used twice, for the event and for the phonon that plays it, so the constants keep
// the two in step.
constexpr char kLeak[] = "Sluice.Leak", kTorrent[] = "Sluice.Torrent", kDrips[] = "Sluice.Drips";
constexpr char kLighter[] = "Sluice.Lighter", kCloth[] = "Sluice.Cloth";

constexpr u32 kPlacedFlags = kSoundOcclusion | kSoundReverb | kSoundEnvironment;

constexpr NamedReverbPreset kOpenAir = {"Sluice.OpenAir", {-1000, -600, 0, 1, 0.5f, -1000, 0.04f, -1300}};
constexpr NamedReverbPreset kRoom = {"Sluice.Room", {-850, -350, 0, 1.2f, 0.6f, -300, 0.01f, -200}};
constexpr NamedReverbPreset kTrench = {"Sluice.Canal", {-900, -400, 0, 1.6f, 0.6f, -500, 0.014f, -500}};

struct Room
{
    PlanBox mBox; // of the western half
    // Refers to one of the constants above, which last as long as the program, so its address can
    // be stored in a SoundRoom.
    const NamedReverbPreset &mReverb;
    const char *mAir = nullptr; // ambient sound; null: that of the open air
};
// The first two boxes repeat the Hollows of the gatehouse in kHalf and must change with them. The
// tower is split at its top floor, 7.8 to 8, as its top is open to the wind. The canal's box
// starts at z 0, so it and its twin meet in the middle.
constexpr Room kRooms[] = {{{-24.8f, -18.6f, -6.3f, 6.3f, 0, 3.4f}, kRoom, kDraughtSound},
                           {{-17.8f, -14.2f, -3.6f, 3.6f, 0, 3.4f}, kRoom, kDraughtSound},
                           {{-28, -22, 11.6f, 17.6f, 0, 7.8f}, kRoom, kDraughtSound},
                           {{-28.9f, -21.1f, 10.7f, 18.5f, 8, 11}, kOpenAir, kTowerWindSound},
                           {{-5, 5, 0, 12.6f, -3, -0.8f}, kTrench}};
}

static void WriteRooms(Stream &file)
{
    std::vector<SoundRoom> rooms;
    for (const Room &room : kRooms)
    {
        for (const PlanBox &box : {room.mBox, Turned(room.mBox)})
        {
            rooms.push_back({GetWorldBounds(box), &room.mReverb, room.mAir});
        }
    }
    WriteSoundRooms(file, kBreezeSound, kOpenAir, rooms);
}

static void WriteBridgeSounds(Stream &file)
{
    constexpr f32 kRide = 4.8f, kTooth = 0.2f; // seconds
    Signal ride = MakeSilence(kRide + 0.5f);
    u32 take = 0;
    // Teeth fall at 0.1, 0.3 and so on up to 4.7, 24 in all. The last grains end at 4.7 + 0.06 +
    // 0.3 = 5.06, within the 5.3 seconds of the signal.
    for (f32 time = 0.1f; time < kRide; time += kTooth)
    {
        MixInto(ride, MakeMechanism(0.2f, {0.01f, 0.05f}, 620, take++), 0.6f, time);
        MixInto(ride, MakeGrains({0.3f, 7, 400, 1500}, take), 0.2f, time + 0.06f);
    }
    MixInto(ride, MakeCreak(3), 0.9f, 0.2f);
    MixInto(ride, MakeCreak(4), 0.7f, 2.6f);
    const FadeCurve falloff = MakeFalloff(6, 60);
    const SoundEventSettings settings = {.mFlags = kPlacedFlags, .mPitch = {0.95f, 1.05f}};
    WriteComputedSound(file, {kBridgeSound, kSceneryCategory, {}, settings, &falloff}, {WithPeak(ride, -5)});
    WriteComputedSound(file,
                       {kBridgeStopSound, kSceneryCategory, {}, settings, &falloff},
                       {WithPeak(MakeModes({{74, 121, 190, 310}, 0.35f, 0.5f}, 2), -4)});
}

static void WriteWaterSounds(Stream &file)
{
    const FadeCurve leakFalloff = MakeFalloff(2.5f, 17), torrentFalloff = MakeFalloff(16, 90);
    const SoundEventSettings leak = {
        .mFlags = kPlacedFlags, .mLooping = true, .mVolume = {0.55f, 0.55f}, .mFadeInTime = 0.5f};
    WriteComputedSound(file, {kLeak, kSceneryCategory, {}, leak, &leakFalloff}, {MakeBrook(7, 41)});
    // Unlike the leak, the torrent has no occlusion flag, and it carries to 90 instead of 17.
    const SoundEventSettings torrent = {.mFlags = kSoundReverb, .mLooping = true, .mFadeInTime = 2};
    Signal roar = Filtered(MakeNoise(6, 42), Pass::Low, 420);
    MixInto(roar, MakeBrook(6, 43), 1.5f, 0);
    WriteComputedSound(file, {kTorrent, kHeraldCategory, {}, torrent, &torrentFalloff}, {WithPeak(roar, -2)});
}

void WriteSluiceSounds(Stream &file)
{
    WriteRooms(file);
    WriteBridgeSounds(file);
    WriteWaterSounds(file);
    WriteRepeatedSound(
        file, kDrips, {MakeDrip(1, true), MakeDrip(2, true), MakeDrip(3, false)}, 12, 0.9f, {0.4f, 2.5f});
    WriteRepeatedSound(file, kLighter, {MakeCreak(0), MakeCreak(1), MakeCreak(2)}, 12, 0.7f, {5, 16});
    WriteRepeatedSound(
        file, kCloth, {MakeClothRustle(0.6f, 1), MakeClothRustle(0.9f, 2), MakeClothRustle(0.4f, 3)}, 10, 0.6f, {1, 6});

    std::vector<PhononData> phonons = MakeFirePhonons(GetSluiceLamps());
    // The lighter lies across the middle, so it gets one emitter and no twin.
    phonons.push_back(MakePhonon(kLighter, At(0, 0, -2.2f), 12));
    // One factor on both coordinates gives the half turn: the cloth is at (-13.3, -0.4), before
    // the western gatehouse's banner, and at (13.3, 0.4). The radii 17, 12 and 10 repeat the
    // distances given to the sounds above.
    for (const f32 side : {-1.0f, 1.0f})
    {
        phonons.push_back(MakePhonon(kLeak, At(0, side * 14, -2.4f), 17));
        phonons.push_back(MakePhonon(kDrips, At(side * 3.6f, side * 11.8f, -2.8f), 12));
        phonons.push_back(MakePhonon(kCloth, At(side * 13.3f, side * 0.4f, 2.5f), 10));
    }
    // The fixed id lets other code address this phonon, and the radius matches the torrent's
    // falloff.
    phonons.push_back({.mGuid = kTorrentPhonon,
                       .mEvent = HashName(kTorrent),
                       .mSettings = {.mFlags = 0, // silent until the sluices open
                                     .mPosition = At(0, 0, -1.5f),
                                     .mMinDistance = 2,
                                     .mRadius = 90,
                                     .mOuterRadius = 92}});
    WritePhononChunk(file, phonons);
}
}
