#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
class RecordFields;

/// Outline, glow and shadow of texts in distance field fonts. Softness: distances between which the colour fades; 0.5
/// is the letter's edge.
struct TextStyle
{
    f32 mEdgeThreshold = 0.5f;
    bool mFill = true;
    f32 mEdgeSoftness = 0.05f;

    bool mGlow = false;
    bool mGlowApart = false; // drawn below the text in a pass of its own
    Vector2 mGlowSoftness{0.3f, 0.5f};
    Vector4 mGlowColour{0, 0, 0, 1};
    f32 mGlowStrength = 1;

    bool mOutline = false;
    f32 mOutlineWidth = 0.015f;
    Vector4 mOutlineColour{0, 0, 0, 1};

    bool mShadow = false;
    Vector2 mShadowOffset;
    Vector2 mShadowSoftness{0.3f, 0.6f};
    Vector4 mShadowColour{0, 0, 0, 1};
};

void TransferFields(RecordFields &fields, const TextStyle &style);
}
