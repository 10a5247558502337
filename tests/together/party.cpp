#include "tests/together/party.h"

#include "core/time/frame_timer.h"
#include "play/game_settings.h"
#include "play/selected_level.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Kovra
{
static bool Write(int socket, const void *bytes, size_t size)
{
    for (size_t done = 0; done < size;)
    {
        const ssize_t count = send(socket, static_cast<const u8 *>(bytes) + done, size - done, MSG_NOSIGNAL);
        if (count <= 0)
        {
            return false;
        }
        done += static_cast<size_t>(count);
    }
    return true;
}

static bool Read(int socket, void *outBytes, size_t size)
{
    return size == 0 || recv(socket, outBytes, size, MSG_WAITALL) == static_cast<ssize_t>(size);
}

static void PrintStacks(int process)
{
    char command[96];
    std::snprintf(command, sizeof(command), "gdb -p %d -batch -ex 'thread apply all backtrace 20' 2>&1", process);
    if (std::system(command) != 0)
    {
        std::printf("where it is remains unknown: there is no debugger\n");
    }
}

/// A program that crashes prints where. Sanitizers do that themselves.
[[maybe_unused]] static void SayWhere(int signal)
{
    std::signal(signal, SIG_DFL);
    PrintStacks(getpid());
    std::raise(signal);
}

/// If a program hangs, prints where, using a debugger if there is one.
static void ExpectAnswer(int socket, int process)
{
    constexpr int kLongest = 300'000; // milliseconds; with sanitizers on a busy machine a level takes a minute
    pollfd answer = {socket, POLLIN, 0};
    if (poll(&answer, 1, kLongest) == 0)
    {
        ADD_FAILURE() << "a program hangs";
        PrintStacks(process);
        kill(process, SIGKILL);
    }
}

// A single program

Program::Program(const GameOptions &options)
{
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0)
    {
        ADD_FAILURE() << "there is no socket";
        return;
    }
    std::fflush(nullptr); // or both would write it
    mProcess = fork();
    if (mProcess == 0)
    {
        prctl(PR_SET_PDEATHSIG, SIGKILL); // it doesn't outlive the test
        close(ends[0]);
        Serve(ends[1], options);
    }
    close(ends[1]);
    mSocket = ends[0];
}

void Program::Serve(int socket, const GameOptions &options)
{
    {
        GameDriver game(options);
#ifndef __SANITIZE_ADDRESS__ // which says more
        std::signal(SIGSEGV, SayWhere);
        std::signal(SIGABRT, SayWhere);
        std::signal(SIGILL, SayWhere);
        std::signal(SIGFPE, SayWhere);
#endif
        std::vector<u8> question, answer;
        for (Order order; Read(socket, &order, sizeof(order)) && order.mRun;)
        {
            question.resize(order.mQuestionSize);
            answer.assign(order.mAnswerSize, 0);
            if (!Read(socket, question.data(), question.size()))
            {
                break;
            }
            order.mRun(game, question.data(), answer.data());
            const u8 hasFailed = testing::Test::HasFailure();
            if (!Write(socket, &hasFailed, 1) || !Write(socket, answer.data(), answer.size()))
            {
                break;
            }
        }
    }
    std::fflush(nullptr);
    _exit(testing::Test::HasFailure());
}

void Program::Call(Run run, const void *question, u32 questionSize, void *outAnswer, u32 answerSize)
{
    const Order order{run, questionSize, answerSize};
    u8 hasFailed = 1;
    const bool isAsked = IsRunning() && Write(mSocket, &order, sizeof(order)) && Write(mSocket, question, questionSize);
    if (isAsked)
    {
        ExpectAnswer(mSocket, mProcess);
    }
    if (!isAsked || !Read(mSocket, &hasFailed, 1) || !Read(mSocket, outAnswer, answerSize))
    {
        ADD_FAILURE() << "a program has ended";
        Kill();
    }
    else if (hasFailed)
    {
        ADD_FAILURE() << "a program has failed, see above";
    }
}

Program::~Program()
{
    if (IsRunning())
    {
        const Order end;
        Write(mSocket, &end, sizeof(end));
        int status = 0;
        waitpid(mProcess, &status, 0);
        EXPECT_EQ(status, 0) << "how a program has ended";
        close(mSocket);
    }
}

void Program::Kill()
{
    if (IsRunning())
    {
        kill(mProcess, SIGKILL);
        waitpid(std::exchange(mProcess, 0), nullptr, 0);
        close(mSocket);
    }
}

