#pragma once

// The path of a bullet inside its victim. The body is cut open along it, to show the parts that the bullet passes:
//
//     view.ChooseParts(victim, entry, exit); // up to three; cameras look at the first one
//     view.Show(victim);                     // from now on the body is drawn with its inside
//     view.SetCuts(way, part);               // each frame
//     view.Hide();                           // all is as before
//
// Parts are blueprints of the category "BulletCamVictim", derived from "Actor". What is inside a body is a model that
// the character's blueprint names. Vehicles work alike, but only have the part that was hit: a blueprint of its name.
//
// Main thread.

#include "core/maths/matrix.h"
#include "core/text/name_hash.h"
#include "render/models/draw_list.h"

namespace Kovra
{
class EffectHandleObject;
class ModelInstance;
class ObjectAttachment;
class PhysicalObjectClient;
struct Blueprint;

/// Attributes of a part.
namespace VictimPartAttribute
{
// Floats: half sizes of its box, which is also its offset from the bone.
inline constexpr NameHash kExtent[3] = {4048829907, 641366292, 1528869973};
inline constexpr NameHash kAngle = 2622756082; // degrees about the victim, from where he looks

// Hashes
inline constexpr NameHash kBone = 1901043637;    // or a locator
inline constexpr NameHash kCamera = 1010333094;  // another set of shots, category "BulletCam"
inline constexpr NameHash kEvent = 904153291;    // raised for the shooter when the part is shown
inline constexpr NameHash kObjects = 3884010625; // template of what appears there

// Whole numbers: groups of the inner model that are hidden when the part is hit, and the one that is shown instead
// (ModelInstance::SetGroupShown).
inline constexpr NameHash kHides[2] = {259035616, 4120092580};
inline constexpr NameHash kShows = 1809471310;
inline constexpr NameHash kShowsInside = 1422170983; // list: groups that are shown as soon as the body is open

// Booleans
inline constexpr NameHash kIsExclusive = 2096783531;    // excludes all parts that aren't
inline constexpr NameHash kLooksAlongShot = 4250784315; // instead of the angle
inline constexpr NameHash kIsCutOpen = 4157583724;      // a second cut shows it
}

/// A tube in which the inside of a body is seen. Metres.
struct VictimCut
{
    Vector3 mStart, mEnd;
    f32 mRadius = 0;
};

struct VictimPart
{
    const Blueprint *mBlueprint = nullptr; // valid as long as the level's data
    Vector3 mPosition;
    Vector3 mDirection; // from which it is looked at
    f32 mOffLine = 0;   // metres from the bullet's way, or from its entry
    ObjectAttachment *mObjects = nullptr;
};

class VictimView final : public DrawHook
{
public:
    static constexpr u32 kMostParts = 10;

    VictimView() = default;
    ~VictimView() { Hide(); }
    VictimView(const VictimView &) = delete;
    VictimView &operator=(const VictimView &) = delete;

    /// side: direction from which cameras look if there is no part to look at.
    void ChooseParts(EntityId victim, const Vector3 &entry, const Vector3 &exit, const Vector3 &side);
    /// Takes these parts, by the names of their blueprints.
    void TakeParts(EntityId victim, Span<const NameHash> names, const Vector3 &entry, const Vector3 &exit,
                   const Vector3 &side);
    /// Takes the parts around a place instead, the nearest first.
    void TakePartsAround(EntityId victim, const Vector3 &place, f32 radius, u32 most);
    Span<const VictimPart> GetParts() const { return {mParts, mPartCount}; }
    void ForgetParts();
    /// Returns its position in the bone's present pose.
    Vector3 FindPartPlace(u32 index) const;
    /// Mirrors the directions from which the parts are looked at.
    void Mirror(const Matrix3 &flight);
    void ShowPart(u32 index);

    void Show(EntityId victim);
    void SetCuts(const VictimCut &way, const VictimCut &part);
    void Hide();

    // Within a frame: before objects draw themselves, and after.
    void BeginDrawing();
    /// bullet: shown inside; null if there is none. It must live until the frame is drawn.
    void EndDrawing(ModelInstance *bullet);
    bool TakeInstance(ModelInstance &instance) override;
    void OnOpaqueDrawn() override;
    void OnTranslucentDrawn() override;

private:
    void SetOpen(bool isOpen);
    void AddPart(const VictimPart &part);
    void RemovePart(u32 index);

    VictimPart mParts[kMostParts];
    u32 mPartCount = 0;
    bool mHasPartCut = false;
    EntityId mVictim = kNoEntity; // that is shown
    EffectHandleObject *mXRay = nullptr;
    ModelInstance *mTaken = nullptr; // in this frame
};
}
