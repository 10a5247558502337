// Sixty-four of the dead hunt the player through the fort. The program runs as it does for players, but without a
// window. The cost of their minds is measured with an extra update in each frame.

#include "ai/characters/character_controller.h"
#include "ai/control/ai_controller.h"
#include "ai/control/ai_system.h"
#include "ai/control/tick_scheduler.h"
#include "ai/navigation/navigation.h"
#include "ai/perception/character_brain.h"
#include "bench.h"
#include "data/fort/fort_plan.h"
#include "entity/core/class_instance_table.h"
#include "fort_game.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "tests/support/world_passes.h"

#include <algorithm>

namespace Kovra
{
// Lets the hunt run for 600 frames and times the minds in an additional update after each game
// step. Needs a running FortGame, because it works through the static Step and the local player's
// actor.
static void Hunt()
{
    constexpr u32 kHunters = 64, kFrames = 600;
    Actor &prey = *FindActor(FindLocalPlayerActor()->GetId());
    // The prey has to last for all frames, or the hunters would lose their target midway.
    prey.mDowned.mIsInvulnerable = true;
    for (u32 i = 0; i < kHunters; ++i)
    {
        // Eight columns, 2 apart, and eight rows, 1.5 apart: hunter 0 gets (-7, -11) and hunter 63
        // gets (7, -0.5). Each one faces the prey.
        const Vector3 place = At(-7 + 2 * f32(i % 8), -11 + 1.5f * f32(i / 8), 0);
        FortGame::AddDrudge(place, prey.GetPosition() - place);
    }
    FortGame::Step();
    for (Actor *actor : GetActors())
    {
        // Actors that belong to a player are skipped, and so are those without a brain.
        if (CharacterPerceptionBrain *brain = actor->mPlayer == kNoEntity ? GetCharacterBrain(*actor) : nullptr)
        {
            brain->AcquireNearestTarget(true);
        }
    }
    f64 sum = 0, longest = 0, ways = 0, thoughts = 0, senses = 0, nearby = 0;
    // Adds the time to a total and also returns it, so that one call can feed both the sum and the
    // maximum.
    const auto measure = [](f64 &total, auto &&work)
    {
        const f64 start = GetWorkedTime();
        work();
        const f64 time = GetWorkedTime() - start;
        total += time;
        return time;
    };
    for (u32 frame = 0; frame < kFrames && FortGame::Step(); ++frame)
    {
        // Even frames time the update as a whole, odd frames time four updates one by one. Each
        // kind therefore gets 300 of the 600 frames, and the sums are divided by kHalf.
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
    FortGame game("-subwindow -winsize=320,240");
    ShowWorldPasses(false); // it would take minutes
    Hunt();
}
}
