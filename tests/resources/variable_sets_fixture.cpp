#include "entity/values/variable_set.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteSomeSets(ChunkFileWriter &file)
{
    VariableSet alarm(1), empty(2);
    alarm.InsertVariable(10, MakeFloatValue(2.5f), "delay");
    alarm.InsertVariable(11, MakeEntityRefValue(5, 2), "door");
    alarm.InsertVariable(12, TypedValue(), nullptr);
    const VariableSet *const sets[] = {&alarm, &empty};
    WriteVariableSetsChunk(file, sets);
}

/// Copies the sets that a damaged file may have left.
static void UseAndClear()
{
    delete CreateVariableSet(1);
    ClearVariableSetDefinitions();
}

ReaderFixture Fixture_VariableSets()
{
    return {InitVariableSets, WriteSomeSets, UseAndClear};
}
}
