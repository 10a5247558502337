/*
 * Drives the free-flying camera through fed keys, mouse motion and pad values, then checks where
 * the view ends up and which way it faces. Each camera test starts with the camera switched on and
 * a frame time of a tenth of a second, so ten steps make one second and distances can be read as
 * speeds. A step updates the action maps and then the camera, which writes its result to the
 * current view. The view, frame timer, game settings and console variables are global, so tests
 * that change settings put them back. The last test needs no window and checks the text file that
 * holds the saved camera places.
 */
#include "game/cameras/fly_camera.h"

#include "core/console/registry.h"
#include "core/console/run.h"
#include "core/input/action_map.h"
#include "core/memory/aligned.h"
#include "game/cameras/camera_slots.h"
#include "platform/files/files.h"
#include "play/game_settings.h"
#include "render/core/view.h"
#include "tests/core/window_fixture.h"
#include "tests/support/test_folder.h"

#include <cmath>
#include <string>

namespace Kovra
{
namespace
{
class FlyCamera : public WindowFixture
{
protected:
    // The order matters: the console must exist before commands are registered, and the commands
    // before Player.FlyCam can run. The closing frame lets the camera start before a test feeds
    // input.
    void SetUp() override
    {
        WindowFixture::SetUp();
        InitConsole();
        Open();
        mPad = PlugInPad();
        SetUpMainView();
        RegisterFlyCameraCommands();
        Run(u"Player.FlyCam 1");
        gFrameTimer.mFrameTime = 0.1f;
        Fly(1);
    }

    // Runs in reverse: the console lines need a live console, so they come before ShutdownConsole,
    // and the base fixture goes last.
    void TearDown() override
    {
        Run(u"Player.FlyCam 0");
        Run(u"Camera.FlyCam.CurrentIndex 0");
        PullOutPad(mPad);
        ShutdownActionMaps();
        ShutdownConsole();
        WindowFixture::TearDown();
    }

    static void Run(const char16_t *line) { EXPECT_TRUE(ExecuteConsoleLine(line, ConsoleLineSource::Program)); }

    // Action maps are updated before the camera, so a key fed before the call already moves it in
    // the first frame.
    static void Fly(u32 frames)
    {
        for (; frames > 0; --frames)
        {
            Frames(1);
            UpdateAllActionMaps();
            UpdateFlyCamera();
        }
    }

    /// Returns where the camera has moved in a second with these keys.
    static Vector3 Hold(const std::string &keys)
    {
        // Starts again from the origin, so that results of successive calls don't add up.
        SetUpMainView();
        Press(keys, true);
        Fly(10);
        Press(keys, false);
        // One more frame takes in the release, so the keys don't carry over into the next call. It
        // adds no distance: W gives 5, not 5.5.
        Fly(1);
        return GetCurrentView().mPosition;
    }

    static void ExpectNear(const Vector3 &a, const Vector3 &b)
    {
        EXPECT_LT(Length3(a - b), 0.01f) << a.x << ' ' << a.y << ' ' << a.z;
    }

    i32 mPad = -1;

private:
    /// ^ and v are arrows, + is left Shift, * left Control, - left Alt.
    static void Press(const std::string &keys, bool down)
    {
        for (const char key : keys)
        {
            // Other characters are passed on as key codes, so letters must be capitals, as in
            // "DW".
            FeedKey(key == '^'   ? u32(kKeyUp)
                    : key == 'v' ? u32(kKeyDown)
                    : key == '+' ? u32(kKeyLeftShift)
                    : key == '*' ? u32(kKeyLeftControl)
                    : key == '-' ? u32(kKeyLeftAlt)
                                 : static_cast<u32>(key),
                    down);
        }
    }

