/*
 * Describes five kinds of surface and how they react to sound, bullets and collisions. AddSurfaces
 * turns each constant into a blueprint, and GetPhysicalClass gives materials the name of the
 * matching one. The name is the only link between the two, so both must draw on the same
 * constants.
 */
#include "data/sounds/surfaces.h"

#include "audio/space/occlusion.h"
#include "data/data_set.h"
#include "data/sounds/game_sounds.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/data_names.h"

namespace Kovra
{
namespace
{
/// Resistance to bullets. Those of the long rifle have a power of 160.
struct Resistance
{
    // With a power of 160, a bullet could pay for (160 - 12) / 400 = 0.37 m of wood, but only (160
    // - 40) / 900 = 0.13 m of stone.
    f32 mBase, mPerMetre; // power lost on the way through
    f32 mRicochet;        // power lost by glancing off
    f32 mFrom, mTo;       // degrees from the normal at which the first and all bullets glance off
    f32 mDeflection;
};

struct Surface
{
    NameHash mName;
    f32 mOcclusion;
    const char *mImpactEffect;
    const char *mMarks; // of bullets
    Resistance mResistance;
    const char *mCollisionSound = ""; // of falling objects made of it
};

// Carries the default name, and GetPhysicalClass also falls back to it.
constexpr Surface kStone = {
    kDefaultSurface, 0.92f, Names::kStoneImpactEffect, Names::kStoneMarks, {40, 900, 90, 55, 80, 0.25f}};
constexpr Surface kWood = {HashName("wood"),
                           0.65f,
                           Names::kWoodImpactEffect,
                           Names::kWoodMarks,
                           {12, 400, 60, 76, 88, 0.15f},
                           kWoodKnocksSound};
// Blocks little sound, which passes between the bars, but costs a bullet more per metre than any
// other surface here.
constexpr Surface kMetal = { // bars and baskets
    HashName("metal"),
    0.15f,
    Names::kMetalImpactEffect,
    Names::kMetalMarks,
    {25, 5000, 70, 45, 72, 0.3f},
    kMetalKnocksSound};
constexpr Surface kSoil = {
    HashName("earth"), 0.92f, Names::kEarthImpactEffect, Names::kEarthMarks, {40, 900, 140, 78, 88, 0.3f}};
// Bullets start to glance off only at 89 degrees, so nearly all of them enter.
constexpr Surface kFlesh = {
    kFleshSurface, 0.1f, Names::kFleshImpactEffect, Names::kBloodMarks, {20, 100, 60, 89, 90, 0.1f}};
}

// Any stuff not listed here counts as stone, so a new kind of wood or soil must be added to these
// conditions.
NameHash GetPhysicalClass(Stuff stuff)
{
    const bool isWood = stuff == Stuff::Timber || stuff == Stuff::Planks || stuff == Stuff::Bark;
    const bool isSoil = stuff == Stuff::Earth || stuff == Stuff::Grass;
    return (isWood ? kWood : stuff == Stuff::Iron ? kMetal : isSoil ? kSoil : kStone).mName;
}

// Each surface that GetPhysicalClass can return must be in this list, or its name would have no
// blueprint from here. Flesh is added as well, though no Stuff leads to it.
void AddSurfaces(DataSet &data)
{
    for (const Surface &surface : {kStone, kWood, kMetal, kSoil, kFlesh})
    {
        const Resistance &resistance = surface.mResistance;
        const BlueprintAttributeData attributes[] = {
            BlueprintAttributeData::Float(kSurfaceOcclusionAttribute, surface.mOcclusion),
            BlueprintAttributeData::Hash("ImpactEffect", HashName(surface.mImpactEffect)),
            BlueprintAttributeData::Hash("ImpactSound", HashName(surface.mImpactEffect)), // has the same name
            BlueprintAttributeData::Hash("CollisionSound", HashName(surface.mCollisionSound)),
            BlueprintAttributeData::Hash("Marks", HashName(surface.mMarks)),
            BlueprintAttributeData::Float(PenetrationAttribute::kBaseCost, resistance.mBase),
            BlueprintAttributeData::Float(PenetrationAttribute::kCostPerMetre, resistance.mPerMetre),
            BlueprintAttributeData::Float(PenetrationAttribute::kRicochetCost, resistance.mRicochet),
            BlueprintAttributeData::Float(PenetrationAttribute::kMinAngle, resistance.mFrom),
            BlueprintAttributeData::Float(PenetrationAttribute::kMaxAngle, resistance.mTo),
            BlueprintAttributeData::Float(PenetrationAttribute::kDeflection, resistance.mDeflection)};
        data.AddBlueprint(kSurfaceCategory, {surface.mName, 0, attributes});
    }
}
}
