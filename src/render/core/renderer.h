#pragma once

// The renderer: the device, the frame, and what all drawing shares.
//
//     InitRenderer();                start-up, when the main window is there (or none)
//     RegisterRenderPasses();        start-up, render/core/passes.h
//     ... each frame: RenderGameFrame();
//     ReleaseRendererResources();    shut-down, before the window is destroyed
//
// To draw something, build a pass and add it to the table in passes.cpp. Passes use:
//
//   render_lock.h       gContext and who may use it
//   targets.h           the render targets of a frame, and their sizes
//   states.h            blend modes, samplers, full-screen triangle
//   view.h              the camera; frame_constants.h uploads it for the shaders
//   options.h           the player's options; display_settings.h keeps them between runs
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Shows a message and ends the program with exit code 1 if there is no suitable driver.
void InitRenderer();
void ReleaseRendererResources();

/// Shows that message and ends the program if something essential is missing. Codes: 0 device, 1 placeholder texture, 2
/// picture.
[[noreturn]] void ReportRenderInitFailure(i32 code);

/// Shows a message and ends the program with exit code 1 if the device is lost, since it can't be recovered.
void EndIfDeviceIsLost();

/// For tests, before InitRenderer: has the driver check all calls. The option "-validate" does the same.
void ValidateRenderer(bool validate);

/// Runs BeginFramePass, all passes and EndFramePass.
void RenderGameFrame();

// For frames without the passes, such as loading screens. Everything drawn between the two goes to the output target.
// The first takes the render lock, the second releases it.
void BeginFramePass();
void EndFramePass();
/// Call it within a frame, before its GUI. With supersampling, everything after it is laid out and drawn at the
/// window's size, which the pointer uses too. DrawGUIOverlay calls it.
void ResolveSupersampling();
}
