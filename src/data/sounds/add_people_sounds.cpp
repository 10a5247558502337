#include "data/sounds/people_sounds.h"

#include "ai/perception/perception_record.h"
#include "ai/perception/speech_events.h"
#include "core/text/name_hash.h"
#include "core/threads/parallel_for.h"
#include "data/data_set.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/struck.h"
#include "data/sounds/surfaces.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <algorithm>
#include <cstring>
#include <string>

// Steps, cloth, locks, blows and cries. Clips refer to them by short names like "step". Each model maps these to its
// events.

namespace Kovra
{
namespace
{
constexpr Voice kUndeadVoice = {82, 0.92f, 31};
constexpr Voice kHeavyVoice = {58, 0.78f, 24, 1.3f};
constexpr Voice kSoldierVoice = {128, 1, 40, 1, 0.2f};

/// Volumes. The player's own sounds come from all sides, and leave room for those of others.
struct Loudness
{
    f32 mOthers;
    f32 mOwn = 0; // 0: players don't make this sound
};

struct EventRow
{
    const char *mName; // "Speaker.sound", or without a speaker if it serves all
    u32 mTakes;
    f32 mFullUpTo, mRange; // metres
    Loudness mVolume;
    u32 mLimit; // at a time
    Signal (*mMake)(u32 take);
    // For steps on other ground than stone: the step that this one replaces, and the ground.
    const char *mStep = nullptr;
    Stuff mGround = Stuff::Masonry;
};

template <Ground ground, Pace pace>
Signal MakeStepOf(u32 take)
{
    return MakeStep(ground, pace, take);
}

constexpr EventRow kEvents[] = {
    {"step", 6, 3, 25, {1.2f, 0.6f}, 8, MakeStepOf<Ground::Stone, Pace::Walk>},
    {"run", 6, 3, 30, {1.1f, 0.5f}, 8, MakeStepOf<Ground::Stone, Pace::Run>},
    {"step_on_wood", 5, 3, 28, {1.2f, 0.65f}, 8, MakeStepOf<Ground::Wood, Pace::Walk>, "step", Stuff::Planks},
    {"run_on_wood", 5, 3, 34, {1.2f, 0.55f}, 8, MakeStepOf<Ground::Wood, Pace::Run>, "run", Stuff::Planks},
    {"step_on_earth", 5, 3, 20, {1.2f, 0.6f}, 8, MakeStepOf<Ground::Earth, Pace::Walk>, "step", Stuff::Earth},
    {"run_on_earth", 5, 3, 26, {1.1f, 0.5f}, 8, MakeStepOf<Ground::Earth, Pace::Run>, "run", Stuff::Earth},
    {"creep", 6, 1.5f, 10, {0.6f, 0.3f}, 8, MakeStepOf<Ground::Stone, Pace::Walk>}, // sneaking is hardly heard
    {"creep_on_wood", 5, 1.5f, 12, {0.6f, 0.3f}, 8, MakeStepOf<Ground::Wood, Pace::Walk>, "creep", Stuff::Planks},
    {"creep_on_earth", 5, 1.5f, 8, {0.6f, 0.3f}, 8, MakeStepOf<Ground::Earth, Pace::Walk>, "creep", Stuff::Earth},
    {"drag", 4, 3, 25, {1.2f, 0.5f}, 8, MakeStepOf<Ground::Earth, Pace::Drag>},
    {"crawl", 3, 2, 15, {1, 0.5f}, 4, [](u32 take) { return MakeClothRustle(0.6f, take + 20); }},
    {"cloth", 4, 2, 15, {0.8f, 0.5f}, 4, [](u32 take) { return MakeClothRustle(0.35f, take); }},
    {"land", 3, 4, 30, {1.2f, 0.8f}, 4, [](u32 take) { return MakeBodyFall(take + 10); }},
    {"body_falls", 3, 4, 35, {1.3f, 1}, 4, MakeBodyFall},
    {"swing", 3, 3, 20, {1.4f, 0.8f}, 4, MakeSwing},
    {"blow", 4, 4, 30, {1.3f, 1}, 4, MakeBlow},
    {"slam", 3, 5, 50, {1.5f, 1}, 3, [](u32 take) { return MakeBlow(take + 30); }},
    {"throw", 2, 3, 15, {1, 0.8f}, 3, [](u32 take) { return MakeSwing(take + 8); }},
    {"magazine_out",
     3,
     3,
     15,
     {1.2f, 1},
     4,
     [](u32 take) {
         return MakeMechanism(0.4f, {0.01f, 0.13f}, 2600, take);
     }},
    {"magazine_in",
     3,
     3,
     15,
     {1.2f, 1},
     4,
     [](u32 take) {
         return MakeMechanism(0.4f, {0.02f, 0.09f}, 2100, take + 4);
     }},
    {"round_in",
     3,
     3,
     15,
     {1.2f, 1},
     4,
     [](u32 take) {
         return MakeMechanism(0.3f, {0.01f, 0.07f}, 3100, take + 8);
     }},
    {"bolt",
     3,
     3,
     20,
     {1.2f, 1},
     4,
     [](u32 take) {
         return MakeMechanism(0.8f, {0.01f, 0.11f, 0.235f, 0.43f, 0.55f, 0.64f}, 3000, take + 12);
     }},
    {"draw",
     3,
     3,
     12,
     {0.8f, 0.7f},
     3,
     [](u32 take) {
         return MakeMechanism(0.45f, {0.16f, 0.24f}, 1900, take + 16);
     }},
    {"stow",
     3,
     3,
     12,
     {0.8f, 0.7f},
     3,
     [](u32 take) {
         return MakeMechanism(0.45f, {0.2f, 0.31f}, 1700, take + 20);
     }},
    {"pin",
     2,
     3,
     15,
     {1.2f, 1},
     3,
     [](u32 take) {
         return MakeMechanism(0.3f, {0.01f, 0.12f}, 4300, take + 24);
     }},
    {"fuse",
     1,
     4,
     50,
     {1.8f},
     3,
     [](u32 take) {
         return WithPeak(MakeGrains({2.8f, 1600, 2500, 9000}, take), -6);
     }},
    {"Soldier.pain", 5, 4, 40, {0.8f, 0.5f}, 2, [](u32 take) { return MakeCry(kSoldierVoice, Cry::Grunt, take + 90); }},
    {"Soldier.death",
     3,
     4,
     40,
     {0.7f, 0.4f},
     2,
     [](u32 take) { return MakeCry(kSoldierVoice, Cry::Sigh, take + 100); }},
    {"Undead.growl", 4, 5, 40, {1}, 4, [](u32 take) { return MakeCry(kUndeadVoice, Cry::Attack, take); }},
    {"Undead.scream", 3, 10, 80, {1}, 3, [](u32 take) { return MakeCry(kUndeadVoice, Cry::Notice, take + 10); }},
    {"Undead.moan", 4, 5, 35, {0.8f}, 3, [](u32 take) { return MakeCry(kUndeadVoice, Cry::Moan, take + 20); }},
    {"Undead.pain", 5, 5, 45, {0.8f}, 3, [](u32 take) { return MakeCry(kUndeadVoice, Cry::Pain, take + 30); }},
    {"Undead.death", 4, 5, 50, {0.9f}, 3, [](u32 take) { return MakeCry(kUndeadVoice, Cry::Death, take + 40); }},
    {"Heavy.growl", 3, 8, 70, {1}, 2, [](u32 take) { return MakeCry(kHeavyVoice, Cry::Attack, take + 50); }},
    {"Heavy.moan", 3, 8, 60, {1}, 2, [](u32 take) { return MakeCry(kHeavyVoice, Cry::Moan, take + 60); }},
    {"Heavy.pain", 3, 8, 60, {0.9f}, 2, [](u32 take) { return MakeCry(kHeavyVoice, Cry::Pain, take + 70); }},
    {"Heavy.death", 1, 8, 90, {1}, 2, [](u32 take) { return MakeCry(kHeavyVoice, Cry::Death, take + 80); }}};

/// Audible over a fight, because other sounds are lowered meanwhile.
constexpr const char *kWarnings[] = {"fuse", "Soldier.pain", "Undead.growl", "Heavy.growl"};
}

/// Returns what the AI perceives.
static u32 GetStimulusKind(const char *name)
{
    return !std::strcmp(name, "step")                                ? StimulusKind::kStep
           : !std::strcmp(name, "run") || !std::strcmp(name, "land") ? StimulusKind::kNoise
                                                                     : StimulusKind::kNone;
}

static std::string GetEventName(const EventRow &row)
{
    return std::string("People.") + row.mName;
}

static void WriteEvents(Stream &file, const EventRow &row, const std::vector<Signal> &takes)
{
    const std::string name = GetEventName(row), own = name + kOwnSoundEnding;
    const bool isWarning =
        std::ranges::any_of(kWarnings, [&](const char *warning) { return !std::strcmp(warning, row.mName); });
    const bool isVoice = std::strchr(row.mName, '.') != nullptr;
    const char *category = isWarning ? kHeraldCategory : kEffectsCategory;
    const FadeCurve falloff = MakeFalloff(row.mFullUpTo, row.mRange);
    SoundEventSettings settings = {.mFlags =
                                       kDefaultSoundFlags | kSoundOcclusion | (isWarning ? kSoundDucksOthers : 0u),
                                   .mVolume = {0.85f * row.mVolume.mOthers, row.mVolume.mOthers},
                                   .mPitch = {0.95f, 1.05f},
                                   .mMaxDistance = row.mRange,
                                   .mAudibleDistance = row.mRange,
                                   .mRepeatInterval = isVoice ? 0.2f : 0, // several clips of one hit trigger it
                                   .mInstanceLimit = row.mLimit,
                                   .mStimulusKind = GetStimulusKind(row.mStep ? row.mStep : row.mName)};
    const std::vector<SoundChild> children =
        WriteComputedSound(file, {name.c_str(), category, {}, settings, &falloff}, takes);
    if (row.mVolume.mOwn > 0)
    {
        settings.mFlags &= ~u32(kSoundNoNearFloor | kSoundOcclusion);
        settings.mVolume = {0.85f * row.mVolume.mOwn, row.mVolume.mOwn};
        WriteSoundEventChunk(file, {own.c_str(), category, children, settings, &falloff});
    }
}

/// Sets what an enemy utters: `found` on finding a player, `heard` on only hearing one.
static void AddVoice(DataSet &data, const char *who, const char *found, const char *heard)
{
    constexpr u32 kFound[] = {11, 12, 13, 14, 15, 16, 17, 18, 19, 20}, kHeard[] = {0, 1, 2, 6, 7, 9, 10};
    const auto getEvent = [who](const char *sound) { return HashName((std::string("People.") + who + sound).c_str()); };
    std::vector<BlueprintAttributeData> speech;
    const auto add = [&](u32 occasion, const char *sound)
    { speech.push_back(BlueprintAttributeData::Hash(GetSpeechAttribute(occasion), getEvent(sound))); };
    for (const u32 occasion : kFound)
    {
        add(occasion, found);
    }
    for (const u32 occasion : kHeard)
    {
        add(occasion, heard);
    }
    data.AddBlueprint("Dialogue", {HashName(who), 0, speech});
}

void AddPeopleSounds(DataSet &data)
{
    AddVoice(data, "Undead", ".scream", ".moan");
    AddVoice(data, "Heavy", ".growl", ".moan");
    constexpr u32 kCount = std::size(kEvents);
    std::vector<Signal> takes[kCount];
    const auto make = [&](u32 i)
    {
        for (u32 take = 0; take < kEvents[i].mTakes; ++take)
        {
            takes[i].push_back(kEvents[i].mMake(take));
        }
    };
    ParallelFor(kCount, 1, make);
    ChunkFileWriter &file = data.File(Names::kLevelsFile);
    for (u32 i = 0; i < kCount; ++i)
    {
        WriteEvents(file, kEvents[i], takes[i]);
    }
}

std::vector<ModelSound> GetClipSounds(Speaker speaker)
{
    constexpr const char *kPrefixes[] = {"Soldier.", "Undead.", "Heavy."};
    const std::string own = kPrefixes[static_cast<u32>(speaker)];
    std::vector<ModelSound> sounds;
    for (const EventRow &row : kEvents)
    {
        const std::string name = row.mName;
        const size_t dot = name.find('.');
        if (dot == std::string::npos || name.compare(0, dot + 1, own) == 0)
        {
            const std::string shortName = dot == std::string::npos ? name : name.substr(dot + 1);
            const u32 id = row.mStep ? GetGroundSoundId(HashName(row.mStep), GetPhysicalClass(row.mGround))
                                     : HashName(shortName.c_str());
            const NameHash event = HashName(GetEventName(row).c_str());
            const bool hasOwn = row.mVolume.mOwn > 0;
            sounds.push_back({.mId = id,
                              .mMaxDistance = row.mRange,
                              .mEvent = hasOwn ? HashNameContinue(event, kOwnSoundEnding) : event,
                              .mOtherEvent = hasOwn ? event : 0});
        }
    }
    std::sort(sounds.begin(), sounds.end(), [](const ModelSound &a, const ModelSound &b) { return a.mId < b.mId; });
    return sounds;
}
}
