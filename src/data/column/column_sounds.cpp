#include "data/column/column_sounds.h"

#include "data/column/column_plan.h"
#include "data/column/valley.h"
#include "data/level/blocks.h"
#include "data/level/level_sounds.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/nature.h"
#include "data/sounds/struck.h"

#include <vector>

// In the mist, players hear where they are before they see it: the brook before the mill, a loose saw blade in the
// sawmill, stones in the quarry, and more and more wind towards the pass. Between them there are only woods.

namespace Kovra
{
namespace
{
constexpr char kBrook[] = "Column.Brook", kBeams[] = "Column.Beams", kSaw[] = "Column.Saw";
constexpr char kPebbles[] = "Column.Pebbles", kCrane[] = "Column.Crane";
constexpr char kTrunks[] = "Column.Trunks", kOwl[] = "Column.Owl";

// In the order of ReverbSettings.
constexpr NamedReverbPreset kWoods = {"Column.Woods", {-1000, -900, 0, 1.5f, 0.35f, -1300, 0.09f, -1300}};
constexpr NamedReverbPreset kMill = {"Column.Mill", {-850, -350, 0, 1.3f, 0.6f, -300, 0.012f, -250}};
constexpr NamedReverbPreset kSawmill = {"Column.Sawmill", {-950, -700, 0, 1, 0.45f, -350, 0.018f, -500}};
constexpr NamedReverbPreset kQuarry = {"Column.Quarry", {-900, -350, 0, 2.1f, 0.6f, -350, 0.05f, -650}};

constexpr f32 kOwlRange = 90, kTrunkRange = 24;                                        // metres
constexpr Vector2 kOwls[] = {{120, -42}, {255, 40}, {520, 45}, {735, -40}, {955, 44}}; // north, beside the road
constexpr Vector2 kOldTrunks[] = {
    {95, 11}, {175, -12}, {285, 11}, {470, -13}, {560, 12}, {705, -12}, {775, 13}, {915, -13}, {1000, 15}, {1065, -14}};
}

static void WriteRooms(Stream &file)
{
    const SoundRoom rooms[] = {{GetWorldBounds({9, 16.8f, 406.6f, 417.4f, 0.25f, 5.6f}), &kMill, kDraughtSound},
                               {GetWorldBounds({-44.6f, -33.4f, 632.4f, 651.6f, 5.6f, 9.8f}), &kSawmill, kDraughtSound},
                               {GetWorldBounds({16, 66, 838, 878, 8, 24}), &kQuarry},
                               {GetWorldBounds({-120, 160, 1090, 1400, -10, 120}), nullptr, kPassWindSound, 140}};
    WriteSoundRooms(file, kForestWindSound, kWoods, rooms);
}

/// One long call, a pause, and a trembling one.
static Signal MakeOwl(u32 take)
{
    constexpr f32 kSecond = 2.1f; // seconds until the second call
    const f32 hertz = Roll(take, 0, 380, 430);
    const auto call = [&](f32 seconds, f32 glide)
    {
        Signal sound = MakeTone({hertz, 1.7f * seconds, 0.25f * seconds, glide});
        MixInto(sound, MakeTone({2 * hertz, 1.2f * seconds, 0.3f * seconds, glide}), 0.12f);
        const Signal breath = Filtered(MakeNoise(seconds, take), Pass::Band, hertz, 6);
        MixInto(sound, Struck(breath, 0.3f * seconds), 0.5f);
        return sound;
    };
    Signal sound = MakeSilence(5);
    MixInto(sound, call(0.7f, 0.93f), 1);
    MixInto(sound, call(0.16f, 0.97f), 0.4f, kSecond);
    for (u32 wave = 0; wave < 9; ++wave)
    {
        const f32 strength = wave < 3 ? 0.3f + 0.2f * static_cast<f32>(wave) : 0.9f;
        MixInto(sound, call(0.13f, 1.02f), strength, kSecond + 0.5f + 0.115f * static_cast<f32>(wave));
    }
    return WithPeak(sound, -9);
}

/// A draught moves a loose blade against its bench.
static Signal MakeSaw(u32 take)
{
    Signal sound = MakeModes({{310, 815, 1540, 2480}, 1.6f, 0.4f}, take);
    MixInto(sound, MakeGrains({0.4f, 9, 1500, 4200}, take), 0.25f);
    return WithPeak(sound, -13);
}

/// The chain takes the strain of the block.
static Signal MakeCrane(u32 take)
{
    Signal sound = MakeCreak(take);
    MixInto(sound, MakeMechanism(0.7f, {0.05f, 0.21f, 0.5f}, 1300, take), 0.4f, 0.3f);
    return sound;
}

static void WriteEvents(Stream &file)
{
    // No occlusion: a ray to the centre says nothing about the brook's whole length.
    const SoundEventSettings brook = {
        .mFlags = kSoundEnvironment, .mLooping = true, .mVolume = {0.55f, 0.55f}, .mFadeInTime = 0.5f};
    WriteComputedSound(file, {kBrook, kSceneryCategory, {}, brook}, {MakeBrook(11, 50)});
    const auto repeat =
        [&file](const char *name, Signal (*make)(u32 take), f32 range, f32 volume, const SoundRange &pause) {
            WriteRepeatedSound(file, name, {make(0), make(1), make(2)}, range, volume, pause);
        };
    const auto makePebbles = [](u32 take) { return WithPeak(MakeGrains({1.6f, 16, 500, 2600}, take), -12); };
    repeat(kBeams, MakeCreak, 13, 0.7f, {4, 14});
    repeat(kSaw, MakeSaw, 22, 0.8f, {5, 15});
    repeat(kPebbles, makePebbles, 26, 0.8f, {6, 20});
    repeat(kCrane, MakeCrane, 24, 0.8f, {5, 14});
    repeat(kTrunks, MakeCreak, kTrunkRange, 0.6f, {6, 22});
    repeat(kOwl, MakeOwl, kOwlRange, 0.8f, {14, 40});
}

void WriteColumnSounds(Stream &file)
{
    WriteRooms(file);
    WriteEvents(file);

    const std::vector<PlanLamp> lamps = GetColumnLamps();
    std::vector<PhononData> phonons = MakeFirePhonons(lamps);
    PhononData &brook =
        phonons.emplace_back(MakePhonon(kBrook, At(FindRoadMiddle(kFordNorth), kFordNorth, GetWaterHeight()), 0));
    brook.mSettings.mFlags |= kPhononIsBox;
    brook.mSettings.mInnerHalfExtents = {50, 3, 3};
    brook.mSettings.mHalfExtents = {80, 16, 44};

    phonons.push_back(MakePhonon(kBeams, At(12.4f, 412, 4.6f), 13));
    phonons.push_back(MakePhonon(kBeams, At(-43, 649, 9), 13));
    phonons.push_back(MakePhonon(kSaw, At(-37.5f, 644.3f, 7), 22));
    phonons.push_back(MakePhonon(kPebbles, At(47, 866, 12), 26));
    phonons.push_back(MakePhonon(kPebbles, At(28, 873, 10), 26));
    phonons.push_back(MakePhonon(kCrane, At(47, 856, 19), 24));
    for (const Vector2 &place : kOldTrunks)
    {
        phonons.push_back(MakePhonon(kTrunks, FindPlaceByRoad(place.x, place.y) + kWorldUp * 5, kTrunkRange));
    }
    for (const Vector2 &place : kOwls)
    {
        phonons.push_back(MakePhonon(kOwl, FindPlaceByRoad(place.x, place.y) + kWorldUp * 9, kOwlRange));
    }
    WritePhononChunk(file, phonons);
}
}
