#pragma once

#include "core/startup/command_line.h"
#include "platform/files/files.h"
#include "platform/files/user_folders.h"
#include "saves/users/local_user.h"
#include "tests/support/test_folder.h"

#include <string>

namespace Kovra
{
/// A player with his own folder.
struct UserTest : testing::Test
{
    UserTest()
    {
        SetUserFolder(UserFolder::Data, mFolder.GetPath().c_str());
        Start("");
    }
    ~UserTest() override
    {
        StopLocalUser();
        FreeCommandLine();
        SetUserFolder(UserFolder::Data, nullptr);
    }

    static UserStart Start(const std::string &options)
    {
        StopLocalUser();
        FreeCommandLine();
        EXPECT_TRUE(SplitCommandLine(options.c_str(), nullptr));
        return StartLocalUser();
    }

    static std::filesystem::path GetPath(const char *name)
    {
        char path[kLongestPath];
        EXPECT_TRUE(BuildUserPath(name, path, sizeof path));
        return path;
    }

    static void Damage(const char *name, u32 place)
    {
        std::FILE *file = std::fopen(GetPath(name).c_str(), "r+b");
        std::fseek(file, place, SEEK_SET);
        const int byte = std::fgetc(file);
        std::fseek(file, place, SEEK_SET);
        std::fputc(byte ^ 0x55, file);
        std::fclose(file);
    }

    TestFolder mFolder;
};
}