    TestFolder mFolder;
};
}

// Plain speed is 5 a second. Shift makes it 4 times as fast, Shift with Control 8 times, and Alt a
// tenth. Directions add up without being normalised, so D and W together give 5 on both axes.
TEST_F(FlyCamera, FliesWithTheKeyboard)
{
    ExpectNear(Hold("W"), {0, 0, 5});
    ExpectNear(Hold("S"), {0, 0, -5});
    ExpectNear(Hold("DW"), {5, 0, 5});
    ExpectNear(Hold("A"), {-5, 0, 0});
    ExpectNear(Hold("^"), {0, -5, 0}); // up is -y
    ExpectNear(Hold("v"), {0, 5, 0});
    ExpectNear(Hold("W+"), {0, 0, 20});
    ExpectNear(Hold("W+*"), {0, 0, 40});
    ExpectNear(Hold("W-"), {0, 0, 0.5f});
}

TEST_F(FlyCamera, LooksAroundWithTheMouse)
{
    FeedMouseMotion(100, 0);
    Fly(1);
    // A reference to the live view, so the later checks see each new frame without fetching it
    // again.
    const RenderView &view = GetCurrentView();
    EXPECT_GT(view.mYaw, 0.1f);
    EXPECT_GT(view.mOrientation.GetForward().x, 0.1f); // to the right
    Fly(1);
    // Taken one frame after the motion; five idle frames must then leave it unchanged, so the turn
    // doesn't drift on.
    const f32 yaw = view.mYaw;
    Fly(5);
    EXPECT_FLOAT_EQ(view.mYaw, yaw);
    for (u32 i = 0; i < 100; ++i)
    {
        FeedMouseMotion(0, -100);
        Fly(1);
    }
    // Pitch stops at 85 degrees, about 1.4835 radians, however far the mouse goes on.
    EXPECT_NEAR(view.mPitch, 85 * kPi / 180, 1e-4f);
    EXPECT_LT(view.mOrientation.GetForward().y, -0.99f); // up
    EXPECT_NEAR(view.mYaw, yaw, 1e-3f);
    FeedKey('Y', true);
    Fly(2);
    FeedMouseMotion(0, -100);
    Fly(1);
    // With Y pressed, the same upward motion now lowers the pitch from 1.4835 to under 1.45.
    EXPECT_LT(view.mPitch, 1.45f);
    FeedKey('Y', false);
    Run(u"Camera.FlyCam.Behaviour.InvertY 0");

    FeedKey(kKeyRight, true);
    Fly(5);
    FeedKey(kKeyRight, false);
    Fly(1);
    // Five frames are half a second, so the roll speed is 2 radians a second.
    EXPECT_NEAR(view.mRoll, 1, 0.01f);
    FeedKey('R', true);
    Fly(1);
    FeedKey('R', false);
    EXPECT_NEAR(view.mRoll, 0, 1e-4f);
}

TEST_F(FlyCamera, FliesWithAPad)
{
    FeedPadValue(mPad, kPadLeftStickUp, 1);
    FeedPadValue(mPad, kPadRightStickRight, 1);
    Fly(2);
    FeedPadValue(mPad, kPadRightStickRight, 0);
    const RenderView &view = GetCurrentView();
    // Two frames at full stick: 0.2 seconds at 2 radians a second.
    EXPECT_NEAR(view.mYaw, 0.4f, 0.01f);
    Fly(1);
    // Copied, because view changes while the camera flies on. The left stick is still held, and
    // the shoulder button raises 5 a second to 20 along the new heading.
    const Vector3 start = view.mPosition;
    FeedPadValue(mPad, kPadLeftShoulder, 1);
    Fly(10);
    ExpectNear(view.mPosition, start + Vector3{std::sin(0.4f), 0, std::cos(0.4f)} * 20);
    FeedPadValue(mPad, kPadLeftShoulder, 0);
    FeedPadValue(mPad, kPadLeftStickUp, 0);
}

TEST_F(FlyCamera, MovesAtAnyFrameRateAndWhilePaused)
{
    gFrameTimer.mFrameTime = 0.0005f;
    // Zero scaled time stands for a paused game; the camera must go by the unscaled time. 1000
    // frames of 0.0005 seconds are half a second, which at Alt's 0.5 a second gives 0.25.
    gFrameTimer.mScaledFrameTime = 0;
    FeedKey(kKeyLeftAlt, true);
    FeedKey('W', true);
    Fly(1000);
    EXPECT_NEAR(GetCurrentView().mPosition.z, 0.25f, 0.01f);
    FeedKey(kKeyLeftAlt, false);
    FeedKey('W', false);
}

TEST_F(FlyCamera, SpeedsUpGently)
{
    Run(u"Camera.FlyCam.Behaviour.UseAccel 1");
    FeedKey('W', true);
    Fly(1);
    EXPECT_NEAR(GetCurrentView().mPosition.z, 0.2f, 1e-4f); // 2 metres a second after a tenth of one
    Fly(9);
    EXPECT_NEAR(GetCurrentView().mPosition.z, 4.5f, 0.51f);
    FeedKey('W', false);
    Fly(10);
    Run(u"Camera.FlyCam.Behaviour.UseAccel 0");
}

TEST_F(FlyCamera, StandsStillWhileAMenuTakesTheInput)
{
    ActionMap menu(1);
    // The menu is a local, so it has to be removed before the test ends. The second Hold shows
    // that the keys reach the camera again.
    PushInputContext(menu);
    ExpectNear(Hold("W"), {0, 0, 0});
    RemoveInputContext(menu);
    ExpectNear(Hold("W"), {0, 0, 5});
}

/// Players without a character can use the camera, for this level only.
TEST_F(FlyCamera, IsLentInAMatchButNotTaken)
{
    const GameSettings settings = gGameSettings;
    gGameSettings.mIsCampaign = false;
    gGameSettings.mIsAdversarial = true;
    StartFlyCamera({}, {});
    Fly(2);
    EXPECT_TRUE(gIsFlyCameraOn);
    StopFlyCamera();
    EXPECT_FALSE(gIsFlyCameraOn);
    // The console line itself still succeeds, as Run expects, but the camera stays off in a match.
    Run(u"Player.FlyCam 1");
    Fly(1);
    EXPECT_FALSE(gIsFlyCameraOn);
    gGameSettings = settings;
}

TEST_F(FlyCamera, GoesBackToASavedPlace)
{
    Hold("DW^");
    FeedMouseMotion(300, 150);
    Fly(2);
    // A copy, since SetUpMainView below overwrites the current view.
    const RenderView saved = GetCurrentView();
    Run(u"Camera.FlyCam.CurrentIndex 3");
    Run(u"Camera.FlyCam.SavePosRot");
    SetUpMainView();
    Run(u"Camera.FlyCam.LoadPosRot");
    Fly(1);
    ExpectNear(GetCurrentView().mPosition, saved.mPosition);
    EXPECT_TRUE(Matrix3x3NearlyEqual(GetCurrentView().mOrientation, saved.mOrientation, 1e-4f));

    CameraSlots slots; // as after a new start
    LoadCameraSlots(slots, "default.cam.txt");
    // The file keeps four decimals, so each number may be off by 0.00005, hence the looser limit.
    EXPECT_LT(Length3(slots.mSlots[3].mPosition - saved.mPosition), 2e-4f);
    EXPECT_TRUE(Matrix3x3NearlyEqual(slots.mSlots[3].mOrientation, saved.mOrientation, 2e-4f));
}

TEST(CameraSlots, FileHasALineForEach)
{
    const TestFolder folder;
    CameraSlots slots;
    slots.mSlots[1].mPosition = {1.5f, -2, 1000.12346f};
    ASSERT_TRUE(WriteCameraSlotFile(slots, "a.txt"));
    u32 size = 0;
    char *text = ReadWholeFile("a.txt", 100000, size);
    // Built from the size read, so the text needs no terminating zero.
    const std::string file(text, size);
    FreeHeap(text);
    const std::string rotation = " 1.0000 0.0000 0.0000 0.0000 1.0000 0.0000 0.0000 0.0000 1.0000\r\n";
    const std::string start = "0 0.0000 0.0000 0.0000" + rotation + "1 1.5000 -2.0000 1000.1235" + rotation + "2 ";
    EXPECT_EQ(file.substr(0, start.size()), start);

    // Lines that make no sense are left out.
    const char edited[] = "3 1 2 3\r\n10 9 9 9\n-1 9 9 9\n4 1 2\n5  1 2 3\n\nx\n6 1 2 3 0 0 0 0 0 0 0 0 0\n"
                          "7 4 5 6 0 0 1 0 1 0 -1 0 0";
    // The size leaves out the literal's terminating zero, and the last line has no line break but
    // must still load.
    ASSERT_TRUE(WriteWholeFile("b.txt", edited, sizeof(edited) - 1));
    LoadCameraSlots(slots, "b.txt");
    LoadCameraSlots(slots, "missing.txt");
    // Slots without a usable line keep their values, and a missing file changes nothing.
    EXPECT_EQ(slots.mSlots[1].mPosition.x, 1.5f);
    EXPECT_EQ(slots.mSlots[3].mPosition.z, 3);
    EXPECT_EQ(slots.mSlots[4].mPosition.x, 0);
    // The line for 5 has two spaces after the index, which is enough to leave it out.
    EXPECT_EQ(slots.mSlots[5].mPosition.x, 0);
    EXPECT_EQ(slots.mSlots[6].mPosition.y, 2);
    // An all-zero rotation is replaced by the identity, while the position on that line is kept.
    EXPECT_TRUE(Matrix3x3NearlyEqual(slots.mSlots[6].mOrientation, {}, 1e-5f));
    EXPECT_NEAR(slots.mSlots[7].mOrientation.GetForward().x, 1, 1e-5f);
}
}
