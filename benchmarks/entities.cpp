/*
 * Times the entity system under load with entities that do no work of their own: posting messages
 * to them, running idle frames, creating and tearing down large numbers, and marking them all for
 * destruction at once. Bench_entities starts a local game first and resets the id state before
 * each measurement, because the message test computes the addresses it posts to. MakeEntities
 * fills the world and keeps no pointers, so later steps reach the entities through their ids,
 * WalkEntities or TearDownWorld.
 */
#include "bench.h"

#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_sync.h"
#include "entity/messages/message_router.h"
#include "local_game.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// Takes part in everything and does nothing.
class IdleEntity : public BaseEntity
{
public:
    // The first argument runs from 1 to 90 and then starts again: index 89 gives 90, index 90
    // gives 1.
    explicit IdleEntity(u32 index) : BaseEntity(static_cast<u16>(1 + index % 90), kNoEntity) {}

    bool MirrorsStateToClient() const override { return false; }
    bool HandleMessage(const EntityMessage &message) override
    {
        // Reading the payload makes each delivery touch the message's data, so that cost is part
        // of the measured time.
        mSum += message.GetPayload<WordPayload>()->mValue;
        return true;
    }

    u32 mSum = 0;
};
}

static void MakeEntities(u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        (new IdleEntity(i))->ReapplyState();
    }
}

static void MeasureMessages()
{
    constexpr u32 kMessages = 1'000'000;
    MakeEntities(10'000);
    // The addresses below are computed, not asked of the entities, so the 10,000 made above must
    // have consecutive ids from this one on.
    const EntityId first = 10'000'000;
    const f64 time = MeasureSeconds(5,
                                    [&]
                                    {
                                        for (u32 i = 0; i < kMessages; ++i)
                                        {
                                            EntityMessage *message =
                                                CreateEntityMessage(MessageId::TriggerInput, WordPayload{i});
                                            // Multiplication and remainder come before the sum, so
                                            // i = 1 addresses first + 7919 and i = 2 first + 5838.
                                            // The product wraps round from i = 542,363 on, but the
                                            // remainder still stays below 10,000.
                                            message->mAddress = first + i * 7919 % 10'000;
                                            PostEntityMessage(message);
                                        }
                                    });
    ReportBenchmark("entities: post and deliver a message", time / kMessages, 0, 150e-9);
    TearDownWorld();
}

static void MeasureIdleFrames()
{
    constexpr u32 kFrames = 100;
    MakeEntities(10'000);
    const f64 time = MeasureSeconds(10,
                                    []
                                    {
                                        for (u32 i = 0; i < kFrames; ++i)
                                        {
                                            UpdateEntities();
                                            // The argument is true for i = 0, 6, 12 and so on up
                                            // to 96, which is 17 of the 100 frames.
                                            UpdateEntitySync(i % 6 == 0);
                                        }
                                    });
    ReportBenchmark("entities: frame of 10,000 idle ones", time / kFrames, 0, 0.2e-3);
    TearDownWorld();
}

static void MeasureLife()
{
    f64 makeTime = 1e30;
    f64 tearDownTime = 1e30;
    for (u32 run = 0; run < 5; ++run)
    {
        ResetEntityIdState();
        // Making and tearing down alternate, and each run needs the world that the other leaves.
        // That is why each is measured with a count of 1 and the loop keeps the best time itself.
        makeTime = std::min(makeTime, MeasureSeconds(1, [] { MakeEntities(50'000); }));
        tearDownTime = std::min(tearDownTime, MeasureSeconds(1, TearDownWorld));
    }
    ReportBenchmark("entities: make 50,000", makeTime, 0, 0.2);
    ReportBenchmark("entities: take 50,000 down", tearDownTime, 0, 0.2);

    // All of them marked in one frame, the oldest first.
    MakeEntities(50'000);
    // Measured once, since the marking uses up the entities made just before.
    const f64 time = MeasureSeconds(1,
                                    []
                                    {
                                        for (BaseEntity *entity : WalkEntities())
                                        {
                                            entity->MarkForDestroy();
                                        }
                                        UpdateEntities();
                                    });
    ReportBenchmark("entities: mark 50,000 in a frame", time, 0, 0.2);
}

void Bench_entities()
{
    StartLocalGame();
    ResetEntityIdState();
    MeasureMessages();
    ResetEntityIdState();
    MeasureIdleFrames();
    MeasureLife();
    ResetMessageRouting();
}
}
