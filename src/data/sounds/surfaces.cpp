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
};

constexpr Surface kStone = {kDefaultSurface, 0.92f, Names::kStoneImpactEffect};
constexpr Surface kWood = {HashName("wood"), 0.65f, Names::kWoodImpactEffect};
constexpr Surface kMetal = {HashName("metal"), 0.15f, Names::kMetalImpactEffect}; // bars and baskets
constexpr Surface kSoil = {HashName("earth"), 0.92f, Names::kEarthImpactEffect};
constexpr Surface kFlesh = {HashName("Body"), 0.1f, Names::kFleshImpactEffect};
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
            BlueprintAttributeData::Hash("ImpactEffect", HashName(surface.mImpactEffect))};
        data.AddBlueprint(NameForHash("", kSurfaceCategory).mText, {surface.mName, 0, attributes});
    }
}
}
