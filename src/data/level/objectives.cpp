/*
 * Writes an objective with its markers from a task's description. The marker ids follow from the
 * objective's id, so other code can address a marker by GetMarkerId without asking for it.
 */
#include "data/level/objectives.h"

#include "core/streams/stream.h"
#include "core/text/name_hash.h"
#include "entity/classes/objectives/objective_marker.h"
#include "entity/core/entity_record.h"
#include "physics/collision/volume_shapes.h"

namespace Kovra
{
VolumeBox *MakeVolume(const PlanBox &box)
{
    // World y points down, hence the swapped signs.
    return new VolumeBox(Bounds{{box.mWest, box.mEast}, {-box.mTop, -box.mBottom}, {box.mSouth, box.mNorth}});
}

void WriteObjective(Stream &file, const Task &task, Span<const EventLinkRef> links)
{
    Objective objective(task.mId);
    ObjectiveContent &content = objective.mContent;
    content.mState = task.mId == kFirstObjectiveId && !task.mWaits ? ObjectiveState::Ready : ObjectiveState::NotReady;
    content.mText = HashName(task.mText);
    constexpr u32 kAfterOthers = 50;
    // Objective 2503 is number 4, or 54 if it is long, which sorts it behind the others.
    content.mNumber = task.mId - kFirstObjectiveId + 1 + (task.mIsLong ? kAfterOthers : 0);
    content.mTarget = task.mTarget;
    content.mTimeLimit = task.mTimeLimit;
    content.mIsSecondary = task.mId >= kFirstSideObjectiveId && !task.mIsMain;
    // A task with a time limit counts as achieved when the time is over.
    objective.mCompletesOnExpiry = task.mTimeLimit > 0;
    for (const Objective::TimerEvent &event : task.mTimerEvents)
    {
        objective.mTimerEvents.GrowAndAppend(event);
    }
    // Each objective has five ids: 2502 owns 2910 to 2914. A sixth station would take the first id
    // of the next objective.
    if (task.mStations.size() > kMostStations)
    {
        file.Fail("a task has too many stations");
    }
    EntityId id = GetMarkerId(task.mId);
    for (const Station &station : task.mStations)
    {
        ObjectiveMarker marker(id++);
        marker.mPosition = station.mMarker;
        marker.mFollowed = station.mFollowed;
        marker.mHasVolume = !station.mPlaces.empty();
        for (const PlanBox &place : station.mPlaces)
        {
            marker.mVolume.AddShape(MakeVolume(place));
        }
        marker.SetEntityEnabled(station.mIsShown);
        content.mMarkers.GrowAndAppend(marker.GetId());
        WriteEntityChunk(marker, 0, file);
    }
    if (objective.SetEventLinks(links))
    {
        WriteEntityChunk(objective, 0, file);
    }
}
}
