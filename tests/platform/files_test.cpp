#include "platform/files/files.h"

#include "core/memory/aligned.h"
#include "platform/files/folder_listing.h"
#include "platform/files/user_folders.h"
#include "tests/support/test_folder.h"

#include <cstring>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include <csignal>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Kovra
{
static std::string ReadText(const std::string &path)
{
    u32 size = 0;
    char *data = ReadWholeFile(path.c_str(), 64 << 20, size);
    std::string text = data ? std::string(data, size) : "(none)";
    FreeHeap(data);
    return text;
}

static bool WriteText(const std::string &path, const std::string &text)
{
    return WriteWholeFile(path.c_str(), text.data(), static_cast<u32>(text.size()));
}

TEST(Files, PathsIgnoreLetterCaseAndTakeBothSeparators)
{
    const TestFolder folder;
    ASSERT_TRUE(WriteText("Envs/Test/Test.pc", "level"));
    std::ofstream("Envs/Test/test.PC") << "other spelling";

    struct
    {
        const char *mPath;
        const char *mContent;
    } const kCases[] = {
        {"Envs/Test/Test.pc", "level"},
        {"envs\\test\\Test.pc", "level"},
        {"ENVS\\Test/test.PC", "other spelling"},
        {"./envs//TEST/../test/Test.pc", "level"},
        {"Envs/Test/TEST.PC", "level"},
        {"envs\\test\\Tes.pc", "(none)"},
        {"envs", "(none)"},
        {"", "(none)"},
    };
    for (const auto &entry : kCases)
    {
        EXPECT_EQ(ReadText(entry.mPath), entry.mContent) << entry.mPath;
        EXPECT_EQ(ReadText(folder.GetPath() + "\\" + entry.mPath), entry.mContent) << entry.mPath;
    }
}

TEST(Files, ANewFileIsFoundAtOnce)
{
    const TestFolder folder;
    for (u32 index = 0; index < 50; ++index)
    {
        const std::string name = "File" + std::to_string(index);
        ASSERT_EQ(ReadText("FILE" + std::to_string(index)), "(none)");
        ASSERT_TRUE(WriteText(name, name));
        ASSERT_EQ(ReadText("FILE" + std::to_string(index)), name);
        ASSERT_TRUE(DeleteFile(("fILE" + std::to_string(index)).c_str()));
        ASSERT_FALSE(PathExists(name.c_str()));
    }
}

TEST(Files, WritingReplacesTheFileThatItsPathFinds)
{
    const TestFolder folder;
    ASSERT_TRUE(WriteText("Saves/Player One/Profile.prf", "old"));
    ASSERT_EQ(symlink("Saves/Player One/Profile.prf", "Link.prf"), 0);
    ASSERT_EQ(chmod("Saves/Player One/Profile.prf", 0600), 0);

    EXPECT_TRUE(WriteText("saves\\PLAYER one\\profile.PRF", "new"));
    EXPECT_EQ(ReadText("Saves/Player One/Profile.prf"), "new");
    EXPECT_TRUE(WriteText("link.prf", "through the link"));
    EXPECT_EQ(ReadText("Saves/Player One/Profile.prf"), "through the link");
    struct stat status;
    ASSERT_EQ(stat("Saves/Player One/Profile.prf", &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0600u);

    EXPECT_FALSE(WriteText("Saves", "a folder stands there"));
    EXPECT_FALSE(WriteText("Link.prf/inside", "a file stands there"));
    EXPECT_FALSE(WriteText(std::string(5000, 'x'), "too long a path"));
    FolderListing listing;
    ASSERT_TRUE(listing.ReadFolder("."));
    EXPECT_EQ(listing.GetEntries().mCount, 2u) << "no drafts are left";
}

/// Text that shows when a part of it is missing or comes from another version.
static std::string MakeVersion(u32 version)
{
    return std::string(20000 + version * 7919 % 300000, static_cast<char>('a' + version % 26)) + "END";
}

static bool IsWholeVersion(const std::string &text)
{
    const size_t body = text.size() < 3 ? 0 : text.size() - 3;
    return body >= 20000 && text.find_first_not_of(text[0]) == body && text.compare(body, 3, "END") == 0;
}

TEST(Files, AFileIsWholeWheneverItsWriterIsKilled)
{
    const TestFolder folder;
    ASSERT_TRUE(WriteText("Settings.ini", MakeVersion(0)));
    u32 changes = 0;
    std::string before;
    for (u32 round = 0; round < 150 || changes <= 10; ++round)
    {
        ASSERT_LT(round, 1000u) << "the writers hardly wrote";
        const pid_t writer = fork();
        if (writer == 0)
        {
            for (u32 version = round;; ++version)
            {
                WriteText("Settings.ini", MakeVersion(version));
            }
        }
        usleep(round * 7919 % 6000 * (1 + round / 50)); // longer and longer, for a busy machine
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);

        const std::string text = ReadText("Settings.ini");
        ASSERT_TRUE(IsWholeVersion(text)) << "round " << round << ", " << text.size() << " bytes";
        changes += text != before;
        before = text;
    }
    EXPECT_TRUE(WriteText("Settings.ini", "after all that"));
    FolderListing listing;
    ASSERT_TRUE(listing.ReadFolder("."));
    EXPECT_EQ(listing.GetEntries().mCount, 1u) << "what killed writers left is cleaned up";
}

TEST(Files, ADiskThatFillsUpKeepsTheOldFile)
{
    const TestFolder folder;
    ASSERT_TRUE(WriteText("Settings.ini", "old"));
    const pid_t writer = fork();
    if (writer == 0)
    {
        const rlimit limit = {5000, 5000};
        setrlimit(RLIMIT_FSIZE, &limit);
        signal(SIGXFSZ, SIG_IGN);
        _exit(WriteText("Settings.ini", MakeVersion(1)) ? 1 : 0);
    }
    int status = -1;
    waitpid(writer, &status, 0);
    EXPECT_EQ(status, 0) << "the failure is reported";
    EXPECT_EQ(ReadText("Settings.ini"), "old");
    EXPECT_FALSE(PathExists("Settings.ini.draft"));
}

TEST(Files, WritersOfOneFileDoNotMixTheirContents)
{
    const TestFolder folder;
    std::vector<std::thread> writers;
    for (u32 writer = 0; writer < 4; ++writer)
    {
        writers.emplace_back(
            [writer]
            {
                for (u32 version = 0; version < 25; ++version)
                {
                    EXPECT_TRUE(WriteText("Shared.dat", MakeVersion(version * 4 + writer)));
                    EXPECT_TRUE(IsWholeVersion(ReadText("Shared.dat")));
                }
            });
    }
    for (std::thread &writer : writers)
    {
        writer.join();
    }
}

TEST(Files, FoldersListInTheOrderOfNames)
{
    const TestFolder folder;
    for (const char *name : {"Envs/b.pc", "Envs/C.pc", "Envs/a.pc", "Envs/Sub.folder/x"})
    {
        ASSERT_TRUE(WriteText(name, "x"));
    }
    FolderListing listing;
    ASSERT_TRUE(listing.ReadFolder("ENVS\\"));
    std::string names;
    for (const FolderEntry &entry : listing.GetEntries())
    {
        names += std::string(entry.mName) + (entry.mIsFolder ? "/ " : " ");
    }
    EXPECT_EQ(names, "a.pc b.pc C.pc Sub.folder/ ");
    EXPECT_FALSE(listing.ReadFolder("Envs/a.pc"));
    EXPECT_EQ(listing.GetEntries().mCount, 0u);
}

TEST(Files, UserFoldersFollowTheDesktopsSettings)
{
    const TestFolder folder;
    const std::string home = folder.GetPath();
    const std::string oldHome = getenv("HOME") ? getenv("HOME") : "";
    setenv("HOME", home.c_str(), 1);
    unsetenv("XDG_CONFIG_HOME");
    setenv("XDG_DATA_HOME", "relative/is/ignored", 1);

    char path[260];
    EXPECT_TRUE(GetUserFolder(UserFolder::Data, path, sizeof(path)));
    EXPECT_EQ(path, home + "/.local/share");
    EXPECT_TRUE(GetUserFolder(UserFolder::Documents, path, sizeof(path)));
    EXPECT_EQ(path, home);

    ASSERT_TRUE(WriteText(".config/user-dirs.dirs", "# names\nXDG_DOCUMENTS_DIR=\"$HOME/Dokumente/\"\n"));
    setenv("XDG_DATA_HOME", "/data", 1);
    EXPECT_TRUE(GetUserFolder(UserFolder::Documents, path, sizeof(path)));
    EXPECT_EQ(path, home + "/Dokumente");
    EXPECT_TRUE(GetUserFolder(UserFolder::Data, path, sizeof(path)));
    EXPECT_STREQ(path, "/data");
    EXPECT_FALSE(GetUserFolder(UserFolder::Data, path, 5)) << "a cut path would name another folder";
    EXPECT_STREQ(path, "");

    setenv("HOME", oldHome.c_str(), 1);
    unsetenv("XDG_DATA_HOME");
}
}
