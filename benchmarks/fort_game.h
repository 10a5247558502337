/*
 * Starts the application for a benchmark, drives it through the front end into a level, and stops
 * it again on destruction. The constructor returns once the level is in play, having stepped the
 * program until the title or main menu appeared, sent the start command through the console and
 * stepped on. After that the caller decides when time passes, by calling Step.
 */
#pragma once

// Runs the whole program without a window, in the fort or another level. Time only passes in steps.

#include "bench.h"
#include "core/console/run.h"
#include "core/maths/random.h"
#include "flow/app_state.h"
#include "flow/async_loader.h"
#include "flow/level_states.h"
#include "frontend/frontend.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "platform/window/scripted_input.h"
#include "program/application.h"
#include "resources/data_names.h"
#include "tests/support/test_clock.h"

#include <cstdlib>
#include <filesystem>

namespace Kovra
{
class FortGame
{
public:
    explicit FortGame(const char *arguments, const char *level = Names::kFortLevel)
    {
        // The data directory is found from the executable's own place: a program at /a/build/bench
        // gives /a/game.
        const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe");
        const std::string data = program.parent_path().parent_path() / "game";
        // The last argument of 0 keeps a driver that the environment already names.
        setenv("SDL_AUDIODRIVER", "dummy", 0);
        SimulateWindow(true);
        if (!StartApplication((std::string(arguments) + " -user=Benchmark").c_str(), data.c_str()))
        {
            __builtin_trap();
        }
        InitAsyncLoader(true);
        SeedRandom(1);
        StepUntil([] { return GetFeSubState() == FeTitle || GetFeSubState() == FeMainMenu; });
        const std::string start = std::string("Core.StartGame ") + level;
        // Taken after the front end is up, so starting the program doesn't count as loading.
        const f64 click = GetWorkedTime();
        RunConsoleLine(std::u16string(start.begin(), start.end()).c_str());
        StepUntil([] { return GetLevelState() == LevelState::Play; });
        mLoadingTime = GetWorkedTime() - click;
    }
    ~FortGame() { StopApplication(); }

    /// Returns false if the program has ended.
    static bool Step(f32 seconds = 1.0f / 60)
    {
        // The clock moves before the frame runs, so that the frame sees the new time.
        TestClock::Advance(seconds);
        return StepApplication();
    }

    static void AddDrudge(const Vector3 &place, const Vector3 &direction)
    {
        auto *drudge = new Actor(kNoEntity);
        // Name and category are set before ApplyObjectBlueprint, which gets nothing but the actor
        // to go by.
        drudge->mBlueprintName = HashName("Drudge");
        drudge->mBlueprintCategory = kActorCategory;
        ApplyObjectBlueprint(*drudge);
        drudge->ChooseSkin();
        drudge->SetTransform(place, MatrixFromDirection(direction), false);
        drudge->ReapplyState();
        drudge->ReplicateState(kNoEntity, true);
    }

    f64 mLoadingTime; // seconds of work from the click to the first frame of play, including the loader's

private:
    template <class Condition>
    static void StepUntil(Condition &&condition)
    {
        while (!condition())
        {
            // Steps of 0.2 seconds get through waiting in fewer frames than the default of 1/60. A
            // program that ends while waiting traps, so a benchmark never goes on without its
            // level.
            if (!Step(0.2f))
            {
                __builtin_trap();
            }
        }
    }

    // Being a member, it exists before the constructor's body starts the application and outlives
    // StopApplication in the destructor.
    const TestClock mClock;
};
}
