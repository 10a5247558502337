#pragma once

// From the light of the scene to the picture that the player sees. The brightness of the scene is measured, an eye gets
// used to it over some seconds, and what that eye would see becomes the picture. All of it stays on the graphics card.
// ViewTuningBlock of the current view says how (render/core/view.h).
//
// Main thread.

#include "core/maths/vector.h"

namespace Kovra
{
template <class T>
class DynamicArray;
class Texture;
class TextureView;
struct BlueprintAttributeData;
struct ViewTuningBlock;

// Start-up and shut-down, between the renderer's.
void CreateToneMapResources();
void ReleaseToneMapResources();

/// A pass.
void ToneMapPass();

/// What bright things spread into their surroundings, divided by kBloomScale. It counts until there is another one;
/// null: none.
void SetBloomPicture(TextureView *picture);
inline constexpr f32 kBloomScale = 32;

/// The luminance that the eye is used to: one R32Float texel.
TextureView *GetAdaptedLuminance();

/// The part of the picture whose brightness counts: place = fraction * mScale + mOffset, from its upper left corner.
struct MeteringWindow
{
    Vector2 mScale;
    Vector2 mOffset;
};
MeteringWindow GetMeteringWindow(const ViewTuningBlock &tuning, f32 displayAspect);

/// When the data of start-up has been read: fills gViewTuning (render/core/view_drivers.h).
void LoadViewTuning();

// Where data is made: the blueprint that it reads, and its attributes for a tuning.
inline constexpr NameHash kViewTuningCategory = 0xe3810363;
inline constexpr NameHash kViewTuningBlueprint = 0x8a2c618b;
void DescribeViewTuning(const ViewTuningBlock &tuning, DynamicArray<BlueprintAttributeData> &outAttributes);
}
