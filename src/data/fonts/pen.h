#pragma once

// Letters and signs drawn with a pen: strokes along a path, slightly thicker when vertical, with straight ends that
// widen slightly. Coordinates are thousandths of the font's size, x to the right, y up from the baseline.
//
// A drawing is a text of commands, each a letter and its numbers:
//
//   M x y                  begins a stroke
//   L x y                  a straight line to (x, y)
//   C x y x y x y          a Bezier curve: two control points and the end
//   E x y rx ry from to    a stroke: an arc of an ellipse about (x, y), in degrees anticlockwise, or a full ring
//   W percent              the width from the next point on
//   P                      cuts this end at right angles; straight ends are cut horizontally or vertically otherwise
//   D x y rx ry            a dot
//   R x y x y r            a filled rectangle between two corners, rounded by r
//   F x y x y x y ...      a filled polygon
//
// Strokes may cross: together they form one black shape.

#include "core/types.h"

#include <vector>

namespace Kovra
{
struct PenPoint
{
    f32 x;
    f32 y;
};

using Contour = std::vector<PenPoint>;

/// The area that one stroke covers. A ring has an inner contour, which runs the opposite way.
struct PenShape
{
    std::vector<Contour> mContours;
};

using PenDrawing = std::vector<PenShape>;

struct Pen
{
    f32 mUpright = 88;  // width of vertical strokes
    f32 mLevel = 76;    // width of horizontal strokes
    f32 mFlare = 0.07f; // how much wider straight ends are
};

/// Adds strokes to the drawing, moved by an offset.
void DrawWithPen(PenDrawing &drawing, const Pen &pen, const char *commands, f32 x = 0, f32 y = 0);

/// Adds another drawing at another scale.
void AddDrawing(PenDrawing &drawing, const PenDrawing &part, f32 scale, f32 x, f32 y);

/// Distances to the edge of a drawing, for a texture.
struct DistanceField
{
    u32 mWidth;
    u32 mHeight;
    std::vector<u8> mTexels; // 128 on the edge, more inside
};

/// Each texel is `unit` wide and high; the upper left corner of the field is at (left, top). Distances are clamped to
/// `reach` on either side of the edge.
DistanceField MakeDistanceField(const PenDrawing &drawing, u32 width, u32 height, f32 left, f32 top, f32 unit,
                                f32 reach);
}
