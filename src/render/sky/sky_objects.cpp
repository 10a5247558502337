#include "render/sky/sky_objects.h"

#include "core/containers/dynamic_array.h"
#include "core/maths/scalar.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "render/core/frame_constants.h"
#include "render/core/states.h"
#include "render/core/view.h"
#include "render/models/draw_list.h"
#include "render/sky/sky.h"

#include <cmath>

namespace Kovra
{
void (*gDrawSkyObject)(PlacedClientObject &object, const SkyObjectPlace &place) = nullptr;

static DynamicArray<EntityId> sObjects; // kNoEntity where one has left, so that a walk can go on

static EntityId *FindPlace(EntityId id)
{
    for (EntityId &object : sObjects)
    {
        if (object == id)
        {
            return &object;
        }
    }
    return nullptr;
}

void SetDrawnWithSky(const PlacedClientObject &object, bool isDrawnWithSky)
{
    const EntityId id = object.GetId();
    if (EntityId *place = FindPlace(id))
    {
        *place = isDrawnWithSky ? id : kNoEntity;
    }
    else if (isDrawnWithSky)
    {
        place = FindPlace(kNoEntity);
        if (place)
        {
            *place = id;
        }
        else if (sObjects.GrowArray())
        {
            sObjects.AppendToArray(id);
        }
    }
}

static u32 GetObjectColour()
{
    const Vector3 &tint = GetSkySettings().mObjectTint;
    const auto half = [](f32 part) { return static_cast<u32>(std::lrint(ClampValue(part, 0, 255) / 2)); };
    return 0xFF000000 | half(tint.x) << 16 | half(tint.y) << 8 | half(tint.z);
}

static void DrawObjects()
{
    const u32 colour = GetObjectColour();
    for (u32 index = 0; index < sObjects.GetCount(); ++index)
    {
        auto *object = static_cast<PlacedClientObject *>(FindClientObject(sObjects[index]));
        if (object && !object->IsHidden())
        {
            gDrawSkyObject(*object,
                           {GetCurrentView().mPosition + object->GetPosition(), object->GetOrientation(), colour});
        }
    }
}

static void DrawInAllViews()
{
    if (!gDrawSkyObject)
    {
        return;
    }
    const FarDepthScope depth;
    for (u32 view = 0; view < GetViewCount(); ++view)
    {
        if (IsViewActive(view))
        {
            SelectView(view);
            RefreshFrameConstantsIfDirty();
            DrawObjects();
        }
    }
}

void ObjectsPass()
{
    DrawSky();
    DrawInAllViews();
}

void TranslucentSkyObjectsPass()
{
    const TranslucentModelScope translucent;
    DrawInAllViews();
}
}
