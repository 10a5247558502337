// Figures that fall beside Bullet: 20 chains of 19 capsules with cone joints, steps of 1/90 s, 20 iterations, no rest.

#include "bench.h"
#include "bullet_mesh.h"
#include "core/threads/task_system.h"
#include "hilly_ground.h"
#include "physics/physics.h"
#include "physics/physics_world.h"
#include "physics/ragdoll_step.h"
#include "scenes.h"
#include "tests/physics/test_person.h"
#include "tests/physics/test_walker.h"

#include <btBulletDynamicsCommon.h>

#include <algorithm>
#include <cstdio>
#include <deque>

namespace Kovra
{
namespace
{
// 900 steps of 1/90 s are ten seconds of falling and lying.
constexpr u32 kChains = 20, kLinks = 19, kSteps = 900;
constexpr f32 kRadius = 0.05f, kLength = 0.2f, kSwing = 0.6f, kFriction = 0.8f;

struct Outcome
{
    f64 mMedian = 0, mWorst = 0; // seconds of a step
    f32 mWidest = 0;             // gap of a joint in the second half
};
}

/// Returns the middle of a link at the start. The chains lie level in four layers, low enough that none falls through
/// the ground in one step.
static Vector3 GetPlace(u32 chain, u32 link)
{
    // Up is negative y. Five chains make a layer, and each layer is 0.1 further along z, so that
    // chains do not lie exactly above each other. Link 0 of chain 7 is in layer 1, column 2, at
    // (-2, -0.3, 0.1).
    return {f32(link) * kLength - 2, -0.15f * f32(1 + chain / 5), f32(chain % 5) * 0.5f - 1 + 0.1f * f32(chain / 5)};
}

/// getGap() returns the gap of the widest joint.
template <class Step, class GetGap>
static Outcome Measure(Step &&step, GetGap &&getGap)
{
    Outcome outcome;
    std::vector<f64> times;
    while (times.size() < kSteps)
    {
        times.push_back(MeasureSeconds(1, step));
        // Stays 0 for the first 450 steps, so that the gaps of the first impact do not count. The
        // gap is taken outside the measured time.
        outcome.mWidest = times.size() > kSteps / 2 ? std::max(outcome.mWidest, getGap()) : 0;
    }
    // Sorted only after the loop, as the times are needed here by size and no longer in order.
    std::sort(times.begin(), times.end());
    outcome.mMedian = times[kSteps / 2];
    outcome.mWorst = times.back();
    return outcome;
}

static Outcome RunOurs()
{
    // Without workers our step runs on one thread, as Bullet's does. The count is set before the
    // task system starts and put back after it has shut down.
    SetWorkerCount(0);
    InitTaskSystem();
    // Sleeping bodies would cost nothing. Bullet's bodies are kept awake as well, so both sides do
    // the full work in each step.
    gPhysicsWorld.mAllowsSleep = false;
    RagdollSkeletonBone skeleton[kLinks];
    RagdollPart parts[kLinks];
    for (u32 i = 0; i < kLinks; ++i)
    {
        // A link begins half a length before its middle: link 3 reaches from 0.5 to 0.7 around
        // 0.6.
        const Vector3 start{f32(i) * kLength - kLength / 2, 0, 0};
        // Each link hangs on the one before it, and the first on none, which makes 18 joints for
        // 19 links.
        const u32 parent = i ? i - 1 : kNoRagdollIndex;
        skeleton[i] = {start, {}, parent};
        parts[i] = {.mBone = i,
                    .mParent = parent,
                    .mStart = start,
                    .mEnd = start + Vector3{kLength, 0, 0},
                    .mRadius = kRadius,
                    .mHinge = {0, 1, 0},
                    .mLeastBend = -kSwing,
                    .mMostBend = kSwing,
                    .mSideways = kSwing,
                    .mTwist = kSwing};
    }
    RagdollDefinition definition;
    MakeRagdollDefinition(definition, "Chain", skeleton, parts);
    std::vector<const Ragdoll *> chains;
    for (u32 chain = 0; chain < kChains; ++chain)
    {
        BodyPlace bones[kLinks];
        for (u32 i = 0; i < kLinks; ++i)
        {
            // GetPlace gives the middle of a link, but the bone sits at its start, half a length
            // earlier.
            bones[i].mPosition = GetPlace(chain, i) - Vector3{kLength / 2, 0, 0};
        }
        // The pointers are used throughout the measurement, so no ragdoll may be removed before
        // ResetPhysicsWorld.
        chains.push_back(FindRagdoll(CreateRagdoll(definition, bones)));
    }
    const auto getGap = [&chains]
    {
        f32 widest = 0;
        for (const Ragdoll *chain : chains)
        {
            for (const Joint &joint : chain->mJoints)
            {
                const auto place = [](const JointSide &side)
                {
                    const PhysicsBody &body = *FindPhysicsBodyById(side.mBody);
                    return body.mPosition + ToWorld(body.mRotation, side.mAnchor);
                };
                // Both sides name the same point of the joint, each fixed to its own body. In a
                // perfect joint the two coincide, so their distance is the error.
                widest = std::max(widest, Length3(place(joint.mSides[0]) - place(joint.mSides[1])));
            }
        }
        return widest;
    };
    const Outcome outcome = Measure([] { StepPhysicsWorld(kPhysicsStep); }, getGap);
    ResetPhysicsWorld();
    ShutdownTaskSystem();
    SetWorkerCount(-1);
    return outcome;
}

static Outcome RunBullet(const std::vector<StaticTriangleSource> &triangles)
{
    BulletMesh ground(triangles);
    // Lies along x, like the links. Bullet's length leaves out the caps: 0.2 - 2 * 0.05 = 0.1.
    btCapsuleShapeX shape(kRadius, kLength - 2 * kRadius);
    btVector3 inertia;
    shape.calculateLocalInertia(1, inertia);
    // A deque leaves its elements in place when it grows at the end. The world and the joints keep
    // references to the bodies, which a growing vector would break.
    std::deque<btRigidBody> bodies; // outlive the world
    std::deque<btConeTwistConstraint> joints;

    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher(&configuration);
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    btDiscreteDynamicsWorld world(&dispatcher, &broadphase, &solver, &configuration);
    world.setGravity(ToBullet(kGravity * kWorldDown));
    world.getSolverInfo().m_numIterations = 20;
    const btVector3 half(kLength / 2, 0, 0);
    for (u32 i = 0; i < kChains * kLinks; ++i)
    {
        btRigidBody &body = bodies.emplace_back(1, nullptr, &shape, inertia);
        body.setCenterOfMassTransform(
            btTransform(btQuaternion(0, 0, 0, 1), ToBullet(GetPlace(i / kLinks, i % kLinks))));
        body.setFriction(kFriction);
        body.setActivationState(DISABLE_DEACTIVATION);
        // The division comes before the shift, so each chain has its own bit: link 45 is in chain
        // 2 and gets 4. The mask leaves out just that bit.
        const int chain = 1 << i / kLinks; // whose links pass through each other, as ours do
        world.addRigidBody(&body, chain, ~chain);
        // The first link of a chain has no joint to the last link of the chain before it.
        if (i % kLinks)
        {
            const btQuaternion straight(0, 0, 0, 1);
            // The far end of the previous link, at plus half a length, meets the near end of this
            // one, at minus half.
            btConeTwistConstraint &joint =
                joints.emplace_back(bodies[i - 1], body, btTransform(straight, half), btTransform(straight, -half));
            joint.setLimit(kSwing, kSwing, kSwing);
            world.addConstraint(&joint, true);
        }
    }
    // Zero mass makes a body static in Bullet.
    bodies.emplace_back(0, nullptr, ground.mShape).setFriction(kFriction);
    // Bit 20 is the first that no chain uses, as the chains have bits 0 to 19.
    world.addRigidBody(&bodies.back(), 1 << kChains, ~0);
    const auto getGap = [&]
    {
        f32 widest = 0;
        for (const btConeTwistConstraint &joint : joints)
        {
            const btVector3 a = joint.getRigidBodyA().getCenterOfMassTransform() * half;
            const btVector3 b = joint.getRigidBodyB().getCenterOfMassTransform() * -half;
            widest = std::max(widest, a.distance(b));
        }
        return widest;
    };
    // With 0 substeps Bullet takes the given time as a single step, instead of dividing it into
    // fixed steps of its own.
    const Outcome outcome = Measure([&world] { world.stepSimulation(kPhysicsStep, 0); }, getGap);
    // Takes out the first constraint until none is left, while the bodies they join still exist.
    while (world.getNumConstraints() > 0)
    {
        world.removeConstraint(world.getConstraint(0));
    }
    return outcome;
}

static void PrintOutcome(const char *who, const Outcome &outcome)
{
    std::printf("    %s: worst step %.1f ms, widest joint %.1f mm\n", who, outcome.mWorst * 1e3, outcome.mWidest * 1e3);
}

/// After a fight: a character stands beside fallen ones.
static void MeasureFallen()
{
    constexpr u32 kFallen = 19, kFrames = 600;
    constexpr f32 kFrame = 1.0f / 60;
    InitTaskSystem();
    const RagdollDefinition person = TestPerson().Make();
    AddWalker({-1, 0, 0});
    for (u32 i = 0; i < kFallen; ++i)
    {
        std::vector<BodyPlace> bones;
        for (const RagdollSkeletonBone &bone : TestPerson().mBones)
        {
            // Rows of five, starting 2 m from the walker along x: figure 7 is moved by 2.4 along x
            // and -0.1 along z.
            bones.push_back({bone.mPosition + Vector3{0.7f * f32(i % 5) + 1, -0.05f, 0.9f * f32(i / 5) - 1}, {}});
        }
        (void)CreateRagdoll(person, bones);
    }
    // Waits up to 30 seconds for the figures to come to rest and goes on regardless. The line
    // printed below tells whether any still move, which would make the result dearer.
    for (u32 frame = 0; frame < 30 * 60 && CountMovingRagdolls() > 0; ++frame)
    {
        StepPhysicsWorld(kFrame);
    }
    std::printf("    %u still move\n", CountMovingRagdolls());
    std::vector<f64> frames;
    while (frames.size() < kFrames)
    {
        const f64 start = GetWorkedTime();
        StepPhysicsWorld(kFrame);
        frames.push_back(GetWorkedTime() - start);
    }
    std::ranges::sort(frames);
    ReportBenchmark("a frame beside 19 who have fallen", frames[kFrames / 2], 0, 50e-6);
    ResetPhysicsWorld();
    ShutdownTaskSystem();
}

void Bench_ragdolls()
{
    std::vector<StaticTriangleSource> triangles;
    // Lays 20 by 20 squares of 2 m at height 0. Steps of 2 are exact in a float, so neighbouring
    // squares share their edges without gaps.
    for (f32 x = -20; x < 20; x += 2)
    {
        for (f32 z = -20; z < 20; z += 2)
        {
            AddQuad(triangles, {{x, 0, z}, {x + 2, 0, z}, {x + 2, 0, z + 2}, {x, 0, z + 2}});
        }
    }
    StaticWorld world;
    InitPhysicsWorld();
    if (BuildStaticWorld(world, triangles) && LoadGround(world))
    {
        // Initialisers run from left to right, so our world has been emptied and its task system
        // shut down before Bullet starts.
        const Outcome ours = RunOurs(), theirs = RunBullet(triangles);
        ReportBenchmark("20 chains of 19 capsules", ours.mMedian, theirs.mMedian, 1);
        PrintOutcome("ours", ours);
        PrintOutcome("theirs", theirs);
        MeasureFallen();
    }
    // Reached even if the ground could not be built or loaded, to match the call of
    // InitPhysicsWorld above.
    ShutdownPhysicsWorld();
}
}
