#pragma once

#include "core/streams/memory_stream.h"
#include "platform/graphics/graphics.h"
#include "resources/textures/png_file.h"

#include <cstdio>
#include <cstdlib>
#include <vector>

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

/// Writes a PNG file. The folder must exist.
inline void WritePicture(const Picture &picture, const char *folder, const char *name)
{
    MemoryStream file;
    if (!WritePngFile(file, picture.mBytes.data(), picture.mWidth, picture.mHeight))
    {
        return;
    }
    char path[512];
    std::snprintf(path, sizeof(path), "%s/%s.png", folder, name);
    if (std::FILE *output = std::fopen(path, "wb"))
    {
        std::fwrite(file.GetData().mData, 1, file.GetData().mCount, output);
        std::fclose(output);
    }
}

/// Writes the picture into the folder named by PICTURES, for people to look at. Does nothing if that isn't set.
inline void ShowPicture(const Picture &picture, const char *name)
{
    if (const char *folder = std::getenv("PICTURES"))
    {
        WritePicture(picture, folder, name);
    }
}
}
