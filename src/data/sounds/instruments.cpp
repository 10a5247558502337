#include "data/sounds/instruments.h"

#include "data/sounds/struck.h"
#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr f32 kTurn = 2 * kPi;

f32 GetHertz(f32 key)
{
    return 440 * std::exp2((key - 69) / 12);
}

static size_t FindSample(const Signal &signal, f32 seconds)
{
    const i64 sample = std::llround(f64{seconds} * kSignalRate), count = i64(signal.size());
    return size_t((sample % count + count) % count);
}

/// Returns gains of equal loudness everywhere. place: -1 for left, 1 for right.
static void Pan(f32 place, f32 (&outGains)[2])
{
    const f32 angle = (place + 1) * kPi / 4;
    outGains[0] = std::cos(angle);
    outGains[1] = std::sin(angle);
}

static void MixAt(Stage &stage, const Signal &part, f32 start, f32 gain, f32 place)
{
    f32 gains[2];
    Pan(place, gains);
    size_t at = FindSample(stage.mLeft, start);
    for (const f32 sample : part)
    {
        stage.mLeft[at] += sample * gain * gains[0];
        stage.mRight[at] += sample * gain * gains[1];
        at = at + 1 < stage.mLeft.size() ? at + 1 : 0;
    }
}

/// Removes the aliasing of a sawtooth's edge. phase, step: fractions of a wave.
static f32 SmoothEdge(f32 phase, f32 step)
{
    if (phase < step)
    {
        const f32 t = phase / step;
        return t + t - t * t - 1;
    }
    if (phase > 1 - step)
    {
        const f32 t = (phase - 1) / step;
        return t * t + t + t + 1;
    }
    return 0;
}

/// Plays one member of a section. The pitch drifts, and the vibrato begins once the note has settled.
static Signal PlayAlone(const Section &section, const PlayedNote &note, u32 player)
{
    constexpr u32 kStride = 32; // samples between updates of pitch and bow
    const u32 seed = 64 * note.mSeed + player;
    const auto roll = [&](i32 number, f32 from, f32 to) { return BlendValue(from, to, Scatter(number, 7, seed)); };
    const f32 hertz = GetHertz(note.mKey) * (1 + roll(0, -0.0028f, 0.0028f));
    const f32 vibratoRate = roll(1, 4.4f, 5.7f), drift = roll(2, 0.2f, 0.5f), late = roll(3, 0, 0.05f);
    const f32 vibratoPhase = roll(4, 0, kTurn), driftPhase = roll(5, 0, kTurn);
    Signal signal = MakeSilence(note.mLength + section.mRelease);
    f32 phase = roll(6, 0, 1), step = 0, level = 0;
    for (u32 i = 0; i < signal.size(); ++i)
    {
        if (i % kStride == 0)
        {
            const f32 time = f32(i) / kSignalRate;
            const f32 vibrato = section.mVibrato * SmoothStep(0.25f, 1.2f, time);
            const f32 bend = vibrato * std::sin(vibratoPhase + kTurn * vibratoRate * time) +
                             0.0012f * std::sin(driftPhase + kTurn * drift * time) -
                             section.mScoop * (1 - SmoothStep(0, 0.12f, time));
            step = hertz * (1 + bend) / kSignalRate;
            level = SmoothStep(late, late + section.mAttack, time) *
                    (1 - SmoothStep(note.mLength, note.mLength + section.mRelease, time)) *
                    (1 + 0.12f * std::sin(driftPhase + 3.1f * drift * kTurn * time));
        }
        signal[i] = level * (2 * phase - 1 - SmoothEdge(phase, step));
        phase += step;
        phase -= phase >= 1 ? 1 : 0;
    }
    return signal;
}

void PlaySection(Stage &stage, const Section &section, const PlayedNote &note)
{
    const f32 gain = note.mGain / std::sqrt(f32(section.mPlayers));
    for (u32 player = 0; player < section.mPlayers; ++player)
    {
        const f32 place =
            section.mPlayers > 1 ? section.mSpread * (2 * f32(player) / f32(section.mPlayers - 1) - 1) : 0;
        MixAt(stage, PlayAlone(section, note, player), note.mStart, gain, place);
    }
}

void PlayStruckString(Stage &stage, const PlayedNote &note, f32 pan)
{
    constexpr f32 kStiffness = 0.00025f;
    const f32 hertz = GetHertz(note.mKey);
    Signal sound = MakeSilence(note.mLength);
    for (u32 partial = 1; partial <= 14; ++partial)
    {
        const f32 number = f32(partial);
        const f32 stretched = hertz * number * std::sqrt(1 + kStiffness * number * number);
        const f32 level = std::fabs(std::sin(kPi * number / 7.5f)) / number; // by where the hammer hits the string
        const f32 decay = note.mLength / (1 + 0.22f * number);
        MixInto(sound, MakeTone({.mHertz = stretched, .mDecay = decay, .mAttack = 0.004f}), level);
    }
    MixAt(stage, sound, note.mStart, note.mGain, pan);
}

