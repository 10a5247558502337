#pragma once

// How a behaviour tree searches for an entity nearby: which ones count, how each is scored, and which of the best is
// taken.

#include "ai/behaviour/node_parameter.h"
#include "core/containers/dynamic_array.h"

namespace Kovra
{
class BaseEntity;
class BehaviourTask;
class NodeFields;

/// Scores a candidate between -1 and 1. Below 0 it is ruled out.
struct QueryScorer
{
    enum Kind : u32 // stored
    {
        IsOfClass = 0,    // mWord
        HasBlueprint = 1, // first parameter
        IsEntity = 2,     // the first parameter; inverted without mFlag
        IsInSight = 3,    // from the first parameter, a position, by the navigation graph; inverted without mFlag
        Distance = 4,     // to the third: between the first and the second, metres. mWord: its Curve
        Direction = 5,    // from the first, against the line from second to third: best and widest angle, degrees
        Covers = 6,       // from the first. mFlag: and allows leaning out towards it
        Chance = 7,       // of being left out: the first, 0 to 1
        IsInSameZone = 9, // as the first, a position
        SniperPointLoad = 100000,
        SniperPointBalance = 100001,
        IsLinked = 100002, // to the first, a tactical node
        Faces = 100003,    // the first
        HasRoom = 100004,  // behind the cover
        IsNoted = 100005,  // by the squad; inverted without mFlag
        IsNotHeld = 100006,
        IsDead = 100007, // inverted without mFlag
    };

    /// How distances are scored. Stored numbers.
    enum Curve : u32
    {
        AllAreEqual = 0,
        NearerIsBetter = 1,
        FartherIsBetter = 2,
        MiddleIsBest = 3,
    };

    void Transfer(NodeFields &fields) const;

    Kind mKind{};
    f32 mWeight = 1;
    u32 mWord = 0;
    EntityId mEntity = kNoEntity; // for records
    bool mFlag = false;
    NodeParameter mParameters[5];
};

struct NodeQuery
{
    static constexpr u32 kOtherSide = 1000; // a source: all characters who aren't on the players' side

    /// version: of the node that it belongs to.
    void Transfer(NodeFields &fields, u32 version) const;
    /// Returns false if nothing was found.
    bool Run(BehaviourTask &task, EntityRefValue &outFound) const;

    NodeParameter mRadius{MakeFloatValue(50)}; // metres
    NodeParameter mCentre{MakeValue(&TypedValue::AssignVector3Value, Vector3())};
    u32 mSource = 2;
    bool mTakesUsed = false;
    DynamicArray<QueryScorer> mScorers;
    u32 mSelector = 0;
    NodeParameter mAmount;
    NodeParameter mResult; // where the found entity is written

private:
    void TransferSource(NodeFields &fields) const;
};
}
