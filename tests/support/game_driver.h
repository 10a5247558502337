#pragma once

// Plays the real program without a display, with the data built by the target game_data.
//
//     GameDriver game;
//     ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
//     game.HoldKey('W', 2);
//     game.Run("Render.Enable.Fog 0");
//     game.TakePicture("courtyard"); // build/pictures/courtyard.png
//     EXPECT_EQ(game.TakeOutput(), "");
//
// The driver controls the time: it only passes in frames, however long the machine needs for them. Input takes the same
// path as a player's. Settings and saves are in a folder that is deleted with the driver. Only one driver may exist at
// a time.

#include "audio/audio.h"
#include "audio/engine/voice_stream.h"
#include "core/console/lines.h"
#include "core/input/key_codes.h"
#include "core/input/pointer.h"
#include "core/maths/random.h"
#include "flow/app_state.h"
#include "flow/async_loader.h"
#include "flow/checkpoint.h"
#include "flow/level_states.h"
#include "frontend/frontend.h"
#include "frontend/screens/pause_menu.h"
#include "game/cameras/fly_camera.h"
#include "game/moves/player/player_object.h"
#include "platform/audio/audio_output.h"
#include "platform/files/user_folders.h"
#include "platform/window/scripted_input.h"
#include "play/screen_fade.h"
#include "program/application.h"
#include "render/core/options.h"
#include "resources/data_names.h"
#include "resources/textures/texture_loading.h"
#include "scenes/cutscene_registry.h"
#include "tests/render/render_fixture.h"
#include "tests/support/test_clock.h"
#include "tests/support/test_folder.h"
#include "tests/support/world_passes.h"

#include <chrono>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <thread>
#include <utility>

namespace Kovra
{
/// The processor draws, and large pictures make slow frames. Nobody looks at those of the sanitizers' tests.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
inline constexpr bool kHasSmallPictures = true;
#else
inline constexpr bool kHasSmallPictures = false;
#endif

struct GameOptions
{
    i32 mWidth = kHasSmallPictures ? 320 : 640;
    i32 mHeight = kHasSmallPictures ? 180 : 360;
    std::string mArguments;   // further options of the command line
    std::string mDataFolder;  // empty: the built data
    bool mValidate = false;   // the graphics driver checks all calls
    u32 mShadowDetail = 0;    // 0 to 5: the processor draws shadows too
    bool mHasEffects = false; // anti-aliasing, ambient occlusion, bloom and effect layers, also drawn by the processor
    bool mDrawsWorld = true;  // if false, only menus and console are visible, and frames are fast
    u32 mSeed = 1;            // of the random numbers: the same seed gives the same course each time
    bool mHasScenes = false;  // if false, levels start without their cutscenes
    bool mIsHeard = false;    // the test mixes the sound; otherwise it advances with the driver's time
    bool mHasLoader = false;  // a separate thread reads the files, which takes a varying number of frames
};

/// The console command to start the fort.
inline const std::string kStartFort = std::string("Core.StartGame ").append(Names::kFortLevel);

class GameDriver
{
public:
    static constexpr f32 kFrameTime = 1.0f / 60;
    static constexpr f32 kLongFrameTime = 0.1f; // for waiting

    /// Starts the program, but runs no frame yet.
    explicit GameDriver(const GameOptions &options = {}) : mMixesSound(!options.mIsHeard)
    {
        setenv("LP_NUM_THREADS", "2", 0);      // for the software driver
        setenv("SDL_AUDIODRIVER", "dummy", 0); // tests are silent
        SimulateWindow(true);
        ValidateRenderer(options.mValidate);
        SetUserFolder(UserFolder::Data, mUserFolder.GetPath().c_str());
        SetUserFolder(UserFolder::Documents, mUserFolder.GetPath().c_str());
        SetConsoleListener(Listen);
        ChooseAudioOutput(AudioOutputKind::Memory);
        const std::string line = "-subwindow -winsize=" + std::to_string(options.mWidth) + "," +
                                 std::to_string(options.mHeight) + " " + options.mArguments;
        const std::string data = options.mDataFolder.empty() ? GetBuiltDataFolder() : options.mDataFolder;
        mIsStarted = mIsRunning = StartApplication(line.c_str(), data.c_str());
        EXPECT_TRUE(mIsStarted) << data;
        if (mIsStarted && !options.mHasLoader)
        {
            InitAsyncLoader(true);
        }
        gAreCutscenesSkipped = !options.mHasScenes;
        const char *seed = std::getenv("SEED"); // set by hand for another course
        SeedRandom(seed ? static_cast<u32>(std::atoi(seed)) : options.mSeed);
        // Same settings as on a machine with a graphics card, except for those that are slow on the processor.
        gGraphicsOptions = {};
        SetTextureDetail(2);
        gGraphicsOptions.mShadowDetail = options.mShadowDetail;
        gGraphicsOptions.mAntiAliasing = options.mHasEffects ? 3 : 0;
        gGraphicsOptions.mUseSSAO = gGraphicsOptions.mUseMotionBlur = options.mHasEffects;
        Run(options.mHasEffects ? "Render.Enable.HDRbloom 1" : "Render.Enable.HDRbloom 0");
        // The program treats these as a request to quit, so a timeout would look like a failure of the running test.
        std::signal(SIGTERM, SIG_DFL);
        std::signal(SIGINT, SIG_DFL);
        ShowWorldPasses(options.mDrawsWorld);
        DropVersionLine();
    }

