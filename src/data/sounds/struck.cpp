/*
 * Builds the sounds of a fight from decaying tones, filtered noise bursts and grains. The
 * functions that make a whole sound start from silence of a chosen length, mix layers into it and
 * set the final peak in decibels last, so the gains of layers matter only relative to each other.
 * Seeds and dice derive from the take, with a different offset for nearly every layer; no state
 * outlives a call. MixInto wraps around at the end of its target, so the initial silence must be
 * long enough for the latest layer, or its tail lands on the start.
 */
#include "data/sounds/struck.h"

#include "core/maths/scalar.h"
#include "core/maths/vector.h"
#include "data/textures/noise.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
/// A sequence of random numbers. Draw only one in an expression: the order of evaluation isn't fixed.
struct Dice
{
    // The counter moves on with each draw, so a draw inserted between others changes all later
    // ones from the same dice.
    f32 Roll(f32 from, f32 to) { return BlendValue(from, to, Scatter(mCount++, 3, mSeed)); }
    // Spreads the results evenly by ratio rather than by difference: between 500 and 2000, a draw
    // of 0.5 gives 1000. Both limits must be above 0.
    f32 RollOctaves(f32 from, f32 to) { return from * std::pow(to / from, Roll(0, 1)); }

    u32 mSeed;
    i32 mCount = 0;
};

}

f32 Roll(u32 take, u32 number, f32 from, f32 to)
{
    // The 5 keeps these numbers apart from those of Dice, which passes 3, and of MakeNoise, which
    // passes 0.
    return BlendValue(from, to, Scatter(static_cast<i32>(number), 5, take));
}

// Bends loud samples more than quiet ones. Dividing by tanh(drive) keeps 1 at 1: with a drive of
// 1.5, an input of 0.5 becomes 0.635 / 0.905 = 0.7. The drive must not be 0.
static Signal Clipped(Signal signal, f32 drive)
{
    const f32 most = std::tanh(drive);
    for (f32 &sample : signal)
    {
        sample = std::tanh(drive * sample) / most;
    }
    return signal;
}

/// Mixes in a part at this peak, whatever its own level.
static void Add(Signal &sound, const Signal &part, f32 peak, f32 start = 0)
{
    // 0 decibels is an amplitude of 1, so the gain that follows is the peak itself. The part must
    // not be silent, because WithPeak divides by its peak.
    MixInto(sound, WithPeak(part, 0), peak, start);
}

Signal MakeModes(const Modes &modes, u32 take)
{
    Dice dice = {take + 100};
    Signal sound = MakeSilence(modes.mFall);
    for (const f32 hertz : modes.mHertz)
    {
        if (hertz > 0)
        {
            // High modes fade sooner, but none outlasts mFall. With the loss of stone, 0.045, 330
            // Hz would ring for 0.148 s and is cut to 0.07 s, while 1420 Hz gets 0.034 s.
            const f32 fall = std::min(modes.mFall, 2.2f / (modes.mLoss * hertz));
            const f32 tuned = hertz * dice.Roll(0.96f, 1.04f);
            // The lower limit of 4 ms leaves room for the attack of 0.6 ms.
            MixInto(sound, MakeTone({tuned, std::max(fall, 0.004f), 0.0006f}), DecibelsToGain(dice.Roll(-2, 2)));
        }
    }
    return sound;
}

Signal MakeGrains(const Grains &grains, u32 take)
{
    Dice dice = {take + 200};
    // A grain starts at mSeconds at the latest and lasts up to 5 ms, so the extra 20 ms keep it
    // from wrapping to the start.
    Signal sound = MakeSilence(grains.mSeconds + 0.02f);
    for (u32 i = 0; i < grains.mCount; ++i)
    {
        const f32 length = dice.RollOctaves(0.001f, 0.005f);
        const f32 hertz = dice.RollOctaves(grains.mLowest, grains.mHighest);
        // The power makes most grains quiet and lets a few stand out: a draw of 0.5 gives only
        // 0.18.
        const f32 loudness = std::pow(dice.Roll(0, 1), 2.5f);
        const f32 share = dice.Roll(0, 1);
        // Takes don't share bursts as long as mCount is at most 512.
        const Signal burst = Struck(MakeNoise(length, take * 512 + i), 0.0002f);
        // Squaring the share crowds the grains towards the start: about half of them begin in the
        // first quarter of the time.
        MixInto(sound, Filtered(burst, Pass::Band, hertz, 1.5f), loudness, grains.mSeconds * share * share);
    }
    return sound;
}

