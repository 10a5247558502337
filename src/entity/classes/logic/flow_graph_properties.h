#pragma once

// How expressions reach the world: variables, properties of entities, attributes of blueprints.

#include "core/types.h"

namespace Kovra
{
class EntityObject;
class FlowGraphOperator;
class TypedValue;

// Expressions also ask for properties by the number of a source: kSystemSource has the time, the ids of players
// (kFirstPlayer, and from 1000 on) lead to the entities that hold what is known about them. Any other source from 1000
// to 99,999 is an entity.
inline constexpr u32 kSystemSource = 0;
inline constexpr u32 kFirstPlayerSource = 3;

/// False: no such source, or it doesn't have the property.
bool GetSourceProperty(u32 source, NameHash property, TypedValue &outValue);
bool SetSourceProperty(u32 source, NameHash property, const TypedValue &value);

/// An entity's own graph, as a Delegate that finds its variables.
inline constexpr NameHash kGraphProperty = 0x4D04EFF1;

/// Runs the stored expression of MessageId::PropertyRequest with the entity as its owner. What it does counts, not its
/// value. Nothing for a damaged one.
void EvaluateForEntity(EntityObject &entity, Span<const u8> expression);

// For the table of operators.
FlowGraphOperator *CreateVariableOperator();
FlowGraphOperator *CreateEntityPropertyOperator();
FlowGraphOperator *CreateBlueprintAttributeOperator();
}