    /// Shuts the program down. Complaints of the graphics driver and leaked objects fail the test.
    ~GameDriver()
    {
        Stop();
        EXPECT_EQ(GraphicsDevice::GetLiveObjectCount(), 0u);
        EXPECT_EQ(GraphicsDevice::GetMessageCount(), 0u);
        ChooseAudioOutput(AudioOutputKind::Card);
        SetConsoleListener(nullptr);
        if (const std::string output = TakeOutput(); !output.empty() && testing::Test::HasFailure())
        {
            std::printf("Its console said:\n%s", output.c_str());
        }
        SetUserFolder(UserFolder::Data, nullptr);
        SetUserFolder(UserFolder::Documents, nullptr);
    }

    /// Shuts the program down early, for tests of its last output.
    void Stop()
    {
        if (mPad >= 0)
        {
            PullOutPad(std::exchange(mPad, -1));
        }
        if (mIsStarted)
        {
            StopApplication();
        }
        mIsStarted = mIsRunning = false;
    }

    static std::string GetBuiltDataFolder() { return GetBuildFolder() / "game"; }

    /// Makes the working folder a data folder for a test's own levels: the built data with an empty "Envs".
    static void LinkDataWithoutLevels()
    {
        for (const std::filesystem::directory_entry &entry : std::filesystem::directory_iterator(GetBuiltDataFolder()))
        {
            if (entry.path().filename() != "Envs")
            {
                std::filesystem::create_symlink(entry, entry.path().filename());
            }
        }
        std::filesystem::create_directory("Envs");
    }

    // Time

    /// Runs a frame. Returns false if the program has ended.
    bool Frame(f32 seconds = kFrameTime)
    {
        if (mIsRunning && IsLoading())
        {
            std::this_thread::sleep_for(std::chrono::milliseconds(1)); // the loader's thread needs real time
        }
        TestClock::Advance(seconds);
        mIsRunning = mIsRunning && StepApplication();
        if (mMixesSound)
        {
            PassSound(seconds);
        }
        return mIsRunning;
    }

    void Wait(f32 seconds, f32 frameTime = kLongFrameTime)
    {
        for (i32 frames = static_cast<i32>(std::ceil(seconds / frameTime)); frames > 0; --frames)
        {
            Frame(frameTime);
        }
    }

    /// Returns false if the program ends first, or after a minute of its time. Loading isn't limited.
    template <class Condition>
    [[nodiscard]] bool WaitUntil(Condition &&condition, f32 frameTime = kLongFrameTime)
    {
        for (f32 left = 60; left > 0 && !condition() && Frame(frameTime);)
        {
            left -= IsLoading() ? 0 : frameTime;
        }
        return condition();
    }

    bool IsRunning() const { return mIsRunning; }

    /// Waits for the title screen the first time, and for the main menu later.
    [[nodiscard]] bool ReachFrontEnd()
    {
        return WaitUntil([] { return GetFeSubState() == FeTitle || GetFeSubState() == FeMainMenu; }, 0.2f);
    }

    /// Waits until the level runs, has faded in, and the player can move.
    [[nodiscard]] bool ReachPlay()
    {
        const auto isReady = []
        {
            const PlayerObject *player = gIsFlyCameraOn || IsGamePaused() ? nullptr : GetLocalPlayer();
            const bool isBlocked = player && player->IsPlaying() && player->mController.IsInputBlockTimerRunning();
            return GetLevelState() == LevelState::Play && !IsScreenFadeActive() && !isBlocked;
        };
        return WaitUntil(isReady, 0.2f);
    }

    /// Starts "Folder/Level" directly, from program start or from the menus.
    [[nodiscard]] bool StartLevel(const std::string &level)
    {
        return ReachFrontEnd() && Run("Core.StartGame " + level) && ReachPlay();
    }

    /// Requests a new checkpoint, as levels do. The game waits until the player isn't busy and nothing is about to
    /// explode. SaveCheckpoint() of flow/checkpoint.h saves one immediately.
    [[nodiscard]] bool ReachCheckpoint(f32 frameTime = kFrameTime)
    {
        const FixedBufferStream *before = &GetCheckpointBuffer(); // the next one is written beside it
        return Run("Dravik2.Checkpoint.Save") &&
               WaitUntil([before] { return &GetCheckpointBuffer() != before; }, frameTime);
    }

    /// Starts a level with the fly camera on: the view stays wherever a test puts it.
    [[nodiscard]] bool StartFlight(const std::string &level) { return StartLevel(level) && Run("Player.FlyCam 1"); }

