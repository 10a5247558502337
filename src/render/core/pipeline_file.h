#pragma once

// What draws need is compiled while levels load, so that no frame of the game waits for the driver. A file in the
// user's folder tells what earlier runs have needed. Main thread.

namespace Kovra
{
// With the device.
void LoadPipelineFile();
void SavePipelineFile();

/// In each frame of a loading page: a few milliseconds' worth.
void PrepareSomePipelines();

/// Before a level is first seen: all that its materials need, and the rest of the file.
void PrepareLevelPipelines();
}
