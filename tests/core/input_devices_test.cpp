#include "core/input/key_codes.h"
#include "platform/window/key_table.h"
#include "platform/window/pads.h"
#include "tests/core/window_fixture.h"

#include <cstring>
#include <utility>

namespace Kovra
{
namespace
{
using InputDevices = WindowFixture;

TEST_F(InputDevices, TapShorterThanAFrameIsSeenOnce)
{
    Open();
    FeedKey('E', true);
    FeedKey('E', false);
    FeedMouseButton(1, true, 2);
    FeedMouseButton(1, false, 2);
    Frames(1);
    EXPECT_TRUE(IsInputButtonDown(kKeyboardMouse, 'E'));
    EXPECT_TRUE(IsInputButtonDown(kKeyboardMouse, kMouseButton2));
    EXPECT_TRUE(AnyMouseButtonPressed());
    EXPECT_TRUE(AnyPressed(kKeyboardMouse, false));
    EXPECT_FALSE(AnyPressed(kFirstPad, true) || AnyPressed(kInputDeviceCount, true));
    EXPECT_EQ(GetDeviceValue(kKeyboardMouse, kMouseDoubleClickRight), 1);
    EXPECT_EQ(GetDeviceValue(kKeyboardMouse, kMouseDoubleClickLeft), 0);
    Frames(1);
    EXPECT_FALSE(IsAnyDeviceInputActive(true));

    FeedKey('E', true);
    Frames(3);
    EXPECT_TRUE(IsInputButtonHeld(kKeyboardMouse, 'E'));
    EXPECT_FALSE(IsInputButtonDown(kKeyboardMouse, 'E'));
    EXPECT_TRUE(AnyDown(kKeyboardMouse, false));
    EXPECT_FALSE(AnyPressed(kKeyboardMouse, true));
}

TEST_F(InputDevices, MouseSpeedDoesNotDependOnTheFrameRate)
{
    Open();
    gFrameTimer.mFrameTime = 0.01f;
    FeedMouseMotion(30, -10);
    FeedMouseMotion(-10, 0);
    FeedMouseWheel(-1);
    Frames(1);
    EXPECT_FLOAT_EQ(GetDeviceValue(kKeyboardMouse, kMouseRight), 20 * 0.0005f / 0.01f);
    EXPECT_FLOAT_EQ(GetDeviceValue(kKeyboardMouse, kMouseUp), 10 * 0.0005f / 0.01f);
    EXPECT_EQ(GetDeviceValue(kKeyboardMouse, kMouseLeft), 0);
    EXPECT_EQ(GetDeviceValue(kKeyboardMouse, kMouseWheelBack), 1);
    EXPECT_TRUE(IsAnyDeviceInputActive(false)) << "the wheel counts";
    EXPECT_LT(GetCrossAxisValue(kKeyboardMouse, kMouseUp), 0) << "right";
    FeedMouseMotion(5, 0);
    Frames(1);
    EXPECT_FALSE(IsAnyDeviceInputActive(false));
    EXPECT_TRUE(IsAnyDeviceInputActive(true));
}

TEST_F(InputDevices, PadsComeAndGo)
{
    Open();
    EXPECT_FALSE(IsPadConnected(1));
    const i32 first = PlugInPad();
    const i32 second = PlugInPad();
    ASSERT_GE(second, 0);
    Frames(1);
    EXPECT_TRUE(IsPadConnected(1));
    EXPECT_TRUE(IsPadConnected(2));
    EXPECT_FALSE(IsPadInUse());

    FeedPadValue(second, kPadA, 1);
    FeedPadValue(second, kPadUp, 1);
    FeedPadValue(second, kPadLeft, 1);
    FeedPadValue(second, kPadLeftTrigger, 1);
    FeedPadValue(second, kPadLeftStickLeft, 1);
    FeedPadValue(second, kPadRightStickUp, 1);
    Frames(1);
    EXPECT_TRUE(AnySkipInputPressed());
    EXPECT_TRUE(IsInputButtonDown(kFirstPad, kPadA)) << "whichever he takes plays";
    EXPECT_TRUE(IsPadInUse());
    EXPECT_EQ(GetDeviceValue(kFirstPad, kPadLeft), 1);
    EXPECT_EQ(GetDeviceValue(kFirstPad, kPadUp), 0) << "one direction at a time";
    EXPECT_EQ(GetDeviceValue(kFirstPad, kPadLeftTrigger), 1);
    EXPECT_EQ(GetDeviceValue(kFirstPad, kPadRightTrigger), 0);
    EXPECT_EQ(GetDeviceValue(kFirstPad, kPadLeftStickLeft), 1);
    EXPECT_EQ(GetDeviceValue(kFirstPad, kPadRightStickUp), 1);
    EXPECT_EQ(GetCrossAxisValue(kFirstPad, kPadLeftStickUp), 1);

    // Pulled out while everything is pressed.
    PullOutPad(second);
    Frames(1);
    EXPECT_TRUE(IsPadLost()) << "although another one is there";
    PullOutPad(first);
    const i32 third = PlugInPad();
    Frames(1);
    EXPECT_TRUE(IsPadConnected(1));
    EXPECT_FALSE(IsPadConnected(2));
    EXPECT_FALSE(IsAnyDeviceInputActive(true));

    FeedPadValue(third, kPadLeftStickRight, 0.2f);
    Frames(1);
    EXPECT_NEAR(GetDeviceValue(1, kPadLeftStickRight), 0.2f, 0.001f);
    EXPECT_FALSE(IsAnyDeviceInputActive(true)) << "a stick at rest is never quite in the middle";
    PullOutPad(third);
}

TEST_F(InputDevices, FifthPadIsLeftOut)
{
    Open();
    i32 pads[5];
    for (i32 &pad : pads)
    {
        pad = PlugInPad();
    }
    Frames(1);
    PadState state;
    EXPECT_TRUE(ReadPad(kPadCount - 1, state));
    EXPECT_FALSE(ReadPad(kPadCount, state));
    for (const i32 pad : pads)
    {
        PullOutPad(pad);
    }
}

TEST_F(InputDevices, PointerFollowsTheCursorInMenusOnly)
{
    Open();
    EXPECT_TRUE(GetSimulatedDesktop().mMouseCaptured);
    EXPECT_FALSE(GetSimulatedDesktop().mCursorShown);
    i32 x = 0;
    i32 y = 0;
    FeedMouseMotion(64, 36);
    Frames(1);
    GetPointerPixelPosition(x, y);
    EXPECT_EQ(x, 704);
    EXPECT_EQ(y, 396);

    // The cursor appears at the pointer's place, and the pointer follows it from then on.
    SetMenuPointerMode(true);
    GetPointer().mIsRelative = false;
    EXPECT_EQ(GetSimulatedDesktop().mCursorX, kPlace.mX + 704);
    FeedMouseMotion(-4, 4);
    Frames(1);
    EXPECT_FALSE(GetSimulatedDesktop().mMouseCaptured);
    EXPECT_TRUE(GetSimulatedDesktop().mCursorShown);
    GetPointerPixelPosition(x, y);
    EXPECT_EQ(x, 700);
    EXPECT_EQ(y, 400);
    UpdatePointerIdle();
    GetPointerMovementPixels(x, y);
    EXPECT_EQ(x, 60);
    EXPECT_EQ(GetPointer().mIdleTime, 0);
    UpdatePointerIdle();
    EXPECT_GT(GetPointer().mIdleTime, 0);

    // If the program moves the pointer, the cursor goes with it.
    PlacePointer(100, 200);
    Frames(2);
    GetPointerPixelPosition(x, y);
    EXPECT_EQ(x, 100);
    EXPECT_EQ(GetSimulatedDesktop().mCursorY, kPlace.mY + 200);

    SetMenuPointerMode(false);
    EXPECT_TRUE(GetSimulatedDesktop().mMouseCaptured);
}

// Keyboard layouts, as the characters in the places of a US keyboard. Places are SDL scan codes.
template <const char *kRows>
i32 GetLayoutKey(u32 scanCode)
{
    static constexpr char kPlaces[] = "abcdefghijklmnopqrstuvwxyz1234567890";
    static constexpr struct
    {
        u32 mScanCode;
        u32 mIndex;
    } kOthers[] = {{51, 36}, {52, 37}, {54, 38}, {55, 39}, {56, 40}}; // ; ' , . /
    static_assert(sizeof(kPlaces) == 37);
    if (scanCode >= 4 && scanCode < 40)
    {
        return static_cast<u8>(kRows[scanCode - 4]);
    }
    for (const auto &other : kOthers)
    {
        if (other.mScanCode == scanCode)
        {
            return static_cast<u8>(kRows[other.mIndex]);
        }
    }
    return 0x40000000 + static_cast<i32>(scanCode);
}

constexpr char kUs[] = "abcdefghijklmnopqrstuvwxyz1234567890;',./";
constexpr char kFrench[] = "qbcdefghijkl,noparstuvzxyw&\xe9\"'(-\xe8_\xe7\xe0m\xf9;:!";

TEST(KeyTable, KeysCountByTheirPlaceAndShowWhatTheyType)
{
    KeyTable us, french;
    BuildKeyTable(us, GetLayoutKey<kUs>);
    BuildKeyTable(french, GetLayoutKey<kFrench>);
    EXPECT_EQ(std::memcmp(us.mCodes, french.mCodes, sizeof us.mCodes), 0);

    const std::pair<u32, char16_t> labels[] = {
        {'W', 'Z'}, {'A', 'Q'}, {'S', 'S'}, {'D', 'D'}, {'M', ','}, {kKeySemicolon, 'M'}, {'1', '&'}, {kKeyTab, 0}};
    for (const auto &[code, label] : labels)
    {
        EXPECT_EQ(french.mLabels[code], label) << code;
    }
}
}
}
