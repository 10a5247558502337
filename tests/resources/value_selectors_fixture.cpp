/*
 * Supplies a reader fixture with four kinds of value selector under the ids 1 to 4. They are
 * written as chunks, found again by id, asked for a value and cleared.
 */
#include "resources/chunks/chunk_file_writer.h"
#include "resources/tags/value_selector.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteSelectors(ChunkFileWriter &file)
{
    SingleValueSelector single;
    single.mId = 1;
    single.mTags.GrowAndAppend(5);
    RandomValueSelector random;
    random.mId = 2;
    random.mValues.GrowAndAppend(5);
    ArcValueSelector arcs;
    arcs.mId = 3;
    arcs.mArcs.GrowAndAppend(SelectorArc());
    arcs.mArcs[0].mValues.GrowAndAppend(5);
    ArcPairSelector pairs;
    pairs.mId = 4;
    pairs.mArcs.GrowAndAppend(SelectorArc());
    pairs.mArcs[0].mValues.GrowAndAppend(5);
    pairs.mArcs[0].mValues.GrowAndAppend(6);
    // The list needs its type spelled out, because the four pointers have different types and none
    // could be deduced.
    for (const ValueSelector *selector : std::initializer_list<const ValueSelector *>{&single, &random, &arcs, &pairs})
    {
        WriteSelectorChunk(file, *selector);
    }
}

static void AskAndClear()
{
    // The same ids as in WriteSelectors; one that wasn't loaded is passed over.
    for (u32 id = 1; id <= 4; ++id)
    {
        if (const ValueSelector *selector = FindValueSelector(id))
        {
            (void)selector->Select();
        }
    }
    ClearValueSelectors();
}

ReaderFixture Fixture_ValueSelectors()
{
    return {RegisterValueSelectors, WriteSelectors, AskAndClear};
}
}
