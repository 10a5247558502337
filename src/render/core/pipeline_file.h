#pragma once

// Compiles pipelines while levels load, so that no frame of the game waits for the driver. A file in the user's folder
// lists those that earlier runs needed. Main thread.

namespace Kovra
{
// Loaded and saved with the device.
void LoadPipelineFile();
void SavePipelineFile();

/// Compiles for a few milliseconds. Call it in each frame of a loading page.
void PrepareSomePipelines();

/// Compiles everything that the level's materials need, and the rest of the file. Call it before a level is first seen.
void PrepareLevelPipelines();
}
