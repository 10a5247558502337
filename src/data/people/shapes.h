#pragma once

// Basic shapes for clothes and gear.

#include "data/people/figure.h"

namespace Kovra
{
/// A box with rounded edges. Half sizes in metres: width, height, depth. Yaw in degrees, to the right.
Surface Box(const Vector3 &centre, f32 halfWidth, f32 halfHeight, f32 halfDepth, f32 yaw = 0, f32 power = 5);

/// A bar, tube or roll with flat ends. farRadius: radius at the far end.
Surface Rod(const Vector3 &from, const Vector3 &to, f32 radius, f32 farRadius = 0);

/// A cross-section of a thing that lies along z: its width, and its extent above and below the axis, in centimetres.
struct Slice
{
    f32 mAhead, mUp, mWidth, mAbove, mBelow, mPower;
};
/// Slices are sorted from back to front.
Surface Carve(std::initializer_list<Slice> slices);

/// A flat strip through places. The normals point away from the surface below it.
struct StrapPoint
{
    Vector3 mPlace;
    Vector3 mNormal;
};
Surface Strap(const std::vector<StrapPoint> &points, f32 halfWidth, f32 thickness);

/// A strap along a path in (u, v) of a surface, at `distance` metres from it.
Surface StrapOn(const Surface &surface, std::initializer_list<Vector2> path, f32 halfWidth, f32 thickness,
                f32 distance = 0.002f);

/// A band around the body.
Surface Band(const Surface &body, f32 height, f32 halfHeight, f32 thickness);

void AddHand(Figure &figure, const Painter &palm, const Painter &fingers, f32 scale, bool isBone);

/// A shoe for the left foot; scale 1 is a person's.
Surface Shoe(const BodyPlan &plan, f32 scale);

/// From the hip into the boot.
Surface TrouserLeg(const BodyPlan &plan, f32 scale);
Surface BootShaft(const BodyPlan &plan, f32 top, f32 scale);

/// From the shoulder to the wrist.
Surface Sleeve(const BodyPlan &plan, std::initializer_list<f32> upper, std::initializer_list<f32> lower);

/// Returns how far a skirt's folds stand out at u, about -1.5 to 1.5.
f32 GetPleat(f32 u);

/// From the belt down; open in front.
Surface CoatSkirt(f32 top, f32 hem, const Ring &above, const Ring &below, f32 folds);

/// Over shoulders and upper arms.
Surface ShortCape();
/// From the lining at the face over the rim to the nape.
Surface Hood(const BodyPlan &plan);

/// With a wide brim. wear: 1 has a dent and a bent brim.
Surface KettleHelmet(const BodyPlan &plan, f32 wear);
Surface FieldCap(const BodyPlan &plan);
Surface CapPeak(const BodyPlan &plan);

inline const std::vector<u32> kArmBones = {
    kCollar, kUpperArm, kUpperArmTwist, kForearm, kForearmTwist1, kForearmTwist2};
inline const std::vector<u32> kTrunkBones = {kHips, kBelly, kRibs, kChest};
inline const std::vector<u32> kLegBones = {kHips, kThigh, kShin};
}
