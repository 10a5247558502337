#include "render/models/model_streaming.h"

#include "render/models/draw_list.h"
#include "render/models/model_instance.h"
#include "resources/textures/streaming.h"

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

void NoteStreamedModels(Span<const DrawItem> items)
{
    sParts.TruncateArray(0);
    for (const DrawItem &item : items)
    {
        Bounds box;
        for (u32 slot = 0; item.mInstance && slot < ModelInstance::kParts; ++slot)
        {
            const ModelResource *part = item.mInstance->GetPart(slot);
            if (const MeshRecord *mesh = part ? GetModelMesh(*part) : nullptr)
            {
                item.mInstance->GetModelBounds(box);
                sParts.GrowAndAppend({mesh, box, item.mInstance->mUsesRemap});
            }
        }
    }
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
