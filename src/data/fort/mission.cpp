#include "data/fort/mission.h"

#include "core/text/name_hash.h"
#include "data/effects/effect_parts.h"
#include "data/fort/assault.h"
#include "data/fort/cart.h"
#include "data/fort/closing.h"
#include "data/fort/enemies.h"
#include "data/fort/fort_music.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "data/fort/gate.h"
#include "data/fort/opening.h"
#include "data/fort/relief.h"
#include "data/level/clock.h"
#include "data/level/level_kit.h"
#include "data/level/level_sounds.h"
#include "data/level/link_sets.h"
#include "data/level/search.h"
#include "data/level/watch.h"
#include "data/sounds/game_sounds.h"
#include "entity/classes/effects/dynamic_light.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/classes/logic/console_var.h"
#include "entity/classes/logic/splitter_block.h"
#include "entity/classes/places/teleporter.h"
#include "entity/classes/triggers/look_at_trigger.h"
#include "entity/classes/triggers/volume_trigger.h"
#include "entity/core/entity_record.h"
#include "entity/messages/entity_message.h"
#include "frontend/screens/missions.h"
#include "resources/data_names.h"

#include <iterator>
#include <utility>
#include <vector>

// The lamp on the tower has gone out. The player crosses the bridge, clears the yard, takes oil from the cellar and
// carries it up to the lamp. Then the undead attack it, and it must burn until the column has found its way. When one
// of them has stood at the lamp for a moment it goes out, and the clock stops until it burns again.

