#pragma once

// The last part of the mission: the fort's lamp burns, and has to be held until the relief column comes.

#include "data/level/objectives.h"
#include "entity/classes/objectives/objective.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "tests/program/fort_people.h"

namespace Kovra
{
inline Objective &GetHold()
{
    return *GetObjectives().FindClassInstance(HoldLampObjective);
}

/// Of its clock, by which the attacks come. 1: as players have it.
inline void SetHoldRate(f32 rate)
{
    SendEntityMessage(
        GetHold(), CreateEntityMessage(MessageId::SetObjectiveRate, FloatPayload{rate}), HoldLampObjective);
}

/// The mission as far as the lamp, without anybody in the fort.
inline void LightTheLamp(GameDriver &game)
{
    game.Wait(1);
    EmptyTheFort(game);
    for (const u32 objective : {GetInObjective, ClearYardObjective, FindOilObjective, CarryOilObjective})
    {
        SendEntityMessage(GetHold(), CreateEntityMessage(MessageId::CompleteObjective), objective);
        game.Wait(0.3f);
    }
    game.Wait(1);
}

/// Until so many seconds after the lamp was lit.
inline void HoldTheLampFor(GameDriver &game, f32 time)
{
    SetHoldRate(20);
    EXPECT_TRUE(game.WaitUntil([time] { return GetHold().mContent.mTimeLimit - GetHold().GetTimeLeft() >= time; }));
    SetHoldRate(1);
}
}
