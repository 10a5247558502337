/*
 * Builds vehicle bodywork as a growing list of four-cornered panels. The shape methods work out
 * corners and a rough outward direction and hand both to AddPanel, which settles the winding and
 * stamps on the mesh's current coat, bone and flags, so these must be set before a shape is added.
 * AddPipe and AddSheet build their surfaces through AddSkin. AddSheet and Mirror also revisit
 * panels by index, so they depend on the order of the list.
 */
#include "data/vehicles/panels.h"

#include "core/maths/scalar.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
void PanelMesh::AddPanel(const Vector3 (&corners)[4], const Vector3 &outwards)
{
    Panel panel{.mCoat = mCoat, .mBone = mBone, .mIsSmall = mIsSmall, .mIsFlat = mIsFlat};
    // The cross product of the diagonals points to the side from which the corners run
    // counter-clockwise. Only its sign against outwards counts, so callers may list corners either
    // way round and outwards needs no unit length.
    const bool isTurned = Dot3(Cross3(corners[2] - corners[0], corners[3] - corners[1]), outwards) < 0;
    for (u32 corner = 0; corner < 4; ++corner)
    {
        panel.mCorners[corner] = corners[isTurned ? 3 - corner : corner];
    }
    if (panel.mCorners[0] == panel.mCorners[1]) // the double corner of a triangle comes last
    {
        std::rotate(panel.mCorners, panel.mCorners + 1, panel.mCorners + 4);
    }
    mPanels.push_back(panel);
}

void PanelMesh::AddBox(const Bounds &box)
{
    const Vector3 centre = box.GetCentre();
    const Vector3 half = box.GetHalfExtents();
    for (u32 axis = 0; axis < 3; ++axis)
    {
        for (const f32 side : {-1.0f, 1.0f})
        {
            Vector3 out, u, v;
            out[axis] = side * half[axis];
            u[(axis + 1) % 3] = half[(axis + 1) % 3];
            v[(axis + 2) % 3] = half[(axis + 2) % 3];
            const Vector3 middle = centre + out;
            // For axis 0, u lies along y and v along z, and y cross z is +x: the corners suit side
            // 1 as they stand, and AddPanel reverses them for side -1.
            AddPanel({middle - u - v, middle + u - v, middle + u + v, middle - u + v}, out);
        }
    }
}

static void FindAcross(const Vector3 &along, Vector3 &outSide, Vector3 &outUp)
{
    const Vector3 level = Cross3(along, kWorldDown);
    // A nearly vertical direction leaves almost nothing of the cross product, so x serves as the
    // side instead.
    outSide = Length3(level) > 0.01f ? Normalised(level) : Vector3{1, 0, 0};
    outUp = Normalised(Cross3(outSide, along));
}

void PanelMesh::AddBar(const Vector3 &from, const Vector3 &to, f32 width, f32 height)
{
    Vector3 side, up;
    const Vector3 along = Normalised(to - from);
    FindAcross(along, side, up);
    side *= width / 2;
    up *= height / 2;
    const Vector3 ring[4] = {side + up, side - up, -side - up, up - side};
    for (u32 i = 0; i < 4; ++i)
    {
        const Vector3 &a = ring[i], &b = ring[(i + 1) % 4];
        // a + b points out through the middle of the face: for i = 0, (side + up) + (side - up) =
        // 2 * side.
        AddPanel({from + a, to + a, to + b, from + b}, a + b);
    }
    AddPanel({from + ring[0], from + ring[1], from + ring[2], from + ring[3]}, -along);
    AddPanel({to + ring[0], to + ring[1], to + ring[2], to + ring[3]}, along);
}

void PanelMesh::AddPipe(const std::vector<Vector3> &places, f32 radius, u32 sides)
{
    std::vector<std::vector<Vector3>> sections;
    Vector3 side, up;
    for (u32 i = 0; i < places.size(); ++i)
    {
        // The direction runs from the previous place to the next, or from the place itself at
        // either end. It needs at least two places, and the two it picks must differ.
        const Vector3 along =
            Normalised(places[std::min<size_t>(i + 1, places.size() - 1)] - places[i > 0 ? i - 1 : 0]);
        if (i == 0)
        {
            FindAcross(along, side, up);
        }
        side = Normalised(side - along * Dot3(side, along)); // keeps the pipe from twisting
        // Makes the points run right-handed round along, the order AddSkin needs to face the pipe
        // outwards.
        up = Cross3(along, side);
        std::vector<Vector3> &section = sections.emplace_back();
        for (u32 j = 0; j < sides; ++j)
        {
            const f32 angle = 2 * kPi * static_cast<f32>(j) / static_cast<f32>(sides);
            section.push_back(places[i] + (side * std::cos(angle) + up * std::sin(angle)) * radius);
        }
    }
    AddSkin(sections, true, true);
}

static Vector3 GetMiddle(const std::vector<Vector3> &places)
{
    Vector3 sum;
    for (const Vector3 &place : places)
    {
        sum += place;
    }
    return sum / static_cast<f32>(places.size());
}

