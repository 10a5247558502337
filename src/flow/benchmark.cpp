#include "flow/benchmark.h"

#include "core/console/panel.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/input/devices.h"
#include "core/input/key_codes.h"
#include "core/startup/user_files.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "flow/app_state.h"
#include "gui/core/message_box.h"
#include "play/game_settings.h"
#include "play/screen_fade.h"
#include "play/selected_level.h"
#include "resources/data_names.h"
#include "resources/files/data_file.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
namespace
{
static_assert(HashName(Names::kBenchmarkResult) == 0xfa6f96b4); // the key that text files have for it

struct BenchmarkState
{
    u32 mWarmUpFrames = 10; // not counted: the first ones prepare shaders and textures
    bool mIsFinished = false;
    bool mHasNewResult = false; // that the player hasn't seen
    BenchmarkResult mResult;
};

BenchmarkState sBenchmark;

bool PrintBenchmarkResult()
{
    const BenchmarkResult &result = sBenchmark.mResult;
    const char16_t *format = FindText(HashName(Names::kMenuTexts), HashName(Names::kBenchmarkResult));
    return !format || ConsolePrint(format, 1 / result.GetAverageFrameTime(), 1 / result.mMaxFrameTime);
}

class ResultBox final : public MessageBox
{
public:
    ResultBox() : MessageBox(Confirm, kUsualPriority, 0) {}

    bool PopulateText() override { return PrintBenchmarkResult(); }
};
}

/// Returns true if the benchmark's level exists: without it only empty frames would be timed.
static bool IsBenchmarkAvailable()
{
    return FileExists(Names::kBenchmarkFile);
}

bool StartBenchmark()
{
    if (GetApplicationState() != ApplicationState::FrontEnd || !IsBenchmarkAvailable())
    {
        return false;
    }
    sBenchmark = {};
    UseBenchmarkFolder(true);
    SetConsoleOpenAllowed(false);
    gGameSettings.mIsBenchmark = true;
    gGameSettings.mMode = GameMode::Solo;
    gGameSettings.mIsCampaign = true;
    gGameSettings.mIsHosting = true;
    gGameSettings.mIsNetworked = false;
    gGameSettings.mLocalPlayerCount = 0;
    SelectLevel(Names::kBenchmarkFile);
    RequestApplicationState(ApplicationState::InLevel);
    return true;
}

static void FinishBenchmark()
{
    sBenchmark.mIsFinished = true;
    sBenchmark.mHasNewResult = sBenchmark.mResult.mFrameCount > 0;
    ReturnToFrontEnd();
    if (sBenchmark.mHasNewResult && !WriteBenchmarkReport(sBenchmark.mResult))
    {
        ConsolePrint(u"The report of the benchmark can't be written");
    }
}

static void CountFrame(BenchmarkResult &result, f32 seconds)
{
    result.mMinFrameTime = result.mFrameCount == 0 ? seconds : std::min(result.mMinFrameTime, seconds);
    result.mMaxFrameTime = std::max(result.mMaxFrameTime, seconds);
    result.mFrameTimeSum += seconds;
    ++result.mFrameCount;
}

void UpdateBenchmarkFrame()
{
    if (!gGameSettings.mIsBenchmark || sBenchmark.mIsFinished)
    {
        return;
    }
    SetConsoleOpenAllowed(false);
    const bool isWarm = sBenchmark.mWarmUpFrames == 0;
    if (!isWarm)
    {
        --sBenchmark.mWarmUpFrames;
    }
    else if (gFrameTimer.mFrameTime > 0)
    {
        CountFrame(sBenchmark.mResult, gFrameTimer.mFrameTime);
    }
    if (HasLastScreenFadeEnded() || (isWarm && IsInputButtonDown(kKeyboardMouse, kKeyEscape)))
    {
        FinishBenchmark();
    }
}

void LeaveBenchmark()
{
    if (std::exchange(gGameSettings.mIsBenchmark, false))
    {
        UseBenchmarkFolder(false);
        SetConsoleOpenAllowed(true);
    }
}

void ShowBenchmarkResult()
{
    if (std::exchange(sBenchmark.mHasNewResult, false))
    {
        ShowMessageBox(*new ResultBox, true);
    }
}

void RegisterBenchmarkCommands()
{
    sBenchmark = {};
    RegisterCommand(u"FrontEnd.SinglePlayer.Benchmark.Run", [] { return StartBenchmark(); });
    RegisterCommand(u"FrontEnd.SinglePlayer.Benchmark.IsAvailable",
                    [] { return ConsolePrint(u"%d", IsBenchmarkAvailable()); });
}
}
