// The game's usual load on the physics world: a crowd that walks about, at 60 frames a second.

#include "bench.h"
#include "hilly_ground.h"
#include "physics/physics.h"
#include "physics/physics_component.h"
#include "scenes.h"

#include <cmath>

namespace Kovra
{
/// Bumpy ground of half-metre squares, with a ridge of stairs every ten metres.
static std::vector<StaticTriangleSource> MakeYard(u32 cells)
{
    std::vector<StaticTriangleSource> triangles;
    // Height is negative y. The pattern repeats every 20 squares: at x = 6 the stair is 0, at 7 it
    // is -0.18, at 10 it peaks at -0.72, and at 14 it is back to 0.
    const auto getStair = [](u32 x) { return -0.18f * f32(std::max(4 - std::abs(i32(x % 20) - 10), 0)); };
    for (u32 x = 0; x < cells; ++x)
    {
        for (u32 z = 0; z < cells; ++z)
        {
            const auto at = [](u32 i, u32 k, f32 y) {
                return Vector3{f32(i) / 2, y + GetHeight(i, k) / 100, f32(k) / 2};
            };
            const f32 y = getStair(x), next = getStair(x + 1);
            AddQuad(triangles, {at(x, z, y), at(x + 1, z, y), at(x + 1, z + 1, y), at(x, z + 1, y)});
            // Each square keeps the stair height of its own x, so where the next one differs an
            // upright quad closes the gap between them.
            if (next != y)
            {
                AddQuad(triangles, {at(x + 1, z, y), at(x + 1, z, next), at(x + 1, z + 1, next), at(x + 1, z + 1, y)});
            }
        }
    }
    return triangles;
}

/// Returns the seconds that a frame takes. Each walker moves in a circle. spacing: distance between their starts.
static f64 MeasureCrowd(f32 spacing)
{
    constexpr u32 kWalkers = 200, kFrames = 60;
    const EntityCollisionShape shape(Bounds{{-0.35f, 0.35f}, {-1.8f, 0}, {-0.35f, 0.35f}});
    std::vector<PhysicsComponent *> walkers;
    for (u32 i = 0; i < kWalkers; ++i)
    {
        PhysicsComponent *walker = walkers.emplace_back(CreatePhysicsComponent(BodyKind::FrameMoved));
        walker->SetPhysicsComponentShapeFromBox(&shape);
        walker->SetPhysicsBodyShapeKind(BodyShapeKind::Capsule);
        // Rows of 14. The feet start 0.8 up, above the 0.72 of the highest stair, and the first
        // run lets them fall.
        walker->SetPhysicsBodyPosition({20 + spacing * f32(i % 14), -0.8f, 20 + spacing * f32(i / 14)});
    }
    f32 turn = 0;
    const auto run = [&]
    {
        for (u32 frame = 0; frame < kFrames; ++frame)
        {
            turn += 0.015f;
            for (u32 i = 0; i < kWalkers; ++i)
            {
                // The square of the index spreads the headings. At 0.015 radians a frame and 3
                // metres a second, an unhindered circle has a radius of about 3.3 metres.
                const f32 heading = turn + f32(i * i);
                // The vertical speed is passed back as it was; a zero here would undo the fall in
                // every frame.
                walkers[i]->SetFrameVelocity(
                    {3 * std::sin(heading), walkers[i]->GetFrameVelocity().y, 3 * std::cos(heading)});
            }
            StepPhysicsWorld(1.0f / 60);
        }
    };
    run(); // they land
    const f64 seconds = MeasureSeconds(12, run) / kFrames;
    // Clears this crowd away, so that the next one is measured without it.
    ResetPhysicsWorld();
    return seconds;
}

void Bench_walkers()
{
    InitPhysicsWorld();
    const std::vector<StaticTriangleSource> triangles = MakeYard(200);
    StaticWorld world;
    if (BuildStaticWorld(world, triangles) && LoadGround(world))
    {
        ReportBenchmark("a frame of 200 walkers, one core", MeasureCrowd(4), 0, 0.001);
        ReportBenchmark("the same in a throng", MeasureCrowd(1), 0, 0.001);
    }
    ShutdownPhysicsWorld();
}
}
