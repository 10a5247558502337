#pragma once

// Letters and signs drawn with a pen: strokes along a path, a little thicker when they run upright, with straight ends
// that widen slightly. Coordinates are thousandths of the font's size, x to the right, y up from the base line.
//
// A drawing is a text of commands, one letter and its numbers:
//
//   M x y                  begins a stroke
//   L x y                  goes on straight
//   C x y x y x y          goes on as a Bezier curve: two control points and the end
//   E x y rx ry from to    a stroke: an arc of an ellipse about (x, y), in degrees against the clock; or a whole ring
//   W percent              the width from the next point on
//   P                      this end is cut at right angles; straight ends are cut level or upright otherwise
//   D x y rx ry            a dot
//   R x y x y r            a filled rectangle between two corners, itself with round ones
//   F x y x y x y ...      a filled polygon
//
// Strokes may cross: together they make one black shape.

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

/// What one stroke covers. A ring has an inner contour, which runs the other way.
struct PenShape
{
    std::vector<Contour> mContours;
};

using PenDrawing = std::vector<PenShape>;

struct Pen
{
    f32 mUpright = 88;  // width of strokes that run up and down
    f32 mLevel = 76;    // of those that run sideways
    f32 mFlare = 0.07f; // how much wider straight ends are
};

/// Adds to the drawing, moved by an offset.
void DrawWithPen(PenDrawing &drawing, const Pen &pen, const char *commands, f32 x = 0, f32 y = 0);

/// Adds another drawing in another size.
void AddDrawing(PenDrawing &drawing, const PenDrawing &part, f32 scale, f32 x, f32 y);

/// Distances to the edge of a drawing, for a texture.
struct DistanceField
{
    u32 mWidth;
    u32 mHeight;
    std::vector<u8> mTexels; // 128 on the edge, more inside
};

/// One texel is `unit` wide and high; the upper left corner of the field lies at (left, top). Distances up to `reach`
/// to either side of the edge differ.
DistanceField MakeDistanceField(const PenDrawing &drawing, u32 width, u32 height, f32 left, f32 top, f32 unit,
                                f32 reach);
}
