#include "data/level/props.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/level/pieces.h"
#include "data/name_for_hash.h"
#include "data/sounds/surfaces.h"
#include "entity/core/entity_record.h"
#include "game/objects/physics_object.h"
#include "game/objects/pickup_records.h"
#include "physics/physics_component.h"
#include "render/models/model_resource.h"

#include <map>
#include <vector>

namespace Kovra
{
namespace
{
constexpr EntityId kFirstPropId = 2200;
constexpr EntityId kFirstPickupId = 2250;

struct PropKind
{
    Shape mShape;
    const char *mName; // of its model and its blueprint
    f32 mHalfWidth;
    f32 mHalfHeight;
    f32 mMass; // kilograms
};
constexpr PropKind kKinds[] = {{Shape::Crate, "Crate", 0.4f, 0.4f, 25}, {Shape::Barrel, "Barrel", 0.35f, 0.5f, 35}};
}

static const PropKind &GetKind(Shape shape)
{
    return shape == Shape::Barrel ? kKinds[1] : kKinds[0];
}

/// The solid around the origin as a model with one bone.
static bool WritePropModel(Stream &file, const PropKind &kind)
{
    WorldMesh solid;
    const f32 w = kind.mHalfWidth, h = kind.mHalfHeight;
    AddPiece(solid, {kind.mShape, Stuff::Planks, {-w, w, -w, w, -h, h}});

    std::vector<MeshVertex> vertices;
    std::map<NameHash, std::vector<u16>> triangles; // by material
    for (const WorldMesh::Face &face : solid.GetFaces())
    {
        if (!face.mSurface.mIsSeen)
        {
            continue;
        }
        const auto first = static_cast<u16>(vertices.size());
        for (const WorldCorner &corner : face.mCorners)
        {
            vertices.push_back({.mPosition = corner.mPlace, .mNormal = corner.mNormal, .mUv = corner.mUv});
        }
        std::vector<u16> &indices = triangles[face.mSurface.mMaterial];
        for (const u16 corner : {0, 1, 2, 2, 3, 0})
        {
            indices.push_back(static_cast<u16>(first + corner));
        }
    }
    std::vector<u16> indices;
    std::vector<MeshGroup> groups;
    for (const auto &[material, group] : triangles)
    {
        indices.insert(indices.end(), group.begin(), group.end());
        groups.push_back({.mMaterial = material, .mIndexCount = static_cast<u32>(group.size())});
    }
    const ModelBone root;
    return WriteModel(file,
                      {.mName = kind.mName,
                       .mBones = {&root, 1},
                       .mMesh = {{vertices.data(), static_cast<u32>(vertices.size())},
                                 {indices.data(), static_cast<u32>(indices.size())},
                                 {groups.data(), static_cast<u32>(groups.size())}},
                       .mIsSkinned = false});
}

void WriteProps(Stream &file)
{
    for (const PropKind &kind : kKinds)
    {
        if (!WritePropModel(file, kind))
        {
            file.Fail("a loose thing can't be written");
        }
    }
    EntityId id = kFirstPropId;
    for (const FortProp &prop : GetFortProps())
    {
        const PropKind &kind = GetKind(prop.mShape);
        PhysicsObject object(id++);
        object.SetBodyKind(BodyKind::Free);
        object.SetModelPartWord(HashName(kind.mName), 0);
        object.mBlueprintName = HashName(kind.mName);
        object.SetPosition(prop.mPlace + kWorldUp * (kind.mHalfHeight + 0.02f));
        object.SetOrientation(MatrixFromEulerAngles({0, prop.mTurn, 0}));
        object.GetPhysicsComponent()->SetPhysicsBodyInverseMass(1 / kind.mMass);
        object.GetPhysicsComponent()->SetRestitution(0.2f);
        object.GetPhysicsComponent()->WakeComponentBody(); // it comes to rest by itself
        WriteEntityChunk(object, 0, file);
    }
}

void WritePickups(Stream &file)
{
    EntityId id = kFirstPickupId;
    for (const FortPickup &pickup : GetFortPickups())
    {
        PickupObject object(id++);
        const Vector3 place = pickup.mPlace + kWorldUp * 0.4f;
        object.mBlueprintName = HashName(pickup.mName);
        object.SetPosition(place);
        object.SetSpawnPlace(place, {});
        object.GetPhysicsComponent()->WakeComponentBody();
        WriteEntityChunk(object, 0, file);
    }
}

/// It looks like what it holds.
static void AddPickupBlueprint(DataSet &data, const FortPickup &pickup)
{
    const auto named = [](NameHash name, BlueprintAttributeData attribute)
    {
        attribute.mName = name;
        return attribute;
    };
    const NameHash thing = HashName(pickup.mItem ? pickup.mItem : pickup.mName);
    const NameHash model = pickup.mItem && thing == HashName("tripmine") ? HashName("mine") : thing;
    const BlueprintAttributeData attributes[] = {
        BlueprintAttributeData::Hash("Skin", model),
        named(0xC689FBB6,
              BlueprintAttributeData::Integer("", i32(pickup.mItem ? PickupKind::Item : PickupKind::Weapon))),
        named(pickup.mItem ? 0x86DFF4E0 : 0x9AB887F7, BlueprintAttributeData::Hash("", thing)),
        named(0xB368648B, BlueprintAttributeData::Integer("", pickup.mQuantity)),
        named(0x3306F4, BlueprintAttributeData::Float("", 4))}; // kilograms
    data.AddBlueprint(NameForHash("", kPickupCategory).mText, {HashName(pickup.mName), 0, attributes});
}

void AddPropBlueprints(DataSet &data)
{
    for (const FortPickup &pickup : GetFortPickups())
    {
        AddPickupBlueprint(data, pickup);
    }
    constexpr NameHash kSurface = 0xAC705D67;
    for (const PropKind &kind : kKinds)
    {
        BlueprintAttributeData surface = BlueprintAttributeData::Hash("", GetPhysicalClass(Stuff::Planks));
        surface.mName = kSurface;
        data.AddBlueprint("PhysicalObject", {HashName(kind.mName), 0, {&surface, 1}});
    }
}
}
