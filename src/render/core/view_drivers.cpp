#include "render/core/view_drivers.h"

namespace Kovra
{
ViewTuningBlock gViewTuning;

void ApplyExposureTuning()
{
    const ViewTuningBlock &bloom = GetCurrentView().mTuning;
    ViewTuningBlock tuning = gViewTuning;
    tuning.mBloomEnabled = bloom.mBloomEnabled;
    tuning.mBloomParam0 = bloom.mBloomParam0;
    tuning.mBloomIntensity = bloom.mBloomIntensity;
    tuning.mBloomParam2 = bloom.mBloomParam2;
    tuning.mBloomPasses = bloom.mBloomPasses;
    tuning.mBloomParam1 = bloom.mBloomParam1;
    CopyViewTuningIn(tuning);
}

void ApplyFrontEndTuning()
{
    CopyViewTuningIn(gViewTuning);
}
}
