#include "render/screen/tone_mapping.h"

#include "render/core/view_drivers.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{

namespace
{
struct FloatAttribute
{
    NameHash mName;
    f32 ViewTuningBlock::*mValue;
};
struct BoolAttribute
{
    NameHash mName;
    bool ViewTuningBlock::*mValue;
};
}

static constexpr FloatAttribute kFloats[] = {
    {0xa4c6296c, &ViewTuningBlock::mMeterLeft},
    {0xa4c6296d, &ViewTuningBlock::mMeterBottom},
    {0xa4c66db8, &ViewTuningBlock::mMeterRight},
    {0xa4c66db9, &ViewTuningBlock::mMeterTop},
    {0x5c17b09b, &ViewTuningBlock::mKeyValue},
    {0x2bef8e6b, &ViewTuningBlock::mAdaptationRate},
    {0xc37e32de, &ViewTuningBlock::mMinLuminance},
    {0xa737080c, &ViewTuningBlock::mMaxLuminance},
    {0x2bd2f0ff, &ViewTuningBlock::mWhitePoint},
    {0xbac822e9, &ViewTuningBlock::mBlackLevel},
    {0xd484f9fc, &ViewTuningBlock::mFixedLuminance},
    {0x911d2a30, &ViewTuningBlock::mBloomParam0},
    {0x03b509c4, &ViewTuningBlock::mBloomIntensity},
    {0xa994aad5, &ViewTuningBlock::mBloomParam2},
    {0xfc63809d, &ViewTuningBlock::mBloomParam1},
};
static constexpr BoolAttribute kBools[] = {
    {0x875ef34e, &ViewTuningBlock::mDynamicExposure},
    {0xef51155e, &ViewTuningBlock::mBloomEnabled},
};
static constexpr NameHash kBloomPasses = 0xf9ff1c69;

void DescribeViewTuning(const ViewTuningBlock &tuning, DynamicArray<BlueprintAttributeData> &outAttributes)
{
    for (const FloatAttribute &attribute : kFloats)
    {
        outAttributes.GrowAndAppend(BlueprintAttributeData::Float(attribute.mName, tuning.*attribute.mValue));
    }
    for (const BoolAttribute &attribute : kBools)
    {
        outAttributes.GrowAndAppend(BlueprintAttributeData::Bool(attribute.mName, tuning.*attribute.mValue));
    }
    const i32 bloomPasses = static_cast<i32>(tuning.mBloomPasses);
    outAttributes.GrowAndAppend(BlueprintAttributeData::Integer(kBloomPasses, bloomPasses));
}

void LoadViewTuning()
{
    gViewTuning = {};
    const Blueprint *blueprint = FindBlueprint(kViewTuningCategory, kViewTuningBlueprint);
    for (const FloatAttribute &attribute : kFloats)
    {
        f32 &value = gViewTuning.*attribute.mValue;
        value = GetBlueprintFloat(blueprint, attribute.mName, value);
    }
    for (const BoolAttribute &attribute : kBools)
    {
        bool &value = gViewTuning.*attribute.mValue;
        value = GetBlueprintBool(blueprint, attribute.mName, value);
    }
    gViewTuning.mBloomPasses =
        static_cast<u32>(GetBlueprintInteger(blueprint, kBloomPasses, static_cast<i32>(gViewTuning.mBloomPasses)));
}
}
