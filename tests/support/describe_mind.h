/*
 * Turns the state of one actor's AI into lines of plain text for a person to read. DescribeMind
 * looks up the actor's controller and brain, then joins a summary, the running tasks, the current
 * target and the records of three senses. If another character is passed, the brain examines it
 * and the result ends the text. The helpers in MindText hold no state: they return strings that
 * their callers concatenate.
 */
#pragma once

// Describes what an enemy's or comrade's AI is doing, and why it doesn't see somebody:
//
//     std::cout << DescribeMind(enemy, player);
//
//     10000001 is calm, at 1.0 4.0, height 0.0
//     does: Priority(Idle)
//     deals with nobody
//     heard 10000000, 2.0 s ago, sure of it
//     10000000 is 14.2 m away, 35 degrees to his right, 2 degrees up. That scores 7 of 10. Something stands between
//     them
//
// ai/perception/target_memory.h explains the score; the numbers come from kMinds in data/trees/add_trees.cpp. The names
// are those of ai/behaviour/node_types.inc.

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "game/characters/actor.h"

#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <string>

namespace Kovra
{
namespace MindText
{
inline std::string Format(const char *format, ...)
{
    // vsnprintf cuts longer text to 255 characters and still terminates it. Text of open length,
    // such as the task tree, is therefore joined as strings instead of being passed through here.
    char text[256];
    va_list values;
    va_start(values, format);
    std::vsnprintf(text, sizeof(text), format, values);
    va_end(values);
    return text;
}

inline std::string GetName(const BehaviourTask &task)
{
    // Pairs the address of each listed node type with its spelled name, so a type added to the
    // .inc file is found here without further work.
    constexpr struct
    {
        const NodeType *mType;
        const char *mName;
    } kNames[] = {
#define X(name) {&name, #name},
#include "ai/behaviour/node_types.inc"
#undef X
    };
    for (const auto &row : kNames)
    {
        if (row.mType->mId == task.mType)
        {
            // For kIdleNodeType, skipping the first letter leaves 12 characters. Taking off the 8
            // of "NodeType" leaves "Idle". Names in the list must keep this prefix and ending.
            const std::string name = row.mName + 1; // without its k
            return name.substr(0, name.size() - std::strlen("NodeType"));
        }
    }
    // A type that isn't in the list still shows up, as its number.
    return std::to_string(task.mType);
}

/// Describes a task and its running subtasks.
inline std::string DescribeTask(const BehaviourTask &task)
{
    std::string children;
    for (const BehaviourTask *child = task.mFirstChild; child; child = child->mNextSibling)
    {
        // A subtask that isn't running is left out together with everything below it, because the
        // recursion never enters it.
        if (child->HasFlag(BehaviourTask::Running))
        {
            children += (children.empty() ? "" : ", ") + DescribeTask(*child);
        }
    }
    return GetName(task) + (children.empty() ? "" : "(" + children + ")");
}

inline std::string DescribeRecords(const char *verb, const PerceptionComponent &sense)
{
    // Indexed by the value of PerceptionState, so the order must match that enum, and a new state
    // needs an entry here.
    constexpr const char *kStates[] = {"", ", sure of it", ", doesn't now", ", stale"};
    std::string text;
    for (const PerceptionRecord &record : sense.GetRecords())
    {
        text += Format("%s %u, %.1f s ago%s", verb, record.mEntity, record.mAge, kStates[u32(record.mState)]);
        // The countdown is shown only for a noticed record whose count has begun; kNotCounting
        // marks one that has none.
        text += record.mState == PerceptionState::Noticed && record.mCountdown != PerceptionRecord::kNotCounting
                    ? Format(", not sure: %.0f left to count", record.mCountdown)
                    : "";
        text += '\n';
    }
    return text;
}

/// Returns the angle from the middle of his view, in degrees.
inline std::string DescribeAngle(f32 aside, f32 ahead, const char *left, const char *right)
{
    // Straight ahead is 0 and directly aside is 90. With aside -1 and ahead 1 the angle is -45,
    // which prints as 45 degrees and the left word. With aside 1 and ahead -1 it is 135 to the
    // right, so places behind him are told apart too.
    const f32 angle = std::atan2(aside, ahead) * 180 / kPi;
    return Format("%.0f degrees %s", std::fabs(angle), angle < 0 ? left : right);
}

inline std::string DescribeSight(CharacterPerceptionBrain &brain, const Actor &other)
{
    const CharacterTargetMemory::Sight sight = brain.GetTargetMemory().Examine(other);
    const Vector3 &way = sight.mDirection;
    // The direction is read as x to his right and z ahead. Since y points down, it is negated for
    // the vertical angle. That angle is measured against the horizontal length, which is never
    // negative, so it stays within 90 degrees up or down.
    std::string text = Format("%u is %.1f m away, ", other.GetId(), sight.mDistance) +
                       DescribeAngle(way.x, way.z, "to his left", "to his right") + ", " +
                       DescribeAngle(-way.y, std::hypot(way.x, way.z), "down", "up") +
                       Format(". That scores %.0f of %.0f", sight.mScore, brain.GetSettings().mThreshold);
    text += sight.mIsBlocked ? ". Something stands between them" : "";
    text += other.GetTeam() == brain.GetActor().GetTeam() ? ". They are of one team" : "";
    text += other.IsActive() ? "" : ". He isn't active";
    return text + (other.GetHealth() > 0 ? "\n" : ". He is dead\n");
}
}

/// other: the character that he should see, or null.
inline std::string DescribeMind(const Actor &actor, const Actor *other = nullptr)
{
    using namespace MindText;
    // Indexed by the value of GetAwareness(), so both must keep the same order.
    constexpr const char *kMoods[] = {"calm", "suspicious", "fighting", "searching"};
    const CharacterAiController *mind = GetCharacterMind(actor);
    CharacterPerceptionBrain *brain = GetCharacterBrain(actor);
    if (!mind || !brain)
    {
        return Format("%u has no mind\n", actor.GetId());
    }
    const Vector3 place = actor.GetPosition();
    std::string text = Format("%u is %s%s%s, at %.1f %.1f, height %.1f\n",
                              actor.GetId(),
                              actor.GetHealth() > 0 ? "" : "dead and ",
                              mind->IsRunning() ? "" : "not activated and ",
                              kMoods[u32(mind->GetAwareness())],
                              place.x,
                              place.z,
                              -place.y);
    // An empty task stack gives null, which is reported as "nothing".
    const BehaviourTask *top = mind->GetTaskStackTop();
    text += "does: " + (top ? DescribeTask(*top) : "nothing") + '\n';
    const EntityId target = mind->GetCurrentTargetId();
    text += "deals with " + (target == kNoEntity ? "nobody" : std::to_string(target)) + '\n';
    text += DescribeRecords("saw", brain->GetTargetMemory());
    text += DescribeRecords("heard", brain->GetStimulusSensor());
    text += DescribeRecords("touched", brain->GetContactSensor());
    return text + (other ? DescribeSight(*brain, *other) : "");
}
}
