#include "data/data_set.h"

#include "core/text/name_hash.h"
#include "render/materials/material_file.h"
#include "render/materials/material_shaders.h"
#include "resources/chunks/chunk_file_writer.h"

namespace Kovra
{
/// What every level needs.
void AddCommon(DataSet &data)
{
    ChunkFileWriter &file = data.File("Misc\\Common.asr");
    MaterialRecord plain;
    plain.mHash = kDefaultMaterial;
    plain.mAlbedoModifier = {0.5f, 0.5f, 0.5f};
    WritePlainMaterials(file, {&plain, 1});
    // For materials whose key doesn't say what they have. For all others the program finds the cheapest shader itself.
    constexpr KeyedShader kShaders[] = {{0, "General"}, {kShaderKeyModel, "General"}};
    WriteMaterialShaders(file, kShaders);

    data.AddBlueprint("damagetype", {HashName("Base")});
}
}
