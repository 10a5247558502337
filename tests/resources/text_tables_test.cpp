/*
 * Tests how texts reach the tables and are found again, be it from chunks, from text files that a
 * chunk names, or from content packs. The fixture starts the console, load sets, blueprints and
 * text tables for each of its tests and takes them down afterwards. Its helpers write chunk files
 * to disk, and Find turns a missing text into "-", which keeps it apart from an empty one. The
 * choice of language, the decimal sign and the order of strings are tested here too.
 */
#include "resources/text/text_tables.h"

#include "core/console/run.h"
#include "core/startup/command_line.h"
#include "core/streams/primitives.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "platform/files/files.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/blueprints/pack_records.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/loading/load_sets.h"
#include "resources/text/compare_strings.h"
#include "resources/text/languages.h"
#include "resources/text/text_file.h"
#include "tests/support/test_folder.h"

#include <gtest/gtest.h>

#include <string>

namespace Kovra
{
namespace
{
constexpr NameHash kMenu = HashName("menu");
constexpr NameHash kQuit = HashName("QUIT");

class TextTables : public testing::Test
{
protected:
    void SetUp() override
    {
        InitConsole();
        InitLoadSets();
        InitBlueprints();
        InitTextTables();
        // The language is global, so each test starts from language 0 whatever ran before.
        SetCurrentLanguage(0);
    }
    void TearDown() override
    {
        ClearTextTables();
        ClearBlueprints();
        UnloadAllLoadSets();
        FreeCommandLine();
        ShutdownConsole();
    }

    static void Save(ChunkFileWriter &file, const std::string &path)
    {
        // Writing doesn't have to create folders, as the parent is made here first.
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        const Span<const u8> data = file.Finish();
        ASSERT_TRUE(WriteWholeFile(path.c_str(), data.mData, data.mCount));
    }

    /// A file with one text.
    static void SaveText(const std::string &path, NameHash category, u32 language, const char16_t *text)
    {
        const TextData data = {kQuit, text};
        ChunkFileWriter file;
        WriteTextChunk(file, category, language, {&data, 1});
        Save(file, path);
    }

    static std::u16string Find(NameHash category, NameHash key)
    {
        const char16_t *text = FindText(category, key);
        return text ? text : u"-";
    }

    TestFolder mFolder;
};
}

TEST_F(TextTables, FoundByCategoryAndKey)
{
    // The keys are neither sorted nor unique. Key 5 comes twice, and the later text must win.
    const TextData menu[] = {{1, u"Spiel\u00E4nderung"}, {2, u""}, {5, u"hidden"}, {9, u"nine"}, {5, u"later"}};
    const TextData other[] = {{7, u"seven"}, {1, u"other"}};
    ChunkFileWriter file;
    WriteTextChunk(file, kMenu, 0, menu);
    WriteTextChunk(file, 3, 0, other);
    WriteTextChunk(file, 4, 1, other); // another language
    WriteTextChunk(file, 3, 0, menu);  // the first table stays
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "texts"));

    EXPECT_EQ(Find(kMenu, 1), u"Spiel\u00E4nderung");
    EXPECT_EQ(Find(kMenu, 2), u"");
    EXPECT_EQ(Find(kMenu, 5), u"later");
    EXPECT_EQ(Find(kMenu, 9), u"nine");
    EXPECT_EQ(Find(kMenu, 7), u"-");
    EXPECT_EQ(Find(3, 1), u"other");
    EXPECT_EQ(Find(3, 5), u"-");
    EXPECT_EQ(Find(4, 7), u"-");
    EXPECT_EQ(Find(0, 7), u"-");
    EXPECT_EQ(Find(kMenu, 0), u"-");
    // This compares pointers, so both lookups must return the same stored text and not just equal
    // words.
    EXPECT_EQ(FindTextAnywhere(7), FindText(3, 7));
    // Category 0 means any category here, whereas Find(0, 7) above finds nothing.
    EXPECT_EQ(GetTextRefText(7, 0), FindText(3, 7));
    EXPECT_EQ(GetTextRefText(7, kMenu), nullptr);
    EXPECT_EQ(FindTextAnywhere(8), nullptr);
    EXPECT_TRUE(HasText(kMenu, 2));
}

TEST_F(TextTables, OldestFormHasNoCategory)
{
    ChunkFileWriter file;
    BeginChunk(file, ChunkCode("HTXT"), 0, 0);
    // The length counts the closing zero: the last word holds "A" and a zero as two 16-bit
    // characters.
    for (u32 word : {1u, 5u, 2u, 0x0041u}) // count, key, length, "A"
    {
        WriteStreamU32(file, word);
    }
    EndChunk(file);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "texts"));
    // The chunk names no category, and its texts are found under this one.
    EXPECT_EQ(Find(HashName("Cutscene"), 5), u"A");
}

TEST_F(TextTables, SharedByLoadSets)
{
    SaveText("Text/Menu/Menu_en.asr", kMenu, 0, u"Quit");
    ChunkFileWriter file;
    // For language 0 this name leads to Text/Menu/Menu_en.asr, the file saved above.
    WriteTextFileChunk(file, "Menu\\Menu", kMenu);
    const Span<const u8> page = file.Finish();
    for (const char *set : {"Frontend", "InGame"})
    {
        LoadContext context;
        OpenLoadSet(set, 3, context);
        LoadContextScope scope(context);
        MemoryStream stream(page);
        ASSERT_TRUE(ReadChunks(stream, "page"));
        std::filesystem::remove("Text/Menu/Menu_en.asr"); // the second one finds the texts there
    }
    // One set still needs the texts, so they may only go when the second set is unloaded too.
    UnloadLoadSet("Frontend");
    EXPECT_EQ(Find(kMenu, kQuit), u"Quit");
    UnloadLoadSet("InGame");
    EXPECT_EQ(Find(kMenu, kQuit), u"-");
}

