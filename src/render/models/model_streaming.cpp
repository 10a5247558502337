#include "render/models/model_streaming.h"

#include "render/models/draw_list.h"
#include "render/models/model_instance.h"
#include "resources/textures/streaming.h"

#include <utility>

namespace Kovra
{
namespace
{
struct StreamedPart
{
    const MeshRecord *mMesh;
    Bounds mBox;
    bool mUsesRemap;
};
}

static DynamicArray<StreamedPart> sParts;
static DynamicArray<StreamedPart> sNearParts; // for the next list

static void AddParts(DynamicArray<StreamedPart> &parts, ModelInstance &model)
{
    Bounds box;
    for (u32 slot = 0; slot < ModelInstance::kParts; ++slot)
    {
        const ModelResource *part = model.GetPart(slot);
        if (const MeshRecord *mesh = part ? GetModelMesh(*part) : nullptr)
        {
            model.GetModelBounds(box);
            parts.GrowAndAppend({mesh, box, model.mUsesRemap});
        }
    }
}

void NoteNearModel(ModelInstance &model)
{
    AddParts(sNearParts, model);
}

void NoteStreamedModels(Span<const DrawItem> items)
{
    std::swap(sParts, sNearParts);
    sNearParts.TruncateArray(0);
    for (const DrawItem &item : items)
    {
        if (item.mInstance)
        {
            AddParts(sParts, *item.mInstance);
        }
    }
}

void ForgetStreamedModels()
{
    sParts.TruncateArray(0);
    sNearParts.TruncateArray(0);
}

static void RequestModelStreaming(const StreamingView &view)
{
    constexpr u32 kMostMaterials = 64;
    for (const StreamedPart &part : sParts)
    {
        NameHash materials[kMostMaterials];
        const u32 priority = GetStreamingPriority(view, part.mBox);
        const u32 count = priority ? ListMeshMaterials(*part.mMesh, materials) : 0;
        for (u32 i = 0; i < count; ++i)
        {
            RequestMaterialStreaming(materials[i], priority, part.mUsesRemap);
        }
    }
}

void StartModelStreaming()
{
    SetStreamingSource(StreamingSource::Models, RequestModelStreaming);
}
}
