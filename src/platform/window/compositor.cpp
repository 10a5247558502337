/*
 * Paces drawing by the Wayland compositor's frame callbacks. ExpectCompositor requests one before
 * a picture is presented, StartWaitingForCompositor notes the time, and WaitForCompositor waits
 * for the answer for a limited time. They share sRequested, which is set while an answer is
 * outstanding; without Wayland it stays null and nothing waits. IsCompositorIncomplete is separate
 * and opens a connection of its own.
 */
#include "platform/window/compositor.h"

#include "core/time/clock.h"

#include <SDL.h>
#include <SDL_syswm.h>

#include <cstdlib>
#include <cstring>
#include <poll.h>
#include <wayland-client.h>

namespace Kovra
{
static constexpr u64 kPatience = kTicksPerSecond / 10; // to wait for a picture that is taken late
static constexpr u64 kHiddenAfter = kTicksPerSecond;   // without a picture taken

static wl_display *sDisplay = nullptr;
static wl_event_queue *sQueue = nullptr;  // apart from SDL's, whose events belong into PumpWindow
static wl_callback *sRequested = nullptr; // until the compositor wants the next picture
static u64 sRequestTime = 0;              // 0 until the picture has been presented

static void OnPictureWanted(void *, wl_callback *callback, u32)
{
    // A frame callback fires only once. Clearing the pointer lets ExpectCompositor request the
    // next.
    wl_callback_destroy(callback);
    sRequested = nullptr;
}

void ForgetCompositor()
{
    // Null once SDL's video part has shut down. Its connection is gone then, so the objects must
    // not be touched, only forgotten.
    const bool isConnected = SDL_GetCurrentVideoDriver();
    if (sRequested && isConnected)
    {
        wl_callback_destroy(sRequested);
    }
    if (sQueue && isConnected)
    {
        wl_event_queue_destroy(sQueue);
    }
    sRequested = nullptr;
    sQueue = nullptr;
}

void ExpectCompositor(SDL_Window *window)
{
    static constexpr wl_callback_listener kListener = {OnPictureWanted};
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    // At most one request is outstanding; a hidden window would otherwise pile them up.
    if (sRequested || !SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_WAYLAND)
    {
        return;
    }
    sDisplay = info.info.wl.display;
    sQueue = sQueue ? sQueue : wl_display_create_queue(sDisplay);
    // Objects created through the wrapper inherit its queue, so the callback arrives in sQueue
    // from the start, while the surface itself stays in SDL's queue.
    void *surface = wl_proxy_create_wrapper(info.info.wl.surface);
    wl_proxy_set_queue(static_cast<wl_proxy *>(surface), sQueue);
    // Takes effect with the surface's next commit, so it must come before the picture is
    // presented.
    sRequested = wl_surface_frame(static_cast<wl_surface *>(surface));
    wl_proxy_wrapper_destroy(surface);
    wl_callback_add_listener(sRequested, &kListener, nullptr);
    sRequestTime = 0;
}

void StartWaitingForCompositor()
{
    // Keeps the first time, so calling it again doesn't prolong the wait.
    sRequestTime = sRequestTime ? sRequestTime : ReadPerformanceCounter();
}

/// Reads what the compositor has sent, and waits for it if there is nothing. Returns false if nothing came.
static bool ReadEvents(i32 milliseconds)
{
    // Reading can't be prepared while the queue still holds events, so these are dispatched first.
    while (wl_display_prepare_read_queue(sDisplay, sQueue) != 0)
    {
        if (wl_display_dispatch_queue_pending(sDisplay, sQueue) < 0)
        {
            return false;
        }
    }
    // The compositor can't answer requests that are still in the local buffer.
    wl_display_flush(sDisplay);
    pollfd connection = {wl_display_get_fd(sDisplay), POLLIN, 0};
    if (poll(&connection, 1, milliseconds) <= 0)
    {
        // A prepared read must be completed or cancelled, or other threads that read this
        // connection would be blocked.
        wl_display_cancel_read(sDisplay);
        return false;
    }
    return wl_display_read_events(sDisplay) == 0 && wl_display_dispatch_queue_pending(sDisplay, sQueue) >= 0;
}

bool WaitForCompositor()
{
    while (sRequested)
    {
        const u64 waited = ReadPerformanceCounter() - sRequestTime;
        const u64 left = waited < kPatience ? kPatience - waited : 0;
        // Other events can end the wait early, so the time left is computed anew: after 30 of the
        // 100 milliseconds, 70 remain. With none left it still looks once without waiting, so an
        // answer that has already come counts.
        if (!ReadEvents(static_cast<i32>(left * 1000 / kTicksPerSecond)) && left == 0)
        {
            return false;
        }
    }
    return true;
}

// sRequested is tested again after dispatching, because OnPictureWanted may have just cleared it.
bool IsHiddenByCompositor()
{
    // A long frame of the game's own doesn't count: the answer has come meanwhile.
    return sRequested && wl_display_dispatch_queue_pending(sDisplay, sQueue) >= 0 && sRequested &&
           ReadPerformanceCounter() - sRequestTime > kHiddenAfter;
}

namespace
{
struct CompositorParts
{
    bool mHasScreen = false;
    bool mHasSeat = false;
};
}

static void OnPart(void *data, wl_registry *, u32, const char *interface, u32)
{
    auto &parts = *static_cast<CompositorParts *>(data);
    // Called once for each object the compositor offers, so earlier finds must be kept.
    parts.mHasScreen |= std::strcmp(interface, "wl_output") == 0;
    parts.mHasSeat |= std::strcmp(interface, "wl_seat") == 0;
}

bool IsCompositorIncomplete()
{
    // The removal handler does nothing but must exist: libwayland aborts on a null entry.
    static constexpr wl_registry_listener kListener = {OnPart, [](void *, wl_registry *, u32) {}};
    const bool hasOwnSocket = std::getenv("WAYLAND_SOCKET"); // can be used only once, and SDL needs it
    wl_display *display = hasOwnSocket ? nullptr : wl_display_connect(nullptr);
    if (!display)
    {
        return false;
    }
    CompositorParts parts;
    wl_registry *registry = wl_display_get_registry(display);
    wl_registry_add_listener(registry, &kListener, &parts);
    // Returns after the compositor has handled the registry request, so its objects have all been
    // announced by then.
    wl_display_roundtrip(display);
    wl_registry_destroy(registry);
    wl_display_disconnect(display);
    return !parts.mHasScreen || !parts.mHasSeat;
}
}
