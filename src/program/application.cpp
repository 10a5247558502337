#include "program/application.h"

#include "core/startup/command_line.h"
#include "core/startup/user_files.h"
#include "core/threads/named_thread.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"
#include "flow/app_state.h"
#include "flow/core_commands.h"
#include "net/lobby/lobby.h"
#include "net/service/join_request.h"
#include "platform/files/current_folder.h"
#include "platform/files/files.h"
#include "platform/system/crash_report.h"
#include "platform/system/process.h"
#include "platform/window/scripted_input.h"
#include "platform/window/window.h"
#include "play/program_state.h"
#include "play/server_mode.h"
#include "program/startup_lists.h"
#include "resources/files/content_packs.h"
#include "saves/users/local_user.h"

#include <cstdio>
#include <cstring>

namespace Kovra
{
// For the crash report.
static constexpr u32 kBuildId = 1282;

/// Returns false if there is no separator after the first character.
static bool RemoveLastComponent(char *path)
{
    char *separator = std::strrchr(path, '/');
    if (!separator || separator == path)
    {
        return false;
    }
    *separator = '\0';
    return true;
}

void FindWorkingFolder(const char *executablePath, char *folder, u32 size)
{
    std::snprintf(folder, size, "%s", executablePath);
    if (!RemoveLastComponent(folder))
    {
        std::snprintf(folder, size, "..");
        return;
    }
    RemoveLastComponent(folder);
}

static bool SetWorkingFolder()
{
    char path[kLongestPath];
    char folder[kLongestPath];
    if (!GetExecutablePath(path, sizeof(path)))
    {
        return false;
    }
    FindWorkingFolder(path, folder, sizeof(folder));
    return SetCurrentFolder(folder);
}

/// Shows the reason in a box too, for players who started the game from the desktop and see no terminal.
static void TellWhyItEnds(const char *reason)
{
    ShowMessageBox(kProductTitle, reason);
}

static bool sPlaysAlready; // another copy of the program is running

static bool StartUser()
{
    const UserStart start = StartLocalUser();
    sPlaysAlready = start == UserStart::PlaysAlready;
    SetOnlineServiceActive(GetUserId() != 0);
    if (start != UserStart::Ready)
    {
        TellWhyItEnds(sPlaysAlready ? "The game is already running. Use -user=NAME to start it for another user"
                                    : "The name after -user= may have up to 31 letters, digits, - and _");
    }
    return start == UserStart::Ready;
}

static bool InitialisePlatform(const char *dataFolder)
{
    if (IsDedicatedServer())
    {
        SimulateWindow(true);
    }
    if (dataFolder ? !SetCurrentFolder(dataFolder) : !SetWorkingFolder())
    {
        TellWhyItEnds("Can't open the folder of the game's data");
        return false;
    }
    if (!StartUser())
    {
        return false;
    }
    ReadStartupOptions();
    if (!CreateMainWindow(!HasCommandLineSwitch("-subwindow")))
    {
        std::fputs("The game can't run without a window\n", stderr);
        DestroyMainWindows();
        return false;
    }
    ResetApplicationState();
    RunCoreInitialisers();
    RunLoaderInitialisers();
    RunSubsystemInitialisers();
    InitGame();
    return true;
}

bool StartApplication(const char *commandLine, const char *dataFolder)
{
    TakeLaunchArguments();
    if (!SplitCommandLine(commandLine, ReportCommandLineError) || !InitialisePlatform(dataFolder))
    {
        StopLocalUser();
        FreeCommandLine();
        return false;
    }
    return true;
}

bool StepApplication()
{
    constexpr f32 kServersFrameRate = 60, kEmptyServersFrameRate = 20; // no picture holds it up
    PumpWindowMessages();
    if (IsDedicatedServer())
    {
        const LobbyMemberList *players = GetLobby().GetMembers();
        const bool isEmpty = players && players->GetCount() == 0;
        gFrameTimer.mBackgroundRateLimit = isEmpty ? kEmptyServersFrameRate : kServersFrameRate;
    }
    return RunFrame();
}

void StopApplication()
{
    ShutdownSubsystems();
    StopLocalUser();
    DestroyMainWindows();
    FreeCommandLine();
}

/// The options as one text again. An argument with white space gets its quotes back.
static void JoinArguments(i32 count, char **arguments, char *text, u32 size)
{
    u32 length = 0;
    text[0] = '\0';
    for (i32 index = 1; index < count && length < size; ++index)
    {
        const char *quote = std::strpbrk(arguments[index], " \t") ? "\"" : "";
        length += std::snprintf(text + length, size - length, "%s%s%s ", quote, arguments[index], quote);
    }
}

static void ReportCrashes()
{
    char path[kLongestPath];
    if (BuildSettingsPath("Corvane Velmoran 2/Crash.txt", path, sizeof(path)))
    {
        InstallCrashReport(path, kProductVersion, kBuildId);
    }
}

i32 RunApplication(i32 argumentCount, char **arguments)
{
    SetThreadName("MainThread");
    ReportCrashes();
    char commandLine[4096];
    JoinArguments(argumentCount, arguments, commandLine, sizeof(commandLine));
    if (!StartApplication(commandLine))
    {
        return sPlaysAlready ? -1 : 1;
    }
    while (StepApplication())
    {
    }
    StopApplication();
    return HasFailed();
}
}
