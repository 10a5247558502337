#include "effects/data/trail_template.h"

#include "effects/data/template_chunk.h"

namespace Kovra
{
static constexpr u32 kVersion = 8;

static void TransferTrail(RecordFields &fields, const TrailTemplate &trail, const char *texture)
{
    fields(trail.mDriftCurve, trail.mAxis, trail.mTurbulenceCurve, trail.mValues[0], trail.mValues[1]);
    fields(trail.mValues[2], trail.mTrack, trail.mValues[3]);
    TransferTextureRef(fields, trail.mTexture, texture);
    fields(trail.mValues[4], trail.mColourTrack, trail.mAlphaCurve, trail.mWidthCurve, trail.mPatternCurve);
    for (u32 i = 0; i < TrailTemplate::FlagBits; ++i)
    {
        fields(trail.mSettings[i]);
    }
    const u32 flags = fields.Value(trail.GetFlags());
    if (fields.IsReading())
    {
        fields.Edit(trail).SetFlags(flags);
    }
}

bool ReadTrailTemplate(TrailTemplate &trail, Stream &stream, u32 version)
{
    if (version != kVersion)
    {
        return false;
    }
    RecordFields fields(stream, true);
    TransferTrail(fields, trail, nullptr);
    return !stream.HasFailed();
}

void WriteTrailTemplate(Stream &file, const char *name, const TrailTemplate &trail, const char *texture)
{
    BeginTemplateChunk(file, "FXTT", kVersion, name);
    RecordFields fields(file, false);
    TransferTrail(fields, trail, texture);
    EndChunk(file);
}
}
