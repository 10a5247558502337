// Sixty-four of the dead who hunt the player through the fort. The program runs as it does for players, without a
// window; what its minds take is measured with an update more in each frame.

#include "bench.h"
#include "ai/characters/character_controller.h"
#include "ai/control/ai_controller.h"
#include "ai/control/ai_system.h"
#include "ai/control/tick_scheduler.h"
#include "ai/navigation/navigation.h"
#include "ai/perception/character_brain.h"
#include "core/console/run.h"
#include "core/maths/random.h"
#include "data/level/fort_plan.h"
#include "entity/core/class_instance_table.h"
#include "frontend/frontend.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "platform/window/scripted_input.h"
#include "program/application.h"
#include "resources/data_names.h"
#include "tests/support/test_clock.h"
#include "world/flow/app_state.h"
#include "world/flow/async_loader.h"
#include "world/flow/level_states.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

namespace Kovra
{
static bool Step(f32 seconds = 1.0f / 60)
{
    TestClock::Advance(seconds);
    return StepApplication();
}

template <class Condition>
static void StepUntil(Condition &&condition)
{
    while (!condition())
    {
        if (!Step(0.2f))
        {
            __builtin_trap();
        }
    }
}

static void AddHunter(const Vector3 &place, const Vector3 &prey)
{
    auto *hunter = new Actor(kNoEntity);
    hunter->mBlueprintName = HashName("Drudge");
    hunter->mBlueprintCategory = kActorCategory;
    ApplyObjectBlueprint(*hunter);
    hunter->ChooseSkin();
    hunter->SetTransform(place, MatrixFromDirection(prey - place), false);
    hunter->ReapplyState();
    hunter->ReplicateState(kNoEntity, true);
}

static void Hunt()
{
    constexpr u32 kHunters = 64, kFrames = 600;
    Actor &prey = *FindActor(FindLocalPlayerActor()->GetId());
    prey.mDowned.mIsInvulnerable = true;
    for (u32 i = 0; i < kHunters; ++i)
    {
        AddHunter(At(-7 + 2 * f32(i % 8), -11 + 1.5f * f32(i / 8), 0), prey.GetPosition());
    }
    Step();
    for (Actor *actor : GetActors())
    {
        if (CharacterPerceptionBrain *brain = actor->mPlayer == kNoEntity ? GetCharacterBrain(*actor) : nullptr)
        {
            brain->AcquireNearestTarget(true);
        }
    }
    f64 sum = 0, longest = 0, ways = 0, thoughts = 0, senses = 0, nearby = 0;
    const auto measure = [](f64 &total, auto &&work)
    {
        const f64 start = GetBenchmarkTime();
        work();
        const f64 time = GetBenchmarkTime() - start;
        total += time;
        return time;
    };
    for (u32 frame = 0; frame < kFrames && Step(); ++frame)
    {
        if (frame % 2 == 0)
        {
            longest = std::max(longest, measure(sum, UpdateAiSystem));
            continue;
        }
        measure(ways, UpdateNavigation);
        measure(thoughts, [] { gControllerScheduler.UpdateTickScheduler(); });
        measure(senses, [] { gBrainScheduler.UpdateTickScheduler(); });
        measure(nearby, [] { gNearbyScheduler.UpdateTickScheduler(); });
    }
    constexpr f64 kHalf = kFrames / 2;
    ReportBenchmark("minds: 64 hunters, a frame", sum / kHalf, 0, 3e-3);
    ReportBenchmark("minds: the longest", longest, 0, 5e-3);
    ReportBenchmark("minds: ways", ways / kHalf, 0, 1.0 / 1200);
    ReportBenchmark("minds: trees", thoughts / kHalf, 0, 1.5e-3);
    ReportBenchmark("minds: senses", senses / kHalf, 0, 1.5e-3);
    ReportBenchmark("minds: who is near", nearby / kHalf, 0, 0.25e-3);
}

void Bench_minds()
{
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe");
    const std::string data = program.parent_path().parent_path() / "game";
    const TestClock clock;
    setenv("SDL_AUDIODRIVER", "dummy", 0);
    SimulateWindow(true);
    if (!StartApplication("-subwindow -winsize=320,240", data.c_str()))
    {
        __builtin_trap();
    }
    InitAsyncLoader(true);
    SeedRandom(1);
    StepUntil([] { return GetFeSubState() == FeTitle || GetFeSubState() == FeMainMenu; });
    RunConsoleLine(u"Core.StartGame Fort/Fort");
    StepUntil([] { return GetLevelState() == LevelState::Play; });
    Hunt();
    StopApplication();
}
}
