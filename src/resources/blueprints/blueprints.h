#pragma once

// Tuning values. A blueprint is a named set of attributes: the damage of a weapon, the range of an enemy's eyes. They
// come from data files, in categories.
//
//     const Blueprint *weapon = FindBlueprint(kWeaponCategory, mWeaponName);
//     mDamage = GetBlueprintFloat(weapon, HashName("BaseDamage"), 50);
//
// Attributes that a blueprint lacks are taken from its parent. It may also modify the parent's number: multiply it by
// two, add three.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct Blueprint;
template <class Value>
struct Curve;
using FloatCurve = Curve<f32>;

enum class AttributeKind : u8
{
    Integer,
    Float,
    Boolean,
    Hash, // the name of another thing
    String
};

struct AttributeValue
{
    AttributeKind mKind = AttributeKind::Integer;
    union
    {
        i32 mInteger = 0;
        f32 mFloat;
        bool mBool;
        NameHash mHash;
        const char *mText; // owned by the blueprint, never null
    };
};

/// Returns null if there is none. Valid until a load replaces the category: keep the hashes, not the pointer.
const Blueprint *FindBlueprint(NameHash category, NameHash name);

// The getters return `otherwise` if the attribute is missing or has another type, and if the blueprint is null.
i32 GetBlueprintInteger(const Blueprint *blueprint, NameHash attribute, i32 otherwise);
f32 GetBlueprintFloat(const Blueprint *blueprint, NameHash attribute, f32 otherwise);
bool GetBlueprintBool(const Blueprint *blueprint, NameHash attribute, bool otherwise);
/// Returns an attribute that names something, not a number.
NameHash GetBlueprintInt(const Blueprint *blueprint, NameHash attribute, NameHash otherwise);
/// Valid as long as the blueprint.
const char *GetBlueprintString(const Blueprint *blueprint, NameHash attribute, const char *otherwise);

/// Gets an attribute of any type. Returns false if neither the blueprint nor its ancestors set it.
bool GetBlueprintAttribute(const Blueprint *blueprint, NameHash attribute, AttributeValue &outValue);

/// Returns a curve that belongs to a category, or null if there is none.
const FloatCurve *FindBlueprintCurve(NameHash category, NameHash name);

/// Start-up step. Enables files to add blueprints.
void InitBlueprints();

/// Shut-down step.
void ClearBlueprints();
}
