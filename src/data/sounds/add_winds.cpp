// Ambient sounds for places where nothing else is heard. Their lengths differ, so that no two repeat together.

#include "audio/engine/streamed_sources.h"
#include "core/threads/parallel_for.h"
#include "data/data_set.h"
#include "data/sounds/game_sounds.h"
#include "data/sounds/nature.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <iterator>

namespace Kovra
{
namespace
{
struct WindRow
{
    const char *mName;
    Wind mWind;
};
// The cellar's row gives four values and leaves the rest of Wind at its defaults.
constexpr WindRow kWinds[] = {{kBreezeSound, {23, -40, 170, 520, -16, -22, 480}},
                              {kRavineWindSound, {17, -35, 190, 640, -19, -12, 370}},
                              {kTowerWindSound, {19, -31.5f, 260, 1000, -14, -15, 690}},
                              {kDraughtSound, {13, -44, 90, 210, -99, -14, 310}},
                              {kCellarAirSound, {7, -49, 80, 120}},
                              {kForestWindSound, {29, -36.5f, 150, 430, -7}}, // more needles than wind
                              {kPassWindSound, {21, -34, 220, 820, -12, -17, 540}}};
}

void AddWinds(DataSet &data)
{
    // Keeps one sample in two. The format below divides the rate by the same number, or the wind
    // would play at the wrong speed.
    constexpr u32 kStep = 2;
    // Both arrays live outside the lambda, so the samples still exist when the chunk is written.
    std::vector<i16> samples[std::size(kWinds)];
    StreamedWave waves[std::size(kWinds)];
    const auto makeWave = [&](u32 i)
    {
        // Left and right share the seed i + 1 and differ in the last argument.
        const Signal sides[] = {MakeWind(kWinds[i].mWind, i + 1, 0), MakeWind(kWinds[i].mWind, i + 1, 1)};
        samples[i] = ToPcm(sides, kStep);
        waves[i] = {kWinds[i].mName, MakePcmFormat(2, kSignalRate / kStep), samples[i], true};
    };
    // Each call writes only its own elements of samples and waves, so no lock is needed, and the
    // order in the file stays that of kWinds.
    ParallelFor(std::size(kWinds), 1, makeWave);
    WriteStreamedSourcesChunk(data.File(Names::kStreamedSoundsFile), waves);
}
}
