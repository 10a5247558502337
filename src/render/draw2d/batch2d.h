#pragma once

// Pictures and text over the finished scene. Everything 2D is queued here as quads, in pixels of the picture, and drawn
// in that order. Quads with the same texture and blend mode share one draw call.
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

/// The current render size in pixels. Without a renderer it is the window's.
struct PictureSize
{
    f32 mWidth;
    f32 mHeight;
};
PictureSize GetPictureSize();

void Queue2DQuad(const OverlayQuad &quad);
void Flush2DBatch();

/// Switches point sampling, which keeps the edges of enlarged texels. Off at first. Returns the previous setting.
bool SetPointSampling2D(bool isOn);

/// Draws a quad with a texture that has no index. linearTarget: takes colours as the screen shows them, like all other
/// quads.
void Draw2DQuadImmediate(const OverlayQuad &quad, TextureView *view, bool linearTarget = true);

// For callers with many quads, such as text.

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

/// Style of text whose texture holds in red how far a texel is from the edge of a letter, from 0 (outside) to 1. Same
/// layout as in the shader.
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

/// Add2DQuads returns memory for up to this many quads, two triangles each. Write it in order and immediately. Never
/// null: quads that can't be drawn are discarded.
inline constexpr u32 kMaxQuadsAtOnce = 1024;
Vertex2D *Add2DQuads(const DrawState2D &state, u32 count);

/// Writes the corners 0, 1, 2, then 2, 3, 0. size: GetPictureSize().
void BuildQuadVertices(Vertex2D *outVertices, const OverlayQuad &quad, const PictureSize &size);

/// For tests: sees every draw call. Works without a device.
using Draw2DObserver = void (*)(const DrawState2D &state, const Vertex2D *vertices, u32 count);
void SetDraw2DObserver(Draw2DObserver observer);

// Resources that live as long as the device.
void Create2DResources();
void Release2DResources();
}
