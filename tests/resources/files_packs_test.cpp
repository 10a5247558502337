/*
 * Checks that files listed in a content pack's FileList.dat stand in for the game's files of the
 * same path, and only while the online service is active. The fixture activates the service and
 * finds the folder of the first pack; the tests then write files and lists there and load the
 * lists. Results are seen through opening, path resolving, membership and folder scans. The
 * wildcard matcher is checked on its own, without a pack.
 */
#include "resources/files/content_packs.h"

#include "core/memory/aligned.h"
#include "platform/files/files.h"
#include "resources/files/data_file.h"
#include "resources/files/scan_files.h"
#include "tests/support/test_folder.h"

#include <cstring>
#include <string>
#include <vector>

namespace Kovra
{
namespace
{
class ContentPacks : public testing::Test
{
protected:
    void SetUp() override
    {
        SetOnlineServiceActive(true);
        mPack = GetContentPacks()[0];
        char folder[32];
        ASSERT_TRUE(GetDlcFolder(mPack, folder, sizeof(folder)));
        mPackFolder = folder;
    }
    void TearDown() override
    {
        SetOnlineServiceActive(false);
        ClearDlcFileTable();
    }

    // The file's content is its own path, so reading a line from it later tells which of several
    // candidates was opened.
    void Write(const std::string &path)
    {
        ASSERT_TRUE(WriteWholeFile(path.c_str(), path.data(), static_cast<u32>(path.size())));
    }