static Signal Thud(f32 hertz, f32 seconds)
{
    // The pitch sinks to 80% by the end, for example from 100 to 80 Hz, as when something heavy
    // settles.
    return MakeTone({.mHertz = hertz, .mDecay = seconds, .mAttack = 0.004f, .mGlide = 0.8f});
}

/// Adds quiet reflections from nearby surfaces, to avoid complete silence between clicks.
static Signal WithAir(Signal sound, u32 take)
{
    constexpr f32 kLevel = -13;
    Dice dice = {take + 300};
    // A copy made before the loop, so that reflections come from the direct sound only and don't
    // echo each other.
    const Signal dull = Filtered(sound, Pass::Low, 1800);
    for (u32 i = 0; i < 14; ++i)
    {
        const f32 delay = dice.Roll(0.008f, 0.16f);
        // Later reflections are weaker: one after 0.1 s has -20 decibels, halved to a gain of
        // 0.05. Alternating signs keep them from adding up at low frequencies.
        const f32 gain = DecibelsToGain(kLevel - 70 * delay) * (i % 2 ? -0.5f : 0.5f);
        const auto shift = static_cast<size_t>(delay * kSignalRate);
        // Reflections that would pass the end are cut off here, not wrapped as in MixInto.
        for (size_t k = shift; k < sound.size(); ++k)
        {
            sound[k] += dull[k - shift] * gain;
        }
    }
    return sound;
}

namespace
{
// What a sole sounds like on one kind of ground. If the first frequency of mModes is 0, the ground
// doesn't ring and MakeSole relies on noise and grains.
struct GroundRow
{
    Modes mModes;
    f32 mNoiseHertz, mNoiseSeconds;
    f32 mThudHertz, mThudGain;
    u32 mGrains;
    f32 mLowest, mHighest;
    f32 mLowPass;
};
// Indexed by Ground, so the rows must keep the order of that enumeration.
constexpr GroundRow kGrounds[] = {
    {{{330, 470, 690, 980, 1420}, 0.07f, 0.045f}, 760, 0.05f, 112, 0.22f, 26, 1800, 5200, 1300},
    {{{242, 338, 452, 560, 735, 1120}, 0.12f, 0.09f}, 620, 0.035f, 92, 0.22f, 8, 1500, 3600, 1150},
    {{{}, 0.05f, 0.1f}, 420, 0.12f, 78, 0.28f, 70, 400, 3800, 4200}};
}

// One contact of a sole with the ground; MakeStep uses two for a step. The longest layer lasts
// 0.12 s and fits into the silence of 0.22 s.
static Signal MakeSole(const GroundRow &ground, u32 take)
{
    Signal sound = MakeSilence(0.22f);
    // Without modes, MakeModes would return silence, which Add can't scale to a peak.
    if (ground.mModes.mHertz[0] > 0)
    {
        Add(sound, MakeModes(ground.mModes, take), 0.8f);
    }
    const Signal noise = Struck(MakeNoise(ground.mNoiseSeconds, 70 + take), 0.002f);
    Add(sound, Filtered(noise, Pass::Band, ground.mNoiseHertz, 0.8f), 0.7f);
    Add(sound, Thud(ground.mThudHertz, 0.12f), ground.mThudGain);
    Add(sound,
        MakeGrains({0.1f, ground.mGrains, ground.mLowest, ground.mHighest}, take),
        ground.mModes.mHertz[0] > 0 ? 0.13f : 0.45f);
    Signal dull = Filtered(Filtered(sound, Pass::Low, ground.mLowPass), Pass::High, 95);
    // Returns a little of what the low pass removed, at a gain of 0.14, so that the step keeps
    // some crispness.
    MixInto(dull, Filtered(sound, Pass::High, 95), DecibelsToGain(-17));
    return dull;
}

// Joins heel and ball of a foot, cloth and, for a dragged foot, a trail of grit.
Signal MakeStep(Ground ground, Pace pace, u32 take)
{
    const GroundRow &row = kGrounds[static_cast<u32>(ground)];
    Dice dice = {take + 400};
    const f32 rolls = pace == Pace::Run ? 0.028f : pace == Pace::Drag ? 0.12f : 0.072f; // seconds from heel to ball
    const f32 ball = pace == Pace::Run ? 0.35f : pace == Pace::Drag ? 0.3f : 0.16f;
    // The grit of a dragged foot starts at 0.28 s and ends by 0.72 s, so this pace needs the
    // longer buffer.
    Signal sound = MakeSilence(pace == Pace::Drag ? 0.85f : 0.42f);
    // The heel takes the even number and the ball the odd one, so neither repeats the other or a
    // contact of another take.
    MixInto(sound, MakeSole(row, 2 * take), 1);
    MixInto(sound, MakeSole(row, 2 * take + 1), ball * dice.Roll(0.8f, 1.2f), rolls * dice.Roll(0.85f, 1.15f));
    MixInto(sound, MakeClothRustle(0.2f, take), 0.04f);
    if (pace == Pace::Drag)
    {
        Add(sound, MakeGrains({0.42f, 160, 500, 3600}, take), 0.35f, 0.28f);
    }
    return WithPeak(WithAir(std::move(sound), take), pace == Pace::Run ? -5 : -9);
}

