#pragma once

#include "entity/messages/message_ids.h"

namespace Kovra
{
/// Whether the message is an order for a character that guidance entities lead through a level. The guidance entity
/// that he is at forwards it to his body, which forwards it to his AI controller and the task that follows the path.
constexpr bool IsGuidanceOrder(MessageId id)
{
    switch (id)
    {
    case MessageId::GoToGuidanceNode:
    case MessageId::SkipGuidanceNodes:
    case MessageId::FollowGuidanceSpline:
    case MessageId::LeaveGuidanceNode:
    case MessageId::FinishGuidance:
    case MessageId::StartTimedMode:
    case MessageId::EnterGuidanceNode:
        return true;
    default:
        return false;
    }
}
}
