#pragma once

// How a behaviour tree's node wants routes to be found. Stored with the node, and given to a route when a task requests
// one.

#include "ai/behaviour/node_parameter.h"

namespace Kovra
{
/// Stored numbers.
enum class RouteSettingsKind : u32
{
    Tactical = 10,
    Ring = 11,
    Flee = 50,
    TacticalFlee = 51,
    FleeAlong = 52,
    FleeWithin = 53,
    Reach = 100,
    ReachAlong = 101,
    ReachDistance = 102,
    Unseen = 1000,
    Spot = 1001,
    SpotAlong = 1002,
    Smoothing = 1004,
};

class RouteSettings
{
public:
    explicit RouteSettings(RouteSettingsKind kind) : mKind(kind) {}
    virtual ~RouteSettings() = default;

    /// If the record has another version, the rest keeps its defaults.
    virtual void TransferFields(RecordFields &fields) const;
    virtual bool IsKindOf(RouteSettingsKind kind) const { return kind == mKind; }

    const RouteSettingsKind mKind;
};

/// Extra costs of links, each of which can be off.
struct TacticalSettings
{
    void TransferFields(RecordFields &fields) const;

    bool mTestsSight = false;
    f32 mSightWeight = 1;
    bool mWantsVisible = false; // from the reference position
    NodeParameter mReference{MakeVector3Value({})};

    bool mTestsClearance = false;
    f32 mClearanceWeight = 1;
    f32 mPreferredClearance = 0; // metres

    bool mAvoids = false;
    f32 mAvoidWeight = 1;
    NodeParameter mAvoidRadius{MakeFloatValue(0)};
    NodeParameter mAvoidPosition{MakeVector3Value({})};
};

class TacticalRouteSettings : public RouteSettings
{
public:
    TacticalRouteSettings() : RouteSettings(RouteSettingsKind::Tactical) {}
    void TransferFields(RecordFields &fields) const override;

    TacticalSettings mTactics;
};

class RingRouteSettings : public RouteSettings
{
public:
    RingRouteSettings() : RouteSettings(RouteSettingsKind::Ring) {}
    void TransferFields(RecordFields &fields) const override;

    NodeParameter mCentre{MakeVector3Value({})};
    f32 mRadius = 5;
    f32 mInsideWeight = 1;
    f32 mOutsideWeight = 1;
};

class FleeRouteSettings : public RouteSettings
{
public:
    explicit FleeRouteSettings(RouteSettingsKind kind = RouteSettingsKind::Flee) : RouteSettings(kind) {}
    void TransferFields(RecordFields &fields) const override;
    bool IsKindOf(RouteSettingsKind kind) const override { return kind == mKind || kind == RouteSettingsKind::Flee; }

    NodeParameter mThreat{MakeVector3Value({})};
    f32 mDistance = 20;
    TacticalSettings mTactics;                       // TacticalFlee
    NodeParameter mDirection{MakeVector3Value({})};  // FleeAlong
    f32 mAreaRadius = 20;                            // FleeWithin
    NodeParameter mAreaCentre{MakeVector3Value({})}; // FleeWithin
};

/// For searches of everything nearby.
class ReachRouteSettings : public RouteSettings
{
public:
    explicit ReachRouteSettings(RouteSettingsKind kind = RouteSettingsKind::Reach) : RouteSettings(kind) {}
    void TransferFields(RecordFields &fields) const override;
    bool IsKindOf(RouteSettingsKind kind) const override;

    f32 mCostLimit = 20;
    NodeParameter mDirection{MakeVector3Value({})}; // ReachAlong, ReachDistance
    f32 mDistance = 20;                             // ReachDistance
    bool mWantsVisible = true;                      // Spot, SpotAlong
    NodeParameter mFrom, mTo;                       // SpotAlong
};

class UnseenRouteSettings : public RouteSettings
{
public:
    UnseenRouteSettings() : RouteSettings(RouteSettingsKind::Unseen) {}
    void TransferFields(RecordFields &fields) const override;

    NodeParameter mWatched; // avoids being seen from there
};

class SmoothingRouteSettings : public RouteSettings
{
public:
    SmoothingRouteSettings() : RouteSettings(RouteSettingsKind::Smoothing) {}
    void TransferFields(RecordFields &fields) const override;

    NodeParameter mJitters;
};

/// Returns null for a kind that doesn't exist. The caller owns the result.
RouteSettings *CreateRouteSettings(RouteSettingsKind kind);
}
