#include "resources/blueprints/blueprint_file.h"

#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteSomeBlueprints(ChunkFileWriter &file)
{
    using Data = BlueprintAttributeData;
    const Data base[] = {Data::Integer("Clip", 10), Data::Text("Model", "rifle"), Data::Bool("Automatic", true)};
    const Data child[] = {Data::Float("Clip", 1.5f).With(AttributeOperation::Multiply), Data::Reference("Ammo", 7)};
    const BlueprintData blueprints[] = {{1, 0, base}, {2, 1, child}, {3, 2, {}}};
    FloatCurve curve;
    InitCurveFromPoints(curve, 4, 0.0f, 1.0f, 0, 1);
    const BlueprintCurveData curves[] = {{HashName("Recoil"), &curve}};
    const BlueprintCategoryData categories[] = {{HashName("weapon"), blueprints, curves}, {HashName("empty"), {}, {}}};
    WriteBlueprintsChunk(file, categories);
}

/// Walks through everything that a damaged file may have left.
static void UseAndClear()
{
    for (const auto &category : GetBlueprintCategories())
    {
        for (const Blueprint &blueprint : category.mValue->mBlueprints)
        {
            for (const BlueprintEntry &entry : blueprint.mEntries)
            {
                AttributeValue value;
                GetBlueprintAttribute(&blueprint, entry.mName, value);
            }
            FindBlueprintEntry(&blueprint, 0);
        }
        FindBlueprintCurve(category.mKey, HashName("Recoil"));
    }
    ClearBlueprints();
}

ReaderFixture Fixture_Blueprints()
{
    return {InitBlueprints, WriteSomeBlueprints, UseAndClear};
}
}
