#include "core/threads/semaphore.h"
#include "platform/audio/drivers.h"
#include "platform/system/clock.h"

#include <pulse/pulseaudio.h>

namespace Kovra
{
// A connection that asks the server one question. While a server hangs, it is kept for the next check: the server only
// lets a few connections wait, and refuses more of them as if it weren't there.
static pa_mainloop *sLoop;
static pa_context *sContext;
static pa_operation *sRequest;
static bool sLacksCard;
static Semaphore sIsFree(1, 1);

static void ReadServerInfo(pa_context *, const pa_server_info *info, void *)
{
    sLacksCard = info && (!info->default_sink_name || !info->default_source_name);
}

static void Connect()
{
    sLacksCard = false;
    sLoop = pa_mainloop_new();
    sContext = pa_context_new(pa_mainloop_get_api(sLoop), "Gravecall");
    pa_context_connect(sContext, nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr);
}

static void Disconnect()
{
    if (sRequest)
    {
        pa_operation_unref(sRequest);
        sRequest = nullptr;
    }
    pa_context_disconnect(sContext);
    pa_context_unref(sContext);
    pa_mainloop_free(sLoop);
    sContext = nullptr;
}

static bool IsConnected()
{
    return PA_CONTEXT_IS_GOOD(pa_context_get_state(sContext));
}

static bool IsWaiting()
{
    return IsConnected() && (!sRequest || pa_operation_get_state(sRequest) == PA_OPERATION_RUNNING);
}

SoundServer CheckSoundServer(u64 patience)
{
    constexpr u32 kNapMicroseconds = 1000;
    const u64 end = ReadSystemTicks() + patience;
    while (!sIsFree.TryAcquireSemaphore())
    {
        if (ReadSystemTicks() >= end)
        {
            return SoundServer::Hangs; // as far as the other thread knows
        }
        SleepSystemThread(kNapMicroseconds);
    }
    if (!sContext)
    {
        Connect();
    }
    while (IsWaiting() && ReadSystemTicks() < end && pa_mainloop_iterate(sLoop, 0, nullptr) >= 0)
    {
        if (pa_context_errno(sContext) == PA_ERR_TIMEOUT) // the library gives up after 30 seconds
        {
            Disconnect();
            Connect();
        }
        if (!sRequest && pa_context_get_state(sContext) == PA_CONTEXT_READY)
        {
            sRequest = pa_context_get_server_info(sContext, ReadServerInfo, nullptr);
        }
        SleepSystemThread(kNapMicroseconds);
    }
    const SoundServer server = IsWaiting()      ? SoundServer::Hangs
                               : !IsConnected() ? SoundServer::Missing
                               : sLacksCard     ? SoundServer::LacksCard
                                                : SoundServer::Usable;
    if (server != SoundServer::Hangs)
    {
        Disconnect();
    }
    sIsFree.SignalSemaphore();
    return server;
}
}
