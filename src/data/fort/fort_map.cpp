#include "data/fort/fort_map.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/fonts/painting.h"
#include "data/fort/fort_plan.h"
#include "data/level/level_map.h"
#include "data/textures/noise.h"

#include <cmath>

namespace Kovra
{
/// The ravine lies between the fort and the road.
static Vector4 PaintLand(f32 x, f32 z)
{
    const f32 edge = std::fabs(z + 30) - 8.5f + 0.8f * std::sin(x * 0.35f);
    const f32 depth = SmoothStep(1.5f, -2, edge);
    return MakePaint(0x20283A) * (1 - depth) + MakePaint(0x0A0D15) * depth;
}

void AddFortMap(DataSet &data)
{
    constexpr LevelMap::Name kNames[] = {{"Map.Road", 4, -47},
                                         {"Map.Bridge", 0, -30},
                                         {"Map.Gate", 0, -18.5f},
                                         {"Map.Yard", 4, -9.5f},
                                         {"Map.Hall", -2.5f, 13.5f},
                                         {"Map.Cellar", -8.5f, 8.2f},
                                         {"Map.Tower", 15, 15.5f}};
    AddLevelMap(data,
                data.File(kFortFile),
                {.mLevel = "Fort_LVL01",
                 .mPieces = GetFortPieces(),
                 .mTrees = GetFortTrees(),
                 .mLeft = -50.4f,
                 .mRight = 50.4f,
                 .mBottom = -53,
                 .mTop = 31,
                 .mPaintLand = PaintLand,
                 .mNames = kNames});
    const BlueprintAttributeData wind[] = {BlueprintAttributeData::Float("East", 1.1f),
                                           BlueprintAttributeData::Float("North", 0.5f)};
    data.AddBlueprint("Wind", {HashName("Level"), 0, wind});
}
}
