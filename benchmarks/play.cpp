// The last attack on the fort's lamp: twelve of the dead around the player, who shoots. What a frame of it costs the
// main thread, by subsystem. Only handing the picture over to the graphics driver doesn't count.

#include "bench.h"
#include "core/time/step_watch.h"
#include "data/level/fort_plan.h"
#include "data/level/objectives.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "fort_game.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/spawners/spawn_controller.h"
#include "tests/support/world_passes.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <map>
#include <string>
#include <vector>

namespace Kovra
{
namespace
{
/// Steps of a frame by what their names begin with. All others are drawing.
struct StepRow
{
    const char *mBegins;
    const char *mSubsystem;
};
constexpr StepRow kSteps[] = {{"the driver", ""},
                              {"Input", "input"},
                              {"PlayerControllerTask", "the player"},
                              {"PlayerUpdateTask", "the player"},
                              {"EntityUpdateTask", "entities"},
                              {"MoveManagerTask", "moves"},
                              {"WorldObjectTask", "things"},
                              {"AiSystemTask", "minds"},
                              {"PhysicsStepTask", "physics"},
                              {"RagdollTask", "physics"},
                              {"AudioTask", "sound"},
                              {"AnimationPlayerTask", "animation"},
                              {"what the player is shown", "HUD"},
                              {"GuiUpdateTask", "HUD"},
                              {"GUI and menus", "HUD"},
                              {"ParticleTask", "effects"},
                              {"EffectQueueTask", "effects"},
                              {"particles", "effects"},
                              {"shadow", "shadows"}};

std::map<std::string, f64> sTimes; // seconds, by subsystem
const char *sSubsystem = "";
f64 sStepStart = 0;
f64 sFrame = 0; // without the driver
}

static void WatchStep(const char *name)
{
    const f64 now = GetWorkedTime();
    const f64 time = now - sStepStart;
    sStepStart = now;
    if (*sSubsystem)
    {
        sTimes[sSubsystem] += time;
        sFrame += time;
    }
    const auto isIt = [name](const StepRow &row)
    { return std::strncmp(name, row.mBegins, std::strlen(row.mBegins)) == 0; };
    const StepRow *row = std::find_if(std::begin(kSteps), std::end(kSteps), isIt);
    sSubsystem = row == std::end(kSteps) ? "drawing, the rest" : row->mSubsystem;
}

static void SendToHold(MessageId message, f32 rate)
{
    Objective &hold = *GetObjectives().FindClassInstance(HoldLampObjective);
    SendEntityMessage(hold, CreateEntityMessage(message, FloatPayload{rate}), HoldLampObjective);
}

/// As far as the captain's attack, when all that may be alive are.
static void GoToTheLastAttack()
{
    constexpr f32 kFast = 20;
    const EntityId player = FindLocalPlayerActor()->GetId();
    FindActor(player)->SetActorOptionByte(true);
    for (const u32 objective : {GetInObjective, ClearYardObjective, FindOilObjective, CarryOilObjective})
    {
        SendEntityMessage(*FindActor(player), CreateEntityMessage(MessageId::CompleteObjective), objective);
        FortGame::Step(0.5f);
    }
    gLogicHooks.mPlaceObject(player, At(-2, -9, 0), MatrixFromDirection(GetDirection(Heading::North)));
    FortGame::Step(0.5f);
    const Objective &hold = *GetObjectives().FindClassInstance(HoldLampObjective);
    SendToHold(MessageId::SetObjectiveRate, kFast);
    while (hold.GetTimeLeft() > 60)
    {
        FortGame::Step(0.1f);
    }
    SendToHold(MessageId::SetObjectiveRate, 0.01f);
    for (u32 frame = 0; frame < 600 && CountLivingEnemies() < 12; ++frame)
    {
        FortGame::Step(0.1f);
    }
}

void Bench_play()
{
    constexpr u32 kFrames = 200;
    FortGame game("-subwindow -winsize=640,360");
    ShowWorldPasses(false); // drawn in software, a picture of the fort takes long: only those that are measured are
    GoToTheLastAttack();
    ShowWorldPasses(true);
    std::printf("play: %u of the dead\n", CountLivingEnemies());
    std::vector<f64> frames;
    gWatchStep = WatchStep;
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        FeedMouseButton(0, frame % 70 < 2);
        sFrame = 0;
        sStepStart = GetWorkedTime();
        if (!FortGame::Step())
        {
            return;
        }
        frames.push_back(sFrame);
    }
    gWatchStep = nullptr;
    std::ranges::sort(frames);
    for (const auto &[subsystem, time] : sTimes)
    {
        std::printf("    %-40s %.2f ms\n", subsystem.c_str(), 1e3 * time / kFrames);
    }
    ReportBenchmark("play: half of all frames", frames[kFrames / 2], 0, 6e-3);
    ReportBenchmark("play: 99 of 100", frames[kFrames * 99 / 100], 0, 10e-3);
}
}
