// SDL's sound, all of it on a thread of its own: opening and closing take long, and never end while the sound server
// hangs. Then the game plays on in silence, and the thread is left behind when the program ends.

#include "core/threads/flag.h"
#include "core/threads/named_thread.h"
#include "core/threads/semaphore.h"
#include "platform/audio/drivers.h"
#include "platform/audio/microphone.h"
#include "platform/audio/mixer.h"
#include "platform/system/clock.h"

#include <SDL.h>
#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <cstring>

namespace Kovra
{
static constexpr u32 kNapMicroseconds = 20'000;
static constexpr u32 kNapsBetweenLooks = 50;
static constexpr u32 kPatience = 50; // naps

static std::atomic<u32> sChannels; // 0 while closed
static std::atomic<u32> sPassCount;
static Flag sIsStalled;

static bool sHasThread;
static Flag sShouldPlay;
static Flag sShouldStop;
static std::atomic<u32> sCardChannels; // 0 until known
static Semaphore sHasStopped(0, 1);

static void FillCard(void *, u8 *bytes, int size)
{
    if (!sIsStalled.IsSet() && u32(size) == kAudioPassFrames * sChannels * sizeof(f32))
    {
        ++sPassCount;
        if (TryMixPass(reinterpret_cast<f32 *>(bytes)))
        {
            return;
        }
    }
    std::memset(bytes, 0, size_t(size));
}

/// The system's sound library says at length on the standard error that there is no card. We say it once ourselves.
class QuietStandardError
{
public:
    QuietStandardError() : mKept(dup(STDERR_FILENO))
    {
        const int nowhere = open("/dev/null", O_WRONLY);
        if (mKept >= 0 && nowhere >= 0)
        {
            dup2(nowhere, STDERR_FILENO);
        }
        if (nowhere >= 0)
        {
            close(nowhere);
        }
    }
    ~QuietStandardError()
    {
        if (mKept >= 0)
        {
            dup2(mKept, STDERR_FILENO);
            close(mKept);
        }
    }
    QuietStandardError(const QuietStandardError &) = delete;
    QuietStandardError &operator=(const QuietStandardError &) = delete;

private:
    const int mKept;
};

/// Opens the default device. No change of the format is allowed: SDL converts for the card, and each call asks for
/// exactly one pass.
static SDL_AudioDeviceID OpenDevice()
{
    const QuietStandardError quiet;
    SDL_AudioSpec wanted = {};
    wanted.freq = kAudioRate;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = u8(sChannels);
    wanted.samples = kAudioPassFrames;
    wanted.callback = FillCard;
    return SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
}

static u32 ChooseChannels()
{
    SDL_AudioSpec card = {};
    if (SDL_GetDefaultAudioInfo(nullptr, &card, 0) != 0)
    {
        return 2;
    }
    return card.channels >= 8 ? 8 : card.channels >= 6 ? 6 : 2;
}

/// SDL looks for a sound server only when it starts, and there may be one by now.
static void RestartSdl()
{
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    if (!IsSoundServerWithoutCard())
    {
        const QuietStandardError quiet;
        SDL_InitSubSystem(SDL_INIT_AUDIO);
    }
}

/// Opens the current default device, and another one if that is unplugged.
static void RunCard(void *)
{
    RestartSdl();
    sCardChannels = ChooseChannels();
    SDL_AudioDeviceID device = 0;
    for (u32 nap = 0; !sShouldStop.IsSet(); SleepSystemThread(kNapMicroseconds))
    {
        if (!sShouldPlay.IsSet())
        {
            continue;
        }
        const bool looks = nap % kNapsBetweenLooks == 0;
        if (looks && SDL_GetAudioDeviceStatus(device) == SDL_AUDIO_STOPPED)
        {
            SDL_CloseAudioDevice(device);
            if (!device && nap != 0)
            {
                RestartSdl();
            }
            device = OpenDevice();
            SDL_PauseAudioDevice(device, 0);
            if (!device && nap == 0)
            {
                std::fputs("Sound: no sound card found. The game stays silent until there is one.\n", stderr);
            }
        }
        UpdateMicrophone(looks);
        ++nap;
    }
    UpdateMicrophone(false);
    SDL_CloseAudioDevice(device);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    SDL_TLSCleanup(); // frees SDL's notes for this thread from when there was no card
    sHasStopped.SignalSemaphore();
}

/// Gives the thread a second. It needs longer only while the sound server hangs.
template <class Condition>
static bool WaitForThread(const Condition &condition)
{
    for (u32 nap = 0; nap < kPatience && !condition(); ++nap)
    {
        SleepSystemThread(kNapMicroseconds);
    }
    return condition();
}

static bool HasThreadStopped()
{
    sHasThread = sHasThread && !sHasStopped.TryAcquireSemaphore();
    return !sHasThread;
}

u32 OpenCard()
{
    if (HasThreadStopped())
    {
        sShouldStop.Set(false);
        sCardChannels = 0;
        sHasThread = CreateThreadNamed("Sound card", RunCard, nullptr, StackClass::Default);
    }
    sChannels = WaitForThread([] { return sCardChannels != 0; }) ? sCardChannels.load() : 2;
    return sChannels;
}

void StartCard()
{
    sShouldPlay.Set(true);
}

void CloseCard()
{
    CloseMicrophone();
    sShouldStop.Set(true);
    WaitForThread(HasThreadStopped);
    sShouldPlay.Set(false);
    sChannels = 0;
}

u32 GetCardPassCount()
{
    return sPassCount;
}

void SetCardStalled(bool isStalled)
{
    sIsStalled.Set(isStalled);
}
}