namespace Kovra
{
namespace
{
constexpr EntityId kYardStartId = kStartPointId + 1, kLampStartId = kStartPointId + 2;
constexpr EntityId kOilId = 2541, kLampId = 2542, kLightId = 2543, kFlameId = 2544;
constexpr EntityId kGritId = 2545, kGritLookId = 2546, kEndingId = 2547, kIntrudersId = 2548;
constexpr EntityId kFirstLossId = 2550; // three for each time that the lamp goes out
constexpr EntityId kChallengeId = 2596, kChallengeVariableId = 2597, kToLampId = 2598, kBesideLampId = 2599;
constexpr u32 kMostLosses = 8; // times that the lamp goes out; then attackers leave it alone
constexpr f32 kHoldTime = 360; // seconds
constexpr Vector3 kBesideLamp = At(15, 14.7f, 17);

constexpr EntityId kOilSoundId = 2630, kPouringSoundId = 2631, kLampLitSoundId = 2632, kLampOutSoundId = 2633;

constexpr f32 kLow = -20, kHigh = 40;                              // below and above everything
constexpr PlanBox kThisSide = {-60, 60, -90, -39.6f, kLow, kHigh}; // of the ravine
constexpr PlanBox kOutwork = {8.5f, 15, -39.6f, -37, kLow, kHigh};
constexpr PlanBox kHall = {-13, 3, 6, 16, -0.3f, 7}, kBeforeHall = {-6.5f, -3.5f, 4.6f, 6, -0.3f, 3};
constexpr PlanBox kCellar = {-12.4f, 8.1f, 7.4f, 15.4f, -4, -0.3f}; // including the tunnel
constexpr PlanBox kTower = {12, 18, 12.4f, 20, 4.9f, kHigh};
// From the foot of the timber stairs, along the wall, and only just into the tower: any farther, the marker would be
// behind climbing players.
constexpr PlanBox kWayToTower[] = {{12.8f, 15.8f, -3.6f, -1.6f, -0.3f, 5},
                                   {13.8f, 15.8f, -1.6f, 8.4f, 0.4f, 5},
                                   {-22, 11.6f, -20, 24, 4.4f, kHigh},
                                   {11.6f, 22, -20, 13.6f, 4.4f, kHigh}};
constexpr PlanBox kLampReach = {12, 16.4f, 14, 19.4f, 16.5f, 20}; // from where players can tend it
constexpr PlanBox kAtTheLamp = {12, 16, 15.9f, 19.4f, 18, 18.7f}; // where attackers put it out; above fallen bodies
constexpr PlanBox kWaysUp[] = {{12, 18, 14, 20, 6.4f, 16.7f}, {12, 18, 14, 20, 18, 18.7f}}; // also above bodies
// With the inner side of its door, where players look for the way on.
constexpr PlanBox kYardOutsideHall[] = {{-15.8f, 15.8f, -20, 6, kLow, 4.4f},
                                        {-6.5f, -3.5f, 6, 7.6f, -0.3f, 3},
                                        {3, 15.8f, 6, 17.8f, kLow, 4.4f},
                                        {-15.8f, 3, 16, 17.8f, kLow, 4.4f}};
}

std::vector<Station> MakeWayToCellar(const Vector3 &place)
{
    // Excludes the hall and the cellar, where the door would be behind the player.
    const std::vector<PlanBox> outside = {{-60, 60, -110, 6, kLow, kHigh},
                                          {3, 60, 6, 60, -0.3f, kHigh},
                                          {-60, -13, 6, 60, kLow, kHigh},
                                          {-13, 3, 16, 60, kLow, kHigh}};
    return {{At(-5, 6.3f, 1.6f), outside}, {At(-11.5f, 9, 0.6f), {kHall, kBeforeHall}}, {place, {kCellar}}};
}

/// Returns everything that happens while the lamp burns. The column is seen before it arrives.
static std::vector<Objective::TimerEvent> WriteHold(Stream &file, LinkSets &links)
{
    constexpr f32 kSeenBefore = 9; // seconds
    std::vector<Objective::TimerEvent> events = WriteAssault(file, links);
    EventLinkSet arrival;
    AddArrival(arrival);
    events.push_back({.mTime = kHoldTime - kSeenBefore, .mLinkSet = links.Add(0, std::move(arrival)).mLinkSet});
    return events;
}

static std::vector<Task> MakeTasks(Stream &file, LinkSets &links)
{
    const std::vector<PlanBox> outsideHall(std::begin(kYardOutsideHall), std::end(kYardOutsideHall));
    const std::vector<PlanBox> wayToTower(std::begin(kWayToTower), std::end(kWayToTower));
    return {
        {GetInObjective,
         "GetIn",
         0,
         {{At(0, -39.8f, 1.4f), {kThisSide, kOutwork}}, {At(0, -13, 1.8f), {{-3, 3, -41.6f, -13.2f, kLow, kHigh}}}},
         0,
         {},
         true}, // until the opening scene is over
        {ClearYardObjective, "ClearYard", 8, {{kFortWell + At(0, 0, 2), {}}}},
        {FindOilObjective, "FindOil", 0, MakeWayToCellar(At(-0.6f, 13.4f, -1.6f))},
        {CarryOilObjective,
         "CarryOil",
         0,
         {{At(-11.5f, 12, -0.5f), {kCellar}},
          {At(-5, 6, 1.6f), {kHall}},
          {At(14.8f, -1.5f, 1.4f), outsideHall},
          {At(16.5f, 13.5f, 6.4f), wayToTower},
          {kFortLamp, {kTower}}}},
        {HoldLampObjective,
         "HoldLamp",
         0,
         {{.mMarker = kFortLamp, .mIsShown = false}}, // shown while attackers are on their way to it
         kHoldTime,
         WriteHold(file, links)},
    };
}

static void MoveStart(EventLinkSet &links, EntityId from, EntityId to)
{
    links.AddLink(MessageId::Deactivate, from);
    links.AddLink(MessageId::Activate, to);
}

/// Readies the next objective when one is completed. Players who die later restart there.
static EventLinkRef LinkToNext(LinkSets &links, FortObjective next)
{
    EventLinkSet set;
    set.AddLink(MessageId::ReadyObjective, next);
    if (next == ClearYardObjective)
    {
        MoveStart(set, kStartPointId, kYardStartId);
        set.AddLink(MessageId::Trigger, kYardMoodId);
    }
    if (next == CarryOilObjective)
    {
        set.AddLink(MessageId::Activate, kCellarAmbush, 0.5f);
        set.AddLink(MessageId::Activate, kWallAmbush, 10); // they meet players on the way up
        set.AddLink(MessageId::Activate, kGritLookId);
        AddMood(set, kFortMusicId, CellarMood, Mood::Fights);
    }
    set.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    return links.Add(Objective::EventCompleted, std::move(set));
}

static EventLinkRef LinkToComplete(LinkSets &links, u16 event, FortObjective objective)
{
    EventLinkSet set;
    set.AddLink(MessageId::CompleteObjective, objective);
    return links.Add(event, std::move(set));
}

static void SwitchLamp(EventLinkSet &links, bool isLit)
{
    for (const EntityId part : {kLightId, kFlameId})
    {
        links.AddLink(isLit ? MessageId::Activate : MessageId::Deactivate, part);
    }
    links.AddLink(MessageId::Trigger, isLit ? kLampLitSoundId : kLampOutSoundId);
}

/// Lights the lamp and starts the attack.
static EventLinkSet MakeHold()
{
    EventLinkSet set;
    SwitchLamp(set, true);
    AddEndOfMoods(set, kFortMusicId);
    // Not only deactivated: players who are still outside enter the fort later, and would activate the yard's again.
    set.AddLink(MessageId::Destroy, kStartPointId);
    set.AddLink(MessageId::Destroy, kYardStartId);
    set.AddLink(MessageId::Activate, kLampStartId);
    set.AddLink(MessageId::Deactivate, kLampId); // it can't be filled again
    set.AddLink(MessageId::BeginObjectiveTimer, HoldLampObjective, 0.1f);
    set.AddLink(MessageId::Activate, kFirstLossId, 1);
    set.AddLink(MessageId::Activate, kIntrudersId);
    set.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1);
    return set;
}

