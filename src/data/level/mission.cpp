/*
 * Writes the mission's four objectives and the entities that complete them. WriteMission first
 * makes the link that each objective sends when it completes, then writes the objectives with
 * their markers, and finally the gate, the two searches and the lamp's light. Triggers send
 * CompleteObjective; a completed objective readies the next one, and the last one lights the lamp
 * and ends the game. The parts find each other by entity id, and their link sets go into the
 * caller's table.
 */
#include "data/level/mission.h"

#include "core/text/name_hash.h"
#include "data/level/fort_plan.h"
#include "data/level/link_sets.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/classes/objectives/objective.h"
#include "entity/classes/objectives/objective_marker.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "game/triggers/interaction_trigger.h"
#include "game/triggers/level_triggers.h"
#include "resources/data_names.h"

#include <iterator>
#include <vector>

// The lamp on the tower has gone out. The player crosses the bridge, clears the yard, takes oil from the cellar and
// carries it up to the lamp.
//
// A marker with places holds only for players who are there. So the markers of an objective are the stations of a way:
// who comes to one is led on to the next.

namespace Kovra
{
namespace
{
// Markers take their ids from here in the order of the tasks. There are 11 stations, so they end
// at 2520, well before the gate.
constexpr EntityId kFirstMarkerId = 2510;
constexpr EntityId kGateId = 2540, kOilId = 2541, kLampId = 2542, kLightId = 2543;

struct Station
{
    Vector3 mMarker;
    std::vector<PlanBox> mPlaces; // from where it is pointed at; none: from everywhere
};

struct Task
{
    FortObjective mId;
    const char *mText;
    u32 mTarget;
    std::vector<Station> mStations;
};

constexpr f32 kLow = -20, kHigh = 40;                              // below and above everything
// The numbers run west, east, south, north, bottom, top.
constexpr PlanBox kThisSide = {-60, 60, -90, -39.6f, kLow, kHigh}; // of the ravine
constexpr PlanBox kOutwork = {8.5f, 15, -39.6f, -37, kLow, kHigh};
constexpr PlanBox kYard = {-15.8f, 15.8f, -15.6f, 17.8f, kLow, 4.4f};
constexpr PlanBox kHall = {-13, 3, 6, 16, -0.3f, 7};
constexpr PlanBox kCellar = {-12.4f, 0.1f, 7.4f, 15.4f, -4, -0.3f};
constexpr PlanBox kTower = {12, 18, 14, 20, 4.9f, kHigh};
constexpr PlanBox kWallWalk = {-22, 22, -20, 24, 4.4f, kHigh};
// One box can't leave out the hall, so three lie around it: south, east and north.
constexpr PlanBox kYardOutsideHall[] = {
    {-15.8f, 15.8f, -20, 6, kLow, 4.4f}, {3, 15.8f, 6, 17.8f, kLow, 4.4f}, {-15.8f, 3, 16, 17.8f, kLow, 4.4f}};
}

static VolumeBox *MakeBox(const PlanBox &box)
{
    // World y points down, so up turns into minus y and the top gives the smaller number: heights
    // from -1 to 4.4 become y from -4.4 to 1. The set of shapes that receives the box owns it.
    return new VolumeBox(Bounds{{box.mWest, box.mEast}, {-box.mTop, -box.mBottom}, {box.mSouth, box.mNorth}});
}

// ClearYard has a target of 8 and one marker that is seen from everywhere; the others lead from
// station to station.
static std::vector<Task> MakeTasks()
{
    const std::vector<PlanBox> outsideHall(std::begin(kYardOutsideHall), std::end(kYardOutsideHall));
    return {
        {GetInObjective,
         "GetIn",
         0,
         {{At(0, -39.8f, 1.4f), {kThisSide, kOutwork}}, {At(0, -13, 1.8f), {{-3, 3, -39.6f, -13.2f, kLow, kHigh}}}}},
        {ClearYardObjective, "ClearYard", 8, {{kFortWell + At(0, 0, 2), {}}}},
        {FindOilObjective,
         "FindOil",
         0,
         {{At(-5, 6.3f, 1.6f), outsideHall}, {At(-11.5f, 9, 0.6f), {kHall}}, {At(-0.6f, 13.4f, -1.6f), {kCellar}}}},
        {CarryOilObjective,
         "CarryOil",
         0,
         {{At(-11.5f, 12, -0.5f), {kCellar}},
          {At(-5, 6, 1.6f), {kHall}},
          {At(14.8f, -1.5f, 1.4f), outsideHall},
          {At(16.5f, 13.5f, 6.4f), {kWallWalk}},
          {kFortTowerTop + At(0, 0, 1.2f), {kTower}}}},
    };
}

// nextMarker goes on counting from one task to the next, so no two markers share an id.
static void WriteObjective(Stream &file, const Task &task, EntityId &nextMarker, Span<const EventLinkRef> links)
{
    const bool isFirst = task.mId == GetInObjective;
    Objective objective(task.mId);
    ObjectiveContent &content = objective.mContent;
    // Just the first objective is open at the start. The others wait for ReadyObjective from
    // LinkToNext.
    content.mState = isFirst ? ObjectiveState::Ready : ObjectiveState::NotReady;
    content.mText = HashName(task.mText);
    content.mNumber = task.mId - GetInObjective + 1;
    content.mTarget = task.mTarget;
    for (const Station &station : task.mStations)
    {
        ObjectiveMarker marker(nextMarker++);
        marker.mPosition = station.mMarker;
        marker.mHasVolume = !station.mPlaces.empty();
        for (const PlanBox &place : station.mPlaces)
        {
            marker.mVolume.AddShape(MakeBox(place));
        }
        content.mMarkers.GrowAndAppend(marker.GetId());
        WriteEntityChunk(marker, 0, file);
    }
    if (!objective.SetEventLinks(links))
    {
        return;
    }
    WriteEntityChunk(objective, 0, file);
}

/// What completes one readies the next. Who dies later begins there.
static EventLinkRef LinkToNext(LinkSets &links, FortObjective next)
{
    EventLinkSet set;
    set.AddLink(MessageId::ReadyObjective, next);
    // The last argument is a delay in seconds, as in LinkToEnd, so the next objective is readied
    // before the checkpoint is requested.
    set.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    return links.Add(Objective::EventCompleted, std::move(set));
}

static EventLinkRef LinkToComplete(LinkSets &links, u16 event, FortObjective objective)
{
    EventLinkSet set;
    set.AddLink(MessageId::CompleteObjective, objective);
    return links.Add(event, std::move(set));
}

/// The lamp burns, and the relief column finds its way.
static EventLinkRef LinkToEnd(LinkSets &links)
{
    constexpr f32 kLastLook = 6; // seconds
    EventLinkSet set;
    set.AddLink(MessageId::Activate, kLightId);
    // Gives the player time to see the light before the game ends.
    set.AddLink(MessageId::EndGame, ToGameSystem, kLastLook);
    return links.Add(Objective::EventCompleted, std::move(set));
}

static void WriteGate(Stream &file, const EventLinkRef &link)
{
    Airlock gate(kGateId);
    // The box surrounds the second marker of GetIn, at (0, -13, 1.8), so who follows the markers
    // walks into it.
    gate.mVolume.AddShape(MakeBox({-3, 3, -15.6f, -10, -1, 4.4f}));
    gate.mDirection = GetDirection(Heading::North);
    if (gate.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(gate, 0, file);
    }
}

static void WriteSearch(Stream &file, EntityId id, const PlanBox &place, const char *text, const SearchSettings &search,
                        const EventLinkRef &link)
{
    SearchTrigger trigger(id);
    trigger.mVolume.AddShape(MakeBox(place));
    trigger.mSettings.mTextCategory = HashName(Names::kObjectiveTexts);
    trigger.mSettings.mText = HashName(text);
    trigger.mSearch = search;
    if (trigger.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(trigger, 0, file);
    }
}

static void WriteLampLight(Stream &file)
{
    LightDefinition light;
    light.mPosition = kFortTowerTop + At(0.5f, 0.5f, 2.7f);
    light.mColour = {1, 0.62f, 0.28f};
    light.mIntensity = 3;
    light.mShape.mRadius = 22;
    DynamicLight entity(kLightId);
    entity.SetDefinition(light);
    // Off until LinkToEnd activates it.
    entity.SetEntityEnabled(false);
    WriteEntityChunk(entity, 0, file);
}

void WriteMission(Stream &file, LinkSets &links)
{
    // The place in this array is the objective's id minus GetInObjective, so the order must match
    // the enum. The sets are also numbered in the order they are added, which the returned links
    // carry.
    const EventLinkRef ends[] = {LinkToNext(links, ClearYardObjective),
                                 LinkToNext(links, FindOilObjective),
                                 LinkToNext(links, CarryOilObjective),
                                 LinkToEnd(links)};
    EntityId nextMarker = kFirstMarkerId;
    for (const Task &task : MakeTasks())
    {
        WriteObjective(file, task, nextMarker, {&ends[task.mId - GetInObjective], 1});
    }
    WriteGate(file, LinkToComplete(links, EventTriggered, GetInObjective));
    // The part given here is taken by the search at the lamp.
    WriteSearch(file,
                kOilId,
                {-2.8f, -0.2f, 11.6f, 15.3f, -3.6f, -0.5f},
                "TakeOil",
                {.mSeconds = 2, .mGivesPart = true},
                LinkToComplete(links, EventTriggered, FindOilObjective));
    WriteSearch(file,
                kLampId,
                {12, 16.6f, 14, 18.5f, 16.5f, 20},
                "FillLamp",
                {.mSeconds = 3, .mTakesPart = true},
                LinkToComplete(links, EventTriggered, CarryOilObjective));
    WriteLampLight(file);
}
}
