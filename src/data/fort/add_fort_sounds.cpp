#include "data/fort/fort_sounds.h"

#include "audio/space/ambient_zones.h"
#include "audio/space/phonon_chunk.h"
#include "audio/space/reverb_blend.h"
#include "audio/space/reverb_zones.h"
#include "data/data_set.h"
#include "data/fort/deeds.h"
#include "data/fort/fort_plan.h"
#include "data/fort/heralds.h"
#include "data/fort/siege.h"
#include "data/level/level_sounds.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/nature.h"
#include "data/sounds/struck.h"
#include "resources/chunks/chunk_file_writer.h"

// Wind is an ambient sound; fires, drips and the brook are phonons. All places are taken from the fort's plan.

namespace Kovra
{
namespace
{
// In the order of ReverbSettings.
constexpr NamedReverbPreset kOpenAir = {"Fort.OpenAir", {-1000, -700, 0, 1.2f, 0.5f, -1100, 0.06f, -1400}};
constexpr NamedReverbPreset kHall = {"Fort.Hall", {-800, -400, 0, 1.7f, 0.6f, -400, 0.02f, -100}};
constexpr NamedReverbPreset kCellar = {"Fort.Cellar", {-900, -200, 0, 2.6f, 0.75f, -100, 0.008f, 200}};
constexpr NamedReverbPreset kStairwell = {"Fort.Stairwell", {-700, -300, 0, 2.1f, 0.7f, -200, 0.012f, 0}};

struct Room
{
    const char *mView; // a view from inside the room
    const char *mAir;
    const NamedReverbPreset &mReverb;
};

constexpr Room kRooms[] = {
    {"hall", kDraughtSound, kHall},
    {"cellar", kCellarAirSound, kCellar},
    {"tower_stairs", kDraughtSound, kStairwell},
};

constexpr char kWellDrips[] = "Fort.WellDrips";
constexpr char kCellarDrips[] = "Fort.CellarDrips";
constexpr char kBrook[] = "Fort.Brook";

constexpr f32 kDripRange = 13; // metres

constexpr u32 kPlacedFlags = kSoundOcclusion | kSoundReverb | kSoundEnvironment;
}

static Bounds ToBounds(const PlanBox &box)
{
    return {{box.mWest, box.mEast}, {-box.mTop, -box.mBottom}, {box.mSouth, box.mNorth}};
}

static Bounds Widened(Bounds box, const Vector3 &margin)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        box[axis] = {box[axis].mMin - margin[axis], box[axis].mMax + margin[axis]};
    }
    return box;
}

/// Returns the last piece of the plan that passes the test.
template <class Test>
static Bounds FindPiece(Stream &file, Test &&test)
{
    const Piece *found = nullptr;
    for (const Piece &piece : GetFortPieces())
    {
        found = test(piece) ? &piece : found;
    }
    if (!found)
    {
        file.Fail("the plan lacks a place that has a sound");
    }
    return found ? ToBounds(found->mBox) : Bounds();
}

/// Returns the hollow that contains the view's camera.
static Bounds FindRoom(Stream &file, const char *viewName)
{
    Bounds eye;
    if (const FortView *view = FindFortView(viewName))
    {
        eye.IncludePoint(view->mEye);
    }
    return FindPiece(
        file, [&](const Piece &piece) { return piece.mShape == Shape::Hollow && ToBounds(piece.mBox).Overlaps(eye); });
}

static void WriteAmbientZones(Stream &file)
{
    constexpr Vector3 kThroughDoors = {0.9f, 0.5f, 0.9f};
    Bounds bridge = FindPiece(file, [](const Piece &piece) { return piece.mShape == Shape::Bridge; });
    bridge.IncludeBounds(FindPiece(file, [](const Piece &piece) { return piece.mShape == Shape::BridgeSpan; }));
    const Bounds overRavine = Widened(bridge, {30, 4, -3});
    std::vector<AmbientZone> zones = {
        {.mSample = HashName(kRavineWindSound), .mInnerBox = overRavine, .mOuterBox = Widened(overRavine, {30, 9, 8})},
        {.mSample = HashName(kTowerWindSound),
         .mShape = AmbientShape::Sphere,
         .mCentre = kFortTowerTop + kWorldUp * 2,
         .mInnerRadius = 6,
         .mOuterRadius = 17}};
    for (const Room &room : kRooms)
    {
        const Bounds inside = FindRoom(file, room.mView);
        zones.push_back({.mSample = HashName(room.mAir),
                         .mPriority = 1,
                         .mInnerBox = inside,
                         .mOuterBox = Widened(inside, kThroughDoors)});
    }
    for (u32 i = 0; i < zones.size(); ++i)
    {
        zones[i].mId = i + 1;
    }
    WriteAmbientZoneChunk(file, {HashName(kBreezeSound)}, zones);
}

