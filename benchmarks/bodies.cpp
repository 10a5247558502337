// Rigid bodies beside Bullet: the same boxes and triangles, steps of 1/90 s, 20 iterations, no sleep.

#include "bench.h"
#include "bullet_mesh.h"
#include "core/threads/task_system.h"
#include "hilly_ground.h"
#include "physics/collision/box_triangle.h"
#include "physics/collision/convex.h"
#include "physics/physics.h"
#include "physics/physics_world.h"
#include "scenes.h"

#include <btBulletDynamicsCommon.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <deque>

namespace Kovra
{
namespace
{
constexpr f32 kHalf = 0.25f; // of a box
constexpr f32 kFriction = 0.5f;
constexpr u32 kSteps = 900;
// Checks fall on steps 450, 480 and so on up to 900, which makes 16 of them.
constexpr u32 kStepsBetweenChecks = 30;

struct Scene
{
    const char *mName;
    std::vector<StaticTriangleSource> mGround;
    std::vector<BodyPlace> mBoxes;
};

// What Measure finds out about one engine. RunBullet leaves mHash at 0, and PrintOutcome then
// prints no state.
struct Outcome
{
    f64 mMedian = 0, mWorst = 0; // seconds of a step
    f32 mDeepest = 0;            // overlap in the second half
    f32 mHeight = 0;             // of the highest box in the end
    u64 mHash = 0;
};
}

/// Squares of half a metre around the origin.
static std::vector<StaticTriangleSource> MakeWavyGround(u32 cells, f32 waveHeight)
{
    std::vector<StaticTriangleSource> triangles;
    const auto getCorner = [=](u32 column, u32 row)
    {
        // Centres the grid: 224 cells reach from -56 to 56 m on both axes. That gives 224 * 224 *
        // 2 = 100,352 triangles.
        const f32 x = (f32(column) - f32(cells / 2)) / 2, z = (f32(row) - f32(cells / 2)) / 2;
        return Vector3{x, waveHeight * std::sin(0.7f * x) * std::cos(0.6f * z), z};
    };
    for (u32 x = 0; x < cells; ++x)
    {
        for (u32 z = 0; z < cells; ++z)
        {
            AddQuad(triangles, {getCorner(x, z), getCorner(x + 1, z), getCorner(x + 1, z + 1), getCorner(x, z + 1)});
        }
    }
    return triangles;
}

/// The boxes fall in a hundred columns and end in heaps.
static Scene MakeFallingBoxes()
{
    Scene scene{"1,000 boxes on 100,000 triangles", MakeWavyGround(224, 0.5f), {}};
    RandomState random{12345, 678};
    const auto any = [&random](f32 most) { return RandomFloatInRange(random, -most, most); };
    for (u32 i = 0; i < 1000; ++i)
    {
        const u32 column = i / 10;
        // Up is negative y, so the ten boxes of a column start 2 to 11 m above the origin's level.
        // The columns stand 6 m apart, from -27 to 27. Braces evaluate their elements from left to
        // right, which keeps the order of the random draws, and so the scene, the same with each
        // compiler; function arguments wouldn't.
        const Vector3 place{
            f32(column % 10) * 6 - 27 + any(0.3f), -2 - f32(i % 10), f32(column / 10) * 6 - 27 + any(0.3f)};
        scene.mBoxes.push_back({place, MatrixFromEulerAngles({any(kPi), any(kPi), any(kPi)})});
    }
    return scene;
}

/// A pyramid one box thick and 44 high.
static Scene MakePyramid()
{
    // 44 + 43 + ... + 1 = 44 * 45 / 2 = 990 boxes.
    constexpr u32 kRows = 44;
    Scene scene{"pyramid of 990 boxes", {}, {}};
    AddQuad(scene.mGround, {{-100, 0, -100}, {100, 0, -100}, {100, 0, 100}, {-100, 0, 100}});
    for (u32 row = 0; row < kRows; ++row)
    {
        for (u32 i = 0; i < kRows - row; ++i)
        {
            // Boxes are 0.5 m wide and 0.55 m apart, so neighbours in a row don't touch, and each
            // row is shifted by half a step. The centre of row 0 is 0.25 m up and that of row 1 is
            // 0.75 m up, so rows rest on each other without overlap.
            scene.mBoxes.push_back({{0.55f * (f32(i) + 0.5f * f32(row)), -kHalf * f32(2 * row + 1), -20}, {}});
        }
    }
    return scene;
}

/// Measured in the same way for both engines, without using either's contacts.
static f32 FindDeepestOverlap(const std::vector<OrientedBox> &boxes)
{
    f32 deepest = 0;
    TriangleCache cache;
    for (u32 i = 0; i < boxes.size(); ++i)
    {
        const SupportProxy box = ProxyFromBox(boxes[i]);
        // Collects the ground's triangles near this box. No world is passed in, so the ground that
        // RunScene loads has to be in place, for Bullet's results as well.
        RefreshTriangleCache(cache, GetOrientedBoxBounds(boxes[i]), 0);
        for (const CachedTriangle &triangle : cache.mTriangles)
        {
            BoxTriangleOverlap overlap;
            deepest = BoxTriangleContact(boxes[i], triangle, overlap) ? std::max(deepest, overlap.mDepth) : deepest;
        }
        // Looks back at earlier boxes, so each pair is tested once.
        for (u32 k = 0; k < i; ++k)
        {
            Penetration overlap;
            // Rules out distant pairs cheaply. Two boxes that touch have their centres at most
            // twice the half diagonal apart, 2 * 0.25 * 1.732 = 0.87 m, which is less than the
            // limit of 1 m, so no overlap is missed.
            if (Length3(boxes[i].mCentre - boxes[k].mCentre) < 4 * kHalf &&
                ComputePenetration(box, ProxyFromBox(boxes[k]), overlap))
            {
                deepest = std::max(deepest, overlap.mDepth);
            }
        }
    }
    return deepest;
}

/// getPlace(i) returns the place of box i.
template <class Step, class GetPlace>
static Outcome Measure(const Scene &scene, Step &&step, GetPlace &&getPlace)
{
    Outcome outcome;
    std::vector<f64> times;
    std::vector<OrientedBox> boxes(scene.mBoxes.size());
    while (times.size() < kSteps)
    {
        // Just the step itself is timed; the checks below cost much more and stay outside.
        times.push_back(MeasureSeconds(1, step));
        if (times.size() >= kSteps / 2 && times.size() % kStepsBetweenChecks == 0)
        {
            // Starts over at each check, so the height that remains is that of step 900. The
            // deepest overlap is kept across all checks instead.
            outcome.mHeight = 0;
            for (u32 i = 0; i < boxes.size(); ++i)
            {
                const BodyPlace place = getPlace(i);
                boxes[i] = {{kHalf, kHalf, kHalf}, place.mPosition, TransposeMatrix3ToRows(place.mOrientation)};
                // Turns the sign because y points down.
                outcome.mHeight = std::max(outcome.mHeight, -place.mPosition.y);
            }
            outcome.mDeepest = std::max(outcome.mDeepest, FindDeepestOverlap(boxes));
        }
    }
    std::sort(times.begin(), times.end());
    outcome.mMedian = times[kSteps / 2];
    outcome.mWorst = times.back();
    return outcome;
}

// Runs the scene in our engine. The worker count has to be set before the task system starts, and
// is put back to -1 at the end. The ground must outlast this call, as RunBullet's overlap checks
// and a second run with workers still use it.
static Outcome RunOurs(const Scene &scene, i32 workers)
{
    SetWorkerCount(workers);
    InitTaskSystem();
    gPhysicsWorld.mAllowsSleep = false;
    // All boxes share this shape by pointer. It lives until the function returns, after
    // ResetPhysicsWorld.
    const EntityCollisionShape shape(Bounds{{-kHalf, kHalf}, {-kHalf, kHalf}, {-kHalf, kHalf}});
    std::vector<PhysicsComponent *> bodies;
    for (const BodyPlace &place : scene.mBoxes)
    {
        PhysicsComponent *body = bodies.emplace_back(CreatePhysicsComponent(BodyKind::Free));
        body->SetPhysicsComponentShapeFromBox(&shape);
        body->SetPhysicsBodyPosition(place.mPosition);
        body->SetPhysicsBodyOrientation(place.mOrientation);
        body->SetFriction(kFriction);
        body->SetRestitution(0);
        body->WakeComponentBody();
    }
    const auto getPlace = [&bodies](u32 i) {
        return BodyPlace{bodies[i]->GetPhysicsBodyPosition(), bodies[i]->GetPhysicsBodyOrientation()};
    };
    Outcome outcome = Measure(
        scene, [] { StepPhysicsWorld(kPhysicsStep); }, getPlace);
    // Taken before the reset, while the boxes are in their final state. Comparing the printed
    // values of the runs with 0 and 7 workers shows whether splitting the work changed the result.
    outcome.mHash = HashPhysicsState();
    ResetPhysicsWorld();
    ShutdownTaskSystem();
    SetWorkerCount(-1);
    return outcome;
}

static Outcome RunBullet(const Scene &scene)
{
    BulletMesh ground(scene.mGround);
    btBoxShape shape({kHalf, kHalf, kHalf});
    btVector3 inertia;
    shape.calculateLocalInertia(1, inertia);
    // The world keeps pointers to the bodies, and a deque doesn't move its elements when it grows
    // at the end, as a vector would.
    std::deque<btRigidBody> bodies; // outlive the world

    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher(&configuration);
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    btDiscreteDynamicsWorld world(&dispatcher, &broadphase, &solver, &configuration);
    world.setGravity(ToBullet(kGravity * kWorldDown));
    world.getSolverInfo().m_numIterations = 20;

    const f32 friction = std::sqrt(kFriction); // Bullet multiplies the friction of both bodies
    for (const BodyPlace &place : scene.mBoxes)
    {
        // A mass of 1 and no motion state, so the position is set on the body and read back from
        // it directly.
        btRigidBody &body = bodies.emplace_back(1, nullptr, &shape, inertia);
        const Quaternion q = QuaternionFromMatrix3(place.mOrientation);
        body.setCenterOfMassTransform(btTransform(btQuaternion(q.x, q.y, q.z, q.w), ToBullet(place.mPosition)));
        body.setFriction(friction);
        body.setActivationState(DISABLE_DEACTIVATION);
        world.addRigidBody(&body);
    }
    // Mass 0 makes the ground immovable. It is added last so that bodies[i] remains box i for
    // getPlace.
    bodies.emplace_back(0, nullptr, ground.mShape).setFriction(friction);
    world.addRigidBody(&bodies.back());

    const auto getPlace = [&bodies](u32 i)
    {
        const btVector3 &p = bodies[i].getCenterOfMassPosition();
        const btQuaternion q = bodies[i].getOrientation();
        return BodyPlace{{p.x(), p.y(), p.z()}, MatrixFromQuaternion({q.x(), q.y(), q.z(), q.w()})};
    };
    // With 0 as the most substeps, Bullet advances by exactly the time given. Otherwise it would
    // gather time for its own fixed steps, and a call might do no step or several.
    return Measure(
        scene, [&world] { world.stepSimulation(kPhysicsStep, 0); }, getPlace);
}

static void PrintOutcome(const char *who, const Outcome &outcome)
{
    std::printf("    %s: worst step %.1f ms, deepest overlap %.1f mm, highest box at %.1f m",
                who,
                outcome.mWorst * 1e3,
                outcome.mDeepest * 1e3,
                outcome.mHeight);
    // Without a hash the format has no place for the argument, which printf then ignores.
    std::printf(outcome.mHash ? ", state %016llx\n" : "\n", static_cast<unsigned long long>(outcome.mHash));
}

static void RunScene(const Scene &scene, bool splits)
{
    StaticWorld world;
    InitPhysicsWorld();
    // If the ground can't be built or loaded, the scene is skipped without a report.
    if (BuildStaticWorld(world, scene.mGround) && LoadGround(world))
    {
        // The two are initialised from left to right, so our run has ended before Bullet's begins.
        const Outcome ours = RunOurs(scene, 0), theirs = RunBullet(scene);
        ReportBenchmark(scene.mName, ours.mMedian, theirs.mMedian, 1);
        PrintOutcome("ours", ours);
        PrintOutcome("theirs", theirs);
        if (splits)
        {
            const Outcome parallel = RunOurs(scene, 7);
            // Our run without workers takes the place of the other library here: the target is a
            // third of its time.
            ReportBenchmark("the same with 7 workers, beside ours with none", parallel.mMedian, ours.mMedian, 1.0 / 3);
            PrintOutcome("ours", parallel);
        }
    }
    ShutdownPhysicsWorld();
}

void Bench_bodies()
{
    RunScene(MakeFallingBoxes(), true);
    RunScene(MakePyramid(), false);
}
}
