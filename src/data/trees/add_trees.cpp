#include "ai/behaviour/attack_names.h"
#include "ai/perception/senses_settings.h"
#include "animation/animation_template.h"
#include "data/data_set.h"
#include "data/trees/minds.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <cstdio>
#include <string>

namespace Kovra
{
namespace
{
struct SensesRow
{
    f32 mRange;           // of sight, metres
    f32 mAngle;           // of sight from side to side, degrees
    f32 mHearsShots = 60; // metres
};

/// How the dead fight. Their characters are defined in data/characters/.
struct MindRow
{
    const char *mName;
    SensesRow mCalm, mAlert;
    const char *mTree;
};
}

static constexpr MindRow kMinds[] = {
    // Simple, relentless, many. Chases players it sees, and searches where it lost them. Until it has noticed somebody
    // it sleeps through a fight in front of the bridge, but not through one in front of the gate. When it has forgotten
    // a player, it returns to the others.
    {"Drudge",
     {12, 100, 34},
     {25, 160},
     R"(first {
        while { all! { knows 8  not { found_dead } }  alert {
            first {
                then { nearer 2.4  strike  limit 0.5 { idle } }
                then { any { nearer 25  hurt 100 }  pace 0.5 { follow target 1.5 2 } }
                follow target 1.5 2 } } }
        then { alarmed  either {
            then { away 1.5  pace 0.5 { walk place } }
            rest 2 { limit 6 { pace 0.2 { gather place 3 } } } } }
        then { not { alarmed }  has_way  calm { either {
            then { not { by 7 way_place }  pace 0.2 { gather way_place 4 } }
            limit 5 { idle } } } }
        idle })"},
    // Light and fast. Leaps at players.
    {"Climber",
     {8, 160},
     {8, 160},
     R"(first {
        while { knows! 8
            first {
                then { nearer 2.4  strike  limit 0.4 { idle } }
                then { between 4 7  rest 3 { leap 4 } }
                pace 1 { follow target 1.5 2 } } }
        then { alarmed  away 1.5  pace 0.7 { walk place } }
        idle })"},
    // Runs at players it sees, with a keg of powder on its back, and searches for those it hears.
    {"Fuse",
     {20, 140},
     {20, 140},
     R"(then {
        shoulder
        first {
            while { knows! 8
                first {
                    then { nearer 3  while { light target  explode } }
                    pace 1 { follow target 1 2 } } }
            then { alarmed  away 1.5  pace 0.7 { walk place } }
            idle } })"},
    // Shoots at players he sees, over a wall if one is near. Runs ahead when his squad wants him to, if possible to his
    // enemy's flank. Keeps his distance, and steps back if somebody comes too close. Makes room for comrades beside
    // him, and shoots meanwhile; he rests from that for less than the 3 s of his other shooting, or he would miss every
    // second chance. Throws grenades at players who hide. Moves closer when he can't see, and searches where he has
    // heard something. When he has forgotten a player, he returns to his post. Helps up comrades who are down.
    {"Rifleman",
     {25, 70},
     {70, 120},
     R"(first {
        pace 1 { make_way }
        dodge
        then { is_needed  help { limit 20 { with_partner { then { pace 1 { walk partner_side }  kneel { raise } } } } } }
        while { knows! 8  alert {
            first {
                then { nearer 2.4  rest 3 { limit 2 { then { strike  limit 0.7 { idle } } } } }
                then { nearer 6.5  rest 1 { limit 2 { pace 1 { either { step_back  follow target 7 9 } } } } }
                then { farther 6.5  crowded 1.9  rest 2.5 { limit 2 { while {
                    pace 1 { step_away comrade_place }  either { then { knows 2  shoot }  idle } } } } }
                then { goes_ahead  knows 2  between 9 22  rest 25 { go_ahead { limit 7 { then {
                    flank  again { then { pace 1 { walk flank_place }  on } } } } } } }
                then { goes_ahead  farther 13  rest 5 { go_ahead { limit 3 { pace 1 { follow target 11 12 } } } } }
                then { lacks cover  knows 2  rest 8 { leave_cover { then {
                    find_cover 10  go  keep cover { limit 20 { pace 1 { fight_behind cover } } } } } } }
                then { knows 2  limit 3 { shoot }  limit 2 { pace 1 { either {
                    sidestep  then { farther 9  follow target 9 12 } } } } }
                then { between 6 18  rest 2 { seldom 15 { throw } } }
                then { goes_ahead  rest 2 { go_ahead { limit 3 { pace 0.7 { follow target 6 8 } } } } }
                then { farther 11  limit 3 { pace 1 { follow target 8 10 } } }
                then { limit 2 { watch place }  limit 2 { pace 0.5 { sidestep } } } } } }
        while { knows! 20  farther! 7  pace 1 { follow target 7 9 } }
        then { alarmed  either {
            then { away 1.5  pace 0.7 { walk place } }
            rest 2 { limit 6 { pace 0.2 { gather place 3 } } } } }
        then { not { alarmed }  has_way  calm { patrol } }
        idle })"},
    // Shoots from sniper points, and changes to another one when he has been noticed. Shoots at players nearby from
    // where he stands, because the way to a point could lead right up to them. After a while with nobody in sight he
    // searches where he has heard somebody.
    {"Marksman",
     {35, 90},
     {120, 40},
     R"(first {
        dodge
        while { knows! 8  then { nearer 2.4  strike  limit 0.7 { idle } } }
        then { knows 2  between 8 32  limit 5 { alert { shoot } }  limit 2 { pace 1 { sidestep } } }
        then { find_post 80  go  pace 1 { walk post_place }  man post
            get_up { limit 25 { first { while { knows! 20  alert { snipe } }  lurk } } }
            again { then {
                not { knows 20 }  alarmed  away 10  limit 8 { pace 1 { walk place } }  limit 10 { watch place } } } }
        while { knows! 2  alert { shoot } }
        idle })"},
    // Walks through fire, and calls the dead out of the earth. Goes after players he hears.
    {"Captain",
     {60, 120},
     {60, 120},
     R"(first {
        while { knows! 8
            first {
                then { nearer 2.4  strike  limit 1 { idle } }
                rest 60 { call &Call.1 &Call.2 &Call.3 &Call.4 }
                follow target 2 14 } }
        then { alarmed  away 1.5  walk place }
        idle })"},
};

