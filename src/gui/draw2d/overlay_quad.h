#pragma once

// Pictures of the GUI: quads with a whole texture, or with a tile, one of many small pictures in a texture.
//
//     OverlayQuad quad{.mTexture = texture};
//     SetOverlayQuadRect(quad, x, y, width, height);
//     SetOverlayQuadUV(quad, 0, 0, 1, 1);
//     SubmitOverlayQuad(quad);
//
//     DrawTileInRect(HashName("arrow"), rect, 0xFFFFFFFF);
//
// Submitted quads are drawn later, together with text and in the order of the calls. Places and sizes are pixels of the
// picture, colours ARGB.
//
// Main thread, within a frame.

#include "core/maths/geometry.h"
#include "render/draw2d/batch2d.h"

namespace Kovra
{
void SetOverlayQuadRect(OverlayQuad &quad, f32 x, f32 y, f32 width, f32 height);
/// Clockwise about its middle, in radians.
void SetOverlayQuadRotated(OverlayQuad &quad, f32 centreX, f32 centreY, f32 width, f32 height, f32 angle);
/// Fractions of the texture: top left corner and size.
void SetOverlayQuadUV(OverlayQuad &quad, f32 u, f32 v, f32 width, f32 height);
void SetOverlayQuadCornerColours(OverlayQuad &quad, u32 topLeft, u32 topRight, u32 bottomLeft, u32 bottomRight);

/// Returns false if all of it lies beyond one side of the picture.
bool IsOverlayQuadOnScreen(const OverlayQuad &quad);

inline void SubmitOverlayQuad(const OverlayQuad &quad)
{
    Queue2DQuad(quad);
}

/// Draws only the part within the rectangle, also of a rotated quad.
void SubmitClippedQuad(const OverlayQuad &quad, const Rect &clip);

/// Call it before anything but text and these functions draws, binds or changes states.
inline void FlushOverlayDrawing()
{
    Flush2DBatch();
}

/// Overwrites the whole screen at once. 0 makes it transparent black.
void FillScreen(u32 colour);
void FillRect(const Rect &rect, u32 colour, BlendMode blendMode = BlendMode::Alpha);

// Tiles. Return false, without drawing, for an unknown tile.

bool DrawTileInRect(NameHash tile, const Rect &rect, u32 colour, BlendMode blendMode = BlendMode::Alpha);
/// Draws a tile in its original size.
bool DrawTileAt(NameHash tile, const Vector2 &position, u32 colour, BlendMode blendMode = BlendMode::Alpha);
/// Draws a part of a tile, given in fractions of the tile.
bool DrawTileRegion(NameHash tile, const Rect &part, const Vector2 &position, const Vector2 &size, u32 colour,
                    BlendMode blendMode = BlendMode::Alpha);
/// Size in pixels; 0 for an unknown tile.
Vector2 GetTileSize(NameHash tile);
}
