#include "ai/control/ai_system.h"

#include "ai/behaviour/tree_registry.h"
#include "ai/characters/character_controller.h"
#include "ai/control/ai_controller.h"
#include "ai/control/tick_scheduler.h"
#include "ai/navigation/navigation.h"
#include "ai/perception/stimuli.h"
#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "game/characters/actor_attributes.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static constexpr f32 kLongestAlert = 60; // seconds

AlertTimer gAlertTimer;
AiHooks gAiHooks;
static RandomState sRandom; // own generator: the timing of nearby searches must not affect other random numbers

void StartAi()
{
    gAlertTimer = {};
    RegisterThreatSwitch();
    StartCharacterMinds();
}

void ShutdownAi()
{
    gAiHooks = {};
    ClearBehaviourTrees();
}

void ResetAiForLevel()
{
    ClearStimuli();
    sRandom = {};
    for (TickScheduler *scheduler : {&gControllerScheduler, &gBrainScheduler, &gNearbyScheduler})
    {
        scheduler->ResetTickScheduler();
    }
    constexpr NameHash kAlertSettings = 0x24F8D187, kThreshold = 0xCC1DA177;
    gAlertTimer.mThreshold =
        GetBlueprintFloat(FindBlueprint(kAiCategory, kAlertSettings), kThreshold, gAlertTimer.mThreshold);
}

/// Controllers may be created or deleted during the calls. HasThought keeps each from thinking twice.
static void ThinkAll(f32 step)
{
    const DynamicArray<AiController *> &controllers = GetAiControllers();
    for (u32 i = 0; i < controllers.GetCount();)
    {
        AiController *controller = controllers[i];
        if (controller->HasFlag(AiController::Active) && !controller->HasFlag(AiController::HasThought))
        {
            controller->Think(step);
        }
        i += i < controllers.GetCount() && controllers[i] == controller;
    }
}

static void UpdateAlertTimer()
{
    AlertTimer &timer = gAlertTimer;
    if (timer.mThreshold > timer.mTime)
    {
        timer.mTime += gFrameTimer.mScaledFrameTime;
    }
    timer.mTime = timer.mTime < kLongestAlert ? timer.mTime : kLongestAlert;
}

static void Call(void (*hook)())
{
    if (hook)
    {
        hook();
    }
}

void UpdateAiSystem()
{
    ForgetRemovedTrees();
    UpdateNavigation();
    ThinkAll(gFrameTimer.mScaledFrameTime);
    gControllerScheduler.UpdateTickScheduler();
    gBrainScheduler.UpdateTickScheduler();
    for (u32 i = 0; i < GetAiControllers().GetCount(); ++i)
    {
        AiController &controller = *GetAiControllers()[i];
        if (controller.HasFlag(AiController::HasThought))
        {
            controller.AfterThink();
        }
    }
    Call(gAiHooks.mUpdateStimuli);
    {
        const RandomScope scope(sRandom);
        gNearbyScheduler.UpdateTickScheduler();
    }
    UpdateAlertTimer();
}
}
