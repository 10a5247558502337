#pragma once

#include "data/level/plan.h"
#include "entity/classes/objectives/objective.h"

#include <vector>

namespace Kovra
{
class VolumeBox;

/// A level's objectives start at this id. Each has its own markers.
inline constexpr EntityId kFirstObjectiveId = 2500;
/// Side objectives start at this id.
inline constexpr EntityId kFirstSideObjectiveId = 2505;

/// A marker station. A marker with places only shows for players in these places, so an objective's stations can form a
/// path: at each station the next one is shown.
struct Station
{
    Vector3 mMarker;
    std::vector<PlanBox> mPlaces; // where it is shown; empty: everywhere
    EntityId mFollowed = kNoEntity;
    bool mIsShown = true; // if false, only once its marker is activated
};

struct Task
{
    u32 mId;
    const char *mText;
    u32 mTarget; // the count to reach; 0: no counter
    std::vector<Station> mStations;
    f32 mTimeLimit = 0; // seconds until it completes itself; 0: no timer
    std::vector<Objective::TimerEvent> mTimerEvents = {};
    bool mWaits = false;  // for something other than the previous objective; a level's first one is ready by default
    bool mIsMain = false; // though its id is that of a side objective
    bool mIsLong = false; // stays active while others come and go: those are announced first
};

void WriteObjective(Stream &file, const Task &task, Span<const EventLinkRef> links);
inline constexpr u32 kMostStations = 5; // for each task; the file fails if there are more
constexpr EntityId GetMarkerId(EntityId objective, u32 station = 0)
{
    constexpr EntityId kFirstMarkerId = 2900;
    return kFirstMarkerId + kMostStations * (objective - kFirstObjectiveId) + station;
}

/// Returns a volume for a set of shapes, which takes ownership.
VolumeBox *MakeVolume(const PlanBox &box);
}
