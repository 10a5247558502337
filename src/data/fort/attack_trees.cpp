#include "data/fort/attack_trees.h"

#include "data/characters/character_names.h"
#include "data/fort/cart.h"
#include "data/fort/fort_plan.h"
#include "data/trees/minds.h"
#include "resources/chunks/chunk_file_writer.h"

namespace Kovra
{
// Where attackers go while they see no enemy.
namespace
{
constexpr NamedPlace kPlaces[] = {{"lamp", At(14.2f, 17.4f, 17)},
                                  {"gate", At(0, -11, 0)},
                                  {"road", At(6, -46, 0)},
                                  {"yard", At(-2, -4, 0)},
                                  {"hall", At(-6, 10.5f, 0)},
                                  {"court", At(0, 5, 0)},
                                  {"ambush", At(-10, -3, 0)}};

struct GoalRow
{
    const char *mName;
    const char *mPlace;
    u32 mSpread;            // metres around the place
    const char *mDeed = ""; // done on arrival
    const char *mPace = "0.7";
};
}
// Attackers with nobody to fight search for players: where one was heard last, or in the yard and the hall.
static constexpr char kSearch[] =
    "limit 7 { idle }  pace 0.7 { either { "
    "then { alarmed  away 6  limit 25 { walk place } } "
    "then { limit 60 { gather yard 8 }  limit 5 { idle }  limit 30 { gather hall 3 } } } }";
// A marksman inside the fort doesn't return to his post while an enemy is near.
static constexpr char kCloseFight[] =
    "then { knows 20  nearer 20  either { "
    "then { knows 2  limit 5 { alert { shoot } } }  limit 2 { pace 0.7 { follow target 3 5 } } } }  ";
static constexpr GoalRow kGoals[] = {{"Drudge", "lamp", 1, kSearch},
                                     {"Climber", "lamp", 1, kSearch},
                                     {"Fuse", "lamp", 1, "limit 9 { idle }  while { light self  explode }"},
                                     {"Rifleman", "lamp", 3, kSearch},
                                     {"Marksman", "road", 8}, // while all posts are taken
                                     {"Captain", "lamp", 2, "", "0"}};

// Waits in the yard, out of sight from the bridge, while the noise comes from outside.
static constexpr char kLurk[] = "while { alarmed!  elsewhere! 22 court  alert { either { "
                                "then { not { by 5 ambush }  pace 0.7 { gather ambush 4 } }  limit 3 { idle } } } }  ";

/// Replaces the branch that begins with this text, if there is one.
static void ReplaceBranch(std::string &text, const char *beginning, const std::string &branch)
{
    const size_t start = text.find(beginning);
    if (start == text.npos)
    {
        return;
    }
    size_t end = text.find('{', start) + 1;
    for (i32 depth = 1; depth > 0 && end < text.size(); ++end)
    {
        depth += text[end] == '{' ? 1 : text[end] == '}' ? -1 : 0;
    }
    text.replace(start, end - start, branch);
}

/// The captain walks with the powder cart while there is one, and strikes players who come too near.
static std::string MakeEscort()
{
    const std::string cart = "@" + std::to_string(kCartId), escort = "@" + std::to_string(kCartEscortId);
    return "while { by! 300 " + escort +
           "  first { then { knows 8  nearer 2.4  strike  limit 1 { idle } }  pace 0 { follow " + cart + " 2 4 } } }";
}

/// Sends attackers on to their goal instead of idling at the end.
static std::string MakeAttackTree(std::string text, const std::string &name)
{
    if (name == "Marksman")
    {
        ReplaceBranch(
            text, "again", std::string("again { then { not { knows 20 }  relax { then { ") + kSearch + " } } } }");
        text.insert(text.find("then { find_post"), kCloseFight);
    }
    else
    {
        ReplaceBranch(text, "then { alarmed", ""); // in the noise of a fight they would go there and back for ever
    }
    for (const GoalRow &row : kGoals)
    {
        if (const size_t end = text.rfind("idle"); row.mName == name && end != text.npos)
        {
            const std::string place = row.mPlace, spread = std::to_string(row.mSpread);
            const std::string isThere = "by " + std::to_string(row.mSpread + 1) + " " + place;
            const std::string deed = *row.mDeed ? "then { " + isThere + "  " + row.mDeed + " }  " : "";
            text.insert(end,
                        deed + "then { not { " + isThere + " }  rest 1 { pace " + row.mPace + " { gather " + place +
                            " " + spread + " } } }  ");
        }
    }
    if (name == "Captain")
    {
        text.insert(text.find('{') + 1, MakeEscort());
    }
    return text;
}

void WriteAttackTrees(ChunkFileWriter &file)
{
    std::string lurking = GetMindText("Drudge");
    WriteMind(file, kLurkingMind, lurking.insert(lurking.find('{') + 1, kLurk), kPlaces);
    for (const GoalRow &row : kGoals)
    {
        const std::string text = MakeAttackTree(GetMindText(row.mName), row.mName);
        WriteMind(file, row.mName + std::string(kAttackerEnding), text, kPlaces);
    }
    WriteMind(file,
              CharacterName::kBuried + std::string(kAttackerEnding),
              "then { unearth  again { succeed { " + MakeAttackTree(GetMindText("Drudge"), "Drudge") + " } } }",
              kPlaces);
}
}
