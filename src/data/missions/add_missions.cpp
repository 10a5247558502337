// The missions that menus offer: a row here, its texts in data/texts/menu_texts.cpp, and its picture, which
// "make pictures" takes (tests/program/mission_pictures_test.cpp).

#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "game/weapons/shot_score.h"
#include "net/lobby/automatch_tuning.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"
#include "resources/levels/game_modes.h"
#include "resources/levels/level_catalogue.h"
#include "resources/textures/dds.h"
#include "resources/textures/texture_files.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <initializer_list>
#include <iterator>
#include <string>
#include <vector>

namespace Kovra
{
namespace
{
struct Mission
{
    const char *mFolder;
    const char *mFile;
    const char *mKey;                 // key of its name; with ".Line" and ".Briefing", keys of its descriptions
    const char *mPicture;             // texture
    const char *mChallenge = nullptr; // key of the text for its challenge, a part that can be played alone
};
}

static constexpr char kCategory[] = "Level";

static constexpr Mission kMissions[] = {
    {"Fort", "Fort_LVL01", "Mission.Fort", "\\missions\\Fort_LVL01.dds", "Challenge.Hold"},
    {"Column", "Column_LVL02", "Mission.Column", "\\missions\\Column_LVL02.dds"}};

/// Maps for matches, in all modes. Their files may also contain a mission.
static constexpr Mission kMatchPlaces[] = {{"Sluice", "Sluice_LVL01", "Place.Sluice", "\\missions\\Sluice_LVL01.dds"},
                                           {"Fort", "Fort_LVL01", "Place.Fort", "\\missions\\Fort_LVL01.dds"}};

/// Adds the mission to one list. Missions in two lists have two entries.
static void AddEntry(DataSet &data, const Mission &mission, GameMode mode, const std::string &key)
{
    const auto getText = [&mission](const char *ending) { return HashNameContinue(HashName(mission.mKey), ending); };
    const BlueprintAttributeData attributes[] = {
        BlueprintAttributeData::Text("Mission", mission.mFile),
        BlueprintAttributeData::Text("Environment", mission.mFolder),
        BlueprintAttributeData::Hash("gamemode", HashName(GetGameModeName(mode))),
        BlueprintAttributeData::Text("previewimage", mission.mPicture),
        BlueprintAttributeData::Text("loadingimage", mission.mPicture),
        BlueprintAttributeData::Hash("description", getText(".Line")),
        BlueprintAttributeData::Hash("briefing", getText(".Briefing")),
        BlueprintAttributeData::Hash("dialogue", getText(".Briefing")),
        BlueprintAttributeData::Hash("challenge", HashName(mission.mChallenge))};
    const NameHash id = HashName(key.c_str());
    data.AddBlueprint(kCategory, {id, 0, attributes});
    WriteLevelEntryChunk(data.File(Names::kCommonFile), {id, HashName(Names::kMenuTexts), HashName(kCategory), id});
}

/// Adds the mission's picture. A new mission has a black one until it has been played and photographed.
static void AddPicture(DataSet &data, const Mission &mission)
{
    ChunkFileWriter &file = data.File(Names::kMenuTexturesFile);
    std::ifstream input(std::string(MISSION_PICTURES "/") + mission.mFile + ".dds", std::ios::binary);
    const std::vector<char> bytes(std::istreambuf_iterator<char>(input), {});
    static constexpr u8 kBlack[] = {0, 0, 0, 255};
    DdsImage picture;
    if (!ReadDds({reinterpret_cast<const u8 *>(bytes.data()), static_cast<u32>(bytes.size())}, picture))
    {
        picture = {.mPixels = kBlack};
    }
    WriteTextureResource(file, mission.mPicture, picture);
}

/// Hints that players see while they wait.
static void AddHints(DataSet &data, const char *list, std::initializer_list<const char *> hints)
{
    std::vector<BlueprintAttributeData> attributes;
    for (const char *hint : hints)
    {
        char name[16];
        FormatString(name, sizeof name, "Hint%02d", static_cast<u32>(attributes.size()));
        attributes.push_back(BlueprintAttributeData::Hash(name, HashName((std::string("Advice.") + hint).c_str())));
    }
    data.AddBlueprint("LoadingScreen", {HashName(list), 0, attributes});
}

/// Few people look for games on one network, so nobody should have to wait long for a dozen players.
static void AddAutomatchTuning(DataSet &data)
{
    const BlueprintAttributeData fullTime = BlueprintAttributeData::Float("FullTime", 30);
    data.AddBlueprint("Automatch", {kAutomatchTuningName, 0, {&fullTime, 1}});
}

/// A friend costs as much as a rival earns. In distance king that is the distance, about a hundred metres.
static void AddTeamKillPenalties(DataSet &data)
{
    for (auto mode = kFirstMatchMode; mode <= kLastMatchMode; mode = static_cast<GameMode>(static_cast<i32>(mode) + 1))
    {
        const auto penalty = BlueprintAttributeData::Integer(kTeamKillPenalty, IsDistanceKingGameType(mode) ? 100 : 1);
        data.AddBlueprint(kScoreCategory, {GetGameModeTraits(mode).mScoreRules, 0, {&penalty, 1}});
    }
}

void AddMissions(DataSet &data)
{
    AddTeamKillPenalties(data);
    AddAutomatchTuning(data);
    AddHints(
        data, "Hints", {"Head", "Breath", "Wind", "Noise", "Powder", "Wounds", "Bottles", "Gold", "Bodies", "Silent"});
    AddHints(data, "MatchHints", {"Breath", "Wind", "Powder", "Wounds"});
    for (const Mission &mission : kMissions)
    {
        AddEntry(data, mission, GameMode::Solo, mission.mKey);
        AddEntry(data, mission, GameMode::CoopCampaign, std::string(mission.mKey) + ".Together");
        AddPicture(data, mission);
    }
    for (const Mission &place : kMatchPlaces)
    {
        AddEntry(data, place, GameMode::TeamDeathmatch, place.mKey);
        const auto isOfPlace = [&place](const Mission &mission) { return !std::strcmp(mission.mFile, place.mFile); };
        if (std::none_of(std::begin(kMissions), std::end(kMissions), isOfPlace))
        {
            AddPicture(data, place);
        }
    }
}
}
