#pragma once

// A picture computed by the program, such as the occlusion buffer, drawn over the scene for the developer.
//
// Main thread, within a frame.

#include "core/maths/geometry.h"
#include "platform/graphics/graphics.h"

namespace Kovra
{
/// How values become brightness: (value - offset) * scale, from 0 to 255.
struct ImageMapping
{
    f32 mScale = 1;
    f32 mOffset = 0;
    bool mIsReciprocal = false;  // uses 1 / value; zeros get mZeroColour
    bool mIsInverted = false;    // large is dark
    u32 mZeroColour = 0;         // red in the lowest byte, then green and blue
    u32 mChannelMask = 0xFFFFFF; // likewise
};

class ScreenImageQuad
{
public:
    /// Uploads a picture, row by row, with `channels` values for each pixel: one is grey, three are red, green and
    /// blue. T is u8 or f32. Does nothing if the device can't create the texture.
    template <class T>
    void Upload(const T *values, u32 width, u32 height, u32 channels, const ImageMapping &mapping);

    void Draw();

    Rect mRect;              // fractions of the screen
    u8 mAlpha = 255;         // also of what is uploaded next
    bool mIsFiltered = true; // else enlarged pixels keep their edges

private:
    Ref<TextureView> mView;
};
}
