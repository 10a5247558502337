#include "data/vehicles/vehicle_shapes.h"

#include "core/maths/scalar.h"
#include "data/level/plan.h"
#include "data/textures/noise.h"
#include "data/vehicles/vehicles.h"

#include <cmath>
#include <string_view>

namespace Kovra
{
namespace
{
/// Sets the style of panels that are added during its lifetime, then restores the old one.
class Style
{
public:
    Style(PanelMesh &mesh, Coat coat, bool isSmall, bool isFlat = false)
        : mMesh(mesh), mCoat(mesh.mCoat), mWasSmall(mesh.mIsSmall), mWasFlat(mesh.mIsFlat)
    {
        mesh.mCoat = coat;
        mesh.mIsSmall = isSmall;
        mesh.mIsFlat = isFlat;
    }
    ~Style()
    {
        mMesh.mCoat = mCoat;
        mMesh.mIsSmall = mWasSmall;
        mMesh.mIsFlat = mWasFlat;
    }
    Style(const Style &) = delete;
    Style &operator=(const Style &) = delete;

private:
    PanelMesh &mMesh;
    const Coat mCoat;
    const bool mWasSmall, mWasFlat;
};
}

void VehicleMaker::Use(Coat coat, u8 bone, bool isSmall)
{
    mMesh.mCoat = mIsWreck && coat != Coat::Iron ? Coat::Burnt : coat;
    mMesh.mBone = bone;
    mMesh.mIsSmall = isSmall;
}

// Cars

std::vector<Vector3> GetWheelPlaces(f32 aside, f32 front, f32 rear, f32 up)
{
    return {At(-aside, front, up), At(aside, front, up), At(-aside, rear, up), At(aside, rear, up)};
}

void AddSteeringWheel(PanelMesh &mesh, const SteeringWheelShape &shape)
{
    constexpr u32 kPlaces = 16;
    const Vector3 side = {1, 0, 0}, up = Cross3(Normalised(shape.mColumn), side);
    std::vector<Vector3> rim;
    for (u32 step = 0; step <= kPlaces; ++step)
    {
        const f32 angle = 2 * kPi * static_cast<f32>(step) / kPlaces;
        rim.push_back(shape.mHub + (side * std::cos(angle) + up * std::sin(angle)) * shape.mRadius);
    }
    mesh.AddPipe(rim, shape.mRim, 5);
    for (u32 spoke = 0; spoke < shape.mSpokes; ++spoke)
    {
        mesh.AddPipe({shape.mHub, rim[shape.mFirstSpoke + kPlaces / shape.mSpokes * spoke]}, shape.mSpoke, 4);
    }
}

std::vector<ModelBone> GetCarBones(const std::vector<Vector3> &wheels, const Vector3 &steeringWheel,
                                   const Vector3 &column, const std::vector<Vector3> &rightHinges)
{
    std::vector<ModelBone> bones = {ModelBone()};
    const auto add = [&](const Vector3 &place, const Quaternion &turn = {}) {
        bones.push_back({.mParent = 0, .mReference = {place, turn}});
    };
    for (const Vector3 &hub : wheels)
    {
        add(hub);
    }
    add(steeringWheel, QuaternionFromVectors({0, 0, 1}, Normalised(column)));
    for (const Vector3 &hinge : rightHinges)
    {
        add({-hinge.x, hinge.y, hinge.z});
        add(hinge);
    }
    return bones;
}

void AddOtherHalf(std::vector<Vector3> &section)
{
    for (size_t i = section.size() - 1; i-- > 0;)
    {
        section.push_back({-section[i].x, section[i].y, section[i].z});
    }
}

void AddFront(PanelMesh &mesh, const Vector3 &middle, const std::vector<Vector3> &section)
{
    for (size_t i = 0; i + 1 < section.size(); ++i)
    {
        mesh.AddPanel({middle, section[i], section[i + 1], section[i + 1]}, {0, 0, 1});
    }
}

void AddWing(PanelMesh &mesh, Span<const Vector2> path, Span<const Vector2> across, f32 thickness,
             f32 (*getCurve)(f32 ahead))
{
    std::vector<std::vector<Vector3>> sections;
    for (u32 i = 0; i < path.mCount; ++i)
    {
        const Vector2 place = path.mData[i];
        const Vector2 before = path.mData[i > 0 ? i - 1 : 0], after = path.mData[i + 1 < path.mCount ? i + 1 : i];
        const Vector3 along = Normalised(At(0, after.x - before.x, after.y - before.y));
        const Vector3 out = Cross3(Vector3{1, 0, 0}, along);
        const f32 curve = getCurve ? getCurve(place.x) : 1;
        std::vector<Vector3> &section = sections.emplace_back();
        for (u32 point = 0; point < across.mCount; ++point)
        {
            section.push_back(At(across.mData[point].x, place.x, place.y) + out * (across.mData[point].y * curve));
        }
    }
    mesh.AddSheet(sections, thickness);
}

// Wheels

static void AddTyre(PanelMesh &mesh, const Vector3 &hub, f32 scale)
{
    const Vector3 out = {1, 0, 0};
    const f32 w = 0.105f * scale; // half of the width
    mesh.mCoat = Coat::Rubber;
    mesh.mIsSmall = false;
    mesh.AddTurned(hub,
                   out,
                   {{0.27f * scale, -0.8f * w},
                    {0.32f * scale, -w},
                    {0.4f * scale, -w},
                    {0.445f * scale, -0.82f * w},
                    {0.445f * scale, 0.82f * w},
                    {0.4f * scale, w},
                    {0.32f * scale, w},
                    {0.27f * scale, 0.8f * w}},
                   22);
    mesh.mIsSmall = true;
    constexpr i32 kLugs = 26;
    for (i32 lug = 0; lug < 2 * kLugs; ++lug)
    {
        const f32 angle = kPi * static_cast<f32>(lug) / kLugs;
        const Vector3 up = Vector3{0, std::cos(angle), std::sin(angle)} * (0.445f * scale);
        const f32 side = lug % 2 ? 0.6f : -0.6f;
        mesh.AddBar(
            hub + out * ((side - 0.4f) * w) + up, hub + out * ((side + 0.35f) * w) + up, 0.055f * scale, 0.024f);
    }
}

void AddWheels(PanelMesh &mesh, const WheelShape &shape)
{
    const Style style(mesh, shape.mCoat, false);
    const u32 first = mesh.GetCount();
    const u8 bone = mesh.mBone;
    mesh.mBone = shape.mRightBone;
    const Vector3 &hub = shape.mHub, out = {1, 0, 0};
    const f32 scale = shape.mRadius / 0.46f, w = 0.105f * scale;
    const Coat disc = shape.mIsBurnt ? Coat::Burnt : shape.mCoat;
    const auto addRim = [&](f32 at)
    {
        if (!shape.mIsBurnt)
        {
            AddTyre(mesh, hub + out * at, scale);
        }
        mesh.mCoat = disc;
        mesh.mIsSmall = false;
        mesh.AddTurned(hub + out * at,
                       out,
                       {{0.28f * scale, -0.85f * w},
                        {0.25f * scale, -0.5f * w},
                        {0.25f * scale, 0.5f * w},
                        {0.28f * scale, 0.85f * w},
                        {0.265f * scale, 0.85f * w},
                        {0.24f * scale, 0.4f * w},
                        {0.24f * scale, -0.9f * w}},
                       18);
    };
    if (shape.mIsTwin)
    {
        addRim(-0.2f);
    }
    addRim(0.03f);
    // The dished disc, with its nuts and holes.
    const f32 dish = shape.mIsTwin ? -0.09f : 0.05f;
    mesh.AddTurned(hub,
                   out,
                   {{0.25f * scale, 0.04f},
                    {0.19f * scale, dish},
                    {0.11f * scale, dish},
                    {0.1f * scale, dish + 0.03f},
                    {0.075f * scale, dish + 0.09f},
                    {0, dish + 0.1f}},
                   18);
    mesh.AddTurned(hub, out, {{0, -0.06f}, {0.2f * scale, -0.06f}, {0.24f * scale, 0}}, 12);
    mesh.mCoat = Coat::Iron;
    mesh.mIsSmall = true;
    for (u32 nut = 0; nut < 6; ++nut)
    {
        const f32 angle = 2 * kPi * (static_cast<f32>(nut) + 0.5f) / 6;
        const Vector3 up = Vector3{0, std::cos(angle), std::sin(angle)} * scale;
        mesh.AddTurned(hub + up * 0.142f + out * dish, out, {{0.017f, 0}, {0.017f, 0.02f}, {0, 0.024f}}, 5);
        mesh.AddTurned(hub + up * 0.205f + out * (dish * 0.4f + 0.03f), out, {{0.026f, 0}, {0, 0.002f}}, 7);
    }
    mesh.Mirror(first, shape.mLeftBone);
    mesh.mBone = bone;
}

// Armour

void AddRivets(PanelMesh &mesh, const Vector3 &from, const Vector3 &to, const Vector3 &out, f32 spacing)
{
    const Style style(mesh, mesh.mCoat, true);
    const auto count = static_cast<u32>(Length3(to - from) / spacing);
    for (u32 rivet = 0; rivet < count; ++rivet)
    {
        const Vector3 place = LerpVector3(from, to, (static_cast<f32>(rivet) + 0.5f) / static_cast<f32>(count));
        mesh.AddTurned(place, out, {{0.014f, 0}, {0, 0.011f}}, 5);
    }
}

void AddRivetRings(PanelMesh &mesh, const Vector3 &foot, u32 sides, const std::vector<RivetRing> &rings, f32 spacing)
{
    for (u32 edge = 0; edge < sides; ++edge)
    {
        const auto getPlace = [&](f32 radius, f32 up, f32 share)
        {
            const f32 angle = 2 * kPi * (static_cast<f32>(edge) + share) / static_cast<f32>(sides);
            return foot + At(radius * std::cos(angle), radius * std::sin(angle), up);
        };
        const Vector3 out = getPlace(1, 0, 0.5f) - foot;
        for (const RivetRing &ring : rings)
        {
            AddRivets(mesh,
                      getPlace(ring.mRadius, ring.mUp, ring.mMargin),
                      getPlace(ring.mRadius, ring.mUp, 1 - ring.mMargin),
                      out,
                      spacing);
        }
    }
}

std::vector<Vector3> GetHullRib(f32 ahead, const Vector2 &floor, const Vector2 &waist, const Vector2 &shoulder)
{
    return {At(floor.x, ahead, floor.y),
            At(waist.x, ahead, waist.y),
            At(shoulder.x, ahead, shoulder.y),
            At(-shoulder.x, ahead, shoulder.y),
            At(-waist.x, ahead, waist.y),
            At(-floor.x, ahead, floor.y)};
}

void AddArmour(PanelMesh &mesh, const std::vector<std::vector<Vector3>> &sections)
{
    constexpr f32 kInset = 0.045f, kLeast = 0.25f; // metres
    const Style style(mesh, mesh.mCoat, false, true);
    const u32 first = mesh.GetCount();
    mesh.AddSkin(sections, true, true);
    for (u32 plate = first, end = mesh.GetCount(); plate < end; ++plate)
    {
        Vector3 corners[4];
        std::copy_n(mesh.mPanels[plate].mCorners, 4, corners);
        const Vector3 out = Normalised(Cross3(corners[2] - corners[0], corners[3] - corners[1]));
        const Vector3 middle = (corners[0] + corners[1] + corners[2] + corners[3]) / 4;
        if (out.y > 0.3f || corners[2] == corners[3]) // nobody sees it from below
        {
            continue;
        }
        for (u32 side = 0; side < 4; ++side)
        {
            const Vector3 &a = corners[side], &b = corners[(side + 1) % 4];
            const Vector3 along = Normalised(b - a), way = middle - a;
            const Vector3 inwards = Normalised(way - along * Dot3(way, along)) * kInset;
            if (Length3(b - a) > kLeast && Length3(way) > kLeast / 2)
            {
                AddRivets(mesh, a + inwards + along * kInset, b + inwards - along * kInset, out);
            }
        }
    }
}

void AddVisor(PanelMesh &mesh, const Vector3 &place, const Vector3 &out, f32 width, f32 height)
{
    const Style style(mesh, mesh.mCoat, false, true);
    const Vector3 side = Normalised(Cross3(out, kWorldDown)) * (width / 2);
    const Vector3 up = Normalised(Cross3(side, out)) * (Cross3(side, out).y < 0 ? height / 2 : -height / 2);
    const Vector3 front = place + out * 0.04f;
    const f32 slit = 0.14f;              // share of the height
    for (const f32 half : {-1.0f, 1.0f}) // above the slit and below it
    {
        const Vector3 near = up * (half * slit), far = up * half;
        mesh.AddPanel({front - side + near, front + side + near, front + side + far, front - side + far}, out);
        mesh.AddPanel({front - side + far, front + side + far, place + side + far, place - side + far}, up * half);
        for (const f32 end : {-1.0f, 1.0f})
        {
            const Vector3 rim = side * end;
            mesh.AddPanel({front + rim + near, front + rim + far, place + rim + far, place + rim + near}, rim);
        }
    }
    mesh.mCoat = Coat::Glow;
    const Vector3 behind = place + out * 0.015f, low = up * -slit, high = up * slit;
    mesh.AddPanel({behind - side + low, behind + side + low, behind + side + high, behind - side + high}, out);
}

void AddDrum(PanelMesh &mesh, const Vector3 &middle, const Vector3 &along, f32 radius)
{
    const f32 half = Length3(along);
    mesh.AddTurned(middle,
                   Normalised(along),
                   {{0, -half},
                    {0.8f * radius, -half},
                    {0.84f * radius, -half - 0.015f},
                    {radius, -half - 0.015f},
                    {radius, -0.35f * half},
                    {1.05f * radius, -0.32f * half},
                    {radius, -0.29f * half},
                    {radius, 0.29f * half},
                    {1.05f * radius, 0.32f * half},
                    {radius, 0.35f * half},
                    {radius, half + 0.015f},
                    {0.84f * radius, half + 0.015f},
                    {0.8f * radius, half},
                    {0, half}},
                   16);
}

// The dead

void AddSkull(PanelMesh &mesh, const Vector3 &place, const Vector3 &facing, f32 size)
{
    const Style style(mesh, Coat::Bone, false);
    const Vector3 ahead = Normalised(facing), side = Normalised(Cross3(ahead, kWorldDown));
    const Vector3 down = Normalised(Cross3(ahead, side).y > 0 ? Cross3(ahead, side) : Cross3(side, ahead));
    mesh.AddTurned(place,
                   ahead,
                   {{0, -0.1f * size},
                    {0.05f * size, -0.088f * size},
                    {0.074f * size, -0.035f * size},
                    {0.074f * size, 0.02f * size},
                    {0.06f * size, 0.06f * size},
                    {0.032f * size, 0.078f * size},
                    {0, 0.08f * size}},
                   10);
    const Vector3 cheek = place + down * (0.055f * size);
    mesh.AddBar(cheek + ahead * (0.005f * size), cheek + ahead * (0.082f * size), 0.08f * size, 0.05f * size);
    mesh.AddBar(cheek + ahead * (0.0f * size) + down * (0.045f * size),
                cheek + ahead * (0.078f * size) + down * (0.05f * size),
                0.066f * size,
                0.022f * size);
    mesh.mCoat = Coat::Burnt;
    for (const f32 eye : {-0.03f, 0.03f})
    {
        mesh.AddTurned(place + side * (eye * size) + ahead * (0.06f * size) + down * (0.012f * size),
                       ahead,
                       {{0.02f * size, 0}, {0.019f * size, 0.014f * size}, {0, 0.016f * size}},
                       7);
    }
}

void AddStake(PanelMesh &mesh, const Vector3 &foot, const Vector3 &tip, bool hasSkull)
{
    const Style style(mesh, Coat::Iron, false);
    const Vector3 way = tip - foot;
    mesh.AddTurned(foot, Normalised(way), {{0.022f, 0}, {0.016f, 0.8f * Length3(way)}, {0, Length3(way)}}, 6);
    if (hasSkull)
    {
        AddSkull(mesh, foot + way * 0.86f, {way.x, 0, way.z == 0 ? 1 : way.z}, 1.05f);
    }
}

// Wrecks

void Crumple(PanelMesh &mesh, f32 sunk, f32 firmness)
{
    for (Panel &panel : mesh.mPanels)
    {
        for (Vector3 &corner : panel.mCorners)
        {
            const f32 bent = SmoothStep(0.9f, 2.4f, -corner.y);
            const Vector3 shift = {LandNoise(corner.z, corner.y, 0.9f, 2, 1),
                                   LandNoise(corner.x, corner.z, 0.7f, 2, 2) + 0.7f,
                                   LandNoise(corner.x, corner.y, 0.9f, 2, 3)};
            corner += shift * ((0.02f + 0.13f * bent) / firmness);
            corner.y += sunk * (1 + 0.25f * corner.x) - 0.03f * corner.z;
        }
        panel.mBone = 0;
    }
}

void ThrowPanels(PanelMesh &mesh, u32 first, const Vector3 &place, const Quaternion &turn, const Vector3 &shift)
{
    for (u32 i = first; i < mesh.GetCount(); ++i)
    {
        for (Vector3 &corner : mesh.mPanels[i].mCorners)
        {
            corner = place + RotateVector3ByQuaternion(turn, corner - place) + shift;
        }
    }
}

void WriteWreck(FigureWriter &writer, const char *name, PanelMesh &mesh, const Vector3 &engine,
                const std::vector<Vector3> &wheels, const std::vector<ModelLocatorDesc> &locators,
                const std::vector<PanelForm> &otherForms)
{
    constexpr f32 kSunk = 0.15f; // metres
    std::vector<ModelLocatorDesc> left = {{kEngineLocator, 0, engine, {}}};
    for (const ModelLocatorDesc &locator : locators)
    {
        if (std::string_view(locator.mName).starts_with("Seat"))
        {
            left.push_back(locator);
            left.back().mPosition += kWorldDown * kSunk;
        }
    }
    WritePanels(writer,
                {.mName = name,
                 .mMesh = &mesh,
                 .mOtherForms = otherForms,
                 .mTextureSide = 1024,
                 .mBones = {ModelBone()},
                 .mLocators = left,
                 .mWheels = wheels});
}
}
