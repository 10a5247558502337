#include "data/weapons/gun_mount.h"

#include "animation/animation_clip.h"
#include "data/clips/soldier_clips.h"
#include "data/data_set.h"
#include "data/name_for_hash.h"
#include "data/people/figure_files.h"
#include "data/weapons/weapons.h"
#include "game/objects/turret.h"
#include "game/weapons/weapon_attributes.h"

namespace Kovra
{
static constexpr f32 kToAxis = 0.72f; // metres from the gunner to the axis
static constexpr char kModel[] = "gun_mount";

/// Returns where the gunner holds the grip. He aims as with his rifle.
static Vector3 FindGrip()
{
    const BodyPlan &plan = GetBodyPlan(Build::Soldier);
    return FindRifle(PlaceJoints(plan, FindPose(plan, GetAimedStance(0, 0)))).mPlace;
}

/// Writes a clip that turns one of the mount's bones from one end to the other. degrees: to each side.
static void WriteTurn(Stream &file, const char *name, u32 bone, f32 height, const Vector3 &axis, f32 degrees)
{
    constexpr u32 kKeys = 9;
    RotationKey keys[kKeys];
    for (u32 i = 0; i < kKeys; ++i)
    {
        const f32 time = static_cast<f32>(i) / (kKeys - 1);
        keys[i] = {QuaternionFromAxisAngle(axis, (1 - 2 * time) * degrees * kPi / 180), time};
    }
    const Vector3 place = bone == 1 ? Measure(0, height, kToAxis) : Vector3();
    AnimationClip clip;
    clip.mName.AssignText(name);
    clip.mDuration = 1;
    for (u32 i = 0; i < 3; ++i)
    {
        i == bone ? AddClipTrack(clip, keys, {&place, 1}) : AddClipTrack(clip, {}, {});
    }
    WriteAnimationClip(file, clip);
}

void WriteGunMount(FigureWriter &writer, Stream &file)
{
    const Vector3 grip = FindGrip();
    const f32 height = -grip.y;
    Figure mount = MakeGunMount(kToAxis, height);
    mount.Pack(256);
    // The gun hangs on the second of two bones. The first turns sideways, the second up and down.
    const Vector3 local = grip - Measure(0, height, kToAxis);
    const HashedName back = NameForHash("", kBackLocator);
    writer.Write({.mName = kModel,
                  .mFigure = &mount,
                  .mIsPerson = false,
                  .mMoreBones = {{.mParent = 0, .mReference = {Measure(0, height, kToAxis)}}, {.mParent = 1}},
                  .mLocators = {{"RightHand", 2, local, {}}, {back.mText, 2, local, {}}}});
    WriteTurn(file, "gun_mount_yaw", 1, height, {0, 1, 0}, 120);
    WriteTurn(file, "gun_mount_pitch", 2, height, {1, 0, 0}, -60);
}

void AddGunMount(DataSet &data)
{
    using namespace TurretAttribute;
    using Data = BlueprintAttributeData;
    const Data attributes[] = {Data::Hash(kWeapon, HashName("rampart_gun")),
                               Data::Hash(HashName("Skin"), HashName(kModel)),
                               Data::Float(kYawLimit, 50),
                               Data::Float(kPitchLimit, 45),
                               Data::Float(kReach, kToAxis),
                               Data::Float(kTurnRate, 140),
                               Data::Hash(kYawClip, HashName("gun_mount_yaw")),
                               Data::Hash(kPitchClip, HashName("gun_mount_pitch"))};
    data.AddBlueprint(kTurretCategory, {HashName("RampartGun"), 0, attributes});
}
}
