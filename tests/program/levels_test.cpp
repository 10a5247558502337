// Everything that levels refer to must exist. Otherwise their authors are told, when the level is built or when it
// loads.

#include "animation/character/clip_names.h"
#include "audio/space/ambient_zones.h"
#include "core/streams/memory_stream.h"
#include "data/level/breakables.h"
#include "data/level/groups.h"
#include "data/level/level_kit.h"
#include "data/level/level_sounds.h"
#include "data/level/link_sets.h"
#include "data/level/pieces.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/classes/logic/proxy_trigger.h"
#include "entity/classes/objectives/objective.h"
#include "entity/classes/triggers/time_trigger.h"
#include "entity/classes/volumes/effect_volume.h"
#include "entity/core/entity_record.h"
#include "platform/files/files.h"
#include "render/environment/weather.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/levels/level_catalogue.h"
#include "scenes/cutscene_chunks.h"
#include "scenes/cutscene_controller.h"
#include "scenes/screen_events.h"
#include "tests/program/player.h"

#include <functional>

namespace Kovra
{
TEST(Levels, NameOnlyWhatExists)
{
    u32 levels = 0;
    const std::filesystem::path envs = std::filesystem::path(GameDriver::GetBuiltDataFolder()) / "Envs";
    for (const std::filesystem::directory_entry &folder : std::filesystem::directory_iterator(envs))
    {
        if (!folder.is_directory() || folder.path().filename() == "3D_FrontEnd") // the menus' own
        {
            continue;
        }
        const std::filesystem::path file = std::filesystem::directory_iterator(folder)->path().stem();
        const std::string level = (folder.path().filename() / file).string();
        SCOPED_TRACE(level);
        GameDriver game(kQuick);
        ASSERT_TRUE(game.StartLevel(level));
        EXPECT_EQ(game.TakeOutput(), "");
        for (const LevelEntry &entry : GetLevelEntries())
        {
            EXPECT_TRUE(GetLevelDisplayName(entry) && GetLevelDescription(entry) && GetLevelBriefing(entry))
                << GetLevelName(entry) << " lacks a text for " << GetGameModeName(GetLevelKind(entry));
        }
        ++levels;
    }
    EXPECT_GE(levels, 3u);
}

static constexpr Piece kYard[] = {{Shape::Block, Stuff::Flagstones, {-6, 6, -6, 6, -1, 0}}};

static LevelPlan MakeYard()
{
    return {.mPieces = kYard, .mStart = At(0, -4, 0), .mAhead = At(0, 4, 0), .mGround = {{-6, 6}, {-4, 1}, {-6, 6}}};
}

TEST(Levels, AreNotBuiltWithWhatCantWork)
{
    const struct
    {
        const char *mFailure;
        std::function<void(ChunkFileWriter &file)> mWrite;
    } cases[] = {
        {"mGround and mStride",
         [](ChunkFileWriter &file)
         {
             LevelPlan plan = MakeYard();
             plan.mGround = {{-6, 6}, {-4, -0.5f}, {-6, 6}}; // it ends above the floor
             WriteLevel(file, plan);
         }},
        {"mGround and mStride",
         [](ChunkFileWriter &file)
         {
             LevelPlan plan = MakeYard();
             plan.mGround = {};
             WriteLevel(file, plan);
         }},
        {"mGround and mStride",
         [](ChunkFileWriter &file)
         {
             LevelPlan plan = MakeYard();
             plan.mStride = 0;
             WriteLevel(file, plan);
         }},
        {"can't send message",
         [](ChunkFileWriter &file)
         {
             LinkSets links;
             EventLinkSet set;
             set.AddLink(MessageId::AttachToEntity, 2000);
             links.Add(EventTriggered, std::move(set));
             links.Write(file);
         }},
        {"written twice",
         [](ChunkFileWriter &file)
         {
             LinkSets().Write(file);
             LinkSets().Write(file);
         }},
    };
    for (const auto &test : cases)
    {
        ChunkFileWriter file;
        test.mWrite(file);
        ASSERT_TRUE(file.GetFailure()) << test.mFailure;
        EXPECT_NE(std::string(file.GetFailure()).find(test.mFailure), std::string::npos) << file.GetFailure();
    }
}

/// Names blueprints, texts, pages, effects, sounds, weather and entities that don't exist, and has a jug without mass
/// and surface.
static void WriteFaultyYard(const char *path)
{
    constexpr EntityId kGroup = 4000, kTrigger = 4010, kObjective = 4020, kSmoke = 4030, kProxy = 4031, kZone = 4032,
                       kScene = 4033, kJug = 4040, kNobody = 4999;
    constexpr u16 kNoSet = 77;
    ChunkFileWriter file;
    WriteLevel(file, MakeYard());
    WriteGroup(file, kGroup, {"Drudgee", {{At(0, 4, 0), At(0, -4, 0)}}});
    LinkSets links;
    EventLinkSet set;
    set.AddLink(MessageId::Activate, kNobody);
    const EventLinkRef events[] = {links.Add(EventTriggered, std::move(set)), {EventUntriggered, kNoSet}};
    TimeTrigger trigger(kTrigger);
    trigger.mRemaining = 1000;
    ASSERT_TRUE(trigger.SetEventLinks(events));
    WriteEntityChunk(trigger, 0, file);
    Objective objective(kObjective);
    objective.mContent.mText = HashName("Yard.Objectiv");
    WriteEntityChunk(objective, 0, file);
    WriteEntityChunk(Objective(kGroup), 0, file); // the number is taken
    PfxEffect smoke(kSmoke);
    smoke.mPlace.mEffect = HashName("Smok");
    WriteEntityChunk(smoke, 0, file);
    ProxyTrigger proxy(kProxy);
    proxy.mTargets.GrowAndAppend(kNobody);
    WriteEntityChunk(proxy, 0, file);
    WeatherPreset rain;
    rain.mName.AssignText("Rain");
    rain.mKey = HashName("Rain");
    rain.mEffect = HashName("Rian");
    WriteWeatherChunk(file, {&rain, 1});
    EffectVolume zone(kZone);
    auto *weather = new WeatherPresetSet;
    weather->mPreset = HashName("Raining");
    zone.mZone.AddEnvironmentParameterSet(weather);
    WriteEntityChunk(zone, 0, file);
    CutsceneObject scene("Talk");
    scene.mFinishLinks.AddLink(MessageId::Deactivate, kNobody);
    scene.AddEvent<ShowSubtitleEvent>(1).mText = HashName("GetInn");
    scene.AddEvent<ShowMenuPageEvent>(1).mPage = HashName("Captoin");
    WriteCutscene(file, scene);
    WriteEntityChunk(CutsceneController(kScene, "Talk"), 0, file);
    const PhononData fire = MakePhonon("Fier", {}, 1);
    WritePhononChunk(file, {&fire, 1});
    const AmbientZone air = {.mId = 7, .mSample = HashName("Breze")};
    WriteAmbientZoneChunk(file, {HashName("Wnid")}, {&air, 1});
    BreakableModel jug{.mName = "Jug"};
    AddPiece(jug.mWhole, {Shape::Barrel, Stuff::Planks, {-0.2f, 0.2f, -0.2f, 0.2f, -0.3f, 0.3f}});
    WriteBreakable(file, jug);
    WriteThing(file, kJug, jug.mName, At(2, 2, 0.3f), kUnbreakable, true);
    links.Write(file);
    ASSERT_EQ(file.GetFailure(), nullptr);
    const Span<const u8> data = file.Finish();
    ASSERT_TRUE(WriteWholeFile(path, data.mData, data.mCount));
}

/// Replaces all clip sets by one that names a clip that doesn't exist.
static void LoadFaultyClipSet()
{
    const BlueprintAttributeData clips[] = {BlueprintAttributeData::Hash("Vault", 0x5000)};
    const BlueprintData sets[] = {{0x4000, 0, clips}};
    const BlueprintCategoryData category = {kClipSetCategory, sets, {}};
    ChunkFileWriter file;
    WriteBlueprintsChunk(file, {&category, 1});
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "clips"));
}

