#include "saves/profile/cloud_file.h"

#include "core/containers/dynamic_array.h"
#include "tests/saves/user_fixture.h"

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace Kovra
{
namespace
{
using CloudFileTest = UserTest;

std::vector<u8> MakePayload(u32 size, u8 first)
{
    std::vector<u8> payload(size);
    for (u32 i = 0; i < size; ++i)
    {
        payload[i] = u8(first + i * 7);
    }
    return payload;
}

bool Holds(const char *name, const std::vector<u8> &payload)
{
    DynamicArray<u8> read;
    return ReadCloudFile(name, read) && read.GetCount() >= payload.size() &&
           std::equal(payload.begin(), payload.end(), read.begin());
}
}

TEST_F(CloudFileTest, PayloadsComeBackAsTheyWere)
{
    const struct
    {
        u32 mPayload;
        u32 mFile;
    } kCases[] = {{0, 8}, {5, 8}, {6, 16}, {13, 16}, {14, 24}, {200001, 200008}};
    for (const auto &test : kCases)
    {
        const std::vector<u8> payload = MakePayload(test.mPayload, 3);
        ASSERT_TRUE(WriteCloudFile("test.cld", {payload.data(), test.mPayload}));
        EXPECT_EQ(std::filesystem::file_size(GetPath("test.cld")), test.mFile);
        EXPECT_TRUE(Holds("test.cld", payload));
    }
    EXPECT_FALSE(HasCloudFile("other.cld"));
    DynamicArray<u8> read;
    EXPECT_FALSE(ReadCloudFile("other.cld", read));
}

TEST_F(CloudFileTest, DamagedFilesAreRefused)
{
    const std::vector<u8> payload = MakePayload(1000, 9);
    ASSERT_TRUE(WriteCloudFile("test.cld", {payload.data(), 1000}));
    DynamicArray<u8> read;
    Damage("test.cld", 500);
    EXPECT_FALSE(ReadCloudFile("test.cld", read));
    EXPECT_TRUE(WasFileSetAside());
    EXPECT_FALSE(WasFileSetAside() || HasCloudFile("test.cld"));
    for (const u32 size : {12u, 0u})
    {
        ASSERT_TRUE(WriteCloudFile("test.cld", {payload.data(), 1000}));
        std::filesystem::resize_file(GetPath("test.cld"), size);
        EXPECT_FALSE(ReadCloudFile("test.cld", read));
    }
    EXPECT_EQ(std::filesystem::file_size(GetPath("test.cld.damaged")), 1008u) << "later ones leave it alone";
    EXPECT_EQ(std::filesystem::file_size(GetPath("test.cld.damaged2")), 12u);
}

TEST_F(CloudFileTest, WhatIsSavedBesideTheGameIsThereWhenItEnds)
{
    static std::string sResults;
    sResults.clear();
    const auto note = [](bool isSaved) { sResults += isSaved ? 's' : 'f'; };
    StartSavingThread();
    for (u32 i = 0; i < 20; ++i)
    {
        const std::vector<u8> payload = MakePayload(50000, u8(i));
        ASSERT_TRUE(SaveCloudFile("test.cld", {payload.data(), 50000}, note));
    }
    ASSERT_TRUE(SaveCloudFile("test.cld/below a file", {}, note));
    StopSavingThread();
    EXPECT_EQ(sResults, "ssssssssssssssssssssf") << "in the order of the calls";
    EXPECT_TRUE(Holds("test.cld", MakePayload(50000, 19)));
}

/// The power may fail at any moment. Afterwards the old file or the new one is there, complete.
TEST_F(CloudFileTest, KilledWhileWritingItKeepsAWholeFile)
{
    const std::vector<u8> first = MakePayload(160000, 0);
    ASSERT_TRUE(WriteCloudFile("test.cld", {first.data(), 160000}));
    for (u32 round = 0; round < 200; ++round)
    {
        const pid_t writer = fork();
        if (writer == 0)
        {
            for (u32 i = 0;; ++i)
            {
                const std::vector<u8> payload = MakePayload(160000, u8(i));
                if (!WriteCloudFile("test.cld", {payload.data(), 160000}))
                {
                    _exit(1);
                }
            }
        }
        usleep(1000 + round * 37 % 5000);
        kill(writer, SIGKILL);
        int status;
        waitpid(writer, &status, 0);
        ASSERT_TRUE(WIFSIGNALED(status));
        DynamicArray<u8> read;
        ASSERT_TRUE(ReadCloudFile("test.cld", read)) << round;
        ASSERT_TRUE(Holds("test.cld", MakePayload(160000, read[0])));
    }
}
}
