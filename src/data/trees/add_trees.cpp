#include "data/data_set.h"
#include "data/level/fort_plan.h"
#include "data/trees/tree_text.h"
#include "resources/chunks/chunk_file_writer.h"

#include <string>
#include <vector>

namespace Kovra
{
namespace
{
struct EyesRow
{
    f32 mRange; // metres
    f32 mAngle; // degrees, from side to side
};

/// How the dead fight. Who they are stands in data/characters/.
struct MindRow
{
    const char *mName;
    EyesRow mCalm, mAlert;
    const char *mTree;
};
}

static constexpr MindRow kMinds[] = {
    // Simple, relentless, many: comes for whom it sees, and looks where it lost him.
    {"Drudge",
     {12, 100},
     {25, 160},
     R"(first {
        while { knows! 8  alert {
            first {
                then { nearer 2.4  strike }
                then { any { nearer 25  hurt 100 }  pace 0.5 { follow target 1.5 2 } }
                follow target 1.5 2 } } }
        then { alarmed  away 1.5  walk place }
        idle })"},
    // Light and fast, and leaps.
    {"Climber",
     {8, 160},
     {8, 160},
     R"(first {
        while { knows! 8
            first {
                then { nearer 2.4  strike }
                then { between 4 7  rest 3 { leap 4 } }
                pace 1 { follow target 1.5 2 } } }
        then { alarmed  away 1.5  walk place }
        idle })"},
    // Runs at whom it sees, with a keg of powder on its back.
    {"Fuse",
     {20, 140},
     {20, 140},
     R"(then {
        shoulder
        first {
            while { knows! 8  first { then { nearer 3  explode }  pace 1 { follow target 1 2 } } }
            idle } })"},
    // Shoots from where he stands, comes nearer when he can't see, and looks where he has heard something.
    {"Rifleman",
     {35, 90},
     {70, 120},
     R"(first {
        while { knows! 2  alert { first { then { nearer 2.4  strike }  shoot } } }
        while { knows! 20  pace 0.5 { follow target 15 20 } }
        then { alarmed  away 1.5  walk place }
        idle })"},
    {"Marksman", {35, 90}, {120, 40}, R"(first { while { knows! 2  alert { shoot } }  idle })"},
    // Walks through fire.
    {"Captain",
     {60, 120},
     {60, 120},
     R"(first {
        while { knows! 8  first { then { nearer 3  strike }  follow target 2 14 } }
        idle })"},
};

static BlueprintAttributeData Number(const char *name, f32 value)
{
    return BlueprintAttributeData::Float(name, value);
}

static BlueprintAttributeData Number(NameHash name, f32 value)
{
    BlueprintAttributeData attribute = BlueprintAttributeData::Float("", value);
    attribute.mName = name;
    return attribute;
}

/// Eyes and ears. Near by they are sure after a third of a second, at the end of their sight after six.
static void AddSenses(DataSet &data, const char *name, const char *mood, const EyesRow &eyes)
{
    constexpr NameHash kThreshold = 0xCA199AC0, kDoubtLimit = 0x2666301A;
    constexpr NameHash kHearsSteps = 0x4795F9CB, kHearsRunning = 0x715D7E9F, kHearsShots = 0xA476A3C5; // metres
    constexpr NameHash kStanding = 0xAAAE3428, kCrouched = 0xDB14F3B5, kProne = 0x1AC93EC8;
    const BlueprintAttributeData attributes[] = {Number("Cone.00.Range", eyes.mRange),
                                                 Number("Cone.00.Angle.Horizontal", eyes.mAngle),
                                                 Number("Cone.00.Angle.Vertical.Up", 50),
                                                 Number("Cone.00.Angle.Vertical.Down", 60),
                                                 Number("Cone.00.Range.Score", 30),
                                                 Number("Cone.00.Range.Score.Minimum", 11),
                                                 Number(kThreshold, 10),
                                                 Number(kDoubtLimit, 20),
                                                 Number(kStanding, 1),
                                                 Number(kCrouched, 0.7f),
                                                 Number(kProne, 0.45f),
                                                 Number(kHearsSteps, 4),
                                                 Number(kHearsRunning, 12),
                                                 Number(kHearsShots, 60)};
    data.AddBlueprint("AI", {HashNameContinue(HashName(name), mood), 0, attributes});
}

static void AddBlows(DataSet &data)
{
    constexpr NameHash kBlow = 0xDBA61B9B, kLeap = 0x427921B8, kAmount = 0xF6934229;
    const BlueprintAttributeData blow = Number(kAmount, 18), leap = Number(kAmount, 12);
    data.AddBlueprint("damagetype", {kBlow, HashName("Base"), {&blow, 1}});
    data.AddBlueprint("damagetype", {kLeap, HashName("Base"), {&leap, 1}});
}

void AddTrees(DataSet &data)
{
    ChunkFileWriter &file = data.File(kFortFile);
    for (const MindRow &row : kMinds)
    {
        AddSenses(data, row.mName, ".Calm", row.mCalm);
        AddSenses(data, row.mName, ".Alert", row.mAlert);
        BehaviourTree tree;
        u32 fault;
        if (!ReadTreeText(row.mName, row.mTree, tree, fault))
        {
            file.Fail("a behaviour tree can't be understood");
            return;
        }
        const BehaviourTree *const trees[] = {&tree};
        WriteBehaviourTreesChunk(file, trees);
    }
    AddBlows(data);
}
}