void StrikeDrum(Stage &stage, const Drum &drum, f32 start, f32 gain, f32 pan, u32 seed)
{
    const f32 hertz = drum.mHertz * BlendValue(0.992f, 1.008f, Scatter(0, 3, seed));
    Signal sound = MakeTone({.mHertz = hertz, .mDecay = drum.mSeconds, .mAttack = 0.003f});
    // The stroke stretches the skin for a moment.
    MixInto(sound, MakeTone({.mHertz = 2.2f * hertz, .mDecay = 0.16f, .mAttack = 0.001f, .mGlide = 0.45f}), 0.8f);
    for (const f32 mode : {1.5f, 2.0f}) // of a kettledrum, whose overtones are in tune
    {
        MixInto(sound,
                MakeTone({.mHertz = mode * hertz, .mDecay = 0.45f * drum.mSeconds, .mAttack = 0.002f, .mGlide = 0.9f}),
                0.35f);
    }
    const Signal blow = Filtered(Struck(MakeNoise(0.25f, seed), 0.0015f), Pass::Band, drum.mSkinHertz, 0.8f);
    MixInto(sound, WithPeak(blow, 0), drum.mSkin);
    MixAt(stage, sound, start, gain, pan);
}

void FilterStage(Stage &stage, Pass pass, f32 hertz, f32 sharpness)
{
    FilterStage(stage, pass, Signal(stage.mLeft.size(), hertz), sharpness);
}

void FilterStage(Stage &stage, Pass pass, const Signal &hertz, f32 sharpness)
{
    stage.mLeft = Filtered(stage.mLeft, pass, hertz, sharpness);
    stage.mRight = Filtered(stage.mRight, pass, hertz, sharpness);
}

void MixStage(Stage &stage, const Stage &part, f32 gain)
{
    MixInto(stage.mLeft, part.mLeft, gain);
    MixInto(stage.mRight, part.mRight, gain);
}

// Eight delay lines that feed each other. Each loses high frequencies with every pass, as in a stone room.
void AddHall(Stage &stage, f32 seconds, f32 level)
{
    constexpr u32 kLines = 8;
    constexpr u32 kDelays[kLines] = {1613, 1949, 2267, 2633, 3041, 3469, 3911, 4493}; // samples, all prime
    constexpr f32 kDullness = 0.62f;
    std::vector<f32> lines[kLines];
    f32 fall[kLines], low[kLines] = {};
    size_t places[kLines] = {};
    for (u32 i = 0; i < kLines; ++i)
    {
        lines[i].resize(kDelays[i]);
        fall[i] = DecibelsToGain(-60 * f32(kDelays[i]) / (seconds * kSignalRate));
    }
    const size_t count = stage.mLeft.size();
    Signal left(count), right(count);
    const size_t before = std::min(count, size_t(seconds * kSignalRate)); // the end still rings at the start
    for (size_t n = count - before; n < 2 * count; ++n)
    {
        const size_t i = n % count;
        f32 out[kLines], sum = 0;
        for (u32 line = 0; line < kLines; ++line)
        {
            low[line] += (lines[line][places[line]] * fall[line] - low[line]) * kDullness;
            out[line] = low[line];
            sum += out[line];
        }
        for (u32 line = 0; line < kLines; ++line)
        {
            const f32 input = line % 2 == 0 ? stage.mLeft[i] : stage.mRight[i];
            lines[line][places[line]] = input + out[line] - sum * (2.0f / kLines);
            places[line] = places[line] + 1 < kDelays[line] ? places[line] + 1 : 0;
        }
        if (n >= count)
        {
            left[i] = out[0] - out[2] + out[4] - out[6];
            right[i] = out[1] - out[3] + out[5] - out[7];
        }
    }
    MixInto(stage.mLeft, left, level);
    MixInto(stage.mRight, right, level);
}

void SetStageLevel(Stage &stage, f32 decibels)
{
    f64 energy = 0;
    for (const Signal *side : {&stage.mLeft, &stage.mRight})
    {
        for (const f32 sample : *side)
        {
            energy += f64{sample} * sample;
        }
    }
    const f32 gain = DecibelsToGain(decibels) / f32(std::sqrt(energy / f64(2 * stage.mLeft.size())));
    for (Signal *side : {&stage.mLeft, &stage.mRight})
    {
        for (f32 &sample : *side)
        {
            sample *= gain;
        }
    }
}
}
