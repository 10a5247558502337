#include "audio/space/reverb_blend.h"

#include "audio/engine/audio_engine.h"
#include "core/maths/scalar.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/load_set_store.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
struct Reverb
{
    ReverbPreset mPreset;
    f32 mVolume = 0;

    bool operator==(const Reverb &) const = default;
};

struct ReverbBlend
{
    Reverb mFrom, mTo, mHeard;
    f32 mProgress = 1; // 1: no change runs
};
}

static constexpr f32 kBlendSeconds = 2;
static constexpr u32 kStoredPresetSize = 44;

static LoadSetStore<ReverbPreset> sPresets(64);
static ReverbBlend sBlend;

void SetReverb(NameHash name, f32 volume)
{
    const ReverbPreset *preset = name ? sPresets.FindStoreEntry(name) : nullptr;
    const Reverb target = preset ? Reverb{*preset, volume} : Reverb{};
    if (target == sBlend.mTo)
    {
        return;
    }
    const bool turnsBack = sBlend.mProgress < 1 && target == sBlend.mFrom;
    sBlend.mFrom = turnsBack ? sBlend.mTo : sBlend.mHeard;
    sBlend.mTo = target;
    sBlend.mProgress = turnsBack ? 1 - sBlend.mProgress : 0;
}

void GetCurrentReverb(ReverbPreset &outPreset, f32 &outVolume)
{
    outPreset = sBlend.mHeard.mPreset;
    outVolume = sBlend.mHeard.mVolume;
}

void AdvanceReverbBlend()
{
    auto &[from, to, heard, progress] = sBlend;
    if (progress >= 1 && heard == to)
    {
        return;
    }
    progress = std::min(progress + gFrameTimer.mFrameTime / kBlendSeconds, 1.0f);
    heard = progress < 1 ? Reverb{BlendReverbPresets(from.mPreset, to.mPreset, progress),
                                  BlendValue(from.mVolume, to.mVolume, progress)}
                         : to;
    SetEngineReverb(heard.mPreset, heard.mVolume);
}

void EndReverb()
{
    sBlend = {};
    SetEngineReverb(sBlend.mHeard.mPreset, sBlend.mHeard.mVolume);
}

void ReleaseReverb()
{
    sPresets.ClearStore();
    sBlend = {};
}

/// Blends two sizes exponentially. Neither may be negative.
static f64 BlendSizes(f64 from, f64 to, f64 t)
{
    return t <= 0 ? from : t >= 1 ? to : std::floor((from + 1) * std::pow((to + 1) / (from + 1), t)) - 1;
}

i32 BlendLevels(i32 from, i32 to, f32 t)
{
    const f64 a = from, b = to;
    if (a * b >= 0)
    {
        return i32(a + b < 0 ? -BlendSizes(-a, -b, t) : BlendSizes(a, b, t));
    }
    // From 0, which it passes where a straight line would, to the end on that side.
    const f64 straight = a + (b - a) * t;
    const f64 end = straight > 0 ? std::max(a, b) : std::min(a, b);
    return i32(std::copysign(BlendSizes(0, std::fabs(end), straight / end), end));
}

ReverbPreset BlendReverbPresets(const ReverbPreset &from, const ReverbPreset &to, f32 t)
{
    const auto blend = [&](f32 ReverbPreset::*field) { return BlendValue(from.*field, to.*field, t); };
    return {.mRoom = BlendLevels(from.mRoom, to.mRoom, t),
            .mRoomHF = BlendLevels(from.mRoomHF, to.mRoomHF, t),
            .mRoomRolloffFactor = blend(&ReverbPreset::mRoomRolloffFactor),
            .mDecayTime = blend(&ReverbPreset::mDecayTime),
            .mDecayHFRatio = blend(&ReverbPreset::mDecayHFRatio),
            .mReflections = BlendLevels(from.mReflections, to.mReflections, t),
            .mReflectionsDelay = blend(&ReverbPreset::mReflectionsDelay),
            .mReverb = i32(std::lerp(f64(from.mReverb), f64(to.mReverb), f64(ClampToUnit(t)))),
            .mReverbDelay = blend(&ReverbPreset::mReverbDelay),
            .mDiffusion = blend(&ReverbPreset::mDiffusion),
            .mDensity = blend(&ReverbPreset::mDensity),
            .mHFReference = blend(&ReverbPreset::mHFReference)};
}

static void TransferFields(RecordFields &fields, const ReverbPreset &preset)
{
    fields(preset.mRoom, preset.mRoomHF, preset.mRoomRolloffFactor, preset.mDecayTime, preset.mDecayHFRatio);
    fields(preset.mReflections, preset.mReflectionsDelay, preset.mReverb, preset.mDiffusion, preset.mDensity);
    fields(preset.mHFReference);
}

bool ReadReverbPresetChunk(const ChunkHeader &header, Stream &stream)
{
    if (header.mVersion > 0)
    {
        return false;
    }
    for (u32 left = ReadStreamCount(stream, kStoredPresetSize); left > 0; --left)
    {
        char name[256];
        ReadStreamString(stream, name, sizeof(name));
        ReverbPreset preset;
        ReadRecord(stream, preset);
        if (!stream.HasFailed())
        {
            sPresets.InsertStoreEntry(HashName(name), new ReverbPreset(preset));
        }
    }
    return !stream.HasFailed();
}

void WriteReverbPresetChunk(Stream &stream, Span<const NamedReverbPreset> presets)
{
    BeginChunk(stream, ChunkCode("RVBP"), 0, 0);
    WriteStreamU32(stream, presets.mCount);
    for (const auto &[name, preset] : presets)
    {
        WriteStreamString(stream, name);
        WriteRecord(stream, preset);
    }
    EndChunk(stream);
}
}
