#pragma once

// Shared by full-screen effects. Each reads the picture that the previous one has drawn and draws a new one, so the
// picture alternates between the output target and a copy of the same size:
//
//     BeginScreenEffectStep();                  binds where to draw, and the picture at t0
//     gContext->SetShader(ShaderStage::Pixel, ...);
//     DrawScreenEffectTriangle();
//     ... further steps
//     CopySceneToOutput();                      after the last one
//
// Within a frame, or holding the render lock.

#include "render/core/targets.h"

namespace Kovra
{
/// Start-up after the renderer's, shut-down before it. Take the render lock.
void CreateScreenEffectResources();
void ReleaseScreenEffectResources();

void BeginScreenEffectStep();

/// Draws three vertices over the region, or over everything. Sets vertex shader and all states but the blend mode.
void DrawScreenEffectTriangle(bool wholeScreen = false);

/// Sets the same states without drawing, for your own vertex shaders.
void SetScreenEffectStates(bool wholeScreen = false);

/// Copies the picture back to the output target, if it isn't there.
void CopySceneToOutput();

/// Copies the current picture. The view can be read while drawing continues into the target, which stays bound. Returns
/// null if there is none.
TextureView *ResolveSceneCopy();

/// Returns the picture itself, for reading while something else is the target.
TextureView *GetPictureView();

/// Copies the picture in the output target into another one of its size, without converting its colours to linear ones.
void DrawPictureBytes(TextureView *target);

/// Returns the copy itself, for effects with their own steps.
const TextureViews &GetSceneCopyTarget();

/// Limits effects to a part of the picture: fractions from its upper left corner. (0, 0, 1, 1) is all of it.
void SetScreenEffectRegion(f32 x, f32 y, f32 width, f32 height);
}
