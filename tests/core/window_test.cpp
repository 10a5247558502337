#include "tests/core/window_fixture.h"

#include "core/input/key_codes.h"
#include "core/input/text_entry.h"
#include "core/startup/command_line.h"
#include "core/window/frame_keys.h"

#include <random>
#include <string>

namespace Kovra
{
namespace
{
u32 sMinimised = 0;
u32 sClosed = 0;

class MainWindow : public WindowFixture
{
protected:
    void SetUp() override
    {
        WindowFixture::SetUp();
        sMinimised = 0;
        sClosed = 0;
        gWindowHooks.mMinimise = [] { ++sMinimised; };
        gWindowHooks.mClose = [] { ++sClosed; };
    }

    static void PressAltEnter()
    {
        FeedKey(kKeyLeftAlt, true);
        FeedKey(kKeyReturn, true);
        FeedKey(kKeyReturn, false);
        FeedKey(kKeyLeftAlt, false);
    }

    static void ExpectPlace(const ScreenRectangle &place, const char *what)
    {
        const WindowStatus status = GetWindow()->GetStatus();
        EXPECT_EQ(status.mX, place.mX) << what;
        EXPECT_EQ(status.mY, place.mY) << what;
        EXPECT_EQ(status.mWidth, place.mWidth) << what;
        EXPECT_EQ(status.mHeight, place.mHeight) << what;
        i32 width = 0;
        i32 height = 0;
        GetRenderSize(width, height);
        EXPECT_EQ(width, place.mWidth) << what;
        EXPECT_EQ(height, place.mHeight) << what;
    }
};

std::string GetKeys()
{
    std::string keys;
    for (const KeyPress &press : GetFrameKeyPresses())
    {
        char text[16];
        std::snprintf(text, sizeof(text), "%02x:%x ", press.mKey, press.mCharacter);
        keys += text;
    }
    return keys;
}

std::u16string GetText()
{
    const Span<const char16_t> text = GetFrameCharacters();
    return std::u16string(text.mData, text.mCount);
}

TEST_F(MainWindow, KeysAndTextLiveForOneFrame)
{
    Open();
    FeedKey('A', true);
    FeedText("a\xc3\xa9\xf0\x9f\x98\x80"); // the last one needs two units and can't be edited
    FeedKey('A', false);
    FeedKey(kKeyF1, true);
    FeedKey(kKeyPad0 + 5, true);
    FeedKey(kKeyDelete, true);
    FeedKey(kKeyBackspace, true);
    Frames(1);
    EXPECT_EQ(GetKeys(), "41:41 70:e01b 65:e010 2e:e00a 08:8 ");
    EXPECT_EQ(GetText(), u"a\u00e9\b");
    Frames(1);
    EXPECT_EQ(GetKeys(), "");
    EXPECT_EQ(GetText(), u"");

    FeedText(std::string(120, 'x').c_str());
    for (u32 key = 'A'; key <= 'Z'; ++key)
    {
        FeedKey(key, true);
    }
    Frames(1);
    EXPECT_EQ(GetFrameCharacters().mCount, 100u);
    EXPECT_EQ(GetFrameKeyPresses().mCount, 16u);
}

TEST_F(MainWindow, ModifiersCountTwiceAndMakeNoText)
{
    Open();
    FeedKey(kKeyLeftAlt, true);
    FeedKey(kKeyRightAlt, true);
    FeedText("@"); // typed with the right Alt key
    Frames(1);
    EXPECT_EQ(GetKeys(), "12:0 a4:0 12:0 a4:0 12:0 a5:0 ");
    EXPECT_EQ(GetText(), u"@");

    FeedKey(kKeyRightAlt, false);
    FeedText("x"); // a command
    Frames(1);
    EXPECT_EQ(GetText(), u"");
    EXPECT_TRUE(IsKeyDown(kKeyAlt));
}

TEST_F(MainWindow, AltEnterSwitchesOnceHoweverLongItIsHeld)
{
    Open();
    FeedKey(kKeyRightAlt, true);
    FeedKey(kKeyReturn, true);
    Frames(1);
    EXPECT_TRUE(IsFullScreen());
    FeedKey(kKeyReturn, true, true);
    FeedKey(kKeyReturn, true, true);
    Frames(1);
    EXPECT_TRUE(IsFullScreen());
    EXPECT_EQ(GetKeys(), "");
    EXPECT_EQ(GetText(), u"");
}

TEST_F(MainWindow, ComesBackFromFullScreenAsItWas)
{
    for (const u32 delay : {0u, 1u, 7u})
    {
        GetSimulatedDesktop().mDelay = delay;
        Open();
        ExpectPlace(kPlace, "at first");
        for (u32 wait : {1u, 2u, kSettle, 1u, 5u, kSettle})
        {
            PressAltEnter();
            Frames(wait);
        }
        Frames(kSettle);
        EXPECT_FALSE(IsFullScreen());
        ExpectPlace(kPlace, "after six switches");

        FeedMaximised(true);
        Frames(1);
        PressAltEnter();
        Frames(kSettle);
        PressAltEnter();
        Frames(kSettle);
        ExpectPlace({0, 0, 1920, 1080}, "maximised");
        FeedMaximised(false);
        Frames(1);
        ExpectPlace(kPlace, "no longer maximised");
        TearDown();
        SetUp();
    }
}

TEST_F(MainWindow, ComesBackOntoTheScreenThatIsLeft)
{
    GetSimulatedDesktop().mScreenWidth = 3200;
    Open();
    FeedPlace({1900, 80, 1280, 720});
    Frames(1);
    PressAltEnter();
    Frames(kSettle);
    GetSimulatedDesktop().mScreenWidth = 1920; // the other screen is unplugged
    PressAltEnter();
    Frames(kSettle);
    EXPECT_LE(GetWindow()->GetStatus().mX, 1920 - 1280);
}

TEST_F(MainWindow, FullScreenScalesTheChosenResolution)
{
    const auto expectPicture = [](i32 width, i32 height, const char *what)
    {
        i32 shownWidth = 0;
        i32 shownHeight = 0;
        GetRenderSize(shownWidth, shownHeight);
        EXPECT_EQ(shownWidth, width) << what;
        EXPECT_EQ(shownHeight, height) << what;
        EXPECT_EQ(GetWindow()->GetStatus().mWidth, 1920) << what;
    };
    Open();
    EXPECT_TRUE(ResizeRenderTarget(1024, 768));
    Frames(kSettle);
    FeedPlace({0, 0, 1500, 500}); // pulled by hand
    Frames(1);
    PressAltEnter();
    Frames(kSettle);
    expectPicture(1024, 768, "not the window's size");

    // The pointer is where the cursor is on the picture, which has bars beside it.
    EXPECT_EQ(GetPicturePlace().mX, 240);
    EXPECT_EQ(GetPicturePlace().mWidth, 1440);
    SetMenuPointerMode(true);
    GetPointer().mIsRelative = false;
    GetSimulatedDesktop().mCursorX = 240 + 360;
    GetSimulatedDesktop().mCursorY = 810;
    Frames(1);
    EXPECT_NEAR(GetPointer().mX, 0.25f, 0.001f);
    EXPECT_NEAR(GetPointer().mY, 0.75f, 0.001f);
    SetMenuPointerMode(false);

    PressAltEnter();
    Frames(kSettle);
    FeedMaximised(true);
    Frames(1);
    PressAltEnter();
    Frames(kSettle);
    expectPicture(1920, 1080, "maximised: all of the screen");
}

TEST_F(MainWindow, FullScreenFollowsTheMonitor)
{
    const auto plugIn = [](i32 width, i32 height)
    {
        GetSimulatedDesktop().mScreenWidth = width;
        GetSimulatedDesktop().mScreenHeight = height;
        Frames(1);
    };
    Open(true);
    plugIn(3840, 2160);
    ExpectPlace({0, 0, 3840, 2160}, "sharp");

    EXPECT_TRUE(ResizeRenderTarget(1920, 1080));
    plugIn(1280, 720);
    ExpectPlace({0, 0, 1280, 720}, "no more than it has");
    plugIn(1920, 1080);
    plugIn(3840, 2160);
    i32 width = 0;
    i32 height = 0;
    GetRenderSize(width, height);
    EXPECT_EQ(width, 1920) << "the player's choice";
}

TEST_F(MainWindow, InputMethodsGetKeysOnlyWhileSomethingIsTyped)
{
    Open();
    EXPECT_FALSE(GetSimulatedDesktop().mTextEntry) << "W A S D would not reach the game";
    char16_t text[8] = {};
    u32 caret = 0;
    BeginTextEntry(text, 7, &caret, false);
    Frames(1);
    EXPECT_TRUE(GetSimulatedDesktop().mTextEntry);
    EndTextEntry();
    Frames(1);
    EXPECT_FALSE(GetSimulatedDesktop().mTextEntry);
}

TEST_F(MainWindow, FirstWindowAfterFullScreenFitsTheScreen)
{
    GetSimulatedDesktop().mPanelHeight = 40;
    Open(true);
    PressAltEnter();
    Frames(kSettle);
    ExpectPlace({0, 40, 1735, 976}, "below the panel, with room for the frame");
    PressAltEnter();
    Frames(kSettle);
    PressAltEnter();
    Frames(kSettle);
    ExpectPlace({0, 40, 1735, 976}, "again");
}

TEST_F(MainWindow, TakesWhatTheDesktopGives)
{
    GetSimulatedDesktop().mIgnoresPlace = true;
    Open(true);
    EXPECT_TRUE(IsFullScreen());
    FeedPlace({10, 20, 640, 900}); // where the desktop will put it
    PressAltEnter();
    Frames(kSettle);
    ExpectPlace({10, 20, 640, 900}, "tiled");

    // If the window is too small, the last picture stays.
    FeedPlace({10, 20, 90, 900});
    Frames(1);
    i32 width = 0;
    i32 height = 0;
    GetRenderSize(width, height);
    EXPECT_EQ(width, 640);
}

TEST_F(MainWindow, AltTabOutOfFullScreenAndBack)
{
    for (const bool ignoresMinimise : {false, true})
    {
        GetSimulatedDesktop().mIgnoresMinimise = ignoresMinimise;
        Open(true);
        Frames(kSettle);
        FeedKey('W', true);
        FeedMouseButton(0, true);
        Frames(2);
        EXPECT_TRUE(IsInputButtonHeld(kKeyboardMouse, 'W'));
        EXPECT_TRUE(GetSimulatedDesktop().mMouseCaptured);

        FeedKey(kKeyLeftAlt, true);
        FeedKey(kKeyTab, true);
        FeedFocus(false);
        Frames(3);
        EXPECT_EQ(GetWindow()->GetStatus().mMinimised, !ignoresMinimise);
        EXPECT_TRUE(IsMainWindowMinimised());
        EXPECT_EQ(sMinimised, 1u);
        EXPECT_EQ(gFrameTimer.mBackgroundRateLimit, 20);
        EXPECT_FALSE(GetSimulatedDesktop().mMouseCaptured);
        EXPECT_TRUE(GetSimulatedDesktop().mCursorShown);
        EXPECT_TRUE(GetSimulatedDesktop().mScreenSaverAllowed);
        EXPECT_FALSE(IsAnyDeviceInputActive(true));

        FeedFocus(true);
        FeedMouseMotion(500, 500);
        Frames(3);
        EXPECT_FALSE(GetWindow()->GetStatus().mMinimised);
        EXPECT_FALSE(IsMainWindowMinimised());
        EXPECT_TRUE(IsFullScreen());
        EXPECT_EQ(sMinimised, 1u);
        EXPECT_EQ(gFrameTimer.mBackgroundRateLimit, 0);
        EXPECT_TRUE(GetSimulatedDesktop().mMouseCaptured);
        EXPECT_FALSE(GetSimulatedDesktop().mScreenSaverAllowed);
        EXPECT_FALSE(IsAnyDeviceInputActive(true)) << "a key or button is stuck";
        ExpectPlace({0, 0, 1920, 1080}, "back");
        TearDown();
        SetUp();
    }
}

TEST_F(MainWindow, OthersAreToldWhenTheFocusChanges)
{
    static bool sMuted = false;
    static bool sIsNetworkGame;
    sIsNetworkGame = false;
    gWindowHooks.mMuteInBackground = [](bool mute) { sMuted = mute; };
    gWindowHooks.mIsNetworkGame = [] { return sIsNetworkGame; };
    Open();
    FeedFocus(false);
    Frames(1);
    EXPECT_TRUE(sMuted);
    EXPECT_FALSE(IsMainWindowMinimised()) << "a window stays in sight";
    FeedMinimised(true);
    Frames(1);
    EXPECT_EQ(sMinimised, 1u);
    EXPECT_EQ(gFrameTimer.mBackgroundRateLimit, 20);
    sIsNetworkGame = true;
    Frames(1);
    EXPECT_EQ(gFrameTimer.mBackgroundRateLimit, 0) << "the others would wait for this machine";
    FeedMinimised(false);
    Frames(1);
    EXPECT_FALSE(sMuted);
    ExpectPlace(kPlace, "restored");

    FeedClose();
    Frames(1);
    EXPECT_EQ(sClosed, 1u);
    EXPECT_NE(GetWindow(), nullptr);
}

TEST_F(MainWindow, FitsThePicture)
{
    ASSERT_TRUE(SplitCommandLine("-winpos=300,200 -winsize=800,600", nullptr));
    ReadStartupOptions();
    CreateMainWindow(false);
    Frames(1);
    ExpectPlace({300, 200, 800, 600}, "from the options");

    EXPECT_TRUE(ResizeRenderTarget(1024, 768));
    Frames(kSettle);
    ExpectPlace({300, 200, 1024, 768}, "at its pinned place");
    EXPECT_TRUE(ResizeRenderTarget(1800, 900));
    Frames(kSettle);
    ExpectPlace({120, 180, 1800, 900}, "moved onto the screen");
    EXPECT_FALSE(ResizeRenderTarget(0, 768));

    FeedPlace({5, 6, 1800, 900});
    Frames(1);
    i32 x = 0;
    i32 y = 0;
    EXPECT_TRUE(GetPinnedWindowPosition(x, y));
    EXPECT_EQ(x, 5);
    FreeCommandLine();
    ReadStartupOptions();
}

/// After any sequence of events, the window is as the user last left it, and no key stays pressed.
TEST_F(MainWindow, SurvivesAnyOrderOfEvents)
{
    for (u32 seed = 0; seed < 300; ++seed)
    {
        std::minstd_rand random(seed + 1);
        GetSimulatedDesktop().mDelay = random() % 5;
        Open(random() % 2 == 0);
        ScreenRectangle place = kPlace;
        bool hasPlace = !IsFullScreen();
        i32 pad = -1;
        for (u32 step = 0; step < 60; ++step)
        {
            switch (random() % 10)
            {
            case 0:
                if (GetWindow()->GetStatus().mFocused &&
                    !GetWindow()->GetStatus().mMinimised) // else others get the keys
                {
                    PressAltEnter();
                }
                break;
            case 1:
                FeedFocus(false);
                break;
            case 2:
                FeedFocus(true);
                break;
            case 3:
                FeedMinimised(true);
                break;
            case 4:
                FeedMinimised(false);
                break;
            case 5:
                FeedKey('A' + random() % 26, random() % 2 == 0);
                break;
            case 6:
                FeedMouseButton(random() % 3, random() % 2 == 0);
                break;
            case 7:
                pad < 0 ? void(pad = PlugInPad()) : (PullOutPad(pad), void(pad = -1));
                break;
            case 8:
                if (pad >= 0)
                {
                    FeedPadValue(pad, kPadA, 1);
                }
                break;
            default:
                Frames(kSettle);
                if (!IsFullScreen() && !GetWindow()->GetStatus().mMinimised)
                {
                    place = {i32(random() % 500), i32(random() % 300), i32(200 + random() % 800), 500};
                    hasPlace = true;
                    FeedPlace(place);
                    Frames(1);
                }
                break;
            }
            Frames(random() % 4);
        }
        if (pad >= 0)
        {
            PullOutPad(pad);
        }
        Frames(kSettle);
        FeedMinimised(false);
        FeedFocus(true);
        Frames(kSettle);
        if (IsFullScreen())
        {
            EXPECT_EQ(GetWindow()->GetStatus().mWidth, 1920);
            PressAltEnter();
            Frames(kSettle);
        }
        if (hasPlace)
        {
            ExpectPlace(place, "at last");
        }
        EXPECT_TRUE(IsMainWindowActive());
        EXPECT_FALSE(IsMainWindowMinimised());
        FeedFocus(false);
        FeedFocus(true);
        Frames(2);
        EXPECT_FALSE(IsAnyDeviceInputActive(true));
        ASSERT_FALSE(HasFailure()) << "seed " << seed;
        TearDown();
        SetUp();
    }
}
}
}
