#pragma once

// The messages sent by events of a level's entities. Entities refer to their sets by number.

#include "entity/core/base_entity.h"
#include "entity/messages/event_links.h"

#include <vector>

namespace Kovra
{
class ChunkFileWriter;

class LinkSets
{
public:
    /// The result can be used for several entities.
    EventLinkRef Add(u16 event, EventLinkSet &&set)
    {
        mSets.push_back(std::move(set));
        return {event, static_cast<u16>(mSets.size() - 1)};
    }
    /// Call it once for each file. The file fails otherwise: a second table would replace the first.
    void Write(ChunkFileWriter &file) const;

private:
    std::vector<EventLinkSet> mSets;
};
}
