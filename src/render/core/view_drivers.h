#pragma once

// What cameras, cutscenes and the GUI set the current view with.
//
// Main thread.

#include "render/core/view.h"

namespace Kovra
{
/// The tuning that the game starts with, from its data. Levels may change that of the view.
extern ViewTuningBlock gViewTuning;

/// A pass: brings exposure and metering of gViewTuning to the current view.
void ApplyExposureTuning();

/// The front end: exposure and bloom.
void ApplyFrontEndTuning();
}
