#include "game/objects/marks.h"

#include "audio/space/occlusion.h"
#include "core/maths/random.h"
#include "core/text/name_hash.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/impacts.h"
#include "game/objects/model_client_object.h"
#include "physics/collision/ray_cast.h"
#include "render/decals/decals.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"
#include "resources/data_names.h"

namespace Kovra
{
/// Picks the mark named after the effect, as explosions have, else that of the surface.
static bool ChooseDecal(const DecalRequest &request, Decal &outDecal)
{
    constexpr NameHash kMarks = HashName("Marks");
    return PickDecal(request.mEffect, outDecal) ||
           PickDecal(GetBlueprintInt(FindStruckSurface(request), kMarks, 0), outDecal);
}

/// Turns and scales the mark at random, so that no two look alike.
static DecalPlacement MakePlacement(const Vector3 &position, const Vector3 &normal, const Vector3 &direction)
{
    DecalPlacement place = {.mPosition = position, .mNormal = Normalised(normal), .mDirection = Normalised(direction)};
    if (Dot3(place.mNormal, place.mNormal) < 0.5f)
    {
        place.mNormal = -place.mDirection;
    }
    if (Dot3(place.mDirection, place.mDirection) < 0.5f)
    {
        place.mDirection = -place.mNormal;
    }
    place.mTurn = RandomFloatInRange(0, 2 * kPi);
    place.mScale = RandomFloatInRange(0.8f, 1.2f);
    return place;
}

/// Stains whatever stands close behind the victim with blood.
static void StainWallBehind(const DecalRequest &request)
{
    constexpr f32 kReach = 2.2f; // metres
    const Vector3 direction = Normalised(request.mDirection);
    RayHit hit;
    DecalPlacement place;
    if (Dot3(direction, direction) > 0.5f &&
        RayTestStaticWorld({.mStart = request.mPosition, .mDirection = direction, .mLength = kReach}, hit))
    {
        place = MakePlacement(request.mPosition + direction * hit.mDistance, hit.mNormal, direction);
        if (PickDecal(HashName(Names::kSplashMarks), place.mDecal))
        {
            PlaceWorldDecal(place);
        }
    }
}

static void MarkContainer(ContainerClient &container, const DecalPlacement &place)
{
    const auto mark = [](ModelInstance &model, void *argument)
    { PlaceModelDecal(model, *static_cast<const DecalPlacement *>(argument)); };
    if (WorldObject *content = container.GetContent())
    {
        content->VisitModel(mark, const_cast<DecalPlacement *>(&place));
    }
}

void SpawnDecal(const DecalRequest &request)
{
    DecalPlacement place = MakePlacement(request.mPosition, request.mNormal, request.mDirection);
    if (!ChooseDecal(request, place.mDecal))
    {
        return;
    }
    if (request.mStruck == kNoEntity)
    {
        PlaceWorldDecal(place);
    }
    else if (ContainerClient *container = FindContainerClient(request.mStruck))
    {
        MarkContainer(*container, place);
    }
    else if (const ModelClientObject *object = FindModelClientObject(request.mStruck); object && object->GetModel())
    {
        PlaceModelDecal(*object->GetModel(), place);
        if (request.mEffect == kFleshSurface)
        {
            StainWallBehind(request);
        }
    }
}

void StartMarks()
{
    StartDecals();
    gSpawnDecal = SpawnDecal;
}
}
