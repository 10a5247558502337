#pragma once

#include "core/types.h"

namespace Kovra
{
class BaseEntity;
class MemoryStream;

/// For BaseEntity::ReplicateState: sends MessageId::CreateClient with the data that the class creates its client half
/// from. The data is copied, so it may be in the scratch stream.
void SendCreationData(const BaseEntity &entity, const MemoryStream &data, EntityId player, bool reliable);
}
