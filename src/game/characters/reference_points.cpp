#include "game/characters/reference_points.h"

#include "core/maths/bounds.h"
#include "entity/core/base_entity.h"
#include "entity/core/volume_base.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/objects/model_client_object.h"
#include "game/objects/physical_object.h"
#include "game/objects/vehicles/vehicle_attributes.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
namespace
{
/// Height above an object's position: as a fraction of the model's height, or in metres if it has no model.
struct PointHeight
{
    NameHash mBone;
    f32 mPart;
    f32 mMetres;
};
constexpr PointHeight kMiddle = {BoneName::kMiddle, 0.7f, 1.0f};
constexpr PointHeight kUpper = {BoneName::kEyes, 0.9f, 1.2f};
}

static Vector3 GetCharacterPoint(const ActorClient &character, const PointHeight &height)
{
    const Vector3 up = -character.GetOrientation().GetDown();
    ModelInstance *model = character.GetModel();
    if (!model)
    {
        return character.GetPosition() + up * height.mMetres;
    }
    ModelPlace place;
    if (model->FindModelLocator(height.mBone, place, true))
    {
        return place.mPosition;
    }
    Bounds box;
    model->GetModelBounds(box);
    return character.GetPosition() + up * (height.mPart * (box.y.mMax - box.y.mMin));
}

Vector3 GetCharacterMiddlePoint(const ActorClient &character)
{
    return GetCharacterPoint(character, kMiddle);
}

Vector3 GetCharacterUpperPoint(const ActorClient &character)
{
    return GetCharacterPoint(character, kUpper);
}

static Vector3 GetEntityPoint(const BaseEntity &entity, const PointHeight &height)
{
    if (const ActorClient *character = FindActorClient(entity.GetId()))
    {
        return GetCharacterPoint(*character, height);
    }
    Vector3 position;
    entity.GetPosition(position);
    const PhysicalObject *object = FindPhysicalObject(entity.GetId());
    return position - (object ? object->GetOrientation().GetDown() : kWorldDown) * height.mMetres;
}

Vector3 GetEntityMiddlePoint(const BaseEntity &entity)
{
    return GetEntityPoint(entity, kMiddle);
}

Vector3 GetEntityUpperPoint(const BaseEntity &entity)
{
    return GetEntityPoint(entity, kUpper);
}

const Blueprint *FindVehicleSubRecord(const EntityObject &vehicle, u32 seat)
{
    const NameHash name = GetBlueprintInt(FindObjectBlueprint(vehicle), VehicleAttribute::kSeats, 0);
    const Blueprint *seats = FindBlueprint(kVehicleCategory, name);
    return FindBlueprint(kVehicleCategory, GetBlueprintInt(seats, kFirstSeat + seat, 0));
}

/// Finds a locator in the model's resting pose.
static bool FindRestingLocator(EntityId entity, NameHash key, ModelPlace &outPlace)
{
    const PhysicalObject *object = FindPhysicalObject(entity);
    const ModelResource *model = object ? FindModelResource(object->GetModelPart(0)) : nullptr;
    const ModelLocator *locator = model ? model->FindLocator(key) : nullptr;
    if (!locator)
    {
        return false;
    }
    Matrix4 place = MakeTransform(locator->mOrientation, locator->mPosition);
    if (const u32 bone = static_cast<u32>(locator->mBone); bone < model->mBindMatrices.GetCount())
    {
        place = place * model->mBindMatrices[bone];
    }
    const f32(&m)[4][4] = (place * MakeTransform(object->GetOrientation(), object->GetPosition())).m;
    outPlace = {{m[3][0], m[3][1], m[3][2]},
                MatrixFromAxes({m[0][0], m[0][1], m[0][2]}, {m[1][0], m[1][1], m[1][2]}, {m[2][0], m[2][1], m[2][2]})};
    return true;
}

bool GetEntityLocatorTransform(EntityId entity, NameHash locator, Vector3 *outPosition, Matrix3 *outOrientation)
{
    if (locator == 0)
    {
        return false;
    }
    const ModelClientObject *object = FindModelClientObject(entity);
    ModelInstance *model = object ? object->GetModel() : nullptr;
    ModelPlace place;
    if (model ? !model->FindModelLocator(locator, place, true) : !FindRestingLocator(entity, locator, place))
    {
        return false;
    }
    if (outPosition)
    {
        *outPosition = place.mPosition;
    }
    if (outOrientation)
    {
        *outOrientation = place.mOrientation;
    }
    return true;
}
}
