#pragma once

// Pictures and text over the finished scene. Everything 2D comes here as quads in pixels of the picture and is drawn in
// the order in which it came; quads with the same texture and blend mode share one draw call.
//
//     OverlayQuad quad;                 // gui/draw2d/overlay_quad.h fills and submits them
//     Queue2DQuad(quad);
//     ...
//     Flush2DBatch();                   // before you draw or bind anything yourself; the frame's end does it, too
//
// The 2D layer takes colours as the screen shows them: while quads are drawn, the output target is bound in a way that
// doesn't convert them. Flush2DBatch puts it back.
//
// Main thread, within a frame. Without a device all of this does nothing.

#include "render/core/states.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
/// Corners: top left, top right, bottom right, bottom left. Seen from the front they run clockwise, or the quad isn't
/// drawn.
struct OverlayQuad
{
    f32 mX[4] = {}; // pixels
    f32 mY[4] = {};
    f32 mU[4] = {};
    f32 mV[4] = {};
    u32 mColours[4] = {~0u, ~0u, ~0u, ~0u}; // ARGB
    i32 mTexture = kNoTexture;              // none: the colours alone
    BlendMode mBlendMode = BlendMode::Alpha;
    bool mHasCornerColours = false; // else the first one counts for all
};

/// The size of what is drawn in now, in pixels. That of the window's picture while there is no renderer.
struct PictureSize
{
    f32 mWidth;
    f32 mHeight;
};
PictureSize GetPictureSize();

void Queue2DQuad(const OverlayQuad &quad);
void Flush2DBatch();

/// Enlarged texels keep their edges. Off at first; returns what it was.
bool SetPointSampling2D(bool isOn);

/// A quad with a texture that has no index. linearTarget: takes colours as the screen shows them, like all other quads.
void Draw2DQuadImmediate(const OverlayQuad &quad, TextureView *view, bool linearTarget = true);

// For those who make many quads: text.

struct Vertex2D
{
    f32 mX; // -1 to 1, up
    f32 mY;
    f32 mU;
    f32 mV;
    u32 mColour; // ARGB
};
static_assert(sizeof(Vertex2D) == 20);

struct DrawState2D
{
    i32 mTexture = kNoTexture;
    BlendMode mBlendMode = BlendMode::Alpha;
    bool mIsDistanceField = false; // drawn in the style below

    bool operator==(const DrawState2D &) const = default;
};

/// The texture holds in red how far a texel is from the edge of a letter, from 0 (outside) to 1. As the shader has it.
struct DistanceFieldStyle
{
    f32 mOutlineColour[4] = {0, 0, 0, 1}; // red, green, blue, alpha
    f32 mGlowColour[4] = {0, 0, 0, 1};
    f32 mTextureSize[2] = {1, 1}; // softness counts in these units
    f32 mGlowMin = 0.3f;          // where the glow begins and where it is full
    f32 mGlowMax = 0.5f;
    f32 mOutlineHalfThickness = 0.015f;
    f32 mAntiAliasDistance = 0.05f; // for each unit that a pixel covers
    f32 mInnerAlpha = 1;            // of the letter, beside a glow
    f32 mTolerance = 0.5f;          // the edge
    u32 mHasOutline = 0;
    u32 mHasAntiAlias = 1;
    u32 mHasGlow = 0;
    u32 mUnused = 0;
};
static_assert(sizeof(DistanceFieldStyle) == 80);

void SetDistanceFieldStyle(const DistanceFieldStyle &style);

inline constexpr u32 kQuadVertices = 6;

/// Memory for up to this many quads, two triangles each, to be written in order and at once. Never null: what can't be
/// drawn goes nowhere.
inline constexpr u32 kMaxQuadsAtOnce = 1024;
Vertex2D *Add2DQuads(const DrawState2D &state, u32 count);

/// Corners 0, 1, 2, then 2, 3, 0. size: GetPictureSize().
void BuildQuadVertices(Vertex2D *outVertices, const OverlayQuad &quad, const PictureSize &size);

/// For tests: sees every draw call. Works without a device.
using Draw2DObserver = void (*)(const DrawState2D &state, const Vertex2D *vertices, u32 count);
void SetDraw2DObserver(Draw2DObserver observer);

// What lives as long as the device.
void Create2DResources();
void Release2DResources();
}
