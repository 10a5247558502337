#pragma once

// Whom level logic wants somebody to look for, or to leave alone: MessageId::SetTargetFilter.

#include "entity/messages/message_ids.h"

namespace Kovra
{
/// As long as nobody has said anything.
inline constexpr TargetFilterPayload kNoTargetFilter = {.mMode = 2, .mRule = 7};

bool IsPreferredTarget(const TargetFilterPayload &filter, EntityId entity);
bool IsExcludedTarget(const TargetFilterPayload &filter, EntityId entity);
}
