#include "effects/data/effect_template.h"

#include "effects/data/particle_template.h"
#include "effects/data/template_chunk.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kOldVersion = 19;
static constexpr u32 kNewestVersion = 20;
static constexpr u32 kRuntimeFlag = 0x20; // of the program that made the data

static void TransferFields(RecordFields &fields, const EffectElement &element)
{
    fields(element.mTemplate, element.mOffset, element.mOrientation, element.mStartTime, element.mShape);
    fields(element.mUnused);
    fields.Set(element.mParent, fields.Value(i8(element.mParent)));
    fields(element.mIsTrail);
}

static void TransferEffect(RecordFields &fields, const EffectTemplate &effect, u32 version)
{
    fields(effect.mLightColourTrack, effect.mLightIntensityCurve, effect.mLightElement, effect.mLightRadius);
    fields(effect.mLightFalloffStart, effect.mLightFadeStart, effect.mLightFadeLength, effect.mElements);
    fields(effect.mPassDuration, effect.mFlags);
    fields.Set(effect.mFlags, effect.mFlags & ~kRuntimeFlag);
    fields.Unused(fields.Count(0, 8) * 8);
    fields(effect.mSound);
    version == kNewestVersion ? fields(effect.mProbeScale)
                              : fields.Set(effect.mProbeScale, std::max(TakeCarriedProbeScale(), 0.0f));
}

bool ReadEffectTemplate(EffectTemplate &effect, Stream &stream, u32 version)
{
    if (version != kOldVersion && version != kNewestVersion)
    {
        return false;
    }
    RecordFields fields(stream, true);
    TransferEffect(fields, effect, version);
    return !stream.HasFailed();
}

void WriteEffectTemplate(Stream &file, const char *name, const EffectTemplate &effect)
{
    BeginTemplateChunk(file, "FXET", kNewestVersion, name);
    RecordFields fields(file, false);
    TransferEffect(fields, effect, kNewestVersion);
    EndChunk(file);
}
}
