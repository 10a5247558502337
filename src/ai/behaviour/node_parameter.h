#pragma once

// An input of a behaviour tree's node: a number, a position, an entity. It stores where the value comes from, and tasks
// evaluate it when they need it:
//
//     f32 range;
//     if (EvaluateFloat(node.mRange, *this, range)) ...
//
// Main thread.

#include "entity/values/typed_value.h"

namespace Kovra
{
class BehaviourTask;
class RecordFields;

/// The source of a value. Stored numbers; any other counts as Constant.
enum class ParameterMode : u32
{
    Variable = 0,  // of a variable set, a task or the controller
    Attribute = 1, // of a blueprint, first of the acting entity's own
    Self = 2,      // the acting entity
    Constant = 3,
};

struct NodeParameter
{
    /// A nameless variable: it has no value.
    NodeParameter() : NodeParameter(ParameterMode::Variable) {}
    /// value: only for constants.
    explicit NodeParameter(ParameterMode mode, const TypedValue &value = {});
    /// A constant.
    explicit NodeParameter(const TypedValue &value) : NodeParameter(ParameterMode::Constant, value) {}

    /// Sets a step of the path from an entity to one of its properties, and clears the steps after it.
    void SetParameterPathStep(u32 index, NameHash name);

    static constexpr u32 kPathLength = 3;

    ParameterMode mMode;
    TypedValue mValue;
    NameHash mPath[kPathLength] = {};       // entity properties or blueprint attributes; 0 ends the path
    NameHash mCategories[kPathLength] = {}; // of the blueprints that a path leads to
};

void TransferFields(RecordFields &fields, const NodeParameter &parameter);

/// Returns false if there is no value; outValue is then meaningless.
bool EvaluateParameter(const NodeParameter &parameter, BehaviourTask &task, TypedValue &outValue);

/// Writes the variable or the entity's property that the parameter names. Returns false if it names neither, or if the
/// value is refused.
bool AssignParameter(const NodeParameter &parameter, BehaviourTask &task, const TypedValue &value);

// Values of a certain kind. These return false, and leave the result unchanged, if there is none.
bool EvaluateFloat(const NodeParameter &parameter, BehaviourTask &task, f32 &outValue);
bool EvaluateInt(const NodeParameter &parameter, BehaviourTask &task, i32 &outValue);
bool EvaluateBool(const NodeParameter &parameter, BehaviourTask &task, bool &outValue);
bool EvaluateEnum(const NodeParameter &parameter, BehaviourTask &task, u32 &outValue);
bool EvaluateVector(const NodeParameter &parameter, BehaviourTask &task, Vector3 &outValue);
bool EvaluateEntity(const NodeParameter &parameter, BehaviourTask &task, EntityId &outEntity);
bool EvaluateAsset(const NodeParameter &parameter, BehaviourTask &task, NameHash &outName);
/// Accepts a position, or an entity that has one.
bool EvaluatePosition(const NodeParameter &parameter, BehaviourTask &task, Vector3 &outPosition);
}
