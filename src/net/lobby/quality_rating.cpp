#include "net/lobby/quality_rating.h"

#include "net/lobby/lobby.h"
#include "saves/profile/profile_files.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static GameCompletionRecord &GetCounts()
{
    return gGameCounts[GetLobby().UsesRankedMatch() ? 0 : 1];
}

/// Combines three ratings from 0 to 1: counts their mean once and the worst of them twice.
i8 GetQualityLevel()
{
    constexpr f32 kAlwaysLeaves = 0.2f;                   // share of finished games that rates 0
    constexpr f32 kThroughput = 0.4375f, kConnection = 0; // the same for everybody on a local network
    constexpr f32 kMeanWeight = 1, kWorstWeight = 2, kBest = 10;
    const f32 completion =
        std::clamp((GetCounts().GetCompletionRatio() - kAlwaysLeaves) / (1 - kAlwaysLeaves), 0.0f, 1.0f);
    const f32 mean = (completion + kThroughput + kConnection) / 3;
    const f32 worst = std::min({completion, kThroughput, kConnection});
    return i8(std::ceil((mean * kMeanWeight + worst * kWorstWeight) / (kMeanWeight + kWorstWeight) * kBest));
}

void CountBegunGame(bool isHosting)
{
    GetCounts().mHosted += isHosting;
    ++GetCounts().mBegun;
    ChangeProfile(ProfileFile::GameCounts);
}

void CountFinishedGame()
{
    ++GetCounts().mFinished;
    ChangeProfile(ProfileFile::GameCounts);
}
}
