#include "resources/levels/level_catalogue.h"

#include "core/startup/shutdown_callbacks.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "platform/files/files.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/levels/file_info.h"
#include "resources/levels/file_paths.h"
#include "resources/levels/header_levels.h"
#include "resources/levels/stop_points.h"
#include "resources/text/languages.h"
#include "resources/text/text_file.h"
#include "resources/text/text_tables.h"
#include "tests/support/test_folder.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace Kovra
{
namespace
{
using Data = BlueprintAttributeData;

constexpr NameHash kCategory = HashName("level");

class Levels : public testing::Test
{
protected:
    void SetUp() override
    {
        InitBlueprints();
        InitTextTables();
        StartLevelCatalogue();
        SetCurrentLanguage(0);
    }
    void TearDown() override
    {
        RunShutdownCallbacks();
        EXPECT_TRUE(GetLevelEntries().IsEmpty());
        EXPECT_EQ(GetHeaderLevelCount(), 0u);
        ClearTextTables();
        ClearBlueprints();
    }

    /// The blueprint has the level's name, which ends with a number that becomes the id.
    void AddLevel(const char *name, GameMode mode)
    {
        mModes.push_back(mode);
        mNames.push_back(name);
    }

    void Load()
    {
        std::vector<std::vector<Data>> attributes;
        std::vector<BlueprintData> blueprints;
        ChunkFileWriter file;
        for (u32 i = 0; i < mNames.size(); ++i)
        {
            attributes.push_back({Data::Text("Mission", mNames[i]),
                                  Data::Text("Environment", "Town"),
                                  Data::Hash("gamemode", HashName(GetGameModeName(mModes[i])))});
            blueprints.push_back({i + 1, 0, attributes[i]});
            WriteLevelEntryChunk(file, {100 + i, 0, kCategory, i + 1});
        }
        const BlueprintCategoryData category = {kCategory, blueprints};
        WriteBlueprintsChunk(file, {&category, 1});
        Read(file);
        BuildLevelLists();
    }

    static void Read(ChunkFileWriter &file)
    {
        MemoryStream stream(file.Finish());
        EXPECT_TRUE(ReadChunks(stream, "levels"));
    }

private:
    std::vector<GameMode> mModes;
    std::vector<const char *> mNames;
};
}

TEST_F(Levels, MenusListThemByModeAndNumber)
{
    AddLevel("Town_LVL03", GameMode::Solo);
    AddLevel("Town_LVL03_Coop", GameMode::CoopCampaign);
    AddLevel("LVL01_LVL02", GameMode::CoopCampaign);
    AddLevel("Arena_LVL05", GameMode::TeamDeathmatch);
    AddLevel("Harbour_LVL03", GameMode::Solo);
    Load();
    const auto describe = [](LevelList list)
    {
        std::string text;
        for (u32 place = 0; place < kLevelsInList; ++place)
        {
            const LevelEntry *level = GetListedLevel(place, list);
            text += std::string(level ? GetLevelName(*level) : "-") + " ";
        }
        return text;
    };
    EXPECT_EQ(describe(LevelList::Solo), "- - Harbour_LVL03 - - ") << "the later one wins";
    EXPECT_EQ(describe(LevelList::Campaign), "LVL01_LVL02 LVL01_LVL02 Town_LVL03_Coop - - ");

    EXPECT_EQ(FindLevelIndex(HashName("town_lvl03_coop"), LevelList::Campaign), 2);
    EXPECT_EQ(FindLevelIndex(HashName("town_lvl03_coop"), LevelList::Solo), -1);
    EXPECT_EQ(FindLevelIndex(0, LevelList::Solo), -1) << "no level stands at an empty place";
    EXPECT_EQ(GetLevelNameHash(3, LevelList::Campaign), 0u);
    EXPECT_EQ(GetLevelNameHash(99, LevelList::Campaign), 0u);
}

TEST_F(Levels, OnlySoloLevelsAreFoundByName)
{
    const TestFolder folder;
    AddLevel("Docks", GameMode::CoopCampaign);
    AddLevel("Mill", GameMode::Solo);
    Load();
    char path[96];
    NameHash levelFolder = 0;
    EXPECT_FALSE(GetLevelPath(HashName("Docks"), path, sizeof(path)));
    ASSERT_TRUE(GetLevelPath(HashName("mill"), path, sizeof(path), &levelFolder));
    EXPECT_STREQ(path, "envs\\Town\\Mill.pc");
    EXPECT_EQ(levelFolder, HashName("Town"));
    EXPECT_FALSE(GetLevelPath(HashName("mill"), path, 17)) << "a cut path would name another file";

    const LevelEntry &mill = *FindLevelEntry(HashName("Mill"));
    EXPECT_FALSE(LevelFileExists(mill));
    ASSERT_TRUE(WriteWholeFile("Envs/Town/Mill.pc", "x", 1));
    EXPECT_TRUE(LevelFileExists(mill));
}

TEST_F(Levels, BlueprintSaysWhatPlayersSee)
{
    const TextData texts[] = {{50, u"The Mill"}, {51, u"Grey stones"}};
    const Data attributes[] = {Data::Text("previewimage", "C:\\Art\\Graphics\\Menu\\mill.dds"),
                               Data::Text("loadingimage", "\\Menu\\load.dds"),
                               Data::Integer("gamemode", 8),
                               Data::Hash("description", 51)};
    const BlueprintData blueprints[] = {{1, 0, attributes}, {2, 0, {}}};
    const BlueprintCategoryData category = {kCategory, blueprints};
    ChunkFileWriter file;
    WriteTextChunk(file, HashName("names"), 0, texts);
    WriteBlueprintsChunk(file, {&category, 1});
    Read(file);

    const LevelEntry level = {50, 0, kCategory, 1};
    EXPECT_STREQ(GetLevelImagePath(level, false), "\\Menu\\mill.dds");
    EXPECT_STREQ(GetLevelImagePath(level, true), "\\Menu\\load.dds");
    EXPECT_EQ(GetLevelKind(level), GameMode::KeepTheFlag);
    EXPECT_EQ(std::u16string(GetLevelDisplayName(level)), u"The Mill");
    EXPECT_EQ(std::u16string(GetLevelDescription(level)), u"Grey stones");
    EXPECT_TRUE(IsLevelAvailable(level));
    for (const NameHash name : {2, 3})
    {
        const LevelEntry bare = {1, 0, kCategory, name};
        EXPECT_STREQ(GetLevelName(bare), "");
        EXPECT_EQ(GetLevelImagePath(bare, false), nullptr);
        EXPECT_EQ(GetLevelKind(bare), GameMode::CoopCampaign);
        EXPECT_EQ(GetLevelDescription(bare), nullptr);
    }
}

TEST_F(Levels, EntriesAreKeptOnceAndOnlyWhole)
{
    ChunkFileWriter file;
    const u32 start = file.GetPosition();
    WriteLevelEntryChunk(file, {1, 2, 3, 4});
    const u32 end = file.GetPosition();
    WriteLevelEntryChunk(file, {1, 9, 9, 9});
    WriteLevelEntryChunk(file, {7, 8, 9, 10}, true);
    WriteLevelEntryChunk(file, {11, 0, 0, 0}, true);
    const Span<const u8> data = file.Finish();
    const auto read = [](const std::string &bytes)
    {
        MemoryStream stream(bytes.data(), static_cast<u32>(bytes.size()));
        ReadChunks(stream, "levels");
        return GetLevelEntries().mCount;
    };
    const std::string whole(reinterpret_cast<const char *>(data.mData), data.mCount);
    for (u32 place = start + 16; place < end - 2; ++place)
    {
        std::string damaged = whole.substr(0, end) + std::string(4, '\0');
        damaged[place] ^= 0x10;
        ASSERT_EQ(read(damaged), 0u) << place;
    }
    ASSERT_EQ(read(whole), 1u);
    const LevelEntry &level = GetLevelEntries()[0];
    EXPECT_TRUE(level.mId == 1 && level.mTextCategory == 2 && level.mCategory == 3 && level.mName == 4);
    ASSERT_NE(GetDefaultLevelEntry(), nullptr);
    EXPECT_EQ(GetDefaultLevelEntry()->mId, 7u);
}

TEST_F(Levels, HeadersSpeakTheCurrentLanguage)
{
    SetCurrentLanguage(2);
    HeaderLevel written;
    written.mKey = 5;
    written.mName.AssignText("Pier");
    written.mFolder.AssignText("Coast");
    written.mFileName.AssignText("Pier_01");
    written.mMode = GameMode::Deathmatch;
    written.mGroup = 9;
    written.mLoadouts[0] = 10;
    written.mLoadouts[1] = 11;
    written.mDialogueEvent = 12;
    written.mMap = {false, 1, 2, 3, 4, 5, 6, 7};
    const std::u16string longText(2000, u'x');
    const HeaderLevelText texts[] = {{0, u"Pier", u"Long and wet"}, {2, u"Steg", longText.c_str()}};
    ChunkFileWriter file;
    WriteHeaderLevelChunk(file, written, texts);
    written.mGroup = 1;
    WriteHeaderLevelChunk(file, written, {});
    written.mKey = 6;
    written.mMode = GameMode::Unknown;
    WriteHeaderLevelChunk(file, written, {});
    Read(file);

    ASSERT_EQ(GetHeaderLevelCount(), 2u);
    EXPECT_EQ(GetHeaderLevel(0)->mKey, 6u) << "the newest is the first";
    EXPECT_EQ(GetHeaderLevel(0)->mMode, GameMode::Unknown);
    EXPECT_EQ(GetHeaderLevel(0)->GetTitle(), nullptr);
    EXPECT_EQ(GetHeaderLevel(2), nullptr);
    const HeaderLevel &level = *FindKeyedTextRecord(5);
    EXPECT_EQ(std::u16string(level.GetTitle()), u"Steg");
    EXPECT_EQ(std::u16string(level.GetDescription()), longText.substr(0, 999));
    EXPECT_EQ(level.mMode, GameMode::Deathmatch);
    EXPECT_TRUE(level.mGroup == 9 && level.mLoadouts[0] == 10 && level.mLoadouts[1] == 11);
    EXPECT_TRUE(level.mDialogueEvent == 12 && !level.mMap.mUsesFirstImage && level.mMap.mZoomStep == 7);
    char path[96];
    ASSERT_TRUE(GetHeaderLevelPath(5, path, sizeof(path)));
    EXPECT_STREQ(path, "envs\\Coast\\Pier_01.pc");
    EXPECT_FALSE(GetHeaderLevelPath(7, path, sizeof(path)));
}

/// An older header with a title in each of its languages and, if asked, its details up to the map.
static void WriteOldHeader(Stream &file, u32 version, u32 mode, bool hasDetails)
{
    constexpr u32 kLanguages = 7;
    MemoryStream record;
    WriteStreamU32(record, 1 + version);
    WriteStreamString(record, "old");
    if (version >= 2)
    {
        WriteStreamU32(record, kLanguages);
    }
    for (u32 i = 0; i < 2 * kLanguages; ++i)
    {
        WriteStreamU32(record, 2);
        WriteStreamU16(record, static_cast<u16>('a' + i));
        WriteStreamU32(record, i % kLanguages);
    }
    WriteStreamBool(record, hasDetails);
    if (hasDetails)
    {
        const u8 zeros[16] = {};
        WriteStreamBytes(record, 13, zeros);
        WriteStreamString(record, "F");
        WriteStreamU32(record, mode);
        WriteStreamBytes(record, 16, zeros);
        WriteStreamString(record, "N");
        WriteStreamString(record, nullptr);
        WriteStreamBytes(record, 9, zeros);
    }
    BeginChunk(file, ChunkCode("mhdr"), version, 0);
    WriteStreamU32(file, record.GetData().mCount);
    WriteStreamBytes(file, record.GetData().mCount, record.GetData().mData);
    EndChunk(file);
}

TEST_F(Levels, OlderHeadersAreRead)
{
    SetChunkFaultObserver([](const ChunkFault &fault) { ADD_FAILURE() << fault.mReason; });
    SetCurrentLanguage(6);
    const struct
    {
        u32 mStored;
        GameMode mModes[3]; // by version
    } cases[] = {{3, {GameMode::CoopSniperTeams, GameMode::CoopSniperTeams, GameMode::CoopSniperTeams}},
                 {4, {GameMode::TeamDistanceKing, GameMode::TeamDeathmatch, GameMode::TeamDeathmatch}},
                 {99, {GameMode::Unknown, GameMode::Unknown, GameMode::Unknown}}};
    for (const auto &test : cases)
    {
        ChunkFileWriter file;
        for (u32 version = 0; version < 3; ++version)
        {
            WriteOldHeader(file, version, test.mStored, true);
        }
        Read(file);
        ASSERT_EQ(GetHeaderLevelCount(), 3u);
        for (u32 version = 0; version < 3; ++version)
        {
            const HeaderLevel &level = *FindKeyedTextRecord(1 + version);
            EXPECT_EQ(level.mMode, test.mModes[version]) << version << ", " << test.mStored;
            EXPECT_EQ(std::u16string(level.GetTitle()), u"g");
            EXPECT_EQ(std::u16string(level.GetDescription()), u"n");
        }
        ClearHeaderLevels();
    }
    ChunkFileWriter file;
    WriteOldHeader(file, 1, 0, false);
    Read(file);
    EXPECT_TRUE(FindKeyedTextRecord(2)->mMap.mPanStep == 10 && FindKeyedTextRecord(2)->mMap.mUsesFirstImage);
    char path[96];
    ASSERT_TRUE(GetHeaderLevelPath(2, path, sizeof(path)));
    EXPECT_STREQ(path, "envs\\\\.pc");
    SetChunkFaultObserver(nullptr);
}

TEST_F(Levels, FileBringsThatOfItsLanguage)
{
    const TestFolder folder;
    const auto save = [](const char *path, u32 id)
    {
        ChunkFileWriter file;
        WriteFileInfoChunk(file, true);
        WriteLevelEntryChunk(file, {id, 0, 0, 0});
        const Span<const u8> data = file.Finish();
        ASSERT_TRUE(WriteWholeFile(path, data.mData, data.mCount));
    };
    save("Envs/A/A.pc", 1);
    save("Envs/A/A.ge", 2);
    save("Envs/A/A.en", 3);
    SetCurrentLanguage(2);
    EXPECT_TRUE(LoadChunkFile("Envs\\A\\A.pc"));
    ASSERT_EQ(GetLevelEntries().mCount, 2u);
    EXPECT_EQ(GetLevelEntries()[0].mId, 2u) << "before what follows in the file itself";
}

TEST_F(Levels, StopPointsKeepTheirNumbers)
{
    const StopPoint one[] = {{{1, 2, 3}, {}, 4}};
    ChunkFileWriter file;
    WriteStopPoints(file, "doors", one);
    WriteStopPoints(file, "gates", {});
    // Number 2 alone.
    BeginChunk(file, ChunkCode("STPS"), 2, 0);
    WriteMatrix3x3(file, {});
    WriteStreamVector3(file, {});
    WriteStreamU32(file, 2);
    EndChunk(file);
    Read(file);
    ASSERT_EQ(GetStopPoints(HashName("doors")).mCount, 1u);
    EXPECT_TRUE(GetStopPoints(HashName("doors"))[0].mPosition == Vector3(1, 2, 3));
    EXPECT_EQ(GetStopPoints(HashName("doors"))[0].mValue, 4u);
    ASSERT_EQ(GetStopPoints(HashName("gates")).mCount, 3u);
    EXPECT_FLOAT_EQ(GetStopPoints(HashName("gates"))[1].mPosition.y, -0.2f);
    EXPECT_TRUE(GetStopPoints(HashName("none")).IsEmpty());
}

TEST(GameModes, ShortNamesAreTyped)
{
    const struct
    {
        const char *mText;
        GameMode mMode;
    } cases[] = {{"tdmx", GameMode::TeamDeathmatch},
                 {"DM TL=5", GameMode::Deathmatch},
                 {"tth", GameMode::TeamTagHarvest},
                 {"dom", GameMode::Solo},
                 {"xyz", GameMode::Solo},
                 {"", GameMode::Solo}};
    for (const auto &test : cases)
    {
        EXPECT_EQ(ParseGameTypeName(test.mText), test.mMode) << test.mText;
    }
    EXPECT_STREQ(GetGameTypeShortName(GameMode::RifleVersusMachineGun), "RVM");
    EXPECT_STREQ(GetGameTypeShortName(GameMode::Solo), "");
    EXPECT_STREQ(GetGameTypeShortName(GameMode::Unknown), "");
    EXPECT_EQ(FindGameModeIndex(HashName("deathmatch")), GameMode::Deathmatch);
    EXPECT_EQ(FindGameModeIndex(HashName("chess")), GameMode::Unknown);
}

TEST(FilePaths, AreTakenApart)
{
    const struct
    {
        const char *mPath, *mFolder, *mName, *mExtension;
    } cases[] = {{"envs\\A\\b.c.pc", "envs\\A", "b.c", "pc"},
                 {"word", "", "word", ""},
                 {"a.b/word", "a.b", "word", ""},
                 {"/x.", "", "x", ""}};
    for (const auto &test : cases)
    {
        const auto text = [](Span<const char> part) { return std::string(part.mData, part.mCount); };
        FilePathParts parts;
        ASSERT_TRUE(SplitFilePath(test.mPath, parts));
        EXPECT_EQ(text(parts.mFolder), test.mFolder);
        EXPECT_EQ(text(parts.mName), test.mName);
        EXPECT_EQ(text(parts.mExtension), test.mExtension);
        EXPECT_EQ(LevelPathNameHash(test.mPath), HashName(test.mName));
    }
    FilePathParts parts;
    EXPECT_FALSE(SplitFilePath("", parts));
    char path[8];
    ASSERT_TRUE(ReplaceFileExtension("a\\b.pc", ".map", path, sizeof(path)));
    EXPECT_STREQ(path, "a\\b.map");
    EXPECT_FALSE(ReplaceFileExtension("a\\bc.pc", ".map", path, sizeof(path)));
}
}