namespace
{
struct PartRow
{
    const char *mName;
    const char *mTree;
};
}

/// Parts that several minds share: fighting from cover.
static constexpr PartRow kParts[] = {
    {"Cover.Enter",
     "then { walk cover_place  limit 3 { shoot }  move %Dravik2_Move_AICover_Enter cover_place cover_rotation "
     "=soldier_cover_in }"},
    {"Cover.Wait", "limit 1 { idle }"},
    {"Cover.Rise", "move %Dravik2_GenericMove_With_Pos_And_Ori cover_place cover_rotation =soldier_cover_out"},
    {"Cover.Fire", "limit 5 { shoot }"},
    {"Cover.Return", "move %Dravik2_Move_AICover_Return cover_place cover_rotation =soldier_cover_in"},
};

static BlueprintAttributeData Number(DataName name, f32 value)
{
    return BlueprintAttributeData::Float(name, value);
}

/// Sight and hearing. Players close by are noticed after a third of a second, those at the limit of sight after six.
/// Squads search for a while and then forget. Enemies who attack the lamp or the lorries have no squad.
static void AddSenses(DataSet &data, const char *name, const char *mood, const SensesRow &senses)
{
    const BlueprintAttributeData attributes[] = {Number("Cone.00.Range", senses.mRange),
                                                 Number("Cone.00.Angle.Horizontal", senses.mAngle),
                                                 Number("Cone.00.Angle.Vertical.Up", 50),
                                                 Number("Cone.00.Angle.Vertical.Down", 60),
                                                 Number("Cone.00.Range.Score", 30),
                                                 Number("Cone.00.Range.Score.Minimum", 11),
                                                 // For players beside the enemy, or on a crate.
                                                 Number("Cone.01.Range", 3),
                                                 Number("Cone.01.Angle.Horizontal", 170),
                                                 Number("Cone.01.Angle.Vertical.Up", 85),
                                                 Number("Cone.01.Angle.Vertical.Down", 60),
                                                 Number("Cone.01.Range.Score", 30),
                                                 Number("Cone.01.Range.Score.Minimum", 20),
                                                 Number(SenseAttribute::kForgetTime, 45),
                                                 Number(SenseAttribute::kThreshold, 10),
                                                 Number(SenseAttribute::kDoubtLimit, 20),
                                                 Number(SenseAttribute::kStanding, 1),
                                                 Number(SenseAttribute::kCrouched, 0.7f),
                                                 Number(SenseAttribute::kProne, 0.45f),
                                                 Number(SenseAttribute::kHearsSteps, 4),
                                                 Number(SenseAttribute::kHearsRunning, 12),
                                                 Number(SenseAttribute::kHearsShots, senses.mHearsShots),
                                                 Number(SenseAttribute::kHearsGrenades, 15),
                                                 Number(SenseAttribute::kHearsImpacts, 8),
                                                 Number(SenseAttribute::kHearsOtherImpacts, 8)};
    data.AddBlueprint("AI", {HashNameContinue(HashName(name), mood), 0, attributes});
}

