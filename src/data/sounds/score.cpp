#include "data/sounds/score.h"

#include "data/textures/noise.h"

#include <cmath>

namespace Kovra
{
namespace
{
/// A chord for two bars of four beats.
struct Chord
{
    f32 mBass;
    f32 mVoices[3]; // from low to high
};
constexpr Chord kChords[] = {{38, {45, 50, 53}},  // D minor
                             {36, {45, 48, 52}},  // A minor over C
                             {34, {43, 46, 50}},  // G minor over B flat
                             {33, {45, 50, 52}},  // A with a fourth, which then falls
                             {38, {45, 50, 53}},  // D minor
                             {34, {46, 50, 53}},  // B flat
                             {31, {46, 51, 55}},  // E flat over G
                             {33, {45, 49, 55}}}; // A with its seventh
constexpr u32 kSuspended = 3;
constexpr f32 kChordBeats = 8;

constexpr Section kStrings = {5, 1.5f, 1.7f, 0.0035f, 0.8f};
constexpr Section kBasses = {3, 0.5f, 0.9f, 0.001f, 0.25f};
constexpr Section kShortBows = {4, 0.018f, 0.13f, 0, 0.45f};
constexpr Section kTrombones = {3, 0.22f, 0.5f, 0.002f, 0.5f, 0.012f};
constexpr Section kViolins = {5, 0.5f, 0.7f, 0.004f, 0.9f};
constexpr Section kFewViolins = {2, 0.35f, 0.9f, 0.005f, 0.35f, 0.004f};
constexpr Section kMen = {6, 0.9f, 1.1f, 0.006f, 0.7f, 0.02f};

// Tuned to A and D, which are in most of the chords.
constexpr Drum kGreatDrum = {55, 1.5f, 260, 0.5f};
constexpr Drum kWarDrum = {73.4f, 0.8f, 520, 0.6f};
constexpr Drum kMuffledDrum = {110, 0.4f, 620, 0.65f};
}

/// Calls `play` for each voice of a chord, with its beats. The suspended voice resolves in the second half.
template <class Play>
static void ForEachVoice(u32 chord, Play &&play)
{
    const f32 start = kChordBeats * f32(chord);
    for (u32 voice = 0; voice < 3; ++voice)
    {
        const f32 key = kChords[chord].mVoices[voice];
        if (chord == kSuspended && voice == 1)
        {
            play(voice, start, kChordBeats / 2, key);
            play(voice, start + kChordBeats / 2, kChordBeats / 2, key - 1);
        }
        else
        {
            play(voice, start, kChordBeats, key);
        }
    }
}

static PlayedNote Note(f32 beat, f32 beats, f32 key, f32 gain, u32 seed)
{
    return {beat * kBeat, beats * kBeat, key, gain, seed};
}

/// Returns filter frequencies that open and close once in this number of beats.
static Signal MakeBreath(f32 seconds, f32 beats, f32 closed, f32 open)
{
    Signal hertz = MakeSilence(seconds);
    for (u32 i = 0; i < hertz.size(); ++i)
    {
        const f32 place = std::fmod(f32(i) / (kBeatSamples * beats), 1.0f);
        hertz[i] = BlendValue(closed, open, 0.5f - 0.5f * std::cos(2 * kPi * place));
    }
    return hertz;
}

static void PlayChords(Stage &stage, const Section &section, f32 transpose, f32 gain, u32 seed)
{
    for (u32 chord = 0; chord < std::size(kChords); ++chord)
    {
        ForEachVoice(
            chord,
            [&](u32 voice, f32 start, f32 beats, f32 key)
            { PlaySection(stage, section, Note(start, beats, key + transpose, gain, seed + 8 * chord + voice)); });
    }
}

static void PlayBassLine(Stage &stage, f32 gain, u32 seed)
{
    for (u32 chord = 0; chord < std::size(kChords); ++chord)
    {
        const f32 start = kChordBeats * f32(chord), key = kChords[chord].mBass;
        PlaySection(stage, kBasses, Note(start, kChordBeats, key, gain, seed + chord));
        PlaySection(stage, kBasses, Note(start, kChordBeats, key + 12, 0.4f * gain, seed + chord + 40));
    }
}

Stage PlayMist()
{
    Stage strings(kPieceSeconds);
    PlayChords(strings, kStrings, 0, 1, 100);
    PlayBassLine(strings, 0.9f, 200);
    FilterStage(strings, Pass::Low, MakeBreath(kPieceSeconds, kChordBeats, 550, 1700));

    // Three notes that never quite become a tune.
    constexpr struct
    {
        f32 mBeat, mKey, mGain;
    } kMotif[] = {{4, 69, 0.8f},
                  {6, 65, 0.6f},
                  {7, 64, 0.7f},
                  {20, 58, 0.6f},
                  {22, 62, 0.7f},
                  {29, 57, 0.6f},
                  {36, 69, 0.8f},
                  {38, 65, 0.6f},
                  {39, 62, 0.7f},
                  {52, 67, 0.7f},
                  {54, 63, 0.7f},
                  {61, 57, 0.7f}};
    Stage piano(kPieceSeconds);
    for (const auto &note : kMotif)
    {
        PlayStruckString(piano, {note.mBeat * kBeat, 5, note.mKey, note.mGain}, 0.25f);
    }
    for (u32 chord = 0; chord < std::size(kChords); chord += 2)
    {
        PlayStruckString(piano, {kChordBeats * f32(chord) * kBeat, 7, kChords[chord].mBass, 1.1f}, -0.2f);
    }
    FilterStage(piano, Pass::Low, 2600);
    SetStageLevel(strings, -22);
    SetStageLevel(piano, -31);
    MixStage(strings, piano, 1);
    AddHall(strings, 3.4f, 0.28f);
    return strings;
}

/// Long, short, long, long: the step of a funeral march.
static void PlaySteps(Stage &stage, f32 gain, u32 seed)
{
    constexpr struct
    {
        f32 mBeat, mBeats, mGain;
    } kSteps[] = {{0, 0.9f, 1}, {1.5f, 0.3f, 0.55f}, {2, 0.8f, 0.85f}, {3, 0.35f, 0.6f}, {3.5f, 0.35f, 0.5f}};
    for (u32 bar = 0; bar < 16; ++bar)
    {
        const f32 key = kChords[bar / 2].mBass;
        u32 number = 0;
        for (const auto &step : kSteps)
        {
            const f32 beat = 4 * f32(bar) + step.mBeat;
            const u32 takes = seed + 8 * bar + number++;
            PlaySection(stage, kShortBows, Note(beat, step.mBeats, key, gain * step.mGain, takes));
            PlaySection(stage, kShortBows, Note(beat, step.mBeats, key + 12, 0.7f * gain * step.mGain, takes + 500));
        }
    }
}

Stage PlayMarch()
{
    Stage bows(kPieceSeconds);
    PlaySteps(bows, 1, 1000);
    FilterStage(bows, Pass::Low, 1900);
    Stage ground(kPieceSeconds);
    PlayBassLine(ground, 1, 300);
    PlayChords(ground, kStrings, 0, 0.35f, 400);
    FilterStage(ground, Pass::Low, 800);
    Stage drums(kPieceSeconds);
    for (u32 bar = 0; bar < 16; ++bar)
    {
        const f32 start = 4 * f32(bar);
        StrikeDrum(drums, kGreatDrum, start * kBeat, 1, 0, bar);
        StrikeDrum(drums, kMuffledDrum, (start + 1.5f) * kBeat, 0.35f, 0.3f, bar + 20);
        StrikeDrum(drums, kMuffledDrum, (start + 2) * kBeat, 0.6f, 0.3f, bar + 40);
        if (bar % 4 == 3)
        {
            StrikeDrum(drums, kMuffledDrum, (start + 3.5f) * kBeat, 0.45f, 0.3f, bar + 60);
            StrikeDrum(drums, kMuffledDrum, (start + 3.75f) * kBeat, 0.5f, 0.3f, bar + 80);
        }
    }
    SetStageLevel(bows, -23);
    SetStageLevel(ground, -25);
    SetStageLevel(drums, -26);
    MixStage(bows, ground, 1);
    MixStage(bows, drums, 1);
    AddHall(bows, 2.4f, 0.2f);
    return bows;
}

namespace
{
struct Stroke
{
    const Drum &mDrum;
    f32 mBeat, mGain, mPan;
};
/// Four bars.
constexpr Stroke kPattern[] = {
    {kGreatDrum, 0, 1, -0.1f},       {kWarDrum, 0.75f, 0.45f, 0.4f},  {kWarDrum, 1.5f, 0.6f, -0.4f},
    {kGreatDrum, 2, 0.8f, 0.1f},     {kWarDrum, 3, 0.6f, 0.4f},       {kWarDrum, 3.5f, 0.45f, -0.4f},
    {kGreatDrum, 4, 0.95f, -0.1f},   {kWarDrum, 5.5f, 0.6f, 0.4f},    {kGreatDrum, 6, 0.75f, 0.1f},
    {kWarDrum, 6.75f, 0.45f, -0.4f}, {kWarDrum, 7.5f, 0.6f, 0.4f},    {kGreatDrum, 8, 1, -0.1f},
    {kWarDrum, 8.75f, 0.45f, 0.4f},  {kWarDrum, 9.5f, 0.6f, -0.4f},   {kGreatDrum, 10, 0.8f, 0.1f},
    {kWarDrum, 11, 0.6f, 0.4f},      {kWarDrum, 11.5f, 0.5f, -0.4f},  {kGreatDrum, 12, 1, -0.1f},
    {kWarDrum, 13, 0.55f, 0.4f},     {kWarDrum, 13.5f, 0.6f, -0.4f},  {kWarDrum, 14, 0.65f, 0.4f},
    {kWarDrum, 14.5f, 0.7f, -0.4f},  {kWarDrum, 14.75f, 0.6f, 0.4f},  {kWarDrum, 15, 0.8f, -0.3f},
    {kWarDrum, 15.25f, 0.7f, 0.3f},  {kWarDrum, 15.5f, 0.85f, -0.2f}, {kWarDrum, 15.75f, 0.9f, 0.2f}};
}

static void PlayPattern(Stage &stage, f32 firstBeat, u32 seed)
{
    for (const Stroke &stroke : kPattern)
    {
        StrikeDrum(stage, stroke.mDrum, (firstBeat + stroke.mBeat) * kBeat, stroke.mGain, stroke.mPan, seed++);
    }
}

Stage PlayDrums()
{
    Stage drums(kDrumsSeconds);
    PlayPattern(drums, 0, 3000);
    SetStageLevel(drums, -20);
    AddHall(drums, 1.9f, 0.18f);
    return drums;
}

Stage PlayBrass()
{
    // A theme in octaves, for which the strings of the mist leave room.
    constexpr struct
    {
        f32 mBeat, mBeats, mKey;
    } kTheme[] = {{0, 5.5f, 50},
                  {6, 1.7f, 53},
                  {8, 7.4f, 52},
                  {16, 3.6f, 50},
                  {20, 3.6f, 46},
                  {24, 7.5f, 45},
                  {32, 5.5f, 50},
                  {38, 1.7f, 57},
                  {40, 3.6f, 53},
                  {44, 3.6f, 50},
                  {48, 5.6f, 51},
                  {54, 1.7f, 50},
                  {56, 7.4f, 49}};
    Stage brass(kPieceSeconds);
    u32 seed = 2000;
    for (const auto &note : kTheme)
    {
        PlaySection(brass, kTrombones, Note(note.mBeat, note.mBeats, note.mKey, 1, seed++));
        PlaySection(brass, kTrombones, Note(note.mBeat, note.mBeats, note.mKey - 12, 0.9f, seed++));
    }
    PlayBassLine(brass, 0.5f, 2300);
    FilterStage(brass, Pass::Low, MakeBreath(kPieceSeconds, 4, 600, 2100), 0.9f);
    Stage drums(kPieceSeconds);
    for (u32 phrase = 0; phrase < 4; ++phrase)
    {
        PlayPattern(drums, 16 * f32(phrase), 2500 + 50 * phrase);
    }
    SetStageLevel(brass, -21);
    SetStageLevel(drums, -22);
    MixStage(brass, drums, 1);
    AddHall(brass, 2.8f, 0.22f);
    return brass;
}

/// Makes every bow stroke audible, four to a beat.
static void Tremble(Stage &stage)
{
    for (u32 i = 0; i < stage.mLeft.size(); ++i)
    {
        const f32 place = std::fmod(f32(i) / (kBeatSamples / 4.0f), 1.0f);
        const f32 gain = 0.45f + 0.55f * SmoothStep(0, 0.12f, place) * (1 - 0.7f * place);
        stage.mLeft[i] *= gain;
        stage.mRight[i] *= gain;
    }
}

Stage PlayTerror()
{
    Stage strings(kPieceSeconds);
    PlayChords(strings, kViolins, 12, 1, 4000);
    Tremble(strings);
    FilterStage(strings, Pass::Low, MakeBreath(kPieceSeconds, 16, 1300, 3200));

    // Two resonances of a mouth that sings "oh".
    Stage men(kPieceSeconds), deep(kPieceSeconds);
    PlayChords(men, kMen, 0, 1, 4200);
    MixStage(deep, men, 1);
    FilterStage(men, Pass::Band, 740, 3);
    FilterStage(deep, Pass::Band, 380, 2.2f);
    MixStage(men, deep, 1);

    Stage drums(kPieceSeconds);
    for (u32 beat = 0; beat < 64; ++beat)
    {
        const f32 swell = 0.35f + 0.65f * f32(beat % 16) / 15;
        for (u32 part = 0; part < 4; ++part)
        {
            const f32 accent = part == 0 ? 1 : part == 2 ? 0.6f : 0.38f;
            StrikeDrum(drums,
                       kMuffledDrum,
                       (f32(beat) + 0.25f * f32(part)) * kBeat,
                       0.6f * swell * accent,
                       part % 2 == 0 ? -0.35f : 0.35f,
                       5000 + 4 * beat + part);
        }
        if (beat % 2 == 0)
        {
            StrikeDrum(drums, kGreatDrum, f32(beat) * kBeat, beat % 4 == 0 ? 1 : 0.8f, 0, 5500 + beat);
        }
    }
    SetStageLevel(strings, -25);
    SetStageLevel(men, -22);
    SetStageLevel(drums, -20);
    MixStage(strings, men, 1);
    MixStage(strings, drums, 1);
    AddHall(strings, 2.8f, 0.22f);
    return strings;
}

Stage PlayEvening()
{
    constexpr struct
    {
        f32 mBeat, mBeats, mKey;
    } kQuestions[] = {{0, 3, 69},
                      {3, 1, 67},
                      {4, 3, 65},
                      {7, 1, 64},
                      {16, 3, 70},
                      {19, 1, 69},
                      {20, 4, 67},
                      {32, 3, 69},
                      {35, 1, 72},
                      {36, 3, 74},
                      {39, 1, 72},
                      {48, 3, 70},
                      {51, 1, 67},
                      {52, 4, 63}},
      kAnswers[] = {{8, 4, 64},
                    {12, 2, 60},
                    {14, 2, 62},
                    {24, 4, 64},
                    {28, 4, 61},
                    {40, 4, 70},
                    {44, 3, 69},
                    {47, 1, 65},
                    {56, 3, 64},
                    {59, 1, 67},
                    {60, 4, 61}};
    Stage piano(kPieceSeconds), violins(kPieceSeconds);
    for (const auto &note : kQuestions)
    {
        PlayStruckString(piano, {note.mBeat * kBeat, note.mBeats + 3, note.mKey, 0.8f}, 0.15f);
    }
    // Broken chords as accompaniment: bass, fifth and top voice.
    for (u32 chord = 0; chord < std::size(kChords); ++chord)
    {
        const f32 keys[] = {kChords[chord].mBass + 12, kChords[chord].mVoices[1], kChords[chord].mVoices[2]};
        for (u32 beat = 0; beat < 6; ++beat)
        {
            const f32 start = kChordBeats * f32(chord) + f32(beat);
            PlayStruckString(piano, {start * kBeat, 4, keys[beat % 3], beat == 0 ? 0.6f : 0.32f}, -0.15f);
        }
    }
    u32 seed = 7000;
    for (const auto &note : kAnswers)
    {
        PlaySection(violins, kFewViolins, Note(note.mBeat, note.mBeats, note.mKey, 1, seed++));
    }
    FilterStage(piano, Pass::Low, 3000);
    FilterStage(violins, Pass::Low, 2800);
    SetStageLevel(piano, -25);
    SetStageLevel(violins, -29);
    MixStage(piano, violins, 1);
    AddHall(piano, 3.2f, 0.26f);
    return piano;
}

Stage PlayDawn()
{
    constexpr struct
    {
        f32 mBeat, mBeats, mBass, mVoices[4];
    } kChorale[] = {{0, 4, 34, {46, 50, 53, 58}},    // B flat
                    {4, 4, 36, {48, 52, 55, 60}},    // C
                    {8, 8, 38, {50, 54, 57, 62}},    // D major
                    {16, 4, 43, {47, 50, 55, 62}},   // G
                    {20, 12, 38, {50, 54, 57, 66}}}; // D major, and up
    constexpr f32 kBeats = 44;                       // including the reverb
    Stage stage(kBeats * kBeat);
    Stage struck(kBeats * kBeat);
    u32 seed = 6000;
    for (const auto &chord : kChorale)
    {
        PlaySection(stage, kBasses, Note(chord.mBeat, chord.mBeats, chord.mBass, 1, seed++));
        PlaySection(stage, kTrombones, Note(chord.mBeat, chord.mBeats, chord.mBass + 12, 0.7f, seed++));
        for (const f32 key : chord.mVoices)
        {
            PlaySection(stage, kStrings, Note(chord.mBeat, chord.mBeats, key, 0.8f, seed++));
        }
        PlayStruckString(struck, {chord.mBeat * kBeat, 8, chord.mBass, 1}, -0.2f);
        StrikeDrum(struck, kGreatDrum, chord.mBeat * kBeat, 0.4f, 0, seed++);
    }
    FilterStage(stage, Pass::Low, 2400);
    SetStageLevel(stage, -20);
    SetStageLevel(struck, -29);
    MixStage(stage, struck, 1);
    AddHall(stage, 4, 0.3f);
    return stage;
}
}
