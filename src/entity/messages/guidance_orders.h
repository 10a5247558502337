#pragma once

#include "entity/messages/message_ids.h"

namespace Kovra
{
/// Orders for somebody whom guidance entities lead through a level. The entity at which he is passes them on to him,
/// his body to his mind, and that to the task that follows the way.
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
