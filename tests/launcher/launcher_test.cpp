// Uses the launcher on a display of its own, by keyboard and mouse, as players do.

#include <gtest/gtest.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <string>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace Kovra
{
namespace
{
using namespace std::chrono_literals;

pid_t StartProgram(const std::string &command)
{
    const pid_t process = fork();
    if (process == 0)
    {
        setpgid(0, 0);
        // Programs that outlive a failed test must not keep its output open.
        const int nowhere = open("/dev/null", O_RDWR);
        dup2(nowhere, 1);
        dup2(nowhere, 2);
        execl("/bin/sh", "sh", "-c", ("exec " + command).c_str(), nullptr);
        _exit(127);
    }
    return process;
}

template <class Condition>
bool WaitFor(Condition &&condition, unsigned attempts = 1200)
{
    for (unsigned attempt = 0; attempt < attempts; ++attempt)
    {
        if (condition())
        {
            return true;
        }
        std::this_thread::sleep_for(50ms);
    }
    return false;
}

bool HasEnded(pid_t process, int &outStatus)
{
    return waitpid(process, &outStatus, WNOHANG) == process;
}

bool RunCommand(const std::string &command)
{
    return system((command + " >/dev/null 2>&1").c_str()) == 0;
}

/// An open list is a separate window.
std::string GetWindowAtMouse()
{
    FILE *const output = popen("xdotool getmouselocation --shell 2>/dev/null", "r");
    std::string text(256, '\0');
    text.resize(fread(text.data(), 1, text.size(), output));
    pclose(output);
    return text;
}

/// A new window ignores keys at first, on a busy machine for seconds.
template <class Condition>
bool PressUntil(const std::string &keys, Condition &&condition)
{
    return WaitFor([&] { return RunCommand("xdotool " + keys) && WaitFor(condition, 200); }, 6);
}

std::string ReadText(const std::filesystem::path &path)
{
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

struct LauncherTest : testing::Test
{
    LauncherTest()
    {
        char folder[] = "/tmp/launcher_XXXXXX";
        mFolder = mkdtemp(folder);
        const std::filesystem::path game =
            std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "game";
        std::filesystem::copy_file(game / "Launcher", mFolder / "Launcher");
        std::filesystem::copy_file(game / "Launcher.ppm", mFolder / "Launcher.ppm");
        std::filesystem::create_directory(mFolder / "bin");
        std::ofstream(mFolder / "bin/Gravecall") << "#!/bin/sh\necho \"$@\" >" << mFolder.string() << "/started\n"
                                                 << "while [ -d " << mFolder.string() << " ] && [ ! -e "
                                                 << mFolder.string() << "/end ]; do sleep 0.05; done\n";
        std::filesystem::permissions(mFolder / "bin/Gravecall", std::filesystem::perms::owner_all);

        WaitFor([this] { return StartDisplay(); }, 5);
        setenv("LANG", "C", 1);
        setenv("XDG_DATA_HOME", mFolder.c_str(), 1); // the game's player is another one in each test
        setenv("ASAN_OPTIONS", "detect_leaks=0", 1); // the toolkit keeps its own until the end
    }
    ~LauncherTest() override
    {
        EndDisplay();
        std::filesystem::remove_all(mFolder);
    }

    /// On a busy machine the display server sometimes ends just after it has printed its number.
    bool StartDisplay()
    {
        const std::filesystem::path number = mFolder / "display";
        std::filesystem::remove(number);
        // Without -noreset the server restarts when its last client leaves, and disconnects clients that are just
        // connecting.
        mServer = StartProgram("Xvfb -noreset -displayfd 3 -screen 0 640x480x24 3>" + number.string());
        WaitFor([&] { return ReadText(number).find('\n') != std::string::npos; });
        setenv("DISPLAY", (":" + std::to_string(atoi(ReadText(number).c_str()))).c_str(), 1);
        const bool answers = WaitFor([] { return RunCommand("xdotool getmouselocation"); }, 40);
        if (!answers)
        {
            EndDisplay();
        }
        return answers;
    }
    void EndDisplay()
    {
        if (mServer)
        {
            kill(mServer, SIGKILL);
            waitpid(mServer, nullptr, 0);
            mServer = 0;
        }
    }

    pid_t StartLauncher(const std::string &arguments = "") const
    {
        return StartProgram((mFolder / "Launcher").string() + " " + arguments + " >" + (mFolder / "output").string());
    }
    static bool WaitForWindow(const std::string &title)
    {
        return WaitFor([&] { return RunCommand("xdotool search --name '" + title + "' windowfocus --sync"); });
    }
    std::string WaitForGame() const
    {
        WaitFor([&] { return ReadText(mFolder / "started").find('\n') != std::string::npos; });
        return ReadText(mFolder / "started");
    }
    void EndGame() const { std::ofstream(mFolder / "end") << "now"; }

    std::filesystem::path mFolder;
    pid_t mServer = 0;
};
}

TEST_F(LauncherTest, StartsTheGameInTheChosenLanguageAndEndsWithIt)
{
    const char *const kSwitches[] = {"-langint\n", "-langfra\n", "-langita\n", "-langdeu\n", "-langesn\n"};
    const std::string mouse = "xdotool search --name 'GRAVECALL LAUNCHER' mousemove --window %1 ";
    std::string steps = "key Return"; // from English down the list
    for (const char *const languageSwitch : kSwitches)
    {
        const pid_t launcher = StartLauncher();
        ASSERT_TRUE(WaitForWindow("GRAVECALL LAUNCHER"));
        // The list by mouse and keys, then the button by mouse.
        ASSERT_TRUE(RunCommand(mouse + "380 197"));
        const std::string window = GetWindowAtMouse();
        ASSERT_TRUE(PressUntil("click 1", [&] { return GetWindowAtMouse() != window; }));
        ASSERT_TRUE(RunCommand("xdotool " + steps));
        ASSERT_TRUE(WaitFor([&] { return GetWindowAtMouse() == window; }));
        RunCommand(mouse + "380 227 click 1");
        EXPECT_EQ(WaitForGame(), languageSwitch);
        int status = -1;
        EXPECT_FALSE(HasEnded(launcher, status));
        EndGame();
        ASSERT_TRUE(WaitFor([&] { return HasEnded(launcher, status); }));
        EXPECT_EQ(status, 0);
        std::filesystem::remove(mFolder / "started");
        std::filesystem::remove(mFolder / "end");
        steps = "key Down " + steps;
    }
}

TEST_F(LauncherTest, ASecondOneBringsTheFirstForward)
{
    const pid_t launcher = StartLauncher();
    ASSERT_TRUE(WaitForWindow("GRAVECALL LAUNCHER"));
    int status = -1;
    const pid_t second = StartLauncher();
    ASSERT_TRUE(WaitFor([&] { return HasEnded(second, status); }));
    EXPECT_EQ(status, 0);

    const std::filesystem::path pictures =
        std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path().parent_path() / "pictures";
    std::filesystem::create_directories(pictures);
    std::this_thread::sleep_for(500ms);
    RunCommand("import -window root '" + (pictures / "launcher.png").string() + "'");
    ASSERT_TRUE(WaitFor([&] { return RunCommand("xdotool key Escape"), HasEnded(launcher, status); }));
    EXPECT_EQ(status, 0);
    EXPECT_FALSE(std::filesystem::exists(mFolder / "started"));
}

TEST_F(LauncherTest, ReturnPressesTheButtonThatHasTheFocus)
{
    const pid_t launcher = StartLauncher();
    ASSERT_TRUE(WaitForWindow("GRAVECALL LAUNCHER"));
    std::this_thread::sleep_for(1s);
    int status = -1;
    ASSERT_TRUE(PressUntil("key Tab key Return", [&] { return HasEnded(launcher, status); }));
    EXPECT_FALSE(std::filesystem::exists(mFolder / "started")) << "he has chosen to quit";
}

TEST_F(LauncherTest, IsInEnglishWithoutAFontForTheSystemsLanguage)
{
    const std::filesystem::path fonts = mFolder / "fonts.conf";
    std::ofstream(fonts) << "<fontconfig><dir>/usr/share/fonts/truetype/dejavu</dir><cachedir>" << mFolder.string()
                         << "</cachedir></fontconfig>";
    setenv("FONTCONFIG_FILE", fonts.c_str(), 1);
    const auto takePicture = [&](const std::string &language)
    {
        setenv("LANG", language.c_str(), 1);
        const pid_t launcher = StartLauncher();
        ASSERT_TRUE(WaitForWindow("GRAVECALL LAUNCHER"));
        std::this_thread::sleep_for(1s);
        EXPECT_TRUE(RunCommand("import -window root " + (mFolder / language).string() + ".png"));
        int status = -1;
        ASSERT_TRUE(PressUntil("key Escape", [&] { return HasEnded(launcher, status); }));
    };
    const auto areSame = [&]
    {
        takePicture("en");
        takePicture("ja");
        return RunCommand("cd " + mFolder.string() + " && compare -metric AE en.png ja.png null:");
    };
    EXPECT_TRUE(WaitFor(areSame, 3)) << "a busy machine may draw a window late, but not each time";
    unsetenv("FONTCONFIG_FILE");
}

TEST_F(LauncherTest, PlaysAtOnceWhenAsked)
{
    const pid_t launcher = StartLauncher("-play");
    EXPECT_EQ(WaitForGame(), "-langint\n");
    int status = -1;
    const pid_t second = StartLauncher();
    ASSERT_TRUE(WaitForWindow("GRAVECALL LAUNCHER")) << "it says that the game runs";
    std::this_thread::sleep_for(1s); // a window that has just come doesn't hear keys
    ASSERT_TRUE(WaitFor([&] { return RunCommand("xdotool key Return"), HasEnded(second, status); }));
    EXPECT_EQ(status, 0);
    EndGame();
    ASSERT_TRUE(WaitFor([&] { return HasEnded(launcher, status); }));
    EXPECT_EQ(status, 0);

    for (const char *end : {"exit 127", "exit 1", "kill -9 $$"}) // lacks a library, lacks the game's data, crashes
    {
        std::ofstream(mFolder / "bin/Gravecall") << "#!/bin/sh\n" << end << "\n";
        const pid_t other = StartLauncher("-play");
        ASSERT_TRUE(WaitFor([&] { return HasEnded(other, status); }));
        EXPECT_NE(status, 0) << end;
    }
}

TEST_F(LauncherTest, AMissingGameIsReported)
{
    std::filesystem::remove(mFolder / "bin/Gravecall");
    const pid_t launcher = StartLauncher();
    ASSERT_TRUE(WaitForWindow("GRAVECALL LAUNCHER"));
    std::this_thread::sleep_for(1s);
    ASSERT_TRUE(PressUntil("key Return", [&] { return ReadText(mFolder / "output") == "Error Code 2\n"; }));
    ASSERT_TRUE(WaitForWindow("GRAVECALL LAUNCHER"));
    int status = -1;
    ASSERT_TRUE(WaitFor([&] { return RunCommand("xdotool key Return"), HasEnded(launcher, status); }));
    EXPECT_NE(status, 0);
}

/// The real game opens its window, and ends when the launcher or its display is killed.
TEST_F(LauncherTest, TheGameEndsWithItsLauncherAndWithItsDisplay)
{
    const std::filesystem::path game =
        std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "game";
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    std::ofstream(mFolder / "Launcher.ini") << "InstallDir=" << game.string() << "\n";
    const pid_t launcher = StartLauncher("-play");
    ASSERT_TRUE(WaitForWindow("Corvane Velmoran 2"));
    kill(launcher, SIGKILL);
    waitpid(launcher, nullptr, 0);
    EXPECT_TRUE(WaitFor([] { return !RunCommand("xdotool search --name 'Corvane Velmoran 2'"); }));

    const pid_t alone = StartProgram("'" + game.string() + "/bin/Gravecall' -subwindow -winsize=320,180 2>/dev/null");
    ASSERT_TRUE(WaitForWindow("Corvane Velmoran 2"));
    EndDisplay();
    int status = -1;
    const bool hasEnded = WaitFor([&] { return HasEnded(alone, status); });
    EXPECT_TRUE(hasEnded);
    if (!hasEnded)
    {
        kill(alone, SIGKILL);
        waitpid(alone, &status, 0);
    }
}
}
