#include "core/threads/flag.h"
#include "core/threads/named_thread.h"
#include "core/threads/semaphore.h"
#include "platform/audio/drivers.h"
#include "platform/audio/mixer.h"
#include "platform/system/clock.h"

#include <SDL.h>
#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <utility>

namespace Kovra
{
static constexpr u32 kNapMicroseconds = 20'000;
static constexpr u32 kNapsBetweenChecks = 50;

static u32 sChannels;             // 0 while closed
static SDL_AudioDeviceID sDevice; // the watching thread's while that runs; 0 while there is no card
static std::atomic<u32> sPassCount;
static Flag sIsStalled;
static Flag sIsHanging;

static bool sIsWatched;
static Flag sShouldStopWatching;
static Semaphore sHasStoppedWatching(0, 1);
Semaphore gSdlSound(1, 1);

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

/// Opens the default device. No change of the format is allowed: SDL converts for the card, and each call asks for
/// exactly one pass.
static SDL_AudioDeviceID OpenDevice()
{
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

/// isStalled: the card is open, but doesn't request passes.
static SoundServer CheckCardServer(bool isStalled)
{
    const SoundServer server = CheckSoundServer();
    sIsHanging.Set(server == SoundServer::Hangs || (server == SoundServer::Missing && isStalled));
    return server;
}

/// Opens the current default device if the card was unplugged, or if there was none at the start. Opening may take
/// long, hence the thread of its own.
static void WatchCard(void *)
{
    u32 passCount = 0;
    for (u32 nap = 1; !sShouldStopWatching.IsSet(); ++nap)
    {
        SleepSystemThread(kNapMicroseconds);
        if (nap % kNapsBetweenChecks != 0)
        {
            continue;
        }
        const bool isStopped = SDL_GetAudioDeviceStatus(sDevice) == SDL_AUDIO_STOPPED;
        const u32 passesBefore = std::exchange(passCount, sPassCount);
        const bool isStalled = !isStopped && passCount == passesBefore;
        if (isStopped || isStalled || sIsHanging.IsSet())
        {
            const QuietStandardError quiet;
            const SoundServer server = CheckCardServer(isStalled);
            if (!isStopped || server == SoundServer::Hangs)
            {
                continue;
            }
            SDL_CloseAudioDevice(sDevice);
            if (!sDevice && IsSoundUsable(server))
            {
                // SDL looks for a sound server only when it starts, and there may be one by now.
                gSdlSound.WaitSemaphore();
                SDL_QuitSubSystem(SDL_INIT_AUDIO);
                SDL_InitSubSystem(SDL_INIT_AUDIO);
                gSdlSound.SignalSemaphore();
            }
            sDevice = OpenDevice();
            SDL_PauseAudioDevice(sDevice, 0);
        }
    }
    SDL_TLSCleanup(); // frees SDL's notes for this thread from when there was no card
    sHasStoppedWatching.SignalSemaphore();
}

u32 OpenCard()
{
    {
        const QuietStandardError quiet;
        if (IsSoundUsable(CheckCardServer(false)) && SDL_InitSubSystem(SDL_INIT_AUDIO) != 0)
        {
            return 0;
        }
        sChannels = ChooseChannels();
        sDevice = OpenDevice();
    }
    if (!sDevice)
    {
        std::fputs("Sound: no sound card found. The game stays silent until there is one.\n", stderr);
    }
    return sChannels;
}

void StartCard()
{
    SDL_PauseAudioDevice(sDevice, 0);
    sShouldStopWatching.Set(false);
    sIsWatched = CreateThreadNamed("Sound card", WatchCard, nullptr, StackClass::Default);
}

void CloseCard()
{
    if (sIsWatched)
    {
        sShouldStopWatching.Set(true);
        sHasStoppedWatching.WaitSemaphore();
        sIsWatched = false;
    }
    if (sChannels)
    {
        if (!IsCardHanging() &&
            CheckSoundServer() != SoundServer::Hangs) // otherwise the card stays open until the program has ended
        {
            SDL_CloseAudioDevice(sDevice);
            SDL_QuitSubSystem(SDL_INIT_AUDIO);
        }
        sDevice = 0;
        sChannels = 0;
        sIsHanging.Set(false);
    }
}

u32 GetCardPassCount()
{
    return sPassCount;
}

bool IsCardHanging()
{
    return sIsHanging.IsSet();
}

void SetCardStalled(bool isStalled)
{
    sIsStalled.Set(isStalled);
}
}
