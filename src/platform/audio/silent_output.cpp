#include "core/threads/flag.h"
#include "core/threads/named_thread.h"
#include "core/threads/semaphore.h"
#include "core/time/clock.h"
#include "platform/audio/drivers.h"
#include "platform/audio/mixer.h"
#include "platform/system/clock.h"

namespace Kovra
{
static constexpr u64 kPassTicks = kTicksPerSecond * kAudioPassFrames / kAudioRate;
static constexpr u32 kNapMicroseconds = 5000;

/// Cards may ask for many passes at once and then rest. One that rests longer than this has stalled.
static constexpr u64 kLongestCardRest = kTicksPerSecond / 4;

/// Time that is lost beyond this, as in a debugger, isn't made up for.
static constexpr u64 kLongestBacklog = kTicksPerSecond / 4;

static bool sIsRunning;
static u64 sPatience; // ticks from the card's last pass to the clock's first
static Flag sShouldStop;
static Semaphore sHasStopped(0, 1);

// Uses the system's clock, so that sound plays in real time even if a test drives the program's clock.
static void MixByTheClock(void *)
{
    u32 cardPasses = GetCardPassCount();
    u64 due = ReadSystemTicks() + sPatience;
    while (!sShouldStop.IsSet())
    {
        const u64 now = ReadSystemTicks();
        if (cardPasses != GetCardPassCount())
        {
            cardPasses = GetCardPassCount();
            due = now + sPatience;
        }
        if (now > due + kLongestBacklog)
        {
            due = now;
        }
        if (now >= due && TryMixPass(nullptr))
        {
            due += kPassTicks;
        }
        else
        {
            SleepSystemThread(kNapMicroseconds);
        }
    }
    sHasStopped.SignalSemaphore();
}

bool StartSilentOutput(bool standsInForCard)
{
    sPatience = standsInForCard ? kLongestCardRest : 0;
    sShouldStop.Set(false);
    sIsRunning = CreateThreadNamed("Sound clock", MixByTheClock, nullptr, StackClass::Default);
    return sIsRunning;
}

void StopSilentOutput()
{
    if (sIsRunning)
    {
        sShouldStop.Set(true);
        sHasStopped.WaitSemaphore();
        sIsRunning = false;
    }
}
}
