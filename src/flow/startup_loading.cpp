#include "flow/startup_loading.h"

#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "core/time/clock.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"
#include "flow/async_loader.h"
#include "flow/flow_steps.h"
#include "flow/front_end_loading.h"
#include "flow/handed_work.h"
#include "flow/loading_screen.h"
#include "platform/window/window.h"
#include "play/program_state.h"
#include "play/server_mode.h"
#include "resources/blueprints/pack_records.h"
#include "resources/chunks/chunk_file.h"
#include "resources/data_names.h"
#include "resources/files/content_packs.h"
#include "resources/files/data_file.h"
#include "resources/files/scan_files.h"
#include "resources/loading/load_sets.h"
#include "resources/text/languages.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <initializer_list>

namespace Kovra
{
namespace
{
constexpr f32 kScreenTime = 6; // seconds that a page stays at least
constexpr u32 kNapTime = 25'000;

enum class Step : u8
{
    LoadCommonFiles,
    WaitForCommonFiles,
    ShowScreen,
    WaitForGameFiles,
    LoadFrontEnd,
    WaitForFrontEnd,
    KeepScreen,
    Done,
};

Step sStep;
bool sIsFirstPass;
f32 sScreenStart; // on the real-time clock
}

void ResetStartupLoading()
{
    sStep = Step::LoadCommonFiles;
    sIsFirstPass = true;
}

static void QueueTextFile(const char *path)
{
    char file[64];
    FormatString(file, sizeof(file), "Text\\%s_%s.asr", path, GetLanguageCode());
    QueueLoadFile(file);
}

/// Finds the packs before any other file is loaded: they may replace it.
static void FindContentPacks()
{
    LoadContext context;
    OpenLoadSet("Common", 1, context);
    const LoadContextScope scope(context);
    LoadDlcContent();
}

static void LoadCommonFiles()
{
    FindContentPacks();
    ResetLoadQueue();
    for (const char *file : {Names::kStreamedSoundsFile,
                             Names::kMusicFile,
                             Names::kSoundsFile,
                             Names::kMenuSoundsFile,
                             Names::kMenuTexturesFile})
    {
        QueueLoadFile(file);
    }
    for (const char *file : {"Menu\\Menu",
                             "Network\\Network",
                             "Objectives\\Objectives",
                             "Cutscene\\Cutscene",
                             "Menu\\Platform\\Platform_Menu"})
    {
        QueueTextFile(file);
    }
    QueueLoadFile("Fonts\\fonts.asr");
    QueueLoadFile("Fonts\\buttons.asr"); // the signs of the pads' buttons, where the fonts lack them
    SetProgressTracking(false);
    RequestLoadSet("Common", 1);
}

/// Runs after the packs' blueprints, which wait for the main thread too.
static void UsePackBlueprints(void *)
{
    LoadDlcTextTables();
    RefreshDlcRecordValues();
}

/// Loader thread.
static void LoadExtraContent()
{
    ScanFiles("DLCData\\", ".mdat", LoadChunkFile, true, false);
    ScanFiles("DLCData\\", ".strm", LoadChunkFile, true, false);
    HandToMainThread(
        UsePackBlueprints, [](void *) {}, nullptr);
}

static void LoadGameFiles()
{
    ResetLoadQueue();
    SetProgressTracking(true);
    QueueLoadFile(Names::kCommonFile);
    QueueLoadCallback(LoadExtraContent);
    RequestLoadSet("Common", 1);
}

/// Shows a start-up page. If it is missing, the screen stays black for as long.
static void ShowStartupScreen()
{
    ShowLoadingScreen(Names::kStartupPagesFile, HashName(sIsFirstPass ? Names::kLogoPage : Names::kLegalPage), false);
    SetLoadingScreenShown(true);
    sScreenStart = gFrameTimer.mUnscaledTime;
}

static Step ShowNextScreen()
{
    ShowStartupScreen();
    if (sIsFirstPass)
    {
        LoadGameFiles();
        return Step::WaitForGameFiles;
    }
    // All files are loaded, but the loader closes the page.
    ResetLoadQueue();
    RequestLoadSet("Frontend", 3);
    return Step::WaitForFrontEnd;
}

static Step EndScreen()
{
    const bool isOver = IsDedicatedServer() || gFrameTimer.mUnscaledTime - sScreenStart >= kScreenTime;
    if (!isOver)
    {
        return Step::KeepScreen;
    }
    SetReadyToContinue(true);
    if (!IsLoaderIdle())
    {
        return Step::KeepScreen;
    }
    FinishLoading();
    const bool wasFirstPass = sIsFirstPass;
    sIsFirstPass = false;
    return wasFirstPass ? Step::ShowScreen : Step::Done;
}

/// Reports missing files without which menus or levels are empty. Ends the game if it lacks its menus or the fort.
static void TellOfMissingFiles()
{
    constexpr const char *kNeeded[] = {Names::kMenuTexturesFile, Names::kCommonFile, Names::kLevelsFile};
    // Without a graphics card, the menus don't load the fort.
    const bool lacksFort = FileExists(kMenuSceneFile) && !FileExists(kFortWorldFile);
    if (IsLoadIncomplete() || lacksFort || (sIsFirstPass && !std::ranges::all_of(kNeeded, FileExists)))
    {
        ShowMessageBox(kProductTitle, "The game's data is missing or damaged. Reinstall the game.");
    }
    if (IsLoadIncomplete() || lacksFort)
    {
        EndWithFailure();
    }
}

static Step GetNextStep()
{
    switch (sStep)
    {
    case Step::LoadCommonFiles:
        LoadCommonFiles();
        return Step::WaitForCommonFiles;
    case Step::WaitForCommonFiles:
        return IsLoading() ? sStep : Step::ShowScreen;
    case Step::ShowScreen:
        return ShowNextScreen();
    case Step::WaitForGameFiles:
        return IsLoading() ? sStep : Step::LoadFrontEnd;
    case Step::LoadFrontEnd:
        KeepStartupData();
        LoadFrontEndSet(false);
        return Step::WaitForFrontEnd;
    case Step::WaitForFrontEnd:
        if (IsLoading())
        {
            return sStep;
        }
        TellOfMissingFiles();
        return Step::KeepScreen;
    case Step::KeepScreen:
        return EndScreen();
    case Step::Done:
        break;
    }
    return Step::Done;
}

bool RunLoadStateMachine()
{
    sStep = GetNextStep();
    const bool isIdle = IsLoaderIdle();
    if (!isIdle)
    {
        ServiceLoader();
    }
    if (IsLoadingScreenShown())
    {
        DrawLoadingFrame();
    }
    else if (!isIdle)
    {
        SleepMicroseconds(kNapTime);
    }
    return sStep == Step::Done;
}
}