/// The relief column has found its way: ends the mission.
static EventLinkRef LinkToEnd(LinkSets &links)
{
    EventLinkSet set;
    set.AddLink(MessageId::Trigger, kDawnMusicId);
    AddEndOfAssault(set);
    AddEndOfGarrison(set);
    AddClosing(set);
    return links.Add(Objective::EventCompleted, std::move(set));
}

/// Writes the ending, with closing words that fit what happened to the bridge.
static void WriteEnding(Stream &file, LinkSets &links)
{
    EventLinkSet result;
    result.AddLink(MessageId::Trigger, kEndingId);
    WriteClosing(file, std::move(result));
    SplitterBlock ending(kEndingId);
    for (const char *words : {"MissionComplete.Text", "MissionComplete.BridgeDown"})
    {
        EventLinkSet set;
        set.AddLink(MessageId::EndGame, ToGameSystem, EndGamePayload{.mWord = HashName(words)});
        ending.mOutputs.GrowAndAppend({.mLinkSet = links.Add(0, std::move(set)).mLinkSet});
    }
    ending.mOutputs[1].mFlags = 0;
    WriteEntityChunk(ending, 0, file);
}

void AddFallenBridge(EventLinkSet &links)
{
    links.AddLink(MessageId::DisableOutput, kEndingId, WordPayload{0});
    links.AddLink(MessageId::EnableOutput, kEndingId, WordPayload{1});
}

/// Completes the objective at the end of the search, and plays a sound until then.
static std::vector<EventLinkRef> LinkSearch(LinkSets &links, FortObjective objective, EntityId sound)
{
    EventLinkSet begins, ends;
    begins.AddLink(MessageId::Trigger, sound);
    ends.AddLink(MessageId::Deactivate, sound);
    return {LinkToComplete(links, EventTriggered, objective),
            links.Add(SearchTrigger::EventSearchBegun, std::move(begins)),
            links.Add(SearchTrigger::EventSearchEnded, std::move(ends))};
}

static void WriteLamp(Stream &file)
{
    WriteSwitchedSound(file, kOilSoundId, kOilPhonon);
    WriteSwitchedSound(file, kPouringSoundId, kPouringPhonon);
    WriteSwitchedSound(file, kLampLitSoundId, kLampLitPhonon);
    WriteSwitchedSound(file, kLampOutSoundId, kLampOutPhonon);

    PfxEffect flame(kFlameId);
    flame.mPlace.mEffect = HashName(kBeaconEffect);
    flame.mPlace.mPosition = kFortLamp;
    flame.mPlace.SetOrientation(MatrixFromDirection(kWorldUp));
    flame.SetEntityEnabled(false);
    WriteEntityChunk(flame, 0, file);

    LightDefinition light;
    light.mPosition = kFortLamp + At(0.6f, -0.6f, 0.5f);
    light.mColour = {1, 0.62f, 0.28f};
    light.mIntensity = 1.6f;
    light.mShape.mRadius = 22;
    DynamicLight entity(kLightId);
    entity.SetDefinition(light);
    entity.SetEntityEnabled(false);
    WriteEntityChunk(entity, 0, file);
}