Signal MakeClothRustle(f32 seconds, u32 take)
{
    const Signal noise = Filtered(MakeNoise(seconds, 300 + take), Pass::Band, 2600, 0.5f);
    // The swell varies the loudness about 14 times a second, which turns steady noise into folds
    // brushing past each other.
    Signal sound = Struck(Multiplied(noise, MakeSwell(seconds, 14, take, 0.1f, 1)), 0.03f);
    return WithPeak(Filtered(sound, Pass::Low, 5200), -12);
}

Signal MakeMechanism(f32 seconds, std::initializer_list<f32> clicks, f32 hertz, u32 take)
{
    Dice dice = {take + 500};
    Signal sound = MakeSilence(seconds);
    u32 count = 0;
    for (const f32 time : clicks)
    {
        const f32 pitch = hertz * dice.Roll(0.9f, 1.15f);
        // The ratios aren't whole numbers, which sounds like metal rather than a musical note. The
        // loss is so low that modes below about 5400 Hz ring for the full 45 ms.
        const Modes lock = {{pitch, pitch * 1.37f, pitch * 1.81f, pitch * 2.3f}, 0.045f, 0.009f};
        const f32 gain = dice.Roll(0.6f, 1);
        // Shifts a click by up to 3% of its time, so 30 ms at 1 s. The times must stay below the
        // length, or the click wraps to the start.
        const f32 at = time * dice.Roll(0.97f, 1.03f);
        // The seeds of neighbouring takes stay distinct for up to 8 clicks.
        Add(sound, MakeModes(lock, take * 8 + count), 0.6f * gain, at);
        Add(sound, Filtered(Struck(MakeNoise(0.02f, take * 8 + count), 0.0003f), Pass::Band, 5200), gain, at);
        Add(sound, Thud(240, 0.03f), 0.25f * gain, at);
        ++count;
    }
    const Signal scraping =
        Multiplied(Filtered(MakeNoise(seconds, 600 + take), Pass::Band, 5000, 1.2f), MakeSwell(seconds, 9, take, 0, 1));
    MixInto(sound, scraping, 0.05f);
    return WithPeak(WithAir(std::move(sound), take), -8);
}

// Grains excite a narrow resonance whose pitch wanders between 170 and 260 Hz. The loudness has a
// seed of its own, so it doesn't follow the pitch.
Signal MakeCreak(u32 take)
{
    constexpr f32 kLength = 1.3f; // seconds
    const Signal pitch = MakeSwell(kLength, 3, take, 170, 260);
    Signal grains = MakeGrains({kLength, 70, 150, 600}, take);
    // Filtered and Multiplied read their second signal at each index of the first, so longer
    // grains would read past its end.
    grains.resize(pitch.size()); // the last ones ring longer than the sound
    return WithPeak(Multiplied(Filtered(grains, Pass::Band, pitch, 14), MakeSwell(kLength, 2, take + 9, 0.1f, 1)), -8);
}

Signal MakeBodyFall(u32 take)
{
    Dice dice = {take + 600};
    Signal sound = MakeSilence(1.2f);
    f32 time = 0;
    for (const f32 gain : {1.0f, 0.7f, 0.35f}) // hips, shoulders, an arm
    {
        Add(sound, Thud(dice.Roll(58, 84), 0.22f), gain, time);
        Add(sound, Filtered(Struck(MakeNoise(0.1f, take * 4 + 7), 0.003f), Pass::Band, 260), 0.8f * gain, time);
        // The third impact comes after 0.4 s at the latest, so all of them end well within 1.2 s.
        time += dice.Roll(0.09f, 0.2f);
    }
    Add(sound, MakeClothRustle(0.5f, take), 0.12f, 0.02f);
    Add(sound, MakeGrains({0.5f, 40, 800, 4200}, take), 0.1f, 0.08f);
    return WithPeak(WithAir(Filtered(sound, Pass::Low, 3800), take), -6);
}

