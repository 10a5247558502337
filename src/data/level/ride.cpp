#include "data/level/ride.h"

#include "ai/navigation/nav_store.h"
#include "ai/navigation/way_blocker.h"
#include "core/maths/matrix.h"
#include "core/text/name_hash.h"
#include "data/level/blocks.h"
#include "data/level/link_sets.h"
#include "data/level/objectives.h"
#include "entity/classes/nodes/lift_path.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "game/triggers/interaction_trigger.h"
#include "resources/data_names.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
SplineEntity::Marker MakeMarker(LinkSets &links, f32 time, EventLinkSet &&set)
{
    return {.mPlace = __builtin_bit_cast(u32, time), .mLinkSet = links.Add(0, std::move(set)).mLinkSet};
}

static void WriteStop(Stream &file, EntityId id, const Vector3 &place, bool blocksWay)
{
    LiftNode node(id);
    node.mPosition = place;
    node.mLiftNodeFlags = LiftNode::StopsLift | (blocksWay ? u32(LiftNode::TakesLiftToRest) : 0);
    WriteEntityChunk(node, 0, file);
}

/// Fills a curve with the fraction of the path that is covered over time.
static void FillCurve(FloatCurve &curve, const Ride &ride)
{
    constexpr u32 kSamples = 129;
    const i32 keys = ride.mCourse ? 64 : 12;
    InitCurveFromPoints(curve, kSamples, 0.0f, 1.0f, 0, 1);
    curve.mKeys.TruncateArray(0);
    for (i32 key = -1; key <= keys + 1; ++key) // an extra key beyond each end shapes it
    {
        const f32 time = static_cast<f32>(key) / static_cast<f32>(keys);
        const f32 way = ride.mCourse         ? ride.mCourse(time)
                        : ride.mStartsGently ? time * time * (3 - 2 * time)
                                             : time * (2 - time);
        InsertCurveKey(curve, way, time);
    }
    ResampleCurve(curve);
}

void WriteRide(Stream &file, const Ride &ride)
{
    WriteStop(file, ride.mStart, ride.mPlaces[0], ride.mBlocksWay);
    WriteStop(file, ride.mEnd, ride.mPlaces[ride.mPlaces.mCount - 1], ride.mBlocksWay);
    WriteRideBack(file, ride);
}

void WriteRideBack(Stream &file, const Ride &ride)
{
    const u32 count = ride.mPlaces.mCount;
    LiftSpline path(ride.mPath);
    path.mStartNode = ride.mStart;
    path.mEndNode = ride.mEnd;
    path.mPathFlags = TimedPath::CurveOverTime | TimedPath::OtherDuration;
    path.mDuration = path.mOtherDuration = ride.mSeconds;
    FillCurve(path.mSpeed, ride);
    for (const SplineEntity::Marker &marker : ride.mMarkers)
    {
        path.mMarkers.GrowAndAppend(marker);
    }
    if (!SetSplinePoints(path.mSpline, ride.mPlaces))
    {
        return;
    }
    for (u32 i = 0; i < count && (ride.mTurns || ride.mFacings.mCount > 0); ++i)
    {
        const Vector3 ahead =
            ride.mTurns ? ride.mPlaces[std::min(i + 1, count - 1)] - ride.mPlaces[i > 0 ? i - 1 : 0] : ride.mFacings[i];
        path.mSpline.mRotations.GrowAndAppend(QuaternionFromMatrix3(MatrixFromDirection(Normalised(ahead))));
    }
    WriteEntityChunk(path, 0, file);
}

void WriteCrank(Stream &file, LinkSets &links, const Crank &crank)
{
    EventLinkSet used;
    used.AddLink(MessageId::StartLift, crank.mLift);
    if (crank.mOther != kNoEntity)
    {
        used.AddLink(MessageId::StartLift, crank.mOther);
    }
    const EventLinkRef link = links.Add(EventTriggered, std::move(used));
    InteractionTrigger trigger(crank.mId);
    if (crank.mStays)
    {
        trigger.mTriggerFlags &= ~u32(VolumeTriggerBase::DisabledWhenUntriggered);
    }
    for (const PlanBox &place : crank.mPlaces)
    {
        trigger.mVolume.AddShape(MakeVolume(place));
    }
    trigger.mSettings.mTextCategory = HashName(Names::kObjectiveTexts);
    trigger.mSettings.mText = HashName(crank.mText);
    trigger.SetEntityEnabled(crank.mStays || crank.mIsThereFirst);
    if (trigger.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(trigger, 0, file);
    }
}

void WriteWayBlocker(Stream &file, EntityId id, const NavGraph &ways, Span<const PlanBox> boxes)
{
    WaypointBlocker blocker(id);
    for (const PlanBox &box : boxes)
    {
        blocker.mBoxes.GrowAndAppend({GetWorldBounds(box), {}});
    }
    const auto isInside = [&](const NavNode &node)
    {
        const Vector3 &place = node.mPosition;
        const Bounds point = {{place.x, place.x}, {place.y, place.y}, {place.z, place.z}};
        return std::any_of(
            boxes.begin(), boxes.end(), [&](const PlanBox &box) { return GetWorldBounds(box).Overlaps(point); });
    };
    for (u32 node = 0; node < ways.mNodes.GetCount(); ++node)
    {
        const Span<NavLink> links = ways.mNodes[node].GetLinks();
        for (u32 link = 0; link < links.mCount && !isInside(ways.mNodes[node]); ++link)
        {
            if (isInside(ways.mNodes[links[link].mTarget]))
            {
                blocker.mLinks.GrowAndAppend({static_cast<u16>(node), static_cast<u16>(link)});
            }
        }
    }
    blocker.SetEntityEnabled(false);
    WriteEntityChunk(blocker, 0, file);
}
}
