// A frame of the physics world:
//
//   once       frame-moved bodies make the whole frame's move (frame_move.h)   job, by islands
//   each step  force volumes, ragdolls
//              free bodies move on their own (integration.h)                   job, by bodies
//              pairs of bodies whose bounds meet are found                     job, by bodies
//              pairs and joints join bodies into islands (islands.h)
//              contacts are found and solved, still bodies fall asleep         job, by islands
//              what the islands share is changed, and events are queued
//
// Jobs write only to what their items own, and their results are read in the order of the items. That is why the
// number of workers makes no difference.

#include "physics/physics.h"

#include "core/threads/parallel_for.h"
#include "core/time/frame_timer.h"
#include "physics/collision/object_tree.h"
#include "physics/collision/pair_table.h"
#include "physics/collision_events.h"
#include "physics/force_volumes.h"
#include "physics/frame_move.h"
#include "physics/integration.h"
#include "physics/island_solver.h"
#include "physics/islands.h"
#include "physics/joints.h"
#include "physics/narrow_phase.h"
#include "physics/physics_world.h"
#include "physics/ragdoll_slots.h"
#include "physics/ragdoll_step.h"

#include <algorithm>
#include <bit>

namespace Kovra
{
namespace
{
constexpr u32 kMostSubSteps = 7;
constexpr u32 kBodiesPerBatch = 64;

struct NearBodies
{
    PhysicsBody *mFree, *mOther;
};

/// Where something moves, seen from above: cells of half a metre, which repeat every 32 m. Bodies that meet share a
/// cell.
class ActivityMap
{
public:
    void Clear() { *this = {}; }

    void Mark(const Bounds &box)
    {
        VisitRows(box, [](u64 &row, u64 cells) { row |= cells; });
    }

    bool IsMarked(const Bounds &box)
    {
        bool isMarked = false;
        VisitRows(box, [&isMarked](const u64 &row, u64 cells) { isMarked |= (row & cells) != 0; });
        return isMarked;
    }

private:
    static constexpr i32 kSize = 64;

    static i32 GetCell(f32 position)
    {
        constexpr f32 kFar = 1e8f; // metres: a modified host's program can put things anywhere
        return static_cast<i32>(__builtin_floorf(std::clamp(position, -kFar, kFar) * 2));
    }

    template <class Visit>
    void VisitRows(const Bounds &box, Visit &&visit)
    {
        const i32 firstX = GetCell(box.x.mMin), firstZ = GetCell(box.z.mMin);
        const i32 width = GetCell(box.x.mMax) - firstX + 1;
        const i32 depth = std::min(GetCell(box.z.mMax) - firstZ + 1, kSize);
        const u64 cells = width >= kSize ? ~0ull : std::rotl((1ull << std::max(width, 0)) - 1, firstX & (kSize - 1));
        for (i32 z = firstZ; z < firstZ + depth; ++z)
        {
            visit(mRows[z & (kSize - 1)], cells);
        }
    }

