#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

namespace Kovra
{
/// Creates an empty folder and makes it the working folder for its lifetime.
class TestFolder
{
public:
    TestFolder() : mBefore(std::filesystem::current_path())
    {
        mPath = std::filesystem::temp_directory_path() / "kovra_test_XXXXXX"; // TMPDIR=
        if (!mkdtemp(mPath.data()))
        {
            std::abort();
        }
        std::filesystem::current_path(mPath);
    }
    ~TestFolder()
    {
        std::filesystem::current_path(mBefore);
        std::filesystem::remove_all(mPath);
    }
    TestFolder(const TestFolder &) = delete;
    TestFolder &operator=(const TestFolder &) = delete;

    const std::string &GetPath() const { return mPath; }

private:
    std::filesystem::path mBefore;
    std::string mPath;
};
}
