#include "data/sounds/surfaces.h"

#include "audio/space/occlusion.h"
#include "data/data_set.h"
#include "data/name_for_hash.h"

namespace Kovra
{
namespace
{
struct Surface
{
    NameHash mName;
    f32 mOcclusion;
};

constexpr Surface kStone = {kDefaultSurface, 0.92f};
constexpr Surface kWood = {HashName("wood"), 0.65f};
constexpr Surface kMetal = {HashName("metal"), 0.15f}; // bars and baskets
}

NameHash GetPhysicalClass(Stuff stuff)
{
    const bool isWood = stuff == Stuff::Timber || stuff == Stuff::Planks;
    return (isWood ? kWood : stuff == Stuff::Iron ? kMetal : kStone).mName;
}

void AddSurfaces(DataSet &data)
{
    for (const Surface &surface : {kStone, kWood, kMetal})
    {
        const BlueprintAttributeData occlusion =
            BlueprintAttributeData::Float(NameForHash("", kSurfaceOcclusionAttribute).mText, surface.mOcclusion);
        data.AddBlueprint(NameForHash("", kSurfaceCategory).mText, {surface.mName, 0, {&occlusion, 1}});
    }
}
}
