#include "ai/characters/marksmanship.h"
#include "ai/perception/senses_settings.h"
#include "ai/squads/squad.h"
#include "core/maths/curve.h"
#include "data/characters/character_names.h"
#include "data/data_set.h"
#include "data/people/clip_sets.h"
#include "data/people/people.h"
#include "data/sounds/surfaces.h"
#include "data/trees/minds.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/animation_events.h"
#include "game/characters/character_types.h"
#include "game/characters/game_statistics.h"
#include "game/match/teams.h"
#include "game/objects/animation_entries.h"
#include "game/weapons/scope_glint.h"
#include "game/weapons/shot_score.h"
#include "play/game_settings.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <cstdio>
#include <string>
#include <utility>
#include <vector>

namespace Kovra
{
static BlueprintAttributeData Integer(NameHash name, i32 value)
{
    return BlueprintAttributeData::Integer(name, value);
}

static BlueprintAttributeData Float(NameHash name, f32 value)
{
    return BlueprintAttributeData::Float(name, value);
}

static BlueprintAttributeData Hash(NameHash name, NameHash value)
{
    return BlueprintAttributeData::Hash(name, value);
}

namespace
{
constexpr NameHash kAim = HashName("Aim");
constexpr NameHash kLivingTeam = HashName("Allies");

// All characters. Their behaviour trees define how they fight.
struct CharacterRow
{
    const char *mName;
    CharacterType mType = CharacterType::Plain;
    NameHash mTeam = kDeadTeam;
    Statistic mKillStatistic = Statistic::Kills; // of the killer, besides kills
    f32 mHealth = 100;
    i32 mDownLimit = 0;            // how often a character gets up again; -1: always
    const char *mClips = "undead"; // pose table; weapons name the other clips
    const char *mRagdoll = "undead";
    std::vector<const char *> mModels;
    std::vector<const char *> mItems; // the first one is in hand; bare hands are an item too, for it names the clips
    const char *mHat = nullptr;       // model of a hat that can be shot off
};
}

static const std::vector<CharacterRow> &GetCharacters()
{
    static const std::vector<CharacterRow> rows = {
        {.mName = "Soldier",
         .mType = CharacterType::Ordinary,
         .mTeam = kLivingTeam,
         .mDownLimit = -1,
         .mClips = "soldier",
         .mRagdoll = "soldier",
         .mModels = {"soldier"},
         .mItems = {"rifle"}}, // add_loadouts.cpp has the rest
        {.mName = "Drudge",
         .mKillStatistic = Statistic::DrudgeKills,
         .mDownLimit = 1,
         .mModels = {"drudge_0", "drudge_1", "drudge_2", "drudge_3", "drudge_4", "drudge_5", "drudge_6", "drudge_7"},
         .mItems = {"claws"}},
        {.mName = "Climber",
         .mType = CharacterType::Jumper,
         .mKillStatistic = Statistic::DrudgeKills,
         .mHealth = 80,
         .mClips = kClimberPoses,
         .mModels = {"climber_0", "climber_1", "climber_2"},
         .mItems = {"claws"}},
        {.mName = "Fuse",
         .mType = CharacterType::Suicide,
         .mKillStatistic = Statistic::DrudgeKills,
         .mHealth = 60,
         .mModels = {"fuse_0", "fuse_1"},
         .mItems = {"claws", "keg"}},
        {.mName = "Rifleman",
         .mType = CharacterType::Shooter,
         .mKillStatistic = Statistic::RiflemanKills,
         .mHealth = 120,
         .mDownLimit = 1,
         .mClips = "soldier",
         .mModels = {"rifleman_0", "rifleman_1", "rifleman_2"},
         .mItems = {"old_rifle", "old_grenade"},
         .mHat = "undead_helmet"},
        {.mName = "Marksman",
         .mType = CharacterType::Shooter,
         .mKillStatistic = Statistic::MarksmanKills,
         .mHealth = 120,
         .mDownLimit = 1,
         .mClips = "soldier",
         .mModels = {"marksman_0", "marksman_1"},
         .mItems = {"old_rifle"}},
        {.mName = "Captain",
         .mType = CharacterType::Big,
         .mKillStatistic = Statistic::CaptainKills,
         .mHealth = 650,
         .mClips = "heavy",
         .mRagdoll = "heavy",
         .mModels = {"heavy"},
         .mItems = {"machine_gun", "fists"}},
    };
    return rows;
}

namespace
{
/// Effects of a difficulty on combat. The first two are factors of bullet damage; melee and explosions aren't scaled.
struct RulesRow
{
    const char *mDifficulty;
    f32 mHurtsPlayers, mHurtsOthers;
    f32 mHitChance, mNoticeTime;     // factors for the undead
    f32 mHealingPause, mHealingRate; // seconds after a hit; health a second
    f32 mRisingChance, mRisingPause;
    i32 mMostEnemies;
};
constexpr RulesRow kRules[] = {{"easy", 0.6f, 1.25f, 0.6f, 1.5f, 1.2f, 25, 12, 40, 7},
                               {"medium", 1, 1, 1, 1, 6, 12, 20, 25, 12},
                               {"hard", 1.3f, 0.95f, 1.25f, 0.7f, 8, 7, 25, 20, 10}};
}

/// Accuracy of the undead: about one shot in four hits across the yard, hardly any from the woods.
static void AddAim(DataSet &data)
{
    constexpr f32 kFarthest = 100; // metres
    static FloatCurve sByDistance; // static, because it is written after all has been added
    InitCurveFromPoints(sByDistance, 2, 1.5f, 0.5f, 0, 1);
    data.AddBlueprintCurve("AI", {.mName = kAim, .mCurve = &sByDistance});
    const BlueprintAttributeData aim[] = {Float(AimAttribute::kHitChance, 28), // per cent, at half of kFarthest
                                          Hash(AimAttribute::kCurve, kAim),
                                          Float(AimAttribute::kCurveRange, kFarthest),
                                          Float(AimAttribute::kWarning, 0.5f)}; // seconds, enough to duck
    data.AddBlueprint("AI", {kAim, 0, aim});
}

static void AddCharacter(DataSet &data, const CharacterRow &row)
{
    const NameHash name = HashName(row.mName);
    std::vector<BlueprintAttributeData> character = {
        Integer(ActorAttribute::kClassId, kActorClass),
        Integer(ActorAttribute::kCharacterType, static_cast<i32>(row.mType)),
        Integer(ActorAttribute::kDownLimit, row.mDownLimit),
        Integer(kKillStatistic, static_cast<i32>(row.mKillStatistic)),
        Float(ActorAttribute::kMaximumHealth, row.mHealth),
        Float(ActorAttribute::kDownedHealth, 50),
        Float(ActorAttribute::kDownedProtection, 5),
        Float(ActorAttribute::kSlowedTime, 0.8f),
        Hash(ActorAttribute::kTeam, row.mTeam),
        Hash(ActorAttribute::kAppearance, name),
        Hash(ActorAttribute::kPoseTable, HashName(row.mClips)),
        Hash(ActorAttribute::kRagdoll, HashName(row.mRagdoll)),
        Hash(ActorAttribute::kFace, HashName(row.mRagdoll)), // figures with the same bones have the same face
        Hash(ActorAttribute::kMoods, HashName(row.mItems[0]) == HashName("claws") ? HashName("undead.moods") : 0),
        Hash(ActorAttribute::kFirstWeapon, HashName(row.mItems[0])),
        Hash(ActorAttribute::kLoadout, row.mTeam == kLivingTeam ? HashName(Names::kPlayerLoadout) : 0),
        Hash(ActorAttribute::kRisingClips, row.mDownLimit > 0 ? HashName(kRisingClips) : 0),
        Hash(StepAttribute::kRun, HashName(row.mType == CharacterType::Big ? "HeavyStep" : "RunningStep")),
        Hash(StepAttribute::kWalk, row.mType == CharacterType::Big ? HashName("HeavyStep") : 0),
        // Score for a good shot at the character, and its kill camera.
        Float(ScoreAttribute::kScore, 10), // for the enemies
        Hash(ScoreAttribute::kKillCamera, HashName("Rifle")),
        Hash(ActorAttribute::kInnerModel, row.mTeam == kDeadTeam ? HashName("bones") : 0),
        // Only the undead get a behaviour tree here. data/trees/ has the trees, and the senses.
        Hash(ActorAttribute::kBehaviourTree, row.mTeam == kDeadTeam ? name : 0),
        Hash(ActorAttribute::kAiWeaponBlueprint, row.mTeam == kDeadTeam ? kAim : 0),
        Float(kGlintInterval, 3),
    };
    for (size_t i = 1; i < row.mItems.size(); ++i)
    {
        const std::string number = "0" + std::to_string(i - 1);
        character.push_back(Hash(HashNameContinue(ActorAttribute::kItemList, number.c_str()), HashName(row.mItems[i])));
    }
    character.push_back(BlueprintAttributeData::Bool(SenseAttribute::kIgnoresBodies, true));
    for (const auto &sense : {SenseAttribute::kEyes, SenseAttribute::kEars, SenseAttribute::kTouch})
    {
        for (u32 mood = 0; mood < 4; ++mood)
        {
            character.push_back(Hash(sense[mood], HashNameContinue(name, mood < 2 ? ".Calm" : ".Alert")));
        }
    }
    data.AddBlueprint("Actor", {name, 0, character});
    if (row.mTeam == kDeadTeam)
    {
        const NameHash attacker = HashNameContinue(name, kAttackerEnding);
        const BlueprintAttributeData tree = Hash(ActorAttribute::kBehaviourTree, attacker);
        data.AddBlueprint("Actor", {attacker, name, {&tree, 1}});
    }

    // Each skin is a whole model. Each spawn picks one.
    std::vector<BlueprintAttributeData> looks;
    if (row.mTeam == kDeadTeam)
    {
        looks.push_back(Hash(ActorAttribute::kVoice, HashName(row.mType == CharacterType::Big ? "Heavy" : "Undead")));
    }
    u32 skin = 0;
    for (const char *model : row.mModels)
    {
        const std::string number = std::to_string(skin++);
        looks.push_back(Hash(HashName(("Skin" + number).c_str()), HashName(model)));
        if (row.mHat)
        {
            looks.push_back(Hash(HashName(("Bare" + number).c_str()), HashNameContinue(HashName(model), "_bare")));
            looks.push_back(Hash(HashName(("Hat" + number).c_str()), HashName(row.mHat)));
        }
    }
    data.AddBlueprint("Appearance", {name, 0, looks});
}

void AddCharacters(DataSet &data)
{
    AddAim(data);
    for (const CharacterRow &row : GetCharacters())
    {
        AddCharacter(data, row);
        if (row.mTeam == kDeadTeam && !*GetMindText(row.mName))
        {
            std::fprintf(stderr, "databuild: %s has no row in data/trees/add_trees.cpp\n", row.mName);
            data.File(Names::kLevelsFile).Fail("an enemy has no mind");
        }
    }
    // In player versus player games, players wear their team's colour.
    constexpr const char *kTeams[] = {"soldier_4", "soldier_5"};
    for (u32 team = 0; team < std::size(kTeams); ++team)
    {
        const BlueprintAttributeData look = Hash(HashName("Skin0"), HashName(kTeams[team]));
        const BlueprintAttributeData member[] = {Hash(ActorAttribute::kAppearance, CharacterName::kOfTeams[team]),
                                                 Integer(kStartTeamAttribute, static_cast<i32>(team))};
        data.AddBlueprint("Appearance", {CharacterName::kOfTeams[team], 0, {&look, 1}});
        data.AddBlueprint("Actor", {CharacterName::kOfTeams[team], CharacterName::kSoldier, member});
    }
    const BlueprintAttributeData alone = Integer(kStartTeamAttribute, kStartAlone);
    data.AddBlueprint("Actor", {CharacterName::kAlone, CharacterName::kSoldier, {&alone, 1}});
    // The undead around the well notice when one of them falls, but never tell each other whom they see.
    const BlueprintAttributeData sleeper[] = {BlueprintAttributeData::Bool(SenseAttribute::kIgnoresBodies, false),
                                              Float(SenseAttribute::kShareDelay, 1e30f)};
    data.AddBlueprint("Actor", {HashName("Sleeper"), HashName("Drudge"), sleeper});

    const NameHash buried = HashNameContinue(HashName(CharacterName::kBuried), kAttackerEnding);
    const BlueprintAttributeData tree = Hash(ActorAttribute::kBehaviourTree, buried);
    data.AddBlueprint("Actor", {buried, HashNameContinue(HashName("Drudge"), kAttackerEnding), {&tree, 1}});

    const BlueprintAttributeData step[] = {BlueprintAttributeData::Bool(AnimationEventAttribute::kNeedsGround, true),
                                           Hash(AnimationEventAttribute::kEffect, HashName(Names::kStepEffect)),
                                           Hash(AnimationEventAttribute::kShake, HashName("HeavyStep"))};
    data.AddBlueprint("AnimationEvent", {HashName("RunningStep"), 0, {step, 2}});
    data.AddBlueprint("AnimationEvent", {HashName("HeavyStep"), 0, step});

    const BlueprintAttributeData landing = Hash(AnimationSetAttribute::kEffect, HashName(Names::kStepEffect));
    data.AddBlueprint(kAnimationSetCategory, {kLandingSet, 0, {&landing, 1}});

    for (const RulesRow &rules : kRules)
    {
        const BlueprintAttributeData values[] = {Float(AiRulesAttribute::kRisingChance, rules.mRisingChance),
                                                 Float(AiRulesAttribute::kRisingPause, rules.mRisingPause),
                                                 Integer(AiRulesAttribute::kMostEnemies, rules.mMostEnemies),
                                                 Float(AiRulesAttribute::kHurtsPlayers, rules.mHurtsPlayers),
                                                 Float(AiRulesAttribute::kHurtsOthers, rules.mHurtsOthers),
                                                 Float(AiRulesAttribute::kHitChance, rules.mHitChance),
                                                 Float(AiRulesAttribute::kNoticeTime, rules.mNoticeTime),
                                                 Float(AiRulesAttribute::kHealingPause, rules.mHealingPause),
                                                 Float(AiRulesAttribute::kHealingRate, rules.mHealingRate)};
        data.AddBlueprint(kAiRulesCategory, {HashName(rules.mDifficulty), 0, values});
    }

    const BlueprintAttributeData hats[] = {Hash(kKnockOffLocator, HashName(kHatLocator)),
                                           Hash(kKnockOffSurface, GetPhysicalClass(Stuff::Iron))};
    data.AddBlueprint(kKnockOffCategory, {kKnockOffRules, 0, hats});

    constexpr std::pair<const char *, f32> kWarnings[] = {{"easy", 1}, {"medium", 0.85f}, {"hard", 0.3f}};
    for (const auto &[difficulty, doubt] : kWarnings)
    {
        const NameHash name = HashName(difficulty);
        const BlueprintAttributeData rules[] = {Float(ActorRulesAttribute::kWarningDoubt, doubt),
                                                Hash(ActorRulesAttribute::kLoadingScreen, HashName("Hints"))};
        data.AddBlueprint("ActorRules", {name, 0, rules});
        const BlueprintAttributeData aspects[] = {Hash(DifficultyAttribute::kAi, name),
                                                  Hash(DifficultyAttribute::kWeapons, name),
                                                  Hash(DifficultyAttribute::kTactics, name)};
        data.AddBlueprint("Difficulty", {name, 0, aspects});
    }
}
}
