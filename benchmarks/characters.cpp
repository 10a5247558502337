// People who stand about: what they cost before anything moves them.

#include "bench.h"
#include "core/console/run.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_sync.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/objects/objects.h"
#include "game/weapons/item.h"
#include "physics/physics.h"

namespace Kovra
{
static void MakeCrowd(u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        auto *actor = new Actor(kNoEntity);
        actor->SetTransform({f32(i % 8) * 2, 0, f32(i / 8) * 2}, {}, false);
        actor->ReapplyState();
        actor->ReplicateState(kNoEntity, true);
    }
}

void Bench_characters()
{
    constexpr u32 kFrames = 100;
    InitConsole();
    InitEntityClasses();
    ResetEntityIdState();
    GameSetup setup;
    setup.mHostHandler = [](const EntityMessage &) { return false; };
    setup.mClientHandler = setup.mHostHandler;
    StartNetworkGame(setup);
    InitPhysicsWorld();
    StartPhysicalObjects();
    StartCharacters();
    MakeCrowd(64);
    const f64 time = MeasureSeconds(10,
                                    []
                                    {
                                        for (u32 i = 0; i < kFrames; ++i)
                                        {
                                            gFrameTimer.mScaledFrameTime = gFrameTimer.mFrameTime = 1.0f / 60;
                                            UpdateEntities();
                                            UpdateCharacters();
                                            UpdateEntitySync(i % 6 == 0);
                                        }
                                    });
    ReportBenchmark("characters: frame of 64 idle ones, without animation", time / kFrames, 0, 0.3e-3);
    TearDownWorld();
    ResetMessageRouting();
    ShutdownEntityClassTables();
    ShutdownPhysicsWorld();
    ShutdownConsole();
}
}
