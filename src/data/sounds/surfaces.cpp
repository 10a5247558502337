#include "data/sounds/surfaces.h"

#include "audio/space/occlusion.h"
#include "data/data_set.h"
#include "data/name_for_hash.h"
#include "resources/data_names.h"

namespace Kovra
{
namespace
{
struct Surface
{
    NameHash mName;
    f32 mOcclusion;
    const char *mImpactEffect;
    const char *mMarks; // of shots
};

constexpr Surface kStone = {kDefaultSurface, 0.92f, Names::kStoneImpactEffect, Names::kStoneMarks};
constexpr Surface kWood = {HashName("wood"), 0.65f, Names::kWoodImpactEffect, Names::kWoodMarks};
constexpr Surface kMetal = {HashName("metal"), 0.15f, Names::kMetalImpactEffect, Names::kMetalMarks}; // bars and baskets
constexpr Surface kSoil = {HashName("earth"), 0.92f, Names::kEarthImpactEffect, Names::kEarthMarks};
constexpr Surface kFlesh = {HashName("Body"), 0.1f, Names::kFleshImpactEffect, Names::kBloodMarks};
}

NameHash GetPhysicalClass(Stuff stuff)
{
    const bool isWood = stuff == Stuff::Timber || stuff == Stuff::Planks;
    const bool isSoil = stuff == Stuff::Earth || stuff == Stuff::Grass;
    return (isWood ? kWood : stuff == Stuff::Iron ? kMetal : isSoil ? kSoil : kStone).mName;
}

void AddSurfaces(DataSet &data)
{
    for (const Surface &surface : {kStone, kWood, kMetal, kSoil, kFlesh})
    {
        const BlueprintAttributeData attributes[] = {
            BlueprintAttributeData::Float(NameForHash("", kSurfaceOcclusionAttribute).mText, surface.mOcclusion),
            BlueprintAttributeData::Hash("ImpactEffect", HashName(surface.mImpactEffect)),
            BlueprintAttributeData::Hash("Marks", HashName(surface.mMarks))};
        data.AddBlueprint(NameForHash("", kSurfaceCategory).mText, {surface.mName, 0, attributes});
    }
}
}
