#pragma once

// An input of a node in a behaviour tree: a number, a place, somebody. It says where the value comes from, and a task
// asks for it when it needs it:
//
//     f32 range;
//     if (EvaluateFloat(node.mRange, *this, range)) ...
//
// Main thread.

#include "entity/values/typed_value.h"

namespace Kovra
{
class BehaviourTask;

/// Stored numbers. Any other is a constant.
enum class ParameterMode : u32
{
    Variable = 0,  // of a set of variables, or one that a task or the controller answers
    Attribute = 1, // of a blueprint; that of the acting entity comes first
    Self = 2,      // the acting entity
    Constant = 3,
};

struct NodeParameter
{
    /// A variable without a name: no value.
    NodeParameter() : NodeParameter(ParameterMode::Variable) {}
    /// The value only counts for a constant.
    explicit NodeParameter(ParameterMode mode, const TypedValue &value = {});
    /// A constant.
    explicit NodeParameter(const TypedValue &value) : NodeParameter(ParameterMode::Constant, value) {}

    /// From an entity on to one of its properties. The steps behind it go.
    void SetParameterPathStep(u32 index, NameHash name);

    static constexpr u32 kPathLength = 3;

    ParameterMode mMode;
    TypedValue mValue;
    NameHash mPath[kPathLength] = {};       // properties of entities, or attributes of blueprints; 0: its end
    NameHash mCategories[kPathLength] = {}; // of the blueprints that a path leads to
};

void LoadNodeParameter(Stream &stream, NodeParameter &parameter);
void SaveNodeParameter(Stream &stream, const NodeParameter &parameter);

/// False when there is no value. What outValue then holds is of no use.
bool EvaluateParameter(const NodeParameter &parameter, BehaviourTask &task, TypedValue &outValue);

/// Writes what the parameter names: a variable, or a property of the entity that it leads to. False when it is neither,
/// or refuses the value.
bool AssignParameter(const NodeParameter &parameter, BehaviourTask &task, const TypedValue &value);

// Values of a certain kind. False, and the result stays as it was, for any other.
bool EvaluateFloat(const NodeParameter &parameter, BehaviourTask &task, f32 &outValue);
bool EvaluateInt(const NodeParameter &parameter, BehaviourTask &task, i32 &outValue);
bool EvaluateBool(const NodeParameter &parameter, BehaviourTask &task, bool &outValue);
bool EvaluateEnum(const NodeParameter &parameter, BehaviourTask &task, u32 &outValue);
bool EvaluateVector(const NodeParameter &parameter, BehaviourTask &task, Vector3 &outValue);
bool EvaluateEntity(const NodeParameter &parameter, BehaviourTask &task, EntityId &outEntity);
bool EvaluateAsset(const NodeParameter &parameter, BehaviourTask &task, NameHash &outName);
/// A place, or an entity that has one.
bool EvaluatePosition(const NodeParameter &parameter, BehaviourTask &task, Vector3 &outPosition);
}
