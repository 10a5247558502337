#include "net/lobby/automatch_tuning.h"

#include "resources/blueprints/blueprints.h"

namespace Kovra
{
AutomatchTuning gAutomatchTuning;

namespace
{
struct TuningRow
{
    const char *mName;
    f32 AutomatchTuning::*mValue;
    f32 mLeast, mMost;
};
constexpr f32 kShortest = 15, kLongest = 3600; // seconds between searches, which load the whole network
constexpr TuningRow kRows[] = {{"Threshold", &AutomatchTuning::mThreshold, 0, 1},
                               {"ThresholdStep", &AutomatchTuning::mThresholdStep, 0.01f, 1},
                               {"StaleResults", &AutomatchTuning::mStaleResults, 1, kLongest},
                               {"SearchInterval", &AutomatchTuning::mSearchInterval, kShortest, kLongest},
                               {"HostsAlone", &AutomatchTuning::mHostsAlone, kShortest, kLongest},
                               {"HostsOthers", &AutomatchTuning::mHostsOthers, kShortest, kLongest},
                               {"FullTime", &AutomatchTuning::mFullTime, 0, kLongest},
                               {"RampTime", &AutomatchTuning::mRampTime, 1, kLongest},
                               {"Grace", &AutomatchTuning::mGrace, 0, kLongest},
                               {"UnknownWorth", &AutomatchTuning::mUnknownWorth, 0, 1}};
}

void LoadAutomatchTuning()
{
    AutomatchTuning tuning;
    const Blueprint *blueprint = FindBlueprint(kAutomatchCategory, kAutomatchTuningName);
    for (const TuningRow &row : kRows)
    {
        const f32 value = GetBlueprintFloat(blueprint, HashName(row.mName), tuning.*row.mValue);
        const bool isPossible = value >= row.mLeast && value <= row.mMost; // false for NaN, too
        tuning.*row.mValue = isPossible ? value : tuning.*row.mValue;
    }
    const i32 level = GetBlueprintInteger(blueprint, HashName("HostLevel"), tuning.mHostLevel);
    const i32 levelStep = GetBlueprintInteger(blueprint, HashName("HostLevelStep"), tuning.mHostLevelStep);
    tuning.mHostLevel = level >= 0 && level <= 10 ? level : tuning.mHostLevel;
    tuning.mHostLevelStep = levelStep > 0 ? levelStep : tuning.mHostLevelStep;
    const f32 near = GetBlueprintFloat(blueprint, HashName("Near"), tuning.mNear);
    const f32 far = GetBlueprintFloat(blueprint, HashName("Far"), tuning.mFar);
    if (near >= 0 && near < far)
    {
        tuning.mNear = near;
        tuning.mFar = far;
    }
    gAutomatchTuning = tuning;
}
}
