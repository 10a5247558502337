#include "data/data_set.h"

#include "audio/dialogue/dialogue_data.h"
#include "core/text/name_hash.h"
#include "data/sounds/game_sounds.h"
#include "gui/core/gui_sounds.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

// Soft mallets on wooden bars, tuned to D and A: up for yes, down for back.

namespace Kovra
{
namespace
{
constexpr f32 kD3 = 146.83f, kA3 = 220, kD4 = 293.66f, kA4 = 440, kD5 = 587.33f, kA5 = 880;

struct MenuSound
{
    const char *mName;
    f32 mPeak;  // decibels
    f32 mDecay; // seconds
    f32 mFirstHertz;
    f32 mSecondHertz = 0; // 0: one stroke
};

// In the order of GUISound.
constexpr MenuSound kSounds[] = {
    {"Menu.Move", -22, 0.11f, kD5},
    {"Menu.Accept", -17, 0.5f, kA4, kD5},
    {"Menu.Back", -19, 0.35f, kA4, kD4},
    {"Menu.ValueChanged", -23, 0.08f, kA5},
    {"Menu.Refused", -18, 0.16f, kA3, kD3},
    {"Menu.PointerMove", -27, 0.08f, kD5},
};
static_assert(std::size(kSounds) == u32(GUISound::Count));

// In the game. A low beat when an enemy notices the player, and a sigh of relief when he loses track.
constexpr MenuSound kHUDSounds[] = {
    {"HUD.Noticed", -17, 0.45f, kD3 / 2, kD3},
    {"HUD.Lost", -24, 0.6f, kA3, kD3},
    {"HUD.NewObjective", -20, 0.8f, kD4, kA4},
    {"HUD.DoneObjective", -19, 0.9f, kA4, kD5},
    {"HUD.Marked", -24, 0.2f, kD5, kA5},
    {"HUD.Unmarked", -27, 0.15f, kA5, kD5},
};
}

static void Strike(Signal &sound, f32 hertz, f32 decay, f32 time)
{
    MixInto(sound, MakeTone({hertz, decay}), 1, time);
    MixInto(sound, MakeTone({hertz * 4, decay / 4, 0.001f}), 0.2f, time); // a bar's first overtone
    MixInto(sound, Filtered(Struck(MakeNoise(0.02f, 1), 0.001f), Pass::Band, hertz * 2), 0.6f, time);
}

static Signal MakeMenuSound(const MenuSound &row)
{
    constexpr f32 kSecondStroke = 0.07f; // seconds
    Signal sound = MakeSilence(row.mDecay + kSecondStroke);
    Strike(sound, row.mFirstHertz, row.mDecay, 0);
    if (row.mSecondHertz != 0)
    {
        Strike(sound, row.mSecondHertz, row.mDecay, kSecondStroke);
    }
    return WithPeak(sound, row.mPeak);
}

/// A slow heartbeat, for as long as a friend is down.
static Signal MakeHeart()
{
    constexpr f32 kBeat = 1.4f, kSecondStroke = 0.28f; // seconds
    Signal sound = MakeSilence(kBeat);
    MixInto(sound, MakeTone({.mHertz = 92, .mDecay = 0.2f, .mAttack = 0.01f, .mGlide = 0.8f}));
    MixInto(sound, MakeTone({.mHertz = 78, .mDecay = 0.24f, .mAttack = 0.01f, .mGlide = 0.8f}), 0.7f, kSecondStroke);
    return WithPeak(sound, -20);
}

/// Two pipes that beat against each other, one short call and a long one.
static Signal MakeWhistle()
{
    constexpr f32 kShort = 0.1f, kLong = 0.42f; // seconds
    Signal sound = MakeSilence(kShort + kLong);
    for (const f32 hertz : {2230.0f, 2264.0f})
    {
        MixInto(sound, MakeTone({hertz * 0.94f, kShort, 0.012f}));
        MixInto(sound, MakeTone({.mHertz = hertz, .mDecay = kLong, .mAttack = 0.03f, .mGlide = 0.97f}), 1, kShort);
    }
    MixInto(sound, Filtered(Struck(MakeNoise(kLong, 3), 0.03f), Pass::Band, 2240, 4), 0.3f, kShort);
    return WithPeak(sound, -20);
}

void AddMenuSounds(DataSet &data)
{
    // A repeating key, or a pointer that sweeps over a list, doesn't rattle.
    constexpr SoundEventSettings kSettings = {
        .mFlags = 0, .mOutputMode = VoiceOutputMode::DistanceOnly, .mRepeatInterval = 0.03f};
    ChunkFileWriter &file = data.File(Names::kMenuSoundsFile);
    std::vector<NameHash> table;
    for (const MenuSound &row : kSounds)
    {
        WriteComputedSound(file, {row.mName, kMenuCategory, {}, kSettings}, {MakeMenuSound(row)});
        table.push_back(HashName(row.mName));
    }
    constexpr SoundEventSettings kSeldom = {
        .mFlags = 0, .mOutputMode = VoiceOutputMode::DistanceOnly, .mRepeatInterval = 1.5f}; // one for a whole group
    for (const MenuSound &row : kHUDSounds)
    {
        WriteComputedSound(file, {row.mName, kMenuCategory, {}, kSeldom}, {MakeMenuSound(row)});
    }
    WriteComputedSound(file, {Names::kWhistleSound, "Speech", {}, kSeldom}, {MakeWhistle()});
    constexpr SoundEventSettings kHeart = {.mFlags = 0,
                                           .mLooping = true,
                                           .mFadeInTime = 0.5f,
                                           .mFadeOutTime = 0.5f,
                                           .mOutputMode = VoiceOutputMode::DistanceOnly};
    WriteComputedSound(file, {"HUD.FriendDown", kEffectsCategory, {}, kHeart}, {MakeHeart()});
    constexpr SoundEventSettings kSample = {
        .mFlags = 0, .mOutputMode = VoiceOutputMode::DistanceOnly, .mRepeatInterval = 0.2f};
    WriteComputedSound(
        file, {kEffectsSample, kEffectsCategory, {}, kSample}, {MakeMenuSound({nullptr, -14, 0.3f, kD3, kA3})});
    WriteComputedSound(file, {kSpeechSample, "Speech", {}, kSample}, {MakeWhistle()});
    WriteComputedSound(file, {kFriendsSample, "Voice", {}, kSample}, {MakeMenuSound({nullptr, -17, 0.3f, kD4, kD4})});
    // There are no recorded voices: after the whistle, a line stays for as long as it takes to read.
    DialogueTypeSettings speech;
    speech.mFlags = DialogueTypeSettings::HeardEverywhere | DialogueTypeSettings::LastsAsLongAsItsText;
    speech.mIntroSound = HashName(Names::kWhistleSound);
    WriteDialogueType(file, "default", speech, "Speech", {});
    WriteGUISoundTable(file, table);
}
}
