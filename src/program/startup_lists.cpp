#include "program/startup_lists.h"

#include "core/console/print.h"
#include "core/threads/task_system.h"
#include "core/time/frame_timer.h"

namespace Kovra
{
namespace
{
struct Step
{
    const char *mName;
    void (*mRun)(); // null: not built yet
};

constexpr Step kCoreSteps[] = {
    {"load sets", nullptr},
    {"console", nullptr},
    {"task system", InitTaskSystem},
    {"timers", StartTimers},
    {"file handles", nullptr},
    {"platform services: random seed, online service, window callbacks", nullptr},
    {"quit hook", nullptr},
    {"renderer: options, device, screen resources", nullptr},
    {"main view", nullptr},
    {"blueprints", nullptr},
    {"input devices", nullptr},
    {"texture tables and streaming", nullptr},
    {"render constant buffers", nullptr},
    {"materials", nullptr},
    {"visibility", nullptr},
    {"deferred lighting: depth copy, variables, light jobs", nullptr},
    {"ambient occlusion resources", nullptr},
    {"ambient occlusion variables", nullptr},
    {"content store commands", nullptr},
    {"full-screen video command", nullptr},
    {"engine entity classes", nullptr},
};

constexpr Step kLoaderSteps[] = {
    {"reader of extra chunks", nullptr},
    {"message id of game traffic", nullptr},
    {"text language", nullptr},
    {"GUI sounds wait for the common load set", nullptr},
    {"model objects in the object types", nullptr},
    {"loader thread", nullptr},
    {"particle flush waits for its data", nullptr},
    {"rating notice variable", nullptr},
};

constexpr Step kSubsystemSteps[] = {
    {"online status and voice commands", nullptr},
    {"stored resolution", nullptr},
    {"network statistics and objective commands", nullptr},
    {"fly camera", nullptr},
    {"GUI", nullptr},
    {"resource tables", nullptr},
    {"resource words", nullptr},
    {"object bounds tree and renderer shaders", nullptr},
    {"behaviour trees", nullptr},
    {"audio", nullptr},
    {"navigation", nullptr},
    {"AI", nullptr},
    {"particle effects and decals", nullptr},
    {"world entry table", nullptr},
    {"containers", nullptr},
    {"network pools", nullptr},
    {"connection defaults", nullptr},
    {"entity message kinds", nullptr},
    {"screen copy", nullptr},
    {"screen passes", nullptr},
    {"morphological anti-aliasing", nullptr},
    {"point registry", nullptr},
    {"physics world", nullptr},
    {"actor configuration", nullptr},
    {"shadow maps", nullptr},
    {"pointer cursor", nullptr},
    {"screen fade", nullptr},
    {"network link commands", nullptr},
    {"session, lobby, chat and matchmaking commands", nullptr},
    {"leaderboard commands", nullptr},
    {"online callbacks", nullptr},
    {"camera shakes", nullptr},
    {"render passes and update tasks", nullptr},
    {"network table", nullptr},
    {"world geometry", nullptr},
};

constexpr Step kShutdownSteps[] = {
    {"world geometry", nullptr},
    {"texture streaming thread", nullptr},
    {"front-end menus", nullptr},
    {"camera shakes", nullptr},
    {"lobby, leaderboards, network link", nullptr},
    {"pointer cursors", nullptr},
    {"ambient occlusion", nullptr},
    {"dynamic lights", nullptr},
    {"screen passes, under the render lock", nullptr},
    {"shadow maps", nullptr},
    {"GUI", nullptr},
    {"2D drawing", nullptr},
    {"text tables", nullptr},
    {"cutscenes", nullptr},
    {"weapons and items", nullptr},
    {"world entry table", nullptr},
    {"world and entities", nullptr},
    {"entity class tables", nullptr},
    {"network pools", nullptr},
    {"world objects", nullptr},
    {"delayed responses", nullptr},
    {"actor configuration", nullptr},
    {"game modules", nullptr},
    {"content packs and shut-down callbacks", nullptr},
    {"animation controllers", nullptr},
    {"AI", nullptr},
    {"behaviour trees", nullptr},
    {"blueprints", nullptr},
    {"navigation", nullptr},
    {"engine entity classes", nullptr},
    {"resource words", nullptr},
    {"object bounds tree and screen passes", nullptr},
    {"audio", nullptr},
    {"resource tables", nullptr},
    {"texture tiles", nullptr},
    {"console", nullptr},
    {"materials", nullptr},
    {"texture names", nullptr},
    {"input devices", nullptr},
    {"model sets", nullptr},
    {"render constant buffers", nullptr},
    {"file handles", nullptr},
    {"input action maps", nullptr},
    {"network record reader", nullptr},
    {"world geometry instances", nullptr},
    {"ground cover", nullptr},
    {"menu actions", nullptr},
    {"renderer objects", nullptr},
    {"screen pass objects", nullptr},
    {"point registry", nullptr},
    {"visibility", nullptr},
    {"screen pass records", nullptr},
    {"online service", nullptr},
    {"physics world", nullptr},
    {"task workers", ShutdownTaskSystem},
    {"IK chain sets", nullptr},
    {"load sets", nullptr},
    {"statistics and achievements", nullptr},
};

template <u32 N>
void RunSteps(const Step (&steps)[N])
{
    for (const Step &step : steps)
    {
        if (step.mRun)
        {
            step.mRun();
        }
    }
}

template <u32 N>
void ListUnbuilt(const char16_t *title, const Step (&steps)[N])
{
    for (u32 index = 0; index < N; ++index)
    {
        if (!steps[index].mRun)
        {
            ConsolePrint(u"%s %d: %s is not built yet", title, index + 1, steps[index].mName);
        }
    }
}
}

void RunCoreInitialisers() { RunSteps(kCoreSteps); }
void RunLoaderInitialisers() { RunSteps(kLoaderSteps); }
void RunSubsystemInitialisers() { RunSteps(kSubsystemSteps); }
void ShutdownSubsystems() { RunSteps(kShutdownSteps); }

bool ListUnbuiltSteps(bool showHelp)
{
    if (showHelp)
    {
        return ConsolePrint(u"Lists the start-up and shut-down steps that are not built yet");
    }
    ListUnbuilt(u"Core", kCoreSteps);
    ListUnbuilt(u"Loader", kLoaderSteps);
    ListUnbuilt(u"Subsystems", kSubsystemSteps);
    ListUnbuilt(u"Shut-down", kShutdownSteps);
    return true;
}
}
