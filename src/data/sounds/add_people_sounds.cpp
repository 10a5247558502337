#include "data/sounds/people_sounds.h"

#include "ai/perception/perception_record.h"
#include "ai/perception/speech_events.h"
#include "core/text/name_hash.h"
#include "core/threads/parallel_for.h"
#include "data/data_set.h"
#include "data/level/fort_plan.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/struck.h"
#include "data/sounds/surfaces.h"
#include "resources/chunks/chunk_file_writer.h"

#include <algorithm>
#include <cstring>
#include <string>

// Steps, cloth, locks, blows and cries. Clips ask for them by short names: "step". Each model says which event
// that is on it.

namespace Kovra
{
namespace
{
constexpr Voice kUndeadVoice = {82, 0.92f, 31};
constexpr Voice kHeavyVoice = {58, 0.78f, 24, 1.3f};

struct EventRow
{
    const char *mName; // "Speaker.sound", or without a speaker for all
    u32 mTakes;
    f32 mFullUpTo, mRange; // metres
    f32 mVolume;
    u32 mLimit; // at a time
    Signal (*mMake)(u32 take);
    // Of steps that sound otherwise than on stone: which, and where.
    const char *mStep = nullptr;
    Stuff mGround = Stuff::Masonry;
};

constexpr EventRow kEvents[] = {
    {"step", 6, 3, 25, 0.6f, 8, [](u32 take) { return MakeStep(Ground::Stone, Pace::Walk, take); }},
    {"run", 6, 3, 30, 0.75f, 8, [](u32 take) { return MakeStep(Ground::Stone, Pace::Run, take); }},
    {"step_on_wood",
     5,
     3,
     28,
     0.7f,
     8,
     [](u32 take) { return MakeStep(Ground::Wood, Pace::Walk, take); },
     "step",
     Stuff::Planks},
    {"run_on_wood",
     5,
     3,
     34,
     0.85f,
     8,
     [](u32 take) { return MakeStep(Ground::Wood, Pace::Run, take); },
     "run",
     Stuff::Planks},
    {"step_on_earth",
     5,
     3,
     20,
     0.55f,
     8,
     [](u32 take) { return MakeStep(Ground::Earth, Pace::Walk, take); },
     "step",
     Stuff::Earth},
    {"run_on_earth",
     5,
     3,
     26,
     0.7f,
     8,
     [](u32 take) { return MakeStep(Ground::Earth, Pace::Run, take); },
     "run",
     Stuff::Earth},
    {"drag", 4, 3, 25, 0.9f, 8, [](u32 take) { return MakeStep(Ground::Earth, Pace::Drag, take); }},
    {"crawl", 3, 2, 15, 0.7f, 4, [](u32 take) { return MakeClothRustle(0.6f, take + 20); }},
    {"cloth", 4, 2, 15, 0.6f, 4, [](u32 take) { return MakeClothRustle(0.35f, take); }},
    {"land", 3, 4, 30, 0.9f, 4, [](u32 take) { return MakeBodyFall(take + 10); }},
    {"body_falls", 3, 4, 35, 1, 4, MakeBodyFall},
    {"swing", 3, 3, 20, 1, 4, MakeSwing},
    {"blow", 4, 4, 30, 1, 4, MakeBlow},
    {"slam", 3, 5, 50, 1, 3, [](u32 take) { return MakeBlow(take + 30); }},
    {"throw", 2, 3, 15, 0.8f, 3, [](u32 take) { return MakeSwing(take + 8); }},
    {"magazine_out",
     2,
     3,
     15,
     0.8f,
     4,
     [](u32 take) {
         return MakeMechanism(0.4f, {0.01f, 0.13f}, 2600, take);
     }},
    {"magazine_in",
     2,
     3,
     15,
     0.9f,
     4,
     [](u32 take) {
         return MakeMechanism(0.4f, {0.02f, 0.09f}, 2100, take + 4);
     }},
    {"round_in",
     3,
     3,
     15,
     0.8f,
     4,
     [](u32 take) {
         return MakeMechanism(0.3f, {0.01f, 0.07f}, 3100, take + 8);
     }},
    {"bolt",
     3,
     3,
     20,
     0.9f,
     4,
     [](u32 take) {
         return MakeMechanism(0.8f, {0.01f, 0.11f, 0.235f, 0.43f, 0.55f, 0.64f}, 3000, take + 12);
     }},
    {"draw",
     2,
     3,
     12,
     0.6f,
     3,
     [](u32 take) {
         return MakeMechanism(0.45f, {0.16f, 0.24f}, 1900, take + 16);
     }},
    {"stow",
     2,
     3,
     12,
     0.6f,
     3,
     [](u32 take) {
         return MakeMechanism(0.45f, {0.2f, 0.31f}, 1700, take + 20);
     }},
    {"pin",
     2,
     3,
     15,
     0.7f,
     3,
     [](u32 take) {
         return MakeMechanism(0.3f, {0.01f, 0.12f}, 4300, take + 24);
     }},
    {"fuse",
     1,
     4,
     50,
     0.9f,
     3,
     [](u32 take) {
         return WithPeak(MakeGrains({2.8f, 1600, 2500, 9000}, take), -6);
     }},
    {"Undead.growl", 4, 5, 40, 0.9f, 4, [](u32 take) { return MakeCry(kUndeadVoice, Cry::Attack, take); }},
    {"Undead.scream", 3, 10, 80, 1, 3, [](u32 take) { return MakeCry(kUndeadVoice, Cry::Notice, take + 10); }},
    {"Undead.moan", 4, 5, 35, 0.8f, 3, [](u32 take) { return MakeCry(kUndeadVoice, Cry::Moan, take + 20); }},
    {"Undead.pain", 4, 5, 45, 0.9f, 3, [](u32 take) { return MakeCry(kUndeadVoice, Cry::Pain, take + 30); }},
    {"Undead.death", 3, 5, 50, 1, 3, [](u32 take) { return MakeCry(kUndeadVoice, Cry::Death, take + 40); }},
    {"Heavy.growl", 3, 8, 70, 1, 2, [](u32 take) { return MakeCry(kHeavyVoice, Cry::Attack, take + 50); }},
    {"Heavy.moan", 2, 8, 60, 1, 2, [](u32 take) { return MakeCry(kHeavyVoice, Cry::Moan, take + 60); }},
    {"Heavy.pain", 3, 8, 60, 1, 2, [](u32 take) { return MakeCry(kHeavyVoice, Cry::Pain, take + 70); }},
    {"Heavy.death", 1, 8, 90, 1, 2, [](u32 take) { return MakeCry(kHeavyVoice, Cry::Death, take + 80); }}};
}

/// What the dead hear of it.
static u32 GetStimulusKind(const char *name)
{
    return !std::strcmp(name, "step")                                ? StimulusKind::kStep
           : !std::strcmp(name, "run") || !std::strcmp(name, "land") ? StimulusKind::kNoise
                                                                     : StimulusKind::kNone;
}

static void WriteEvent(Stream &file, const EventRow &row, const std::vector<Signal> &takes)
{
    const std::string name = std::string("People.") + row.mName;
    const FadeCurve falloff = MakeFalloff(row.mFullUpTo, row.mRange);
    const SoundEventSettings settings = {.mFlags = kDefaultSoundFlags | kSoundOcclusion,
                                         .mVolume = {0.85f * row.mVolume, row.mVolume},
                                         .mPitch = {0.96f, 1.04f},
                                         .mMaxDistance = row.mRange,
                                         .mAudibleDistance = row.mRange,
                                         .mInstanceLimit = row.mLimit,
                                         .mStimulusKind = GetStimulusKind(row.mStep ? row.mStep : row.mName)};
    WriteComputedSound(file, {name.c_str(), kEffectsCategory, {}, settings, &falloff}, takes);
}

/// What somebody utters when he finds a player, and when he only hears one.
static void AddVoice(DataSet &data, const char *who, const char *found, const char *heard)
{
    constexpr u32 kFound[] = {11, 12, 13, 14, 15, 16, 17, 18, 19, 20}, kHeard[] = {0, 1, 2, 6, 7, 9, 10};
    const auto getEvent = [who](const char *sound) { return HashName((std::string("People.") + who + sound).c_str()); };
    std::vector<BlueprintAttributeData> speech;
    const auto add = [&](u32 occasion, const char *sound)
    {
        speech.push_back(BlueprintAttributeData::Hash("", getEvent(sound)));
        speech.back().mName = GetSpeechAttribute(occasion);
    };
    for (const u32 occasion : kFound)
    {
        add(occasion, found);
    }
    for (const u32 occasion : kHeard)
    {
        add(occasion, heard);
    }
    data.AddBlueprint("Dialogue", {HashName(who), 0, {speech.data(), static_cast<u32>(speech.size())}});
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
    ChunkFileWriter &file = data.File(kFortFile);
    for (u32 i = 0; i < kCount; ++i)
    {
        WriteEvent(file, kEvents[i], takes[i]);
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
            sounds.push_back({.mId = id, .mMaxDistance = row.mRange, .mEvent = HashName(("People." + name).c_str())});
        }
    }
    std::sort(sounds.begin(), sounds.end(), [](const ModelSound &a, const ModelSound &b) { return a.mId < b.mId; });
    return sounds;
}
}
