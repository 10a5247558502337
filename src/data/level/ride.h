#pragma once

#include "data/level/plan.h"
#include "entity/classes/nodes/spline_entity.h"

namespace Kovra
{
class LinkSets;
struct EventLinkSet;
struct NavGraph;

/// Returns a marker that fires a set of links during a ride. time: fraction of the ride's duration.
SplineEntity::Marker MakeMarker(LinkSets &links, f32 time, EventLinkSet &&set);

/// The path of a lift, which stops at both ends.
struct Ride
{
    EntityId mPath = kNoEntity, mStart = kNoEntity, mEnd = kNoEntity;
    Span<const Vector3> mPlaces; // of the lift's origin
    f32 mSeconds = 1;
    bool mStartsGently = true;
    f32 (*mCourse)(f32 time) = nullptr;        // replaces the usual speed: distance covered by time, both 0 to 1
    Span<const SplineEntity::Marker> mMarkers; // events on the way, at fractions of the time
    bool mTurns = false;                       // the lift faces its direction of travel
    Span<const Vector3> mFacings;              // or these directions, one for each place
    bool mBlocksWay = true;                    // blocks characters' paths while it stands at an end
};
void WriteRide(Stream &file, const Ride &ride);
/// Writes another path between existing stops.
void WriteRideBack(Stream &file, const Ride &ride);

/// A crank with which players start a lift.
struct Crank
{
    EntityId mId = kNoEntity, mLift = kNoEntity;
    const char *mText; // text of its prompt
    Span<const PlanBox> mPlaces;
    bool mStays = true;          // if false, it only exists while the level enables it
    EntityId mOther = kNoEntity; // a second lift that starts with it
    bool mIsThereFirst = false;  // enabled at first even if it doesn't stay
};
void WriteCrank(Stream &file, LinkSets &links, const Crank &crank);

/// Writes an entity that blocks all paths into the boxes while it is active. It starts inactive.
void WriteWayBlocker(Stream &file, EntityId id, const NavGraph &ways, Span<const PlanBox> boxes);
}
