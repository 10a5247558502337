#pragma once

// The messages that events of a level's entities send. Each entity names its sets by their numbers.

#include "entity/core/base_entity.h"
#include "entity/messages/event_links.h"

#include <vector>

namespace Kovra
{
class ChunkFileWriter;

class LinkSets
{
public:
    /// For an event of one entity, or of several.
    EventLinkRef Add(u16 event, EventLinkSet &&set)
    {
        mSets.push_back(std::move(set));
        return {event, static_cast<u16>(mSets.size() - 1)};
    }
    /// Once for each file, or the file fails: a second table would replace the first.
    void Write(ChunkFileWriter &file) const;

private:
    std::vector<EventLinkSet> mSets;
};
}