static BlueprintAttributeData Hash(NameHash name, NameHash value)
{
    return BlueprintAttributeData::Hash(name, value);
}

/// Writes an animation that minds can play by name.
static NameHash WriteAnimation(ChunkFileWriter &file, const char *name, const char *clip)
{
    AnimTemplate animation;
    animation.mId = HashName(name);
    animation.mEntries.GrowAndAppend(
        {.mFlags = AnimTemplateEntry::NamesClip, .mFadeOutTime = 0.2f, .mClip = HashName(clip)});
    const AnimTemplate *const templates[] = {&animation};
    WriteAnimTemplates(file, templates);
    return animation.mId;
}

/// The dead that the captain calls: two, and one more for each further player. They rise around him.
static void AddCalls(DataSet &data, ChunkFileWriter &file)
{
    const NameHash rising = WriteAnimation(file, "undead.rise", "undead_get_up");
    for (i32 players = 1; players <= 4; ++players)
    {
        const BlueprintAttributeData attributes[] = {
            BlueprintAttributeData::Integer(HashNameContinue(CallAttribute::kCounts, "00"), 1 + players),
            BlueprintAttributeData::Integer(CallAttribute::kWorth, 2),
            Hash(HashNameContinue(CallAttribute::kNames, "00"), HashName("Drudge")),
            Hash(HashNameContinue(CallAttribute::kTrees, "00"), HashName("Drudge")),
            Hash(HashNameContinue(CallAttribute::kAnimations, "00"), rising)};
        data.AddBlueprint("AI", {HashName(("Call." + std::to_string(players)).c_str()), 0, attributes});
    }
}

static void AddBlows(DataSet &data)
{
    const BlueprintAttributeData blow = Number(MeleeDamage::kAmount, 18), leap = Number(MeleeDamage::kAmount, 12);
    data.AddBlueprint("damagetype", {MeleeDamage::kBlow, HashName("Base"), {&blow, 1}});
    data.AddBlueprint("damagetype", {MeleeDamage::kLeap, HashName("Base"), {&leap, 1}});
}

void WriteTree(ChunkFileWriter &file, const std::string &name, const std::string &text, Span<const NamedPlace> places)
{
    BehaviourTree tree;
    u32 fault;
    if (!ReadTreeText(name.c_str(), text.c_str(), tree, fault, places))
    {
        std::fprintf(stderr, "databuild: tree %s: what does this mean? %.40s\n", name.c_str(), text.c_str() + fault);
        file.Fail("a behaviour tree can't be understood");
        return;
    }
    const BehaviourTree *const trees[] = {&tree};
    WriteBehaviourTreesChunk(file, trees);
}

void WriteMind(ChunkFileWriter &file, const std::string &name, const std::string &text, Span<const NamedPlace> places)
{
    WriteTree(file, name, "straight { " + text + " }", places);
}

const char *GetMindText(const std::string &name)
{
    for (const MindRow &row : kMinds)
    {
        if (name == row.mName)
        {
            return row.mTree;
        }
    }
    return "";
}

void AddTrees(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kLevelsFile);
    for (const PartRow &row : kParts)
    {
        WriteTree(file, row.mName, row.mTree);
    }
    for (const MindRow &row : kMinds)
    {
        AddSenses(data, row.mName, ".Calm", row.mCalm);
        AddSenses(data, row.mName, ".Alert", row.mAlert);
        WriteMind(file, row.mName, row.mTree);
    }
    WriteAnimation(file, "undead.unearth", "undead_unearth");
    AddCalls(data, file);
    AddBlows(data);
}
}