TEST(Levels, SayWhatIsMissingWhenTheyLoad)
{
    const TestFolder folder;
    GameDriver::LinkDataWithoutLevels();
    GameDriver game({.mWidth = 320, .mHeight = 240, .mDataFolder = folder.GetPath(), .mDrawsWorld = false});
    ASSERT_TRUE(game.ReachFrontEnd());
    ASSERT_NO_FATAL_FAILURE(WriteFaultyYard("Envs/Yard.pc"));
    ASSERT_NO_FATAL_FAILURE(LoadFaultyClipSet());
    ASSERT_TRUE(game.StartLevel("Yard"));
    const std::string output = game.TakeOutput();
    for (const char *line : {"entity 4000 of class 89: there is no blueprint",
                             "entity 4010 of class 1: there is no set 77",
                             "entity 4020 of class 79: there is no text",
                             "entity 4030 of class 33: there is no particle effect",
                             "entity 4031 of class 52: there is no target 4999",
                             "entity 4032 of class 87: there is no weather preset",
                             "entity 4033 of class 3: there is no text",
                             "entity 4033 of class 3: there is no page",
                             "entity 4040 of class 83: there is no blueprint",
                             "weather preset Rain: there is no particle effect",
                             "there is no sound",
                             "sound zone 7: there is no streamed sound",
                             "outside the sound zones: there is no streamed sound",
                             "message 3 is for entity 4999",
                             "message 4 is for entity 4999",
                             "clip set 00004000: there is no clip 00005000",
                             "entity 4000 of class 79: there is one of class 89 already"})
    {
        EXPECT_NE(output.find(line), std::string::npos) << line << "\n" << output;
    }
}
}
