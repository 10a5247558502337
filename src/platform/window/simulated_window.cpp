#include "platform/window/scripted_input.h"

#include "platform/window/desktop.h"

#include <SDL_events.h>

namespace Kovra
{
static constexpr u32 kMaxWishes = 64;
static constexpr i32 kTitleHeight = 20;

static SimulatedDesktop sDesktop;

SimulatedDesktop &GetSimulatedDesktop()
{
    return sDesktop;
}

namespace
{
/// A request to the desktop. It is carried out late, as by a real window manager.
struct Wish
{
    enum class Kind : u8
    {
        FullScreen,
        Windowed,
        Place,
        Minimise,
        Maximise,
        EndMaximised,
        Restore,
    };

    Kind mKind;
    u32 mPumps = 0; // left to wait
    ScreenRectangle mPlace = {};
};

class SimulatedWindow final : public Window
{
public:
    explicit SimulatedWindow(const WindowOptions &options);
    ~SimulatedWindow() override;
    SimulatedWindow(const SimulatedWindow &) = delete;
    SimulatedWindow &operator=(const SimulatedWindow &) = delete;

    void *GetHandle() const override { return nullptr; }
    bool CanShowGraphics() const override { return false; }
    WindowStatus GetStatus() const override;

    void SetFullScreen(bool full) override { Ask({full ? Wish::Kind::FullScreen : Wish::Kind::Windowed}); }
    void Place(const ScreenRectangle &place) override { Ask({Wish::Kind::Place, 0, place}); }
    void Minimise() override { Ask({Wish::Kind::Minimise}); }
    void Maximise() override { Ask({Wish::Kind::Maximise}); }
    void Restore() override { Ask({Wish::Kind::Restore}); }
    void AllowScreenSaver(bool allow) override { sDesktop.mScreenSaverAllowed = allow; }

    void GetScreenSize(i32 &outWidth, i32 &outHeight) const override;
    ScreenRectangle GetFreeArea() const override
    {
        return {0, sDesktop.mPanelHeight, sDesktop.mScreenWidth, sDesktop.mScreenHeight - sDesktop.mPanelHeight};
    }
    ScreenRectangle GetDesktop() const override { return GetScreen(); }
    u32 GetScreenModes(Span<ScreenMode> modes) const override;

    void CaptureMouse(bool capture) override { sDesktop.mMouseCaptured = capture; }
    void ShowCursor(bool show) override { sDesktop.mCursorShown = show; }
    void PlaceCursor(i32 x, i32 y) override;
    void SetTextEntry(bool on) override { sDesktop.mTextEntry = on; }
    bool GetCursor(i32 &outX, i32 &outY) const override;

    void Step();
    void Do(const Wish &wish);
    void SetFocused(bool focused);

private:
    static ScreenRectangle GetScreen() { return {0, 0, sDesktop.mScreenWidth, sDesktop.mScreenHeight}; }
    ScreenRectangle GetPlace() const { return mFullScreen || mMaximised ? GetScreen() : mPlace; }
    void Ask(Wish wish);

