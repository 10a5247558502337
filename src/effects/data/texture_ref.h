#pragma once

#include "core/containers/dynamic_array.h"
#include "render/core/states.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
class RecordFields;

/// A part of a picture, and when it is shown.
struct TextureFrame
{
    f32 mLeft = 0, mTop = 0, mRight = 1, mBottom = 1; // fractions of the picture
    f32 mStart = 0;                                   // 0 to 1 of the age
};

/// The pictures of a particle or a trail, side by side in one texture.
struct TextureRef
{
    BlendMode mBlendMode = BlendMode::Alpha;
    i32 mTexture = -2;                  // below 0 nothing is drawn
    DynamicArray<TextureFrame> mFrames; // none: the whole texture
    f32 mFrameRate = 1;                 // a second
    bool mLoops = false;
    bool mIsTimed = false; // by the frame rate; else by when each frame starts
    bool mCrossfades = false;
    bool mStartsAnywhere = false;
};

/// Two frames that are seen together.
struct FrameChoice
{
    TextureFrame mCurrent, mNext;
    f32 mWeight = 0; // of the current one; 0 without crossfade
};

/// age: 0 to 1. lifetime: seconds. start: number of the first frame.
FrameChoice ChooseTextureFrames(const TextureRef &texture, f32 age, f32 lifetime, u32 start);

/// Writes the texture's name. Looks it up while reading, so it must have been loaded or named before; otherwise nothing
/// is drawn.
void TransferTextureRef(RecordFields &fields, const TextureRef &texture, const char *name);
}