TEST_F(TextTables, ContentPacksBringTheirOwn)
{
    const NameHash pack = HashName("MyPack");
    // The value of TextFile serves both as the path, Text/Extra/Extra_en.asr, and as the category
    // of the texts in it.
    const BlueprintAttributeData attributes[] = {BlueprintAttributeData::Text("TextFile", "Extra"),
                                                 BlueprintAttributeData::Integer("Value", 12),
                                                 BlueprintAttributeData::Hash("Title", kQuit)};
    // Blueprint 1 has no attributes of its own and names the pack as its parent, from which it
    // gets its Title below.
    const BlueprintData blueprints[] = {{pack, 0, attributes}, {1, pack, {}}};
    const BlueprintCategoryData category = {pack, blueprints};
    ChunkFileWriter file;
    WritePackRecordChunk(file, pack);
    // The same record twice must still give one entry in GetPackRecords.
    WritePackRecordChunk(file, pack);
    WriteBlueprintsChunk(file, {&category, 1});
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "pack"));
    // The file has to exist only by the time the pack texts are loaded below.
    SaveText("Text/Extra/Extra_en.asr", HashName("Extra"), 0, u"More");

    LoadDlcTextTables();
    RefreshDlcRecordValues();
    EXPECT_EQ(Find(HashName("Extra"), kQuit), u"More");
    ASSERT_EQ(GetPackRecords().mCount, 1u);
    // The record itself was written without a value; 12 comes from the blueprint attribute.
    EXPECT_EQ(GetPackRecords()[0].mValue, 12);
    const char16_t *title = FindTextByBlueprintAttribute(FindBlueprint(pack, 1), HashName("Title"));
    EXPECT_EQ(title, FindText(HashName("Extra"), kQuit));
    EXPECT_EQ(FindTextByBlueprintAttribute(nullptr, HashName("Title")), nullptr);
}

TEST_F(TextTables, PlayersReadTheirOwnDecimalSign)
{
    char text[16];
    for (const char *expected : {"1.5 1.5", "1,5 1.5"})
    {
        // The apostrophe asks for the decimal sign of the current language. Language 1 gives
        // "1,5", while the plain form keeps its point.
        FormatString(text, sizeof(text), "%'.1f %.1f", 1.5, 1.5);
        EXPECT_STREQ(text, expected);
        SetCurrentLanguage(1);
    }
    SetCurrentLanguage(0);
}

TEST_F(TextTables, LanguageFromTheOptionOrTheFiles)
{
    // A known language in the option decides what is detected. Otherwise the files do: a single
    // language beside English wins, but "en fr ge " falls back to "en". The selected language can
    // still differ, because it needs its files: GERMAN with "en am " is detected as "ge" and
    // selected as "am".
    const struct
    {
        const char *mOption;
        const char *mFiles; // codes
        const char *mDetected;
        const char *mSelected;
    } cases[] = {
        {"", "", "en", "en"},
        {"", "en ", "en", "en"},
        {"-language=GERMAN", "en am ", "ge", "am"},
        {"", "en ge ", "ge", "ge"},
        {"", "en am ", "am", "am"},
        {"", "en fr ge ", "en", "en"},
        {"-language=GERMAN", "en fr ge ", "ge", "ge"},
        {"-language=GERMAN", "en fr ", "ge", "en"},
        {"-language=\"chinese(simplified)\"", "en cs ge ", "cs", "cs"},
        {"-language=klingon", "en ge ", "ge", "ge"},
        {"-langfra", "en fr ge ", "fr", "fr"},
        {"-langesn", "en fr ge sp ", "sp", "sp"},
        {"-language", "en ge ", "ge", "ge"},
    };
    for (const auto &test : cases)
    {
        // Files of the row before would change what is detected.
        std::filesystem::remove_all("Text");
        const std::string files = test.mFiles;
        // A code and its space take three characters: "en ge " gives "en" at 0 and "ge" at 3.
        for (size_t i = 0; i < files.size(); i += 3)
        {
            SaveText("Text/Menu/Menu_" + files.substr(i, 2) + ".asr", kMenu, 0, u"");
        }
        ASSERT_TRUE(SplitCommandLine(test.mOption, nullptr));
        // The brackets make a std::string first, since two char pointers can't be added.
        const std::string what = test.mOption + (" with " + files);
        EXPECT_STREQ(GetLanguageFileCode(DetectLanguage()), test.mDetected) << what;
        SelectMenuLanguage();
        EXPECT_STREQ(GetLanguageCode(), test.mSelected) << what;
        FreeCommandLine();
    }
    // The limit lies between 31 and 32.
    EXPECT_STREQ(GetLanguageName(31), "language0");
    EXPECT_STREQ(GetLanguageName(32), "unused");
}

TEST(CompareStrings, NothingStandsFirst)
{
    // A null string equals an empty one.
    EXPECT_EQ(CompareStrings(nullptr, "", false), 0);
    EXPECT_EQ(CompareStrings("", "a", false), -1);
    // Ignoring case, b comes after a. With case, "B" is 0x42 and comes before "a", which is 0x61.
    EXPECT_EQ(CompareStrings("B", "a", true), 1);
    EXPECT_EQ(CompareStrings("B", "a", false), -1);
    // Characters count as unsigned: 0xE4 is 228 and comes after "a", though as a signed char it
    // would be negative.
    EXPECT_EQ(CompareStrings("\xE4", "a", false), 1);
}
}
