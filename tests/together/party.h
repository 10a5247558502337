#pragma once

// Several programs play one game: the first one hosts it, the others join. Each runs in its own process. The test
// controls each player and steps all programs frame by frame, so that every run takes the same course.
//
//     Party party(2);
//     ASSERT_TRUE(party.Begin(Names::kFortLevel));
//     party[1].Do([](GameDriver &) { FeedKey('W', true); });
//     party.Wait(2);
//     EXPECT_GT(party[1].Ask([](GameDriver &) { return FindLocalPlayerActor()->GetPosition().z; }), 3);
//
// Functions passed to Do and Ask run in the other program, in a copy of the test's code. They may capture numbers, but
// neither references nor pointers, and the same goes for their results. Failures over there fail the test.

#include "tests/support/game_driver.h"
#include "tests/together/wire.h"

#include <memory>
#include <type_traits>

namespace Kovra
{
/// One of the programs.
class Program
{
public:
    explicit Program(const GameOptions &options);
    ~Program();
    Program(const Program &) = delete;
    Program &operator=(const Program &) = delete;

    template <class Question>
    auto Ask(Question question)
    {
        using Answer = std::invoke_result_t<const Question &, GameDriver &>;
        static_assert(std::is_trivially_copyable_v<Question> && std::is_trivially_copyable_v<Answer>);
        const Run run = [](GameDriver &game, const u8 *data, u8 *outAnswer)
        {
            const Answer answer = (*reinterpret_cast<const Question *>(data))(game);
            __builtin_memcpy(outAnswer, &answer, sizeof(answer));
        };
        Answer answer{};
        Call(run, &question, sizeof(question), &answer, sizeof(answer));
        return answer;
    }

    template <class Deed>
    void Do(Deed deed)
    {
        Ask(
            [deed](GameDriver &game)
            {
                deed(game);
                return true;
            });
    }

    /// Returns its output since the last call.
    std::string TakeOutput();
    /// Ends it without notice, like a crash.
    void Kill();
    bool IsRunning() const { return mProcess != 0; }

private:
    using Run = void (*)(GameDriver &game, const u8 *question, u8 *outAnswer);

    /// The other process has the same code at the same address.
    struct Order
    {
        Run mRun = nullptr; // null: the end
        u32 mQuestionSize = 0;
        u32 mAnswerSize = 0;
    };

    void Call(Run run, const void *question, u32 questionSize, void *outAnswer, u32 answerSize);
    [[noreturn]] static void Serve(int socket, const GameOptions &options);

    int mSocket = -1;
    int mProcess = 0;
};

class Party
{
public:
    static constexpr f32 kFrameTime = 1.0f / 30; // seconds: several programs are played here at once

    explicit Party(u32 count, const WireOptions &wire = {}, const GameOptions &options = {.mDrawsWorld = false});

    Program &operator[](u32 index) { return *mPrograms[index]; }
    u32 GetCount() const { return static_cast<u32>(mPrograms.size()); }

    /// chooseRules: runs in each program before it enters a level. Default: a game of friends.
    void SetRules(void (*chooseRules)()) { mChooseRules = chooseRules; }
    /// Lets the first `count` players load and play the level. The others may join later.
    [[nodiscard]] bool Begin(const char *level, u32 count = ~0u);
    [[nodiscard]] bool Join(u32 guest, const char *level);
    /// Returns the seconds that the last joining player needed, from having loaded the level to being in the game.
    f32 GetJoiningTime() const { return mJoiningTime; }

    /// Steps the programs one after the other, so that each message arrives by the receiver's next frame.
    void Frame(f32 seconds = kFrameTime);
    void Wait(f32 seconds);
    /// Returns false after a minute of game time.
    template <class Condition>
    [[nodiscard]] bool WaitUntil(Condition &&condition, f32 frameTime = kFrameTime)
    {
        for (f32 left = 60; left > 0 && !condition(); left -= frameTime)
        {
            Frame(frameTime);
        }
        return condition();
    }

    /// Starts entering the game, which takes the next few frames.
    void EnterLevel(u32 index, const char *level);

private:
    bool ReachPlay(u32 first, u32 end);

    std::vector<std::unique_ptr<Program>> mPrograms;
    std::vector<bool> mIsIn; // whether each one is in the game
    void (*mChooseRules)() = [] {};
    f32 mJoiningTime = 0;
};
}
