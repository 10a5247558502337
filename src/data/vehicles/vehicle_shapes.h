#pragma once

// What several vehicles are made of: wheels, wings, armour with its rivets, and what the dead hang on theirs.

#include "core/types.h"
#include "data/vehicles/panels.h"

namespace Kovra
{
/// Each vehicle has a class of its own that puts it together, whole or burnt, and derives from this one.
class VehicleMaker
{
protected:
    explicit VehicleMaker(bool isWreck) : mIsWreck(isWreck) {}

    /// For what is added from now on. Of a wreck all but the iron is burnt.
    void Use(Coat coat, u8 bone = 0, bool isSmall = false);

    PanelMesh mMesh;
    const bool mIsWreck;
};

struct WheelShape
{
    Vector3 mHub;         // of the right one
    f32 mRadius = 0.46f;  // metres, with its tyre
    bool mIsTwin = false; // a second tyre inside
    bool mIsBurnt = false;
    u8 mLeftBone = 0, mRightBone = 0;
    Coat mCoat = Coat::Paint; // of its disc
};
/// One on each side.
void AddWheels(PanelMesh &mesh, const WheelShape &shape);
/// So far from the middle, ahead and up: the front ones first, left before right.
std::vector<Vector3> GetWheelPlaces(f32 aside, f32 front, f32 rear, f32 up);

/// Metres.
struct SteeringWheelShape
{
    Vector3 mHub;
    Vector3 mColumn; // its direction
    f32 mRadius, mRim, mSpoke;
    u32 mSpokes, mFirstSpoke; // of 16 places on the rim
};
void AddSteeringWheel(PanelMesh &mesh, const SteeringWheelShape &shape);

/// The body, its four wheels, the steering wheel, then doors, each left one before the right one, whose hinge is given.
std::vector<ModelBone> GetCarBones(const std::vector<Vector3> &wheels, const Vector3 &steeringWheel,
                                   const Vector3 &column, const std::vector<Vector3> &rightHinges);

/// Takes the right half of a cross-section, which ends in the middle, and adds the left one.
void AddOtherHalf(std::vector<Vector3> &section);
/// Closes a cross-section towards the front, all round its middle.
void AddFront(PanelMesh &mesh, const Vector3 &middle, const std::vector<Vector3> &section);
/// The right one. path: ahead and up. across: to the side, and how far out of the path, from the outside inwards.
/// getCurve: the share of the latter that is left so far ahead; null: all.
void AddWing(PanelMesh &mesh, Span<const Vector2> path, Span<const Vector2> across, f32 thickness,
             f32 (*getCurve)(f32 ahead) = nullptr);

/// A row of them, seen from the side to which `out` points.
void AddRivets(PanelMesh &mesh, const Vector3 &from, const Vector3 &to, const Vector3 &out, f32 spacing = 0.13f);
struct RivetRing
{
    f32 mRadius, mUp;
    f32 mMargin; // the share of each side that is left free at both of its ends
};
/// Round a turret with so many sides.
void AddRivetRings(PanelMesh &mesh, const Vector3 &foot, u32 sides, const std::vector<RivetRing> &rings, f32 spacing);
/// A cross-section of a hull: half widths and heights.
std::vector<Vector3> GetHullRib(f32 ahead, const Vector2 &floor, const Vector2 &waist, const Vector2 &shoulder);
/// Flat plates between closed cross-sections, as PanelMesh::AddSkin takes them, with rivets where they meet.
void AddArmour(PanelMesh &mesh, const std::vector<std::vector<Vector3>> &sections);
/// A flap with a slit, behind which something shines.
void AddVisor(PanelMesh &mesh, const Vector3 &place, const Vector3 &out, f32 width, f32 height);
/// A drum on its side. `along` is half of its length.
void AddDrum(PanelMesh &mesh, const Vector3 &middle, const Vector3 &along, f32 radius);

void AddSkull(PanelMesh &mesh, const Vector3 &place, const Vector3 &facing, f32 size = 1);
/// An iron spike, with a skull on its tip.
void AddStake(PanelMesh &mesh, const Vector3 &foot, const Vector3 &tip, bool hasSkull);

/// Heat has bent it, and it has sunk. All of it hangs on the first bone then. firmness: 1 for sheet metal, more for
/// armour.
void Crumple(PanelMesh &mesh, f32 sunk, f32 firmness);
/// engine: where it burns. locators: of the whole vehicle; who died in a seat is still there. otherForms: as it lies
/// there when one of its weak parts blew up.
void WriteWreck(FigureWriter &writer, const char *name, PanelMesh &mesh, const Vector3 &engine,
                const std::vector<Vector3> &wheels, const std::vector<ModelLocatorDesc> &locators = {},
                const std::vector<PanelForm> &otherForms = {});
/// Throws all panels since then off their place: turns them round it, then moves them.
void ThrowPanels(PanelMesh &mesh, u32 first, const Vector3 &place, const Quaternion &turn, const Vector3 &shift);
}
