// The last attack on the fort's lamp: twelve of the dead around the player, who shoots. Measures the cost of a frame on
// the main thread, by subsystem, except for handing the picture over to the graphics driver. Then the same with friends
// and the larger number of enemies that they bring. Then the valley's worst fight, when comrades hold the quarry.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "bench.h"
#include "core/time/step_watch.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "fort_game.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/characters/players.h"
#include "game/spawners/spawn_controller.h"
#include "scenes/cutscene_registry.h"
#include "tests/program/column_places.h"
#include "tests/support/world_passes.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <vector>

namespace Kovra
{
namespace
{
/// Steps of a frame by the beginning of their names. All other steps count as drawing.
struct StepRow
{
    // Compared as a prefix, so a step whose name goes on after these letters still matches.
    const char *mBegins;
    // WatchStep leaves out a step whose subsystem is an empty string: neither its time nor its
    // name gets into the frame.
    const char *mSubsystem;
};
// The first matching row wins, and case counts. A row whose text begins with the text of another
// row has to stand before it, or it is never reached.
constexpr StepRow kSteps[] = {{"the driver", ""},
                              {"Input", "input"},
                              {"PlayerControllerTask", "the player"},
                              {"PlayerUpdateTask", "the player"},
                              {"before the tasks", "states, checkpoints"},
                              {"PauseTask", "states, checkpoints"},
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

struct StepTime
{
    // The pointer is kept, not the text, so the name must stay valid until the frames have been
    // printed.
    const char *mStep;
    f64 mSeconds;
};

/// One frame without the driver's steps.
struct FrameTimes
{
    // Counts from the start of PlayFrames with the unmeasured frames included, so the first frame
    // that is kept has number 10.
    u32 mNumber;
    // The sum of the recorded steps, not the time between the start and the end of the frame.
    f64 mSeconds = 0;
    std::vector<StepTime> mSteps;
};

// The frame being played. PlayFrames empties it, WatchStep adds to it, and PlayFrames copies it
// out once its last step is closed.
FrameTimes sFrame;
// Null between frames, so that time spent there is charged to no step.
const char *sStep = nullptr;
f64 sStepStart = 0;
}

// Never returns null: a name that no row matches gets the text for drawing, which also catches
// steps that are new or renamed.
static const char *FindSubsystem(const char *step)
{
    const auto isIt = [step](const StepRow &row)
    { return std::strncmp(step, row.mBegins, std::strlen(row.mBegins)) == 0; };
    const StepRow *row = std::find_if(std::begin(kSteps), std::end(kSteps), isIt);
    return row == std::end(kSteps) ? "drawing, the rest" : row->mSubsystem;
}

/// name: of the next step. Null ends the frame.
static void WatchStep(const char *name)
{
    // Read before anything else, so that the bookkeeping below is not charged to the step that
    // ends here.
    const f64 time = GetWorkedTime() - sStepStart;
    if (sStep && *FindSubsystem(sStep))
    {
        sFrame.mSteps.push_back({sStep, time});
        sFrame.mSeconds += time;
    }
    sStep = name;
    // The clock is read again instead of reusing the time from above, so that growing the vector
    // is not charged to the next step either.
    sStepStart = GetWorkedTime();
}

// Divides by the number of frames, not by how often a subsystem ran: 4 ms in a single one of 400
// frames appear as 0.01 ms. There must be at least one frame.
static void PrintSubsystems(const std::vector<FrameTimes> &frames)
{
    std::map<std::string, f64> times;
    for (const FrameTimes &frame : frames)
    {
        for (const StepTime &step : frame.mSteps)
        {
            times[FindSubsystem(step.mStep)] += step.mSeconds;
        }
    }
    for (const auto &[subsystem, seconds] : times)
    {
        std::printf("    %-40s %.2f ms\n", subsystem.c_str(), 1e3 * seconds / f64(frames.size()));
    }
}

/// Prints the steps that took longest, which are the likely cause.
static void PrintSlowFrame(FrameTimes &frame)
{
    std::printf("    frame %u took %.2f ms:", frame.mNumber, 1e3 * frame.mSeconds);
    // Reorders the caller's frame, slowest step first, so the order in which the steps ran is
    // lost.
    std::ranges::sort(frame.mSteps, std::greater(), &StepTime::mSeconds);
    // The frame must have at least three recorded steps.
    for (const StepTime &step : std::span(frame.mSteps).first(3))
    {
        std::printf(" %s %.2f;", step.mStep, 1e3 * step.mSeconds);
    }
    std::printf("\n");
}

// The objective must already exist, as it is used without a test. The rate goes to that one
// objective and not to the game's clock.
static void SendToHold(MessageId message, f32 rate)
{
    Objective &hold = *GetObjectives().FindClassInstance(HoldLampObjective);
    SendEntityMessage(hold, CreateEntityMessage(message, FloatPayload{rate}), HoldLampObjective);
}

/// Plays until the captain's attack, when the largest allowed number of enemies is alive. Those who still sleep in the
/// fort would count, too.
static void GoToTheLastAttack()
{
    constexpr f32 kFast = 20;
    FortGame::Step(0.1f);
    for (Actor *actor : GetActors())
    {
        if (actor->mPlayer == kNoEntity)
        {
            DestroyEntityAndNotify(*actor);
        }
    }
    // Only the id is kept, and the actor is looked up again for each use, because the game steps
    // in between.
    const EntityId player = FindLocalPlayerActor()->GetId();
    FindActor(player)->SetActorOptionByte(true);
    // The objectives are completed in this order, with half a second of play after each one before
    // the next is reported.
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
    // At a hundredth of the rate, the 60 seconds that may be played below take only about 0.6 off
    // the time left, so the hold does not end while the enemies gather.
    SendToHold(MessageId::SetObjectiveRate, 0.01f);
    // Gives up after 600 steps, so fewer than twelve may be alive afterwards. Bench_play prints
    // the real number.
    for (u32 frame = 0; frame < 600 && CountLivingEnemies() < 12; ++frame)
    {
        FortGame::Step(0.1f);
    }
}

/// Returns false if the program has ended.
static bool PlayFrames(u32 count, std::vector<FrameTimes> &outFrames)
{
    constexpr u32 kUnmeasured = 10; // the driver prepares what is drawn for the first time
    gWatchStep = WatchStep;
    for (u32 frame = 0; frame < kUnmeasured + count; ++frame)
    {
        // The button is down for two frames in 70, that is in frames 0, 1, 70, 71 and so on, which
        // makes separate clicks instead of one long press.
        FeedMouseButton(0, frame % 70 < 2);
        // Sets the number and brings the time and the steps back to empty.
        sFrame = {frame};
        // Opens the first step by hand, so that work done before the game names a step of its own
        // is counted, too.
        WatchStep("before the tasks");
        if (!FortGame::Step())
        {
            return false;
        }
        // Closes the last step. Without this its time would be missing from the copy made below.
        WatchStep(nullptr);
        if (frame >= kUnmeasured)
        {
            outFrames.push_back(sFrame);
        }
    }
    gWatchStep = nullptr;
    return true;
}

/// Puts three friends beside the player, and adds enemies up to the given number.
static void BringFriendsAndEnemies(u32 enemies)
{
    // Six places to a row, 1.2 apart, with rows 1.5 apart: place 8 is column 2 of row 1, at (-1.6,
    // -9).
    const auto beside = [](u32 i) { return At(-4 + 1.2f * f32(i % 6), -10.5f + 1.5f * f32(i / 6), 0); };
    for (u32 friends = 1; friends < 4; ++friends)
    {
        const EntityId player = kHostId + friends;
        // A friend who cannot be spawned is left out, and the benchmark goes on with fewer
        // players.
        if (SpawnPlayer(player))
        {
            Actor &character = *FindActor(FindPlayerCharacter(player));
            character.SetActorOptionByte(true);
            gLogicHooks.mPlaceObject(
                character.GetId(), beside(friends), MatrixFromDirection(GetDirection(Heading::North)));
        }
    }
    const Vector3 player = FindLocalPlayerActor()->GetPosition();
    // Starts at place 6, the second row, as friends stand in the first. With 12 alive and 30
    // wanted, 18 are added at places 6 to 23. The minimum keeps the unsigned difference from
    // wrapping when more are alive than wanted.
    for (u32 i = 6, missing = enemies - std::min(CountLivingEnemies(), enemies); i < 6 + missing; ++i)
    {
        FortGame::AddDrudge(beside(i), player - beside(i));
    }
    FortGame::Step();
    for (Actor *actor : GetActors())
    {
        // Players' characters are passed over, and so are actors without such a brain.
        if (CharacterPerceptionBrain *brain = actor->mPlayer == kNoEntity ? GetCharacterBrain(*actor) : nullptr)
        {
            brain->AcquireNearestTarget(true);
        }
    }
}

static constexpr u32 kFrames = 400;

/// Measures frames with everything visible drawn.
static bool MeasureDrawn(const char *half, const char *nearlyAll)
{
    std::vector<FrameTimes> frames;
    ShowWorldPasses(true);
    if (!PlayFrames(kFrames, frames))
    {
        return false;
    }
    PrintSubsystems(frames);
    std::ranges::sort(frames, {}, &FrameTimes::mSeconds);
    // The slowest 8 of 400 frames, in rising order, so the worst one is printed last.
    for (FrameTimes &frame : std::span(frames).last(kFrames / 50))
    {
        PrintSlowFrame(frame);
    }
    ReportBenchmark(half, frames[kFrames / 2].mSeconds, 0, 6e-3);
    // Index 396 of 400, which leaves three slower frames out of the figure.
    ReportBenchmark(nearlyAll, frames[kFrames * 99 / 100].mSeconds, 0, 10e-3);
    return true;
}

// The three measurements share one game, and each goes on from where the one before left it.
// Changing their order or length changes the fight that the later ones see.
void Bench_play()
{
    FortGame game("-subwindow -winsize=160,90"); // the size costs only the driver
    ReportBenchmark("play: from the click on", game.mLoadingTime, 0, 0.5);
    ShowWorldPasses(false); // drawn in software, a picture takes long: only the measured ones are
    GoToTheLastAttack();
    std::printf("play: %u of the dead\n", CountLivingEnemies());
    std::vector<FrameTimes> undrawn;
    if (!PlayFrames(kFrames, undrawn))
    {
        return;
    }
    std::ranges::sort(undrawn, {}, &FrameTimes::mSeconds);
    ReportBenchmark("play: half of all frames, undrawn", undrawn[kFrames / 2].mSeconds, 0, 1.4e-3);
    if (!MeasureDrawn("play: half of all frames", "play: 99 of 100"))
    {
        return;
    }

    ShowWorldPasses(false);
    BringFriendsAndEnemies(30);
    std::vector<FrameTimes> crowded;
    if (!PlayFrames(kFrames, crowded))
    {
        return;
    }
    PrintSubsystems(crowded);
    std::ranges::sort(crowded, {}, &FrameTimes::mSeconds);
    std::printf("play: %u players, %u of the dead\n", GetPlayerInfos().GetCount(), CountLivingEnemies());
    ReportBenchmark("play: half of all frames with four players, undrawn", crowded[kFrames / 2].mSeconds, 0, 2.5e-3);
}

void Bench_play_column()
{
    constexpr u32 kMost = 14;
    constexpr f32 kStep = 0.1f, kLongest = 80; // seconds
    // Set before the game is made, so that it already holds while the level loads.
    gAreCutscenesSkipped = true;
    FortGame game("-subwindow -winsize=160,90", "Column/Column_LVL02");
    ShowWorldPasses(false);
    FortGame::Step(1);
    const EntityId player = FindLocalPlayerActor()->GetId();
    FindActor(player)->SetActorOptionByte(true);
    BringLorries(ConvoyBay::Quarry, 20);
    gLogicHooks.mPlaceObject(player, OnValleyGround(57, 866), MatrixFromDirection(GetRoadHeading(866)));
    // Ends with 14 enemies alive or after about 800 steps, whichever comes first, so the
    // measurement runs even if fewer have come.
    for (f32 time = 0; time < kLongest && CountLivingEnemies() < kMost; time += kStep)
    {
        FortGame::Step(kStep);
    }
    std::printf("play: %u of the dead come for the lorries\n", CountLivingEnemies());
    // The result can be ignored, since nothing is played afterwards.
    MeasureDrawn("play: half of all frames in the valley", "play: 99 of 100 in the valley");
}
}