    // As a member it is built before SetUp and destroyed after TearDown, so it spans both.
    const TestFolder mFolder;
    u32 mPack;
    std::string mPackFolder;
};

// Lives outside the test because the scan callback captures nothing and so can't reach a local
// string.
std::string sScanned;
}

static std::string Resolve(const char *path)
{
    char resolved[64];
    return ResolveDlcPath(path, resolved, sizeof(resolved)) ? resolved : "(too long)";
}

// Returns "(none)" if the file can't be opened. The close runs even then, so it has to accept
// kNoDataFile.
static std::string ReadFirstLine(const char *path)
{
    char line[100] = "(none)";
    const i32 handle = OpenDataFile(path);
    if (handle != kNoDataFile)
    {
        ReadDataFileLine(handle, line, sizeof(line));
    }
    CloseDataFile(handle);
    return line;
}

TEST_F(ContentPacks, ListedFilesReplaceThoseOfTheGame)
{
    // One entry has a backslash and the other a slash; both must match however the path is written
    // when it is looked up.
    const char *const files[] = {"textures\\a.dds", "textures/new.dds"};
    ASSERT_TRUE(WriteDlcFileList((mPackFolder + "FileList.dat").c_str(), mPack, files));
    for (const char *path : {"textures/a.dds", "textures/b.dds", "DLC/1/Textures/A.dds", "DLC/1/textures/new.dds"})
    {
        Write(path);
    }
    LoadDlcFileLists();
    EXPECT_EQ(ReadFirstLine("Textures\\A.DDS"), "DLC/1/Textures/A.dds");
    EXPECT_EQ(ReadFirstLine("textures\\b.dds"), "textures/b.dds");
    EXPECT_TRUE(FileExists("textures\\new.dds"));
    EXPECT_EQ(Resolve("x\\y.asr"), "x/y.asr");
    // 64 characters and the terminator need 65 bytes, one more than the buffer in Resolve has.
    EXPECT_EQ(Resolve(std::string(64, 'x').c_str()), "(too long)");

    // Without the service the path comes back untouched, even with its backslashes, and the game's
    // own file is opened again.
    SetOnlineServiceActive(false);
    EXPECT_EQ(ReadFirstLine("Textures\\A.DDS"), "textures/a.dds");
    EXPECT_FALSE(FileExists("textures\\new.dds"));
    EXPECT_EQ(Resolve("x\\y.asr"), "x\\y.asr");
}

TEST_F(ContentPacks, DamagedListsReplaceNothing)
{
    const char *const files[] = {"a", "b", "c"};
    const std::string path = mPackFolder + "FileList.dat";
    ASSERT_TRUE(WriteDlcFileList(path.c_str(), mPack, files));
    u32 size = 0;
    char *data = ReadWholeFile(path.c_str(), 32768, size);
    const std::string list(data, size);
    FreeHeap(data);
    Write(mPackFolder + "a");
    Write(mPackFolder + "b");
    // A list counts only when all its files are present, and c hasn't been written yet.
    EXPECT_FALSE(ReadDlcFileList(path.c_str())) << "it is still being copied";
    EXPECT_FALSE(IsInContentPack("a"));
    Write(mPackFolder + "c");
    // Even places cut the list to that length, and odd ones flip one bit in the byte there: 4
    // keeps four bytes, 5 keeps all but alters byte 5. The last place is the list's full size,
    // leaves it whole, and is the only one that may load.
    for (size_t place = 0; place <= list.size(); ++place)
    {
        std::string damaged = list;
        damaged.resize(place);
        if (place % 2 && place < list.size())
        {
            damaged = list;
            damaged[place] ^= 4;
        }
        ASSERT_TRUE(WriteWholeFile(path.c_str(), damaged.data(), static_cast<u32>(damaged.size())));
        LoadDlcFileLists();
        ASSERT_EQ(IsInContentPack("c"), place == list.size()) << place;
    }
    std::string large = list;
    // One byte above 32768, with a valid list at the front, so only the size can be the reason to
    // refuse it.
    large.resize(32769);
    ASSERT_TRUE(WriteWholeFile(path.c_str(), large.data(), static_cast<u32>(large.size())));
    EXPECT_FALSE(ReadDlcFileList(path.c_str()));

    const std::string longPath(40000, 'x');
    const char *const tooMany[] = {longPath.c_str()};
    EXPECT_FALSE(WriteDlcFileList(path.c_str(), mPack, tooMany));
}

TEST_F(ContentPacks, OnesInstalledWhileTheProgramRunsCountAtOnce)
{
    const char *const files[] = {"envs/New.hdr"};
    LoadDlcFileLists();
    Write(mPackFolder + "envs/New.hdr");
    ASSERT_TRUE(WriteDlcFileList((mPackFolder + "FileList.dat").c_str(), mPack, files));
    // Before the callback is registered, and again after it is unregistered, this must leave the
    // table without the new file.
    OnDlcInstalled();
    EXPECT_FALSE(IsInContentPack("envs/new.hdr"));
    RegisterDlcInstalledCallback();
    LookForInstalledPacks();
    EXPECT_TRUE(IsInContentPack("envs/new.hdr"));
    UnregisterDlcInstalledCallback();
    ClearDlcFileTable();
    OnDlcInstalled();
    EXPECT_FALSE(IsInContentPack("envs/new.hdr"));
}

TEST_F(ContentPacks, ScansFindTheFilesOfGameAndPacks)
{
    const char *const files[] = {"envs/Added/Added.hdr", "envs/top.hdr"};
    ASSERT_TRUE(WriteDlcFileList((mPackFolder + "FileList.dat").c_str(), mPack, files));
    for (const char *path : {"Envs/b.hdr",
                             "Envs/A.HDR",
                             "Envs/a.pc",
                             "Envs/c.hdr/inside.hdr",
                             "DLC/1/Envs/Added/added.hdr",
                             "DLC/1/Envs/Added/unlisted.hdr",
                             "DLC/1/Envs/Top.hdr"})
    {
        Write(path);
    }
    LoadDlcFileLists();
    // Paths come back with the folder as the caller wrote it, but with a slash, and the rest as it
    // is on disk: the list says Added.hdr, the result added.hdr. The folder c.hdr isn't reported
    // as a file itself, and a pack file that isn't listed is left out. Subfolders come before
    // files, and the game's files before those of packs.
    const auto scan = [](bool recursive, bool packsOnly)
    {
        sScanned.clear();
        ScanFiles(
            "ENVS\\",
            ".hdr",
            [](const char *path)
            {
                sScanned += std::string(path) + (FileExists(path) ? " " : "(missing) ");
                return true;
            },
            recursive,
            packsOnly);
        return sScanned;
    };
    EXPECT_EQ(scan(false, false), "ENVS/A.HDR ENVS/b.hdr ENVS/Top.hdr ");
    EXPECT_EQ(scan(true, false), "ENVS/c.hdr/inside.hdr ENVS/A.HDR ENVS/b.hdr ENVS/Added/added.hdr ENVS/Top.hdr ");
    EXPECT_EQ(scan(true, true), "ENVS/Added/added.hdr ENVS/Top.hdr ");
    SetOnlineServiceActive(false);
    EXPECT_EQ(scan(true, true), "");
}

TEST(ScanFiles, WildcardsMatchTheWholeText)
{
    struct
    {
        const char *mText;
        const char *mPattern;
        bool mMatches;
    } const kCases[] = {
        {"Level01.hdr", "*.HDR", true},
        {"a.hdr", "?.hdr", true},
        {"ab.hdr", "?.hdr", false},
        {".hdr", "?.hdr", false},
        {"a.hdr.hdr", "*.hdr", true},
        {"a.hdrx", "*.hdr", false},
        {"abcbcd", "a**bcd", true},
        {"abcbc", "a*bcd", false},
        {"", "*", true},
        {"", "?", false},
        {"aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa", "*a*a*a*a*a*a*a*a*a*a*a*a*b", false},
    };
    // A star may have to give way more than once: for abcbcd it takes "bc" so that "bcd" can match
    // the end. The last case has many stars and no match, which would take a matcher that retries
    // every combination extremely long.
    for (const auto &entry : kCases)
    {
        EXPECT_EQ(MatchWildcard(entry.mText, entry.mPattern, true), entry.mMatches) << entry.mPattern;
    }
    EXPECT_FALSE(MatchWildcard("Level01.hdr", "*.HDR", false));
}
}
