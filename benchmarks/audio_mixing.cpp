// One pass of 10 ms: looping mono waves of 44,100 Hz at pitches of 0.8 to 1.2, in a circle around the listener, each
// with a low-pass and sends to two reverbs. Ours also runs the game's buses, with their compressor and limiter.

#include "audio/effects/dynamics.h"
#include "bench.h"
#include "core/maths/random.h"
#include "scenes.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

namespace Kovra
{
namespace
{
constexpr u32 kWaveRate = 44100;
// Voice i plays wave i % 16 in both scenes, so voices 0 and 16 read the same samples and differ in
// pitch and angle.
constexpr u32 kWaveCount = 16;
constexpr f32 kVolume = 0.02f;

using Wave = std::vector<i16>;

/// Where a voice stands and how it is pitched, for both mixers.
struct Placement
{
    // Voices are spread evenly over a full circle, which turn rotates. The factor 7 shares no
    // divisor with the counts in use, all powers of two, so no two voices of a scene get the same
    // pitch: of 32 voices, voice 1 gets 0.8 + 0.4 * 7 / 32 = 0.8875 and voice 5 gets 0.8 + 0.4 * 3
    // / 32 = 0.8375.
    Placement(u32 voice, u32 count, f32 turn)
        : mAngle(2 * kPi * f32(voice) / f32(count) + turn), mPitch(0.8f + 0.4f * f32(voice * 7 % count) / f32(count))
    {
    }

    f32 mAngle;
    f32 mPitch;
};

// Builds our graph from its end backwards, since a bus names its targets when it is made. The
// sources feed environment, ducked and two mono reverb buses; environment goes on to ducked,
// ducked to master, and master through one more bus to the device. The stage, the second argument
// of AddBus, rises along each of these paths, and a new bus should keep to that.
class OurScene
{
public:
    OurScene(const std::vector<Wave> &waves, u32 count)
    {
        AudioOutputInfo info;
        (void)OpenAudioOutput(AudioOutputKind::Memory, info);
        AudioVoice *master = AddBus(2, 10, {AddBus(2, 11, {GetAudioDeviceBus()})});
        AudioVoice *ducked = AddBus(2, 9, {master});
        // Two buses of stage 7 lie side by side here, so what reaches environment is mixed twice
        // on its way to ducked.
        AudioVoice *environment = AddBus(2, 6, {AddBus(2, 7, {ducked}), AddBus(2, 7, {ducked})});
        // The order matters: Place pans the sends to entries 0 and 1, which are stereo, and the
        // reverbs below go on entries 2 and 3, which are mono.
        mSends = {environment, ducked, AddBus(1, 1, {environment}), AddBus(1, 1, {ducked})};

        const ReverbSettings room = {-1000, -100, 0, 1.49f, 0.83f, -2602, 0.007f, 200, 0.011f};
        AddEffect(master, new Limiter, LimiterParameters());
        AddEffect(ducked, new DuckingCompressor, CompressorParameters{.mKeyBuffer = mKeys});
        // mKeys links two effects: this capture at stage 8 and the compressor on ducked at stage 9
        // are given the same array. None of the sources sends to this bus.
        AddEffect(AddBus(2, 8, {master}),
                  new KeyCapture,
                  KeyCaptureParameters{sizeof(mKeys), mKeys, KeyCaptureMode::Maximum});
        AddEffect(mSends[2], CreateReverb(), room);
        AddEffect(mSends[3], CreateReverb(), room);

        for (u32 i = 0; i < count; ++i)
        {
            const Wave &wave = waves[i % kWaveCount];
            AudioVoice *source = mSources.emplace_back(CreateAudioSource({kWaveRate, 1}, nullptr, true));
            SetAudioSends(source, mSends.data(), u32(mSends.size()));
            SetAudioVolume(source, kVolume);
            SetAudioFilter(source, 0.4f, 1.2f);
            // The size is in bytes: the shortest wave has 22,050 samples and so 44,100 bytes.
            // Bench_audio_mixing keeps the waves alive and unchanged for longer than any scene.
            SubmitAudioBuffer(source, {wave.data(), u32(wave.size() * sizeof(i16)), true});
            StartAudioSource(source);
        }
    }
    ~OurScene() { CloseAudioOutput(); }

    void Place(f32 turn)
    {
        for (u32 i = 0; i < mSources.size(); ++i)
        {
            const Placement placement(i, u32(mSources.size()), turn);
            // The two gains add up to 1 and stay between 0.1 and 0.9. At an angle of 0 both are
            // 0.5; a quarter of a turn later they are 0.1 and 0.9.
            const f32 pan[] = {0.5f - 0.4f * std::sin(placement.mAngle), 0.5f + 0.4f * std::sin(placement.mAngle)};
            SetAudioMatrix(mSources[i], mSends[0], pan);
            SetAudioMatrix(mSources[i], mSends[1], pan);
            SetAudioRatio(mSources[i], placement.mPitch);
        }
    }

