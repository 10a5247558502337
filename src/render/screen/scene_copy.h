#pragma once

// What full-screen effects share. Each reads the picture that the one before has drawn and draws a new one, so the
// picture moves to and fro between the output target and a copy of the same size:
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
/// Start-up and shut-down, between the renderer's. Take the render lock.
void CreateScreenEffectResources();
void ReleaseScreenEffectResources();

void BeginScreenEffectStep();

/// Three vertices over the region, or over everything. Sets vertex shader and states but the blend mode.
void DrawScreenEffectTriangle(bool wholeScreen = false);

/// The same without the draw, for vertex shaders of your own.
void SetScreenEffectStates(bool wholeScreen = false);

/// Brings the picture back to the output target, if it isn't there.
void CopySceneToOutput();

/// Copies the picture as it is now. The view may be read while the drawing goes on into the bound target, which stays
/// bound. Null when there is none.
TextureView *ResolveSceneCopy();

/// The picture itself, for reading while something else is the target.
TextureView *GetPictureView();

/// Copies the picture in the output target into another one of its size, without turning its colours into light.
void DrawPictureBytes(TextureView *target);

/// The copy itself, for effects with steps of their own.
const TextureViews &GetSceneCopyTarget();

/// Limits effects to a part of the picture: fractions from its upper left corner. (0, 0, 1, 1) is all of it.
void SetScreenEffectRegion(f32 x, f32 y, f32 width, f32 height);
}
