#include "data/fort/flanks.h"

#include "data/fort/fort_plan.h"
#include "entity/core/entity_record.h"
#include "game/objects/markup_nodes.h"

#include <iterator>

namespace Kovra
{
static constexpr EntityId kFirstId = 2450;

// Round the yard, and two ways across it.
static constexpr Vector3 kPlaces[] = {At(-10, -9, 0),
                                      At(-9, 0, 0),
                                      At(-10, 4.5f, 0),
                                      At(-1, 4, 0),
                                      At(3.5f, 3, 0),
                                      At(12, 1, 0),
                                      At(11, -7, 0),
                                      At(3, -8, 0),
                                      At(11, 13, 0)};
static constexpr u32 kWays[][2] = {
    {0, 1}, {1, 2}, {2, 3}, {3, 4}, {4, 5}, {5, 6}, {6, 7}, {7, 0}, {5, 8}, {7, 4}, {1, 3}};

void WriteFlanks(Stream &file)
{
    for (u32 i = 0; i < std::size(kPlaces); ++i)
    {
        TacticalNode node(kFirstId + i);
        node.mPosition = kPlaces[i];
        for (const auto &[from, to] : kWays)
        {
            if (from == i || to == i)
            {
                node.mLinks[0].GrowAndAppend(kFirstId + (from == i ? to : from));
            }
        }
        WriteEntityChunk(node, 0, file);
    }
}
}
