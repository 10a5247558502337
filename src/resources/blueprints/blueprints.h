#pragma once

// Tuning values. A blueprint is a named set of attributes: the damage of a weapon, the range of an enemy's eyes. They
// come from data files, in categories.
//
//     const Blueprint *weapon = FindBlueprint(kWeaponCategory, mWeaponName);
//     mDamage = GetBlueprintFloat(weapon, HashName("BaseDamage"), 50);
//
// What a blueprint doesn't say, its parent does. It may also change the parent's number: twice that, three more.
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
        const char *mText; // the blueprint's, never null
    };
};

/// Null when there is none. Valid until a load replaces the category: keep the hashes, not the pointer.
const Blueprint *FindBlueprint(NameHash category, NameHash name);

// A getter gives `otherwise` for an attribute that is missing or of another kind, and for no blueprint.
i32 GetBlueprintInteger(const Blueprint *blueprint, NameHash attribute, i32 otherwise);
f32 GetBlueprintFloat(const Blueprint *blueprint, NameHash attribute, f32 otherwise);
bool GetBlueprintBool(const Blueprint *blueprint, NameHash attribute, bool otherwise);
/// The name of another thing, not a number.
NameHash GetBlueprintInt(const Blueprint *blueprint, NameHash attribute, NameHash otherwise);
/// Valid as long as the blueprint.
const char *GetBlueprintString(const Blueprint *blueprint, NameHash attribute, const char *otherwise);

/// For an attribute of any kind. False when the blueprint and those above it don't have it, or only change it.
bool GetBlueprintAttribute(const Blueprint *blueprint, NameHash attribute, AttributeValue &outValue);

/// A curve that belongs to a category. Null when there is none.
const FloatCurve *FindBlueprintCurve(NameHash category, NameHash name);

/// A step of start-up: there are no blueprints, and files may bring some.
void InitBlueprints();

/// A step of shut-down.
void ClearBlueprints();
}
