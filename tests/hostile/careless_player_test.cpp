// A careless player for hours: he presses any key, starts levels and leaves them, is suddenly somewhere else, and types
// what the console offers.

#include "core/console/registry.h"
#include "core/console/run.h"
#include "core/threads/lock.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"
#include "game/characters/players.h"
#include "platform/graphics/memory_use.h"
#include "tests/hostile/places.h"
#include "tests/hostile/trial.h"
#include "tests/program/player.h"

#include <algorithm>
#include <malloc.h>
#include <sstream>

#if defined(__SANITIZE_ADDRESS__)
extern "C" size_t __sanitizer_get_current_allocated_bytes();
#endif

namespace Kovra
{
namespace
{
constexpr u32 kKeys[] = {'W',    'W',      'W',       'A', 'S',       'D',     'E',           'E',
                         'R',    'C',      'X',       'G', 'F',       'Q',     'B',           '1',
                         '2',    '3',      '4',       '5', kKeySpace, kKeyTab, kKeyLeftShift, kKeyLeftControl,
                         kKeyUp, kKeyDown, kKeyReturn};
constexpr u32 kMenuKeys[] = {kKeyUp, kKeyDown, kKeyDown, kKeyLeft, kKeyRight, kKeyReturn, kKeyReturn, kKeyEscape};

/// In megabytes.
u32 MeasureHeap()
{
#if defined(__SANITIZE_ADDRESS__)
    return static_cast<u32>(__sanitizer_get_current_allocated_bytes() >> 20);
#else
    const struct mallinfo2 heap = mallinfo2();
    return static_cast<u32>((heap.uordblks + heap.hblkhd) >> 20);
#endif
}

class CarelessPlayer
{
public:
    explicit CarelessPlayer(u32 seed)
        : mSeed(seed), mRandom{seed, 7}, mGame({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false, .mSeed = seed})
    {
        EXPECT_TRUE(mGame.ReachFrontEnd());
    }

    /// Returns false if he has quit the program.
    bool PlayOn()
    {
        const bool isInLevel = GetApplicationState() == ApplicationState::InLevel;
        const bool isPlaying = isInLevel && GetLevelState() == LevelState::Play && !IsGamePaused();
        const std::string deed = isPlaying ? Play() : UseMenus();
        constexpr f32 kFrames[] = {1.0f / 60, 1.0f / 30, 1.0f / 30, 0.1f};
        const f32 frame = kFrames[Draw(std::size(kFrames))];
        for (u32 i = 1 + Draw(isInLevel ? 30 : 6); i > 0 && mGame.IsRunning(); --i)
        {
            mTime += frame;
            mGame.Frame(frame);
        }
        if (mTells && deed != "plays")
        {
            const MenuPage *page = GetFocusedPage();
            std::printf("%.2f %s: %s\n", mTime / 60, deed.c_str(), page ? page->GetName() : "-");
        }
        CheckOutput(deed);
        WeighMenus(isInLevel && GetApplicationState() == ApplicationState::FrontEnd);
        return mGame.IsRunning();
    }

    /// In seconds of the game's time.
    f64 GetTime() const { return mTime; }

private:
    u32 Draw(u32 count) { return Choose(mRandom, count); }

    /// Each time that he returns from a level, the memory in use should be about the same as the last times.
    void WeighMenus(bool isBack)
    {
        constexpr size_t kLeast = 9;
        constexpr u32 kMore = 60; // megabytes; targets of a larger window stay for a while
        if (!isBack || !mGame.ReachFrontEnd())
        {
            return;
        }
        FeedMaximised(false); // large pictures take more
        FeedPlace({100, 100, 420, 280});
        mGame.Wait(0.2f);
        const GraphicsMemoryUse graphics = GetGraphicsMemoryUse();
        const u64 spare = GraphicsDevice::IsSoftware() ? graphics.mEmpty : 0; // a card has memory of its own
        mMegabytes.push_back(MeasureHeap() - static_cast<u32>(spare >> 20));
        const size_t third = mMegabytes.size() / 3;
        const u32 first = *std::max_element(mMegabytes.begin(), mMegabytes.begin() + std::max<size_t>(third, 1));
        const u32 last = *std::min_element(mMegabytes.end() - std::max<size_t>(third, 1), mMegabytes.end());
        std::printf("minute %.0f: %u MB in the menus, %u of textures, %u of buffers\n",
                    mTime / 60,
                    mMegabytes.back(),
                    static_cast<u32>(graphics.mTextures >> 20),
                    static_cast<u32>(graphics.mBuffers >> 20));
        std::fflush(stdout);
        EXPECT_TRUE(mMegabytes.size() < kLeast || last < first + kMore) << "memory grows";
    }

    std::string Play()
    {
        switch (Draw(300))
        {
        case 0:
            mGame.Run("Core.Restart");
            return "restarts";
        case 1:
            mGame.Run("Dravik2.Checkpoint.Save");
            return "saves";
        case 2:
            mGame.Run("Dravik2.Checkpoint.Load");
            return "loads";
        case 3:
            mGame.Run("Player.Die");
            return "dies";
        case 4:
            return Draw(4) == 0 ? Leave() : "stays";
        case 5:
        case 6:
            return TypeLine();
        case 7:
            return UseWindow();
        case 8:
        case 9:
            return GoSomewhereElse();
        case 10:
        case 11:
        case 12:
            mGame.Pause();
            return "pauses";
        default:
            PressAnything();
            return "plays";
        }
    }

