#include "game/objects/impacts.h"

#include "render/core/view.h"
#include "render/materials/material.h"
#include "render/materials/material_table.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
static constexpr NameHash kWeaponCategory = 0x9372777F;
static constexpr f32 kAlwaysShownWithin = 10; // metres of the camera

void (*gSpawnDecal)(const DecalRequest &request) = nullptr;
void (*gStartCameraShakeAt)(NameHash shake, const Vector3 &position) = nullptr;

void SpawnSurfaceDecal(const Vector3 &position, const Vector3 &direction, const Vector3 &normal, NameHash effect,
                       NameHash material, EntityId instigator)
{
    if (!gSpawnDecal)
    {
        return;
    }
    const MaterialRecord *record = FindMaterial(material);
    gSpawnDecal({.mPosition = position,
                 .mDirection = direction,
                 .mNormal = normal,
                 .mEffect = effect,
                 .mDecalSet = record ? record->mPhysicalClass : 0,
                 .mMaterial = material,
                 .mInstigator = instigator});
}

void ShowImpactRecord(const ImpactRecord &record)
{
    const RenderView &view = GetCurrentView();
    const Vector3 way = record.mPosition - view.mPosition;
    if (!FindBlueprint(kWeaponCategory, record.mWeapon) || view.CanSee(record.mPosition) ||
        Dot3(way, way) <= kAlwaysShownWithin * kAlwaysShownWithin)
    {
        SpawnSurfaceDecal(record.mPosition,
                          Normalised(record.mDirection),
                          record.mNormal,
                          record.mEffect,
                          record.mMaterial,
                          record.mSecondId);
    }
    if (record.mCameraShake && gStartCameraShakeAt)
    {
        gStartCameraShakeAt(record.mCameraShake, record.mPosition);
    }
}
}
