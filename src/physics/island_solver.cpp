#include "physics/island_solver.h"

#include "physics/contact_solver.h"
#include "physics/integration.h"
#include "physics/islands.h"
#include "physics/joint_solver.h"
#include "physics/joints.h"
#include "physics/narrow_phase.h"
#include "physics/physics_body.h"
#include "physics/ragdoll_step.h"

#include <atomic>

namespace Kovra
{
namespace
{
constexpr u32 kIterations = 20;
constexpr u32 kWorldSolverBody = 0;

/// Buffers that a thread uses to solve an island.
struct IslandBuffer
{
    DynamicArray<SolverBody> mBodies; // the static world, the island's members, then their partners from outside
    ContactSolver mContacts;
    JointSolver mJoints;
};

/// Each in cache lines of its own.
struct alignas(64) IslandSlot
{
    std::atomic<bool> mIsTaken = false;
    IslandBuffer mBuffer;
};

constexpr u32 kSlots = 64; // more threads than that take turns
}

static IslandSlot sSlots[kSlots];

/// Prefers the slot that this thread had last: it is usually free, and its memory is in the thread's cache.
static IslandSlot &TakeIslandSlot()
{
    static thread_local u32 sIndex = 0;
    while (sSlots[sIndex].mIsTaken.exchange(true, std::memory_order_acquire))
    {
        sIndex = (sIndex + 1) % kSlots;
    }
    return sSlots[sIndex];
}

static void GiveIslandSlot(IslandSlot &slot)
{
    slot.mBuffer.mBodies.TruncateArray(0);
    slot.mBuffer.mContacts.Clear();
    slot.mBuffer.mJoints.Clear();
    slot.mIsTaken.store(false, std::memory_order_release);
}

void FreeIslandArena()
{
    for (IslandSlot &slot : sSlots)
    {
        slot.mBuffer = IslandBuffer();
    }
}

/// Returns false for sleeping bodies, which hold as firmly as the world.
static bool IsSolved(const PhysicsBody &body)
{
    return body.IsMovable() && body.TakesPart() && !body.Has(BodyAsleep);
}

static SolverBody MakeSolverBody(const PhysicsBody &body)
{
    SolverBody solverBody;
    solverBody.mPosition = body.mPosition;
    // Bodies on a carrier have already been moved with it, and must not be moved twice.
    if (body.mKind == BodyKind::Free || (body.mKind != BodyKind::Fixed && !body.mIsCarrier))
    {
        solverBody.mVelocity.mLinear = body.mLinearVelocity;
        solverBody.mVelocity.mAngular = body.mAngularVelocity;
    }
    if (IsSolved(body))
    {
        solverBody.mInverseMass = body.mInverseMass;
        solverBody.mInverseInertia = body.mInverseInertia;
        solverBody.mGravity = body.mKind == BodyKind::Free ? GetStepGravity(body) : Vector3();
    }
    return solverBody;
}

/// Adds a character or a vehicle as a body that nothing moves, for its contacts with ragdolls: the fallen give way to
/// it, and don't push back. isCarrier: they lie on it.
static u32 AddFirmSolverBody(IslandBuffer &buffer, const PhysicsBody &body, bool isCarrier)
{
    SolverBody firm;
    firm.mPosition = body.mPosition;
    if (!isCarrier) // which has already moved them along
    {
        firm.mVelocity = {body.mLinearVelocity, 0, body.mAngularVelocity};
    }
    return buffer.mBodies.GrowAndAppend(firm) ? buffer.mBodies.GetCount() - 1 : kWorldSolverBody;
}

/// Members have their places from the start. Fixed and owner-moved bodies get one each time.
static u32 FindSolverBody(IslandBuffer &buffer, const PhysicsBody &body)
{
    if (body.IsMovable())
    {
        return body.mSolverIndex;
    }
    return buffer.mBodies.GrowAndAppend(MakeSolverBody(body)) ? buffer.mBodies.GetCount() - 1 : kWorldSolverBody;
}

/// other: null for the static world.
static void AddContactRows(IslandBuffer &buffer, PhysicsBody &body, const PhysicsBody *other,
                           Span<const ContactPoint> contacts)
{
    // Vehicles slip past everything, but what lies on them doesn't slide.
    const f32 friction = other && body.mCarrier != other->mId ? other->mFriction : 1;
    const ContactMaterial material =
        other ? ContactMaterial{body.mRestitution * other->mRestitution, __builtin_sqrtf(body.mFriction * friction)}
              : ContactMaterial{body.mRestitution, body.mFriction};
    const bool isFirm = other && other->mKind == BodyKind::FrameMoved && body.mRagdoll;
    const u32 otherIndex = isFirm  ? AddFirmSolverBody(buffer, *other, body.mRagdoll->mCarrier == other->mId)
                           : other ? FindSolverBody(buffer, *other)
                                   : kWorldSolverBody;
    const BodyId otherId = other ? other->mId : kNoBody;
    for (const ContactPoint &contact : contacts)
    {
        const Vector3 impulse = body.mContactMemory.Recall(otherId, contact.mPoint - body.mPosition);
        buffer.mContacts.AddContactRow(body.mSolverIndex, otherIndex, {contact, impulse, &body, otherId}, material);
    }
}

static void RememberContacts(IslandBuffer &buffer, const SimulationIsland &island)
{
    for (PhysicsBody *body : island.mBodies)
    {
        body->mContactMemory.Forget();
    }
    for (const SolverContact &contact : buffer.mContacts.FinishContacts())
    {
        contact.mBody->mContactMemory.Remember(
            contact.mOther, contact.mPoint - contact.mBody->mPosition, contact.mImpulse);
    }
}

/// Returns true if it may have woken a body.
static bool AddPairContacts(IslandBuffer &buffer, BodyPair &pair, ContactList &found)
{
    const PhysicsBody &a = *pair.mA, &b = *pair.mB;
    const bool hadSleeper = a.Has(BodyAsleep) || (b.IsMovable() && b.Has(BodyAsleep));
    pair.mIsTested = true;
    if (!FindPairContacts(pair, found))
    {
        return false;
    }
    pair.mA->mFlags |= BodyInContact;
    if (b.IsMovable()) // the others touch several islands at once
    {
        pair.mB->mFlags |= BodyInContact;
    }
    AddContactRows(buffer, *pair.mA, &b, found.GetContacts());
    return hadSleeper;
}

/// Returns true if it has woken a body.
static bool WakeJoinedBodies(const SimulationIsland &island)
{
    bool hasWoken = false;
    const auto sleeps = [](const PhysicsBody &body) { return body.Has(BodyAsleep); };
    for (bool goesOn = true; std::exchange(goesOn, false);)
    {
        for (const auto &[a, b, joint] : island.mJoints)
        {
            if (b && a->IsMovable() && b->IsMovable() && sleeps(*a) != sleeps(*b))
            {
                WakePhysicsBody(sleeps(*a) ? *a : *b);
                hasWoken = goesOn = true;
            }
        }
    }
    return hasWoken;
}

static void AddContacts(IslandBuffer &buffer, const SimulationIsland &island)
{
    for (const BodyPair &pair : island.mPairs)
    {
        CatchFastPair(pair);
    }
    ContactList found;
    // A body that is woken has contacts with other sleepers, whose pairs may have been passed over.
    for (bool mayHaveWoken = true; std::exchange(mayHaveWoken, false);)
    {
        for (BodyPair &pair : island.mPairs)
        {
            if (!pair.mIsTested && IsPairAwake(*pair.mA, *pair.mB))
            {
                mayHaveWoken |= AddPairContacts(buffer, pair, found);
            }
        }
        mayHaveWoken |= WakeJoinedBodies(island);
    }
    // The static world comes last in each round, and so has the last word.
    for (PhysicsBody *body : island.mBodies)
    {
        if (body->mKind == BodyKind::Free && IsSolved(*body) && FindStaticContacts(*body, found))
        {
            body->mFlags |= BodyInContact;
            AddContactRows(buffer, *body, nullptr, found.GetContacts());
        }
    }
}

/// Resets all remembered impulses if a body has woken. While it slept, it may have been pressed harder than it can
/// bear, and would be shot away.
static void ForgetWhatPressedSleepers(IslandBuffer &buffer, const SimulationIsland &island)
{
    u32 flags = 0;
    for (PhysicsBody *body : island.mBodies)
    {
        flags |= body->mFlags;
        body->mFlags &= ~BodyWoken;
    }
    if (flags & BodyWoken)
    {
        buffer.mContacts.ForgetImpulses();
        for (const IslandJoint &joint : island.mJoints)
        {
            joint.mJoint->ForgetImpulses();
        }
    }
}

static void IterateIsland(IslandBuffer &buffer)
{
    buffer.mContacts.PrepareContactRows(buffer.mBodies);
    buffer.mJoints.PrepareJointRows(buffer.mBodies.GetData());
    for (u32 iteration = 0; iteration < kIterations; ++iteration)
    {
        buffer.mJoints.SolveVelocities(buffer.mBodies.GetData());
        buffer.mContacts.SolveVelocities();
        buffer.mJoints.SolvePositions(buffer.mBodies.GetData());
        buffer.mContacts.SolvePositions();
    }
}

static void WriteBackSolverBody(const SolverBody &solved, PhysicsBody &body)
{
    const bool isCarrier = body.mKind == BodyKind::FrameMoved && body.mIsCarrier;
    if (!isCarrier) // which stood still for the solver, and drives on
    {
        body.mLinearVelocity = solved.mVelocity.mLinear;
        body.mAngularVelocity = solved.mVelocity.mAngular;
    }
    const SolverMotion &correction = solved.mCorrection;
    if (correction.mLinear == Vector3() && correction.mAngular == Vector3())
    {
        return;
    }
    if (body.mKind == BodyKind::FrameMoved)
    {
        body.mSeparation = correction.mLinear;
        return;
    }
    DisplaceBody(body, correction.mLinear, correction.mAngular);
    KeepCentreOutOfWorld(body, solved.mPosition);
}

static void SolveIslandBuffer(IslandBuffer &buffer, const SimulationIsland &island)
{
    buffer.mBodies.AppendToArray({});
    for (PhysicsBody *body : island.mBodies)
    {
        body->mSolverIndex = buffer.mBodies.GetCount();
        buffer.mBodies.AppendToArray({});
    }
    AddContacts(buffer, island);
    ForgetWhatPressedSleepers(buffer, island);
    for (const PhysicsBody *body : island.mBodies)
    {
        buffer.mBodies[body->mSolverIndex] = MakeSolverBody(*body); // only now is it known who is awake, and where
    }
    for (const IslandJoint &joint : island.mJoints)
    {
        if (!IsSolved(*joint.mA) && !(joint.mB && IsSolved(*joint.mB)))
        {
            continue; // it still sleeps
        }
        const u32 a = FindSolverBody(buffer, *joint.mA);
        const u32 b = joint.mB ? FindSolverBody(buffer, *joint.mB) : kWorldSolverBody;
        buffer.mJoints.AddJointRow(joint, a, b, buffer.mBodies);
    }
    IterateIsland(buffer);
    RememberContacts(buffer, island);
    buffer.mJoints.FinishJoints();
    for (PhysicsBody *body : island.mBodies)
    {
        if (const SolverBody &solved = buffer.mBodies[body->mSolverIndex]; solved.mInverseMass > 0)
        {
            WriteBackSolverBody(solved, *body);
        }
        if (body->mKind == BodyKind::Free && body->TakesPart())
        {
            UpdateBodySleep(*body);
        }
    }
}

void SolveIsland(const SimulationIsland &island)
{
    IslandSlot &slot = TakeIslandSlot();
    if (slot.mBuffer.mBodies.ReserveArray(island.mBodies.mCount + 1))
    {
        SolveIslandBuffer(slot.mBuffer, island);
    }
    GiveIslandSlot(slot);
}
}
