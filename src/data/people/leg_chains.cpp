/*
 * Builds a set of two leg chains for inverse kinematics and writes it to kFortFile, each leg being
 * three successive bones from the thigh down.
 */
#include "animation/clip_tags.h"
#include "animation/ik_chain_set.h"
#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/level/fort_plan.h"
#include "resources/chunks/chunk_file_writer.h"

namespace Kovra
{
static IkChainDefinition MakeLeg(const char *name, i32 thigh, u32 holdBits)
{
    IkChainDefinition leg;
    leg.mFlags |= IkChainDefinition::MovesRoot;
    leg.mNameKey = HashName(name);
    leg.mHoldBits = holdBits;
    for (i32 &follower : leg.mFollowers)
    {
        follower = kNoBone;
    }
    // The three bones must have successive numbers: a thigh of 15 gives 15, 16 and 17, and 18
    // gives 18, 19 and 20.
    for (i32 i = 0; i < 3; ++i)
    {
        leg.mBones[leg.mBoneCount++] = thigh + i;
    }
    return leg;
}

/// All figures have their legs at the same bones.
void AddLegChains(DataSet &data)
{
    IkChainSet set;
    set.mName.AssignText(IkChainName::kPersonSet);
    set.mDefinitions.GrowAndAppend(MakeLeg(IkChainName::kLeftLeg, 15, ClipTag::LeftFootStands));
    set.mDefinitions.GrowAndAppend(MakeLeg(IkChainName::kRightLeg, 18, ClipTag::RightFootStands));
    WriteIkChainSet(data.File(kFortFile), set);
}
}
