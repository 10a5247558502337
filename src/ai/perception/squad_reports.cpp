#include "ai/perception/squad_reports.h"

namespace Kovra
{
SquadReportHooks gSquadReportHooks;

bool AcceptsSquadReport(const PerceptionRecord &record)
{
    constexpr f32 kOldNews = 240; // seconds
    const bool isCertain = record.mState == PerceptionState::Perceived || record.mState == PerceptionState::Remembered;
    switch (record.mOrigin)
    {
    case PerceptionOrigin::Seen:
        return isCertain && record.mKind != SeenKind::kDead;
    case PerceptionOrigin::Heard:
        return isCertain && StimulusKind::IsShot(record.mKind) && record.mAge <= kOldNews;
    case PerceptionOrigin::Touched:
        return record.mKind != StimulusKind::kNone && record.mAge <= kOldNews;
    case PerceptionOrigin::None:
        break;
    }
    return false;
}
}
