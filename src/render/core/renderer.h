#pragma once

// The renderer: the device, the frame, and what all drawing shares.
//
//     InitRenderer();                start-up, when the main window is there (or none)
//     RegisterRenderPasses();        start-up, render/core/passes.h
//     ... each frame: RenderGameFrame();
//     ReleaseRendererResources();    shut-down, before the window goes
//
// To draw something, build a pass and enter it in passes.cpp. What a pass finds:
//
//   render_lock.h       gContext and who may use it
//   targets.h           the pictures that a frame is drawn into, and their sizes
//   states.h            blend modes, samplers, full-screen triangle
//   view.h              the camera; frame_constants.h brings it to the shaders
//   options.h           the player's options; display_settings.h keeps them between runs
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Without a driver that can draw it shows a message and ends the program with exit code 1.
void InitRenderer();
void ReleaseRendererResources();

/// The same message and end for what others can't do without. Codes: 0 device, 1 placeholder texture, 2 picture.
[[noreturn]] void ReportRenderInitFailure(i32 code);

/// A graphics card that has stopped working does not come back: shows a message and ends the program with exit code 1.
void EndIfDeviceIsLost();

/// For tests, before InitRenderer: has the driver check all calls. The option "-validate" does the same.
void ValidateRenderer(bool validate);

/// BeginFramePass, all passes, EndFramePass.
void RenderGameFrame();

// For frames without the passes, such as loading screens: what is drawn between the two goes to the output target.
// Takes the render lock and gives it back.
void BeginFramePass();
void EndFramePass();
/// Within a frame, before its GUI: with supersampling the rest is drawn and laid out in the window's size, by which the
/// pointer goes. DrawGUIOverlay does it.
void ResolveSupersampling();
}
