#pragma once

// Sheet metal and boards for vehicles. A model consists of panels, flat or bent, each attached to a bone. All of them
// are painted together, so that dirt, rust and shade continue across them:
//
//     PanelMesh lorry;
//     lorry.mCoat = Coat::Paint;
//     lorry.AddBox({{-1, 1}, {-1.2f, -0.6f}, {-3, 0}});
//     lorry.AddTurned(hub, {1, 0, 0}, profile, 24);
//     WritePanels(writer, {.mName = "lorry", .mMesh = &lorry});
//
// Coordinates are those of models: x right, y down, z forward, in metres. The ground is at y = 0.

#include "core/maths/bounds.h"
#include "core/maths/quaternion.h"
#include "render/models/model_resource.h"

#include <functional>
#include <string>
#include <vector>

namespace Kovra
{
class FigureWriter;

enum class Coat : u8
{
    Paint, // on sheet metal
    Iron,  // bare or painted black
    Wood,
    Rubber,
    Canvas,
    Leather,
    Glass, // of lamps and mirrors
    Burnt, // any surface after a fire
    Grim,  // armour of the undead: more rust than paint
    Bone,
    Fuel, // fuel drums: dull red, recognisable from afar
    Glow, // glows
};

struct Panel
{
    Vector3 mCorners[4]; // counter-clockwise when seen from outside; a triangle repeats its last one
    Vector3 mNormals[4];
    Coat mCoat = Coat::Paint;
    u8 mBone = 0;
    bool mIsSmall = false; // hidden from afar
    bool mIsFlat = false;  // a flat plate: shading only bends at its rims
    bool mHasRim[4] = {};  // for the edge after each corner: the surface ends there, or bends sharply
};

/// A point of a profile: distance from the axis, and position along it.
struct ProfilePoint
{
    f32 mRadius, mAlong;
};

class PanelMesh
{
public:
    // Applied to all panels added from now on.
    Coat mCoat = Coat::Paint;
    u8 mBone = 0;
    bool mIsSmall = false;
    bool mIsFlat = false;

    /// Visible from the side to which `outwards` points.
    void AddPanel(const Vector3 (&corners)[4], const Vector3 &outwards);
    void AddBox(const Bounds &box);
    /// A bar with a rectangular section. Its width is horizontal.
    void AddBar(const Vector3 &from, const Vector3 &to, f32 width, f32 height);
    /// A pipe through these places.
    void AddPipe(const std::vector<Vector3> &places, f32 radius, u32 sides = 6);
    /// Adds a skin between cross-sections with equal numbers of points. The points run round the direction of the
    /// sections, like the fingers of a right hand round its thumb. isClosed: joins the last point to the first.
    /// hasEnds: fills the first and the last section.
    void AddSkin(const std::vector<std::vector<Vector3>> &sections, bool isClosed, bool hasEnds = false);
    /// A skin that is visible from both sides. thickness: metres.
    void AddSheet(const std::vector<std::vector<Vector3>> &sections, f32 thickness);
    /// Adds a body of revolution about an axis.
    void AddTurned(const Vector3 &centre, const Vector3 &axis, const std::vector<ProfilePoint> &profile, u32 sides);

    /// Copies all panels from firstPanel on to the other side.
    void Mirror(u32 firstPanel, u8 otherBone);

    u32 GetCount() const { return static_cast<u32>(mPanels.size()); }
    std::vector<Panel> mPanels;
};

/// Panels of one bone as a separate model with the same paint: hits follow its rotation, and it can come off alone. The
/// vehicle has a locator of the same name for it.
struct PanelPart
{
    std::string mName;
    u8 mBone = 0;
    std::vector<ModelLocatorDesc> mLocators; // relative to the bone
};

/// Another model with the same panels in other places, and the same paint.
struct PanelForm
{
    std::string mName;
    PanelMesh mMesh;
};

struct PanelFile
{
    std::string mName; // of the model, its material and its texture
    PanelMesh *mMesh = nullptr;
    std::vector<PanelForm> mOtherForms;
    u32 mTextureSide = 2048; // texels
    std::vector<ModelBone> mBones;
    std::vector<ModelLocatorDesc> mLocators;
    std::vector<PanelPart> mParts;
    Vector3 mGlow;                // of the parts that glow
    std::vector<Vector3> mWheels; // hubs of the wheels, which throw mud
    bool mIsTouched = true;       // bullets and characters hit its panels, not a box
};
void WritePanels(FigureWriter &writer, const PanelFile &file);
}