    u64 mRows[kSize] = {};
};

/// Memory that is kept from step to step.
struct StepMemory
{
    BroadphaseGrid mActiveGrid;                // where bodies can get to while the frame-moved ones move
    BroadphaseGrid mFreeGrid, mFrameMovedGrid; // where they are in a step
    ActivityMap mActivity;
    DynamicArray<PhysicsBody *> mSleepers;              // that nothing has come near to
    DynamicArray<DynamicArray<NearBodies>> mNearBodies; // of each batch of bodies
    IslandSet mIslands;
    FrameMoveJob mFrameMoves;
};
}

static StepMemory sStep;
static DynamicArray<BodyId> sAwakeBodies;
static PairTable<u32> sReportedPairs; // with the frame of their last event

static bool MeetsOtherActiveBodies(const PhysicsBody &body)
{
    return body.TakesPart() && !body.Has(BodyPassesOthers);
}

static bool IsAwakeFreeBody(const PhysicsBody &body)
{
    return body.mKind == BodyKind::Free && body.TakesPart() && !body.Has(BodyAsleep);
}

/// Takes along the riders that a move of theirs holds. All others ride in their own moves.
static void CarryHeldBodies()
{
    for (PhysicsBody *body : GetOwnerMovedBodies())
    {
        if (const BodyTracker *tracker = FindCarrierTracker(*body))
        {
            SetPhysicsBodyPosition(*body, tracker->CarryPoint(body->GetShapeOrigin()));
        }
    }
}

static void BeginFrame()
{
    ++gPhysicsWorld.mFrameCount;
    for (const Span<PhysicsBody *const> &bodies : {GetActiveBodies(), GetOwnerMovedBodies()})
    {
        for (PhysicsBody *body : bodies)
        {
            ShiftFrameContactFlags(*body);
        }
    }
    UpdateBodyTrackers();
    CarryHeldBodies();
    RefreshPassiveGrids();
}

static void IntegrateBodies()
{
    const Span<PhysicsBody *const> bodies = GetActiveBodies();
    const auto integrate = [bodies](u32 index)
    {
        PhysicsBody &body = *bodies[index];
        body.mFlags &= ~(BodyKeptAwake | BodyInContact);
        if (IsAwakeFreeBody(body))
        {
            IntegrateBody(body);
        }
    };
    ParallelFor(bodies.mCount, kBodiesPerBatch, integrate);
}

static bool MayMeet(const PhysicsBody &a, const PhysicsBody &b)
{
    return MayBodiesCollide(a, b) && !(a.mRagdoll && RagdollIgnoresBody(a, b)) &&
           !(b.mRagdoll && RagdollIgnoresBody(b, a));
}

/// Call it for free bodies only. A frame-moved body has already dealt with all others in its own move. The solver only
/// handles the bodies that it pushes.
static void FindNearBodies(PhysicsBody &body, DynamicArray<NearBodies> &outPairs)
{
    const Bounds box = GrowBounds(body.mBounds, kContactMargin);
    const auto add = [&](PhysicsBody *other)
    {
        if (MayMeet(body, *other))
        {
            outPairs.GrowAndAppend({&body, other});
        }
    };
    GetStaticGrid().QueryGrid(box, add);
    if (!body.Has(BodyPassesOwnerMoved))
    {
        GetSecondListGrid().QueryGrid(box, add);
    }
    if (MeetsOtherActiveBodies(body))
    {
        sStep.mFreeGrid.QueryGrid(box, add, body.mListIndex + 1);
        sStep.mFrameMovedGrid.QueryGrid(box, add);
    }
    else if (body.Has(BodyLiesOnOthers)) // none of them looks for it
    {
        sStep.mFreeGrid.QueryGrid(box, add);
        const auto addIfBelow = [&](PhysicsBody *other)
        {
            constexpr f32 kOffGround = 0.5f; // metres: vehicles drive over what lies on the road
            if (other->mIsCarrier && other->mBounds.y.mMax - body.mPosition.y > kOffGround)
            {
                add(other);
            }
        };
        sStep.mFrameMovedGrid.QueryGrid(box, addIfBelow);
    }
}

static void FillGrid(BroadphaseGrid &grid, BodyKind kind)
{
    grid.ResetGrid();
    for (PhysicsBody *body : GetActiveBodies())
    {
        if (body->mKind == kind && MeetsOtherActiveBodies(*body) && !body->Has(BodyUndisturbed))
        {
            grid.GridInsert(body, body->mBounds, body->mListIndex);
        }
    }
}

/// Sleepers need others only when one of them may be woken in this step: by something that moves near by, or by the
/// next one in their pile. All others get BodyUndisturbed.
static void FindUndisturbedBodies()
{
    ActivityMap &activity = sStep.mActivity;
    DynamicArray<PhysicsBody *> &sleepers = sStep.mSleepers;
    activity.Clear();
    sleepers.TruncateArray(0);
    for (PhysicsBody *body : GetActiveBodies())
    {
        body->mFlags &= ~BodyUndisturbed;
        if (body->TakesPart() && body->mKind == BodyKind::Free && body->Has(BodyAsleep))
        {
            body->mFlags |= sleepers.GrowAndAppend(body) ? BodyUndisturbed : 0u;
        }
        else if (body->TakesPart())
        {
            activity.Mark(GrowBounds(body->mBounds, kContactMargin));
        }
    }
    for (const PhysicsBody *body : GetOwnerMovedBodies())
    {
        if (body->TakesPart() && !body->Has(BodyAsleep))
        {
            activity.Mark(GrowBounds(body->mBounds, kContactMargin));
        }
    }
    for (bool hasSpread = true; std::exchange(hasSpread, false);)
    {
        u32 kept = 0;
        for (PhysicsBody *body : sleepers)
        {
            if (activity.IsMarked(body->mBounds))
            {
                body->mFlags &= ~BodyUndisturbed;
                activity.Mark(GrowBounds(body->mBounds, kContactMargin));
                hasSpread = true;
            }
            else
            {
                sleepers[kept++] = body;
            }
        }
        sleepers.TruncateArray(kept);
    }
}

static void FindPairs()
{
    const Span<PhysicsBody *const> bodies = GetActiveBodies();
    FindUndisturbedBodies();
    FillGrid(sStep.mFreeGrid, BodyKind::Free);
    const u32 batches = (bodies.mCount + kBodiesPerBatch - 1) / kBodiesPerBatch;
    sStep.mNearBodies.TruncateArray(batches);
    while (sStep.mNearBodies.GetCount() < batches && sStep.mNearBodies.GrowAndAppend(DynamicArray<NearBodies>()))
    {
    }
    const auto search = [bodies](u32 batch)
    {
        // A local list: those of neighbouring batches share a cache line.
        DynamicArray<NearBodies> pairs = std::move(sStep.mNearBodies[batch]);
        pairs.TruncateArray(0);
        for (u32 i = batch * kBodiesPerBatch; i < std::min((batch + 1) * kBodiesPerBatch, bodies.mCount); ++i)
        {
            if (bodies[i]->mKind == BodyKind::Free && bodies[i]->TakesPart() && !bodies[i]->Has(BodyUndisturbed))
            {
                FindNearBodies(*bodies[i], pairs);
            }
        }
        sStep.mNearBodies[batch] = std::move(pairs);
    };
    ParallelFor(sStep.mNearBodies.GetCount(), 1, search);
}

static void BuildIslands()
{
    IslandSet &islands = sStep.mIslands;
    islands.Begin();
    for (const PhysicsBody *body : GetActiveBodies())
    {
        if (IsAwakeFreeBody(*body))
        {
            islands.AddBodyToIsland(*body);
        }
    }
    for (const DynamicArray<NearBodies> &batch : sStep.mNearBodies)
    {
        for (const NearBodies &pair : batch)
        {
            islands.LinkPairToIsland(*pair.mFree, *pair.mOther);
            if (IsPairAwake(*pair.mFree, *pair.mOther))
            {
                islands.AddBodyToIsland(*pair.mFree);
            }
        }
    }
    UpdateJointsForSubStep(islands);
    LinkRagdolls(islands);
    islands.Finish();
}

static void ReportPairCollision(const BodyPair &pair)
{
    const PhysicsBody &a = *pair.mA, &b = *pair.mB;
    const u32 frame = gPhysicsWorld.mFrameCount;
    bool isNew;
    const CollisionEvent event{
        pair.mPoint, pair.mVelocity / kPhysicsStep, pair.mNormal, a.mOwner, a.mId, b.mOwner, b.mId};
    const PhysicsBody &bone = a.mRagdoll ? a : b, &other = a.mRagdoll ? b : a;
    if (bone.mRagdoll && (other.mRagdoll || !other.Has(BodyReportsContacts)))
    {
        return RecordStrongestImpact(*bone.mRagdoll, event); // one of all its bones is enough
    }
    u32 *lastReport = sReportedPairs.FindOrAddPair(a.mId, b.mId, frame, isNew);
    if (lastReport && std::exchange(*lastReport, frame) != frame)
    {
        QueueCollisionEvent(event);
    }
}

/// Does what the job's threads had to leave to the main thread.
static void FinishPairs(Span<const BodyPair> pairs)
{
    for (const BodyPair &pair : pairs)
    {
        if (pair.mIsShared)
        {
            ApplyContactEffects(*pair.mB, *pair.mA, -pair.mNormal);
        }
        if (pair.mIsReported)
        {
            ReportPairCollision(pair);
        }
    }
}

static void MoveFrameBodies()
{
    FrameMoveJob &job = sStep.mFrameMoves;
    const u32 count = job.Begin(sStep.mActiveGrid, sStep.mIslands);
    SetActiveBodySnapshot(&sStep.mActiveGrid);
    ParallelFor(count, 1, [&job](u32 index) { job.FrameMoveJobItem(sStep.mIslands.GetIsland(index), index); });
    SetActiveBodySnapshot(nullptr);
    for (u32 index = 0; index < count; ++index)
    {
        FinishPairs(job.GetTouches(index));
    }
    FillGrid(sStep.mFrameMovedGrid, BodyKind::FrameMoved); // they stay there for all steps of the frame
}

static void SolveIslands()
{
    const IslandSet &islands = sStep.mIslands;
    ParallelFor(islands.GetCount(), 1, [&islands](u32 index) { SolveIsland(islands.GetIsland(index)); });
    FinishPairs(islands.GetPairs());
}

/// Marks all owner-moved bodies as still. Their owners wake them with each move, and bodies that lean on them may fall
/// asleep.
static void SettleOwnerMovedBodies()
{
    const f32 seconds = f32(gPhysicsWorld.mSubSteps) * kPhysicsStep * gPhysicsWorld.mDilation;
    for (PhysicsBody *body : GetOwnerMovedBodies())
    {
        body->mFlags = (body->mFlags | BodyStill) & ~BodyKeptAwake;
        body->mStillTime += seconds;
    }
}

static void EndFrame()
{
    SettleOwnerMovedBodies();
    NoteObjectsMoved();
    sReportedPairs.RemoveStalePairs(gPhysicsWorld.mFrameCount);
    sAwakeBodies.TruncateArray(0);
    for (const PhysicsBody *body : GetActiveBodies())
    {
        if (IsAwakeFreeBody(*body) && !body->mRagdoll)
        {
            sAwakeBodies.GrowAndAppend(body->mId);
        }
        if (body->Has(BodyHasImpact) && !body->mRagdoll)
        {
            const StaticImpact &hit = body->mImpact;
            QueueCollisionEvent(
                {hit.mPoint, hit.mVelocity, hit.mNormal, body->mOwner, body->mId, kNoEntity, kNoBody, hit.mSurface});
        }
    }
    UpdateRagdollCarriers();
    ReportRagdollImpacts();
}

Span<const BodyId> GetAwakeBodies()
{
    return sAwakeBodies;
}

/// Takes whole steps out of the time that has come together. What is beyond the most that a frame makes is lost.
static u32 TakeSubSteps(f32 seconds)
{
    constexpr f32 kRounding = 1e-4f; // a frame as long as a step makes one
    const f32 steps = (gPhysicsWorld.mAccumulator + seconds) / kPhysicsStep;
    const f32 whole = __builtin_floorf(steps + kRounding);
    gPhysicsWorld.mAccumulator = std::max(steps - whole, 0.0f) * kPhysicsStep;
    return u32(std::min(whole, f32(kMostSubSteps)));
}

void StepPhysicsWorld(f32 seconds, f32 dilation)
{
    constexpr f32 kLeast = 1e-5f;
    ResetEventList();
    const u32 steps = seconds >= kLeast && dilation >= kLeast ? TakeSubSteps(seconds) : 0;
    gPhysicsWorld.mFrameSeconds += seconds;
    if (steps == 0)
    {
        return;
    }
    gPhysicsWorld.mDilation = dilation;
    gPhysicsWorld.mSubSteps = steps;
    BeginFrame();
    MoveFrameBodies();
    for (u32 step = 0; step < steps; ++step)
    {
        gPhysicsWorld.mIsFirstSubStep = step == 0;
        ApplyForceVolumes();
        StepRagdolls();
        IntegrateBodies();
        FindPairs();
        BuildIslands();
        SolveIslands();
    }
    EndFrame();
    gPhysicsWorld.mFrameSeconds = 0;
}

void PhysicsFrameTask()
{
    const f32 dilation = gFrameTimer.mPaused ? 0 : std::min(gFrameTimer.mTimeScale, 1.0f);
    StepPhysicsWorld(dilation > 0 ? gFrameTimer.mScaledFrameTime / dilation : 0, dilation);
}

void InitPhysicsWorld()
{
    StartStaticWorld();
    StartRagdollDefinitions();
}

void ResetPhysicsWorld()
{
    ReleaseAllRagdollSlots();
    DestroyAllForceVolumes();
    ClearJointTables();
    DestroyAllRagdolls();
    DestroyAllPhysicsComponents();
    ResetEventList();
    sReportedPairs.FreeAllPairs();
    FreeIslandArena();
    sStep = StepMemory();
    gPhysicsWorld = {};
}

void ResetGrids()
{
    ResetEventList();
    MarkPassiveGridsDirty();
}

void ShutdownPhysicsWorld()
{
    ResetPhysicsWorld();
    FreeStaticCollisionQuads();
    ClearRagdollDefinitions();
}

u64 HashPhysicsState()
{
    u64 hash = 0xcbf29ce484222325u;
    const auto add = [&hash](const Vector3 &v)
    {
        for (u32 axis = 0; axis < 3; ++axis)
        {
            hash = (hash ^ std::bit_cast<u32>(v[axis])) * 0x100000001b3u;
        }
    };
    for (const PhysicsBody *body : GetActiveBodies())
    {
        add(body->mPosition);
        add(body->mRotation.mAxes[0]);
        add(body->mRotation.mAxes[1]);
        add(body->mLinearVelocity);
        add(body->mAngularVelocity);
    }
    return hash;
}
}