    // Input. Each call takes a few frames; scripted_input.h has the single events.

    void HoldKey(u32 key, f32 seconds)
    {
        FeedKey(key, true);
        Wait(seconds, seconds < kLongFrameTime ? seconds : kLongFrameTime);
        FeedKey(key, false);
        Frame();
    }

    void PressKey(u32 key) { HoldKey(key, kFrameTime); }

    void Type(const char *utf8)
    {
        FeedText(utf8);
        Frame();
    }

    /// Moves the mouse by this many pixels, which turns the camera.
    void MoveMouse(i32 x, i32 y)
    {
        FeedMouseMotion(x, y);
        Frame();
    }

    /// Moves the mouse until the menus' pointer is at this pixel of the picture. The pointer follows the desktop's
    /// cursor, which may have been outside the window.
    void PointAt(f32 x, f32 y)
    {
        const auto left = [&]
        {
            i32 nowX = 0;
            i32 nowY = 0;
            GetPointerPixelPosition(nowX, nowY);
            return std::pair(static_cast<i32>(x) - nowX, static_cast<i32>(y) - nowY);
        };
        const auto isThere = [&] { return std::abs(left().first) <= 1 && std::abs(left().second) <= 1; };
        for (u32 attempt = 0; attempt < 2 || (attempt < 6 && !isThere()); ++attempt)
        {
            MoveMouse(left().first, left().second);
        }
    }

    void Click(u32 button = 0)
    {
        for (const bool down : {true, false})
        {
            FeedMouseButton(button, down);
            Frame();
        }
    }

    /// code: PadCode. value: 0 to 1. The gamepad is connected at its first use.
    void SetPad(u32 code, f32 value)
    {
        FeedPad(code, value);
        Frame();
    }

    /// Takes effect in the next frame.
    void FeedPad(u32 code, f32 value)
    {
        if (mPad < 0)
        {
            mPad = PlugInPad();
            Wait(2 * kFrameTime, kFrameTime);
        }
        FeedPadValue(mPad, code, value);
    }

    void PressPad(u32 code)
    {
        SetPad(code, 1);
        SetPad(code, 0);
    }

    // The console

    /// Returns false if the name is unknown or its command fails.
    bool Run(const std::string &line)
    {
        bool result = true;
        return RunConsoleLine(std::u16string(line.begin(), line.end()).c_str(), &result) && result;
    }

    /// Returns everything printed since the last call, with line ends. Characters beyond ASCII become "?". Includes the
    /// complaints of strict reading. A healthy program prints nothing by itself.
    std::string TakeOutput()
    {
        const std::lock_guard lock(sOutputLock);
        return std::exchange(sOutput, {});
    }

    // Pictures

    /// Returns the last frame, and writes it to build/pictures/NAME.png.
    Picture TakePicture(const std::string &name)
    {
        const std::filesystem::path folder = GetPictureFolder();
        Picture picture = CaptureScreen();
        for (size_t alpha = 3; alpha < picture.mBytes.size(); alpha += 4)
        {
            picture.mBytes[alpha] = 255; // a screen doesn't show it
        }
        WritePicture(picture, folder.c_str(), name.c_str());
        return picture;
    }

    /// Returns build/pictures, and creates it if necessary.
    static std::filesystem::path GetPictureFolder()
    {
        const std::filesystem::path folder = GetBuildFolder().parent_path() / "pictures";
        std::filesystem::create_directories(folder);
        return folder;
    }

private:
    /// Advances the sound by the same time in every run, because speakers continue when their lines have ended.
    void PassSound(f32 seconds)
    {
        WaitForVoiceStreams();
        mUnmixed += seconds * kAudioRate / kAudioPassFrames;
        const u32 passes = static_cast<u32>(mUnmixed);
        mUnmixed -= static_cast<f32>(passes);
        RenderAudio(passes, nullptr);
    }

    /// Test programs are in a subfolder of it.
    static std::filesystem::path GetBuildFolder()
    {
        return std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    }

    /// Drops the only line that a successful start prints.
    static void DropVersionLine()
    {
        const std::lock_guard lock(sOutputLock);
        if (const size_t line = sOutput.rfind("Corvane: Velmoran v"); line != std::string::npos)
        {
            sOutput.erase(line, sOutput.find_first_not_of('\n', sOutput.find('\n', line)) - line);
        }
    }

    static void Listen(const char16_t *text)
    {
        const std::lock_guard lock(sOutputLock);
        for (; *text; ++text)
        {
            sOutput += *text < 0x80 ? static_cast<char>(*text) : '?';
        }
        sOutput += '\n';
    }

    static inline std::mutex sOutputLock;
    static inline std::string sOutput;

    TestFolder mUserFolder; // also puts the working folder back
    TestClock mClock;
    i32 mPad = -1;
    f32 mUnmixed = 0; // passes of sound
    const bool mMixesSound;
    bool mIsStarted = false;
    bool mIsRunning = false;
};
}
