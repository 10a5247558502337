#include "animation/clip_tags.h"
#include "animation/ik_chain_set.h"
#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/people/body_plan.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

namespace Kovra
{
static IkChainDefinition MakeLeg(const char *name, i32 thigh, u32 holdBits)
{
    IkChainDefinition leg;
    leg.mFlags |= IkChainDefinition::MovesRoot;
    leg.mNameKey = HashName(name);
    leg.mHoldBits = holdBits;
    leg.mFadeStart = 35; // metres: sliding feet are visible across the yard
    leg.mFadeEnd = 50;
    for (i32 &follower : leg.mFollowers)
    {
        follower = kNoBone;
    }
    for (i32 i = 0; i < 3; ++i)
    {
        leg.mBones[leg.mBoneCount++] = thigh + i;
    }
    return leg;
}

/// The right hand reaches for the grips of a mounted gun, and the left hand stays on the weapon in the right one.
static IkChainDefinition MakeArm(const char *name, i32 firstBone)
{
    IkChainDefinition arm;
    arm.mType = IkChainDefinition::Type::Locator;
    arm.mFlags = 0; // follows turns of any speed
    arm.mNameKey = HashName(name);
    arm.mLocator = HashName("WeaponGrip");
    arm.mAlignsRotation = true;
    arm.mReachMargin = 0.01f;
    for (i32 &follower : arm.mFollowers)
    {
        follower = kNoBone;
    }
    for (i32 i = 0; i < 3; ++i)
    {
        arm.mBones[arm.mBoneCount++] = firstBone + i;
    }
    return arm;
}

/// All figures have their limbs on the same bones.
void AddLimbChains(DataSet &data)
{
    IkChainSet set;
    set.mName.AssignText(IkChainName::kPersonSet);
    set.mDefinitions.GrowAndAppend(MakeLeg(IkChainName::kLeftLeg, kThigh, ClipTag::LeftFootStands));
    set.mDefinitions.GrowAndAppend(MakeLeg(IkChainName::kRightLeg, 18, ClipTag::RightFootStands));
    set.mDefinitions.GrowAndAppend(MakeArm(IkChainName::kRightArm, 12));
    set.mDefinitions.GrowAndAppend(MakeArm(IkChainName::kLeftArm, kUpperArm));
    WriteIkChainSet(data.File(Names::kLevelsFile), set);
}
}
