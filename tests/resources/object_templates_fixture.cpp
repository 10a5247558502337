#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"
#include "tests/world/template_samples.h"
#include "world/world_objects.h"

namespace Kovra
{
ReaderFixture Fixture_ObjectTemplates()
{
    return {StartObjectTypes,
            [](ChunkFileWriter &file)
            { VisitSampleTemplates([&file](const ObjectTemplate &sample) { WriteObjectTemplate(sample, file); }); },
            ShutdownWorldObjects};
}
}
