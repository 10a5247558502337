#pragma once

// Compares a picture with one in tests/pictures. After an intended visible change, run the test with PICTURES=folder,
// look at the picture there and copy it over the stored one.

#include "tests/platform/picture.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include <zlib.h>

namespace Kovra
{
/// Reads only files written by WritePicture, of the given size. Returns an empty picture for others.
inline Picture ReadPictureFile(const std::filesystem::path &path, u32 width, u32 height)
{
    constexpr size_t kPixelsStart = 41; // after the signature, the header chunk, and the head of the next
    std::ifstream input(path, std::ios::binary);
    const std::vector<u8> file(std::istreambuf_iterator<char>(input), {});
    const u32 rowSize = width * 4 + 1;
    std::vector<u8> rows(rowSize * height);
    uLongf size = rows.size();
    Picture picture = {width, height, {}};
    if (file.size() > kPixelsStart &&
        uncompress(rows.data(), &size, &file[kPixelsStart], file.size() - kPixelsStart) == Z_OK && size == rows.size())
    {
        for (auto row = rows.begin(); row != rows.end(); row += rowSize)
        {
            picture.mBytes.insert(picture.mBytes.end(), row + 1, row + rowSize);
        }
    }
    return picture;
}

/// Drivers round, filter and fill edges slightly differently: small differences are accepted, and large ones in a few
/// pixels.
inline void ExpectStoredPicture(const Picture &picture, const std::string &name)
{
    constexpr i32 kSmallDifference = 6; // of 255
    constexpr u32 kPixelsForOneThatDiffers = 200;
    ShowPicture(picture, name.c_str());
    const std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const Picture stored =
        ReadPictureFile(folder / "stored_pictures" / (name + ".png"), picture.mWidth, picture.mHeight);
    ASSERT_EQ(stored.mBytes.size(), picture.mBytes.size()) << name << " isn't stored in this size";
    u32 differing = 0;
    for (size_t pixel = 0; pixel < stored.mBytes.size(); pixel += 4)
    {
        const auto differs = [&](size_t byte)
        { return std::abs(stored.mBytes[byte] - picture.mBytes[byte]) > kSmallDifference; };
        differing += differs(pixel) || differs(pixel + 1) || differs(pixel + 2);
    }
    EXPECT_LE(differing, picture.mWidth * picture.mHeight / kPixelsForOneThatDiffers) << "pixels of " << name;
}
}