/// Once the oil has been taken, grit trickles from above the mouth of the tunnel as soon as a player looks there.
static void WriteGrit(Stream &file, LinkSets &links)
{
    constexpr Vector3 kMouth = At(-0.3f, 10.1f, -0.75f);
    PfxEffect grit(kGritId);
    grit.mPlace.mEffect = HashName(Names::kStoneImpactEffect);
    grit.mPlace.mPosition = kMouth;
    grit.mPlace.SetOrientation(MatrixFromDirection(GetDirection(Heading::West)));
    grit.SetEntityEnabled(false);
    WriteEntityChunk(grit, 0, file);

    EventLinkSet seen;
    seen.AddLink(MessageId::Activate, kGritId);
    const EventLinkRef link = links.Add(EventTriggered, std::move(seen));
    LookAtTrigger look(kGritLookId);
    look.mPosition = kMouth;
    look.mFlags |= LookAtTrigger::TestsSight | LookAtTrigger::DisabledWhenUntriggered;
    look.SetEntityEnabled(false);
    if (look.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(look, 0, file);
    }
}

/// Shows players elsewhere that attackers are in the tower, while there is still time to return.
static void WriteIntruders(Stream &file, LinkSets &links)
{
    EventLinkSet come, gone;
    come.AddLink(MessageId::Activate, GetMarkerId(HoldLampObjective));
    gone.AddLink(MessageId::Deactivate, GetMarkerId(HoldLampObjective));
    WriteWatch(file, links, kIntrudersId, kWaysUp, std::move(come), std::move(gone));
}

/// Attackers may put the lamp out before players who come back to a checkpoint outside the walls can return. So it
/// waits until one of them is inside.
static void WriteCheckpoint(Stream &file, LinkSets &links)
{
    EventLinkSet isInside;
    isInside.AddLink(MessageId::RequestCheckpoint, ToGameSystem, 1); // once the trigger can be used again
    const EventLinkRef link = links.Add(EventTriggered, std::move(isInside));
    VolumeTrigger fort(kCheckpointId);
    for (const PlanBox &place : kInsideFort)
    {
        fort.mVolume.AddShape(MakeVolume(place));
    }
    fort.mHoldTime = 0;
    fort.SetEntityEnabled(false);
    if (fort.SetEventLinks({&link, 1}))
    {
        WriteEntityChunk(fort, 0, file);
    }
}

/// An attacker who stands at the lamp for long enough puts it out; then players have to light it again. Each time has
/// its own entities, because an objective can be completed only once.
static void WriteLoss(Stream &file, LinkSets &links, u32 number)
{
    constexpr f32 kTakes = 8; // seconds
    const EntityId intruder = kFirstLossId + 3 * number, clock = intruder + 1, torch = intruder + 2;
    const auto objective = static_cast<FortObjective>(FirstRelightObjective + number);

    EventLinkSet comes, goes, dark, burns;
    comes.AddLink(MessageId::Activate, clock);
    goes.AddLink(MessageId::Deactivate, clock);
    SwitchLamp(dark, false);
    dark.AddLink(MessageId::Deactivate, intruder);
    dark.AddLink(MessageId::SetObjectiveRate, HoldLampObjective, FloatPayload{0});
    dark.AddLink(MessageId::ReadyObjective, objective);
    dark.AddLink(MessageId::Activate, torch);
    SwitchLamp(burns, true);
    burns.AddLink(MessageId::SetObjectiveRate, HoldLampObjective, FloatPayload{1});
    burns.AddLink(MessageId::CompleteObjective, objective);
    if (number + 1 < kMostLosses)
    {
        burns.AddLink(MessageId::Activate, intruder + 3, 5);
    }

    WriteWatch(file, links, intruder, {&kAtTheLamp, 1}, std::move(comes), std::move(goes));
    WriteClock(file, links, clock, kTakes, std::move(dark));
    WriteSearch(
        file, torch, kLampReach, "LightLamp", {.mSeconds = 1.5f}, {links.Add(EventTriggered, std::move(burns))}, false);
    WriteObjective(file, {objective, "Relight", 0, {{kFortLamp, {}}}}, {});
}

