// Loose things of a level: each a compound of health, a model with a free body that lies still, and a lamp.

#include "bench.h"
#include "scenes.h"

#include "core/console/run.h"
#include "core/text/name_hash.h"
#include "core/threads/task_system.h"
#include "core/time/frame_timer.h"
#include "entity/core/base_entity.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/containers/containers.h"
#include "game/objects/objects.h"
#include "hilly_ground.h"
#include "local_game.h"
#include "physics/collision/collision_shape.h"
#include "physics/collision/ray_cast.h"
#include "physics/physics.h"
#include "render/core/view.h"
#include "render/models/model_instance.h"
#include "render/models/models.h"
#include "render/world/visibility.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "world/container_record.h"
#include "world/object_templates.h"
#include "world/world_objects.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace Kovra
{
static constexpr u32 kObjects = 10'000;
// Ids of the templates. The crate is the compound, and it names the other two as its members.
static constexpr u32 kCrate = 1, kModel = 2, kHealth = 3;

/// A cube of half a metre.
static void WriteCube(Stream &file)
{
    std::vector<MeshVertex> vertices;
    for (u32 i = 0; i < kBoxCorners; ++i)
    {
        vertices.push_back({.mPosition = GetBoxCorner({0.25f, 0.25f, 0.25f}, i), .mNormal = kWorldUp});
    }
    // Four triangles: two over corners 0 to 3 and two over corners 4 to 7. The group and the span
    // below repeat the count of 12, so they have to change with this list.
    const u16 indices[] = {0, 1, 3, 0, 3, 2, 4, 6, 7, 4, 7, 5};
    const MeshGroup group = {.mIndexCount = 12};
    const ModelBone root;
    (void)WriteModel(
        file,
        {.mName = "cube", .mBones = {&root, 1}, .mMesh = {{vertices.data(), kBoxCorners}, {indices, 12}, {&group, 1}}});
}

static void LoadTemplates()
{
    ChunkFileWriter file;
    WriteCube(file);
    ModelTemplate model;
    model.mId = kModel;
    // Has to be the hash of the name that WriteCube gives its model.
    model.mModel = HashName("cube");
    model.mFlags = ModelTemplate::FreeBody;
    WriteObjectTemplate(model, file);
    ValueTemplate health;
    health.mId = kHealth;
    WriteObjectTemplate(health, file);
    CompoundTemplate crate;
    crate.mId = kCrate;
    // The members are written before the compound that refers to them by id.
    crate.mMembers.GrowAndAppend(kHealth);
    crate.mMembers.GrowAndAppend(kModel);
    WriteObjectTemplate(crate, file);
    MemoryStream stream(file.Finish());
    (void)ReadChunks(stream, "objects");
}

/// A hundred metres in each direction, at height 0.
static bool LoadFloor()
{
    std::vector<StaticTriangleSource> triangles;
    for (u32 cell = 0; cell < 22 * 22; ++cell)
    {
        // 22 squares of 5 metres run from -5 to 105, which leaves a margin around objects that
        // stand at 0 to 99. Cell 23, for example, starts at x = 0, z = 0.
        const f32 x = f32(cell % 22) * 5 - 5, z = f32(cell / 22) * 5 - 5;
        AddQuad(triangles, {{x, 0, z}, {x + 5, 0, z}, {x + 5, 0, z + 5}, {x, 0, z + 5}});
    }
    StaticWorld world;
    return BuildStaticWorld(world, triangles) && LoadGround(world);
}

static void PlaceObject(ContainerRecord &record, u32 index)
{
    record.mTop = CreateWorldObject(kCrate, record, nullptr);
    record.mTop->SetIdList({1, {kStateOn}});
    AttachContext context;
    record.mTop->Attach(nullptr, context);
    // A grid with 100 to a row, a metre apart: index 250 stands at x = 50, z = 2. The cube reaches
    // 0.25 below its centre, so at -0.25 it just touches the floor.
    record.mTop->SetTransform({f32(index % 100), -0.25f, f32(index / 100)}, {});
}

// Puts an entity on the same grid as PlaceObject does. Callers get the id and not a pointer, and
// look the entity up when they need it.
static EntityId PlaceContainer(u32 index)
{
    auto *container = new ContainerEntity(kNoEntity);
    container->SetContent(kCrate, {1, {kStateOn}});
    container->SetPlace({f32(index % 100), -0.25f, f32(index / 100)}, {});
    container->ReapplyState();
    container->ReplicateState(kNoEntity, true);
    return container->GetId();
}

// One frame of the game without the physics step, which callers do first where they want it. The
// sync gets true in every sixth frame, ten times a second at 60 frames.
static void UpdateContainers()
{
    ++gFrameTimer.mFrameCounter;
    UpdateEntities();
    UpdateWorldObjects();
    WakeMovedObjects();
    UpdateObjectPlaces();
    UpdateEntitySync(gFrameTimer.mFrameCounter % 6 == 0);
}

static DynamicArray<EntityId> PlaceContainers(u32 count)
{
    DynamicArray<EntityId> containers;
    for (u32 i = 0; i < count; ++i)
    {
        containers.GrowAndAppend(PlaceContainer(i));
    }
    // Steps until no body is awake, so that later measurements find things at rest. It takes at
    // least 10 frames, even if nothing is awake at first, and at most 240, which is four seconds.
    for (u32 frame = 0; frame < 240 && (frame < 10 || !GetAwakeBodies().IsEmpty()); ++frame)
    {
        StepPhysicsWorld(1.0f / 60);
        UpdateContainers();
    }
    return containers;
}

static void CastOneRay()
{
    RayHit hit;
    // Goes from 3 above the floor to 2 below it. At x = 50.5 it passes between the crates at 50
    // and 51, which reach only 0.25 to each side.
    KeepResult(CastRay({.mStart = {50.5f, -3, 50}, .mDirection = kWorldDown, .mLength = 5}, hit));
}

/// In each frame one object is created and another removed, a player looks for things in view, and a shot is fired.
static void MeasureComingAndGoing()
{
    constexpr u32 kThings = 8000, kFrames = 600;
    DynamicArray<EntityId> containers = PlaceContainers(kThings);
    std::vector<f64> frames;
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        const f64 start = GetWorkedTime();
        // 373 and 8000 have no common factor, so the 600 frames pick 600 different things, far
        // apart: 0, 373, 746 and so on, with frame 22 at 206.
        const u32 changed = frame * 373 % kThings;
        FindEntity(containers[changed])->MarkForDestroy();
        // The new one takes over the slot and the place of the old, so the array goes on listing
        // the things that remain.
        containers[changed] = PlaceContainer(changed);
        StepPhysicsWorld(1.0f / 60);
        UpdateContainers();
        VisibilityPass();
        CastOneRay();
        frames.push_back(GetWorkedTime() - start);
    }
    // Once sorted, the middle entry is the median, which a few slow frames hardly move, and the
    // last is the longest frame.
    std::ranges::sort(frames);
    ReportBenchmark("one of 8,000 things comes, one goes", frames[kFrames / 2], 0, 3e-3);
    ReportBenchmark("the same, the longest frame", frames.back(), 0, 10e-3);
}

