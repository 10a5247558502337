#pragma once

#include "data/level/plan.h"
#include "entity/classes/nodes/spline_entity.h"

namespace Kovra
{
class LinkSets;
struct EventLinkSet;
struct NavGraph;

/// What happens at this part of a ride's time.
SplineEntity::Marker MakeMarker(LinkSets &links, f32 time, EventLinkSet &&set);

/// The way of a lift, whose two ends stop it.
struct Ride
{
    EntityId mPath = kNoEntity, mStart = kNoEntity, mEnd = kNoEntity;
    Span<const Vector3> mPlaces; // of the lift's origin
    f32 mSeconds = 1;
    bool mStartsGently = true;
    f32 (*mCourse)(f32 time) = nullptr;        // instead: how much of the way is behind, both from 0 to 1
    Span<const SplineEntity::Marker> mMarkers; // what happens on the way, at parts of the time
    bool mTurns = false;                       // the lift looks where it goes
    Span<const Vector3> mFacings;              // or there, one direction for each place
    bool mBlocksWay = true;                    // of characters, while it stands at an end
};
void WriteRide(Stream &file, const Ride &ride);
/// Another way between stops that are there already.
void WriteRideBack(Stream &file, const Ride &ride);

/// With which players start a lift.
struct Crank
{
    EntityId mId = kNoEntity, mLift = kNoEntity;
    const char *mText; // that offers it
    Span<const PlanBox> mPlaces;
    bool mStays = true;          // else it is there only while the level wants it to be
    EntityId mOther = kNoEntity; // a second lift that starts with it
    bool mIsThereFirst = false;  // though it doesn't stay
};
void WriteCrank(Stream &file, LinkSets &links, const Crank &crank);

/// Closes all ways into the boxes while it is active. It isn't at first.
void WriteWayBlocker(Stream &file, EntityId id, const NavGraph &ways, Span<const PlanBox> boxes);
}
