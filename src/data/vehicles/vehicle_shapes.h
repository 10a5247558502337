#pragma once

// Parts shared by several vehicles: wheels, wings, riveted armour, and the decorations of the undead.

#include "core/types.h"
#include "data/vehicles/panels.h"

namespace Kovra
{
/// Base of the classes that build a vehicle, whole or burnt.
class VehicleMaker
{
protected:
    explicit VehicleMaker(bool isWreck) : mIsWreck(isWreck) {}

    /// Sets the coat for what is added from now on. On wrecks everything but iron is burnt.
    void Use(Coat coat, u8 bone = 0, bool isSmall = false);

    PanelMesh mMesh;
    const bool mIsWreck;
};

struct WheelShape
{
    Vector3 mHub;         // of the right wheel
    f32 mRadius = 0.46f;  // metres, with its tyre
    bool mIsTwin = false; // with a second tyre inside
    bool mIsBurnt = false;
    u8 mLeftBone = 0, mRightBone = 0;
    Coat mCoat = Coat::Paint; // of its disc
};
/// Adds one wheel on each side.
void AddWheels(PanelMesh &mesh, const WheelShape &shape);
/// Returns the wheels' places in metres: the front ones first, left before right.
std::vector<Vector3> GetWheelPlaces(f32 aside, f32 front, f32 rear, f32 up);

/// In metres.
struct SteeringWheelShape
{
    Vector3 mHub;
    Vector3 mColumn; // its direction
    f32 mRadius, mRim, mSpoke;
    u32 mSpokes, mFirstSpoke; // out of 16 positions on the rim
};
void AddSteeringWheel(PanelMesh &mesh, const SteeringWheelShape &shape);

/// Returns the bones of the body, four wheels, the steering wheel and the doors, each left one before the right one.
/// Only the right doors' hinges are given.
std::vector<ModelBone> GetCarBones(const std::vector<Vector3> &wheels, const Vector3 &steeringWheel,
                                   const Vector3 &column, const std::vector<Vector3> &rightHinges);

/// Takes the right half of a cross-section, which ends in the middle, and adds the left half.
void AddOtherHalf(std::vector<Vector3> &section);
/// Closes a cross-section at the front, with panels round its middle.
void AddFront(PanelMesh &mesh, const Vector3 &middle, const std::vector<Vector3> &section);
/// Adds the right wing. path: forward and up. across: sideways, and distance out of the path, from the outside inwards.
/// getCurve: fraction of that distance at a forward position; null: 1.
void AddWing(PanelMesh &mesh, Span<const Vector2> path, Span<const Vector2> across, f32 thickness,
             f32 (*getCurve)(f32 ahead) = nullptr);

/// Adds a row of rivets, visible from the side to which `out` points.
void AddRivets(PanelMesh &mesh, const Vector3 &from, const Vector3 &to, const Vector3 &out, f32 spacing = 0.13f);
struct RivetRing
{
    f32 mRadius, mUp;
    f32 mMargin; // fraction of each side that stays free at both ends
};
/// Adds rivets round a turret with this many sides.
void AddRivetRings(PanelMesh &mesh, const Vector3 &foot, u32 sides, const std::vector<RivetRing> &rings, f32 spacing);
/// Returns a cross-section of a hull: half widths and heights.
std::vector<Vector3> GetHullRib(f32 ahead, const Vector2 &floor, const Vector2 &waist, const Vector2 &shoulder);
/// Adds flat plates between closed cross-sections, ordered as in PanelMesh::AddSkin, with rivets along the joints.
void AddArmour(PanelMesh &mesh, const std::vector<std::vector<Vector3>> &sections);
/// Adds a flap with a slit, and a glow behind it.
void AddVisor(PanelMesh &mesh, const Vector3 &place, const Vector3 &out, f32 width, f32 height);
/// Adds a horizontal drum. `along`: half of its length.
void AddDrum(PanelMesh &mesh, const Vector3 &middle, const Vector3 &along, f32 radius);

void AddSkull(PanelMesh &mesh, const Vector3 &place, const Vector3 &facing, f32 size = 1);
/// Adds an iron spike, optionally with a skull on its tip.
void AddStake(PanelMesh &mesh, const Vector3 &foot, const Vector3 &tip, bool hasSkull);

/// Bends and lowers the vehicle as after a fire, and attaches everything to the first bone. firmness: 1 for sheet
/// metal, more for armour.
void Crumple(PanelMesh &mesh, f32 sunk, f32 firmness);
/// engine: where the fire burns. locators: those of the whole vehicle, because dead riders stay in their seats.
/// otherForms: wrecks after the explosion of a weak part.
void WriteWreck(FigureWriter &writer, const char *name, PanelMesh &mesh, const Vector3 &engine,
                const std::vector<Vector3> &wheels, const std::vector<ModelLocatorDesc> &locators = {},
                const std::vector<PanelForm> &otherForms = {});
/// Throws all panels from `first` on out of place: rotates them about `place`, then moves them.
void ThrowPanels(PanelMesh &mesh, u32 first, const Vector3 &place, const Quaternion &turn, const Vector3 &shift);
}
