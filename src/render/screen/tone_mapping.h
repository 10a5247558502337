#pragma once

// Tone mapping: turns the light of the scene into the picture that the player sees. Exposure adapts to the measured
// brightness over some seconds, like an eye. All of it stays on the graphics card. ViewTuningBlock of the current view
// controls it (render/core/view.h).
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

// Start-up after the renderer's, shut-down before it.
void CreateToneMapResources();
void ReleaseToneMapResources();

/// Render pass.
void ToneMapPass();

/// Sets the bloom to add, divided by kBloomScale. It is used until the next call; null: none.
void SetBloomPicture(TextureView *picture);
inline constexpr f32 kBloomScale = 32;

/// Returns the luminance to which the exposure has adapted: one R32Float texel.
TextureView *GetAdaptedLuminance();

/// The metered part of the picture: place = fraction * mScale + mOffset, from its upper left corner.
struct MeteringWindow
{
    Vector2 mScale;
    Vector2 mOffset;
};
MeteringWindow GetMeteringWindow(const ViewTuningBlock &tuning, f32 displayAspect);

/// Call it when the data of start-up has been read: fills gViewTuning (render/core/view_drivers.h).
void LoadViewTuning();

// For the data builder: the blueprint that LoadViewTuning reads, and its attributes for a tuning.
inline constexpr NameHash kViewTuningCategory = 0xe3810363;
inline constexpr NameHash kViewTuningBlueprint = 0x8a2c618b;
void DescribeViewTuning(const ViewTuningBlock &tuning, DynamicArray<BlueprintAttributeData> &outAttributes);
}
