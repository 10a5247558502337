#pragma once

// How expressions reach the world: variables, properties of entities, attributes of blueprints.

#include "core/types.h"

namespace Kovra
{
class EntityObject;
class FlowGraphOperator;
class TypedValue;

// Expressions can also read properties of a numbered source. kSystemSource provides the time. Player ids (kFirstPlayer,
// and from 1000 on) refer to the entities that hold the data about each player, and for all else to their characters.
// Any other number from 1000 to 99,999 is an entity id.
inline constexpr u32 kSystemSource = 0;
inline constexpr u32 kFirstPlayerSource = 3;

/// Returns false if there is no such source, or if it lacks the property.
bool GetSourceProperty(u32 source, NameHash property, TypedValue &outValue);
bool SetSourceProperty(u32 source, NameHash property, const TypedValue &value);

/// Property of entities that own a graph: a Delegate that finds the graph's variables.
inline constexpr NameHash kGraphProperty = 0x4D04EFF1;

/// Evaluates the expression stored in a MessageId::PropertyRequest with the entity as its owner. Only its side effects
/// matter; the result is discarded. Does nothing if the expression is damaged.
void EvaluateForEntity(EntityObject &entity, Span<const u8> expression);

// For the table of operators.
FlowGraphOperator *CreateVariableOperator();
FlowGraphOperator *CreateEntityPropertyOperator();
FlowGraphOperator *CreateBlueprintAttributeOperator();
}
