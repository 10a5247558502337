#include "platform/system/crash_report.h"
#include "platform/system/description.h"
#include "platform/system/process.h"
#include "platform/system/working_folder.h"

#include "core/threads/main_thread.h"
#include "core/threads/named_thread.h"
#include "core/threads/semaphore.h"
#include "platform/files/current_folder.h"
#include "platform/files/files.h"
#include "tests/support/test_folder.h"

#include <gtest/gtest-death-test.h>
#include <gtest/gtest.h>

#include <csignal>
#include <cstring>
#include <pthread.h>
#include <string>

namespace Kovra
{
[[gnu::noinline]] static void WriteToNowhere(volatile i32 *address)
{
    *address = 1;
}

[[gnu::noinline]] static u32 FillStack(volatile u8 *caller)
{
    volatile u8 frame[4096];
    frame[0] = caller[0];
    return frame[0] == 0 ? FillStack(frame) + frame[0] : 0;
}

static void RunCrashingThread(void (*crash)(void *))
{
    if (CreateThreadNamed("Crashing thread", crash, nullptr, StackClass::Small))
    {
        Semaphore(0, 1).WaitSemaphore(); // for ever
    }
}

class CrashReport : public testing::Test
{
protected:
    /// Returns the report that the child process leaves when it runs `crash`.
    std::string CrashChild(int signal, void (*crash)())
    {
        const std::string path = mFolder.GetPath() + "/reports/Crash.txt";
        const auto run = [&]
        {
            if (InstallCrashReport(path.c_str(), "1.00", 1277))
            {
                crash();
            }
        };
        EXPECT_EXIT(run(), testing::KilledBySignal(signal), "The program crashed\\. .*/reports/Crash\\.txt");
        u32 size = 0;
        char *text = ReadWholeFile(path.c_str(), 10'000'000, size);
        const std::string report = text ? text : "";
        std::free(text);
        return report;
    }

    TestFolder mFolder;
};

static void ExpectLines(const std::string &report, std::initializer_list<const char *> texts)
{
    size_t position = 0;
    for (const char *text : texts)
    {
        position = report.find(text, position);
        ASSERT_NE(position, std::string::npos) << text << " is missing or in the wrong place:\n"
                                               << report.substr(0, 3000);
    }
}

TEST_F(CrashReport, NamesSignalAddressAndFunctions)
{
    const std::string report = CrashChild(SIGSEGV, [] { WriteToNowhere(reinterpret_cast<i32 *>(size_t{0x1230})); });
    ExpectLines(report,
                {"Signal:  11, Segmentation fault\n",
                 "Address: 0x0000000000001230\n",
                 "Comment: 1.00\n",
                 "Build:   1277\n",
                 "Call stack",
                 "Kovra::WriteToNowhere\n",
                 "Kovra::CrashReport::CrashChild",
                 " main\n",
                 "Memory map:\n",
                 "platform_test\n"});
}

TEST_F(CrashReport, ReportsThreadThatRanOutOfStack)
{
    const std::string report = CrashChild(SIGSEGV,
                                          []
                                          {
                                              RunCrashingThread(
                                                  [](void *)
                                                  {
                                                      volatile u8 first = 0;
                                                      FillStack(&first);
                                                  });
                                          });
    ExpectLines(report, {"Thread:  Crashing thread\n", "Kovra::FillStack\n", "Kovra::FillStack\n"});
}

#ifndef NDEBUG
TEST_F(CrashReport, ReportsWorkOnTheWrongThread)
{
    const std::string report = CrashChild(SIGABRT, [] { RunCrashingThread([](void *) { CheckMainThread(); }); });
    ExpectLines(report, {"Signal:  6, Aborted\n", "Thread:  Crashing thread\n", "Kovra::CheckMainThread\n"});
}
#endif

TEST(SystemThread, ShortNameKeepsItsNumber)
{
    struct Result
    {
        char mName[16];
        Semaphore mDone{0, 1};
    } result;
    const auto readName = [](void *argument)
    {
        Result &out = *static_cast<Result *>(argument);
        pthread_getname_np(pthread_self(), out.mName, sizeof(out.mName));
        out.mDone.SignalSemaphore();
    };
    ASSERT_TRUE(CreateThreadNamed("Kovra_Task_System_12", readName, &result, StackClass::Small));
    result.mDone.WaitSemaphore();
    EXPECT_STREQ(result.mName, "Kovra_Task_Sy12");
}

TEST(WorkingFolder, CutsItselfOffPaths)
{
    const TestFolder folder;
    ASSERT_TRUE(CreateFolder("Game"));
    ASSERT_TRUE(SetCurrentFolder("Game"));
    EXPECT_FALSE(SetCurrentFolder("missing"));
    const std::string game = folder.GetPath() + "/game"; // another letter case
    const auto rest = [](const std::string &path) { return std::string(GetPathInWorkingFolder(path.c_str())); };
    EXPECT_EQ(rest(game + "/data\\x.asr"), "data\\x.asr");
    EXPECT_EQ(rest(game + "\\data/y"), "data/y");
    EXPECT_EQ(rest(game + "s/data/x"), game + "s/data/x");
    EXPECT_EQ(rest("data/x"), "data/x");
    EXPECT_EQ(rest(""), "");
}

TEST(Machine, DescribesItself)
{
    char text[256];
    DescribeOperatingSystem(text, sizeof(text));
    EXPECT_NE(std::strstr(text, ", Linux "), nullptr) << text;
    EXPECT_NE(std::strstr(text, "-bit"), nullptr) << text;
    char shortText[8];
    DescribeOperatingSystem(shortText, sizeof(shortText));
    EXPECT_EQ(std::string(shortText), std::string(text, 7));
    GetProcessorName(text, sizeof(text));
    EXPECT_STRNE(text, "");
    EXPECT_GT(GetMemorySize(), 1u << 20);
    EXPECT_GE(GetProcessorCount(), 1u);
    EXPECT_TRUE(GetExecutablePath(text, sizeof(text)));
    EXPECT_NE(std::strstr(text, "/platform_test"), nullptr) << text;
    EXPECT_FALSE(GetExecutablePath(text, 5));
}
}
