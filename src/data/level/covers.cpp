#include "data/level/covers.h"

#include "ai/navigation/cover_builder.h"
#include "entity/core/entity_record.h"
#include "game/objects/markup_nodes.h"

namespace Kovra
{
void WriteCovers(const NavGraph &graph, Stream &file)
{
    constexpr EntityId kFirstId = 3100;
    constexpr f32 kSpacing = 2; // metres
    EntityId id = kFirstId;
    for (const CoverSpot &spot : FindCoverSpots(graph, kSpacing))
    {
        GameCoverPointNode point(id++);
        if (FitCoverPoint(point, spot))
        {
            WriteEntityChunk(point, 0, file);
        }
    }
}
}
