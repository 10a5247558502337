/*
 * Writes a level's event links as one chunk, after a walk through the file's chunks has shown that
 * there is none yet.
 */
#include "data/level/link_sets.h"

#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

namespace Kovra
{
static bool HasLinkSets(Span<const u8> file)
{
    constexpr u32 kMagic = 8;
    u32 head[2]; // chunk header: type and size
    for (u32 place = kMagic; place + sizeof(head) <= file.mCount; place += head[1])
    {
        __builtin_memcpy(head, file.mData + place, sizeof(head));
        // A size of 0 would keep the walk in place forever, so it ends the search.
        if (head[0] == ChunkCode("SMSG") || head[1] == 0)
        {
            return head[1] != 0;
        }
    }
    return false;
}

void LinkSets::Write(ChunkFileWriter &file) const
{
    if (HasLinkSets(file.GetData()))
    {
        file.Fail("event links are written twice: one table must have them all");
    }
    WriteLinkSetsChunk(file, mSets);
}
}
