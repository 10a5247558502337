#include "core/console/panel.h"

#include "core/console/input_line.h"
#include "core/console/print.h"
#include "core/console/startup.h"
#include "core/input/devices.h"
#include "core/input/key_codes.h"
#include "core/input/text_entry.h"
#include "core/maths/easing.h"
#include "core/time/frame_timer.h"
#include "core/window/frame_keys.h"
#include "core/window/main_window.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kOpenHeight = 400;
static constexpr f32 kPixelsPerSecond = 800;
static constexpr f32 kCursorShownSeconds = 0.2f;
static constexpr f32 kCursorHiddenSeconds = 0.65f;
static constexpr f32 kLongPressSeconds = 0.3f;

static ConsolePanel sPanel;
static bool sIsOpen = false;
static bool sIsAllowed = false;
static void (*sOpenHook)(bool isOpen) = nullptr;
static u32 sConsoleKey = 0; // 0: the keyboard has none, as in France and Italy; then there is Control+Tab
static f32 sHoldSeconds = 0;

ConsolePanel &GetConsolePanel()
{
    return sPanel;
}

bool IsConsoleOpen()
{
    return sIsOpen;
}

void SetConsoleOpenHook(void (*hook)(bool isOpen))
{
    sOpenHook = hook;
}

static void SetOpen(bool isOpen)
{
    if (sIsOpen != isOpen)
    {
        sIsOpen = isOpen;
        if (sOpenHook)
        {
            sOpenHook(isOpen);
        }
    }
}

static void OpenConsole()
{
    SetOpen(true);
    sPanel.mTargetHeight = kOpenHeight;
    sPanel.mIsInputShown = true;
}

void CloseConsole(bool atOnce)
{
    SetOpen(false);
    sPanel.mTargetHeight = 0;
    sPanel.mHeight = atOnce ? 0 : sPanel.mHeight;
    LeaveConsoleHistory();
}

void SetConsoleOpenAllowed(bool allowed)
{
    sIsAllowed = allowed;
    if (!allowed && sIsOpen)
    {
        CloseConsole(true);
    }
}

void ResetConsole()
{
    CloseConsole(true);
    sIsAllowed = true;
    sHoldSeconds = 0;
    sPanel.mFont = ConsolePanel::kDefaultFont; // the level's fonts go, and their numbers with them
    SetConsoleRedirect(nullptr);
}

void InitConsolePanel()
{
    sPanel = {};
    sConsoleKey = FindKeyForCharacter('`');
    ResetConsole();
}

namespace
{
enum class KeyUse
{
    None,
    Tap, // let go soon
    LongPress
};
}

/// Returns true if an input method has kept the console's key to itself, and only sends what it types.
static bool IsConsoleCharacterComposed()
{
    const Span<const char16_t> characters = GetFrameCharacters();
    return !IsConsoleCharacterTyped() && characters.mCount == 1 && characters[0] == '`';
}

static KeyUse UpdateConsoleKeyHold()
{
    if ((!sConsoleKey && IsConsoleCharacterTyped()) || IsConsoleCharacterComposed())
    {
        return KeyUse::Tap;
    }
    const f32 before = sHoldSeconds;
    const bool isControlTab =
        IsInputButtonHeld(kKeyboardMouse, kKeyControl) && IsInputButtonHeld(kKeyboardMouse, kKeyTab);
    if (isControlTab || IsInputButtonHeld(kKeyboardMouse, sConsoleKey))
    {
        sHoldSeconds += gFrameTimer.mFrameTime;
        return before < kLongPressSeconds && sHoldSeconds >= kLongPressSeconds ? KeyUse::LongPress : KeyUse::None;
    }
    sHoldSeconds = 0;
    return before > 0 && before < kLongPressSeconds ? KeyUse::Tap : KeyUse::None;
}

static void UpdateConsolePanel(f32 seconds)
{
    i32 screenWidth;
    i32 screenHeight;
    GetRenderSize(screenWidth, screenHeight);
    sPanel.mTargetHeight = std::min(sPanel.mTargetHeight, static_cast<f32>(screenHeight));
    sPanel.mHeight = MoveTowards(sPanel.mHeight, sPanel.mTargetHeight, kPixelsPerSecond * seconds);
    if (sPanel.mHeight > 0)
    {
        sPanel.mCursorTime -= seconds;
        if (sPanel.mCursorTime <= 0)
        {
            sPanel.mIsCursorShown = !sPanel.mIsCursorShown;
            sPanel.mCursorTime = sPanel.mIsCursorShown ? kCursorShownSeconds : kCursorHiddenSeconds;
        }
    }
}

void ConsoleInputStep()
{
    const KeyUse use = UpdateConsoleKeyHold();
    if (sIsOpen && use != KeyUse::None)
    {
        CloseConsole(false);
    }
    else if (sIsOpen)
    {
        EditConsoleInputLine();
    }
    else if (sIsAllowed && use == KeyUse::Tap)
    {
        OpenConsole();
    }
    UpdateConsolePanel(gFrameTimer.mFrameTime);
}
}