    // Stops the sources but leaves the buses and their effects, so that Mix can still render what
    // the reverbs hold.
    void Stop() { std::for_each(mSources.begin(), mSources.end(), StopAudioSource); }
    void Mix(f32 *outSamples) { RenderAudio(1, outSamples); }

private:
    static AudioVoice *AddBus(u32 channels, u32 stage, std::initializer_list<AudioVoice *> sends)
    {
        AudioVoice *bus = CreateAudioBus(channels, stage, false);
        SetAudioSends(bus, sends.begin(), u32(sends.size()));
        return bus;
    }

    // The size follows from the deduced type, so parameters has to be the very struct that the
    // effect expects.
    template <class Parameters>
    static void AddEffect(AudioVoice *bus, MixerEffect *effect, const Parameters &parameters)
    {
        SetAudioEffects(bus, &effect, 1);
        SetAudioEffectData(bus, 0, &parameters, sizeof(parameters));
    }

    // Two effects are given the address of this array, so a scene must stay where it was
    // constructed.
    f32 mKeys[kAudioPassFrames] = {};
    std::vector<AudioVoice *> mSends;
    std::vector<AudioVoice *> mSources;
};

/// Uses the default resampler, which is linear like ours, and the default room, which our mixer has been given, too.
class OpenAlScene
{
public:
    OpenAlScene(const std::vector<Wave> &waves, u32 count) : mSources(count)
    {
        // The pairs lie in memory as one flat list, which OpenAL reads up to the zero. The first
        // three describe what Mix asks for: stereo floats at our own rate. 512 mono sources leave
        // room for the largest count, 256.
        const ALCint attributes[][2] = {{ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT},
                                        {ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT},
                                        {ALC_FREQUENCY, kAudioRate},
                                        {ALC_HRTF_SOFT, ALC_FALSE},
                                        {ALC_MAX_AUXILIARY_SENDS, 2},
                                        {ALC_MONO_SOURCES, 512},
                                        {0, 0}};
        mContext = alcCreateContext(mDevice, attributes[0]);
        alcMakeContextCurrent(mContext);

        alGenBuffers(kWaveCount, mBuffers);
        for (u32 i = 0; i < kWaveCount; ++i)
        {
            alBufferData(
                mBuffers[i], AL_FORMAT_MONO16, waves[i].data(), ALsizei(waves[i].size() * sizeof(i16)), kWaveRate);
        }
        alGenEffects(1, &mReverb);
        alEffecti(mReverb, AL_EFFECT_TYPE, AL_EFFECT_REVERB);
        alGenAuxiliaryEffectSlots(2, mSlots);
        for (const ALuint slot : mSlots)
        {
            // A slot takes a copy of the effect's values, so one effect object serves both slots.
            alAuxiliaryEffectSloti(slot, AL_EFFECTSLOT_EFFECT, ALint(mReverb));
        }
        alGenFilters(1, &mFilter);
        alFilteri(mFilter, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
        alFilterf(mFilter, AL_LOWPASS_GAINHF, 0.3f);

        alGenSources(ALsizei(count), mSources.data());
        for (u32 i = 0; i < count; ++i)
        {
            alSourcei(mSources[i], AL_BUFFER, ALint(mBuffers[i % kWaveCount]));
            alSourcei(mSources[i], AL_LOOPING, AL_TRUE);
            alSourcef(mSources[i], AL_GAIN, kVolume);
            // The source copies the filter's values at this point, which is why the filter's gain
            // has to be set before.
            alSourcei(mSources[i], AL_DIRECT_FILTER, ALint(mFilter));
            // Filters on the sends would be run again for each; ours filters once.
            alSource3i(mSources[i], AL_AUXILIARY_SEND_FILTER, ALint(mSlots[0]), 0, AL_FILTER_NULL);
            alSource3i(mSources[i], AL_AUXILIARY_SEND_FILTER, ALint(mSlots[1]), 1, AL_FILTER_NULL);
        }
        alSourcePlayv(ALsizei(count), mSources.data());
        // OpenAL keeps the first error until it is asked, so this one check covers the calls
        // above. The measurement goes on regardless.
        if (alGetError() != AL_NO_ERROR)
        {
            std::puts("audio_mixing: OpenAL refused a part of the scene");
        }
    }

    // Sources go first because OpenAL refuses to delete buffers and slots that are still in use.
    // Deleting needs a current context, so that is released afterwards, and the device is closed
    // last.
    ~OpenAlScene()
    {
        alDeleteSources(ALsizei(mSources.size()), mSources.data());
        alDeleteAuxiliaryEffectSlots(2, mSlots);
        alDeleteEffects(1, &mReverb);
        alDeleteFilters(1, &mFilter);
        alDeleteBuffers(kWaveCount, mBuffers);
        alcMakeContextCurrent(nullptr);
        alcDestroyContext(mContext);
        alcCloseDevice(mDevice);
    }

    void Place(f32 turn)
    {
        for (u32 i = 0; i < mSources.size(); ++i)
        {
            const Placement placement(i, u32(mSources.size()), turn);
            // A circle of radius 1 around the listener, who stays at the origin. That is also
            // OpenAL's default reference distance, so distance doesn't lower the gain.
            alSource3f(mSources[i], AL_POSITION, std::sin(placement.mAngle), 0, std::cos(placement.mAngle));
            alSourcef(mSources[i], AL_PITCH, placement.mPitch);
        }
    }

    void Stop() { alSourceStopv(ALsizei(mSources.size()), mSources.data()); }
    void Mix(f32 *outSamples) { alcRenderSamplesSOFT(mDevice, outSamples, kAudioPassFrames); }

private:
    // Opened before the constructor's body runs, which needs it to create the context.
    ALCdevice *mDevice = alcLoopbackOpenDeviceSOFT(nullptr);
    ALCcontext *mContext;
    ALuint mBuffers[kWaveCount];
    ALuint mSlots[2];
    ALuint mReverb;
    ALuint mFilter;
    std::vector<ALuint> mSources;
};
}

/// Makes half a second to two seconds of noise for each wave.
static std::vector<Wave> MakeWaves()
{
    // A fixed start gives the same noise in every run, so times can be compared.
    RandomState random = {1, 2};
    std::vector<Wave> waves;
    for (u32 i = 0; i < kWaveCount; ++i)
    {
        // Wave i has 22,050 + 4,410 * i samples: 22,050 for the first and 88,200 for the last, so
        // no two loops are equally long.
        for (i16 &sample : waves.emplace_back(kWaveRate / 2 + i * kWaveRate / 10))
        {
            sample = i16(RandomIntInRange(random, -20000, 20000));
        }
    }
    return waves;
}

/// Returns the seconds that the median pass takes. Moving voices get a new position before each pass.
template <class Scene>
static f64 MeasurePass(const std::vector<Wave> &waves, u32 count, bool moves)
{
    constexpr u32 kWarmUpPasses = 50;
    constexpr u32 kPasses = 500;
    constexpr u32 kTailPasses = 20;

    Scene scene(waves, count);
    f32 samples[2 * kAudioPassFrames];
    std::vector<f64> times;
    for (u32 pass = 0; pass < kWarmUpPasses + kPasses; ++pass)
    {
        // Voices that stand still are placed once, before the first pass. The others turn by 0.01
        // radians a pass.
        if (moves || pass == 0)
        {
            scene.Place(0.01f * f32(pass));
        }
        times.push_back(MeasureSeconds(1, [&] { scene.Mix(samples); }));
    }

    // With the sources stopped, sound in the last of these 20 passes, 0.2 s later, can come from
    // nothing but the reverbs. Silence there means that we have timed a mixer that skipped them.
    scene.Stop();
    for (u32 pass = 0; pass < kTailPasses; ++pass)
    {
        scene.Mix(samples);
    }
    if (*std::max_element(std::begin(samples), std::end(samples)) < 1e-4f)
    {
        std::puts("audio_mixing: a reverb was not running");
    }

    // The sort leaves out the 50 warm-up times at the front, so the median of the other 500 is at
    // index 50 + 250.
    std::sort(times.begin() + kWarmUpPasses, times.end());
    return times[kWarmUpPasses + kPasses / 2];
}

void Bench_audio_mixing()
{
    const std::vector<Wave> waves = MakeWaves();
    for (const auto &[count, moves] : {std::pair(32u, false), {64, false}, {128, false}, {256, false}, {128, true}})
    {
        char name[64];
        std::snprintf(name, sizeof(name), "audio_mixing: %u %svoices", count, moves ? "moving " : "");
        const f64 ours = MeasurePass<OurScene>(waves, count, moves);
        // The scenes live one after the other, each closed before the next one opens. The target
        // asks for half of OpenAL's time.
        ReportBenchmark(name, ours, MeasurePass<OpenAlScene>(waves, count, moves), 0.5);
    }
}
}