    ScreenRectangle mPlace; // neither full screen nor maximised
    bool mFullScreen;
    bool mMaximised = false;
    bool mMinimised = false;
    bool mFocused = true;
    Wish mWishes[kMaxWishes];
    u32 mWishCount = 0;
};

SimulatedWindow *sWindow = nullptr;

SimulatedWindow::SimulatedWindow(const WindowOptions &options)
    : mPlace{options.mX, options.mY, options.mWidth, options.mHeight}, mFullScreen(options.mFullScreen)
{
    if (mPlace.mWidth <= 0 || mPlace.mHeight <= 0)
    {
        mPlace = GetScreen();
    }
    sWindow = this;
}

SimulatedWindow::~SimulatedWindow()
{
    sWindow = nullptr;
}

WindowStatus SimulatedWindow::GetStatus() const
{
    const ScreenRectangle place = GetPlace();
    WindowStatus status;
    status.mX = place.mX;
    status.mY = place.mY;
    status.mWidth = place.mWidth;
    status.mHeight = place.mHeight;
    status.mFocused = mFocused;
    status.mMinimised = mMinimised;
    status.mMaximised = mMaximised && !mFullScreen;
    return status;
}

void SimulatedWindow::Ask(Wish wish)
{
    if (sDesktop.mIgnoresMinimise && wish.mKind == Wish::Kind::Minimise)
    {
        mFullScreen = false;
        mPlace = {0, kTitleHeight, sDesktop.mScreenWidth, sDesktop.mScreenHeight - kTitleHeight};
        return;
    }
    if (sDesktop.mIgnoresPlace && wish.mKind == Wish::Kind::Place)
    {
        return;
    }
    wish.mPumps = sDesktop.mDelay;
    if (wish.mPumps == 0 || mWishCount == kMaxWishes)
    {
        Do(wish);
        return;
    }
    mWishes[mWishCount++] = wish;
}

void SimulatedWindow::Step()
{
    u32 kept = 0;
    for (u32 index = 0; index < mWishCount; ++index)
    {
        if (--mWishes[index].mPumps == 0)
        {
            Do(mWishes[index]);
        }
        else
        {
            mWishes[kept++] = mWishes[index];
        }
    }
    mWishCount = kept;
}

void SimulatedWindow::Do(const Wish &wish)
{
    switch (wish.mKind)
    {
    case Wish::Kind::FullScreen:
        mFullScreen = true;
        break;
    case Wish::Kind::Windowed:
        // Some desktops leave the window as large as the screen, and none remembers that it was maximised.
        mPlace = mFullScreen && !sDesktop.mIgnoresPlace ? GetScreen() : mPlace;
        mFullScreen = false;
        mMaximised = false;
        break;
    case Wish::Kind::Place:
        mMaximised = false;
        mPlace = wish.mPlace;
        break;
    case Wish::Kind::Minimise:
        mMinimised = true;
        SetFocused(false);
        break;
    case Wish::Kind::Maximise:
        mMaximised = true;
        break;
    case Wish::Kind::EndMaximised:
        mMaximised = false;
        break;
    case Wish::Kind::Restore:
        mMinimised = false;
        SetFocused(true);
        break;
    }
}

void SimulatedWindow::SetFocused(bool focused)
{
    if (mFocused == focused)
    {
        return;
    }
    mFocused = focused;
    SDL_Event event = {};
    event.type = SDL_WINDOWEVENT;
    event.window.event = focused ? SDL_WINDOWEVENT_FOCUS_GAINED : SDL_WINDOWEVENT_FOCUS_LOST;
    SDL_PushEvent(&event);
}

void SimulatedWindow::GetScreenSize(i32 &outWidth, i32 &outHeight) const
{
    outWidth = sDesktop.mScreenWidth;
    outHeight = sDesktop.mScreenHeight;
}

u32 SimulatedWindow::GetScreenModes(Span<ScreenMode> modes) const
{
    const ScreenMode offered[] = {
        {sDesktop.mScreenWidth, sDesktop.mScreenHeight, 60}, {1280, 720, 60}, {1024, 768, 60}, {800, 600, 60}};
    u32 written = 0;
    for (; written < modes.mCount && written < 4; ++written)
    {
        modes[written] = offered[written];
    }
    return written;
}

void SimulatedWindow::PlaceCursor(i32 x, i32 y)
{
    const ScreenRectangle place = GetPlace();
    sDesktop.mCursorX = place.mX + x;
    sDesktop.mCursorY = place.mY + y;
}

bool SimulatedWindow::GetCursor(i32 &outX, i32 &outY) const
{
    const ScreenRectangle place = GetPlace();
    outX = sDesktop.mCursorX - place.mX;
    outY = sDesktop.mCursorY - place.mY;
    return !mMinimised && outX >= 0 && outX < place.mWidth && outY >= 0 && outY < place.mHeight;
}
}

Window *OpenSimulatedWindow(const WindowOptions &options)
{
    return sDesktop.mRefusesWindows ? nullptr : new SimulatedWindow(options);
}

void StepSimulatedDesktop()
{
    if (sWindow != nullptr)
    {
        sWindow->Step();
    }
}

void FeedFocus(bool focused)
{
    if (sWindow != nullptr)
    {
        sWindow->SetFocused(focused);
    }
}

void FeedPlace(const ScreenRectangle &place)
{
    if (sWindow != nullptr)
    {
        sWindow->Do({Wish::Kind::Place, 0, place});
    }
}

void FeedMinimised(bool minimised)
{
    if (sWindow != nullptr)
    {
        sWindow->Do({minimised ? Wish::Kind::Minimise : Wish::Kind::Restore});
    }
}

void FeedMaximised(bool maximised)
{
    if (sWindow != nullptr)
    {
        sWindow->Do({maximised ? Wish::Kind::Maximise : Wish::Kind::EndMaximised});
    }
}
}
