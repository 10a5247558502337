#pragma once

#include "platform/graphics/graphics.h"

#include <cstdio>
#include <cstdlib>
#include <vector>
#include <zlib.h>

namespace Kovra
{
/// A picture in memory, 4 bytes a pixel.
struct Picture
{
    u32 mWidth = 0;
    u32 mHeight = 0;
    std::vector<u8> mBytes;

    /// 0xRRGGBBAA.
    u32 At(u32 x, u32 y) const
    {
        const u8 *pixel = &mBytes[(y * mWidth + x) * 4];
        return static_cast<u32>(pixel[0]) << 24 | static_cast<u32>(pixel[1]) << 16 | static_cast<u32>(pixel[2]) << 8 |
               pixel[3];
    }
};

inline Picture ReadPicture(Texture *texture)
{
    Picture picture = {texture->GetDesc().mWidth, texture->GetDesc().mHeight, {}};
    picture.mBytes.resize(picture.mWidth * picture.mHeight * 4);
    if (!gContext->ReadTexture(texture, picture.mBytes.data(), static_cast<u32>(picture.mBytes.size())))
    {
        picture.mBytes.assign(picture.mBytes.size(), 0xCD);
    }
    return picture;
}

/// As a PNG file. The folder must be there.
inline void WritePicture(const Picture &picture, const char *folder, const char *name)
{
    std::vector<u8> file = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
    const auto number = [](std::vector<u8> &out, u32 value)
    {
        for (i32 shift = 24; shift >= 0; shift -= 8)
        {
            out.push_back(static_cast<u8>(value >> shift));
        }
    };
    const auto chunk = [&](const char *type, const std::vector<u8> &data)
    {
        number(file, static_cast<u32>(data.size()));
        std::vector<u8> body(type, type + 4);
        body.insert(body.end(), data.begin(), data.end());
        file.insert(file.end(), body.begin(), body.end());
        number(file, static_cast<u32>(crc32(0, body.data(), static_cast<u32>(body.size()))));
    };
    std::vector<u8> header;
    number(header, picture.mWidth);
    number(header, picture.mHeight);
    header.insert(header.end(), {8, 6, 0, 0, 0});
    chunk("IHDR", header);
    std::vector<u8> rows;
    for (u32 y = 0; y < picture.mHeight; ++y)
    {
        const u8 *row = &picture.mBytes[y * picture.mWidth * 4];
        rows.push_back(0); // no filter
        rows.insert(rows.end(), row, row + picture.mWidth * 4);
    }
    uLongf size = compressBound(rows.size());
    std::vector<u8> pixels(size);
    compress(pixels.data(), &size, rows.data(), rows.size());
    pixels.resize(size);
    chunk("IDAT", pixels);
    chunk("IEND", {});
    char path[512];
    std::snprintf(path, sizeof(path), "%s/%s.png", folder, name);
    if (std::FILE *output = std::fopen(path, "wb"))
    {
        std::fwrite(file.data(), 1, file.size(), output);
        std::fclose(output);
    }
}

/// Writes it into the folder that PICTURES names, to be looked at. Without it: nothing.
inline void ShowPicture(const Picture &picture, const char *name)
{
    if (const char *folder = std::getenv("PICTURES"))
    {
        WritePicture(picture, folder, name);
    }
}
}