Signal MakeBlow(u32 take)
{
    Signal sound = MakeSilence(0.5f);
    Add(sound, Filtered(Struck(MakeNoise(0.11f, 800 + take), 0.001f), Pass::Band, 190), 1);
    Add(sound, Thud(72, 0.2f), 0.7f);
    Add(sound, Filtered(Struck(MakeNoise(0.05f, 820 + take), 0.0005f), Pass::Band, 3600), 0.35f);
    Add(sound, MakeModes({{480, 910, 1460, 2300}, 0.05f, 0.05f}, take), 0.3f);
    return WithPeak(WithAir(std::move(sound), take), -5);
}

Signal MakeSwing(u32 take)
{
    constexpr f32 kSeconds = 0.34f;
    Dice dice = {take + 700};
    Signal hertz = MakeSilence(kSeconds);
    Signal gain = hertz;
    const f32 highest = dice.Roll(900, 1250);
    for (size_t i = 0; i < hertz.size(); ++i)
    {
        const f32 share = static_cast<f32>(i) / static_cast<f32>(hertz.size());
        // 0 at both ends and 1 in the middle, as if the weapon passed the ear. Loudness takes the
        // square of it and so peaks more sharply than pitch: at a quarter of the time, the pitch
        // has risen by half but the gain is 0.25.
        const f32 near = std::pow(std::sin(kPi * share), 2.0f);
        hertz[i] = 220 + highest * near;
        gain[i] = near * near;
    }
    return WithPeak(Multiplied(Filtered(MakeNoise(kSeconds, 840 + take), Pass::Band, hertz, 1.6f), gain), -16);
}

namespace
{
// Unscoped, because the values serve as row numbers of kFormants and must keep its order.
enum Vowel
{
    A,
    O,
    U,
    R,
    X,
};
// Resonances of the throat in hertz, from the lowest to the highest, for each Vowel.
constexpr f32 kFormants[][5] = {{700, 1150, 2500, 3400, 4200},
                                {480, 850, 2450, 3300, 4100},
                                {340, 750, 2300, 3200, 4000},
                                {560, 1250, 1750, 3100, 4000},
                                {620, 1400, 2400, 3500, 4300}};
struct CryRow
{
    // Factors of the voice's own pitch, evenly spaced over the cry.
    f32 mPitch[4];
    // At the start, in the middle and at the end; MakeCry glides between them.
    Vowel mVowels[3];
    f32 mSeconds, mAttack, mDrive;
};
// Indexed by Cry, so the rows must keep the order of that enumeration.
constexpr CryRow kCries[] = {{{0.9f, 1.05f, 0.9f, 0.72f}, {U, O, U}, 1.7f, 0.3f, 1.2f},
                             {{1, 1.5f, 1.3f, 1.15f}, {U, R, A}, 0.8f, 0.06f, 1.5f},
                             {{1.3f, 2.1f, 1.8f, 1.4f}, {R, A, X}, 0.75f, 0.03f, 1.8f},
                             {{1.7f, 2, 1.5f, 1.1f}, {X, A, O}, 0.42f, 0.03f, 1.8f},
                             {{1.9f, 1.7f, 0.9f, 0.5f}, {A, O, U}, 1.5f, 0.04f, 1.6f},
                             {{1.25f, 1.35f, 1.05f, 0.8f}, {X, O, U}, 0.3f, 0.015f, 1.2f},
                             {{1.2f, 1, 0.8f, 0.65f}, {A, O, U}, 1.1f, 0.04f, 1}};
}

/// Interpolates between four evenly spaced values.
static f32 Follow(const f32 (&values)[4], f32 share)
{
    const f32 at = share * 3;
    // The limit keeps from + 1 inside the array when the share is 1. A share of 0.5 gives 1.5,
    // halfway between the second and third values.
    const u32 from = std::min(static_cast<u32>(at), 2u);
    return BlendValue(values[from], values[from + 1], SmoothStep(0, 1, at - static_cast<f32>(from)));
}

