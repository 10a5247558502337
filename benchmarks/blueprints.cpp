/*
 * Times the loading of 10,000 blueprints, then a million random attribute look-ups among them.
 * LoadManyBlueprints builds the data in memory, writes it as a chunk and reads that back, which
 * gives the first time and also fills the global store that FindBlueprint searches. It hands back
 * the name hashes from which the look-ups are drawn. The same list then runs against nested
 * standard maps, filled with the store's own answers, so both sides look up the same values.
 */
#include "bench.h"

#include "core/streams/memory_stream.h"
#include "core/text/name_hash.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

#include <random>
#include <string>
#include <unordered_map>
#include <vector>

namespace Kovra
{
namespace
{
constexpr u32 kBlueprints = 10000;
constexpr u32 kAttributes = 20;
constexpr u32 kLookUps = 1000000;
constexpr NameHash kCategory = HashName("weapon");

struct LookUp
{
    NameHash mBlueprint;
    NameHash mAttribute;
};
}

/// Every second one has a parent, which holds half of its attributes.
static void LoadManyBlueprints(std::vector<NameHash> &outNames, std::vector<NameHash> &outAttributes)
{
    std::vector<BlueprintAttributeData> attributes;
    for (u32 i = 0; i < kAttributes; ++i)
    {
        attributes.push_back(BlueprintAttributeData::Float(("Attribute" + std::to_string(i)).c_str(), f32(i)));
        outAttributes.push_back(attributes.back().mName);
    }
    std::vector<BlueprintData> blueprints;
    for (u32 i = 0; i < kBlueprints; ++i)
    {
        const NameHash name = HashName(("Blueprint_" + std::to_string(i)).c_str());
        // An odd blueprint names the one just before it as its parent and lists the first 10
        // attributes; an even one has no parent and lists all 20. So Blueprint_1 has Attribute3
        // itself and gets Attribute15 from Blueprint_0. For i = 0 the empty outNames isn't
        // touched. All entries point into the one attributes vector, which must not grow any more.
        blueprints.push_back({name, i % 2 ? outNames.back() : 0, {attributes.data(), kAttributes / (1 + i % 2)}});
        outNames.push_back(name);
    }
    const BlueprintCategoryData category = {kCategory, {blueprints.data(), kBlueprints}};
    ChunkFileWriter file;
    WriteBlueprintsChunk(file, {&category, 1});
    const Span<const u8> data = file.Finish();
    const auto load = [data]
    {
        MemoryStream stream(data);
        KeepResult(ReadChunks(stream, "blueprints"));
    };
    ReportBenchmark("10,000 blueprints loaded", MeasureSeconds(5, load), 0, 0.05);
}

void Bench_blueprints()
{
    InitBlueprints();
    std::vector<NameHash> names, attributes;
    LoadManyBlueprints(names, attributes);

    // The generator's sequence is fixed by the standard, so every run asks the same questions.
    // They are drawn beforehand to keep that work out of the times.
    std::mt19937 random(1);
    std::vector<LookUp> lookUps(kLookUps);
    for (LookUp &lookUp : lookUps)
    {
        lookUp = {names[random() % kBlueprints], attributes[random() % kAttributes]};
    }
    const f64 ours = MeasureSeconds(5,
                                    [&]
                                    {
                                        f32 sum = 0;
                                        for (const LookUp &lookUp : lookUps)
                                        {
                                            const Blueprint *blueprint = FindBlueprint(kCategory, lookUp.mBlueprint);
                                            // The sum depends on each look-up, so KeepResult below
                                            // stops the compiler from dropping the loop.
                                            sum += GetBlueprintFloat(blueprint, lookUp.mAttribute, 0);
                                        }
                                        KeepResult(sum);
                                    });

    std::unordered_map<NameHash, std::unordered_map<NameHash, f32>> maps;
    for (NameHash name : names)
    {
        for (NameHash attribute : attributes)
        {
            // Stores the value after inheritance, so the maps answer with two finds and never walk
            // to a parent.
            maps[name][attribute] = GetBlueprintFloat(FindBlueprint(kCategory, name), attribute, 0);
        }
    }
    const f64 theirs = MeasureSeconds(5,
                                      [&]
                                      {
                                          f32 sum = 0;
                                          for (const LookUp &lookUp : lookUps)
                                          {
                                              sum +=
                                                  maps.find(lookUp.mBlueprint)->second.find(lookUp.mAttribute)->second;
                                          }
                                          KeepResult(sum);
                                      });
    // The times cover a million look-ups, so dividing gives seconds for one: the target is 100 ns.
    ReportBenchmark("an attribute among 10,000 blueprints", ours / kLookUps, 0, 1e-7);
    ReportBenchmark("the same beside standard maps", ours / kLookUps, theirs / kLookUps, 2);
    ClearBlueprints();
}
}
