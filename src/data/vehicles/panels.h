#pragma once

// The sheet metal and boards of vehicles. A model is put together from panels, flat or bent, each on a bone; then all
// of them are painted as one thing, so that dirt, rust and shade run over it as they should:
//
//     PanelMesh lorry;
//     lorry.mCoat = Coat::Paint;
//     lorry.AddBox({{-1, 1}, {-1.2f, -0.6f}, {-3, 0}});
//     lorry.AddTurned(hub, {1, 0, 0}, profile, 24);
//     WritePanels(writer, {.mName = "lorry", .mMesh = &lorry});
//
// Space is that of models: x right, y down, z ahead, metres. The ground is at y = 0.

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
    Iron,  // bare or black
    Wood,
    Rubber,
    Canvas,
    Leather,
    Glass, // of lamps and mirrors
    Burnt, // whatever it was
    Grim,  // armour of the dead: more rust than paint
    Bone,
    Fuel, // drums with what burns: dull red, to be known from afar
    Glow, // shines by itself
};

struct Panel
{
    Vector3 mCorners[4]; // counter-clockwise where it is seen from; a triangle has its last one twice
    Vector3 mNormals[4];
    Coat mCoat = Coat::Paint;
    u8 mBone = 0;
    bool mIsSmall = false; // not seen from afar
    bool mIsFlat = false;  // a plate: light bends at its rims alone
    bool mHasRim[4] = {};  // behind each corner: there it ends, or bends sharply
};

/// A point of a profile: how far from the axis, and how far along it.
struct ProfilePoint
{
    f32 mRadius, mAlong;
};

class PanelMesh
{
public:
    // For what is added from now on.
    Coat mCoat = Coat::Paint;
    u8 mBone = 0;
    bool mIsSmall = false;
    bool mIsFlat = false;

    /// It is seen from the side to which `outwards` points.
    void AddPanel(const Vector3 (&corners)[4], const Vector3 &outwards);
    void AddBox(const Bounds &box);
    /// A bar with a rectangular section. Its width is level.
    void AddBar(const Vector3 &from, const Vector3 &to, f32 width, f32 height);
    /// A pipe through places.
    void AddPipe(const std::vector<Vector3> &places, f32 radius, u32 sides = 6);
    /// Skin between cross-sections, which all have as many points. They run round the way they go on, as the fingers of
    /// a right hand round its thumb. isClosed: the last point meets the first. hasEnds: the first and the last are
    /// filled.
    void AddSkin(const std::vector<std::vector<Vector3>> &sections, bool isClosed, bool hasEnds = false);
    /// The same, seen from both sides, so thick.
    void AddSheet(const std::vector<std::vector<Vector3>> &sections, f32 thickness);
    /// Round about an axis.
    void AddTurned(const Vector3 &centre, const Vector3 &axis, const std::vector<ProfilePoint> &profile, u32 sides);

    /// Adds all since then once more, on the other side.
    void Mirror(u32 firstPanel, u8 otherBone);

    u32 GetCount() const { return static_cast<u32>(mPanels.size()); }
    std::vector<Panel> mPanels;
};

/// What hangs on one bone as a model of its own, in the same paint: it is hit where it has turned to, and can go alone.
/// The vehicle has a locator for it that is called like it.
struct PanelPart
{
    std::string mName;
    u8 mBone = 0;
    std::vector<ModelLocatorDesc> mLocators; // from the bone on
};

/// The same panels, moved: another model in the same paint.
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
    Vector3 mGlow;                // of what shines
    std::vector<Vector3> mWheels; // which throw mud: their hubs
    bool mIsTouched = true;       // bullets and people meet its panels, not a box
};
void WritePanels(FigureWriter &writer, const PanelFile &file);
}