void PanelMesh::AddSkin(const std::vector<std::vector<Vector3>> &sections, bool isClosed, bool hasEnds)
{
    const size_t points = sections[0].size();
    for (size_t i = 0; i + 1 < sections.size(); ++i)
    {
        for (size_t j = 0; j + (isClosed ? 0 : 1) < points; ++j)
        {
            const size_t next = (j + 1) % points;
            const Vector3 corners[4] = {sections[i][j], sections[i + 1][j], sections[i + 1][next], sections[i][next]};
            // Opposite edges are summed, so an edge shrunk to a point still leaves a direction.
            // The result is -2 times the cross product in AddPanel, so the order of the points
            // alone decides the visible side.
            AddPanel(corners,
                     Cross3(corners[3] - corners[0] + corners[2] - corners[1],
                            corners[1] - corners[0] + corners[2] - corners[3]));
        }
    }
    for (u32 end = 0; end < 2 && hasEnds; ++end)
    {
        const std::vector<Vector3> &section = end ? sections.back() : sections.front();
        const Vector3 middle = GetMiddle(section);
        const Vector3 out = middle - GetMiddle(end ? sections[sections.size() - 2] : sections[1]);
        // Each step covers two edges: 6 points give three quads round the middle, while 5 give two
        // quads and a triangle that repeats b.
        for (size_t j = 0; j < points; j += 2)
        {
            const Vector3 &b = section[(j + 1) % points], &c = section[(j + 2) % points];
            AddPanel({middle, section[j], b, j + 1 < points ? c : b}, out);
        }
    }
}

void PanelMesh::AddSheet(const std::vector<std::vector<Vector3>> &sections, f32 thickness)
{
    const size_t rows = sections.size(), points = sections[0].size();
    std::vector<std::vector<Vector3>> inner = sections;
    for (size_t i = 0; i < rows; ++i)
    {
        for (size_t j = 0; j < points; ++j)
        {
            const Vector3 round = sections[i][std::min(j + 1, points - 1)] - sections[i][j > 0 ? j - 1 : 0];
            const Vector3 along = sections[std::min(i + 1, rows - 1)][j] - sections[i > 0 ? i - 1 : 0][j];
            // The same round-cross-along direction as in AddSkin, so the given sections are the
            // outer face and the thickness grows inwards.
            inner[i][j] -= Normalised(Cross3(round, along)) * thickness;
        }
    }
    AddSkin(sections, false);
    const u32 first = GetCount();
    AddSkin(inner, false);
    // AddSkin faced the inner skin the same way as the outer one; reversing its panels turns them
    // to the other side.
    for (u32 i = first; i < GetCount(); ++i)
    {
        std::reverse(mPanels[i].mCorners, mPanels[i].mCorners + 4);
    }
    // The rims.
    for (size_t i = 0; i + 1 < rows; ++i)
    {
        for (const size_t j : {size_t(0), points - 1})
        {
            AddPanel({sections[i][j], sections[i + 1][j], inner[i + 1][j], inner[i][j]},
                     sections[i][j] - sections[i][j == 0 ? 1 : j - 1]);
        }
    }
    for (size_t j = 0; j + 1 < points; ++j)
    {
        for (const size_t i : {size_t(0), rows - 1})
        {
            AddPanel({sections[i][j], sections[i][j + 1], inner[i][j + 1], inner[i][j]},
                     sections[i][j] - sections[i == 0 ? 1 : i - 1][j]);
        }
    }
}

void PanelMesh::AddTurned(const Vector3 &centre, const Vector3 &axis, const std::vector<ProfilePoint> &profile,
                          u32 sides)
{
    Vector3 side, up;
    FindAcross(axis, side, up);
    for (size_t i = 0; i + 1 < profile.size(); ++i)
    {
        const ProfilePoint &a = profile[i], &b = profile[i + 1];
        for (u32 j = 0; j < sides; ++j)
        {
            const auto get = [&](u32 step, const ProfilePoint &point)
            {
                // The modulo brings the last step back to angle 0, so the seam's corners match
                // exactly despite rounding.
                const f32 angle = 2 * kPi * static_cast<f32>(step % sides) / static_cast<f32>(sides);
                return centre + axis * point.mAlong + (side * std::cos(angle) + up * std::sin(angle)) * point.mRadius;
            };
            // Points from the axis through the middle of this strip. From {0.5, 0} to {0.5, 1} out
            // is round itself; from {0.5, 1} to {0, 1} it is axis * 0.5, an end facing along the
            // axis.
            const Vector3 round = (get(j, {1, 0}) + get(j + 1, {1, 0})) / 2 - centre;
            // The profile's outside is to the left of its direction, with the axis to the right.
            const Vector3 out = round * (b.mAlong - a.mAlong) - axis * (b.mRadius - a.mRadius);
            AddPanel({get(j, a), get(j, b), get(j + 1, b), get(j + 1, a)}, out);
        }
    }
}

void PanelMesh::Mirror(u32 firstPanel, u8 otherBone)
{
    // The end is fixed beforehand because the loop itself lengthens the list.
    for (u32 i = firstPanel, end = GetCount(); i < end; ++i)
    {
        Panel other = mPanels[i];
        other.mBone = otherBone;
        for (Vector3 &corner : other.mCorners)
        {
            corner.x = -corner.x;
        }
        // Negating x flips the winding, so the order is reversed to keep the copy facing outwards.
        std::reverse(other.mCorners, other.mCorners + 4);
        if (other.mCorners[0] == other.mCorners[1])
        {
            std::rotate(other.mCorners, other.mCorners + 1, other.mCorners + 4);
        }
        mPanels.push_back(other);
    }
}
}
