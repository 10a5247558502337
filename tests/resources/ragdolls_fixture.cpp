#include "resources/chunks/chunk_file_writer.h"
#include "tests/physics/test_person.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
ReaderFixture Fixture_Ragdolls()
{
    return {StartRagdollDefinitions,
            [](ChunkFileWriter &file) { WriteRagdollChunk(file, TestPerson().Make()); },
            ClearRagdollDefinitions};
}
}