std::string Program::TakeOutput()
{
    struct Text
    {
        char mText[8192];
    };
    const auto take = [](GameDriver &game)
    {
        Text text{};
        game.TakeOutput().copy(text.mText, sizeof(text.mText) - 1);
        return text;
    };
    return Ask(take).mText;
}

// All programs together

Party::Party(u32 count, const WireOptions &wire, const GameOptions &options) : mIsIn(count)
{
    for (u32 i = 0; i < count; ++i) // they start side by side
    {
        mPrograms.push_back(std::make_unique<Program>(options));
    }
    u16 host = 0;
    u32 seeds = 0;
    for (const std::unique_ptr<Program> &program : mPrograms)
    {
        const u16 port = program->Ask([wire, seed = ++seeds](GameDriver &) { return OpenWire(wire, seed); });
        if (host == 0)
        {
            host = port;
        }
        else
        {
            program->Do([host](GameDriver &) { SetWireHost(host); });
        }
    }
}

void Party::EnterLevel(u32 index, const char *level)
{
    struct Entry
    {
        char mPath[96];
        bool mIsHost;
        u32 mCount;
        void (*mChooseRules)(); // all programs have the same code at the same place
    };
    Entry entry{"", index == 0, GetCount(), mChooseRules};
    std::snprintf(entry.mPath, sizeof(entry.mPath), "Envs/%s.pc", level);
    mPrograms[index]->Do(
        [entry](GameDriver &game)
        {
            EXPECT_TRUE(game.ReachFrontEnd());
            constexpr f32 kMonth = 30 * 24 * 3600; // for which the host's program has run
            if (entry.mIsHost)
            {
                SyncGameClock(kMonth, true);
            }
            gGameSettings.mIsCampaign = false;
            gGameSettings.mMode = GameMode::CoopCampaign;
            gGameSettings.mOptions.mSimulatedPlayers = 0; // enemies for all who play
            entry.mChooseRules();
            ApplyGameModeFlags();
            gGameSettings.mIsNetworked = true;
            gGameSettings.mIsHosting = entry.mIsHost;
            gGameSettings.mMaximumPlayerCount = entry.mCount;
            SelectLevel(entry.mPath);
            RequestApplicationState(ApplicationState::InLevel);
        });
    mIsIn[index] = true;
}

bool Party::ReachPlay(u32 first, u32 end)
{
    constexpr f32 kLoadingFrame = 0.1f;
    mJoiningTime = 0;
    const bool areAllIn = WaitUntil(
        [&]
        {
            bool isPlayed = true;
            for (u32 i = first; i < end && isPlayed; ++i)
            {
                isPlayed = mPrograms[i]->Ask([](GameDriver &)
                                             { return GetLevelState() == LevelState::Play && !IsScreenFadeActive(); });
            }
            const LevelState state = mPrograms[end - 1]->Ask([](GameDriver &) { return GetLevelState(); });
            mJoiningTime += state > LevelState::Load && state < LevelState::FadeIn ? kLoadingFrame : 0;
            return isPlayed;
        },
        kLoadingFrame);
    for (u32 i = 0; i < end && !areAllIn; ++i)
    {
        const auto state = mPrograms[i]->Ask([](GameDriver &) { return GetLevelState(); });
        std::printf("program %u is in the level's state %d: %s\n", i, i32(state), mPrograms[i]->TakeOutput().c_str());
    }
    std::fflush(stdout); // the test may not survive it
    return areAllIn;
}

bool Party::Begin(const char *level, u32 count)
{
    const u32 end = std::min(count, GetCount());
    for (u32 i = 0; i < end; ++i)
    {
        EnterLevel(i, level);
    }
    return ReachPlay(0, end);
}

bool Party::Join(u32 guest, const char *level)
{
    EnterLevel(guest, level);
    return ReachPlay(guest, guest + 1);
}

void Party::Frame(f32 seconds)
{
    for (u32 i = 0; i < GetCount(); ++i)
    {
        if (mIsIn[i] && mPrograms[i]->IsRunning())
        {
            mPrograms[i]->Do([seconds](GameDriver &game) { game.Frame(seconds); });
        }
    }
}

void Party::Wait(f32 seconds)
{
    for (; seconds > 0; seconds -= kFrameTime)
    {
        Frame();
    }
}
}
