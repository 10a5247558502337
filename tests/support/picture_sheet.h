#pragma once

// Combines many small pictures into one, to be viewed and stored together.
//
//     PictureSheet sheet(3); // columns
//     sheet.Add(Capture());
//     ExpectStoredPicture(sheet.GetPicture(), "effects");

#include "tests/platform/picture.h"

namespace Kovra
{
class PictureSheet
{
public:
    explicit PictureSheet(u32 columns) : mColumns(columns) {}

    /// Adds a picture at half size. All must have the same size.
    void Add(const Picture &picture)
    {
        const auto mean = [&](u32 x, u32 y, u32 channel)
        {
            const u32 rowSize = picture.mWidth * 4;
            const u8 *first = &picture.mBytes[2 * y * rowSize + 8 * x + channel];
            return static_cast<u8>((first[0] + first[4] + first[rowSize] + first[rowSize + 4] + 2) / 4);
        };
        AddCell(picture.mWidth / 2, picture.mHeight / 2, mean);
    }

    /// Adds a quarter of the picture's width and height at double size, to show edges.
    void AddDetail(const Picture &picture, u32 left, u32 top)
    {
        const auto read = [&](u32 x, u32 y, u32 channel)
        { return picture.mBytes[((top + y / 2) * picture.mWidth + left + x / 2) * 4 + channel]; };
        AddCell(picture.mWidth / 2, picture.mHeight / 2, read);
    }

    const Picture &GetPicture() const { return mPicture; }

private:
    template <class Read>
    void AddCell(u32 width, u32 height, Read &&read)
    {
        const u32 column = mCount % mColumns;
        const u32 top = mCount++ / mColumns * height;
        mPicture.mWidth = width * mColumns;
        mPicture.mHeight = top + height;
        mPicture.mBytes.resize(mPicture.mWidth * mPicture.mHeight * 4);
        for (u32 i = 0; i < width * height * 4; ++i)
        {
            const u32 x = i / 4 % width, y = i / 4 / width;
            mPicture.mBytes[((top + y) * mPicture.mWidth + column * width + x) * 4 + i % 4] = read(x, y, i % 4);
        }
    }

    u32 mColumns;
    u32 mCount = 0;
    Picture mPicture;
};
}
