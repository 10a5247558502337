#include "render/materials/materials.h"

#include "entity/messages/system_messages.h"
#include "physics/collision/surface.h"
#include "render/materials/material_file.h"
#include "render/materials/material_remaps.h"
#include "render/materials/material_shaders.h"
#include "render/materials/material_table.h"
#include "render/materials/texture_animation.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/resource_chunks.h"
#include "resources/textures/streaming.h"

namespace Kovra
{
static const i32 *FindMaterialTextures(NameHash material, bool useRemap)
{
    const MaterialRecord *found = FindMaterial(material, useRemap);
    return found ? found->mTextures : nullptr;
}

static bool HandleMeshStateMessage(const EntityMessage &message)
{
    if (const auto *state = message.GetPayload<TextureAnimationPayload>())
    {
        SetTextureAnimationState(state->mAnimation, state->mSpeed, state->mSequence);
    }
    return true;
}

void InitMaterials()
{
    ClearMaterials(true);
    SetChunkReader(ChunkCode("MARE"), ReadMaterialChunk);
    SetChunkReader(ChunkCode("AMRO"), ReadMaterialRemapChunk);
    SetChunkReader(ChunkCode("TXAN"), ReadTextureAnimationChunk);
    SetResourceReader(ResourceKind::World, 12, LoadMaterialLookupRows);
    SetResourceReader(ResourceKind::World, 14, ReadMaterialShaders);
    SetSurfaceFlagsLookup(GetMaterialFlags);
    SetMaterialTextureFinder(FindMaterialTextures);
    SetEngineMessageHandler(MessageId::SetTextureAnimation, HandleMeshStateMessage);
}

void ShutdownMaterials()
{
    ClearMaterials(true);
    ClearMaterialShaders();
    ClearTextureAnimations();
}
}