/// Players who chose only to hold the lamp find the garrison dead, and start beside the flame after the opening. There
/// is no oil to fetch, and no ambush beside it.
static void WriteChallenge(Stream &file, LinkSets &links)
{
    EventLinkSet begins = MakeHold();
    // First, because the garrison's end would complete one of them.
    for (const u32 objective : {GetInObjective, ClearYardObjective, FindOilObjective, CarryOilObjective})
    {
        begins.AddLink(MessageId::SkipObjective, objective);
    }
    AddEndOfGarrison(begins);
    begins.AddLink(MessageId::Destroy, kOilId);
    begins.AddLink(MessageId::Destroy, kCellarAmbush);
    begins.AddLink(MessageId::Destroy, kWallAmbush);
    begins.AddLink(MessageId::Trigger, kToLampId);
    AddGateFall(begins);
    SplitterBlock challenge(kChallengeId);
    challenge.mOutputs.GrowAndAppend({.mLinkSet = links.Add(0, std::move(begins)).mLinkSet});
    challenge.mOutputs[0].mFlags = 0;
    WriteEntityChunk(challenge, 0, file);

    EventLinkSet isChosen;
    isChosen.AddLink(MessageId::EnableOutput, kChallengeId, WordPayload{0});
    const EventLinkRef chosen = links.Add(EventTriggered, std::move(isChosen));
    ConsoleVar variable(kChallengeVariableId);
    variable.mName.AssignText(kChallengeVariable);
    variable.mType = Var::Type::Bool;
    if (variable.SetEventLinks({&chosen, 1}))
    {
        WriteEntityChunk(variable, 0, file);
    }

    TeleportDestination lamp(kBesideLampId);
    lamp.mPosition = kBesideLamp;
    lamp.mRotation = QuaternionFromMatrix3(BasisFromDirection(kWorldUp, kFortLamp - kBesideLamp));
    WriteEntityChunk(lamp, 0, file);
    Teleporter way(kToLampId);
    way.mFlags = Teleporter::IsOn; // without a fade: the level has only just appeared
    way.mDestinations[0] = kBesideLampId;
    WriteEntityChunk(way, 0, file);
}

/// Makes the music tense when players enter the yard, unless they have killed everybody there from the bridge.
static void WriteYardMood(Stream &file, LinkSets &links)
{
    EventLinkSet isTense;
    AddMood(isTense, kFortMusicId, YardMood, Mood::Searches);
    SplitterBlock mood(kYardMoodId);
    mood.mOutputs.GrowAndAppend({.mLinkSet = links.Add(0, std::move(isTense)).mLinkSet});
    WriteEntityChunk(mood, 0, file);
}

void WriteMission(Stream &file, LinkSets &links)
{
    WriteStartPoint(file, kYardStartId, At(0, -12.5f, 0), kFortWell, false);
    WriteStartPoint(file, kLampStartId, kBesideLamp, kFortLamp, false);
    const EventLinkRef ends[] = {LinkToNext(links, ClearYardObjective),
                                 LinkToNext(links, FindOilObjective),
                                 LinkToNext(links, CarryOilObjective),
                                 links.Add(Objective::EventCompleted, MakeHold()),
                                 LinkToEnd(links)};
    for (const Task &task : MakeTasks(file, links))
    {
        const EventLinkRef &end = ends[task.mId - GetInObjective];
        WriteObjective(file, task, {&end, 1});
    }
    for (u32 loss = 0; loss < kMostLosses; ++loss)
    {
        WriteLoss(file, links, loss);
    }
    WriteMoodMusic(file, links, kFortMusicId, FortMoodCount);
    WriteYardMood(file, links);
    WriteMusicTrigger(file, kDawnMusicId, MusicMood::Dawn);
    WriteIntruders(file, links);
    WriteCheckpoint(file, links);
    WriteAmbush(file, links);
    WriteGate(file, links);
    WriteSearch(file,
                kOilId,
                {-2.8f, -0.2f, 11.6f, 15.3f, -3.6f, -0.5f},
                "TakeOil",
                {.mSeconds = 2, .mGivesPart = true},
                LinkSearch(links, FindOilObjective, kOilSoundId));
    WriteSearch(file,
                kLampId,
                kLampReach,
                "FillLamp",
                {.mSeconds = 3, .mTakesPart = true},
                LinkSearch(links, CarryOilObjective, kPouringSoundId));
    WriteGrit(file, links);
    WriteLamp(file);
    WriteChallenge(file, links);
    WriteOpening(file, kChallengeId);
    WriteEnding(file, links);
    WriteCart(file, links);
    WriteColumn(file);
}
}
