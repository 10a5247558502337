#include "physics/physics_world.h"

#include "core/memory/block_pool.h"

#include <algorithm>

namespace Kovra
{
namespace
{
using BodyList = DynamicArray<PhysicsBody *>;

/// An id is the number of a slot and, above it, how often the slot has been taken.
constexpr u32 kSlotBits = 18;
constexpr u32 kMostSlots = 1u << kSlotBits;
constexpr u32 kMostGenerations = 1u << (31 - kSlotBits);
constexpr u32 kNoSlot = ~0u;

struct BodySlot
{
    PhysicsBody *mBody = nullptr;
    u32 mGeneration = 0;
    u32 mNextFree = kNoSlot;
};

/// Bodies that the world doesn't move. Their grid lasts until one of them changes.
struct PassiveBodies
{
    BodyList mBodies;
    BroadphaseGrid mGrid;
    bool mIsDirty = false;
};
}

PhysicsWorld gPhysicsWorld;

static BlockPool sBodyPool(64, sizeof(PhysicsBody), PoolUse::OneThread);
static DynamicArray<BodySlot> sSlots;
static u32 sFirstFreeSlot = kNoSlot;

static BodyList sActive;
static PassiveBodies sFixed, sOwnerMoved;
static BodyList sCarriers;
static const BroadphaseGrid *sSnapshot = nullptr;

static BodyList &GetList(BodyKind kind)
{
    return kind == BodyKind::Fixed ? sFixed.mBodies : kind == BodyKind::OwnerMoved ? sOwnerMoved.mBodies : sActive;
}

/// The list must have room.
static void EnterList(PhysicsBody &body, BodyKind kind)
{
    body.mKind = kind;
    body.mListIndex = GetList(kind).GetCount();
    GetList(kind).AppendToArray(&body);
    MarkBodyGridDirty(body);
    // Only the solver's contacts need the lists of edges and corners.
    body.mTriangleCache.mHasOutlines = kind == BodyKind::Free;
    EmptyTriangleCache(body.mTriangleCache);
    if (kind == BodyKind::FrameMoved)
    {
        WakePhysicsBody(body); // and for good: its owner decides when it moves
    }
}

static void LeaveList(PhysicsBody &body)
{
    BodyList &list = GetList(body.mKind);
    PhysicsBody *last = list[list.GetCount() - 1];
    last->mListIndex = body.mListIndex;
    list[body.mListIndex] = last;
    list.TruncateArray(list.GetCount() - 1);
    MarkBodyGridDirty(body);
}

static bool ReserveSlot()
{
    if (sFirstFreeSlot == kNoSlot && sSlots.GetCount() < kMostSlots && sSlots.GrowAndAppend({}))
    {
        sFirstFreeSlot = sSlots.GetCount() - 1;
    }
    return sFirstFreeSlot != kNoSlot;
}

PhysicsBody *CreateBody(BodyKind kind)
{
    void *memory = ReserveSlot() && GetList(kind).GrowArray() ? sBodyPool.BlockPoolAllocate() : nullptr;
    if (!memory)
    {
        return nullptr;
    }
    PhysicsBody *body = new (memory) PhysicsBody;
    BodySlot &slot = sSlots[sFirstFreeSlot];
    slot.mBody = body;
    slot.mGeneration = slot.mGeneration % (kMostGenerations - 1) + 1;
    body->mId = BodyId(slot.mGeneration << kSlotBits | sFirstFreeSlot);
    sFirstFreeSlot = slot.mNextFree;
    EnterList(*body, kind);
    return body;
}

PhysicsBody *FindPhysicsBodyById(BodyId id)
{
    const u32 index = u32(id) % kMostSlots;
    return index < sSlots.GetCount() && sSlots[index].mGeneration == u32(id) >> kSlotBits ? sSlots[index].mBody
                                                                                          : nullptr;
}

PhysicsBody *FindBodyOfOwner(EntityId owner)
{
    const auto isOwned = [owner](const BodySlot &slot)
    { return slot.mBody && slot.mBody->mOwner == owner && !slot.mBody->mRagdoll; };
    const BodySlot *found = std::find_if(sSlots.begin(), sSlots.end(), isOwned);
    return owner != kNoEntity && found != sSlots.end() ? found->mBody : nullptr;
}

static void FreeBody(PhysicsBody *body)
{
    body->~PhysicsBody();
    sBodyPool.BlockPoolFree(body);
}

void DestroyBodyById(BodyId id)
{
    PhysicsBody *body = FindPhysicsBodyById(id);
    if (!body)
    {
        return;
    }
    DetachBodyTracker(*body);
    WakeBodiesAround(*body);
    LeaveList(*body);
    FreeBody(body);
    const u32 index = u32(id) % kMostSlots;
    sSlots[index].mBody = nullptr;
    sSlots[index].mNextFree = std::exchange(sFirstFreeSlot, index);
}

void DestroyAllBodies()
{
    for (const BodySlot &slot : sSlots)
    {
        if (slot.mBody)
        {
            FreeBody(slot.mBody);
        }
    }
    sSlots.ClearBuffer();
    sFirstFreeSlot = kNoSlot;
    sActive.ClearBuffer();
    sCarriers.ClearBuffer();
    sFixed = PassiveBodies();
    sOwnerMoved = PassiveBodies();
}

u32 GetBodyCount()
{
    return sActive.GetCount() + sFixed.mBodies.GetCount() + sOwnerMoved.mBodies.GetCount();
}

bool SetBodyKind(PhysicsBody &body, BodyKind kind)
{
    if (!GetList(kind).GrowArray())
    {
        return false;
    }
    if (body.mKind == BodyKind::Free)
    {
        body.mCarrier = kNoBody; // only people who are held stay on theirs
    }
    LeaveList(body);
    EnterList(body, kind);
    StopBody(body);
    ComputeInverseInertia(body);
    return true;
}

Span<PhysicsBody *const> GetActiveBodies()
{
    return sActive;
}

Span<PhysicsBody *const> GetOwnerMovedBodies()
{
    return sOwnerMoved.mBodies;
}

void TrackBodyAsCarrier(PhysicsBody &body)
{
    if (!body.mIsCarrier && sCarriers.GrowAndAppend(&body))
    {
        body.mIsCarrier = true;
        body.mTracker = {body.mRotation, body.mRotation, body.mPosition, body.mPosition};
    }
}

void DetachBodyTracker(PhysicsBody &body)
{
    if (body.mIsCarrier)
    {
        body.mIsCarrier = false;
        sCarriers.RemoveArrayElements(u32(std::find(sCarriers.begin(), sCarriers.end(), &body) - sCarriers.begin()));
    }
}

void UpdateBodyTrackers()
{
    for (PhysicsBody *body : sCarriers)
    {
        body->mTracker = {body->mTracker.mRotation, body->mRotation, body->mTracker.mPosition, body->mPosition};
    }
}

void MarkBodyGridDirty(const PhysicsBody &body)
{
    sFixed.mIsDirty |= body.mKind == BodyKind::Fixed;
    sOwnerMoved.mIsDirty |= body.mKind == BodyKind::OwnerMoved;
}

void MarkPassiveGridsDirty()
{
    sFixed.mIsDirty = sOwnerMoved.mIsDirty = true;
}

static void RefreshGrid(PassiveBodies &passive, u32 excludingFlags)
{
    if (!passive.mIsDirty)
    {
        return;
    }
    passive.mIsDirty = false;
    passive.mGrid.ResetGrid();
    for (PhysicsBody *body : passive.mBodies)
    {
        if (body->TakesPart() && !body->Has(excludingFlags))
        {
            passive.mGrid.GridInsert(body, body->mBounds);
        }
    }
}

void RefreshPassiveGrids()
{
    RefreshGrid(sFixed, 0);
    RefreshGrid(sOwnerMoved, BodyPassesOthers);
}

const BroadphaseGrid &GetStaticGrid()
{
    return sFixed.mGrid;
}

const BroadphaseGrid &GetSecondListGrid()
{
    return sOwnerMoved.mGrid;
}

void SetActiveBodySnapshot(const BroadphaseGrid *grid)
{
    sSnapshot = grid;
}

/// The snapshot doesn't contain bodies that pass others.
template <class Visit>
static void VisitActiveBodies(const Bounds &box, bool withPassing, Visit &&visit)
{
    if (sSnapshot)
    {
        sSnapshot->QueryGrid(box, visit);
        return;
    }
    for (PhysicsBody *body : sActive)
    {
        if (body->mBounds.Overlaps(box) && body->TakesPart() && (withPassing || !body->Has(BodyPassesOthers)))
        {
            visit(body);
        }
    }
}

template <class Visit>
static void VisitBodies(const Bounds &box, u16 kinds, Visit &&visit)
{
    RefreshPassiveGrids();
    if (kinds & SweepFixedBodies)
    {
        sFixed.mGrid.QueryGrid(box, visit);
    }
    if (kinds & SweepOwnerMovedBodies)
    {
        sOwnerMoved.mGrid.QueryGrid(box, visit);
    }
    const auto visitIfAsked = [&](PhysicsBody *body)
    {
        if (kinds & (body->mKind == BodyKind::Free ? SweepFreeBodies : SweepFrameMovedBodies) && !body->mRagdoll)
        {
            visit(body);
        }
    };
    if (kinds & (SweepFreeBodies | SweepFrameMovedBodies))
    {
        VisitActiveBodies(box, kinds & SweepPassingBodies, visitIfAsked);
    }
}

void QueryBodiesInBox(DynamicArray<PhysicsBody *> &outBodies, const Bounds &box, u16 kinds)
{
    outBodies.TruncateArray(0);
    VisitBodies(box, kinds, [&outBodies](PhysicsBody *body) { outBodies.GrowAndAppend(body); });
}

bool TestOrientedBoxAgainstGrids(const OrientedBox &box, u16 kinds, BodyId ignored)
{
    bool isMet = false;
    const auto test = [&](const PhysicsBody *body)
    { isMet = isMet || (body->mId != ignored && IntersectOrientedBoxes(box, body->GetBox())); };
    VisitBodies(GetOrientedBoxBounds(box), kinds, test);
    return isMet;
}

void WakeBodiesAround(PhysicsBody &body)
{
    if (std::exchange(body.mMayHoldSleepers, false))
    {
        constexpr f32 kReach = 0.02f; // bodies at rest are closer than that
        const auto wake = [&body](PhysicsBody *other)
        {
            const bool ridesAlong =
                other->mRagdoll && other->mCarrier == body.mId && body.mIsCarrier && body.TakesPart();
            if (!ridesAlong)
            {
                WakePhysicsBody(*other);
            }
        };
        VisitActiveBodies(GrowBounds(body.mBounds, kReach), true, wake);
    }
}
}
