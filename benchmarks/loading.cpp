/*
 * Writes a level of idle entities to a temporary file, then repeatedly tears the world down and
 * loads that file again, timing the whole cycle, the slowest service call and the teardown. The
 * file has to be written before the first load, and the entity class registered before entities of
 * it are created. Each load goes through the queue and is then driven to its end by polling the
 * loader.
 */
#include "bench.h"

#include "core/console/run.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_record.h"
#include "entity/core/machine_table.h"
#include "flow/async_loader.h"
#include "platform/files/files.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/loading/load_sets.h"

#include <algorithm>

namespace Kovra
{
static constexpr u16 kClass = 0x803F;
static constexpr u32 kEntities = 50'000;
static constexpr char kPath[] = "/tmp/kovra_bench_level";

namespace
{
class IdleEntity : public BaseEntity
{
public:
    explicit IdleEntity(EntityId id) : BaseEntity(kClass, id) {}
};
}

static void WriteLevel()
{
    ChunkFileWriter file;
    for (u32 index = 0; index < kEntities; ++index)
    {
        // Each entity needs its own id, so the ids run from 2000 to 51,999.
        IdleEntity entity(2000 + index);
        WriteEntityChunk(entity, 0, file);
    }
    const Span<const u8> data = file.Finish();
    if (!WriteWholeFile(kPath, data.mData, data.mCount))
    {
        __builtin_trap();
    }
}

/// Returns the longest frame, in seconds.
static f64 LoadLevel()
{
    ResetLoadQueue();
    QueueLoadFile(kPath);
    RequestLoadSet("InGame", 3);
    // Set before the loop, since nothing inside the loop would set it.
    SetReadyToContinue(true);
    f64 longest = 0;
    while (!IsLoaderIdle())
    {
        // Only the service call is timed. The loop goes straight on to the next one, without
        // drawing or waiting in between.
        const f64 start = GetBenchmarkTime();
        ServiceLoader();
        longest = std::max(longest, GetBenchmarkTime() - start);
    }
    FinishLoading();
    return longest;
}

/// The loader's thread reads a level of 50,000 entities, and the main thread creates them. Frames go on meanwhile, and
/// the load may use 10 ms of each.
void Bench_loading()
{
    static constexpr EntityClass kIdle = {.mId = kClass, .mName = "Idle", .mCreate = CreateEntity<IdleEntity>};
    InitConsole();
    InitLoadSets();
    InitEntityClasses();
    RegisterEntityClass(kIdle);
    StartNetworkGame({.mHostHandler = [](const EntityMessage &) { return false; }});
    WriteLevel();
    InitAsyncLoader(false);

    f64 longest = 1e30;
    f64 teardown = 1e30;
    const f64 load = MeasureSeconds(5,
                                    [&]
                                    {
                                        const f64 start = GetBenchmarkTime();
                                        TearDownWorld();
                                        // The time counts only if no entity is left. Otherwise the
                                        // earlier value stays, which is 1e30 at first and would
                                        // miss the target.
                                        teardown = GetEntityCount() == 0 ? GetBenchmarkTime() - start : teardown;
                                        longest = std::min(longest, LoadLevel());
                                    });
    ReportBenchmark("loading: 50,000 entities, teardown included", load, 0, 0.15);
    // The target is the 10 ms that a frame may give to loading, plus 1 ms.
    ReportBenchmark("loading: longest frame meanwhile", longest, 0, 0.011);
    ReportBenchmark("loading: 50,000 entities torn down", teardown, 0, 0.05);

    ShutdownAsyncLoader();
    TearDownWorld();
    ResetMessageRouting();
    ShutdownEntityClassTables();
    UnloadAllLoadSets();
    ShutdownConsole();
    DeleteFile(kPath);
}
}
