/*
 * Keeps the render targets, the window and the swap chain in step when the window size or the
 * supersampling scale changes. Both kinds of change take the render lock and end in ChangeTargets,
 * which makes the targets again, restores the view and tells the listeners. FollowWindow deals
 * with the other size, the one the window has on the desktop, and restarts the swap chain when
 * that differs from the last one seen. The list of modes for menus is kept here too, and refilled
 * on request.
 */
#include "render/core/display.h"

#include "core/console/print.h"
#include "core/window/main_window.h"
#include "platform/window/window.h"
#include "render/core/frame_state.h"
#include "render/core/render_lock.h"
#include "render/core/targets.h"
#include "render/core/view.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
// The supersampling level is the index into both this table and the names below, so the two need
// the same length and order. The scales must rise, because GetSupersamplingLevel compares from the
// top down.
static constexpr f32 kScales[] = {1, 1.5f, 2};
static constexpr const char *kLevelNames[] = {"Off", "High", "Ultra"};
static constexpr f32 kLargestSide = 16384; // of a picture, in pixels; the settings file may hold any size
static constexpr u32 kMaxModes = 256;
static constexpr u32 kMaxListeners = 32;

static DisplayMode sMenuModes[kMaxModes];
static u32 sMenuModeCount = 0;
static i32 sDesktopWidth = 0; // the window's size on the desktop; the picture is scaled to it
static i32 sDesktopHeight = 0;

static void (*sListeners[kMaxListeners])();
static u32 sListenerCount = 0;

// A listener beyond the 32nd is dropped without notice. Adding the same function twice makes it
// run twice per change.
void AddResizeListener(void (*listener)())
{
    if (listener && sListenerCount < kMaxListeners)
    {
        sListeners[sListenerCount++] = listener;
    }
}

void RemoveResizeListener(void (*listener)())
{
    // Removes every copy and keeps the order of the rest: A, B, A without A leaves B and a count
    // of 1. A function that isn't in the list changes nothing.
    sListenerCount = static_cast<u32>(std::remove(sListeners, sListeners + sListenerCount, listener) - sListeners);
}

/// Makes all targets again. The horizontal field of view stays, the vertical one follows the picture's shape.
static bool ChangeTargets(i32 width, i32 height, f32 scale)
{
    // The longer side counts after scaling: 8192 at scale 2 gives 16384 and passes, 8193 doesn't.
    // Scales below 1 count as 1, since the window's own size has to fit as well. Nothing has been
    // released yet, so a refusal leaves the picture as it was.
    if (!gContext || static_cast<f32>(std::max(width, height)) * std::max(scale, 1.0f) > kLargestSide)
    {
        return false;
    }
    // A copy, because making the targets changes the frame size and the old values are needed to
    // go back.
    const FrameSize before = GetFrameSize();
    // The view holds half the angle, while SetViewHorizontalFov takes the whole one. It is read
    // before the change and set again after it.
    const f32 horizontalFov = 2 * GetCurrentView().mHorizontal.mAngle;
    ReleaseSizeDependentTargets();
    const bool isDone = CreateSizeDependentTargets(width, height, scale);
    if (!isDone)
    {
        // A failed attempt may have made some of the targets. They are released before the old
        // size is tried.
        ReleaseSizeDependentTargets();
        if (!CreateSizeDependentTargets(before.mWindowWidth, before.mWindowHeight, before.mScale))
        {
            ConsolePrint(u"Out of memory for the picture");
        }
    }
    SetViewHorizontalFov(horizontalFov);
    LayOutForRenderSize();
    // Listeners are called after a failure too: the targets are new ones even if their size is the
    // old one.
    for (u32 index = 0; index < sListenerCount; ++index)
    {
        sListeners[index]();
    }
    return isDone;
}

bool OnWindowResized(i32 width, i32 height)
{
    const RenderLockScope lock;
    const FrameSize &size = GetFrameSize();
    // An unchanged size counts as success and makes no targets.
    const bool isDone =
        (width == size.mWindowWidth && height == size.mWindowHeight) || ChangeTargets(width, height, size.mScale);
    // After a refused change this takes the window back to the size that the picture has kept.
    ResizeWindowToClient(size.mWindowWidth, size.mWindowHeight);
    return isDone;
}