/// The same objects as entities. Nobody looks at them, but they are shot at.
static void MeasureContainers()
{
    InitEntityClasses();
    ResetEntityIdState();
    StartLocalGame();
    StartPhysicalObjects();
    StartContainers();
    // The ids aren't needed here: the containers stay in the world until TearDownWorld.
    PlaceContainers(kObjects);
    ReportBenchmark("containers: update of 10,000 idle ones", MeasureSeconds(100, UpdateContainers), 0, 0.2e-3);
    SetUpMainView();
    // The grid covers z from 0 to 99. From z = -20, looking towards negative z, all of it lies
    // behind the camera.
    SetViewPosition({50, -2, -20});
    SetViewOrientation(MatrixFromDirection({0, 0, -1})); // away from them
    const auto see = []
    {
        ++gFrameTimer.mFrameCounter;
        VisibilityPass();
    };
    ReportBenchmark("containers: 10,000 behind the camera", MeasureSeconds(100, see), 0, 0.5e-3);
    const auto shoot = []
    {
        // Each sample has to be the first ray of its frame, so the counter moves on before it.
        ++gFrameTimer.mFrameCounter;
        CastOneRay();
    };
    ReportBenchmark("containers: a frame's first ray among 10,000", MeasureSeconds(100, shoot), 0, 0.5e-3);
    // The 10,000 have to go before MeasureComingAndGoing sets out its own 8,000 on the same grid.
    TearDownWorld();
    MeasureComingAndGoing();
    TearDownWorld();
    ClearVisibility();
    ResetMessageRouting();
    ShutdownEntityClassTables();
}

void Bench_world_objects()
{
    InitTaskSystem();
    InitConsole();
    InitPhysicsWorld();
    StartModels();
    StartObjectTypes();
    LoadTemplates();
    if (!LoadFloor())
    {
        return;
    }
    std::vector<std::unique_ptr<ContainerRecord>> records;
    const auto place = [&records]
    {
        for (u32 i = 0; i < kObjects; ++i)
        {
            // Each record is allocated by itself, so its address stays the same when the vector
            // grows.
            records.push_back(std::make_unique<ContainerRecord>());
            PlaceObject(*records.back(), i);
        }
    };
    const auto remove = [&records]
    {
        for (const auto &record : records)
        {
            // The objects go before their records, which hold the only pointers to them here.
            DestroyWorldObject(record->mTop);
        }
        records.clear();
    };
    f64 loading = 1e30;
    for (u32 run = 0; run < 3; ++run)
    {
        // Clears the previous round outside the timed part; in the first round there is nothing to
        // clear. After the last round the 10,000 objects stay for the idle measurement below.
        remove();
        const f64 time = MeasureSeconds(1, place);
        // Keeps the quickest of the three rounds.
        loading = time < loading ? time : loading;
    }
    ReportBenchmark("world objects: load 10,000", loading, 0, 50e-3);
    const auto update = []
    {
        UpdateWorldObjects();
        UpdateObjectPlaces();
    };
    for (u32 frame = 0; frame < 240 && (frame < 10 || !GetAwakeBodies().IsEmpty()); ++frame)
    {
        StepPhysicsWorld(1.0f / 60); // until all lie still
        update();
    }
    // The physics step isn't part of this time; it ran only in the loop above, to bring things to
    // rest.
    ReportBenchmark("world objects: frame of 10,000 idle ones", MeasureSeconds(100, update), 0, 0.2e-3);
    // Takes the plain objects away, so that the containers are measured without them.
    remove();
    MeasureContainers();
    ResetWorldObjects();
    ShutdownWorldObjects();
    ClearModels();
    ShutdownPhysicsWorld();
    ShutdownConsole();
    ShutdownTaskSystem();
}
}
