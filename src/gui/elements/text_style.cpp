#include "gui/elements/text_style.h"

#include "core/streams/maths_io.h"
#include "gui/core/object_records.h"

namespace Kovra
{
void ReadTextStyle(Stream &stream, TextStyle &style)
{
    const u32 version = ReadRecordVersion(stream, 2);
    style.mEdgeThreshold = ReadStreamF32(stream);
    style.mFill = ReadStreamBool(stream);
    style.mEdgeSoftness = ReadStreamF32(stream);
    style.mGlow = ReadStreamBool(stream);
    style.mGlowSoftness = ReadVector2(stream);
    style.mGlowColour = ReadVector4(stream);
    style.mGlowStrength = ReadStreamF32(stream);
    style.mOutline = ReadStreamBool(stream);
    style.mOutlineWidth = ReadStreamF32(stream);
    style.mOutlineColour = ReadVector4(stream);
    if (version >= 1)
    {
        style.mShadow = ReadStreamBool(stream);
        style.mShadowOffset = ReadVector2(stream);
        style.mShadowSoftness = ReadVector2(stream);
        style.mShadowColour = ReadVector4(stream);
    }
    if (version >= 2)
    {
        style.mGlowApart = ReadStreamBool(stream);
    }
}

void WriteTextStyle(Stream &stream, const TextStyle &style)
{
    WriteStreamU32(stream, 2);
    WriteStreamF32(stream, style.mEdgeThreshold);
    WriteStreamBool(stream, style.mFill);
    WriteStreamF32(stream, style.mEdgeSoftness);
    WriteStreamBool(stream, style.mGlow);
    WriteVector2(stream, style.mGlowSoftness);
    WriteVector4(stream, style.mGlowColour);
    WriteStreamF32(stream, style.mGlowStrength);
    WriteStreamBool(stream, style.mOutline);
    WriteStreamF32(stream, style.mOutlineWidth);
    WriteVector4(stream, style.mOutlineColour);
    WriteStreamBool(stream, style.mShadow);
    WriteVector2(stream, style.mShadowOffset);
    WriteVector2(stream, style.mShadowSoftness);
    WriteVector4(stream, style.mShadowColour);
    WriteStreamBool(stream, style.mGlowApart);
}
}