/// Returns false if the window has kept its size, or if there is none.
static bool HasWindowChangedSize()
{
    const Window *window = GetWindow();
    if (!window || !window->GetHandle())
    {
        return false;
    }
    const WindowStatus status = window->GetStatus();
    const bool hasChanged = status.mWidth != sDesktopWidth || status.mHeight != sDesktopHeight;
    // Stored on each call, so a change is reported once only.
    sDesktopWidth = status.mWidth;
    sDesktopHeight = status.mHeight;
    return hasChanged;
}

void FollowWindow()
{
    // Not every driver notices that a window has another size: it would go on in the old one.
    if (HasWindowChangedSize())
    {
        const FrameSize &size = GetFrameSize();
        // The swap chain gets the size of the picture, not that of the desktop window. The window
        // and its handle exist here, because HasWindowChangedSize returns false without them.
        if (!SwapChain::Start(
                GetWindow()->GetHandle(), static_cast<u32>(size.mWindowWidth), static_cast<u32>(size.mWindowHeight)))
        {
            ConsolePrint(u"The picture can't be shown in the window");
        }
        // The back buffer found earlier belonged to the former swap chain.
        FindBackBuffer();
    }
}

u32 FilterMenuModes(Span<const DisplayMode> modes, Span<DisplayMode> outModes)
{
    u32 count = 0;
    for (const DisplayMode &mode : modes)
    {
        bool isNew = mode.mWidth > 640 && mode.mHeight > 480 && count < outModes.mCount;
        for (u32 i = 0; i < count && isNew; ++i)
        {
            const DisplayMode &known = outModes[i];
            isNew = known.mWidth != mode.mWidth || known.mHeight != mode.mHeight ||
                    (known.mInterlaced && !mode.mInterlaced);
        }
        if (isNew)
        {
            outModes[count++] = mode;
        }
    }
    return count;
}

// Without a window the list becomes empty; modes found earlier aren't kept.
void UpdateMenuModes()
{
    DisplayMode modes[kMaxModes];
    const Window *window = GetWindow();
    const u32 count = window && window->GetHandle() ? SwapChain::GetDisplayModes(modes, kMaxModes) : 0;
    sMenuModeCount = FilterMenuModes({modes, std::min(count, kMaxModes)}, sMenuModes);
}

void StartDisplay()
{
    UpdateMenuModes();
    gWindowHooks.mResizeRenderer = OnWindowResized;
    // Called for its side effect: it notes the present size, so that the first FollowWindow
    // doesn't restart the swap chain for nothing.
    HasWindowChangedSize(); // from now on
}

void StopDisplay()
{
    gWindowHooks.mResizeRenderer = nullptr;
    sListenerCount = 0;
}

Span<const DisplayMode> GetMenuModes()
{
    // A view of the static array. UpdateMenuModes overwrites it, so callers should get the span
    // again afterwards.
    return {sMenuModes, sMenuModeCount};
}

bool SetSupersamplingScale(f32 scale)
{
    const RenderLockScope lock;
    const FrameSize &size = GetFrameSize();
    // Values close to 1 become exactly 1, so that the comparison below recognises an unchanged
    // scale: 0.995 turns into 1. Zero and negative values become 0.01.
    scale = scale > 0.99f && scale < 1.01f ? 1 : std::max(scale, 0.01f);
    return scale == size.mScale || ChangeTargets(size.mWindowWidth, size.mWindowHeight, scale);
}

bool SetSupersamplingLevel(u32 level)
{
    return level < std::size(kScales) && SetSupersamplingScale(kScales[level]);
}

u32 GetSupersamplingLevel()
{
    const f32 scale = GetFrameSize().mScale;
    // Scales between two levels count as the lower one: 1.75 gives 1, and 0.5 gives 0.
    return scale >= kScales[2] ? 2 : scale >= kScales[1] ? 1 : 0;
}

bool SupersamplingCommand(i32 level, bool noArgument)
{
    if (noArgument)
    {
        return ConsolePrint(u"Supersampling: %s", kLevelNames[GetSupersamplingLevel()]);
    }
    // Checked while still signed: as an unsigned number, -1 would be a huge level.
    if (level < 0 || level > 2)
    {
        ConsolePrint(u"Invalid supersampling setting. Must be in range 0-%u.", 2);
        return false;
    }
    return SetSupersamplingLevel(static_cast<u32>(level));
}
}
