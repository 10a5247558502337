#include "core/window/main_window.h"

#include "core/console/panel.h"
#include "core/input/key_codes.h"
#include "core/input/text_entry.h"
#include "core/startup/command_line.h"
#include "core/time/clock.h"
#include "core/time/frame_timer.h"
#include "core/window/frame_keys.h"
#include "platform/window/window_input.h"

#include <algorithm>

namespace Kovra
{
// The desktop is asked for its state after each pump, not for the events that led to it: those come in another order on
// every system, and late. After the program has changed the window itself, old sizes and positions may still be
// reported for a while. Taking them would overwrite the place that the window is to come back to.
static constexpr u64 kSettleTime = kTicksPerSecond / 2;

static constexpr i32 kMinPictureSize = 100; // the user can pull the window smaller, the picture stays
static constexpr f32 kBackgroundRate = 20;  // frames per second

WindowHooks gWindowHooks;

namespace
{
struct MainWindow
{
    bool mFullScreen = false;
    bool mActive = false;
    bool mLeft = false; // had the focus and lost it
    bool mMinimised = false;
    bool mHidden = false;           // minimised by the desktop, in the last frame
    bool mMaximised = false;        // also remembered while full screen
    bool mResizingRenderer = false; // the change comes from the window, so nothing has to be fitted to the picture
    ScreenRectangle mPlace;         // neither full screen nor maximised; without a size until it was so once
    i32 mFrameWidth = 0;            // around that place; full screen has none
    i32 mFrameHeight = 0;
    i32 mClientWidth = 0; // what the desktop last gave
    i32 mClientHeight = 0;
    i32 mRenderWidth = 0;
    i32 mRenderHeight = 0;
    i32 mChosenWidth = 0; // the last size of the picture that wasn't the window's doing
    i32 mChosenHeight = 0;
    bool mFillsScreen = false; // the chosen size is the screen's own
    i32 mScreenWidth = 0;
    i32 mScreenHeight = 0;
    bool mTextEntry = false;
    u64 mSettled = 0; // when the desktop can be believed again
};

struct PinnedPosition
{
    bool mIsValid = false;
    i32 mX = 0;
    i32 mY = 0;
};
}

static MainWindow sMain;
static PinnedPosition sPinned;

static void StartSettling()
{
    sMain.mSettled = ReadPerformanceCounter() + kSettleTime;
}

static bool IsSettling()
{
    return ReadPerformanceCounter() < sMain.mSettled;
}

bool CreateMainWindow(bool fullScreen)
{
    const StartupOptions &options = GetStartupOptions();
    sMain = {};
    sMain.mFullScreen = fullScreen;
    Window *window = OpenWindow({
        .mTitle = kProductTitle,
        .mX = sPinned.mX,
        .mY = sPinned.mY,
        .mWidth = options.mWidth,
        .mHeight = options.mHeight,
        .mRefreshRate = options.mRefreshRate,
        .mFullScreen = fullScreen,
        .mGraphics = true,
    });
    sMain.mRenderWidth = options.mWidth;
    sMain.mRenderHeight = options.mHeight;
    if (!window)
    {
        return false;
    }
    window->GetScreenSize(sMain.mScreenWidth, sMain.mScreenHeight);
    if (!options.mHasResolution)
    {
        sMain.mRenderWidth = sMain.mScreenWidth;
        sMain.mRenderHeight = sMain.mScreenHeight;
        sMain.mFillsScreen = true;
    }
    sMain.mChosenWidth = sMain.mClientWidth = sMain.mRenderWidth;
    sMain.mChosenHeight = sMain.mClientHeight = sMain.mRenderHeight;
    sMain.mActive = window->GetStatus().mFocused;
    return true;
}

void DestroyMainWindows()
{
    CloseWindow();
    sMain = {};
    sPinned = {};
}

bool IsMainWindowActive()
{
    return sMain.mActive;
}

bool IsMainWindowMinimised()
{
    return sMain.mMinimised;
}

bool IsFullScreen()
{
    return sMain.mFullScreen;
}

void GetRenderSize(i32 &outWidth, i32 &outHeight)
{
    outWidth = sMain.mRenderWidth;
    outHeight = sMain.mRenderHeight;
}

ScreenRectangle GetPicturePlace()
{
    const WindowStatus status = GetWindow() ? GetWindow()->GetStatus() : WindowStatus();
    return sMain.mRenderWidth > 0 && sMain.mRenderHeight > 0
               ? FitPicture(sMain.mRenderWidth, sMain.mRenderHeight, status.mWidth, status.mHeight)
               : ScreenRectangle{0, 0, status.mWidth, status.mHeight};
}

void SetPinnedWindowPosition(i32 x, i32 y)
{
    sPinned = {true, x, y};
}

bool GetPinnedWindowPosition(i32 &outX, i32 &outY)
{
    outX = sPinned.mX;
    outY = sPinned.mY;
    return sPinned.mIsValid;
}

bool ResizeRenderTarget(i32 width, i32 height)
{
    if (width < 1 || height < 1)
    {
        return false;
    }
    bool isDone = true;
    if (gWindowHooks.mResizeRenderer)
    {
        isDone = gWindowHooks.mResizeRenderer(width, height);
    }
    else
    {
        ResizeWindowToClient(width, height);
    }
    if (isDone && !sMain.mResizingRenderer)
    {
        sMain.mChosenWidth = width;
        sMain.mChosenHeight = height;
        sMain.mFillsScreen = width == sMain.mScreenWidth && height == sMain.mScreenHeight;
    }
    if (gWindowHooks.mRefreshGuiLayout)
    {
        gWindowHooks.mRefreshGuiLayout();
    }
    return isDone;
}

/// The window has a new size, and the picture follows.
static void FollowWindowSize(i32 width, i32 height)
{
    sMain.mClientWidth = width;
    sMain.mClientHeight = height;
    if (width >= kMinPictureSize && height >= kMinPictureSize)
    {
        sMain.mResizingRenderer = true;
        ResizeRenderTarget(width, height);
        sMain.mResizingRenderer = false;
    }
}

/// Moves the place so that the whole frame can be seen, or its upper left corner when it is too large.
static void KeepOnDesktop(ScreenRectangle &place, const Window &window)
{
    const ScreenRectangle desktop = window.GetDesktop();
    const i32 maxX = desktop.mX + desktop.mWidth - place.mWidth - sMain.mFrameWidth;
    const i32 maxY = desktop.mY + desktop.mHeight - place.mHeight - sMain.mFrameHeight;
    if (place.mX > maxX)
    {
        place.mX = maxX > desktop.mX ? maxX : desktop.mX;
    }
    if (place.mY > maxY)
    {
        place.mY = maxY > desktop.mY ? maxY : desktop.mY;
    }
}

void ResizeWindowToClient(i32 width, i32 height)
{
    sMain.mRenderWidth = width;
    sMain.mRenderHeight = height;
    Window *window = GetWindow();
    if (!window || sMain.mFullScreen || sMain.mResizingRenderer)
    {
        return;
    }
    if (width == sMain.mClientWidth && height == sMain.mClientHeight)
    {
        return;
    }
    sMain.mPlace.mWidth = width;
    sMain.mPlace.mHeight = height;
    if (sPinned.mIsValid)
    {
        sMain.mPlace.mX = sPinned.mX;
        sMain.mPlace.mY = sPinned.mY;
    }
    KeepOnDesktop(sMain.mPlace, *window);
    sMain.mClientWidth = width;
    sMain.mClientHeight = height;
    sMain.mMaximised = false;
    window->Place(sMain.mPlace);
    StartSettling();
}

/// Remembers where the user has put the window. Returns false while it has no such place.
static bool RememberPlace(const WindowStatus &status)
{
    if (sMain.mFullScreen || status.mMinimised || IsSettling())
    {
        return false;
    }
    sMain.mMaximised = status.mMaximised;
    if (!status.mMaximised)
    {
        sMain.mPlace = {status.mX, status.mY, status.mWidth, status.mHeight};
        sMain.mFrameWidth = status.mFrameWidth;
        sMain.mFrameHeight = status.mFrameHeight;
        if (sPinned.mIsValid)
        {
            SetPinnedWindowPosition(status.mX, status.mY);
        }
    }
    return true;
}

/// Returns a place for a window that has only been full-screen: as large as the picture, or as the screen allows.
static ScreenRectangle FindFirstPlace(const Window &window, i32 width, i32 height)
{
    constexpr i32 kFrame = 64; // more than a frame takes, which the window doesn't have yet
    const ScreenRectangle area = window.GetFreeArea();
    const f32 room = std::min(static_cast<f32>(area.mWidth - kFrame) / static_cast<f32>(width),
                              static_cast<f32>(area.mHeight - kFrame) / static_cast<f32>(height));
    if (room > 0 && room < 1)
    {
        width = static_cast<i32>(static_cast<f32>(width) * room);
        height = static_cast<i32>(static_cast<f32>(height) * room);
    }
    if (sPinned.mIsValid)
    {
        return {sPinned.mX, sPinned.mY, width, height};
    }
    return {area.mX, area.mY, width, height};
}

/// Full screen shows the picture in the chosen size, but no larger than the screen. Players who have chosen all of a
/// screen get all of the next one, too.
static void FitFullScreenPicture()
{
    const bool fits = sMain.mChosenWidth <= sMain.mScreenWidth && sMain.mChosenHeight <= sMain.mScreenHeight;
    if (fits && !sMain.mFillsScreen && !sMain.mMaximised)
    {
        FollowWindowSize(sMain.mChosenWidth, sMain.mChosenHeight);
    }
    else
    {
        FollowWindowSize(sMain.mScreenWidth, sMain.mScreenHeight);
    }
}

/// Returns true if the window is on another screen than before, or its screen has another size.
static bool HasScreenChanged(const Window &window, const WindowStatus &status)
{
    const i32 width = sMain.mScreenWidth;
    const i32 height = sMain.mScreenHeight;
    window.GetScreenSize(sMain.mScreenWidth, sMain.mScreenHeight);
    if (sMain.mFullScreen)
    {
        // X servers don't report a new size of the same screen, but the window gets it.
        sMain.mScreenWidth = status.mWidth;
        sMain.mScreenHeight = status.mHeight;
    }
    return width != sMain.mScreenWidth || height != sMain.mScreenHeight;
}

void ToggleFullScreen()
{
    Window *window = GetWindow();
    if (!window)
    {
        return;
    }
    RememberPlace(window->GetStatus());
    sMain.mFullScreen = !sMain.mFullScreen;
    sMain.mLeft = false;
    window->SetFullScreen(sMain.mFullScreen);
    if (!sMain.mFullScreen)
    {
        if (sMain.mPlace.mWidth == 0)
        {
            sMain.mPlace = FindFirstPlace(*window, sMain.mChosenWidth, sMain.mChosenHeight);
        }
        KeepOnDesktop(sMain.mPlace, *window); // its screen may have gone
        window->Place(sMain.mPlace);
        if (sMain.mMaximised)
        {
            window->Maximise();
        }
    }
    window->Restore();
    StartSettling();
    if (sMain.mFullScreen)
    {
        FitFullScreenPicture();
    }
    else
    {
        FollowWindowSize(sMain.mPlace.mWidth, sMain.mPlace.mHeight);
    }
}

static void SetActive(Window &window, bool active)
{
    if (active == sMain.mActive)
    {
        return;
    }
    sMain.mActive = active;
    sMain.mLeft = !active;
    window.AllowScreenSaver(!active);
    if (gWindowHooks.mMuteInBackground)
    {
        gWindowHooks.mMuteInBackground(!active);
    }
    if (active && sMain.mFullScreen)
    {
        if (sMain.mMinimised && !sMain.mHidden)
        {
            window.SetFullScreen(true); // desktops that can't minimise a window may have ended it instead
            StartSettling();
        }
        window.Restore();
    }
}

static void SetMinimised(Window &window, bool minimised)
{
    if (minimised && !sMain.mMinimised)
    {
        if (gWindowHooks.mMinimise)
        {
            gWindowHooks.mMinimise();
        }
        if (!window.GetStatus().mMinimised)
        {
            window.Minimise();
        }
    }
    sMain.mMinimised = minimised;
    const bool isNetworkGame = gWindowHooks.mIsNetworkGame && gWindowHooks.mIsNetworkGame();
    gFrameTimer.mBackgroundRateLimit = minimised && !isNetworkGame ? kBackgroundRate : 0;
}

static void FollowDesktop(Window &window)
{
    const WindowStatus status = window.GetStatus();
    SetActive(window, status.mFocused);
    SetMinimised(window, status.mMinimised || (sMain.mFullScreen && sMain.mLeft && !IsSettling()));
    if (RememberPlace(status) && (status.mWidth != sMain.mClientWidth || status.mHeight != sMain.mClientHeight))
    {
        FollowWindowSize(status.mWidth, status.mHeight);
    }
    sMain.mHidden = status.mMinimised;
    if (!sMain.mMinimised && !IsSettling() && HasScreenChanged(window, status) && sMain.mFullScreen)
    {
        FitFullScreenPicture();
    }
}

static void HandleKeyDown(u32 key, bool repeat)
{
    // Held, it neither switches again nor counts as a typed Return.
    if (key == kKeyReturn && IsKeyHeld(kKeyAlt) && gWindowHooks.mAltEnter)
    {
        if (!repeat)
        {
            gWindowHooks.mAltEnter();
        }
        return;
    }
    if (key < kKeyLeftShift || key > kKeyRightAlt)
    {
        RecordKeyPress(key);
        return;
    }
    for (u32 modifier = kKeyLeftShift; modifier <= kKeyRightAlt; ++modifier)
    {
        if (IsKeyHeld(modifier))
        {
            RecordKeyPress(kKeyShift + (modifier - kKeyLeftShift) / 2);
            RecordKeyPress(modifier);
        }
    }
}

static void HandleMessage(const WindowMessage &message)
{
    switch (message.mKind)
    {
    case WindowMessage::Kind::Close:
        if (gWindowHooks.mClose)
        {
            gWindowHooks.mClose();
        }
        break;
    case WindowMessage::Kind::EndSession:
        if (gWindowHooks.mEndSession)
        {
            gWindowHooks.mEndSession();
        }
        break;
    case WindowMessage::Kind::KeyDown:
        HandleKeyDown(message.mValue, message.mRepeat);
        break;
    case WindowMessage::Kind::Character:
        RecordCharacter(static_cast<char16_t>(message.mValue));
        break;
    }
}

void PumpWindowMessages()
{
    ClearFrameInput();
    if (Window *window = GetWindow())
    {
        const bool isTyping = IsTextEntryActive() || IsConsoleOpen();
        if (isTyping != sMain.mTextEntry)
        {
            sMain.mTextEntry = isTyping;
            window->SetTextEntry(isTyping);
        }
        PumpWindow(HandleMessage);
        FollowDesktop(*window);
    }
}
}
