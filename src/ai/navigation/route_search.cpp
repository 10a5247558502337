#include "ai/navigation/route_search.h"

#include "ai/navigation/nav_store.h"
#include "ai/navigation/route_settings.h"
#include "core/memory/aligned.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace Kovra
{
static DynamicArray<SearchRecord> sRecords;

// Search records

/// Makes an integer that sorts like the number.
static u32 MakeHeapKey(f32 value)
{
    const u32 bits = std::bit_cast<u32>(value);
    return bits >> 31 ? ~bits : bits | 0x80000000;
}

void SearchRecord::Put(u32 place, u32 key, u32 node)
{
    mHeap[place] = {key, node};
    mHeapPlaces[node] = static_cast<u16>(place);
}

void SearchRecord::SiftUp(u32 place, u32 key, u32 node, bool passesEqual)
{
    while (place > 1 && (mHeap[place / 2].mKey > key || (passesEqual && mHeap[place / 2].mKey == key)))
    {
        Put(place, mHeap[place / 2].mKey, mHeap[place / 2].mNode);
        place /= 2;
    }
    Put(place, key, node);
}

void SearchRecord::SiftDown(u32 place, u32 key, u32 node)
{
    for (;;)
    {
        u32 child = place * 2;
        child += child < mHeapSize && mHeap[child + 1].mKey < mHeap[child].mKey;
        if (child > mHeapSize || mHeap[child].mKey >= key)
        {
            break;
        }
        Put(place, mHeap[child].mKey, mHeap[child].mNode);
        place = child;
    }
    Put(place, key, node);
}

void SearchRecord::Push(u32 node)
{
    SiftUp(++mHeapSize, MakeHeapKey(mEntries[node].mCost + mEntries[node].mHeuristic), node, true);
}

u32 SearchRecord::Pop()
{
    if (mHeapSize == 0)
    {
        return kNoEntry;
    }
    const u32 top = mHeap[1].mNode;
    const HeapSlot last = mHeap[mHeapSize--];
    if (mHeapSize > 0)
    {
        SiftDown(1, last.mKey, last.mNode);
    }
    mHeapPlaces[top] = 0;
    return top;
}

void SearchRecord::Reposition(u32 node)
{
    SiftUp(mHeapPlaces[node], MakeHeapKey(mEntries[node].mCost + mEntries[node].mHeuristic), node, false);
}

static bool MakeRecord(u32 capacity, SearchRecord &outRecord)
{
    const u32 words = (capacity + 63) / 64;
    const size_t size = words * sizeof(u64) + capacity * (sizeof(SearchRecord::Entry) + sizeof(u16)) +
                        (capacity + 1) * sizeof(SearchRecord::HeapSlot);
    u8 *block = static_cast<u8 *>(AllocHeap(size));
    if (!block)
    {
        return false;
    }
    outRecord.mVisited = reinterpret_cast<u64 *>(block);
    outRecord.mEntries = reinterpret_cast<SearchRecord::Entry *>(block + words * sizeof(u64));
    outRecord.mHeap = reinterpret_cast<SearchRecord::HeapSlot *>(outRecord.mEntries + capacity);
    outRecord.mHeapPlaces = reinterpret_cast<u16 *>(outRecord.mHeap + capacity + 1);
    outRecord.mCapacity = capacity;
    return true;
}

/// Records are identified by their memory blocks, as the array that holds them may grow while some are in use.
SearchRecord *AcquireSearchRecord(u32 nodeCount)
{
    SearchRecord *best = nullptr;
    for (SearchRecord &record : sRecords)
    {
        if (!record.mIsInUse && record.mCapacity >= nodeCount && (!best || record.mCapacity < best->mCapacity))
        {
            best = &record;
        }
    }
    SearchRecord made;
    if (!best && sRecords.GetCount() < sRecords.GetCapacity() && MakeRecord(nodeCount, made))
    {
        sRecords.AppendToArray(made);
        best = &sRecords[sRecords.GetCount() - 1];
    }
    if (best)
    {
        std::memset(best->mVisited, 0, (best->mCapacity + 63) / 64 * sizeof(u64));
        best->mHeapSize = 0;
        best->mIsInUse = true;
    }
    return best;
}

void FreeSearchRecords()
{
    for (SearchRecord &record : sRecords)
    {
        FreeHeap(record.mVisited);
    }
    constexpr u32 kMostRecords = 256; // simultaneous searches
    sRecords.ClearBuffer();
    static_cast<void>(sRecords.ReserveArray(kMostRecords));
}

void PrepareSearchRecords()
{
    constexpr u32 kAtOnce = 64;          // enough when a whole garrison is called
    constexpr u32 kMostMemory = 8 << 20; // bytes
    constexpr u32 kEach = sizeof(SearchRecord::Entry) + sizeof(SearchRecord::HeapSlot) + sizeof(u16);
    const u32 nodes = std::max(GetNavNodeCount(), 1u);
    for (u32 left = std::min(kAtOnce, kMostMemory / (nodes * kEach)); left > 0; --left)
    {
        SearchRecord record;
        if (sRecords.GetCount() == sRecords.GetCapacity() || !MakeRecord(nodes, record))
        {
            return;
        }
        std::memset(record.mEntries, 0, nodes * kEach); // writes to it, so that the system provides it now
        sRecords.AppendToArray(record);
    }
}

// Common to all searches

bool SearchRoute::BeginSearch()
{
    GiveRecordBack();
    mRevision = GetNavRevision();
    mRecord = IsRouteValid() ? AcquireSearchRecord(GetNavNodeCount()) : nullptr;
    mState = mRecord ? RouteState::Running : RouteState::Failed;
    if (!mRecord)
    {
        return false;
    }
    mRecord->MarkVisited(mStartNode);
    mRecord->mEntries[mStartNode] = {0, 0, SearchRecord::kNoEntry};
    return true;
}

void SearchRoute::GiveRecordBack()
{
    if (mRecord)
    {
        mRecord->mIsInUse = false;
        mRecord = nullptr;
    }
}

bool SearchRoute::End(bool isDone)
{
    GiveRecordBack();
    mRevision = GetNavRevision();
    mState = isDone ? RouteState::Done : RouteState::Failed;
    return false;
}

RouteState SearchRoute::StepRoute(u32 budget)
{
    budget = std::max(budget, 1u);
    while (mState == RouteState::Running && mRecord && budget > 0 && ExpandNext())
    {
        --budget;
    }
    return mState;
}

void SearchRoute::CancelRoute()
{
    GiveRecordBack();
    mState = RouteState::Done;
}

bool SearchRoute::IsRouteInvalidated(Span<const u16> changedNodes) const
{
    if (mRevision == GetNavRevision() || mState != RouteState::Running)
    {
        return false;
    }
    return !mRecord ||
           std::any_of(changedNodes.begin(), changedNodes.end(), [this](u16 node) { return mRecord->IsVisited(node); });
}

bool SearchRoute::RejectLink(const ExpansionFrame &frame) const
{
    return !GetFilter().AcceptLink(*frame.mLink);
}

/// Calls visit(frame) for the links that lead to a node and aren't refused.
template <class Reject, class Visit>
static void VisitLinks(u32 node, f32 cost, Reject &&reject, Visit &&visit)
{
    for (const NavLink &link : GetNavNode(node)->GetLinks())
    {
        const ExpansionFrame frame = {node, &link, link.mTarget, cost};
        if (GetNavNode(link.mTarget) && !reject(frame))
        {
            visit(frame);
        }
    }
}

// Path to a goal

RouteState PathRoute::StartRoute()
{
    if (!IsRouteValid())
    {
        GiveRecordBack();
        return mState = RouteState::Failed;
    }
    if (IsGoal(mStartNode))
    {
        GiveRecordBack();
        const bool isMade = mPath->GrowAndAppend(
            {.mPosition = GetNavNode(mStartNode)->mPosition, .mNode = static_cast<u16>(mStartNode), .mIsNode = true});
        End(isMade && FinishPath());
        return mState;
    }
    if (BeginSearch())
    {
        mRecord->mEntries[mStartNode].mHeuristic = Heuristic(mStartNode);
        mRecord->Push(mStartNode);
    }
    return mState;
}

bool PathRoute::ExpandNext()
{
    const u32 node = mRecord->Pop();
    if (node == SearchRecord::kNoEntry)
    {
        return End(false);
    }
    if (IsGoal(node))
    {
        bool isMade = true;
        u32 count = 0;
        for (u32 at = node; at != SearchRecord::kNoEntry; at = mRecord->mEntries[at].mParent)
        {
            ++count;
        }
        isMade = mPath->ReserveArray(count + 2); // with room for start and goal
        for (u32 at = node; isMade && at != SearchRecord::kNoEntry; at = mRecord->mEntries[at].mParent)
        {
            mPath->AppendToArray(
                {.mPosition = GetNavNode(at)->mPosition, .mNode = static_cast<u16>(at), .mIsNode = true});
        }
        std::reverse(mPath->begin(), mPath->end());
        return End(isMade && FinishPath());
    }
    SearchRecord &record = *mRecord;
    const f32 cost = record.mEntries[node].mCost;
    for (const NavLink &link : gNavNodes.mData[node].GetLinks())
    {
        // Most links lead back to a node that is cheaper to reach already. Skip these early.
        const u32 target = link.mTarget;
        if (target >= gNavNodes.mCount)
        {
            continue;
        }
        SearchRecord::Entry &entry = record.mEntries[target];
        const bool isVisited = record.IsVisited(target);
        const ExpansionFrame frame = {node, &link, target, cost};
        if ((isVisited && cost >= entry.mCost) || RejectLink(frame))
        {
            continue;
        }
        const f32 total = cost + LinkCost(frame);
        if (!(total >= cost) || (isVisited && total >= entry.mCost))
        {
            continue;
        }
        entry = {total, isVisited ? entry.mHeuristic : Heuristic(target), node};
        if (isVisited && record.mHeapPlaces[target] != 0)
        {
            record.Reposition(target);
        }
        else
        {
            record.MarkVisited(target);
            record.Push(target);
        }
    }
    return true;
}

bool PathRoute::FinishPath()
{
    return FillPathLinks() && PrependStartPoint() && AppendGoalPoint();
}

bool PathRoute::FillPathLinks()
{
    NavPath &path = *mPath;
    for (u32 i = 0; i + 1 < path.GetCount(); ++i)
    {
        const Span<NavLink> links = GetNavNode(path[i].mNode)->GetLinks();
        u32 link = 0;
        while (link < links.mCount && links[link].mTarget != path[i + 1].mNode)
        {
            ++link;
        }
        if (link == links.mCount)
        {
            return false;
        }
        path[i].mLink = static_cast<u8>(link);
    }
    return true;
}

static u16 GetNodeUnder(u16 node, const Vector3 &position)
{
    return IsPointOnNavNode(*GetNavNode(node), position) ? node : kNoNavNode;
}

bool PathRoute::PrependStartPoint()
{
    const u16 first = (*mPath)[0].mNode;
    return mPath->ReserveArray(mPath->GetCount() + 1) &&
           mPath->InsertArrayElement(0, {.mPosition = mStart, .mNode = GetNodeUnder(first, mStart)});
}

bool PathRoute::AppendGoalPoint()
{
    const u16 last = (*mPath)[mPath->GetCount() - 1].mNode;
    return GetNavNode(last) && mPath->GrowAndAppend({.mPosition = mGoal, .mNode = GetNodeUnder(last, mGoal)});
}

// Everything nearby

void FloodRoute::ApplySettings(const RouteSettings &settings, BehaviourTask &)
{
    if (settings.IsKindOf(RouteSettingsKind::Reach))
    {
        mCostLimit = static_cast<const ReachRouteSettings &>(settings).mCostLimit;
    }
}

// The heap's slots serve as a queue here.

RouteState FloodRoute::StartRoute()
{
    if (BeginSearch())
    {
        mRead = 0;
        mRecord->mHeap[mRecord->mHeapSize++].mNode = mStartNode;
    }
    return mState;
}

bool FloodRoute::ExpandNext()
{
    if (mRead == mRecord->mHeapSize)
    {
        return End(true);
    }
    const u32 node = mRecord->mHeap[mRead++].mNode;
    const f32 cost = mRecord->mEntries[node].mCost;
    if (VisitNode({.mNode = node, .mCost = cost}))
    {
        return End(true);
    }
    VisitLinks(
        node,
        cost,
        [this](const ExpansionFrame &frame) { return mRecord->IsVisited(frame.mTarget) || RejectLink(frame); },
        [&](const ExpansionFrame &frame)
        {
            const f32 total = cost + frame.GetLinkCost();
            if (total <= mCostLimit)
            {
                mRecord->MarkVisited(frame.mTarget);
                mRecord->mEntries[frame.mTarget].mCost = total;
                mRecord->mHeap[mRecord->mHeapSize++].mNode = frame.mTarget;
            }
        });
    return true;
}

// Everything nearby, nearest first

f32 GetTurnCost(const ExpansionFrame &frame, const Vector3 &from, const Vector3 &direction)
{
    constexpr f32 kNothing = 0.01f;
    Vector3 way = frame.GetTargetPosition() - from;
    if (Dot3(way, way) < kNothing * kNothing)
    {
        way = frame.GetTargetPosition() - frame.GetNodePosition();
    }
    return 1 - Dot3(direction, Normalised(way));
}

void ExpansionRoute::ApplySettings(const RouteSettings &settings, BehaviourTask &owner)
{
    if (settings.IsKindOf(RouteSettingsKind::ReachAlong))
    {
        EvaluateVector(static_cast<const ReachRouteSettings &>(settings).mDirection, owner, mDirection);
    }
}

RouteState ExpansionRoute::StartRoute()
{
    if (BeginSearch())
    {
        mRecord->Push(mStartNode);
    }
    return mState;
}

bool ExpansionRoute::RejectLink(const ExpansionFrame &frame) const
{
    const Vector3 way = frame.GetTargetPosition() - mCentre;
    return Dot3(way, way) > mSquaredRadius;
}

f32 ExpansionRoute::LinkCost(const ExpansionFrame &frame) const
{
    return GetTurnCost(frame, mCentre, mDirection);
}

bool ExpansionRoute::ExpandNext()
{
    const u32 node = mRecord->Pop();
    if (node == SearchRecord::kNoEntry || VisitNode({.mNode = node, .mCost = mRecord->mEntries[node].mCost}))
    {
        return End(true);
    }
    const f32 cost = mRecord->mEntries[node].mCost;
    VisitLinks(
        node,
        cost,
        [this](const ExpansionFrame &frame) { return mRecord->IsVisited(frame.mTarget) || RejectLink(frame); },
        [&](const ExpansionFrame &frame)
        {
            const f32 step = LinkCost(frame);
            if (step >= 0)
            {
                mRecord->MarkVisited(frame.mTarget);
                mRecord->mEntries[frame.mTarget] = {cost + step, 0, node};
                mRecord->Push(frame.mTarget);
            }
        });
    return true;
}
}