/// Vocal folds that open and close unevenly, with breath while they are open.
static Signal MakeThroat(const Voice &voice, const CryRow &cry, f32 seconds, u32 take, f32 factor)
{
    Dice dice = {take + 800};
    Signal sound = MakeSilence(seconds);
    const Signal breath = Filtered(MakeNoise(seconds, 860 + take), Pass::High, 900);
    // Starts at 1, so that the first sample opens a new cycle and draws its strength and pitch.
    f32 phase = 1;
    f32 strength = 1;
    f32 wander = 1;
    bool isWeak = false;
    for (size_t i = 0; i < sound.size(); ++i)
    {
        const f32 share = static_cast<f32>(i) / static_cast<f32>(sound.size());
        if (phase >= 1)
        {
            // Keeps the fraction, so that the pitch isn't rounded to whole samples.
            phase -= 1;
            // Every other pulse is weaker, by half at a roughness of 1. The pattern then repeats
            // only every two pulses, which adds a rough tone an octave below.
            isWeak = !isWeak;
            strength = dice.Roll(0.85f, 1.15f) * (isWeak ? 1 - 0.5f * voice.mRoughness : 1);
            wander = dice.Roll(0.975f, 1.025f);
        }
        constexpr f32 kOpen = 0.6f;
        const f32 open = phase < kOpen ? phase / kOpen : 0;
        // The factor brings the peak, at two thirds of the opening, to 1: 4/9 * 1/3 * 6.75.
        const f32 flow = open * open * (1 - open) * 6.75f; // rises slowly, closes at once
        const f32 before = sound[i];
        const f32 growl = 1 - 0.45f * voice.mRoughness *
                                  (0.5f + 0.5f * std::sin(2 * kPi * voice.mGrowl * static_cast<f32>(i) / kSignalRate));
        // 0.35 is about the mean of the flow over a cycle, so subtracting it centres the wave on
        // 0. Breath drops to 15% while the folds are closed.
        sound[i] = before + strength * growl * (flow - 0.35f + 0.3f * breath[i] * (open > 0 ? 1.0f : 0.15f));
        phase += factor * voice.mHertz * Follow(cry.mPitch, share) * wander / kSignalRate;
    }
    return Clipped(std::move(sound), cry.mDrive);
}

Signal MakeCry(const Voice &voice, Cry cry, u32 take)
{
    // Loudness of each resonance in decibels. Only the differences count, since the peak is set at
    // the end.
    constexpr f32 kLevels[] = {-18, -20, -26, -31, -35};
    // Widths of the resonances in hertz; the centre divided by the width gives the sharpness.
    constexpr f32 kWidths[] = {120, 140, 220, 325, 390};
    const CryRow &row = kCries[static_cast<u32>(cry)];
    Dice dice = {take + 1000};
    const f32 seconds = row.mSeconds * voice.mPace * dice.Roll(0.88f, 1.12f);
    const Signal throat = MakeThroat(voice, row, seconds, take, dice.Roll(0.94f, 1.06f));
    Signal bright = throat; // lips radiate high frequencies better
    // Runs backwards because each sample needs its predecessor unchanged. Forwards, the result
    // would feed back into itself.
    for (size_t i = bright.size() - 1; i > 0; --i)
    {
        bright[i] -= 0.96f * bright[i - 1];
    }
    bright = WithLevel(std::move(bright), -15);
    Signal sound = MakeSilence(seconds);
    Signal hertz = sound;
    for (u32 formant = 0; formant < 5; ++formant)
    {
        for (size_t i = 0; i < hertz.size(); ++i)
        {
            // Runs from 0 to 2: the first half blends the first vowel into the second, the other
            // half the second into the third.
            const f32 at = 2 * static_cast<f32>(i) / static_cast<f32>(hertz.size());
            const u32 from = at < 1 ? 0 : 1;
            const f32 share = SmoothStep(0, 1, at - static_cast<f32>(from));
            hertz[i] =
                voice.mThroat *
                BlendValue(kFormants[row.mVowels[from]][formant], kFormants[row.mVowels[from + 1]][formant], share);
        }
        // Filtered takes one sharpness for the whole signal, so the middle vowel decides it. For
        // an A at a throat of 1, the lowest resonance gets 700 / 120 = 5.8.
        const f32 middle = kFormants[row.mVowels[1]][formant] * voice.mThroat;
        const Signal part = WithLevel(Filtered(bright, Pass::Band, hertz, middle / kWidths[formant]), kLevels[formant]);
        // Between two neighbouring resonances, their filters shift the phase in opposite
        // directions. Alternating signs make them add up there instead of cancelling out.
        MixInto(sound, part, formant % 2 ? -1.0f : 1.0f);
    }
    // The chest resonates, too.
    MixInto(sound, WithLevel(Filtered(throat, Pass::Band, std::min(2.3f * voice.mHertz, 330.0f), 1.2f), -22));
    sound = Multiplied(std::move(sound), MakeSwell(seconds, 7, take, 0.75f, 1));
    for (size_t i = 0; i < sound.size(); ++i)
    {
        const f32 time = static_cast<f32>(i) / kSignalRate;
        // The second step has its edges reversed, so it fades out over the last 30% of the cry.
        sound[i] *= SmoothStep(0, row.mAttack, time) * SmoothStep(seconds, seconds * 0.7f, time);
    }
    return WithPeak(Filtered(sound, Pass::High, 60), cry == Cry::Moan ? -10 : -3);
}
}
