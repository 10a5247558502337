#include "data/column/column_map.h"

#include "data/column/valley.h"
#include "data/fonts/painting.h"
#include "data/level/level_map.h"
#include "data/textures/noise.h"

#include <cmath>

namespace Kovra
{
/// Colours of the map: the road, the brook, the woods and built-up areas.
static Vector4 PaintValley(f32 x, f32 z)
{
    constexpr PlanBox kBuilt[] = {{8, 18, 406, 418, 0, 0}, {-45, -33, 632, 652, 0, 0}, {-37, -1, 1288, 1324, 0, 0}};
    constexpr f32 kMargin = 4; // metres; otherwise the buildings would be too small to see
    for (const PlanBox &box : kBuilt)
    {
        if (x > box.mWest - kMargin && x < box.mEast + kMargin && z > box.mSouth - kMargin && z < box.mNorth + kMargin)
        {
            return MakePaint(0xC9C3B4);
        }
    }
    if (z > kRoadStart && z < 1250 && GetDistanceToRoad(x, z) < 7)
    {
        return MakePaint(0x9A7B52);
    }
    if (std::fabs(z - FindBrook(x)) < 6 && std::fabs(x) < 400)
    {
        return MakePaint(0x1C3550);
    }
    const f32 wood = SmoothStep(-0.2f, 0.2f, LandNoise(x, z, 60, 2, 21)) * SmoothStep(12, 40, GetDistanceToRoad(x, z));
    return MakePaint(0x3A4A44) * (1 - wood) + MakePaint(0x20302C) * wood;
}

void AddColumnMap(DataSet &data, ChunkFileWriter &file)
{
    constexpr LevelMap::Name kNames[] = {{"Map.Mill", 90, 412},
                                         {"Map.Sawmill", -145, 642},
                                         {"Map.Quarry", 128, 860},
                                         {"Map.Pass", 66, 1130},
                                         {"Map.Fort", 58, 1306}};
    AddLevelMap(data,
                file,
                {.mLevel = "Column_LVL02",
                 .mLeft = -912,
                 .mRight = 912,
                 .mBottom = -100,
                 .mTop = 1420,
                 .mPaintLand = PaintValley,
                 .mNames = kNames});
}
}
