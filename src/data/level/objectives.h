#pragma once

#include "data/level/plan.h"
#include "entity/classes/objectives/objective.h"

#include <vector>

namespace Kovra
{
class VolumeBox;

/// A level gives its objectives the ids from here on: each has its markers.
inline constexpr EntityId kFirstObjectiveId = 2500;
/// And from here on those of what happens beside the mission.
inline constexpr EntityId kFirstSideObjectiveId = 2505;

/// A marker with places holds only for players who are there. So the markers of an objective can be the stations of a
/// way: who comes to one is led on to the next.
struct Station
{
    Vector3 mMarker;
    std::vector<PlanBox> mPlaces; // from where it is pointed at; none: from everywhere
    EntityId mFollowed = kNoEntity;
    bool mIsShown = true; // else once its marker is activated
};

struct Task
{
    u32 mId;
    const char *mText;
    u32 mTarget; // that it counts to; 0: it doesn't count
    std::vector<Station> mStations;
    f32 mTimeLimit = 0; // seconds in which it completes itself; 0: it has no clock
    std::vector<Objective::TimerEvent> mTimerEvents = {};
    bool mWaits = false;  // for something else than the objective before it; the first one of a level is ready else
    bool mIsMain = false; // though its id is one of those beside the mission
    bool mIsLong = false; // lasts while others come and go: they are told first
};

void WriteObjective(Stream &file, const Task &task, Span<const EventLinkRef> links);
inline constexpr u32 kMostStations = 5; // of a task, or the file fails
constexpr EntityId GetMarkerId(EntityId objective, u32 station = 0)
{
    constexpr EntityId kFirstMarkerId = 2900;
    return kFirstMarkerId + kMostStations * (objective - kFirstObjectiveId) + station;
}

/// For a set of shapes, which owns it.
VolumeBox *MakeVolume(const PlanBox &box);
}