static void WriteReverb(Stream &file)
{
    constexpr u32 kCount = std::size(kRooms);
    constexpr Vector3 kHalfAWall = {0.3f, 0.2f, 0.3f};
    NamedReverbPreset presets[kCount + 1] = {kOpenAir};
    ReverbZoneData zones[kCount + 1] = {{{.mId = 1, .mPreset = HashName(kOpenAir.mName), .mIsDefault = true}}};
    ZoneShape shapes[kCount];
    for (u32 i = 0; i < kCount; ++i)
    {
        presets[i + 1] = kRooms[i].mReverb;
        shapes[i] = {Widened(FindRoom(file, kRooms[i].mView), kHalfAWall)};
        zones[i + 1] = {{.mId = i + 2, .mPreset = HashName(kRooms[i].mReverb.mName)}, {&shapes[i], 1}};
    }
    WriteReverbPresetChunk(file, presets);
    WriteReverbZoneChunk(file, zones);
}

static void WriteDrips(Stream &file, const char *name, bool isInShaft, const SoundRange &pause)
{
    std::vector<Signal> takes;
    for (u32 seed = 0; seed < 5; ++seed)
    {
        takes.push_back(MakeDrip(seed, isInShaft));
    }
    const FadeCurve falloff = MakeFalloff(2.5f, kDripRange);
    const SoundEventSettings settings = {.mFlags = kPlacedFlags | kSoundRestarts,
                                         .mLooping = true,
                                         .mVolume = {0.45f, 1},
                                         .mPitch = isInShaft ? SoundRange{0.7f, 0.9f} : SoundRange{0.85f, 1.2f},
                                         .mDelay = pause};
    WriteComputedSound(file, {name, kSceneryCategory, {}, settings, &falloff}, takes);
}

/// A pawl that clicks over the teeth of its wheel, and chains that creak; then the platform comes to rest.
static void WriteHoist(Stream &file)
{
    constexpr f32 kRide = 4.6f, kTooth = 0.23f; // seconds
    Signal ride = MakeSilence(kRide + 0.4f);
    u32 take = 0;
    for (f32 time = 0.1f; time < kRide; time += kTooth)
    {
        MixInto(ride, MakeMechanism(0.2f, {0.01f, 0.04f}, 900, take++), 0.6f, time);
        MixInto(ride, MakeGrains({0.25f, 5, 250, 700}, take), 0.25f, time + 0.05f);
    }
    const FadeCurve falloff = MakeFalloff(2.5f, 25);
    const SoundEventSettings settings = {.mFlags = kPlacedFlags, .mPitch = {0.95f, 1.05f}};
    WriteComputedSound(file, {kHoistSound, kSceneryCategory, {}, settings, &falloff}, {WithPeak(ride, -8)});
    WriteComputedSound(file,
                       {kHoistStopSound, kSceneryCategory, {}, settings, &falloff},
                       {WithPeak(MakeStep(Ground::Wood, Pace::Run, 7), -6)});
}

