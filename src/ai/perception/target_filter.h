#pragma once

// Targets that level logic wants a character to look for, or to leave alone: MessageId::SetTargetFilter.

#include "entity/messages/message_ids.h"

namespace Kovra
{
/// The filter until a message sets another one.
inline constexpr TargetFilterPayload kNoTargetFilter = {.mMode = 2, .mRule = 7};

bool IsPreferredTarget(const TargetFilterPayload &filter, EntityId entity);
bool IsExcludedTarget(const TargetFilterPayload &filter, EntityId entity);
}