    void PressAnything()
    {
        FeedKey(kKeys[Draw(std::size(kKeys))], Draw(3) != 0);
        FeedMouseButton(Draw(3), Draw(2) != 0);
        FeedMouseMotion(RandomIntInRange(mRandom, -200, 200), RandomIntInRange(mRandom, -30, 30));
        if (Draw(20) == 0)
        {
            mGame.FeedPad(Draw(24), static_cast<f32>(Draw(3)) / 2);
        }
    }

    std::string UseMenus()
    {
        if (GetApplicationState() == ApplicationState::FrontEnd && Draw(40) == 0)
        {
            return BeginLevel();
        }
        if (Draw(60) == 0)
        {
            return Draw(2) == 0 ? UseWindow() : TypeLine();
        }
        if (Draw(6) == 0)
        {
            mGame.PointAt(static_cast<f32>(Draw(320)), static_cast<f32>(Draw(180)));
            mGame.Click();
            return "clicks";
        }
        mGame.PressKey(kMenuKeys[Draw(std::size(kMenuKeys))]);
        return "uses menus";
    }

    std::string BeginLevel()
    {
        ++mLevels;
        const Place &place = kPlaces[(mSeed + mLevels) % std::size(kPlaces)];
        if (GetCurrentMenuPageName() == HashName(Names::kMainMenuPage) && Draw(2) == 0)
        {
            (void)mGame.Choose("MainMenuPage.Continue");
            return "continues";
        }
        if (IsAdversarialMode(place.mMode) || Draw(4) == 0)
        {
            EnterLevel(place, true);
            return std::string("hosts ") + place.mLevel;
        }
        mGame.Run(std::string("Core.StartGame ") + place.mLevel);
        return std::string("begins ") + place.mLevel;
    }

    std::string Leave()
    {
        mGame.Run("Core.Quit");
        return "leaves";
    }

    /// Moves him, so that he sees all of the level and meets enemies that he would never reach.
    std::string GoSomewhereElse()
    {
        std::vector<Vector3> places;
        for (const BaseEntity *entity : WalkEntities())
        {
            if (Vector3 place; entity->GetPosition(place))
            {
                places.push_back(place);
            }
        }
        if (!places.empty() && FindLocalCharacter() != kNoEntity)
        {
            gLogicHooks.mPlaceObject(FindLocalCharacter(), places[Draw(static_cast<u32>(places.size()))], {});
        }
        return "is somewhere else";
    }

    std::string UseWindow()
    {
        switch (Draw(4))
        {
        case 0:
            FeedFocus(false);
            mGame.Wait(0.3f);
            FeedFocus(true);
            return "looks away";
        case 1:
            FeedMinimised(true);
            mGame.Wait(0.3f);
            FeedMinimised(false);
            return "minimises";
        case 2:
            FeedPlace({100, 100, 100 + 160 + i32(Draw(900)), 100 + 90 + i32(Draw(500))});
            return "changes the window's size";
        default:
            FeedMaximised(Draw(2) == 0);
            return "maximises";
        }
    }

    std::string TypeLine()
    {
        std::vector<std::u16string> names;
        {
            const ScopedLock lock(GetConsoleRegistryLock());
            for (const ConsoleCommand *command : GetConsoleCommands())
            {
                if (command->mPermission & kConsoleInputLine)
                {
                    names.push_back(command->mName);
                }
            }
            for (const Var *variable : GetConsoleVariables())
            {
                if (variable->mPermission & kConsoleInputLine)
                {
                    names.push_back(variable->mName);
                }
            }
        }
        constexpr const char16_t *kArguments[] = {u"",
                                                  u" 0",
                                                  u" 1",
                                                  u" -1",
                                                  u" 2",
                                                  u" 1000000",
                                                  u" 0.5",
                                                  u" ?",
                                                  u" nan",
                                                  u" \"The fort\" TDM TL=15 SL=50",
                                                  u" Fort/Fort_LVL01",
                                                  u" %s%n%d"};
        const std::u16string line =
            names[Draw(static_cast<u32>(names.size()))] + kArguments[Draw(std::size(kArguments))];
        CheckOutput("before typing");
        ExecuteConsoleLine(line.c_str(), ConsoleLineSource::InputLine);
        mGame.Wait(0.1f, 0.05f);
        mGame.TakeOutput(); // the answer
        return "types " + std::string(line.begin(), line.end());
    }

    void CheckOutput(const std::string &deed)
    {
        std::istringstream output(mGame.TakeOutput());
        for (std::string line; std::getline(output, line);)
        {
            ADD_FAILURE() << "SEED=" << mSeed << ", minute " << mTime / 60 << ", " << deed << ": " << line;
        }
    }

    const bool mTells = std::getenv("TELLS");
    const u32 mSeed;
    RandomState mRandom;
    Player mGame;
    f64 mTime = 0;
    u32 mLevels = 0;
    std::vector<u32> mMegabytes;
};
}

/// MINUTES=600 of the game's time, or SECONDS= of the machine's. TELLS=1 prints what he does.
TEST(CarelessPlayer, DISABLED_Hours)
{
    const Trial trial(24 * 3600);
    const f64 end = GetWish("MINUTES", std::getenv("SECONDS") ? 60000 : 10) * 60.0;
    f64 time = 0;
    for (u32 seed = GetWish("SEED", 1); time < end && trial.HasTime(); ++seed) // again when he has ended the program
    {
        CarelessPlayer player(seed);
        do
        {
            trial.mLastWords.Set("SEED=" + std::to_string(seed) + ", minute " + std::to_string(player.GetTime() / 60),
                                 300);
        } while (time + player.GetTime() < end && trial.HasTime() && player.PlayOn());
        time += player.GetTime();
    }
    std::printf("%.0f minutes\n", time / 60);
}
}