/// Dry axles that squeal once a turn, rims that grind over stones, and kegs that knock against each other.
static void WriteCart(Stream &file)
{
    constexpr f32 kTurn = 3.14f; // seconds
    Signal ride =
        Multiplied(Filtered(MakeNoise(3 * kTurn, 31), Pass::Band, 170, 0.6f), MakeSwell(3 * kTurn, 3, 5, 0.4f, 1));
    ride = WithPeak(ride, -9);
    for (u32 turn = 0; turn < 3; ++turn)
    {
        const f32 start = kTurn * static_cast<f32>(turn);
        for (const auto &[time, hertz] : {std::pair{0.2f, 540.0f}, {0.9f, 610.0f}, {1.9f, 470.0f}})
        {
            const Signal pitch = MakeSwell(0.55f, 4, turn, 0.92f * hertz, 1.1f * hertz);
            const Signal squeal = Filtered(Struck(MakeNoise(0.55f, 3 * turn + 1), 0.12f), Pass::Band, pitch, 40);
            MixInto(ride, WithPeak(squeal, 0), 0.5f, start + time);
        }
        for (u32 knock = 0; knock < 5; ++knock)
        {
            const Modes keg = {{190, 310, 450}, 0.08f, 0.03f};
            MixInto(ride, WithPeak(MakeModes(keg, 5 * turn + knock), 0), 0.28f, start + 0.6f * static_cast<f32>(knock));
            MixInto(ride,
                    MakeGrains({0.3f, 12, 400, 2200}, 5 * turn + knock),
                    0.2f,
                    start + 0.6f * static_cast<f32>(knock));
        }
    }
    const FadeCurve falloff = MakeFalloff(9, 110);
    const SoundEventSettings settings = {.mFlags = kPlacedFlags, .mLooping = true, .mFadeInTime = 0.5f};
    WriteComputedSound(file, {kCartSound, kSceneryCategory, {}, settings, &falloff}, {WithPeak(ride, -2)});
}

static void WriteEvents(Stream &file)
{
    WriteHoist(file);
    WriteSiegeSounds(file);
    WriteCart(file);
    WriteDrips(file, kWellDrips, true, {0.3f, 1.8f});
    WriteDrips(file, kCellarDrips, false, {0.9f, 3.5f});

    // No occlusion: a ray to the centre says nothing about the brook's whole length.
    const SoundEventSettings brook = {
        .mFlags = kSoundEnvironment, .mLooping = true, .mVolume = {0.7f, 0.7f}, .mFadeInTime = 0.5f};
    WriteComputedSound(file, {kBrook, kSceneryCategory, {}, brook}, {MakeBrook(9, 30)});
}

static void WritePhonons(Stream &file)
{
    PhononData brook = MakePhonon(kBrook, kFortRavine, 0);
    brook.mSettings.mFlags |= kPhononIsBox;
    brook.mSettings.mInnerHalfExtents = {60, 2, 1};
    brook.mSettings.mHalfExtents = {90, 19, 18};
    std::vector<PhononData> phonons = {brook, MakePhonon(kWellDrips, kFortWell + kWorldUp * 0.9f, kDripRange)};

    const std::vector<PhononData> fires = MakeFirePhonons(GetFortLamps());
    phonons.insert(phonons.end(), fires.begin(), fires.end());

    WriteHeralds(file, phonons);
    WriteDeeds(file, phonons);

    // From its stairs on, but not through the floor of the hall.
    constexpr f32 kFade = 1.5f;
    const Bounds cellar = FindRoom(file, "cellar");
    VolumeShapeSet inCellar;
    inCellar.AddShape(new VolumeBox(Widened(cellar, {kFade, kFade, kFade})));
    for (const Vector3 &part : {Vector3{-0.55f, 0.9f, -0.6f}, Vector3{0.1f, 0.9f, 0.5f}, Vector3{0.7f, 0.9f, -0.3f}})
    {
        const Vector3 half = cellar.GetHalfExtents();
        const Vector3 puddle = cellar.GetCentre() + Vector3{part.x * half.x, part.y * half.y, part.z * half.z};
        PhononData &drips = phonons.emplace_back(MakePhonon(kCellarDrips, puddle, kDripRange));
        drips.mSettings.mFlags |= kPhononHasZone;
        drips.mSettings.mZoneFadeDistance = kFade;
        drips.mShapes = &inCellar;
    }
    WritePhononChunk(file, phonons);
}

void AddFortSounds(DataSet &data)
{
    ChunkFileWriter &file = data.File(kFortFile);
    WriteEvents(file);
    WritePhonons(file);
    WriteAmbientZones(file);
    WriteReverb(file);
}
}
