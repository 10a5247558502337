#pragma once

// How a tree looks for an entity nearby: who or what counts, how each is rated, and which of the best is taken.

#include "ai/behaviour/node_parameter.h"
#include "core/containers/dynamic_array.h"

namespace Kovra
{
class BaseEntity;
class BehaviourTask;
class NodeFields;

/// Rates what was found between -1 and 1. Below 0 it is out.
struct QueryScorer
{
    enum Kind : u32 // stored
    {
        IsOfClass = 0,    // mWord
        HasBlueprint = 1, // first parameter
        IsEntity = 2,     // first; or, without mFlag, isn't
        IsInSight = 3,    // of the first, a place, over the graph of ways; or, without mFlag, isn't
        Distance = 4,     // between the first and the second, to the third. mWord: its Curve
        Direction = 5,    // from the first, as from the second to the third; best angle and the widest one, degrees
        Covers = 6,       // from the first. mFlag: and can lean out to it
        Chance = 7,       // to be left out: the first
        IsInSameZone = 9, // as the first
        SniperPointLoad = 100000,
        SniperPointBalance = 100001,
        IsLinked = 100002, // with the tactical node that is the first
        Faces = 100003,    // the first
        HasRoom = 100004,  // behind the cover
        IsNoted = 100005,  // by the squad; or, without mFlag, isn't
        IsNotHeld = 100006,
        IsDead = 100007, // or, without mFlag, isn't
    };

    /// Of distances. Stored numbers.
    enum Curve : u32
    {
        AllAreEqual = 0,
        NearerIsBetter = 1,
        FartherIsBetter = 2,
        MiddleIsBest = 3,
    };

    void Transfer(NodeFields &fields);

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

    /// By the version of the node that it belongs to.
    void Transfer(NodeFields &fields, u32 version);
    /// False: there is none.
    bool Run(BehaviourTask &task, EntityRefValue &outFound) const;

    NodeParameter mRadius{MakeFloatValue(50)}; // metres
    NodeParameter mCentre{MakeValue(&TypedValue::AssignVector3Value, Vector3())};
    u32 mSource = 2;
    bool mTakesUsed = false;
    DynamicArray<QueryScorer> mScorers;
    u32 mSelector = 0;
    NodeParameter mAmount;
    NodeParameter mResult; // where it is written to

private:
    void TransferSource(NodeFields &fields);
};
}
