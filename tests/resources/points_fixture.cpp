#include "entity/classes/places/point_registry.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteSomePoints(ChunkFileWriter &file)
{
    PointRegistry registry;
    RegisteredPoint point;
    point.mId = 5;
    point.mLinks.GrowAndAppend(6u);
    registry.mPoints.GrowAndAppend(std::move(point));
    AttachedPoint attached;
    attached.mId = 6;
    registry.mAttachedPoints.GrowAndAppend(std::move(attached));
    WritePointChunk(registry, file);
}

ReaderFixture Fixture_Points()
{
    return {CreatePointRegistry, WriteSomePoints, ResetPointRegistry};
}
}
