#include "gui/elements/text_style.h"

#include "core/streams/maths_io.h"
#include "gui/core/object_records.h"

namespace Kovra
{
void TransferFields(RecordFields &fields, const TextStyle &style)
{
    const u32 version = fields.Version(2);
    fields(style.mEdgeThreshold, style.mFill, style.mEdgeSoftness);
    fields(style.mGlow, style.mGlowSoftness, style.mGlowColour, style.mGlowStrength);
    fields(style.mOutline, style.mOutlineWidth, style.mOutlineColour);
    fields.If(version >= 1, style.mShadow, style.mShadowOffset, style.mShadowSoftness, style.mShadowColour);
    fields.If(version >= 2, style.mGlowApart);
}
}
